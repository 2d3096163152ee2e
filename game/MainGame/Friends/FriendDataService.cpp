/*
 * Keeps the friend cache in step with the server and carries out the player's commands on friends.
 * FetchAuthority collects the roster, the cards and, once asked for, the tree, and then writes
 * them to the cache in one go. Pushed facts patch the cache at once and ask for a fetch to confirm
 * them. Commands go through AskUntilKnown with a refetch and a check on the cached state, which
 * settles what happened when an answer is lost; after that they patch the cache and tell the bag,
 * profile or promotion services.
 */
#include "MainGame/Friends/FriendDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Friends/FriendRules.h"
#include "MainGame/Friends/FriendViewDataFactory.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "MainGame/Training/TrainingDataCache.h"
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
    // Both zone commands and collisions change what the next star counts, so the promotion service
    // is told before the belongings and the roster are fetched.
    StarPromotionService::Current().NotifyPromotionChanged();
    return ReconcileBelongingsAnd(friends);
}

// An answer without effect counts as a refusal while the command is asked for: on a second try it may only mean that
// the first one has worked.
template <class T>
static CommandTask<T> Judged(CommandTask<T> request, bool (*hasWorked)(const T&)) {
    // hasWorked is a plain function pointer, so nothing it needs can go out of scope while the
    // request is awaited; only lambdas without captures fit.
    auto answer = co_await std::move(request);
    // A collision with 0 pairs, for example, becomes a refusal. The data stays on the answer, and
    // the callers use it afterwards to turn the refusal back into a success.
    if (answer && answer.data && !hasWorked(*answer.data)) answer.Fail(ServerErrorCode::Failure, "", Fate::Refused);
    co_return answer;
}

static void TranslateNames(FriendDataCache& cache) {
    // Names are made again from the cached records, without a request. The two setters below
    // announce nothing, so listeners hear of both lists at once.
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
                        {.order = FetchPolicy::Order::CacheQueuedStarter, .isDebounced = true}) {
    using Self = FriendDataService;
    On(&Self::OnTrainingCompleted);
    // This fact is not read for values; it only says that the roster may be out of date. The same
    // goes for the story's progress below.
    On<FriendDispatchFinishedFact>([this](auto&) { NotifyMutation(); });
    On<FriendMetricChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.metricValue, &Self::ReportMetricChanged); });
    On<FriendZoneChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.zoneId, &Self::ReportZoneChanged); });
    On<FriendStatusChangedFact>(
        [this](auto& fact) { OnChanged(fact.relationId, fact.status, &Self::ReportStatusChanged); });
    On(&Self::OnDowngraded);
    On<StoryProgressFact>([this](auto&) { NotifyMutation(); });
    // The tree has no fetch of its own, so whoever waits for it must hear of each change in the
    // roster's arrival.
    arrivalChanged.Add({this, [this] { placement.arrivalChanged(); }});
    SignalBus::Subscribe(this, &Self::OnUserDataChanged);
    SignalBus::Subscribe<LocalizationLanguageChangedSignal>({this, [this](auto&) { TranslateNames(cache); }});
    OnInvalidated(DomainId::Friend, "朋友域", "触发权威对账", [this] { NotifyMutation(); });
}

void FriendDataService::Forget() {
    // With the request flag cleared, the next fetches leave the tree out until somebody asks for
    // it again. The queued toasts go too, or the next account would be told of losses that are not
    // its own.
    placementRequested = fetchIncludesPlacement = isBeforeCharacter = false;
    lossToasts.ResetWeaknessToastState();
    cache.Clear();
}

// ---- Who is there

const FriendViewData* FriendDataService::TryGetFriendByCode(std::string_view friendCode) const {
    if (friendCode.empty()) return nullptr;
    // Relations come before locked cards, so somebody found in both is returned as a relation. The
    // pointer leads into the cache and must not be kept across a wait.
    const FriendViewData* relation = cache.TryGetByFriendCode(friendCode);
    return relation ? relation : FirstWith(cache.GetLocked(), &FriendViewData::friendId, friendCode);
}

std::optional<int32_t> FriendDataService::TryGetDownlineCount() const {
    // None means that the roster has not come yet; 0 means that it has and holds no downline.
    if (!cache.IsLoaded()) return std::nullopt;
    return std::ranges::count(cache.GetAll(), RelationStatus::Downline, &FriendViewData::status);
}

