/*
 * Leads the player through the questions of all current friends, one friend at a time.
 * LoadDailyFriends builds the list and ends in Idle; the start button sets off
 * AdvanceToNextFriend, which loads topics until one can be asked and shows it as Question. A
 * choice is sent by SubmitAnswer and ends in Result, from where the next button moves currentIndex
 * on, until the list runs out and Complete is shown. SetState switches the visible areas, and the
 * click handlers check the state, so a click that comes in the wrong phase does nothing.
 */
#include <algorithm>

#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Chat/MainMessageWindow.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FavorabilityChangeWindow.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataService.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"

namespace MainGame {

// Asks the question of the day of everybody who is still a friend, one after another. They are the questions of the
// chat window and go through its service, so what is answered here is answered there.
class DailyProblemWindow : public BasePanel {
public:
    enum class ProbleState : int32_t { Idle, Loading, Question, Result, Complete };

    DESCRIBE(DailyProblemWindow, BasePanel, progressText, idleAreaRoot, startButton, waitingSign, speaker,
             friendNameText, dialogueText, chatAreaRoot, choicesContainer, choiceItemPrefab, resultAreaRoot,
             resultMetricText, completeAreaRoot, completeText, OnStartClicked, OnNextClicked)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    // A copy of what the round needs from the roster, so later changes in the friends' cache don't
    // disturb a round under way.
    struct DailyFriendEntry {
        int32_t relationId = 0;
        std::string friendCode, friendName;
    };

    void SetState(ProbleState value);
    std::string CountText(std::string_view key) const;
    void OnStartClicked();
    void OnNextClicked();
    void OnChoiceClicked(const ChatChoiceModel& choice);
    Task LoadDailyFriends();
    Task AdvanceToNextFriend();
    TaskOf<bool> LoadTopic(DailyFriendEntry entry);
    Task SubmitAnswer(DailyFriendEntry entry, ChatChoiceModel choice);
    void ShowResult(const DailyFriendEntry& entry, const FriendChatResult& result);

    Ref<Label> progressText;
    Ref<Node> idleAreaRoot, startButton, waitingSign;
    Ref<CharacterDisplay> speaker;
    Ref<Label> friendNameText, dialogueText;
    Ref<Node> chatAreaRoot, choicesContainer;
    TemplateRef choiceItemPrefab;
    Ref<Node> resultAreaRoot;
    Ref<Label> resultMetricText;
    Ref<Node> completeAreaRoot;
    Ref<Label> completeText;

