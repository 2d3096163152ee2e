/*
 * Shows MailService's mails as a list or, when `selectedId` is set, one of them in detail. Render
 * draws both parts from the service's vector and is tied to its OnChanged, so fetched lists and
 * patches by commands reach the screen the same way. Taps go out as commands to the service, and
 * the panel changes no mail itself. For a claim it copies the mails first, because the reward
 * pop-up is built from them once the answer is in.
 */
#include "MainGame/Mail/MailWindow.h"

#include <algorithm>

#include "GameServerApi/People/MailTextResolver.h"
#include "MainGame/Bag/BagPanel.h"
#include "MainGame/Common/Cells.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Rewards/RewardRows.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Time.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {
namespace {

bool IsUnread(const MailModel& mail) {
    return MailStateHelper::Classify(mail) == MailDisplayState::Unread;
}
// An unread mail qualifies as well: a gift can be claimed without opening its letter.
bool IsClaimable(const MailModel& mail) {
    return mail.status != MailStatus::Claimed && MailStateHelper::HasAttachment(mail);
}

// The pointer leads into the service's vector and holds until that changes, by a new list or a
// deletion. The panel therefore keeps the id and looks the mail up again when it needs it.
const MailModel* FindMail(int64_t mailId) {
    const MailPanel::Mails& mails = MailService::Current().Mails();
    const auto found = std::ranges::find(mails, mailId, &MailModel::mailId);
    return found == mails.end() ? nullptr : &*found;
}

// Returns copies, which stay as they are while the service's list moves on.
MailPanel::Mails MailsThat(bool (*fit)(const MailModel&)) {
    MailPanel::Mails mails;
    std::ranges::copy_if(MailService::Current().Mails(), std::back_inserter(mails), fit);
    return mails;
}

MailService::Ids IdsOf(const MailPanel::Mails& mails) {
    MailService::Ids ids;
    for (const MailModel& mail : mails) ids.push_back(mail.mailId);
    return ids;
}

// `asked` as they were before.
void ShowClaimed(MailPanel::Mails asked, const std::vector<MailClaimResultModel>& results) {
    // Refusals with a message are told one after another; the general "领取失败" is left for the case
    // that nothing was paid and no reason came. If 7 is paid and 9 refused with a message, the
    // player gets that message and the pop-up for 7.
    bool hasSaidWhy = false;
    for (const MailClaimResultModel& result : results) {
        if (result.success || result.message.empty()) continue;
        ToastInTurn(result.message);
        hasSaidWhy = true;
    }
    // Leaves the paid mails. One without a result of its own is dropped like a refused one.
    std::erase_if(asked, [&](const MailModel& mail) {
        return std::ranges::none_of(results, [&](auto& each) { return each.success && each.mailId == mail.mailId; });
    });
    if (!asked.empty()) {
        PresentOrToast(MailPanel::SumAttachments(asked), "领取成功");
        SignalBus::Publish(CapsuleMailClaimedSignal());
    } else if (!hasSaidWhy) {
        ToastInTurn("领取失败");
    }
}

}  // namespace

// ---- A row

std::string MailItemElement::FormatSender(const std::string& sender) {
    // The two known senders are looked up as texts. A result with '_' in it is taken for the
    // untranslated key, and the sender is then shown as the server wrote it.
    if (sender.empty()) return GetText("系统邮件");
    if (sender != "系统" && sender != "运营") return sender;
    const std::string name = sender == "系统" ? GetText("邮件发件人_系统") : GetText("邮件发件人_运营");
    return name.find('_') == std::string::npos ? name : sender;  // a key is no name
}

void MailItemElement::OnBuilt() {
    Button::OnBuilt();
    // Added once when the row is built. The handler reads `mailId` at the tap, so a row that Setup
    // has given another mail reports the new id.
    clicked.Add({this, [this] { OnClicked(mailId); }});
}

