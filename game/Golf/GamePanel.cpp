/*
 * Runs the two panels of a round: the one in play, with its sign for the hole, and the closing one
 * with the score. Both read GolfManager and keep no score of their own. After each frame's updates
 * ShowPlay decides whether the sign is visible, and PointAtHole projects ball and hole onto the
 * panel, asks HoleTip for a target and moves the sign part of the way there.
 */
#include "Golf/GolfManager.h"
#include "Golf/View/CamCtrl.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Now.h"

namespace Golf {
namespace {

std::string LabelOf(ScoreResult result) {
    switch (result) {
        case ScoreResult::Perfect:
            return GetText("完美（一杆进洞）");
        case ScoreResult::Albatross:
            return GetText("信天翁（-3）");
        case ScoreResult::Eagle:
            return GetText("老鹰球（-2）");
        case ScoreResult::Birdie:
            return GetText("小鸟球（-1）");
        case ScoreResult::Par:
            return GetText("标准球");
        case ScoreResult::Bogey1:
            return GetText("柏忌（+1）");
        case ScoreResult::Bogey2:
            return GetText("双柏忌（+2）");
        case ScoreResult::Fail:
            return GetText("失败");
    }
    // Reached only by a value without a case above; its plain name is shown instead.
    return EnumName(result);
}

}  // namespace

// Over the round: a sign that points at the hole.
class GamePanel : public BasePanel {
public:
    DESCRIBE(GamePanel, BasePanel, holeTip, topExtraPadding, bottomExtraPadding, holeTipOffset, positionSmoothSpeed,
             OnClickHome)

protected:
    void OnStart() override {
        manager = GolfManager::Instance();
        arrow = holeTip->Find("arrow");
        if (!manager) return;
        // The next hole may lie elsewhere, so the sign forgets its place and starts at the new
        // target instead of gliding across the screen.
        manager->OnGameStart.Add({this, [this] { tip.reset(); }});
    }
    void OnPause() override { ShowPlay(); }
    void OnLateUpdate() override { ShowPlay(); }

private:
    void OnClickHome() { ReturnHome(); }

    void ShowPlay() {
        if (!manager) return;
        const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
        // Without a laid-out course PointAtHole is not called, so it can take the hole and the
        // ball for granted.
        const bool points = camera && manager->IsLaidOut() && State() == PanelState::Running;
        holeTip->SetActive(points);
        if (points) PointAtHole(camera->View());
    }

    void PointAtHole(const CameraView& view) {
        const glm::vec3 hole = view.ToScreen(manager->HoleWorldPos());
        const HoleTip::Sight sight{OnCanvas(view.ToScreen(manager->GetBall()->node.WorldPosition()), view),
                                   OnCanvas(hole, view), hole.z > 0};
        // Half the arrow's longer side is kept free at the edges, so that it has room at whatever
        // angle it is turned. A panel 1000 wide, a sign of 200 and an arrow of 40 leave (1000 -
        // 200) / 2 - 20 = 380 to either side.
        const float reach = arrow ? std::max(arrow->Size().x, arrow->Size().y) / 2 : 0;
        const glm::vec2 room = (node.Size() - holeTip->Size()) / 2.0f - reach;
        const Box area{glm::vec2(0, bottomExtraPadding) - room, room - glm::vec2(0, topExtraPadding)};
        const HoleTip target = HoleTip::For(sight, area, holeTipOffset);

        const float seconds = FrameSeconds(Clock::Scaled);
        if (!tip) tip = target;
        // At a speed of 12, a frame of 1/60 s covers 0.2 of the way. The cap at 1 keeps a long
        // frame from carrying the sign past its target.
        tip->Approach(target, std::min(seconds * positionSmoothSpeed, 1.0f));
        holeTip->SetAnchoredPosition(tip->position);
        if (arrow) arrow->SetAngle(tip->arrowAngle);
    }

    // From the middle. What lies behind the camera is mirrored, to the side where the player would turn to it.
    glm::vec2 OnCanvas(glm::vec3 screen, const CameraView& view) const {
        // A point at three quarters of the screen's width has a share of 0.25, which is 250 from
        // the middle on a panel 1000 wide, or -250 if it lies behind the camera.
        const glm::vec2 share = (glm::vec2(screen) - view.pixels.Centre()) / view.pixels.Size();
        return (screen.z < 0 ? -share : share) * node.Size();
    }

    Ref<Node> holeTip;
    float topExtraPadding = 80, bottomExtraPadding = 0, positionSmoothSpeed = 12;
    glm::vec2 holeTipOffset{0, 60};

    Ref<GolfManager> manager;
    Ref<Node> arrow;
    std::optional<HoleTip> tip;
};

class GameOverPanel : public BasePanel {
public:
    DESCRIBE(GameOverPanel, BasePanel, scoreResultText, shotCountText, parText, restartButton)

protected:
    void OnStart() override { restartButton->clicked.Add({this, &GameOverPanel::Restart}); }

    // Filled at each entry and not once in OnStart, as every round ends with its own numbers.
    void OnEnter() override {
        const GolfManager* manager = GolfManager::Instance();
        if (!manager) return;
        scoreResultText->SetText(LabelOf(manager->CurrentScoreResult()));
        shotCountText->SetText(Fill(GetText("发杆次数：{{count}}"), {{"count", manager->ShotCount()}}));
        parText->SetText(Fill(GetText("标准杆数：{{count}}"), {{"count", manager->Par()}}));
        PlayUISound("fanfare");
    }

private:
    void Restart() {
        // Closed before the manager is asked for, so the panel goes away even when there is none.
        Panels::Close(PanelType::GameOverPanel);
        if (GolfManager* manager = GolfManager::Instance()) manager->RestartGame();
    }

    Ref<Label> scoreResultText, shotCountText, parText;
    Ref<Button> restartButton;
};

REGISTER(GamePanel, GameOverPanel)

}  // namespace Golf
