/*
 * Plays tutorial chains and the way into the game on a simulated stage with a local server, and
 * checks what the player sees, what he can tap and what gets reported. The fixture logs a player
 * in, takes hold of the orchestrator and writes each end into one list: the word "completed", or
 * the id of the chain that aborted. Tests build chains in memory, let time pass through the stage
 * and then look at panels, light, logs or request counts. Loops that go frame by frame catch gaps
 * too short for a look at the end. Server trouble is set up before the step that has to meet it.
 */
#include <regex>

#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Guides/Chains/Light.test.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Profile/SelectCharacterPanel.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/NewPlayer.road.h"
#include "MainGame/Session/OnboardingDecision.h"
#include "MainGame/Session/PreloadSignals.h"
#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "graphics/LatePicture.test.h"
#include "localserver/State.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace MainGame {
namespace {

// Rows that fit several rules pin down their order: "complete and begun" has the chain in both
// lists and must give ChainCompleted. Progress that is left out is not the same as progress that
// is empty. With a character, the empty one gives StartChain and the missing one HubOnly, so a
// player whose progress is unknown is not sent through the tutorial again.
TEST(OnboardingDecision, TheFirstRuleThatFitsDecides) {
    using enum OnboardingPath;
    const StoryProgressResultModel nothing, done{.completedChains = {"first"}}, other{.completedChains = {"other"}},
        begun{.inProgress = {{.chainId = "other"}, {.chainId = "first", .currentStepId = "2"}}},
        both{.completedChains = {"first"}, .inProgress = begun.inProgress};
    const std::tuple<const char*, OnboardingSituation, OnboardingPath> cases[] = {
        {"no profile",
         {.chainId = "first", .progress = nothing, .hasProfile = false, .hasCharacter = false},
         NoProfile},
        {"far in the tasks", {.chainId = "first", .progress = begun, .isPastFirstTasks = true}, PastFirstTasks},
        {"complete", {.chainId = "first", .progress = done}, ChainCompleted},
        {"complete and begun", {.chainId = "first", .progress = both}, ChainCompleted},
        {"begun", {.chainId = "first", .progress = begun, .hasRunOnboarding = true}, ResumeChain},
        {"begun without a character", {.chainId = "first", .progress = begun, .hasCharacter = false}, NewPlayer},
        {"only a character", {.chainId = "first", .progress = nothing}, StartChain},
        {"and home again", {.chainId = "first", .progress = nothing, .hasRunOnboarding = true}, HubOnly},
        {"and no chain", {.progress = nothing}, HubOnly},
        {"other chains", {.chainId = "first", .progress = other}, HubOnly},
        {"unknown, with a character", {.chainId = "first"}, HubOnly},
        {"unknown, without one", {.chainId = "first", .hasCharacter = false}, NewPlayer},
    };
    for (const auto& [name, player, path] : cases) EXPECT_EQ(DecideOnboarding(player).path, path) << name;
    // The step has to come from the entry of the same chain. Here "other" stands first in the list
    // without a step, and "first" follows with "2".
    EXPECT_EQ(DecideOnboarding({.chainId = "first", .progress = begun}).resumeStepId, "2");
}

// ---- Chains

using enum OnboardingStepType;

class Chains : public testing::Test {
protected:
    // The log-in comes before Instance(), which can find only an orchestrator that has already
    // registered itself. Both ends go into the same list, so a test can check their order and
    // number as well as their kind.
    Chains() {
        stage.LogInAs(Rich);
        orchestrator = OnboardingOrchestrator::Instance();
        orchestrator->ChainCompleted.Add({&stage.App(), [this] { ends.push_back("completed"); }});
        orchestrator->ChainAborted.Add({&stage.App(), [this](const std::string& id) { ends.push_back(id); }});
    }
    // The chain is shared, so a test can keep its pointer and compare it with
    // LastCompletedChain(). Tests that look at aborts pass an id of their own, because that id is
    // what lands in the list of ends.
    static OnboardingOrchestrator::Chain Of(std::vector<OnboardingStep> steps, std::string id = "chain") {
        auto chain = std::make_shared<OnboardingChainSO>();
        chain->chainId = std::move(id);
        chain->steps = std::move(steps);
        return chain;
    }
    // Stops as soon as the controller names another story or none. When a second story follows in
    // the chain, the caller therefore gets the stage back at the very start of it, which is the
    // moment the tests on flashes need.
    void HurryThrough(const std::string& story) {
        while (StoryPlaybackController::Instance()->CurrentStoryId() == story)
            if (stage.Has("choice"))
                stage.Tap("choice");
            else
                stage.TapNow("continue").Run(0.05);
    }
    // The 0.2 s give a report that has just been sent time to reach the server. The count runs
    // from the start of the stage, so a later call includes what an earlier one saw.
    int Reports() {
        stage.Run(0.2);
        return stage.server.Requests("/game/story/node/complete");
    }

