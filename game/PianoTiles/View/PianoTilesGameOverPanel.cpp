/*
 * Shows how a game ended and offers another one in the same mode. The result arrives through
 * SetContextObject, is written to the labels in OnEnter and is kept for the replay button. Data of
 * another type empties it, and then the labels stay as they are and a replay does nothing.
 */
#include "PianoTiles/View/PianoPanel.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ui/widgets/Label.h"

namespace PianoTiles {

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
        // Cuts off the fraction: 59.9 seconds count as 59.
        const auto seconds = static_cast<int>(result->timeUsed);
        txtMode->SetKey(result->mode == GameMode::Endless ? "无尽模式" : "经典模式");
        txtScore->SetText(std::to_string(result->score));
        txtTime->SetText(MinutesAndSeconds(seconds));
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

REGISTER(PianoTilesGameOverPanel)

}  // namespace PianoTiles
