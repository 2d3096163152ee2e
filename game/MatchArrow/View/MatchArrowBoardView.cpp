/*
 * Keeps one view for each line on show and moves them all from Tick. A view is either active,
 * found by its line's id, or exiting, and its graphic goes to a pool when the line is gone.
 * OpenBoard clears, syncs and starts the entrance; SyncBoard brings the views in step with the
 * board's lines. An exit must begin before the sync that finds its line removed, or the line
 * vanishes at once. Taps leave as events, or go to the delete tool's handler while one is set.
 */
#include "MatchArrow/View/MatchArrowBoardView.h"

#include <algorithm>

#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/Motion.h"

namespace MatchArrow {

// ---- The board

void MatchArrowBoardView::OpenBoard(BoardRef board) {
    // SyncBoard leaves the layout and the motion state alone when it gets the board it already
    // has. Clearing first makes even the same board start afresh.
    ClearBoard();
    ResetViewTransform();
    SyncBoard(std::move(board));
    if (!currentBoard) return;
    Log::Verbose("MatchArrow.BoardView: 已请求下次开局播放 DotGrid 全局入场，enabled={}", playDotEntranceOnNewGame);
    Log::Verbose("MatchArrow.BoardView: 已请求下次开局播放线条生长入场，enabled={}", playLineEntranceOnNewGame);
    if (playLineEntranceOnNewGame && lineEntranceGrowSpeedInCellsPerSecond <= 0)
        Log::Verbose("MatchArrow.BoardView: 开局生长速度为 0，已直接切到静态显示");
    if (playDotEntranceOnNewGame) dotGridEffect->PlayEntrance();
    // Growing needs a positive speed and at least one line. Otherwise the end is announced right
    // here, so that a listener does not wait for a tick that would never report it.
    isGrowing = playLineEntranceOnNewGame && lineEntranceGrowSpeedInCellsPerSecond > 0 && !activeLineViews.empty();
    if (!isGrowing) {
        Log::Verbose("MatchArrow.BoardView: 开局线条无需等待生长，立即通知展示完成");
        return LineEntranceCompleted();
    }
    for (auto& [id, view] : activeLineViews) {
        view.BeginEntrance();
        Log::Verbose("MatchArrow.BoardView: 线条进入开局生长，lineId={}, entranceLength={:.2f}", id,
                     view.OriginalLength());
    }
}

void MatchArrowBoardView::SyncBoard(BoardRef board) {
    if (board != currentBoard) {
        if (!board) Log::Verbose("MatchArrow.BoardView: SyncBoard 收到空棋盘，回收全部线条视图");
        ClearBoard();
        currentBoard = std::move(board);
        // Must come before any view is made, since a view lays itself out in its constructor from
        // this layout.
        RefreshLayout();
    }
    if (!currentBoard) return;
    for (const ArrowLineData& line : currentBoard->Lines()) {
        const auto shown = activeLineViews.find(line.Id);
        // A removed line that is already exiting is not found here and is skipped, so its
        // animation goes on undisturbed.
        if (shown == activeLineViews.end()) {
            if (!line.Removed)
                activeLineViews.try_emplace(line.Id, line, GetOrCreateLineGraphic(), appearanceConfig, layout);
        } else if (line.Removed) {
            Recycle(activeLineViews.extract(shown).mapped());
        } else {
            // This also cuts off growth. With every line still, the next tick finds nothing left
            // to grow and announces the end of the entrance.
            shown->second.ShowStatic();
        }
    }
    RefreshDirectExitHighlights();
}

void MatchArrowBoardView::ClearBoard() {
    // Without a board there is nothing to undo, so a second call does nothing.
    if (!std::exchange(currentBoard, nullptr)) return;
    Log::Verbose("MatchArrow.BoardView: ClearBoard");
    CancelDeleteLineTool();
    // Cancelling the tool has just started a fade; it is stopped and the overlay hidden at once.
    deleteLineOverlayTween.Kill();
    deleteLineOverlayCanvasGroup->SetAlpha(0);
    ResetPointerGestureState();
    RefreshDirectionPreview();
    for (const auto& [id, view] : std::exchange(activeLineViews, {})) Recycle(view);
    for (const RuntimeLineView& view : std::exchange(exitingLineViews, {})) Recycle(view);
    pointedOutLineId.reset();
    isGrowing = false;
    closing = Closing::None;
    dotGridEffect->ResetToHidden();
    // With no board the size is 0, which makes the layout invalid. PlayBlockedLineFeedback relies
    // on this: a valid layout means that there is a board.
    RefreshLayout();
}

void MatchArrowBoardView::RefreshLayout() {
    layout =
        BoardLayout::Create(node.Area(), currentBoard ? Cell(currentBoard->Width(), currentBoard->Height()) : Cell(0));
    dotGridEffect->BindBoardLayout(layout.Size, layout.Area);
    for (auto& [id, view] : activeLineViews) view.Relayout();
    for (RuntimeLineView& view : exitingLineViews) view.Relayout();
}

MatchArrowGraphic& MatchArrowBoardView::GetOrCreateLineGraphic() {
    // A pooled graphic still has its last line's colour and skin; the new view overwrites them
    // when it lays itself out.
    if (pooledLineViews.empty()) return lineRoot->AddChild("LineView", Node::Shape::Rectangle).Add<MatchArrowGraphic>();
    MatchArrowGraphic& graphic = *pooledLineViews.back();
    pooledLineViews.pop_back();
    return graphic;
}

// It stays where it is with nothing to draw, which spares the screen a new order of drawing.
void MatchArrowBoardView::Recycle(const RuntimeLineView& view) {
    // The caller must drop the view in the same go, or two views could end up sharing one graphic.
    view.Picture().SetPath({});
    pooledLineViews.emplace_back(&view.Picture());
}

void MatchArrowBoardView::SetHighlightDirectExitLines(bool value) {
    if (Changes(highlightDirectExitLines, value)) RefreshDirectExitHighlights();
}

void MatchArrowBoardView::PointOut(int32_t lineId) {
    const auto shown = activeLineViews.find(lineId);
    if (shown == activeLineViews.end()) return;
    const Cell head = shown->second.Snapshot().Head();
    pointedOutLineId = lineId;
    BringIntoView(layout.CellToLocal(head));
    // The ripple is placed in cells, with a half added for the cell's middle, while the call above
    // takes a point in the view.
    dotGridEffect->PlayRipple(glm::vec2(head) + 0.5f);
    RefreshDirectExitHighlights();
}

void MatchArrowBoardView::RefreshDirectExitHighlights() {
    // The board is read only inside the loop, so this may be called without one, when there are no
    // views. One line's exit can free another's way, which is why each SyncBoard runs it again.
    int count = 0;
    for (auto& [id, view] : activeLineViews) {
        const bool isHinted = id == pointedOutLineId || (highlightDirectExitLines &&
                                                         ArrowBoardRules::CanLineExit(*currentBoard, view.Snapshot()));
        view.SetHighlighted(isHinted);
        count += isHinted;
    }
    Log::Verbose("MatchArrow.BoardView: 已刷新直出高亮，enabled={}, count={}", highlightDirectExitLines, count);
}

std::string MatchArrowBoardView::GetDebugSummary() const {
    const ArrowMatchAppearanceConfigSO& look = appearanceConfig;
    int growing = 0, hinted = 0;
    for (const auto& [id, view] : activeLineViews) {
        growing += view.Now() == RuntimeLineView::State::Entering;
        hinted += view.IsHighlighted();
    }
    return Format(
        "interaction {0} | active {1} | exiting {2} | pooled {3} | entering {4} | highlight {5} | scale {6:F2} | "
        "colors {7} | hint {8} | skin {9} | corner {10}/{11:F2} | dot {12}",
        interactionEnabled, activeLineViews.size(), exitingLineViews.size(), pooledLineViews.size(), growing, hinted,
        GetViewScaleNormalized(), look.lineColors.size(), EnumName(look.hintMode), look.arrowSkin ? "on" : "off",
        look.cornerPointCount, look.cornerRadius, dotGridEffect->GetDebugSummary());
}

// ---- Motion

void MatchArrowBoardView::Tick(float deltaTime) {
    if (!currentBoard) return;
    UpdateGestures();
    if (isGrowing) TickLineEntrance(deltaTime);
    for (auto& [id, view] : activeLineViews) view.TickBlockedFeedback(deltaTime, blockedLineFeedback);
    // Exits move before the closing is checked, so the outro can start in the very frame in which
    // the last line leaves.
    TickExits(deltaTime);
    RefreshDirectionPreview();
    TickClosing();
}

// The growing lines share one speed: when the shortest is whole, the others go faster within the same frame.
void MatchArrowBoardView::TickLineEntrance(float deltaTime) {
    const float growSpeed = lineEntranceGrowSpeedInCellsPerSecond;
    // `each` is what every line may grow this frame. Say 9 cells are to be shared by lines with 2
    // and 10 left: the first round gives both 2 and leaves 5, the second gives those 5 to the
    // longer one, so `each` ends at 7. Every further round drops at least the shortest line, so
    // the loop ends.
    float toShare = deltaTime * growSpeed, each = 0;
    for (;;) {
        float growing = 0, shortest = std::numeric_limits<float>::max();
        for (const auto& [id, view] : activeLineViews)
            if (const float rest = view.RemainingEntranceLength(); rest > each)
                ++growing, shortest = std::min(shortest, rest);
        isGrowing = growing > 0;
        if (each > 0)
            Log::Verbose("MatchArrow.BoardView: 重算开局生长速度，grow={:.2f}, active={}, perLine={:.2f}", growSpeed,
                         growing, isGrowing ? growSpeed / growing : 0);
        if (!isGrowing) break;
        if (toShare < (shortest - each) * growing) {
            each += toShare / growing;
            break;
        }
        toShare -= (shortest - each) * growing;
        each = shortest;
    }
    // Finished lines get the full amount too; they stop at their own length.
    for (auto& [id, view] : activeLineViews) view.AdvanceEntranceByDistance(each);
    if (isGrowing) return;
    Log::Verbose("MatchArrow.BoardView: 开局线条生长已全部结束");
    // Comes after the loop over the views, so a listener may sync or clear the board.
    LineEntranceCompleted();
}

void MatchArrowBoardView::BeginExitAnimation(int32_t lineId) {
    auto taken = activeLineViews.extract(lineId);
    if (!taken)
        return Log::Warning(
            "MatchArrow.BoardView: BeginExitAnimation 未找到活动线条视图，lineId={}, active={}, exiting={}", lineId,
            activeLineViews.size(), exitingLineViews.size());
    // The references to this view and its line hold only until the vector changes again.
    RuntimeLineView& view = exitingLineViews.emplace_back(std::move(taken.mapped()));
    const ArrowLineData& line = view.Snapshot();
    // Off the board and out of the window, which a small board does not fill.
    const glm::vec2 head = layout.CellToLocal(line.Head());
    const float way =
        std::max(DistanceToEdge(layout.Area, head, line.Step()), DistanceToEdge(Window(), head, line.Step()));
    // Travel is measured at the tail, so the line's own length is added to the head's way out.
    // With 300 to go, cells of 100 and a length of 4, that is 3 + 4 + 0.45 + 0.52 = 7.97 cells,
    // about 0.8 s at a speed of 10.
    const float completionTravel = (layout.IsValid() ? way / layout.CellSize : 0) + view.OriginalLength() +
                                   outsidePaddingInCells + appearanceConfig.arrowHeadLengthInCells;
    view.BeginExit(completionTravel);
    ScheduleExitTrailPulses(line);
    Log::Verbose("MatchArrow.BoardView: 线条进入离场动画，lineId={}, completionTravel={:.2f}, originalLength={:.2f}",
                 lineId, completionTravel, view.OriginalLength());
}

// Each dot as the tail uncovers it.
void MatchArrowBoardView::ScheduleExitTrailPulses(const ArrowLineData& line) {
    float behind = tailPulseCellOffset;
    // The count is captured by reference, so it runs on from the body into the cells ahead. At a
    // speed of 10 the first dot pulses after 0.06 + 0.5 / 10 = 0.11 s, and each later one 0.1 s
    // after the one before.
    const auto pulse = [&](Cell cell) {
        dotGridEffect->ScheduleTrailPulse(cell, tailPulseDelaySeconds + behind++ / ExitSpeed());
    };
    std::for_each(line.cells.rbegin(), line.cells.rend(), pulse);
    currentBoard->VisitExitRayCells(line, pulse);
}

void MatchArrowBoardView::TickExits(float deltaTime) {
    for (RuntimeLineView& view : exitingLineViews) {
        view.AdvanceExit(deltaTime * ExitSpeed());
        if (!view.HasArrived()) continue;
        Log::Verbose("MatchArrow.BoardView: 离场动画结束，lineId={}", view.Snapshot().Id);
        Recycle(view);
    }
    // Uses the same test as the loop above, so each view that was recycled is also removed, and
    // none is recycled twice.
    std::erase_if(exitingLineViews, [](const RuntimeLineView& view) { return view.HasArrived(); });
}

void MatchArrowBoardView::PlayBlockedLineFeedback(int32_t lineId, int32_t blockerLineId) {
    if (!layout.IsValid())
        return Log::Warning(
            "MatchArrow.BoardView: PlayBlockedLineFeedback 失败，boardReady={}, layoutValid=false, lineId={}",
            HasBoard(), lineId);
    const auto shown = activeLineViews.find(lineId);
    if (shown == activeLineViews.end())
        return Log::Warning("MatchArrow.BoardView: PlayBlockedLineFeedback 未找到活动线条，lineId={}, active={}",
                            lineId, activeLineViews.size());
    // A growing line is refused, as feedback would replace its state and end its growth.
    if (blockedLineFeedback.Duration() <= 0 || shown->second.Now() == RuntimeLineView::State::Entering)
        return Log::Warning("MatchArrow.BoardView: PlayBlockedLineFeedback 未能启动反馈，lineId={}, blockerLineId={}",
                            lineId, blockerLineId);
    const ArrowLineData& line = shown->second.Snapshot();
    float travel = 1;
    // Counts from the head to the blocker's cell, passing over any other line: a head at x = 2 and
    // a blocker at x = 5 give 3. The slide therefore peaks with the head at the middle of that
    // cell.
    for (Cell cell = line.Head() + line.Step(); currentBoard->IsInside(cell); cell += line.Step(), ++travel) {
        if (currentBoard->GetLineId(cell) != blockerLineId) continue;
        Log::Verbose(
            "MatchArrow.BoardView: 已启动阻挡反馈，lineId={}, blockerLineId={}, blockerCell=({}, {}), travel={:.2f}",
            lineId, blockerLineId, cell.x, cell.y, travel);
        return shown->second.BeginBlockedFeedback(travel);
    }
    Log::Warning("MatchArrow.BoardView: PlayBlockedLineFeedback 未找到阻挡格，lineId={}, blockerLineId={}", lineId,
                 blockerLineId);
}

void MatchArrowBoardView::PlayGameClearDotGridOutro() {
    // Only a request: TickClosing starts the outro once no line is exiting.
    closing = Closing::WaitingForExits;
    if (ExitingCount() > 0) Log::Verbose("MatchArrow.BoardView: 通关收场动画等待最后 {} 条离场线结束", ExitingCount());
}

void MatchArrowBoardView::TickClosing() {
    if (closing == Closing::WaitingForExits && exitingLineViews.empty()) {
        closing = Closing::Outro;
        dotGridEffect->PlayGameClearOutro();
        Log::Verbose("MatchArrow.BoardView: 最后一条线离场完成，开始播放 DotGrid 通关全局消失，duration={:.2f}s",
                     dotGridEffect->GameClearOutroTotalDuration());
    } else if (closing == Closing::Outro && dotGridEffect->HasCollapsed()) {
        // Reset before the event, so that a listener can open a board or ask for another outro
        // without its state being overwritten.
        closing = Closing::None;
        Log::Verbose("MatchArrow.BoardView: 通关收场动画播放完毕，发出通关表现信号");
        GameClearAnimationCompleted();
    }
}

// ---- Touches

std::optional<int32_t> MatchArrowBoardView::TryGetLineAtLocalPoint(glm::vec2 point) const {
    // The map is ordered by id, so where the padded shapes of two lines overlap, the lower id
    // wins.
    for (const auto& [id, view] : activeLineViews)
        if (view.HitTest(point)) return id;
    return {};
}

void MatchArrowBoardView::HandleTap(std::optional<int32_t> lineId, glm::vec2 releasePoint) {
    if (isGrowing) return Log::Verbose("MatchArrow.BoardView: 忽略点击，线条仍在执行开局生长动画");
    if (IsDeleteLineToolActive()) {
        // A tap beside the lines leaves the tool on and is not reported as a cell.
        if (!lineId) return;
        Log::Info("MatchArrow.BoardView: 删除道具命中线条，lineId={}", *lineId);
        // Copied because cancelling empties the member. The tool is off before the handler runs,
        // so the handler may switch it on again.
        const auto handler = deleteLineToolHandler;
        CancelDeleteLineTool();
        return handler(*lineId);
    }
    if (lineId) return LineClicked(*lineId);
    if (const auto cell = layout.TryLocalToCell(releasePoint)) CellClicked(*cell);
}

// From the head of the line that is held to the board's edge, whatever lies between.
void MatchArrowBoardView::RefreshDirectionPreview() {
    const auto held = PreviewLineId();
    // The path is rebuilt only when another line is held or the hold ends.
    if (!Changes(previewLineId, held)) return;
    const auto shown = held ? activeLineViews.find(*held) : activeLineViews.end();
    if (shown == activeLineViews.end()) return directionPreviewGraphic->SetPath({});

    const ArrowLineData& line = shown->second.Snapshot();
    const glm::vec2 head = layout.CellToLocal(line.Head());
    const glm::vec2 path[] = {head, head + glm::vec2(line.Step()) * DistanceToEdge(layout.Area, head, line.Step())};
    ArrowShape::Appearance shape = appearanceConfig.ShapeFor(layout.CellSize);
    shape.lineWidth = std::max(4.0f, shape.lineWidth * 0.8f);
    directionPreviewGraphic->SetAppearance(shape, 0);
    // The inverse of the line's colour, to stand out against it: 0x2BC7F2 becomes 0xD4380D.
    directionPreviewGraphic->SetColor(Color::From({1.0f - glm::vec3(shown->second.OwnColor().ToVector()), 1}));
    directionPreviewGraphic->SetPath(path);
}

bool MatchArrowBoardView::TryActivateDeleteLineTool(Delegate<void(int32_t)> onLineDeleted) {
    // An empty handler is refused because the handler itself marks the tool as on.
    if (!onLineDeleted || !currentBoard) return false;
    if (IsDeleteLineToolActive()) return Log::Info("MatchArrow.BoardView: 删除道具已处于激活状态，本次请求忽略"), false;
    deleteLineToolHandler = std::move(onLineDeleted);
    deleteLineOverlayTween.Kill();
    deleteLineOverlayTween = FadeTo(*deleteLineOverlayCanvasGroup, 1, DeleteToolOverlayFadeDurationSeconds);
    Log::Info("MatchArrow.BoardView: 已进入删除道具模式，等待点击目标线条");
    return true;
}

void MatchArrowBoardView::CancelDeleteLineTool() {
    // Does nothing when the tool is off, so a running fade is not started again.
    if (!std::exchange(deleteLineToolHandler, {})) return;
    deleteLineOverlayTween.Kill();
    deleteLineOverlayTween =
        FadeTo(*deleteLineOverlayCanvasGroup, 0, DeleteToolOverlayFadeDurationSeconds).SetEase(Ease::InQuad);
}

REGISTER(MatchArrowBoardView)

}  // namespace MatchArrow
