/*
 * Mirrors the running round on the screen. Each frame it reads the flow and passes the time left
 * to the countdown, the absence of a world to the waiting node, and the space left for the board
 * to the camera rig. The one thing it gives the flow is the callback for the last move, which
 * plays the confetti and then holds for winPanelDelay seconds.
 */
#include "DadaZARA.View/RopeCameraRig.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "UntieTheRope/RopeGameFlow.h"
#include "core/Changes.h"
#include "ui/Interface.h"
#include "ui/widgets/Particles.h"

namespace UntieTheRope {

using namespace MiniGames;
using namespace DadaZARA;

class RopeGamePanel : public MiniGamePanelBase {
public:
    DESCRIBE(RopeGamePanel, MiniGamePanelBase, countdownView, boardRoom, waiting, confetti, winPanelDelay)

protected:
    void OnStart() override {
        flow = RopeGameFlow::Instance();
        if (flow) flow->lastMove = [this] { return Celebrate(); };  // there is none outside of its store
    }
    void OnUpdate() override {
        if (!flow || flow->CurrentPhase() == Round::Phase::Idle) return;
        countdownView->SetRemainingSeconds(flow->RemainingSeconds());
        if (flow->CurrentState() == RopeGameState::Win) countdownView->ResetStyle();
        waiting->SetActive(!flow->World());  // before another level the last one stays until its ropes are at rest
        KeepBoardInItsRoom();
    }

private:
    Task Celebrate() {
        if (confetti) confetti->Play();
        co_await Seconds(winPanelDelay);
    }

    // The developers' editor brings margins of its own.
    void KeepBoardInItsRoom() {
        RopeCameraRig* rig = flow->Host() ? flow->Host()->CameraRig() : nullptr;
        if (!rig || flow->Host()->BoardEditActive()) return;
        const Interface& ui = Application::Current().Service<Interface>();
        const Box area = boardRoom->Area();
        // The near corner's distances come first, then the far one's: a room from (40, 200) to
        // (1040, 1700) on a 1080 by 1920 screen gives 40, 200, 40, 220.
        const glm::vec4 wanted(ui.ToScreen(*boardRoom, area.min), ui.Screen() - ui.ToScreen(*boardRoom, area.max));
        // Unchanged margins are still sent to a rig that holds no reservation.
        if (!Changes(margins, wanted) && rig->HasViewportReservation()) return;
        // A room that reaches past the screen's edge gives a negative margin, which becomes 0;
        // 12.6 becomes 13.
        const glm::vec4 pixels = glm::max(glm::round(wanted), 0.0f);
        rig->SetViewportReservation(this, pixels.x, pixels.y, pixels.z, pixels.w);
    }

    Ref<MiniGameCountdownView> countdownView;
    Ref<Node> boardRoom, waiting;
    Ref<Particles> confetti;
    float winPanelDelay = 2;

    Ref<RopeGameFlow> flow;
    glm::vec4 margins{0};
};

REGISTER(RopeGamePanel)

}  // namespace UntieTheRope
