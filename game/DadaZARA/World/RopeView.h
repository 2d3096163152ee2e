#pragma once
#include <glm/mat4x4.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "DadaZARA/Gestures/RopeCamera.h"
#include "DadaZARA/Gestures/RopePointerMath.h"

namespace engine {
class Material;
}

namespace DadaZARA {

struct RopeHandle;

struct RopeLook {
    std::shared_ptr<engine::Material> material;
    glm::vec4 tint{1};
    int radial = 16;  // sides of a rope's tube
};

// All that a world asks of the screen. This class itself shows nothing and hears no finger, which is how levels are
// made, proved and tested; RopeWorldView is the one that players see. Ropes are named by their index.
class RopeView {
public:
    virtual ~RopeView() = default;

    // ---- The player's side
    virtual std::optional<RopeCamera> SceneCamera() const { return std::nullopt; }
    virtual Vec2 ScreenSize() const { return {1, 1}; }
    // One event for every pointer that is down or has just ended, also for those that stand still.
    virtual void CollectPointerEvents(std::vector<RopePointerEvent>&) {}
    // The box of a handle's picture; none if it has none that is shown.
    struct PickBody {
        glm::mat4 toWorld;
        Bounds3 box;
    };
    virtual std::optional<PickBody> PickBodyOf(const RopeHandle&) const { return std::nullopt; }

    // ---- Ropes and handles
    virtual void AddTube(int /*rope*/, const RopeLook&) {}
    virtual void AddHandle(RopeHandle&, const RopeLook&) {}
    virtual void RebuildTubes() {}  // every frame, for the ropes in play
    virtual void SetVisualRadius(float /*radius*/) {}
    virtual void SetAttachmentDepth(int /*rope*/, bool /*start*/, float /*depth*/) {}
    virtual void SetHighlight(int /*rope, or -1*/) {}
    virtual void HideRenderers() {}

    // ---- A rope leaves the board, getting thinner or drawn together towards a point; a reset brings it back
    virtual void ShrinkTube(int /*rope*/, float /*radiusScale*/) {}
    virtual void GatherTube(int /*rope*/, Vec3 /*anchor*/, float /*remaining*/) {}
    virtual void HideTube(int /*rope*/) {}
    virtual void RestoreTube(int /*rope*/) {}

    // ---- The marks of a drag
    struct Ring {
        float radius, width;
    };
    virtual void ShowSelection(Vec3 /*center*/, Vec3 /*partnerCenter*/, Ring) {}
    virtual void ShowAvailable(std::span<const Vec3> /*centers*/, Ring) {}
    virtual void ShowCandidate(Vec3 /*center*/, Ring, std::string_view /*a DropReason; empty for a legal drop*/) {}
    virtual void HideCandidate() {}
    virtual void HideDragMarks() {}

    // ---- Only with the world's DebugToolsEnabled
    virtual void ShowResult(std::string_view /*text*/) {}
    virtual void HideResult() {}
    virtual void ShowGauge(Vec3 /*from*/, Vec3 /*to*/, glm::vec4 /*color*/) {}  // for this frame
};

}  // namespace DadaZARA
