/*
 * Pins down the order in which hooks run and when objects end, along with copying, scene changes,
 * rectangle layout, move reports and events. Most tests build a small tree of Witness components
 * on a Stage, cause a change, and compare the hooks written into one shared diary. Reading the
 * diary through Diary() also empties it, so each expectation covers just what happened since the
 * last one.
 */
#include "core/World.h"

#include <gtest/gtest.h>

#include "core/Application.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace {
using namespace engine;

// Writes each hook into the diary of its scene.
class Witness : public Component {
public:
    // Shared by all witnesses, so the order between nodes shows too. It outlives a Stage, which is
    // why tests empty it before they start.
    static std::string diary;
    std::string mark;
    Ref<Witness> friend_;
    std::function<void(Witness&, std::string_view)> also;
    // also is not described, so Copy doesn't carry it over to the twin.
    DESCRIBE(Witness, Component, mark, friend_)

protected:
    void Say(std::string_view hook) {
        diary += node.Name() + "." + std::string(hook) + " ";
        // Called after the entry is written, so whatever it sets off appears behind the hook that
        // caused it.
        if (also) also(*this, hook);
    }
    void OnBuilt() override { Say("built"); }
    void OnCreated() override { Say("created"); }
    void OnEnabled() override { Say("enabled"); }
    void OnFirstFrame() override { Say("first"); }
    void OnUpdate() override { Say("update"); }
    void OnDisabled() override { Say("disabled"); }
    void OnDestroyed() override { Say("destroyed"); }
};
std::string Witness::diary;

class EarlyWitness : public Witness {
public:
    static constexpr int CreationOrder = -100;
    DESCRIBE(EarlyWitness, Witness)
};

std::string Diary() {
    return std::exchange(Witness::diary, "");
}

std::unique_ptr<Node> Tree(const std::string& outer, const std::string& inner, bool active = true) {
    auto node = std::make_unique<Node>(outer);
    node->Add<Witness>();
    node->AddChild(inner).Add<EarlyWitness>();
    node->SetActive(active);
    return node;
}

TEST(World, RunsHooksInOrderAndInsideTheCallThatCausesThem) {
    Stage stage;
    Diary();
    // Built even though inactive: OnBuilt comes with joining the tree, the other hooks wait until
    // the node is live.
    Node& a = stage.Scene().AddChild(Tree("a", "b", false));
    EXPECT_EQ(Diary(), "a.built b.built ");
    stage.Frame();
    EXPECT_EQ(Diary(), "");
    a.SetActive(true);
    EXPECT_EQ(Diary(), "b.created a.created b.enabled a.enabled ") << "the class that asks for it is created first";
    stage.Frame();
    EXPECT_EQ(Diary(), "b.first a.first b.update a.update ");
    // With its component off, a's node going off and on touches only b, so a.disabled appears once
    // and a.enabled not at all.
    a.Get<Witness>()->SetEnabled(false);
    a.SetActive(false);
    a.SetActive(true);
    EXPECT_EQ(Diary(), "a.disabled b.disabled b.enabled ");
    Destroy(a);
    EXPECT_EQ(Diary(), "b.disabled ");
    EXPECT_TRUE(stage.Scene().Children().empty());
    stage.Frame();
    EXPECT_EQ(Diary(), "a.destroyed b.destroyed ");
}

TEST(World, ReferencesHoldUntilTheEndOfTheFrameAndTasksStopAtOnce) {
    Stage stage;
    Ref<Witness> witness = &stage.Scene().AddChild("a").Add<Witness>();
    const auto idle = []() -> Task {
        while (true) co_await NextFrame();
    };
    const TaskHandle whileOn = witness->Start(idle());
    witness->SetEnabled(false);
    EXPECT_FALSE(whileOn.Running());
    // Stop has already run for this component, so Destroy has to end this task by its own walk
    // over the subtree.
    const TaskHandle whileOff = witness->Start(idle());
    stage.Frame();
    EXPECT_TRUE(whileOff.Running()) << "a task started on an inactive host runs";
    Destroy(witness->node);
    EXPECT_FALSE(whileOff.Running());
    EXPECT_TRUE(witness);
    stage.Frame();
    EXPECT_FALSE(witness);
}

