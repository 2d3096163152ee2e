/*
 * Holds the current board and answers moves on it. Clicks and item uses end in one place, which
 * tells the listeners and hands the result back, so a refused move is announced like a successful
 * one. Hints and solve orders are worked out afresh from the board when asked for, and nothing has
 * to be kept in step with the moves.
 */
#include "MatchArrow/Rules/ArrowGameService.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MatchArrow {
using ReZazerove::GetText;
using enum ArrowMoveState;

void ArrowGameService::StartNewGame(GeneratedBoard generated) {
    // A new object instead of an overwritten one: whoever still holds the old board keeps it
    // unchanged.
    board = std::make_shared<BoarderData>(std::move(generated.board));
    report = std::move(generated.report);
    BoardChanged(board);
}

void ArrowGameService::DropBoard() {
    // The member is already null when the listeners hear of it, and dropping twice raises nothing
    // the second time.
    if (std::exchange(board, nullptr)) BoardChanged(nullptr);
}

ArrowMoveResult ArrowGameService::ClickCell(Cell cell) {
    if (const ArrowLineData* line = board ? board->TryGetLineAt(cell) : nullptr) return ClickLine(line->Id);
    return ResolveMove({.State = Invalid, .Message = GetText("点击位置没有线条")});
}

ArrowMoveResult ArrowGameService::ClickLine(int32_t lineId) {
    const ArrowLineData* line = board ? board->TryGetLine(lineId) : nullptr;
    if (!line) return ResolveMove({.State = Invalid, .LineId = lineId, .Message = GetText("线条不存在")});
    // Tested before anything is changed, so a blocked move leaves the board as it was.
    if (const int32_t blocker = ArrowBoardRules::FindBlocker(*board, *line); blocker != BoarderData::EmptyLineId)
        return ResolveMove({Blocked, lineId, blocker, Format(GetText("线条 {0} 被线条 {1} 挡住"), lineId, blocker)});
    board->RemoveLine(lineId);
    // Asked after the removal, since it is this line's going that may have emptied the board.
    const std::string message = IsCompleted() ? GetText("棋盘已清空") : GetText("线条 {0} 已离开棋盘");
    return ResolveMove(
        {.State = IsCompleted() ? Completed : Removed, .LineId = lineId, .Message = Format(message, lineId)});
}

ArrowMoveResult ArrowGameService::RemoveLineByItem(int32_t lineId) {
    // Without the test for a blocker, but an unknown or already removed line is still Invalid.
    if (!board || !board->RemoveLine(lineId))
        return ResolveMove({.State = Invalid, .LineId = lineId, .Message = GetText("道具目标线条不存在")});
    const std::string message =
        IsCompleted() ? GetText("线条 {0} 已被道具移除，棋盘已清空") : GetText("线条 {0} 已被道具移除");
    return ResolveMove(
        {.State = IsCompleted() ? Completed : Removed, .LineId = lineId, .Message = Format(message, lineId)});
}

// Raises BoardChanged for blocked and invalid moves too. Completion is judged by the result, not
// by the board, which a listener may have replaced by then.
ArrowMoveResult ArrowGameService::ResolveMove(ArrowMoveResult result) {
    Log::Verbose("Move resolved: {}", result.Message);
    MoveResolved(result);
    BoardChanged(board);
    if (result.State == Completed) GameCompleted();
    return result;
}

std::optional<int32_t> ArrowGameService::TryGetHintLine() const {
    if (!board) return {};
    for (const ArrowLineData& line : board->Lines())
        if (ArrowBoardRules::CanLineExit(*board, line)) return line.Id;
    return {};
}

std::string ArrowGameService::DescribeHint() const {
    const auto lineId = TryGetHintLine();
    return lineId ? Fill(GetText("当前可消除线条: {{lineId}}"), {{"lineId", *lineId}})
                  : GetText("当前没有可直接消除的线条");
}

std::string ArrowGameService::DescribeGeneration() const {
    if (!report) return "生成统计: 未生成";
    // The count of restarts begins at 0, so one is added to show the first attempt as 1.
    return Format("生成 {0}ms | restart {1}/{2} | 局部回滚 {3} | 终态/中间态校验 {4}/{5}", report->ElapsedMilliseconds,
                  report->RestartCount + 1, report->RestartAttemptCount, report->LocalRollbackCount,
                  report->FinalStateValidationCount, report->InProgressValidationCount);
}

std::optional<std::vector<int32_t>> ArrowGameService::ValidateCurrentBoard() const {
    if (!board) return {};
    // The limit does not bite on a generated board: each line covers at least two cells, so there
    // are fewer lines than cells.
    return board->DependencyGraph.TryBuildSolveOrder(board->GetActiveLineIds(), board->TotalCellCount());
}

}  // namespace MatchArrow
