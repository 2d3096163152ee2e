/*
 * Draws the achievements as tabs of series above rows of goals, and passes a tap on a row's claim
 * button to the data service. Render rebuilds the screen from the cache: it collects the series
 * codes, settles which is selected, syncs the tabs and binds the rows. An index into seriesCodes
 * is also a tab's slot, so a tap on a tab is resolved against the codes of the last Render.
 * OnEnter ties Render to changes in the data before it starts a refresh.
 */
#include "MainGame/Achievements/AchievementPanel.h"

#include <algorithm>
#include <set>

#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Common/Cells.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Rewards/RewardRows.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {
namespace {

constexpr std::string_view CanonicalSeriesOrder[] = {AchievementSeriesCodes::Network, AchievementSeriesCodes::Minigame,
                                                     AchievementSeriesCodes::Promotion};
constexpr std::string_view RankReachedConditionType = "rank_reached";

// Held as an application service, so that the static ResolveRankLevelName can remember which
// levels it has warned about.
struct WarnedRankLevels : std::set<int32_t> {};

// The placeholders are filled by BuildConditionText. A type not listed here gives an empty
// template, and the condition then shows progress alone.
std::string ConditionTemplate(std::string_view type) {
    if (type == "friend_count") return GetText("获得{{count}}个朋友");
    if (type == "customer_count") return GetText("转化{{count}}个顾客");
    if (type == "downline_count") return GetText("培养{{count}}个下线");
    if (type == "minigame_total_clears") return GetText("累计通关{{count}}关");
    if (type == "minigame_clears") return GetText("通关{{count}}关");
    if (type == RankReachedConditionType) return GetText("达到{{name}}");
    return "";
}

// Joins the items of all parts that carry this code, since CollectSeriesCodes gives such parts a
// single tab: with parts a, b, a, the tab for a shows the items of the first and third. An empty
// code matches nothing.
std::vector<AchievementItemModel> AchievementsOf(const AchievementListModel& list, const std::string& series) {
    std::vector<AchievementItemModel> items;
    for (const AchievementSeriesModel& part : list.series)
        if (!series.empty() && part.series == series)
            items.insert(items.end(), part.achievements.begin(), part.achievements.end());
    return items;
}

// Relies on claim.data being set, which SendClaim sees to when a claim succeeds without it.
void PresentRewards(const RequestResult<AchievementClaimResultModel>& claim) {
    PresentOrToast(ToObtainedEntries(claim.data->rewards), "领取成功");
}

std::string WordRefusal(const RequestResult<AchievementClaimResultModel>& claim) {
    return GetText("领取失败") + GetText("：") +
           (claim.errorMessage.empty() ? GetText("未知错误") : claim.errorMessage);
}

}  // namespace

// ---- A row

void AchievementElement::Bind(const AchievementItemModel& item, const std::string& desc) {
    achievementId = item.achievementId;
    nameText->SetText(item.name);
    descText->SetText(desc);
    // The maximum keeps the division from a zero goal. Progress 3 of 4 gives 0.75, 7 of 5 is cut
    // from 1.4 to 1, and a goal below 1 shows an empty bar.
    const float share = static_cast<float>(item.currentProgress) / static_cast<float>(std::max(1, item.conditionValue));
    progressBar->SetValue(item.conditionValue >= 1 ? std::clamp(share, 0.0f, 1.0f) : 0);
    btnUnfinished->SetActive(item.status == AchievementStatus::InProgress);
    btnFinished->node.SetActive(item.status == AchievementStatus::Claimable);
    btnClaimed->SetActive(item.status == AchievementStatus::Claimed);
    // The key must be the id as text, just as ClaimAchievement names its slot; otherwise the
    // button would not follow the claim under way.
    WaitsFor(*btnFinished, AchievementDataService::Current().claims, std::to_string(achievementId), Alike::WaitToo);
    ShowRewards(item);
}