TEST(World, HooksMayDestroyAndSwitchWhatTheyLike) {
    Stage stage;
    Diary();
    auto tree = Tree("a", "b");
    tree->Get<Witness>()->also = [](Witness& self, std::string_view hook) {
        // b has had OnCreated by now but not OnEnabled; the second pass asks again and leaves it
        // out. Having been created, it still gets OnDestroyed.
        if (hook == "created") self.node.Find("b")->SetActive(false);
        // Destroys the node from inside its own hook: OnDisabled follows at once, OnDestroyed with
        // the flush later in the same frame.
        if (hook == "update") Destroy(self.node);
    };
    stage.Scene().AddChild(std::move(tree));
    EXPECT_EQ(Diary(), "a.built b.built b.created a.created a.enabled ") << "b went off before its turn to be enabled";
    stage.Frame();
    EXPECT_EQ(Diary(), "a.first a.update a.disabled a.destroyed b.destroyed ");
    stage.Frame();
    EXPECT_EQ(Diary(), "");
}

TEST(World, CopyKeepsFieldsAndTurnsInnerReferencesToItself) {
    Stage stage;
    Node& original = stage.Scene().AddChild("a", Node::Shape::Rectangle);
    Node& child = original.AddChild("b", Node::Shape::Rectangle);
    auto& outer = original.Add<Witness>();
    auto& inner = child.Add<Witness>();
    auto& stranger = stage.Scene().AddChild("c").Add<Witness>();
    outer.mark = "门";
    outer.friend_ = &inner;
    // Points outside the copied subtree, so the twin must keep the reference to the same stranger.
    inner.friend_ = &stranger;
    original.SetSize({300, 50});
    Node& copy = Copy(original, stage.Scene());
    auto& twin = *copy.Get<Witness>();
    EXPECT_EQ(twin.mark, "门");
    EXPECT_EQ(twin.friend_.Get(), copy.Find("b")->Get<Witness>());
    EXPECT_EQ(twin.friend_->friend_.Get(), &stranger);
    EXPECT_EQ(copy.Size(), glm::vec2(300, 50));
}

TEST(Scenes, SwitchKeepsItsOrderWithinOneFrame) {
    Stage stage;
    Application& application = stage.application;
    application.scenes.source = [](const std::string& name) -> Scenes::Builder {
        // An empty builder means there is no such scene, and Load throws.
        if (name == "海") return nullptr;
        return [name](Node& root) { root.AddChild(Tree(name + "1", name + "2")); };
    };
    EXPECT_THROW(application.scenes.Load("海"), std::invalid_argument);
    application.scenes.Load("镇");
    stage.Frame();
    application.scenes.unloaded.Add(
        {&application, [&](const std::string& name) { Witness::diary += "unloaded " + name + " "; }});
    application.scenes.loaded.Add(
        {&application, [&](const std::string& name) { Witness::diary += "loaded " + name + " "; }});
    // With false the load stops at 0.9 and the old scene stays active until mayActivate is set.
    const auto load = application.scenes.Load("店", false);
    const auto wait = [](std::shared_ptr<SceneLoad> load) -> Task {
        co_await Until([load] { return load->done; });
        Witness::diary += "done ";
    };
    application.Start(wait(load));
    stage.Frame();
    EXPECT_FLOAT_EQ(load->progress, 0.9f);
    EXPECT_EQ(application.scenes.Active(), "镇");
    load->mayActivate = true;
    // Drops what was written up to here, so the diary below holds only the frame that makes the
    // switch.
    Diary();
    stage.Frame();
    EXPECT_EQ(Diary(),
              "镇1.disabled 镇2.disabled 镇1.destroyed 镇2.destroyed unloaded 镇 "
              "店1.built 店2.built 店2.created 店1.created 店2.enabled 店1.enabled loaded 店 "
              "店2.first 店1.first 店2.update 店1.update done ");
}

