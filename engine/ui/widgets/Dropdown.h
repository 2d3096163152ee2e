#pragma once
#include <string>
#include <vector>

#include "ui/widgets/Control.h"

namespace engine {

// Shows one of its options; a tap opens the list of all. Options are shown as they are, not as keys.
class Dropdown : public Control {
public:
    // A screen: a canvas with a button "veil" and a node "sheet", in which a List of buttons stands.
    std::string list;

    void SetOptions(std::vector<std::string> value, int chosen = 0);  // tells nobody
    int Chosen() const { return row; }
    Event<int> changed;

    void OnClick(PointerEvent&) override;
    DESCRIBE(Dropdown, Control, list)

protected:
    void OnDisabled() override;

private:
    void Show(int index);
    void Choose(int index);
    void Close();

    std::vector<std::string> options;
    int row = 0;
    Ref<Node> open;
};

}  // namespace engine
