#include <algorithm>

#include "GameStage/GameStage.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "assets/Assets.h"
#include "tour/Tour.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace {

// How much of what lies below it a window darkens or a board's backdrop hides. Nothing if the screen leaves again.
float Cover(const engine::Node& screen) {
    const auto* panel = screen.InSubtree<ReZazerove::AbstractBasePanel>();
    if (!panel || panel->State() != ReZazerove::PanelState::Running) return 0;
    float most = 0;
    for (const engine::Node* child : panel->node.Children()) {
        if (!child->Active()) continue;
        const auto* wash = child->Get<engine::Image>();
        if (child->Name() == "backdrop") most = 1;
        if (panel->Layer() == ReZazerove::UILayerType::Window && wash && wash->sprite.empty() &&
            wash->color.alpha < 255)
            most = std::max(most, wash->color.alpha / 255.0f);
    }
    return most * panel->node.Get<engine::CanvasGroup>()->Alpha();
}

// What turns fast says that the player has to wait. Only the clock may: a disc seems to stand, and rays turn on
// corners.
float FastestOrnament(engine::Node& screen) {
    float fastest = 0;
    screen.EachInSubtree<engine::Spin>(
        [&](const engine::Spin& spin) { fastest = std::max(fastest, std::abs(spin.speed)); });
    return fastest;
}

bool HidesItsParty(engine::Node& screen) {
    const engine::Node* confetti = screen.FindDeep("confetti");
    if (!confetti) return false;
    const auto& parts = confetti->Parent()->Children();
    return std::any_of(std::ranges::find(parts, confetti), parts.end(),
                       [](const engine::Node* part) { return part->Name() == "board"; });
}

// As ./look draws them: who changes a screen wants to see it before there is a game around it.
TEST(EveryScreen, CanBeShownAlone) {
    GameStage stage({.boots = false});
    stage.frameSeconds = 0.05;
    for (const std::string& name : stage.App().Service<engine::Assets>().Package()->Names("screen")) {
        SCOPED_TRACE(name);
        EXPECT_NO_THROW({
            engine::Node& root = Tour::ShowAlone(stage, name);
            EXPECT_LE(FastestOrnament(root), 45) << "a WaitingSign is meant";
            stage.Frame();
            const float first = Cover(root);
            stage.Run(0.4);
            const float rest = Cover(root);
            EXPECT_TRUE(rest == 0 || first <= 0.8f * rest) << "it comes in a single frame";  // a flash leaves nothing
            EXPECT_FALSE(HidesItsParty(root)) << "the confetti falls behind the window";
            Destroy(root);
        });
        stage.Frame();
        EXPECT_EQ(stage.App().world.Scene().Children().size(), 0u);
    }
}

}  // namespace
