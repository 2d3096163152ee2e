#include "MainGame/Training/TrainingDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Countdown.h"
#include "MainGame/Core/Failures.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Time.h"

namespace MainGame {
namespace {

constexpr std::string_view NoHub = "创建 API Hub 失败: ";

// After an unknown outcome the command waits for this fetch, and for what the player owns.
CommandSlot::Rules ReconciledBy(AuthorityFetch& fetch) {
    return {.busyText = "", .reconcile = [&fetch] { return ReconcileBelongingsAnd(fetch); }};
}

// The server settles a training only once, so a settlement may be tried again while nothing else is known.
CommandSlot::Rules SettledBy(AuthorityFetch& fetch) {
    CommandSlot::Rules rules = ReconciledBy(fetch);
    rules.isRepeatable = true;
    return rules;
}

// The cache has just been patched: what was on its way is older than that, and the rest of the record is wanted.
void FetchAnew(AuthorityFetch& fetch) {
    fetch.Supersede();
    fetch.StartFetch();
}

std::optional<StatGains> MapSettledGains(const std::map<std::string, float, std::less<>>& gains) {
    if (!gains.contains("iq") && !gains.contains("eq") && !gains.contains("aq")) return std::nullopt;
    const auto whole = [&](std::string_view key) {
        const auto found = gains.find(key);
        return found == gains.end() ? 0 : static_cast<int32_t>(std::clamp(found->second, -1e9f, 1e9f));
    };
    return StatGains{whole("iq"), whole("eq"), whole("aq")};
}

int32_t ParseRelationId(std::string_view responseRelationId, int32_t fallback) {
    const int32_t told = ParseInt(responseRelationId).value_or(0);
    return told > 0 ? told : std::max(0, fallback);
}

}  // namespace

TrainingDataService& TrainingDataService::Current() {
    return Application::Current().Service<TrainingDataService>();
}

TrainingDataService::TrainingDataService()
    : DataService("TrainingDataService"),
      self(*this, cache.self, {}, std::bind_front(&TrainingDataService::FetchSelf, this), [this] { TestExpiry(); }),
      friends(*this, cache.friends, {}, [this] { return FetchFriendSlots(); }),
      topics(*this, cache.catalog, {}, [this] { return FetchTopics(); }),
      promotion(*this, cache.promotion, {}, [this] { return FetchPromotion(); }),
      progress(*this, cache.progress, {}, [this] { return FetchTrainingProgress(); }),
      library(*this, cache.library, {}, [this] { return FetchVideoLibrary(); }),
      selectSlot(*this, ReconciledBy(self)),
      markSlot(*this, SettledBy(self)),
      trainSlot(*this, ReconciledBy(friends)),
      friendMarkSlot(*this, SettledBy(friends)),
      quizSlot(*this, ReconciledBy(promotion)),
      promoteSlot(*this, ReconciledBy(promotion)) {
    On(&TrainingDataService::OnFriendTrainingCompleted);
    OnInvalidated(DomainId::Training, "培训域", "触发权威对账", [this] { RefreshSelf(), RefreshFriendSlots(); });
    On<FriendDCollisionFact>([this](auto&) { RefreshPromotionProgress(); });
    On<FriendDowngradedFact>([this](auto&) { NotifyPromotionChanged(); });
    Log::Info("{}已订阅培训完成事实（WS 归一化入口）+ D 对碰事实（升星进度对账）", LogPrefix);
}

void TrainingDataService::Forget() {
    expiryRequeries = 0;
    cache.Clear();
}

void TrainingDataService::OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact) {
    if (fact.trainingType == TrainingType::Own) {
        if (fact.pendingVideo == true) cache.SetSelfPendingVideo(true);
        RefreshSelf();
    } else if (fact.trainingType == TrainingType::Downline && fact.relationId) {
        if (fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video)
            cache.MarkFriendSlotVideoPending(*fact.relationId);
        else
            cache.RemoveFriendSlot(*fact.relationId);
        RefreshFriendSlots();
    }
}

// ---- The player's own training

TaskOf<bool> TrainingDataService::FetchSelf() {
    auto current = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetCurrentTraining(); });
    if (current) co_return cache.ReplaceSelfCurrent(std::move(current.data));  // without data: none runs
    Log::Warning("{}获取培训状态失败: {}", LogPrefix, current.errorMessage);
    if (cache.SelfLoaded()) co_return false;
    TrySeedSelfFromLocal();
    ToastFetchFailure(current, "获取培训状态失败，请稍后重试");
    co_return false;
}

