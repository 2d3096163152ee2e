/*
 * Keeps TrainingDataCache in step with the server and sends the commands that begin and settle
 * trainings, the player's own and those of his downlines. A coroutine for each fetched part asks
 * the server, writes the answer into the cache and returns whether it did. Pushes patch the cache
 * at most and then lead to a fetch, so the server's record has the last word. A command checks
 * what is cached, asks until the outcome is known, patches the cache, publishes a fact and brings
 * the dependent data up to date. Beginnings are keyed by relation id, with "0" for the player
 * himself, and settlements by training id.
 */
#include "MainGame/Training/TrainingDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Countdown.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Time.h"

namespace MainGame {
namespace {

// SelfFailure is both the failure text of the fetch and the toast of LookAtSelf, so the player
// reads the same words either way.
constexpr std::string_view NoHub = "创建 API Hub 失败: ", SelfFailure = "获取培训状态失败，请稍后重试";

// The cache has just been patched: what was on its way is older than that, and the rest of the record is wanted.
void FetchAnew(AuthorityFetch& fetch) {
    // The order counts: superseding after the start would also hit the new fetch.
    fetch.Supersede();
    fetch.StartFetch();
}

// The server's id wins if it is positive, otherwise the caller's is taken, with negatives raised
// to 0. "12" with fallback 7 gives 12, "0" with 7 gives 7, "0" with -1 gives 0. The caller must
// treat 0 as no relation.
int32_t ParseRelationId(std::string_view responseRelationId, int32_t fallback) {
    const int32_t told = ParseInt(responseRelationId).value_or(0);
    return told > 0 ? told : std::max(0, fallback);
}

}  // namespace

TrainingDataService& TrainingDataService::Current() {
    return Application::Current().Service<TrainingDataService>();
}

// Binds each fetch to its part of the cache and to the coroutine that fills it. Only self gets a
// further callback, TestExpiry, because only the player's own training is asked for again when its
// time is up.
TrainingDataService::TrainingDataService()
    : DataService("TrainingDataService"),
      self(
          *this, cache.self, {.failureText = SelfFailure}, [this] { return FetchSelf(); }, [this] { TestExpiry(); }),
      friends(*this, cache.friends, {.failureText = "获取培训数据失败"}, [this] { return FetchFriendSlots(); }),
      topics(*this, cache.catalog, {.failureText = "视频列表加载失败"}, [this] { return FetchTopics(); }),
      progress(*this, cache.progress, {}, [this] { return FetchTrainingProgress(); }),
      library(*this, cache.library, {}, [this] { return FetchVideoLibrary(); }) {
    On(&TrainingDataService::OnFriendTrainingCompleted);
    // The invalidation names no training, so both the player's own and the downlines' are fetched
    // again.
    OnInvalidated(DomainId::Training, "培训域", "触发权威对账", [this] { RefreshSelf(), RefreshFriendSlots(); });
    On<FriendDCollisionFact>([](auto&) { StarPromotionService::Current().RefreshPromotionProgress(); });
    On(&TrainingDataService::OnFriendDowngraded);
    Log::Info("{}已订阅培训完成事实（WS 归一化入口）+ D 对碰事实（升星进度对账）", LogPrefix);
}

// Clear raises events, so the count of requeries is back at zero before a listener can react.
void TrainingDataService::Forget() {
    expiryRequeries = 0;
    cache.Clear();
}

// The patch shows the news at once and the fetch then confirms or corrects it. A downline's push
// without a relation id is passed over, since no slot could be found for it.
void TrainingDataService::OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact) {
    if (fact.trainingType == TrainingType::Own) {
        if (fact.pendingVideo == true) cache.SetSelfPendingVideo(true);
        RefreshSelf();
    } else if (fact.trainingType == TrainingType::Downline && fact.relationId) {
        // Either sign is enough to keep the slot: the flag, or the phase "video". With the phase
        // "completed" and no flag the training is over, and the slot goes.
        if (fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video)
            cache.MarkFriendSlotVideoPending(*fact.relationId);
        else
            cache.RemoveFriendSlot(*fact.relationId);
        RefreshFriendSlots();
    }
}