void AchievementElement::ShowRewards(const AchievementItemModel& item) {
    std::vector<RewardItem> rewards = item.rewardConfig.rewards;
    // A surprise has no fixed rewards but is of random type or has options to draw from. One
    // made-up reward stands for it, with quantity 1 so that no "x" count appears.
    const bool isSurprise = rewards.empty() && (item.rewardType == "random" || !item.rewardConfig.options.empty());
    if (isSurprise) rewards.push_back({.quantity = 1});
    // The cells are the children already under rewardRoot; none are created. With three cells, two
    // rewards hide the third cell, and of four rewards the last is not shown.
    for (size_t i = 0; i < rewardRoot->Children().size(); ++i) {
        auto& cell = *rewardRoot->Children()[i]->Get<RarityItemElement>();
        cell.node.SetActive(i < rewards.size());
        if (i >= rewards.size()) continue;
        cell.BindItem(rewards[i].itemCode);
        cell.SetNum(rewards[i].quantity >= 2 ? fmt::format("x{}", rewards[i].quantity) : "");
        // Comes after BindItem so that the surprise icon has the last word over whatever the
        // made-up reward's item code brought.
        if (isSurprise) cell.SetIcon(randomRewardIcon);
    }
}

// ---- Texts

std::vector<std::string> AchievementPanel::CollectSeriesCodes(const AchievementListModel& list) {
    std::vector<std::string> codes;
    for (const AchievementSeriesModel& part : list.series)
        if (!part.series.empty() && std::ranges::count(codes, part.series) == 0) codes.push_back(part.series);
    // Sorts by place in CanonicalSeriesOrder. An unknown code is not found and gets the end
    // position, after the known ones, and the stable sort keeps such codes in list order: x,
    // Promotion, y, Network becomes Network, Promotion, x, y.
    std::ranges::stable_sort(codes, {}, [](const auto& code) { return std::ranges::find(CanonicalSeriesOrder, code); });
    return codes;
}

std::string AchievementPanel::SeriesDisplayName(const std::string& series) {
    if (series == AchievementSeriesCodes::Network) return GetText("人脉");
    if (series == AchievementSeriesCodes::Minigame) return GetText("闯关");
    if (series == AchievementSeriesCodes::Promotion) return GetText("晋升");
    // An unknown series is named by its own code, passed through the localization.
    return GetText(series);
}

std::string AchievementPanel::BuildConditionText(const AchievementItemModel& item) {
    const bool isRank = item.conditionType == RankReachedConditionType;
    const std::string rank = isRank ? ResolveRankLevelName(item.conditionValue) : "";
    const std::string text =
        Fill(ConditionTemplate(item.conditionType), {{"count", item.conditionValue}, {"name", rank}});
    // Progress is added just while the goal is in progress. With friend_count, goal 5 and progress
    // 3, the Chinese text is "获得5个朋友（3/5）"; an unknown type gives the bare "3/5".
    if (item.status != AchievementStatus::InProgress || item.conditionValue < 1) return text;
    return text + Format(text.empty() ? "{0}/{1}" : GetText("（{0}/{1}）"), item.currentProgress, item.conditionValue);
}

std::string AchievementPanel::ResolveRankLevelName(int32_t worldLevel) {
    const int32_t gender = UserDataService::Current().ResolveCurrentGender();
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    // An empty name covers both a table not loaded and a level it lacks. Level 4 then reads "4星"
    // in Chinese, and the set below lets the warning through at the first miss of each level.
    if (std::string name = ranks.IsLoaded() ? ranks.GetLevelName(worldLevel, gender) : ""; !name.empty()) return name;
    if (Application::Current().Service<WarnedRankLevels>().insert(worldLevel).second)
        Log::Warning(
            "[AchievementPanel] 阶级名不可用（RankLevels.xml 未就绪或未收录等级 {0}），成就条件暂按「{0}星」显示",
            worldLevel);
    return Fill(GetText("{{level}}星"), {{"level", worldLevel}});
}

