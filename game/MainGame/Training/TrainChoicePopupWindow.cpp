/*
 * Runs a quiz of statements from loading to grading. Entering resets the page and starts the load;
 * once the questions are there, one list of answers runs parallel to them, and each choice or step
 * to another question redraws the page from both lists and the current index. Submitting becomes
 * possible when no answer is missing. The grade then closes the page, starts a new quiz or lets
 * the same answers be sent again. A version number, raised at each start and exit, tells which
 * quiz a grade belongs to.
 */
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// One of the two answers. It cannot be taken back, only given up for the other.
class TrainChoiceOptionItem : public Component {
public:
    // Silent, because showing a stored answer must not come back through the toggle's event as a
    // new choice.
    void SetSelectedWithoutNotify(bool isSelected) { node.Get<Toggle>()->SetOnSilently(isSelected); }

    int32_t AnswerValue = 0;  // 1 right, 0 wrong
    Event<int32_t> OnSelected;
    DESCRIBE(TrainChoiceOptionItem, Component, AnswerValue)

protected:
    void OnBuilt() override {
        // The new value of the toggle is ignored. A press on the chosen option would switch it
        // off, but it reports the same answer again, and the redraw that follows switches it back
        // on.
        node.Get<Toggle>()->changed.Add({this, [this](bool) { OnSelected(AnswerValue); }});
    }
};

// The quiz before the next star: statements to be judged, in any order. Only the server knows which are true.
class TrainChoicePopupWindow : public BasePanel {
public:
    DESCRIBE(TrainChoicePopupWindow, BasePanel, qNumberText, questionText, optionsRoot, prevButton, nextButton,
             submitButton, passedTipRoot, failedTipRoot, waiting, OnPrevClicked, OnNextClicked, OnSubmitClicked)

protected:
    void OnStart() override;
    void OnEnter() override { BeginQuiz(); }
    void OnExit() override { EndQuiz(); }

private:
    void BeginQuiz();
    void EndQuiz() { ++loadVersion, StopTasks(); }
    Task LoadQuiz();
    void ShowQuestion();
    void OnOptionSelected(int32_t value);
    void OnPrevClicked() { GoTo(currentIndex - 1); }
    void OnNextClicked() { GoTo(currentIndex + 1); }
    void GoTo(int index);
    int Count() const { return static_cast<int>(questions.size()); }
    // The check for questions matters: an empty list has no missing answer either and would count
    // as answered.
    bool IsAnswered() const { return Count() > 0 && std::ranges::count(answers, std::optional<int32_t>()) == 0; }

    void OnSubmitClicked();
    void OnGraded(const StarPromotionService::QuizOutcome& outcome);

    Ref<Label> qNumberText, questionText;
    Ref<Node> optionsRoot;
    Ref<Button> prevButton, nextButton, submitButton;
    Ref<Node> passedTipRoot, failedTipRoot;
    Ref<Node> waiting;

    std::vector<StarQuizQuestionModel> questions;
    std::vector<std::optional<int32_t>> answers;
    int32_t targetStarLevel = 0;
    int currentIndex = 0;
    int loadVersion = 0;  // of the grades for earlier quizzes, only a pass counts
};

void TrainChoicePopupWindow::OnStart() {
    optionsRoot->EachInSubtree<TrainChoiceOptionItem>([this](TrainChoiceOptionItem& option) {
        option.OnSelected.Add({this, &TrainChoicePopupWindow::OnOptionSelected});
    });
}

void TrainChoicePopupWindow::BeginQuiz() {
    // Stops a load that is still running before the lists are emptied, so that it cannot fill them
    // for the quiz that is given up.
    EndQuiz();
    questions.clear();
    answers.clear();
    currentIndex = 0;
    submitButton->SetInteractable(true);
    WaitsFor(*submitButton, StarPromotionService::Current().quizzes);
    passedTipRoot->SetActive(false);
    failedTipRoot->SetActive(false);
    ShowQuestion();
    Start(LoadQuiz());
}

