#pragma once
#include <map>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "assets/Operation.h"
#include "core/Event.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {

struct UserAgreementPanelContext {
    bool focusPrivacy = false;     // the privacy policy instead of the user agreement
    Delegate<void()> onAllAgreed;  // the user agreement, which takes in the policy, is accepted here for the first time
    bool alreadyAccepted = false;
};

// The user agreement and the privacy policy, each in the player's language. Leaving without agreeing changes nothing.
class UserAgreementPanel : public BasePanel {
public:
    void OnUserAgreementClicked();
    void OnPrivacyAgreementClicked();
    void OnCloseClicked();
    DESCRIBE(UserAgreementPanel, BasePanel, userAgreementSection, privacyAgreementSection, agreementContentText,
             privacyContentText, OnUserAgreementClicked, OnPrivacyAgreementClicked, OnCloseClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnLocalizationChanged() override;

private:
    // A document's place on the screen, and its text while that is on its way.
    struct Document {
        Ref<Label> label;
        std::string addressPrefix, originalText;
        AssetHandle<std::string> loading;
    };
    void Refresh(Document& document);
    void Apply(Document& document, const std::string& text);

    Ref<Node> userAgreementSection, privacyAgreementSection;
    Ref<Label> agreementContentText, privacyContentText;
    Document agreement, privacy;
    UserAgreementPanelContext context;
    bool userAgreementAgreed = false;
};

}  // namespace MainGame
