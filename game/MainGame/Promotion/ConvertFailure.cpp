/*
 * Turns the server's account of a lost battle into text for the player and points to training
 * afterwards. The two builders go through the reasons and the gaps, translate each entry and leave
 * out what has no translation. The tutorial task chooses between a toast and a story, and
 * remembers in local storage that the story was started.
 */
#include "MainGame/Promotion/ConvertFailure.h"

#include <fmt/format.h>

#include <algorithm>

#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame::ConvertFailure {
namespace {

constexpr std::string_view TutorialPlayedKey = "ChallengeFirstFailTutorialPlayed";

// An unknown code is logged and gives an empty text, which the caller skips, so the raw code stays
// out of the panel.
std::string ReasonText(std::string_view reason) {
    if (reason == "gate_not_full") return GetText("好感度/信任度尚未达标");
    if (reason == "challenge_failed") return GetText("三商挑战未通过");
    if (reason == "already_final") return GetText("对方已是下线，无需再战");
    if (reason == "status_not_convertible") return GetText("当前状态无法转化");
    Log::Warning("[PromoteBattlePanel] 未知失败原因代码 '{}'，跳过展示（不露原始 key）。", reason);
    return {};
}

std::string ResolveGapStatName(std::string_view category, const FriendConvertGapModel& gap) {
    // The key "challenge" does not say which stat was short, so the battle's category names it.
    // Other keys, and an unknown category, fall back on the gap's own label; without a label the
    // name stays empty.
    const std::string name = EqualsIgnoreCase(gap.key, "challenge") ? GetStatName(category) : "";
    return name.empty() && !gap.label.empty() ? GetText(gap.label) : name;
}

bool PlayTutorialStory() {
    auto* onboarding = OnboardingOrchestrator::Instance();
    return onboarding && onboarding->PlayStoryFollowUp("引导玩家培训");
}

}  // namespace

std::string GetStatName(std::string_view category) {
    // Case and outer blanks do not matter: " IQ " finds the same name as "iq".
    const std::string quotient = ToLower(Trim(category));
    if (quotient == "iq") return GetText("认知");
    if (quotient == "eq") return GetText("思维");
    if (quotient == "aq") return GetText("意志");
    return {};
}

std::string BuildFailReasonText(const FriendConvertUnifiedResult& result) {
    std::vector<std::string> lines;
    for (const std::string& reason : result.reasons) {
        std::string line = ReasonText(Trim(reason));
        // Duplicates are compared after translation, and the first one keeps its place. Reasons
        // gate_not_full, challenge_failed, gate_not_full give two lines.
        if (!line.empty() && std::ranges::count(lines, line) == 0) lines.push_back(std::move(line));
    }
    return lines.empty() ? GetText("本次挑战未通过，请提升后再来") : fmt::to_string(fmt::join(lines, "\n"));
}

std::string BuildFailGapsText(const FriendConvertUnifiedResult& result) {
    std::vector<std::string> lines;
    for (const FriendConvertGapModel& gap : result.gaps) {
        // Amounts already reached have a gap of 0 or less and are left out. The gap is shown as it
        // was sent, not computed from the other two numbers.
        const std::string stat = gap.gap > 0 ? ResolveGapStatName(result.category, gap) : "";
        if (stat.empty()) continue;
        lines.push_back(Fill(GetText("{{stat}} {{current}}/{{required}}（还差 {{gap}}）"),
                             {{"stat", stat},
                              {"current", ToDisplayString(gap.current)},
                              {"required", ToDisplayString(gap.required)},
                              {"gap", ToDisplayString(gap.gap)}}));
    }
    return fmt::to_string(fmt::join(lines, "\n"));
}

Task TryPlayFirstFailTutorial(std::string category) {
    ILocalStorage& storage = ILocalStorage::Current();
    const bool isAboutIq = category == "iq";
    // An "iq" loss gets the toast without setting the mark, so a later loss in another category
    // can still bring the story.
    if (isAboutIq || storage.GetInt(TutorialPlayedKey) == 1) {
        Log::Info(isAboutIq
                      ? "[PromoteBattlePanel][FAIL-PATH] IQ 首败（剧情 TEMP-DISABLED）→ 仅 Toast，fail 节点已显示。"
                      : "[PromoteBattlePanel][FAIL-PATH] 非首次失败 → 仅 Toast，fail 节点已显示。");
        co_return Toast("前往培训中心提升三商，下次一定成功！");
    }
    co_await UntilScreenIsClear();
    if (!PlayTutorialStory())
        co_return Log::Warning("[PromoteBattlePanel][FAIL-PATH] 引导剧情启动失败/被拒 → 不写标记，fail 节点保持显示。");
    // Written only once the story has started; after a refusal the next loss tries again.
    storage.SetInt(TutorialPlayedKey, 1);
}

}  // namespace MainGame::ConvertFailure
