#pragma once
#include <memory>

#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"

namespace DadaZARA {

// What is seen of a board: lines through its sockets, or a copy of its template.
enum class RopeRuntimeMode : int32_t { None = -1, Grid, Prefab };

// A board, and how it is shown.
struct RopeBoardSetup {
    std::shared_ptr<const IBoard> board;
    RopeRuntimeMode mode = RopeRuntimeMode::Grid;
    engine::TemplateRef prefab;
    int columns = 0, rows = 0;  // only kept, for whoever asks

    static RopeBoardSetup Of(std::shared_ptr<const IBoard> board, const RopeBoardCatalogEntry& entry) {
        return {std::move(board), entry.Mode == RopeBoardMode::Grid ? RopeRuntimeMode::Grid : RopeRuntimeMode::Prefab,
                entry.BoardTemplate, std::max(1, entry.Columns), std::max(1, entry.Rows)};
    }
};

}  // namespace DadaZARA
