#include "MainGame/Guides/GuidanceTipPanel.h"

#include "MainGame/Common/NodeSearch.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "core/Application.h"
#include "core/Children.h"
#include "core/Log.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Label.h"

namespace MainGame {

static constexpr float HandReach = 190;  // from the fingertip

// The hand comes from the lower right, unless the screen ends there.
static glm::vec2 SideOfHand(glm::vec2 point, const Box& screen) {
    return {point.x + HandReach > screen.max.x ? -1 : 1, point.y - HandReach < screen.min.y ? 1 : -1};
}

void PointAt(Node& hand, glm::vec2 point) {
    const glm::vec2 side = SideOfHand(point, hand.Parent()->Area());
    hand.SetPosition({point, 0});
    hand.SetAngle(side.y < 0 ? (side.x > 0 ? 0.f : -70.f) : (side.x > 0 ? 110.f : 180.f));
}

void SetHint(Node& hint, Label& words, const std::string& key) {
    constexpr float Widest = 840, Play = 4;
    words.SetKey(key);
    hint.SetActive(!key.empty());
    if (key.empty()) return;
    Interface& ui = Application::Current().Service<Interface>();
    hint.SetSize({Widest, hint.Size().y});
    ui.LayoutNow(hint);
    const float unused = words.node.Size().x - words.Measure().x - Play;
    if (unused > 0) hint.SetSize({Widest - unused, hint.Size().y});
}

void PlaceHintBeside(Node& hint, const Node& target) {
    constexpr float Gap = 48, Edge = 180, Side = 40;
    Application::Current().Service<Interface>().LayoutNow(hint);
    const Box screen = hint.Parent()->Area(), box = BoxIn(*hint.Parent(), target);
    const float wrist = box.Centre().y + SideOfHand(box.Centre(), screen).y * HandReach, half = hint.Size().y / 2;
    const float above = std::max(box.max.y, wrist) + Gap + half, below = std::min(box.min.y, wrist) - Gap - half;
    const float y = above + half <= screen.max.y - Edge ? above : std::max(below, screen.min.y + Edge + half);
    const float leeway = std::max((screen.Size().x - hint.Size().x) / 2 - Side, 0.f), middle = screen.Centre().x;
    hint.SetPosition({std::clamp(box.Centre().x, middle - leeway, middle + leeway), y, 0});
}

GuidanceTipPanel* GuidanceTipPanel::Instance() {
    return Panels::Get<GuidanceTipPanel>(RegistryKey);
}

Event<>& GuidanceTipPanel::OnTargetLost() {
    struct Listeners {
        Event<> targetLost;
    };
    return Application::Current().Service<Listeners>().targetLost;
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
    currentAnchorId = anchorId;
    isShowing = true;
    node.SetActive(true);
    node.Get<CanvasGroup>()->SetAlpha(1);
    SetHint(*hintRoot, *hintText, hintKey);
    if (anchor) PlaceHint(anchor->Target());
    EnsureGesture();
    Follow();
    Log::Info("[GuidanceTipPanel] ShowTip anchorId='{}' type={}", anchorId, EnumName(type));
}

void GuidanceTipPanel::PlaceHint(const Node& target) {
    PlaceHintBeside(*hintRoot, target);
    hintBeside = hintRoot->Position();
}

void GuidanceTipPanel::MoveHintToTop(float distance) {
    const Interface& ui = Application::Current().Service<Interface>();
    const float top = node.Area().max.y - ui.Covered().top * node.Size().y / ui.Screen().y;
    hintRoot->SetPosition({node.Area().Centre().x, top - distance - hintRoot->Size().y / 2, 0});
}

void GuidanceTipPanel::HideTip() {
    if (!isShowing) return;
    Log::Info("[GuideTrace] Tip 隐藏 anchor='{}'", currentAnchorId);
    OnExit();
    node.SetActive(false);
    Log::Info("[GuidanceTipPanel] HideTip（真隐藏，不销毁面板）");
}

void GuidanceTipPanel::OnEnter() {
    node.Get<CanvasGroup>()->SetAlpha(0);
}

void GuidanceTipPanel::OnExit() {
    currentAnchorId.clear();
    isShowing = false;
    node.Get<CanvasGroup>()->SetAlpha(0);
}

void GuidanceTipPanel::OnLateUpdate() {
    if (isShowing && !Follow()) OnTargetLost()();
}

bool GuidanceTipPanel::Follow() {
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(currentAnchorId);
    if (!anchor) return false;
    const glm::vec2 point = BoxIn(node, anchor->Target()).Centre();
    if (glm::distance(point, glm::vec2(gestureRoot->Position())) <= 0.01f) return true;
    PointAt(*gestureRoot, point);
    // An anchor that is being scrolled into view takes its advice along.
    if (glm::vec2(hintRoot->Position()) == hintBeside) PlaceHint(anchor->Target());
    return true;
}

void GuidanceTipPanel::EnsureGesture() {
    if (gestureHandle.Valid()) return;  // there, or on its way
    if (!gesturePrefabRef.HasValidKey())
        return Log::Warning("[GuidanceTipPanel] gesturePrefabRef 未配置或无效，不显示手势");
    gestureHandle = Application::Current().Service<Catalog>().Load(gesturePrefabRef);
    gestureHandle.WhenDone({this, &GuidanceTipPanel::OnGestureLoaded});
}

void GuidanceTipPanel::OnGestureLoaded(const Operation&) {
    if (const AssetPtr<Template> gesture = gestureHandle.Result()) {
        gesture->Instantiate(*gestureRoot);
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
