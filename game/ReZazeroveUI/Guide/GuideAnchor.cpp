#include "ReZazeroveUI/Guide/GuideAnchor.h"

#include "core/Log.h"
#include "ui/widgets/Control.h"

namespace ReZazerove {

void GuideAnchor::OnEnabled() {
    if (autoRegister) ManualRegister(id);
}

void GuideAnchor::ManualRegister(const std::string& value) {
    if (value.empty()) return Log::Info("GuideAnchor on '{}' has empty anchorId; will not be registered.", node.Name());
    SetAnchorId(value);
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

void GuideAnchor::OnClickSeen(PointerEvent&) {
    if (const auto* control = node.InAncestors<Control>(); !control || control->Interactable()) NotifyClicked();
}

bool GuideAnchor::TryInvokeTarget() {
    std::vector<Element*> takers;
    EachElement(node, [&](Element& element) {
        const auto* control = dynamic_cast<Control*>(&element);
        if ((element.Handles() & Click) && (!control || control->Interactable())) takers.push_back(&element);
    });
    if (takers.empty()) return false;
    NotifyClicked();
    PointerEvent tap{.hit = &node};
    for (Element* taker : takers) taker->OnClick(tap);
    return true;
}

REGISTER(GuideAnchor)

}  // namespace ReZazerove