// Who leaves the team leaves the classroom, and his book comes back.
void TrainingDataService::OnFriendDowngraded(const FriendDowngradedFact&) {
    // The fact's content is not used: the new list of slots shows who has left, so nothing is
    // patched here.
    RefreshFriendSlots();
    PublishFact(InventoryChangedFact());
    StarPromotionService::Current().NotifyPromotionChanged();
}

// ---- The player's own training

TaskOf<bool> TrainingDataService::FetchSelf() {
    // Returns true only if the cache took the answer. A phase that a running training cannot have
    // makes ReplaceSelfCurrent return false, and the fetch then counts as failed with the old
    // state kept.
    auto current = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetCurrentTraining(); });
    if (current) co_return cache.ReplaceSelfCurrent(std::move(current.data));  // without data: none runs
    Log::Warning("{}获取培训状态失败: {}", LogPrefix, current.errorMessage);
    // Seeds only while the server has not yet been heard, so that the profile cannot overwrite a
    // real answer. The fetch still returns false after seeding: a seed is a stopgap and does not
    // make the part loaded.
    if (!cache.SelfLoaded()) TrySeedSelfFromLocal();
    co_return false;
}

// The caller gets the answer at once, while LookAtSelf waits for the same answer on its own and
// sends no second request.
Answer<bool> TrainingDataService::RefreshSelfAtATap() {
    const Answer<bool> fetched = RefreshSelf();
    looks.Run(LookAtSelf(fetched));
    return fetched;
}

CommandTask<NoData> TrainingDataService::LookAtSelf(Answer<bool> fetched) {
    if (!co_await fetched && cache.SelfLoaded()) Toast(SelfFailure);  // without a cache he has read it
    co_return RequestResult<NoData>();
}

// Until the server answers, the profile may know of a training.
void TrainingDataService::TrySeedSelfFromLocal() {
    const UserData* profile = UserDataService::Current().Profile();
    if (!profile || profile->TrainingStatus != TrainingPhaseName::Training) return;
    const std::optional<int64_t> finishAt = ParseInstant(profile->TrainingFinishTime, TimeZone::Utc);
    if (!finishAt) return;
    const int32_t remaining = SecondsOfServerUntil(*finishAt);
    // With 0 or fewer seconds left the profile cannot tell whether the training waits for its
    // video or has been settled, so the phase stays Unknown.
    if (remaining < 1) return Log::Info("{}本地培训记录已过期，不播种（保持 Unknown 待权威确认）", LogPrefix);
    if (cache.SelfPhase() != SelfTrainingPhase::Unknown) return;  // a selection has told more
    cache.SeedSelfFromLocal(remaining, profile->TrainingFinishTime);
    Log::Info("{}current 不可用，降级本地播种 Training 态: remain={}s", LogPrefix, remaining);
}

// The server may need a moment to turn a training whose time is up into one that waits for its video.
void TrainingDataService::TestExpiry() {
    // The phase is tested first because the record is read without a check: in the phase Training
    // there has to be one. Another phase, or time left, ends the series, and the next expiry has
    // all its requeries again.
    if (cache.SelfPhase() != SelfTrainingPhase::Training || cache.SelfCurrent()->remainingSeconds >= 1) {
        expiryRequeries = 0;
        return;
    }
    // With a limit of 3, the first three expired answers each schedule a requery, and the fourth
    // is only logged. The phase stays Training.
    if (expiryRequeries >= MaxExpiryRequeries)
        return Log::Warning("{}到期重查已达上限，保持 Training 态等待 WS 推送/重进", LogPrefix);
    // The count is raised inside this call's arguments. Without the line, or with the increment
    // taken out of it, the limit would never be reached.
    Log::Info("{}培训已到期（training+0，第 {}/{} 次重查），{}s 后重查", LogPrefix, ++expiryRequeries,
              MaxExpiryRequeries, ExpiryRequeryDelaySeconds);
    ScheduleRequery();
}

// Does not count: TestExpiry does that once an answer still shows the training as expired. After
// the limit a call here does nothing.
void TrainingDataService::NotifySelfExpired() {
    if (expiryRequeries < MaxExpiryRequeries) ScheduleRequery();
}

