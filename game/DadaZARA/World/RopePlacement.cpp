/*
 * Decides whether a handle may take a socket, claims it on the board and sets the handle's goal;
 * RopeHandles then brings the pin there. Direct placements, scripted moves and returns all pass
 * through PlaceOnSocket, where occupancy, socket and goal change together. Placements and moves
 * are first tested against the rope's length, whereas returns are limited to sockets the handle
 * already has a claim to. The Try forms give their reason in error, and the cell forms turn a grid
 * cell into a socket id and log a refusal.
 */
#include "DadaZARA/World/RopePlacement.h"

#include "DadaZARA/World/RopeWorld.h"
#include "core/Log.h"

namespace DadaZARA {

namespace Log = engine::Log;

namespace {

// The reason is copied into error, so callers may pass a string that lives only for the call.
bool Refuse(std::string& error, std::string_view reason) {
    error = reason;
    return false;
}

// Has to follow PlaceOnSocket, which clears the path and points Desired at the socket. For a path
// A, B and target T the waypoints become A, B, T and Desired starts at A; without a path it is T
// straight away.
void ConfigureMovePath(RopeHandle& handle, std::span<const BoardPoint> path, const BoardSocket& target) {
    handle.ClearMovePath();
    if (!path.empty()) {
        handle.MovePath.assign(path.begin(), path.end());
        handle.MovePath.push_back({target.X, target.Z});
    }
    const BoardPoint next = path.empty() ? BoardPoint{target.X, target.Z} : path[0];
    handle.Desired = {next.X, handle.Desired.y, next.Z};
}

}  // namespace

// Measures the straight line from the rope's other end to the goal, height included.
bool RopePlacement::HeadReachAllows(const RopeHandle& handle, Vec3 goal, Reach reach) const {
    const XpbdRope& rope = world.Ropes[handle.RopeIndex];
    const float distance = Length(goal - rope.P[rope.EndParticle(!handle.IsStart)]);
    // A positive limit from the caller replaces the one the reels give.
    const float limit = reach.limit > 0 ? reach.limit : world.reels.GetMoveLengthLimit(handle.RopeIndex);
    // With snap assist the whole limit may be used, without the margin taken off below.
    if (reach.allowSnapAssist && handle.SnapAssistActive && handle.SnapAssistLength >= 0)
        return distance <= limit + 1e-4f;
    const RopeSettings& settings = world.Settings();
    // The stricter margin wins: with limit 5, scale 0.95 and slack 0.1 it is 4.75, with slack 0.5
    // it is 4.5. A negative slack counts as 0.
    const float comfortable = Min(limit * Clamp01(settings.MaxReachScale), limit - Max(settings.ReachSlack, 0));
    return distance <= Max(comfortable, 0) + 1e-4f;
}

// An empty result means that the socket is free or held by this very handle.
std::string_view RopePlacement::SocketFault(const RopeHandle& handle, const BoardSocket& socket) const {
    if (socket.Kind == BoardSocketKind::Locked) return DropReason::Locked;
    if (socket.Kind != BoardSocketKind::Normal) return DropReason::UnknownKind;
    return world.binding.IsHeldByAnother(socket, handle) ? DropReason::Occupied : "";
}

bool RopePlacement::PlaceOnSocket(RopeHandle& handle, const BoardSocket& socket, std::string& error) {
    error = SocketFault(handle, socket);
    if (!error.empty()) return false;
    // The new socket is claimed before the old one is given up, so a refusal leaves the handle
    // with the place it had.
    if (!world.Board()->TryOccupy(socket.Id, handle.OwnerId)) return Refuse(error, DropReason::Occupied);
    // This needs the old SocketId, so it comes before the assignment. For an unchanged socket a
    // release would undo the claim just made.
    if (handle.SocketId != socket.Id) ReleaseBoardHandle(handle);
    handle.SocketId = socket.Id;
    // The first socket a handle without a home is placed on becomes its home.
    if (handle.HomeSocketId.empty()) handle.HomeSocketId = socket.Id;

    // Only the goal changes here; the pin stays where it is until the handle is driven.
    handle.Desired = world.binding.PlaceOf(socket);
    handle.LiftTarget = 0;
    handle.PendingMove = false;
    handle.ClearMovePath();
    if (const RopeGridBoard* grid = world.binding.Grid()) {
        // Taken from Desired, since the pin may still be far from the new cell.
        handle.Cell = grid->WorldToCell(handle.Desired);
        if (handle.SocketId == handle.HomeSocketId) handle.HomeCell = handle.Cell;
    }
    return true;
}

bool RopePlacement::PlaceWithinReach(RopeHandle& handle, const BoardSocket& socket, Reach reach, std::string& error) {
    // Length is tested only for a socket without a fault, so a locked or occupied one is reported
    // as such. PlaceOnSocket finds that fault again and writes the reason.
    if (SocketFault(handle, socket).empty() && !HeadReachAllows(handle, world.binding.PlaceOf(socket), reach))
        return Refuse(error, DropReason::Length);
    return PlaceOnSocket(handle, socket, error);
}

bool RopePlacement::TryPlaceHandleAtSocket(RopeHandle& handle, std::string_view socketId, std::string& error) {
    return TryPlaceHandleAtSocket(handle, socketId, Reach{}, error);
}

bool RopePlacement::TryPlaceHandleAtSocket(RopeHandle& handle, std::string_view socketId, Reach reach,
                                           std::string& error) {
    if (!world.Board()) return Refuse(error, "没有绑定 Board");
    if (world.Handles.IsLockedHandle(handle)) return Refuse(error, DropReason::Locked);
    // During a drag only the dragged handle may be placed, which lets the drop itself through.
    if (world.gestures.IsPointerDragging() && !world.gestures.IsDragging(handle))
        return Refuse(error, "手势事务进行中，拒绝外部放置");
    const BoardSocket* socket = world.binding.FindSocket(socketId);
    if (!socket) return Refuse(error, fmt::format("socket 不存在：{}", socketId));
    return PlaceWithinReach(handle, *socket, reach, error);
}

bool RopePlacement::TryMoveHandleToSocket(int ropeIndex, bool isStart, std::string_view socketId,
                                          std::span<const BoardPoint> path, std::string& error) {
    if (world.gestures.IsPointerDragging()) return Refuse(error, "手势事务进行中");
    RopeHandle* handle = world.Handles.FindHandle(ropeIndex, isStart);
    if (!handle || handle->Hidden) return Refuse(error, "找不到把手");
    if (world.Handles.IsLockedHandle(*handle)) return Refuse(error, DropReason::Locked);
    const BoardSocket* socket = world.binding.FindSocket(socketId);
    if (!socket) return Refuse(error, "socket 不存在");
    if (!socket->IsPlacementCandidate()) return Refuse(error, DropReason::Locked);
    // A scripted move is judged by the rest length plus what the reels may add: 3 and 0.5 give
    // 3.5, from which HeadReachAllows still takes its margin.
    const float limit = world.Ropes[ropeIndex].RestLength + world.reels.MoveExtensionBudget();
    if (!PlaceWithinReach(*handle, *socket, {.limit = limit}, error)) return false;
    // The path, PendingMove and the lift are set last because PlaceOnSocket clears all three.
    world.Handles.BeginHandleMove(*handle);
    ConfigureMovePath(*handle, path, *socket);
    // This flag is what makes EndArrivedMoves put the handle down at the target.
    handle->PendingMove = true;
    handle->LiftTarget = world.Settings().DragLift;
    return true;
}

bool RopePlacement::TryReturnHandleToHome(RopeHandle& handle, std::span<const BoardPoint> path, std::string& error) {
    // Without a board the call goes on, so that ReturnFault can name the missing board as the
    // reason.
    if (world.Board() && handle.HomeSocketId.empty()) return Refuse(error, "HomeSocketId 为空");
    return TryReturnHandleToSocket(handle, handle.HomeSocketId, path, error);
}

bool RopePlacement::TryReturnHandleToSocket(RopeHandle& handle, std::string_view socketId,
                                            std::span<const BoardPoint> path, std::string& error) {
    // An empty fault guarantees that the socket exists, so it can be dereferenced below.
    error = ReturnFault(handle, socketId);
    if (!error.empty()) return false;
    const BoardSocket& socket = *world.binding.FindSocket(socketId);
    // Rope length is not tested on a return, but a socket held by another handle still refuses it.
    if (!PlaceOnSocket(handle, socket, error)) return false;
    // PendingMove and the lift stay off, so the handle travels at rest height and
    // PrepareHandleMoves begins and ends the move.
    ConfigureMovePath(handle, path, socket);
    return true;
}

std::string_view RopePlacement::ReturnFault(RopeHandle& handle, std::string_view socketId) const {
    if (!world.Board()) return "没有可回位的 Board 把手";
    // Compares addresses, so a copy of a handle is refused even if its rope and end match.
    if (world.Handles.FindHandle(handle.RopeIndex, handle.IsStart) != &handle) return "把手不属于本 World";
    if (handle.OwnerId.empty() || handle.Hidden) return "把手 owner 不属于本 World";
    if (world.Handles.IsLockedHandle(handle)) return DropReason::Locked;
    if (socketId.empty()) return "回位 socket 为空";
    const BoardSocket* socket = world.binding.FindSocket(socketId);
    if (!socket) return "回位 socket 不存在";
    if (!RopeBoardHash::IsKnownKind(socket->Kind)) return DropReason::UnknownKind;
    // A return may go to the present socket, to the home, or to a socket the board already holds
    // for this handle.
    if (socketId != handle.SocketId && socketId != handle.HomeSocketId &&
        world.binding.GetSocketOccupant(socketId) != &handle)
        return "回位目标不是本次停留点/Home/本人 reservation";
    return {};
}

void RopePlacement::PlaceHandleAtCell(RopeHandle& handle, glm::ivec2 cell) {
    if (!world.binding.RequireGrid("[DadaZARA] 非网格 Board 没有 PlaceHandleAtCell；请用 TryPlaceHandleAtSocket。"))
        return;
    // TryPlaceHandleAtSocket would refuse this too; asking here lets the warning name the rope and
    // its end.
    if (world.gestures.IsPointerDragging() && !world.gestures.IsDragging(handle))
        return Log::Warning("[DadaZARA] 手势事务进行中，已拒绝外部落格：{}{}", handle.RopeIndex,
                            handle.IsStart ? "-start" : "-end");
    if (std::string error; !TryPlaceHandleAtSocket(handle, RopeGridBoard::SocketId(cell.x, cell.y), error))
        Log::Warning("[DadaZARA] 放置到格点失败：{}", error);
}

void RopePlacement::MoveHandleToCell(int ropeIndex, bool isStart, glm::ivec2 cell) {
    if (!world.binding.RequireGrid("[DadaZARA] 非网格 Board 没有 MoveHandleToCell；请用 TryMoveHandleToSocket。"))
        return;
    if (world.gestures.IsPointerDragging()) return Log::Warning("[DadaZARA] 手势事务进行中，已拒绝脚本移动把手。");
    // The empty path sends the handle straight to the cell.
    if (std::string error;
        !TryMoveHandleToSocket(ropeIndex, isStart, RopeGridBoard::SocketId(cell.x, cell.y), {}, error))
        Log::Warning("[DadaZARA] 脚本移动失败：{}", error);
}

void RopePlacement::ReleaseBoardHandle(const RopeHandle& handle) {
    // Reads the handle's present SocketId, so it must be called before that changes. Without a
    // board there is nothing to release.
    if (IBoard* board = world.Board()) board->TryRelease(handle.SocketId, handle.OwnerId);
}

}  // namespace DadaZARA
