/*
 * Builds the board row by row, each from the one before it. Long tiles that are not yet complete
 * go on in their columns first, Endless then draws at random among the columns left, and a row
 * that is still all white gets one black tile. The finished row is kept as the basis of the next
 * call.
 */
#include "PianoTiles/Rules/RowGenerator.h"

#include <algorithm>

#include "core/reflection/DataClass.h"

namespace PianoTiles {

REGISTER_DATA(PianoTilesConfigSO)

float PianoTilesConfigSO::SpeedAt(int32_t score) const {
    return std::min(endlessBaseSpeed + endlessSpeedPerScore * static_cast<float>(score), endlessMaxSpeed);
}

RowData RowGenerator::GenerateRowData() {
    RowData row;
    std::vector<int> free;
    for (int column = 0; column < Columns; ++column) {
        // A length of 3 gives the indexes 0, 1 and 2; after that 2 + 1 < 3 fails and the column is
        // free. Default tiles fail it too, so the first row has four free columns.
        if (const PianoTileData& below = lastGeneratedRow[column]; below.index + 1 < below.totalLength) {
            row[column] = {TileKind::LongBlack, lineCounter, column, below.totalLength, below.index + 1};
        } else {
            row[column] = {TileKind::White, lineCounter, column};
            free.push_back(column);
        }
    }
    const auto take = [&](TileKind kind) -> PianoTileData& {
        const int column = free[random.Range(static_cast<int>(free.size()))];
        std::erase(free, column);
        row[column].kind = kind;
        return row[column];
    };

    if (mode == GameMode::Endless) {
        // Read before the short key is drawn, which shrinks free as well and would look like a
        // long tile going on.
        const bool isContinuing = free.size() < Columns;
        if (random.Chance(config.shortKeyChance)) take(TileKind::Black);
        if (!isContinuing && random.Chance(config.longKeyChance))
            take(TileKind::LongBlack).totalLength = random.Range(config.longKeyMinLength, config.longKeyMaxLength + 1);
    }
    if (free.size() == Columns) take(TileKind::Black);
    ++lineCounter;
    return lastGeneratedRow = row;
}

}  // namespace PianoTiles
