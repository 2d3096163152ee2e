#pragma once
#include "ReZazerove/Engine.h"
#include "ui/Element.h"

namespace ReZazerove {

// Keeps its node's width, height or both between two lengths: a bubble grows with its words, but only so far.
class RectSizeConstraint : public Element {
public:
    bool constrainWidth = false, constrainHeight = false;
    float minWidth = 0, maxWidth = 1000, minHeight = 0, maxHeight = 1000;

    // Changes one of the above and follows at once: constraint->SetValue(constraint->maxWidth, 400).
    template <class T>
    void SetValue(T& field, std::type_identity_t<T> value) {
        if (field == value) return;
        field = value;
        RefreshConstraint();
    }
    void RefreshConstraint();

    Wish WishFor(int axis) override;
    DESCRIBE(RectSizeConstraint, Element, constrainWidth, constrainHeight, minWidth, maxWidth, minHeight, maxHeight)

protected:
    void OnBuilt() override { Normalise(); }
    void OnEnabled() override { RefreshConstraint(); }
    void OnDisabled() override;
    void OnResized() override { ClampToConstraints(); }

private:
    void Normalise();
    void ClampToConstraints();
    bool IsAxisConstrained(int axis) const { return axis == 0 ? constrainWidth : constrainHeight; }
    float Clamped(int axis, float length) const;

    glm::vec2 correction{0};  // what the limits have added to the node's own size
};

}  // namespace ReZazerove