// Until the server answers, the profile may know of a training.
void TrainingDataService::TrySeedSelfFromLocal() {
    const UserData* profile = UserDataService::Current().Profile();
    if (!profile || profile->TrainingStatus != TrainingPhaseName::Training) return;
    const std::optional<int64_t> finishAt = ParseInstant(profile->TrainingFinishTime, TimeZone::Utc);
    if (!finishAt) return;
    const int32_t remaining = SecondsUntil(finishAt);
    if (remaining < 1) return Log::Info("{}本地培训记录已过期，不播种（保持 Unknown 待权威确认）", LogPrefix);
    if (cache.SelfPhase() != SelfTrainingPhase::Unknown) return;  // a selection has told more
    cache.SeedSelfFromLocal(remaining, profile->TrainingFinishTime);
    Log::Info("{}current 不可用，降级本地播种 Training 态: remain={}s", LogPrefix, remaining);
}

// The server may need a moment to turn a training whose time is up into one that waits for its video.
void TrainingDataService::TestExpiry() {
    if (cache.SelfPhase() != SelfTrainingPhase::Training || cache.SelfCurrent()->remainingSeconds >= 1) {
        expiryRequeries = 0;
        return;
    }
    if (expiryRequeries >= MaxExpiryRequeries)
        return Log::Warning("{}到期重查已达上限，保持 Training 态等待 WS 推送/重进", LogPrefix);
    Log::Info("{}培训已到期（training+0，第 {}/{} 次重查），{}s 后重查", LogPrefix, ++expiryRequeries,
              MaxExpiryRequeries, ExpiryRequeryDelaySeconds);
    ScheduleRequery();
}

void TrainingDataService::NotifySelfExpired() {
    if (expiryRequeries < MaxExpiryRequeries) ScheduleRequery();
}

void TrainingDataService::ScheduleRequery() {
    if (!requery.Running()) requery = Start(DelayedSelfRequery());
}

Task TrainingDataService::DelayedSelfRequery() {
    co_await Seconds(ExpiryRequeryDelaySeconds, Clock::Real);
    self.StartFetch();
}

Command<TrainingSelectResult> TrainingDataService::SelectVideo(int32_t topicId, int32_t videoId,
                                                               const std::string& trainItemCode) {
    if (selectSlot.IsBusy()) Log::Warning("{}select 请求在途，忽略重复触发（双击防重）", LogPrefix);
    return selectSlot.Run(SendSelect(topicId, videoId, trainItemCode));
}

CommandTask<TrainingSelectResult> TrainingDataService::SendSelect(int32_t topicId, int32_t videoId,
                                                                  std::string itemCode) {
    if (cache.SelfCurrent()) co_return NotSent("当前自我培训未完成，请先完成（看视频）");
    if (const auto* video = TrainVideoCatalogService::Current().TryGetVideo(videoId); video && itemCode.empty())
        itemCode = video->trainItemCode;
    auto selected = co_await Ask(NoHub, [=](auto& hub) { return hub.friends.TrainingSelect(topicId, videoId); });
    if (!Delivered(selected, "培训请求失败")) {
        Log::Warning("{}选择视频失败: {}", LogPrefix, selected.errorMessage);
        co_return selected;
    }
    const TrainingSelectResult& result = *selected.data;
    cache.ApplySelectResult(result);
    expiryRequeries = 0;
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
    if (!Received(slots, "获取培训中列表失败: ")) {
        if (!cache.FriendLoaded()) ToastFetchFailure(slots, "获取培训数据失败");
        co_return false;
    }
    cache.ReplaceFriendSlots(std::move(*slots.data));
    co_return true;
}

Command<FriendTrainResult> TrainingDataService::TrainFriend(int32_t relationId, const std::string& itemCode,
                                                            int32_t topicId, int32_t videoId) {
    return trainSlot.Run(SendTrain(relationId, itemCode, topicId, videoId));
}

CommandTask<FriendTrainResult> TrainingDataService::SendTrain(int32_t relationId, std::string itemCode, int32_t topicId,
                                                              int32_t videoId) {
    auto started =
        co_await Ask(NoHub, [&](auto& hub) { return hub.friends.TrainFriend(relationId, itemCode, topicId, videoId); });
    if (!Delivered(started, "培训请求失败")) {
        Log::Warning("{}朋友培训请求失败: {}", LogPrefix, started.errorMessage);
        co_return started;
    }
    cache.UpsertFriendSlot(relationId, *started.data);
    PublishFact(InventoryChangedFact{});
    FetchAnew(friends);
    co_return started;
}

