#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "PianoTiles/PianoTilesManager.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/formats/Format.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Particles.h"

// The three screens of the bandstand. Only its scene names these classes.
namespace PianoTiles {

class PianoPanel : public BasePanel {
public:
    DESCRIBE(PianoPanel, BasePanel, manager, OnClickHome)

protected:
    // The in-game screen listens before the game raises its first event.
    void StartGame(GameMode mode) {
        ClosePage();
        Panels::Show(PanelType::PianoTilesHUDPanel);
        manager->StartGame(mode);
    }

    Ref<PianoTilesManager> manager;

private:
    void OnClickHome() { ReturnHome(); }
};

class ModeSelectPanel : public PianoPanel {
public:
    DESCRIBE(ModeSelectPanel, PianoPanel, OnClickClassic, OnClickEndless)

private:
    void OnClickClassic() { StartGame(GameMode::Classic); }
    void OnClickEndless() { StartGame(GameMode::Endless); }
};

class PianoTilesHUDPanel : public PianoPanel {
public:
    DESCRIBE(PianoTilesHUDPanel, PianoPanel, tunes, txtScore, txtCountDown, txtUnit, txtTune, pauseVeil, notes,
             OnClickPause)

protected:
    void OnStart() override {
        EventCenter::Add<int>(PianoEvents::ScoreChanged, {this, &PianoTilesHUDPanel::OnScoreChanged});
        EventCenter::Add<float>(PianoEvents::CountDownChanged, {this, &PianoTilesHUDPanel::OnCountDownChanged});
        EventCenter::Add(PianoEvents::GameOver, {this, &BasePanel::ClosePage});
        if (!manager || !tunes) return;  // no bandstand around it
        manager->OnGameStart.Add({this, &PianoTilesHUDPanel::OnGameStart});
        manager->OnTileScored.Add({this, &PianoTilesHUDPanel::OnTileScored});
        tunes->TuneChanged.Add({this, [this](const std::string& name) { txtTune->SetKey(name); }});
        Application::Current().suspended.Add({this, [this] { SetPaused(IsPaused() || manager->IsPlaying()); }});
    }
    // Time is the whole game's: it goes on when this screen goes, in whatever way.
    void OnDisabled() override {
        SetPaused(false);
        PianoPanel::OnDisabled();
    }

private:
    void OnGameStart() {
        RefreshScore(0);
        txtUnit->SetKey(manager->Mode() == GameMode::Classic ? "剩余秒数" : "每秒行数");
    }
    void RefreshScore(int score) { txtScore->SetText(std::to_string(score)); }
    void OnScoreChanged(const int& score) {
        RefreshScore(score);
        Tweens::Current().Kill(txtScore->node);
        txtScore->node.SetScale(1.22f);
        ScaleTo(txtScore->node, 1, 0.16f);
    }
    void OnCountDownChanged(const float& value) {
        if (std::exchange(shownValue, value) != value) txtCountDown->SetText(FormatNumber(value, "F3"));
    }

    // Notes rise where the finger is: from a short tile, or as far up a long one as it has been held.
    void OnTileScored(Tile& tile, int32_t points) {
        Particles& burst = *notes->Children()[bursts++ % notes->Children().size()]->Get<Particles>();
        const float height = manager->Config().rowHeight * (static_cast<float>(points) - 0.5f);
        burst.node.SetWorldPosition(glm::vec3(tile.node.ToWorld() * glm::vec4(0, height, 0, 1)));
        burst.Play();
    }

    // The veil keeps every finger off the board.
    bool IsPaused() const { return pauseVeil->node.Active(); }
    void OnClickPause() { IsPaused() ? LiftVeil() : SetPaused(true); }
    void SetPaused(bool value) {
        if (!pauseVeil) return;
        lifting.Kill();
        pauseVeil->SetAlpha(1);
        pauseVeil->locked = false;
        if (value == IsPaused()) return;
        pauseVeil->node.SetActive(value);
        Application::Current().clocks.SetTimeScale(value ? 0 : 1);
    }

    // Time goes on once he sees the board again, so the second of a double tap meets no tile.
    void LiftVeil() {
        pauseVeil->locked = true;
        lifting = FadeTo(*pauseVeil, 0, 0.4f).OnCompleted(this, [this] { SetPaused(false); });
    }

    Ref<TunePlayer> tunes;
    Ref<Label> txtScore, txtCountDown, txtUnit, txtTune;
    Ref<CanvasGroup> pauseVeil;
    Ref<Node> notes;
    Tween lifting;
    float shownValue = -1;
    size_t bursts = 0;
};

class PianoTilesGameOverPanel : public PianoPanel {
public:
    DESCRIBE(PianoTilesGameOverPanel, PianoPanel, txtMode, txtScore, txtTime, OnClickReplay, OnClickBack)

protected:
    void SetContextObject(PanelData data) override {
        PianoPanel::SetContextObject(data);
        const auto* given = data.As<GameResult>();
        result = given ? std::optional(*given) : std::nullopt;
    }
    void OnEnter() override {
        if (!result) return;
        Start(AwaitStillHands(this));
        const auto seconds = static_cast<int>(result->timeUsed);
        txtMode->SetKey(result->mode == GameMode::Endless ? "无尽模式" : "经典模式");
        txtScore->SetText(std::to_string(result->score));
        txtTime->SetText(MinutesAndSeconds(seconds));
        PopFrom(txtScore->node, 0, 0.5f).SetDelay(0.15f);
        if (result->score > 0) PlayUISound("won");
    }

private:
    void OnClickReplay() {
        if (result) StartGame(result->mode);
    }
    void OnClickBack() {
        ClosePage();
        Panels::Show(PanelType::PianoTilesModeSelectPanel);
    }

    Ref<Label> txtMode, txtScore, txtTime;
    std::optional<GameResult> result;
};

REGISTER(ModeSelectPanel, PianoTilesHUDPanel, PianoTilesGameOverPanel)

}  // namespace PianoTiles
