/*
 * Runs a round of the arrow game: Load makes the board on a worker and gives it to gameService,
 * and Intro holds until the screen reports that the opening was shown. From then on taps, items
 * and the clock change life, time and status, and the events carry each change to the screen.
 * FailGame and ForceWin are the two ways out of play; both act only while the round is playing, so
 * the first one to come decides. GoOn takes up a lost round after a revival, with the same board.
 */
#include "MatchArrow/ArrowMatchManager.h"

#include "MiniGames/Items/UseItemPanel.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/formats/Format.h"

namespace MatchArrow {

namespace {
// False when it was not running.
bool Cancel(TimerTaskHandle& timer) {
    // The handle is emptied before the cancel, so a second call returns false. EndItem relies on
    // this to report an end once for each start.
    const TimerTaskHandle old = std::exchange(timer, {});
    TimerTaskManager::Cancel(old);
    return old.IsValid();
}
}  // namespace

void ArrowMatchManager::OnCreated() {
    gameService.MoveResolved.Add({this, &ArrowMatchManager::OnMoveResolved});
    // The flag is used up by the first board after Load sets it; the boards that follow the moves
    // of that match are passed on with false.
    gameService.BoardChanged.Add({this, [this](const BoardRef& board) {
                                      BoardChanged(board, std::exchange(nextBoardChangeStartsMatch, false));
                                  }});
    gameService.GameCompleted.Add({this, &ArrowMatchManager::ForceWin});
    clock.onTick = {this, [this](float) { NotifyProgress(); }};
    clock.onTimeUp = {this, [this] { FailGame(Loss::Time, GetText("时间耗尽，挑战失败")); }};
    clock.timeMode = TimerTaskTimeMode::Unscaled;
    lastMove = [this] { return ShowClosing(); };
    Changed.Add({this, &ArrowMatchManager::OnRoundChanged});
    // Must come before the reset, which takes life and time from the resolved options.
    ResolveStartOptions();
    ResetRuntimeState();
}

void ArrowMatchManager::OnFirstFrame() {
    Round::OnFirstFrame();
    if (effectiveStartOptions.AutoStart) StartMatch();
    SignalBus::Subscribe<MiniGameItemUsedSignal>(
        {this, [this](const MiniGameItemUsedSignal& signal) { OnItemUsedByKey(signal.ItemKey); }});
}

ArrowMatchGameProgress ArrowMatchManager::CurrentGameProgress() const {
    // The total is at least one second, even where the options say 0, and ResetRuntimeState starts
    // the clock with it. After added time more can be left than the total, say 70 of 60 seconds;
    // Progress01 then stays at 1.
    return {.CurrentLife = currentLife,
            .MaxLife = effectiveStartOptions.InitialLife,
            .RemainingTimeSeconds = clock.Left(),
            .TotalTimeSeconds = std::max(1.0f, effectiveStartOptions.InitialGameDurationSeconds),
            .IsPaused = IsPaused(),
            .IsFailed = CurrentPhase() == Phase::Lost,
            .IsCompleted = CurrentPhase() == Phase::Won};
}

std::string ArrowMatchManager::CurrentStatusMessage() const {
    return statusMessage.empty() ? GetText("点击线条尝试离场") : statusMessage;
}

void ArrowMatchManager::SetStatus(std::string message) {
    statusMessage = std::move(message);
    // Sends the text as CurrentStatusMessage gives it, so an empty message reaches the listeners
    // as the standing prompt to tap a line.
    StatusMessageChanged(CurrentStatusMessage());
}

// ---- The start

void ArrowMatchManager::ResolveStartOptions() {
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    const PanelData given = scenes ? scenes->GetSceneParam(ArrowMatchSceneParamKeys::ArrowMatchParam) : PanelData();
    const auto* param = given.As<ArrowMatchParam>();
    // A parameter of the wrong type is worth a warning, a scene without one is not. Both go on
    // with an empty ArrowMatchParam and the fallback.
    if (given && !param)
        Log::Warning("MatchArrow.Manager: 场景参数 'ArrowMatchParam' 类型无效，实际={}，将使用 fallback 配置",
                     given.TypeName());
    effectiveStartOptions = ArrowMatchStartOptions::Resolve(param ? *param : ArrowMatchParam(), fallbackStartConfig);
}

// Replaces only board, life and time; the item durations stay as the start options gave them.
// Without a difficulty for the level, everything stays as it was.
void ArrowMatchManager::ApplyLevelConfig() {
    const auto levels = levelConfig.Get();
    const ArrowMatchDifficultySO* difficulty = levels ? levels->GetDifficultyByLevel(level) : nullptr;
    if (!difficulty) return;
    effectiveStartOptions.BoardConfig = difficulty->boardConfig;
    effectiveStartOptions.InitialLife = difficulty->initialLife;
    effectiveStartOptions.InitialGameDurationSeconds = difficulty->initialGameDurationSeconds;
    Log::Info("MatchArrow.Manager: ApplyLevelConfig level={}, board={}x{}, life={}, time={}s", level,
              difficulty->boardConfig.width, difficulty->boardConfig.height, difficulty->initialLife,
              difficulty->initialGameDurationSeconds);
}

void ArrowMatchManager::ResetRuntimeState() {
    // Left over from the round before, these would let Intro and ShowClosing pass without waiting.
    isOpeningShown = isClosingShown = false;
    OnHealthChanged(currentLife = effectiveStartOptions.InitialLife);  // fewer than before are no loss
    clock.Start(CurrentGameProgress().TotalTimeSeconds);
    NotifyProgress();
}

Task ArrowMatchManager::Load() {
    ApplyLevelConfig();
    ResetRuntimeState();
    SetStatus(GetText("等待开局线条动画结束"));
    // The worker gets its own copy and so reads no member of the manager from another thread.
    const ArrowBoardConfig config = effectiveStartOptions.BoardConfig;
    Log::Info("MatchArrow.Manager: StartMatch，config={}x{}, seed={}, autoStart={}", config.width, config.height,
              config.seed, effectiveStartOptions.AutoStart);
    try {
        GeneratedBoard generated = co_await Application::Current().Service<WorkerPool>().Compute(
            [config] { return ArrowBoardGenerator::Generate(config); });
        // Set only once the board exists and right before it is handed over, so a failed
        // generation leaves no flag behind for some later board.
        nextBoardChangeStartsMatch = true;
        gameService.StartNewGame(std::move(generated));
    } catch (const std::runtime_error& error) {
        SetStatus(error.what());
        throw std::runtime_error(Format("MatchArrow.Manager: StartMatch 失败: {0}", error.what()));
    }
}

// Waits without a time limit, unlike ShowClosing: whoever shows the board has to call
// NotifyOpeningPresentationCompleted. The empty status then brings back the standing prompt.
Task ArrowMatchManager::Intro() {
    co_await Until([this] { return isOpeningShown; });
    SetStatus({});
    Log::Info("MatchArrow.Manager: 开局线条动画结束，已开启主倒计时并开放玩法输入");
}

void ArrowMatchManager::Clear() {
    EndItems();
    gameService.DropBoard();
}

void ArrowMatchManager::OnRoundChanged() {
    // The item timers stop and go on together with the round, and only when the held state flips.
    if (Changes(wasHeld, IsHeld())) {
        for (const TimedItem* item : {&highlight, &addedTime}) {
            IsHeld() ? TimerTaskManager::Pause(item->timer) : TimerTaskManager::Resume(item->timer);
            // Tells the listeners of the new IsPaused at once instead of with the timer's next
            // progress.
            if (item->timer.IsValid()) ItemProgressChanged(ProgressOf(*item));
        }
        Log::Info(IsHeld() ? "MatchArrow.Manager: 游戏已暂停" : "MatchArrow.Manager: 游戏已恢复");
    }
    // Outside the condition, because a change of phase without a change of hold also alters
    // IsFailed, IsCompleted and whether taps are taken.
    NotifyProgress();
}

// ---- Moves

void ArrowMatchManager::RequestCellClick(Cell cell) {
    if (!TakesTaps())
        return Log::Info("MatchArrow.Manager: 忽略格子点击 ({}, {})，paused={}, failed={}, completed={}", cell.x,
                         cell.y, IsPaused(), CurrentPhase() == Phase::Lost, CurrentPhase() == Phase::Won);
    gameService.ClickCell(cell);
}

void ArrowMatchManager::RequestLineClick(int32_t lineId) {
    if (!TakesTaps())
        return Log::Info("MatchArrow.Manager: 忽略线条点击 {}，paused={}, failed={}, completed={}", lineId, IsPaused(),
                         CurrentPhase() == Phase::Lost, CurrentPhase() == Phase::Won);
    // The eraser is used up only after TakesTaps has let the tap through; a refused tap leaves it
    // pending. It is cleared before the line is removed, so if that removal wins the game,
    // EndItems does not report its end a second time.
    if (!std::exchange(deleteLineToolPending, false)) {
        gameService.ClickLine(lineId);
        return;
    }
    Log::Info("MatchArrow.Manager: 删除道具移除线条 {}", lineId);
    gameService.RemoveLineByItem(lineId);
    ItemEnded({.ItemType = ArrowMatchItemType::DeleteLine, .IsPaused = IsPaused()});
}

bool ArrowMatchManager::RequestHint() {
    if (TakesTaps()) SetStatus(gameService.DescribeHint());
    return TakesTaps();
}

// A blocked line costs one life, and this is settled before the move is passed on, so listeners to
// MoveResolved already read the new life.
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

// The new value is stored before the events go out. Going from 3 to 2 raises both events,
// refilling raises only OnHealthChanged, and going from 1 to 0 also fails the game.
void ArrowMatchManager::SetLife(int32_t life) {
    const int32_t before = std::exchange(currentLife, life);
    OnHealthChanged(life);
    if (life < before) HealthLost(life);
    if (life < 1) FailGame(Loss::Lives, GetText("生命值归零，挑战失败"));
}

// ---- Items

void ArrowMatchManager::OnItemUsedByKey(const std::string& key) {
    // The round must run again first, since TryUseItem turns items down while it is paused.
    ResumeMatch();
    if (key != ItemKeyEraser && key != ItemKeyCompass && key != ItemKeyFreeze)
        return Log::Warning("[ArrowMatchManager] 未知道具 key='{}'", key);
    if (!TryUseItem(key)) UseItemPanel::Refuse(key);
}

// The last branch takes any key that is neither eraser nor compass; OnItemUsedByKey has sorted out
// unknown ones before. False means that nothing was used and the item goes back.
bool ArrowMatchManager::TryUseItem(const std::string& key) {
    if (!TakesTaps()) {
        Log::Info("MatchArrow.Manager: 当前不可使用道具，paused={}, failed={}, completed={}, hasBoard={}", IsPaused(),
                  CurrentPhase() == Phase::Lost, CurrentPhase() == Phase::Won, CurrentBoard() != nullptr);
        return false;
    }
    if (key == ItemKeyEraser) {
        // A second eraser is refused while the first still waits for its line.
        if (!First(deleteLineToolPending)) return false;
        SetStatus(GetText("删除道具已激活，请点击任意线条"));
        ItemStarted({.ItemType = ArrowMatchItemType::DeleteLine});
    } else if (key == ItemKeyCompass) {
        StartItem(highlight, effectiveStartOptions.HighlightDirectExitDurationSeconds);
        SetStatus(GetText("可直接出场线条已高亮 10 秒"));
    } else {
        const float seconds = effectiveStartOptions.FreezeCountdownDurationSeconds;
        // The clock gets its seconds at once and is not stopped. The timer of addedTime only
        // measures how long the item counts as in use; its end takes nothing back.
        clock.Add(seconds);
        StartItem(addedTime, seconds);
        SetStatus(Fill(GetText("游戏总倒计时 +{{seconds}} 秒"), {{"seconds", std::lrint(seconds)}}));
    }
    return true;
}

ArrowMatchItemProgress ArrowMatchManager::ProgressOf(const TimedItem& item) const {
    return {item.type, item.duration, TimerTaskManager::GetRemainingTime(item.timer), IsPaused()};
}

// Using an item again starts it anew and does not add up: with 4 of 10 seconds left it gets 10,
// not 14. The callbacks keep a reference to the item, so it has to be a member of the manager, not
// a local.
void ArrowMatchManager::StartItem(TimedItem& item, float seconds) {
    EndItem(item);
    item.duration = seconds;
    item.timer = TimerTaskManager::Schedule(
        {.duration = seconds,
         .onCompleted = {this, [this, &item] { OnItemRanOut(item); }},
         .onProgress = {this, [this, &item](float) { ItemProgressChanged(ProgressOf(item)); }},
         .timeMode = TimerTaskTimeMode::Unscaled});
    // Sent after the timer is stored, so a listener that asks IsHighlightDirectExitActive gets
    // true.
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

void ArrowMatchManager::EndItems() {
    EndItem(highlight);
    EndItem(addedTime);
    CancelDeleteLineItem();
}

// ---- The end

void ArrowMatchManager::FailGame(Loss type, const std::string& reason) {
    if (!IsPlaying()) return;
    SetStatus(reason);
    // Has to come before EndItems, which clears the pending flag.
    if (deleteLineToolPending) UseItemPanel::GiveBack(std::string(ItemKeyEraser));  // for after a revival
    EndItems();
    Lose(type);
    Log::Info("MatchArrow.Manager: 游戏失败，type={}, reason={}", type == Loss::Time ? "Timeout" : "OutOfHealth",
              reason);
}

// Gives back only what was lost: after a timeout 30 seconds with the lives unchanged, otherwise
// all lives with the clock unchanged.
void ArrowMatchManager::GoOn() {
    if (loss == Loss::Time) {
        clock.Add(ReviveSeconds);
        SetStatus(GetText("复活 +30秒，继续挑战"));
        Log::Info("MatchArrow.Manager: 复活(加时 +30s)，续玩本局");
    } else {
        SetLife(effectiveStartOptions.InitialLife);
        SetStatus(GetText("复活 回满血，继续挑战"));
        Log::Info("MatchArrow.Manager: 复活(回满血 life={})，续玩本局", currentLife);
    }
    NotifyProgress();
}

// Also the handler for a board cleared in play, so both kinds of win take the same path.
void ArrowMatchManager::ForceWin() {
    if (!IsPlaying()) return;
    SetStatus(GetText("恭喜过关"));
    EndItems();
    Log::Info("MatchArrow.Manager: 收到 GameCompleted，当前对局已完成");
    // Starts the closing animation on the screen before Win leads on to ShowClosing, which waits
    // for its end.
    GameCompleted();
    Win();
}

Task ArrowMatchManager::ShowClosing() {
    // Until gives false after 5 seconds without the signal; GameWin is triggered either way, so a
    // missing animation cannot hold up the win.
    if (!co_await Until([this] { return isClosingShown; }, WinPresentationFallbackSeconds))
        Log::Warning("MatchArrow.Manager: 等待通关收场动画信号超过 {:.0f} 秒，直接进入通关表现",
                     WinPresentationFallbackSeconds);
    EventCenter::Trigger(MyEventType::GameWin);
}

REGISTER(ArrowMatchManager)

}  // namespace MatchArrow
