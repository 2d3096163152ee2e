/*
 * Runs a rhythm game round in which a sword cuts falling blocks timed by the music. Load fetches
 * the level and BeginRound schedules its blocks, starts the song with a lead-in and enters
 * Preparing; OnUpdate turns that into Playing, moves the blocks by the music clock and checks for
 * the end. OnLateUpdate then tests cuts and afterwards misses, both feeding the shared gameState.
 * State changes go through SetState, and results are read from gameState on request.
 */
#include "MusicSword/MusicSwordManager.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "net/LostLine.h"
#include "ui/Canvas.h"

namespace MusicSword {

// ---- Coming and going

void MusicSwordManager::OnFirstFrame() {
    Changed.Add({this, &MusicSwordManager::FollowRound});
    Round::OnFirstFrame();
    Start(FetchAhead());
}

void MusicSwordManager::SetCurrentLevel(int32_t value) {
    // Levels start at 1, so 0 or a negative value becomes 1 before it is compared with the current
    // level.
    value = std::max(value, 1);
    if (!Changes(level, value)) return;
    // A round still loading or in its lead-in, even one paused there, is restarted with the new
    // level. One already playing goes on undisturbed, and the new level is only fetched for the
    // next Load.
    if (IsLoading() || (State() == GameState::Paused ? stateBeforePause : State()) == GameState::Preparing)
        return Renew();
    Start(FetchAhead());
}

// Behind the start card or the win panel: on a bad line a round would be over before its first note. Ends with its
// beginning.
Task MusicSwordManager::FetchAhead() {
    // The loader is local and dropped after each try, so the round itself loads again through
    // assetLoader. The level is read anew on each pass, so a retry follows a level change.
    for (Pauses pauses;; co_await pauses.Wait()) {
        MusicSwordAssetLoader files;
        co_await files.LoadLevel(levelConfigReference, level);
        if (files.Error().empty()) co_return;
    }
}

// ---- The start of a round

void MusicSwordManager::InitializeGame() {
    if (!First(gameInitialized)) return;
    const char* missing = blockTypes.empty() ? "blockTypes"
                          : !swordTemplate   ? "swordTemplate"
                          : !gameAreaRoot    ? "gameAreaRoot"
                                             : nullptr;
    if (missing) {
        // The flag is taken back so that the next Load checks the references again instead of
        // skipping the setup.
        gameInitialized = false;
        throw std::runtime_error(Format("[MusicSwordManager] 未配置 {0}，无法初始化", missing));
    }
    config.Validate();
    beatPlayer.SetAudioSource(audioSource ? *audioSource : node.GetOrAdd<AudioSource>());
    swordController.ConfigureTrajectory({ellipseA, ellipseB, ellipseCenterOffset, trajectoryM}, inputSensitivity);
    swordController.Initialize(config, *swordTemplate->Instantiate(*gameAreaRoot).Get<SwordView>());
    const glm::vec2 blade = swordController.Blade().Size();
    Log::Verbose("[SwordHitDetector] 初始化完成 — 剑判定框(矩形)=({:.2f}, {:.2f})", blade.x, blade.y);
}

Task MusicSwordManager::Load() {
    Log::Info("[MusicSwordManager] 开始第 {} 关", level);
    if (stage) stage->SetActive(true);
    InitializeGame();
    swordController.Reset((swordAnchor ? swordAnchor : gameAreaRoot)->WorldPosition());
    MusicSwordAssetLoader& loader = assetLoader.emplace();
    co_await NextFrame();
    co_await loader.LoadLevel(levelConfigReference, level);
    // Both the level entry and the clip are needed by BeginRound, which dereferences them
    // unchecked. Without an error text from the loader, the message falls back to an empty table
    // or pool.
    if (!loader.Level() || !loader.Clip())
        throw std::runtime_error(Format("[MusicSwordManager] 无法开始第 {0} 关：{1}", level,
                                        loader.Error().empty() ? std::string("关卡表或随机池为空") : loader.Error()));
    if (!BeginRound(*loader.Level())) throw std::runtime_error("[MusicSwordManager] 开局准备失败，音乐未开始");
}

bool MusicSwordManager::BeginRound(const MusicSwordLevelEntry& entry) {
    const auto track = assetLoader->Track();
    ScoreTarget = entry.scoreTarget;
    config.blockMoveDuration = entry.blockMoveDuration;
    config.totalBlockCount = entry.totalBlockCount;
    // The song's own length sets the round's duration, so this must precede Validate and needs a
    // loaded clip.
    config.EffectiveGameDuration = static_cast<float>(assetLoader->Clip()->Seconds());
    config.Validate();
    Log::Info("[MusicSwordManager] 第 {} 关: scoreTarget={} blockMoveDuration={} totalBlockCount={}", level,
              ScoreTarget, config.blockMoveDuration, config.totalBlockCount);
    gameState = {};
    roundElapsedBase = bonusDuration = 0;

    blockSpawner.SetGameAreaRoot(*gameAreaRoot);
    blockSpawner.InitializeBlockTypes(blockTypes, *track);
    if (AudioManager* audio = AudioManager::Instance()) audio->StopBGM();
    beatPlayer.LoadTrack(track, assetLoader->Clip());
    // The order matters: the song starts only once the schedule is ready, and BeginBeatRound then
    // reads the clock of the started song. A false return makes Load throw.
    if (!blockSpawner.PrepareBeatSchedule(*track, swordController) || !beatPlayer.PlayWithLeadIn(MusicLeadInSeconds))
        return false;
    blockSpawner.BeginBeatRound(beatPlayer.MusicTime());
    SetState(GameState::Preparing);
    return true;
}

// ---- Its states

void MusicSwordManager::SetState(GameState state) {
    gameState.currentState = state;
    // Forgetting the last sword position keeps the first hit test after a start, pause or revival
    // from sweeping across everything the sword passed in between.
    prevSwordCorners.reset();
    GameStateChanged(state);
}

bool MusicSwordManager::IsUnderWay() const {
    return State() == GameState::Playing || State() == GameState::Preparing;
}

// The song stands while the round is held, and the stage, which lies below no panel, hears of it here.
void MusicSwordManager::FollowRound() {
    if (gameAreaRoot) gameAreaRoot->Parent()->GetOrAdd<CanvasGroup>().covered = IsHeld();
    if (IsHeld() && IsUnderWay()) {
        // Remembered so that a round paused in its lead-in returns to Preparing, not to Playing.
        // Finished and idle rounds are not paused at all.
        stateBeforePause = State();
        beatPlayer.Pause();
        SetState(GameState::Paused);
    } else if (!IsHeld() && State() == GameState::Paused) {
        beatPlayer.Resume();
        SetState(stateBeforePause);
    }
}

void MusicSwordManager::StopGame() {
    beatPlayer.UnloadTrack();
    assetLoader.reset();
    blockSpawner.Clear();
    SetState(GameState::Idle);
}

void MusicSwordManager::GoOn() {
    // Tried before anything is altered, so a failed start leads to a fresh round and not to a
    // half-revived one.
    if (!beatPlayer.PlayWithLeadIn(MusicLeadInSeconds)) return Renew();
    // Time played so far becomes the base to which OnUpdate adds the music clock: after a loss at
    // 60 s, 5 s on that clock gives 65 s. Score and counts stay, since gameState is not reset.
    roundElapsedBase = gameState.elapsedTime;
    bonusDuration += static_cast<float>(reviveBonusSeconds);
    blockSpawner.ResetForRevive();
    blockSpawner.BeginBeatRound(beatPlayer.MusicTime());
    SetState(GameState::Preparing);
    FollowRound();  // a window may lie over the fail panel
    Log::Info("[MusicSwordManager] 复活 +{}s 续玩 (bonusDuration={}s)", reviveBonusSeconds, bonusDuration);
}

void MusicSwordManager::CheckGameEndConditions() {
    const float duration = RoundSeconds();
    // A duration of zero means no time limit; the round then ends only when the blocks run out.
    const bool isTimeUp = duration > 0 && gameState.elapsedTime >= duration;
    const bool isCleared = blockSpawner.IsSpawnCapReached() && blockSpawner.ActiveBlocks().empty();
    if (!isTimeUp && !isCleared) return;
    // Reaching the target exactly wins: with a target of 100, 100 is a victory and 99 a failure.
    Score() < ScoreTarget ? EndGameFailure() : EndGameVictory();
}

void MusicSwordManager::EndGameFailure() {
    EndGame(GameState::GameOver, MyEventType::GameOver, GameFailed);
    Lose(Loss::Time);
}

void MusicSwordManager::EndGameVictory() {
    EndGame(GameState::Victory, MyEventType::GameWin, GameCompleted);
    Win();
}

void MusicSwordManager::EndGame(GameState result, MyEventType news, Event<>& signal) {
    beatPlayer.Stop();
    // Set before the listeners are told, so they already see the final state.
    SetState(result);
    EventCenter::Trigger(news);
    signal();
}

// ---- A frame

void MusicSwordManager::OnUpdate() {
    // Hiding the stage makes this condition false, so the music change and the fetch happen once
    // per return to idle.
    if (CurrentPhase() == Phase::Idle && stage && stage->Active()) {
        stage->SetActive(false);
        PlaySceneMusic();
        Start(FetchAhead());
    }
    if (State() == GameState::Paused || (State() == GameState::Idle && !IsLoading())) return;
    const float seconds = FrameSeconds(Clock::Scaled);
    // Stands outside the under-way check so that shattered pieces keep moving after a victory or
    // failure.
    blockSpawner.AdvanceShatters(seconds);
    if (IsUnderWay()) {
        beatPlayer.Tick();
        if (State() == GameState::Preparing && !beatPlayer.IsPreparing()) SetState(GameState::Playing);
        swordController.ReadInput();
        blockSpawner.Advance(beatPlayer.MusicTime());
        gameState.totalBlocksSpawned = blockSpawner.BlocksSpawned();
    }
    if (State() != GameState::Playing) return;
    // Taken from the music clock rather than summed from frames, so it cannot drift from the song.
    gameState.elapsedTime = roundElapsedBase + static_cast<float>(beatPlayer.MusicTime());
    CheckGameEndConditions();
}

void MusicSwordManager::OnLateUpdate() {
    if (State() == GameState::Playing) DetectHits();
    // The state is asked again because a listener called during DetectHits may have ended the
    // round.
    if (State() == GameState::Playing) CheckMissedBlocks();
}

// Listeners may end the round, which takes the blocks away: hence the indices.
void MusicSwordManager::DetectHits() {
    const Corners sword = WorldCorners(swordController.Blade());
    // With no earlier position the sword counts as having stood still, so the sweep starts and
    // ends at the same corners.
    const Corners before = std::exchange(prevSwordCorners, sword).value_or(sword);
    const auto& blocks = blockSpawner.ActiveBlocks();
    // Runs backwards so that removing a block leaves the lower indices valid. Below 0 the unsigned
    // index wraps to a huge value and fails the test, as it does at once for an empty list.
    for (size_t index = blocks.size() - 1; index < blocks.size(); --index) {
        const auto& block = blocks[index];
        if (!block.view) continue;
        const Obb2D box = Obb2D::FromCorners(WorldCorners(block.view->node));
        // How far the block fell since its previous position: from 300 to 280 gives 20, so the
        // sweep starts its box 20 higher. Fast blocks are thus tested along their path, not just
        // where they end.
        const float drop = block.previousY - block.view->node.WorldPosition().y;
        const auto steps = SweepHit(before, sword, box, box.Center + glm::vec2(0, drop));
        if (!steps) continue;
        const int directionSign = box.Center.x > swordController.Blade().WorldPosition().x ? 1 : -1;
        Log::Verbose("[SwordHitDetector] ⚔ HIT block#{} dirSign={} steps={} drop={:.2f}", block.id, directionSign,
                     *steps, drop);
        HandleBlockHit(index, directionSign);
    }
}

void MusicSwordManager::HandleBlockHit(size_t index, int directionSign) {
    const auto& block = blockSpawner.ActiveBlocks()[index];
    // The id and the points are taken before ShatterBlock, after which the block reference must
    // not be used.
    const CollisionResult result{block.id};
    gameState.score += blockSpawner.TypeOf(block).Points(config);
    ++gameState.totalBlocksHit;
    blockSpawner.ShatterBlock(index);
    ScoreChanged(gameState.score);
    BlockHit(result);
    swordController.OnHitFeedback(directionSign);
}

// In every frame and after the cuts, so a block is cut or missed, exactly once, at any frame rate.
void MusicSwordManager::CheckMissedBlocks() {
    const auto& blocks = blockSpawner.ActiveBlocks();
    for (size_t index = blocks.size() - 1; index < blocks.size(); --index) {
        const float distance = blockSpawner.GetBlockDistanceToBottom(blocks[index]);
        // A distance of exactly 0 already counts as missed.
        if (distance > 0) continue;
        Log::Verbose("[GameRuleEngine] ❌ REMOVED (missed) block#{} distToBottom={:.1f} removed=True", blocks[index].id,
                     distance);
        blockSpawner.RemoveBlock(index);
        AddMissCount();
    }
}

// ---- Results

std::optional<GameResultData> MusicSwordGameService::GetCurrentResult() {
    if (!gameManager) return {};
    const GameStateData& state = gameManager->CurrentGameState();
    // Also stores the result in lastGameResult. Seconds are cut, not rounded, so 59.9 becomes 59,
    // and the victory flag is false while a round is still running.
    return lastGameResult = {state.score, static_cast<int32_t>(state.elapsedTime), state.totalBlocksHit,
                             state.missCount, state.currentState == GameState::Victory};
}

void MusicSwordGameService::SaveGameResult() {
    if (const auto result = GetCurrentResult())
        Log::Info("[MusicSwordGameService] 游戏结果已保存，分数: {}", result->finalScore);
}

void MusicSwordGameService::ReportGameStatistics() {
    if (const auto result = GetCurrentResult())
        Log::Info("[MusicSwordGameService] 游戏统计: 分数={}, 时间={}s, 击中={}, 漏掉={}", result->finalScore,
                  result->totalTime, result->hitBlocks, result->missedBlocks);
}

REGISTER(MusicSwordManager)

}  // namespace MusicSword
