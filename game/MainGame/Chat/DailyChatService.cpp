/*
 * Moves the friends' questions and the player's answers between the server and the inbox, and
 * keeps a badge for each relation in step. Questions arrive by push, by a full refresh, by a fetch
 * for one relation or by the task watch's extra pull, and each way ends in the inbox and then at
 * the badges. answersGiven ties these ways together: a fetch during which it changed is thrown
 * away and repeated, since it could reopen an answered question. An answer runs in a slot for its
 * relation, writes the player's line at once and leaves the friend's reply to a delayed task.
 * Initialize begins a session and Forget empties it.
 */
#include "MainGame/Chat/DailyChatService.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Chat/ChatContentConfigService.h"
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"

namespace MainGame {
namespace {

constexpr std::string_view NoHub = "API Hub 不可用: ";

// Without a red dot module this does nothing.
void SetRedDot(int32_t relationId, int count) {
    if (auto* redDot = ServiceContainer::Find<IRedDotModule>())
        redDot->SetCount(DailyChatService::RedDotPath(relationId), count);
}

// In the player's language, as far as the table knows its words.
DailyChatArrivedFact WithLocalContent(DailyChatArrivedFact fact) {
    const ChatContentConfigService& table = ChatContentConfigService::Current();
    // Until the table is loaded the server's own words stand. The translation on
    // TableArrivedSignal catches up on questions that are still open.
    if (!table.IsLoaded()) return fact;
    fact.dialogue = table.ResolveDialogue(fact.topicId, fact.dialogue);
    for (DailyChatChoiceData& choice : fact.choices) {
        // The same range that the inbox accepts as a table id. Other choices keep the server's
        // texts, as do those for which the table yields an empty string.
        if (choice.choiceId < 1 || choice.choiceId > INT32_MAX) continue;
        const ChatChoiceConfig* row = table.TryGetChoice(static_cast<int32_t>(choice.choiceId));
        if (std::string text = table.ResolveChoiceText(row); !text.empty()) choice.choiceText = std::move(text);
        if (std::string reply = table.ResolveReply(row); !reply.empty()) choice.reply = std::move(reply);
    }
    return fact;
}

}  // namespace

DailyChatService& DailyChatService::Current() {
    return Application::Current().Service<DailyChatService>();
}

DailyChatService::DailyChatService()
    : DataService("DailyChatService"),
      inbox(ServiceContainer::Find<NpcCatalogConfigSO>()),
      refresh(*this, state, {}, [this] { return RefreshAllCore(); }) {
    On(&DailyChatService::OnDailyChatArrived);
    FriendDataCache::Current().CacheUpdated.Add({this, &DailyChatService::NameStrangers});
    OnInvalidated(DomainId::Chat, "聊天域", "触发权威重拉", [this] { refresh.RefreshFromServer(); });
    // One handler for both signals: a change of language, and a table that arrives after the
    // questions did. It takes its argument as auto because it needs nothing from either signal.
    const auto translate = [this](const auto&) {
        inbox.TranslateQuestions([](ChatTopicModel& topic) { ChatContentConfigService::Current().Enrich(topic); });
    };
    SignalBus::Subscribe<LocalizationLanguageChangedSignal>({this, translate});
    SignalBus::Subscribe<TableArrivedSignal>({this, translate});
    Log::Info("{}已订阅 FRIEND_DAILY_CHAT（DailyChatArrivedFact）", LogPrefix);
}

// The player's look is set before the refresh, because restored answers keep the config that they
// were added with.
void DailyChatService::Initialize() {
    InitializeForSession();
    RefreshPlayerConfig();
    taskWatch.Begin();
    refresh.RefreshIfStale();  // the login and the town both call this
}

void DailyChatService::RefreshPlayerConfig() {
    inbox.SetPlayerConfig(PlayerSkinResolver::LookOf(UserDataService::Current().Profile()));
}

// The badges go first: their paths come from the relation ids of the conversations, which Clear
// removes.
void DailyChatService::Forget() {
    taskWatch.End();
    for (const ConversationViewData* conversation : GetConversations()) SetRedDot(conversation->relationId, 0);
    inbox.SetPlayerConfig(nullptr);
    inbox.Clear();
    state.ClearSilently();
}

// ---- Questions

void DailyChatService::OnDailyChatArrived(const DailyChatArrivedFact& fact) {
    if (fact.relationId < 1) return;
    // Only the server knows whether this is news. All friends ask at once.
    if (inbox.IsPast(fact.relationId, fact.topicId)) return void(refresh.RefreshFromServer());
    // Past topics have been sent to a refresh above, because ApplyPush would drop them as
    // duplicates. A repeat of the question that is still open does get here and is dropped there
    // by its id.
    inbox.ApplyPush(WithLocalContent(fact));
    UpdateUnreadRedDot(fact.relationId);
}

// What the server has said before the player's latest answer would undo that, so it is asked again.
template <class Request>
std::invoke_result_t<Request, const GameServerApiHub&> DailyChatService::AskForNewest(std::string_view noHubLine,
                                                                                      Request request) {
    // If answersGiven is 4 when the request leaves and 5 when it returns, the result is dropped
    // and asked for again, at most MostTries times. A failed request is returned at once. The
    // request is passed on without a move because the next round needs it.
    for (int tries = 0; tries < MostTries; ++tries) {
        const int32_t answersBefore = answersGiven;
        auto topics = co_await Ask(noHubLine, request);
        if (!topics || answersGiven == answersBefore) co_return topics;
    }
    // Every try was overtaken. This is reported as a failure, so callers leave the inbox as it is.
    co_return NotSent("网络连接不稳定，请检查网络后重试", ServerErrorCode::NetworkError);
}

TaskOf<bool> DailyChatService::RefreshAllCore() {
    co_await ChatContentConfigService::Current().WaitLoaded(LocalConfigWaitSeconds);
    const auto topics = co_await AskForNewest("API Hub 不可用，初始化拉取跳过: ",
                                              [](auto& hub) { return hub.friends.GetChatTopics(); });
    // A failed fetch skips only this step. Conversations that came by push still get their names
    // and badges below.
    if (topics && topics.data) ApplyTopics(*topics.data);
    // Comes after the topics, since ApplyFriends can only name conversations that exist.
    co_await FetchIdentities();
    RebuildRedDots();
    Log::Info("{}Initialize 完成", LogPrefix);
    co_return topics.IsSuccess();
}

// Adopting goes first. The open question is already applied, so the inbox would skip its answered
// version as a duplicate and it would stay open. The returned number covers new topics only, not
// adopted answers.
int DailyChatService::ApplyTopics(std::span<const AnsweredChatTopicModel> topics) {
    for (const AnsweredChatTopicModel& topic : topics) AdoptAnswer(topic.relationId, topic);
    return inbox.ApplyTopics(topics);
}

// The server has an answer to what is still open here: it was given on another phone.
void DailyChatService::AdoptAnswer(int32_t relationId, const AnsweredChatTopicModel& answered) {
    // While an answer from here is on its way, SendAnswer writes its lines itself. Adopting it too
    // would put them into the history twice.
    const bool isOurs = answers.IsBusy(std::to_string(relationId));
    if (!answered.answered || isOurs || !inbox.IsOpen(relationId, answered.topic.topicId)) return;
    // An adopted answer counts like one given here, so other fetches that are still on their way
    // are repeated.
    ++answersGiven;
    inbox.ApplyAnswer(relationId, answered.topic.topicId, answered.chosenText,
                      answered.result ? answered.result->reply : "");
    UpdateUnreadRedDot(relationId);
}

// The roster is the friends' service's, which may have it already. The player has not asked for it.
Task DailyChatService::FetchIdentities() {
    FriendDataService& friends = FriendDataService::Current();
    const auto isStranger = [&](const ConversationViewData* one) { return !friends.TryGetViewData(one->relationId); };
    if (!co_await friends.EnsureLoadedQuietly()) co_return;
    // A loaded roster may be older than the friendship. It is fetched anew only if some
    // conversation's relation is not in it.
    if (std::ranges::any_of(GetConversations(), isStranger)) co_await friends.Reconcile();
    inbox.ApplyFriends(FriendDataCache::Current().GetAll());
}

// The roster may come long after their questions.
void DailyChatService::NameStrangers() {
    // The check keeps roster updates quiet when everybody has a name, because ApplyFriends raises
    // OnChanged even if it finds nobody.
    const auto isUnnamed = [](const ConversationViewData* one) { return one->needsBackfill; };
    if (std::ranges::any_of(GetConversations(), isUnnamed)) inbox.ApplyFriends(FriendDataCache::Current().GetAll());
}

Command<AnsweredChatTopicModel> DailyChatService::GetChatTopic(int32_t relationId) {
    return Run(FetchTopic(relationId));
}

// Adopts another phone's answer before applying the topic, for the same reason as ApplyTopics. A
// success without data is applied as an empty topic, which still marks the relation as fetched.
// Names are fetched in a task of their own, so the caller doesn't wait for them.
CommandTask<AnsweredChatTopicModel> DailyChatService::FetchTopic(int32_t relationId) {
    auto topic = co_await AskForNewest(NoHub, [=](auto& hub) { return hub.friends.GetChatTopic(relationId); });
    if (!topic) co_return topic;
    if (topic.data) AdoptAnswer(relationId, *topic.data);
    inbox.ApplyTopic(relationId, topic.data.value_or(AnsweredChatTopicModel()));
    UpdateUnreadRedDot(relationId);
    // Somebody who was met after the last refresh would go by a number.
    if (const auto* conversation = GetConversation(relationId); conversation && !conversation->npcConfig)
        Start(FetchIdentities());
    co_return topic;
}

// ---- Answers

Command<FriendChatResult> DailyChatService::Chat(int32_t relationId, int32_t topicId, const ChatChoiceModel& choice,
                                                 Delegate<void(const FriendChatResult&)> onReplyShown) {
    // The slot's key is the relation id as text. AdoptAnswer asks for the same key, so the two
    // must stay alike.
    return answers.Run(SendAnswer(relationId, topicId, choice, std::move(onReplyShown)), std::to_string(relationId));
}

// The choice is taken by value, because the coroutine goes on after the caller's reference may be
// gone.
CommandTask<FriendChatResult> DailyChatService::SendAnswer(int32_t relationId, int32_t topicId, ChatChoiceModel choice,
                                                           Delegate<void(const FriendChatResult&)> onReplyShown) {
    // Stays empty unless a look at today's topic finds that the server holds an answer to this
    // very question.
    std::optional<AnsweredChatTopicModel> given;
    const auto lookUp = [&] { return LookUpAnswer(relationId, topicId, given); };
    auto chat = co_await AskUntilKnown(
        NoHub, [=](auto& hub) { return hub.friends.Chat(relationId, topicId, choice.position); },
        {.twice = Twice::IsRefused, .refetch = lookUp, .hasHappened = [&] { return given.has_value(); }});
    if (chat.fate == Fate::Refused) co_await lookUp();  // it may have been answered on another phone
    if (!chat && !given) co_return chat;
    // The server's stored answer takes the place of the lost or refused one. It may differ from
    // the choice clicked here, so the text and the reply are taken from it as well. LookUpAnswer
    // fills `given` only when it has a result.
    if (!chat.data) {
        choice = {.choiceText = given->chosenText, .reply = given->result->reply};
        chat = {};
        chat.Succeed();
        chat.data = given->result;
    }
    // Raised along with the local answer, so that a fetch begun earlier is repeated instead of
    // reopening the question.
    ++answersGiven;
    RefreshPlayerConfig();  // he may have changed his looks
    // Given without the reply, which DelayedReply adds. Passing it here too would show it twice.
    inbox.ApplyAnswer(relationId, topicId, choice.choiceText);
    Start(DelayedReply(relationId, choice.reply, *chat.data, onReplyShown));
    PublishFact(FriendMetricChangedFact{.relationId = chat.data->relationId, .metricValue = chat.data->metricValue});
    UpdateUnreadRedDot(relationId);
    co_return chat;
}

// Among the topics, when the server's own word on it was lost.
TaskOf<bool> DailyChatService::LookUpAnswer(int32_t relationId, int32_t topicId,
                                            std::optional<AnsweredChatTopicModel>& given) {
    auto today = co_await FetchTopic(relationId);
    // The topic must match, since the friend may have moved on to another question. The return
    // value tells only whether the lookup worked, not whether it found an answer.
    if (today.data && today.data->result && today.data->topic.topicId == topicId) given = std::move(today.data);
    co_return today.IsSuccess();
}

// Everything is held by value, since this outlives SendAnswer. The turn is held until the
// coroutine ends, so it covers the wait, the reply and onReplyShown.
Task DailyChatService::DelayedReply(int32_t relationId, std::string reply, FriendChatResult result,
                                    Delegate<void(const FriendChatResult&)> onReplyShown) {
    // Begun before the answer's gain is told, which may set off a story.
    const Attention::Turn turn = Attention::Current().Seize("a reply on its way", Attention::Lets::PopUps);
    // Without a reply there is nothing to wait for, but onReplyShown is still called.
    if (!reply.empty()) co_await Seconds(ReplyDelaySeconds, Clock::Scaled);
    inbox.AppendReply(relationId, reply);
    onReplyShown(result);
}

// In case a push was lost.
Task DailyChatService::PullChatTopics() {
    // A full refresh does the same work, so a second request is spared.
    if (refresh.IsBusy()) co_return;
    const auto topics =
        co_await AskForNewest("API Hub 不可用，补偿拉取跳过: ", [](auto& hub) { return hub.friends.GetChatTopics(); });
    if (!topics) co_return Log::Warning("{}补偿拉取失败: {}", LogPrefix, topics.errorMessage);
    // Without new topics, names and badges need no pass. Adopted answers have already updated
    // theirs in AdoptAnswer.
    if (!topics.data || ApplyTopics(*topics.data) == 0) co_return;
    co_await FetchIdentities();
    RebuildRedDots();
}

// ---- Badges

std::string DailyChatService::RedDotPath(int32_t relationId) {
    return fmt::format("{}/{}", RedDotNodeKeys::Message, relationId);
}

void DailyChatService::MarkRead(int32_t relationId) {
    inbox.MarkRead(relationId);
    SetRedDot(relationId, 0);
}

void DailyChatService::UpdateUnreadRedDot(int32_t relationId) const {
    const ConversationViewData* conversation = GetConversation(relationId);
    // The bool becomes a count of 1 or 0. The open question decides, not unreadCount, so a badge
    // that MarkRead has put out can light up again with the next update.
    SetRedDot(relationId, conversation && conversation->HasOpenQuestion());
}

void DailyChatService::RebuildRedDots() const {
    for (const ConversationViewData* conversation : GetConversations()) UpdateUnreadRedDot(conversation->relationId);
}

}  // namespace MainGame
