/*
 * Turns the designers' settings into the values a round works with. A track yields its beats and
 * their times, which MusicBeatPlayer compares with the music time; a level number yields an entry
 * of the table; and a block type's shatter values are laid over the defaults from the shared
 * config. Apart from Validate, which corrects the config in place, the functions here change
 * nothing in their objects.
 */
#include "MusicSword/Rules/Tuning.h"

#include <algorithm>
#include <limits>

#include "MusicSword/Rules/Geometry.h"
#include "core/reflection/DataClass.h"

namespace MusicSword {

REGISTER_DATA(MusicSwordLevelConfigSO, MusicTrackSO)

std::vector<BeatEvent> MusicTrackSO::EffectiveBeats() const {
    // This is a copy, so that filtering leaves the track's own list whole.
    std::vector<BeatEvent> kept = UnfilteredBeats();
    if (beatScoreThreshold > 0)
        std::erase_if(kept, [this](const BeatEvent& beat) { return !PassesScore(beat.score, beatScoreThreshold); });
    return kept;
}

float MusicTrackSO::GetBeatTime(float beatIndex) const {
    // At 120 bpm with an offset of 0.5, beat 3 comes at 0.5 * 3 + 0.5 = 2 seconds.
    return bpm > 0 ? 60 / bpm * beatIndex + firstBeatOffset : std::numeric_limits<float>::max();
}

bool MusicTrackSO::PassesScore(float score, float threshold) {
    // The clamp lets beats of full strength pass even when the threshold is set above 1.
    return score >= std::clamp(threshold, 0.0f, 1.0f);
}

const MusicSwordLevelEntry* MusicSwordLevelConfigSO::GetLevelConfigByLevel(int32_t level) const {
    if (levelConfigs.empty()) return nullptr;
    // Levels count from 1, and lower numbers are taken as 1. With 5 entries, level 7 gives index 6
    // % 5 = 1, the second entry. The pointer is good only as long as the table.
    return &levelConfigs[static_cast<size_t>(std::max(level, 1) - 1) % levelConfigs.size()];
}

void MusicSwordConfigSO::Validate() {
    blockMoveDuration = std::max(blockMoveDuration, 1.0f);
    scorePerHit = std::max(scorePerHit, 1);
    totalBlockCount = std::max(totalBlockCount, 0);
}

float MusicSwordConfigSO::GetXPositionTimeOffset(float xPosition) const {
    return GetXPositionTimeOffset(xPosition, swordEllipseA, swordEllipseB, std::max(swordTrajectoryM, 0.0f));
}

// The delay grows with the arc between the top and the block's place, and is 0 in the middle. For
// a = b = 100, nothing cut away and a fall of 2 seconds, half is about 157 and the height 100, so
// at either edge it is 57 / 200 * 2, about 0.57 seconds.
float MusicSwordConfigSO::GetXPositionTimeOffset(float xPosition, float a, float b, float trajectoryM) const {
    const float right = trajectoryM * 0.5f, left = 1 - right, half = EllipticArcLength(a, b, 0.5f, left);
    if (a <= 0 || b <= 0 || left - right < 0.001f || half < 0.001f) return 0;
    const float share = EllipticArcLength(a, b, 0.5f, left - (left - right) * xPosition) / half;
    return std::max(0.0f,
                    share * (half - EllipseVerticalDist(a, b, 0.5f, left)) / (2 * std::max(a, b)) * blockMoveDuration);
}

ShatterParams ShatterParams::FromDefaults(const MusicSwordConfigSO& config) {
    return {.splitHorizontalSpeed = config.blockSplitHorizontalSpeed,
            .splitVerticalSpeed = config.blockSplitVerticalSpeed,
            .splitRecycleDelay = config.blockSplitRecycleDelay,
            .explodeForce = 300,
            .explodeRecycleDelay = 0.8f,
            .dissolveDuration = 0.5f,
            .dissolveRecycleDelay = 0.6f,
            .shrinkDuration = 0.3f,
            .shrinkRecycleDelay = 0.4f};
}

ShatterParams MusicBlockTypeSO::EffectiveShatterParams(const MusicSwordConfigSO& config) const {
    using P = ShatterParams;
    P effective = P::FromDefaults(config);
    // A new field of ShatterParams must be added to this list too, or a type's own value for it
    // has no effect.
    for (float P::* value : {&P::splitHorizontalSpeed, &P::splitVerticalSpeed, &P::splitRecycleDelay, &P::explodeForce,
                             &P::explodeRecycleDelay, &P::dissolveDuration, &P::dissolveRecycleDelay,
                             &P::shrinkDuration, &P::shrinkRecycleDelay})
        if (shatterParams.*value > 0) effective.*value = shatterParams.*value;
    return effective;
}

}  // namespace MusicSword
