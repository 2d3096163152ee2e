/*
 * Puts a round of the arrow game on the screen and brings the player's input to its manager.
 * OnStart finds the manager and connects the events in both directions; OnEnter then draws the
 * state that was reached before anyone listened. ShowProgress comes with each report of the clock
 * or the round and opens or closes the controls to match. The manager decides which items are
 * active, and ShowItems brings the board view in line with it. A blocked move comes before its
 * board, so its feedback is kept until OnBoardChanged.
 */
#include "MatchArrow/ArrowMatchManager.h"
#include "MatchArrow/View/ClickSounds.h"
#include "MatchArrow/View/MatchArrowBoardView.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Scene/PictureEffects.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Log.h"
#include "core/Now.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Pieces.h"

namespace MatchArrow {

// Joins the manager and the board's view: taps go one way, boards, moves and items the other.
class GamePanel : public MiniGamePanelBase {
public:
    void PauseGame() {
        if (manager) manager->PauseMatch();
    }
    void ResumeGame() {
        if (manager) manager->ResumeMatch();
    }
    void RequestRestartMatch() {
        if (manager) manager->RestartMatch();
    }
    void ShowHint() {
        // A refused hint stays silent. An accepted one plays its sound even if there is no line to
        // point out.
        if (!manager || !manager->RequestHint()) return;
        if (const auto lineId = manager->TryGetHintLine()) boardView->PointOut(*lineId);
        PlaySound("match_arrow.item");
    }

    DESCRIBE(GamePanel, MiniGamePanelBase, manager, boardView, scaleSlider, hintButton, countdownView,
             healthIconContainer, fullHeartSprite, lostHeartSprite, firstLevelHint, damageWarningTip,
             damageWarningDurationSeconds, damageWarningAlpha, showDebugInfo, PauseGame, ResumeGame,
             RequestRestartMatch, ShowHint)

protected:
    void OnStart() override {
        // A manager set in the scene data is kept; the search is only for a panel without one. If
        // none is found, nothing gets connected, which is why the event handlers below use the
        // manager without a check.
        if (!manager) manager = Application::Current().world.Scene().InSubtree<ArrowMatchManager>();
        if (!manager)
            return Log::Error(
                "MatchArrow.GamePanel: 场景中未找到 ArrowMatchManager，当前页面只能展示空状态；请在场景中显式挂载 "
                "manager。 ");
        if (!itemButtons) Log::Warning("MatchArrow.GamePanel: itemButtons 未拖入，道具点击不会生效。");
        if (!ShowsLostHearts())
            Log::Warning(
                "MatchArrow.GamePanel: fullHeartSprite/lostHeartSprite 未配置，生命值回退为隐藏扣掉格子的旧显示。");
        FollowManager();
        FollowBoardView();
        if (hintButton) hintButton->clicked.Add({this, &GamePanel::ShowHint});
        EventCenter::Add(MyEventType::GameStart, {this, &GamePanel::OnGameStart});
        Log::Verbose("MatchArrow.GamePanel: OnStart 完成，managerReady=true, panel={}", node.Name());
    }

    void OnEnter() override {
        if (!manager) return;
        // A board already in the view came through BoardChanged, and opening it again would
        // restart its entrance.
        if (boardView->HasBoard())
            Log::Verbose("MatchArrow.GamePanel: OnEnter 跳过重复棋盘同步，避免打断开局线条生长动画");
        else
            OnBoardChanged(manager->CurrentBoard(), true);
        // The manager raises its first life and progress events when it is created, possibly
        // before this panel listens, so the current values are read here.
        ShowLife(manager->CurrentGameProgress().CurrentLife);
        ShowProgress(manager->CurrentGameProgress());
        ShowItems();
    }

    void OnExit() override {
        boardView->SetInteractionEnabled(false);
        Log::Verbose("MatchArrow.GamePanel: OnExit，已关闭交互，panel={}", node.Name());
    }

