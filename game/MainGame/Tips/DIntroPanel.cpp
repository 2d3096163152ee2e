#include "MainGame/Core/Signals.h"
#include "MainGame/MainGame.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"

namespace MainGame {

// Explains D as a step of the onboarding, which goes on when it has closed.
class DIntroPanel : public BasePanel {
public:
    DESCRIBE(DIntroPanel, BasePanel)

protected:
    void OnExit() override;
};

void DIntroPanel::OnExit() {
    Log::Info("[DIntroPanel] 说明面板已关闭（panelKey={}），广播 OnboardingPanelClosedSignal", PanelKey());
    SignalBus::Publish(OnboardingPanelClosedSignal{PanelKey()});
}

REGISTER(DIntroPanel)

}  // namespace MainGame