// ---- Settling either

// The server settles a training once and then no longer knows it. So after a failed attempt it is asked whether the
// training is still there: if not, only the answer was lost, and the outcome is a success without data.
template <class Result>
CommandTask<Result> TrainingDataService::Settle(Settlement<Result> settlement) {
    const bool wasOpen = settlement.isOpen();
    RequestResult<Result> marked;
    for (int attempt = 1; attempt <= MarkRetryCount; ++attempt) {
        marked = co_await Ask(NoHub, settlement.request);
        if (HadNoConnection(marked)) break;
        if (marked.data && marked.data->trainingId != 0 && marked.data->trainingId != settlement.trainingId)
            marked.data.reset();
        if (Delivered(marked, "")) co_return marked;
        Log::Warning("{}{}标记视频已看失败（第 {}/{} 次）: {}", LogPrefix, settlement.whose, attempt, MarkRetryCount,
                     marked.errorMessage);
        if (wasOpen) co_await settlement.fetch.Reconcile();
        if (wasOpen && !settlement.isOpen()) {
            marked.Succeed();
            co_return marked;
        }
        if (attempt == MarkRetryCount) break;
        Toast(Fill(GetText("标记视频已看失败，{{seconds}} 秒后重试（{{attempt}}/{{total}}）"),
                   {{"seconds", MarkRetryDelaySeconds}, {"attempt", attempt}, {"total", MarkRetryCount}}));
        co_await Seconds(MarkRetryDelaySeconds, Clock::Real);
    }
    Log::Warning("{}{}", LogPrefix, settlement.giveUpLine);
    Toast("标记视频已看失败，请稍后重试");
    marked.errorMessage = GetText("标记视频已看失败");
    co_return marked;
}

Command<MarkVideoWatchedResult> TrainingDataService::MarkVideoWatched(int32_t trainingId) {
    if (markSlot.IsBusy())
        Log::Warning("{}结算命令在途（trainingId={}），丢弃重复调用 trainingId={}", LogPrefix, markInFlightTrainingId,
                     trainingId);
    return markSlot.Run(SettleOwn(trainingId));
}

CommandTask<MarkVideoWatchedResult> TrainingDataService::SettleOwn(int32_t trainingId) {
    markInFlightTrainingId = trainingId;
    const Settlement<MarkVideoWatchedResult> settlement{
        .trainingId = trainingId,
        .request = [=](auto& hub) { return hub.friends.MarkVideoWatched(trainingId); },
        .fetch = self,
        .isOpen = [=, this] { return cache.SelfCurrent() && cache.SelfCurrent()->trainingId == trainingId; },
        .giveUpLine = "标记视频已看失败已达上限，保持待看视频态待重进续接"};
    auto marked = co_await Settle(settlement);
    if (!marked) co_return marked;

    const bool wasTold = marked.data.has_value();
    if (!wasTold) marked.data = {.trainingId = trainingId, .videoWatched = true, .rewardGranted = true};
    const MarkVideoWatchedResult& result = *marked.data;
    Log::Info(Format("{0}培训结算完成 trainingId={1}, rewardGranted={2}", LogPrefix, result.trainingId,
                     result.rewardGranted));
    self.Supersede();
    cache.ApplySettled(result);
    PublishFact(
        TrainingSettledFact{.trainingId = result.trainingId,
                            .videoWatched = result.videoWatched,
                            .trainingStatus = TrainingPhaseName::Completed,
                            .gains = MapSettledGains(result.statGains),
                            .trainingStageCount = wasTold ? std::optional(result.trainingStageCount) : std::nullopt});
    UserProfileRefresher::Refresh();  // gains are added up: a lost or a repeated answer leaves the sum wrong
    RefreshVideoLibrary();
    RefreshTrainingProgress();
    NotifyPromotionChanged();
    co_return marked;
}

