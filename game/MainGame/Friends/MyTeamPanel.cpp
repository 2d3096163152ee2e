/*
 * Shows one character of the team with affection, stats and whereabouts, and leads to gifts,
 * battles, messages, stories and dispatch. Entering builds the character once, as a scene or a
 * figure, then has the figures and buttons redrawn whenever the friend cache, dispatch, training
 * slots or rank titles change. The relation is looked up in the cache by the id in the context at
 * each use, so the methods cope with its absence. A battle won against this relation comes in as
 * an event and either closes the page or leads on to the choice of an area.
 */
#include "MainGame/Friends/MyTeamPanel.h"

#include <algorithm>

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/StoryPendingService.h"
#include "MainGame/Story/StoryPlayabilityService.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/RedDots/RedDotComponent.h"
#include "core/formats/Format.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

constexpr std::string_view PendingStoryToastKey = "该角色有未体验的剧情，请先前往剧情列表观看";

// Reaching the maximum exactly is enough. The attack button and the guides' choice of anchor both
// rest on this test.
bool IsReadyForBattle(const FriendViewData& relation) {
    return relation.CurrentMetricValue() >= FriendConstants::DEFAULT_METRIC_MAX;
}

// The level is clamped to the known ranks: with a highest level of 5, 7 gives the title of 5 and
// -1 that of 0. Before the ranks are loaded the title is empty; OnEnter listens to them, so a
// later Render fills it in.
std::string StarTeamTitle(int32_t starLevel) {
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    return ranks.IsLoaded() ? GetText(ranks.GetTitleKey(std::clamp(starLevel, 0, ranks.MaxLevel()))) : "";
}

}  // namespace

// Null when the cache has no such relation. Look it up again after a wait rather than keeping the
// pointer, as the entry may have changed.
const FriendViewData* MyTeamPanel::Relation() const {
    return FriendDataCache::Current().TryGet(context.RelationId);
}

// Tests the id alone, not whether the cache knows the relation; who needs its data must still
// check Relation().
bool MyTeamPanel::HasRelation(std::string_view toastIfNot) const {
    if (context.RelationId <= 0) Toast(toastIfNot);
    return context.RelationId > 0;
}

// ---- Coming and going

void MyTeamPanel::OnStart() {
    GuideItemAnchorUtility::EnsureAnchor(&giftButton->node, GIFT_BUTTON_ANCHOR);
    GuideItemAnchorUtility::EnsureAnchor(&btnAttack->node, PromoteAnchorId);
    GuideItemAnchorUtility::EnsureAnchor(&btnUpgrade->node, UpgradeAnchorId);
    whereabouts->claimed.Add({this, &MyTeamPanel::Render});
    // Added at the start and not taken off in OnExit, so the handler itself checks that the panel
    // is running.
    FriendScreenEvents::Current().OnChallengeSucceeded.Add({this, &MyTeamPanel::HandleChallengeSucceeded});
    if (context.CharacterCode.empty())
        Log::Warning("[MyTeamPanel] OnStart 时上下文为空，未渲染。请通过 Load(context) 传入角色数据。");
}

void MyTeamPanel::OnEnter() {
    BuildView();
    shown.Open(*this, &MyTeamPanel::Render,
               {FriendDataCache::Current(), DispatchDataService::Current().StateChanged,
                TrainingDataCache::Current().FriendSlotsChanged, RankLevelConfig::Current()});
    // Until it is known how the last battle has ended, another would be fought for nothing.
    for (Button* button : {btnAttack.Get(), btnUpgrade.Get()})
        WaitsFor(*button, FriendDataService::Current().battles, std::to_string(context.RelationId));
    PlayStoryHooks();
}

// Tasks stop first, or SetScene could put up a scene after HideScene has run. The loaded assets
// are released last, once their instance has been given up.
void MyTeamPanel::OnExit() {
    StopTasks();
    whereabouts->Leave();
    HideScene();
    characterDisplay->ReleaseAll();
    sceneAssetLoader.ReleaseAll();
}

void MyTeamPanel::PlayStoryHooks() const {
    if (!Relation()) return;
    // A copy, so the later calls do not depend on the cache entry staying as it is while stories
    // are started.
    const FriendViewData relation = *Relation();
    FriendStoryPlayer& stories = FriendStoryPlayer::Current();
    stories.TryPlayZsfDispatchIntro(relation.friendId, relation.status);
    // The first hook is offered every relation and gets its code and status; the two affection
    // hooks are for this character alone.
    if (relation.friendId != "zsf") return;
    stories.TryPlayZsfAffection70Hint();
    stories.TryPlayZsfAffection100Story();
}

// ---- The character

