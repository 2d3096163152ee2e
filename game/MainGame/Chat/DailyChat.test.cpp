/*
 * Tests the daily chat below its windows, in two layers. The inbox is fed by hand with pushes,
 * topics and answers and must count a topic once however it comes. The service runs against a
 * local server that delays, refuses or cuts requests and can lose its pushes. There the badges
 * tell how many questions are open, and the number of messages tells whether something was said
 * twice or not at all.
 */
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

constexpr const char* TopicPath = "/game/friend/chat/topic";

// Topics answered and received come first, then the messages in order, with > before the player's
// words and < before the friend's.
std::string Lines(const ConversationViewData& conversation) {
    std::string text = fmt::format("{}/{}", conversation.chatDoneCount, conversation.chatTotalCount);
    for (const MessageViewData& message : conversation.messages) text += (message.isSelf ? " >" : " <") + message.text;
    return text;
}

// ---- The inbox

TEST(DailyChatInbox, CountsATopicOnceWhicheverWayItComes) {
    LogCapture log;
    Application application;
    DailyChatInbox inbox(nullptr);
    int changes = 0;
    inbox.OnChanged.Add({&application, [&] { ++changes; }});
    // The last value, 2 to the power of 40, does not fit into the 32 bits of a choiceId. It must
    // come out as 0, which means no id, and not as some cut-off number.
    const DailyChatArrivedFact tea{
        .relationId = 7, .topicId = 3, .dialogue = "tea?", .choices = {{1, "yes", "good", int64_t(1) << 40}}};

    // Without a relation there is no conversation to put it in, so it is dropped and OnChanged
    // stays silent.
    inbox.ApplyPush({.topicId = 3});
    inbox.ApplyPush(tea);
    inbox.ApplyPush(tea);
    // The same topic from a fetch after two pushes is nothing new: it returns 0, and the one
    // change is that of the first push.
    EXPECT_EQ(inbox.ApplyTopic(7, {.topic = {.topicId = 3, .dialogue = "tea?"}}), 0);
    EXPECT_EQ(changes, 1);
    ASSERT_EQ(inbox.GetConversations().size(), 1u);
    const ConversationViewData& chat = *inbox.GetConversation(7);
    EXPECT_EQ(chat.pendingChat->choices.at(0).choiceId, 0);

    // With no topic id it cannot be known as a repeat, so it counts as unread. The same words are
    // not added as a second line, and the total stays at 1.
    inbox.ApplyPush({.relationId = 7, .dialogue = "tea?"});  // no topic, no choices
    EXPECT_EQ(chat.unreadCount, 2);
    // Topic 4 is not the one that is open: the words are added, but the question stays open.
    inbox.ApplyAnswer(7, 4, "what?");
    EXPECT_TRUE(chat.HasOpenQuestion());
    inbox.ApplyAnswer(7, 3, "yes");
    // A second answer to the same topic adds its lines again, yet the topic is counted as done
    // only once, hence 1/1.
    inbox.ApplyAnswer(7, 3, "yes", "good");
    EXPECT_EQ(Lines(chat), "1/1 <tea? >what? >yes >yes <good");
    EXPECT_FALSE(inbox.IsTopicFetched(7));

    // The same topic id under another relation is a topic of its own. As it was answered already,
    // question, answer and reply all come at once and nothing is unread.
    inbox.ApplyTopic(8, {.topic = {.topicId = 3, .dialogue = "tea?"},
                         .answered = true,
                         .chosenText = "no",
                         .result = FriendChatResult{.reply = "pity"}});
    EXPECT_EQ(Lines(*inbox.GetConversation(8)), "1/1 <tea? >no <pity");
    EXPECT_EQ(inbox.GetConversation(8)->unreadCount, 0);
}

// ---- The service

DailyChatService& Chats() {
    return DailyChatService::Current();
}

int Badges() {
    return ServiceContainer::Find<IRedDotModule>()->GetCount("Message");
}

std::string DescribeChats(DailyChatService& service) {
    std::string text = fmt::format("badges={}", Badges());
    for (const ConversationViewData* each : service.GetConversations())
        text += fmt::format("\n{} {}", each->relationId, Lines(*each));
    return text;
}

// Only the registration at program start matters; the variable itself is never read.
[[maybe_unused]] const bool mirrored = AddMirrors({MirrorOf<DailyChatService>("chats", DescribeChats)});

