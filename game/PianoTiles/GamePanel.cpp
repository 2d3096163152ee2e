#include "PianoTiles/View/PianoPanel.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Particles.h"

namespace PianoTiles {

class PianoTilesHUDPanel : public PianoPanel {
public:
    DESCRIBE(PianoTilesHUDPanel, PianoPanel, txtScore, txtCountDown, pauseVeil, notes, OnClickPause)

protected:
    void OnStart() override {
        EventCenter::Add<int>(PianoEvents::ScoreChanged, {this, &PianoTilesHUDPanel::OnScoreChanged});
        EventCenter::Add<float>(PianoEvents::CountDownChanged, {this, &PianoTilesHUDPanel::OnCountDownChanged});
        EventCenter::Add(PianoEvents::GameOver, {this, &BasePanel::ClosePage});
        if (!manager) return;  // no bandstand around it
        manager->OnGameStart.Add({this, [this] { RefreshScore(0); }});
        manager->OnTileScored.Add({this, &PianoTilesHUDPanel::OnTileScored});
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
    void RefreshScore(int score) { txtScore->SetText(std::to_string(score)); }
    void OnScoreChanged(const int& score) {
        RefreshScore(score);
        Tweens::Current().Kill(txtScore->node);
        txtScore->node.SetScale(1.22f);
        ScaleTo(txtScore->node, 1, 0.16f);
    }
    void OnCountDownChanged(const float& value) {
        if (Changes(shownValue, value)) txtCountDown->SetText(FormatNumber(value, "F3"));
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

    Ref<Label> txtScore, txtCountDown;
    Ref<CanvasGroup> pauseVeil;
    Ref<Node> notes;
    Tween lifting;
    float shownValue = -1;
    size_t bursts = 0;
};

REGISTER(PianoTilesHUDPanel)

}  // namespace PianoTiles