void MailItemElement::Setup(const MailModel& mail, const std::string& anchorKey) {
    mailId = mail.mailId;
    // There are three states, not two. A read mail whose gift still waits is neither unread nor
    // done: it says "已读" in the read colour but keeps its red dot and the open icon, `imgMail`.
    const bool isUnread = IsUnread(mail), isDone = !MailStateHelper::NeedsAttention(mail);
    titleText->SetText(MailTextResolver::Resolve(mail.title));
    titleText->SetTextStyle(isUnread ? "label" : "body");
    senderText->SetText(FormatSender(mail.sender));
    timeText->SetText(MailPanel::FormatTime(mail.createTime));
    stateText->SetText(isUnread ? GetText("未读") : isDone ? GetText("已完成") : GetText("已读"));
    for (const Ref<Label>& label : {titleText, stateText})
        label->SetColor(isUnread ? unreadTitleColor : readTitleColor);
    redDot->SetActive(!isDone);
    imgMail->SetActive(!isDone);
    imgMailDone->SetActive(isDone);
    GuideItemAnchorUtility::EnsureAnchor(&node, std::string(GuideAnchorPrefix) + anchorKey);
}

// ---- Rules

std::string MailPanel::FormatTime(int64_t unixSeconds) {
    // The bound keeps the year at four digits and the multiplication by 1000 far from overflow. A
    // time given in milliseconds by mistake, such as 1'700'000'000'000, lies above it and shows as
    // empty.
    constexpr int64_t EndOfYear9999 = 253'402'300'799;
    if (unixSeconds <= 0 || unixSeconds > EndOfYear9999) return "";
    return DateTime::At(unixSeconds * 1000, TimeZone::Local).Format("yyyy-MM-dd HH:mm");
}

std::string MailPanel::AnchorKeyOf(const MailModel& mail, const Mails& all) {
    const MailModel* chosen = nullptr;
    for (const MailModel& other : all) {
        if (other.typeIdentifier.empty() || other.typeIdentifier != mail.typeIdentifier) continue;
        // A claimable mail replaces one that is not, and is not replaced in turn. Of three mails
        // of one kind, where the second and third are claimable, the second gets the kind as its
        // key and the others go by their titles.
        if (!chosen || (IsClaimable(other) && !IsClaimable(*chosen))) chosen = &other;
    }
    if (chosen && chosen->mailId == mail.mailId) return mail.typeIdentifier;
    const std::string title = MailTextResolver::Resolve(mail.title);
    // Without a title the id is used, so the anchor has a key in any case.
    return title.empty() ? std::to_string(mail.mailId) : title;
}

// Adds up by item code: 100 and 50 of one item in two mails become one entry of 150. Entries stand
// in the order in which their items first appear.
RareItemObtainPresenter::Entries MailPanel::SumAttachments(const Mails& mails) {
    RareItemObtainPresenter::Entries sums;
    for (const MailModel& mail : mails)
        for (const ItemObtainedEntry& entry : ToObtainedEntries(mail.attachment)) {
            const auto known = std::ranges::find(sums, entry.ItemCode, &ItemObtainedEntry::ItemCode);
            if (known == sums.end())
                sums.push_back(entry);
            else
                known->Quantity += entry.Quantity;
        }
    return sums;
}

// ---- Showing

void MailPanel::OnStart() {
    senderAvatar->SetNpc("alpha");  // who brings everybody's letters
}

void MailPanel::OnEnter() {
    // The names are those that MailService hands to Run. One that is changed there has to be
    // changed here, or its button no longer follows the command.
    CommandSlots& changes = MailService::Current().changes;
    WaitsFor(*readAllButton, MailService::Current().reads, "all");
    WaitsFor(*receiveButton, changes, "claim", Alike::WaitToo);
    WaitsFor(*receiveAllButton, changes, "claim", Alike::WaitToo);
    WaitsFor(*deleteButton, changes, "delete", Alike::WaitToo);
    // Reset before the first drawing, so that a box opened again starts with its list.
    selectedId.reset();
    shown.Open(*this, &MailPanel::Render, {MailService::Current().OnChanged});
    // Comes after Open, so the panel is listening when the new list arrives; until then the mails
    // held already are shown.
    MailService::Current().RefreshList();
}

const MailModel* MailPanel::Selected() const {
    return selectedId ? FindMail(*selectedId) : nullptr;
}

void MailPanel::ShowList() {
    selectedId.reset();
    Render();
}

void MailPanel::OpenMail(int64_t mailId) {
    selectedId = mailId;
    // Drawn before the command is sent: the letter opens without waiting for the server, and its
    // new status comes back through OnChanged.
    Render();
    detailScroll->SetVertical(1);
    // The check keeps a letter opened a second time from sending another request.
    if (const MailModel* mail = Selected(); mail && IsUnread(*mail)) MailService::Current().MarkRead({mailId});
}

