/*
 * Runs the rounds of one water-sorting venue: it chooses the configuration, has a board generated
 * on a worker, keeps the countdown and decides win or loss. The rules live in gameService, whose
 * events are passed on as the manager's own, so views need to listen only here. Load resolves the
 * options, applies the level and awaits the board, and BeginMatch hands it to the service. A round
 * ends through the service's completion or through the clock, and GoOn continues one that was
 * lost.
 */
#include "WaterSort/WaterSortManager.h"

#include <fmt/ranges.h>

#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/formats/Format.h"

namespace WaterSort {

void WaterSortManager::OnCreated() {
    // Written in both cases, so a seed set before this manager existed is dropped. Whoever wants
    // another fixed seed must set it after creation.
    MiniGameSeed::DebugFixedSeed() = useDebugFixedSeed ? std::optional(debugFixedSeed) : std::nullopt;
    if (useDebugFixedSeed) Log::Info("WaterSort.Manager: 调试固定 seed 已启用，seed={}", debugFixedSeed);
    clock.onTick = {this, [this](float seconds) { RemainingTimeChanged(seconds); }};
    clock.onTimeUp = {this, &Self::HandleGameCountdownCompleted};
    clock.timeMode = TimerTaskTimeMode::Unscaled;
    Changed.Add({this, &Self::OnRoundChanged});
    RelayServiceEvents();
    // The parameter is read once and kept. Options are resolved here already because OnFirstFrame
    // needs AutoStart, and again at each Load.
    ReadSceneParam();
    ResolveStartOptions();
    SetStatus(GetText("倒水模块已初始化"));
}

void WaterSortManager::OnFirstFrame() {
    Round::OnFirstFrame();
    if (effectiveStartOptions.AutoStart) StartGame();
}

void WaterSortManager::OnDestroyed() {
    // The fixed seed outlives the manager, so it is cleared lest it decide the boards of whatever
    // comes next.
    if (!Application::Current().Quitting()) MiniGameSeed::DebugFixedSeed().reset();
}

void WaterSortManager::RelayServiceEvents() {
    gameService.BoardChanged.Add({this, [this](const SharedBoard& board) { BoardChanged(board); }});
    gameService.SelectionChanged.Add({this, [this](int32_t index) { SelectionChanged(index); }});
    gameService.BringSegmentToTopModeChanged.Add({this, &Self::HandleBringSegmentToTopModeChanged});
    gameService.DeadlockDetected.Add({this, [this] { DeadlockDetected(); }});
    gameService.MoveResolved.Add({this, &Self::HandleMoveResolved});
    gameService.GameCompleted.Add({this, &Self::HandleGameCompleted});
}

void WaterSortManager::HandleMoveResolved(const WaterSortMoveResult& result) {
    // The status goes first, so that listeners to MoveResolved already find the new message.
    SetStatus(GetTextIfKey(result.Message));
    MoveResolved(result);
}

void WaterSortManager::HandleBringSegmentToTopModeChanged(bool isOn) {
    BringSegmentToTopModeChanged(isOn);
    Log::Verbose("WaterSort.Manager: 置顶模式状态同步 -> {}", isOn ? "开启" : "关闭");
}

void WaterSortManager::SetStatus(const std::string& message) {
    statusMessage = message.empty() ? GetText("等待开始") : message;
    Log::Verbose("WaterSort.Manager: 状态更新 -> {}", statusMessage);
    StatusMessageChanged(statusMessage);
}

// ---- Which board

void WaterSortManager::ReadSceneParam() {
    const auto* scenes = SceneTransitionManager::Instance();
    const PanelData given = scenes ? scenes->GetSceneParam(WaterSortSceneParamKeys::WaterSortParam) : PanelData();
    // A parameter of another type counts as none, with a warning; the round then starts from the
    // fallback.
    if (const auto* param = given.As<WaterSortParam>())
        cachedSceneParam = *param;
    else if (given)
        Log::Warning("WaterSort.Manager: 场景参数 'WaterSortParam' 类型无效，实际={}，将使用 fallback 配置",
                     given.TypeName());
}

void WaterSortManager::ResolveStartOptions() {
    const WaterSortParam param = cachedSceneParam.value_or(WaterSortParam());
    // Each field falls back on its own: a parameter with only autoStart still takes the level from
    // the fallback. The fallback is read again on each call, so a change to it reaches the next
    // round.
    UseConfig(param.levelConfig.value_or(fallbackStartConfig.levelConfig));
    effectiveStartOptions.AutoStart = param.autoStart.value_or(fallbackStartConfig.autoStart);

    std::vector<std::string_view> fallbackNotes;
    if (!param.levelConfig) fallbackNotes.push_back("levelConfig");
    if (!param.autoStart) fallbackNotes.push_back("autoStart");
    if (!fallbackNotes.empty())
        Log::Verbose("WaterSort.Manager: 启动参数缺失/非法，字段使用 fallback: {}", fmt::join(fallbackNotes, ", "));
    Log::Verbose(
        cachedSceneParam
            ? "WaterSort.Manager: 本次开局继续使用进入场景时携带的启动参数快照。"
            : "WaterSort.Manager: 当前场景未携带启动参数，本次开局重新读取 WaterSortManager 上的 fallback 配置。");
}

void WaterSortManager::ApplyLevelConfig() {
    const auto table = levelConfig.Get();
    const WaterSortLevelEntry* entry = table ? table->GetLevelConfigByLevel(level) : nullptr;
    // Without a table or an entry, the configuration from ResolveStartOptions stays. An entry that
    // exists replaces even one that came with the scene.
    if (!entry) return;
    UseConfig(entry->levelConfig);
    const WaterSortLevelConfig& config = effectiveStartOptions.LevelConfig;
    Log::Info("WaterSort.Manager: ApplyLevelConfig level={}, bottles={}, drinkTypes={}, empty={}", level,
              config.totalBottleCount, config.drinkTypeCount, config.emptyBottleCount);
}

// In the scene's own colours, as far as they go.
void WaterSortManager::UseConfig(const WaterSortLevelConfig& config) {
    // Works on a normalized copy, so recolouring the drinks below leaves the level table as it is.
    effectiveStartOptions.LevelConfig = config.CloneNormalized();
    if (colorPresets.empty()) return;
    std::vector<DrinkDefinition>& drinks = effectiveStartOptions.LevelConfig.drinkDefinitions;
    size_t opened = 0;
    // A preset counts only at its first occurrence. Red, red, blue for three drinks colours two of
    // them; the third keeps its own colour and the warning reports 2/3.
    for (auto preset = colorPresets.begin(); preset != colorPresets.end() && opened < drinks.size(); ++preset)
        if (std::find(colorPresets.begin(), preset, *preset) == preset) drinks[opened++].displayColor = *preset;
    if (opened < drinks.size())
        Log::Warning("WaterSort.Manager: 颜色预设不足，仅开放 {}/{} 个不重复颜色。", opened, drinks.size());
    else
        Log::Verbose("WaterSort.Manager: 已按调色板顺序开放前 {} 个颜色作为本局配色。", opened);
}

Color WaterSortManager::GetDrinkColor(int32_t drinkId) const {
    const auto& drinks = effectiveStartOptions.LevelConfig.drinkDefinitions;
    const auto drink = std::ranges::find(drinks, drinkId, &DrinkDefinition::id);
    return drink == drinks.end() ? Color() : drink->displayColor;
}

// ---- Beginning and end

Task WaterSortManager::Load() {
    // The order matters: the level's entry must overwrite the resolved options, not the other way
    // round.
    ResolveStartOptions();
    ApplyLevelConfig();
    clock.Start(InitialGameDurationSeconds);
    Dealing();
    // The configuration is captured by value and the seed drawn before the job is handed over, so
    // the worker touches no member of the manager.
    const auto generate = [config = effectiveStartOptions.LevelConfig, seed = MiniGameSeed::Next()] {
        return std::optional(WaterSortBoardGenerator::Generate(config, seed));
    };
    try {
        BeginMatch(*co_await Application::Current().Service<WorkerPool>().Compute(generate));
    } catch (const WaterSortGenerationError& error) {
        // The status tells the player the reason in his language before the error is thrown on,
        // which ends the start.
        SetStatus(GetTextIfKey(error.what()));
        throw std::runtime_error(Format("WaterSort.Manager: StartGame 失败: {0}", error.what()));
    }
}

void WaterSortManager::BeginMatch(GeneratedBoard generated) {
    const WaterSortLevelConfig& config = effectiveStartOptions.LevelConfig;
    // The board is moved away here, so the seed and the number of shuffles below come from
    // LastGenerationReport.
    gameService.StartNewGame(config, std::move(generated));
    SetStatus(Fill(GetText("新局已生成，t={{t}}，m={{m}}，额外空瓶={{empty}}，seed={{seed}}，死局校验={{check}}"),
                   {{"t", config.totalBottleCount},
                    {"m", config.filledBottleCount},
                    {"empty", config.emptyBottleCount},
                    {"seed", LastGenerationReport().Seed},
                    {"check", config.enableDeadlockCheck ? GetText("开启") : GetText("关闭")}}));
    Log::Info("WaterSort.Manager: StartGame 成功，bottles={}，capacity={}，shuffleAttempt={}",
              config.BoardBottleCount(), config.bottleCapacity, LastGenerationReport().ShuffleAttemptCount);
    // Shows the full time at once instead of waiting for the clock's first tick.
    RemainingTimeChanged(InitialGameDurationSeconds);
}

void WaterSortManager::HandleGameCompleted() {
    SetStatus(GetText("所有瓶子都已整理为单色状态，挑战完成"));
    ForceWin();
}

void WaterSortManager::ForceWin() {
    // A win counts only while playing, so a second call, or one after a loss, changes nothing.
    if (!IsPlaying()) return;
    GameCompleted();
    Win();
}

void WaterSortManager::HandleGameCountdownCompleted() {
    Log::Info("WaterSort.Manager: 时间不够，挑战失败，弹 FailPanel");
    SetStatus(GetText("时间不够，挑战失败"));
    // The loss is entered before listeners are told, so they find the round already lost.
    Lose(Loss::Time);
    GameFailedChanged(true);
}

void WaterSortManager::GoOn() {
    GameFailedChanged(false);
    // The bonus has to be added before the remaining time is announced. The text gives whole
    // minutes: 120 seconds become 2, and 90 would become 1.
    clock.Add(ReviveBonusSeconds);
    RemainingTimeChanged(clock.Left());
    SetStatus(
        Fill(GetText("复活 +{{minutes}} 分钟，继续挑战"), {{"minutes", static_cast<int>(ReviveBonusSeconds / 60)}}));
    Log::Info("WaterSort.Manager: 复活(加时 +{}秒)，续玩本局，剩余 {}秒", ReviveBonusSeconds, clock.Left());
}

void WaterSortManager::OnRoundChanged() {
    // The event also comes for changes that are neither pause nor resumption; only a flip of the
    // held state is logged.
    if (!Changes(wasHeld, IsHeld())) return;
    Log::Info(IsHeld() ? "WaterSort.Manager: 对局暂停，倒计时冻结" : "WaterSort.Manager: 对局恢复，倒计时续走");
}

REGISTER(WaterSortManager)

}  // namespace WaterSort
