/*
 * Runs a round: Load deals the tiles, shows them and starts the clock, and taps and the bomb then
 * take pairs off through MatchSuccess. There `tiles` changes at once, while gameArea shows the
 * link in the task `linking`, during which no tap or item is taken. When the link is over, a board
 * without a pair is shuffled. An empty board wins the round, and a clock that runs out loses it.
 */
#include "LianLianKan/LianLianKanManager.h"

#include "MiniGames/Items/UseItemPanel.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace LianLianKan {

LianLianKanManager* LianLianKanManager::Instance() {
    return Application::Current().world.Scene().InSubtree<LianLianKanManager>();
}

void LianLianKanManager::OnFirstFrame() {
    clock.onTimeUp = {this, &LianLianKanManager::OnTimeUp};
    lastMove = [this] { return ShowLastMatch(); };
    gameArea->tapped.Add({this, &LianLianKanManager::ClickCell});
    SignalBus::Subscribe<MiniGameItemUsedSignal>({this, [this](const auto& used) { OnItemUsedByKey(used.ItemKey); }});
    Round::OnFirstFrame();
}

// ---- A round

Task LianLianKanManager::Load() {
    const LianLianKanSkinSO* skin = ResolveSkin();
    if (!skin) throw std::runtime_error("初始化失败：未找到可用皮肤。");
    const Boarder* board = levelConfig.Get() ? levelConfig.Get()->GetBoard(level) : nullptr;
    if (!board) throw std::runtime_error(Format("初始化失败：未找到关卡配置，level={0}", level));
    random = Random(static_cast<uint64_t>(MiniGameSeed::Next()));
    tiles = GenerateBoard(*board, *skin);
    gameArea->Show(tiles, *skin);
    PlaySound("tileShuffle");
    // Comes last, so that a load that throws starts no clock.
    clock.Start(timeLimit = board->timeLimit);
    return {};
}

void LianLianKanManager::Clear() {
    ClearTipEffects();
    Select({});
    gameArea->Clear();
}

// A skin in the list with the given id wins. Otherwise it is the default skin or, without one, the
// first in the list that can be had; null means that there is none.
const LianLianKanSkinSO* LianLianKanManager::ResolveSkin(std::string_view skinId) const {
    const LianLianKanSkinSO* usual = defaultSkin.Get().get();
    for (const auto& link : skins) {
        const LianLianKanSkinSO* skin = link.Get().get();
        if (skin && !skinId.empty() && skin->skinId == skinId) return skin;
        if (!usual) usual = skin;
    }
    return usual;
}

Tiles LianLianKanManager::GenerateBoard(const Boarder& board, const LianLianKanSkinSO& skin) {
    const std::vector<const GridInfo*> faces = skin.GetGrids(board.pieceTypeCount, random);
    if (skin.gridBg.empty()) throw std::runtime_error("生成棋盘失败：当前皮肤未配置gridBg。");
    // An odd number would leave a tile without a partner: 35 cells make 17 pairs and one over.
    if (board.OpenCount() % 2 != 0) throw std::runtime_error("棋盘开启格子数为单数，无法生成可配对棋子。");
    if (faces.empty()) throw std::runtime_error("生成棋盘失败：当前皮肤可用grids为空。");
    if (board.OpenCount() == 0) throw std::runtime_error("生成棋盘失败：棋盘没有开启的格子。");
    return Tiles::Deal(board, faces, random);
}

void LianLianKanManager::OnTimeUp() {
    OnGameFailed();
    Log::Info("GameFail");
    Lose(Loss::Time);
}

void LianLianKanManager::GoOn() {
    clock.Add(reviveBonusSeconds);
    Log::Info("Revive +{}s", reviveBonusSeconds);
}

void LianLianKanManager::GameWin() {
    // The level goes up inside this call, before Win, so the line does more than log.
    Log::Info("GameWin, next level={}", ++level);
    Win();
}

Task LianLianKanManager::ShowLastMatch() {
    // The win is announced only once the last link has been seen.
    co_await linking;
    EventCenter::Trigger(MyEventType::GameWin);
}

std::string LianLianKanManager::GetCountdownTimeString() const {
    const int seconds = static_cast<int>(clock.Left());
    return MinutesAndSeconds(seconds);
}

// ---- Taps

