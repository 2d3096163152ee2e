#pragma once
#include <algorithm>

#include "ui/Element.h"

namespace MiniGames {
using namespace engine;

// Keeps a board of any size inside its own rectangle, also when that gets another one in mid-round.
class BoardFrame : public Element {
public:
    void SetBoardSize(glm::vec2 value) {
        size = value;
        Fit();
    }
    bool HasTray() const { return static_cast<bool>(tray); }

    DESCRIBE(BoardFrame, Element, board, tray, border, enlarges)

protected:
    void OnResized() override { Fit(); }

    Ref<Node> board, tray;  // the tray lies under the board, and may be missing
    float border = 0;       // by which the tray is seen around the board
    bool enlarges = false;  // a small board, too, fills the room

private:
    void Fit();
    glm::vec2 size{0};
};

}  // namespace MiniGames
