#pragma once
#include "Golf/Directions.h"
#include "Golf/GolfManager.h"
#include "Golf/View/CamCtrl.h"
#include "MiniGames/MiniGames.road.h"

// The steps of a round, by touch. Ways are in pixels, as the game counts them.
namespace Golf::Road {
using namespace MiniGames::Road;

inline GolfManager& TheRound() {
    return *GolfManager::Instance();
}
inline Ball& TheBall() {
    return *TheRound().GetBall();
}
inline glm::vec3 BallPlace() {
    return TheBall().Body().Position();
}
template <class T>
T& The() {
    return *Application::Current().world.First<T>();
}

// The seed decides the holes of this visit.
inline void GoToLinks(Player& player, int32_t seed) {
    MiniGameSeed::DebugFixedSeed() = seed;
    MapRoad::TapHouse(player, "Golf");
    player.AwaitScene("Golf");
    player.See("action");
}

// From the middle of the screen; the finger stays down.
inline void Pull(Player& player, glm::vec2 way) {
    const glm::vec2 middle = player.Middle("GamePanel");
    player.Press(middle).Slide(middle + way, 0.2);
}
inline void Swipe(Player& player, glm::vec2 way) {
    Pull(player, way);
    player.Lift();
}

inline void LookTowards(Player& player, glm::vec3 way) {
    const float turn = std::remainder(YawOf(way) - YawOf(ForwardOf(The<CamCtrl>().node)), 360.0f);
    for (int third = 0; third < 3; ++third) Swipe(player, {turn / 0.2f / 3, 0});
    player.Run(1.5);
}

struct Shot {
    float pitch, power;
};
inline void Aim(Player& player, Shot shot) {
    player.Tap("action");
    Swipe(player, {0, -shot.pitch / 0.15f});
}
inline void DrawBack(Player& player, Shot shot) {
    player.Tap("action").Run(0.1);
    const float way = (shot.power - 5) / 0.06f;
    Pull(player, {0, std::abs(way) < 1 ? 1 : way});
}
inline void AwaitRest(Player& player) {
    player.Run(0.1);
    player.Await("the ball rests or drops", [&] { return TheRound().GameOver() || The<CamCtrl>().CanMoveCamera(); });
    player.Frame();
}
inline void Play(Player& player, Shot shot) {
    Aim(player, shot);
    DrawBack(player, shot);
    player.Lift();
    AwaitRest(player);
}

// What a caddie would say: high while it is far, along the ground when it is near.
inline Shot Advice() {
    const float distance = glm::length(Level(TheRound().HoleWorldPos() - BallPlace()));
    const bool inSand = TheBall().GetSurfaceDragPreset().drag > 1;
    if (distance > 14 || inSand) return {50, std::min(std::sqrt(distance / 0.145f), 30.0f)};
    return {0, std::sqrt((distance + 0.8f) / 0.105f)};
}

inline void HoleOut(Player& player) {
    for (int shots = 0; shots < 12 && !TheRound().GameOver(); ++shots) Play(player, Advice());
    player.See("GameOverPanel");
    player.Settle();
}

}  // namespace Golf::Road
