#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "PianoTiles/View/PianoPanel.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"

namespace PianoTiles {

class PianoTilesGameOverPanel : public PianoPanel {
public:
    DESCRIBE(PianoTilesGameOverPanel, PianoPanel, txtMode, txtScore, txtTime, reason, rays, confetti, OnClickReplay,
             OnClickBack)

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
        reason->node.SetActive(manager && !manager->Advice().empty());
        if (manager) reason->SetKey(manager->Advice());
        rays->SetActive(result->score >= WorthRays);
        confetti->SetActive(result->score >= WorthAParty);
    }

private:
    void OnClickReplay() {
        if (result) StartGame(result->mode);
    }
    void OnClickBack() {
        ClosePage();
        Panels::Show(PanelType::PianoTilesModeSelectPanel);
    }

    static constexpr int32_t WorthRays = 10, WorthAParty = 60;

    Ref<Label> txtMode, txtScore, txtTime, reason;
    Ref<Node> rays, confetti;
    std::optional<GameResult> result;
};

REGISTER(PianoTilesGameOverPanel)

}  // namespace PianoTiles
