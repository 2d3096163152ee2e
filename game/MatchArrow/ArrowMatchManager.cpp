#include "MatchArrow/ArrowMatchManager.h"

#include "MiniGames/Items/Items.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/formats/Format.h"

namespace MatchArrow {

namespace {
// False when it was not running.
bool Cancel(TimerTaskHandle& timer) {
    const TimerTaskHandle old = std::exchange(timer, {});
    TimerTaskManager::Cancel(old);
    return old.IsValid();
}
}  // namespace

void ArrowMatchManager::OnCreated() {
    gameService.MoveResolved.Add({this, &ArrowMatchManager::OnMoveResolved});
    gameService.BoardChanged.Add({this, [this](const BoardRef& board) {
                                      BoardChanged(board, std::exchange(nextBoardChangeStartsMatch, false));
                                  }});
    gameService.GameCompleted.Add({this, &ArrowMatchManager::ForceWin});
    clock.onTick = {this, &ArrowMatchManager::SetRemainingTime};
    clock.onTimeUp = {this, &ArrowMatchManager::OnTimeUp};
    clock.timeMode = TimerTaskTimeMode::Unscaled;
    ResolveStartOptions();
    ResetRuntimeState();
}

void ArrowMatchManager::OnFirstFrame() {
    Panels::Show(PanelType::StartPanel);
    if (effectiveStartOptions.AutoStart) StartMatch();
    EventCenter::Add(MyEventType::GameStart, {this, &ArrowMatchManager::RestartMatch});
    EventCenter::Add(RoundEvents::Revive, {this, &ArrowMatchManager::ReviveByTime});
    EventCenter::Add(RoundEvents::ReviveLife, {this, &ArrowMatchManager::ReviveByLife});
    EventCenter::Add(RoundEvents::ReturnStart, {this, &ArrowMatchManager::ReturnToStart});
    SignalBus::Subscribe<MiniGameItemUsedSignal>(
        {this, [this](const MiniGameItemUsedSignal& signal) { OnItemUsedByKey(signal.ItemKey); }});
}

ArrowMatchGameProgress ArrowMatchManager::CurrentGameProgress() const {
    return {.CurrentLife = currentLife,
            .MaxLife = effectiveStartOptions.InitialLife,
            .RemainingTimeSeconds = remainingGameDurationSeconds,
            .TotalTimeSeconds = std::max(1.0f, effectiveStartOptions.InitialGameDurationSeconds),
            .IsPaused = IsPaused(),
            .IsFailed = phase == Phase::Failed,
            .IsCompleted = phase == Phase::Completed};
}

std::string ArrowMatchManager::CurrentStatusMessage() const {
    return statusMessage.empty() ? GetText("点击线条尝试离场") : statusMessage;
}

void ArrowMatchManager::SetStatus(std::string message) {
    statusMessage = std::move(message);
    StatusMessageChanged(CurrentStatusMessage());
}

// ---- The start

void ArrowMatchManager::ResolveStartOptions() {
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    const PanelData given = scenes ? scenes->GetSceneParam(ArrowMatchSceneParamKeys::ArrowMatchParam) : PanelData();
    const auto* param = given.As<ArrowMatchParam>();
    if (given && !param)
        Log::Warning("MatchArrow.Manager: 场景参数 'ArrowMatchParam' 类型无效，实际={}，将使用 fallback 配置",
                     given.TypeName());
    effectiveStartOptions = ArrowMatchStartOptions::Resolve(param ? *param : ArrowMatchParam(), fallbackStartConfig);
}

void ArrowMatchManager::ApplyLevelConfig() {
    const auto levels = levelConfig.Get();
    const ArrowMatchDifficultySO* difficulty = levels ? levels->GetDifficultyByLevel(currentLevel) : nullptr;
    if (!difficulty) return;
    effectiveStartOptions.BoardConfig = difficulty->boardConfig;
    effectiveStartOptions.InitialLife = difficulty->initialLife;
    effectiveStartOptions.InitialGameDurationSeconds = difficulty->initialGameDurationSeconds;
    Log::Info("MatchArrow.Manager: ApplyLevelConfig level={}, board={}x{}, life={}, time={}s", currentLevel,
              difficulty->boardConfig.width, difficulty->boardConfig.height, difficulty->initialLife,
              difficulty->initialGameDurationSeconds);
}

void ArrowMatchManager::ResetRuntimeState() {
    Cancel(winPresentationFallbackHandle);
    clock.Release(RoundClock::Pause);
    OnHealthChanged(currentLife = effectiveStartOptions.InitialLife);  // fewer than before are no loss
    SetRemainingTime(CurrentGameProgress().TotalTimeSeconds);
}

void ArrowMatchManager::StartMatch() {
    UseItemPanel::ResetRoundState();
    EndPlay(Phase::Opening);
    gameService.DropBoard();
    ApplyLevelConfig();
    ResetRuntimeState();
    SetStatus(GetText("等待开局线条动画结束"));
    const ArrowBoardConfig& config = effectiveStartOptions.BoardConfig;
    Log::Info("MatchArrow.Manager: StartMatch，config={}x{}, seed={}, autoStart={}", config.width, config.height,
              config.seed, effectiveStartOptions.AutoStart);
    building = Start(BuildBoard());
}

Task ArrowMatchManager::BuildBoard() {
    const auto generate = [config = effectiveStartOptions.BoardConfig] {
        return ArrowBoardGenerator::Generate(config);
    };
    try {
        GeneratedBoard generated = co_await Application::Current().Service<WorkerPool>().Compute(generate);
        nextBoardChangeStartsMatch = true;
        gameService.StartNewGame(std::move(generated));
        NotifyProgress();
    } catch (const std::runtime_error& error) {
        AbandonMatch(error.what());
    }
}

void ArrowMatchManager::AbandonMatch(const std::string& error) {
    Log::Error("MatchArrow.Manager: StartMatch 失败: {}", error);
    SetStatus(error);
    Toast("这一局没能摆好，请再试一次");
    EventCenter::Trigger(RoundEvents::FailConfirm);
    ReturnToStart();
}

void ArrowMatchManager::ReturnToStart() {
    EndPlay(Phase::Idle);
    gameService.DropBoard();
    Panels::Close(PanelType::GamePanel);
    Panels::Show(PanelType::StartPanel);
}

void ArrowMatchManager::NotifyOpeningPresentationCompleted() {
    if (phase != Phase::Opening || !CurrentBoard()) return;
    phase = Phase::Playing;
    SetStatus({});
    StartCountdown();
    Log::Info("MatchArrow.Manager: 开局线条动画结束，已开启主倒计时并开放玩法输入");
}

// ---- Moves

void ArrowMatchManager::RequestCellClick(Cell cell) {
    if (!TakesInput())
        return Log::Info("MatchArrow.Manager: 忽略格子点击 ({}, {})，paused={}, failed={}, completed={}", cell.x,
                         cell.y, IsPaused(), phase == Phase::Failed, phase == Phase::Completed);
    gameService.ClickCell(cell);
}

void ArrowMatchManager::RequestLineClick(int32_t lineId) {
    if (!TakesInput())
        return Log::Info("MatchArrow.Manager: 忽略线条点击 {}，paused={}, failed={}, completed={}", lineId, IsPaused(),
                         phase == Phase::Failed, phase == Phase::Completed);
    if (!std::exchange(deleteLineToolPending, false)) {
        gameService.ClickLine(lineId);
        return;
    }
    Log::Info("MatchArrow.Manager: 删除道具移除线条 {}", lineId);
    gameService.RemoveLineByItem(lineId);
    ItemEnded({.ItemType = ArrowMatchItemType::DeleteLine, .IsPaused = IsPaused()});
}

bool ArrowMatchManager::RequestHint() {
    if (TakesInput()) SetStatus(gameService.DescribeHint());
    return TakesInput();
}

void ArrowMatchManager::OnMoveResolved(const ArrowMoveResult& result) {
    SetStatus(result.Message);
    if (result.State == ArrowMoveState::Blocked) {
        SetLife(currentLife - 1);
        SetStatus(
            Fill(GetText("{{message}}，生命 -1，剩余 {{life}}"), {{"message", result.Message}, {"life", currentLife}}));
        NotifyProgress();
        Log::Info("MatchArrow.Manager: 点击不可出场线条，life={}/{}, lineId={}", currentLife,
                  effectiveStartOptions.InitialLife, result.LineId);
    }
    MoveResolved(result);
}

void ArrowMatchManager::SetLife(int32_t life) {
    const int32_t before = std::exchange(currentLife, life);
    OnHealthChanged(life);
    if (life < before) HealthLost(life);
    if (life < 1) FailGame(FailType::OutOfHealth, GetText("生命值归零，挑战失败"));
}

// ---- The clock

void ArrowMatchManager::StartCountdown() {
    clock.Start(remainingGameDurationSeconds);
    NotifyProgress();
}

void ArrowMatchManager::SetRemainingTime(float seconds) {
    remainingGameDurationSeconds = seconds;
    NotifyProgress();
}

void ArrowMatchManager::OnTimeUp() {
    FailGame(FailType::Timeout, GetText("时间耗尽，挑战失败"));
}

void ArrowMatchManager::PauseMatch() {
    if (IsPaused()) return;
    SetPaused(true);
    Log::Info("MatchArrow.Manager: 游戏已暂停");
}

void ArrowMatchManager::ResumeMatch() {
    if (!IsPaused()) return;
    SetPaused(false);
    Log::Info("MatchArrow.Manager: 游戏已恢复");
}

void ArrowMatchManager::SetPaused(bool paused) {
    paused ? clock.Hold(RoundClock::Pause) : clock.Release(RoundClock::Pause);
    for (const TimerTaskHandle timer : {highlight.timer, addedTime.timer})
        paused ? TimerTaskManager::Pause(timer) : TimerTaskManager::Resume(timer);
    for (const TimedItem* item : {&highlight, &addedTime})
        if (item->timer.IsValid()) ItemProgressChanged(ProgressOf(*item));
    NotifyProgress();
}

// ---- Items

void ArrowMatchManager::OnItemUsedByKey(const std::string& key) {
    ResumeMatch();
    if (key != ItemKeyEraser && key != ItemKeyCompass && key != ItemKeyFreeze)
        return Log::Warning("[ArrowMatchManager] 未知道具 key='{}'", key);
    if (!TryUseItem(key)) UseItemPanel::Refuse(key);
}

bool ArrowMatchManager::TryUseItem(const std::string& key) {
    if (!TakesInput()) {
        Log::Info("MatchArrow.Manager: 当前不可使用道具，paused={}, failed={}, completed={}, hasBoard={}", IsPaused(),
                  phase == Phase::Failed, phase == Phase::Completed, CurrentBoard() != nullptr);
        return false;
    }
    if (key == ItemKeyEraser) {
        if (std::exchange(deleteLineToolPending, true)) return false;
        SetStatus(GetText("删除道具已激活，请点击任意线条"));
        ItemStarted({.ItemType = ArrowMatchItemType::DeleteLine});
    } else if (key == ItemKeyCompass) {
        StartItem(highlight, effectiveStartOptions.HighlightDirectExitDurationSeconds);
        SetStatus(GetText("可直接出场线条已高亮 10 秒"));
    } else {
        const float seconds = effectiveStartOptions.FreezeCountdownDurationSeconds;
        remainingGameDurationSeconds += seconds;
        StartCountdown();
        StartItem(addedTime, seconds);
        SetStatus(Fill(GetText("游戏总倒计时 +{{seconds}} 秒"), {{"seconds", std::lrint(seconds)}}));
    }
    return true;
}

ArrowMatchItemProgress ArrowMatchManager::ProgressOf(const TimedItem& item) const {
    return {item.type, item.duration, TimerTaskManager::GetRemainingTime(item.timer), IsPaused()};
}

void ArrowMatchManager::StartItem(TimedItem& item, float seconds) {
    EndItem(item);
    item.duration = seconds;
    item.timer = TimerTaskManager::Schedule(
        {.duration = seconds,
         .onCompleted = {this, [this, &item] { OnItemRanOut(item); }},
         .onProgress = {this, [this, &item](float) { ItemProgressChanged(ProgressOf(item)); }},
         .timeMode = TimerTaskTimeMode::Unscaled});
    ItemStarted(ProgressOf(item));
    ItemProgressChanged(ProgressOf(item));
}

void ArrowMatchManager::EndItem(TimedItem& item) {
    if (Cancel(item.timer)) ItemEnded(ProgressOf(item));
}

void ArrowMatchManager::OnItemRanOut(TimedItem& item) {
    EndItem(item);
    Log::Info(&item == &highlight ? "MatchArrow.Manager: 直出高亮道具结束"
                                  : "MatchArrow.Manager: 加时道具计时结束（加时已生效，主倒计时持续运行）");
}

void ArrowMatchManager::CancelDeleteLineItem() {
    if (std::exchange(deleteLineToolPending, false))
        ItemEnded({.ItemType = ArrowMatchItemType::DeleteLine, .IsPaused = IsPaused()});
}

// ---- The end

void ArrowMatchManager::EndPlay(Phase end) {
    phase = end;
    building.Stop();
    clock.Cancel();
    EndItem(highlight);
    EndItem(addedTime);
    CancelDeleteLineItem();
    NotifyProgress();
}

void ArrowMatchManager::FailGame(FailType type, const std::string& reason) {
    if (phase != Phase::Playing) return;
    lastFailType = type;
    SetStatus(reason);
    if (deleteLineToolPending) UseItemPanel::GiveBack(std::string(ItemKeyEraser));  // for after a revival
    EndPlay(Phase::Failed);
    Panels::Show(type == FailType::OutOfHealth ? "FailPanel2" : "FailPanel");
    Log::Info("MatchArrow.Manager: 游戏失败，type={}, reason={}", type == FailType::Timeout ? "Timeout" : "OutOfHealth",
              reason);
}

void ArrowMatchManager::ReviveByTime() {
    if (phase != Phase::Failed || lastFailType != FailType::Timeout) return;
    phase = Phase::Playing;
    remainingGameDurationSeconds += ReviveSeconds;
    StartCountdown();
    Panels::Close("FailPanel");
    SetStatus(GetText("复活 +30秒，继续挑战"));
    Log::Info("MatchArrow.Manager: 复活(加时 +30s)，续玩本局");
}

void ArrowMatchManager::ReviveByLife() {
    if (phase != Phase::Failed || lastFailType != FailType::OutOfHealth) return;
    phase = Phase::Playing;
    SetLife(effectiveStartOptions.InitialLife);
    StartCountdown();
    Panels::Close("FailPanel2");
    SetStatus(GetText("复活 回满血，继续挑战"));
    Log::Info("MatchArrow.Manager: 复活(回满血 life={})，续玩本局", currentLife);
}

void ArrowMatchManager::ForceWin() {
    if (phase == Phase::Completed) return;
    SetStatus(GetText("恭喜过关"));
    EndPlay(Phase::Completed);
    Log::Info("MatchArrow.Manager: 收到 GameCompleted，当前对局已完成");
    GameCompleted();
    const auto giveUpWaiting = [this] {
        Log::Warning("MatchArrow.Manager: 等待通关收场动画信号超过 {:.0f} 秒，直接进入通关表现",
                     WinPresentationFallbackSeconds);
        NotifyGameClearPresentationCompleted();
    };
    winPresentationFallbackHandle = TimerTaskManager::Schedule({.duration = WinPresentationFallbackSeconds,
                                                                .onCompleted = {this, giveUpWaiting},
                                                                .timeMode = TimerTaskTimeMode::Unscaled});
}

void ArrowMatchManager::NotifyGameClearPresentationCompleted() {
    if (!Cancel(winPresentationFallbackHandle)) return;
    Panels::Show(PanelType::WinPanel);
    EventCenter::Trigger(MyEventType::GameWin);
}

void ArrowMatchManager::CancelPendingWinPresentation() {
    if (Cancel(winPresentationFallbackHandle)) Log::Info("MatchArrow.Manager: 展示层已离开，放弃等待通关收场动画");
}

REGISTER(ArrowMatchManager)

}  // namespace MatchArrow