    GameStage stage;
    // Declared after the stage, so this reference is let go before the stage is taken down.
    Ref<OnboardingOrchestrator> orchestrator;
    std::vector<std::string> ends;
};

TEST_F(Chains, EachKindOfStepWaitsForItsOwnEnd) {
    ASSERT_TRUE(orchestrator->StartChain(Of({
        {.stepType = Timeline, .timelinePrefab = {"Cutscenes/RebirthAwakening"}},
        {.stepType = Story, .storyId = "初遇vad"},
        {.stepType = Panel, .panelKey = "SettingPanel", .waitPanelClosedKey = "SettingPanel"},
        {.stepType = Guide, .guideFlowId = "first_task", .postDelaySeconds = 2},
    })));
    // A chain is running, so both a second chain and a follow-up story must be refused, and
    // neither may disturb the steps that follow.
    EXPECT_FALSE(orchestrator->StartChain(Of({{}})));
    EXPECT_FALSE(orchestrator->PlayStoryFollowUp("初遇vad"));
    stage.Tap("skip").Gone("RebirthAwakening").ReadStory().See("SettingPanel");

    // The panel step listens for the signal with its own key. Neither the signal of another panel
    // nor the mere closing of this one ends it, so no guide may appear yet.
    SignalBus::Publish(OnboardingPanelClosedSignal{"another"});
    Panels::Close(PanelType::SettingPanel);
    stage.Run(1);
    EXPECT_FALSE(stage.Has("GuideOverlayPanel"));
    Panels::Show(PanelType::SettingPanel);
    // Now the step itself is over, but its waitPanelClosedKey names the same panel, which is
    // showing again. The guide has to wait until that is closed too.
    SignalBus::Publish(OnboardingPanelClosedSignal{"SettingPanel"});
    stage.Run(1);
    EXPECT_FALSE(stage.Has("GuideOverlayPanel"));
    Panels::Close(PanelType::SettingPanel);

    stage.Tap("hole").Run(0.5);
    // The second tap ends the guide and the pause of 2 s begins. After 1 s nothing may have ended;
    // 1.5 s later, 2.5 s in all, the chain is complete.
    stage.Tap("hole").Run(1);
    EXPECT_TRUE(ends.empty());
    stage.Run(1.5);
    EXPECT_EQ(ends, std::vector<std::string>{"completed"});
    // Four steps make one report: it belongs to the chain, not to the step.
    EXPECT_EQ(Reports(), 1);
}

TEST(NewPlayer, TheFirstCutsceneBeginsWithItsPictures) {
    GameStage stage({.judgesFrames = true});
    stage.LogInAs(Newcomer);
    ReachCharacterChoice(stage);
    stage.server.Delay("/game/user/set_identity", 3s);
    stage.Tap("enter").See("RebirthAwakening");
    stage.Run(0.5);
}

// Of whoever left in the middle of it, or right after he had chosen his character.
TEST(Introduction, GoesOnBeforeTheTownIsSeen) {
    for (const char* first : {"StoryDialogPanel", "RebirthAwakening"}) {
        GameStage stage;
        // The view makes this a comparison of the text, not of two pointers. With his chains
        // cleared, the same player starts at the cutscene instead of in the story.
        if (first == std::string_view("RebirthAwakening"))
            stage.server.Edit(Beginner, [](auto&, localserver::Player& player) { player.chains.clear(); });
        // Counts the log line about hiding the loading page. The number is taken before the tap on
        // login and has to grow, since the line may have been written before.
        const auto opened = [&] { return stage.log.Count(Severity::Info, "准备隐藏加载页"); };
        stage.Type("LoginPanel/phone", Beginner).Tap("agree");
        const size_t before = opened();
        stage.Tap("login").Await("the door opens", [&] { return opened() > before; }, 60);
        stage.See(first, 0.4);  // while it does
    }
}

TEST_F(Chains, ALaterStepTurnsToAWholeTown) {
    LatePicture picture;
    // A child whose picture has not arrived keeps the town from counting as whole, so the second
    // step has to wait for it.
    Node& house = Panels::Get(PanelType::TownPanel)->node.AddChild("late", Node::Shape::Rectangle);
    house.Add<Image>().SetSprite(std::make_shared<Sprite>(Sprite{.texture = picture.texture}));
    stage.Tap("friendsTab").See("FriendsClientsWindow");
    orchestrator->StartChain(Of({{.stepType = Panel, .panelKey = "EquipAndFashionIntroPanel"},
                                 {.stepType = Guide, .guideFlowId = "first_task", .fromTown = true}}));
    stage.See("EquipAndFashionIntroPanel");
    stage.Run(1);
    // Ends the first step. The second wants the town first and now waits for the missing picture,
    // with the friends window still in front.
    SignalBus::Publish(OnboardingPanelClosedSignal{"EquipAndFashionIntroPanel"});
    Panels::Close("EquipAndFashionIntroPanel");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("TownPanel"));
    // A tap during that wait must open nothing, because a sheet takes it.
    stage.TapNow("FriendsClientsWindow/林小满").Run(0.5);
    EXPECT_FALSE(stage.Has("MyTeamPanel")) << "it would lie over the town and the hand";
    picture.Arrive();
    stage.See("TownPanel", 0.5);
}