    std::vector<DailyFriendEntry> friends;
    ProbleState state = ProbleState::Idle;
    // Points into `friends`, and equals its size when the round is complete.
    size_t currentIndex = 0;
    // The topic whose choices are on offer. It is sent with the answer, so it must be set before
    // the choices can be clicked.
    int32_t currentTopicId = 0;
};

void DailyProblemWindow::OnEnter() {
    // Ends what an earlier visit may have left running, which would otherwise go on changing the
    // state next to the new load.
    StopTasks();
    Start(LoadDailyFriends());
}

void DailyProblemWindow::OnExit() {
    StopTasks();
    // The page may be closed in the middle of a question, with its choices still on offer.
    ChatChoiceItem::Withdraw(*choicesContainer);
    speaker->ReleaseAll();
}

std::string DailyProblemWindow::CountText(std::string_view key) const {
    // An empty list gets its own sentence instead of a count of 0. Otherwise a list of three puts
    // 3 in the place of {{count}}.
    return friends.empty() ? GetText("今日没有可答题的朋友") : Fill(GetText(key), {{"count", friends.size()}});
}

void DailyProblemWindow::SetState(ProbleState value) {
    using enum ProbleState;
    state = value;
    idleAreaRoot->SetActive(state == Idle);
    // Depends on the list, not on the state: with nobody to ask, there is nothing to start.
    startButton->SetActive(!friends.empty());
    waitingSign->SetActive(state == Loading);
    chatAreaRoot->SetActive(state == Question);
    resultAreaRoot->SetActive(state == Result);
    completeAreaRoot->SetActive(state == Complete);
    if (state == Idle) progressText->SetText(CountText("今日可与 {{count}} 位朋友答题"));
    // Callers with a more exact text must set it after SetState, or this line overwrites it.
    // Question and Result leave the text as it was.
    if (state == Loading) progressText->SetText(GetText("加载中..."));
    if (state == Complete) completeText->SetText(CountText("今日答题完成！共与 {{count}} 位朋友互动"));
}

// The service says why, if the roster cannot be had.
Task DailyProblemWindow::LoadDailyFriends() {
    SetState(ProbleState::Loading);
    if (!co_await FriendDataService::Current().RefreshFromServer()) co_return ClosePage();
    // Emptied only once the new roster is there, and filled with those whose status is Friend;
    // other relations are not asked.
    friends.clear();
    for (const FriendViewData& relation : FriendDataCache::Current().GetAll())
        if (relation.status == RelationStatus::Friend)
            friends.push_back({relation.relationId, relation.friendId, relation.displayName});
    Log::Info("[DailyProblemWindow] 加载 {} 位攻略中朋友", friends.size());
    SetState(ProbleState::Idle);
}

// ---- The questions

void DailyProblemWindow::OnStartClicked() {
    if (state != ProbleState::Idle) return;
    currentIndex = 0;
    Start(AdvanceToNextFriend());
}

void DailyProblemWindow::OnNextClicked() {
    if (state != ProbleState::Result) return;
    ++currentIndex;
    Start(AdvanceToNextFriend());
}

// With three friends of whom the second has no question, index 0 is asked, the next click tries 1,
// skips it and asks 2, and the click after that reaches 3 and completes the round. The task ends
// as soon as a question is shown; the next click starts a new one.
Task DailyProblemWindow::AdvanceToNextFriend() {
    for (; currentIndex < friends.size(); ++currentIndex)
        if (co_await LoadTopic(friends[currentIndex])) co_return;
    SetState(ProbleState::Complete);
    PlayUISound("reward");
}

TaskOf<bool> DailyProblemWindow::LoadTopic(DailyFriendEntry entry) {
    SetState(ProbleState::Loading);
    progressText->SetText(Fill(GetText("{{name}} 正在出题..."), {{"name", entry.friendName}}));
    speaker->SetNpc(entry.friendCode);  // loads while the question is on its way
    auto today = co_await DailyChatService::Current().GetChatTopic(entry.relationId);
    // A failed fetch, no topic today and a topic already answered, perhaps in the chat window, are
    // treated alike: the player is told and the friend is skipped.
    if (!today || !today.data || today.data->topic.topicId == 0 || today.data->result) {
        Log::Warning("[DailyProblemWindow] {} 无可答题（0810 起需经 FRIEND_DAILY_CHAT 推送）: {}", entry.friendName,
                     today.errorMessage);
        Toast(Fill(GetText("获取 {{friendName}} 题目失败，跳过"), {{"friendName", entry.friendName}}));
        co_return false;
    }
    ChatTopicModel& topic = today.data->topic;
    currentTopicId = topic.topicId;
    friendNameText->SetText(entry.friendName);
    dialogueText->SetText(topic.dialogue);
    // Sorted by position, so the order on the screen doesn't depend on the order in which the
    // choices came.
    std::ranges::sort(topic.choices, {}, &ChatChoiceModel::position);
    ChatChoiceItem::Offer(*choiceItemPrefab, *choicesContainer, topic.choices,
                          {this, &DailyProblemWindow::OnChoiceClicked});
    // Comes last, so the question area appears with its texts and choices in place.
    SetState(ProbleState::Question);
    co_return true;
}

// ---- The answers

void DailyProblemWindow::OnChoiceClicked(const ChatChoiceModel& choice) {
    // The index is valid here, because Question is only reached from the loop in
    // AdvanceToNextFriend. SubmitAnswer leaves this state before it sends, so a second click has
    // no effect.
    if (state == ProbleState::Question) Start(SubmitAnswer(friends[currentIndex], choice));
}

Task DailyProblemWindow::SubmitAnswer(DailyFriendEntry entry, ChatChoiceModel choice) {
    SetState(ProbleState::Loading);
    progressText->SetText(GetText("提交中..."));
    ChatChoiceItem::Withdraw(*choicesContainer);
    // No onReplyShown is passed: this window shows only the change in the metric, while the
    // friend's reply still goes into the chat history.
    const auto chat = DailyChatService::Current().Chat(entry.relationId, currentTopicId, choice);
    Tell(chat, {.refused = "答题失败"});
    const auto answer = co_await chat;
    // A failed answer ends in Result as well, so the player can go on to the next friend.
    SetState(ProbleState::Result);
    if (!answer) {
        Log::Warning("[DailyProblemWindow] 答题失败: {}", answer.errorMessage);
        // A refusal gets a plain sentence; for other failures the error's own message is shown.
        co_return resultMetricText->SetText(answer.fate == Fate::Refused ? GetText("答题失败") : answer.errorMessage);
    }
    ShowResult(entry, *answer.data);
}

void DailyProblemWindow::ShowResult(const DailyFriendEntry& entry, const FriendChatResult& result) {
    const std::string& name = entry.friendName;
    // A result that names no field is shown under the general word for affection.
    const std::string field =
        result.metricField.empty() ? GetText("好感") : FavorabilityChangeWindow::FormatMetricField(result.metricField);
    const std::string deltaText = FavorabilityChangeWindow::FormatDelta(result.deltaApplied);
    resultMetricText->SetText(name + "\n" + field + " " + deltaText);
    Log::Info("[DailyProblemWindow] {} 答题完成: {} {}, {}/{}", name, field, deltaText, result.metricValue,
              result.metricBase);
    Toast(Fill(GetText("{{friendName}} {{field}} {{deltaText}}"),
               {{"friendName", name}, {"field", field}, {"deltaText", deltaText}}));
}

REGISTER(DailyProblemWindow)

}  // namespace MainGame