void TrainingDataService::ScheduleRequery() {
    // One wait at a time: a request that comes while another is pending is dropped, so an expiry
    // reported from several places leads to one fetch.
    if (!requery.Running()) requery = Start(DelayedSelfRequery());
}

// Closes the loop: the answer to this fetch is judged by TestExpiry, which may schedule the next
// wait.
Task TrainingDataService::DelayedSelfRequery() {
    co_await Seconds(ExpiryRequeryDelaySeconds, Clock::Real);
    self.StartFetch();
}

Command<TrainingSelectResult> TrainingDataService::SelectVideo(int32_t topicId, int32_t videoId,
                                                               const std::string& trainItemCode) {
    // Must be asked before Run, since afterwards the key is busy with this very selection.
    if (beginnings.IsBusy("0")) Log::Warning("{}select 请求在途，忽略重复触发（双击防重）", LogPrefix);
    // The key "0" stands for the player himself. TrainFriend uses relation ids as keys in the same
    // set, so his own training and a downline's can begin side by side.
    const auto selection = beginnings.Run(SendSelect(topicId, videoId, trainItemCode), "0");
    Tell(selection, {.done = "培训开始"});
    return selection;
}

CommandTask<TrainingSelectResult> TrainingDataService::SendSelect(int32_t topicId, int32_t videoId,
                                                                  std::string itemCode) {
    // A cached training, even a seeded one, is enough to refuse. Without one the part has to be
    // loaded first, because an empty record could otherwise mean "not yet known" just as well as
    // "none".
    if (!cache.SelfCurrent() && !co_await self.EnsureLoaded()) co_return NotSent("网络未就绪");
    const std::optional<TrainingCurrentModel>& begun = cache.SelfCurrent();
    if (begun) co_return NotSent("当前自我培训未完成，请先完成（看视频）");
    // The caller's code goes before the catalog's. It is not sent to the server; it only travels
    // in the published fact.
    if (const auto* video = TrainVideoCatalogService::Current().TryGetVideo(videoId); video && itemCode.empty())
        itemCode = video->trainItemCode;
    // No training was cached before the request, so one that turns up in a refetch after a lost
    // answer proves that the selection went through.
    auto selected =
        co_await AskUntilKnown(NoHub, [=](auto& hub) { return hub.friends.TrainingSelect(topicId, videoId); },
                               {.twice = Twice::IsRefused,
                                .refetch = [this] { return ReconcileBelongingsAnd(self); },
                                .hasHappened = [&] { return begun.has_value(); }});
    if (!selected) {
        if (selected.errorMessage.empty()) selected.errorMessage = GetText("培训请求失败");
        Log::Warning("{}选择视频失败: {}", LogPrefix, selected.errorMessage);
        co_return selected;
    }
    // Success without data comes after a lost answer. The refetch has then already put the
    // training into the cache, so no patch is needed and the result is put together from that
    // record. The remaining quantity was never told, which -1 marks.
    if (selected.data)
        cache.ApplySelectResult(*selected.data);
    else
        selected.data = {.trainingId = begun ? begun->trainingId : 0,
                         .topicId = topicId,
                         .videoId = videoId,
                         .finishAt = begun ? begun->finishAt : "",
                         .remainQuantity = -1};
    const TrainingSelectResult& result = *selected.data;
    // The new training starts with its full number of requeries, whatever the last one used up.
    expiryRequeries = 0;
    // A quantity of 0 is published as 0, none left, while -1 becomes an empty optional, so
    // listeners do not mistake "not told" for a number.
    PublishFact(TrainingSelectedFact{
        .topicId = result.topicId,
        .videoId = result.videoId,
        .trainingId = result.trainingId,
        .itemCode = itemCode,
        .remainQuantity = result.remainQuantity >= 0 ? std::optional(result.remainQuantity) : std::nullopt,
        .trainingStatus = TrainingPhaseName::Training,
        .trainingFinishTime = result.finishAt});
    FetchAnew(self);
    co_return selected;
}

// ---- The downlines' trainings

