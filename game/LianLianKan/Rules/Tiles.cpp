// A link is looked for with no turn, with one, and then with two: out of the first tile along each of its four rays,
// nearest cell first, and on from there with one turn. That is at most 2 × (width + height) corners for a pair, so
// looking for any pair after every move needs no cache.
#include "LianLianKan/Rules/Tiles.h"
#include "MiniGames/LevelRanges.h"
#include "core/reflection/DataClass.h"

#include <algorithm>
#include <glm/common.hpp>

namespace LianLianKan {

// OnLoaded brings each loaded level row into order once, so later readers can rely on sizes of at
// least 1.
REGISTER_DATA(LianLianKanLevelSO, LianLianKanSkinSO)

// ---- Levels and skins

CellType Boarder::GetCell(Coordinate at) const {
    if (!IsInRange(at)) return CellType::Closed;
    // A cell that the array does not reach counts as open, so a board without stored cells is open
    // throughout.
    return GetIndex(at) < cells.size() ? cells[GetIndex(at)] : CellType::Open;
}

void Boarder::SetCell(Coordinate at, CellType type) {
    EnsureSize();
    if (IsInRange(at)) cells[GetIndex(at)] = type;
}

std::vector<Coordinate> Boarder::OpenCoordinates() const {
    std::vector<Coordinate> open;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (GetCell({x, y}) == CellType::Open) open.emplace_back(x, y);
    return open;
}

// A drawn shape overrules width and height: "##." over "###" makes a board of 3 × 2 with (2, 0)
// closed. The size has to be final before EnsureSize. The first row sets the width, and whatever a
// longer row has beyond it is ignored by SetCell. A '#' does not reopen a cell that is stored as
// closed.
void Boarder::Validate() {
    if (!shape.empty()) {
        width = static_cast<int32_t>(shape.front().size());
        height = static_cast<int32_t>(shape.size());
    }
    for (int32_t* least1 : {&width, &height, &pieceTypeCount}) *least1 = std::max(*least1, 1);
    timeLimit = std::max(timeLimit, 1.0f);
    EnsureSize();
    for (size_t y = 0; y < shape.size(); ++y)
        for (size_t x = 0; x < shape[y].size(); ++x)
            if (shape[y][x] != '#') SetCell({x, y}, CellType::Closed);
}

const LevelBoardConfig* LianLianKanLevelSO::TryGetLevelConfig(int32_t level) const {
    return MiniGames::FindLevelRow(levelConfigs, level);
}

const Boarder* LianLianKanLevelSO::GetBoard(int32_t level) const {
    const LevelBoardConfig* config = TryGetLevelConfig(level);
    return config ? &config->boarder : nullptr;
}

void LianLianKanLevelSO::OnLoaded() {
    for (LevelBoardConfig& config : levelConfigs) {
        MiniGames::MendRange(config);
        config.boarder.Validate();
    }
}

// Takes neighbours from a random start and wraps at the end: of 5 grids, 4 from start 3 are 3, 4,
// 0 and 1. The cap at the size of grids keeps an entry from coming twice. The pointers lead into
// grids.
std::vector<const GridInfo*> LianLianKanSkinSO::GetGrids(int32_t number, Random& random) const {
    std::vector<const GridInfo*> run;
    const int all = static_cast<int>(grids.size()), start = random.Range(all);
    for (int i = 0; i < std::min(number, all); ++i) run.push_back(&grids[static_cast<size_t>((start + i) % all)]);
    return run;
}

const GridInfo* LianLianKanSkinSO::GetGrid(int32_t gridID) const {
    const auto found = std::ranges::find(grids, gridID, &GridInfo::id);
    return found == grids.end() ? nullptr : &*found;
}

// ---- The board

Tiles Tiles::Deal(const Boarder& board, std::span<const GridInfo* const> pool, Random& random) {
    const std::vector<Coordinate> open = board.OpenCoordinates();
    std::vector<const GridInfo*> dealt;
    // Adds a face twice at a time and stops before it would overrun the cells: 10 open cells get
    // 10 tiles, 9 get 8 and the last one stays empty. The pool must not be empty here.
    while (dealt.size() + 1 < open.size())
        dealt.insert(dealt.end(), 2, pool[static_cast<size_t>(random.Range(static_cast<int>(pool.size())))]);
    random.Shuffle(dealt);

    Tiles tiles({board.width, board.height});
    for (size_t i = 0; i < dealt.size(); ++i) tiles.Put(open[i], dealt[i]);
    if (!tiles.FindAnyMatch()) tiles.Shuffle(random);
    return tiles;
}

std::vector<Coordinate> Tiles::Live() const {
    std::vector<Coordinate> live;
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x)
            if (At({x, y})) live.emplace_back(x, y);
    return live;
}