Command<FriendTrainingMarkVideoWatchedResult> TrainingDataService::MarkFriendVideoWatched(int32_t trainingId,
                                                                                          int32_t relationId,
                                                                                          int32_t topicId,
                                                                                          int32_t videoId) {
    if (friendMarkSlot.IsBusy())
        Log::Warning("{}好友培训结算命令在途（trainingId={}），丢弃重复调用 trainingId={}", LogPrefix,
                     friendMarkInFlightTrainingId, trainingId);
    return friendMarkSlot.Run(SettleFriend(trainingId, relationId, topicId, videoId));
}

CommandTask<FriendTrainingMarkVideoWatchedResult> TrainingDataService::SettleFriend(int32_t trainingId,
                                                                                    int32_t relationId, int32_t topicId,
                                                                                    int32_t videoId) {
    friendMarkInFlightTrainingId = trainingId;
    const Settlement<FriendTrainingMarkVideoWatchedResult> settlement{
        .trainingId = trainingId,
        .request = [=](auto& hub) { return hub.friends.FriendTrainingMarkVideoWatched(trainingId, topicId, videoId); },
        .fetch = friends,
        .isOpen = [=,
                   this] { return FirstWith(cache.FriendSlots(), &FriendTrainingActiveModel::trainingId, trainingId); },
        .whose = "好友培训",
        .giveUpLine = "好友培训标记视频已看失败已达上限，保持待看态待重进续接"};
    auto marked = co_await Settle(settlement);
    if (!marked) co_return marked;

    if (!marked.data) marked.data = {.trainingId = trainingId, .videoWatched = true, .rewardGranted = true};
    const FriendTrainingMarkVideoWatchedResult& result = *marked.data;
    Log::Info(Format("{0}好友培训结算完成 trainingId={1}, relationId={2}, rewardGranted={3}", LogPrefix,
                     result.trainingId, result.relationId, result.rewardGranted));
    if (const int32_t relation = ParseRelationId(result.relationId, relationId); relation >= 1)
        cache.RemoveFriendSlot(relation);
    else
        cache.RemoveFriendSlotByTrainingId(trainingId);
    FetchAnew(friends);
    FriendDataService::Current().NotifyMutation();  // the push that tells the gains may be lost
    // The video now counts as watched.
    if (cache.VideoLibraryLoaded()) RefreshVideoLibrary();
    if (cache.SelfProgressLoaded()) RefreshTrainingProgress();
    if (ArchivesDataCache::Current().IsLoaded()) ArchivesDataService::Current().NotifyMutation();
    NotifyPromotionChanged();
    co_return marked;
}

// ---- Topics and videos

TaskOf<bool> TrainingDataService::FetchTopics() {
    auto all = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingTopics(); });
    if (!Received(all, "获取主题列表失败: ")) {
        if (!cache.CatalogLoaded()) ToastFetchFailure(all, "视频列表加载失败");
        co_return false;
    }
    cache.ReplaceTopics(std::move(*all.data));
    co_return true;
}

TrainingDataService::TopicVideos::TopicVideos(TrainingDataService& service, int32_t topicId)
    : fetch(service, state, {}, [&service, topicId] { return service.FetchTopicVideos(topicId); }) {
    state.CacheUpdated.Add({&service, [&service] { service.cache.CatalogChanged(); }});
}

Answer<bool> TrainingDataService::RefreshTopicVideos(int32_t topicId) {
    if (topicId <= 0) return Answer<bool>::Ready(false);
    return topicVideos.try_emplace(topicId, *this, topicId).first->second.fetch.StartFetch();
}

TaskOf<bool> TrainingDataService::FetchTopicVideos(int32_t topicId) {
    auto videos = co_await Ask(NoHub, [=](auto& hub) { return hub.friends.GetTrainingTopicVideos(topicId); });
    if (!Received(videos, "获取主题视频失败: ")) {
        ToastFetchFailure(videos, "");
        co_return false;
    }
    cache.VerifyTopicVideoConsistency(topicId, *videos.data);
    cache.SetTopicVideos(topicId, std::move(*videos.data));
    co_return true;
}

std::optional<std::string> TrainingDataService::TryGetTopicTitle(int32_t topicId) {
    std::string title = TrainVideoCatalogService::Current().GetTopicTitle(topicId);
    return title.empty() ? std::nullopt : std::optional(std::move(title));
}

TaskOf<bool> TrainingDataService::FetchVideoLibrary() {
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

// ---- The next star

TaskOf<bool> TrainingDataService::FetchTrainingProgress() {
    const auto trained = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingProgress(); });
    if (!Received(trained, "获取星级培训进度失败: ")) co_return false;
    cache.ReplaceSelfProgress(*trained.data);
    co_return true;
}

