/*
 * Draws two pages from the conversations that DailyChatService holds: the list of them, and a
 * single one with its bubbles and choices. currentRelationId decides between the two; ShowPage
 * changes it and clears what the last conversation left, and RefreshFromStore then fills the page.
 * Changes in the store or in its answers lead back to RefreshFromStore, which looks the
 * conversation up anew each time. A tapped choice goes to the service, and OnReplyShown later
 * redraws and tells of a changed favorability.
 */
#include "MainGame/Chat/MainMessageWindow.h"

#include <algorithm>

#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FavorabilityChangeWindow.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/RedDots/RedDotComponent.h"
#include "core/Children.h"
#include "core/formats/Format.h"
#include "ui/Interface.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {
namespace {

constexpr std::string_view Tag = "[MainMessageWindow]", ChoiceIndexKey = "选项{0}";

}  // namespace

// ---- Cells

void MainMessageItem::Setup(const ConversationViewData& conversation, Delegate<void()> onClicked) {
    // The config may be missing; the rarity then falls back to None and the rest of the row is
    // filled all the same.
    const NpcConfigSO* npc = conversation.npcConfig;
    friendItem->Setup({.relationId = conversation.relationId,
                       .friendId = conversation.npcIdentityCode,
                       .displayName = conversation.displayName,
                       .rarity = npc ? npc->characterClass : CharacterClass::None,
                       .npcConfig = npc,
                       .isUnlocked = true});
    friendItem->OnClick = {this, [onClicked](const FriendViewData&) { onClicked(); }};
    message->SetText(conversation.lastMessage);
    chatCountText->node.SetActive(conversation.chatTotalCount > 0);
    chatCountText->SetText(Format("({0}/{1})", conversation.chatDoneCount, conversation.chatTotalCount));
    redDotComponent->SetNodeKey(DailyChatService::RedDotPath(conversation.relationId));
}

void SeasonMessageItem::Setup(const MessageViewData& line) {
    message->SetText(line.text);
    if (line.isSelf)
        display->SetCharacter(line.playerConfig ? line.playerConfig->identityCode : "", CharacterAssetType::Avatar);
    else
        display->SetNpc(line.npcConfig ? line.npcConfig->identityCode : "", CharacterAssetType::Avatar);
}

void ChatChoiceItem::Offer(const Template& item, Node& parent, const std::vector<ChatChoiceModel>& choices,
                           const Listener& onClicked) {
    Withdraw(parent);
    for (const ChatChoiceModel& choice : choices) {
        auto& made = *item.Instantiate(parent).Get<ChatChoiceItem>();
        made.node.SetName("Selection_" + std::to_string(choice.position));
        // The new item is already a child of the parent, which Withdraw has emptied, so the child
        // count is its number: the first reads 1, the second 2, whatever `position` holds.
        made.titleText->SetText(Fill(GetText(ChoiceIndexKey), parent.Children().size()));
        made.choiceText->SetText(choice.choiceText);
        // The listener keeps its own copy of the choice, so a tap doesn't depend on the vector
        // still being there.
        made.node.Get<Button>()->clicked.Add({&made, [onClicked, choice] { onClicked(choice); }});
    }
    parent.SetActive(!choices.empty());
}

void ChatChoiceItem::Withdraw(Node& parent) {
    DestroyChildren(parent);
    parent.SetActive(false);
}

// ---- The two pages

const ConversationViewData* MainMessageWindow::CurrentConversation() const {
    return DailyChatService::Current().GetConversation(currentRelationId);
}

void MainMessageWindow::OnEnter() {
    DailyChatService& chats = DailyChatService::Current();
    const int32_t relationId = GetParameter<int32_t>();
    // Ids start at 1, so 0 or a negative parameter means that no particular conversation was asked
    // for. The flag stays set even if the conversation is missing and the list shows instead;
    // going back then closes the window.
    deepLinkMode = relationId >= 1;
    if (!deepLinkMode) {
        Log::Info("{} OnEnter 无 deep-link（relationId={}），进列表。", Tag, relationId);
        // Reopens the conversation that was showing at the last exit, provided that the store
        // still has it.
        chats.GetConversation(leftOnRelationId) ? SwitchToSeason(leftOnRelationId) : SwitchToTotal();
    } else if (chats.GetConversation(relationId)) {
        Log::Info("{} OnEnter deep-link relationId={}，直进 Season。", Tag, relationId);
        SwitchToSeason(relationId);
    } else {
        Log::Warning("{} OnEnter deep-link relationId={} 无会话记录，降级进列表。", Tag, relationId);
        SwitchToTotal();
        chats.GetChatTopic(relationId);  // somebody new joins the list
    }
    shown.Open(*this, &MainMessageWindow::RefreshFromStore, {chats.OnChanged, chats.answers.changed});
}