// ---- The screen

void AchievementPanel::OnStart() {
    for (size_t slot = 0; slot < tabRoot->Children().size(); ++slot)
        tabRoot->Children()[slot]->Get<Toggle>()->changed.Add({this, [this, slot](bool isOn) {
                                                                   if (isOn) SelectSeriesBySlot(slot);
                                                               }});
}

void AchievementPanel::OnEnter() {
    // Rank names are watched too, since a condition text drawn before their table is ready holds
    // the star fallback.
    shown.Open(*this, &AchievementPanel::Render,
               {AchievementDataService::Current().StateChanged, RankLevelConfig::Current()});
    // Ends a Refresh left over from an earlier entry, so that two do not run side by side and
    // toast twice.
    StopTasks();
    Start(Refresh());
}

Task AchievementPanel::Refresh() {
    AchievementDataService& achievements = AchievementDataService::Current();
    if (!co_await achievements.AwaitAuthoritative(true)) Toast("成就数据获取失败：请稍后重试");
    achievements.RefreshIfStale();
}

void AchievementPanel::Render() {
    // The language may have changed while the panel was away. RelocalizeFromTable raises nothing,
    // so calling it here does not set off another Render.
    if (shown.IsAnew()) AchievementDataService::Current().RelocalizeFromTable();
    // The empty list stands in when nothing is cached, so the steps below still run and clear old
    // tabs and rows.
    const AchievementListModel none, *cached = AchievementDataService::Current().TryGetList();
    const AchievementListModel& list = cached ? *cached : none;
    seriesCodes = CollectSeriesCodes(list);
    // Keeps the player's tab as long as its series exists, else takes the first. With no series
    // the code is empty, for which AchievementsOf gives no rows.
    if (std::ranges::count(seriesCodes, selectedSeries) == 0)
        selectedSeries = seriesCodes.empty() ? "" : seriesCodes[0];
    SyncTabs();
    const auto bind = [this](AchievementElement& row, const AchievementItemModel& item) {
        row.Bind(item, BuildConditionText(item));
        // Render may bind the same row again; a plain Add would then pile up handlers, and one tap
        // would claim several times.
        row.ClaimClicked.AddOnce({this, &AchievementPanel::OnElementClaimClicked});
    };
    face->Show(AchievementDataService::Current(), seriesCodes.empty());
    ShowCells<AchievementElement>(*scroll->Content(), elementTemplate, AchievementsOf(list, selectedSeries), bind);
}

void AchievementPanel::SyncTabs() {
    const auto& slots = tabRoot->Children();
    if (seriesCodes.size() > slots.size())
        Log::Warning("[AchievementPanel] 系列数（{}）超过页签槽位（{}），多余系列不可见", seriesCodes.size(),
                     slots.size());
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        Toggle& tab = *slots[slot]->Get<Toggle>();
        tab.node.SetActive(slot < seriesCodes.size());
        if (slot >= seriesCodes.size()) continue;
        tab.SetText(SeriesDisplayName(seriesCodes[slot]));
        // Set silently because this mirrors the selection already made; the change handler is
        // there for the player's own choice.
        tab.SetOnSilently(seriesCodes[slot] == selectedSeries);
    }
}

void AchievementPanel::SelectSeriesBySlot(size_t slot) {
    if (slot >= seriesCodes.size() || seriesCodes[slot] == selectedSeries) return;
    selectedSeries = seriesCodes[slot];
    Render();
    // Done here and not in Render, so that a redraw after a claim or a fetch does not itself reset
    // the player's scroll position.
    scroll->SetVertical(1);
}

// ---- Claiming

void AchievementPanel::OnElementClaimClicked(int32_t achievementId) {
    Tell(AchievementDataService::Current().ClaimAchievement(achievementId), {}, PresentRewards, WordRefusal);
}

REGISTER(AchievementElement, AchievementPanel)

}  // namespace MainGame