TaskOf<bool> TrainingDataService::FetchPromotion() {
    auto conditions = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetStarPromotionProgress(); });
    if (!Received(conditions, "获取升星条件进度失败: ")) {
        if (!cache.PromotionLoaded()) ToastFetchFailure(conditions, "获取晋升数据失败");
        co_return false;
    }
    const auto trained = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingProgress(); });
    if (Received(trained, "获取星级培训进度失败（主题名回退纯次数）: ")) {
        cache.ReplaceSelfProgress(*trained.data);
        progress.MarkApplied();
    }
    cache.ReplacePromotionProgress(std::move(*conditions.data));
    co_return true;
}

void TrainingDataService::NotifyPromotionChanged() {
    if (cache.PromotionLoaded() || promotion.IsBusy()) RefreshPromotionProgress();
}

Command<StarQuizModel> TrainingDataService::GetStarQuiz() {
    return Run(AskQuiz());
}

CommandTask<StarQuizModel> TrainingDataService::AskQuiz() {
    auto quiz = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetStarQuiz(); });
    if (!Delivered(quiz, "获取题目失败")) Log::Warning("{}升星答题取题失败: {}", LogPrefix, quiz.errorMessage);
    co_return quiz;
}

Answer<TrainingDataService::QuizOutcome> TrainingDataService::SubmitStarQuiz(int32_t starLevel,
                                                                             std::vector<StarQuizAnswer> answers) {
    if (quizSlot.IsBusy()) Log::Warning("{}答题提交命令在途，丢弃重复调用（双击防重）", LogPrefix);
    return quizSlot.Run(SendQuiz(starLevel, std::move(answers)));
}

TaskOf<TrainingDataService::QuizOutcome> TrainingDataService::SendQuiz(int32_t starLevel,
                                                                       std::vector<StarQuizAnswer> answers) {
    auto graded = co_await Ask(NoHub, [&](auto& hub) { return hub.friends.SubmitStarQuiz(starLevel, answers); });
    if (HadNoConnection(graded)) co_return graded;
    const StarQuizResultModel untold{.correctCount = -1, .totalCount = -1};
    const StarQuizResultModel result = graded.refusal.value_or(graded.data.value_or(untold));
    if (graded.refusal) {
        Log::Info("{}答题未全对: {}/{}, reason={}", LogPrefix, result.correctCount, result.totalCount, result.reason);
    } else if (!graded) {
        Log::Warning("{}答题提交失败: {}", LogPrefix, graded.errorMessage);
    } else if (result.quizPassed || result.promoted) {
        Log::Info("{}答题通过（已记录「已通过」，待手动晋升）: correct={}/{}", LogPrefix, result.correctCount,
                  result.totalCount);
        if (result.promoted) UserProfileRefresher::Refresh();
    } else {
        Log::Warning("{}答题未通过: correct={}/{}, reason={}", LogPrefix, result.correctCount, result.totalCount,
                     result.reason);
        graded.Fail(ServerErrorCode::Failure, "", Fate::Refused);
        graded.refusal = result;
    }
    RefreshPromotionProgress();
    co_return graded;
}

Command<StarPromoteResultModel> TrainingDataService::SubmitPromotion() {
    if (promoteSlot.IsBusy()) Log::Warning("{}晋升命令在途，丢弃重复调用", LogPrefix);
    return promoteSlot.Run(SendPromotion());
}

CommandTask<StarPromoteResultModel> TrainingDataService::SendPromotion() {
    auto promoted = co_await Ask(NoHub, [](auto& hub) { return hub.friends.PromoteStar(); });
    if (HadNoConnection(promoted)) co_return promoted;
    RefreshPromotionProgress();
    const StarPromoteResultModel result = promoted.data.value_or(StarPromoteResultModel());
    const std::string why = promoted ? result.reason : promoted.errorMessage;
    if (!Delivered(promoted, result.promoted, "晋升失败，请稍后重试")) {
        Log::Warning("{}晋升请求失败: {}", LogPrefix, why.empty() ? "未知原因" : why);
        co_return promoted;
    }
    Log::Info("{}晋升成功 {} 星 -> {} 星", LogPrefix, result.fromStar, result.toStar);
    UserProfileRefresher::Refresh();
    co_return promoted;
}

}  // namespace MainGame
