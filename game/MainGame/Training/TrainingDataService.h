#pragma once
#include <map>

#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {
struct FriendTrainingCompletedFact;
}

namespace MainGame {

// Trainings of the player and of downlines, and the way to the next star. Each part of the cache has a fetch of its
// own. A second command of a kind that is under way fails without a word.
class TrainingDataService : public DataService {
public:
    static constexpr double ExpiryRequeryDelaySeconds = 0.5, MarkRetryDelaySeconds = 1;
    static constexpr int MaxExpiryRequeries = 12, MarkRetryCount = 3;

    static TrainingDataService& Current();
    TrainingDataService();

    // ---- The player's own training ----
    Answer<bool> EnsureSelfLoaded() { return self.EnsureLoaded(); }
    Answer<bool> RefreshSelf() { return self.RefreshFromServer(); }
    void RefreshSelfIfStale() { self.RefreshIfStale(); }
    bool IsSelfBusy() const { return self.IsBusy(); }
    void NotifySelfExpired();  // a countdown has reached 0
    // Without an item code, the one that the catalog names for the video.
    Command<TrainingSelectResult> SelectVideo(int32_t topicId, int32_t videoId, const std::string& trainItemCode = "");
    // Settles it. Tries three times and says so; the gains are not told when the answer was lost on the way.
    Command<MarkVideoWatchedResult> MarkVideoWatched(int32_t trainingId);

    // ---- The downlines' trainings ----
    Answer<bool> EnsureFriendSlotsLoaded() { return friends.EnsureLoaded(); }
    Answer<bool> RefreshFriendSlots() { return friends.RefreshFromServer(); }
    void RefreshFriendSlotsIfStale() { friends.RefreshIfStale(); }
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

    // ---- The next star ----
    Answer<bool> EnsureTrainingProgressLoaded() { return progress.EnsureLoaded(); }
    Answer<bool> RefreshTrainingProgress() { return progress.RefreshFromServer(); }
    void RefreshTrainingProgressIfStale() { progress.RefreshIfStale(); }
    Answer<bool> EnsurePromotionProgressLoaded() { return promotion.EnsureLoaded(); }
    Answer<bool> RefreshPromotionProgress() { return promotion.RefreshFromServer(); }
    void RefreshPromotionProgressIfStale() { promotion.RefreshIfStale(); }
    void NotifyPromotionChanged();  // something that counts for it has happened: fetched again if anybody holds it
    Command<StarQuizModel> GetStarQuiz();
    // A success has passed. One that was graded and did not pass has a `refusal`, whose counts are -1 where the server
    // kept them to itself; any other failure has only its text.
    using QuizOutcome = RefusableResult<StarQuizResultModel, StarQuizResultModel>;
    Answer<QuizOutcome> SubmitStarQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    Command<StarPromoteResultModel> SubmitPromotion();

private:
    struct TopicVideos {
        TopicVideos(TrainingDataService& service, int32_t topicId);
        DataCache state;
        AuthorityFetch fetch;
    };
    // In what the settlements of the two kinds of training differ.
    template <class Result>
    struct Settlement {
        int32_t trainingId;
        std::function<ServerTask<Result>(const GameServerApiHub&)> request;
        AuthorityFetch& fetch;
        std::function<bool()> isOpen;  // the cache holds this training
        std::string_view whose, giveUpLine;
    };

    void Forget() override;
    void OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact);

    TaskOf<bool> FetchSelf();
    void TrySeedSelfFromLocal();
    void TestExpiry();
    void ScheduleRequery();
    Task DelayedSelfRequery();
    TaskOf<bool> FetchFriendSlots();
    TaskOf<bool> FetchTopics();
    TaskOf<bool> FetchTopicVideos(int32_t topicId);
    TaskOf<bool> FetchPromotion();
    TaskOf<bool> FetchTrainingProgress();
    TaskOf<bool> FetchVideoLibrary();

    CommandTask<TrainingSelectResult> SendSelect(int32_t topicId, int32_t videoId, std::string itemCode);
    CommandTask<FriendTrainResult> SendTrain(int32_t relationId, std::string itemCode, int32_t topicId,
                                             int32_t videoId);
    template <class Result>
    CommandTask<Result> Settle(Settlement<Result> settlement);
    CommandTask<MarkVideoWatchedResult> SettleOwn(int32_t trainingId);
    CommandTask<FriendTrainingMarkVideoWatchedResult> SettleFriend(int32_t trainingId, int32_t relationId,
                                                                   int32_t topicId, int32_t videoId);
    CommandTask<StarQuizModel> AskQuiz();
    TaskOf<QuizOutcome> SendQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    CommandTask<StarPromoteResultModel> SendPromotion();

    TrainingDataCache& cache = TrainingDataCache::Current();
    AuthorityFetch self, friends, topics, promotion, progress, library;
    std::map<int32_t, TopicVideos> topicVideos;
    CommandSlot selectSlot, markSlot, trainSlot, friendMarkSlot, quizSlot, promoteSlot;
    int32_t markInFlightTrainingId = -1, friendMarkInFlightTrainingId = -1;
    int expiryRequeries = 0;  // in a row
    TaskHandle requery;
};

}  // namespace MainGame