TEST_F(Chains, APanelComesWhole) {
    constexpr const char* Page = "EquipAndFashionIntroPanel";
    LatePicture picture;
    // The panel is loaded beforehand so that the late picture can be hung into it before the step
    // shows it.
    Panels::Preload(Page);
    Panels::Get(Page)->node.AddChild("late", Node::Shape::Rectangle).Add<RawImage>().SetTexture(picture.texture);
    orchestrator->StartChain(Of({{.stepType = Panel, .panelKey = Page}}));
    stage.Run(1);
    EXPECT_FALSE(stage.Has(Page));
    picture.Arrive();
    stage.See(Page, 0.5);
}

// The door has opened on a town that takes no tap.
TEST_F(Chains, ACutsceneThatIsLateSaysSo) {
    stage.server.Delay("/files/{bundle}", 8s, 4);
    orchestrator->StartChain(Of({{.stepType = Timeline, .timelinePrefab = {"Cutscenes/RebirthAwakening"}}}));
    // PlayCutscene waits 1 s for the file before it puts up the notice, so 2 s are enough to see
    // it.
    stage.See("CutsceneIsLate", 2);
    stage.See("RebirthAwakening");
    // The notice is a child of the sheet that blocks taps and goes with it once the cutscene has
    // entered.
    EXPECT_FALSE(stage.Has("CutsceneIsLate"));
}

