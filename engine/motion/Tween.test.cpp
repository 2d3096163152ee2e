/*
 * Checks tweens by stepping a stage with chosen seconds and comparing where its node stands and
 * which callbacks were heard, in order. The fixture owns the node, the heard words and the handles
 * kept by Listen; its Move is linear, so that places can be reckoned in the head. The easing
 * curves are checked last, apart from the stage.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "motion/NodeTweens.h"
#include "testing/Allocations.h"
#include "testing/Stage.h"

using namespace engine;
using testing::ElementsAre;

namespace {

struct Motion : testing::Test {
    Stage stage;
    Node& node = stage.Scene().AddChild("piece");
    std::vector<std::string> heard;

    float X() const { return node.Position().x; }
    Tween Move(float x, float seconds) { return MoveTo(node, {x, 0, 0}, seconds).SetEase(Ease::Linear); }
    auto Hear(std::string word) {
        return [this, word] { heard.push_back(word); };
    }
    // Completion is heard through the node, the end through the application, so the node's death
    // silences only the first. The reference points into `kept` and holds until the next Listen.
    Tween& Listen(Tween tween, const std::string& name) {
        kept.push_back(std::move(tween));
        return kept.back()
            .OnCompleted(&node, Hear(name + " completed"))
            .OnEnded(&stage.application, Hear(name + " ended"));
    }
    std::vector<Tween> kept;
};

}  // namespace

TEST_F(Motion, MovesFromWhereTheNodeIsWhenItBegins) {
    Tween tween = Move(10, 1).SetDelay(0.5f);
    stage.Frame(0.25);
    node.SetPosition({2, 0, 0});
    // The two quarters use up the delay, so the start is read here, as 2. Half a second later the
    // node is half way from 2 to 10.
    stage.Frame(0.25);
    EXPECT_EQ(X(), 2);
    stage.Frame(0.5);
    EXPECT_FLOAT_EQ(X(), 6);
    node.SetPosition({-1, 0, 0});  // whoever else writes the value loses it again
    stage.Frame(0.5);
    EXPECT_EQ(X(), 10);
    EXPECT_FALSE(tween.Running());
}

TEST_F(Motion, NothingHappensInsideTheCallThatMakesATween) {
    Listen(Move(10, 0), "at once");
    Tween::FromTo(node, [](Node& it, float y) { it.SetPosition({it.Position().x, y, 0}); }, 5.f, 6.f, 1);
    EXPECT_EQ(node.Position(), glm::vec3(0, 5, 0));  // but a given start holds immediately
    EXPECT_THAT(heard, ElementsAre());
    stage.Frame();
    EXPECT_EQ(X(), 10);
    EXPECT_THAT(heard, ElementsAre("at once completed", "at once ended"));
}

TEST_F(Motion, KillingLeavesThingsAsTheyAre) {
    Listen(Move(10, 1), "move");
    stage.Frame(0.5);
    Tweens::Current().Kill(node);
    // The second kill finds the run over and must not report its end again.
    Tweens::Current().Kill(node);
    stage.Run(1);
    EXPECT_FLOAT_EQ(X(), 5);
    EXPECT_THAT(heard, ElementsAre("move ended"));
    EXPECT_FALSE(Tweens::Current().AnyOf(node));
}

TEST_F(Motion, EndsWithItsTarget) {
    Listen(Move(10, 1), "move");
    Node& other = stage.Scene().AddChild("other");
    // Three ways to depend on the node: as target, by binding, and through members. The sequence
    // loops for ever, so only the node's death can end it.
    Listen(ScaleTo(other, 2, 1), "bound").BindTo(node);
    Listen(Sequence().Append(Move(1, 1)).Append(Move(0, 1)).SetLoops(-1), "sequence");
    stage.Frame();
    Destroy(node);
    stage.Frame();
    // What the dead node would have heard is lost, what others wait for is not.
    EXPECT_THAT(heard, ElementsAre("move ended", "bound ended", "sequence ended"));
}

TEST_F(Motion, CallbacksMayDoAnything) {
    int rounds = 0;
    // The first two rounds make a tween that waits for the next frame, so there is one round a
    // frame; the third destroys the node, target and listener at once, inside its own callback.
    std::function<void()> again = [&] {
        if (++rounds == 3) return Destroy(node);
        Tweens::Current().Kill(node);
        Move(0, 0).OnCompleted(&node, again);
    };
    Move(0, 0).OnCompleted(&node, [] { FAIL() << "was replaced"; }).OnCompleted(&node, again);
    for (int frame = 1; frame <= 5; frame++) {
        stage.Frame();
        EXPECT_EQ(rounds, std::min(frame, 3));
    }
}

TEST_F(Motion, LoopsEndWhereTheyShould) {
    // Back and forth three times goes 0 to 10, to 0 and to 10 again: 5, 10, 5, 0, 5, 10, and then
    // it stays.
    const struct {
        int loops;
        Tween::Loop loop;
        std::vector<float> places;  // every half second of one-second loops
    } cases[] = {
        {2, Tween::Loop::Restart, {5, 0, 5, 10, 10}},
        {2, Tween::Loop::BackAndForth, {5, 10, 5, 0, 0}},
        {3, Tween::Loop::BackAndForth, {5, 10, 5, 0, 5, 10, 10}},
        {-1, Tween::Loop::BackAndForth, {5, 10, 5, 0, 5, 10, 5, 0}},
    };
    for (const auto& [loops, loop, places] : cases) {
        node.SetPosition({0, 0, 0});
        Tween tween = Move(10, 1).SetLoops(loops, loop);
        for (size_t i = 0; i < places.size(); i++) {
            stage.Frame(0.5);
            // At the very turn a restart shows either side of it.
            if (loop == Tween::Loop::Restart && i == 1) continue;
            EXPECT_NEAR(X(), places[i], 1e-3) << loops << " loops, step " << i;
        }
        EXPECT_EQ(tween.Running(), loops < 0);
        tween.Kill();
    }
}

TEST_F(Motion, SequencesKeepTheirOrder) {
    // In seconds: the move takes 0 to 1, the scale 0 to 0.5, "there" comes at 1, the interval
    // lasts to 2, the inner sequence takes 2 to 3. The turn put at -4 starts at 0.
    Sequence sequence;
    sequence.Append(Move(10, 1))
        .Join(ScaleTo(node, 3, 0.5f))
        .Call(&node, Hear("there"))
        .Interval(1)
        .Append(Sequence().Append(Move(20, 0.5f)).Append(Move(0, 0.5f)))
        .Insert(-4, TurnTo(node, 90, 1).SetEase(Ease::Linear))
        .CallAt(0.25f, &node, Hear("early"));
    Listen(sequence, "all");
    stage.Frame(0.5);
    EXPECT_FLOAT_EQ(X(), 5);
    EXPECT_FLOAT_EQ(node.Scale().x, 3);
    // Half way is 45 degrees, and a quaternion holds the sine of half its angle.
    EXPECT_NEAR(node.Rotation().z, std::sin(glm::radians(22.5)), 1e-4);
    stage.Frame(1.25);
    EXPECT_FLOAT_EQ(X(), 10);
    // At 2.75 the inner sequence is at 0.75, half way from 20 back to 0.
    stage.Frame(1);  // over the end of one member and into the next
    EXPECT_FLOAT_EQ(X(), 10);
    stage.Frame(0.25);
    EXPECT_FLOAT_EQ(X(), 0);
    EXPECT_THAT(heard, ElementsAre("early", "there", "all completed", "all ended"));

    Listen(Sequence(), "empty");
    stage.Frame();
    EXPECT_EQ(heard.back(), "empty ended");
}

TEST_F(Motion, SequencesLoopAsAWhole) {
    Listen(Sequence().Append(Move(10, 0.5f)).Call(&node, Hear("top")).Append(Move(4, 0.5f)).SetLoops(2), "twice");
    // 0.75 is half way from 10 to 4, 1.25 is 0.25 into the second loop, and 2 is the end.
    stage.Frame(0.75);
    EXPECT_FLOAT_EQ(X(), 7);
    stage.Frame(0.5);
    EXPECT_FLOAT_EQ(X(), 5);  // the second loop starts where the first did
    stage.Frame(0.75);
    EXPECT_FLOAT_EQ(X(), 4);
    EXPECT_THAT(heard, ElementsAre("top", "top", "twice completed", "twice ended"));

    Sequence back;
    back.Append(Move(10, 0.5f)).Append(Move(20, 0.5f)).SetLoops(-1, Tween::Loop::BackAndForth);
    // The way out takes 4 to 10 to 20 in a second. 1.25 lies on the way back at place 0.75, 1.75
    // at 0.25, and 2.25 is 0.25 into the next way out.
    stage.Frame(1.25);
    EXPECT_FLOAT_EQ(X(), 15);
    stage.Frame(0.5);
    EXPECT_FLOAT_EQ(X(), 7);  // between 4, where the first member began, and 10
    stage.Frame(0.5);
    EXPECT_FLOAT_EQ(X(), 7);
}

TEST_F(Motion, KillingAMemberStopsOnlyThatMember) {
    Node& other = stage.Scene().AddChild("other");
    Listen(Sequence().Append(Move(10, 1)).Join(ScaleTo(other, 3, 1)), "both");
    stage.Frame(0.5);
    Tweens::Current().Kill(node);
    stage.Frame(0.25);
    EXPECT_FLOAT_EQ(X(), 5);
    EXPECT_GT(other.Scale().x, 2);
    EXPECT_THAT(heard, ElementsAre());
    // Killing the last living member ends the sequence inside this call, with no frame needed.
    Tweens::Current().Kill(other);
    EXPECT_THAT(heard, ElementsAre("both ended"));
}

TEST_F(Motion, PausesAndFollowsItsClock) {
    Tween tween = Move(8, 1);
    const auto step = [&] {
        const float before = X();
        stage.Frame(0.125);
        return X() - before;
    };
    EXPECT_FLOAT_EQ(step(), 1);
    tween.Pause();
    EXPECT_EQ(step(), 0);
    tween.Resume();
    Tweens::Current().PauseAll();
    EXPECT_EQ(step(), 0);
    Tweens::Current().ResumeAll();
    stage.application.clocks.SetTimeScale(0);
    EXPECT_FLOAT_EQ(step(), 1);  // the interface moves in a paused game
    tween.Kill();
    Move(8, 1).SetClock(Clock::Scaled);
    EXPECT_EQ(step(), 0);
}

TEST_F(Motion, WhatOnlyPleasesMovesFifteenTimesASecondAndNotBelowAnotherScreen) {
    bool covered = false;
    Tweens::Current().isCovered = [&](const Node& moved) { return &moved == &node && covered; };
    Move(60, 2).SetCalm();
    const auto movesIn = [&](int frames) {
        int moves = 0;
        for (int frame = 0; frame < frames; ++frame) {
            const float before = X();
            stage.Frame();
            moves += X() != before;
        }
        return moves;
    };
    movesIn(8);
    EXPECT_FALSE(Tweens::Current().Moving());
    EXPECT_EQ(movesIn(60), 15);
    const float at = X();
    // 60 in 2 seconds is 0.5 a frame, so 34 after 68 frames; a single beat moves 2, which the
    // tolerance leaves room for.
    EXPECT_NEAR(at, 34, 3) << "at its full pace";
    covered = true;
    EXPECT_EQ(movesIn(60), 0);
    covered = false;
    // Just over a fifteenth of a second holds one beat, worth 2; the covered second is not made
    // up.
    stage.Run(0.07);
    EXPECT_NEAR(X(), at + 2, 0.1f) << "it goes on from where it stood";
    Move(0, 1);
    EXPECT_TRUE(Tweens::Current().Moving());
}

TEST_F(Motion, TasksWaitForTheEnd) {
    // Everything comes in as parameters, which are copied into the coroutine's frame; captures
    // would stay in the lambda object.
    const auto wait = [](Tween tween, std::vector<std::string>* heard) -> Task {
        co_await tween;
        heard->push_back("went on");
        co_await tween;  // has ended: no wait
        heard->push_back("at once");
    };
    Tween tween = Move(1, 1);
    stage.application.Start(wait(tween, &heard));
    stage.Frame();
    EXPECT_THAT(heard, ElementsAre());
    tween.Kill();
    // Woken by the kill, the task passes the second co_await without waiting, so both words come
    // in one frame.
    stage.Frame();
    EXPECT_THAT(heard, ElementsAre("went on", "at once"));
}

TEST_F(Motion, RunsWithoutAllocating) {
    // Endless one-second laps, so the measured frames include turns, rewinds and calls.
    Sequence().Append(Move(10, 1)).Join(PunchScale(node, glm::vec3(1), 1)).Call(&node, [] {}).SetLoops(-1);
    MoveTo(node, {0, 0, 5}, 3);
    // Beginning may still allocate, so this frame comes before the count.
    stage.Frame();
    const size_t before = AllocationCount();
    for (int i = 0; i < 150; i++) stage.Frame();
    EXPECT_EQ(AllocationCount(), before);
}

TEST_F(Motion, PunchesAndShakesComeToRest) {
    Node& tile = stage.Scene().AddChild("tile", Node::Shape::Rectangle);
    tile.SetAnchoredPosition({30, 40});
    PunchScale(tile, glm::vec3(0.2f), 0.3f, {.swings = 6});
    ShakePlace(tile, {10, 0}, 0.3f, {.randomness = 90, .harmonic = true});
    float least = 1, most = 1, farthest = 0;
    // 17 frames stay just short of 0.3 seconds, so both are still moving; the run below takes them
    // past their end.
    for (int i = 0; i < 17; i++) {
        stage.Frame();
        least = std::min(least, tile.Scale().x);
        most = std::max(most, tile.Scale().x);
        farthest = std::max(farthest, std::abs(tile.Layout().position.x - 30));
        EXPECT_EQ(tile.Layout().position.y, 40);
    }
    EXPECT_GT(most, 1.1f);
    EXPECT_LE(most, 1.2f);
    EXPECT_LT(least, 0.95f);
    EXPECT_GT(farthest, 2);
    EXPECT_LE(farthest, 10);
    stage.Run(0.1);
    EXPECT_FLOAT_EQ(tile.Scale().x, 1);
    EXPECT_FLOAT_EQ(tile.Layout().position.x, 30);
}

TEST(Easing, FamiliesMeetTheirEndsAndMirror) {
    for (int i = static_cast<int>(Ease::Linear); i <= static_cast<int>(Ease::InOutBounce); i++) {
        const auto ease = static_cast<Ease>(i);
        EXPECT_NEAR(Evaluate(ease, 0), 0, 1e-3) << i;
        EXPECT_NEAR(Evaluate(ease, 1), 1, 1e-3) << i;
        EXPECT_EQ(Evaluate(ease, 7), Evaluate(ease, 1));
    }
    // InQuad gives 0.5 * 0.5 = 0.25, InCirc 1 - sqrt(1 - 0.36) = 0.2 and OutExpo 1 - 2^-5 =
    // 0.96875.
    const struct {
        Ease ease;
        float share, place;
    } cases[] = {
        {Ease::Unset, 0.5f, 0.75f},        {Ease::InQuad, 0.5f, 0.25f},          {Ease::InOutCubic, 0.25f, 0.0625f},
        {Ease::OutBack, 0.5f, 1.0876975f}, {Ease::InOutSine, 0.25f, 0.1464466f}, {Ease::OutBounce, 0.5f, 0.765625f},
        {Ease::InCirc, 0.6f, 0.2f},        {Ease::OutExpo, 0.5f, 0.96875f},      {Ease::OutElastic, 0.5f, 1.015625f},
    };
    for (const auto& [ease, share, place] : cases)
        EXPECT_NEAR(Evaluate(ease, share), place, 1e-5) << static_cast<int>(ease);
}