// The last of them is not yet at the top of his scale.
Command<FriendChatResult> AnswerAt(size_t place, Delegate<void(const FriendChatResult&)> onReplyShown = {}) {
    // The conversation at this place must have a question, as pendingChat is read without a check;
    // at throws if the place or the first choice is missing.
    const ConversationViewData& chat = *Chats().GetConversations().at(place);
    return Chats().Chat(chat.relationId, chat.pendingChat->topicId, chat.pendingChat->choices.at(0), onReplyShown);
}

// Place 2 serves where the answer must have its full effect, and place 0 gives the case of another
// friend.
const CommandCase ChatCommands[] = {
    {.name = "Answer",
     .path = "/game/friend/{relationId}/chat",
     .send = [] { return Succeeded(AnswerAt(2)); },
     .effect = InAccount({"counts", "evt.friend.chatted"}),
     .sendToAnother = [] { return Succeeded(AnswerAt(0)); },
     .told = Told{.refused = "回答失败，请重试",
                  .screen = PanelType::MainMessageWindow,
                  .taps = {"Selection_1"},
                  .context = [] { return Chats().GetConversations().at(2)->relationId; }}},
};
INSTANTIATE_TEST_SUITE_P(Chat, Commands, testing::ValuesIn(ChatCommands), NameOfCommand);

TEST(DailyChat, TheReplyFollowsTheAnswerAndALostAnswerStillCloses) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    ASSERT_EQ(Badges(), 3);
    const ConversationViewData& chat = *Chats().GetConversations().at(2);
    EXPECT_EQ(chat.messages.at(0).npcConfig->identityCode, "ltc");

    // Taken inside the callback, to show that the reply is already among the messages when
    // onReplyShown is called.
    size_t linesAtReply = 0;
    stage.Wait(AnswerAt(2, {&stage.App(), [&](const FriendChatResult&) { linesAtReply = chat.messages.size(); }}));
    // When the command is done there are the question and the player's answer; the reply follows
    // within the next 1.5 seconds.
    ASSERT_EQ(chat.messages.size(), 2u);
    EXPECT_NE(chat.messages[1].playerConfig, nullptr);
    EXPECT_EQ(Badges(), 2);
    stage.Run(1.5);
    EXPECT_EQ(linesAtReply, 3u);

    const ConversationViewData& other = *Chats().GetConversations().at(0);
    // The server's answer is lost, yet the chat must go the same way: two lines, one badge less,
    // then the reply.
    stage.server.Cut("/game/friend/{relationId}/chat");
    stage.Wait(Chats().Chat(other.relationId, other.pendingChat->topicId, other.pendingChat->choices.at(1)));
    EXPECT_EQ(other.messages.size(), 2u);
    EXPECT_EQ(Badges(), 1);
    stage.Run(1.5);
    EXPECT_EQ(other.messages.size(), 3u);

    // The 503 hits only the first attempt. The command still succeeds by sending again, and the
    // three lines show that the player's words were not doubled.
    stage.server.Refuse("/game/friend/{relationId}/chat", "", {.status = 503});
    ASSERT_TRUE(stage.Wait(AnswerAt(1).truth));
    stage.Run(2);
    EXPECT_EQ(Chats().GetConversations().at(1)->messages.size(), 3u) << "what had to be sent twice is said once";
}

TEST(DailyChat, WhatWasAnsweredOnAnotherPhoneShowsThatAnswer) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    const ConversationViewData& chat = *Chats().GetConversations().at(0);
    // A copy, because answering changes the conversation while its texts are still needed below.
    const std::vector<ChatChoiceModel> choices = chat.pendingChat->choices;
    // Without pushes the client cannot know of the other phone and still shows the question as
    // open.
    stage.server.LosePushes(true);
    stage.server.Edit(stage.Number(), [&](auto&, auto& player) {
        for (auto& one : player.relations)
            if (one.id == chat.relationId) one.position = choices.at(1).position;
    });
    // He sends the first choice, but the server already holds the second. The command succeeds,
    // and the messages must show the second choice with its reply.
    EXPECT_TRUE(stage.Wait(AnswerAt(0)));
    stage.Run(1.5);
    ASSERT_EQ(chat.messages.size(), 3u);
    EXPECT_EQ(chat.messages[1].text, choices[1].choiceText);
    EXPECT_EQ(chat.messages[2].text, choices[1].reply);
}

