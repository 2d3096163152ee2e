/*
 * Helps a chain through the steps that fetch a mail. When asked through the skip bridge about a
 * step of its flow, it compares the step with the state of the target mail, skips what cannot be
 * done and sees to the closing of the box. Begin must come before a claim or a delayed closing can
 * take effect, as both check isUnderWay. The host runs the coroutines, and GiveUp stops them
 * through their handles.
 */
#include "MainGame/Guides/Chains/MailboxErrand.h"

#include "GameServerApi/People/MailTextResolver.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Hand/GuideSteps.h"
#include "MainGame/Mail/MailService.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Log.h"

namespace MainGame {

using enum MailboxErrand::TargetMailState;

bool MailboxErrand::IsMailboxOpen() {
    return Panels::IsPresent(MailPanelKey);
}

MailboxErrand::TargetMailState MailboxErrand::ResolveTargetMailState(std::string_view typeIdentifier) {
    const MailService& service = MailService::Current();
    // Keeps a list that never loaded from passing for one without the mail; CannotBeDone skips
    // nothing on Unknown.
    if (!service.HasLoadedOnce()) return Unknown;
    const auto mail = std::ranges::find(service.Mails(), typeIdentifier, &MailModel::typeIdentifier);
    if (mail == service.Mails().end()) return Missing;
    if (mail->status == MailStatus::Claimed) return Claimed;
    return mail->attachment.empty() ? NoAttachment : Claimable;
}

void MailboxErrand::Register() {
    GuideStepSkipBridge::Current().Register({this, &MailboxErrand::ShouldSkipGuideStep});
    SignalBus::Subscribe<CapsuleMailClaimedSignal>({this, [this](const auto&) { OnMailClaimed(); }});
}

void MailboxErrand::Begin() {
    // An ending left from the last run would otherwise clear isUnderWay in the midst of the new
    // one.
    GiveUp();
    isUnderWay = true;
}

void MailboxErrand::GiveUp() {
    isUnderWay = false;
    closeMailboxRoutine.Stop();
    ending.Stop();
}

void MailboxErrand::GoOnWhileMailboxIsOpen() {
    ending = host.Start(EndWithMailbox());
}

Task MailboxErrand::EndWithMailbox() {
    co_await Until([] { return !IsMailboxOpen(); });
    isUnderWay = false;
}

// ---- Steps that cannot be done

void MailboxErrand::ShouldSkipGuideStep(const std::string& flowId, const std::string& stepId, bool& skip) {
    if (flowId != terms.MailFlowId) return;
    const TargetMailState state = ResolveTargetMailState(terms.TargetMailTypeIdentifier);
    const bool mayStillCome = state == Missing && terms.isTheAim && !MailService::Current().IsUpToDate();
    // Leaves skip untouched rather than setting it to false, so another listener's answer stands.
    if (mayStillCome || !CannotBeDone(stepId, state)) return;
    const std::string reason = fmt::format("{}（容错）", TargetMailStateReason(state));
    Log::Info("{}{}：跳过「{}」，{}", logPrefix, reason, stepId,
              state == Missing ? fmt::format("直接进入{}", terms.goesOnWith) : "停留后关闭邮箱面板");
    EnsureMailboxCloseRoutine(reason);
    skip = true;
}

bool MailboxErrand::CannotBeDone(const std::string& stepId, TargetMailState state) const {
    if (state == Unknown || state == Claimable) return false;
    // With a claimed mail the box is still opened, but tapping the mail, reading and claiming are
    // skipped. With an empty one and opensEmptyMail, the tap stays as well.
    if (stepId == MailEntryStepId) return state == Missing;
    if (stepId == terms.MailItemStepId) return state != NoAttachment || !terms.opensEmptyMail;
    return stepId == ReadStepId || stepId == ClaimStepId;
}

std::string_view MailboxErrand::TargetMailStateReason(TargetMailState state) const {
    return state == Missing ? terms.missingReason : state == Claimed ? "邮件已领取" : "邮件无可领附件";
}

// ---- Closing the box

void MailboxErrand::OnMailClaimed() {
    if (isUnderWay && IsMailboxOpen()) EnsureMailboxCloseRoutine("领取成功");
}

void MailboxErrand::EnsureMailboxCloseRoutine(std::string reason) {
    // Several skipped steps in a row share one closing, logged with the first reason.
    if (!closeMailboxRoutine.Running())
        closeMailboxRoutine = host.Start(CloseMailboxAfterDelayRoutine(std::move(reason)));
}

Task MailboxErrand::CloseMailboxAfterDelayRoutine(std::string reason) {
    // After a skipped entry step the box may never open, so the wait has a limit.
    if (!co_await Until(IsMailboxOpen, MailPanelAppearWaitSeconds))
        co_return Log::Info("{}{}：邮箱面板未打开，无需关闭", logPrefix, reason);
    co_await Seconds(MailPanelCloseDelaySeconds, Clock::Real);
    // Asked again because the player may have closed the box, or the errand may have ended, during
    // the delay.
    if (!isUnderWay || !IsMailboxOpen()) co_return;
    Log::Info("{}{}，延时 {}s 关闭邮箱面板", logPrefix, reason, MailPanelCloseDelaySeconds);
    Panels::Close(MailPanelKey);
}

}  // namespace MainGame
