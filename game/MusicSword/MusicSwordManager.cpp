#include "MusicSword/MusicSwordManager.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Now.h"

namespace MusicSword {

// ---- Coming and going

void MusicSwordManager::OnFirstFrame() {
    Panels::Show(PanelType::StartPanel);
    EventCenter::Add(MyEventType::GamePause, {this, &MusicSwordManager::PauseGame});
    EventCenter::Add(MyEventType::GameResume, {this, &MusicSwordManager::ResumeGame});
    EventCenter::Add(MyEventType::GameStart, {this, &MusicSwordManager::OnGameStart});
    EventCenter::Add(RoundEvents::Revive, {this, &MusicSwordManager::Revive});
    EventCenter::Add(RoundEvents::ReturnStart, {this, &MusicSwordManager::OnReturnToStart});
}

void MusicSwordManager::OnGameStart() {
    Log::Info("[MusicSwordManager] 开始第 {} 关", currentLevel);
    Panels::Close(PanelType::StartPanel);
    Panels::Show(PanelType::GamePanel);
    StartGame();
}

void MusicSwordManager::OnReturnToStart() {
    StopGame();
    if (stage) stage->SetActive(false);
    Panels::Close(PanelType::GamePanel);
    Panels::Show(PanelType::StartPanel);
    PlaySceneMusic();
}

void MusicSwordManager::SetCurrentLevel(int32_t level) {
    level = std::max(level, 1);
    if (std::exchange(currentLevel, level) == level) return;
    const bool isPaused = State() == GameState::Paused;
    if (!isLoading && (isPaused ? stateBeforePause : State()) != GameState::Preparing) return;
    const bool pauses = pauseAfterLoading || isPaused;
    StartGame();
    pauseAfterLoading = pauses;
}

// ---- The start of a round

bool MusicSwordManager::InitializeGame() {
    if (gameInitialized) return true;
    const char* missing = blockTypes.empty() ? "blockTypes"
                          : !swordTemplate   ? "swordTemplate"
                          : !gameAreaRoot    ? "gameAreaRoot"
                                             : nullptr;
    if (missing) {
        Log::Error("[MusicSwordManager] 未配置 {}，无法初始化", missing);
        return false;
    }
    config.Validate();
    beatPlayer.SetAudioSource(audioSource ? *audioSource : node.GetOrAdd<AudioSource>());
    if (trail) beatPlayer.OnBeat.Add({this, [this](int32_t, const BeatEvent&) { trail->Flash(); }});
    swordController.ConfigureTrajectory({ellipseA, ellipseB, ellipseCenterOffset, trajectoryM}, inputSensitivity);
    swordController.Initialize(config, *swordTemplate->Instantiate(*gameAreaRoot).Get<SwordView>());
    const glm::vec2 blade = swordController.Blade().Size();
    Log::Verbose("[SwordHitDetector] 初始化完成 — 剑判定框(矩形)=({:.2f}, {:.2f})", blade.x, blade.y);
    return gameInitialized = true;
}

void MusicSwordManager::StartGame() {
    if (stage) stage->SetActive(true);
    if (!InitializeGame()) return GiveUp();
    StopGame();
    swordController.Reset((swordAnchor ? swordAnchor : gameAreaRoot)->WorldPosition());
    isLoading = true;
    loading = Start(LoadLevel());
}

Task MusicSwordManager::LoadLevel() {
    MusicSwordAssetLoader& loader = assetLoader.emplace();
    co_await NextFrame();
    co_await loader.LoadConfig(levelConfigReference);
    const auto table = loader.LevelConfig();
    const MusicSwordLevelEntry* entry = table ? table->GetLevelConfigByLevel(currentLevel) : nullptr;
    if (entry) co_await loader.LoadTrack(entry->musicTrackReference);
    if (loader.Track()) co_await loader.LoadMusic(loader.Track());

    isLoading = false;
    if (!entry || !loader.Clip()) {
        Log::Error("[MusicSwordManager] 无法开始第 {} 关：{}", currentLevel,
                   loader.Error().empty() ? std::string("关卡表或随机池为空") : loader.Error());
        GiveUp();
    } else if (!BeginRound(*entry)) {
        Log::Error("[MusicSwordManager] 开局准备失败，音乐未开始");
        GiveUp();
    }
}

bool MusicSwordManager::BeginRound(const MusicSwordLevelEntry& entry) {
    const auto track = assetLoader->Track();
    ScoreTarget = entry.scoreTarget;
    config.blockMoveDuration = entry.blockMoveDuration;
    config.totalBlockCount = entry.totalBlockCount;
    config.EffectiveGameDuration = static_cast<float>(assetLoader->Clip()->Seconds());
    config.Validate();
    Log::Info("[MusicSwordManager] 第 {} 关: scoreTarget={} blockMoveDuration={} totalBlockCount={}", currentLevel,
              ScoreTarget, config.blockMoveDuration, config.totalBlockCount);
    gameState = {};
    roundElapsedBase = bonusDuration = 0;

    blockSpawner.SetGameAreaRoot(*gameAreaRoot);
    blockSpawner.InitializeBlockTypes(blockTypes, *track);
    if (AudioManager* audio = AudioManager::Instance()) audio->StopBGM();
    beatPlayer.LoadTrack(track, assetLoader->Clip());
    if (!blockSpawner.PrepareBeatSchedule(*track, swordController) || !beatPlayer.PlayWithLeadIn(MusicLeadInSeconds))
        return false;
    blockSpawner.BeginBeatRound(beatPlayer.MusicTime());
    SetState(GameState::Preparing);
    if (std::exchange(pauseAfterLoading, false)) PauseGame();
    return true;
}

// The match stays open, so the next try costs nothing.
void MusicSwordManager::GiveUp() {
    Toast("歌曲没能准备好，请再试一次");
    Panels::Close("PausePanel");
    OnReturnToStart();
}

// ---- Its states

void MusicSwordManager::SetState(GameState state) {
    gameState.currentState = state;
    prevSwordCorners.reset();
    GameStateChanged(state);
}

bool MusicSwordManager::IsUnderWay() const {
    return State() == GameState::Playing || State() == GameState::Preparing;
}

void MusicSwordManager::PauseGame() {
    if (isLoading) pauseAfterLoading = true;
    if (!IsUnderWay()) return;
    stateBeforePause = State();
    beatPlayer.Pause();
    SetState(GameState::Paused);
}

void MusicSwordManager::ResumeGame() {
    pauseAfterLoading = false;
    if (State() != GameState::Paused) return;
    beatPlayer.Resume();
    SetState(stateBeforePause);
}

void MusicSwordManager::StopGame() {
    loading.Stop();
    isLoading = pauseAfterLoading = false;
    beatPlayer.UnloadTrack();
    assetLoader.reset();
    blockSpawner.Clear();
    SetState(GameState::Idle);
}

void MusicSwordManager::Revive() {
    if (State() != GameState::GameOver || !beatPlayer.PlayWithLeadIn(MusicLeadInSeconds)) return;
    roundElapsedBase = gameState.elapsedTime;
    bonusDuration += static_cast<float>(reviveBonusSeconds);
    blockSpawner.ResetForRevive();
    blockSpawner.BeginBeatRound(beatPlayer.MusicTime());
    SetState(GameState::Preparing);
    Panels::Close("FailPanel");
    Log::Info("[MusicSwordManager] 复活 +{}s 续玩 (bonusDuration={}s)", reviveBonusSeconds, bonusDuration);
}

void MusicSwordManager::CheckGameEndConditions() {
    const float duration = config.EffectiveGameDuration + bonusDuration;
    const bool isTimeUp = duration > 0 && gameState.elapsedTime >= duration;
    const bool isCleared = blockSpawner.IsSpawnCapReached() && blockSpawner.ActiveBlocks().empty();
    if (!isTimeUp && !isCleared) return;
    Score() < ScoreTarget ? EndGameFailure() : EndGameVictory();
}

void MusicSwordManager::EndGame(GameState result, MyEventType news, Event<>& signal) {
    beatPlayer.Stop();
    SetState(result);
    EventCenter::Trigger(news);
    signal();
}

// ---- A frame

void MusicSwordManager::OnUpdate() {
    if (State() == GameState::Paused || (State() == GameState::Idle && !isLoading)) return;
    const float seconds = FrameSeconds(Clock::Scaled);
    blockSpawner.AdvanceShatters(seconds);
    if (IsUnderWay()) {
        beatPlayer.Tick();
        if (State() == GameState::Preparing && !beatPlayer.IsPreparing()) SetState(GameState::Playing);
        swordController.ReadInput();
        blockSpawner.Advance(beatPlayer.MusicTime());
        gameState.totalBlocksSpawned = blockSpawner.BlocksSpawned();
    }
    if (trail) trail->Follow(swordController, seconds);
    if (State() != GameState::Playing) return;
    gameState.elapsedTime = roundElapsedBase + static_cast<float>(beatPlayer.MusicTime());
    CheckGameEndConditions();
}

void MusicSwordManager::OnLateUpdate() {
    if (State() == GameState::Playing) DetectHits();
    if (State() == GameState::Playing) CheckMissedBlocks();
}

// Listeners may end the round, which takes the blocks away: hence the indices.
void MusicSwordManager::DetectHits() {
    const Corners sword = WorldCorners(swordController.Blade());
    const Corners before = std::exchange(prevSwordCorners, sword).value_or(sword);
    const auto& blocks = blockSpawner.ActiveBlocks();
    for (size_t index = blocks.size() - 1; index < blocks.size(); --index) {
        const auto& block = blocks[index];
        if (!block.view) continue;
        const Obb2D box = Obb2D::FromCorners(WorldCorners(block.view->node));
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
    const CollisionResult result{block.id, block.view->node.WorldPosition(), block.due.hitTime};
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