TEST(DailyChat, ATopicThatComesRoundAgainIsANewQuestion) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    // Ten days are enough for topics to return. A topic known from an earlier day must open again,
    // so each day starts with three badges and ends with one.
    for (int day = 1; day <= 10; ++day) {
        ASSERT_EQ(Badges(), 3) << "on day " << day;
        for (size_t place : {0, 1}) ASSERT_TRUE(stage.Wait(AnswerAt(place)));
        stage.Run(2);
        ASSERT_EQ(Badges(), 1);
        stage.Suspend(24h);
        stage.Wait(Chats().Reconcile());
    }
    EXPECT_TRUE(stage.Wait(AnswerAt(2))) << "also to whoever has left all questions open";
}

TEST(DailyChat, NoneOfTheQuestionsThatComeRoundIsLostWithAnAnswer) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    // All three are answered first, so any badge at the end comes from the new round.
    for (const size_t place : {0, 1, 2}) ASSERT_TRUE(stage.Wait(AnswerAt(place)));
    stage.server.Refuse(TopicPath, "", {.status = 503});
    // Clearing chatDay makes the friends ask again on the same day, and TellQuestions sends the
    // pushes while the next fetch is refused.
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) {
        for (auto& friendOfHis : player.relations) friendOfHis.chatDay.clear();
        localserver::TellQuestions(world, player);
    });
    stage.Run(25);
    EXPECT_EQ(Badges(), 3);
}

TEST(DailyChat, AnOlderListAsksNothingAgain) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    stage.server.Delay(TopicPath, 8s);
    // Not waited for: this request goes out before the answer, and its result arrives after it.
    Chats().GetChatTopic(Chats().GetConversations().at(0)->relationId);
    stage.Run(0.5);
    stage.server.Cut("/game/friend/{relationId}/chat");
    ASSERT_TRUE(stage.Wait(AnswerAt(0)));
    // By now the older list is in. It must not open the answered question again, so three badges
    // less one remain.
    stage.Run(10);
    EXPECT_EQ(Badges(), 2);
}

// The chat that he opens knows already that his lost answer has arrived.
TEST(DailyChat, AnOlderListOfAllFriendsHasNothingSaidTwice) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    const ConversationViewData& chat = *Chats().GetConversations().at(0);
    stage.server.Delay(TopicPath, 8s);
    // Makes the service fetch the topics of all friends; this is the list that comes late.
    SignalBus::Publish(DomainInvalidatedSignal{.domain = DomainId::Chat, .meta = DomainEventMeta::CreateCommand()});
    stage.Run(0.5);
    stage.server.Cut("/game/friend/{relationId}/chat");
    // Not waited for yet, so that the fetch for this one chat can run while the lost answer is
    // still unsettled.
    const auto answered = AnswerAt(0).truth;
    stage.Run(2);
    stage.Wait(Chats().GetChatTopic(chat.relationId));
    EXPECT_TRUE(stage.Wait(answered));
    stage.Run(10);
    // Question, answer and reply stand there once each, although the answer was learned from more
    // than one source.
    EXPECT_EQ(chat.messages.size(), 3u);
}

TEST(DailyChat, MidnightBringsAnotherQuestion) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    const int32_t relationId = Chats().GetConversations().at(0)->relationId;
    // The number is copied, as the open question is replaced by the Reconcile below.
    const int32_t yesterday = Chats().GetConversation(relationId)->pendingChat->topicId;
    // Nine hours take the stage past midnight, without a whole day going by.
    stage.Suspend(9h);
    stage.Wait(Chats().Reconcile());
    EXPECT_NE(Chats().GetConversation(relationId)->pendingChat->topicId, yesterday);
}

TEST(DailyChat, YesterdaysQuestionTakesNoAnswer) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    const int32_t relationId = Chats().GetConversations().at(0)->relationId;
    // Copied whole, so that yesterday's topic and choices can still be sent after today's have
    // taken their place.
    const PendingDailyChat yesterday = *Chats().GetConversation(relationId)->pendingChat;
    stage.Suspend(24h);
    stage.Wait(Chats().Reconcile());
    EXPECT_FALSE(stage.Wait(Chats().Chat(relationId, yesterday.topicId, yesterday.choices.at(0))));
    // Today's question can be answered, so the failure above was due to the old topic and not to
    // the connection.
    EXPECT_TRUE(stage.Wait(AnswerAt(0)));
}

