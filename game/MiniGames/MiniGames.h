#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazerove/EventCenter.h"

// What all mini-games share. It knows none of them; README.md says how one is added.
namespace MiniGames {
using namespace MainGame;

// A round's events on the EventCenter, beside GameStart, GameWin, GameOver, GamePause and GameResume of MyEventType.
namespace RoundEvents {
inline constexpr const char* FailConfirm = "MiniGameFailConfirm";  // he accepts the loss, or leaves: it has failed
inline constexpr const char* ReturnStart = "MiniGameReturnStart";  // end the round and show "StartPanel"
inline constexpr const char* Revive = "MiniGameRevive";            // go on with more time, and close "FailPanel"
inline constexpr const char* ReviveLife = "MiniGameReviveLife";    // go on with all lives, and close "FailPanel2"
}  // namespace RoundEvents

// The level that the shared screens name.
class MiniGameLevelState {
public:
    static int32_t CurrentLevel() { return Own().level; }
    static void SetCurrentLevel(int32_t level);      // at least 1
    static bool IsKnown() { return Own().isKnown; }  // false while the server has yet to tell it: nobody names a level
    static void SetKnown(bool known);
    static Event<>& CurrentLevelChanged() { return Own().changed; }  // or whether it is known

private:
    static MiniGameLevelState& Own();
    int32_t level = 1;
    bool isKnown = true;
    Event<> changed;
};

// Seeds for boards: never 0, and never the one number that has no negative.
class MiniGameSeed {
public:
    static int32_t Next();
    static std::optional<int32_t>& DebugFixedSeed() { return Own().fixed; }

private:
    static MiniGameSeed& Own();
    uint64_t sequence = 0;
    std::optional<int32_t> fixed;
};

// On the signal bus, from a game's panel to its manager.
struct MiniGameItemUsedSignal {
    std::string ItemKey;
};

// To the town's map, at the venue that is left. It reports nothing about the round.
void ReturnHome();

}  // namespace MiniGames
