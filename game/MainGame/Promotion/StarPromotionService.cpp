/*
 * Fetches the conditions for the next star, hands in its quiz and asks for the promotion, keeping
 * the results in the shared training cache. Commands whose answer is lost are settled by fetching
 * the conditions again and looking at whether the star or the pass has arrived. After a quiz or
 * promotion that was sent, the conditions are fetched anew, while the cached ones are corrected at
 * once by what the answer already tells.
 */
#include "MainGame/Promotion/StarPromotionService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

static constexpr std::string_view NoHub = "创建 API Hub 失败: ";

StarPromotionService& StarPromotionService::Current() {
    return Application::Current().Service<StarPromotionService>();
}

StarPromotionService::StarPromotionService()
    : DataService("TrainingDataService"),
      progress(*this, cache.promotion, {.failureText = "获取晋升数据失败"}, [this] { return FetchProgress(); }) {}

// ---- The conditions

TaskOf<bool> StarPromotionService::FetchProgress() {
    // Only the conditions are required. If the training progress fails, the fetch still succeeds.
    // The conditions enter the cache last, after both answers, so a slow training answer holds
    // them back as well.
    auto conditions = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetStarPromotionProgress(); });
    if (!Received(conditions, "获取升星条件进度失败: ")) co_return false;
    const auto trained = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetTrainingProgress(); });
    if (Received(trained, "获取星级培训进度失败（主题名回退纯次数）: "))
        TrainingDataService::Current().TakeTrainingProgress(*trained.data);
    cache.ReplacePromotionProgress(std::move(*conditions.data));
    co_return true;
}

// Conditions on their way are those of before.
void StarPromotionService::FetchAnew() {
    // A fetch already under way was asked before the change, so it is set aside first; joining it
    // would bring back the old conditions.
    progress.Supersede();
    progress.StartFetch();
}

void StarPromotionService::NotifyPromotionChanged() {
    // If nothing has been loaded or is being loaded, there are no old conditions to replace and no
    // request is made.
    if (cache.PromotionLoaded() || progress.IsBusy()) RefreshPromotionProgress();
}

// ---- The quiz

Command<StarQuizModel> StarPromotionService::GetStarQuiz() {
    return Run(AskQuiz());
}

CommandTask<StarQuizModel> StarPromotionService::AskQuiz() {
    auto quiz = co_await Ask(NoHub, [](auto& hub) { return hub.friends.GetStarQuiz(); });
    // An answer that succeeded but brought nothing usable is turned into a failure, so success
    // means there is a quiz.
    if (!Received(quiz, "升星答题取题失败: ") && quiz)
        quiz.Fail(ServerErrorCode::NetworkError, GetText("获取题目失败"), Fate::Unknown);
    co_return quiz;
}

static void TellOfPass(const StarPromotionService::QuizOutcome& passed) {
    ToastInTurn(passed.data->promoted ? "答题通过，晋升成功" : "答题通过");
}

CommandOf<StarPromotionService::QuizOutcome> StarPromotionService::SubmitStarQuiz(int32_t starLevel,
                                                                                  std::vector<StarQuizAnswer> answers) {
    if (quizzes.IsBusy()) Log::Warning("{}答题提交命令在途，丢弃重复调用（双击防重）", LogPrefix);
    const auto quiz = quizzes.Run(SendQuiz(starLevel, std::move(answers)));
    Tell<QuizOutcome>(quiz, {}, TellOfPass);
    return quiz;
}

