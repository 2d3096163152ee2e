#include "Golf/GolfManager.h"
#include "Golf/View/CamCtrl.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Now.h"

namespace Golf {
namespace {

std::string ShotsText(const GolfManager& manager) {
    return Fill(GetText("发杆次数：{{count}}"), {{"count", manager.ShotCount()}});
}
std::string ParText(const GolfManager& manager) {
    return Fill(GetText("标准杆数：{{count}}"), {{"count", manager.Par()}});
}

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
    return EnumName(result);
}

}  // namespace

// Over the round: the score, the power of a shot, and a sign that points at the hole.
class GamePanel : public BasePanel {
public:
    DESCRIBE(GamePanel, BasePanel, holeTip, topExtraPadding, bottomExtraPadding, holeTipOffset, positionSmoothSpeed,
             shots, par, action, power, powerBar, home, OnClickHome)

protected:
    void OnStart() override {
        manager = GolfManager::Instance();
        arrow = holeTip->Find("arrow");
        if (!manager) return;
        manager->OnGameStart.Add({this, &GamePanel::BeginRound});
    }
    void OnPause() override { ShowPlay(); }
    void OnLateUpdate() override { ShowPlay(); }

private:
    void BeginRound() {
        tip.reset();
        shown.reset();
    }
    void OnClickHome() { ReturnHome(); }

    void ShowPlay() {
        if (!manager) return;
        const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
        const bool isPlayed = State() == PanelState::Running, points = camera && manager->IsLaidOut() && isPlayed;
        holeTip->SetActive(points);
        home->SetActive(isPlayed);
        if (points) PointAtHole(camera->View());

        const Ball* ball = manager->GetBall();
        const std::pair now(ball ? ball->Phase() : LaunchPhase::None, manager->ShotCount());
        if (Changes(shown, now)) ShowPhase(now.first);
        if (power->Active()) powerBar->SetValue(ball->PowerShare());
    }

    void ShowPhase(LaunchPhase phase) {
        shots->SetText(ShotsText(*manager));
        par->SetText(ParText(*manager));
        action->SetText(phase == LaunchPhase::Aiming ? GetText("调整力度") : GetText("开始瞄准"));
        power->SetActive(phase == LaunchPhase::Power);
    }

    void PointAtHole(const CameraView& view) {
        const glm::vec3 hole = view.ToScreen(manager->HoleWorldPos());
        const HoleTip::Sight sight{OnCanvas(view.ToScreen(manager->GetBall()->node.WorldPosition()), view),
                                   OnCanvas(hole, view), hole.z > 0};
        const float reach = arrow ? std::max(arrow->Size().x, arrow->Size().y) / 2 : 0;
        const glm::vec2 room = (node.Size() - holeTip->Size()) / 2.0f - reach;
        const Box area{glm::vec2(0, bottomExtraPadding) - room, room - glm::vec2(0, topExtraPadding)};
        const HoleTip target = HoleTip::For(sight, area, holeTipOffset);

        const float seconds = FrameSeconds(Clock::Scaled);
        if (!tip) tip = target;
        tip->Approach(target, std::min(seconds * positionSmoothSpeed, 1.0f));
        holeTip->SetAnchoredPosition(tip->position);
        if (arrow) arrow->SetAngle(tip->arrowAngle);
    }

    // From the middle. What lies behind the camera is mirrored, to the side where the player would turn to it.
    glm::vec2 OnCanvas(glm::vec3 screen, const CameraView& view) const {
        const glm::vec2 share = (glm::vec2(screen) - view.pixels.Centre()) / view.pixels.Size();
        return (screen.z < 0 ? -share : share) * node.Size();
    }

    Ref<Node> holeTip, power, home;
    float topExtraPadding = 80, bottomExtraPadding = 0, positionSmoothSpeed = 12;
    glm::vec2 holeTipOffset{0, 60};
    Ref<Control> shots, par, action;
    Ref<ProgressBar> powerBar;

    Ref<GolfManager> manager;
    Ref<Node> arrow;
    std::optional<HoleTip> tip;
    std::optional<std::pair<LaunchPhase, int>> shown;  // and the shots
};

class GameOverPanel : public BasePanel {
public:
    DESCRIBE(GameOverPanel, BasePanel, scoreResultText, shotCountText, parText, restartButton, emblem, confetti,
             OnClickHome)

protected:
    void OnStart() override { restartButton->clicked.Add({this, &GameOverPanel::Restart}); }

    void OnEnter() override {
        const GolfManager* manager = GolfManager::Instance();
        if (!manager) return;
        const ScoreResult result = manager->CurrentScoreResult();
        scoreResultText->SetText(LabelOf(result));
        shotCountText->SetText(ShotsText(*manager));
        parText->SetText(ParText(*manager));

        emblem->SetSprite(result <= ScoreResult::Par ? "minigames/trophy" : "golf/holed");
        confetti->SetActive(result != ScoreResult::Fail);
        PlayUISound("fanfare");
    }

private:
    void Restart() {
        Panels::Close(PanelType::GameOverPanel);
        if (GolfManager* manager = GolfManager::Instance()) manager->RestartGame();
    }
    void OnClickHome() { ReturnHome(); }

    Ref<Label> scoreResultText, shotCountText, parText;
    Ref<Button> restartButton;
    Ref<Image> emblem;
    Ref<Node> confetti;
};

REGISTER(GamePanel, GameOverPanel)

}  // namespace Golf
