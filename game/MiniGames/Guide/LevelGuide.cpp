/*
 * Shares one pointing hand between the guides of the mini games. MiniGameGuide holds the id of the
 * anchor that the hand is at, and each user compares it with its own id before hiding, so that
 * none takes the hand from another. LevelGuide follows the round's phases and whether moves count,
 * and lets a frame pass before it calls Evaluate, which leads through PointAt and ShowAt to the
 * tip panel. The item bar gets the hand only when it is free or already there.
 */
#include "MiniGames/Guide/LevelGuide.h"

#include "MainGame/Guides/GuidanceTipPanel.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MiniGames {

// ---- The hand

MiniGameGuide& MiniGameGuide::Own() {
    return Application::Current().Service<MiniGameGuide>();
}

MiniGameGuide::MiniGameGuide() {
    GuideAnchorRegistry::OnAnchorUnregistered().Add({this, &MiniGameGuide::OnAnchorUnregistered});
    // When the panel hides while an anchor is still set, for instance after another guide has used
    // it, the hand comes back.
    GuidanceTipPanel::OnHidden().Add({this, [this] {
                                          if (IsShowing()) TryShow();
                                      }});
}

bool MiniGameGuide::Show(const std::string& anchorId, const std::string& hintKey) {
    if (anchorId.empty()) return Log::Warning("[MiniGameGuide] Show 被调用但 anchorId 为空"), false;
    if (!GuideAnchorRegistry::TryGet(anchorId))
        return Log::Warning("[MiniGameGuide] anchor '{}' 未注册，Show 返回 false", anchorId), false;
    if (anchorId == CurrentAnchorId()) return true;
    Own().anchorId = anchorId;
    Own().hintKey = hintKey;
    // The panel may still have to load, so true means that the request is kept, not that the hand
    // can be seen yet.
    Own().TryShow();
    return true;
}

bool MiniGameGuide::ShowAt(Node& target, const std::string& anchorId, const std::string& hintKey) {
    auto& anchor = target.GetOrAdd<GuideAnchor>();
    // An id belongs to one anchor at a time, so the previous holder gives it up before the new one
    // takes it.
    if (auto* other = GuideAnchorRegistry::TryGet(anchorId); other && other != &anchor)
        other->Target().Get<GuideAnchor>()->SetAnchorId({});
    if (anchor.id != anchorId || GuideAnchorRegistry::TryGet(anchorId) != &anchor) anchor.SetAnchorId(anchorId);
    return Show(anchorId, hintKey);
}

void MiniGameGuide::Hide() {
    // The id is cleared before the tip is hidden; while one is set, the OnHidden listener would
    // show the tip again.
    const std::string shown = std::exchange(Own().anchorId, {});
    GuidanceTipPanel* tip = GuidanceTipPanel::Instance();
    // The panel may be pointing at another guide's anchor by now, and that one is left alone.
    if (tip && !shown.empty() && tip->CurrentAnchorId() == shown) tip->HideTip();
}

void MiniGameGuide::TryShow() {
    constexpr float BelowTheCountdown = 252;
    if (GuidanceTipPanel* tip = GuidanceTipPanel::Instance()) {
        tip->ShowTip(anchorId, hintKey);
        if (anchorId != ItemIdleHintGesturePresenter::ANCHOR_ID) tip->MoveHintToTop(BelowTheCountdown);
        return;
    }
    // isLoading keeps repeated calls from starting a second load.
    if (!UIManager::Instance() || !First(isLoading)) return;
    Log::Info("[MiniGameGuide] TipPanel 未加载，触发 PreloadPanelAsync");
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey, {this, &MiniGameGuide::OnTipLoaded});
}

void MiniGameGuide::OnTipLoaded(AbstractBasePanel* panel) {
    // Cleared whatever was loaded, so that a later TryShow can ask again. The hand may have been
    // hidden or moved meanwhile, hence the check, and TryShow reads the current anchor.
    isLoading = false;
    if (dynamic_cast<GuidanceTipPanel*>(panel) && IsShowing()) TryShow();
}

void MiniGameGuide::OnAnchorUnregistered(const std::string& id) {
    if (id == anchorId) targetLost(id);
}

// ---- The level guide

void LevelGuide::OnEnabled() {
    MiniGameGuide::OnTargetLost().AddOnce({this, &LevelGuide::OnTargetLost});
    round = Round::Instance();
    if (!round) return;
    round->Changed.AddOnce({this, &LevelGuide::OnRoundChanged});
    EventCenter::Add(MyEventType::GameStart, {this, &LevelGuide::OnGameStart});
}

