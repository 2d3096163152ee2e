/*
 * Gives rope ends their handles and moves the pins that hold those ends. Creation checks the
 * request, claims the board socket, seats the handle and pins that end of the rope. Afterwards a
 * handle has a goal in Desired and a present place in Pin: PrepareHandleMoves turns an unsettled
 * handle into an active move, Drive brings Pin closer by a limited step, and EndArrivedMoves puts
 * down a scripted move that has arrived. activeMove remembers the move begun last, and is cleared
 * by PutDown, by a reset and when a locked home is enforced.
 */
#include "DadaZARA/World/RopeHandles.h"

#include "DadaZARA/World/RopeWorld.h"
#include "core/Log.h"
#include "core/Node.h"

namespace DadaZARA {

namespace Log = engine::Log;

namespace {

constexpr float HandleSize = 0.17f;

bool IsLocked(const BoardSocket* socket) {
    return socket && socket->Kind == BoardSocketKind::Locked;
}

// A handle with no home on record counts the socket it stands on as its home.
const std::string& HomeOf(const RopeHandle& handle) {
    return handle.HomeSocketId.empty() ? handle.SocketId : handle.HomeSocketId;
}

// Leaves Desired, Pin and activeMove as they are. Callers that want the handle back on a socket
// seat it afterwards.
void Halt(RopeHandle& handle) {
    handle.LiftTarget = 0;
    handle.PendingMove = handle.MoveActive = false;
    handle.ClearMovePath();
}

// Heads for the first waypoint that has not been reached.
void AdvanceMovePath(RopeHandle& handle) {
    // The index is kept between calls, so waypoints already passed are not visited again. One call
    // can skip several that lie close together.
    for (; handle.MovePathIndex < handle.MovePath.size(); ++handle.MovePathIndex) {
        const BoardPoint next = handle.MovePath[handle.MovePathIndex];
        handle.Desired = {next.X, handle.Desired.y, next.Z};
        // The waypoint is given the pin's own height, so how far the handle is lifted plays no
        // part in reaching it.
        if (!handle.IsNear({next.X, handle.Pin.y, next.Z})) return;
    }
    // Desired stays at the last waypoint, which for a configured path is the target socket itself.
    // Without a path the loop does nothing and Desired is left alone.
    handle.ClearMovePath();
}

}  // namespace

RopeHandle* RopeHandles::FindHandle(int ropeIndex, bool isStart) {
    for (RopeHandle& handle : handles)
        if (handle.RopeIndex == ropeIndex && handle.IsStart == isStart) return &handle;
    return nullptr;
}

// The home is looked up separately only when it differs from the present socket.
bool RopeHandles::IsLockedHandle(const RopeHandle& handle) const {
    return IsLocked(world.binding.FindSocket(handle.SocketId)) ||
           (handle.HomeSocketId != handle.SocketId && IsLocked(world.binding.FindSocket(handle.HomeSocketId)));
}

// ---- Making them

RopeHandle* RopeHandles::TryAddHandleAtSocket(int ropeIndex, bool isStart, std::string_view socketId,
                                              const RopeLook& look, std::string& error) {
    // An empty fault also means that the socket was found, which is why the lookup below can be
    // dereferenced.
    error = CreationFault(ropeIndex, isStart, socketId);
    if (!error.empty()) return nullptr;
    return &CreateHandleCore(ropeIndex, isStart, *world.binding.FindSocket(socketId), look);
}

// Gives the first reason against the new handle, or an empty string when there is none. The order
// matters: the board is ensured before sockets are looked up or occupants asked for.
std::string RopeHandles::CreationFault(int ropeIndex, bool isStart, std::string_view socketId) {
    if (world.gestures.IsPointerDragging() || IsScriptedMoveRunning()) return "手势/脚本移动中，拒绝结构性建把手";
    if (!world.HasRope(ropeIndex)) return "ropeIndex 越界";
    if (!world.binding.EnsureBoard()) return "没有可用的 Board";
    // One end of a rope takes one handle, and one socket takes one handle. An empty id is left to
    // the socket lookup further down.
    for (const RopeHandle& other : handles) {
        if (other.RopeIndex == ropeIndex && other.IsStart == isStart)
            return fmt::format("同一绳端已存在把手：{}{}", ropeIndex, isStart ? ":start" : ":end");
        if (!socketId.empty() && other.SocketId == socketId)
            return fmt::format("socket 已被现有把手使用：{}", socketId);
    }
    const BoardSocket* socket = world.binding.FindSocket(socketId);
    if (!socket) return fmt::format("socket 不存在：{}", socketId);
    if (!RopeBoardHash::IsKnownKind(socket->Kind)) return fmt::format("未知 socket 类型：{}", socketId);
    // The loop above knows only this world's handles; the board may also report an occupant that
    // is not among them.
    if (world.Board()->TryGetOccupant(socketId)) return fmt::format("socket 已被占用：{}", socketId);
    return {};
}

RopeHandle& RopeHandles::CreateHandleCore(int ropeIndex, bool isStart, const BoardSocket& socket,
                                          const RopeLook& look) {
    // The container is a deque, so adding at its end leaves references to earlier handles valid.
    // activeMove and the pointers given to callers depend on that.
    RopeHandle& handle = handles.emplace_back();
    handle.RopeIndex = ropeIndex;
    handle.IsStart = isStart;
    handle.OwnerId = RopeBoardBinding::NextOwnerId(ropeIndex, isStart);
    handle.Tr = &world.node.AddChild(fmt::format("{}{}", isStart ? "HandleA_" : "HandleB_", ropeIndex));
    handle.Tr->SetScale(HandleSize);
    world.Board()->TryOccupy(socket.Id, handle.OwnerId);
    // Seating writes the rope's pin and the node, so the rope index, the end and the node must be
    // set before it.
    Seat(handle, socket);

    world.reels.Attach(handle);
    XpbdRope& rope = world.Ropes[ropeIndex];
    // Adds this end to those already pinned. With the start pinned, a handle for the end leaves
    // both pinned.
    rope.SetPinnedEnds(rope.PinStart || isStart, rope.PinEnd || !isStart);
    world.View().AddHandle(handle, look);
    return handle;
}

// Makes the socket its place and its home.
void RopeHandles::Seat(RopeHandle& handle, const BoardSocket& socket) {
    // Board occupancy is not touched here; creation and reset claim the socket first.
    handle.SocketId = handle.HomeSocketId = socket.Id;
    handle.Desired = world.binding.PlaceOf(socket);
    SetDrivenHandlePose(handle, handle.Desired);
    // The cell is read from Pin, so the pose has to be set before this.
    if (const RopeGridBoard* grid = world.binding.Grid()) handle.Cell = handle.HomeCell = grid->WorldToCell(handle.Pin);
}

RopeHandle* RopeHandles::AddHandleAtSocket(int ropeIndex, bool isStart, std::string_view socketId,
                                           const RopeLook& look) {
    std::string error;
    RopeHandle* handle = TryAddHandleAtSocket(ropeIndex, isStart, socketId, look, error);
    if (!handle) Log::Warning("[DadaZARA] 建把手被拒绝（预期结构约束）：{}", error);
    return handle;
}

RopeHandle* RopeHandles::AddHandle(int ropeIndex, bool isStart, glm::ivec2 cell, const RopeLook& look) {
    constexpr std::string_view NoGrid =
        "[DadaZARA] 非网格 Board 不能按格点建把手；请用 AddHandleAtSocket(ropeIndex, isStart, socketId, ...)。";
    if (!world.binding.RequireGrid(NoGrid) || !world.HasRope(ropeIndex)) return nullptr;
    return AddHandleAtSocket(ropeIndex, isStart, RopeGridBoard::SocketId(cell.x, cell.y), look);
}

// The rope's end particle decides. The rope's pin takes its whole position, while the handle takes
// only its height and keeps its own X and Z.
void RopeHandles::AlignHandlePinsToBakedPoints(int ropeIndex) {
    for (RopeHandle& handle : handles) {
        if (handle.RopeIndex != ropeIndex) continue;
        XpbdRope& rope = world.Ropes[ropeIndex];
        const Vec3 end = rope.P[rope.EndParticle(handle.IsStart)];
        handle.Pin.y = handle.Desired.y = end.y;
        rope.PinPos(handle.IsStart) = end;
    }
}

void RopeHandles::SetHandleAttachmentDepth(RopeHandle& handle, float depth) {
    // An unchanged depth returns early, so repeated calls do not wake a resting world.
    if (handle.AttachmentDepth == depth) return;
    handle.AttachmentDepth = depth;
    world.View().SetAttachmentDepth(handle.RopeIndex, handle.IsStart, depth);
    world.solver.activity.Disturb();
    world.Sleeping = false;
}

void RopeHandles::ResetBoardHandles() {
    activeMove = nullptr;
    // Occupancy is emptied before the first home is claimed. Otherwise a handle standing on
    // another's home could block it, depending on their order.
    world.binding.RestoreBoardOccupancy({});
    for (RopeHandle& handle : handles) {
        Halt(handle);
        handle.Hidden = handle.SnapAssistActive = false;
        handle.SnapAssistLength = 0;
        if (handle.Tr) handle.Tr->SetActive(true);
        const BoardSocket* home = world.binding.FindSocket(HomeOf(handle));
        // A handle whose home is missing or refused stays at its present pin, with rope and node
        // brought into line.
        if (home && world.Board()->TryOccupy(home->Id, handle.OwnerId))
            Seat(handle, *home);
        else
            SetDrivenHandlePose(handle, handle.Pin);
    }
    world.reels.Reset();
}

// ---- Moves

void RopeHandles::BeginHandleMove(RopeHandle& handle) {
    // Hidden and locked handles are passed over silently, so callers cannot take the call itself
    // as proof that a move has begun.
    if (handle.Hidden || IsLockedHandle(handle)) return;
    // Snap assist ends for both ends of the rope, since it would let HeadReachAllows use the full
    // length limit.
    for (RopeHandle& other : handles) {
        if (other.RopeIndex != handle.RopeIndex) continue;
        other.SnapAssistActive = false;
        other.SnapAssistLength = 0;
    }
    world.reels.BeginMove(handle);
    activeMove = &handle;
    handle.MoveActive = true;
    world.Sleeping = false;
}

// A drag goes before a scripted move. activeMove may still point to a handle whose move is over,
// so MoveActive is asked as well.
RopeHandle* RopeHandles::DrivenHandle() const {
    if (RopeHandle* dragged = world.gestures.DraggingHandle()) return dragged;
    return activeMove && activeMove->MoveActive ? activeMove : nullptr;
}

float RopeHandles::MaxSpeedFor(const RopeHandle& handle) const {
    return world.gestures.IsDragging(handle) ? world.screen.PointerDragWorldSpeed() : world.Settings().MaxDragSpeed;
}

// The handle's pin and the rope's pin are written together so that they cannot drift apart here.
// The node is written only when its position differs.
void RopeHandles::SetDrivenHandlePose(RopeHandle& handle, Vec3 position) {
    handle.Pin = world.Ropes[handle.RopeIndex].PinPos(handle.IsStart) = position;
    if (handle.Tr && handle.Tr->WorldPosition() != position) handle.Tr->SetWorldPosition(position);
}

// With Pin.y 0.5, Desired.y 0.1 and a positive MaxDropSpeed, the handle is set over its goal at
// 0.5 and MoveActive stays true while Drive lowers it. With MaxDropSpeed 0 it lands at 0.1 at once
// and the move is over.
void RopeHandles::PutDown(RopeHandle& handle) {
    handle.LiftTarget = 0;
    handle.PendingMove = false;
    Vec3 place = handle.Desired;
    if (world.Settings().MaxDropSpeed > 0) place.y = Max(handle.Pin.y, place.y);
    SetDrivenHandlePose(handle, place);
    handle.MoveActive = place.y > handle.Desired.y;
    // From here the handle is no longer the driven one and no scripted move counts as running,
    // even while it is still coming down.
    if (activeMove == &handle) activeMove = nullptr;
}

// ---- For the solver

void RopeHandles::EnforceLockedHandles() {
    for (RopeHandle& handle : handles) {
        const BoardSocket* home = world.binding.FindSocket(HomeOf(handle));
        if (!IsLocked(home)) continue;
        // The drag is discarded before the handle is halted and seated on its locked home.
        if (world.gestures.IsDragging(handle)) world.gestures.DiscardGestureForReset();
        if (activeMove == &handle) activeMove = nullptr;
        Halt(handle);
        Seat(handle, *home);
    }
}

// A placement need only change the goal: the handle is then no longer settled, and its move begins
// here. A dragged handle stays active even while it happens to be settled.
void RopeHandles::PrepareHandleMoves() {
    for (RopeHandle& handle : handles) {
        if (handle.Hidden) continue;
        if (handle.IsSettled() && !world.gestures.IsDragging(handle))
            handle.MoveActive = false;
        else if (IsLockedHandle(handle))
            Halt(handle);
        else if (!handle.MoveActive)
            BeginHandleMove(handle);
    }
}

// Moves each shown handle of an awake rope by at most what h seconds allow. Height and horizontal
// way are limited separately.
bool RopeHandles::Drive(float h) {
    const RopeSettings& settings = world.Settings();
    const RopeHandle* driven = DrivenHandle();
    const float restHeight = world.HandleHeight();
    bool limited = false;
    for (RopeHandle& handle : handles) {
        XpbdRope& rope = world.Ropes[handle.RopeIndex];
        if (handle.Hidden || rope.ResponsiveSleeping) continue;
        AdvanceMovePath(handle);

        // The height comes from the rest height and the lift; Desired supplies only X and Z.
        Vec3 goal(handle.Desired.x, restHeight + handle.LiftTarget, handle.Desired.z);
        // With MaxLiftSpeed 2 and h 0.01 a handle rises at most 0.02, however far its goal is. A
        // speed of 0 sets no limit, and the height is reached in one step.
        const float rise = goal.y - handle.Pin.y, most = (rise < 0 ? settings.MaxDropSpeed : settings.MaxLiftSpeed) * h;
        if (most > 0 && std::abs(rise) > most) goal.y = handle.Pin.y + std::copysign(most, rise);
        if (&handle == driven || (handle.MoveActive && Horizontal(handle.Desired) != Horizontal(handle.Pin))) {
            // KeepWithinReach stands first so that the goal of a moving handle is pulled in even
            // when it is not the driven one. Only the driven handle affects the result.
            limited |= KeepWithinReach(handle, goal) && &handle == driven;
            goal = StepTowards(handle, goal, h);
        }
        SetDrivenHandlePose(handle, goal);
        rope.ApplyPins();
    }
    return limited;
}

// True when the goal had to be pulled in.
bool RopeHandles::KeepWithinReach(const RopeHandle& handle, Vec3& goal) const {
    const XpbdRope& rope = world.Ropes[handle.RopeIndex];
    // When the other end is not pinned it can follow, so nothing limits this one.
    if (!(handle.IsStart ? rope.PinEnd : rope.PinStart)) return false;
    const Vec3 anchor = rope.P[rope.EndParticle(!handle.IsStart)], away = goal - anchor;
    const float limit = world.reels.GetMoveLengthLimit(handle.RopeIndex);
    // The limit is a straight length, of which height uses up a part: with limit 5 and a height
    // difference of 3, 4 remain horizontally. If height alone exceeds the limit, the reach is 0
    // and the goal ends up level with the anchor in X and Z.
    const float reach = Sqrt(Max(limit * limit - away.y * away.y, 0)), distance = Length(Horizontal(away));
    if (distance <= reach) return false;
    // Distance is greater than reach here, and so not zero. The goal keeps its height; only X and
    // Z are pulled in.
    goal = Horizontal(anchor + away * (reach / distance)) + Up * goal.y;
    return true;
}

Vec3 RopeHandles::StepTowards(const RopeHandle& handle, Vec3 goal, float h) const {
    const RopeSettings& settings = world.Settings();
    float speed = MaxSpeedFor(handle);
    // A handle without a speed of its own falls back on MaxDragSpeed. If that is not positive
    // either, the goal is taken in one step.
    if (speed <= 0) speed = settings.MaxDragSpeed;
    if (speed <= 0) return goal;
    float most = speed * h;
    // A second cap, tied to the rope's thickness. Speed 10 and h 0.01 allow 0.1, but with radius
    // 0.1 and MaxPinStepRadii 0.5 the step is 0.05.
    if (settings.MaxPinStepRadii > 0) most = Min(most, settings.MaxPinStepRadii * world.Ropes[handle.RopeIndex].Radius);

    const Vec3 way = Horizontal(goal - handle.Pin);
    const float distance = Length(way);
    // A distance of zero takes the first branch, so the division is not reached with it. The
    // goal's height passes unchanged, as Drive has limited it already.
    return distance <= most ? goal : Horizontal(handle.Pin + way * (most / distance)) + Up * goal.y;
}

// Here the rope's pin is the source, and the handle and its node follow it.
void RopeHandles::SyncHandlesToRope() {
    for (RopeHandle& handle : handles)
        if (!handle.Hidden) SetDrivenHandlePose(handle, world.Ropes[handle.RopeIndex].PinPos(handle.IsStart));
}

void RopeHandles::EndArrivedMoves() {
    for (RopeHandle& handle : handles) {
        if (!handle.PendingMove || world.gestures.IsDragging(handle)) continue;
        // A waypoint can be hit exactly, and is no arrival.
        const bool onLastLeg = handle.MovePathIndex + 1 >= handle.MovePath.size();
        // With three waypoints the last leg has index 2, and without a path the test holds at
        // once. The lift is left out of the distance, which must be below 0.001.
        if (onLastLeg && Squared(Horizontal(handle.Desired - handle.Pin)) < 1e-6f) PutDown(handle);
    }
}

}  // namespace DadaZARA