void MainMessageWindow::OnExit() {
    // Has to come before ShowPage(0), which resets currentRelationId; after it, the next opening
    // would always land on the list.
    leftOnRelationId = currentRelationId;
    ShowPage(0);
    Log::Info("{} OnExit 已回收活跃项并隐藏选项。", Tag);
}

void MainMessageWindow::OnBackClicked() {
    if (!deepLinkMode) return SwitchToTotal();
    Log::Info("{} 返回：deep-link 模式，直接关闭页面。", Tag);
    ClosePage();
}

// Clearing the bubbles is essential when the conversation changes: FillSeasonList takes the
// children it finds for the first messages of the same conversation. This only empties and
// switches, so the caller has to see to the filling.
void MainMessageWindow::ShowPage(int32_t relationId) {
    currentRelationId = relationId;
    offeredTopicId = 0;
    DestroyChildren(*seasonContent);
    ChatChoiceItem::Withdraw(*choicesParent);
    totalMessageRoot->SetActive(relationId == 0);
    seasonRoot->SetActive(relationId != 0);
}

void MainMessageWindow::SwitchToTotal() {
    ShowPage(0);
    shown.DrawSoon();
}

void MainMessageWindow::SwitchToSeason(int32_t relationId) {
    DailyChatService& chats = DailyChatService::Current();
    ShowPage(relationId);
    chats.MarkRead(relationId);
    // Asks for a drawing of what the store has already, before a topic that is not yet fetched is
    // requested.
    shown.DrawSoon();
    if (chats.IsTopicFetched(relationId)) return;
    Log::Info("{} SwitchToSeason relationId={} 话题未缓存，异步拉取。", Tag, relationId);
    chats.GetChatTopic(relationId);
}

void MainMessageWindow::RefreshFromStore() {
    const ConversationViewData* conversation = CurrentConversation();
    if (!conversation && currentRelationId != 0) {
        Log::Warning("{} 当前会话 relationId={} 已不在存储，回列表。", Tag, currentRelationId);
        // ShowPage is enough here, as the list is filled further down in this same call.
        ShowPage(0);
    }
    if (!conversation) return FillTotalList();
    sessionNameText->SetKey(conversation->displayName);
    // The choices are settled before FillSeasonList, which may lay the page out at once and scroll
    // it.
    ShowChoicesFor(*conversation);
    FillSeasonList(*conversation);
}

// Open questions come first.
void MainMessageWindow::FillTotalList() {
    std::vector<const ConversationViewData*> conversations = DailyChatService::Current().GetConversations();
    // Stable, so that the store's order holds within both groups: with open questions in B and D,
    // the order A B C D becomes B D A C.
    std::ranges::stable_partition(conversations, &ConversationViewData::HasOpenQuestion);
    std::vector<int32_t> relationIds;
    for (const ConversationViewData* conversation : conversations) relationIds.push_back(conversation->relationId);

    face->Show(DailyChatService::Current().Arrived(), relationIds.empty());
    // The row filler keeps ids instead of pointers and looks each conversation up when its row is
    // filled, since the store may have changed by then. A row whose conversation has gone is left
    // as it is.
    totalContent->Fill(static_cast<int>(relationIds.size()), [this, relationIds](Node& row, int index) {
        const int32_t relationId = relationIds[static_cast<size_t>(index)];
        if (const auto* conversation = DailyChatService::Current().GetConversation(relationId))
            row.Get<MainMessageItem>()->Setup(*conversation, {this, [=, this] { SwitchToSeason(relationId); }});
    });
    Log::Info("{} FillTotalList 会话数={}。", Tag, relationIds.size());
}

// A conversation only grows, so the bubbles that are there stay.
void MainMessageWindow::FillSeasonList(const ConversationViewData& conversation) {
    // `known` is counted before bubbles are added. With 3 bubbles and 5 messages, the first three
    // are only set up again, while 3 and 4 are instantiated first.
    const size_t known = seasonContent->Children().size(), now = conversation.messages.size();
    for (size_t index = 0; index < now; ++index) {
        // A copy, so lending it the conversation's config leaves the stored message untouched.
        MessageViewData line = conversation.messages[index];
        if (!line.npcConfig) line.npcConfig = conversation.npcConfig;
        if (index >= known) (line.isSelf ? seasonSelfPrefab : seasonOtherPrefab)->Instantiate(*seasonContent);
        seasonContent->Children()[index]->Get<SeasonMessageItem>()->Setup(line);
    }
    // Without a new bubble the scroll position stays, so a redraw doesn't move somebody who is
    // reading further up.
    if (now == known) return;
    // The new bubbles must have their sizes before the scroll position is set, or it would refer
    // to the old height of the content.
    Application::Current().Service<Interface>().LayoutNow(*seasonRoot);
    seasonScroll->SetVertical(0);
}

