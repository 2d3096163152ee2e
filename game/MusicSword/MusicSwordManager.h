#pragma once
#include "MiniGames/Scene/Round.h"
#include "MusicSword/Song.h"
#include "MusicSword/View/Blocks.h"

namespace MusicSword {

// Preparing is the second before the music, in which the first blocks fall already.
enum class GameState : int32_t { Idle, Playing, Paused, GameOver, Victory, Preparing };
DESCRIBE_ENUM(GameState, Idle, Playing, Paused, GameOver, Victory, Preparing)

struct GameStateData {
    GameState currentState = GameState::Idle;
    int32_t score = 0, missCount = 0;
    float elapsedTime = 0;  // seconds of music, over all revivals
    int32_t totalBlocksSpawned = 0, totalBlocksHit = 0;
};

struct CollisionResult {
    int32_t blockId = 0;
};

// The rounds of the gym: blocks fall on the notes of a song, and the sword cuts them for points. Misses are only
// counted; when the song is over, the level's target decides. The song is the clock.
//
// It moves its companions itself, so their order within a frame is fixed: music, sword, blocks, the round's end; and
// after all other updates the cuts, then the misses.
class MusicSwordManager : public Round {
public:
    static constexpr double MusicLeadInSeconds = 1;

    // For the next round; one that has not sounded yet begins again with it.
    void SetCurrentLevel(int32_t value) override;
    void StartGame() { Begin(); }
    void PauseGame() { Pause(); }
    void ResumeGame() { Resume(); }
    void StopGame();                              // without a result
    void Revive() { Round::Revive(Loss::Time); }  // the song begins again, and the round lasts a little longer

    bool IsLoading() const { return CurrentPhase() == Phase::Loading; }
    bool IsUnderWay() const;  // in its lead-in or its song, and not paused
    const GameStateData& CurrentGameState() const { return gameState; }
    GameState State() const { return gameState.currentState; }
    int32_t Score() const { return gameState.score; }
    int32_t MissCount() const { return gameState.missCount; }
    int32_t ScoreTarget = 0;  // 0: any score wins

    const MusicSwordConfigSO& Config() const { return config; }
    float RoundSeconds() const {
        return config.EffectiveGameDuration + bonusDuration;
    }  // the song, and more once revived
    int32_t ReviveSeconds() const { return reviveBonusSeconds; }
    std::shared_ptr<const MusicTrackSO> Track() const { return assetLoader ? assetLoader->Track() : nullptr; }
    const MusicBeatPlayer& BeatPlayer() const { return beatPlayer; }
    const MusicBlockSpawner& BlockSpawner() const { return blockSpawner; }
    MusicBlockSpawner& BlockSpawner() { return blockSpawner; }
    const SwordController& Sword() const { return swordController; }

    Event<GameState> GameStateChanged;
    Event<int32_t> ScoreChanged, MissCountChanged;
    Event<const CollisionResult&> BlockHit;
    Event<> GameCompleted, GameFailed;

    DESCRIBE(MusicSwordManager, Round, config, swordTemplate, stage, swordAnchor, gameAreaRoot, blockTypes,
             levelConfigReference, level, audioSource, reviveBonusSeconds, ellipseA, ellipseB, ellipseCenterOffset,
             trajectoryM, inputSensitivity)

protected:
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDestroyed() override { StopGame(); }
    Task Load() override;
    void Clear() override { StopGame(); }
    void GoOn() override;

private:
    Task FetchAhead();
    void InitializeGame();
    bool BeginRound(const MusicSwordLevelEntry& entry);
    void FollowRound();
    void SetState(GameState state);

    void DetectHits();
    void HandleBlockHit(size_t index, int directionSign);
    void CheckMissedBlocks();
    void AddMissCount() { MissCountChanged(++gameState.missCount); }
    void CheckGameEndConditions();
    void EndGameFailure();
    void EndGameVictory();
    void EndGame(GameState result, MyEventType news, Event<>& signal);

    MusicSwordConfigSO config;
    TemplateRef swordTemplate;
    Ref<Node> stage;  // shown from a round's start until he is back at the start panel
    Ref<Node> swordAnchor, gameAreaRoot;
    std::vector<MusicBlockTypeSO> blockTypes;
    AssetReference<MusicSwordLevelConfigSO> levelConfigReference;
    Ref<AudioSource> audioSource;  // none: one of its own node
    int32_t reviveBonusSeconds = 30;
    float ellipseA = 200, ellipseB = 100, trajectoryM = 0, inputSensitivity = 1.5f;
    glm::vec2 ellipseCenterOffset{0, -100};

    GameStateData gameState;
    MusicBeatPlayer beatPlayer;
    MusicBlockSpawner blockSpawner{config};
    SwordController swordController;
    std::optional<Corners> prevSwordCorners;  // none after any break in the play, so that no sweep spans one
    std::optional<MusicSwordAssetLoader> assetLoader;
    GameState stateBeforePause = GameState::Idle;
    float roundElapsedBase = 0, bonusDuration = 0;
    bool gameInitialized = false;
};

struct GameResultData {
    int32_t finalScore = 0, totalTime = 0, hitBlocks = 0, missedBlocks = 0;
    bool isVictory = false;
};

// A round's figures, for the log.
class MusicSwordGameService {
public:
    explicit MusicSwordGameService(Ref<MusicSwordManager> manager) : gameManager(std::move(manager)) {}
    const std::optional<GameResultData>& GetLastGameResult() const { return lastGameResult; }
    std::optional<GameResultData> GetCurrentResult();
    void SaveGameResult();
    void ReportGameStatistics();

private:
    Ref<MusicSwordManager> gameManager;
    std::optional<GameResultData> lastGameResult;
};

}  // namespace MusicSword