void MyTeamPanel::BuildView() {
    // Ends a scene load still running for the view before, which would otherwise add its scene to
    // the new one.
    StopTasks();
    const NpcConfigSO* npc = context.NpcConfig;
    // A relation missing from the cache is drawn as a friend.
    const int32_t status = Relation() ? Relation()->status : RelationStatus::Friend;
    characterDisplay->Reset();
    characterDisplay->Setup({.relationId = context.RelationId,
                             .friendId = context.CharacterCode,
                             .displayName = npc ? npc->npcName : context.CharacterCode,
                             .rarity = npc ? npc->characterClass : CharacterClass::None,
                             .status = status,
                             .npcConfig = npc,
                             .isUnlocked = true});
    HideScene();
    // A scene is for friends whose config names one. Everybody else with a code gets the figure,
    // and without a code the stage stays hidden.
    if (status == RelationStatus::Friend && npc && npc->scenePrefabReference.HasValidKey())
        Start(SetScene());
    else if (!context.CharacterCode.empty())
        ShowFigure(status);

    whereabouts->Follow(context.RelationId);
}

// A scene covers its slot by itself.
Task MyTeamPanel::SetScene() {
    const AssetHandle<Template> scene = sceneAssetLoader.LoadScenePrefabAsync(context.NpcConfig);
    if (scene.Valid()) co_await scene.Wait();
    // Covers both a handle that was invalid from the start and a load that ended without a result;
    // either way the figure takes the scene's place.
    if (!scene.Valid() || !scene.Result()) {
        Log::Warning("[MyTeamPanel] 场景预制体加载失败，改用骨骼立绘: code={}", context.CharacterCode);
        co_return ShowFigure(RelationStatus::Friend);
    }
    currentSceneInstance = &scene.Result()->Instantiate(*sceneSlot);
}

void MyTeamPanel::ShowFigure(int32_t status) {
    stage->SetActive(true);
    characterDisplay->SetNpc(context.CharacterCode, CharacterAssetType::SkeletalPrefab, status);
}

void MyTeamPanel::HideScene() {
    // The reference is emptied as it is read, so a second call, as from OnExit and then BuildView,
    // does not get the same instance again.
    Destroy(std::exchange(currentSceneInstance, {}).Get());
    stage->SetActive(false);
}

// ---- The figures and the buttons

void MyTeamPanel::Render() {
    ApplyAffection();
    RefreshRedDots();
}

void MyTeamPanel::ApplyAffection() {
    const FriendViewData* relation = Relation();
    // -1 stands for a relation that is not in the cache; the texts are then emptied and the bar is
    // set to 0.
    const int32_t status = relation ? relation->status : -1;
    text_affectionLabel->SetKey(relation ? relation->CurrentMetricLabel() : "好感度");
    text_affection->SetText(relation ? Format("{0:F0}%", relation->CurrentMetricValue()) : "");
    img_affectionProgress->SetValue(relation ? relation->NormalizedMetric() : 0);
    btnAttack->node.SetActive(status == RelationStatus::Friend && !IsLinJiaHui());
    btnUpgrade->node.SetActive(status == RelationStatus::Customer && !IsLinJiaHui());
    ApplyInfoStats(relation);
    whereabouts->Show();
}

void MyTeamPanel::ApplyInfoStats(const FriendViewData* relation) {
    // Rounds to the nearest whole number instead of cutting off: 82.6 is shown as 83.
    const auto whole = [](float value) { return std::to_string(std::lrint(value)); };
    text_influenceNum->SetText("------");
    text_team->SetText(relation ? StarTeamTitle(relation->starLevel) : "");
    text_iqNum->SetText(relation ? whole(relation->iq) : "");
    text_eqNum->SetText(relation ? whole(relation->eq) : "");
    text_aqNum->SetText(relation ? whole(relation->aq) : "");
}

void MyTeamPanel::RefreshRedDots() {
    if (context.CharacterCode.empty()) return;
    StoryPendingService::Current().RefreshRedDots(context.CharacterCode);
    storyRedDot->SetNodeKey(RedDotNodeKeys::StoryOf(context.CharacterCode));
}

// ---- Taps

void MyTeamPanel::OnGiftClicked() {
    if (!HasRelation("关系信息缺失，无法送礼")) return;
    // An unseen story goes before gifts: the tap is then answered with a toast and the gift panel
    // stays closed.
    if (!HasStoryBeforeGifts()) return Panels::Load(PanelType::GiftPanel, PanelRelationParam{context.RelationId});
    Toast(PendingStoryToastKey);
    Log::Info("[MyTeamPanel] 送礼被剧情引导拦下（有未触发剧情）: code={} relationId={}", context.CharacterCode,
              context.RelationId);
}

void MyTeamPanel::OnAttackClicked() {
    if (!HasRelation("关系信息缺失")) return;
    const FriendViewData* relation = Relation();
    // The id may be valid while the cache has no entry, and the affection below is read from that
    // entry.
    if (!relation) return Toast("朋友数据未就绪");
    if (!IsReadyForBattle(*relation))
        return Toast(
            Fill(GetText("当前{{metricLabel}}不足"), {{"metricLabel", GetText(relation->CurrentMetricLabel())}}));
    // The very first battle is explained beforehand.
    const auto openBattle = [relationId = context.RelationId] {
        Panels::Load(PanelType::PromoteBattlePanel, relationId);
    };
    // If the guide plays, it is handed openBattle to run afterwards; if not, the battle opens
    // right here. The lambda holds its own copy of the id, so a later change of the context cannot
    // redirect it.
    if (!FriendStoryPlayer::Current().TryPlayZsfFirstPromotionGuide(context.CharacterCode, {this, openBattle}))
        openBattle();
}