void LianLianKanManager::ClickCell(Coordinate at) {
    if (!TakesTaps() || !tiles.At(at)) return;
    if (std::ranges::count(tip, at)) ClearTipEffects();
    // No choice yet, or one of another face: the tap becomes the choice.
    if (!selected || !tiles.AreAlike(*selected, at)) {
        if (selected) gameArea->Bounce(at);
        PlaySound("tilePick");
        return Select(at);
    }
    if (const auto path = tiles.TryFindPath(*selected, at)) return MatchSuccess(*path);
    // A second tap on the chosen tile lets it go with the sound of a pick; a like tile out of
    // reach is a miss.
    PlaySound(selected == at ? "tilePick" : "miss");
    Select({});
}

void LianLianKanManager::Select(std::optional<Coordinate> at) {
    // Changes writes `selected` too; the view and the listeners hear of it just when it differs.
    if (!Changes(selected, at)) return;
    gameArea->MarkSelected(at);
    SelectionChanged(at);
}

void LianLianKanManager::MatchSuccess(const Path& path) {
    for (const Coordinate end : {path.front(), path.back()}) {
        if (std::ranges::count(tip, end)) ClearTipEffects();
        // The bomb comes here too, so the choice is dropped only if it is an end of the path.
        if (selected == end) Select({});
        tiles.Put(end, nullptr);
    }
    PlaySound("tileLink");
    // Set before GameWin, as ShowLastMatch awaits this task; the listeners of OnScored also find
    // the taps shut already.
    linking = Start(ShowMatch(path));
    OnScored();
    if (tiles.IsCleared()) GameWin();
}

// Takes the path by value, since the caller's may be gone while the task still waits. The shuffle
// is part of the task, so no tap comes between the link and the shuffle.
Task LianLianKanManager::ShowMatch(Path path) {
    co_await gameArea->Link(std::move(path));
    if (!tiles.IsCleared() && !tiles.FindAnyMatch()) ShuffleBoard();
}

// A hint would mark two tiles that are no pair any more.
void LianLianKanManager::ShuffleBoard() {
    if (!tiles.Shuffle(random)) return;
    ClearTipEffects();
    gameArea->ShowShuffled(tiles);
    PlaySound("tileShuffle");
}

std::optional<std::pair<Coordinate, Coordinate>> LianLianKanManager::TryGetHintPair() const {
    const auto path = tiles.FindAnyMatch();
    return path ? std::optional(std::pair(path->front(), path->back())) : std::nullopt;
}

// ---- Items

void LianLianKanManager::OnItemUsedByKey(const std::string& key) {
    // An unknown key is only logged; a known one that can do nothing goes to Refuse.
    if (key != ItemKeyBomb && key != ItemKeyTip && key != ItemKeyShuffle)
        return Log::Warning("[LianLianKanManager] 未知道具 key='{}'", key);
    const bool hasActed = key == ItemKeyBomb ? UseBomb() : key == ItemKeyTip ? UseTip() : UseShuffle();
    if (!hasActed) UseItemPanel::Refuse(key);
}

bool LianLianKanManager::UseBomb() {
    const auto path = !TakesTaps() ? std::nullopt : tiles.FindAnyMatch();
    if (!path) return false;
    PlaySound("hit");
    MatchSuccess(*path);
    return true;
}

bool LianLianKanManager::UseTip() {
    const auto pair = !TakesTaps() ? std::nullopt : TryGetHintPair();
    if (!pair) return false;
    // Has to come first: it stops the task of an earlier hint, which could otherwise clear the new
    // marks when its own ten seconds are over.
    ClearTipEffects();
    tip = {pair->first, pair->second};
    tipping = Start(ShowTip());
    return true;
}

bool LianLianKanManager::UseShuffle() {
    if (!TakesTaps()) return false;
    ShuffleBoard();
    return true;
}

Task LianLianKanManager::ShowTip() {
    PlaySound("shimmer");
    gameArea->MarkHint(tip);
    co_await Seconds(TipSeconds, Clock::Scaled);
    ClearTipEffects();
}

void LianLianKanManager::ClearTipEffects() {
    tipping.Stop();
    tip.clear();
    gameArea->MarkHint({});
}

REGISTER(LianLianKanManager)

}  // namespace LianLianKan
