/*
 * Joins a round to its screen through events in both directions. OnStart ties the manager's events
 * to this panel and the board view, and ties the view's requests to the manager by way of Ask. A
 * changed cell comes back as CellChanged, which redraws it and picks its sound. The panel keeps no
 * copy of the round: marks, lives, hints and time are read from the manager at each refresh.
 * Without a manager nothing gets connected.
 */
#include "FindNiuniu/FindNiuniuManager.h"
#include "FindNiuniu/View/CowBoardView.h"
#include "MiniGames/Panels/Countdown.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "ui/widgets/Control.h"

namespace FindNiuniu {

// The screen of a round. It hands the player's wishes to the manager, and shows and sounds what comes of them.
class GamePanel : public BasePanel {
public:
    DESCRIBE(GamePanel, BasePanel, manager, boardView, txtTime, txtLife, txtHints, txtNotice, btnHint, OnClickPause,
             OnClickHint, OnClickShow, OnClickClear, OnClickMark)

protected:
    void OnStart() override {
        if (!manager) return;  // no pasture around it
        manager->Changed.Add({this, &GamePanel::RefreshHud});
        manager->BoardRebuilt.Add({this, &GamePanel::RefreshAll});
        manager->CellChanged.Add({this, &GamePanel::OnCellChanged});
        manager->StatsChanged.Add({this, &GamePanel::RefreshHud});
        // Tips go straight to the board view; the panel has no handler of its own for them.
        manager->HintShown.Add({boardView.Get(), &CowBoardView::ShowTips});
        manager->HintTipsCleared.Add({boardView.Get(), &CowBoardView::ClearTips});
        manager->NoticeShown.Add({this, &GamePanel::ShowNotice});
        boardView->CrossRequested.Add({this, [this](int index) { Ask().RequestToggleCross(index); }});
        boardView->CrossSetRequested.Add(
            {this, [this](int index, bool cross) { Ask().RequestSetCross(index, cross); }});
        boardView->RevealRequested.Add({this, [this](int index) { Ask().RequestReveal(index); }});
    }
    void OnEnter() override {
        if (!manager) return;
        Log::Info("[找牛牛] GamePanel.OnEnter manager=True board=True");
        RefreshAll();
    }
    // When the scene is left, the manager goes first.
    void OnExit() override {
        if (manager) ClearTipsAndNotice();
    }

private:
    void OnClickPause() {
        EventCenter::Trigger(MyEventType::GamePause);
        Panels::Show("PausePanel");
    }
    void OnClickHint() { Ask().RequestHint(); }
    void OnClickShow() { Ask().RequestShowCow(); }
    void OnClickClear() { Ask().RequestClearMarks(); }
    void OnClickMark() { Ask().RequestMarkAll(); }

    // Every wish ends what the last one had to say.
    FindNiuniuManager& Ask() {
        // Comes before the wish is handed on, so that tips or a notice which the wish itself
        // brings up stay on screen.
        ClearTipsAndNotice();
        return *manager;
    }
    void ClearTipsAndNotice() {
        manager->ClearHintTips();
        ShowNotice("");
    }
    void ShowNotice(const std::string& message) {
        txtNotice->SetText(message);
        // An empty message hides the label, which is how a notice is cleared.
        txtNotice->node.SetActive(!message.empty());
    }

    void RefreshAll() {
        ShowNotice("");
        if (manager->Board()) boardView->Build(manager->Board());
        RefreshHud();
    }

    void RefreshHud() {
        // In the idle phase the time text stays as it was, while lives and hints are written
        // regardless.
        if (manager->CurrentPhase() != Round::Phase::Idle) txtTime->SetRemainingSeconds(manager->TimeLeft());
        txtLife->SetText(Fill(GetText("生命 {0}"), manager->LifeLeft()));
        txtHints->SetText(Fill(GetText("显示 {0}"), manager->HintLeft()));
        btnHint->SetInteractable(manager->IsPlaying());
    }

    void OnCellChanged(int index) {
        boardView->RefreshCell(index);
        // The mark is read after the change, so None means that a cross has gone. Cow and Wrong
        // sound for each cell; the other two go through Tick.
        switch (manager->Board()->GetMark(index)) {
            case CellMark::None:
                return Tick("cowErase");
            case CellMark::Cross:
                return Tick("cowCross");
            case CellMark::Cow:
                PlaySound("cowBell");
                break;
            case CellMark::Wrong:
                PlaySound("cowWrong");
        }
    }

    // Once for all that a button changes.
    void Tick(const char* sound) {
        const uint64_t frame = FrameNumber();
        // Changes stores the frame and tells whether it differed: of 20 cells crossed in one
        // frame, the first sounds and 19 stay silent. Erasing and crossing share this number.
        if (Changes(tickFrame, frame)) PlaySound(sound);
    }

    Ref<FindNiuniuManager> manager;
    Ref<CowBoardView> boardView;
    Ref<MiniGameCountdownView> txtTime;
    Ref<Label> txtLife, txtHints, txtNotice;
    Ref<Button> btnHint;
    uint64_t tickFrame = 0;
};

REGISTER(GamePanel)

}  // namespace FindNiuniu
