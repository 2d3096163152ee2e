/*
 * Gets from a level number to a parked lot. OnLoaded first reads the drawn shapes into cells,
 * SelectBoardPreset then picks a shape for the level, and PackCars fills it by way of a Packer
 * that lives for that one call. The Packer keeps two grids of the same size in step: the lot
 * itself and the room left around each free cell. Shape and packing can share one Random, so a
 * seed gives the same lot again only if both are called in the same order.
 */
#include "MoveCars/Rules/Levels.h"

#include <algorithm>
#include <array>
#include <optional>

#include "core/Log.h"
#include "core/reflection/DataClass.h"

namespace MoveCars {

REGISTER_DATA(LevelConfig_SO)

// ---- Shapes

bool BoardPreset::Has(int32_t r, int32_t c) const {
    return std::ssize(flatData) == rows * cols && r >= 0 && r < rows && c >= 0 && c < cols;
}

void BoardPreset::SetCell(int32_t r, int32_t c, int32_t value) {
    if (Has(r, c)) flatData[static_cast<size_t>(c + r * cols)] = value;
}

void BoardPreset::Resize(int32_t newRows, int32_t newCols) {
    rows = newRows;
    cols = newCols;
    flatData.assign(static_cast<size_t>(rows * cols), 1);
}

int32_t BoardPreset::GetTotalGridCount() const {
    return static_cast<int32_t>(std::ranges::count(flatData, 1));
}

void BoardPreset::ReadShape() {
    // A preset without a drawing keeps the cells it was given directly.
    if (shape.empty()) return;
    Resize(static_cast<int32_t>(shape.size()), static_cast<int32_t>(shape[0].size()));
    for (int32_t r = 0; r < rows; ++r) {
        const std::string& row = shape[static_cast<size_t>(r)];
        // The first row sets the width. A shorter row is filled up with holes and a longer one cut
        // off: "###" above "#" gives 1 1 1 and 1 0 0.
        for (int32_t c = 0; c < cols; ++c) SetCell(r, c, c < std::ssize(row) && row[static_cast<size_t>(c)] == '#');
    }
}

bool LevelConfig::Covers(int32_t level) const {
    // {5, 3} covers 3, 4 and 5, a single 7 covers just level 7, and an empty list covers nothing.
    return !关卡区间.empty() && std::ranges::min(关卡区间) <= level && level <= std::ranges::max(关卡区间);
}

// The first entry that covers the level and has shapes wins; one without shapes is passed over.
// The result refers into this config, so the config has to outlive it.
const BoardPreset& LevelConfig_SO::SelectBoardPreset(int32_t level, Random& random) const {
    for (const LevelConfig& entry : 关卡配置)
        if (const auto& presets = entry.棋盘预设; entry.Covers(level) && !presets.empty())
            return presets[static_cast<size_t>(random.Range(static_cast<int>(presets.size())))];
    return 默认预设;
}

const BoardPreset& LevelConfig_SO::GetBoardPresetByName(std::string_view name) const {
    for (const LevelConfig& entry : 关卡配置)
        for (const BoardPreset& preset : entry.棋盘预设)
            if (preset.name == name) return preset;
    return 默认预设;
}

void LevelConfig_SO::OnLoaded() {
    默认预设.ReadShape();
    for (LevelConfig& entry : 关卡配置)
        for (BoardPreset& preset : entry.棋盘预设) preset.ReadShape();
}

// ---- Packing
//
// A free cell has as much room as it has sides without a car, and the next car mostly starts where there is least. So
// the lot fills tightly from its middle outwards. A seed stands for a board: the order of the draws must not change.

namespace {
class Packer {
public:
    Packer(const BoardPreset& preset, const PackingRules& rules, Random& random)
        : lot(preset.cols, preset.rows),
          rules(rules),
          random(random),
          shortest(std::max(1, std::min(rules.carLength.x, rules.carLength.y))),
          longest(std::max(rules.carLength.x, rules.carLength.y)) {
        // Row by row, as Room() counts. Cells at the edge or beside a hole start with 4 too: cars
        // alone make a place tight.
        for (int y = 0; y < preset.rows; ++y)
            for (int x = 0; x < preset.cols; ++x) room.push_back(preset.GetCell(y, x) == 1 ? 4 : 0);
    }

    Lot Pack() {
        constexpr int MostCars = 1001;
        int length = RandomCarLength();
        std::optional<glm::ivec2> tail = FirstPosition(length);
        while (!tail && length > shortest) tail = FirstPosition(--length);
        if (!tail) return lot;
        Place(*tail, length);
        tail = Choose(BuildTiers(), length);
        while (tail && lot.Total() < MostCars) {
            Place(*tail, length);
            const Tiers tiers = BuildTiers();
            // A new length is drawn for each car, and where it fits nowhere in these tiers shorter
            // ones are tried: 3, then 2. Packing ends when the shortest finds no place either.
            tail = Choose(tiers, length = RandomCarLength());
            while (!tail && length > shortest) tail = Choose(tiers, --length);
        }
        if (lot.Total() == MostCars) Log::Error("生成车辆时达到最大循环次数，可能进入死循环，请检查代码");
        return lot;
    }

private:
    using Tiers = std::array<std::vector<glm::ivec2>, 3>;  // free cells with the least room, the next, the third

