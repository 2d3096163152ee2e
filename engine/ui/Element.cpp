/*
 * Ties elements to the current application's interface, which must exist before the first one is
 * made, and queues them there for animation and layout.
 */
#include "ui/Element.h"

#include "core/Application.h"
#include "ui/Interface.h"

namespace engine {

Element::Element() : ui(Application::Current().Service<Interface>()) {
    node.ReportMoves();
}

Element::~Element() {
    ui.Forget(*this);
}

void Element::Animate() {
    // Keeps an element from being queued twice.
    if (animated) return;
    animated = true;
    ui.animated.push_back(this);
}

void Element::WishChanged() {
    if (Running() || !node.ActiveInTree()) ui.MarkLayout(node);
}

}  // namespace engine
