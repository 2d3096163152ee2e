#pragma once
#include <string>

namespace ReZazerove {

// A panel that can bring one of its own elements into view: guidance asks for it before it points there.
class IScrollablePanel {
public:
    virtual ~IScrollablePanel() = default;
    // `param` is the panel's own name for the element, such as an id. An empty one does nothing.
    virtual void ScrollToTarget(const std::string& param) = 0;
};

}  // namespace ReZazerove
