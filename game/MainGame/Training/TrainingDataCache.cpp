/*
 * Holds what the client knows of trainings: the player's own, one slot for each downline, and
 * which videos have been watched. Times left are counted down from a local deadline that is set
 * when a training is stored, so no request is needed to show them. Most changes announce
 * themselves, but ReplaceSelfCurrent, ReplaceFriendSlots, SetTopicVideos and ReplaceVideoLibrary
 * only write, and their caller has to see to the signal. The player's phase and his current
 * training are always changed together, and the getters rely on that.
 */
#include "MainGame/Training/TrainingDataCache.h"

#include <fmt/format.h>

#include "MainGame/Archive/ArchivesDataCache.h"
#include "MainGame/Core/Countdown.h"
#include "MainGame/Core/FirstWith.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Time.h"

namespace MainGame {

TrainingDataCache& TrainingDataCache::Current() {
    return Application::Current().Service<TrainingDataCache>();
}

// Fractions of a second are dropped, so 90,500 ms give 90. Only the upper end is capped, to fit
// the return type; a moment that has passed can give a negative number.
int32_t SecondsOfServerUntil(int64_t utcMilliseconds) {
    const int64_t left = ServerClock::Current().MillisecondsUntil(utcMilliseconds) / 1000;
    return static_cast<int32_t>(std::min<int64_t>(left, INT32_MAX));
}

void TrainingDataCache::Clear() {
    data = {};
    const auto parts = {&self, &friends, &catalog, &promotion, &progress, &library};
    // All parts are emptied before the first is announced. In a single loop a listener of one part
    // could still read old data from another.
    for (DataCache* part : parts) part->ClearSilently();
    for (DataCache* part : parts) part->NotifyChanged();
}

// ---- The player's own training

int32_t TrainingDataCache::GetSelfRemainingSeconds() const {
    // The phase must be tested first: selfCurrent is certain to be there only while a training
    // runs or its video is pending.
    if (data.selfPhase != SelfTrainingPhase::Training) return 0;
    return SecondsUntil(data.selfCurrent->localDeadlineUtc, data.selfCurrent->remainingSeconds);
}

bool TrainingDataCache::SelfVideoReminderPending() const {
    // Either is enough: the mark can be set before the cache has been told of the new phase.
    return data.selfPendingVideo || data.selfPhase == SelfTrainingPhase::VideoPending;
}

// Sets the phase whatever the model says, and the deadline from the seconds left now. It sends no
// signal; that is left to the callers.
void TrainingDataCache::BeginSelf(TrainingCurrentModel training) {
    training.phase = TrainingPhaseName::Training;
    training.localDeadlineUtc = DeadlineIn(training.remainingSeconds);
    data.selfPhase = SelfTrainingPhase::Training;
    data.selfCurrent = std::move(training);
}

// Takes over the server's answer: "training" starts the countdown, the video phase makes the video
// pending, and no training at all means idle. With any other phase it returns false and leaves
// everything as it was, the pending mark included.
bool TrainingDataCache::ReplaceSelfCurrent(std::optional<TrainingCurrentModel> current) {
    if (current && current->phase == TrainingPhaseName::Training) {
        BeginSelf(std::move(*current));
    } else if (!current || current->phase == TrainingPhaseName::Video) {
        // The phase has to be chosen before the next line moves the model away.
        data.selfPhase = current ? SelfTrainingPhase::VideoPending : SelfTrainingPhase::Idle;
        data.selfCurrent = std::move(current);
    } else {
        Log::Warning("[TrainingDataCache] current 返回异常阶段 '{}'（服务端不应返回，请后端排查），保持 {}",
                     current->phase, EnumName(data.selfPhase));
        return false;
    }
    // The answer just stored says itself whether a video is due, so the separate mark is no longer
    // needed.
    data.selfPendingVideo = false;
    return true;
}

// Stands in with a training known only by its end, so trainingId keeps its default until the
// server has answered.
void TrainingDataCache::SeedSelfFromLocal(int32_t remainingSeconds, const std::string& finishAt) {
    BeginSelf({.finishAt = finishAt, .remainingSeconds = remainingSeconds});
    SelfStateChanged();
}

void TrainingDataCache::ApplySelectResult(const TrainingSelectResult& result) {
    // The duration is preferred. Only if it is below 1 and finishAt can be read are the seconds
    // worked out from the server's clock.
    int32_t seconds = result.durationSeconds;
    if (const auto finishAt = ParseInstant(result.finishAt, TimeZone::Utc); seconds < 1 && finishAt)
        seconds = SecondsOfServerUntil(*finishAt);
    BeginSelf({.trainingId = result.trainingId, .finishAt = result.finishAt, .remainingSeconds = seconds});
    // Without this, settling a training with the same id again would be taken for a repeat and not
    // announced.
    data.lastSettledResult.reset();
    data.selfPendingVideo = false;
    SelfStateChanged();
}

// Ends the training in any case, but announces a settlement only if it has an id and is not the
// one announced last. So the same result may arrive twice, say by answer and by push, and
// SelfSettled fires once.
void TrainingDataCache::ApplySettled(const MarkVideoWatchedResult& result) {
    data.selfPhase = SelfTrainingPhase::Idle;
    data.selfCurrent.reset();
    data.selfPendingVideo = false;
    // Listeners are called here before the new result is stored, so during this signal
    // lastSettledResult is still the old one.
    SelfStateChanged();
    if (result.trainingId == 0 || result.trainingId == LastSettledTrainingId()) return;
    data.lastSettledResult = result;
    SelfSettled(result);
}

void TrainingDataCache::SetSelfPendingVideo(bool value) {
    if (Changes(data.selfPendingVideo, value)) SelfStateChanged();
}

void TrainingDataCache::ReplacePromotionProgress(StarPromotionProgressModel record) {
    data.promotionProgress = std::move(record);
    PromotionProgressChanged();
}

// ---- The downlines' trainings

const FriendTrainingActiveModel* TrainingDataCache::TryGetFriendSlot(std::string_view relationId) const {
    // An empty id finds nothing, even if a slot should carry an empty one.
    return relationId.empty() ? nullptr
                              : FirstWith(data.friendSlots, &FriendTrainingActiveModel::relationId, relationId);
}

int32_t TrainingDataCache::GetFriendSlotRemainingSeconds(const FriendTrainingActiveModel* slot) {
    return slot ? SecondsUntil(slot->localDeadlineUtc, slot->remainSeconds) : 0;
}

bool TrainingDataCache::IsFriendSlotVideoPending(const FriendTrainingActiveModel* slot) {
    return slot && !slot->videoWatched && slot->phase == TrainingPhaseName::Video;
}

void TrainingDataCache::ReplaceFriendSlots(std::vector<FriendTrainingActiveModel> slots) {
    // The list may hold the player's own training as well, which is kept in selfCurrent and must
    // not show up as a downline's.
    std::erase_if(slots, [](const auto& slot) { return slot.trainingType == TrainingType::Own; });
    for (FriendTrainingActiveModel& slot : slots) {
        slot.localDeadlineUtc = DeadlineIn(slot.remainSeconds);
        slot.videoBindingKnown = true;
    }
    data.friendSlots = std::move(slots);
}

// Any old slot of the same downline goes first, so there is never a second one, and the new slot
// lands at the end of the list. Ids below 1 are ignored without a signal.
void TrainingDataCache::UpsertFriendSlot(int32_t relationId, const FriendTrainResult& result) {
    if (relationId < 1) return;
    const std::string id = std::to_string(relationId);
    std::erase_if(data.friendSlots, [&](const auto& slot) { return slot.relationId == id; });
    data.friendSlots.push_back({.relationId = id,
                                .trainingId = result.trainingId,
                                .trainingType = TrainingType::Downline,
                                .durationSeconds = result.durationSeconds,
                                .finishTime = result.finishAt,
                                .remainSeconds = result.durationSeconds,
                                .phase = TrainingPhaseName::Training,
                                .topicId = result.topicId,
                                .videoId = result.videoId,
                                .localDeadlineUtc = DeadlineIn(result.durationSeconds),
                                .videoBindingKnown = true});
    FriendSlotsChanged();
}

// The position is worked out from the pointer, so it must point into friendSlots itself and not to
// a copy. After the erase it no longer refers to this slot.
void TrainingDataCache::RemoveSlot(const FriendTrainingActiveModel* slot) {
    if (!slot) return;
    data.friendSlots.erase(data.friendSlots.begin() + (slot - data.friendSlots.data()));
    FriendSlotsChanged();
}

void TrainingDataCache::RemoveFriendSlot(int32_t relationId) {
    RemoveSlot(TryGetFriendSlot(std::to_string(relationId)));
}

void TrainingDataCache::RemoveFriendSlotByTrainingId(int32_t trainingId) {
    // An id below 1 would otherwise match a slot that has no training id yet.
    if (trainingId >= 1) RemoveSlot(FirstWith(data.friendSlots, &FriendTrainingActiveModel::trainingId, trainingId));
}

void TrainingDataCache::MarkFriendSlotVideoPending(int32_t relationId) {
    auto* slot = FirstWith(data.friendSlots, &FriendTrainingActiveModel::relationId, std::to_string(relationId));
    // A slot that already waits with no time left is not touched. That spares a second signal, and
    // a video binding that is known stays known.
    if (!slot || (slot->phase == TrainingPhaseName::Video && slot->remainSeconds == 0)) return;
    slot->phase = TrainingPhaseName::Video;
    slot->remainSeconds = 0;
    slot->localDeadlineUtc = DeadlineIn(0);
    slot->videoBindingKnown = false;  // the push does not say which video
    FriendSlotsChanged();
}

// ---- Topics and videos

const std::vector<TrainingTopicVideoModel>* TrainingDataCache::TryGetTopicVideos(int32_t topicId) const {
    // Null means that this topic's list was not loaded, which differs from a loaded list that is
    // empty.
    const auto found = data.topicVideosById.find(topicId);
    return found == data.topicVideosById.end() ? nullptr : &found->second;
}

void TrainingDataCache::SetTopicVideos(int32_t topicId, std::vector<TrainingTopicVideoModel> videos) {
    data.topicVideosById[topicId] = std::move(videos);
}

// Compares a topic's list with the library and logs the videos on which they disagree. It changes
// neither of them, and the answer is true when there is nothing to report.
bool TrainingDataCache::VerifyTopicVideoConsistency(int32_t topicId,
                                                    const std::vector<TrainingTopicVideoModel>& videos) const {
    if (topicId <= 0) return true;
    std::vector<std::string> differing;
    for (const TrainingTopicVideoModel& video : videos)
        if (TryGetVideoWatched(video.videoId) == !video.watched)
            differing.push_back(fmt::format("{}(库={:d},列表={:d})", video.videoId, !video.watched, video.watched));
    if (differing.empty()) return true;
    Log::Error(
        "[TrainingDataCache] 主题 {0} 的 watched 两接口口径不一致 {1}/{2} 条：{3}；/game/training/videos 与 "
        "/game/training/topics/{0}/videos 对同一视频给出相反值，请后端核对（客户端不静默取舍）",
        topicId, differing.size(), videos.size(), fmt::to_string(fmt::join(differing, " ")));
    return false;
}

std::optional<TopicVideoStats> TrainingDataCache::TryGetTopicVideoStats(int32_t topicId) const {
    const auto found = data.topicVideoStatsById.find(topicId);
    return found == data.topicVideoStatsById.end() ? std::nullopt : std::optional(found->second);
}

std::optional<bool> TrainingDataCache::TryGetVideoWatched(int32_t videoId) const {
    const auto found = data.libraryVideoWatched.find(videoId);
    return found == data.libraryVideoWatched.end() ? std::nullopt : std::optional(found->second);
}

std::string TrainingDataCache::TopicStatsDump() const {
    std::vector<std::string> counts;
    for (const LibraryTopic& topic : data.libraryTopics) {
        // The entry is sure to exist, because ReplaceVideoLibrary makes one for each topic it
        // lists. A topic 1 with one of three videos watched reads "t1=1/3".
        const TopicVideoStats& stats = data.topicVideoStatsById.at(topic.topicId);
        counts.push_back(fmt::format("t{}={}/{}", topic.topicId, stats.watched, stats.total));
    }
    return fmt::to_string(fmt::join(counts, ", "));
}

// Rebuilds the library from the local catalog and takes only the watched marks from the server.
// Ids that the catalog lacks therefore add neither a row nor to a total.
void TrainingDataCache::ReplaceVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId) {
    data.libraryTopics.clear();
    data.topicVideoStatsById.clear();
    data.libraryVideoWatched.clear();
    int32_t watched = 0;
    for (const auto& [topic, videos] : BuildVideoLibrary(watchedByVideoId)) {
        data.libraryTopics.push_back({topic.topicId, topic.sortOrder, topic.applicableStars});
        // This creates the entry even for a topic without videos, which then counts 0 of 0.
        TopicVideoStats& stats = data.topicVideoStatsById[topic.topicId];
        for (const TrainingVideoItemModel& video : videos) {
            data.libraryVideoWatched[video.videoId] = video.watched;
            ++stats.total;
            stats.watched += video.watched;
        }
        watched += stats.watched;
    }

    // Must come after the loop, since the log finds unknown ids by looking them up in the library
    // just filled.
    LogVideoLibrary(watchedByVideoId, watched);
}

// ---- For the trace

void TrainingDataCache::LogVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId, int32_t watched) const {
    // The map is ordered by id, so the one named in the warning is the smallest. With marks for 1
    // and 9999, of which the catalog has only 1, the count is 1 and the id 9999.
    std::vector<int32_t> unknown;
    for (const auto& [videoId, mark] : watchedByVideoId)
        if (!data.libraryVideoWatched.contains(videoId)) unknown.push_back(videoId);
    if (!unknown.empty())
        Log::Warning(
            "[TrainingDataCache] 服务端 watched 有 {} 个 videoId 本地表没有（首条 videoId={}），"
            "已忽略（不建行、不计分母）；若线上确有此视频请补进 TrainVideos.xlsx",
            unknown.size(), unknown.front());
    Log::Info(
        "[TrainingDataCache] 视频库写入（本地目录）：主题 {} 个 / 视频 {} 条，已看 {}；服务端条目 {} 条，"
        "本地无对应 {} 条；统计 [{}]",
        data.libraryTopics.size(), data.libraryVideoWatched.size(), watched, watchedByVideoId.size(), unknown.size(),
        TopicStatsDump());
}

}  // namespace MainGame
