#pragma once
#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/PanelType.h"

namespace MainGame {

// For what comes up although nobody has asked for it: it comes whole or not yet. What has left the GPU is fetched again
// by asking for it. A panel that is not loaded lacks nothing.
bool HasItsPictures(const Node& page);
bool HasItsPictures(PanelType page);

}  // namespace MainGame