TEST_F(Chains, TheTownDoesNotFlashByBetweenACutsceneAndItsStory) {
    // Multiplies the alpha of each canvas group from the picture up to the root. A picture that is
    // still fading, or whose parent is, gives less than 1 and does not count as covering: a group
    // at 1 inside one at 0.5 gives 0.5.
    const auto covers = [&](const std::string& picture) {
        float alpha = stage.Has(picture) ? 1 : 0;
        for (const Node* node = alpha > 0 ? &stage[picture].node : nullptr; node; node = node->Parent())
            if (const auto* group = node->Get<CanvasGroup>()) alpha *= group->Alpha();
        return alpha == 1;
    };
    for (const auto& [cutscene, picture] : {std::pair("RebirthAwakening", "view"), {"CapsuleManga", "page"}}) {
        orchestrator->StartChain(Of({{.stepType = Timeline, .timelinePrefab = {fmt::format("Cutscenes/{}", cutscene)}},
                                     {.stepType = Story, .storyId = "钟走慢了"}}));
        stage.See(cutscene);
        stage.Run(1);
        stage.Tap("skip");
        // Until the backdrop of the story covers the screen completely, the picture of the
        // cutscene has to. One frame in which neither does would show the town.
        for (; !covers("backdrop/town"); stage.Frame()) ASSERT_TRUE(covers(picture)) << cutscene;
        const auto* story = Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel);
        // Fewer than ten visible characters show that the text did not run on unseen behind the
        // cutscene.
        EXPECT_LT(story->DialogueText().visible, 10) << "it has only begun to speak";
        // The second round starts another chain, which would be refused while this one still runs.
        stage.Gone(cutscene, 1).ReadStory().Await("the end", [&] { return !orchestrator->IsRunning(); });
    }
}

TEST_F(Chains, TheTownDoesNotFlashByBetweenTwoStories) {
    orchestrator->StartChain(
        Of({{.stepType = Story, .storyId = "初遇rir"}, {.stepType = Story, .storyId = "飞马的约定"}}));
    stage.See("backdrop/cafe");
    HurryThrough("初遇rir");
    // The backdrop counts only while the story panel is fully opaque, since the town would shine
    // through a fading one.
    const auto isThere = [&](const char* place) {
        return stage.Has(place) && Panels::Get(PanelType::StoryDialogPanel)->node.Get<CanvasGroup>()->Alpha() == 1;
    };
    stage.Frame();
    // In each frame one of three must hold: the old backdrop stands, a curtain still carries it,
    // or the new one is there and the loop ends.
    for (; !isThere("backdrop/harbour"); stage.Frame())
        ASSERT_TRUE(isThere("backdrop/cafe") || stage.Has("curtain/cafe")) << "an empty page";
    stage.Gone("curtain/cafe", 2);
}

TEST(NewPlayer, SeesNoBrightTownBetweenTheHorsesLastWordsAndTheFirstHand) {
    GameStage stage;
    stage.frameSeconds = 0.04;
    stage.LogInAs(Beginner).ReadStory().ReadStory();
    // Checked in each frame up to the first hand, so even a short return to the bright town
    // between the story and the guide fails here.
    for (; !stage.Has("GuideOverlayPanel/finger"); stage.Frame()) ASSERT_LT(LightOn(stage), 0.8f);
    stage.Run(1);
    EXPECT_NEAR(LightOn(stage), 0.6f, 0.01f) << "of the hand's own dark";
}

TEST(NewPlayer, ReadsWhatHeOpensBeforeTheFirstHandComes) {
    GameStage stage;
    // The delay is set only after the first story, so the log-in itself stays quick and what
    // follows meets slow answers.
    stage.LogInAs(Beginner).ReadStory().server.Delay("*", 5s, 1000);
    stage.ReadStory().Tap("teamTab").See("btn_claim");
    // The page he has just opened must still have its full light after 2.5 s. A guide that had
    // begun to darken the screen would bring it below 0.95.
    stage.Run(2.5);
    EXPECT_GT(LightOn(stage), 0.95f);
}

