/*
 * Chooses a member's city from a hash of the two ids and a dispatch count, and turns elapsed time
 * into the fill and lit nodes of the progress bar. The count lives in local storage under a key
 * for each pair of player and member; raising it is what lets the choice change.
 */
#include "MainGame/Team/DispatchLocationCatalog.h"

#include <algorithm>

#include "ReZazerove/Storage/LocalStorage.h"
#include "core/formats/Format.h"

namespace MainGame::DispatchLocationCatalog {
using namespace ReZazerove;

int32_t PickNextLocationIndex(int32_t playerId, int32_t relationId, int32_t dispatchCount, int32_t candidateCount) {
    // Also keeps the modulo below from dividing by zero. With no candidates the 0 is not a valid
    // index, so the caller must check it.
    if (candidateCount < 2) return 0;
    // Unsigned, so that the products wrap around harmlessly and the remainder is never negative.
    uint32_t hash = static_cast<uint32_t>(playerId) * 0x9E3779B1u ^ static_cast<uint32_t>(relationId) * 0x85EBCA77u ^
                    static_cast<uint32_t>(dispatchCount) * 0x9E37u;
    hash = (hash ^ hash >> 16) * 0x4BF19F61u;
    hash ^= hash >> 13;
    return static_cast<int32_t>(hash % static_cast<uint32_t>(candidateCount));
}

float CalcProgress(float elapsedSeconds, float durationSeconds) {
    if (durationSeconds <= 0) return 1;
    const float time = std::clamp(elapsedSeconds / durationSeconds, 0.f, 1.f);
    for (int32_t node = 0; node + 1 < ProgressNodeCount; ++node) {
        if (time > NodeTimeFractions[node + 1]) continue;
        // For 1800 of 10800 seconds, time is 1/6, halfway through the first stretch, so the fill
        // is half of 0.3, or 0.15.
        const float share = (time - NodeTimeFractions[node]) / (NodeTimeFractions[node + 1] - NodeTimeFractions[node]);
        return NodeVisualFractions[node] + share * (NodeVisualFractions[node + 1] - NodeVisualFractions[node]);
    }
    return 1;
}

bool IsNodeLit(int32_t nodeIndex, float elapsedSeconds, float durationSeconds) {
    if (nodeIndex < 0 || nodeIndex >= ProgressNodeCount) return false;
    // A negative elapsed time lights nothing, not even node 0, which needs 0 or more.
    return durationSeconds <= 0 || elapsedSeconds >= NodeTimeFractions[nodeIndex] * durationSeconds;
}

// ---- The counter

static std::string CountKey(int32_t playerId, int32_t relationId) {
    return Format("dispatch.new.count.{0}.{1}", playerId, relationId);
}

int32_t GetDispatchCount(int32_t playerId, int32_t relationId) {
    if (playerId < 1 || relationId < 1) return 0;
    return ILocalStorage::Current().GetInt(CountKey(playerId, relationId));
}

void IncrementDispatchCount(int32_t playerId, int32_t relationId) {
    if (playerId < 1 || relationId < 1) return;
    ILocalStorage::Current().SetInt(CountKey(playerId, relationId), GetDispatchCount(playerId, relationId) + 1);
}

}  // namespace MainGame::DispatchLocationCatalog
