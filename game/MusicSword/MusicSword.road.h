/*
 * Plays the song for a driven player with one finger. In each frame CutUntil takes the coming note
 * from NextBlock and slides the finger so that the sword nears its place; Cut and CutToTheEnd only
 * say when to stop. Each of them waits for the music first. The game is looked up in the scene at
 * each call, so the player must have entered the venue.
 */
#pragma once
#include "MiniGames/MiniGames.road.h"
#include "MusicSword/MusicSwordManager.h"
#include "ui/Interface.h"

namespace MusicSword::Road {
using namespace MiniGames::Road;

inline constexpr const char* Gym = "健身房";

inline MusicSwordManager& TheGame() {
    return *Application::Current().world.Scene().InSubtree<MusicSwordManager>();
}

inline void AwaitMusic(Player& player) {
    // This holds in the lead-in too, when the state is still Preparing.
    player.Await("the song is on its way", [] { return TheGame().IsUnderWay(); });
}

// The block whose note comes next, of those that a revival did not leave over.
inline const MusicBlockSpawner::ActiveBlock* NextBlock() {
    const double now = TheGame().BeatPlayer().MusicTime();
    const MusicBlockSpawner::ActiveBlock* next = nullptr;
    for (const auto& block : TheGame().BlockSpawner().ActiveBlocks()) {
        // At 10 seconds a block due at 9.95 still counts and one due at 9.85 does not, nor does
        // one that spawns later.
        const bool isComing = block.due.hitTime > now - 0.1 && block.due.spawnTime <= now;
        if (isComing && (!next || block.due.hitTime < next->due.hitTime)) next = &block;
    }
    return next;
}

// One finger carries the sword below each block, no faster than a hand, until `enough` holds or the round ends.
inline void CutUntil(Player& player, const std::function<bool()>& enough, double arcsPerSecond = 3) {
    AwaitMusic(player);
    const SwordController& sword = TheGame().Sword();
    const glm::vec2 screen = player.Ui().Screen();
    const auto fingerAt = [&](float x) {
        // Turns the sword's place into the finger's: with a sensitivity of 1.5, x 0.65 asks for
        // 0.4 of the width. The two run in opposite directions.
        return screen * glm::vec2(0.5f + (0.5f - x) / sword.InputSensitivity(), 0.08f);
    };
    player.Press(fingerAt(sword.CurrentX()));
    while (TheGame().IsUnderWay() && !enough()) {
        // Three arcs a second at 30 frames allow 0.1 of the arc in each frame.
        const auto most = static_cast<float>(arcsPerSecond * player.frameSeconds);
        // Without a coming block the sword stays where it is.
        const float way = NextBlock() ? NextBlock()->due.targetSwordX - sword.CurrentX() : 0;
        player.Slide(fingerAt(sword.CurrentX() + std::clamp(way, -most, most)), 0);
    }
    player.Lift();
}

inline void Cut(Player& player, int32_t blocks) {
    AwaitMusic(player);
    // Counted from the hits so far, and misses do not help: after 4 hits, Cut(player, 6) stops at
    // 10.
    const int32_t goal = TheGame().CurrentGameState().totalBlocksHit + blocks;
    CutUntil(player, [goal] { return TheGame().CurrentGameState().totalBlocksHit >= goal; });
}

inline void CutToTheEnd(Player& player) {
    CutUntil(player, [] { return false; });
}

}  // namespace MusicSword::Road