TEST_F(Chains, TheNextStoryOverAPageIsNotTwiceAsDark) {
    stage.frameSeconds = 0.04;
    orchestrator->StartChain(
        Of({{.stepType = Story, .storyId = "第一粒胶囊"}, {.stepType = Story, .storyId = "培训材料介绍"}}));
    stage.See("StoryDialogPanel/continue");
    HurryThrough("第一粒胶囊");
    // The limit is tested inside the awaited condition and so again at each look until the second
    // story has text. It catches a page that brightens between the two stories.
    stage.Await("the next story speaks", [&] {
        EXPECT_LT(LightOn(stage), 0.65f);
        return !Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel)->DialogueText().text.empty();
    });
    stage.Run(0.5);
    // The end value catches the opposite case, a second dark sheet laid over the first: a single
    // story leaves 0.38.
    EXPECT_NEAR(LightOn(stage), 0.38f, 0.01f);
}

TEST_F(Chains, AWindowThatFollowsAStoryIsNotDimmed) {
    stage.frameSeconds = 0.02;
    for (const bool isOverWindow : {false, true}) {
        SCOPED_TRACE(isOverWindow);
        if (isOverWindow) stage.Open(PanelType::SettingPanel).Run(1);
        orchestrator->StartChain(Of({{.stepType = Story, .storyId = "第一粒胶囊"}}));
        stage.See("StoryDialogPanel/continue");
        // Loaded while the story still runs, so that the window can come up right after the last
        // words, while the dark of the story may still be there.
        Panels::Preload("GetHealthWindow");
        HurryThrough("第一粒胶囊");
        stage.Gone("StoryDialogPanel/words", 1);
        Panels::Show("GetHealthWindow");
        // Forty frames of 0.02 s cover 0.8 s. The window has its full light from its first frame
        // on, while what lies behind it stays dark throughout.
        for (int frame = 0; frame < 40; ++frame) {
            stage.Frame();
            EXPECT_EQ(LightOn(stage, &Panels::Get("GetHealthWindow")->node), 1) << frame;
            EXPECT_LT(LightOn(stage), 0.65f) << frame;
        }
        Panels::Close("GetHealthWindow");
        stage.Run(1);
        // Without another window the hub returns to full light. Over the settings the hub stays at
        // 0.38, and the settings window itself is back at 1.
        EXPECT_NEAR(LightOn(stage), isOverWindow ? 0.38f : 1, 0.01f);
        if (isOverWindow) EXPECT_EQ(LightOn(stage, &Panels::Get(PanelType::SettingPanel)->node), 1);
    }
}

// He stands there, too.
TEST_F(Chains, WhoseStoryEndsIsNotSeenAgainOnHisPageThatCloses) {
    stage.Open(PanelType::MyTeamPanel);
    // The guide step asks for the town, so his page has to close just as the story ends. That is
    // the moment at which he could be seen twice.
    orchestrator->StartChain(Of({{.stepType = Story, .storyId = "甜品店活动赠送蜡烛后"},
                                 {.stepType = Guide, .guideFlowId = "first_task", .fromTown = true}}));
    stage.See("backdrop/cafe");
    stage.Run(1);
    ASSERT_TRUE(Panels::IsPresent(PanelType::MyTeamPanel));
    while (StoryPlaybackController::Instance()->IsPlaying())
        if (stage.Has("choice"))
            stage.Tap("choice");
        else
            stage.TapNow("continue").Run(0.05);
    const AbstractBasePanel& story = *Panels::Get(PanelType::StoryDialogPanel);
    // As long as the story panel is active, it is either fully opaque or his page is already gone.
    // The page is looked up anew in each frame because closing may remove it, hence also the test
    // for null.
    for (; story.node.Active(); stage.Frame()) {
        const AbstractBasePanel* page = Panels::Get(PanelType::MyTeamPanel);
        ASSERT_TRUE(story.node.Get<CanvasGroup>()->Alpha() == 1 || !page || !page->node.Active());
    }
}

