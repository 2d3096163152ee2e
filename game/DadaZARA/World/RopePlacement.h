#pragma once
#include <span>
#include <string>
#include <string_view>

#include "DadaZARA/World/RopeHandle.h"

namespace DadaZARA {

class RopeWorld;
struct BoardSocket;

// Why an end may not go to a socket.
namespace DropReason {
inline constexpr std::string_view NoCandidate = "no-candidate", Locked = "locked", UnknownKind = "unknown-kind";
inline constexpr std::string_view Behind = "behind", Outside = "outside", Far = "far";  // on the screen
inline constexpr std::string_view Occupied = "occupied", Length = "length", Path = "path";
}  // namespace DropReason

// Sends handles to sockets. A handle holds its new socket at once, before it lets go of the old one, and then travels
// there. What is refused changes nothing.
class RopePlacement {
public:
    explicit RopePlacement(RopeWorld& world) : world(world) {}

    struct Reach {
        float limit = 0;               // the rope's length; 0: that of its present move
        bool allowSnapAssist = false;  // a handle that was granted one may use all of it
    };
    // Whether the rope reaches from its other end to `goal`, with something left for detours.
    bool HeadReachAllows(const RopeHandle& handle, Vec3 goal, Reach reach) const;

    // ---- Gliding over the board
    bool TryPlaceHandleAtSocket(RopeHandle& handle, std::string_view socketId, std::string& error);
    bool TryPlaceHandleAtSocket(RopeHandle& handle, std::string_view socketId, Reach reach, std::string& error);
    // However far it is.
    bool PlaceOnSocket(RopeHandle& handle, const BoardSocket& socket, std::string& error);

    // ---- Lifted, carried along a path and put down. In the game only a finger does that; this is for tests and tools
    bool TryMoveHandleToSocket(int ropeIndex, bool isStart, std::string_view socketId, std::span<const BoardPoint> path,
                               std::string& error);

    // ---- Back to a socket that it holds or calls home
    bool TryReturnHandleToHome(RopeHandle& handle, std::span<const BoardPoint> path, std::string& error);
    bool TryReturnHandleToSocket(RopeHandle& handle, std::string_view socketId, std::span<const BoardPoint> path,
                                 std::string& error);

    // ---- On grid boards; these log their refusals
    void PlaceHandleAtCell(RopeHandle& handle, glm::ivec2 cell);
    void MoveHandleToCell(int ropeIndex, bool isStart, glm::ivec2 cell);

    // Frees its socket; the handle still remembers which it was.
    void ReleaseBoardHandle(const RopeHandle& handle);

private:
    std::string_view SocketFault(const RopeHandle& handle, const BoardSocket& socket) const;
    bool PlaceWithinReach(RopeHandle& handle, const BoardSocket& socket, Reach reach, std::string& error);
    std::string_view ReturnFault(RopeHandle& handle, std::string_view socketId) const;

    RopeWorld& world;
};

}  // namespace DadaZARA
