/*
 * Plays through the debug consoles as a tester would: it types commands, taps forms and compares
 * the answers with the account, the log and the settings they should have changed. One login
 * serves the whole road, and the steps run in a fixed order on the same account and the same
 * console. A step that folds the console to look at the game unfolds it again, because the next
 * one types straight into it.
 */
#include <thread>

#include "DebugConsoles/TextOverlap.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Profile/UserDataService.h"
#include "device/TestDevice.h"
#include "graphics/Display.h"
#include "graphics/scenery/Scenery.h"
#include "tour/Road.h"
#include "ui/Interface.h"

namespace DebugConsoles {

using namespace engine;
using Tour::Player;

namespace {
// Searches the whole status text, which still holds the answers to earlier commands. The part has
// to be one that no earlier line contains, or the wait ends before the new answer is there.
void Hears(Player& player, const std::string& part) {
    player.Await("the console says " + part,
                 [&] { return player["statusText"].Text().find(part) != std::string::npos; });
}

// Goes through the keyboard's Enter and not through a button, so the input field's own submit path
// is covered too.
void Command(Player& player, const std::string& line, const std::string& answer) {
    player.Type("inputField", line);
    player.Ui().keyboard.Press(EditKey::Enter);
    Hears(player, answer);
}

void Logs(Player& player, Severity severity, const std::string& part) {
    player.Check(player.RunUntil([&] { return player.log.Count(severity, part) > 0; }), "the log says " + part);
}

// Sends the forms one by one and checks most of them twice: by the answer on the console and by
// the account's data, so that a command that merely claims success is caught.
void ChangeTheAccount(Player& player) {
    player.Type("taskCodeInput", "main_0016").Tap("taskExecButton");
    Hears(player, R"("targetTaskCode":"main_0016")");
    // Clearing level 7 of scene 1 makes 8 the next level, which both the answer and the account
    // have to show.
    player.Type("clearStageSceneIdInput", "1").Type("clearStageLevelInput", "7").Tap("clearStageExecButton");
    Hears(player, "（8/");
    player.CheckEqual(player.Account()["venues"]["1"]["level"].Print(), "8", "the café's next level");
    player.Type("mgmtLevelInput", "9").Tap("mgmtExecButton");
    Hears(player, "→9）");
    player.CheckEqual(player.Account()["shop"]["level"].Print(), "9", "the shop's level");
    player.Type("unlockLevelInput", "3").Tap("unlockExecButton");
    Hears(player, "关卡解锁：");
    player.CheckEqual(player.Account()["stage"]["level"].Print(), "3", "the stage");

    // Counted beforehand, since the account may already have mails; the check is on the difference
    // of two.
    const size_t mails = player.Account()["mails"].AsList()->size();
    // The last option makes the panel take the type from mailTypeInput in place of one of its
    // fixed identifiers.
    player.Tap("mailTypeDropdown").Picture("mail-types").Tap("自定义（用右侧输入框）");
    player.Type("mailTypeInput", "hello").Type("mailCountInput", "2").Tap("mailExecButton");
    Hears(player, "typeIdentifier=hello, mailIds=");
    player.CheckEqual(player.Account()["mails"].AsList()->size(), mails + 2, "mails");

    // The panel fills the empty hours and seconds with 0, so 30 minutes arrive as 30 × 60 = 1800
    // seconds.
    player.Type("weakMinutesInput", "30").Tap("weakExecButton");
    Hears(player, "isDead=True, weaknessElapsedSeconds=1800");
    player.CheckEqual(player.Account()["dead"].Print(), "true", "dead");
    // The weak and life forms send the same two toggles. Revive is therefore tapped only now,
    // after the weak command has gone out without that tap.
    player.Type("lifeSecondsInput", "600").Tap("lifeReviveToggle").Tap("lifeExecButton");
    Hears(player, "isDead=False");
    player.CheckEqual(player.Account()["dead"].Print(), "false", "dead after the revival");
    player.Picture("commands");
}

void ChangeThePhone(Player& player) {
    Command(player, "rank pv", "本地 rank 覆写：PV");
    player.CheckEqual(MainGame::UserDataService::Current().Profile()->Rank, "PV", "the rank");
    player.Expect("回退中文原文）：推送测试");
    // The quotes around the text are typographic ones. They are taken off by the command, as the
    // answer shows the bare text in its own plain quotes.
    Command(player, "push 1 “推送测试”", "已注册 1 秒后的本地推送：'推送测试'");
    // Folds the console so that the notice can be seen and tapped, and unfolds it afterwards for
    // the next command.
    player.Tap("gmHandle").See("推送测试");
    player.Picture("push").Tap("知道了").Gone("推送测试").Tap("gmHandle");
    Command(player, "Story LIST", "（仅包内剧情");
}

// Triggers two guides by command and follows each with the console folded, noting the names of the
// prompts on the way.
void ForceTheGuides(Player& player) {
    std::string asked;
    const auto follow = [&] {
        // The callback appends the prompt's name and returns false, through the comma operator.
        // The names of both guides pile up in the same string, so the second check also searches
        // those of the first.
        MainGame::GuideRoad::Attend(player.Tap("gmHandle"),
                                    [&](const auto& prompt) { return asked += prompt.name, false; });
        player.Tap("gmHandle");
    };
    const size_t mails = player.Account()["mails"].AsList()->size();
    Command(player, "guide d", "D 引导已触发");
    follow();
    player.Check(asked.find("点击补偿邮件") != std::string::npos, "he was led to the mail: " + asked);
    player.CheckEqual(player.Account()["mails"].AsList()->size(), mails + 1, "mails with the guide's own");

    Command(player, "guide EquipAndFashion", "装备时装引导已触发");
    // Has to fail, and comes before follow: the check below then also shows that the failed
    // attempt did not take away the guide triggered just before.
    Command(player, "guide equipandfashion", "装备时装引导触发失败");
    follow();
    player.Check(asked.find("玩家进入个人页面") != std::string::npos, "he was led to his page: " + asked);
}

// Runs a story and looks for the detectors' notes in the log, then plants a label whose letters
// are known to collide, so that the overlap warning does not depend on the game's real texts.
void HuntOverlaps(Player& player) {
    player.Type("storyIdInput", "初遇vad").Tap("storyExecButton").See("StoryDialogPanel");
    player.Tap("watchDialogue").Tap("fastClick").Gone("StoryDialogPanel");
    Logs(player, Severity::Info, "[帧点击器]");
    Logs(player, Severity::Info, "回退字集合变化");

    // Kerning pushes the two into each other.
    Label& planted = player["statusText"].node.AddChild("planted", Node::Shape::Rectangle).Add<Label>();
    planted.node.Add<TextOverlapDetector>();
    // Keeps the two large letters on one line; wrapped apart, they could not touch.
    planted.wrap = false;
    planted.SetText("<size=200>AV</size>");
    Logs(player, Severity::Warning, "第0字'A'与第1字'V'互相侵入");
    // Removed at once, so that the giant letters do not lie over the status text in the steps that
    // follow.
    Destroy(planted.node);
}

void SmokeTest(Player& player) {
    player.Tap("smokeTest");
    Logs(player, Severity::Info, "WS 推送监听已启动");
    player.CheckEqual(player.log.Count(Severity::Info, "[ApiSmoke] → GET"), 21u, "requests");
    // Sent only after the log has said that the listener runs, since an earlier push could be
    // missed. The unknown action has to come out with its payload unchanged.
    player.server.Push(player.Number(), "NO_SUCH_THING", R"({"a":1})");
    Logs(player, Severity::Warning, R"(UNKNOWN action=NO_SUCH_THING, raw={"a":1})");
    Logs(player, Severity::Info, "[ApiSmoke] 联调完毕");
    // The smoke test is over by now, and the game's own connection must have survived it.
    player.Check(player.server.Connected(player.Number()), "the game keeps its push channel");
}

void ReadTheLog(Player& player) {
    // The game has said all that it has to say, so that the writer's lines make one run.
    player.Tap("logHandle").Run(5);
    player.Picture("log").Tap("Btn_Clear").Tap("Toggle_Collapse");
    std::jthread writer([] {
        for (int line = 0; line < 300; ++line) Log::Warning("from another thread");
    });
    // Lets frames pass while the writer may still be logging, so that draining and writing can
    // overlap. The run after the join picks up what was left.
    player.Run(0.1);
    writer.join();
    player.Run(0.1);
    player.CheckEqual(player["Text_Warning"].Text(), "警告: 300", "the counter");
    // 300 equal lines become one row and a note of 299 repeats, while the counter above still
    // counts 300.
    player.Check(player["LogsContent"].Text().find("(重复 299 次)") != std::string::npos, "one row stands for all");
    player.Picture("merged").Tap("Btn_Copy");
    player.Check(player.Device().Clipboard().find("[Warning] from another thread\n") != std::string::npos, "the copy");

    player.Tap("StatsTabButton").Picture("stats").Tap("GraphicsTabButton").Tap("MSAA_Dropdown").Tap("4x");
    player.Tap("ResTabButton").Tap("TargetFPS_Dropdown").Tap("30").DragBy("RenderScale_Slider", {-400, 0});
    // A copy of the settings as they are now; the comparison covers the whole struct, so a setting
    // that the taps changed by accident fails it too.
    const Quality quality = player.App().Service<Quality>();
    player.Check(quality == Quality{.samples = 4, .renderScale = 0.5f}, "the quality is as chosen");
    player.CheckEqual(player.App().targetFrameRate, 30, "the frame rate");
    player.Picture("half-scale").Tap("PPTabButton").Tap("Bloom_Toggle").Tap("Vignette_Toggle").Tap("Chromatic_Toggle");
    const Scenery& scenery = player.App().Service<Scenery>();
    player.Check(scenery.FrameEffects().bloom == 1 && scenery.FrameEffects().vignette == 0.4f, "the effects are on");
    Logs(player, Severity::Info, "暗角(Vignette): 启用, 强度: 0.40");
    player.Picture("effects").Tap("Reset_Button");
    player.Check(!scenery.FrameEffects().Any() && scenery.FrameEffects().hdr, "the defaults are back");
}
}  // namespace

// The debug flag is what brings up the console's handle.
ROAD("consoles", .debug = true) {
    player.frameSeconds = 1.0 / 30;
    player.LogInAs(Rich).Picture("handles").Tap("gmHandle");
    ChangeThePhone(player);
    ForceTheGuides(player);
    HuntOverlaps(player);
    SmokeTest(player);
    ChangeTheAccount(player);
    ReadTheLog(player);
    // Kept for the end, after the steps that need the login.
    player.Tap("gmHandle").Tap("clearLoginCacheButton");
    Hears(player, "已清除登录缓存（命中 2 处）");
}

}  // namespace DebugConsoles
