#include "PianoTiles/View/PianoPanel.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"

namespace PianoTiles {

class PianoTilesHUDPanel : public PianoPanel {
public:
    DESCRIBE(PianoTilesHUDPanel, PianoPanel, txtScore, txtCountDown, pauseVeil, OnClickPause)

protected:
    void OnStart() override {
        EventCenter::Add<int>(PianoEvents::ScoreChanged, {this, &PianoTilesHUDPanel::OnScoreChanged});
        EventCenter::Add<float>(PianoEvents::CountDownChanged, {this, &PianoTilesHUDPanel::OnCountDownChanged});
        EventCenter::Add(PianoEvents::GameOver, {this, &BasePanel::ClosePage});
        if (!manager) return;  // no bandstand around it
        manager->OnGameStart.Add({this, [this] { OnScoreChanged(0); }});
        Application::Current().suspended.Add({this, &PianoTilesHUDPanel::OnPause});
    }
    // Neither a question over the board nor a call may cost him the game.
    void OnPause() override { SetPaused(IsPaused() || (manager && manager->IsPlaying())); }
    // Time is the whole game's: it goes on when this screen goes, in whatever way.
    void OnDisabled() override {
        SetPaused(false);
        PianoPanel::OnDisabled();
    }

private:
    void OnScoreChanged(const int& score) { txtScore->SetText(std::to_string(score)); }
    void OnCountDownChanged(const float& value) {
        if (Changes(shownValue, value)) txtCountDown->SetText(FormatNumber(value, "F3"));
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

    Ref<Label> txtScore, txtCountDown;
    Ref<CanvasGroup> pauseVeil;
    Tween lifting;
    float shownValue = -1;
};

REGISTER(PianoTilesHUDPanel)

}  // namespace PianoTiles
