#pragma once
#include <optional>
#include <string_view>

#include "DadaZARA/Solver/RopeMath.h"

// Which end lies under a finger. Each handle is a circle on the screen, and a press may miss it by half a pick
// diameter.
namespace DadaZARA {

class RopeCamera;
class RopeWorld;
struct RopeHandle;

struct RopePick {
    RopeHandle* handle = nullptr;
    // "visual": within the handle's circle; "distance": near it. Without a handle "no-hit", "no-camera", or "locked":
    // a press on a locked end takes no other.
    std::string_view reason;
};
RopePick PickHandle(RopeWorld& world, Vec2 screenPoint);

struct ScreenCircle {
    Vec2 centre;
    float radius;
};
std::optional<ScreenCircle> TryProjectVisual(const RopeWorld& world, const RopeCamera& camera,
                                             const RopeHandle& handle);

// It stands on an ordinary socket.
bool IsHandlePickable(const RopeWorld& world, const RopeHandle& handle);

}  // namespace DadaZARA
