#pragma once
#include <memory>

#include "WaterSort/Rules/Generator.h"
#include "core/Event.h"

namespace WaterSort {

enum class WaterSortMoveState : int32_t {
    None,
    SourceSelected,
    SourceCleared,
    PourApplied,
    InvalidOperation,
    Completed,  // the pour that has sorted the board
    UndoApplied,
    BringSegmentToTopApplied
};
DESCRIBE_ENUM(WaterSortMoveState, None, SourceSelected, SourceCleared, PourApplied, InvalidOperation, Completed,
              UndoApplied, BringSegmentToTopApplied)

// What has come of one input. Messages count bottles from 1, everything else from 0.
struct WaterSortMoveResult {
    WaterSortMoveState State = WaterSortMoveState::None;
    int32_t SourceBottleIndex = -1, TargetBottleIndex = -1, PouredUnitCount = 0;
    std::string Message;
    std::vector<int32_t> AffectedBottleIndices;
};

// A pour changes the board in place. After anything else it is another object, which tells a view to draw it anew.
using SharedBoard = std::shared_ptr<const WaterSortBoardState>;

// One round, without a clock and without pictures: taps and items go in, events come out. A refusal is a result.
class WaterSortGameService {
public:
    // In the order in which one input raises them.
    Event<bool> BringSegmentToTopModeChanged;
    Event<int32_t> SelectionChanged;
    Event<const SharedBoard&> BoardChanged;
    Event<const WaterSortMoveResult&> MoveResolved;
    Event<> DeadlockDetected;  // once, until a pour has been possible again
    Event<> GameCompleted;

    // The board is generated apart, since that may take longer than a frame.
    void StartNewGame(const WaterSortLevelConfig& config, GeneratedBoard generated);

    WaterSortMoveResult ClickBottle(int32_t index);  // selects, deselects, pours, or selects another
    void ClearSelection();
    WaterSortMoveResult UndoLastMove();  // bottles that were added since go too
    bool EnterBringSegmentToTopMode();
    void CancelBringSegmentToTopMode() { SetBringSegmentToTopMode(false, "玩家取消置顶模式"); }
    WaterSortMoveResult BringSegmentToTop(int32_t index, int32_t layer);
    bool AddEmptyBottle(int32_t count);
    bool AddSingleEmptyBottle() { return AddEmptyBottle(1); }

    SharedBoard CurrentBoard() const { return board; }  // none before the first round
    const WaterSortLevelConfig& CurrentConfig() const { return config; }
    const WaterSortGenerationReport& LastGenerationReport() const { return report; }
    int32_t SelectedBottleIndex() const { return selected; }  // -1: none
    bool IsBringSegmentToTopMode() const { return isBringSegmentToTopMode; }
    bool IsCompleted() const { return board && board->IsCompleted(); }
    bool CanUndo() const { return !moveHistory.empty(); }

private:
    enum class MoveHistoryType : int32_t { Pour, BringSegmentToTop };
    struct MoveHistoryEntry {
        MoveHistoryType MoveType;
        WaterSortBoardState BoardBeforeMove;
        int32_t SourceBottleIndex, TargetBottleIndex, MovedUnitCount, MovedDrinkId;
    };

    std::string_view WhyNoInput() const;
    WaterSortMoveResult Select(int32_t index);
    WaterSortMoveResult PourInto(int32_t target);
    WaterSortMoveResult Refuse(int32_t source, int32_t target, std::string_view reason);
    WaterSortMoveResult ResolveMove(const WaterSortMoveResult& result);
    void EvaluateDeadlock();
    void SetBringSegmentToTopMode(bool mode, std::string_view reason);

    std::shared_ptr<WaterSortBoardState> board;
    WaterSortLevelConfig config;
    WaterSortGenerationReport report;
    std::vector<MoveHistoryEntry> moveHistory;
    int32_t selected = -1;
    bool isBringSegmentToTopMode = false, deadlockActive = false;
};

}  // namespace WaterSort
