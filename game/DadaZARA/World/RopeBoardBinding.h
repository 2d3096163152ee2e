#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "DadaZARA/Board/RopeGridBoard.h"
#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

class RopeWorld;
struct RopeHandle;

// A world's board: its own copy of the one it was given, or else a grid that follows its settings. Once a handle stands
// on it, it is neither replaced nor resized.
class RopeBoardBinding {
public:
    explicit RopeBoardBinding(RopeWorld& world) : world(world) {}

    IBoard* Board() const { return board.get(); }
    const RopeGridBoard* Grid() const { return grid; }  // the same, if it is one
    bool IsExplicitBoard() const { return isExplicit; }

    // Binding the same board again changes nothing.
    bool TryBindBoard(std::shared_ptr<const IBoard> source, std::string& error);
    // The same board with an occupancy of its own.
    static std::shared_ptr<IBoard> CreateRuntimeBoard(std::shared_ptr<const IBoard> source);
    bool EnsureBoard();
    // A given board overwrites the settings; the own grid follows them if it may, and overwrites them if not.
    void SyncInternalBoardFromSettings();

    // ---- Sockets. Places are at the handles' rest height
    const BoardSocket* FindSocket(std::string_view socketId) const;
    std::span<const BoardSocket* const> SocketsById() const { return socketsById; }
    Vec3 PlaceOf(const BoardSocket& socket) const;
    std::optional<Vec3> TryGetSocketWorld(std::string_view socketId) const;

    // ---- Who stands where
    RopeHandle* GetSocketOccupant(std::string_view socketId) const;
    bool IsHeldByAnother(const BoardSocket& socket, const RopeHandle& handle) const;
    int OccupiedCellCount() const;
    struct Holding {
        std::string socketId, ownerId;
    };
    std::vector<Holding> CaptureBoardOccupancy() const;
    // Frees what handles hold, and gives these out. Other owners keep theirs.
    void RestoreBoardOccupancy(std::span<const Holding> holdings);
    // "handle:7:0:start"; no two handles of any two worlds share one.
    static std::string NextOwnerId(int ropeIndex, bool isStart);

    // ---- Cells of a grid board. On another, the forms without Try log an error and give zero or none
    std::optional<Vec3> TryCellToWorld(GridCell cell);
    std::optional<GridCell> TryWorldToCell(Vec3 point);
    Vec3 CellToWorld(GridCell cell);
    GridCell WorldToCell(Vec3 point);
    RopeHandle* GetCellOccupant(GridCell cell);
    // Logs `error` when the board is no grid.
    bool RequireGrid(std::string_view error);

private:
    std::string BindingFault(const IBoard& source) const;
    void Bind(std::shared_ptr<IBoard> runtime);
    std::shared_ptr<RopeGridBoard> GridFromSettings(std::string& error) const;
    bool TryRebuildGrid();
    void RevertSettingsToBoard();

    RopeWorld& world;
    std::shared_ptr<IBoard> board;
    std::shared_ptr<const IBoard> boardSource;
    const RopeGridBoard* grid = nullptr;
    BoardSocketList socketsById;
    bool isExplicit = false;
};

}  // namespace DadaZARA
