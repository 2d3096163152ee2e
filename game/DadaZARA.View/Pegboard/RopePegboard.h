#pragma once
#include <string>
#include <vector>

#include "DadaZARA.View/Pegboard/RopeHandleVisuals.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

class IBoard;

namespace RopeBoardSpacing {

inline constexpr float Default = 1.25f, MinScale = 0.35f, MaxScale = 1.2f;
inline constexpr size_t MaxSocketsForPairing = 256;

// Between the two nearest sockets, in metres.
float Measure(const IBoard* board);
// For a model that was made for sockets `reference` apart.
float Scale(float spacing, float reference);

}  // namespace RopeBoardSpacing

// A ring on every socket that can be dropped on. That of a legal drop candidate lights up.
class RopeSocketHints : public engine::Component {
public:
    static constexpr float BaseRingScale = 0.65f, RingHeight = 0.005f;
    static constexpr std::string_view SelectedVisualName = "seleced visual";  // the child that is the light

    engine::TemplateRef ringTemplate;
    float ReferenceSpacing = RopeBoardSpacing::Default;

    void Rebind(RopeWorld* next);
    RopeWorld* World() const { return world.Get(); }
    int RingCount() const { return static_cast<int>(rings.size()); }

    DESCRIBE(RopeSocketHints, Component, ringTemplate, ReferenceSpacing)

protected:
    void OnLateUpdate() override;

private:
    struct Ring {
        std::string SocketId;
        engine::Ref<engine::Node> Selected;
    };
    engine::Ref<RopeWorld> world;
    engine::Ref<engine::Node> container;
    std::vector<Ring> rings;
};

// The root of the screen DadaZARA/Pegboard: the wooden board on which players meet the ropes, with its rings and cups.
class RopePegboard : public engine::Component {
public:
    engine::Ref<RopeHandleVisuals> HandleVisuals;
    engine::Ref<RopeSocketHints> SocketHints;

    // For each world as it is shown: it loses its grid lines and contact shadow, its ropes leave as slowly as the cups
    // fly, and the planks are cut to its size.
    void Dress(RopeWorld& world);

    DESCRIBE(RopePegboard, Component, HandleVisuals, SocketHints, planks, face, margin)

private:
    void CutPlanks(const RopeWorld& world);
    void JoinModels(const RopeWorld& world);

    engine::Ref<engine::MeshRenderer> planks;
    std::shared_ptr<engine::Material> face;  // instead of wood
    engine::Ref<engine::Node> joined;        // all cups and rings
    float margin = 0.14f;                    // metres of wood around the board's own bounds
};

}  // namespace DadaZARA
