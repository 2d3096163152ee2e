#include "ReZazeroveUI/Guide/GuideAnchor.h"

#include "core/Log.h"
#include "ui/Control.h"

namespace ReZazerove {

void GuideAnchor::OnEnabled() {
    if (!autoRegister) return;
    if (id.empty()) Log::Info("GuideAnchor on '{}' has empty anchorId; will not be registered.", node.Name());
    GuideAnchorRegistry::Register(*this, *this);
}

void GuideAnchor::OnDisabled() {
    GuideAnchorRegistry::Unregister(*this);
}

void GuideAnchor::SetAnchorId(const std::string& value) {
    if (!Running()) {
        id = value;
        return;
    }
    // Another anchor may have taken the id meanwhile; asking again takes it back.
    if (value == id && GuideAnchorRegistry::TryGet(id) == this) return;
    GuideAnchorRegistry::Unregister(*this);
    id = value;
    GuideAnchorRegistry::Register(*this, *this);
}

uint8_t GuideAnchor::Handles() const {
    uint8_t others = 0;
    EachElement(node, [&](const Element& element) {
        if (&element != this) others |= element.Handles();
    });
    return others & Click;
}

bool GuideAnchor::TryInvokeTarget() {
    PointerEvent tap;
    tap.hit = &node;
    bool taken = false;
    EachElement(node, [&](Element& element) {
        if (&element == this || !(element.Handles() & Click)) return;
        if (auto* control = dynamic_cast<Control*>(&element); control && !control->Interactable()) return;
        element.OnClick(tap);
        taken = true;
    });
    if (taken) OnClick(tap);
    return taken;
}

REGISTER(GuideAnchor)

}  // namespace ReZazerove
