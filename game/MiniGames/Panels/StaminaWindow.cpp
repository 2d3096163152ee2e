/*
 * Checks whether the player's energy is enough for a round and, if not, opens a window where he
 * can get more by a film or a ticket. The window draws itself from the latest view, which Apply
 * stores, and asks for a settlement when it opens and when the recovery countdown ends. A film or
 * ticket that worked sets hasGotMore; TryContinue then checks the gate again and closes the window
 * with the continuation that the caller left. Results can arrive after the window has gone, so the
 * handlers ask IsShowing first.
 */
#include "MiniGames/Panels/StaminaWindow.h"

#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Energy/EnergyService.h"
#include "ReZazerove/Answer.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "ui/Motion.h"

namespace MiniGames {

static std::string Describe(const std::string& source, const Delegate<void()>& continuation) {
    return fmt::format("source={}, 自动续行={}", OrEmptyMark(source), continuation ? "是" : "否");
}

bool MiniGameEnergyGuard::TryPass(const std::string& context, Delegate<void()> onResolvedAfterTopUp) {
    const MinigameEnergyCheck check = MinigameEnergyGate::Check();
    if (!check.Resolved) {
        // Not knowing is no refusal here: the round may begin, and the server decides. TryContinue
        // treats the same case the other way and stays.
        Log::Warning("[{}] 体力门未就绪（IMinigameEnergyGate 未注册或用户数据未加载），放行开局，交由服务端裁决。",
                     context);
        return true;
    }
    Log::Info(Format(check.Enough ? "[{0}] 体力校验通过，允许开局（energy={1}, required={2}, unlimited={3}）。"
                                  : "[{0}] 体力不足，打开体力弹窗（energy={1} < required={2}, unlimited={3}）。",
                     context, check.Energy, check.Required, check.UnlimitedActive));
    // The continuation is used only on this branch. On true it is dropped, and the caller must go
    // on by itself, as WinPanel::OnClickNext does.
    if (!check.Enough) EnergyPanelOpener::Open(std::move(onResolvedAfterTopUp), context);
    return check.Enough;
}

void EnergyPanelOpener::Open(Delegate<void()> onResolvedAfterTopUp, const std::string& source) {
    if (!UIManager::Instance())
        return Log::Warning("[EnergyPanelOpener] UIManager 不存在，无法打开体力弹窗（source={}）。", source);
    Log::Info("[EnergyPanelOpener] 打开体力弹窗（{}）", Describe(source, onResolvedAfterTopUp));
    Panels::Load(PanelType::StaminaWindow, StaminaWindow::StaminaWindowParam{source, std::move(onResolvedAfterTopUp)});
}

void StaminaWindow::OnStart() {
    // Subscribed once for the panel, not for each showing, so OnViewChanged has to ask whether the
    // window is present.
    SignalBus::Subscribe(this, &StaminaWindow::OnViewChanged);
}

void StaminaWindow::OnEnter() {
    param = GetParameter<StaminaWindowParam>();
    // The panel is used again, so nothing of an earlier showing may count: a hasGotMore left over
    // could start a round without a new film or ticket.
    claimInProgress = ticketInProgress = settleRequestedOnZero = hasGotMore = false;
    WaitsFor(*watchAdButton, EnergyService::Current().videos);
    WaitsFor(*useTicketButton, EnergyService::Current().tickets);
    EnergyService::Current().videos.changed.AddOnce({this, &StaminaWindow::OnFilmSettled});
    ResetMaxTip();
    Log::Info("[StaminaWindow] 打开（{}）", Describe(param.source, param.onResolvedAfterTopUp));
    // What is known already is shown at once; the settlement then brings it up to date.
    Apply(EnergyServiceAccessor::TryGetView());
    Start(Settle());
}

void StaminaWindow::OnExit() {
    // Drops the continuation with the rest, so a result that comes in after closing finds no round
    // to start.
    param = {};
    ResetMaxTip();
}

void StaminaWindow::OnUpdate() {
    // Also without the server. A full player waits for no point that would bring a new view.
    if (view && view->UnlimitedActive && view->GetUnlimitedRemainSeconds(Now(Clock::Unscaled)) == 0)
        Apply(EnergyServiceAccessor::TryGetView());
    // The order matters: First sets its flag, so it may be asked only once the countdown has
    // ended. Apply clears the flag when a view has a next point ahead. If the answer still says 0
    // seconds, the flag stays set and no stream of settlements follows.
    if (!recover.Tick() || !First(settleRequestedOnZero)) return;
    Log::Info("[StaminaWindow] 自然恢复倒计时归零，触发一次新同步。");
    Start(Settle());
}

void StaminaWindow::OnViewChanged(const EnergyViewChangedSignal& signal) {
    if (!IsShowing()) return;
    Apply(signal.View);
    TryContinue();  // the line may have kept the news back
}

// While it is not known what a film has brought, the view offers no other.
void StaminaWindow::OnFilmSettled() {
    if (IsShowing()) Apply(EnergyServiceAccessor::TryGetView());
}

void StaminaWindow::Apply(const std::optional<EnergyView>& next) {
    // Without a view the buttons are switched off, and the numbers stay as they were.
    view = next;
    RefreshButtons();
    if (!view) return;
    energyFill->SetValue(view->Normalized(), 0.3f);
    energyLimitObject->SetActive(!view->UnlimitedActive);
    energyUnlimitObject->SetActive(view->UnlimitedActive);
    energyValueText->SetText(std::to_string(view->Energy));
    // A limit below 1 is shown as unknown: 0 gives "/-", 5 gives "/5".
    energyMaxText->SetText("/" + (view->NaturalRecoveryLimit < 1 ? "-" : std::to_string(view->NaturalRecoveryLimit)));
    const int32_t seconds =
        view->IsFull() ? EnergyView::RemainUnknown : view->GetNextRecoverSeconds(Now(Clock::Unscaled));
    // Negative seconds mean that there is nothing to count, and the row goes; at 0 it stays.
    recoverRowObject->SetActive(seconds >= 0);
    recover.Start(recoverCountdownText.Get(), seconds);
    if (view->NextRecoverSeconds > 0) settleRequestedOnZero = false;
    if (view->VideoRewardRemaining > 0) ResetMaxTip();
    ticketCountText->SetText(Format(ticketCountFormat, view->UnlimitedTicketCount));
}

void StaminaWindow::RefreshButtons() {
    // It can be tapped even when no films are left for today, because that tap is what brings up
    // the max tip.
    watchAdButton->SetInteractable(view && !claimInProgress);
    useTicketButton->SetInteractable(view && view->UnlimitedTicketCount > 0 && !ticketInProgress);
}

TaskOf<bool> StaminaWindow::Settle() {
    const Answer<bool> settled;
    // Turns the callback into something to wait for: the lambda gives its result to the answer
    // that is awaited below. The view is applied whether or not the settlement worked.
    EnergyServiceAccessor::Settle({this, [settled](bool worked) { settled.Give(worked); }});
    const bool worked = co_await settled;
    Apply(EnergyServiceAccessor::TryGetView());
    co_return worked;
}

// What he has just got is there already, as a rule.
Task StaminaWindow::SettleAndContinue() {
    // If this closes the window, the settlement is skipped. If it does not, a view change during
    // the settlement tries again through OnViewChanged.
    TryContinue();
    if (IsShowing()) co_await Settle();
}

// A round that began behind a film would run without him.
void StaminaWindow::TryContinue() {
    // Energy that merely recovers while the window is open starts no round; a film or ticket must
    // have worked first. Without a continuation the window simply stays open.
    if (!hasGotMore || claimInProgress || !param.onResolvedAfterTopUp) return;
    const MinigameEnergyCheck check = MinigameEnergyGate::Check();
    const std::string state =
        Format("energy={0}, required={1}, unlimited={2}", check.Energy, check.Required, check.UnlimitedActive);
    if (!check.Resolved || !check.Enough)
        return Log::Info("[StaminaWindow] 补足后仍不足（{}），保留弹窗，不自动进局。", state);
    Log::Info("[StaminaWindow] 补足且条件满足（{}），关闭弹窗并续行（source={}）。", state, param.source);
    // The continuation is taken out before closing, since OnExit clears param and a second call
    // must find nothing to run.
    Panels::Close(PanelKey(), std::exchange(param.onResolvedAfterTopUp, {}));
}

void StaminaWindow::OnClickWatchAd() {
    if (claimInProgress) return;
    if (!view) {
        Log::Warning("[StaminaWindow] 体力 View 尚未就绪，先同步一次再领取。");
        Start(Settle());
        return;
    }
    if (view->VideoRewardRemaining < 1) {
        Log::Info("[StaminaWindow] 今日观看次数已用尽，弹出 MaxTip。");
        return PlayMaxTip();
    }
    if (!view->CanClaimVideoReward) {
        return Log::Info("[StaminaWindow] 当前不可领取（canClaimVideoReward=false, remaining={}），忽略点击。",
                         view->VideoRewardRemaining);
    }
    // Set before the film opens: it blocks a second tap and holds TryContinue back until
    // OnVideoLeft or OnClaimed clears it.
    claimInProgress = true;
    RefreshButtons();
    Log::Info("[StaminaWindow] 打开广告视频窗（体力领奖）。");
    // A film that was watched to its end counts, whatever has become of the window.
    const auto claim = [video = watchAdVideoId,
                        claimed = Delegate<void(const EnergyVideoClaimResult&)>(this, &StaminaWindow::OnClaimed)] {
        EnergyServiceAccessor::ClaimVideoReward(video, claimed);
    };
    // The claim belongs to the application and holds its own copy of the video id, so it does not
    // need the window. Leaving early is reported to the window alone.
    PlatformBridge::Instance().ShowVideoAd("stamina_video", {&Application::Current(), claim},
                                           {this, &StaminaWindow::OnVideoLeft});
}

void StaminaWindow::OnVideoLeft() {
    Log::Info("[StaminaWindow] 广告未完整播放（中途关闭/加载失败），不上报、不扣次数。");
    claimInProgress = false;
    RefreshButtons();
    // A view that came during the film was applied, but its round was held back, so it is tried
    // again now.
    TryContinue();
}

void StaminaWindow::OnClaimed(const EnergyVideoClaimResult& result) {
    claimInProgress = false;
    if (!IsShowing()) return;
    RefreshButtons();
    if (result.Success && result.Outcome == EnergyVideoOutcome::Unknown)
        Log::Info("[StaminaWindow] 视频领奖结果未识别（outcome 缺失），仅刷新状态。");
    // A failed claim does not wipe out an earlier success. The settlement follows in both cases,
    // while a failed ticket ends without one.
    hasGotMore |= result.Success;
    Start(SettleAndContinue());
}

void StaminaWindow::OnClickUseTicket() {
    if (ticketInProgress || IsSecondTap(ticketUsedAt)) return;
    if (view && view->UnlimitedTicketCount < 1) return Log::Info("[StaminaWindow] 无可用无限券，忽略点击。");
    ticketInProgress = true;
    RefreshButtons();
    Log::Info("[StaminaWindow] 使用无限体力券（effectType={}）。", unlimitedTicketEffectType);
    EnergyServiceAccessor::UseUnlimitedTicket(unlimitedTicketEffectType, {this, &StaminaWindow::OnTicketUsed});
}

void StaminaWindow::OnTicketUsed(const EnergyTicketUseResult& result) {
    ticketInProgress = false;
    // Only a success is stamped, also when the window has gone, so IsSecondTap never measures from
    // a failed use.
    if (result.Success) ticketUsedAt = Now(Clock::Real);
    if (!IsShowing()) return;
    RefreshButtons();
    if (!result.Success) return;
    hasGotMore = true;
    Start(SettleAndContinue());
}

void StaminaWindow::PlayMaxTip() {
    // The show time includes both fades: 1 s with fades of 0.15 s holds for 0.7 s. A show time of
    // 0.2 s would leave -0.1 s, so the hold becomes 0 and the tip takes 0.3 s.
    const float fade = std::max(maxTipFadeSeconds, 0.01f), hold = std::max(maxTipShowSeconds - 2 * fade, 0.0f);
    // Another tap starts the tip anew; two sequences would pull at the same alpha.
    maxTip.Kill();
    watchAdMaxTipGroup->node.SetActive(true);
    maxTip = Sequence()
                 .Append(FadeTo(*watchAdMaxTipGroup, 1, fade).SetEase(Ease::Linear))
                 .Interval(hold)
                 .Append(FadeTo(*watchAdMaxTipGroup, 0, fade).SetEase(Ease::Linear))
                 .OnCompleted(this, &StaminaWindow::ResetMaxTip);
}

// Serves as the start state, the end of the sequence and the clean-up on exit, so it has to work
// with or without a running tip.
void StaminaWindow::ResetMaxTip() {
    maxTip.Kill();
    if (!watchAdMaxTipGroup) return;
    watchAdMaxTipGroup->SetAlpha(0);
    watchAdMaxTipGroup->node.SetActive(false);
}

REGISTER(StaminaWindow)

}  // namespace MiniGames
