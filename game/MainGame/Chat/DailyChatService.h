#pragma once
#include "MainGame/Chat/ChatTaskWatch.h"
#include "MainGame/Chat/DailyChatInbox.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace MainGame {

// The friends' questions of the day and the player's answers. Each relation with an open question has a badge.
class DailyChatService : public DataService {
    DailyChatInbox inbox;

public:
    static constexpr int MostTries = 3;  // of a fetch that the player's answers overtake
    static constexpr double LocalConfigWaitSeconds = 3, ReplyDelaySeconds = 1;

    static DailyChatService& Current();
    DailyChatService();

    void Initialize();  // fetches everything; may be called again
    void NotifyMainSceneActive(bool active) { taskWatch.NotifyMainSceneActive(active); }
    void RefreshPlayerConfig();
    void Dispose() { ResetForLogout(); }

    // Conversations are gone at logout: keep the relation id.
    std::vector<const ConversationViewData*> GetConversations() const { return inbox.GetConversations(); }
    const ConversationViewData* GetConversation(int32_t relationId) const { return inbox.GetConversation(relationId); }
    bool IsTopicFetched(int32_t relationId) const { return inbox.IsTopicFetched(relationId); }
    Event<>& OnChanged = inbox.OnChanged;
    static std::string RedDotPath(int32_t relationId);
    void MarkRead(int32_t relationId);  // also puts out the badge, until the relation's next news

    TaskOf<bool> Reconcile() { return refresh.Reconcile(); }
    Arriving& Arrived() { return refresh; }                            // the friends' questions of today
    Command<AnsweredChatTopicModel> GetChatTopic(int32_t relationId);  // a success without data: none today
    // The player's line is there when it succeeds. The choice's reply follows a second later, then `onReplyShown`.
    Command<FriendChatResult> Chat(int32_t relationId, int32_t topicId, const ChatChoiceModel& choice,
                                   Delegate<void(const FriendChatResult&)> onReplyShown = {});
    CommandSlots answers{*this};  // on their way, by relation

private:
    void Forget() override;
    void OnDailyChatArrived(const DailyChatArrivedFact& fact);
    template <class Request>
    std::invoke_result_t<Request, const GameServerApiHub&> AskForNewest(std::string_view noHubLine, Request request);
    TaskOf<bool> RefreshAllCore();
    int ApplyTopics(std::span<const AnsweredChatTopicModel> topics);
    void AdoptAnswer(int32_t relationId, const AnsweredChatTopicModel& answered);
    Task FetchIdentities();
    void NameStrangers();
    CommandTask<AnsweredChatTopicModel> FetchTopic(int32_t relationId);

    CommandTask<FriendChatResult> SendAnswer(int32_t relationId, int32_t topicId, ChatChoiceModel choice,
                                             Delegate<void(const FriendChatResult&)> onReplyShown);
    Task DelayedReply(int32_t relationId, std::string reply, FriendChatResult result,
                      Delegate<void(const FriendChatResult&)> onReplyShown);
    TaskOf<bool> LookUpAnswer(int32_t relationId, int32_t topicId, std::optional<AnsweredChatTopicModel>& given);
    Task PullChatTopics();

    void UpdateUnreadRedDot(int32_t relationId) const;
    void RebuildRedDots() const;

    DataCache state;
    AuthorityFetch refresh;
    int32_t answersGiven = 0;  // topics that were asked for before the latest one are out of date
    ChatTaskWatch taskWatch{[this] { return Start(PullChatTopics()); }};
};

}  // namespace MainGame
