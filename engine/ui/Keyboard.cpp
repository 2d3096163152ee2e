/*
 * Keeps at most one text field in focus, hands it what is typed and raises a wish to show or hide
 * the keyboard when the focus changes.
 */
#include "ui/Keyboard.h"

#include "ui/widgets/TextField.h"

namespace engine {

TextField* Keyboard::Focus() const {
    return focus.Live() ? field : nullptr;
}

void Keyboard::Type(std::string_view text) {
    if (TextField* now = Focus()) now->Type(text);
}

void Keyboard::Press(EditKey key, bool selecting) {
    if (TextField* now = Focus()) now->Press(key, selecting);
}

void Keyboard::SetFocus(TextField* next) {
    TextField* const before = Focus();
    if (before == next) return;
    // The new focus is stored before the old field hears that it lost it, so a listener may call
    // SetFocus again and the check below notices.
    focus = AnyRef(next);
    field = next;
    if (before) before->FocusChanged(false);
    if (Focus() != next) return;  // a listener moved it on
    if (next) next->FocusChanged(true);
    Wish wish{.shown = next != nullptr};
    if (next) {
        glm::vec3 corners[4];
        next->node.WorldCorners(corners);
        wish.kind = next->keyboard;
        wish.field = {corners[0], corners[2]};
    }
    wished(wish);
}

void Keyboard::Touched(const Node* node) {
    const TextField* now = Focus();
    if (now && !(node && node->IsBelow(now->node))) SetFocus(nullptr);
}

}  // namespace engine