TaskOf<bool> TrainingDataService::FetchFriendSlots() {
    auto slots = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingActive(); });
    // Here data is required, as the next line reads it without a check. FetchSelf differs: there
    // an answer without data is a valid one.
    if (!Received(slots, "获取培训中列表失败: ")) co_return false;
    cache.ReplaceFriendSlots(std::move(*slots.data));
    co_return true;
}

// Keyed by relation id: several downlines can begin at once, but not the same one twice. The id
// should be positive, as "0" is the key of the player's own selection.
Command<FriendTrainResult> TrainingDataService::TrainFriend(int32_t relationId, const std::string& itemCode,
                                                            int32_t topicId, int32_t videoId) {
    const auto beginning =
        beginnings.Run(SendTrain(relationId, itemCode, topicId, videoId), std::to_string(relationId));
    Tell(beginning, {.done = "培训开始"});
    return beginning;
}

CommandTask<FriendTrainResult> TrainingDataService::SendTrain(int32_t relationId, std::string itemCode, int32_t topicId,
                                                              int32_t videoId) {
    // The slots must be known before "before" is read. Otherwise an older training, found only by
    // the refetch, would look like the one just begun.
    if (!co_await friends.EnsureLoaded()) co_return NotSent("网络未就绪");
    // Reads the cache anew at each call and gives 0 for a downline without a slot.
    const auto presentTraining = [=, this] {
        const FriendTrainingActiveModel* slot = cache.TryGetFriendSlot(std::to_string(relationId));
        return slot ? slot->trainingId : 0;
    };
    // Tells the new training from one that was there already. If this is 41 and the answer is
    // lost, a refetch that shows 41 or no slot means not begun, and 57 means begun.
    const int32_t before = presentTraining();
    auto started = co_await AskUntilKnown(
        NoHub, [=](auto& hub) { return hub.friends.TrainFriend(relationId, itemCode, topicId, videoId); },
        {.twice = Twice::IsRefused,
         .refetch = [this] { return ReconcileBelongingsAnd(friends); },
         .hasHappened = [=] { return presentTraining() != 0 && presentTraining() != before; }});
    if (!started) {
        if (started.errorMessage.empty()) started.errorMessage = GetText("培训请求失败");
        Log::Warning("{}朋友培训请求失败: {}", LogPrefix, started.errorMessage);
        co_return started;
    }
    // Without data the refetch has already brought the slot, so only the result is filled in, with
    // the training id taken from the cache.
    if (started.data)
        cache.UpsertFriendSlot(relationId, *started.data);
    else
        started.data = {.trainingId = presentTraining(), .topicId = topicId, .videoId = videoId};
    // A training uses up an item, so the bag has to be told even when the answer itself was lost.
    PublishFact(InventoryChangedFact{});
    FetchAnew(friends);
    co_return started;
}

// ---- Settling either

// The film has been watched, so this goes on until the server has said yes or no. It settles a training once and then
// no longer knows it: one that is gone after a lost answer has been settled, and then the success is without gains.
template <class Request>
std::invoke_result_t<Request, const GameServerApiHub&> TrainingDataService::Settle(Settlement settlement,
                                                                                   Request request) {
    // Each attempt passes through Try, which counts failures, and LookAfter checks between
    // attempts whether the training is still open. The lambdas may hold the settlement by
    // reference because it is a parameter by value and lives as long as this coroutine. Success
    // can come without data, which callers must fill in.
    auto marked = co_await AskUntilKnown(NoHub, [&](auto& hub) { return Try(settlement, request(hub)); },
                                         {.twice = Twice::IsRefused,
                                          .refetch = [&] { return LookAfter(settlement); },
                                          .hasHappened = [&] { return !settlement.isOpen(); },
                                          .mustArrive = true});
    if (marked) co_return marked;
    Log::Warning("{}{}", LogPrefix, settlement.giveUpLine);
    // A refusal may mean that the cached training is out of date, so the server's state is
    // fetched.
    settlement.fetch.RefreshFromServer();
    co_return marked;
}