void MailPanel::Render() {
    const MailModel* mail = Selected();
    // The mail may have been deleted or be absent from a new list. Forgetting the id returns the
    // screen to the list and keeps the letter from reopening if it should come back.
    if (!mail) selectedId.reset();
    partTotal->SetActive(!mail);
    partDetail->SetActive(mail != nullptr);
    RenderList();
    if (mail) RenderDetail(*mail);
}

void MailPanel::RenderList() {
    const Mails& mails = MailService::Current().Mails();
    // Stands before the comparison below because the state of the fetch can change while the rows
    // stay the same.
    face->Show(MailService::Current().List(), mails.empty());
    // Rows are rebuilt when this string differs from the last one. A field that Setup or
    // AnchorKeyOf newly depends on has to be added, or a change in it alone stays unseen.
    std::string signature;
    for (const MailModel& mail : mails)
        signature += fmt::format("{},{},{},{},{},{};", mail.mailId, mail.title, mail.typeIdentifier, mail.status,
                                 mail.sender, mail.createTime);
    if (!Changes(lastRenderSignature, signature) && !shown.IsAnew()) return;
    ShowCells<MailItemElement>(*listContent, mailTemplate, mails, [&](MailItemElement& row, const MailModel& mail) {
        row.Setup(mail, AnchorKeyOf(mail, mails));
        // Rows are reused from one drawing to the next; AddOnce keeps a tap from opening the mail
        // several times.
        row.OnClicked.AddOnce({this, &MailPanel::OpenMail});
    });
}

void MailPanel::RenderDetail(const MailModel& mail) {
    detailTitle->SetText(MailTextResolver::Resolve(mail.title));
    detailTime->SetText(FormatTime(mail.createTime));
    detailContent->SetText(MailTextResolver::Resolve(mail.content));
    const bool hasAttachment = MailStateHelper::HasAttachment(mail);
    attachmentLabel->SetText(hasAttachment ? GetText("附件：") : GetText("无附件"));
    ShowCells<PackageElement>(
        *attachmentContent, attachmentTemplate, mail.attachment,
        [](auto& cell, const auto& item) { cell.Setup({item.itemCode, item.itemCode, item.quantity}); });
    attachmentContent->Parent()->SetActive(hasAttachment);
    // Goes by IsClaimable and not by `hasAttachment`, since a claim changes the status and leaves
    // the attachment list in the mail.
    receiveButton->node.SetActive(IsClaimable(mail));
}

// ---- Commands. They run in the service, and the player hears of them even if he has closed the box by then.

void MailPanel::ReadAll() {
    // Asked first, because a list that has not come yet would pass for one without unread mails.
    if (face->MustWait()) return;
    if (std::ranges::none_of(MailService::Current().Mails(), IsUnread)) return Toast("没有未读邮件");
    MailService::Current().MarkAllRead();
}

void MailPanel::ReceiveOne() {
    if (const MailModel* mail = Selected(); mail && IsClaimable(*mail)) Claim({*mail});
}

void MailPanel::ReceiveAll() {
    if (face->MustWait()) return;
    const Mails claimable = MailsThat(IsClaimable);
    if (claimable.empty()) return Toast("没有可领取的邮件");
    Claim(claimable);
}

void MailPanel::Claim(const Mails& mails) {
    for (const MailModel& mail : mails) PreloadRevealFor(mail.attachment);
    // `data` can be read without a check: SendClaim fills it in before it returns a success. The
    // callback holds copies and not the panel, which may be closed by then.
    Tell(MailService::Current().Claim(IdsOf(mails)), {.refused = "领取失败"},
         [mails](const auto& claimed) { ShowClaimed(mails, *claimed.data); });
}

// A mail that is gone from the service's list leaves the screen by itself.
void MailPanel::Delete() {
    if (!selectedId) return;
    // The id is copied, as another mail may be selected when the answer comes. If the mail is
    // still in the service's list after a success, the server has kept it, and the player is told
    // to claim its attachments first.
    Tell(MailService::Current().Delete({*selectedId}), {.refused = "删除失败"}, [mailId = *selectedId](const auto&) {
        if (FindMail(mailId)) ToastInTurn("请先领取附件，再删除邮件");
    });
}

REGISTER(MailItemElement, MailPanel)

}  // namespace MainGame
