#include "MiniGames/Panels/StartPanel.h"

#include "MainGame/Story/FriendStoryPlayer.h"
#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Guide/Reach.h"
#include "core/Now.h"
#include "ui/Motion.h"

namespace MiniGames {

void StartPanel::OnEnter() {
    EnergyServiceAccessor::Settle();
    if (collectionButton) collectionButton->node.SetActive(Panels::Get("CollectionPanel") != nullptr);
    if (Node* stamina = node.FindDeep("stamina")) stamina->SetActive(MiniGameSessionController::Instance() != nullptr);
    OnResume();
}

// A friend whom the server has confirmed late has been shown meanwhile, and goes on talking.
void StartPanel::OnResume() {
    offering.Stop();
    offering = Start(OfferGame());
}

// Whoever is met here comes before the game, and so does the news that he is a friend: else the offer would flash by
// between the talks, and the friend come into the round. On a slow line the player is not kept for long.
Task StartPanel::OfferGame() {
    constexpr double UntilOffered = 1, UntilPlayable = 5;
    constexpr float FadeSeconds = 0.25f;
    if (!offer || !startButton) co_return;
    const auto isMeeting = [] { return FriendStoryPlayer::Current().IsFirstMeetUnderWay(); };
    const auto setWaits = [this](bool waits) {
        startButton->SetInteractable(!waits);
        if (Node* sign = startButton->node.FindDeep("waiting")) sign->SetActive(waits);
    };
    const bool waits = isMeeting();
    Tweens::Current().Kill(*offer);
    offer->SetAlpha(waits ? 0 : 1);
    offer->takesHits = !waits;
    setWaits(waits);
    if (!waits) co_return;

    double alone = Now(Clock::Unscaled);  // since then he sees nothing but the empty venue
    const auto isOver = [&](double seconds) {
        if (!IsUncovered(node) || !Attention::Current().IsClear()) alone = Now(Clock::Unscaled);
        return !isMeeting() || Now(Clock::Unscaled) - alone > seconds;
    };
    co_await Until([&] { return isOver(UntilOffered); });
    offer->takesHits = true;
    FadeTo(*offer, 1, FadeSeconds);
    co_await Until([&] { return isOver(UntilPlayable); });
    setWaits(false);
}

void StartPanel::OnClickStart() {
    if (!openPanel && !sentEvent) return Begin();
    const auto* session = MiniGameSessionController::Instance();
    if ((session && session->IsOrdered()) || MiniGameEnergyGuard::TryPass("StartPanel/开始游戏"))
        RequestRound(*this, {this, &StartPanel::Begin});
}

// The cover goes before the room does, or its board and the real one would be seen through each other.
void StartPanel::Begin() {
    if (offer) FadeTo(*offer, 0, 0.08f);
    if (jumpscene) JumpToScene(sceneName);
    if (openPanel) {
        OpenPanelByPanelName(panelname);
        ClosePage();
    }
    if (sentEvent) EventCenter::Trigger(MyEventType::GameStart);
}

void StartPanel::OnClickStamina() {
    EnergyPanelOpener::Open({}, "StartPanel/体力入口");
}

REGISTER(StartPanel)

}  // namespace MiniGames
