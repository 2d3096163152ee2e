/*
 * Gives a world one board to stand its handles on, and keeps that board and the world's settings
 * in agreement. A board from outside is checked, copied and bound, and from then on dictates the
 * settings; without one, a grid is built from the settings when first needed and rebuilt when they
 * change. Both ways end in Bind, which replaces the board and what is derived from it together.
 * Occupancy lives in the bound board as pairs of socket and owner id, and handles are found again
 * through their OwnerId.
 */
#include "DadaZARA/World/RopeBoardBinding.h"

#include "DadaZARA/Board/BoardSnapshot.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using engine::Maths::Approximately;
namespace Log = engine::Log;

namespace {

// Marks the owners that RestoreBoardOccupancy may release; NextOwnerId puts it in front of each id
// it makes.
constexpr std::string_view HandleOwner = "handle:";

// Held as a service of the application, so that all worlds count on from the same number.
struct OwnerSerial {
    int64_t last = 0;
};

// Gives a board of any other class an occupancy of its own.
class RuntimeBoardView final : public IBoard {
public:
    // The base is initialised first, so it reads the sockets before the pointer is moved into the
    // member.
    explicit RuntimeBoardView(std::shared_ptr<const IBoard> source)
        : IBoard(source->Sockets()), source(std::move(source)) {}

    const std::string& BoardId() const override { return source->BoardId(); }
    int Revision() const override { return source->Revision(); }
    const std::string& GameplayHash() const override { return source->GameplayHash(); }
    const BoardBounds& PlayBounds() const override { return source->PlayBounds(); }
    BoardRect VisualBounds() const override { return source->VisualBounds(); }
    float FloorY() const override { return source->FloorY(); }
    float ReferenceSpacing() const override { return source->ReferenceSpacing(); }
    float HandleRestHeight() const override { return source->HandleRestHeight(); }
    std::span<const BoardSocket> Sockets() const override { return source->Sockets(); }
    const BoardSocket* TryGetSocket(std::string_view id) const override { return source->TryGetSocket(id); }

private:
    std::shared_ptr<const IBoard> source;
};

}  // namespace

// Accepts the source bound last or the runtime board itself without further checks, so binding
// again works even during a gesture. Anything else must pass BindingFault before a member changes;
// on refusal only `error` is written.
bool RopeBoardBinding::TryBindBoard(std::shared_ptr<const IBoard> source, std::string& error) {
    const bool bound = source && (source == boardSource || source == board);
    error = !source ? "Board 为空" : bound ? "" : BindingFault(*source);
    if (!error.empty()) return false;
    boardSource = source;
    if (bound) return true;
    Bind(CreateRuntimeBoard(std::move(source)));
    isExplicit = true;
    RevertSettingsToBoard();
    return true;
}

// Returns the first reason to refuse, or an empty string. The finite checks are needed beside the
// comparisons, because NaN <= 0 is false and would pass. A rest height of 0 is allowed, a spacing
// of 0 is not.
std::string RopeBoardBinding::BindingFault(const IBoard& source) const {
    if (world.IsGestureActive()) return "手势/回位/脚本移动进行中，拒绝切换 Board";
    if (world.Handles.IsScriptedMoveRunning()) return "脚本移动尚未结束，拒绝切换 Board";
    if (board && !world.Handles.empty()) return "已有把手时不能换 Board；请先重建 World";
    if (!std::isfinite(source.ReferenceSpacing()) || source.ReferenceSpacing() <= 0)
        return "Board.ReferenceSpacing 非法";
    if (!std::isfinite(source.HandleRestHeight()) || source.HandleRestHeight() < 0)
        return "Board.HandleRestHeight 非法";
    if (!std::isfinite(source.FloorY())) return "Board.FloorY 非法";
    return {};
}

// `source` must not be null, since the view reads its sockets at once. A board that ends up in the
// view is no RopeGridBoard, so Bind leaves `grid` null for it.
std::shared_ptr<IBoard> RopeBoardBinding::CreateRuntimeBoard(std::shared_ptr<const IBoard> source) {
    if (auto* snapshot = dynamic_cast<const BoardSnapshot*>(source.get())) return snapshot->CreateRuntimeCopy();
    if (auto* grid = dynamic_cast<const RopeGridBoard*>(source.get())) return grid->CreateRuntimeCopy();
    return std::make_shared<RuntimeBoardView>(std::move(source));
}

