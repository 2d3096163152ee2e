#include "MiniGames/MiniGames.h"
#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"

namespace MiniGames {

// "FailPanel" when the time is up, "FailPanel2" when the lives are. The game closes it when it has revived
// the round.
class FailPanel : public BasePanel {
public:
    DESCRIBE(FailPanel, BasePanel, outOfLives, OnClickClose, OnClickRestart, OnClickBackToMain, OnClickRevive)

protected:
    void OnEnter() override;

private:
    void OnClickClose();
    void OnClickRestart();
    void OnClickBackToMain();
    void OnClickRevive();
    void Restart();
    void Revive(uint32_t askedIn);

    bool outOfLives = false;
    uint32_t showing = 0;  // counts them: a film revives only the loss that it was watched for
};

void FailPanel::OnEnter() {
    ++showing;
    PlayUISound("lost");
}

void FailPanel::OnClickClose() {
    EventCenter::Trigger(RoundEvents::FailConfirm);
    ClosePage();
    EventCenter::Trigger(RoundEvents::ReturnStart);
}

void FailPanel::OnClickRestart() {
    if (MiniGameEnergyGuard::TryPass(PanelKey() + "/重新开始", {this, &FailPanel::Restart})) Restart();
}

void FailPanel::Restart() {
    EventCenter::Trigger(RoundEvents::FailConfirm);
    CloseAndStart(*this);
}

void FailPanel::OnClickBackToMain() {
    EventCenter::Trigger(RoundEvents::FailConfirm);
    ReturnHome();
}

void FailPanel::OnClickRevive() {
    PlatformBridge::Instance().ShowVideoAd("mini_game_revive", {this, [this, askedIn = showing] { Revive(askedIn); }});
}

void FailPanel::Revive(uint32_t askedIn) {
    if (askedIn != showing || !Panels::IsPresent(PanelKey()) || IsInputBlocked())
        return Log::Info("[{}] 广告看完但失败面板已关闭，不触发复活。", PanelKey());
    EventCenter::Trigger(outOfLives ? RoundEvents::ReviveLife : RoundEvents::Revive);
}

REGISTER(FailPanel)

}  // namespace MiniGames
