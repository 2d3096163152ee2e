/*
 * Holds the level that the shared screens name, makes seeds for boards and leads back to the
 * town's map. Level and seed state live in application services, reached through Own.
 */
#include "MiniGames/MiniGames.h"

#include <algorithm>

#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "core/maths/Random.h"

namespace MiniGames {

MiniGameLevelState& MiniGameLevelState::Own() {
    return Application::Current().Service<MiniGameLevelState>();
}

void MiniGameLevelState::SetCurrentLevel(int32_t level) {
    // Clamped before it is compared and stored, so 0 or -3 counts as 1.
    if (Changes(Own().level, std::max(level, 1))) Own().changed();
}

void MiniGameLevelState::SetKnown(bool known) {
    if (Changes(Own().isKnown, known)) Own().changed();
}

MiniGameSeed& MiniGameSeed::Own() {
    return Application::Current().Service<MiniGameSeed>();
}

int32_t MiniGameSeed::Next() {
    const auto fresh = [] {
        constexpr uint64_t TicksBefore1970 = 621'355'968'000'000'000, Golden = 0x9E3779B97F4A7C15;
        const auto now = static_cast<uint64_t>(UtcNow());
        // The sequence number keeps two seeds apart that are drawn at the same UtcNow.
        const uint64_t mixed = Random::Mix(TicksBefore1970 + now * 10'000 + Own().sequence++ * Golden);
        return static_cast<int32_t>(mixed ^ mixed >> 32);
    };
    const int32_t seed = Own().fixed ? *Own().fixed : fresh();
    // A fixed seed passes through here too: 0 becomes 1, and INT32_MIN, whose negation would
    // overflow, becomes INT32_MAX.
    return seed == 0 ? 1 : seed == INT32_MIN ? INT32_MAX : seed;
}

void ReturnHome() {
    if (auto* scenes = SceneTransitionManager::Instance())
        scenes->LoadSceneAsync(
            "MainScene", SceneTransitionAnimations::Fade,
            {{"targetSubPanel", "ZonePanel"}, {"targetZoneScene", Application::Current().scenes.Active()}});
}

}  // namespace MiniGames