// These three change together: `grid` points into `board`, and `socketsById` lists pointers to
// sockets, so leftovers from the previous board could dangle.
void RopeBoardBinding::Bind(std::shared_ptr<IBoard> runtime) {
    board = std::move(runtime);
    grid = dynamic_cast<const RopeGridBoard*>(board.get());
    socketsById = SortedById(board->Sockets());
}

// ---- The world's own grid

std::shared_ptr<RopeGridBoard> RopeBoardBinding::GridFromSettings(std::string& error) const {
    const RopeSettings& settings = world.Settings();
    return RopeGridBoard::TryCreateSite(settings.GridHalf, settings.GridSpacing, settings.HandleHeight, settings.FloorY,
                                        error);
}

// Returns whether there is a board now. After a failure `board` stays null, and the next call
// tries again.
bool RopeBoardBinding::EnsureBoard() {
    if (board) return true;
    std::string error;
    if (auto made = GridFromSettings(error))
        Bind(std::move(made));
    else
        Log::Error("[DadaZARA] 无法创建内部 Grid Board 适配器：{}", error);
    return board != nullptr;
}

void RopeBoardBinding::SyncInternalBoardFromSettings() {
    if (!board) {
        EnsureBoard();
        return;
    }
    // Past this line `grid` is not null, because a board that was not given from outside was made
    // by GridFromSettings.
    if (isExplicit) return RevertSettingsToBoard();

    const RopeSettings& settings = world.Settings();
    const bool resized =
        settings.GridHalf != grid->HalfCount() || !Approximately(settings.GridSpacing, grid->ReferenceSpacing());
    if (!resized && Approximately(settings.HandleHeight, grid->HandleRestHeight()) &&
        Approximately(settings.FloorY, grid->FloorY()))
        return;
    if (world.Handles.IsScriptedMoveRunning() || world.IsGestureActive()) return RevertSettingsToBoard();
    // Handles forbid a new size, but not a new height or floor: those leave the same sockets in
    // place, so the occupancy can move over.
    if (resized && !world.Handles.empty()) {
        Log::Warning("[DadaZARA] 已有把手时不允许改 GridHalf/GridSpacing；请重建 World。本次修改已拒绝。");
        return RevertSettingsToBoard();
    }
    if (!TryRebuildGrid()) RevertSettingsToBoard();
}

// Builds the new grid and fills in its occupancy before binding it, so a failure at any step
// leaves the old board untouched.
bool RopeBoardBinding::TryRebuildGrid() {
    std::string error;
    auto made = GridFromSettings(error);
    if (!made) {
        Log::Warning("[DadaZARA] 内部 Grid Board 重建失败，保留原 Board：{}", error);
        return false;
    }
    for (const auto& [socketId, ownerId] : CaptureBoardOccupancy()) {
        if (made->TryOccupy(socketId, ownerId)) continue;
        Log::Warning("[DadaZARA] 内部 Grid Board 迁移占用失败，保留原 Board：{}", socketId);
        return false;
    }
    Bind(std::move(made));
    for (RopeHandle& handle : world.Handles) {
        // The sockets stay but their height may not: at a new rest height of 0.5, a handle lifted
        // by 0.3 is now asked to be at 0.8. Pin is left alone here.
        handle.Desired.y = grid->HandleRestHeight() + handle.LiftTarget;
        if (const auto place = TryGetSocketWorld(handle.SocketId)) handle.Cell = grid->WorldToCell(*place);
    }
    return true;
}

// Needs a board. Without a grid, GridHalf and GridSpacing keep their values, as the board has
// nothing to put there.
void RopeBoardBinding::RevertSettingsToBoard() {
    RopeSettings& settings = world.Settings();
    settings.HandleHeight = board->HandleRestHeight();
    settings.FloorY = board->FloorY();
    if (!grid) return;
    settings.GridHalf = grid->HalfCount();
    settings.GridSpacing = grid->ReferenceSpacing();
}

// ---- Sockets and who stands on them

const BoardSocket* RopeBoardBinding::FindSocket(std::string_view socketId) const {
    return board ? board->TryGetSocket(socketId) : nullptr;
}

Vec3 RopeBoardBinding::PlaceOf(const BoardSocket& socket) const {
    return {socket.X, world.HandleHeight(), socket.Z};
}

