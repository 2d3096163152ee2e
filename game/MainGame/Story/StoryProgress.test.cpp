/*
 * Checks how story progress is judged, shown as red dots and reported to the server. The tests of
 * paths and conditions call plain functions, and the one on the gates sets the caches by hand in a
 * bare Application. The others enter a PlayerStage, whose server they make refuse, delay or lose
 * requests. Within a test the order of steps matters, as later expectations build on the state
 * that earlier steps have left.
 */
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/StoryNodePath.h"
#include "MainGame/Story/StoryPendingService.h"
#include "MainGame/Story/StoryPlayabilityService.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"

namespace MainGame {
namespace {

using namespace StoryPlayabilityService;

TEST(StoryNodePath, LosesOnlyTheNumbersAtItsEnd) {
    // "0.3" shrinks to "0", which is still only a number, so the raw path comes back. "a..7" loses
    // ".7" and stops at "a.", because the empty part after its last dot does not count as a
    // number.
    const std::pair<const char*, const char*> cases[] = {
        {"intro.meet.0.3", "intro.meet"}, {"intro.0.meet", "intro.0.meet"}, {"0.3", "0.3"}, {"a..7", "a."}, {"", ""}};
    for (const auto& [raw, named] : cases) EXPECT_EQ(NormalizeNodePath(raw), named);
}

TEST(StoryPlayability, ReadsConditionsOnTheMainTask) {
    LogCapture log;
    // The second text lists the orders from 1 to 12 at which the condition holds. In "abc|<2" the
    // unreadable alternative fails by itself and leaves the other one in force, so 1 remains.
    const std::pair<const char*, const char*> cases[] = {
        {">=5 & <9|==12", "5 6 7 8 12 "}, {"11", "11 12 "}, {"<=2|>11", "1 2 12 "}, {"abc|<2", "1 "}, {">=x", ""}};
    for (const auto& [expr, expected] : cases) {
        std::string orders;
        for (int32_t order = 1; order <= 12; ++order)
            if (EvalTaskThreshold(expr, order)) orders += std::to_string(order) + " ";
        EXPECT_EQ(orders, expected) << expr;
    }
    EXPECT_TRUE(EvalTaskThreshold("", 0));
}

TEST(StoryPlayability, TheFirstGateThatIsShutGivesTheReason) {
    Application application;
    FriendDataCache& roster = FriendDataCache::Current();
    StoryProgressCoordinator& stories = StoryProgressCoordinator::Current();
    // The story has a condition for each gate except the task, which is added further down. Each
    // step below opens the gate that was named last or shuts an earlier one.
    StoryTriggerInfo story{.storyName = "tea", .stages = {0, 1}, .stageAffection = {60, 0}, .preStoryName = "cake"};
    const auto reason = [&] { return IsPlayable(&story, "zsf").reason; };

    EXPECT_EQ(reason(), "角色尚未成为朋友（无阶段/好感度数据）");
    // One below the 60 that the first stage asks for.
    roster.Set({.relationId = 1, .friendId = "zsf", .affection = 59});
    EXPECT_EQ(reason(), "好感度 59 未达阈值 60");
    // The affection of 59 is still too low for the first stage, but the stage itself is judged
    // before it and now gives the reason.
    roster.UpdateStatus(1, RelationStatus::Downline);
    EXPECT_EQ(reason(), "当前阶段(status=2)不在可播集合 [0,1]");
    // The second stage has a threshold of 0, so 59 is enough and the story before this one is the
    // next obstacle.
    roster.UpdateStatus(1, RelationStatus::Customer);
    EXPECT_EQ(reason(), "前置剧情未完成: cake");
    stories.MarkPlayedLocally("cake");
    EXPECT_TRUE(IsPendingTrigger(&story, "zsf"));
    // The task gate comes before that of the previous story, and no task data has been loaded
    // here, so any expression at all locks the story.
    story.taskThresholdExpr = "3";
    EXPECT_EQ(reason(), "任务数据未就绪（保守锁定）");

    // Having been played outweighs the task gate, which is still shut: the story can be watched
    // again but no longer waits.
    stories.MarkPlayedLocally("tea");
    EXPECT_TRUE(IsPlayable(&story, "zsf") && !IsPendingTrigger(&story, "zsf"));
    story.judgeChainId = "chain";
    EXPECT_FALSE(IsPlayed(&story)) << "only the chain counts then";
    OnboardingProgressCache::Current().Progress = StoryProgressResultModel{.completedChains = {"chain"}};
    EXPECT_TRUE(IsPlayed(&story));
}

TEST(StoryPending, RedDotsCountWhatWaitsAndGoWithTheAccount) {
    PlayerStage stage;
    stage.Enter(Returning);
    // The relation gate needs the roster: without the character in it, a story that names stages
    // would not be pending.
    ASSERT_TRUE(stage.Wait(FriendDataService::Current().EnsureLoaded()));
    const auto dots = [] { return ServiceContainer::Find<IRedDotModule>()->GetCount("Story/zsf"); };
    StoryPendingService::Current().RefreshRedDots("zsf");
    // The first refresh may have to wait for the table, so its dots are waited for.
    ASSERT_TRUE(stage.RunUntil([&] { return dots() > 0; }));

    const std::string name = StoryPendingService::ResolveCharacterName("zsf");
    const StoryTriggerInfo* first = TryGetPendingStory(name, "zsf");
    StoryProgressCoordinator::Current().MarkPlayedLocally(first->storyName);
    StoryPendingService::Current().RefreshRedDots("zsf");
    // The table is loaded by now, so the refresh has finished within the call and the count can be
    // read at once.
    EXPECT_EQ(ServiceContainer::Find<IRedDotModule>()->GetCount("Story/zsf/" + std::to_string(first->storyId)), 0);
    // Each waiting story adds 1 to the node of its character, so that node equals their number.
    EXPECT_EQ(dots(), std::ssize(CollectPendingStories(name, "zsf")));

    // Another account enters: neither the dots nor the mark of the played story may pass over to
    // it.
    stage.Enter(Rich);
    EXPECT_EQ(dots(), 0);
    EXPECT_FALSE(IsPlayed(first));
}

// The game has marked it by then, as nobody waits for the server.
TEST(StoryProgress, AStoryThatTheServerRefusesIsNotKnownThere) {
    constexpr const char* path = "/game/story/node/complete";
    for (const char* refused : {"*", path}) {  // with the look at the progress, or without
        PlayerStage stage;
        stage.Enter(Returning);
        auto& stories = StoryProgressCoordinator::Current();
        // Puts the story into the cache although the server has not confirmed it. The report must
        // not take this for proof that it has arrived.
        OnboardingProgressCache::Current().Progress = StoryProgressResultModel{.completedChains = {"tea"}};
        stage.server.Refuse(path, "down", {.status = 503, .times = 1});
        const auto report = stories.ReportStoryCompleted("tea");
        // The next refusal is set up only after the first request has come in, so that the 503 is
        // the first answer.
        ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(path) == 1; }));
        stage.server.Refuse(refused, "ValidationMessages.JSON_OBJECT_REQUIRED", {.times = 2});

