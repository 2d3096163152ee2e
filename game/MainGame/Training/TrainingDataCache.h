#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "GameServerApi/Career/TrainingModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

//   Unknown ─ the server's answer ─→ Idle ─ select ─→ Training ─ time is up ─→ VideoPending ─ watched ─→ Idle
enum class SelfTrainingPhase : int32_t { Unknown, Idle, Training, VideoPending };
DESCRIBE_ENUM(SelfTrainingPhase, Unknown, Idle, Training, VideoPending)

struct TopicVideoStats {
    int32_t total = 0, watched = 0;
};
// Its title is in the catalog of videos.
struct LibraryTopic {
    int32_t topicId = 0, sortOrder = 0;
    std::string applicableStars;
};

// The phone's clock may be wrong.
int32_t SecondsOfServerUntil(int64_t utcMilliseconds);

// All about training, in six parts that are loaded and announced each by itself.
class TrainingDataCache : public Object {
    friend class StarPromotionService;
    friend class TrainingDataService;
    DataCache self, friends, catalog, promotion, progress, library;

public:
    static TrainingDataCache& Current();

    // ---- The player's own training ----
    Event<>& SelfStateChanged = self.CacheUpdated;
    Event<const MarkVideoWatchedResult&> SelfSettled;  // once for each training
    bool SelfLoaded() const { return self.IsLoaded(); }
    SelfTrainingPhase SelfPhase() const { return data.selfPhase; }
    const std::optional<TrainingCurrentModel>& SelfCurrent() const { return data.selfCurrent; }
    int32_t GetSelfRemainingSeconds() const;
    bool SelfPendingVideo() const { return data.selfPendingVideo; }  // a push has said so, and no fetch yet
    bool SelfVideoReminderPending() const;
    int32_t LastSettledTrainingId() const { return data.lastSettledResult ? data.lastSettledResult->trainingId : 0; }
    const std::optional<MarkVideoWatchedResult>& LastSettledResult() const { return data.lastSettledResult; }

    // ---- The downlines' trainings ----
    Event<>& FriendSlotsChanged = friends.CacheUpdated;
    bool FriendLoaded() const { return friends.IsLoaded(); }
    const std::vector<FriendTrainingActiveModel>& FriendSlots() const { return data.friendSlots; }
    const FriendTrainingActiveModel* TryGetFriendSlot(std::string_view relationId) const;
    static int32_t GetFriendSlotRemainingSeconds(const FriendTrainingActiveModel* slot);
    static bool IsFriendSlotVideoPending(const FriendTrainingActiveModel* slot);

    // ---- The server's topics ----
    Event<>& CatalogChanged = catalog.CacheUpdated;
    bool CatalogLoaded() const { return catalog.IsLoaded(); }
    const std::vector<TrainingTopicModel>& Topics() const { return data.topics; }
    const std::vector<TrainingTopicVideoModel>* TryGetTopicVideos(int32_t topicId) const;

    // ---- The way to the next star ----
    Event<>& PromotionProgressChanged = promotion.CacheUpdated;
    bool PromotionLoaded() const { return promotion.IsLoaded(); }
    const std::optional<StarPromotionProgressModel>& PromotionProgress() const { return data.promotionProgress; }
    Event<>& SelfProgressChanged = progress.CacheUpdated;
    bool SelfProgressLoaded() const { return progress.IsLoaded(); }
    const std::optional<TrainingProgressModel>& SelfProgress() const { return data.selfProgress; }

    // ---- Which videos of the catalog have been watched ----
    Event<>& VideoLibraryChanged = library.CacheUpdated;
    bool VideoLibraryLoaded() const { return library.IsLoaded(); }
    const std::vector<LibraryTopic>& LibraryTopics() const { return data.libraryTopics; }
    std::optional<TopicVideoStats> TryGetTopicVideoStats(int32_t topicId) const;
    std::optional<bool> TryGetVideoWatched(int32_t videoId) const;
    std::string TopicStatsDump() const;  // "t1=2/3, t2=0/4"

    // ---- The server's answers; they raise nothing ----
    // False, and nothing changes, for a phase that a running training cannot be in.
    bool ReplaceSelfCurrent(std::optional<TrainingCurrentModel> current);
    void ReplaceFriendSlots(std::vector<FriendTrainingActiveModel> slots);
    void ReplaceTopics(std::vector<TrainingTopicModel> topics) { data.topics = std::move(topics); }
    void SetTopicVideos(int32_t topicId, std::vector<TrainingTopicVideoModel> videos);
    // Whether a topic's list and the library agree on what has been watched. If not, that is logged and left so.
    bool VerifyTopicVideoConsistency(int32_t topicId, const std::vector<TrainingTopicVideoModel>& videos) const;
    void ReplaceSelfProgress(const TrainingProgressModel& record) { data.selfProgress = record; }
    void ReplaceVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId);

    // ---- Patches; they raise their part's event and leave it as loaded as it was ----
    void ReplacePromotionProgress(StarPromotionProgressModel record);
    void SeedSelfFromLocal(int32_t remainingSeconds, const std::string& finishAt);
    void ApplySelectResult(const TrainingSelectResult& result);
    void ApplySettled(const MarkVideoWatchedResult& result);
    void SetSelfPendingVideo(bool value);
    void UpsertFriendSlot(int32_t relationId, const FriendTrainResult& result);
    void RemoveFriendSlot(int32_t relationId);
    void RemoveFriendSlotByTrainingId(int32_t trainingId);
    void MarkFriendSlotVideoPending(int32_t relationId);

    void Clear();  // raises the event of every part

private:
    void BeginSelf(TrainingCurrentModel training);
    void RemoveSlot(const FriendTrainingActiveModel* slot);
    void LogVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId, int32_t watched) const;

    struct Data {
        SelfTrainingPhase selfPhase = SelfTrainingPhase::Unknown;
        std::optional<TrainingCurrentModel> selfCurrent;
        bool selfPendingVideo = false;
        std::optional<MarkVideoWatchedResult> lastSettledResult;
        std::vector<FriendTrainingActiveModel> friendSlots;
        std::vector<TrainingTopicModel> topics;
        std::map<int32_t, std::vector<TrainingTopicVideoModel>> topicVideosById;
        std::optional<StarPromotionProgressModel> promotionProgress;
        std::optional<TrainingProgressModel> selfProgress;
        std::vector<LibraryTopic> libraryTopics;
        std::map<int32_t, TopicVideoStats> topicVideoStatsById;
        std::map<int32_t, bool> libraryVideoWatched;
    } data;
};

// The server's words for a training.
struct TrainingPhaseName {
    static constexpr const char *Training = "training", *Video = "video", *Completed = "completed";
};
struct TrainingType {
    static constexpr int32_t Downline = 1, Own = 2;
};

}  // namespace MainGame
