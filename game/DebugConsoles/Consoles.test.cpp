/*
 * Tests the console's commands, its panel, the smoke tester, the log collector and the performance
 * tracker. Command tests mostly skip the panel: Said runs a line on a logged-in stage and returns
 * what it answered. Collector tests need no stage, just an Application to hold the service, and a
 * LogCapture beside it.
 */
#include "DebugConsoles/ConsoleLog.h"
#include "DebugConsoles/DebugPerformanceTracker.h"
#include "DebugConsoles/GmCommands.h"
#include "GameStage/GameStage.h"

namespace DebugConsoles {
namespace {
using namespace engine;
using testing::HasSubstr;

// Runs the command as a task and ticks the stage until it has ended. The callback writes into a
// local string, so the task must be over before this returns.
std::string Said(GameStage& stage, const std::string& line) {
    std::string said;
    const TaskHandle run = stage.App().Start(RunGmCommand(line, [&](const std::string& more) { said += more + "\n"; }));
    stage.RunUntil([&] { return !run.Running(); });
    return said;
}

TEST(GmCommands, ReadTheirArgumentsAndSayWhatCameOfThem) {
    GameStage stage;
    stage.LogInAs(Rich);
    EXPECT_FALSE(stage.Has("gmHandle")) << "without the debug flag";
    // Run in this order on one stage, so a case meets what the earlier ones left behind: the
    // misspelt guide name comes after a guide has been triggered. The answer need only contain the
    // given part. Two billion hours would be 7.2 trillion seconds; the expected value is the cap,
    // 365 × 86400 = 31536000.
    const std::pair<const char*, const char*> cases[] = {
        {"mail  0", "typeIdentifier=(null), mailIds="},
        {"MAIL fashion_gift", "typeIdentifier=fashion_gift"},
        {"mail fashion_gift x", "用法：mail"},
        {"life 60", R"("resetLoseDownlineMark":true,"revive":false)"},
        {"life 60 0 1", R"("resetLoseDownlineMark":false,"revive":true)"},
        {"life -1", "（收到 '-1'）"},
        {"weak 1 0", "用法：weak"},
        {"weak 0 0 0", "虚弱时长需大于 0"},
        {"weak 2000000000 0 0", R"("weaknessElapsedSeconds":31536000)"},
        {"stage_clear 0 5", "请求错误：sceneId 需为正数"},
        {"task_advance nothing", "任务推进：失败 code=400"},
        {"push x hi", "（收到 'x'）"},
        {"push 10 ''", "用法：push"},
        {"push 10 ‘ hi ’", "本地推送：'hi'"},
        {"story 没有这个", "剧情预览被拒"},
        {"rank", " PV "},
        {"guide X", "未知引导 'X'"},
        {"guide EquipAndFashion", "装备时装引导已触发"},
        {"guide euqipandfashion", "装备时装引导触发失败"},
        {"guide", "用法：guide"},
        {"help", "可用命令"}};
    for (const auto& [line, answer] : cases) EXPECT_THAT(Said(stage, line), HasSubstr(answer)) << line;
    // Twenty ids have 19 commas between them and are listed twice, which makes 38; the other 4
    // belong to the text around the lists. Asking for 25 thus shows the limit of twenty.
    EXPECT_EQ(std::ranges::count(Said(stage, "mail 25"), ','), 1 + 19 + 3 + 19) << "twenty ids, in both lines";
}

// The second login is the check: it has to get through although the account was left weak for
// 600000 hours before the restart.
TEST(GmCommands, LockNobodyOut) {
    GameStage stage;
    stage.LogInAs(Rich);
    Said(stage, "weak 600000 0 0");
    stage.Restart();
    stage.LogInAs(Rich);
}

TEST(GmConsole, OutlivesALogoutButLeadsNobodyPastTheLogin) {
    GameStage stage({.debug = true});
    stage.LogInAs(Rich).Tap("settings").Tap("logout").See("LoginPanel/phone");
    // Without a profile the panel refuses before it folds itself, so the console is still open
    // here and the later tap on the handle closes it.
    stage.Tap("gmHandle").Tap("backToTown").Run(1);
    EXPECT_THAT(stage["statusText"].Text(), HasSubstr("请先登录"));
    EXPECT_THAT(Said(stage, "rank pv"), HasSubstr("未登录"));
    EXPECT_THAT(Said(stage, "guide euqipandfashion"), HasSubstr("装备时装引导触发失败"));
    stage.Tap("gmHandle").LogInAs(Returning);
    // Logging in again must not put a second console beside the one that survived.
    EXPECT_EQ(stage.All("gmHandle").size(), 1u);
}

TEST(MainGameApiSmokeTester, HearsNothingOnceItIsGone) {
    GameStage stage({.debug = true});
    stage.LogInAs(Rich).Tap("gmHandle").Tap("smokeTest");
    ASSERT_TRUE(stage.RunUntil([&] { return stage.log.Count(Severity::Info, "WS 推送监听已启动") > 0; }));
    // Returns the total so far, not the new lines: staying at 1 after the panel is destroyed means
    // that the second push was not heard.
    const auto heardAfterAPush = [&] {
        stage.server.Push(stage.Number(), "NO_SUCH_THING", "{}");
        stage.Run(0.2);
        return stage.log.Count(Severity::Warning, "[ApiSmoke WS] ← UNKNOWN");
    };
    EXPECT_EQ(heardAfterAPush(), 1u);
    Destroy(stage["DebugGmConsolePanel"].node);
    EXPECT_EQ(heardAfterAPush(), 1u);
}

TEST(ConsoleLog, KeepsTheNewestAndMergesRuns) {
    Application application;
    const LogCapture quiet;
    // 5 is raised to the minimum of 10. Of the 21 lines, the newest ten remain: one 2, four 3s,
    // four 4s and the error. Its 301 letters are cut to 300 and given dots.
    GmConsoleLogCollector::Current().EnsureSubscribed(5);
    for (int line = 0; line < 20; ++line) Log::Warning("{}", line / 4);
    Log::Error(std::string(301, 'x'));
    std::vector<ConsoleLogEntry> drained;
    ASSERT_EQ(GmConsoleLogCollector::Current().Drain(drained), 10u);
    std::string shown;
    for (const ConsoleLogEntry& row : MergeRepeats({drained.begin(), drained.end()})) shown += row.Message + "|";
    EXPECT_EQ(shown, "2|3|  ... (重复 3 次)|4|  ... (重复 3 次)|" + std::string(300, 'x') + "...|");
}

TEST(ConsoleLog, TellsWhatWasThrownFromPlainErrorsAndKeepsTheWayToBoth) {
    Application application;
    const LogCapture quiet;
    GmConsoleLogCollector::Current().EnsureSubscribed(10);
    try {
        throw std::runtime_error("thrown");
    } catch (...) {
        ReportListenerError();
        // A warning stays a warning even inside a catch block, and carries no stack.
        Log::Warning("coped with");
    }
    Log::Error("plain");
    std::vector<ConsoleLogEntry> drained;
    ASSERT_EQ(GmConsoleLogCollector::Current().Drain(drained), 3u);
    EXPECT_EQ(drained[0].LogType, ConsoleLogType::Exception);
    EXPECT_EQ(drained[1].LogType, ConsoleLogType::Warning);
    EXPECT_EQ(drained[2].LogType, ConsoleLogType::Error);
    EXPECT_EQ(drained[1].StackTrace, "");
    EXPECT_THAT(drained[2].StackTrace, HasSubstr("DebugConsoles.test"));
    EXPECT_NE(drained[0].StackTrace, drained[2].StackTrace);
}

TEST(DebugPerformanceTracker, TimesSpikesAndForgetsOldFrames) {
    DebugPerformanceTracker tracker;
    for (int frame = 0; frame < 3; ++frame) tracker.Update(0.05f);
    EXPECT_FLOAT_EQ(tracker.GetSpikeDurationMs(), 100);
    // The last frame of 50 ms is now the 60th from the end and still counts as the longest. One
    // more frame makes it the 61st, and the maximum falls to 20.
    for (int frame = 0; frame < 59; ++frame) tracker.Update(0.02f);
    EXPECT_EQ(tracker.GetSpikeDurationMs(), 0);
    EXPECT_FLOAT_EQ(tracker.GetMaxFrameTimeMs(), 50);
    tracker.Update(0.01f);
    EXPECT_FLOAT_EQ(tracker.GetMaxFrameTimeMs(), 20);
    EXPECT_FLOAT_EQ(tracker.GetMinFrameTimeMs(), 10);
}

}  // namespace
}  // namespace DebugConsoles