        EXPECT_EQ(stage.Wait(report).fate, Fate::Refused) << refused;
    }
}

TEST(StoryProgress, AnAnswerOnItsWayForgetsNothingThatHasBeenPlayedMeanwhile) {
    constexpr const char *path = "/game/story/node/complete", *progress = "/game/story/progress";
    PlayerStage stage;
    stage.Enter(Returning);
    auto& stories = StoryProgressCoordinator::Current();
    ASSERT_TRUE(stage.Wait(stories.LoadProgress()));
    // Leaves the report of "tea" without a clear result, which makes it look at the progress.
    stage.server.Refuse(path, "down", {.status = 503});
    stage.server.Refuse(path, "ValidationMessages.JSON_OBJECT_REQUIRED");
    stage.server.Delay(progress, 3s);
    const auto tea = stories.ReportStoryCompleted("tea");  // the progress has to tell whether the first try has worked
    // LoadProgress made the first of these requests; the second is the look for "tea", now held
    // back for three seconds.
    ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(progress) == 2; }));
    // "cake" is completed while that answer is still on its way. When the answer is loaded into
    // the cache, it must leave this mark in place.
    ASSERT_TRUE(stage.Wait(stories.ReportStoryCompleted("cake")));
    stage.Wait(tea);
    EXPECT_TRUE(OnboardingProgressCache::Current().IsChainCompleted("cake"));
}

TEST(StoryCheckpoints, HoldTheDialogueUntilTheServerHasHeardThem) {
    constexpr const char* path = "/game/story/progress/checkpoint";
    PlayerStage stage;
    stage.Enter(Returning);
    StoryCheckpointReporter& reporter = StoryProgressCoordinator::Current().checkpoints;
    std::vector<bool> blocked;
    reporter.InputBlockedChanged.Add({&stage.App(), [&](bool isBlocked) { blocked.push_back(isBlocked); }});
    reporter.OnChoiceRequest({.ChoiceIndex = 0});
    EXPECT_FALSE(reporter.IsReporting()) << "no step runs";

    reporter.OnStepStarted({.ChainId = "tea", .StepId = "pour", .ConfigVersion = 1});
    stage.server.Cut(path);
    reporter.OnChoiceRequest({.ChoiceIndex = 0});
    reporter.OnChoiceRequest({.ChoiceIndex = 1});
    stage.Tap("重试");
    EXPECT_TRUE(stage.RunUntil([&] { return !reporter.IsReporting(); }));
    // Two choices in a row block the input once and free it once, not once for each report.
    EXPECT_EQ(blocked, (std::vector{true, false}));
    // Two choices but three requests, as the one that was cut off is sent again after the tap.
    EXPECT_EQ(stage.server.Requests(path), 3);
}

}  // namespace
}  // namespace MainGame