    int& Room(glm::ivec2 cell) { return room[static_cast<size_t>(cell.x + cell.y * lot.Size().x)]; }
    int RandomCarLength() { return random.Range(shortest, longest + 1); }

    bool IsValueInDirection(const SolveCarState& car) {
        for (int k = 0; k < car.length; ++k)
            if (!lot.Contains(car.Cell(k)) || Room(car.Cell(k)) == 0) return false;
        return true;
    }

    // The order of the directions matters, as Place picks from this list by a drawn number.
    std::vector<Direction> IsValuePos(glm::ivec2 tail, int length) {
        std::vector<Direction> fitting;
        for (const Direction direction : {Direction::Up, Direction::Down, Direction::Left, Direction::Right})
            if (IsValueInDirection({tail, direction, length})) fitting.push_back(direction);
        return fitting;
    }

    // The middle, or the nearest on a spiral around it.
    std::optional<glm::ivec2> FirstPosition(int length) {
        constexpr Direction Legs[] = {Direction::Down, Direction::Right, Direction::Up, Direction::Left};
        // On 8 × 6 it starts at (3, 2) and goes on to (3, 3), (4, 3), (4, 2), with legs of 1, 1,
        // 2, 2, 3, 3 steps. Where the spiral runs off the lot nothing fits, so those cells are
        // just passed.
        glm::ivec2 cell = (lot.Size() - 1) / 2;
        for (int leg = 0; leg / 2 <= std::max(lot.Size().x, lot.Size().y); ++leg)
            for (int step = 0; step <= leg / 2; ++step, cell += ToInt2(Legs[leg % 4]))
                if (!IsValuePos(cell, length).empty()) return cell;
        return {};
    }

    Tiers BuildTiers() {
        std::array<std::vector<glm::ivec2>, 5> byRoom;
        for (int y = 0; y < lot.Size().y; ++y)
            for (int x = 0; x < lot.Size().x; ++x)
                if (const int value = Room({x, y})) byRoom[static_cast<size_t>(value)].emplace_back(x, y);
        Tiers tiers;
        size_t next = 0;
        // Empty groups are skipped: with rooms 2 and 4 present these become the first and second
        // tier. With all of 1 to 4 present, the cells with 4 are left out.
        for (auto& cells : byRoom)
            if (!cells.empty() && next < tiers.size()) tiers[next++] = std::move(cells);
        return tiers;
    }

    std::optional<glm::ivec2> Choose(const Tiers& tiers, int length) {
        // The number is drawn before the tier is looked at; the other way round an empty tier
        // would save a draw and shift all that follow.
        const size_t first = random.Real() < rules.perturbation && !tiers[0].empty() ? 0 : 1;
        // The loop works on copies, so the erasing below leaves `tiers` whole for the next,
        // shorter try.
        for (std::vector<glm::ivec2> cells : {tiers[first], tiers[2]})
            while (!cells.empty()) {
                const auto cell = cells.begin() + random.Range(static_cast<int>(cells.size()));
                if (!IsValuePos(*cell, length).empty()) return *cell;
                cells.erase(cell);
            }
        return {};
    }

    // Needs a tail where at least one direction fits, as FirstPosition and Choose return it. A
    // later turn keeps the car on the same cells, so neither grid has to change.
    void Place(glm::ivec2 tail, int length) {
        const std::vector<Direction> fitting = IsValuePos(tail, length);
        const SolveCarState car{tail, fitting[static_cast<size_t>(random.Range(static_cast<int>(fitting.size())))],
                                length};
        const int index = lot.Add(car);
        for (int k = 0; k < length; ++k) {
            Room(car.Cell(k)) = 0;
            for (const Direction side : {Direction::Up, Direction::Down, Direction::Left, Direction::Right})
                if (const glm::ivec2 cell = car.Cell(k) + ToInt2(side); lot.Contains(cell) && Room(cell) > 0)
                    --Room(cell);
        }
        // Two that face each other on one line could never pass.
        for (int k = length; lot.Contains(car.Cell(k)); ++k)
            if (const int other = lot.CarAt(car.Cell(k));
                other != Lot::Free && IsReverse(lot[other].direction, car.direction))
                return lot.TurnRound(index);
    }

    Lot lot;
    // Borrowed from the caller of PackCars, like the Random, which is left advanced by all the
    // draws made here.
    const PackingRules& rules;
    Random& random;
    const int shortest, longest;
    std::vector<int> room;  // 0 for holes and cars too
};
}  // namespace

Lot PackCars(const BoardPreset& preset, const PackingRules& rules, Random& random) {
    return Packer(preset, rules, random).Pack();
}

}  // namespace MoveCars
