#pragma once
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/People/MailModels.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ServerConnection/Requests/ServerRequestContext.h"
#include "ui/widgets/Control.h"

namespace engine {
class ScrollView;
}

namespace MainGame {

class CharacterDisplay;

// One mail of the list.
class MailItemElement : public Button {
public:
    static constexpr std::string_view GuideAnchorPrefix = "MailWindow.";
    static std::string FormatSender(const std::string& sender);

    void Setup(const MailModel& mail, const std::string& anchorKey);
    Event<int64_t> OnClicked;  // with the mail's id

    DESCRIBE(MailItemElement, Button, imgMail, imgMailDone, redDot, titleText, senderText, timeText, stateText,
             unreadTitleColor, readTitleColor)

protected:
    void OnBuilt() override;

private:
    Ref<Node> imgMail, imgMailDone, redDot;
    Ref<Label> titleText, senderText, timeText, stateText;
    Paint unreadTitleColor, readTitleColor;
    int64_t mailId = 0;
};

// The mail box: its list, or one mail with what is attached to it. All that it shows is MailService's.
class MailPanel : public BasePanel {
public:
    using Mails = std::vector<MailModel>;

    static std::string FormatTime(int64_t unixSeconds);  // on the phone's clock; empty for none
    // Of each kind of mail one goes by the kind: the first with something to claim, else the first. Others by title.
    static std::string AnchorKeyOf(const MailModel& mail, const Mails& all);
    static RareItemObtainPresenter::Entries SumAttachments(const Mails& mails);

    DESCRIBE(MailPanel, BasePanel, partTotal, partDetail, listContent, mailTemplate, face, detailTitle, detailTime,
             detailContent, detailScroll, attachmentLabel, attachmentContent, attachmentTemplate, readAllButton,
             receiveButton, receiveAllButton, deleteButton, senderAvatar, ShowList, ReadAll, ReceiveOne, ReceiveAll,
             Delete)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    const MailModel* Selected() const;
    void ShowList();
    void OpenMail(int64_t mailId);
    void Render();
    void RenderList();
    void RenderDetail(const MailModel& mail);

    void ReadAll();
    void ReceiveOne();
    void ReceiveAll();
    void Claim(const Mails& mails);
    void Delete();

    Ref<Node> partTotal, partDetail, listContent, attachmentContent;
    Ref<ListFace> face;
    TemplateRef mailTemplate, attachmentTemplate;
    Ref<Label> detailTitle, detailTime, detailContent, attachmentLabel;
    Ref<ScrollView> detailScroll;
    Ref<Button> readAllButton, receiveButton, receiveAllButton, deleteButton;
    Ref<CharacterDisplay> senderAvatar;

    std::optional<int64_t> selectedId;  // none: the list shows
    std::string lastRenderSignature;
    ShownData shown;
};

}  // namespace MainGame