// Choices that show already stay, or a finger on one of them would lose it.
void MainMessageWindow::ShowChoicesFor(const ConversationViewData& conversation) {
    const bool isSending = DailyChatService::Current().answers.IsBusy(std::to_string(conversation.relationId));
    const bool isOpen = conversation.HasOpenQuestion();
    // 0 stands for "no choices on offer", also while an answer is on its way. If topic 7 is still
    // open once sending ends, 7 differs from the remembered 0 and its choices are offered again.
    const int32_t topicId = isOpen && !isSending ? conversation.pendingChat->topicId : 0;
    // The first choice's text stands in for the language: the same topic with another text is
    // offered anew.
    const std::string text =
        topicId && !conversation.pendingChat->choices.empty() ? conversation.pendingChat->choices[0].choiceText : "";
    sendingSign->SetActive(isSending);
    if (isSending || !isOpen) {
        ChatChoiceItem::Withdraw(*choicesParent);
    } else if (topicId != offeredTopicId || text != offeredText || !choicesParent->Active()) {
        const std::vector<ChatChoiceModel>& choices = conversation.pendingChat->choices;
        ChatChoiceItem::Offer(*selectionTemplate, *choicesParent, choices,
                              {this, &MainMessageWindow::OnChoiceSelected});
        Log::Info("{} ShowChoicesFor relationId={} topicId={} 选项数={}。", Tag, conversation.relationId, topicId,
                  choices.size());
    }
    offeredTopicId = topicId;
    offeredText = text;
}

// ---- Answering

void MainMessageWindow::OnChoiceSelected(const ChatChoiceModel& choice) {
    // `choice` belongs to the listener of the tapped button, which the redraw below may destroy,
    // so the callbacks carry plain numbers.
    const int32_t relationId = currentRelationId, topicId = offeredTopicId, position = choice.position;
    Log::Info("{} 选择选项 relationId={} position={}。", Tag, relationId, position);
    if (relationId < 1 || topicId < 1) {
        Log::Warning("{} 回答参数非法：relationId={} topicId={}，中止并重新显示选项。", Tag, relationId, topicId);
        return Toast("回答失败，请重试");
    }
    const auto onReplyShown = [=, this](const FriendChatResult& result) { OnReplyShown(relationId, result); };
    const auto onAnswered = [=](const RequestResult<FriendChatResult>& answer) {
        if (answer)
            Log::Info("{} 回答成功：relationId={} topicId={} position={} deltaApplied={}。", Tag, relationId, topicId,
                      position, answer.data->deltaApplied);
        else
            Log::Warning("{} 回答失败（err 分支）：relationId={} topicId={} position={} err={}", Tag, relationId,
                         topicId, position, answer.errorMessage);
    };
    const auto chat = DailyChatService::Current().Chat(relationId, topicId, choice, {this, onReplyShown});
    // Redraws without waiting for the reply: while the answer counts as busy, the choices give way
    // to the sending sign and offeredTopicId becomes 0, which bars a second answer.
    RefreshFromStore();
    chat.truth.Then(this, onAnswered);
    Tell(chat, {.refused = "回答失败，请重试"});
}

void MainMessageWindow::OnReplyShown(int32_t relationId, const FriendChatResult& result) {
    // The reply may come after the player has moved to another page; neither the redraw nor the
    // popup belongs there.
    if (currentRelationId != relationId) return;
    RefreshFromStore();
    // Checked after the redraw, which falls back to the list if the conversation has vanished.
    if (result.deltaApplied == 0 || !CurrentConversation()) return;
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    // The cached friend's name is used as it is, while the conversation's is a text key that has
    // to be looked up.
    const std::string name = relation ? relation->displayName : GetText(CurrentConversation()->displayName);
    Log::Info("{} 弹好感度变化窗：relationId={} metric={} delta={}。", Tag, relationId, result.metricField,
              result.deltaApplied);
    Panels::Load(PanelType::FavorabilityChangeWindow,
                 FavorabilityChangeParam{name, result.metricField, result.deltaApplied});
}

REGISTER(MainMessageItem, SeasonMessageItem, ChatChoiceItem, MainMessageWindow)

}  // namespace MainGame
