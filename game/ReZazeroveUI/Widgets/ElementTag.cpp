/*
 * Collects the nodes below a parent whose tag matches exactly and switches them on or off; the
 * list is complete before the first SetActive, so the walk does not run over a tree that is being
 * changed.
 */
#include "ReZazeroveUI/Widgets/ElementTag.h"

namespace ReZazerove {

std::vector<Node*> UpdateElement::FindObjectsWithTag(Node& parent, std::string_view tag) {
    std::vector<Node*> found;
    parent.EachInSubtree<ElementTag>([&](ElementTag& element) {
        if (&element.node != &parent && element.tag == tag) found.push_back(&element.node);
    });
    return found;
}

void UpdateElement::HideElementByTag(Node& parent, std::string_view tag) {
    for (Node* node : FindObjectsWithTag(parent, tag)) node->SetActive(false);
}

void UpdateElement::ShowElementByTag(Node& parent, std::string_view tag) {
    for (Node* node : FindObjectsWithTag(parent, tag)) node->SetActive(true);
}

REGISTER(ElementTag)

}  // namespace ReZazerove
