#pragma once
#include <array>

#include "MiniGames/MiniGames.h"
#include "core/maths/Random.h"

// Tile tapping: rows of four come down, and their dark tiles are tapped from the bottom up.
namespace PianoTiles {
using namespace MiniGames;

enum class GameMode : int32_t { Classic, Endless };
enum class TileKind : int32_t { White, Black, LongBlack };

// A long tile has an entry in each row that it covers; that of its head has the index 0.
struct PianoTileData {
    TileKind kind = TileKind::White;
    int32_t line = 0, indexInLine = 0;
    int32_t totalLength = 1, index = 0;

    bool WantsTap() const { return kind != TileKind::White && index == 0; }
};
inline constexpr int Columns = 4;
using RowData = std::array<PianoTileData, Columns>;

struct GameResult {
    GameMode mode = GameMode::Classic;
    int32_t score = 0;
    float timeUsed = 0;
};

// Lengths are units of the board, times seconds.
struct PianoTilesConfigSO {
    float classicDuration = 60, endlessBaseSpeed = 300, endlessSpeedPerScore = 2, endlessMaxSpeed = 1200;
    float rowHeight = 160;
    int32_t visibleRowCount = 8, poolMaxSize = 16, longKeyMinLength = 2, longKeyMaxLength = 4;
    float shortKeyChance = 0.35f, longKeyChance = 0.2f;

    float SpeedAt(int32_t score) const;
    DESCRIBE(PianoTilesConfigSO, Record, classicDuration, endlessBaseSpeed, endlessSpeedPerScore, endlessMaxSpeed,
             rowHeight, visibleRowCount, poolMaxSize, longKeyMinLength, longKeyMaxLength, shortKeyChance, longKeyChance)
};

// The rows of one game. Each has something to tap or to hold, and one long tile at most.
class RowGenerator {
public:
    RowGenerator(const PianoTilesConfigSO& config, GameMode mode, uint64_t seed)
        : config(config), mode(mode), random(seed) {}
    RowData GenerateRowData();

private:
    PianoTilesConfigSO config;
    GameMode mode;
    Random random;
    RowData lastGeneratedRow;
    int32_t lineCounter = 0;
};

}  // namespace PianoTiles