std::optional<FriendDataService::Challenge> FriendDataService::ChallengeOf(const FriendViewData& person) {
    const UserData* player = UserDataService::Current().Profile();
    // A downline has nothing left to be won over for. An empty or unknown category falls through
    // to none as well, which happens when the cards failed on the very first fetch.
    if (!player || person.status == RelationStatus::Downline) return std::nullopt;
    if (person.category == "iq") return Challenge{static_cast<float>(player->IQ), person.iq};
    if (person.category == "eq") return Challenge{static_cast<float>(player->EQ), person.eq};
    if (person.category == "aq") return Challenge{static_cast<float>(player->AQ), person.aq};
    return std::nullopt;
}

// ---- The server's word

void FriendDataService::EnsurePlacementLoaded() {
    // Set before anything is fetched, because FetchAuthority reads it as it starts. It stays set
    // until Forget, so each later fetch brings the tree too. A running fetch that already includes
    // the tree is left to finish; one that began without it needs a successor.
    placementRequested = true;
    if (cache.IsPlacementLoaded())
        RefreshIfStale();
    else if (!IsBusy() || !fetchIncludesPlacement)
        RefreshFromServer();
}

// It comes with the roster.
Arrival FriendDataService::PlacementArrival::Where() const {
    // A tree that is here stays There while a newer one is being fetched.
    if (FriendDataCache::Current().IsPlacementLoaded()) return Arrival::There;
    const FriendDataService& roster = Current();
    // A quiet fetch counts as Late, just like none at all.
    return roster.IsBusy() && !roster.IsQuiet() ? Arrival::OnItsWay : Arrival::Late;
}

// The relations are the roster; until the cards and the tree come too, it is still worth showing.
TaskOf<bool> FriendDataService::FetchAuthority() {
    // Taken once at the start: a request for the tree that comes in during the waits below must
    // not make this run apply a tree it never fetched. EnsurePlacementLoaded reads the copy to see
    // what the running fetch will bring.
    fetchIncludesPlacement = placementRequested;
    const auto hub = TryHub(NoHub);
    if (!hub) {
        TellOfFailure("网络未就绪");
        co_return false;
    }
    const auto downlines = co_await hub->friends.GetFriendDownlines();
    const auto cards = co_await hub->friends.GetFriendCatalog();
    // Stays in its default state if the tree is not wanted, which is why each later use asks
    // fetchIncludesPlacement first.
    RequestResult<PlacementTreeModel> tree;
    if (fetchIncludesPlacement) tree = co_await hub->friends.GetPlacementTree();
    // No answer has touched the cache so far, so a failed roster leaves everything as it was.
    // Below this point nothing waits any more, and no other code can see a half-written snapshot.
    if (!Received(downlines, "获取朋友下线失败: ")) {
        TellOfFailure("获取朋友列表失败");
        co_return false;
    }
    // With the cards here and a wanted tree refused this is false, and a later Reconcile is due.
    // If the tree was not wanted, the cards alone decide.
    const bool isWhole = cards && (!fetchIncludesPlacement || tree);
    Refetches::Current().Note(*this, isWhole, [this] { Run(Reconcile()); });
    if (!cards) Log::Warning("{}获取朋友图鉴失败（未解锁项将不显示）: {}", LogPrefix, cards.errorMessage);

    const auto* catalog = ServiceContainer::Find<NpcCatalogConfigSO>();
    const FriendDownlinesModel& roster = *downlines.data;
    cache.SetZoneAggregates(roster.leftTotalPendingDCount, roster.rightTotalPendingDCount, roster.leftTotalEarnings,
                            roster.rightTotalEarnings);
    // Failed cards count as an empty catalog: the roster still goes in, but the locked list is
    // empty until the refetch.
    const FriendCatalogListModel known = cards.data.value_or(FriendCatalogListModel());
    std::vector<FriendViewData> people = FriendViewDataFactory::ToUnlocked(roster, catalog);
    for (FriendViewData& one : people) {
        const auto* card = FirstWith(known.items, &FriendCatalogItemModel::friendCode, one.friendId);
        // Has to be looked up before ReplaceAll clears the old records. The category comes from
        // the card, else from the old record, else it is empty.
        const FriendViewData* before = cache.TryGet(one.relationId);
        one.category = card ? card->category : before ? before->category : "";
    }
    cache.ReplaceAll(people);
    cache.SetLocked(FriendViewDataFactory::ToLocked(known, catalog));
    if (fetchIncludesPlacement) ApplyPlacement(tree);
    const UserData* profile = UserDataService::Current().Profile();
    // True only if a profile is known and has no identity yet; OnUserDataChanged then waits for
    // one. Without a profile it stays false.
    isBeforeCharacter = profile && profile->IdentityCode.empty();
    Log::Info(Format("{0}权威对账完成: unlocked={1}, locked={2}, catalogErr={3}, placement={4}, placementErr={5}",
                     LogPrefix, cache.GetAll().size(), cache.GetLocked().size(), !cards, fetchIncludesPlacement,
                     fetchIncludesPlacement && !tree));
    co_return true;
}