    // The bump that cost the last life plays out behind the fail panel, and the closing waits for no window.
    void OnUpdate() override {
        // While the round is held the animations stand still, except in the phases from Won on.
        // The comparison depends on the order of Round::Phase.
        if (manager && (!manager->IsHeld() || manager->CurrentPhase() >= Round::Phase::Won))
            boardView->Tick(FrameSeconds(Clock::Scaled));
    }

private:
    void FollowManager() {
        manager->BoardChanged.Add({this, &GamePanel::OnBoardChanged});
        manager->MoveResolved.Add({this, &GamePanel::OnMoveResolved});
        // First half of the closing: the manager's win starts the outro here, and
        // GameClearAnimationCompleted below reports its end, for which ShowClosing waits.
        manager->GameCompleted.Add({boardView.Get(), &MatchArrowBoardView::PlayGameClearDotGridOutro});
        manager->GameProgressChanged.Add({this, &GamePanel::ShowProgress});
        manager->OnHealthChanged.Add({this, &GamePanel::ShowLife});
        manager->HealthLost.Add({this, &GamePanel::OnHealthLost});
        manager->ItemStarted.Add({this, &GamePanel::OnItemStarted});
        manager->ItemEnded.Add({this, [this](const ArrowMatchItemProgress&) { ShowItems(); }});
        manager->StatusMessageChanged.Add({this, &GamePanel::LogStatus});
    }

    void FollowBoardView() {
        ArrowMatchManager* const to = manager.Get();
        boardView->CellClicked.Add({to, &ArrowMatchManager::RequestCellClick});
        boardView->LineClicked.Add({to, &ArrowMatchManager::RequestLineClick});
        boardView->LineEntranceCompleted.Add({to, &ArrowMatchManager::NotifyOpeningPresentationCompleted});
        boardView->GameClearAnimationCompleted.Add({to, &ArrowMatchManager::NotifyGameClearPresentationCompleted});
        boardView->UserZoomed.Add({this, &GamePanel::OnUserZoomed});
        // Set silently, because a changed event would send the scale back to the board through
        // OnSliderMoved and count as a zoom by the player.
        boardView->ScaleChanged.Add({scaleSlider.Get(), &Slider::SetValueSilently});
        scaleSlider->changed.Add({this, &GamePanel::OnSliderMoved});
    }

    // ---- The board

    void OnGameStart() { firstLevelHint->SetActive(manager->CurrentLevel() == 1); }

    // A new match opens the board with its entrance and forgets the click sounds of the last one;
    // a board after a move is only synced, so the view goes on from where it is.
    void OnBoardChanged(const BoardRef& board, bool isNewMatchBoard) {
        if (isNewMatchBoard) {
            if (board) Log::Verbose("MatchArrow.GamePanel: 应用新开局棋盘快照，将在本次同步播放线条生长入场");
            clickSfx.Reset();
            boardView->OpenBoard(board);
        } else {
            boardView->SyncBoard(board);
        }
        // Taken out as it is played, so one blocked move gives one bump and later boards do not
        // repeat it.
        if (const auto bump = std::exchange(pendingBlockedFeedbackResult, {}))
            boardView->PlayBlockedLineFeedback(bump->LineId, bump->BlockerLineId);
    }

    // Comes before the board that results from the move. A removed line therefore starts its exit
    // while the view still holds it, and a blocked one is stored for OnBoardChanged.
    void OnMoveResolved(const ArrowMoveResult& result) {
        const double now = Now(Clock::Unscaled);
        // While suppressed, clickSfx is not even asked, so an erased line does not count among the
        // clicks it keeps track of.
        const std::string sound = suppressClickSfx ? "" : clickSfx.HandleMoveResolved(result, now);
        if (!sound.empty()) PlaySound(sound);
        if (result.State == ArrowMoveState::Blocked) {
            pendingBlockedFeedbackResult = result;
            Log::Verbose("MatchArrow.GamePanel: 已暂存阻挡反馈，等待 SyncBoard 后播放，lineId={}, blockerLineId={}",
                         result.LineId, result.BlockerLineId);
        }
        if (result.Removed()) boardView->BeginExitAnimation(result.LineId);
    }

    void OnSliderMoved(float value) {
        if (manager->IsPaused()) return;
        boardView->SetViewScaleNormalized(value);
        // The slider does not pass through UserZoomed, so the hint of the first level is hidden
        // from here.
        OnUserZoomed();
    }

    void OnUserZoomed() {
        if (firstLevelHint->Active()) Log::Info("MatchArrow.GamePanel: 玩家已主动缩放，隐藏第一关操作提示");
        firstLevelHint->SetActive(false);
    }

    // ---- Around it

    void ShowProgress(const ArrowMatchGameProgress& progress) {
        // Before a match begins the countdown keeps what it shows.
        if (manager->CurrentPhase() != Round::Phase::Idle)
            countdownView->SetRemainingSeconds(progress.RemainingTimeSeconds);
        const bool enabled = manager->TakesTaps();
        boardView->SetInteractionEnabled(enabled);
        scaleSlider->interactable = enabled;
        if (itemButtons) itemButtons->SetInteractable(enabled);
        // The hint stays off while the eraser waits for a line, even though taps are taken.
        if (hintButton) hintButton->SetInteractable(enabled && !boardView->IsDeleteLineToolActive());
    }

