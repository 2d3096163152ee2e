#pragma once
#include "MainGame/Chat/ConversationViewData.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Label;
class List;
class ScrollView;
}  // namespace engine
namespace ReZazerove {
class RedDotComponent;
}

namespace MainGame {

class CharacterDisplay;
class FriendSimpleItem;

// One conversation in the list.
class MainMessageItem : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(const ConversationViewData& conversation, Delegate<void()> onClicked);
    DESCRIBE(MainMessageItem, Component, friendItem, message, chatCountText, redDotComponent)

private:
    Ref<FriendSimpleItem> friendItem;  // the face, the name and the tap
    Ref<Label> message, chatCountText;
    Ref<RedDotComponent> redDotComponent;
};

// One bubble, and who says it.
class SeasonMessageItem : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(const MessageViewData& line);
    DESCRIBE(SeasonMessageItem, Component, display, message)

private:
    Ref<CharacterDisplay> display;
    Ref<Label> message;
};

// One answer to choose, in the chat and in the quiz.
class ChatChoiceItem : public Component {
public:
    static constexpr bool HasRectangle = true;
    using Listener = Delegate<void(const ChatChoiceModel&)>;

    // In place of those that `parent` has.
    static void Offer(const Template& item, Node& parent, const std::vector<ChatChoiceModel>& choices,
                      const Listener& onClicked);
    static void Withdraw(Node& parent);

    DESCRIBE(ChatChoiceItem, Component, titleText, choiceText)

private:
    Ref<Label> titleText, choiceText;
};

// The list of conversations, and one of them with its open question. Opened with a relation id, it is about that
// conversation alone, and going back closes it.
class MainMessageWindow : public BasePanel {
public:
    DESCRIBE(MainMessageWindow, BasePanel, totalMessageRoot, totalContent, face, seasonRoot, sessionNameText,
             seasonScroll, seasonContent, seasonOtherPrefab, seasonSelfPrefab, sendingSign, choicesParent,
             selectionTemplate, OnBackClicked)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    const ConversationViewData* CurrentConversation() const;
    void OnBackClicked();
    void SwitchToTotal();
    void SwitchToSeason(int32_t relationId);
    void ShowPage(int32_t relationId);
    void RefreshFromStore();
    void FillTotalList();
    void FillSeasonList(const ConversationViewData& conversation);
    void ShowChoicesFor(const ConversationViewData& conversation);

    void OnChoiceSelected(const ChatChoiceModel& choice);
    void OnReplyShown(int32_t relationId, const FriendChatResult& result);

    Ref<Node> totalMessageRoot;
    Ref<List> totalContent;
    Ref<ListFace> face;
    Ref<Node> seasonRoot;
    Ref<Label> sessionNameText;
    Ref<ScrollView> seasonScroll;
    Ref<Node> seasonContent;
    TemplateRef seasonOtherPrefab, seasonSelfPrefab;
    Ref<Node> sendingSign;  // in place of the choices
    Ref<Node> choicesParent;
    TemplateRef selectionTemplate;

    ShownData shown;
    int32_t currentRelationId = 0;  // 0 on the list
    int32_t leftOnRelationId = 0;   // where it opens the next time
    int32_t offeredTopicId = 0;     // whose choices show
    std::string offeredText;        // the first of them, in the language of that time
    bool deepLinkMode = false;
};

}  // namespace MainGame
