/*
 * Suspends the caller until CacheUpdated is raised or the limit passes; without a positive limit
 * it returns at once.
 */
#include "MainGame/Core/DataCache.h"

namespace MainGame {

Task DataCache::AwaitChange(double limitSeconds) {
    Object listener;
    bool hasChanged = false;
    CacheUpdated.Add({&listener, [&] { hasChanged = true; }});
    if (limitSeconds > 0) co_await Until([&] { return hasChanged; }, limitSeconds);
}

}  // namespace MainGame
