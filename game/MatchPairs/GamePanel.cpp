/*
 * Two screens of the matching game: the panel of a round, which shows the manager's score, time
 * and fines, and a shelf of the card faces. OnStart subscribes to the manager's events, and
 * OnEnter then feeds the present values to the same handlers, so the panel is right before the
 * first event comes. Without a manager both leave the labels as they are.
 */
#include "MainGame/Tips/FloatingTip.h"
#include "MatchPairs/MatchPairsManager.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/formats/Format.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Label.h"

namespace MatchPairs {

class GamePanel : public MiniGamePanelBase {
public:
    DESCRIBE(GamePanel, MiniGamePanelBase, manager, txt_score, countdownView, progressBar)

protected:
    void OnStart() override {
        if (!itemButtons) Log::Warning("Library.GamePanel: itemButtons 未拖入，道具点击不会生效。");
        if (!manager) return;  // no library around it
        manager->OnScoreChanged.Add({this, &GamePanel::ShowScore});
        manager->OnTimeChanged.Add({this, &GamePanel::OnTimeChanged});
        manager->OnExtraCardPenalty.Add({this, &GamePanel::HandleExtraCardPenalty});
    }
    void OnEnter() override {
        if (!manager) return;
        ShowScore(manager->CurrentRoundedScore());
        OnTimeChanged(manager->TimeLeft());
    }

private:
    void ShowScore(int32_t score) { txt_score->SetText(std::to_string(score)); }

    void OnTimeChanged(float remainingTime) {
        countdownView->SetRemainingSeconds(remainingTime);
        if (manager->IsGameOver()) countdownView->ResetStyle();  // this zero is no alarm
        // The bar shows the share of the limit: 45 seconds left of 60 give 0.75. An item can lift
        // the time above the limit, hence the cap at 1, and a limit of 0 gives an empty bar
        // instead of a division by zero.
        progressBar->SetValue(manager->TimeLimit() > 0 ? std::min(remainingTime / manager->TimeLimit(), 1.0f) : 0);
    }

    void HandleExtraCardPenalty(float seconds) {
        PlaySound("miss");
        FloatingTip::Show(Format("-{0:0.#}s", seconds));
    }

    Ref<MatchPairsManager> manager;
    Ref<Label> txt_score;
    Ref<MiniGameCountdownView> countdownView;
    Ref<ProgressBar> progressBar;
};

class CollectionPanel : public CollectionPanelBase {
public:
    DESCRIBE(CollectionPanel, CollectionPanelBase, cardPackage)

protected:
    std::vector<Entry> Entries() const override {
        std::vector<Entry> shelf;
        // With no package linked the shelf stays empty.
        if (const auto package = cardPackage.Get())
            for (const CardSkinInfo& face : package->cardSkins) shelf.push_back({face.cardSprite, face.name});
        return shelf;
    }

private:
    ConfigLink<CardSkinPackageSO> cardPackage;
};

REGISTER(GamePanel, CollectionPanel)

}  // namespace MatchPairs
