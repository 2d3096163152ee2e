#pragma once
#include <string>
#include <vector>

#include "MiniGames/MiniGames.h"
#include "assets/AssetType.h"
#include "core/reflection/Template.h"

// What designers set for the gym's rhythm game: songs, levels, blocks.
namespace MusicSword {
using namespace MiniGames;

// ---- Songs

// The beat map of a song. The content build makes those of the gym from their scores.
struct MusicTrackSO {
    struct BeatEvent {
        float beatIndex = 0;     // beats after the first, also fractions
        float xPosition = 0.5f;  // 0 the left edge of the play area, 1 the right
        int32_t beatType = 0;    // a MusicBlockTypeSO's typeId
        float score = 1;         // its strength, 0 to 1
        DESCRIBE(BeatEvent, Record, beatIndex, xPosition, beatType, score)
    };

    std::string title;
    AssetReference<AudioClip> clipReference;
    float bpm = 120, firstBeatOffset = 0.5f;
    std::vector<BeatEvent> beats, manualBeats;  // in order of time
    bool manualOverride = false;
    float beatScoreThreshold = 0;  // weaker beats are left out

    const std::vector<BeatEvent>& UnfilteredBeats() const { return manualOverride ? manualBeats : beats; }
    std::vector<BeatEvent> EffectiveBeats() const;
    float GetBeatTime(float beatIndex) const;  // seconds into the song; without a tempo, never
    static bool PassesScore(float score, float threshold);

    DESCRIBE(MusicTrackSO, Record, title, clipReference, bpm, firstBeatOffset, beats, manualOverride, manualBeats,
             beatScoreThreshold)
};
using BeatEvent = MusicTrackSO::BeatEvent;

// ---- Levels

struct MusicSwordLevelEntry {
    int32_t level = 1;  // for its author: a level is found by its place
    AssetReference<MusicTrackSO> musicTrackReference;
    float blockMoveDuration = 2;
    int32_t scoreTarget = 10;      // 0: any score wins
    int32_t totalBlockCount = 10;  // 0: the whole song
    DESCRIBE(MusicSwordLevelEntry, Record, level, musicTrackReference, blockMoveDuration, scoreTarget, totalBlockCount)
};

struct MusicSwordLevelConfigSO {
    std::vector<MusicSwordLevelEntry> levelConfigs;
    // After its last level the table begins again. None when it is empty.
    const MusicSwordLevelEntry* GetLevelConfigByLevel(int32_t level) const;
    DESCRIBE(MusicSwordLevelConfigSO, Record, levelConfigs)
};

struct MusicSwordConfigSO {
    // A level sets these three.
    float blockMoveDuration = 2;  // seconds of a whole fall
    int32_t totalBlockCount = 0;
    float EffectiveGameDuration = 0;

    float swordEllipseA = 0, swordEllipseB = 0;  // above 0 they replace those of the scene
    float swordTrajectoryM = -1;  // only for the estimate below; the arc that is played is the SwordArc of the scene
    int32_t scorePerHit = 1;      // for types that name none
    float blockSplitHorizontalSpeed = 150, blockSplitVerticalSpeed = 80, blockSplitRecycleDelay = 0.5f;
    float swordHitEffectDuration = 0.3f;
    bool showDebugInfo = false;

    void Validate();
    // An estimate, from the arc alone, of how much later a block away from the middle meets the sword.
    float GetXPositionTimeOffset(float xPosition) const;
    float GetXPositionTimeOffset(float xPosition, float ellipseA, float ellipseB, float trajectoryM) const;

    DESCRIBE(MusicSwordConfigSO, Record, blockMoveDuration, swordEllipseA, swordEllipseB, swordTrajectoryM, scorePerHit,
             totalBlockCount, blockSplitHorizontalSpeed, blockSplitVerticalSpeed, blockSplitRecycleDelay,
             swordHitEffectDuration, showDebugInfo)
};

// ---- Blocks

enum class BlockShatterType : int32_t { Split, Explode, Dissolve, Shrink, Custom };
DESCRIBE_ENUM(BlockShatterType, Split, Explode, Dissolve, Shrink, Custom)

// Canvas units a second, and seconds. What is not above 0 takes its default.
struct ShatterParams {
    float splitHorizontalSpeed = 0, splitVerticalSpeed = 0, splitRecycleDelay = 0;
    float explodeForce = 0, explodeRecycleDelay = 0;
    float dissolveDuration = 0, dissolveRecycleDelay = 0;
    float shrinkDuration = 0, shrinkRecycleDelay = 0;

    static ShatterParams FromDefaults(const MusicSwordConfigSO& config);
    DESCRIBE(ShatterParams, Record, splitHorizontalSpeed, splitVerticalSpeed, splitRecycleDelay, explodeForce,
             explodeRecycleDelay, dissolveDuration, dissolveRecycleDelay, shrinkDuration, shrinkRecycleDelay)
};

struct MusicBlockTypeSO {
    int32_t typeId = 0;
    std::string typeName = "Default";
    TemplateRef blockTemplate;  // of a MusicBlockView
    BlockShatterType shatterType = BlockShatterType::Split;
    ShatterParams shatterParams;
    int32_t scorePerHit = 0;
    std::string hitSound;  // an effect of the scene's bank
    int32_t poolCapacity = 5, poolMaxSize = 20;

    ShatterParams EffectiveShatterParams(const MusicSwordConfigSO& config) const;
    int32_t Points(const MusicSwordConfigSO& config) const {
        return scorePerHit >= 1 ? scorePerHit : config.scorePerHit;
    }
    DESCRIBE(MusicBlockTypeSO, Record, typeId, typeName, blockTemplate, shatterType, shatterParams, scorePerHit,
             hitSound, poolCapacity, poolMaxSize)
};

}  // namespace MusicSword