void FriendDataService::ApplyPlacement(const RequestResult<PlacementTreeModel>& tree) {
    // A refused request and an answer without data are logged apart, but both return before
    // ReplacePlacement, so the old members and the loaded flag stay.
    if (!tree) return Log::Warning("{}获取三方安置树失败（保留上次真实下线列表）: {}", LogPrefix, tree.errorMessage);
    if (!tree.data) return Log::Warning("{}三方安置树响应无 data（保留上次真实下线列表）", LogPrefix);
    cache.ReplacePlacement(FriendViewDataFactory::ToRealMembers(tree.data->leftSide),
                           FriendViewDataFactory::ToRealMembers(tree.data->rightSide));
}

// ---- News

void FriendDataService::ReportMetricChanged(int32_t relationId, int32_t metricValue) {
    // The order matters. A roster already on its way was asked for before this change and would
    // undo it, so it is superseded first; then the new value shows at once, and NotifyMutation
    // asks for the server's version.
    Supersede();
    // Only the value is handed in, so the default maximum goes with it.
    cache.UpdateMetric(relationId, metricValue, FriendConstants::DEFAULT_METRIC_MAX);
    NotifyMutation();
}

void FriendDataService::ReportZoneChanged(int32_t relationId, int32_t zone) {
    Supersede();
    cache.UpdateZone(relationId, zone);
    NotifyMutation();
}

// Promotions and downgrades both end here, as does a pushed status.
void FriendDataService::ReportStatusChanged(int32_t relationId, int32_t status) {
    Supersede();
    cache.UpdateStatus(relationId, status);
    NotifyMutation();
}

// A fact that does not say whose value has become what is still a reason to fetch.
void FriendDataService::OnChanged(std::optional<int32_t> relationId, std::optional<int32_t> value,
                                  void (FriendDataService::*report)(int32_t, int32_t)) {
    // The report methods call NotifyMutation themselves, so either way it is called once. A fact
    // for relation 7 without a value patches nothing.
    if (!relationId || !value) return NotifyMutation();
    (this->*report)(*relationId, *value);
}

void FriendDataService::OnTrainingCompleted(const FriendTrainingCompletedFact& fact) {
    if (fact.trainingType != TrainingType::Downline) return;
    if (fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video) return;  // nothing is gained yet
    // Zero gains are left out so that the cache does not announce a change that is none. Without
    // an id or gains, the fetch below is the only way to learn the result.
    if (fact.relationId && fact.gains && !fact.gains->IsZero())
        cache.AddAttributes(*fact.relationId, static_cast<float>(fact.gains->iq), static_cast<float>(fact.gains->eq),
                            static_cast<float>(fact.gains->aq));
    NotifyMutation();
}

void FriendDataService::OnDowngraded(const FriendDowngradedFact& fact) {
    // Only this trigger has a toast. Whatever the trigger, the relation becomes a customer, and
    // without an id there is just the fetch.
    if (fact.trigger == DeathWeaknessTrigger) lossToasts.ShowDeathWeaknessToast(fact.relationId);
    OnChanged(fact.relationId, RelationStatus::Customer, &FriendDataService::ReportStatusChanged);
}

// The first friend comes with the character.
void FriendDataService::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (!signal.Snapshot || signal.Snapshot->IdentityCode.empty()) return;
    // The exchange clears the flag, so one fetch follows the first profile with an identity and
    // later profile changes cause none.
    if (std::exchange(isBeforeCharacter, false)) NotifyMutation();
}

// ---- Gifts and areas