Task TrainChoicePopupWindow::LoadQuiz() {
    auto quiz = co_await StarPromotionService::Current().GetStarQuiz();
    if (!quiz) Log::Warning("[TrainChoicePopupWindow] 取题失败: {}", quiz.errorMessage);
    // A failed request, missing data, a quiz that is not ready and an empty list all close the
    // page; only the toast tells the first from the others.
    if (!quiz || !quiz.data || !quiz.data->quizReady || quiz.data->questions.empty()) {
        Toast(quiz ? "题库未配置，暂不可答题" : "获取题目失败，请稍后重试");
        co_return ClosePage();
    }
    targetStarLevel = quiz.data->starLevel;
    questions = std::move(quiz.data->questions);
    std::ranges::stable_sort(questions, {}, &StarQuizQuestionModel::sortOrder);
    // The answers were cleared in BeginQuiz, so all the new places are unanswered. ShowQuestion
    // reads them by the index of the question, hence the resize before it.
    answers.resize(questions.size());
    ShowQuestion();
}

// ---- Answering

void TrainChoicePopupWindow::ShowQuestion() {
    const bool isLoaded = !questions.empty();
    waiting->SetActive(!isLoaded);
    optionsRoot->SetActive(isLoaded);
    qNumberText->SetText(isLoaded ? Fill(GetText("问题{{num}}"), {{"num", currentIndex + 1}}) : "");
    questionText->SetText(isLoaded ? GetText(questions[currentIndex].statement) : "");
    optionsRoot->EachInSubtree<TrainChoiceOptionItem>([&](TrainChoiceOptionItem& option) {
        // A missing answer equals neither value, so both options are off until one is chosen.
        option.SetSelectedWithoutNotify(isLoaded && answers[currentIndex] == option.AnswerValue);
    });
    prevButton->node.SetActive(currentIndex > 0);
    // Count is signed for this: without questions it compares 0 with -1 and hides the button,
    // where an unsigned size would wrap around.
    nextButton->node.SetActive(currentIndex < Count() - 1);
    submitButton->node.SetActive(IsAnswered());
}

void TrainChoicePopupWindow::OnOptionSelected(int32_t value) {
    if (!questions.empty()) answers[currentIndex] = value;
    ShowQuestion();
}

void TrainChoicePopupWindow::GoTo(int index) {
    if (index < 0 || index >= Count()) return;
    currentIndex = index;
    ShowQuestion();
}

// ---- The grade

void TrainChoicePopupWindow::OnSubmitClicked() {
    if (!IsAnswered()) return Toast("请先选择答案");
    std::vector<StarQuizAnswer> given;
    // Answers are identified by the question's sortOrder, not by their place in the sorted list.
    // Dereferencing is fine here, as IsAnswered has ruled out missing ones.
    for (size_t i = 0; i < questions.size(); ++i) given.push_back({questions[i].sortOrder, *answers[i]});
    submitButton->SetInteractable(false);
    // The version is copied at the time of sending. If quiz 3 is sent and the page is left and
    // entered again, a late refusal of it no longer matches and cannot reset the quiz now shown.
    const auto onGraded = [this, version = loadVersion](const auto& outcome) {
        if (outcome || version == loadVersion) OnGraded(outcome);
    };
    StarPromotionService::Current().SubmitStarQuiz(targetStarLevel, std::move(given)).truth.Then(this, onGraded);
}

void TrainChoicePopupWindow::OnGraded(const StarPromotionService::QuizOutcome& outcome) {
    if (outcome) {
        Log::Info("[TrainChoicePopupWindow] 答题通过并升星: {}->{} 星, {}/{}", outcome.data->fromStar,
                  outcome.data->toStar, outcome.data->correctCount, outcome.data->totalCount);
        failedTipRoot->SetActive(false);
        passedTipRoot->SetActive(true);
        PlayUISound("success");
        ClosePage();
    } else if (outcome.refusal) {
        // Starting over hides both tips and drops the answers, so the tip of failure must be shown
        // after it.
        BeginQuiz();
        failedTipRoot->SetActive(true);
        PlayUISound("refuse");
    } else {
        Log::Warning("[TrainChoicePopupWindow] 提交答题失败: {}", outcome.errorMessage);
        // No verdict was given, so questions and answers stay and the same ones can be submitted
        // again.
        submitButton->SetInteractable(true);
    }
}

REGISTER(TrainChoiceOptionItem, TrainChoicePopupWindow)

}  // namespace MainGame
