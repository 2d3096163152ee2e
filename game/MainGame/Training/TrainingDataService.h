#pragma once
#include <map>

#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {
struct FriendTrainingCompletedFact;
struct StatGains;
}  // namespace ReZazerove

namespace MainGame {

// Trainings of the player and of downlines, and the way to the next star. Each part of the cache has a fetch of its
// own. Every command tells the player what becomes of it.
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
    // Begins a training. Without an item code, the one that the catalog names for the video.
    Command<TrainingSelectResult> SelectVideo(int32_t topicId, int32_t videoId, const std::string& trainItemCode = "");
    // Settles it, however long that takes, and tells the player when it cannot be. The gains are not told when the
    // answer was lost on the way.
    Command<MarkVideoWatchedResult> MarkVideoWatched(int32_t trainingId);
    // Also a downline's. Until it is known what became of that, its video is not offered again.
    bool IsSettling(int32_t trainingId) const { return settlements.IsBusy(std::to_string(trainingId)); }
    // Nothing when none of the three is told.
    using SettledGains = std::map<std::string, float, std::less<>>;
    static std::optional<StatGains> MapSettledGains(const SettledGains& gains);

    // ---- The downlines' trainings ----
    Answer<bool> EnsureFriendSlotsLoaded() { return friends.EnsureLoaded(); }
    Answer<bool> RefreshFriendSlots() { return friends.RefreshFromServer(); }
    void RefreshFriendSlotsIfStale() { friends.RefreshIfStale(); }
    Command<FriendTrainResult> TrainFriend(int32_t relationId, const std::string& itemCode, int32_t topicId,
                                           int32_t videoId);
    // A training that the player has just asked for; 0 is his own.
    bool IsBeginning(int32_t relationId) const { return beginnings.IsAwaited(std::to_string(relationId)); }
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
    // kept them to itself.
    using QuizOutcome = RefusableResult<StarQuizResultModel, StarQuizResultModel>;
    CommandOf<QuizOutcome> SubmitStarQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    Command<StarPromoteResultModel> SubmitPromotion();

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
        int tries = 0;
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
    CommandTask<StarQuizModel> AskQuiz();
    TaskOf<QuizOutcome> SendQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    CommandTask<StarPromoteResultModel> SendPromotion();
    int32_t CurrentStar() const { return cache.PromotionProgress() ? cache.PromotionProgress()->currentStar : 0; }

    TrainingDataCache& cache = TrainingDataCache::Current();
    AuthorityFetch self, friends, topics, promotion, progress, library;
    std::map<int32_t, TopicVideos> topicVideos;
    CommandSlots beginnings{*this};   // by relation
    CommandSlots settlements{*this};  // by training
    CommandSlots quizzes{*this}, promotions{*this};
    int expiryRequeries = 0;  // in a row
    TaskHandle requery;
};

}  // namespace MainGame