TEST_F(Chains, ACutsceneThatHasEndedDoesNotStayWhenAnotherChainGoesOn) {
    orchestrator->StartChain(Of({{.stepType = Timeline, .timelinePrefab = {"Cutscenes/RebirthAwakening"}}}));
    // The chain is over before the next call, so ResumeChain has no run to stop and no cutscene to
    // release on that path. What is left of the cutscene is the picture held over its end.
    stage.Tap("skip").Await("its end", [&] { return !ends.empty(); });
    // An empty step id means the first step.
    orchestrator->ResumeChain(Of({{.stepType = Panel, .panelKey = "SettingPanel"}}), "");
    stage.Gone("RebirthAwakening", 1);
}

TEST_F(Chains, TheTownDoesNotFlashByBetweenTheFilmOfAnOutfitAndTheMirror) {
    const auto covers = [](const PanelName& panel) {
        return Panels::IsPresent(panel) && Panels::Get(panel)->node.Get<CanvasGroup>()->Alpha() == 1;
    };
    orchestrator->StartChain(Of({{.stepType = Panel, .panelKey = "EquipAndFashionVideoPanel"},
                                 {.stepType = Panel, .panelKey = "EquipAndFashionSkeletalPanel"}}));
    stage.See("EquipAndFashionVideoPanel");
    stage.Run(1);
    // Run loads the panel of the following step during the current one, so it exists here long
    // before its turn.
    EXPECT_TRUE(Panels::Get(PanelType::EquipAndFashionSkeletalPanel)) << "its pictures take their time";
    // The film may go only when the mirror covers the screen completely. Presence alone is not
    // enough, since a panel that fades in is present too.
    while (!covers(PanelType::EquipAndFashionSkeletalPanel)) {
        ASSERT_TRUE(covers(PanelType::EquipAndFashionVideoPanel));
        stage.Frame();
    }
}

TEST_F(Chains, APopUpNeverLiesUnderTheSheetOfAPause) {
    orchestrator->StartChain(Of({{.stepType = Guide, .guideFlowId = "first_task", .postDelaySeconds = 2}}));
    stage.Tap("hole").Run(0.5);
    stage.Tap("hole");
    // Queued while the pause of 2 s is running. After 1 s it must still be held back.
    LoadQueued(PanelType::CommonBlockTipsPanel, "news");
    stage.Run(1);
    EXPECT_FALSE(Panels::IsPresent(PanelType::CommonBlockTipsPanel));
    // This tap works only if the pop-up comes after the pause and lies above any sheet that takes
    // taps.
    stage.Tap("CommonBlockTipsPanel/btn_back");
}

TEST_F(Chains, AComicIsAStepThatEndsWithItsLastPage) {
    orchestrator->StartChain(Of({{.stepType = Timeline, .timelinePrefab = {"Cutscenes/RebirthComic"}}}));
    stage.See("RebirthComic/turn");
    // Three seconds without a tap must not end the step; only turning the pages does.
    stage.Run(3);
    EXPECT_TRUE(ends.empty());
    ReadRebirthComic(stage);
    EXPECT_EQ(ends, std::vector<std::string>{"completed"});
    // The hub takes taps again, so no sheet of the step has stayed behind.
    stage.Tap("bag").See("BagPanel");
}

TEST_F(Chains, StepsWithoutContentArePassedOverAtOnce) {
    // Each step lacks just what its own type needs. Run then passes over all four without waiting
    // for anything, and the chain ends inside StartChain, before the next line.
    const auto hollow = Of({{.stepType = Timeline}, {.stepType = Story}, {.stepType = Guide}, {.stepType = Panel}});
    orchestrator->StartChain(hollow, OnboardingOrchestrator::Report::None);
    EXPECT_EQ(ends.size(), 1u);
    EXPECT_EQ(Reports(), 0);
    // An unknown step id falls back to the first step. A resumed chain is reported, unlike the
    // start above with Report::None.
    orchestrator->ResumeChain(hollow, "no such step");
    EXPECT_EQ(orchestrator->LastCompletedChain(), hollow);
    EXPECT_EQ(Reports(), 1);
    // No chain at all counts as completed. That makes the third end, after one start and one
    // resumption of the hollow chain, and LastCompletedChain() is null afterwards.
    orchestrator->StartChain(nullptr);
    EXPECT_EQ(ends.size(), 3u);
    EXPECT_EQ(orchestrator->LastCompletedChain(), nullptr);
}

