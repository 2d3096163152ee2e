#pragma once
#include <cstdint>

// Where a member of the team goes next, and how the way there shows.
namespace MainGame::DispatchLocationCatalog {

constexpr int32_t DispatchDurationSeconds = 10800;
constexpr int32_t ProgressNodeCount = 4;
// When each node of the bar lights, and how full the bar is then.
constexpr float NodeTimeFractions[ProgressNodeCount] = {0, 1.f / 3, 2.f / 3, 1};
constexpr float NodeVisualFractions[ProgressNodeCount] = {0, 0.3f, 0.7f, 1};

// Below `candidateCount`; the same until `dispatchCount` changes.
int32_t PickNextLocationIndex(int32_t playerId, int32_t relationId, int32_t dispatchCount, int32_t candidateCount);
float CalcProgress(float elapsedSeconds, float durationSeconds);  // the bar's fill, 0 to 1
bool IsNodeLit(int32_t nodeIndex, float elapsedSeconds, float durationSeconds);

// Dispatches that were claimed on this device.
int32_t GetDispatchCount(int32_t playerId, int32_t relationId);
void IncrementDispatchCount(int32_t playerId, int32_t relationId);

}  // namespace MainGame::DispatchLocationCatalog
