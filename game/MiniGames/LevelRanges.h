#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

// Tables of levels whose rows hold for several levels each, from `levelStart` to `levelEnd`.
namespace MiniGames {

// The first row that has the level; past the table its last one. None only for an empty table.
template <class Row>
const Row* FindLevelRow(const std::vector<Row>& rows, int32_t level) {
    const auto holds = [level](const Row& row) { return row.levelStart <= level && level <= row.levelEnd; };
    const auto found = std::ranges::find_if(rows, holds);
    if (found != rows.end()) return &*found;
    return rows.empty() ? nullptr : &rows.back();
}

// Levels begin at 1, and no row ends before it begins.
template <class Row>
void MendRange(Row& row) {
    row.levelStart = std::max(row.levelStart, 1);
    row.levelEnd = std::max(row.levelEnd, row.levelStart);
}

}  // namespace MiniGames
