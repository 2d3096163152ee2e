#include "MainGame/Friends/FriendDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Failures.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Friends/FriendRules.h"
#include "MainGame/Friends/FriendViewDataFactory.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame {

static constexpr std::string_view NoHub = "创建 API Hub 失败: ";

// The next star asks for downlines and D in both zones.
static TaskOf<bool> ReconcileZones(FriendDataService& friends) {
    TrainingDataService::Current().NotifyPromotionChanged();
    return ReconcileBelongingsAnd(friends);
}

static void TranslateNames(FriendDataCache& cache) {
    if (!cache.IsLoaded()) return;
    cache.ReplaceAll(FriendViewDataFactory::Retranslated(cache.GetAll()));
    cache.SetLocked(FriendViewDataFactory::Retranslated(cache.GetLocked()));
    cache.NotifyChanged();
}

FriendDataService& FriendDataService::Current() {
    return Application::Current().Service<FriendDataService>();
}

FriendDataService::FriendDataService()
    : CachedDataService("FriendDataService", FriendDataCache::Current(),
                        {.order = FetchPolicy::Order::CacheQueuedStarter, .isDebounced = true}),
      giftSlot(*this, {.reconcile = [this] { return ReconcileBelongingsAnd(*this); }}),
      zoneSlot(*this, {.reconcile = [this] { return ReconcileZones(*this); }, .isRepeatable = true}),
      convertSlot(*this, {.reconcile = [this] { return Reconcile(); }}),
      collisionSlot(*this, {.reconcile = [this] { return ReconcileZones(*this); }, .isRepeatable = true}),
      unlockSlot(*this, {.reconcile = [this] { return ReconcileBelongingsAnd(*this); }}) {
    using Self = FriendDataService;
    On(&Self::OnTrainingCompleted);
    On<FriendDispatchFinishedFact>([this](auto&) { NotifyMutation(); });
    On<FriendMetricChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.metricValue, &Self::ReportMetricChanged); });
    On<FriendZoneChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.zoneId, &Self::ReportZoneChanged); });
    On<FriendStatusChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.status, &Self::ReportStatusChanged); });
    On(&Self::OnDowngraded);
    On<StoryProgressFact>([this](auto&) { NotifyMutation(); });
    SignalBus::Subscribe(this, &Self::OnUserDataChanged);
    SignalBus::Subscribe<LocalizationLanguageChangedSignal>({this, [this](auto&) { TranslateNames(cache); }});
    OnInvalidated(DomainId::Friend, "朋友域", "触发权威对账", [this] { NotifyMutation(); });
}

void FriendDataService::Forget() {
    placementRequested = fetchIncludesPlacement = isBeforeCharacter = false;
    lossToasts.ResetWeaknessToastState();
    cache.Clear();
}

// ---- Who is there

const FriendViewData* FriendDataService::TryGetFriendByCode(std::string_view friendCode) const {
    if (friendCode.empty()) return nullptr;
    const FriendViewData* relation = cache.TryGetByFriendCode(friendCode);
    return relation ? relation : FirstWith(cache.GetLocked(), &FriendViewData::friendId, friendCode);
}

std::optional<int32_t> FriendDataService::TryGetDownlineCount() const {
    if (!cache.IsLoaded()) return std::nullopt;
    return std::ranges::count(cache.GetAll(), RelationStatus::Downline, &FriendViewData::status);
}

// ---- The server's word

void FriendDataService::EnsurePlacementLoaded() {
    placementRequested = true;
    if (cache.IsPlacementLoaded())
        RefreshIfStale();
    else if (!IsBusy() || !fetchIncludesPlacement)
        RefreshFromServer();
}

