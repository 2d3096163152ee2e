/*
 * Ties the diner's scene and screens to LianLianKanManager, which holds the round and its clock.
 * The guide and the game panel subscribe to the manager's events and ask it for its state as they
 * update, so they keep no copy of the board or the time. The panel also stops and restarts the
 * round's clock as it is paused, resumed and entered. The collection reads its dishes from the
 * linked skin and needs no round.
 */
#include "LianLianKan/LianLianKanManager.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Session/SessionController.h"
#include "core/Log.h"
#include "ui/widgets/Bars.h"

// What stands around the board in the diner. Only its scene and screens name these classes.
namespace LianLianKan {

class LianLianKanSessionController : public SessionController<LianLianKanManager> {
public:
    LianLianKanSessionController() : SessionController({.venue = "快餐店"}) {}
    DESCRIBE(LianLianKanSessionController, MiniGameSessionController)
};

// Points at a tile that can be linked and, once that is chosen, at its partner.
class LianLianKanLevelGuide : public LevelGuide {
public:
    static constexpr const char* ANCHOR_ID = "llk_hint_cell";
    DESCRIBE(LianLianKanLevelGuide, LevelGuide)

protected:
    void OnCreated() override {
        manager = FindManager<LianLianKanManager>();
        if (!manager) return;
        manager->OnGameStarted.Add({this, [this] { BeginRound(manager->GetCurrentLevel()); }});
        manager->OnScored.Add({this, [this] { CountStep(); }});
        manager->SelectionChanged.Add({this, [this](std::optional<Coordinate>) { Reevaluate(); }});
        EventCenter::Add(MyEventType::GameWin, {this, [this] { EndRound(); }});
    }

    void OnUpdate() override {
        // The exchange returns the old state, so this holds just in the frame in which busy flips.
        // A link can change the pair without a new choice of tile.
        if (manager && std::exchange(wasBusy, manager->IsBusy()) != manager->IsBusy()) Reevaluate();
    }

    void Evaluate() override {
        const auto pair = manager->IsBusy() ? std::nullopt : manager->TryGetHintPair();
        if (!pair) return Hide();
        // With the first tile of the pair chosen the hand goes to the second. In every other case
        // it goes to the first, whose tap completes the pair when the second is chosen.
        Node& tile = manager->TryGetCell(manager->SelectedCell() == pair->first ? pair->second : pair->first)->node;
        PointAt(*tile.Parent(), tile.Layout().position, ANCHOR_ID);
    }

private:
    Ref<LianLianKanManager> manager;
    // True, so that the first idle frame counts as a change and the hand is worked out.
    bool wasBusy = true;
};

class LianLianKanGamePanel : public MiniGamePanelBase {
public:
    DESCRIBE(LianLianKanGamePanel, MiniGamePanelBase, manager, proFill, countdownView)

protected:
    void OnStart() override {
        if (!itemButtons) Log::Warning("LianLianKan.GamePanel: itemButtons 未拖入，道具点击不会生效。");
        manager->OnGameStarted.Add({this, [this] { MiniGameLevelState::SetCurrentLevel(manager->GetCurrentLevel()); }});
        // OnUpdate draws no time once the round is not playing, so the failure draws it once more.
        manager->OnGameFailed.Add({this, &LianLianKanGamePanel::ShowTime});
    }
    void OnEnter() override { manager->ResumeLevelTimer(); }
    void OnUpdate() override {
        if (manager->IsPlaying()) ShowTime();
    }
    void OnPauseRequested() override { EventCenter::Trigger(MyEventType::GamePause); }
    void OnPause() override {
        MiniGamePanelBase::OnPause();
        manager->PauseLevelTimer();
    }
    void OnResume() override {
        MiniGamePanelBase::OnResume();
        manager->ResumeLevelTimer();
    }

private:
    void ShowTime() {
        proFill->SetValue(manager->GetCountdownProgress01());
        countdownView->SetRemainingSeconds(manager->GetCountdownRemainingSeconds());
    }

    Ref<LianLianKanManager> manager;
    Ref<ProgressBar> proFill;
    Ref<MiniGameCountdownView> countdownView;
};

class CollectionPanel : public CollectionPanelBase {
public:
    DESCRIBE(CollectionPanel, CollectionPanelBase, skin)

protected:
    std::vector<Entry> Entries() const override {
        std::vector<Entry> menu;
        // Without a skin the menu is empty, which is no error.
        if (const auto faces = skin.Get())
            for (const GridInfo& dish : faces->grids) menu.push_back({dish.sprite, dish.title, dish.level});
        return menu;
    }

private:
    ConfigLink<LianLianKanSkinSO> skin;
};

REGISTER(LianLianKanSessionController, LianLianKanLevelGuide, LianLianKanGamePanel, CollectionPanel)

}  // namespace LianLianKan
