#pragma once
#include "MainGame/Map/ZonePanel.h"
#include "tour/Road.h"

namespace MainGame::MapRoad {

inline ZonePanel& OpenMap(Tour::Player& player) {
    if (!player.Has("ZonePanel")) player.Tap("mapTab");
    ZonePanel& map = player.See("ZonePanel").As<ZonePanel>();
    player.Settle();
    return map;
}

// How far a house stands above the middle of the screen, in heights of the screen.
inline float HeightOf(Tour::Player& player, const std::string& scene) {
    ZonePanel& map = OpenMap(player);
    return (player.Middle(map.GetButtonBySceneName(scene)->node).y / player.Middle(map.node).y - 1) / 2;
}

// Drags the map until the house is clear of the hub's bars, and taps it.
inline void TapHouse(Tour::Player& player, const std::string& scene) {
    ZonePanel& map = OpenMap(player);
    const glm::vec2 middle = player.Middle(map.node);
    for (int drags = 0; drags < 8 && std::abs(HeightOf(player, scene)) > 0.3f; ++drags) {
        const float way = glm::clamp(HeightOf(player, scene), -0.35f, 0.35f) * 2 * middle.y;
        player.Press(middle).Slide(middle - glm::vec2(0, way), 0.2).Run(0.25);
        player.Lift().Run(0.2);
    }
    player.Tap(map.GetButtonBySceneName(scene)->node);
}

}  // namespace MainGame::MapRoad
