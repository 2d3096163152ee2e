#pragma once
#include <map>

#include "MatchArrow/Rules/ArrowGameService.h"
#include "MatchArrow/View/BoardGestures.h"
#include "MatchArrow/View/LineView.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"

namespace MatchArrow {

// Shows a board and says what was tapped; it owns no rules. It has no frame of its own: its panel ticks it, so that a
// pause holds everything.
class MatchArrowBoardView : public BoardGestures {
public:
    static constexpr float DeleteToolOverlayFadeDurationSeconds = 0.2f;

    Event<int32_t> LineClicked;
    Event<Cell> CellClicked;                                     // on the board, but on no line
    Event<> LineEntranceCompleted, GameClearAnimationCompleted;  // the second once no dot is left

    // In the middle and unzoomed; the dots spread and the lines grow from their tails.
    void OpenBoard(BoardRef board);
    // Every line that is left stands still again, so feedback is played after it. Others vanish unless they are
    // exiting.
    void SyncBoard(BoardRef board);
    void ClearBoard();
    void Tick(float deltaTime);

    void BeginExitAnimation(int32_t lineId);
    void PlayBlockedLineFeedback(int32_t lineId, int32_t blockerLineId);
    void PlayGameClearDotGridOutro();  // once the last line is out
    void SetHighlightDirectExitLines(bool value);
    void PointOut(int32_t lineId);  // it comes into view, and glows until it has left

    // The next line that is tapped goes to `onLineDeleted`. False without a board, or when the tool is on already.
    bool TryActivateDeleteLineTool(Delegate<void(int32_t)> onLineDeleted);
    void CancelDeleteLineTool();
    bool IsDeleteLineToolActive() const { return static_cast<bool>(deleteLineToolHandler); }

    bool HasBoard() const { return currentBoard != nullptr; }
    bool HasActiveEntranceAnimation() const { return isGrowing; }
    const BoardLayout& Layout() const { return layout; }
    const std::map<int32_t, RuntimeLineView>& ActiveLineViews() const { return activeLineViews; }
    size_t ExitingCount() const { return exitingLineViews.size(); }
    std::string GetDebugSummary() const;

    DESCRIBE(MatchArrowBoardView, BoardGestures, appearanceConfig, blockedLineFeedback, exitSpeedInCellsPerSecond,
             outsidePaddingInCells, playDotEntranceOnNewGame, tailPulseDelaySeconds, tailPulseCellOffset,
             playLineEntranceOnNewGame, lineEntranceGrowSpeedInCellsPerSecond, dotGridEffect, lineRoot,
             directionPreviewGraphic, deleteLineOverlayCanvasGroup)

protected:
    std::optional<int32_t> TryGetLineAtLocalPoint(glm::vec2 point) const override;
    void HandleTap(std::optional<int32_t> lineId, glm::vec2 releasePoint) override;
    bool TakesOnlyTaps() const override { return IsDeleteLineToolActive(); }
    void OnResized() override { RefreshLayout(); }

private:
    enum class Closing { None, WaitingForExits, Outro };

    void RefreshLayout();
    MatchArrowGraphic& GetOrCreateLineGraphic();
    void Recycle(const RuntimeLineView& view);
    void RefreshDirectExitHighlights();
    void RefreshDirectionPreview();
    void TickLineEntrance(float deltaTime);
    void TickExits(float deltaTime);
    void TickClosing();
    void ScheduleExitTrailPulses(const ArrowLineData& line);
    float ExitSpeed() const { return std::max(1.0f, exitSpeedInCellsPerSecond); }

    ArrowMatchAppearanceConfigSO appearanceConfig;
    BlockedLineFeedbackSettings blockedLineFeedback;
    float exitSpeedInCellsPerSecond = 10, outsidePaddingInCells = 0.45f;
    bool playDotEntranceOnNewGame = true, playLineEntranceOnNewGame = true;
    float tailPulseDelaySeconds = 0.06f, tailPulseCellOffset = 0.5f;
    float lineEntranceGrowSpeedInCellsPerSecond = 18;  // of all lines together
    Ref<DotGridEffect> dotGridEffect;
    Ref<Node> lineRoot;
    Ref<MatchArrowGraphic> directionPreviewGraphic;
    Ref<CanvasGroup> deleteLineOverlayCanvasGroup;

    BoardRef currentBoard;
    BoardLayout layout;
    std::map<int32_t, RuntimeLineView> activeLineViews;
    std::vector<RuntimeLineView> exitingLineViews;
    std::vector<Ref<MatchArrowGraphic>> pooledLineViews;
    bool isGrowing = false, highlightDirectExitLines = false;
    Closing closing = Closing::None;
    std::optional<int32_t> previewLineId, pointedOutLineId;
    Delegate<void(int32_t)> deleteLineToolHandler;
    Tween deleteLineOverlayTween;
};

}  // namespace MatchArrow
