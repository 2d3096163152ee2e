/*
 * Scales a board evenly to fit the node less its border and sizes the tray to surround it, for a
 * new board size or a resize.
 */
#include "MiniGames/Scene/BoardFrame.h"

#include <cmath>

namespace MiniGames {

void BoardFrame::Fit() {
    if (!board || size.x <= 0 || size.y <= 0) return;
    const glm::vec2 share = (node.Size() - 2 * border) / size;
    // A border too wide for the node makes a share zero or negative, and the scale falls back to
    // 1.
    const float fitting = std::min({share.x, share.y, enlarges ? INFINITY : 1}), scale = fitting > 0 ? fitting : 1;
    board->SetSize(size);
    board->SetScale({scale, scale, 1});
    if (tray) tray->SetSize(size * scale + 2 * border);
}

REGISTER(BoardFrame)

}  // namespace MiniGames