TEST_F(Chains, WhatCannotBePlayedAbortsThemAndLeavesTheHubUsable) {
    const std::pair<const char*, OnboardingStep> cases[] = {
        {"cut-scene", {.stepType = Timeline, .timelinePrefab = {"Cutscenes/Missing"}}},
        {"story", {.stepType = Story, .storyId = "missing"}},
        {"guide", {.stepType = Guide, .guideFlowId = "missing"}},
        {"panel", {.stepType = Panel, .panelKey = "Missing"}},
    };
    // Each chain bears the name of its case, so the last entry in the list of ends shows that this
    // very chain aborted.
    for (const auto& [name, step] : cases) {
        orchestrator->StartChain(Of({step}, name));
        ASSERT_TRUE(stage.RunUntil([&] { return !orchestrator->IsRunning(); })) << name;
        EXPECT_EQ(ends.back(), name);
    }
    orchestrator->StartChain(Of({{.stepType = Guide, .guideFlowId = "first_task"}}, "stopped"));
    stage.See("hole");
    // A flow that is stopped from outside ends as not completed, and that aborts the chain just as
    // missing content does.
    ServiceContainer::Find<IGuideModule>()->StopFlow();
    stage.Tap("settings").See("SettingPanel");
    EXPECT_EQ(ends.back(), "stopped");
    // Five chains have aborted by now, four from the table and the stopped one, and not one of
    // them may be reported.
    EXPECT_EQ(Reports(), 0);
}

// ---- The character

TEST(SelectCharacter, ARandomNameIsAWordAnAnimalAndAFewSigns) {
    GameStage stage;
    stage.See("LoginPanel");
    // A fixed seed gives the same 200 names in each run.
    Random random(7);
    std::set<size_t> lengths;
    for (int round = 0; round < 200; ++round) {
        const std::string name = RandomNickname(random);
        std::smatch parts;
        ASSERT_TRUE(std::regex_match(name, parts, std::regex("[^ -~]{6}小[^ -~]{3,6}([2-9A-HJ-NP-Z]+)"))) << name;
        lengths.insert(static_cast<size_t>(parts.length(1)));
    }
    // Both lengths must turn up among the names, and no other.
    EXPECT_EQ(lengths, (std::set<size_t>{2, 3}));
}

TEST(SelectCharacter, TroubleAtEachRequestLeavesAWayOn) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.LogInAs(Newcomer);
    ReachCharacterChoice(stage);
    stage.Tap("female");
    EXPECT_EQ(stage["txt_IQ"].Text(), "14");  // still the founder, whom the guide has chosen
    // A name of blanks counts as empty and is turned down with a toast.
    stage.Type("nickname", "  ").Tap("enter").SeeToast("昵称不能为空").Type("nickname", "阿午");

    stage.server.Refuse("/game/user/set_nickname", "UserMessages.NICKNAME_INVALID");
    stage.server.Delay("/game/user/set_nickname", 1s);
    // The second tap falls into the second that the answer takes. It must not send the name again,
    // so the server sees a single request.
    stage.Tap("enter").TapNow("enter").SeeToast("昵称设置失败");
    EXPECT_EQ(stage.server.Requests("/game/user/set_nickname"), 1);
    stage.server.ForgetTroubles();
    stage.server.Refuse("/game/user/set_identity", "Common.BUSY");
    stage.Tap("enter").SeeToast("角色设定失败");
    stage.server.ForgetTroubles();
    // The choice goes through, but reading the profile afterwards fails. The game must go on and
    // the local profile must still carry the chosen identity and name.
    stage.server.Refuse("/game/user/profile", "Common.BUSY");
    stage.Tap("enter").See("RebirthAwakening");
    EXPECT_EQ(UserDataService::Current().Profile()->IdentityCode, "2002");
    EXPECT_EQ(UserDataService::Current().Profile()->Nickname, "阿午");
    stage.Run(0.5);
    // The panel is gone altogether, not only hidden: Get finds nothing.
    EXPECT_FALSE(Panels::Get(PanelType::SelectCharacterPanel));
}

