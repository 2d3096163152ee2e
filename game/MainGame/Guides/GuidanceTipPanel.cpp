/*
 * Keeps a hand and a line of advice at a registered anchor. ShowTip stores the anchor's id, and
 * Follow runs at once and then in each late update while the tip shows, looking the id up anew so
 * that a replaced target is picked up. HideTip clears that state and switches the node off, but
 * the panel stays loaded. The listeners live in an application-wide service, so they can be added
 * before the panel exists.
 */
#include "MainGame/Guides/GuidanceTipPanel.h"

#include "MainGame/Guides/Pointing.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Label.h"

namespace MainGame {

GuidanceTipPanel* GuidanceTipPanel::Instance() {
    return Panels::Get<GuidanceTipPanel>(RegistryKey);
}

namespace {
struct Listeners {
    Event<> targetLost, hidden;
    static Listeners& Current() { return Application::Current().Service<Listeners>(); }
};
}  // namespace

Event<>& GuidanceTipPanel::OnTargetLost() {
    return Listeners::Current().targetLost;
}

Event<>& GuidanceTipPanel::OnHidden() {
    return Listeners::Current().hidden;
}

void GuidanceTipPanel::ShowTip(const std::string& anchorId, const std::string& hintKey, SolveResultType type) {
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(anchorId);
    if (anchor) {
        const Node& target = anchor->Target();
        Log::Info("[GuideTrace] Tip 显示 anchor='{}' go='{}' activeInHierarchy={} pos=({:.0f}, {:.0f}) type={}",
                  anchorId, target.Name(), target.ActiveInTree(), target.WorldPosition().x, target.WorldPosition().y,
                  EnumName(type));
    } else {
        Log::Warning("[GuideTrace] Tip 显示 anchor='{}' 但锚点未注册（手势无处指向）", anchorId);
    }
    // Kept to compare with the text that SetHint puts in. Only unchanged words may outlast a gap
    // between two targets, so other words reset pointedAt.
    const std::string said = hintText->text;
    currentAnchorId = anchorId;
    isShowing = true;
    // Every tip begins beside its anchor, so MoveHintToTop has to be called again after each
    // ShowTip.
    isAtTop = false;
    aim.Drop();
    node.SetActive(true);
    node.Get<CanvasGroup>()->SetAlpha(1);
    SetHint(*hintRoot, *hintText, hintKey);
    if (hintText->text != said) pointedAt.reset();
    EnsureGesture();
    Follow();
    Log::Info("[GuidanceTipPanel] ShowTip anchorId='{}' type={}", anchorId, EnumName(type));
}

void GuidanceTipPanel::MoveHintToTop(float distance) {
    const Interface& ui = Application::Current().Service<Interface>();
    // The covered height is in screen units and is scaled to the node's own: 100 covered on a
    // screen 2000 high is 50 in a node 1000 high.
    const float top = node.Area().max.y - ui.Covered().top * node.Size().y / ui.Screen().y;
    hintRoot->SetPosition({node.Area().Centre().x, top - distance - hintRoot->Size().y / 2, 0});
    hintRoot->Find("tail")->SetActive(false);  // from there it would point across the board
    isAtTop = true;
}

void GuidanceTipPanel::HideTip() {
    // A second call does nothing, so OnHidden is raised once for each tip that was shown.
    if (!isShowing) return;
    Log::Info("[GuideTrace] Tip 隐藏 anchor='{}'", currentAnchorId);
    OnExit();
    node.SetActive(false);
    Log::Info("[GuidanceTipPanel] HideTip（真隐藏，不销毁面板）");
    // Raised last, when the state is already cleared: a listener that shows its own tip from here
    // is not undone by the lines above.
    OnHidden()();
}

void GuidanceTipPanel::OnEnter() {
    // Entering the panel shows nothing by itself; ShowTip raises the alpha.
    node.Get<CanvasGroup>()->SetAlpha(0);
}

void GuidanceTipPanel::OnExit() {
    aim.Drop();
    currentAnchorId.clear();
    isShowing = false;
    node.Get<CanvasGroup>()->SetAlpha(0);
}

void GuidanceTipPanel::OnLateUpdate() {
    if (isShowing && !Follow()) OnTargetLost()();
}

bool GuidanceTipPanel::Follow() {
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(currentAnchorId);
    anchor ? aim.At(anchor->Target()) : aim.Drop();
    const bool points = aim.Follow(node);
    const double now = Now(Clock::Unscaled);
    if (points) pointedAt = now;
    // Bridges the moment in which the hand changes targets. If it last pointed at 10.0 s, advice
    // at the top is still there at 10.2 s and gone at 10.4 s; advice beside the anchor goes at
    // once.
    const bool goesOn = isAtTop && pointedAt && now - *pointedAt < TimeToGoOn;
    gestureRoot->SetActive(points);
    hintRoot->SetActive((points || goesOn) && !hintText->text.empty());
    // An anchor that exists but cannot be pointed at yet is not lost, so the hand is hidden
    // without OnTargetLost being raised.
    if (!points) return anchor != nullptr;

    const Node& target = anchor->Target();
    if (!aim.HasNewPlace()) return StayAt(*gestureRoot, target), true;
    // Advice at the top is not handed over, as MoveHintToTop has already chosen its place.
    PointAt(*gestureRoot, target, isAtTop ? nullptr : hintRoot.Get());
    return true;
}

void GuidanceTipPanel::EnsureGesture() {
    // The handle is valid while the asset loads as well, so tips in quick succession start one
    // load. A failed load releases it again.
    if (gestureHandle.Valid()) return;  // there, or on its way
    if (!gesturePrefabRef.HasValidKey())
        return Log::Warning("[GuidanceTipPanel] gesturePrefabRef 未配置或无效，不显示手势");
    gestureHandle = Application::Current().Service<Catalog>().Load(gesturePrefabRef);
    gestureHandle.WhenDone({this, &GuidanceTipPanel::OnGestureLoaded});
}

void GuidanceTipPanel::OnGestureLoaded(const Operation&) {
    if (const AssetPtr<Template> gesture = gestureHandle.Result()) {
        gesture->Instantiate(*gestureRoot);
        aim.Drop();  // it looks for its place with the next frame
        return Log::Info("[GuidanceTipPanel] 手势预制体加载完成");
    }
    Log::Warning("[GuidanceTipPanel] 手势预制体加载失败: {}", gestureHandle.Error());
    gestureHandle.Release();  // the next tip tries again
}

void GuidanceTipPanel::OnDestroyed() {
    BasePanel::OnDestroyed();
    gestureHandle.Release();
}

REGISTER(GuidanceTipPanel)

}  // namespace MainGame
