/*
 * Builds the interface, the render assets, the board and a main camera in a stage's scene, then
 * puts a level's ropes on the board and drags them with a simulated finger. Show has to run before
 * View or the finger methods, since they read the world it makes. Places in the world become
 * pixels through the camera, and those go to the pointers of the current application's interface.
 */
#pragma once
#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.View/Pegboard/RopePegboard.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeRemoteAssets.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA.View/RopeWorldView.h"
#include "DadaZARA/World/RopeWorld.h"
#include "graphics/gpu/Shader.h"
#include "testing/Stage.h"
#include "ui/Components.h"
#include "ui/Interface.h"

namespace DadaZARA {

// For tests and measurements: the game's levels on the real board, with the real materials, under a finger.
class TestPegboard {
public:
    // The shaders must outlive the stage.

    TestPegboard(engine::Stage& stage, engine::ShaderLibrary& shaders, Vec2 screen = {1080, 1920})
        : scene(stage.Scene()) {
        using namespace engine;
        Application& application = stage.application;
        StartInterface(application, Read, &shaders);
        Templates& templates = application.Service<Templates>();
        templates.read = Read;
        // Interface and scenery get the same size, so that the camera's pixels and the finger's
        // can agree.
        application.Service<Interface>().SetScreen(screen);
        application.Service<Scenery>().SetScreen(screen);
        RopeAssetRegistry::Current().Register(Data<RopeRenderAssetsSO>("RopeRenderAssets"),
                                              Data<RopeSkinCatalog>("SkinCatalog"), nullptr);
        board = templates.Screen("DadaZARA/Pegboard")->Instantiate(scene).Get<RopePegboard>();
        camera = &scene.AddChild("camera").Add<Camera>();
        camera->isMain = true;
        rig = &camera->node.Add<RopeCameraRig>();
    }

    engine::Node& scene;
    engine::Ref<RopePegboard> board;
    engine::Ref<engine::Camera> camera;
    engine::Ref<RopeCameraRig> rig;
    engine::Ref<RopeWorld> world;

    // In place of the one before.
    void Show(const RopeBookLevel& level) {
        // The node stays inactive until the board is bound and the strands are in place. RopeWorld
        // is fetched below without being added here, so adding the view has to bring it along.
        engine::Node& root = scene.AddChild("world");
        root.SetActive(false);
        root.Add<RopeWorldView>();
        // `world` still means the level before; on the first call it is empty.
        if (world) Destroy(world->node);
        world = root.Get<RopeWorld>();
        std::string error;
        world->tuning.Configure(CreateRulesSettings(true));
        // The board goes first, because the strands name their sockets by id.
        Demand(world->binding.TryBindBoard(level.Board, error), "{0}", error);
        // Strands are numbered from 0 in the order of the layout: the third is baked with 2.
        for (int index = 0; const RopeLayoutStrandV2& strand : level.Layout.Ropes) {
            const RopeLook look{RopeRenderAssets::Shared(), strand.Tint};
            Demand(world->TryAddStrand(strand.Bake(index++), strand.StartSocketId, strand.EndSocketId, look, error),
                   "{0}", error);
        }
        world->CaptureInitialShape();
        root.SetActive(true);
        rig->Bind(camera.Get(), world.Get(), world->Settings(), 1);
        board->Dress(*world);
    }
    RopeWorldView& View() const { return *world->node.Get<RopeWorldView>(); }

    // ---- A finger; the frames are the caller's
    Vec2 Pixel(Vec3 place) const { return camera->View().ToScreen(place); }
    void Press(int rope, bool isStart) { Finger().Down(0, Pixel(world->Handles.FindHandle(rope, isStart)->Pin)); }
    // The place is raised by the drag's lift before it is projected. With a lift of 0.5, (1, 0, 2)
    // gives the pixel of (1, 0.5, 2).
    void PointAt(Vec3 place) { Finger().Move(0, Pixel(place + Up * world->Settings().DragLift)); }
    // The id must be that of a socket on the bound board.
    void PointAt(std::string_view socket) { PointAt(*world->binding.TryGetSocketWorld(socket)); }
    void Release() { Finger().Up(0, world->gestures.DragScreenPosition()); }

private:
    static engine::Pointers& Finger() { return engine::Application::Current().Service<engine::Interface>().pointers; }
    static std::optional<std::string> Read(const std::string& path) {
        // The first folder that has the file wins; both are relative to the working directory.
        for (const std::string folder : {"content/", "build/content/"})
            if (std::string text; engine::ShaderLibrary::ReadFile(folder + path, text)) return text;
        return std::nullopt;
    }
    template <class Asset>
    static std::shared_ptr<Asset> Data(const std::string& name) {
        // The result of Read is used at once, so the file must be in one of its folders.
        return std::make_shared<Asset>(engine::ReadData<Asset>(*Read("data/DadaZARA/" + name + ".xml"), name));
    }
};

}  // namespace DadaZARA
