/*
 * Runs the map of scenes: each house shows what the scene cache says of it, and the panel
 * refreshes, finds, centres, marks and zooms. A house looks up its entry by scene name whenever it
 * needs it and keeps no copy of the access state, so after a change the panel only tells the
 * houses to look again. Ids come from the scene data and may not be known at first, which is why
 * houses can be found by name or former anchor as well as by id.
 */
#include "MainGame/Map/ZonePanel.h"

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Guides/Aim.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "ui/Motion.h"

namespace MainGame {

// ---- A house

std::string ZoneSceneButton::BuildCanonicalAnchorId(int32_t sceneId) {
    // Ids below 1 stand for no known scene and get no anchor.
    return sceneId < 1 ? "" : std::string(AnchorPrefix) + std::to_string(sceneId);
}

int32_t ZoneSceneButton::SceneIdFromAnchorId(std::string_view anchorId) {
    // With 7 behind the prefix this gives 7. Text that is not canonical, or has no number there,
    // gives 0, which is no scene.
    return IsCanonicalAnchorId(anchorId) ? ParseInt(anchorId.substr(AnchorPrefix.size())).value_or(0) : 0;
}

const SceneDataEntry* ZoneSceneButton::Entry() const {
    return SceneDataService::Current().TryGetBySceneName(sceneName);
}

int32_t ZoneSceneButton::SceneId() const {
    return SceneDataService::Current().GetSceneIdByName(sceneName);
}

std::optional<std::string> ZoneSceneButton::TryGetAnchorId() const {
    return GuideItemAnchorUtility::TryGetRegisteredAnchorId(&node);
}

bool ZoneSceneButton::CanUnlock() const {
    const SceneDataEntry* entry = Entry();
    return entry && !entry->isUnlocked && entry->isActive && entry->accessStateValid && entry->canUnlock;
}

void ZoneSceneButton::OnBuilt() {
    if (house && !picture.empty()) house->SetSprite(picture);
    auto* anchor = node.Get<GuideAnchor>();
    if (!anchor) return;
    // Kept because the anchor gets the server's id later, while Resolve and
    // TryResolveLegacySceneAnchorId still accept the former one.
    if (!IsCanonicalAnchorId(anchor->id)) legacyAnchorId = anchor->id;
    if (anchor->id.empty()) anchor->autoRegister = false;  // until it has the server's id, which some never get
}

void ZoneSceneButton::OnEnabled() {
    SignalBus::Subscribe(this, &ZoneSceneButton::OnUnlocked);
    if (const SceneDataEntry* entry = Entry(); entry && !entry->nameKey.empty()) nameKey = entry->nameKey;
    if (autoWire && nameKey.empty())
        Log::Warning(
            "[ZoneSceneButton] SceneDataService 未就绪或未匹配 "
            "sceneName='{}'，文本/锚等待面板分发准入（ApplyAccessFromCache）时补齐",
            sceneName);
    BindGuideAnchor();
    ApplyAccessFromCache();
    // Who waits depends on the story table too, so the hint is worked out again once that has been
    // loaded.
    StoryTriggerConfigService::Current().EnsureLoaded({this, [this](bool) { RefreshStoryHint(); }});
}

void ZoneSceneButton::OnDisabled() {
    SignalBus::Unsubscribe(this, &ZoneSceneButton::OnUnlocked);
    // Releases the picture and forgets who was shown, so the next enabling loads it again.
    ShowAvatar("");
}

void ZoneSceneButton::BindGuideAnchor() {
    if (!node.Get<GuideAnchor>()) Log::Warning("[ZoneSceneButton] '{}' 的按钮缺少 GuideAnchor，已补上", sceneName);
    GuideAnchor& anchor = node.GetOrAdd<GuideAnchor>();
    anchor.openerTarget = sceneName;
    // Without a known id the anchor keeps the one it has.
    if (SceneId() > 0) GuideItemAnchorUtility::EnsureAnchor(&node, CanonicalAnchorId());
}

void ZoneSceneButton::ApplyAccessFromCache() {
    ApplyLook();
    RefreshStoryHint();
}

void ZoneSceneButton::ApplyLook() {
    const SceneDataEntry* entry = Entry();
    // A locked house still takes taps, so that it can say why or offer to unlock. Only a scene
    // that the server has switched off does not; an unknown one counts as open.
    if (auto* button = node.Get<Button>()) button->SetInteractable(!entry || entry->isActive);
    if (unlockButton) unlockButton->SetActive(CanUnlock());
    Label* label = sign ? sign->FaceLabel() : nullptr;
    if (!label) return;
    if (autoWire) label->SetKey(nameKey.empty() ? sceneName : nameKey);
    label->SetColor(!entry || entry->isUnlocked ? unlockedColor : lockedColor);
}

void ZoneSceneButton::OnUnlocked(const SceneUnlockStateChangedSignal& signal) {
    if (signal.SceneId == SceneId()) ApplyAccessFromCache();
}

void ZoneSceneButton::OnClick() {
    if (sceneName.empty()) return Log::Warning("[ZoneSceneButton] sceneName 为空，无法加载场景");
    if (SceneTransitionManager::Instance()->IsLoading()) return;
    if (const SceneDataEntry* entry = Entry(); !entry || Admits(*entry))
        SceneTransitionManager::Instance()->LoadSceneAsync(sceneName, SceneTransitionAnimations::Fade);
}

// Says why not, or offers to unlock it.
bool ZoneSceneButton::Admits(const SceneDataEntry& entry) {
    // The cache may have changed since the house was last drawn, so look and answer are brought
    // together first.
    ApplyLook();
    const auto log = [&](std::string_view what) {
        Log::Info("[ZoneSceneButton] 场景 '{}'(sceneId={}) {}", sceneName, entry.sceneId, what);
    };
    // The order counts: a scene that is switched off is refused even if unlocked, and the offer to
    // unlock must come before the plain refusal of locked scenes. The return value is true just
    // for the last branch.
    if (!entry.isActive) {
        Toast("场景未解锁");
        log("已被服务端禁用，拦截进入");
    } else if (CanUnlock()) {
        log("可解锁，弹 SceneUnlockTipWindow");
        Panels::Load(PanelType::SceneUnlockTipWindow, SceneUnlockTipContext{entry.sceneId, sceneName, nameKey});
    } else if (!entry.isUnlocked) {
        Toast(entry.accessStateValid ? "场景未解锁" : "场景数据未就绪，请重试");
        log(Format("拦截进入（valid={0}, canUnlock={1}, isActive={2}）", entry.accessStateValid, entry.canUnlock,
                   entry.isActive));
    } else {
        log("已解锁，进入");
    }
    return entry.isActive && entry.isUnlocked;
}

void ZoneSceneButton::RefreshStoryHint() {
    // A hidden house loads no picture; OnEnabled asks again when it is shown.
    if (node.ActiveInTree()) ShowAvatar(WhoWaits());
}

std::string ZoneSceneButton::WhoWaits() const {
    const SceneDataEntry* entry = Entry();
    if (!entry || !entry->isActive || !entry->isUnlocked) return "";
    // A first meeting goes before the affection stories, but only with a friend who has an entry
    // at this house. Otherwise the search goes on below.
    if (const auto meeting = FriendStoryPlayer::Current().TryGetNextSceneFirstMeet(sceneName);
        meeting && std::ranges::count(friendAvatars, meeting->friendCode, &FriendAvatarEntry::identityCode))
        return meeting->friendCode;
    // The order of the list decides when several could be played.
    for (const auto& [code, storyId, thresholdPct] : affectionAvatars)
        if (!code.empty() && FriendStoryPlayer::IsAffectionStoryPlayable(code, thresholdPct, storyId)) return code;
    return "";
}

void ZoneSceneButton::ShowAvatar(const std::string& identityCode) {
    // Refreshes come often, and the same code again ends here without loading the picture anew.
    // Without a display nothing is remembered.
    if (!avatarDisplay || !Changes(shownIdentityCode, identityCode)) return;
    avatarDisplay->node.Parent()->SetActive(!identityCode.empty());
    identityCode.empty() ? avatarDisplay->ReleaseAll()
                         : avatarDisplay->SetNpc(identityCode, CharacterAssetType::Avatar);
}

// ---- The map

void ZonePanel::OnStart() {
    SceneDataService::Current().AccessChanged().Add({this, &ZonePanel::ShowAccess});
    SignalBus::Subscribe<SceneStoryHintChangedSignal>({this, [this](const auto&) { RefreshStoryHints(); }});
}

void ZonePanel::OnEnter() {
    SceneDataService::Current().RefreshFromServer().Then(this, &ZonePanel::OnAccessRefreshed);
}

void ZonePanel::OnExit() {
    EndPinch();
    RemoveIndicator();
}

void ZonePanel::OnAccessRefreshed(bool isFresh) {
    // Fresh data is drawn through AccessChanged. After a failure the houses are drawn once more
    // from what the cache still has.
    if (isFresh) return;
    if (node.ActiveInTree()) Toast("场景数据加载失败，请重试");
    ShowAccess();
}

void ZonePanel::ShowAccess() {
    node.EachInSubtree<ZoneSceneButton>([](ZoneSceneButton& button) { button.ApplyAccessFromCache(); });
}

void ZonePanel::RefreshStoryHints() {
    node.EachInSubtree<ZoneSceneButton>([](ZoneSceneButton& button) { button.RefreshStoryHint(); });
}

ZoneSceneButton* ZonePanel::FindButton(const std::function<bool(const ZoneSceneButton&)>& isWanted) const {
    ZoneSceneButton* found = nullptr;
    node.EachInSubtree<ZoneSceneButton>([&](ZoneSceneButton& button) {
        // The walk does not stop at a match, so `found` is tested to keep the first one.
        if (!found && isWanted(button)) found = &button;
    });
    return found;
}

ZoneSceneButton* ZonePanel::GetButtonBySceneId(int32_t sceneId) const {
    // Without the test for a positive id, 0 could match a house whose own id is not known.
    auto* found = FindButton([&](const auto& button) { return sceneId > 0 && button.SceneId() == sceneId; });
    if (!found) Log::Warning("[ZonePanel] 未找到 sceneId={0} 对应的按钮", sceneId);
    return found;
}

ZoneSceneButton* ZonePanel::GetButtonBySceneName(std::string_view sceneName) const {
    auto* found = FindButton([&](const auto& button) { return button.SceneName() == sceneName; });
    if (!found) Log::Warning("[ZonePanel] 未找到 sceneName='{}' 对应的按钮", sceneName);
    return found;
}

std::optional<std::string> ZonePanel::TryGetSceneAnchorId(int32_t sceneId) const {
    const ZoneSceneButton* button = GetButtonBySceneId(sceneId);
    return button ? button->TryGetAnchorId() : std::nullopt;
}

std::optional<ZonePanel::Unlockable> ZonePanel::TryGetFirstUnlockableScene() const {
    // A guide needs something to point at, so a house without a registered anchor is passed over
    // even if it can be unlocked.
    const auto* found = FindButton([](const auto& button) { return button.CanUnlock() && button.TryGetAnchorId(); });
    if (!found) return std::nullopt;
    return Unlockable{found->SceneId(), *found->TryGetAnchorId()};
}

std::optional<std::string> ZonePanel::TryResolveLegacySceneAnchorId(std::string_view legacyAnchorId) const {
    const auto* found = FindButton([&](const auto& button) { return button.LegacyAnchorId() == legacyAnchorId; });
    // The test for an empty id is needed, because houses without a former anchor have an empty one
    // and would match it.
    if (legacyAnchorId.empty() || !found || found->SceneId() < 1) return std::nullopt;
    return found->CanonicalAnchorId();
}

ZoneSceneButton* ZonePanel::Resolve(const std::string& param) const {
    if (param.empty()) return nullptr;
    // From strict to loose: a number is taken as a scene id and not tried as a name, so "12" looks
    // for scene 12 and "0" finds nothing. Then comes the canonical anchor, and last the name or
    // the former anchor.
    if (const auto id = ParseInt(param)) return *id > 0 ? GetButtonBySceneId(*id) : nullptr;
    if (const int32_t id = ZoneSceneButton::SceneIdFromAnchorId(param); id > 0) return GetButtonBySceneId(id);
    auto* found = FindButton([&](const auto& it) { return it.SceneName() == param || it.LegacyAnchorId() == param; });
    if (!found)
        Log::Warning(
            "[ZonePanel] 无法按 '{}' 定位场景按钮（支持 zone.scene_{{sceneId}} / sceneId / sceneName / 旧静态锚）",
            param);
    return found;
}

void ZonePanel::ScrollToTarget(const std::string& param) {
    if (!scrollView && !param.empty()) return Log::Warning("[ZonePanel] 没有滚动视图，无法定位 '{}'", param);
    // When nothing was found the button is null, and the map stays where it is.
    Centre(Resolve(param), ScrollSeconds);
}

void ZonePanel::Centre(const ZoneSceneButton* button, float seconds) {
    if (!button || !scrollView || button->node.Parent() != scrollView->Content()) return;
    const Node& content = *scrollView->Content();
    const glm::vec2 view = scrollView->node.Size(), spare = content.Size() * CurrentScale() - view;
    const glm::vec2 middle = (BoxIn(content, button->node).Centre() - content.Area().min) * CurrentScale();
    glm::vec2 target = scrollView->Position();
    // A content of 3000 at scale 0.5 is 1500 wide, and a view of 1000 leaves 500 spare. A house at
    // 1600 lies at 800 then, so the target is (800 - 500) / 500 = 0.6. An axis without spare room
    // keeps its position.
    for (const int axis : {0, 1})
        if (spare[axis] > 0) target[axis] = glm::clamp((middle[axis] - view[axis] / 2) / spare[axis], 0.0f, 1.0f);

    // A running tween or the swing of the last drag would pull the map away from the new target.
    Tweens::Current().Kill(*scrollView);
    scrollView->Stop();
    if (seconds <= 0) return scrollView->SetPosition(target);
    ScrollTo(*scrollView, target, seconds).SetEase(Ease::OutCubic);
}

void ZonePanel::HighlightSceneButton(int32_t sceneId) {
    ZoneSceneButton* button = GetButtonBySceneId(sceneId);
    if (!button) return;
    // Both marks would share `indicators`, and the end of the older one would release the newer as
    // well.
    RemoveIndicator();
    highlighting = Start(Highlight(&button->node));
}

Task ZonePanel::Highlight(Ref<Node> button) {
    Aim aim{Aim::Rank::Mark};
    aim.At(*button);
    const InstanceTicket ticket = indicators.InstantiateAsync(guideIndicator, *button);
    // A released ticket may not become ready any more, so waiting for that alone might not end.
    co_await Until([&] { return ticket.IsReady() || ticket.Released(); });
    // The time starts when the indicator is there, so a slow load does not shorten it. The ticket
    // is asked in each frame, as the instance can be released meanwhile.
    for (const double end = Now(Clock::Scaled) + HighlightSeconds; ticket.IsReady() && Now(Clock::Scaled) < end;) {
        ticket.Result()->SetActive(aim.Follow(*ticket.Result()));
        co_await NextFrame();
    }
    indicators.ReleaseAll();
}

void ZonePanel::RemoveIndicator() {
    // A stopped task does not reach its own release, hence the one below.
    highlighting.Stop();
    indicators.ReleaseAll();
}

float ZonePanel::CurrentScale() const {
    return scrollView && scrollView->Content() ? scrollView->Content()->Scale().x : 1;
}

void ZonePanel::Zoom(float scale, glm::vec2 screenPoint) {
    if (!scrollView || !scrollView->Content()) return;
    Node& content = *scrollView->Content();
    const glm::vec3 fixed = glm::inverse(scrollView->node.ToWorld()) * glm::vec4(screenPoint, 0, 1);
    const float before = CurrentScale();
    content.SetScale(glm::clamp(scale, minScale, maxScale));
    // Keeps the spot between the fingers in place by stretching its distance to the content's
    // position like the content itself. With the spot at 100, the position at 40 and the scale
    // going from 1 to 1.5, the new position is 100 - 60 * 1.5 = 10. The scale is read again
    // because the clamp may have granted less than was asked.
    content.SetPosition(fixed - (fixed - content.Position()) * (CurrentScale() / before));
    // The content was moved directly, so the scroll view is given its position once more to bring
    // both together.
    scrollView->SetPosition(scrollView->Position());
}

void ZonePanel::Pinch(glm::vec2 finger, glm::vec2 otherFinger) {
    if (!scrollView) return;
    scrollView->Stop();
    // One finger of the pinch would otherwise drag the map at the same time; EndPinch allows it
    // again.
    scrollView->canScroll = false;
    const float before = std::exchange(pinchDistance, glm::distance(finger, otherFinger));
    // The first call finds 0 and only notes the distance. From 200 to 220 the scale grows by 1.1;
    // a distance of 1 or less would make the ratio leap.
    if (before > 1) Zoom(pinchDistance / before * CurrentScale(), (finger + otherFinger) / 2.0f);
}

void ZonePanel::EndPinch() {
    // Otherwise the next pinch would be measured against the last distance of this one, and the
    // map would jump.
    pinchDistance = 0;
    if (scrollView) scrollView->canScroll = true;
}

REGISTER(ZoneSceneButton, ZonePanel)

}  // namespace MainGame