// A lost grade is asked for again with the same answers: the server marks a quiz as often as it is handed in.
TaskOf<StarPromotionService::QuizOutcome> StarPromotionService::SendQuiz(int32_t starLevel,
                                                                         std::vector<StarQuizAnswer> answers) {
    // Held by reference so that hasPassed sees what a refetch has put in the cache. Having reached
    // the star counts as a pass too: for star 4, a player now at 4 has passed even if quizPassed
    // is unset again.
    const auto& conditions = cache.PromotionProgress();
    const auto hasPassed = [&] { return conditions && (conditions->quizPassed || CurrentStar() >= starLevel); };
    auto graded = co_await AskUntilKnown(
        NoHub, [&](auto& hub) { return hub.friends.SubmitStarQuiz(starLevel, answers); },
        {.twice = Twice::IsRefused, .refetch = [this] { return progress.Reconcile(); }, .hasHappened = hasPassed});
    // The pass is known only from the conditions, so the result is put together from them, without
    // counts of right answers.
    if (graded && !graded.data && hasPassed())
        graded.data = {.toStar = CurrentStar(),
                       .quizPassed = true,
                       .canPromote = conditions->canPromote,
                       .promoted = CurrentStar() >= starLevel};
    // Marks come from the refusal first, then from the answer; -1 stands for neither, so 0 still
    // means that no answer was right.
    const StarQuizResultModel untold{.correctCount = -1, .totalCount = -1};
    const StarQuizResultModel result = graded.refusal.value_or(graded.data.value_or(untold));
    if (graded.refusal) {
        Log::Info("{}答题未全对: {}/{}, reason={}", LogPrefix, result.correctCount, result.totalCount, result.reason);
    } else if (!graded) {
        Log::Warning("{}答题提交失败: {}", LogPrefix, graded.errorMessage);
    } else if (result.quizPassed || result.promoted) {
        Log::Info("{}答题通过（已记录「已通过」，待手动晋升）: correct={}/{}", LogPrefix, result.correctCount,
                  result.totalCount);
        // The cached conditions are corrected on a copy and put back as a whole. After a promotion
        // this is skipped, as they belong to the star before.
        if (auto known = conditions; known && !result.promoted) {  // he is back before they have been fetched
            known->quizPassed = true, known->canPromote = result.canPromote;
            cache.ReplacePromotionProgress(std::move(*known));
        }
        if (result.promoted) UserProfileRefresher::Refresh();
    } else {
        Log::Warning("{}答题未通过: correct={}/{}, reason={}", LogPrefix, result.correctCount, result.totalCount,
                     result.reason);
        // The server accepted the quiz but did not pass it. Moving the marks into the refusal
        // gives callers one place to look for them.
        graded.Fail(ServerErrorCode::Failure, "", Fate::Refused);
        graded.refusal = result;
    }
    // Counts are told only when there are some, as in 3 of 5 right; other failures get the general
    // text.
    if (!graded)
        graded.errorMessage = graded.refusal && result.totalCount > 0
                                  ? Fill(GetText("答对{{correct}}/{{total}}题，未通过"),
                                         {{"correct", result.correctCount}, {"total", result.totalCount}})
                                  : GetText("答题失败");
    // Done after failures as well, since even an error may mean that the cached conditions are out
    // of date.
    FetchAnew();
    co_return graded;
}

// ---- The promotion

Command<StarPromoteResultModel> StarPromotionService::SubmitPromotion() {
    if (promotions.IsBusy()) Log::Warning("{}晋升命令在途，丢弃重复调用", LogPrefix);
    const auto asked = promotions.Run(SendPromotion());
    Tell(asked, {.done = "晋升成功", .refused = "晋升失败，请稍后重试"});
    return asked;
}

CommandTask<StarPromoteResultModel> StarPromotionService::SendPromotion() {
    // The star from before is needed to judge a lost answer, so nothing is sent until the
    // conditions are loaded.
    if (!co_await progress.EnsureLoaded()) co_return NotSent("网络未就绪");
    const int32_t before = CurrentStar();
    // If the answer is lost, a star above the earlier one after the refetch proves success: 3
    // before and 4 now.
    auto promoted = co_await AskUntilKnown(NoHub, [](auto& hub) { return hub.friends.PromoteStar(); },
                                           {.twice = Twice::IsRefused,
                                            .refetch = [this] { return progress.Reconcile(); },
                                            .hasHappened = [=, this] { return CurrentStar() > before; }});
    // Nothing reached the server, so the conditions cannot have changed and are not fetched again.
    if (promoted.fate == Fate::NotSent) co_return promoted;
    if (promoted && !promoted.data)
        promoted.data = {.fromStar = before, .toStar = CurrentStar(), .promoted = CurrentStar() > before};
    FetchAnew();
    // An answer that arrived but did not promote becomes a refusal with the server's reason. This
    // comes after the missing data has been filled in, because it reads them.
    if (promoted && !promoted.data->promoted)
        promoted.Fail(ServerErrorCode::Failure, promoted.data->reason, Fate::Refused);
    if (!promoted) {
        Log::Warning("{}晋升请求失败: {}", LogPrefix,
                     promoted.errorMessage.empty() ? "未知原因" : promoted.errorMessage);
        co_return promoted;
    }
    Log::Info("{}晋升成功 {} 星 -> {} 星", LogPrefix, promoted.data->fromStar, promoted.data->toStar);
    if (auto known = cache.PromotionProgress()) {  // the next star has conditions of its own, which are on their way
        known->canPromote = false;
        cache.ReplacePromotionProgress(std::move(*known));
    }
    UserProfileRefresher::Refresh();
    co_return promoted;
}

}  // namespace MainGame
