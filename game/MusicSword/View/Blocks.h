#pragma once
#include <map>

#include "MusicSword/View/Sword.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "ui/Canvas.h"

namespace MusicSword {

// One block: whole while it falls, and then one of four ways to break. Its rectangle is what the sword has to meet.
class MusicBlockView : public Element, public IMyPoolObject {
public:
    void Reset() override;
    void ApplyType(const MusicBlockTypeSO& type, const MusicSwordConfigSO& config);
    void SetSplitParams(float horizontalSpeed, float verticalSpeed, float recycleDelay);  // until the next type

    void PlayShatterAnimation();
    bool Shatter(float seconds);  // moves it on; false once it is over
    float GetMaxRecycleDelay() const;

    DESCRIBE(MusicBlockView, Element, body, rootNode, leftHalf, rightHalf, explodeFragments)

private:
    void ShowPieces(std::optional<BlockShatterType> of);  // none: the whole block

    Ref<CanvasGroup> body;  // above all pieces
    Ref<Node> rootNode, leftHalf, rightHalf;
    Ref<Node> explodeFragments;  // its children
    BlockShatterType shatterType = BlockShatterType::Split;
    ShatterParams shatterParams;
    std::string hitSound;
    float shatterTimer = 0;
    std::vector<glm::vec2> explodeVelocities;
};

// Makes blocks of a song's beats, and lets each fall so that it first touches the sword on its note. The tip is lower
// at the sides than in the middle, so every beat has its own time of departure. Lengths are those of the world.
class MusicBlockSpawner {
public:
    struct ScheduledBeat {
        BeatEvent beat;
        size_t sourceIndex;        // among the track's effective beats
        float spawnTime, hitTime;  // music time
        float positionX, targetSwordX;
    };
    struct ActiveBlock {
        int32_t id;
        ScheduledBeat due;
        double spawnTime;  // motion time
        Ref<MusicBlockView> view;
        float previousY = 0;  // before this frame's move
        bool carriedFromPreviousRound = false;
    };

    // `config` is the round's and outlives the spawner.
    explicit MusicBlockSpawner(const MusicSwordConfigSO& config) : config(config) {}

    // ---- Before a round, in this order
    void SetGameAreaRoot(Node& area);
    void InitializeBlockTypes(const std::vector<MusicBlockTypeSO>& allTypes, const MusicTrackSO& track);
    bool PrepareBeatSchedule(const MusicTrackSO& track, const SwordController& sword);
    void ResetForRevive();  // back to the first beat; blocks that are still there wait until the music sounds
    void BeginBeatRound(double musicTime);

    // ---- During it
    void Advance(double musicTime);
    // One that belongs to no beat, from now on and anywhere along the top. It counts like the others.
    void SpawnBlock(int32_t beatType);
    void AdvanceShatters(float seconds);
    const std::vector<ActiveBlock>& ActiveBlocks() const { return activeBlocks; }  // in the order in which they came
    float GetBlockDistanceToBottom(const ActiveBlock& block) const;
    const MusicBlockTypeSO& TypeOf(const ActiveBlock& block) const { return kinds.at(block.due.beat.beatType).type; }
    void ShatterBlock(size_t index);
    void RemoveBlock(size_t index);

    const std::vector<ScheduledBeat>& Schedule() const { return beatSchedule; }
    int32_t BlocksSpawned() const { return nextBlockId; }
    bool IsSpawnCapReached() const;
    float BlockFallSpeed() const { return (worldTopY - fallBottomY) / config.blockMoveDuration; }

    void Clear();  // no block is left, whether it falls, breaks or waits in its pool

private:
    struct BlockKind {
        MusicBlockTypeSO type;
        MyObjectPool<MusicBlockView> pool;
        Obb2D box;  // around its position
    };

    void AddKind(int32_t typeId, const MusicBlockTypeSO& type);
    std::optional<ScheduledBeat> ScheduleBeat(const MusicTrackSO& track, const BeatEvent& beat, size_t index,
                                              const SwordController& sword) const;
    void SpawnBlock(const ScheduledBeat& due);
    void UpdateBlockPositions();
    void Place(ActiveBlock& block) const;
    void ReleaseBlock(const ActiveBlock& block);

    const MusicSwordConfigSO& config;
    Ref<Node> gameAreaRoot;
    float worldLeftX = 0, worldRightX = 0, worldTopY = 0, worldBottomY = 0, fallBottomY = 0;
    std::map<int32_t, BlockKind> kinds;  // by type id
    std::vector<ScheduledBeat> beatSchedule;
    std::vector<ActiveBlock> activeBlocks, shattering;
    size_t nextBeatSpawnIndex = 0;
    int32_t nextBlockId = 0, blocksSpawnedSinceReset = 0;
    // Motion time runs with the music, but never backwards: not when a revival begins the song again, either.
    double motionTime = 0, lastSongTime = 0, songOriginTime = 0;
};

}  // namespace MusicSword
