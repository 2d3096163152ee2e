/*
 * Draws the daily sign-in window from the status that SigninDataService holds, and sends the claim
 * when the button is tapped. Entering binds Render to the service's StateChanged, so a fetch or a
 * finished claim redraws the window. Render copes with a missing status, while ShowMilestone is
 * handed one that exists. The outcome of a claim goes either to the reward display, after which
 * the window closes, or to a worded refusal.
 */
#include "MainGame/Signin/SignInPanel.h"

#include <algorithm>

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/Cells.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Rewards/RewardRows.h"
#include "MainGame/Signin/SigninDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Time.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

// Reads claim.data unchecked: SendSignin fills in the promised rewards when a successful answer
// carries no data.
void PresentRewards(const RequestResult<GameSigninClaimResultModel>& claim) {
    PresentOrToast(ToObtainedEntries(claim.data->rewards), "签到成功");
}

std::string WordRefusal(const RequestResult<GameSigninClaimResultModel>& claim) {
    const std::string reason = claim.errorMessage.empty() ? GetText("未知错误") : claim.errorMessage;
    return Fill(GetText("签到失败：{{error}}"), {{"error", reason}});
}

// An empty result means no picture, and ShowMilestone then switches the image off. A seven-day
// milestone whose reward has no icon falls back to that of the SR fragment and then to the gift;
// for other days the empty string goes back as it is.
std::string RewardIconOf(const SigninMilestone& milestone) {
    const std::vector<RewardItem>& rewards = milestone.rewardConfig.rewards;
    if (rewards.empty()) return "";
    if (rewards.size() > 1)
        Log::Warning("[DailySignWindow] 里程碑 milestoneId={} 下发 {} 项奖励，格子仅渲染首项 {}", milestone.milestoneId,
                     rewards.size(), rewards[0].itemCode);
    std::string icon = ItemCatalog::GetIcon(rewards[0].itemCode);
    if (!icon.empty() || milestone.requiredDays != 7) return icon;
    icon = ItemCatalog::GetIcon(ECGlobal::SrFragmentItemCode);
    if (!icon.empty()) return icon;
    Log::Error("[DailySignWindow] 第 7 天 SR 碎片图标解析失败（itemCode=01201 未命中物品目录），回退通用礼物图");
    return "icons/gift";
}

void ShowMilestone(Node& cell, const SigninMilestone& milestone, const GameSigninStatusModel& status) {
    FindComponent<Label>(cell, "txt_days")->SetText(Fill(GetText("{{days}}天"), {{"days", milestone.requiredDays}}));
    Image& icon = *FindComponent<Image>(cell, "rewardIcon");
    icon.SetSprite(RewardIconOf(milestone));
    icon.SetEnabled(!icon.sprite.empty());
    FindGameObject(cell, "today")
        ->SetActive(status.canSigninToday && milestone.requiredDays == status.monthSigninCount);
    FindGameObject(cell, "claimed")->SetActive(milestone.isClaimed);
}

}  // namespace

float DailySignWindow::ComputeProgress(int32_t count, const std::vector<SigninMilestone>& milestones) {
    const auto share = [count](int64_t from, int64_t to) {
        return std::clamp(static_cast<float>(count - from) / static_cast<float>(to - from), 0.0f, 1.0f);
    };
    if (milestones.empty()) return 0;
    // A lone milestone fills the bar no further than 0.17. The max keeps the divisor at 1 or more.
    if (milestones.size() == 1) return ProgressAnchors[0] * share(0, std::max(1, milestones[0].requiredDays));

    const auto next = std::ranges::find_if(milestones, [&](const auto& each) { return each.requiredDays > count; });
    if (next == milestones.end()) return 1;
    const size_t index = next - milestones.begin(), anchors = std::size(ProgressAnchors);
    // A fourth milestone has no anchor of its own, so its segment runs from 0.86 to 1; min keeps
    // the subscript inside the array.
    const float lower = index == 0 ? 0 : ProgressAnchors[std::min(index, anchors) - 1];
    const float upper = index < anchors ? ProgressAnchors[index] : 1;
    const int32_t lowerDays = index == 0 ? 0 : milestones[index - 1].requiredDays;
    // The milestone before next lies at or below count, so an empty span can only come from a
    // first milestone of zero days or fewer; the check spares share a zero divisor.
    return next->requiredDays <= lowerDays ? upper : lower + (upper - lower) * share(lowerDays, next->requiredDays);
}

void DailySignWindow::OnEnter() {
    WaitsFor(*btnOk, SigninDataService::Current().signins);
    shown.Open(*this, &DailySignWindow::Render, {SigninDataService::Current().StateChanged});
    // Stopping comes before starting, or the new refresh would be stopped with the old tasks.
    StopTasks();
    Start(Refresh());
}

Task DailySignWindow::Refresh() {
    SigninDataService& signin = SigninDataService::Current();
    const bool isReady = co_await signin.AwaitAuthoritative(true);
    signin.RefreshIfStale();
    if (!isReady) Toast("签到状态获取失败：请稍后重试");
}

void DailySignWindow::Render() {
    dateText->SetText(std::to_string(DateTime::At(UtcNow(), TimeZone::Local).day));
    const GameSigninStatusModel* status = SigninDataService::Current().TryGetStatus();
    // Without a status the button reads as not yet signed, but SetInteractable below keeps it dead
    // until one arrives.
    const bool canSign = !status || (status->canSigninToday && !status->todaySigned);
    face->Show(SigninDataService::Current(), !status);
    btnOk->SetInteractable(status && canSign);
    btnOk->SetText(GetText(canSign ? "签到" : "已签到"));
    dayCells->SetActive(status != nullptr);
    if (!status) return;

    monthlySignText->SetText(std::to_string(status->monthSigninCount));
    progressBar->SetValue(ComputeProgress(status->monthSigninCount, status->milestones), 0.6f);
    // The cells are fixed children of the layout: surplus ones are hidden, and milestones beyond
    // the last cell are not shown.
    for (size_t i = 0; i < dayCells->Children().size(); ++i) {
        Node& cell = *dayCells->Children()[i];
        cell.SetActive(i < status->milestones.size());
        if (i < status->milestones.size()) ShowMilestone(cell, status->milestones[i], *status);
    }
    const auto showReward = [](RarityItemElement& cell, const RewardItem& reward) {
        cell.Show(reward.itemCode, reward.quantity);
        cell.SetNum(Format("x{0}", reward.quantity));
    };
    ShowCells<RarityItemElement>(*rewardLayout, rewardTemplate, SigninDataService::Current().RewardsOfToday(),
                                 showReward);
}

// However late the answer is, the window is over with its reward.
void DailySignWindow::OnSignClicked() {
    SigninDataService& service = SigninDataService::Current();
    PreloadRevealFor(service.RewardsOfToday());
    // The rewards are presented even if the window has gone in the meantime; the Ref is tested
    // because the answer can outlive the panel.
    const auto onSigned = [window = Ref(this)](const RequestResult<GameSigninClaimResultModel>& claim) {
        PresentRewards(claim);
        if (window && window->Running()) window->ReleaseSelf();
    };
    Tell(service.Signin(), {}, onSigned, WordRefusal);
}

REGISTER(DailySignWindow)

}  // namespace MainGame