void LevelGuide::OnGameStart() {
    completedSteps = 0;
    isFirstHint = true;
}

void LevelGuide::OnRoundChanged() {
    const Round::Phase phase = round->CurrentPhase();
    if (phase == Round::Phase::Idle || phase == Round::Phase::Won) EndRound();
    if (phase != Round::Phase::Loading) return;
    active = round->CurrentLevel() == 1;
    // Makes the first frame that takes moves count as a change in OnUpdate, which starts the first
    // hint.
    tookMoves = false;
}

void LevelGuide::OnUpdate() {
    // Acts on both changes: when moves begin to count the hand is placed, and when they stop
    // EvaluateAfter hides it.
    if (!active || !round || !Changes(tookMoves, TakesMoves())) return;
    pending.Stop();
    // The delay is used up only when moves begin to count, because && skips the exchange
    // otherwise. Later hints wait just for the next frame.
    pending = Start(EvaluateAfter(tookMoves && std::exchange(isFirstHint, false) ? firstHintDelay : 0));
}

void LevelGuide::OnDisabled() {
    if (Application::Current().Quitting()) return;
    EndRound();
    if (proxy) Destroy(*proxy);
}

void LevelGuide::ReportMissing(std::string_view manager) const {
    Log::Error("[{}] 未找到 {}，引导禁用。", Type().name, manager);
}

void LevelGuide::EndRound() {
    active = false;
    // An evaluation still waiting is dropped along with the round.
    pending.Stop();
    Hide();
}

void LevelGuide::CountStep() {
    if (!WantsHints()) return;
    ++completedSteps;
    // With MAX_HINT_STEPS at 3, the first and second move ask for a new hint and the third hides
    // the hand for good in this round.
    WantsHints() ? Reevaluate() : Hide();
}

void LevelGuide::Reevaluate() {
    // Several calls in one frame share one evaluation, and a first hint that is still waiting out
    // its delay is not hurried.
    if (WantsHints() && !pending.Running()) pending = Start(EvaluateAfter(0));
}

Task LevelGuide::EvaluateAfter(double seconds) {
    co_await NextFrame();
    if (seconds > 0) co_await Seconds(seconds, Clock::Scaled);
    // Cleared before Evaluate, so that a Reevaluate during it can start a new task instead of
    // finding this one running.
    pending = {};
    // Asked again here, since the round may have changed during the wait.
    WantsHints() && TakesMoves() ? Evaluate() : Hide();
}

void LevelGuide::PointAt(Node& target, const std::string& anchorId, const std::string& text) {
    if (MiniGameGuide::ShowAt(target, anchorId, text.empty() ? hintKey : text)) shownAnchorId = anchorId;
}

void LevelGuide::PointAt(Node& space, glm::vec2 point, const std::string& anchorId, const std::string& text) {
    // The proxy lives under the space that it marks, so another space needs a new one.
    if (proxy && proxy->Parent() != &space) Destroy(*std::exchange(proxy, nullptr));
    if (!proxy.Any().Live()) proxy = &space.AddChild("GuideProxy", Node::Shape::Rectangle);
    const glm::vec2 pivot = space.Layout().pivot;
    // Both layout anchors sit on the pivot of the space, which makes `point` count from there.
    proxy->SetLayout({.anchorMin = pivot, .anchorMax = pivot, .position = point, .size = {2, 2}});
    PointAt(*proxy, anchorId, text);
}

void LevelGuide::Hide() {
    // The shown id is forgotten in either case, but the hand is hidden only if it is still where
    // this guide put it.
    if (std::exchange(shownAnchorId, {}) == MiniGameGuide::CurrentAnchorId()) MiniGameGuide::Hide();
}

// ---- The item bar

bool ItemIdleHintGesturePresenter::RequestShow(Node& itemButtonsRoot, const std::string& hintKey) {
    // Refuses while the hand is at another anchor; asking again while it is already at the item
    // bar is allowed.
    if (MiniGameGuide::IsShowing() && MiniGameGuide::CurrentAnchorId() != ANCHOR_ID) return false;
    if (const Round* round = Round::Instance(); round && round->IsItemAimed()) return false;
    return MiniGameGuide::ShowAt(itemButtonsRoot, ANCHOR_ID, hintKey);
}

void ItemIdleHintGesturePresenter::RequestHide() {
    if (MiniGameGuide::CurrentAnchorId() == ANCHOR_ID) MiniGameGuide::Hide();
}

}  // namespace MiniGames