// The relations are the roster; without the cards or the tree it is still worth showing.
TaskOf<bool> FriendDataService::FetchAuthority() {
    fetchIncludesPlacement = placementRequested;
    const auto hub = TryHub(NoHub);
    if (!hub) {
        Toast("网络未就绪");
        co_return false;
    }
    const auto downlines = co_await hub->friends.GetFriendDownlines();
    const auto cards = co_await hub->friends.GetFriendCatalog();
    RequestResult<PlacementTreeModel> tree;
    if (fetchIncludesPlacement) tree = co_await hub->friends.GetPlacementTree();
    if (!Received(downlines, "获取朋友下线失败: ")) {
        Toast("获取朋友列表失败");
        co_return false;
    }
    if (!cards) Log::Warning("{}获取朋友图鉴失败（未解锁项将不显示）: {}", LogPrefix, cards.errorMessage);

    const auto* catalog = ServiceContainer::Find<NpcCatalogConfigSO>();
    const FriendDownlinesModel& roster = *downlines.data;
    cache.SetZoneAggregates(roster.leftTotalPendingDCount, roster.rightTotalPendingDCount, roster.leftTotalEarnings,
                            roster.rightTotalEarnings);
    cache.ReplaceAll(FriendViewDataFactory::ToUnlocked(roster, catalog));
    cache.SetLocked(FriendViewDataFactory::ToLocked(cards.data.value_or(FriendCatalogListModel()), catalog));
    if (fetchIncludesPlacement) ApplyPlacement(tree);
    const UserData* profile = UserDataService::Current().Profile();
    isBeforeCharacter = profile && profile->IdentityCode.empty();
    Log::Info(Format("{0}权威对账完成: unlocked={1}, locked={2}, catalogErr={3}, placement={4}, placementErr={5}",
                     LogPrefix, cache.GetAll().size(), cache.GetLocked().size(), !cards, fetchIncludesPlacement,
                     fetchIncludesPlacement && !tree));
    co_return true;
}

void FriendDataService::ApplyPlacement(const RequestResult<PlacementTreeModel>& tree) {
    if (!tree) return Log::Warning("{}获取三方安置树失败（保留上次真实下线列表）: {}", LogPrefix, tree.errorMessage);
    if (!tree.data) return Log::Warning("{}三方安置树响应无 data（保留上次真实下线列表）", LogPrefix);
    cache.ReplacePlacement(FriendViewDataFactory::ToRealMembers(tree.data->leftSide),
                           FriendViewDataFactory::ToRealMembers(tree.data->rightSide));
}

// ---- News

void FriendDataService::ReportMetricChanged(int32_t relationId, int32_t metricValue) {
    Supersede();
    cache.UpdateMetric(relationId, metricValue, FriendConstants::DEFAULT_METRIC_MAX);
    NotifyMutation();
}

void FriendDataService::ReportZoneChanged(int32_t relationId, int32_t zone) {
    Supersede();
    cache.UpdateZone(relationId, zone);
    NotifyMutation();
}

void FriendDataService::ReportStatusChanged(int32_t relationId, int32_t status) {
    Supersede();
    cache.UpdateStatus(relationId, status);
    NotifyMutation();
}

// A fact that does not say whose value has become what is still a reason to fetch.
void FriendDataService::OnChanged(std::optional<int32_t> relationId, std::optional<int32_t> value,
                                  void (FriendDataService::*report)(int32_t, int32_t)) {
    if (!relationId || !value) return NotifyMutation();
    (this->*report)(*relationId, *value);
}

void FriendDataService::OnTrainingCompleted(const FriendTrainingCompletedFact& fact) {
    if (fact.trainingType != TrainingType::Downline) return;
    if (fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video) return;  // nothing is gained yet
    if (fact.relationId && fact.gains && !fact.gains->IsZero())
        cache.AddAttributes(*fact.relationId, static_cast<float>(fact.gains->iq), static_cast<float>(fact.gains->eq),
                            static_cast<float>(fact.gains->aq));
    NotifyMutation();
}

void FriendDataService::OnDowngraded(const FriendDowngradedFact& fact) {
    if (fact.relationId) cache.UpdateStatus(*fact.relationId, RelationStatus::Customer);
    if (fact.trigger == DeathWeaknessTrigger) lossToasts.ShowDeathWeaknessToast(fact.relationId);
    NotifyMutation();
}

// The first friend comes with the character.
void FriendDataService::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (!signal.Snapshot || signal.Snapshot->IdentityCode.empty()) return;
    if (std::exchange(isBeforeCharacter, false)) NotifyMutation();
}

// ---- Gifts and areas

Command<FriendGiftPreviewModel> FriendDataService::GetGiftPreview(int32_t relationId, const std::string& itemCode) {
    return Run(Ask(NoHub, [=](auto& hub) { return hub.friends.GetGiftPreview(relationId, itemCode); }));
}

Command<SendGiftResult> FriendDataService::SendGift(int32_t relationId, const std::string& itemCode, int32_t quantity) {
    return giftSlot.Run(DeliverGift(relationId, itemCode, quantity));
}

CommandTask<SendGiftResult> FriendDataService::DeliverGift(int32_t relationId, std::string itemCode, int32_t quantity) {
    auto sent = co_await Ask(NoHub, [&](auto& hub) { return hub.friends.SendGift(relationId, itemCode, quantity); });
    if (!Delivered(sent, "送礼失败")) co_return sent;
    ReportMetricChanged(ParseInt(sent.data->relationId).value_or(relationId), sent.data->metricValue);
    PublishFact(InventoryChangedFact{});
    co_return sent;
}

