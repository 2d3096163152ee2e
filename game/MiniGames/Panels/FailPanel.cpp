#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "MiniGames/MiniGames.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Scene/Round.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"

namespace MiniGames {

// "FailPanel" when the time is up, "FailPanel2" when the lives are. The game closes it when it has revived
// the round.
class FailPanel : public BasePanel {
public:
    DESCRIBE(FailPanel, BasePanel, outOfLives, picture, headline, offer, revive, restart, OnClickClose, OnClickRestart,
             OnClickBackToMain, OnClickRevive)

protected:
    void OnEnter() override;
    void OnPanelVisibilityChanged(bool isShow) override;
    Tween PlayCustomEnterAnimation(Callback) override;

private:
    Task AwaitStillHandsOnceSeen();
    void MakeOffer(const Round::Standing& standing);
    float Lateness() const;  // the move that cost the last life is seen first
    void OnClickClose();
    void OnClickRestart();
    void OnClickBackToMain();
    void OnClickRevive();
    void Restart();
    void Revive(uint32_t askedIn);

    bool outOfLives = false;
    Ref<Image> picture;
    Ref<Label> headline, offer;
    Ref<Button> revive, restart;
    PanelAnimationRecord entrance;
    uint32_t showing = 0;  // counts them: a film revives only the loss that it was watched for
};

void FailPanel::OnEnter() {
    ++showing;
    PlayUISound("lost");
    const Round* round = Round::Instance();
    const Round::Standing standing = round ? round->HowItStands() : Round::Standing();
    const int32_t missing = standing.pointsMissing;
    headline->SetText(missing > 0 ? Fill(GetText("还差 {0} 分"), missing)
                                  : GetText(outOfLives ? "机会用完了" : "时间到了"));
    picture->SetSprite(missing > 0 ? "minigames/no-score" : outOfLives ? "minigames/no-lives" : "minigames/no-time");
    MakeOffer(standing);
    Start(AwaitStillHandsOnceSeen());
}

// A revival that cannot win the round any more says so, and another round is the bright choice.
void FailPanel::MakeOffer(const Round::Standing& standing) {
    const auto gives = std::lround(standing.revivalGives);
    const bool canWin = standing.pointsMissing <= standing.revivalHolds;
    offer->SetText(!canWin      ? Fill(GetText("再玩 {0} 秒，最多得 {1} 分"), gives, standing.revivalHolds)
                   : outOfLives ? Fill(GetText("看一段视频，带着 {0} 次机会接着玩"), gives)
                                : Fill(GetText("看一段视频，多 {0} 秒接着玩"), gives));
    const auto paint = [](Button& button, const std::string& look) {
        button.SetSprites("ui/button-" + look, "ui/button-" + look + "-pressed", "ui/button-disabled");
    };
    paint(*revive, canWin ? "primary" : "ghost");
    paint(*restart, canWin ? "secondary" : "primary");
    restart->FaceLabel()->SetColor(canWin ? restart->textColor : revive->FaceLabel()->color);
}

float FailPanel::Lateness() const {
    return outOfLives ? 0.65f : 0;
}

Tween FailPanel::PlayCustomEnterAnimation(Callback) {
    PanelAnimationConfig motion = AnimationConfig();
    motion.enter = EnterAnimationType::Scale;
    return PanelAnimationPlayer::PlayEnter(*group, motion, entrance).SetDelay(Lateness());
}

void FailPanel::OnPanelVisibilityChanged(bool isShow) {
    BasePanel::OnPanelVisibilityChanged(isShow);
    entrance.Restore();  // it may have been cut short
}

Task FailPanel::AwaitStillHandsOnceSeen() {
    co_await Seconds(Lateness());
    co_await AwaitStillHands(this);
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
