/*
 * Runs a round: loads a level into a fresh CowBoard, takes the player's requests, and decides on
 * win and loss. A request changes the board first, then announces the changed cells and figures,
 * and checks for the end last. The help buttons leave the thinking to CowHintSolver and only carry
 * out its answers. The round works on config, a copy made at loading, whereas level may already
 * point at the next one after a win. The clock feeds in from the side through OnTick and, when
 * time is up, Lose.
 */
#include "FindNiuniu/FindNiuniuManager.h"

#include <cmath>

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"

namespace FindNiuniu {

namespace {
using Tables = FindNiuniuConfigService;
using Self = FindNiuniuManager;

// The names double as keys for GetText, so a changed one needs its translation changed as well.
const char* RuleName(CowRule rule) {
    switch (rule) {
        case CowRule::Single:
            return "规则零";
        case CowRule::ColorLineLock:
            return "规则二/三";
        case CowRule::Matching:
            return "匹配消元";
        case CowRule::CommonBasic:
            return "规则四·基础";
        case CowRule::CommonEnhanced:
            return "规则四·增强";
        default:
            return "规则一";
    }
}

// Before the win panel covers the last cow.
Task Breathe() {
    co_await Seconds(0.5);
}
}  // namespace

// ---- A round's life

void FindNiuniuManager::OnFirstFrame() {
    const auto reportLoss = [this] {
        Log::Info("[找牛牛] 上报失败（未接后端）level={} reason={}", level, EnumName(loseReason));
    };
    clock.onTick = {this, &Self::OnTick};
    clock.onTimeUp = {this, [this] { Lose(LoseReason::Timeout); }};
    lastMove = [] { return Breathe(); };
    EventCenter::Add(RoundEvents::FailConfirm, {this, reportLoss});
    // Only begins the loading; Load waits for its end, however early the start is pressed.
    Tables::Current().EnsureLoaded();  // while he reads the start panel
    Round::OnFirstFrame();
}

FindNiuniuRoundConfig FindNiuniuManager::BuildRoundConfig(const FindNiuniuLevelData& data,
                                                          const FindNiuniuGameConfig& global) {
    // Guards against tables that would end a round at once: 0 lives become 1, a limit of 10
    // seconds becomes 30. The revival's 60 seconds and 2 lives are not in the tables and keep
    // their defaults.
    return {.level = data.level,
            .rows = data.field.Rows,
            .cols = data.field.Cols,
            .life = std::max(global.life, 1),
            .timeLimit = std::max(global.timeLimit, 30.0f),
            .hintCount = std::max(global.hintCount, 0),
            .star2Seconds = global.star2Seconds,
            .star3Seconds = global.star3Seconds};
}

Task FindNiuniuManager::Load() {
    // Everything below needs the tables. FindLevel throws before the round's state is touched, so
    // a missing level doesn't leave a half-built round.
    co_await Tables::Current().WaitLoaded();
    const FindNiuniuLevelData& data = FindLevel();
    config = BuildRoundConfig(data, *Tables::Current().Config());
    lifeLeft = config.life, hintLeft = config.hintCount;
    // A new board instead of a reset one: whoever still shares the old pointer keeps the old board
    // unchanged.
    board = std::make_shared<CowBoard>();
    board->Init(data.field, data.cows, data.initCows);
    result = GameResult::None, loseReason = LoseReason::None;
    // No real second is -1, so the first tick counts as a change.
    lastShownSecond = -1;
    clock.Start(config.timeLimit);
    Log::Info("[找牛牛] 开局 level={}/{} {}×{} 颜色={} 生命={} 时限={:.0f}s 提示={} 开局显示={}", level,
              Tables::Current().GetPlayableMaxLevel(), board->Rows, board->Cols, board->RegionCount, lifeLeft,
              TimeLimit(), hintLeft, board->FoundCowCount());
    MiniGameLevelState::SetCurrentLevel(level);  // the last one there is, at most
    // Announced after all of the round's fields are set, since listeners may read them right away.
    GameStarted();
    BoardRebuilt();
    StatsChanged();
}

const FindNiuniuLevelData& FindNiuniuManager::FindLevel() {
    const Tables& tables = Tables::Current();
    if (!tables.Config())
        throw std::runtime_error(
            fmt::format("[找牛牛] 总配置未加载，无法开局。请检查 Assets/DataConfig/{} 能否按路径从资源目录加载。",
                        Tables::ConfigPath));
    // Brings a level beyond the end back to the last, 999 to 60 if 60 are playable. A gap in the
    // table's numbers can still leave no data for it, hence the second exception.
    level = std::clamp(level, 1, tables.GetPlayableMaxLevel());
    if (const FindNiuniuLevelData* data = tables.TryGetLevel(level)) return *data;
    throw std::runtime_error(
        fmt::format("[找牛牛] 第 {} 关配置缺失（XML 实际最大关号 {}），请检查普通关 XML。", level, tables.MaxLevel()));
}

void FindNiuniuManager::Clear() {
    ClearHint();
    ClearHintTips();
}

void FindNiuniuManager::OnTick(float left) {
    // Ticks come more often than the display changes: 59.9 and 59.1 both round up to 60, so
    // listeners are told once a second.
    if (const int second = static_cast<int>(std::ceil(left)); Changes(lastShownSecond, second)) StatsChanged();
}

// Called after each move that can uncover a cow. A win sets the result and advances level before
// the announcements, while config.level stays with the board just finished.
void FindNiuniuManager::WinIfAllAreFound() {
    if (!IsPlaying() || !board->AllCowsFound()) return;
    result = GameResult::Win;
    // The argument ++level is what moves the player on, so the step must survive any change to
    // this log call.
    if (const int32_t last = Tables::Current().GetPlayableMaxLevel(); level < last)
        Log::Info("[找牛牛] 通关，关卡推进到 {}/{}", ++level, last);
    else
        Log::Info("[找牛牛] 通关，已是最后一关（{}），关卡不再推进", last);
    Log::Info("[找牛牛] 通关 level={} 用时={:.0f}s 翻错={} 提示={}", config.level, TimeLimit() - TimeLeft(),
              std::max(config.life - lifeLeft, 0), config.hintCount - hintLeft);
    Win();
    EventCenter::Trigger(MyEventType::GameWin);
    Finished(GameResult::Win);
}

void FindNiuniuManager::Lose(LoseReason reason) {
    // A round that has already ended can't be lost, for instance when the time runs out after a
    // win.
    if (!IsPlaying()) return;
    result = GameResult::Lose, loseReason = reason;
    Log::Info("[找牛牛] 失败 level={} reason={}", level, EnumName(reason));
    // The kind of loss decides later in GoOn what a revival gives back.
    Round::Lose(reason == LoseReason::NoLife ? Loss::Lives : Loss::Time);
    Finished(GameResult::Lose);
}

void FindNiuniuManager::GoOn() {
    result = GameResult::None, loseReason = LoseReason::None;
    // Gives back just what ran out. Time is added to the clock and leaves the lives alone; lives
    // are set to 2, not raised by 2, and leave the clock alone.
    if (loss == Loss::Time) {
        clock.Add(config.reviveAddTime);
        Log::Info("[找牛牛] 复活加时 +{:.0f}s", config.reviveAddTime);
    } else {
        lifeLeft = config.reviveAddLife;
        Log::Info("[找牛牛] 复活回命 +{}", lifeLeft);
    }
    StatsChanged();
}

// ---- His own moves

void FindNiuniuManager::RequestToggleCross(int index) {
    if (!IsPlaying()) return;
    ClearHintTips();
    // If the board refuses the cell, nothing has changed and nobody is told.
    if (!board->ToggleCross(index)) return;
    Log::Info("[找牛牛] 打叉 r{}c{} -> {}", board->RowOf(index), board->ColOf(index),
              board->GetMark(index) == CellMark::Cross ? "Cross" : "None");
    CellChanged(index);
}

void FindNiuniuManager::RequestSetCross(int index, bool cross) {
    if (!IsPlaying()) return;
    ClearHintTips();
    SetCrosses({index}, cross);
}

Cells FindNiuniuManager::SetCrosses(Cells cells, bool cross) {
    // The test does the marking as well: cells that the board refuses are erased from the list.
    // What remains are the cells really changed, and they are announced after the whole list is
    // marked, so listeners see the finished board.
    std::erase_if(cells, [&](int cell) { return !board->TrySetCross(cell, cross); });
    for (const int cell : cells) CellChanged(cell);
    return cells;
}

void FindNiuniuManager::RequestReveal(int index) {
    if (!IsPlaying()) return;
    ClearHintTips();
    bool isCow = false;
    // A refused cell ends here, before a life is taken; opening a wrong cell twice therefore costs
    // one life.
    if (!board->Reveal(index, isCow)) return;
    Log::Info(Format("[找牛牛] 翻开 r{0}c{1} 是牛={2} 剩余生命={3}", board->RowOf(index), board->ColOf(index), isCow,
                     lifeLeft));
    // The log line above still shows the lives before this move.
    if (!isCow) --lifeLeft;
    CellChanged(index);
    StatsChanged();
    // The loss is checked first, and a round with lives left may then be won.
    lifeLeft < 1 ? Lose(LoseReason::NoLife) : WinIfAllAreFound();
}

void FindNiuniuManager::RequestClearMarks() {
    // SetCrosses does the clearing inside the log call and returns the cells for the count.
    // Without this line the button would do nothing.
    if (IsPlaying())
        Log::Info("[找牛牛] 清除打叉 {} 格", SetCrosses(board->CellsMarked(CellMark::Cross), false).size());
}

// ---- Help

void FindNiuniuManager::RequestShowCow() {
    if (!IsPlaying()) return;
    if (hintLeft < 1) return Notice("提示次数已用完");
    // Looks for a cow that can be deduced from the present marks, so a wrong cross may leave it
    // without an answer.
    const auto hint = CowHintSolver::TryFindNext(*board);
    if (!hint) {
        Log::Error("[找牛牛] 显示牛失败：当前盘面推不出下一头牛（level={}，检查已打叉的格子）", level);
        return Notice("暂时推不出下一头牛，先检查已打叉的格子");
    }
    if (!board->ForceCow(hint->target)) return;
    // Paid for only now: a failed search or a refused cell costs no hint.
    --hintLeft;
    hintIndex = hint->target;
    Log::Info("[找牛牛] 显示牛 r{}c{} 剩余提示={}", board->RowOf(hintIndex), board->ColOf(hintIndex), hintLeft);
    CellChanged(hintIndex);
    StatsChanged();
    WinIfAllAreFound();
}

void FindNiuniuManager::RequestHint() {
    // Takes one step of reasoning, either a cow or some crosses. Unlike RequestShowCow it does not
    // draw on hintLeft.
    if (!IsPlaying()) return;
    ClearHintTips();
    CowHintStep step;
    try {
        step = CowHintSolver::ResolveStep(*board);
    } catch (const std::exception& error) {
        // The step then keeps its initial values and goes on to TryCarryOut like any other.
        Log::Error("[找牛牛] 提示异常：{} level={}", error.what(), level);
    }
    if (TryCarryOut(step)) return WinIfAllAreFound();
    // A dead end is blamed on the player's crosses unless the solver's own conclusion contradicts
    // the answer.
    const bool isHisFault = step.kind == CowHintStepKind::DeadEnd && !step.conclusionConflict;
    Notice(isHisFault ? "当前标记可能有误，请检查打叉" : "当前局面暂无可用提示");
}

// Returns true if the board has changed, and has then told the player itself. On false the caller
// picks the notice.
bool FindNiuniuManager::TryCarryOut(const CowHintStep& step) {
    const char* rule = RuleName(step.rule);
    switch (step.kind) {
        case CowHintStepKind::None:
            Log::Warning("[找牛牛] 提示：确定性规则已到不动点，当前无可用提示 level={}", level);
            return false;
        case CowHintStepKind::DeadEnd:
            Log::Error("[找牛牛] 提示失败：{} level={} cell={}",
                       step.conclusionConflict ? "本步推论与答案冲突（求解器/关卡数据异常）"
                                               : "当前标记导致无解（打叉可能落在真牛上）",
                       level, CowCoord(step.conflictCell));
            return false;
        case CowHintStepKind::Cow:
            // A cell that already carries a mark is refused before ForceCow is tried.
            if (board->GetMark(step.cow) != CellMark::None || !board->ForceCow(step.cow)) {
                Log::Error("[找牛牛] 提示失败：目标格不可放牛 level={} cell={}", level, CowCoord(step.cow));
                return false;
            }
            Log::Info("[找牛牛] 提示一步：放牛 {}（规则零） level={}", CowCoord(step.cow), level);
            CellChanged(step.cow);
            StatsChanged();
            ShowHintTips({step.cow});
            Notice("已放一头牛（规则零）");
            return true;
        case CowHintStepKind::Exclude:
            // Keeps just the crosses that are new. Of five excluded cells with two already
            // crossed, three are highlighted and counted; if none is new, the hint has failed.
            const Cells crossed = SetCrosses(step.excluded, true);
            if (crossed.empty()) {
                Log::Warning("[找牛牛] 提示：本步排除格均已标记，无可用提示 level={}", level);
                return false;
            }
            Log::Info("[找牛牛] 提示一步：排除 {} 格（{}） level={}", crossed.size(), rule, level);
            ShowHintTips(crossed);
            NoticeShown(Fill(GetText("已排除 {0} 格（{1}）"), crossed.size(), GetText(rule)));
            return true;
    }
    return false;
}

void FindNiuniuManager::RequestMarkAll() {
    if (!IsPlaying()) return;
    // Three outcomes: no value if the present crosses contradict each other or the board, an empty
    // list if nothing is certain yet, otherwise the cells to cross.
    const auto crosses = CowHintSolver::CollectDeterminableCrosses(*board);
    if (!crosses) {
        Log::Error("[找牛牛] 一键标记失败：当前打叉导致无解 level={}", level);
        Notice("当前打叉导致无解，先检查或点「清除打叉」");
    } else if (crosses->empty()) {
        Log::Info("[找牛牛] 一键标记：当前没有可确认排除的格子");
        Notice("当前没有可以确认的格子");
    } else {
        // The marking happens inside the log call, which reports the new crosses beside the number
        // of candidates.
        Log::Info("[找牛牛] 一键标记 {} 格（候选 {}）", SetCrosses(*crosses, true).size(), crosses->size());
    }
}

void FindNiuniuManager::Notice(std::string_view key) {
    // Takes a key and translates it. Texts with numbers filled in are translated by the caller and
    // go straight to NoticeShown.
    NoticeShown(GetText(key));
}

void FindNiuniuManager::ShowHintTips(const Cells& cells) {
    hintTipsVisible = true;
    HintShown(cells);
    // The task is kept so that ClearHintTips can stop it; a timer left over from an earlier hint
    // would hide the next one too soon.
    hidingTips = Start(HideHintTipsLater());
}

Task FindNiuniuManager::HideHintTipsLater() {
    co_await Seconds(hintTipSeconds, Clock::Real);
    // ClearHintTips also stops this very task, so it has to stay the last step.
    ClearHintTips();
}

void FindNiuniuManager::ClearHintTips() {
    hidingTips.Stop();
    // The flag falls before the announcement, so each showing is cleared once, however often this
    // is called.
    if (std::exchange(hintTipsVisible, false)) HintTipsCleared();
}

std::string FindNiuniuManager::CowCoord(int index) const {
    // The solver may name no cell for a conflict, so an index off the board becomes "?". Others
    // are counted from 1: cell 7 in 5 columns is row 2, column 3.
    if (!board->Contains(index)) return "?";
    return Format("第 {0} 行第 {1} 列", board->RowOf(index) + 1, board->ColOf(index) + 1);
}

REGISTER(FindNiuniuManager)

}  // namespace FindNiuniu
