#pragma once
#include <map>

#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {
struct FriendDowngradedFact;
struct FriendTrainingCompletedFact;
struct StatGains;
}  // namespace ReZazerove

namespace MainGame {

// Trainings of the player and of downlines. Each part of the cache has a fetch of its own, the way to the next star in
// StarPromotionService. Every command tells the player what becomes of it.
class TrainingDataService : public DataService {
public:
    static constexpr double ExpiryRequeryDelaySeconds = 0.5, MarkRetryDelaySeconds = 1;
    static constexpr int MaxExpiryRequeries = 12, MarkRetryCount = 3;

    static TrainingDataService& Current();
    TrainingDataService();

    // ---- The player's own training ----
    Answer<bool> EnsureSelfLoaded() { return self.EnsureLoaded(); }
    Answer<bool> RefreshSelf() { return self.RefreshFromServer(); }
    Answer<bool> RefreshSelfAtATap();  // and the player reads it when the server cannot be asked
    void RefreshSelfIfStale() { self.RefreshIfStale(); }
    bool IsSelfBusy() const { return self.IsBusy(); }
    void NotifySelfExpired();  // a countdown has reached 0
    // Begins a training. Without an item code, the one that the catalog names for the video.
    Command<TrainingSelectResult> SelectVideo(int32_t topicId, int32_t videoId, const std::string& trainItemCode = "");
    // Settles it, however long that takes, and tells the player when it cannot be. The gains are not told when the
    // answer was lost on the way.
    Command<MarkVideoWatchedResult> MarkVideoWatched(int32_t trainingId);
    // Also a downline's. Until it is known what became of that, its video is not offered again.
    bool IsSettling(int32_t trainingId) const { return settlements.IsBusy(std::to_string(trainingId)); }
    bool IsSettlingOwn() const;  // his film has been watched, and the server is still asked for what it has brought
    bool IsOwnVideoWaiting() const { return cache.SelfVideoReminderPending() && !IsSettlingOwn(); }
    // Nothing when none of the three is told.
    using SettledGains = std::map<std::string, float, std::less<>>;
    static std::optional<StatGains> MapSettledGains(const SettledGains& gains);

    // ---- The downlines' trainings ----
    Answer<bool> EnsureFriendSlotsLoaded() { return friends.EnsureLoaded(); }
    Answer<bool> RefreshFriendSlots() { return friends.RefreshFromServer(); }
    void RefreshFriendSlotsIfStale() { friends.RefreshIfStale(); }
    AuthorityFetch& FriendSlots() { return friends; }
    Command<FriendTrainResult> TrainFriend(int32_t relationId, const std::string& itemCode, int32_t topicId,
                                           int32_t videoId);
    // As MarkVideoWatched. Topic and video are for a slot that had none; else 0.
    Command<FriendTrainingMarkVideoWatchedResult> MarkFriendVideoWatched(int32_t trainingId, int32_t relationId,
                                                                         int32_t topicId, int32_t videoId);

    // ---- Topics and videos ----
    Answer<bool> EnsureTopics() { return topics.EnsureLoaded(); }
    Answer<bool> RefreshTopics() { return topics.StartFetch(); }
    Answer<bool> RefreshTopicVideos(int32_t topicId);
    static std::optional<std::string> TryGetTopicTitle(int32_t topicId);
    Answer<bool> EnsureVideoLibraryLoaded() { return library.EnsureLoaded(); }
    Answer<bool> RefreshVideoLibrary() { return library.RefreshFromServer(); }
    void RefreshVideoLibraryIfStale() { library.RefreshIfStale(); }
    AuthorityFetch& VideoLibrary() { return library; }

    // ---- What counts for the next star ----
    Answer<bool> EnsureTrainingProgressLoaded() { return progress.EnsureLoaded(); }
    Answer<bool> RefreshTrainingProgress() { return progress.RefreshFromServer(); }
    void RefreshTrainingProgressIfStale() { progress.RefreshIfStale(); }
    void TakeTrainingProgress(const TrainingProgressModel& trained);  // it came another way

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots beginnings{*this};   // by relation; 0 is the player's own
    CommandSlots settlements{*this};  // by training
    CommandSlots looks{*this};        // at the player's own, after a tap

private:
    struct TopicVideos {
        TopicVideos(TrainingDataService& service, int32_t topicId);
        DataCache state;
        AuthorityFetch fetch;
    };
    // In what the settlements of the two kinds of training differ.
    struct Settlement {
        AuthorityFetch& fetch;
        std::function<bool()> isOpen;  // the cache holds this training
        std::string_view whose, giveUpLine;
        int tries = 0, told = 0;  // of which the player has heard
    };

    void Forget() override;
    void OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact);
    void OnFriendDowngraded(const FriendDowngradedFact& fact);

    TaskOf<bool> FetchSelf();
    CommandTask<NoData> LookAtSelf(Answer<bool> fetched);
    void TrySeedSelfFromLocal();
    void TestExpiry();
    void ScheduleRequery();
    Task DelayedSelfRequery();
    TaskOf<bool> FetchFriendSlots();
    TaskOf<bool> FetchTopics();
    TaskOf<bool> FetchTopicVideos(int32_t topicId);
    TaskOf<bool> FetchTrainingProgress();
    TaskOf<bool> FetchVideoLibrary();

    CommandTask<TrainingSelectResult> SendSelect(int32_t topicId, int32_t videoId, std::string itemCode);
    CommandTask<FriendTrainResult> SendTrain(int32_t relationId, std::string itemCode, int32_t topicId,
                                             int32_t videoId);
    template <class Request>
    std::invoke_result_t<Request, const GameServerApiHub&> Settle(Settlement settlement, Request request);
    template <class Result>
    CommandTask<Result> Try(Settlement& settlement, ServerTask<Result> request);
    TaskOf<bool> LookAfter(Settlement& settlement);
    template <class Result>
    Command<Result> RunSettlement(int32_t trainingId, CommandTask<Result> settlement);
    CommandTask<MarkVideoWatchedResult> SettleOwn(int32_t trainingId);
    CommandTask<FriendTrainingMarkVideoWatchedResult> SettleFriend(int32_t trainingId, int32_t relationId,
                                                                   int32_t topicId, int32_t videoId);

    TrainingDataCache& cache = TrainingDataCache::Current();
    AuthorityFetch self, friends, topics, progress, library;
    std::map<int32_t, TopicVideos> topicVideos;
    int expiryRequeries = 0;  // in a row
    TaskHandle requery;
};

}  // namespace MainGame
