/*
 * A typed line is cut into a command word and arguments, and the word is looked up in two tables.
 * Commands of the first table work on the running game and return a text, which is then printed.
 * Those of the second check their arguments, send one request through the GM interface and print
 * the outcome when the answer arrives. The server connection is made only after the first table
 * has failed to match, so the local commands work without it.
 */
#include "DebugConsoles/GmCommands.h"

#include <fmt/ranges.h>

#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Reminders/LocalNotificationManager.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "MainGame/Story/StoryVersionMapSO.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/formats/Unicode.h"

namespace DebugConsoles {

using namespace MainGame;

namespace {
constexpr int32_t MostMails = 20;

struct Line {
    std::string word, rest;  // the command in lower case, and all behind it
    std::vector<std::string> arguments;
    std::function<void(const std::string&)> print;

    // A missing argument reads as empty text, so handlers can test optional flags without checking
    // the count. The view points into this Line and must not outlive it.
    std::string_view Argument(size_t place) const {
        return place < arguments.size() ? std::string_view(arguments[place]) : "";
    }
    std::optional<int32_t> Number(size_t place) const { return ParseInt(Argument(place)); }
};

// Only spaces separate. "stage_clear 5 10" becomes the word "stage_clear", the rest "5 10" and the
// arguments "5" and "10". A line that begins with a space has an empty word and so matches no
// command.
Line Read(std::string_view text, std::function<void(const std::string&)> print) {
    const size_t blank = std::min(text.find(' '), text.size());
    Line line{ToLower(text.substr(0, blank)), std::string(Trim(text.substr(blank))), {}, std::move(print)};
    for (size_t from = blank; from < text.size();) {
        const size_t to = std::min(text.find(' ', from), text.size());
        // Where spaces follow one another, to equals from, and no empty argument is added.
        if (to > from) line.arguments.emplace_back(text.substr(from, to - from));
        from = to + 1;
    }
    return line;
}

// ---- On the phone

std::string Rank(const Line& line) {
    if (line.arguments.empty()) {
        // The codes are listed only after loading has been attempted; if there are still none, the
        // usage text says so.
        RankLevelConfig::Current().EnsureLoaded();
        const auto codes = RankLevelConfig::Current().AllRankCodes();
        return "用法：rank <code>，如 rank PV / rank 1S / rank DC" +
               (codes.empty() ? "（等级代码表未就绪，请检查 DataConfig/output_client/RankLevels.xml）"
                              : fmt::format("（可用档位：{}；其他值将走兜底框）", fmt::join(codes, " ")));
    }
    UserDataService& user = UserDataService::Current();
    if (!user.Profile()) return "rank 覆写失败：用户数据未就绪（未登录）";
    const std::string code = ToUpper(Trim(line.arguments[0]));
    user.UpdateRank(code);
    return "本地 rank 覆写：" + code + "（仅内存、不发请求；重拉 profile 即恢复服务端值）";
}

std::string Guide(const Line& line) {
    // A controller that does not exist and one that declines to start share the same failure text,
    // so callers may pass Instance() unchecked.
    const auto play = [](ReportedGuideController* controller, const std::string& title, const char* next) {
        return title + (controller && controller->ForcePlayForDebug()
                            ? fmt::format("已触发（{}）", next)
                            : "触发失败：控制器未就绪（需在 MainScene）或已有引导链运行中");
    };
    const std::string name = ToLower(line.Argument(0));
    if (name.empty()) return "用法：guide <name>，如 guide euqipandfashion（装备时装引导）/ guide d（D 引导）";
    if (name == "euqipandfashion" || name == "equipandfashion")
        return play(EquipAndFashionGuideController::Instance(), "装备时装引导",
                    "说明面板弹出中，点空白处关闭后进入引导");
    if (name == "d" || name == "dguide" || name == "dcompensate")
        return play(DCompensateGuideController::Instance(), "D 引导",
                    "准备中：补发测试邮件 → 等邮件列表 → 进入邮箱引导");
    return fmt::format("未知引导 '{}'（当前可用：euqipandfashion / d）", line.Argument(0));
}

// Strips one pair of matching quotes, straight or curly, and the blanks inside it. Sizes are in
// bytes, as a curly quote takes several in UTF-8. The length test keeps a lone quote mark from
// counting as both the opening and the closing one. The result is a view into the text passed in.
std::string_view Unquoted(std::string_view text) {
    for (const auto& [open, close] :
         {std::pair<std::string_view, std::string_view>{"\"", "\""}, {"'", "'"}, {"“", "”"}, {"‘", "’"}})
        if (text.size() >= open.size() + close.size() && text.starts_with(open) && text.ends_with(close))
            return Trim(text.substr(open.size(), text.size() - open.size() - close.size()));
    return text;
}

std::string Push(const Line& line) {
    constexpr const char* Usage = "用法：push <seconds> <message>，如 push 30 \"推送测试\"";
    if (line.rest.empty()) return Usage;
    const std::string_view time = line.Argument(0);
    // Text that is no number becomes -1 and is refused together with the negative numbers; 0 is
    // allowed.
    const int32_t seconds = line.Number(0).value_or(-1);
    if (seconds < 0) return Format("push 参数错误：seconds 需为非负整数（收到 '{0}'）", time);
    // The message is cut from the rest of the line, not joined from the arguments, so that
    // repeated blanks inside it survive: 30 "a  b" gives a  b with both spaces. The rest begins
    // with the number, so the first find hits the number itself and not a like one in the message.
    const std::string message(Unquoted(Trim(std::string_view(line.rest).substr(line.rest.find(time) + time.size()))));
    if (message.empty()) return Usage;
    LocalNotificationManager::Current().DebugSchedulePush(seconds, message);
    return Format("已注册 {0} 秒后的本地推送：'{1}'", seconds, message) +
           "（游戏前台到点弹通用提示面板；切后台/退出由设备本地通知送达）";
}

// Prints the packages and their entries as it goes and returns only the closing remark, which the
// caller prints last.
std::string ListStories(const Line& line) {
    const auto map = ConfigRegistry::Get<StoryVersionMapSO>(StoryVersionMapSO::ResourcesPath);
    if (!map || map->packages.empty())
        return "story list：未找到 Resources/StoryVersionMap（或其中无剧情包），请直接用 story <剧情ID>";
    for (const auto& package : map->packages) {
        line.print(Format("[{0}] v{1}（{2} 条）", package.packageName, package.packageVersion, package.entries.size()));
        for (const auto& entry : package.entries) line.print(Format("  {0}  v{1}", entry.storyId, entry.version));
    }
    return "（仅包内剧情；引导链剧情不归包管，不在本列表）";
}

std::string Story(const Line& line) {
    // The whole rest of the line is the story's ID, so an ID may contain spaces. The word "list",
    // in either case, is taken for the listing and cannot be played as an ID.
    if (line.rest.empty())
        return "用法：story <剧情ID>，如 story 初遇vad / story 规则剧情/vad成为顾客奖励；story list 列出已登记剧情";
    if (EqualsIgnoreCase(line.rest, "list")) return ListStories(line);
    StoryPlaybackController* stories = StoryPlaybackController::Instance();
    if (!stories) return "剧情预览失败：StoryPlaybackController 未就绪（需 MainGameEntry 之后，主场景内）";
    return stories->PlayPreview(line.rest)
               ? "剧情预览已启动：" + line.rest + "（本地播放、不上报后端；播完请核对日志无 node/complete）"
               : "剧情预览被拒：" + line.rest + "（已有剧情在播 / 资源未找到 / 编排失败，详见 DebugLogger 日志）";
}

// ---- On the server

Task Say(Line line, std::string text) {
    line.print(text);
    co_return;
}

template <class T, class Summarize>
Task AppendResult(Line line, std::string label, ServerTask<T> request, Summarize summarize) {
    // Label, line and summarize are parameters by value because they are used again after this
    // wait. A failure with a business code is the server's refusal and is shown with that code; a
    // failure with code 0 is reported as a request error.
    const RequestResult<T> result = co_await std::move(request);
    if (!result && result.bizCode != 0) {
        line.print(Format("{0}：失败 code={1} msg={2}", label, result.bizCode, result.errorMessage));
    } else if (!result) {
        line.print("请求错误：" + (result.errorMessage.empty() ? "未知错误" : result.errorMessage));
    } else {
        // Success may come without data. Then summarize is not called, the brackets are left out
        // and the data line says null.
        const std::string summary = result.data ? summarize(*result.data) : "";
        line.print(label + "：" + result.msg + (summary.empty() ? "" : "（" + summary + "）"));
        line.print("data：" + (result.data ? WriteJson(*result.data).Print() : "null"));
    }
}

template <class T>
std::string OrNothing(const std::optional<T>& value) {
    return value ? Format("{0}", *value) : "";
}

constexpr auto LevelOfAll = [](const auto& data) { return Format("{0}/{1}", data.currentLevel, data.maxLevel); };

std::string LifeSummary(const GmLifeWeaknessData& data) {
    return Format("isDead={0}, weaknessElapsedSeconds={1}", OrNothing(data.isDead),
                  OrNothing(data.weaknessElapsedSeconds));
}

Task AdvanceTask(const Line& line, const GmServerApi& gm) {
    if (line.arguments.empty()) return Say(line, GmUsage::Task);
    return AppendResult(line, "任务推进", gm.AdvanceTask(line.arguments[0]),
                        [](const GmTaskAdvanceData& data) { return data.status; });
}

Task ClearStage(const Line& line, const GmServerApi& gm) {
    // Both numbers are checked before they are dereferenced below, and bad input ends here without
    // a request.
    if (!line.Number(0) || !line.Number(1)) return Say(line, GmUsage::StageClear);
    return AppendResult(line, "场景通关", gm.ClearStage(*line.Number(0), *line.Number(1)), LevelOfAll);
}

Task SetManagementLevel(const Line& line, const GmServerApi& gm) {
    if (!line.Number(0)) return Say(line, GmUsage::Management);
    return AppendResult(line, "经营升级", gm.SetManagementLevel(*line.Number(0)),
                        [](const auto& data) { return Format("{0}→{1}", data.previousLevel, data.currentLevel); });
}

Task UnlockStage(const Line& line, const GmServerApi& gm) {
    if (!line.Number(0)) return Say(line, GmUsage::Unlock);
    return AppendResult(line, "关卡解锁", gm.UnlockStage(*line.Number(0)), LevelOfAll);
}

std::string MailSummary(const GmTestMailData& data) {
    return fmt::format("typeIdentifier={}, mailIds={}", data.typeIdentifier.empty() ? "(null)" : data.typeIdentifier,
                       data.mailIds.empty() ? "-" : fmt::to_string(fmt::join(data.mailIds, ",")));
}

Task Mail(const Line& line, const GmServerApi& gm) {
    // One argument may be either the type or the count: "mail 3" sends three without a type, "mail
    // fashion_gift" sends one of that type. With two arguments the first is the type even if it is
    // a number, so "mail 5 2" sends two of type "5".
    const bool hasType = line.arguments.size() > 1 || (line.arguments.size() == 1 && !line.Number(0));
    const size_t countPlace = hasType ? 1 : 0;
    // A count left out means 1, but one that is present and not a number stays empty and leads to
    // the usage text.
    const auto count = countPlace < line.arguments.size() ? line.Number(countPlace) : 1;
    if (!count) return Say(line, "用法：mail [typeIdentifier] [count]，如 mail fashion_gift 2");
    const auto type = hasType ? std::optional(line.arguments[0]) : std::nullopt;
    // A count out of range is brought to the nearest bound and not refused: 0 becomes 1 and 50
    // becomes 20.
    return AppendResult(line, "测试邮件", gm.SendTestMail(type, std::clamp(*count, 1, MostMails)), MailSummary);
}

Task Life(const Line& line, const GmServerApi& gm) {
    if (line.arguments.empty())
        return Say(line, "用法：life <生命剩余秒> [清理幂等键 0/1] [先复活 0/1]，如 life 0（立即判死）/ life 60");
    const int32_t seconds = line.Number(0).value_or(-1);
    if (seconds < 0) return Say(line, "life 参数错误：生命剩余秒需为非负整数（收到 '" + line.arguments[0] + "'）");
    // The flags have different defaults: the first is on unless it is "0", the second off unless
    // it is "1". So "life 60" sends true and false.
    return AppendResult(line, "生命倒计时",
                        gm.SetLifeWeakness(seconds, {}, line.Argument(1) != "0", line.Argument(2) == "1"), LifeSummary);
}

Task Weak(const Line& line, const GmServerApi& gm) {
    if (line.arguments.size() < 3)
        return Say(line, "用法：weak <时> <分> <秒> [清理幂等键 0/1] [先复活 0/1]，如 weak 1 0 0");
    int64_t total = 0;
    for (size_t place = 0; place < 3; ++place) {
        const int32_t part = line.Number(place).value_or(-1);
        if (part < 0) return Say(line, "weak 参数错误：时/分/秒 需为非负整数");
        // Hours, minutes and seconds are folded in base 60: "1 30 0" runs 1, 90, 5400. The sum is
        // 64 bits wide because large hours would overflow 32. Minutes and seconds above 59 are
        // accepted and carry over.
        total = total * 60 + part;
    }
    if (total == 0) return Say(line, "weak 参数错误：虚弱时长需大于 0（如 weak 1 0 0 表示已虚弱 1 小时）");
    constexpr int64_t Year = 365 * 24 * 3600;  // what the server goes on counting must stay within 32 bits
    // The cap is 31536000 seconds, so "weak 10000 0 0", which is 36000000, is sent as one year. It
    // also makes the narrowing cast lossless.
    const auto seconds = static_cast<int32_t>(std::min(total, Year));
    const auto summary = [](const GmLifeWeaknessData& data) {
        return LifeSummary(data) + ", willLoseDownline=" + OrNothing(data.willLoseDownline);
    };
    return AppendResult(line, "虚弱期",
                        gm.SetLifeWeakness(0, seconds, line.Argument(3) != "0", line.Argument(4) == "1"), summary);
}

// The words must be in lower case here and in the table below, since the typed word is lowered
// before it is compared.
constexpr std::pair<std::string_view, std::string (*)(const Line&)> OnThePhone[] = {
    {"rank", Rank}, {"guide", Guide}, {"push", Push}, {"story", Story}};

constexpr std::pair<std::string_view, Task (*)(const Line&, const GmServerApi&)> OnTheServer[] = {
    {"task_advance", AdvanceTask},
    {"stage_clear", ClearStage},
    {"management_level", SetManagementLevel},
    {"stage_unlock", UnlockStage},
    {"mail", Mail},
    {"life", Life},
    {"weak", Weak}};
}  // namespace

Task RunGmCommand(std::string text, std::function<void(const std::string&)> print) {
    // The line, and the hub below, live in this coroutine's frame. Handlers receive them by
    // reference, so their task is awaited here and not handed on to the caller.
    const Line line = Read(text, std::move(print));
    for (const auto& [word, run] : OnThePhone)
        if (word == line.word) co_return line.print(run(line));

    // The optional lets the hub be built inside the try and still live on after it. If building
    // fails, the error is printed and the second table is not searched, so an unknown word also
    // ends with that message.
    std::optional<GameServerApiHub> hub;
    try {
        hub.emplace(GameServerApiHub::CreateFromContainer());
    } catch (const std::exception& error) {
        co_return line.print(std::string("发送失败：") + error.what());
    }
    for (const auto& [word, run] : OnTheServer)
        if (word == line.word) co_return co_await run(line, hub->gm);
    // Reached when neither table knows the word, which includes an empty line.
    line.print(
        "可用命令：task_advance <任务码> | stage_clear <sceneId> <level> | management_level <level> | stage_unlock "
        "<level> | mail [type] [count] | life <生命剩余秒> [1/0] [1/0] | weak <时> <分> <秒> [1/0] [1/0] | rank <code> "
        "| guide <name> | push <seconds> <message> | story <剧情ID>");
}

}  // namespace DebugConsoles
