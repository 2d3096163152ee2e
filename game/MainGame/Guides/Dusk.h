#pragma once
#include "MainGame/MainGame.h"

namespace MainGame {

// A story that was told over a page leaves its dark behind. It goes at once, unless a tutorial is about to follow: then
// it stays until that one's own dark comes, or the page would flash up between the two.
void LeaveDusk(Color dark);

}  // namespace MainGame
