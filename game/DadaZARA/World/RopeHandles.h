#pragma once
#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA/World/RopeHandle.h"

namespace DadaZARA {

class RopeWorld;
struct BoardSocket;
struct RopeLook;

// A world's handles, in the order in which they were made, and how they move: each substep drives them towards their
// goals, no faster than ropes can follow and no farther than their own rope reaches. RopePlacement sets those goals.
class RopeHandles {
public:
    explicit RopeHandles(RopeWorld& world) : world(world) {}

    auto begin() { return handles.begin(); }
    auto end() { return handles.end(); }
    auto begin() const { return handles.begin(); }
    auto end() const { return handles.end(); }
    size_t size() const { return handles.size(); }
    bool empty() const { return handles.empty(); }
    RopeHandle& operator[](size_t place) { return handles[place]; }
    RopeHandle* FindHandle(int ropeIndex, bool isStart);

    // ---- Making them. The forms without Try log why they give none
    RopeHandle* TryAddHandleAtSocket(int ropeIndex, bool isStart, std::string_view socketId, const RopeLook& look,
                                     std::string& error);
    RopeHandle* AddHandleAtSocket(int ropeIndex, bool isStart, std::string_view socketId, const RopeLook& look);
    RopeHandle* AddHandle(int ropeIndex, bool isStart, glm::ivec2 cell, const RopeLook& look);
    // Pins a rope where its stored ends lie, and gives its handles their heights.
    void AlignHandlePinsToBakedPoints(int ropeIndex);
    // Lets the handle reach this far down from its rope's end, in the picture and for other ropes.
    void SetHandleAttachmentDepth(RopeHandle& handle, float depth);

    // Its socket or its home is locked: it never moves.
    bool IsLockedHandle(const RopeHandle& handle) const;

    // ---- Moves
    void BeginHandleMove(RopeHandle& handle);
    RopeHandle* activeMove = nullptr;  // of the latest beginning
    bool IsScriptedMoveRunning() const { return activeMove && (activeMove->MoveActive || activeMove->PendingMove); }
    RopeHandle* DrivenHandle() const;  // the dragged one, else that of a running move
    float MaxSpeedFor(const RopeHandle& handle) const;

    // Puts the handle, its node and its rope's pin there at once.
    void SetDrivenHandlePose(RopeHandle& handle, Vec3 position);
    // Ends its move above its socket, from where it comes down. Nothing holds it off any more.
    void PutDown(RopeHandle& handle);
    // Back on their home sockets, shown and at rest.
    void ResetBoardHandles();

    // ---- For the solver, in this order
    void EnforceLockedHandles();  // once a frame
    void PrepareHandleMoves();
    bool Drive(float h);  // true when the driven handle's rope did not reach its goal
    void SyncHandlesToRope();
    void EndArrivedMoves();

private:
    std::string CreationFault(int ropeIndex, bool isStart, std::string_view socketId);
    RopeHandle& CreateHandleCore(int ropeIndex, bool isStart, const BoardSocket& socket, const RopeLook& look);
    void Seat(RopeHandle& handle, const BoardSocket& socket);
    bool KeepWithinReach(const RopeHandle& handle, Vec3& goal) const;
    Vec3 StepTowards(const RopeHandle& handle, Vec3 goal, float h) const;

    RopeWorld& world;
    std::deque<RopeHandle> handles;
};

}  // namespace DadaZARA
