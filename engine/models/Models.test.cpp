/*
 * Checks shapes, materials and joined models by building small scenes from XML and looking at what
 * is drawn or thrown. Content files come from a map in memory, which a test fills before it calls
 * Build. The results are judged by the pixel in the middle, the number of draw calls or the text
 * of the error.
 */
#include "models/Models.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "core/reflection/Template.h"
#include "graphics/TestSurface.h"
#include "models/JoinedModels.h"
#include "uitesting/InterfaceStage.h"

namespace engine {
namespace {

struct ModelsTest : testing::Test {
    ModelsTest() {
        stage.ui.UseShaders(surface.shaders);
        Templates& templates = stage.application.Service<Templates>();
        // Looks into the map at each call, so a test may replace a file between two builds.
        templates.read = [this](const std::string& path) {
            return files.contains(path) ? std::optional(files[path]) : std::nullopt;
        };
        stage.application.Service<Scenery>().SetScreen({64, 64});
    }
    Node& Build(const std::string& xml) {
        // The name "scene" is what errors in the XML itself are reported under.
        return stage.application.Service<Templates>().Parse(xml, "scene")->Instantiate(stage.Scene());
    }
    Color MiddlePixel() {
        surface.renderer.BeginFrame(0);
        stage.application.Service<Scenery>().Draw(surface.renderer);
        // Has to be read while the frame is still open.
        const Bitmap picture = surface.renderer.ReadPixels();
        surface.renderer.EndFrame();
        // Row 32, column 32 of a picture 64 wide with four bytes to a pixel: byte 8320.
        const uint8_t* pixel = &picture.pixels[(32 * 64 + 32) * 4];
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }

    // Declared before the stage and so destroyed after it, because the stage's interface uses the
    // shaders of this surface.
    TestSurface surface;
    InterfaceStage stage;
    std::map<std::string, std::string> files;
};

// A face that is wound or lit the wrong way round is dark, as is the far side that shows in its place.
TEST_F(ModelsTest, EveryFormShowsItsOutsideFromAboveAndFromTheFront) {
    files["materials/paint.xml"] = R"(<Material shader="Lit" _BaseColor="white" _Smoothness="0"/>)";
    // With no ambient light a face is bright only if its normal turns towards the camera's own
    // light.
    stage.application.Service<Scenery>().SetAmbient(glm::vec3(0));
    const char* parts[] = {R"(form="Turned" outline="0 1, 1 1, 1 -1, 0 -1" round="0.2")", R"(form="Ball")",
                           R"(form="Box" round="0.1")",
                           R"(form="Slab" outline="-1 1, 1 1, 1 -1, -1 -1" position="0 -0.5 0")"};
    for (const char* part : parts)
        for (const char* view : {R"(y="5" rotation="90 0 0")", R"(position="0 0 -5")"}) {
            // The same name for every form. This works because Models does not keep a shape alive
            // that nobody holds.
            files["shapes/thing.xml"] = fmt::format("<Shape><parts><part {}/></parts></Shape>", part);
            // The stretch is uneven on purpose, so normals must survive it. A blue pixel would be
            // the background showing through.
            Node& scene = Build(fmt::format(R"(<Node>
                <Camera {} background="#0000FF"><DirectionalLight/></Camera>
                <Model shape="thing" material="paint" tint="#FF0000" stretch="2 1 1"/></Node>)",
                                            view));
            const Color seen = MiddlePixel();
            EXPECT_TRUE(seen.red > 240 && seen.blue == 0) << part << " seen from " << view;
            Destroy(scene);
            // Together with Destroy this lets go of the last mesh called "thing"; otherwise the
            // next round would get the old form again.
            stage.Frame();
        }
}

TEST_F(ModelsTest, AGroveIsOneDrawingAndNoneWhileItIsOutOfSight) {
    Node& scene = Build(R"(<Node><Camera position="0 0 -5"/>
        <Node name="near"><Model shape="Cube" material="Unlit" x="-1"/><Model shape="Cube" material="Unlit" x="1"/></Node>
        <Node name="far"><Model shape="Cube" material="Unlit" x="50"/><Model shape="Cube" material="Unlit" x="52"/></Node>
        </Node>)");
    for (const char* grove : {"near", "far"}) {
        Node* const root = scene.Find(grove);
        JoinedModels::Join(std::span(&root, 1), scene);
    }
    const auto drawings = [&] {
        surface.Frame([&] { stage.application.Service<Scenery>().Draw(surface.renderer); });
        return surface.cost.drawCalls;
    };
    // The two near cubes share one mesh, and the far one, at x 49.5 to 52.5, is out of view.
    EXPECT_EQ(drawings(), 1u);
    // Moving one cube must widen the bounds of the joined mesh, or it would go on being skipped.
    scene.Find("far")->Children()[0]->SetPosition({0, 1, 0});
    EXPECT_EQ(drawings(), 2u) << "one of its trees stands in sight now";
}

TEST_F(ModelsTest, MistakesNameTheirFile) {
    files["shapes/dot.xml"] = R"(<Shape><parts><part outline="0 1"/></parts></Shape>)";
    files["materials/odd.xml"] = R"(<Material shader="Lit" _Sparkle="1"/>)";
    // In turn: a name that leads nowhere, one number where three are needed, an outline too short
    // to build from, and a property the shader does not have.
    for (const auto& [xml, message] : {std::pair{R"(<Model shape="nothing"/>)", "scene:1"},
                                       {R"(<Model rotation="90"/>)", "three numbers"},
                                       {R"(<Model shape="dot"/>)", "shapes/dot.xml"},
                                       {R"(<Model material="odd"/>)", "_Sparkle"}})
        EXPECT_THAT([&] { Build(xml); }, testing::ThrowsMessage<ContentError>(testing::HasSubstr(message)));
}

}  // namespace
}  // namespace engine
