/*
 * Shows a small chest figure on a test stage and follows it from its first pose through one
 * animation to rest. The figure and its sprite come from the texts below by way of a `read`
 * function, so no files are needed. Positions are checked on the mesh that the view builds, and
 * the count of meshes tells whether a resting or frozen figure still causes work.
 */
#include "ui/widgets/FigureView.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/Log.h"
#include "motion/Figures.h"
#include "ui/Sprites.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

constexpr const char* Pictures = R"(<package><texture name="t" file="t.webp" size="64 64"/>
    <sprite name="box/lid" texture="t" at="2 2 20 10" size="100 200" trim="40 50 40 140"/></package>)";
constexpr const char* Chest = R"(<Figure width="100" height="200" pictures="box/">
    <bones> <bone name="lid" x="40" y="60"/> </bones>
    <parts> <part name="lid" bone="lid"/> </parts>
    <animations>
      <animation name="打开"> <bones> <bone name="lid" turn="0 0, 1 -90 linear"/> </bones> </animation>
      <animation name="空转"/>
    </animations>
  </Figure>)";

// What the figure covers at this moment, in the node's own space.
struct Cover : FigureView {
    // Build is protected, but a member pointer named through the derived Cover may be called on
    // any FigureView. The mesh holds the last run of parts, which here is the whole figure, as it
    // has one part; without vertices front() would have nothing to give.
    static Box Of(FigureView& view) {
        DrawMesh mesh;
        (view.*&Cover::Build)(mesh);
        Box all{mesh.vertices.front().position, mesh.vertices.front().position};
        for (const DrawVertex& vertex : mesh.vertices) {
            all.min = glm::min(all.min, glm::vec2(vertex.position));
            all.max = glm::max(all.max, glm::vec2(vertex.position));
        }
        return all;
    }
};

TEST(FigureView, PlaysAndThenCostsNothing) {
    const LogCapture log;  // the texture itself is not there
    std::vector<std::string> heard;
    InterfaceStage stage;
    const auto read = [](const std::string& path) -> std::optional<std::string> {
        // Other paths, the texture's among them, are answered as missing.
        return path == "data/figures/box.xml" ? std::optional<std::string>(Chest) : std::nullopt;
    };
    stage.application.Service<Figures>().read = read;
    stage.application.Service<Sprites>().AddPackage(Pictures, read);
    stage.ShowText("<FigureView name='box' figure='box' width='100' height='400'/>");
    auto& view = stage["box"].As<FigureView>();
    view.completed.Add({&stage.application, [&](const std::string& name) { heard.push_back(name); }});

    // The drawing stands on the lower edge of its rectangle; the lid was cut out at 40 to 60 and 50 to 60.
    EXPECT_EQ(Cover::Of(view).min, glm::vec2(-10, -200 + 140));
    // The scale is min(100 / 100, 400 / 200) = 1 and the drawing's upper left lies at (-50, 0), so
    // x from 40 to 60 becomes -10 to 10 and y from 50 to 60 becomes -50 to -60.
    EXPECT_EQ(Cover::Of(view).max, glm::vec2(10, -200 + 150));
    view.Play("打开");
    stage.Run(0.5);
    EXPECT_GT(stage.ui.Statistics().meshes, 0u);
    // Together 1.1 seconds, just past the end of the turn at 1; the lid of 20 by 10 then stands 20
    // high.
    stage.Run(0.6);
    EXPECT_NEAR(Cover::Of(view).Size().y, 20, 0.01f);  // upright now
    EXPECT_THAT(heard, testing::ElementsAre("打开"));
    EXPECT_EQ(stage.ui.Statistics().meshes, 0u);
    view.PlayLoop("打开");
    // The loop would go on for ever, but at speed 0 it must cost as little as a finished one.
    view.SetSpeed(0);
    stage.Run(0.1);
    EXPECT_EQ(stage.ui.Statistics().meshes, 0u);

    stage.ShowText("<FigureView name='nobody' figure='nobody'/>");
    // An unknown name is logged as one error and leaves the view without a player.
    EXPECT_EQ(log.Count(Severity::Error, "nobody"), 1u);
    EXPECT_EQ(stage["nobody"].As<FigureView>().Player(), nullptr);
}

}  // namespace