Command<SetFriendZoneResult> FriendDataService::SetZone(int32_t relationId, int32_t zone) {
    return zoneSlot.Run(SendZone(relationId, zone));
}

CommandTask<SetFriendZoneResult> FriendDataService::SendZone(int32_t relationId, int32_t zone) {
    auto placed = co_await Ask(NoHub, [&](auto& hub) { return hub.friends.SetFriendZone(relationId, zone); });
    if (!placed) co_return placed;
    ReportZoneChanged(relationId, zone);
    TrainingDataService::Current().NotifyPromotionChanged();
    if (!placed.data || placed.data->goldWealthAdded <= 0) co_return placed;
    PublishFact(InventoryChangedFact{});  // wealth lies in the bag too
    co_await UserProfileRefresher::Refresh();
    co_return placed;
}

// ---- Promotions and D

Command<FriendConvertUnifiedResult> FriendDataService::Convert(int32_t relationId) {
    return Run(ConvertOrFindOut(relationId));
}

CommandTask<FriendConvertUnifiedResult> FriendDataService::ConvertOrFindOut(int32_t relationId) {
    const FriendViewData* relation = cache.TryGet(relationId);
    const int32_t before = relation ? relation->status : RelationStatus::Downline;
    auto answer = co_await convertSlot.Run(SendConvert(relationId));
    relation = cache.TryGet(relationId);
    if (!answer.IsUnknownOutcome() || !relation || relation->status <= before) co_return answer;
    answer.Succeed();
    answer.data = {.relationId = relationId, .fromStatus = before, .toStatus = relation->status, .converted = true};
    TrainingDataService::Current().NotifyPromotionChanged();
    co_return answer;
}

CommandTask<FriendConvertUnifiedResult> FriendDataService::SendConvert(int32_t relationId) {
    auto answer = co_await Ask(NoHub, [&](auto& hub) { return hub.friends.Convert(std::to_string(relationId)); });
    if (!Delivered(answer, "请求失败，请稍后重试") || !answer.data->converted) co_return answer;
    ReportStatusChanged(relationId, answer.data->toStatus);
    TrainingDataService::Current().NotifyPromotionChanged();
    co_return answer;
}

Command<DCollisionResult> FriendDataService::CollideD() {
    return collisionSlot.Run(SendCollision());
}

CommandTask<DCollisionResult> FriendDataService::SendCollision() {
    auto collided = co_await Ask(NoHub, [](auto& hub) { return hub.friends.ManualDCollision(); });
    if (!Delivered(collided, true, "D 对碰失败")) co_return collided;
    RefreshFromServer();
    if (!collided.data) co_return collided;
    const DCollisionResult& result = *collided.data;
    cache.SetZoneAggregates(result.zone1Remaining, result.zone2Remaining, {}, {});
    if (result.pairs >= 1) PublishFact(FriendDCollisionFact{.pairs = result.pairs, .source = "manual_d_collision"});
    if (result.goldWealthAdded < 1) co_return collided;
    PublishFact(InventoryChangedFact{});  // wealth lies in the bag too
    UserProfileRefresher::Refresh();
    co_return collided;
}

// ---- Unlocking a card

Answer<FriendDataService::UnlockOutcome> FriendDataService::UnlockByFragment(const std::string& itemCode,
                                                                             std::optional<int32_t> friendId) {
    return unlockSlot.Run(SendUnlock(itemCode, friendId));
}

TaskOf<FriendDataService::UnlockOutcome> FriendDataService::SendUnlock(std::string itemCode,
                                                                       std::optional<int32_t> friendId) {
    if (IsBlank(itemCode)) co_return NotSent("碎片道具代码为空");
    auto unlocked = co_await Ask(NoHub, [&](auto& hub) { return hub.friends.UnlockByFragment(itemCode, friendId); });
    if (HadNoConnection(unlocked)) Toast("网络未就绪");
    if (!Delivered(unlocked, "解锁失败")) co_return unlocked;
    NotifyMutation();
    PublishFact(InventoryChangedFact{});
    co_return unlocked;
}

std::vector<FriendDownlineModel> AllDownlines(const FriendDownlinesModel& tree) {
    std::vector<FriendDownlineModel> all;
    for (const auto* side : {&tree.leftSide, &tree.rightSide, &tree.noSide})
        all.insert(all.end(), side->begin(), side->end());
    return all;
}

}  // namespace MainGame