void MyTeamPanel::OnUpgradeClicked() {
    if (HasRelation("关系信息缺失")) Panels::Load(PanelType::PromoteBattlePanel, context.RelationId);
}

void MyTeamPanel::OnMessageClicked() {
    if (context.RelationId > 0) return Panels::Load(PanelType::MainMessageWindow, context.RelationId);
    Log::Warning("[MyTeamPanel] 消息按钮：当前角色无有效 RelationId，无法打开消息会话。");
}

// Needs the character's code but no relation id, unlike the other buttons.
void MyTeamPanel::OnStoryClicked() {
    if (!context.CharacterCode.empty()) return LoadQueued(PanelType::StoryListWindow, context);
    Log::Warning("[MyTeamPanel] 剧情按钮：上下文为空或角色 code 缺失，无法打开剧情列表。");
}

// The id is wrapped in PanelRelationParam here and for gifts, whereas the battle and message
// panels are given the bare number.
void MyTeamPanel::OnDispatchClicked() {
    if (HasRelation("关系信息缺失")) Panels::Load(PanelType::DispatchWindow, PanelRelationParam{context.RelationId});
}

// ---- After a won battle

void MyTeamPanel::HandleChallengeSucceeded(int32_t relationId, int32_t promotedToStatus) {
    // The event is raised for any relation, and may come while this panel is not running; both
    // cases are ignored.
    if (!Running() || relationId != context.RelationId) return;
    // A new customer must still be given an area. After any other promotion there is nothing more
    // to do here, so the page closes.
    if (promotedToStatus != RelationStatus::Customer) return ClosePage();
    Start(OpenZoneAfterChallengeClosed(relationId));
}

Task MyTeamPanel::OpenZoneAfterChallengeClosed(int32_t relationId) {
    constexpr double LimitSeconds = 5;
    // A battle panel that is absent, out of the tree or no longer in its running state counts as
    // over, so one already on its way out does not hold things up.
    const auto isBattleOver = [] {
        const AbstractBasePanel* battle = Panels::Get(PanelType::PromoteBattlePanel);
        return !battle || !battle->node.ActiveInTree() || battle->State() != PanelState::Running;
    };
    co_await UntilScreenIsClear();  // a pop-up tells of a late win
    // Read after the wait, so it reflects the cache as it is now; a missing relation or an empty
    // name falls back to a general word.
    const std::string name = Relation() && !Relation()->displayName.empty() ? Relation()->displayName : GetText("朋友");
    Toast(Fill(GetText("恭喜你成功推广给{{friendName}}！"), {{"friendName", name}}));
    // Loaded ahead, while the story and the battle panel are still being waited for, so that
    // opening it later takes less time.
    co_await Panels::PreloadAsync(PanelType::ChoiceDownlineAreaWindow);
    co_await ChoiceDownlineAreaWindow::AfterItsStory(relationId);
    co_await Until(isBattleOver, LimitSeconds);
    ChoiceDownlineAreaWindow::Open(relationId);
    // Comes last because closing leads to OnExit, whose StopTasks ends this very task; the area
    // window must be open by then.
    ClosePage();
}

// ---- For guides

Node* MyTeamPanel::GetGiftButtonTransform() const {
    return &giftButton->node;
}

bool MyTeamPanel::HasStoryBeforeGifts() const {
    const std::string& code = context.CharacterCode;
    return !IsLinJiaHui() &&
           StoryPlayabilityService::TryGetPendingStory(StoryPendingService::ResolveCharacterName(code), code);
}

// An id below 1 means the panel's own relation: 0 takes the one on show, 42 looks up 42. An
// unknown relation gives no anchor.
std::optional<std::string> MyTeamPanel::TryGetAcquisitionActionAnchorId(int64_t relationId) const {
    const FriendViewData* relation =
        relationId < 1 ? Relation() : FriendDataCache::Current().TryGet(static_cast<int32_t>(relationId));
    if (!relation) return {};
    // A relation ready for battle points to its attack or upgrade button, depending on its status.
    // One that is not ready, or whose button yields no registered anchor, falls through to the
    // gift button.
    if (!IsLinJiaHui() && !relation->IsLinJiaHui() && IsReadyForBattle(*relation)) {
        Node* action = relation->status == RelationStatus::Friend     ? &btnAttack->node
                       : relation->status == RelationStatus::Customer ? &btnUpgrade->node
                                                                      : nullptr;
        if (auto anchorId = GuideItemAnchorUtility::TryGetRegisteredAnchorId(action)) return anchorId;
    }
    return GuideItemAnchorUtility::TryGetRegisteredAnchorId(GetGiftButtonTransform());
}

REGISTER(MyTeamPanelCharacterDisplay, MyTeamPanel)

}  // namespace MainGame