template <class Result>
CommandTask<Result> TrainingDataService::Try(Settlement& settlement, ServerTask<Result> request) {
    auto marked = co_await std::move(request);
    // Only failures are counted, and the count goes on past the limit while the log stops there:
    // with a limit of 3, the fourth failure is silent. The limit thus ends the messages, not the
    // attempts.
    if (!marked && ++settlement.tries <= MarkRetryCount)
        Log::Warning("{}{}标记视频已看失败（第 {}/{} 次）: {}", LogPrefix, settlement.whose, settlement.tries,
                     MarkRetryCount, marked.errorMessage);
    co_return marked;
}

// Whether the training is still there. The player hears that the first tries have failed; then it goes on quietly.
TaskOf<bool> TrainingDataService::LookAfter(Settlement& settlement) {
    // Returns whether the server's state could be seen. Only then does isOpen say anything about
    // the outcome, because a failed fetch leaves the old cache in place.
    const bool isKnown = co_await settlement.fetch.Reconcile();
    // No message and no pause if the training is gone, since nothing is left to retry, or once the
    // tries reach the limit. With a limit of 3, the player is told after the first and second
    // failure.
    if ((isKnown && !settlement.isOpen()) || settlement.tries >= MarkRetryCount) co_return isKnown;
    // The number of the last announced try is kept in the settlement, so coming back without a new
    // failure does not repeat the toast.
    if (Changes(settlement.told, settlement.tries))  // it also comes back when it could not see the training
        ToastInTurn(
            Fill(GetText("标记视频已看失败，{{seconds}} 秒后重试（{{attempt}}/{{total}}）"),
                 {{"seconds", MarkRetryDelaySeconds}, {"attempt", settlement.tries}, {"total", MarkRetryCount}}));
    if (isKnown) co_await Seconds(MarkRetryDelaySeconds, Clock::Real);
    co_return isKnown;
}

std::optional<StatGains> TrainingDataService::MapSettledGains(const SettledGains& gains) {
    // No known key at all means that the gains were not told, which is different from gains of
    // zero. If one is there, the others count as 0: an iq of 2.7 alone gives 2, 0, 0.
    if (!gains.contains("iq") && !gains.contains("eq") && !gains.contains("aq")) return std::nullopt;
    const auto whole = [&](std::string_view key) {
        const auto found = gains.find(key);
        // Clamped before the cast, because converting a float beyond the range of int32_t is
        // undefined. The fraction is cut off towards zero.
        return found == gains.end() ? 0 : static_cast<int32_t>(std::clamp(found->second, -1e9f, 1e9f));
    };
    return StatGains{whole("iq"), whole("eq"), whole("aq")};
}

template <class Result>
Command<Result> TrainingDataService::RunSettlement(int32_t trainingId, CommandTask<Result> settlement) {
    // Own and downline settlements share this set, keyed by training id, so one check of
    // IsSettling serves both.
    const Command<Result> marking = settlements.Run(std::move(settlement), std::to_string(trainingId));
    Tell(marking, {.refused = "标记视频已看失败，请稍后重试"});
    return marking;
}

bool TrainingDataService::IsSettlingOwn() const {
    return cache.SelfCurrent() && IsSettling(cache.SelfCurrent()->trainingId);
}

Command<MarkVideoWatchedResult> TrainingDataService::MarkVideoWatched(int32_t trainingId) {
    // Asked before RunSettlement, which makes the id busy. The line only logs; the repeated call
    // still goes on to Run under the same key.
    if (IsSettling(trainingId))
        Log::Warning("{0}结算命令在途（trainingId={1}），丢弃重复调用 trainingId={1}", LogPrefix, trainingId);
    return RunSettlement(trainingId, SettleOwn(trainingId));
}

