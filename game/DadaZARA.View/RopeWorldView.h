#pragma once
#include <memory>

#include "DadaZARA/World/RopeView.h"
#include "core/Component.h"

namespace engine {
class Camera;
class Mesh;
class Template;
}  // namespace engine

namespace DadaZARA {

class IBoard;

// Puts the rope world of its node on the screen and under the player's fingers. Add it before the world's first rope;
// it adds the world too if there is none.
class RopeWorldView : public engine::Component, public RopeView {
public:
    engine::Ref<engine::Camera> Cam;  // none: the scene's main camera

    // ---- The board under the ropes
    // Lines through all rows and columns of sockets; none for a board without any.
    engine::Node* AddMatrixGridVisual(const IBoard& board, float lineWidth, std::shared_ptr<engine::Material> material);
    // An authored board as decoration: a world inside it never wakes.
    engine::Node& AddTemplateVisual(const engine::Template& board);

    std::optional<RopeCamera> SceneCamera() const override;
    Vec2 ScreenSize() const override;
    void CollectPointerEvents(std::vector<RopePointerEvent>& events) override;
    std::optional<PickBody> PickBodyOf(const RopeHandle& handle) const override;
    void AddHandle(RopeHandle& handle, const RopeLook& look) override;
    void HideRenderers() override;

    DESCRIBE(RopeWorldView, Component, Cam)

protected:
    void OnBuilt() override;

private:
    std::shared_ptr<engine::Mesh> cube;  // of all handles
};

}  // namespace DadaZARA
