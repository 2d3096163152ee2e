#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA/Gestures/RopeCamera.h"
#include "DadaZARA/Gestures/RopePointerMath.h"

namespace DadaZARA {

class RopeWorld;
struct BoardSocket;
struct RopeHandle;

// Where a dragged end would land if it were let go now, and whether it may. Distances are judged on the screen, from
// the place on the board below the end, not from the finger.
class RopeDrops {
public:
    explicit RopeDrops(RopeWorld& world) : world(world) {}

    struct Candidate {
        const BoardSocket* socket = nullptr;
        std::string_view reason;  // a DropReason; empty when the drop is legal
        bool near = false;        // legal only because the rope is short by so little
        float assist = 0;         // the length that is granted for that
        float requiredRest = 0;   // what the rope needs to get there
    };
    const Candidate& Current() const { return candidate; }
    bool HasDropCandidate() const { return candidate.socket; }
    bool DropCandidateLegal() const { return candidate.socket && candidate.reason.empty(); }
    std::string_view DropCandidateSocketId() const;
    std::string_view DropCandidateReason() const { return candidate.reason; }
    glm::ivec2 DropCandidateCell() const;  // on a grid board
    std::string_view DropHint() const;     // for the player; empty without a drag
    static std::string_view ReasonHint(std::string_view reason);

    // Looks at all sockets again.
    void RefreshCandidate();
    // The same, unless the end has not moved and nothing hangs on the rope's length.
    void RefreshCandidateFromHead();
    void Forget();

    // The length that the handle's rope needs to be laid, as it lies now, to `goal`.
    float RequiredSnapRestLength(const RopeHandle& handle, Vec3 goal) const;
    // Empty when the move's limit allows that.
    std::string_view DropLengthFault(const RopeHandle& handle, Vec3 goal) const;

    // In pixels, and small enough not to reach the next socket.
    RopePointerMath::SnapRadii ComputeSnapRadiusPixels(Vec2 anchor) const;
    Vec2 DragAnchorScreen() const;
    float CandidateRadius() const;  // of its mark, in metres
    std::string SnapRadiusPixelsText() const;

private:
    // A socket that the player can see.
    struct Sighting {
        const BoardSocket* socket;
        float distance;          // from the anchor
        std::string_view fault;  // however near it were
    };
    void Survey(const RopeHandle& handle, const RopeCamera& camera);
    Candidate Choose(const RopeHandle& handle, RopePointerMath::SnapRadii radii) const;
    std::optional<float> TryComputeSnapAssist(const RopeHandle& handle, const Sighting& sighting) const;
    float ProjectedNearestSocketDistance(Vec2 focus) const;
    void ShowMarks();

    RopeWorld& world;
    Candidate candidate;
    std::optional<Vec2> snapAnchor;   // of the last look at all sockets
    std::vector<Sighting> sightings;  // by id
    std::vector<Vec3> availableCenters;
};

}  // namespace DadaZARA
