#include "Golf/GolfManager.h"
#include "Golf/View/CamCtrl.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "ui/widgets/Particles.h"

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

// Over the round: the score, what to do next, and a sign that points at the hole.
class GamePanel : public BasePanel {
public:
    DESCRIBE(GamePanel, BasePanel, holeTip, topExtraPadding, bottomExtraPadding, holeTipOffset, positionSmoothSpeed,
             shots, par, hint, action, power, powerBar, home, splash, OnClickHome)

protected:
    void OnStart() override {
        manager = GolfManager::Instance();
        arrow = holeTip->Find("arrow");
        if (!manager) return;
        manager->OnGameStart.Add({this, &GamePanel::BeginRound});
        if (Ball* ball = manager->GetBall()) {
            ball->OnBallLost.Add({this, &GamePanel::ShowSplash});
            ball->OnBallLaunched.Add({this, [this] { wasLost = false; }});
        }
    }
    void OnPause() override { ShowPlay(); }
    void OnLateUpdate() override { ShowPlay(); }

private:
    enum class Step { NoCourse, Look, Away, Aim, Putt, Lob, Astray, Watch, Lost };

    void BeginRound() {
        tip.reset();
        shown.reset();
    }
    void OnClickHome() { ReturnHome(); }

    void ShowSplash(glm::vec3 place) {
        wasLost = true;
        const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
        if (!camera) return;
        const CameraView view = camera->View();
        splash->SetAnchoredPosition(OnCanvas(view.ToScreen(place), view));
        PlayParticles(*splash);
    }

    void ShowPlay() {
        if (!manager) return;
        const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
        const bool isPlayed = State() == PanelState::Running;
        const bool points = camera && manager->IsLaidOut() && isPlayed;
        holeTip->SetActive(points);
        home->SetActive(isPlayed);
        if (points) PointAtHole(camera->View());

        const std::pair now(CurrentStep(), manager->ShotCount());
        if (Changes(shown, now)) Tell(now.first);
        if (power->Active()) powerBar->SetValue(manager->GetBall()->PowerShare());
    }

    Step CurrentStep() const {
        if (!manager->IsLaidOut()) return Step::NoCourse;
        const Ball& ball = *manager->GetBall();
        if (ball.IsInAimPhase()) return Step::Aim;
        const bool isFlagAhead = ball.CouldAimAt(manager->HoleWorldPos());
        if (ball.IsInLaunchControl())
            return ball.GetLaunchDirection().y < LowShot ? Step::Putt : isFlagAhead ? Step::Lob : Step::Astray;
        if (action->node.Active() && !isFlagAhead) return Step::Away;
        if (action->node.Active()) return wasLost ? Step::Lost : Step::Look;
        return wasLost && ball.IsStationary() ? Step::Lost : Step::Watch;
    }

    void Tell(Step step) {
        shots->SetText(ShotsText(*manager));
        par->SetText(ParText(*manager));
        action->SetText(step == Step::Aim ? GetText("调整力度") : GetText("开始瞄准"));
        power->SetActive(step == Step::Putt || step == Step::Lob || step == Step::Astray);
        hint->node.SetActive(step != Step::Watch);
        hint->SetText(HintFor(step));
    }

    static std::string HintFor(Step step) {
        switch (step) {
            case Step::NoCourse:
                return GetText("球场正在养护，改天再来吧");
            case Step::Look:
                return GetText("旗子就在前方，开始瞄准吧");
            case Step::Away:
                return GetText("拖动屏幕，先转回旗子那边");
            case Step::Aim:
                return GetText("左右拖动瞄准，向下拖动把球打高");
            case Step::Putt:
                return GetText("向上拖动加力再松手，低球还会滚很远");
            case Step::Lob:
                return GetText("向上拖动，白圈没到旗子就松手，球还会滚");
            case Step::Astray:
                return GetText("向上拖动加力再松手");
            case Step::Lost:
                return GetText("球落水了，回到原处再打一杆");
            case Step::Watch:
                break;
        }
        return {};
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

    static constexpr float LowShot = 0.2f;  // it hardly flies: the ring says little of where it ends

    Ref<Node> holeTip, power, home, splash;
    float topExtraPadding = 80, bottomExtraPadding = 0, positionSmoothSpeed = 12;
    glm::vec2 holeTipOffset{0, 60};
    Ref<Control> shots, par, hint, action;
    Ref<ProgressBar> powerBar;

    Ref<GolfManager> manager;
    Ref<Node> arrow;
    std::optional<HoleTip> tip;
    std::optional<std::pair<Step, int>> shown;
    bool wasLost = false;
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
