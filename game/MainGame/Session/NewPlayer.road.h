#pragma once
#include "tour/Road.h"
#include "tour/Sight.h"
#include "ui/widgets/Toggle.h"

// A new player's first minutes, for roads and tests.
namespace MainGame {

inline void ReadRebirthComic(Tour::Player& player) {
    player.See("RebirthComic");
    while (player.Has("RebirthComic")) {
        if (player.Has("RebirthComic/turn")) player.TapNow("RebirthComic/turn");
        player.Run(0.5);
    }
}

// From the end of the login until he may choose freely.
inline void ReachCharacterChoice(Tour::Player& player) {
    ReadRebirthComic(player);
    player.Check(!player.See("male").As<engine::Toggle>().On(), "he is not chosen before the guide asks");
    player.See("每个角色都有自己的本事，点头像看看");
    player.Tap("hole").See("在这里选性别，进入小镇之前随时能换");
    player.Tap(Tour::MiddleOf(player["between"].node) + glm::vec2(3, 0)).Gone("GuideOverlayPanel");
    player.Check(player["female"].As<engine::Toggle>().On(), "the guide lets her say at once who she is");
}

}  // namespace MainGame