TEST(DailyChat, AnInvalidationDuringARefreshIsNotLost) {
    PlayerStage stage;
    stage.Enter();
    stage.server.Delay(TopicPath, 2s);
    Chats().Initialize();
    // One second into a delay of two, the first fetch is still under way when the signal comes.
    stage.Run(1);
    // Without pushes the signal is the only hint of the new friend.
    stage.server.LosePushes(true);
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) { localserver::Befriend(world, player, "jmy"); });
    SignalBus::Publish(DomainInvalidatedSignal{.domain = DomainId::Chat, .meta = DomainEventMeta::CreateCommand()});
    stage.Run(3);
    // Three friends and the new one: the fetch under way was followed by another that knows her.
    EXPECT_EQ(Badges(), 4);
}

TEST(DailyChat, ANewFriendsQuestionSurvivesAnAnswerToAnother) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    stage.server.LosePushes(true);
    int32_t friendId = 0;
    stage.server.Edit(stage.Number(),
                      [&](auto& world, auto& player) { friendId = localserver::Befriend(world, player, "jmy").id; });
    stage.server.Delay(TopicPath, 2s);
    // The fetch for the new friend takes two seconds, and the answer to another friend is given
    // meanwhile. Its result must still be used, as no push tells of her.
    const auto topic = Chats().GetChatTopic(friendId);
    ASSERT_TRUE(stage.Wait(AnswerAt(0)));
    ASSERT_TRUE(stage.Wait(topic));
    EXPECT_NE(Chats().GetConversation(friendId), nullptr);
    // Three questions and the new one, less the one answered.
    EXPECT_EQ(Badges(), 3);
}

TEST(DailyChat, ANewFriendsQuestionIsToldAlsoWhenAnotherIsAnsweredFirst) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    // Here the pushes do arrive, so the new question is told by the server and must outlast the
    // answer that follows at once: 3 + 1 - 1 = 3.
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) { localserver::Befriend(world, player, "jmy"); });
    ASSERT_TRUE(stage.Wait(AnswerAt(0)));
    stage.Run(2);
    EXPECT_EQ(Badges(), 3);
}

// Each answer of the player overtakes what the server was asked before it.
TEST(DailyChat, AsksNotForEverWhileThePlayerAnswers) {
    PlayerStage stage;
    stage.Enter();
    // Four more friends make seven conversations: places 0 to 5 are answered, and the topic of
    // place 6 is asked for.
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) {
        for (const char* code : {"jmy", "wdt", "lcy", "lx"}) localserver::Befriend(world, player, code);
    });
    stage.LoadCaches();
    const int before = stage.server.Requests(TopicPath);
    // A list takes two seconds and an answer comes about every 1.5, so answers keep overtaking the
    // lists.
    stage.server.Delay(TopicPath, 2s, 99);
    const auto topic = Chats().GetChatTopic(Chats().GetConversations().at(6)->relationId);
    for (size_t place = 0; place < 6; ++place) {
        ASSERT_TRUE(stage.Wait(AnswerAt(place)));
        stage.Run(1.5);
    }
    ASSERT_TRUE(topic.IsReady());
    // Six answers lead to three requests and no more; after that the fetch ends although the
    // player went on answering.
    EXPECT_EQ(stage.server.Requests(TopicPath) - before, 3);
}

TEST(DailyChat, PollsOnlyWhileATaskWaitsForAChatInTheMainScene) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    Chats().Initialize();
    Chats().NotifyMainSceneActive(true);
    // Lets the fetch that Initialize starts go out before the counting begins.
    stage.Run(1);
    const auto pollsInAMinute = [&] {
        const int before = stage.server.Requests(TopicPath);
        // Two waits of 30 seconds fit into 62, with a little left over for the requests between
        // them.
        stage.Run(62);
        return stage.server.Requests(TopicPath) - before;
    };
    EXPECT_EQ(pollsInAMinute(), 0);

    // With the pushes lost, the fourth badge can only come from a poll.
    stage.server.LosePushes(true);
    stage.server.Edit(stage.Number(), [](auto& world, auto& player) {
        player.tasks.clear();
        localserver::OpenMainTask(world, player, 1);
        localserver::Befriend(world, player, "jmy");
    });
    // Fresh tasks change the task cache, and that opens the gate of the polling.
    stage.Wait(TaskManager::Current().RefreshFromServer());
    EXPECT_EQ(pollsInAMinute(), 2);
    EXPECT_EQ(Badges(), 4);

    // The task still waits for a chat, but leaving the main scene alone is enough to stop the
    // polling.
    Chats().NotifyMainSceneActive(false);
    EXPECT_EQ(pollsInAMinute(), 0);
}

}  // namespace
}  // namespace MainGame
