/*
 * Handles the pause window's buttons: closing it resumes the round, restarting requests a new one,
 * and the last returns home.
 */
#include "MiniGames/MiniGames.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MiniGames {

// Beside the SettingPanel that is shown as "PausePanel".
class PausePanel : public Component {
public:
    DESCRIBE(PausePanel, Component, OnClickClose, OnClickRestart, OnClickBackToMain)

private:
    void OnClickClose();
    void OnClickRestart();
    void OnClickBackToMain() { ReturnHome(); }
};

void PausePanel::OnClickClose() {
    // The page belongs to a BasePanel that must sit on the same node as this component.
    node.Get<BasePanel>()->ClosePage();
    EventCenter::Trigger(MyEventType::GameResume);
}

void PausePanel::OnClickRestart() {
    CloseAndStart(*node.Get<BasePanel>());
}

REGISTER(PausePanel)

}  // namespace MiniGames