Command<FriendGiftPreviewModel> FriendDataService::GetGiftPreview(int32_t relationId, const std::string& itemCode) {
    // Captures by value, since the caller's item code may be gone by the time the request is made.
    return Run(Ask(NoHub, [=](auto& hub) { return hub.friends.GetGiftPreview(relationId, itemCode); }));
}

namespace {
// What somebody has felt for the player before the present that is on its way to him. An answer may please him, too.
struct HeartBefore : Object {
    HeartBefore(int32_t relationId, int32_t now) : value(now) {
        // Moves the mark along with each value reported for this relation. If he stood at 40 and
        // an answer lifts him to 43, the present has to show as more than 43.
        SignalBus::Subscribe<FriendMetricChangedFact>({this, [=, this](const FriendMetricChangedFact& fact) {
                                                           if (fact.relationId == relationId && fact.metricValue)
                                                               value = *fact.metricValue;
                                                       }});
    }
    int32_t value;
};
}  // namespace

// Two at once would take each other's effect for their own.
Command<SendGiftResult> FriendDataService::SendGift(int32_t relationId, const std::string& itemCode, int32_t quantity) {
    return gifts.Run(DeliverGift(relationId, itemCode, quantity));
}

// Takes the item code by value: the coroutine outlives the call, and a reference could dangle
// after the first wait.
CommandTask<SendGiftResult> FriendDataService::DeliverGift(int32_t relationId, std::string itemCode, int32_t quantity) {
    BagDataService& bag = BagDataService::Current();
    // The gift before may still lie in the bag that the phone knows.
    if (!co_await bag.AwaitAuthoritative(true) || !co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Counted after the bag is known to be current and before anything is sent, because hasArrived
    // compares with it.
    const std::optional<int32_t> owned = bag.TryGetQty(itemCode);
    // Looks the relation up anew on each call, as a refetch replaces the records. Somebody who is
    // not in the roster yields an empty record instead of null.
    const auto relation = [=, this] {
        const FriendViewData* found = cache.TryGet(relationId);
        return found ? *found : FriendViewData();
    };
    const int32_t before = relation().CurrentMetricValue();
    HeartBefore heart(relationId, before);
    // The bag tells, unless it has been filled up meanwhile. Then his heart does, once it is known what an answer has
    // done to it.
    const auto hasArrived = [&] {
        // With 3 owned and 1 sent, a bag of 2 proves the arrival. Refilled to 5 it proves nothing,
        // and the heart has to, but only while no chat answer is under way that could have raised
        // it. An empty optional compares as less than any number, so an item that has left the bag
        // counts as fewer.
        const bool isAnswered = !DailyChatService::Current().answers.IsBusy(std::to_string(relationId));
        return bag.TryGetQty(itemCode) < owned || (isAnswered && relation().CurrentMetricValue() > heart.value);
    };
    auto sent = co_await AskUntilKnown(
        NoHub, [&](auto& hub) { return hub.friends.SendGift(relationId, itemCode, quantity); },
        {.refetch = [this] { return ReconcileBelongingsAnd(*this); }, .hasHappened = hasArrived});
    // A refusal or a failure goes straight back, with neither the cache nor the bag touched.
    if (!sent) co_return sent;
    // Known to have arrived, but the answer was lost. The result is put together from the cache:
    // 40 before and 45 now give a delta of 5. Nothing is reported here, since the numbers come
    // from the cache itself.
    if (!sent.data) {
        const FriendViewData now = relation();
        sent.data = {.metricField = std::string(now.CurrentMetricField()),
                     .metricValue = now.CurrentMetricValue(),
                     .appliedDelta = now.CurrentMetricValue() - before};
        co_return sent;
    }
    // The answer names the relation as text; if that is no number, the id of the command is used.
    // The bag is then told the remainder: 5 owned less 2 sent leaves 3, never below 0, and an
    // unknown count is taken as 0.
    ReportMetricChanged(ParseInt(sent.data->relationId).value_or(relationId), sent.data->metricValue);
    // The next gift is judged by what is left, also before the bag has been fetched anew.
    PublishFact(InventoryChangedFact{.itemCode = itemCode, .quantity = std::max(0, owned.value_or(0) - quantity)});
    co_return sent;
}

Command<SetFriendZoneResult> FriendDataService::SetZone(int32_t relationId, int32_t zone) {
    // The relation is the key here, whereas gifts run without one.
    return placements.Run(SendZone(relationId, zone), std::to_string(relationId));
}

CommandTask<SetFriendZoneResult> FriendDataService::SendZone(int32_t relationId, int32_t zone) {
    // Reads the cache at the time of the call, so after a refetch it tells whether the server has
    // the relation in the wanted zone.
    const auto isPlaced = [=, this] {
        const FriendViewData* relation = cache.TryGet(relationId);
        return relation && relation->zone == zone;
    };
    // Since a repeat is refused once the first try has worked, a refusal alone does not settle it;
    // isPlaced does, after the refetch.
    auto placed = co_await AskUntilKnown(
        NoHub, [=](auto& hub) { return hub.friends.SetFriendZone(relationId, zone); },
        {.twice = Twice::IsRefused, .refetch = [this] { return ReconcileZones(*this); }, .hasHappened = isPlaced});
    if (!placed) co_return placed;
    ReportZoneChanged(relationId, zone);
    StarPromotionService::Current().NotifyPromotionChanged();
    // Without new wealth neither the bag nor the profile has changed, and the command ends here.
    if (!placed.data || placed.data->goldWealthAdded <= 0) co_return placed;
    PublishFact(InventoryChangedFact{});  // wealth lies in the bag too
    // Awaited, so the command is not over until the refresh of the profile is.
    co_await UserProfileRefresher::Refresh();
    co_return placed;
}

// ---- Promotions and D

Command<FriendConvertUnifiedResult> FriendDataService::Convert(int32_t relationId) {
    return battles.Run(SendConvert(relationId), std::to_string(relationId));
}

CommandTask<FriendConvertUnifiedResult> FriendDataService::SendConvert(int32_t relationId) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Only the status is carried past the next wait; the pointer may not survive a fetch. A
    // relation that is not found counts as a downline.
    const FriendViewData* relation = cache.TryGet(relationId);
    const int32_t before = relation ? relation->status : RelationStatus::Downline;
    const auto hasRisen = [=, this] {
        const FriendViewData* now = cache.TryGet(relationId);
        // Statuses are compared as numbers: any higher one than before counts as the promotion.
        return now && now->status > before;
    };
    auto answer = co_await AskUntilKnown(
        NoHub,
        [=](auto& hub) {
            return Judged<FriendConvertUnifiedResult>(hub.friends.Convert(std::to_string(relationId)),
                                                      [](auto& battle) { return battle.converted; });
        },
        {.twice = Twice::IsRefused, .refetch = [this] { return Reconcile(); }, .hasHappened = hasRisen});
    // Data means that the server has decided the battle. Judged marks a lost one as refused, so it
    // is turned back into a success here and leaves on the next line with converted still false
    // and no status changed.
    if (answer.data) answer.Succeed();
    if (!answer || (answer.data && !answer.data->converted)) co_return answer;
    // The promotion was seen in the roster but the answer was lost, so one step up is assumed: a
    // before of 1 is told as 1 to 2.
    if (!answer.data)
        answer.data = {.relationId = relationId, .fromStatus = before, .toStatus = before + 1, .converted = true};
    ReportStatusChanged(relationId, answer.data->toStatus);
    StarPromotionService::Current().NotifyPromotionChanged();
    co_return answer;
}

