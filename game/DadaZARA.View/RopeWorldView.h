#pragma once
#include <memory>
#include <vector>

#include "DadaZARA/World/RopeView.h"
#include "core/Component.h"

namespace engine {
class Camera;
class LineRenderer;
class Mesh;
class Template;
}  // namespace engine

namespace DadaZARA {

class IBoard;
class RopeContactShadow;
class RopeDragVisuals;
class RopeDropFeedback;
class RopeTubeRenderer;
class RopeWorld;
class XpbdRope;

// Puts the rope world of its node on the screen and under the player's fingers. Add it before the world's first rope;
// it adds the world too if there is none.
class RopeWorldView : public engine::Component, public RopeView {
public:
    engine::Ref<engine::Camera> Cam;  // none: the scene's main camera

    std::vector<engine::Ref<RopeTubeRenderer>> Tubes;  // one for each rope
    RopeTubeRenderer* Tube(int rope) const;            // none if there is no such
    // These are made when they are first asked for.
    RopeContactShadow& EnsureContactShadow();
    RopeDragVisuals& DragVisuals();
    RopeDropFeedback& DropFeedback();

    // ---- The board under the ropes
    // Lines through all rows and columns of sockets; none for a board without any.
    engine::Node* AddMatrixGridVisual(const IBoard& board, float lineWidth, std::shared_ptr<engine::Material> material);
    // An authored board as decoration: a world inside it never wakes.
    engine::Node& AddTemplateVisual(const engine::Template& board);

    std::optional<RopeCamera> SceneCamera() const override;
    Vec2 ScreenSize() const override;
    void CollectPointerEvents(std::vector<RopePointerEvent>& events) override;
    std::optional<PickBody> PickBodyOf(const RopeHandle& handle) const override;

    void AddTube(int rope, const RopeLook& look) override;
    void AddHandle(RopeHandle& handle, const RopeLook& look) override;
    void RebuildTubes() override;
    void SetVisualRadius(float radius) override;
    void SetAttachmentDepth(int rope, bool start, float depth) override;
    void SetHighlight(int rope) override;
    void HideRenderers() override;

    void ShrinkTube(int rope, float radiusScale) override;
    void GatherTube(int rope, Vec3 anchor, float remaining) override;
    void HideTube(int rope) override;
    void RestoreTube(int rope) override;

    void ShowSelection(Vec3 center, Vec3 partnerCenter, Ring ring) override;
    void ShowAvailable(std::span<const Vec3> centers, Ring ring) override;
    void ShowCandidate(Vec3 center, Ring ring, std::string_view reason) override;
    void HideCandidate() override;
    void HideDragMarks() override;

    void ShowResult(std::string_view text) override;
    void HideResult() override;
    void ShowGauge(Vec3 from, Vec3 to, glm::vec4 color) override;

    DESCRIBE(RopeWorldView, Component, Cam)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnLateUpdate() override;

private:
    engine::Ref<RopeWorld> world;
    engine::Ref<RopeDragVisuals> dragVisuals;
    engine::Ref<RopeDropFeedback> dropFeedback;
    engine::Ref<engine::LineRenderer> gauge;
    bool gaugeWanted = false;                                              // in this frame
    std::shared_ptr<engine::Mesh> cube;                                    // of all handles
    std::vector<std::pair<RopeTubeRenderer*, const XpbdRope*>> meshBatch;  // the tubes that change in this frame
};

}  // namespace DadaZARA
