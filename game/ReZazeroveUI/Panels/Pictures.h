#pragma once
#include "ReZazeroveUI/Panels/Panels.h"

namespace ReZazerove {

// What comes up although nobody has asked for it comes whole. Whoever shows it asks right before, since pictures leave
// the GPU when others come, and waits for so long at most:
//
//     co_await Until([] { return HasItsPictures(PanelType::TownPanel); }, LongestWaitForPictures);
//     Panels::Show(PanelType::TownPanel);
//
// A panel that is not loaded lacks nothing.
bool HasItsPictures(const Node& page);
bool HasItsPictures(const PanelName& page);
constexpr double LongestWaitForPictures = 2;  // seconds

}  // namespace ReZazerove
