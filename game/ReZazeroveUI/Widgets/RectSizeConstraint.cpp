/*
 * Keeps an element's size within limits in two ways: WishFor merges and clamps what the node's
 * other elements ask for, and ClampToConstraints corrects the size that the node really has.
 * RefreshConstraint puts the limits in order before either uses them. `correction` carries the
 * last change over to the next pass, which takes it back first.
 */
#include "ReZazeroveUI/Widgets/RectSizeConstraint.h"

#include <algorithm>

#include "core/maths/Maths.h"
#include "ui/Interface.h"

namespace ReZazerove {

void RectSizeConstraint::Normalise() {
    minWidth = std::max(0.0f, minWidth);
    minHeight = std::max(0.0f, minHeight);
    // The minimum wins: 300 and 200 become 300 and 300. std::clamp is undefined when its limits
    // are the wrong way round.
    maxWidth = std::max(minWidth, maxWidth);
    maxHeight = std::max(minHeight, maxHeight);
}

float RectSizeConstraint::Clamped(int axis, float length) const {
    return axis == 0 ? std::clamp(length, minWidth, maxWidth) : std::clamp(length, minHeight, maxHeight);
}

// What the others on this node ask for, within the limits. It speaks before them all.
Wish RectSizeConstraint::WishFor(int axis) {
    Wish asked{-1, -1, -1, 2};
    int from[3] = {INT_MIN, INT_MIN, INT_MIN};
    const auto hear = [](float& kept, int& keptFrom, float value, int priority) {
        // A higher priority replaces the kept value, an equal one keeps the greater, and a
        // negative value is no wish. Preferred 80 at priority 0, then 50 and 60 at priority 1,
        // leave 60.
        if (value < 0 || priority < keptFrom) return;
        kept = priority > keptFrom ? value : std::max(kept, value);
        keptFrom = priority;
    };
    EachElement(node, [&](Element& element) {
        // Asking itself would call this method without end.
        if (&element == this) return;
        const Wish wish = element.WishFor(axis);
        hear(asked.least, from[0], wish.least, wish.priority);
        hear(asked.preferred, from[1], wish.preferred, wish.priority);
        hear(asked.grow, from[2], wish.grow, wish.priority);
    });
    if (!IsAxisConstrained(axis)) return asked;
    const float preferred = asked.preferred >= 0 ? asked.preferred : asked.least >= 0 ? asked.least : node.Size()[axis];
    return {Clamped(axis, std::max(0.0f, asked.least)), Clamped(axis, preferred), 0, 2};
}

void RectSizeConstraint::ClampToConstraints() {
    if (!Running()) return;
    // A node that spans its parent starts from its own margins again: the parent may have been wider before.
    RectLayout own = node.Layout();
    // Say a parent of 600 is limited to 400, a correction of -200. When the parent shrinks to 300,
    // taking this back gives 300 again and not 100.
    for (int axis = 0; axis < 2; ++axis)
        if (own.anchorMin[axis] != own.anchorMax[axis]) own.size[axis] -= correction[axis];
    node.SetLayout(own);

    glm::vec2 size = node.Size();
    for (int axis = 0; axis < 2; ++axis)
        if (const float within = Clamped(axis, size[axis]);
            IsAxisConstrained(axis) && !Maths::Approximately(within, size[axis]))
            size[axis] = within;
    if (size != node.Size()) node.SetSize(size);
    correction = node.Layout().size - own.size;
}

void RectSizeConstraint::RefreshConstraint() {
    Normalise();
    ClampToConstraints();
    WishChanged();
}

void RectSizeConstraint::OnDisabled() {
    ui.MarkLayout(node);
}

REGISTER(RectSizeConstraint)

}  // namespace ReZazerove
