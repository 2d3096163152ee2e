#include "GameStage/GameStage.h"
#include "assets/Assets.h"
#include "tour/Tour.h"

namespace {

// As ./look draws them: who changes a screen wants to see it before there is a game around it.
TEST(EveryScreen, CanBeShownAlone) {
    GameStage stage({.boots = false});
    stage.frameSeconds = 0.05;
    for (const std::string& name : stage.App().Service<engine::Assets>().Package()->Names("screen")) {
        SCOPED_TRACE(name);
        EXPECT_NO_THROW({
            engine::Node& root = Tour::ShowAlone(stage, name);
            stage.Run(0.2);
            Destroy(root);
        });
        stage.Frame();
        EXPECT_EQ(stage.App().world.Scene().Children().size(), 0u);
    }
}

}  // namespace