Command<DCollisionResult> FriendDataService::CollideD() {
    return collisions.Run(SendCollision());
}

CommandTask<DCollisionResult> FriendDataService::SendCollision() {
    // The roster has to be there first, or leftD would start at 0 and could never be seen to fall.
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    const auto leftD = [this] { return cache.PendingD(RelationZone::Left).value_or(0); };
    // Both are read before the request; they are the only measure of the collision if its answer
    // is lost.
    const int64_t leftBefore = leftD(), wealthBefore = UserDataService::Current().TryGetGold().value_or(0);
    auto collided =
        co_await AskUntilKnown(NoHub,
                               [](auto& hub) {
                                   return Judged<DCollisionResult>(hub.friends.ManualDCollision(),
                                                                   [](auto& collision) { return collision.pairs > 0; });
                               },
                               {.twice = Twice::IsRefused,
                                .refetch = [this] { return ReconcileZones(*this); },
                                .hasHappened = [=] { return leftD() < leftBefore; }});
    // As with promotions, a collision without pairs is an answer to show and not a failure.
    if (collided.data) collided.Succeed();
    if (!collided) co_return collided;
    // Of a lost answer the state tells as much, unless he has spent his wealth meanwhile.
    const int64_t gained = UserDataService::Current().TryGetGold().value_or(0) - wealthBefore;
    // If the left zone went from 10 to 6 and the wealth from 100 to 500, this tells 4 pairs and
    // 400 gained. If the wealth has not grown, the data stays empty rather than guessed.
    if (!collided.data && leftD() < leftBefore && gained > 0)
        collided.data = {.pairs = static_cast<int32_t>(leftBefore - leftD()),
                         .goldWealthAdded = static_cast<int32_t>(gained),
                         .zone1Remaining = static_cast<int32_t>(leftD()),
                         .zone2Remaining = static_cast<int32_t>(cache.PendingD(RelationZone::Right).value_or(0))};
    // Comes before the early returns, so the roster is fetched even if nobody can say what the
    // collision did. It is not awaited.
    RefreshFromServer();
    if (!collided.data) co_return collided;
    const DCollisionResult& result = *collided.data;
    // Shows the remaining counts without waiting for that fetch. The earnings are not part of the
    // answer and keep their old values.
    cache.SetZoneAggregates(result.zone1Remaining, result.zone2Remaining, {}, {});
    if (result.pairs >= 1) PublishFact(FriendDCollisionFact{.pairs = result.pairs, .source = "manual_d_collision"});
    // No wealth gained means nothing new in the bag or the profile.
    if (result.goldWealthAdded < 1) co_return collided;
    PublishFact(InventoryChangedFact{});  // wealth lies in the bag too
    UserProfileRefresher::Refresh();
    co_return collided;
}

