#pragma once
#include <string>

#include "ReZazerove/Guidance/RedDotModule.h"
#include "ui/widgets/Label.h"

namespace ReZazerove {

// A badge that shows the count of a red-dot path.
class RedDotComponent : public Component {
public:
    std::string nodeKey;
    Ref<Node> redDotRoot;  // shown while there is something to see
    Ref<Label> countText;
    int maxDigits = 2;  // then "99+"; 0 for no limit
    bool showWhenZero = false;

    // For cells that show one thing after another. With an empty key the badge keeps its last state.
    void SetNodeKey(const std::string& key);
    DESCRIBE(RedDotComponent, Component, nodeKey, redDotRoot, countText, maxDigits, showWhenZero)

protected:
    void OnCreated() override;
    void OnDestroyed() override;

private:
    void Show(int count);
    bool bound = false;
};

}  // namespace ReZazerove