bool Tiles::IsCleared() const {
    return std::ranges::count(faces, nullptr) == std::ssize(faces);
}

bool Tiles::IsStraightClear(Coordinate from, Coordinate to) const {
    // A slanted pair might never be reached: from (0, 0) to (2, 1) the step is (1, 1), which
    // misses the end and goes on.
    if (from.x != to.x && from.y != to.y) return false;
    const Coordinate step = glm::sign(to - from);
    // The ends are not tested, since they may hold the tiles themselves; a corner therefore needs
    // a test of its own in TryFindOneTurn. Cells off the board read as empty.
    for (Coordinate at = from + step; at != to; at += step)
        if (At(at)) return false;
    return true;
}

std::optional<Coordinate> Tiles::TryFindOneTurn(Coordinate from, Coordinate to) const {
    if (from.x == to.x || from.y == to.y) return std::nullopt;
    for (const Coordinate corner : {Coordinate(from.x, to.y), Coordinate(to.x, from.y)})
        if (!At(corner) && IsStraightClear(from, corner) && IsStraightClear(corner, to)) return corner;
    return std::nullopt;
}

std::optional<Path> Tiles::TryFindPath(Coordinate start, Coordinate end) const {
    if (start == end) return std::nullopt;
    if (IsStraightClear(start, end)) return Path{start, end};
    if (const auto corner = TryFindOneTurn(start, end)) return Path{start, *corner, end};
    // In a single row of three tiles the outer two are linked here: from (0, 0) the ray comes to
    // (0, 1), just off the board, turns again at (2, 1) and ends at (2, 0).
    for (const Coordinate step : {Coordinate(-1, 0), Coordinate(1, 0), Coordinate(0, 1), Coordinate(0, -1)})
        for (Coordinate first = start + step; IsInsideExpandedBoard(first) && !At(first); first += step)
            if (const auto second = TryFindOneTurn(first, end)) return Path{start, first, *second, end};
    return std::nullopt;
}

std::optional<Path> Tiles::FindAnyMatch() const {
    const std::vector<Coordinate> live = Live();
    for (auto a = live.begin(); a != live.end(); ++a)
        for (auto b = a + 1; b != live.end(); ++b)
            if (auto path = AreAlike(*a, *b) ? TryFindPath(*a, *b) : std::nullopt) return path;
    return std::nullopt;
}

bool Tiles::Shuffle(Random& random) {
    const std::vector<Coordinate> live = Live();
    // Two tiles that exchange their faces are the same pair in the same places, so shuffling could
    // not help them.
    if (live.size() < 3) return false;
    std::vector<const GridInfo*> held;
    for (const Coordinate at : live) held.push_back(At(at));
    // Only faces move, the occupied cells stay the same. When the attempts are spent the last
    // arrangement remains and the result is still true, so true is no promise of a link.
    for (int attempt = 0; attempt < ShuffleAttempts; ++attempt) {
        random.Shuffle(held);
        for (size_t i = 0; i < live.size(); ++i) Put(live[i], held[i]);
        if (FindAnyMatch()) break;
    }
    return true;
}

}  // namespace LianLianKan