CommandTask<MarkVideoWatchedResult> TrainingDataService::SettleOwn(int32_t trainingId) {
    // Compares ids and not just presence: if another training has begun meanwhile, this one is no
    // longer open and counts as settled.
    const auto isOpen = [=, this] { return cache.SelfCurrent() && cache.SelfCurrent()->trainingId == trainingId; };
    auto marked = co_await Settle(
        {.fetch = self, .isOpen = isOpen, .giveUpLine = "标记视频已看失败已达上限，保持待看视频态待重进续接"},
        [=](const GameServerApiHub& hub) { return hub.friends.MarkVideoWatched(trainingId); });
    if (!marked) co_return marked;

    // Noted before the gap is filled, because afterwards a default stage count could not be told
    // from one the server sent. Without an answer the fact carries no count.
    const bool wasTold = marked.data.has_value();
    if (!wasTold) marked.data = {.trainingId = trainingId, .videoWatched = true, .rewardGranted = true};
    const MarkVideoWatchedResult& result = *marked.data;
    Log::Info(Format("{0}培训结算完成 trainingId={1}, rewardGranted={2}", LogPrefix, result.trainingId,
                     result.rewardGranted));
    // Before the patch, so that an answer still on its way cannot bring the settled training back.
    // Unlike FetchAnew, this starts no new fetch.
    self.Supersede();
    cache.ApplySettled(result);
    PublishFact(
        TrainingSettledFact{.trainingId = result.trainingId,
                            .videoWatched = result.videoWatched,
                            .trainingStatus = TrainingPhaseName::Completed,
                            .gains = MapSettledGains(result.statGains),
                            .trainingStageCount = wasTold ? std::optional(result.trainingStageCount) : std::nullopt});
    UserProfileRefresher::Refresh();  // gains are added up: a lost or a repeated answer leaves the sum wrong
    // The settlement changes what counts as watched and as trained, and neither is patched
    // locally, so both are fetched even if they were not loaded yet.
    RefreshVideoLibrary();
    RefreshTrainingProgress();
    StarPromotionService::Current().NotifyPromotionChanged();
    co_return marked;
}

Command<FriendTrainingMarkVideoWatchedResult> TrainingDataService::MarkFriendVideoWatched(int32_t trainingId,
                                                                                          int32_t relationId,
                                                                                          int32_t topicId,
                                                                                          int32_t videoId) {
    if (IsSettling(trainingId))
        Log::Warning("{0}好友培训结算命令在途（trainingId={1}），丢弃重复调用 trainingId={1}", LogPrefix, trainingId);
    return RunSettlement(trainingId, SettleFriend(trainingId, relationId, topicId, videoId));
}

CommandTask<FriendTrainingMarkVideoWatchedResult> TrainingDataService::SettleFriend(int32_t trainingId,
                                                                                    int32_t relationId, int32_t topicId,
                                                                                    int32_t videoId) {
    // Looks for the training and not the relation: the same downline may already have a new
    // training in his slot.
    const auto isOpen = [=, this] {
        return FirstWith(cache.FriendSlots(), &FriendTrainingActiveModel::trainingId, trainingId) != nullptr;
    };
    auto marked = co_await Settle({.fetch = friends,
                                   .isOpen = isOpen,
                                   .whose = "好友培训",
                                   .giveUpLine = "好友培训标记视频已看失败已达上限，保持待看态待重进续接"},
                                  [=](const GameServerApiHub& hub) {
                                      return hub.friends.FriendTrainingMarkVideoWatched(trainingId, topicId, videoId);
                                  });
    if (!marked) co_return marked;

    if (!marked.data) marked.data = {.trainingId = trainingId, .videoWatched = true, .rewardGranted = true};
    const FriendTrainingMarkVideoWatchedResult& result = *marked.data;
    Log::Info(Format("{0}好友培训结算完成 trainingId={1}, relationId={2}, rewardGranted={3}", LogPrefix,
                     result.trainingId, result.relationId, result.rewardGranted));
    // The slot is removed by relation id if the answer or the caller gives a positive one,
    // otherwise by training id, so a missing relation does not leave the settled slot on show.
    if (const int32_t relation = ParseRelationId(result.relationId, relationId); relation >= 1)
        cache.RemoveFriendSlot(relation);
    else
        cache.RemoveFriendSlotByTrainingId(trainingId);
    FetchAnew(friends);
    FriendDataService::Current().NotifyMutation();  // the push that tells the gains may be lost
    // The video now counts as watched.
    if (cache.VideoLibraryLoaded()) RefreshVideoLibrary();
    // Parts that are not loaded are left alone: their first fetch will include this training
    // anyway.
    if (cache.SelfProgressLoaded()) RefreshTrainingProgress();
    if (ArchivesDataCache::Current().IsLoaded()) ArchivesDataService::Current().NotifyMutation();
    StarPromotionService::Current().NotifyPromotionChanged();
    co_return marked;
}