TEST(SelectCharacter, ALostAnswerDoesNotKeepThePlayerOutside) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.LogInAs(Newcomer);
    ReachCharacterChoice(stage);
    // A refusal keeps him at the choice with a toast, as the test above shows. An answer that gets
    // lost must lead on to the cutscene instead.
    stage.server.Cut("/game/user/set_identity");
    stage.Tap("enter").See("RebirthAwakening");
}

// ---- Trouble on the way in

TEST(Arrival, WhatHasBeenPlayedDoesNotComeAgainWhenTheProgressIsLostLateOrRefused) {
    const std::string progress = "/game/story/progress";
    for (const std::string_view trouble : {"lost", "late", "refused"}) {
        GameStage stage;
        stage.frameSeconds = 0.05;
        if (trouble == "lost") stage.server.Cut(progress);
        if (trouble == "late") stage.server.Delay(progress, 6s, 3);
        // Refused up to a hundred times, so asking again does not help within the test.
        if (trouble == "refused") stage.server.Refuse(progress, "SystemMessages.NOT_FOUND", {.times = 100});
        // Twelve seconds outlast an answer that is held back for 6 s, so progress that comes late
        // has its chance to start something wrongly.
        stage.LogInAs(Rich).Run(12);
        if (trouble == "late") stage.ReadStory().Run(1);  // the greeting of the day
        EXPECT_FALSE(stage.Has("StoryDialogPanel")) << trouble;
        EXPECT_FALSE(stage.Has("GuideOverlayPanel")) << trouble;
    }
}

TEST(Arrival, ANewPlayerComesToHisChoiceThoughTheComicIsLateOrNeverComes) {
    for (const bool isLate : {true, false}) {
        GameStage stage;
        stage.frameSeconds = 0.05;
        stage.See("LoginPanel/phone");
        // The trouble begins only when loading has finished. Set earlier, it would hit the loading
        // of the game itself and not the comic.
        const auto troubleFiles = [&](const LoadingFinishedSignal&) {
            isLate ? stage.server.Delay("/files/{bundle}", 8s, 4)
                   : stage.server.Refuse("/files/{bundle}", "", {.status = 404, .times = 99});
        };
        SignalBus::Subscribe<LoadingFinishedSignal>({&stage.App(), troubleFiles});
        stage.Expect("加载失败").Expect("rebirth").Expect("comic-pages").LogInAs(Newcomer);
        if (isLate) {
            stage.See("CutsceneIsLate");
            ReadRebirthComic(stage);
        }
        // Both cases must arrive here: the late comic after it has been read, the missing one
        // without it.
        stage.See("每个角色都有自己的本事，点头像看看");
        EXPECT_FALSE(stage.Has("CutsceneIsLate"));
    }
}

TEST(Arrival, WarnsOfNothingWhenAllIsWell) {
    for (const char* phone : {Returning, Rich}) {
        GameStage stage;
        stage.LogInAs(phone).Run(1);
        // Run logs a warning for each step that it skips, so a chain with a hollow step on the way
        // in would fail here too.
        for (const LogCapture::Line& line : stage.log.Lines()) EXPECT_LT(line.severity, Severity::Warning) << line.text;
    }
}

TEST(Arrival, WithoutAProfileTheWayLeadsThroughTheLoginAgain) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.Expect("玩家资料缺失").LogInAs(Rich);
    // Takes the profile away from a player who is logged in and then enters the main scene again.
    // He is offered a retry, which leads to the login, and from there the usual way in must still
    // work.
    UserDataService::Current().ResetForLogout();
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    stage.Tap("SelectionsWindow/重试").See("LoginPanel");
    stage.Arrive().Tap("bag").See("BagPanel");
}

}  // namespace
}  // namespace MainGame