    bool ShowsLostHearts() const { return !fullHeartSprite.empty() && !lostHeartSprite.empty(); }

    // The first heart stands there already and shows the others their size.
    void ShowLife(int32_t life) {
        Node& row = *healthIconContainer;
        const int32_t most = manager->CurrentGameProgress().MaxLife;
        // The row only grows. If a later level has fewer lives, the loop below hides the surplus
        // hearts.
        while (std::ssize(row.Children()) < most)
            row.AddChild("heart", Node::Shape::Rectangle).Add<Image>().node.SetLayout(row.Children()[0]->Layout());
        // With both sprites, 3 of 5 lives show hearts 0 to 2 full and 3 and 4 lost. Without them
        // only the first 3 are visible.
        for (int index = 0; Node * heart : row.Children()) {
            heart->SetActive(index < (ShowsLostHearts() ? most : life));
            if (ShowsLostHearts()) heart->Get<Image>()->SetSprite(index < life ? fullHeartSprite : lostHeartSprite);
            ++index;
        }
    }

    void OnHealthLost(int32_t) {
        if (damageWarningTip) damageWarningTip->PlayOnce(damageWarningDurationSeconds, damageWarningAlpha);
    }

    void OnItemStarted(const ArrowMatchItemProgress&) {
        PlaySound("match_arrow.item");
        ShowItems();
    }

    // Compares the view with the manager instead of following single events, so it can be called
    // at any time and more than once.
    void ShowItems() {
        boardView->SetHighlightDirectExitLines(manager->IsHighlightDirectExitActive());
        if (!manager->IsDeleteLineToolPending()) return boardView->CancelDeleteLineTool();
        // Already in hand: going on would reset the player's view again.
        if (boardView->IsDeleteLineToolActive()) return;
        boardView->ResetViewTransform();  // no drag brings an arrow into reach until one is erased
        if (!boardView->TryActivateDeleteLineTool({this, &GamePanel::Erase}))
            Log::Warning("MatchArrow.GamePanel: 删除道具已进入 manager 待选状态，但 BoardView 未能切到删线模式。");
    }

    void Erase(int32_t lineId) {
        // The move is resolved inside RequestLineClick, so the flag has to be up for just this
        // call to keep the click sound out.
        suppressClickSfx = true;
        manager->RequestLineClick(lineId);
        suppressClickSfx = false;
        ShowItems();  // a tap that came too late leaves the eraser in hand
    }

    void LogStatus(const std::string& status) {
        const BoardRef board = manager->CurrentBoard();
        const auto& report = manager->Game().LastGenerationReport();
        const ArrowMatchGameProgress progress = manager->CurrentGameProgress();
        // Rounded up, so 61.2 seconds read 01:02 and 00:00 appears only when no time is left.
        const int seconds = static_cast<int>(std::ceil(progress.RemainingTimeSeconds));
        Log::Verbose(
            "MatchArrow.GamePanel: UpdateStatus，Seed {} | 剩余线条 {} | 剩余格子 {}\n"
            "HP {}/{} | Time {:02}:{:02} | paused {} | failed {} | freeze {}\n{}\n{}{}",
            report ? report->Seed : manager->EffectiveStartOptions().BoardConfig.seed,
            board ? board->ActiveLineCount() : 0, board ? board->OccupiedCellCount() : 0, progress.CurrentLife,
            progress.MaxLife, seconds / 60, seconds % 60, progress.IsPaused, progress.IsFailed,
            progress.IsCountdownFrozen, manager->Game().DescribeGeneration(), status,
            showDebugInfo ? "\nDebug | " + boardView->GetDebugSummary() : "");
    }

    Ref<ArrowMatchManager> manager;
    Ref<MatchArrowBoardView> boardView;
    Ref<Slider> scaleSlider;
    Ref<Button> hintButton;
    Ref<MiniGameCountdownView> countdownView;
    Ref<Node> healthIconContainer, firstLevelHint;
    // Lost hearts are drawn only if both are set; one alone counts as none.
    std::string fullHeartSprite, lostHeartSprite;
    Ref<ScreenWarningTipView> damageWarningTip;
    float damageWarningDurationSeconds = 0.5f, damageWarningAlpha = 0.75f;
    bool showDebugInfo = true;

    ArrowMatchClickSfxPresenter clickSfx;
    bool suppressClickSfx = false;
    std::optional<ArrowMoveResult> pendingBlockedFeedbackResult;  // waits for the board that follows its move
};

REGISTER(GamePanel)

}  // namespace MatchArrow
