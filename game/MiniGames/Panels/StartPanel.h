#pragma once
#include <string>

#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

// Like all panels around a round it never touches a game: every decision leaves it as an event.
class StartPanel : public BasePanel {
public:
    // What the start button does, in this order.
    bool jumpscene = false;
    std::string sceneName = "GameScene";
    bool openPanel = false;  // and closes itself
    std::string panelname;
    bool sentEvent = false;  // GameStart

    DESCRIBE(StartPanel, BasePanel, jumpscene, sceneName, openPanel, panelname, sentEvent, offer, collectionButton,
             OnClickStart, OnClickHome, OnClickCollection, OnClickStamina)

protected:
    void OnEnter() override;

private:
    void OnClickStart();
    void OnClickHome() { ReturnHome(); }
    void OnClickCollection() { OpenPanelByPanelName("CollectionPanel"); }
    void OnClickStamina();
    void Begin();

    Ref<CanvasGroup> offer;
    Ref<Button> collectionButton;
};

}  // namespace MiniGames
