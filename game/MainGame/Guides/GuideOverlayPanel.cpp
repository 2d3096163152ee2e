/*
 * Leads the player through a forced flow by dimming the screen around a hole over each step's
 * target. The guide module's signals drive it: a started flow resets the panel and seizes
 * attention, an entered step is copied and its target held, and an ended flow dismisses the panel.
 * Each late update then checks the time limits, rebinds a changed target, waits for its arrival
 * and moves the hole. Between steps `step` still describes the previous one, so taps and rebinding
 * ask HoldsCurrentStep first. Failures go to Abort, which frees the screen.
 */
#include "MainGame/Guides/GuideOverlayPanel.h"

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Guides/Pointing.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Panels/Veil.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"
#include "ui/Motion.h"

namespace MainGame {

// ---- GuideMaskBorders

static void Cover(Node& part, const Box& box) {
    // A hole at the very edge leaves a strip without extent, which is switched off. Sizes are
    // clamped at zero for a hole that reaches past the area, and the position counts from the
    // parent's lower left corner, where the anchors lie.
    part.SetActive(!box.Empty());
    part.SetLayout({.anchorMin = {0, 0},
                    .anchorMax = {0, 0},
                    .position = box.Centre() - part.Parent()->Area().min,
                    .size = glm::max(box.Size(), 0.f)});
}

static Tween Pulse(Tween tween) {
    // Loops without end, so it runs until StopPulses kills it.
    return tween.SetEase(Ease::InOutSine).SetLoops(-1, Tween::Loop::BackAndForth).SetCalm();
}

void GuideMaskBorders::OnBuilt() {
    // The pulse changes the alpha, so the built value is kept for StopPulses to restore.
    lightBaseAlpha = light->color.ToVector().a;
}

void GuideMaskBorders::Appear() {
    constexpr float FadeSeconds = 0.3f;
    auto& group = node.GetOrAdd<CanvasGroup>();
    node.SetActive(true);
    group.SetAlpha(Veil::GiveWay(Dark()));
    if (group.Alpha() < 1) FadeTo(group, 1, FadeSeconds);
}

void GuideMaskBorders::SetHoleFromAnchor(const Node& anchorRect, float padding) {
    LayoutHole(BoxIn(node, anchorRect).Grown(padding));
    // Brings scale and alpha back to their base values first, or the new pulses would start from
    // wherever the old ones stood.
    StopPulses();
    lightTween = Pulse(FadeTo(*light, lightFadeMinAlpha, lightFadeDuration));
    fingerTween = Pulse(ScaleTo(*fingerRoot, fingerPulseScale, fingerPulseDuration));
}

bool GuideMaskBorders::RefreshHolePosition(const Node& anchorRect, float padding) {
    constexpr float HoleMoveEpsilon = 1;
    const Box now = BoxIn(node, anchorRect).Grown(padding);
    // Compared with the hole as last laid out, not with the last frame, so slow drift adds up: at
    // 0.4 units a frame the third frame, at 1.2, moves it.
    if (std::max(glm::distance(now.min, hole.min), glm::distance(now.max, hole.max)) <= HoleMoveEpsilon) return false;
    LayoutHole(now);
    return true;
}

// Top and bottom strips take the full width, the side strips only the hole's height, so no two
// overlap and darken twice. In an area of 100 by 200 with a hole from (40, 80) to (60, 100), the
// top is y 100 to 200, the bottom y 0 to 80, the left x 0 to 40 and the right x 60 to 100.
void GuideMaskBorders::LayoutHole(const Box& value) {
    hole = value;
    const Box all = node.Area();
    Cover(*topBorder, {{all.min.x, hole.max.y}, all.max});
    Cover(*bottomBorder, {all.min, {all.max.x, hole.min.y}});
    Cover(*leftBorder, {{all.min.x, hole.min.y}, {hole.min.x, hole.max.y}});
    Cover(*rightBorder, {{hole.max.x, hole.min.y}, {all.max.x, hole.max.y}});
    Cover(light->node, hole.Grown(lightExtraSize / 2));
    Cover(*holeRoot, hole);
}

// The top strip alone covers everything. `hole` keeps its old value, so opening again must go
// through SetHoleFromAnchor: RefreshHolePosition could find the place unchanged and lay out
// nothing.
void GuideMaskBorders::CloseHole() {
    StopPulses();
    for (const auto& part : {bottomBorder, leftBorder, rightBorder, holeRoot, fingerRoot}) part->SetActive(false);
    light->node.SetActive(false);
    Cover(*topBorder, node.Area());
}

Color GuideMaskBorders::Dark() const {
    return topBorder->Get<Image>()->color;
}

void GuideMaskBorders::SetGuideImageVisible(bool visible) {
    guideImage->SetActive(visible);
}

void GuideMaskBorders::StopPulses() {
    fingerTween.Kill();
    lightTween.Kill();
    fingerRoot->SetScale(1);
    light->SetAlpha(lightBaseAlpha);
}

// ---- A flow

static IGuideModule* RunningGuide() {
    auto* guide = ServiceContainer::Find<IGuideModule>();
    return guide && guide->IsRunning() ? guide : nullptr;
}

void GuideOverlayPanel::StartFlow(const std::string& flowId) {
    const auto start = [flowId](AbstractBasePanel* overlay) {
        auto* guide = ServiceContainer::Find<IGuideModule>();
        if (!guide) return Log::Warning("[GuideOverlayPanel] 没有引导模块，跳过引导 '{}'", flowId);
        if (guide->IsRunning()) return guide->StartFlow(flowId);  // which refuses, and says so
        // Shown before the flow starts, because the panel adds its handlers for the flow's signals
        // only in OnStart.
        if (overlay) Panels::ShowAsGlobal(PanelType::GuideOverlayPanel);
        guide->StartFlow(flowId);
        if (!overlay) guide->StopFlow();  // whoever waits for its end hears of it
        // A flow that was refused, or has ended already, would otherwise leave the overlay open.
        if (!guide->IsRunning()) Panels::Close(PanelType::GuideOverlayPanel);
    };
    Panels::PreloadAsync(PanelType::GuideOverlayPanel, {&Application::Current(), start});
}

void GuideOverlayPanel::OnStart() {
    SignalBus::Subscribe(this, &GuideOverlayPanel::OnFlowStarted);
    SignalBus::Subscribe(this, &GuideOverlayPanel::OnStepEntered);
    SignalBus::Subscribe(this, &GuideOverlayPanel::OnFlowEnded);
    GuideAnchorRegistry::OnAnchorRegistered().Add({this, &GuideOverlayPanel::OnAnchorRegistered});
    holeCatcher->clicked.Add({this, &GuideOverlayPanel::OnHoleClicked});
    backgroundCatcher->clicked.Add({this, &GuideOverlayPanel::OnBackgroundClicked});
    // The same reset as on leaving, so that a freshly loaded panel begins with mask and hint
    // hidden.
    OnExit();
}

void GuideOverlayPanel::OnExit() {
    step.reset();
    target = nullptr;
    aim.Drop();
    waitingForStepSince.reset();
    turn.reset();
    HideHoleAndHints();
}

void GuideOverlayPanel::HideHoleAndHints() {
    maskBorders->StopPulses();
    maskBorders->node.SetActive(false);
    hintRoot->SetActive(false);
}

void GuideOverlayPanel::OnFlowStarted(const GuideFlowStartedSignal& signal) {
    // Clears what an earlier flow left. It has to come before Seize, since it also gives up the
    // turn.
    OnExit();
    turn = Attention::Current().Seize(signal.FlowId);
    node.SetActive(true);
    waitingForStepSince = Now(Clock::Unscaled);
}

void GuideOverlayPanel::OnFlowEnded(const GuideFlowEndedSignal& signal) {
    const IGuideModule* guide = RunningGuide();
    // The end of an old flow can be reported when the next one already runs; the panel then
    // belongs to that one.
    if (!guide) return Dismiss();
    Log::Info("[GuideOverlayPanel] 忽略旧流 '{}' 结束信号：新流 '{}' 已接管面板，保持开启", signal.FlowId,
              guide->CurrentFlowId());
}

void GuideOverlayPanel::Abort(const std::string& reason) {
    Log::Error("[GuideOverlayPanel] 强制引导异常中断：{}（立即释放遮罩，防止卡住玩家）", reason);
    IGuideModule* guide = RunningGuide();
    // A running flow is stopped through the module, and dismissal is left to OnFlowEnded. Without
    // one, no such signal is to be expected, so the panel goes directly.
    guide ? guide->StopFlow() : Dismiss();
}

void GuideOverlayPanel::Dismiss() {
    // Must come before the panel closes, since closing hides the mask whose colour is handed over.
    if (maskBorders->node.Active()) Veil::TakeOver(maskBorders->Dark());
    if (Panels::Close(PanelKey())) return;
    OnExit();  // a flow had switched it on without the panel manager
    node.SetActive(false);
}

// ---- A step

static bool IsOnScreen(const Node& target) {
    if (!target.InAncestors<Canvas>()) return false;
    // One unit of tolerance is added on each side, and any overlap is enough. On a screen 1000
    // wide, a target from 990 to 1200 counts as visible, one that starts at 1001 does not.
    const Box screen = Box{{0, 0}, Application::Current().Service<Interface>().Screen()}.Grown(1);
    const Box box = ScreenBox(target);
    return glm::all(glm::lessThan(box.min, screen.max)) && glm::all(glm::greaterThan(box.max, screen.min));
}

static bool TakesTaps(const Node& target) {
    bool takes = false;
    EachElement(target, [&](const Element& element) { takes = takes || (element.Handles() & Element::Click); });
    return takes;
}

void GuideOverlayPanel::OnStepEntered(const GuideStepEnteredSignal& signal) {
    step = signal;
    stepEnteredAt = Now(Clock::Unscaled);
    waitingForStepSince.reset();
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(signal.AnchorId);
    if (!anchor) return Abort(fmt::format("step '{}' anchor '{}' 缺失", signal.StepId, signal.AnchorId));
    if (!TakesTaps(anchor->Target()))
        Log::Warning("[GuideOverlayPanel] anchor '{}' 的目标不接受点击，点击镂空只会步进", signal.AnchorId);
    node.SetActive(true);
    // Between steps the mask stays active, so only the first step of a flow fades it in.
    if (!maskBorders->node.Active()) maskBorders->Appear();
    maskBorders->SetGuideImageVisible(!signal.HideGuideImage);
    SetHint(*hintRoot, *hintText, signal.HintLocKey);
    Hold(*anchor);
}

void GuideOverlayPanel::Hold(IGuideAnchor& anchor) {
    target = &anchor.Target();
    // A step that advances by a tap on the background needs its target only to be seen, not to be
    // tappable.
    aim.At(*target, step->AdvanceOnBackgroundClick ? Aim::For::Look : Aim::For::Tap);
    arrivingSince = Now(Clock::Unscaled);
    waitingForStepSince.reset();
    // The open hole belongs to the former target; Light opens a new one when the aim can follow
    // this one.
    Douse();
}

// Light, hand and words go; the rest of the screen stays dim.
void GuideOverlayPanel::Douse() {
    isLit = false;
    maskBorders->CloseHole();
    hintRoot->SetActive(false);
}

// Not while the module has gone on, and waits for the next step's anchor.
bool GuideOverlayPanel::HoldsCurrentStep() const {
    const IGuideModule* guide = RunningGuide();
    return step && guide && guide->CurrentFlowId() == step->FlowId && guide->CurrentStepId() == step->StepId;
}

void GuideOverlayPanel::OnLateUpdate() {
    // WatchWait may have aborted the flow and cleared `step`, which the lines below dereference.
    if (!WatchWait() || !target) return;
    // A node can be reused under another anchor id, and then `target` is alive but no longer the
    // step's; the registry is asked again.
    if (const auto* anchor = target->Get<GuideAnchor>(); anchor && anchor->id != step->AnchorId && HoldsCurrentStep())
        ResolveTargetAgain("实例换绑守卫");
    // Tested again here and below, because rebinding and WatchArrival can both abort, which clears
    // the target.
    if (target && arrivingSince && HoldsCurrentStep()) WatchArrival();
    if (target) Light();
}

// Between two steps the hole stays as long as its target does, but nothing asks for a tap there.
void GuideOverlayPanel::Light() {
    const bool asks = HoldsCurrentStep();
    // Follow stands first in the condition, so the aim is updated even in frames that open no
    // hole.
    if (!aim.Follow(node) || (!asks && !isLit)) return isLit ? Douse() : void();
    const auto padding = static_cast<float>(step->HolePadding);
    // The first lit frame lays the hole out unconditionally and starts the pulses. Later frames
    // only shift it, so the pulses run on undisturbed.
    First(isLit) ? maskBorders->SetHoleFromAnchor(*target, padding)
                 : void(maskBorders->RefreshHolePosition(*target, padding));
    Node& finger = maskBorders->Finger();
    finger.SetActive(asks);
    if (aim.HasNewPlace()) {
        hintRoot->SetActive(false);  // or the hand would make way for the old words
        PointAt(finger, *target, hintRoot.Get());
    }
    StayAt(finger, *target);
    hintRoot->SetActive(asks && !step->HintLocKey.empty());
}

// An anchor is known before its cell is laid out, and before its window has slid in and its list has been scrolled.
void GuideOverlayPanel::WatchArrival() {
    const auto* panel = target->InAncestors<AbstractBasePanel>();
    // Every frame of the window's animation restarts the clock. If it ends 0.4 s after the target
    // was held, the place is judged at about 0.9 s.
    if (panel && panel->IsPlayingAnimation()) arrivingSince = Now(Clock::Unscaled);
    if (Now(Clock::Unscaled) - *arrivingSince < ArrivalSeconds) return;
    // Cleared before the test, so each held target is judged once; scrolling it away later does
    // not abort the flow.
    arrivingSince.reset();
    if (!IsOnScreen(*target))
        Abort(fmt::format("step '{}' anchor '{}' 位于屏幕可视区域之外", step->StepId, step->AnchorId));
}

bool GuideOverlayPanel::WatchWait() {
    const IGuideModule* guide = RunningGuide();
    // There is nothing to wait for without a flow, or while the current step has a living target.
    // A target destroyed in mid-step starts the clock too, and Hold stops it.
    if (!guide || (HoldsCurrentStep() && target)) return true;
    if (!waitingForStepSince) waitingForStepSince = Now(Clock::Unscaled);
    const double limit = step ? WaitLaterAnchorTimeout : WaitAnchorTimeout;
    if (Now(Clock::Unscaled) - *waitingForStepSince <= limit) return true;
    Abort(step ? fmt::format("等待步骤 '{}' anchor 注册超时（{:.0f}s）", guide->CurrentStepId(), limit)
               : fmt::format("等待首个步骤 anchor 注册超时（{:.0f}s）", limit));
    return false;
}

void GuideOverlayPanel::OnAnchorRegistered(const std::string& anchorId) {
    // A list that is rendered again registers a new node under the same id, which is taken over at
    // once.
    if (step && anchorId == step->AnchorId && HoldsCurrentStep()) ResolveTargetAgain("注册事件");
}

void GuideOverlayPanel::ResolveTargetAgain(std::string_view reason) {
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(step->AnchorId);
    if (!anchor)
        return Abort(fmt::format("step '{}' anchor '{}' 在重渲后消失（{}）", step->StepId, step->AnchorId, reason));
    // Registering the same node again must not close the hole or restart the arrival clock.
    if (target == &anchor->Target()) return;
    Log::Info("[GuideOverlayPanel] 目标实例更换（{}）：'{}' -> '{}'，重算镂空", reason,
              target ? target->Name() : "null", anchor->Target().Name());
    Hold(*anchor);
}

// ---- Taps

// A button that waits for the server is not passed over, or the guide would go on as if it had done its work.
bool GuideOverlayPanel::MayStillWakeUp(const Node& button) const {
    // A tappable button that refuses a tap 3 s after the step began keeps the step; at 9 s the
    // flow goes on regardless, so the player is not held up for good.
    return TakesTaps(button) && !step->AdvanceOnBackgroundClick &&
           Now(Clock::Unscaled) - stepEnteredAt < WaitLaterAnchorTimeout;
}

void GuideOverlayPanel::OnHoleClicked() {
    IGuideModule* guide = RunningGuide();
    if (!guide || !step) return Dismiss();
    if (!HoldsCurrentStep())
        return Log::Warning(
            "[GuideOverlayPanel] 忽略旧镂空点击：模块在等步骤 '{}' 的锚点注册，面板仍持上一步 '{}'（不触发旧目标）",
            guide->CurrentStepId(), step->StepId);
    // Copied because invoking the target can enter another step or end the flow, which changes or
    // clears `step` before the comparison below.
    const GuideStepEnteredSignal tapped = *step;
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(tapped.AnchorId);
    // A missing anchor, or a target not worth waiting for, falls through to AdvanceStep, so a tap
    // in the hole still leads on.
    if (!anchor || !anchor->TryInvokeTarget()) {
        Log::Warning("[GuideOverlayPanel] step '{}' 的镂空被点击，但目标不接受点击或不可交互", tapped.StepId);
        if (anchor && MayStillWakeUp(anchor->Target())) return;
    }
    // What the target did may have ended this flow and begun another, whose first step is still to be taken.
    if (guide->CurrentFlowId() == tapped.FlowId && guide->CurrentStepId() == tapped.StepId) guide->AdvanceStep();
}

void GuideOverlayPanel::OnBackgroundClicked() {
    IGuideModule* guide = RunningGuide();
    if (!guide) return Dismiss();
    // HoldsCurrentStep is true only when `step` is set, which makes the dereference after it
    // valid. On steps that want the target tapped, the background swallows the tap.
    if (!HoldsCurrentStep() || !step->AdvanceOnBackgroundClick) return;
    Log::Info("[GuideOverlayPanel] 点击空白步进 step='{}'", step->StepId);
    guide->AdvanceStep();
}

REGISTER(GuideMaskBorders, GuideOverlayPanel)

}  // namespace MainGame
