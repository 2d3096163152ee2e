/*
 * Tests tasks at three levels: the cache and the overlay by themselves, TaskManager against a
 * local server, and the main task widget through taps. The overlay's fixture feeds lists and
 * pushes by hand, so its cases need no server. The others prepare the player's state on the
 * server, then delay, repeat, cut or refuse its answers to bring about a certain order of events.
 * That trouble has to be set up before the request it is meant for.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/StoryPlayabilityService.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

TEST(MainLine, KnowsItsCurrentTaskAndWhatLiesBehind) {
    struct Case {
        std::vector<std::pair<int, int>> ordersAndStatus;
        int current, completedUpTo;
    };
    // Status 0 is in progress, 1 completed and 2 claimed. A task in progress is current even if an
    // unclaimed one lies before it; with none in progress, the first unclaimed one is. In the
    // third case the list starts at 4, so 1 to 3 count as done. When all are claimed, thresholds
    // up to 9 pass; with an empty list, just 0 does.
    for (const Case& it : std::vector<Case>{{{{1, 2}, {2, 1}, {3, 0}}, 3, 2},
                                            {{{1, 1}, {2, 1}}, 1, 2},
                                            {{{4, 0}, {5, 0}}, 4, 3},
                                            {{{1, 2}}, 0, 9},
                                            {{}, 0, 0}}) {
        GameTaskListResultModel list;
        for (const auto& [order, status] : it.ordersAndStatus)
            list.mainTasks.push_back({.status = status, .sortOrder = order});
        TaskDataCache cache;
        cache.ReplaceAll(list);
        EXPECT_EQ(cache.CurrentMainTask() ? cache.CurrentMainTask()->sortOrder : 0, it.current);
        for (int order = 0; order <= 9; ++order)
            EXPECT_EQ(cache.IsMainTaskCompletedBySortOrder(order), order <= it.completedUpTo) << order;
    }
}

struct Overlay : testing::Test {
    Overlay() { List(3); }
    // True when it asks for another. The claimed daily task must not count as a confirmation of the main one.
    bool List(int32_t progress) {
        // Each call replaces the tasks with new ones, as a fetch would, so what is shown
        // afterwards comes from the overlay's memory.
        cache.ReplaceAll(
            {.mainTasks =
                 {{.taskId = 7, .currentProgress = progress, .targetValue = 10, .triggerEventTypes = {"sold"}}},
             .dailyTasks = {{.taskId = 8, .status = TaskStatus::Claimed}}});
        return overlay.ApplySnapshotToOverlay();
    }
    bool Push(int32_t progress, std::optional<int64_t> version, int32_t target = 10) {
        return overlay.OnTaskProgressPush({7, progress, target, version});
    }
    int32_t Shown() { return cache.Find(7)->currentProgress; }

    LogCapture log;
    TaskDataCache cache;
    TaskProgressOverlay overlay{cache};
};

TEST_F(Overlay, ShowsStepsAtOnceAndTakesBackOnlyWhatTheServerHasNotCounted) {
    // The task counts "sold" alone, so another event gets no handle.
    EXPECT_FALSE(overlay.Begin("upgraded", 1).IsValid());
    const TaskOptimisticHandle step = overlay.Begin("sold", 2);
    EXPECT_EQ(Shown(), 5);
    // The list still says 3, and the 2 pending steps are put on top of it again.
    List(3);
    EXPECT_EQ(Shown(), 5);
    // The server has counted one of the two steps, so 4 plus 1 pending still shows 5.
    Push(4, 1);
    EXPECT_EQ(overlay.DescribeLedger(7), "ledger[权威=4,未确认乐观=1,显示=5,上限=10,hasAuthority=True]");
    // One step is left to take back; the second rollback finds nothing more under this handle.
    EXPECT_TRUE(overlay.Rollback(step));
    EXPECT_FALSE(overlay.Rollback(step));
    EXPECT_EQ(Shown(), 4);

    // 4 and 9 make 13, but the target caps the display at 10. A full bar doesn't complete the
    // task: that is for the server to say.
    overlay.Commit(overlay.Begin("sold", 9));
    EXPECT_EQ(Shown(), 10);
    EXPECT_EQ(cache.Find(7)->status, TaskStatus::InProgress);
    EXPECT_FALSE(overlay.Begin("sold", 1).IsValid());
}

TEST_F(Overlay, IgnoresOldNewsAndOldHandles) {
    EXPECT_TRUE(Push(6, 9));
    // Refused for its version, although its progress is higher; the next one has no version and is
    // refused for its lower progress.
    EXPECT_FALSE(Push(7, 7));
    EXPECT_FALSE(Push(5, {}));
    List(4);
    EXPECT_EQ(Shown(), 6);
    // A target of 0 sets no limit, so 12 is shown in full.
    EXPECT_TRUE(Push(12, 10, 0));
    EXPECT_EQ(Shown(), 12);

    // The handle outlives the ledger it came from. After Clear the same task gets a new ledger and
    // a new step, which the old handle must not undo.
    const TaskOptimisticHandle old = overlay.Begin("sold", 1);
    overlay.Clear();
    List(0);
    overlay.Begin("sold", 1);
    EXPECT_FALSE(overlay.Rollback(old));
}

TEST_F(Overlay, HoldsAPushedCompletionAgainstThreeListsAndNoMore) {
    overlay.OnTaskCompleted(7);
    // Even a push with a first version can't reopen the completed task.
    EXPECT_FALSE(Push(4, 1));
    for (int denial = 1; denial <= 3; ++denial) {
        // Each list has the task in progress at 3, yet it stays completed at 10 of 10 and another
        // fetch is asked for.
        EXPECT_TRUE(List(3));
        EXPECT_EQ(cache.Find(7)->status, TaskStatus::Completed);
        EXPECT_EQ(Shown(), 10);
    }
    // The fourth denial is believed. The completion had erased the ledger, so the progress starts
    // again from the list's 3.
    EXPECT_FALSE(List(3));
    EXPECT_EQ(cache.Find(7)->status, TaskStatus::InProgress);
    EXPECT_EQ(Shown(), 3);
}

// Makes the event happen on the server, which leaves the player with a main task ready to be
// claimed.
void MakeACustomer(PlayerStage& stage) {
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) {
        localserver::Happened(world, player, {.event = "evt.customer.made", .friendCode = "zsf"});
    });
}

// The task that the player sees as done: a second tap means the same one.
Sent ClaimTask() {
    struct Tapped {
        int32_t playerId = 0, taskId = 0;
    };
    // Kept in the application so that it lasts from one tap to the next. After a claim the current
    // task is another one, and asking again would claim that instead; a change of player picks
    // anew.
    Tapped& tapped = Application::Current().Service<Tapped>();
    if (const int32_t playerId = UserDataService::Current().Profile()->PlayerId; tapped.playerId != playerId)
        tapped = {playerId, TaskManager::Current().CurrentMainTask()->taskId};
    return Succeeded(TaskManager::Current().Claim(tapped.taskId));
}

// The dessert shop's coins would be counted too.
constexpr const char* WithoutIncome = R"({"shop":{"unlocked":false}})";

INSTANTIATE_TEST_SUITE_P(Tasks, Commands,
                         testing::Values(CommandCase{.name = "ClaimTask",
                                                     .path = "/game/task/claim",
                                                     .changes = WithoutIncome,
                                                     .prepare = MakeACustomer,
                                                     .send = ClaimTask,
                                                     .effect = InAccount({"bag", "03302"}),
                                                     .told = Told{.pending = "领取请求无响应",
                                                                  .screen = PanelType::TownPanel,
                                                                  .taps = {"mainTask/领取"}}}),
                         NameOfCommand);

// Leaves task 24 as the player's sole task, completed but not claimed. The old tasks are cleared
// first, and the new one must be opened before its status is set, as back() refers to it.
static void HaveDoneTheLastTask(localserver::World& world, localserver::Player& player) {
    player.tasks.clear();
    localserver::OpenMainTask(world, player, 24);
    player.tasks.back().status = TaskStatus::Completed;
}

TEST(MainTaskWidget, ShowsTheRewardOfAClaimWhoseAnswerWasLost) {
    GameStage stage;
    stage.server.Edit(Returning, [](auto& world, auto& player) {
        localserver::Happened(world, player, {.event = "evt.customer.made", .friendCode = "zsf"});
    });
    int claimed = 0;
    SignalBus::Subscribe<TaskClaimedSignal>({&stage.App(), [&](auto&) { ++claimed; }});
    // The cut comes after the login, so it hits the claim that the tap sends. The reward must
    // still be shown, and the signal must come once.
    stage.LogInAs(Returning).server.Cut("/game/task/claim");
    stage.Tap("mainTask/领取").Tap("获得奖励").Gone("ItemObtainedWindow");
    EXPECT_EQ(claimed, 1);
}

TEST(MainTaskWidget, ShowsTheLastRewardOnceThoughTheNextListIsLate) {
    GameStage stage;
    stage.server.Edit(Rich, HaveDoneTheLastTask);
    // Login gets its list before the refusals begin. From here on the claimed task can't be
    // replaced by a newer list.
    stage.LogInAs(Rich).server.Refuse("/game/task/list", "", {.status = 503, .times = 100'000});
    stage.Tap("mainTask/领取").Tap("GetRareItemWindow/收下").Tap("获得奖励").Gone("ItemObtainedWindow");
    // With all requests refused, the toast about the claimed reward can't come from a server's
    // answer: the client has to remember what was paid.
    stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
    stage.Tap("mainTask/领取").SeeToast("奖励已领取", 20);
    // The list gets through again and shows that no main task is left; the reward windows must not
    // open a second time.
    stage.server.ForgetTroubles();
    stage.See("暂无主线任务", 40);
    EXPECT_FALSE(stage.Has("GetRareItemWindow") || stage.Has("ItemObtainedWindow"));
}

TEST(MainTaskWidget, SaysNothingWhereNothingLeadsToTheTask) {
    GameStage stage;
    stage.LogInAs(Returning);
    // The task names no trigger, scene or friend, so there is nowhere to lead the player. The
    // cache is filled directly, and NotifyChanged lets the widget know.
    TaskDataCache::Current().ReplaceAll({.mainTasks = {{.taskId = 7, .description = "去海边走走", .targetValue = 1}}});
    TaskDataCache::Current().NotifyChanged();
    const size_t toasts = stage.Toasts().size();
    stage.Tap("mainTask/前往").Run(1);
    EXPECT_EQ(stage.Toasts().size(), toasts) << stage.Toast();
}

TEST(MainLine, IsKnownToBeFinishedAfterItsLastTask) {
    PlayerStage stage;
    stage.Enter();
    stage.server.Edit(stage.Number(), HaveDoneTheLastTask);
    stage.LoadCaches();
    ASSERT_TRUE(stage.Wait(TaskManager::Current().Claim(TaskManager::Current().CurrentMainTask()->taskId)));
    ASSERT_TRUE(stage.Wait(TaskManager::Current().RefreshFromServer()));
    // An account without a current task could also be one whose tasks are unknown; the thresholds
    // below must pass nevertheless.
    EXPECT_FALSE(TaskManager::Current().CurrentMainTask());
    EXPECT_TRUE(TaskManager::Current().IsMainTaskCompletedBySortOrder(24));
    EXPECT_TRUE(TaskManager::Current().IsMainTaskCompletedBySortOrder(16));

    TaskDataService::Current().InitializeForSession(true);
    // The story asks for task 13, which lies behind the finished 24, so no reason against
    // unlocking it is expected.
    const StoryTriggerInfo story{.storyName = "tea", .stages = {0, 1, 2}, .taskThresholdExpr = "13"};
    EXPECT_EQ(StoryPlayabilityService::IsUnlockable(&story, "zsf").reason, "");
}

TEST(TaskManager, MovesOnWhicheverOfAClaimAndARefreshOvertakesTheOther) {
    PlayerStage stage;
    TaskManager& tasks = TaskManager::Current();
    std::string heard;
    SignalBus::Subscribe<TaskClaimedSignal>({&stage.App(), [&](auto& signal) { heard += signal.TaskCode; }});

    // Both orders of starting are tried. The claim is answered after 1 second and the list after
    // 3, so the claim's answer comes first in either round.
    for (const bool isRefreshFirst : {true, false}) {
        stage.Enter();
        MakeACustomer(stage);
        TaskDataService::Current().InitializeForSession(false);
        ASSERT_TRUE(stage.Wait(TaskDataService::Current().AwaitSnapshot()));
        stage.Run(1);
        const GameTaskItemModel done = *tasks.CurrentMainTask();
        // A completed task has its number and name in the title, without a count of progress.
        EXPECT_EQ(tasks.GetTitle(done), "5." + done.taskName);

        stage.server.Delay("/game/task/list", 3s);  // and it still holds the claimed task
        stage.server.Repeat("/game/task/list");
        stage.server.Delay("/game/task/claim", 1s);
        if (isRefreshFirst) tasks.RefreshFromServer();
        heard.clear();
        tasks.Claim(done.taskId).Then(&stage.App(), [&](auto& claim) { heard += claim ? "paid " : "refused "; });
        if (!isRefreshFirst) tasks.RefreshFromServer();
        stage.Run(6);
        // The exact text proves that the claim's answer comes before the signal, and that each
        // comes once.
        EXPECT_EQ(heard, "paid " + done.taskCode);
        EXPECT_TRUE(TaskDataService::Current().IsMainTaskPastSortOrder(5));
    }
}

TEST(TaskManager, DoesNotClaimAgainWhatAnOlderListStillOffers) {
    PlayerStage stage;
    stage.Enter();
    MakeACustomer(stage);
    stage.LoadCaches();
    stage.Run(1);
    TaskManager& tasks = TaskManager::Current();
    const int32_t done = tasks.CurrentMainTask()->taskId;
    stage.server.Delay("/game/task/list", 3s, 2);
    stage.server.Repeat("/game/task/list");
    stage.server.Delay("/game/task/claim", 1s);
    // The claim starts first and the refresh last, so the list may still change the tasks after
    // the claim was paid. Being a repeated older one, it brings the claimed task back.
    const auto claim = tasks.Claim(done);
    const Answer<bool> older = tasks.RefreshFromServer();
    ASSERT_TRUE(stage.Wait(claim.truth));
    ASSERT_TRUE(stage.Wait(older));
    ASSERT_EQ(tasks.CurrentMainTask()->taskId, done);
    // The second claim is answered by the client: the server has still seen one request. It must
    // also move the player on to the next task.
    EXPECT_EQ(stage.Wait(tasks.Claim(done).truth).errorMessage, "奖励已领取");
    EXPECT_EQ(stage.server.Requests("/game/task/claim"), 1);
    EXPECT_NE(tasks.CurrentMainTask()->taskId, done);
}

// The game repeats a failed fetch by itself, which must not take the sign of waiting from the player's own.
TEST(TaskManager, SaysThatTheTasksAreOnTheirWayForAsLongAsThePlayerWaits) {
    PlayerStage stage;
    stage.Enter();
    TaskManager& tasks = TaskManager::Current();
    // One refusal makes the first fetch fail, which has to show as late and not as on its way.
    stage.server.Refuse("/game/task/list", "", {.status = 503});
    ASSERT_FALSE(stage.Wait(tasks.RefreshFromServer()));
    EXPECT_EQ(tasks.Where(), Arrival::Late);
    stage.server.Delay("/game/task/list", 7s, 99);
    // The player asks now, and the lists take 7 seconds. After 5 the answer is still out, so the
    // sign of waiting must have lasted through the game's own repeats.
    tasks.AskFor();
    stage.Run(5);
    EXPECT_EQ(tasks.Where(), Arrival::OnItsWay);
}

TEST(TaskManager, AsksNotForEverWhileThePlayerClaims) {
    PlayerStage stage;
    stage.Enter();
    TaskManager& tasks = TaskManager::Current();
    TaskDataService::Current().InitializeForSession(false);
    ASSERT_TRUE(stage.Wait(TaskDataService::Current().AwaitSnapshot()));
    stage.server.Delay("/game/task/list", 2s, 99);
    const Answer<bool> refreshed = tasks.RefreshFromServer();
    // Each round claims a task that doesn't exist while a list of 2 seconds is under way. Claims
    // that overtake a refresh cause it to be fetched again, and the refresh must still come to an
    // end within these rounds.
    for (int i = 0; i < 5; ++i) {
        stage.Run(1);
        stage.Wait(tasks.Claim(9999));
        stage.Run(1);
    }
    EXPECT_TRUE(refreshed.IsReady());
}

}  // namespace
}  // namespace MainGame