std::optional<Vec3> RopeBoardBinding::TryGetSocketWorld(std::string_view socketId) const {
    const BoardSocket* socket = FindSocket(socketId);
    return socket ? std::optional(PlaceOf(*socket)) : std::nullopt;
}

// The board knows just an owner id, which is looked up among this world's handles. Null therefore
// means a free or unknown socket, or an owner that is no handle here.
RopeHandle* RopeBoardBinding::GetSocketOccupant(std::string_view socketId) const {
    if (const std::string* owner = board ? board->TryGetOccupant(socketId) : nullptr)
        for (RopeHandle& handle : world.Handles)
            if (handle.OwnerId == *owner) return &handle;
    return nullptr;
}

bool RopeBoardBinding::IsHeldByAnother(const BoardSocket& socket, const RopeHandle& handle) const {
    const std::string* owner = board->TryGetOccupant(socket.Id);
    return owner && *owner != handle.OwnerId;
}

// Counts every owner, handle or not. Before the first Bind the list is empty, so the null board is
// not touched.
int RopeBoardBinding::OccupiedCellCount() const {
    int count = 0;
    for (const BoardSocket* socket : socketsById) count += board->TryGetOccupant(socket->Id) != nullptr;
    return count;
}

std::vector<RopeBoardBinding::Holding> RopeBoardBinding::CaptureBoardOccupancy() const {
    std::vector<Holding> holdings;
    if (board)
        for (const BoardSocket& socket : board->Sockets())
            if (const std::string* owner = board->TryGetOccupant(socket.Id)) holdings.push_back({socket.Id, *owner});
    return holdings;
}

void RopeBoardBinding::RestoreBoardOccupancy(std::span<const Holding> holdings) {
    if (!board) return;
    // Works on a captured copy, because releasing changes what is being listed. All handles let go
    // before any socket is given out: if two have swapped places, each would otherwise find its
    // old socket still taken.
    for (const auto& [socketId, ownerId] : CaptureBoardOccupancy())
        if (ownerId.starts_with(HandleOwner)) board->TryRelease(socketId, ownerId);
    for (const auto& [socketId, ownerId] : holdings) board->TryOccupy(socketId, ownerId);
}

std::string RopeBoardBinding::NextOwnerId(int ropeIndex, bool isStart) {
    // Counted up before use, so the first serial is 1. It alone makes the id unique; rope and end
    // are there for the reader.
    const int64_t serial = ++engine::Application::Current().Service<OwnerSerial>().last;
    return fmt::format("{}{}:{}:{}", HandleOwner, serial, ropeIndex, isStart ? "start" : "end");
}

// ---- Cells

bool RopeBoardBinding::RequireGrid(std::string_view error) {
    // When no board could be made, EnsureBoard has already logged why, and this second error is
    // left out.
    if (EnsureBoard() && !grid) Log::Error(error);
    return grid;
}

std::optional<Vec3> RopeBoardBinding::TryCellToWorld(GridCell cell) {
    // EnsureBoard has to come first, since it may be what sets `grid`.
    return EnsureBoard() && grid ? std::optional(grid->CellToWorld(cell)) : std::nullopt;
}

std::optional<GridCell> RopeBoardBinding::TryWorldToCell(Vec3 point) {
    return EnsureBoard() && grid ? grid->TryWorldToCell(point) : std::nullopt;
}

Vec3 RopeBoardBinding::CellToWorld(GridCell cell) {
    if (!RequireGrid("[DadaZARA] 非网格 Board 没有 CellToWorld；请用 TryGetSocketWorld。")) return Vec3(0);
    return grid->CellToWorld(cell);
}

GridCell RopeBoardBinding::WorldToCell(Vec3 point) {
    if (!RequireGrid("[DadaZARA] 非网格 Board 没有 WorldToCell；请用 socket 查询。")) return GridCell(0);
    return grid->WorldToCell(point);
}

RopeHandle* RopeBoardBinding::GetCellOccupant(GridCell cell) {
    if (!RequireGrid("[DadaZARA] 非网格 Board 没有格点占用；请用 GetSocketOccupant。")) return nullptr;
    return GetSocketOccupant(RopeGridBoard::SocketId(cell.x, cell.y));
}

}  // namespace DadaZARA