// ---- Unlocking a card

CommandOf<FriendDataService::UnlockOutcome> FriendDataService::UnlockByFragment(const std::string& itemCode,
                                                                                std::optional<int32_t> friendId) {
    return unlocks.Run(SendUnlock(itemCode, friendId));
}

TaskOf<FriendDataService::UnlockOutcome> FriendDataService::SendUnlock(std::string itemCode,
                                                                       std::optional<int32_t> friendId) {
    // Checked first, so a blank code costs neither a load nor a request.
    if (IsBlank(itemCode)) co_return NotSent("碎片道具代码为空");
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Whom the answer has brought: somebody may have joined the roster in another way meanwhile.
    std::string wanted;
    // Without a friend id, or with one that no locked card has, wanted stays empty and anybody new
    // is accepted.
    for (const FriendViewData& card : cache.GetLocked())
        if (card.catalogFriendId == friendId) wanted = card.friendId;
    // known is a copy of the roster from before the request, as the refetch replaces the original.
    // With 3 and 5 known and 3, 5 and 9 now there, 9 is the newcomer, provided that the code
    // matches if one is wanted.
    const auto newcomer = [&, known = cache.GetAll()]() -> const FriendViewData* {
        for (const FriendViewData& one : cache.GetAll())
            if ((wanted.empty() || one.friendId == wanted) &&
                !FirstWith(known, &FriendViewData::relationId, one.relationId))
                return &one;
        return nullptr;
    };
    auto unlocked =
        co_await AskUntilKnown(NoHub, [&](auto& hub) { return hub.friends.UnlockByFragment(itemCode, friendId); },
                               {.twice = Twice::IsRefused,
                                .refetch = [this] { return ReconcileBelongingsAnd(*this); },
                                .hasHappened = [&] { return newcomer() != nullptr; }});
    if (!unlocked) {
        // A reason given by the server is kept; the general text only fills an empty one.
        if (unlocked.errorMessage.empty()) unlocked.errorMessage = GetText("解锁失败");
        co_return unlocked;
    }
    // The newcomer is only looked for if the answer brought no data. The pointer is used up before
    // the next wait, and if nobody new is found the data stays empty.
    if (const FriendViewData* one = unlocked.data ? nullptr : newcomer())
        unlocked.data = {
            .relationId = std::to_string(one->relationId), .friendCode = one->friendId, .friendName = one->displayName};
    // Names neither item nor quantity, because how many fragments were spent is not worked out
    // here.
    PublishFact(InventoryChangedFact{});
    unlocks.KeepBusy(Reconcile());  // the card keeps its button until it is sold, which shows the wait
    co_return unlocked;
}

}  // namespace MainGame
