/*
 * Plays one round: a tap or an item is checked against the board, changes it, and is told to
 * listeners through events. ClickBottle selects a source first and pours from it on the next tap,
 * with the selection kept between them. Moves that can be undone store the board as it was before
 * they change it. Taps and items that give a result pass through ResolveMove, which fixes the
 * order of events, so fields must hold their final values before it is called. StartNewGame has to
 * come first, as input is refused without a board.
 */
#include "WaterSort/Rules/GameService.h"

#include <fmt/ranges.h>

#include "core/Changes.h"
#include "core/Log.h"

namespace WaterSort {
using enum WaterSortMoveState;

namespace {
constexpr std::string_view NoRound = "当前没有进行中的关卡", NoSuchBottle = "点击的瓶子索引越界",
                           AllSorted = "，已达成整理完成";
}

void WaterSortGameService::StartNewGame(const WaterSortLevelConfig& level, GeneratedBoard generated) {
    config = level.CloneNormalized();
    board = std::make_shared<WaterSortBoardState>(std::move(generated.board));
    report = std::move(generated.report);
    selected = -1;
    moveHistory.clear();
    deadlockActive = false;
    // The fields above are already those of the new round, so a listener that reads the service
    // from one of these events sees no leftover selection or history. The cleared deadlockActive
    // lets the new round report a dead end of its own.
    SetBringSegmentToTopMode(false, "新局创建，退出置顶模式");
    Log::Info("WaterSort.Service: 新局已创建，seed={}，shuffleAttempt={}，solvable={}", report.Seed,
              report.ShuffleAttemptCount, report.IsSolvable);
    SelectionChanged(-1);
    BoardChanged(board);
}

// ---- Taps

std::string_view WaterSortGameService::WhyNoInput() const {
    // The missing board is tested first, because the second test goes through the pointer.
    return !board ? NoRound : board->IsCompleted() ? "本局已完成，不再接受输入" : "";
}

WaterSortMoveResult WaterSortGameService::ClickBottle(int32_t index) {
    if (!WhyNoInput().empty()) return Refuse(index, -1, WhyNoInput());
    if (!board->Has(index)) return Refuse(index, -1, NoSuchBottle);
    // The selection decides what a tap means: with none it selects, on another bottle it pours,
    // and on the same bottle it deselects.
    if (selected < 0) return Select(index);
    if (selected != index) return PourInto(index);
    selected = -1;
    return ResolveMove({SourceCleared, index, -1, 0, fmt::format("已取消选中瓶子 {}", index + 1), {index}});
}

WaterSortMoveResult WaterSortGameService::Select(int32_t index) {
    // This test and the next together are the opposite of CanBeSource, kept apart so that the
    // player learns which of them applies.
    if (board->GetBottle(index).IsEmpty()) return Refuse(index, -1, "空瓶不能作为倒水源");
    if (board->GetBottle(index).IsSolved()) return Refuse(index, -1, "满且单色的瓶子不可再被选中");
    selected = index;
    return ResolveMove({SourceSelected, index, -1, 0, fmt::format("已选中瓶子 {} 作为倒水源", index + 1), {index}});
}

WaterSortMoveResult WaterSortGameService::PourInto(int32_t target) {
    const int32_t source = selected;
    const Movable pour = board->CanPour(source, target);
    if (!pour) {
        // A pour that fails is not refused when the tapped bottle could be a source itself: the
        // selection moves there. Otherwise the old selection stays.
        if (!board->GetBottle(target).CanBeSource()) return Refuse(source, target, pour.reason);
        selected = target;
        Log::Verbose("WaterSort.Service: 倒水不成立（{}），改选瓶子 {} 作为倒水源。", pour.reason, target + 1);
        // Here the source is the newly selected bottle and the target the one selected before; no
        // units are poured.
        return ResolveMove(
            {SourceSelected, target, source, 0, fmt::format("已改选瓶子 {} 作为倒水源", target + 1), {target, source}});
    }
    // The copy of the board must be taken before TryApplyPour, which changes the same object in
    // place.
    moveHistory.push_back({MoveHistoryType::Pour, *board, source, target, pour.unitCount, pour.drinkId});
    board->TryApplyPour(source, target);
    Log::Verbose("WaterSort.Service: 记录可回退操作，source={}，target={}，poured={}，undoDepth={}", source, target,
                 pour.unitCount, moveHistory.size());
    // Cleared before ResolveMove, which sends the current value of selected to listeners.
    selected = -1;
    const std::string message = fmt::format("瓶子 {} 向瓶子 {} 倒入 {} 层液体{}", source + 1, target + 1,
                                            pour.unitCount, IsCompleted() ? AllSorted : "");
    // IsCompleted is asked after the pour, so the last one is reported as Completed instead of
    // PourApplied.
    return ResolveMove(
        {IsCompleted() ? Completed : PourApplied, source, target, pour.unitCount, message, {source, target}});
}

void WaterSortGameService::ClearSelection() {
    const int32_t was = std::exchange(selected, -1);
    // With nothing selected no event is raised, so repeated calls stay silent.
    if (was < 0) return;
    Log::Verbose("WaterSort.Service: 已清除当前选中的源瓶。");
    SelectionChanged(-1);
    MoveResolved({SourceCleared, was, -1, 0, "已取消当前选中瓶子", {was}});
}

// ---- Items

WaterSortMoveResult WaterSortGameService::UndoLastMove() {
    if (!board) return Refuse(-1, -1, NoRound);
    // WhyNoInput is not asked here, so a finished round can still be taken back.
    if (!CanUndo()) return Refuse(-1, -1, "当前没有可回退的操作");
    // The entry is moved into these names before pop_back destroys its place in the history.
    auto [type, before, source, target, moved, drinkId] = std::move(moveHistory.back());
    moveHistory.pop_back();
    board = std::make_shared<WaterSortBoardState>(std::move(before));
    selected = -1;
    SetBringSegmentToTopMode(false, "回退后退出置顶模式");
    const bool wasPour = type == MoveHistoryType::Pour;
    Log::Verbose("WaterSort.Service: 已回退一步，type={}，source={}，target={}，moved={}，remainingUndo={}",
                 wasPour ? "Pour" : "BringSegmentToTop", source, target, moved, moveHistory.size());
    const std::string message =
        wasPour ? fmt::format("已回退：瓶子 {} -> {}（{} 层）", source + 1, target + 1, moved)
                : fmt::format("已回退：瓶子 {} 的置顶操作（颜色ID={}，{} 层）", source + 1, drinkId, moved);
    // A recorded move has at least one unit, so ResolveMove takes the undo for a change of board
    // and looks for a dead end again.
    return ResolveMove(
        {UndoApplied, source, target, moved, message, wasPour ? std::vector{source, target} : std::vector{source}});
}

bool WaterSortGameService::EnterBringSegmentToTopMode() {
    if (!board) return Log::Warning("WaterSort.Service: 进入置顶模式失败，当前没有棋盘。"), false;
    if (IsCompleted()) return Log::Warning("WaterSort.Service: 进入置顶模式失败，本局已完成。"), false;
    // A half-made pour is dropped first, so its events come before that of the mode.
    ClearSelection();
    SetBringSegmentToTopMode(true, "玩家进入置顶模式");
    return true;
}

void WaterSortGameService::SetBringSegmentToTopMode(bool mode, std::string_view reason) {
    if (!Changes(isBringSegmentToTopMode, mode)) return;
    Log::Verbose("WaterSort.Service: 置顶模式切换 -> {}，reason={}", mode, reason);
    BringSegmentToTopModeChanged(mode);
}

WaterSortMoveResult WaterSortGameService::BringSegmentToTop(int32_t index, int32_t layer) {
    if (!WhyNoInput().empty()) return Refuse(index, index, WhyNoInput());
    if (!isBringSegmentToTopMode) return Refuse(index, index, "当前未进入置顶模式");
    if (!board->Has(index)) return Refuse(index, index, NoSuchBottle);
    // The item is tried on a copy. A refusal therefore leaves board and history alone, and the
    // mode stays on for another try.
    auto after = std::make_shared<WaterSortBoardState>(*board);
    const Movable run = after->TryBringSegmentToTop(index, layer);
    // Unlike Refuse, this names the bottle as affected.
    if (!run) return ResolveMove({InvalidOperation, index, index, 0, std::string(run.reason), {index}});

    // The board still points to the state before the move here; the next line replaces it.
    moveHistory.push_back({MoveHistoryType::BringSegmentToTop, *board, index, index, run.unitCount, run.drinkId});
    board = std::move(after);
    Log::Verbose("WaterSort.Service: 记录置顶可回退操作，bottle={}，layer={}，drink={}，moved={}，undoDepth={}", index,
                 layer, run.drinkId, run.unitCount, moveHistory.size());
    SetBringSegmentToTopMode(false, "置顶已执行，自动退出置顶模式");
    const std::string message =
        fmt::format("瓶子 {} 置顶颜色段成功（颜色ID={}，{} 层）", index + 1, run.drinkId, run.unitCount);
    return ResolveMove({BringSegmentToTopApplied, index, index, run.unitCount, message, {index}});
}

bool WaterSortGameService::AddEmptyBottle(int32_t count) {
    if (!board) return Log::Warning("WaterSort.Service: 当前没有棋盘，无法追加空瓶。"), false;
    if (count <= 0) return Log::Warning("WaterSort.Service: 追加空瓶数量非法: {}", count), false;
    // Adding bottles is not recorded as a move, and since they go to the end the selection remains
    // valid.
    board = std::make_shared<WaterSortBoardState>(board->CreateWithAdditionalEmptyBottles(count));
    Log::Info("WaterSort.Service: 已追加 {} 个空瓶，当前总瓶数={}", count, board->BottleCount());
    BoardChanged(board);
    // An empty bottle can open a way out of a dead end. This check then resets deadlockActive, so
    // that a later dead end is reported again.
    EvaluateDeadlock();
    return true;
}

// ---- Telling

WaterSortMoveResult WaterSortGameService::Refuse(int32_t source, int32_t target, std::string_view reason) {
    return ResolveMove({InvalidOperation, source, target, 0, std::string(reason), {}});
}

// The state says which events are due.
WaterSortMoveResult WaterSortGameService::ResolveMove(const WaterSortMoveResult& result) {
    const auto& [state, source, target, poured, message, affected] = result;
    if (state == InvalidOperation)
        Log::Warning("WaterSort.Service: 非法操作，source={}，target={}，affected=[{}]，message={}", source, target,
                     fmt::join(affected, ","), message);
    else
        Log::Verbose(
            "WaterSort.Service: 操作完成，state={}，source={}，target={}，poured={}，affected=[{}]，message={}",
            EnumName(state), source, target, poured, fmt::join(affected, ","), message);

    // Pours, undos and segments brought to the top have a positive count; selections and refusals
    // have 0.
    const bool hasBoardChanged = poured > 0;
    if (state != InvalidOperation && state != BringSegmentToTopApplied) SelectionChanged(selected);
    if (hasBoardChanged) BoardChanged(board);
    // Listeners learn the result before a dead end or the end of the game, and they see the board
    // and selection as they are after the move.
    MoveResolved(result);
    if (hasBoardChanged) EvaluateDeadlock();
    if (state == Completed) GameCompleted();
    return result;
}

void WaterSortGameService::EvaluateDeadlock() {
    // A sorted board has no legal pour either, so it must be told apart from a stuck one.
    const bool isStuck = !board->IsCompleted() && !board->HasAnyLegalPour();
    // The new value is stored even when the method returns early. Only a change from free to stuck
    // raises the event: stuck twice in a row tells once, while stuck, free, stuck tells twice.
    if (std::exchange(deadlockActive, isStuck) || !isStuck) return;
    Log::Warning("WaterSort.Service: 当前棋盘已无合法倒水（死局），bottles={}，等待玩家使用道具", board->BottleCount());
    DeadlockDetected();
}

}  // namespace WaterSort
