#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "core/Component.h"

namespace MainGame {

// The steps with which a chain fetches a mail. The mail may be missing, claimed or empty by then: the steps that
// cannot be done are skipped. The box closes by itself after the claim, below the reward.
class MailboxErrand : public Object {
public:
    static constexpr const char *MailPanelKey = "MailWindow", *MailEntryStepId = "点击邮件入口", *ReadStepId = "读信",
                                *ClaimStepId = "点击领取";
    static constexpr double MailPanelCloseDelaySeconds = 1, MailPanelAppearWaitSeconds = 2;

    struct Terms {
        std::string_view MailFlowId, TargetMailTypeIdentifier;
        std::string_view MailItemStepId = "点击首封邮件";
        bool opensEmptyMail = false;  // one without an attachment is still read
        bool isTheAim = false;  // all that the chain is for: not given up while the list may be without the latest
        std::string_view missingReason = "邮件列表中未找到奖励邮件";  // for the log, as is the next
        std::string_view goesOnWith = "后续步骤";
    };
    enum class TargetMailState { Unknown, Missing, Claimable, Claimed, NoAttachment };
    static TargetMailState ResolveTargetMailState(std::string_view typeIdentifier);  // of the first of that type
    static bool IsMailboxOpen();

    MailboxErrand(Component& host, std::string logPrefix, const Terms& terms)
        : host(host), logPrefix(std::move(logPrefix)), terms(terms) {}

    void Register();
    void Begin();
    void GiveUp();
    // The chain is complete. Its last tap may have been the claim, whose answer is still to come.
    void GoOnWhileMailboxIsOpen();

private:
    void ShouldSkipGuideStep(const std::string& flowId, const std::string& stepId, bool& skip);
    bool CannotBeDone(const std::string& stepId, TargetMailState state) const;
    std::string_view TargetMailStateReason(TargetMailState state) const;
    void OnMailClaimed();
    void EnsureMailboxCloseRoutine(std::string reason);
    Task CloseMailboxAfterDelayRoutine(std::string reason);
    Task EndWithMailbox();

    Component& host;  // its owner, which runs its task
    std::string logPrefix;
    Terms terms;
    bool isUnderWay = false;
    TaskHandle closeMailboxRoutine, ending;
};

}  // namespace MainGame