// ---- Topics and videos

TaskOf<bool> TrainingDataService::FetchTopics() {
    auto all = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingTopics(); });
    if (!Received(all, "获取主题列表失败: ")) co_return false;
    cache.ReplaceTopics(std::move(*all.data));
    co_return true;
}

// Each topic has its own state and fetch, so topics load independently. Updates are passed on as
// CatalogChanged, and listeners to the catalog need not know about the single topics.
TrainingDataService::TopicVideos::TopicVideos(TrainingDataService& service, int32_t topicId)
    : fetch(service, state, {}, [&service, topicId] { return service.FetchTopicVideos(topicId); }) {
    state.CacheUpdated.Add({&service, [&service] { service.cache.CatalogChanged(); }});
}

Answer<bool> TrainingDataService::RefreshTopicVideos(int32_t topicId) {
    // No topic has such an id here: the answer is false at once, without a request or an entry in
    // the map.
    if (topicId <= 0) return Answer<bool>::Ready(false);
    // The entry is built in place on the first call and reused later, so repeated refreshes of a
    // topic go through one and the same fetch.
    return topicVideos.try_emplace(topicId, *this, topicId).first->second.fetch.StartFetch();
}

TaskOf<bool> TrainingDataService::FetchTopicVideos(int32_t topicId) {
    auto videos = co_await Ask(NoHub, [=](auto& hub) { return hub.friends.GetTrainingTopicVideos(topicId); });
    if (!Received(videos, "获取主题视频失败: ")) {
        // The player gets this toast only when the connection is the trouble, not for other
        // failures.
        if (!ConnectionTrouble().empty()) Toast("网络未就绪");
        co_return false;
    }
    // Has to come before the list is moved into the cache. The result is ignored on purpose of the
    // flow: a disagreement is logged, and the server's list is stored all the same.
    cache.VerifyTopicVideoConsistency(topicId, *videos.data);
    cache.SetTopicVideos(topicId, std::move(*videos.data));
    co_return true;
}

std::optional<std::string> TrainingDataService::TryGetTopicTitle(int32_t topicId) {
    std::string title = TrainVideoCatalogService::Current().GetTopicTitle(topicId);
    return title.empty() ? std::nullopt : std::optional(std::move(title));
}

TaskOf<bool> TrainingDataService::FetchVideoLibrary() {
    // The answer is reduced to watched flags by video id, so the grouping into topics depends on
    // the catalog. Without it nothing is asked and the cached library stays as it was.
    const bool hasCatalog = co_await WaitForVideoCatalog();
    if (!hasCatalog) {
        Log::Error(
            "{}培训主题目录始终未就绪（TrainVideos.xml 的 TrainTopics / StoryTriggerData 节点），"
            "本次不写视频库缓存，请检查配置表与导出产物",
            LogPrefix);
        co_return false;
    }
    const auto videos = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingVideos(); });
    if (!Received(videos, "获取培训视频库失败: ")) co_return false;
    cache.ReplaceVideoLibrary(WatchedByVideoId(*videos.data));
    co_return true;
}

// ---- Trainings that count for the next star

TaskOf<bool> TrainingDataService::FetchTrainingProgress() {
    const auto trained = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingProgress(); });
    if (!Received(trained, "获取星级培训进度失败: ")) co_return false;
    cache.ReplaceSelfProgress(*trained.data);
    co_return true;
}

// For a record that the caller already holds, so no request is needed. ReplaceSelfProgress raises
// nothing by itself, so MarkApplied must follow, and only after the record is in place.
void TrainingDataService::TakeTrainingProgress(const TrainingProgressModel& trained) {
    cache.ReplaceSelfProgress(trained);
    progress.MarkApplied();
}

}  // namespace MainGame
