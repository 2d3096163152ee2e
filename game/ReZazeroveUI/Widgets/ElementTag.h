#pragma once
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Node.h"

namespace ReZazerove {

// A word that nodes can be found by: <Image name="hint" ElementTag.tag="newcomer"/>.
class ElementTag : public Component {
public:
    std::string tag;
    DESCRIBE(ElementTag, Component, tag)
};

struct UpdateElement {
    // Below the node, not the node itself; depth first, hidden ones included.
    static std::vector<Node*> FindObjectsWithTag(Node& parent, std::string_view tag);
    static void HideElementByTag(Node& parent, std::string_view tag);
    static void ShowElementByTag(Node& parent, std::string_view tag);
};

}  // namespace ReZazerove
