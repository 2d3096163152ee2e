/*
 * Runs particle widgets on a stage frame by frame and counts what flies: at the start, after their
 * life is over, after a replay, and after one very long frame.
 */
#include "ui/widgets/Particles.h"

#include <gtest/gtest.h>

#include "motion/Tween.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

TEST(Particles, EndByThemselvesAndThenCostNothing) {
    InterfaceStage stage;
    Node& root = stage.ShowText(R"(<Image name="page" anchor="fill">
        <Particles name="seen"><cloud burst="5" life="0.5"/></Particles>
        <Particles name="hidden" active="false" playOnStart="false"><cloud burst="7" life="0.5"/></Particles></Image>)");
    stage.Frame();
    EXPECT_EQ(stage["seen"].As<Particles>().Count(), 5);
    stage.Run(1.2);
    EXPECT_FALSE(stage["seen"].As<Particles>().Playing());
    stage.Frame();
    EXPECT_EQ(stage.ui.Statistics().meshes, 0u);
    PlayParticles(root);
    stage.Frame();
    EXPECT_EQ(stage["seen"].As<Particles>().Count() + stage["hidden"].As<Particles>().Count(), 12);
    auto& hidden = stage["hidden"].As<Particles>();
    // Hiding clears what flies, and with `playOnStart` false showing it again starts nothing.
    hidden.node.SetActive(false);
    hidden.node.SetActive(true);
    EXPECT_FALSE(hidden.Playing());
}

TEST(Particles, OfALongFrameComeNoSoonerThanWhatMovesBesideThem) {
    InterfaceStage stage;
    // The frame of 0.5 s moves things by 0.05 s at most, so the delay of 0.25 s still runs; 0.3 s
    // more carry it past.
    Tweens::Current().longestStep = 0.05f;
    stage.ShowText(R"(<Particles name="confetti"><cloud delay="0.25" burst="5"/></Particles>)");
    stage.Frame(0.5);
    EXPECT_EQ(stage["confetti"].As<Particles>().Count(), 0);
    stage.Run(0.3);
    EXPECT_EQ(stage["confetti"].As<Particles>().Count(), 5);
}

}  // namespace
