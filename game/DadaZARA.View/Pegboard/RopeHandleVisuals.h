#pragma once
#include <optional>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"
#include "core/reflection/Template.h"

namespace DadaZARA {

class RopeWorld;
struct RopeHandle;

// Seven rings that spread, rise and burst where a rope has vanished.
class RopeRetractionBubbles {
public:
    static constexpr int BubbleCount = 7, RingSegments = 20;

    RopeRetractionBubbles(engine::Node& parent, glm::vec4 tint);

    void Show(Vec3 center, float spacing, float progress);  // from 0 to 1
    void Hide() { root->SetActive(false); }
    engine::Node* Root() const { return root.Get(); }

private:
    engine::Ref<engine::Node> root;
};

// A cup in the rope's colour on every handle. When a rope leaves, its first cup flips over and flies onto the other,
// and both sink away in bubbles.
class RopeHandleVisuals : public engine::Component {
public:
    static constexpr float GatherSeconds = 0.5f, FinishSeconds = 0.35f;
    static constexpr float HandleVisualSmoothness = 0.35f, TopGapBelowPin = 0.02f;

    engine::TemplateRef cupTemplate;  // its origin at its foot; its first mesh is made as high as the handles stand
    float ReferenceSpacing = 1.25f;   // of the sockets, at which it is as wide as it was made

    void Rebind(RopeWorld* next);
    RopeWorld* World() const { return world.Get(); }
    engine::Node* CupOf(const RopeHandle& handle) const;

    DESCRIBE(RopeHandleVisuals, Component, cupTemplate, ReferenceSpacing)

protected:
    void OnLateUpdate() override;
    void OnDestroyed() override { Rebind(nullptr); }

private:
    struct HandleVisual {
        engine::Ref<engine::Node> Model;
        RopeHandle* Handle = nullptr;                  // lives as long as the world
        engine::Ref<engine::Component> DebugRenderer;  // the handle's own picture, if the cup has hidden it
        Vec3 LocalPosition{0}, LocalScale{1};
        glm::quat LocalRotation{1, 0, 0, 0};
        // From the moment when it left its handle.
        Vec3 PinOffset{0}, DetachedScale{1};
        glm::quat WorldRotation{1, 0, 0, 0};

        void Attach() const;
        void Detach(engine::Node& parent);
    };
    struct Retraction {
        HandleVisual Start, End;
        bool Detached = false, PlayedSound = false;
        std::optional<RopeRetractionBubbles> Bubbles;
    };
    HandleVisual AddCup(RopeHandle& handle);
    void RemoveCup(const HandleVisual& cup);
    glm::vec4 TintOf(int rope) const;
    void Rest(Retraction& cups, float elapsed);
    void Play(Retraction& cups, float elapsed);

    engine::Ref<RopeWorld> world;
    std::vector<Retraction> retractions;  // one for each rope
    float boardSpacing = 0;
};

}  // namespace DadaZARA