TEST(Node, RectanglesAreRightWheneverTheyAreRead) {
    Stage stage;
    Node& screen = stage.Scene().AddChild("screen", Node::Shape::Rectangle);
    screen.SetSize({1080, 1920});
    Node& bar = screen.AddChild("bar", Node::Shape::Rectangle);
    // Margins in the order left, top, right, bottom: 1080 - 32 - 32 = 1016 wide and 1920 - 1700 -
    // 20 = 200 high.
    bar.Stretch(32, 1700, 32, 20);
    Node& button = bar.AddChild("button", Node::Shape::Rectangle);
    // Pinned by its right middle to that of the bar, 10 further in. The screen's centre is the
    // origin, so x is 540 - 32 - 10, and y is the lower edge at -960 plus the margin of 20 plus
    // half the bar's 200.
    button.SetLayout(
        {.anchorMin = {1, 0.5f}, .anchorMax = {1, 0.5f}, .pivot = {1, 0.5f}, .position = {-10, 0}, .size = {96, 96}});
    EXPECT_EQ(bar.Size(), glm::vec2(1016, 200));
    EXPECT_EQ(glm::vec2(button.WorldPosition()), glm::vec2(540 - 32 - 10, -960 + 120));
    // 1280 - 1700 - 20 = -440: a height too small for its margins turns negative instead of
    // stopping at zero.
    screen.SetSize({720, 1280});
    EXPECT_EQ(bar.Size(), glm::vec2(656, -440)) << "margins are margins";
    screen.SetSize({720, 1920});
    glm::vec3 corners[4];
    // The pivot lies on the right edge, so x is the button's own position, 360 - 32 - 10, and y is
    // half its height of 96 below the pivot.
    button.WorldCorners(corners);
    EXPECT_EQ(glm::vec2(corners[3]), glm::vec2(360 - 42, -960 + 120 - 48)) << "bottom right";
    const glm::vec3 place = button.WorldPosition();
    button.SetParent(screen, true);
    EXPECT_NEAR(glm::distance(button.WorldPosition(), place), 0, 1e-3);
}

TEST(Node, MovedNodesAreReportedOnceAndAgainAfterTheyWereTaken) {
    Stage stage;
    Node& parent = stage.Scene().AddChild("a");
    Node& child = parent.AddChild("b");
    child.ReportMoves();
    World& world = stage.application.world;
    // Asking for reports puts the node on the list once, before it has moved.
    EXPECT_EQ(world.TakeMoved().size(), 1u);
    for (int round = 0; round < 2; ++round) {
        // Only the parent changes, and twice, yet the child is listed once. The values differ
        // between rounds, so each round is a real move.
        parent.SetPosition(glm::vec3(1, 2, round));
        parent.SetScale(2.0f + static_cast<float>(round));
        ASSERT_EQ(world.TakeMoved().size(), 1u) << round;
    }
    EXPECT_TRUE(world.TakeMoved().empty());
}

TEST(Event, DeliversOverASnapshotAndStaysSilentForTheDead) {
    Stage stage;
    LogCapture log;
    struct Owner : Object {
        std::string heard;
        void Hear(int value) { heard += std::to_string(value); }
    };
    Event<int> event;
    auto first = std::make_unique<Owner>(), second = std::make_unique<Owner>();
    EXPECT_TRUE(event.AddOnce({first.get(), &Owner::Hear}));
    EXPECT_FALSE(event.AddOnce({first.get(), &Owner::Hear}));
    // Add, unlike AddOnce, takes the same listener again, so each call of the event enters second
    // once more.
    event.Add({first.get(), [&](int) {
                   event.Add({second.get(), &Owner::Hear});
                   throw std::runtime_error("spilt");
               }});
    event(1);
    EXPECT_EQ(second->heard, "") << "it came while the event ran";
    event(2);
    EXPECT_EQ(second->heard, "2");
    EXPECT_EQ(first->heard, "12");
    // One line for each of the two throws; the event catches them and goes on to the other
    // listeners.
    EXPECT_EQ(log.Lines().size(), 2u);
    EXPECT_TRUE(event.Remove({first.get(), &Owner::Hear}));
    EXPECT_FALSE(event.Remove({first.get(), &Owner::Hear}));
    first.reset();
    event(3);
    // Two entries of second hear the 3. The throwing listener belonged to first and is silent now,
    // and its entry is gone from the count as well.
    EXPECT_EQ(second->heard, "233");
    EXPECT_EQ(event.Count(), 2u);
}

}  // namespace
