#include "PianoTiles/Rules/RowGenerator.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "core/reflection/DataClass.h"

namespace PianoTiles {

REGISTER_DATA(PianoTilesConfigSO, TuneBook)

float PianoTilesConfigSO::SpeedAt(int32_t score) const {
    return std::min(endlessBaseSpeed + endlessSpeedPerScore * static_cast<float>(score), endlessMaxSpeed);
}

RowData RowGenerator::GenerateRowData() {
    RowData row;
    std::vector<int> free;
    for (int column = 0; column < Columns; ++column) {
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
        const bool isContinuing = free.size() < Columns;
        if (random.Chance(config.shortKeyChance)) take(TileKind::Black);
        if (!isContinuing && random.Chance(config.longKeyChance))
            take(TileKind::LongBlack).totalLength = random.Range(config.longKeyMinLength, config.longKeyMaxLength + 1);
    }
    if (free.size() == Columns) take(TileKind::Black);
    ++lineCounter;
    return lastGeneratedRow = row;
}

// "F#5", "Bb4"
static int SemitonesAbove(int octave, std::string_view note) {
    const size_t letter = note.empty() ? note.npos : std::string_view("C D EF G A B").find(note.front());
    const int shift = note.size() != 3 ? 0 : note[1] == '#' ? 1 : note[1] == 'b' ? -1 : 0;
    if (letter == note.npos || note.size() != (shift ? 3u : 2u) || note.back() < '0' || note.back() > '8')
        throw std::invalid_argument("no note: " + std::string(note));
    return (note.back() - '0' - octave) * 12 + static_cast<int>(letter) + shift;
}

std::vector<Tune::Step> Tune::Steps() const {
    std::vector<Step> steps;
    std::istringstream words(notes);
    for (std::string word; words >> word;) {
        if (word == "|") continue;
        const size_t plus = word.find('+');
        steps.push_back({.note = SemitonesAbove(5, word.substr(plus + 1))});
        if (plus != word.npos) steps.back().bass = SemitonesAbove(3, word.substr(0, plus));
    }
    return steps;
}

}  // namespace PianoTiles
