#pragma once
#include <memory>
#include <string>

#include "MatchArrow/Rules/Generator.h"
#include "core/Event.h"

namespace MatchArrow {

enum class ArrowMoveState : int32_t { Removed, Blocked, Invalid, Completed };

struct ArrowMoveResult {
    ArrowMoveState State;
    int32_t LineId = BoarderData::EmptyLineId, BlockerLineId = BoarderData::EmptyLineId;
    std::string Message;  // in the player's language

    bool Removed() const { return State == ArrowMoveState::Removed || State == ArrowMoveState::Completed; }
};

// A board is changed in place by its moves, and stays alive for whoever still shows it.
using BoardRef = std::shared_ptr<const BoarderData>;

// Answers the moves on one board. It knows nothing of lives, time or items.
class ArrowGameService {
public:
    // A move raises them in this order; the last only when the board is empty.
    Event<const ArrowMoveResult&> MoveResolved;
    Event<const BoardRef&> BoardChanged;
    Event<> GameCompleted;

    // Generates here and now; a failure is thrown and leaves the old board.
    void StartNewGame(const ArrowBoardConfig& config) { StartNewGame(ArrowBoardGenerator::Generate(config)); }
    void StartNewGame(GeneratedBoard generated);
    void DropBoard();

    ArrowMoveResult ClickCell(Cell cell);
    ArrowMoveResult ClickLine(int32_t lineId);
    ArrowMoveResult RemoveLineByItem(int32_t lineId);  // whatever blocks it

    BoardRef CurrentBoard() const { return board; }
    const std::optional<ArrowGenerationReport>& LastGenerationReport() const { return report; }
    std::string DescribeGeneration() const;  // for developers
    bool IsCompleted() const { return board && board->IsCleared(); }
    std::optional<int32_t> TryGetHintLine() const;  // the earliest placed that can leave
    std::string DescribeHint() const;
    std::optional<std::vector<int32_t>> ValidateCurrentBoard() const;  // an order that clears it

private:
    ArrowMoveResult ResolveMove(ArrowMoveResult result);

    std::shared_ptr<BoarderData> board;
    std::optional<ArrowGenerationReport> report;
};

}  // namespace MatchArrow
