#pragma once
#include <glm/mat4x4.hpp>
#include <optional>

#include "graphics/DrawList.h"
#include "motion/Fading.h"
#include "ui/Element.h"
#include "ui/Theme.h"

namespace engine {

enum class CanvasSpace : uint8_t {
    Overlay,  // straight on the screen: world units are pixels
    Camera,   // fills a camera's view, at a distance from it
    World,    // stands in the world as its node does
};
DESCRIBE_ENUM(CanvasSpace, Overlay, Camera, World)

// The root of a piece of interface. One above all others scales its units to the screen, from the look's 1080 x 1920;
// one inside another canvas only has an order of its own.
class Canvas : public Element {
public:
    CanvasSpace space = CanvasSpace::Overlay;
    float planeDistance = 100;  // Camera only
    bool takesHits = true;
    glm::vec2 reference{1080, 1920};
    float matchHeight = 0.5f;  // 0 fits the width, 1 the height

    // The place among all canvases, for drawing and for hits. Higher ones are in front, whatever stands above or below
    // them in the tree. Without one, a nested canvas is drawn where it stands.
    void SetOrder(std::optional<int> value);
    std::optional<int> Order() const { return order; }

    // What the camera of this canvas sees, and where on the screen. To be told whenever it changes.
    void SetView(const glm::mat4& viewProjection, const Rect& viewport);

    // Pixels a unit.
    float Scale() const { return node.Scale().x; }
    bool IsRoot() const;
    Canvas& Root();
    Event<> resized;

    void Fit();

    DESCRIBE(Canvas, Element, space, planeDistance, takesHits, reference, matchHeight, order)

protected:
    void OnBuilt() override { Fit(); }
    void OnEnabled() override;
    void OnDisabled() override;

private:
    friend class Interface;
    std::optional<int> order;
    glm::mat4 view{1};
    Rect viewport;
    std::unique_ptr<DrawList> list;  // of a root canvas before a camera
};

// Fades its whole subtree, nested canvases included, or takes it out of reach.
class CanvasGroup : public Element, public Fading {
public:
    void SetAlpha(float value) override;
    float Alpha() const { return alpha; }
    bool interactable = true;  // off: controls below refuse, and look disabled
    bool takesHits = true;     // off: touches pass through
    bool ignoresParents = false;
    void SetInteractable(bool value);
    // On while a screen moves, waits or lies under another: touches stop here and nobody hears of them. Unlike the
    // flags above it changes no looks.
    bool locked = false;
    bool covered = false;  // lies under another screen: what moves here only to please stands still

    void Influence(Inherited& own, Inherited& below) const override;
    DESCRIBE(CanvasGroup, Element, alpha, interactable, takesHits, ignoresParents)

private:
    float alpha = 1;
};

// Takes the colour out of all pictures below, by `amount` from 0 to 1. Texts keep theirs.
class GreyOut : public Element {
public:
    GreyOut();
    void SetAmount(float value);
    float Amount() const { return amount; }
    const std::shared_ptr<Material>& Grey() const;

    void Influence(Inherited& own, Inherited& below) const override;
    DESCRIBE(GreyOut, Element, amount)

private:
    float amount = 1;
    mutable std::shared_ptr<Material> material;
};

// Nothing below is seen or touched outside of this rectangle.
class ClipMask : public Element {
public:
    ClipMask();
    Insets margin;  // inwards; negative ones let shadows show
    void Record(Painter& painter) override;
    void RecordAfter(Painter& painter) override;
    bool Lets(glm::vec2 point) const override;
    DESCRIBE(ClipMask, Element, margin)

protected:
    void OnMoved() override;

private:
    Rect Area() const;
    ClipRegion region;
};

// Keeps its node inside of what notches and bars leave free. The node's own anchors are replaced.
class SafeArea : public Element {
public:
    bool left = true, top = true, right = true, bottom = true;
    DESCRIBE(SafeArea, Element, left, top, right, bottom)

protected:
    void OnBuilt() override { Fit(); }
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void Fit();
};

// Whether controls on this node may be used, as far as the groups above say.
bool InteractableAt(const Node& node);
bool LockedAt(const Node& node);
bool CoveredAt(const Node& node);

}  // namespace engine
