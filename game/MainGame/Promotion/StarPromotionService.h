#pragma once
#include <vector>

#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace MainGame {

// The way to the next star: its conditions, which TrainingDataCache holds, the quiz among them, and the promotion. In
// the log it speaks as the TrainingDataService, whose trainings are most of the way. Both commands tell the player what
// becomes of them.
class StarPromotionService : public DataService {
public:
    static StarPromotionService& Current();
    StarPromotionService();

    Answer<bool> EnsurePromotionProgressLoaded() { return progress.EnsureLoaded(); }
    Answer<bool> RefreshPromotionProgress() { return progress.RefreshFromServer(); }
    void RefreshPromotionProgressIfStale() { progress.RefreshIfStale(); }
    void NotifyPromotionChanged();  // something that counts for it has happened: fetched again if anybody holds it

    Command<StarQuizModel> GetStarQuiz();
    // A success has passed. One that was graded and did not pass has a `refusal`, whose counts are -1 where the server
    // kept them to itself.
    using QuizOutcome = RefusableResult<StarQuizResultModel, StarQuizResultModel>;
    CommandOf<QuizOutcome> SubmitStarQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    Command<StarPromoteResultModel> SubmitPromotion();

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots quizzes{*this}, promotions{*this};

private:
    void Forget() override {}  // the cache is cleared as a whole, by its service
    TaskOf<bool> FetchProgress();
    void FetchAnew();
    CommandTask<StarQuizModel> AskQuiz();
    TaskOf<QuizOutcome> SendQuiz(int32_t starLevel, std::vector<StarQuizAnswer> answers);
    CommandTask<StarPromoteResultModel> SendPromotion();
    int32_t CurrentStar() const { return cache.PromotionProgress() ? cache.PromotionProgress()->currentStar : 0; }

    TrainingDataCache& cache = TrainingDataCache::Current();
    AuthorityFetch progress;
};

}  // namespace MainGame
