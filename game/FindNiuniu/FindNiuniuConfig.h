#pragma once
#include "FindNiuniu/Rules/CowBoard.h"
#include "MainGame/Core/Tables/TableService.h"
#include "MiniGames/MiniGames.h"
#include "core/maths/Color.h"

namespace FindNiuniu {
using namespace MiniGames;

// What all levels share. No stars are given: their times are only carried along.
struct FindNiuniuGameConfig {
    int32_t levelCount = 60, life = 5;
    float timeLimit = 180;
    int32_t hintCount = 3;
    float star2Seconds = 150, star3Seconds = 100;
    std::vector<Color> cellColors;
};

struct FindNiuniuLevelData {
    int32_t level = 1;
    CowField field;
    std::vector<bool> cows, initCows;  // by cell
    int32_t guideId = 0;
};

struct FindNiuniuRoundConfig {
    int32_t level = 1, rows = 5, cols = 5, life = 5;
    float timeLimit = 180;
    int32_t hintCount = 3;
    float star2Seconds = 150, star3Seconds = 100, reviveAddTime = 60;
    int32_t reviveAddLife = 2;
    bool autoCross = true;
};

// For whoever would open the scene at a level of his choice.
struct FindNiuniuStartConfig {
    int32_t level = 1, seed = 0;
};
namespace FindNiuniuSceneParamKeys {
inline constexpr const char* FindNiuniuParam = "FindNiuniuParam";
}

// What is not understood is left out or keeps its default.
namespace FindNiuniuXmlParser {
inline constexpr int LongestSide = 32;
bool TryParseSize(std::string_view text, int& rows, int& cols);          // "7", "6x8"
std::vector<int> ParseCells(std::string_view text, int rows, int cols);  // "01|1a": a digit of base 36 for each cell
std::vector<bool> ParseCows(std::string_view text, int rows, int cols);  // "0,1;2,3": rows and columns
std::vector<Color> ParseColors(std::string_view text);                   // "#F00|#00FF00"
int RegionCountOf(const std::vector<int>& regionOf);
}  // namespace FindNiuniuXmlParser

// The puzzle's two tables.
class FindNiuniuConfigService final : public Table<FindNiuniuConfigService> {
public:
    static constexpr std::string_view ConfigPath = "output_client/FindNiuNiu/FindNiuNiuConfig.xml",
                                      NormalPath = "output_client/FindNiuNiu/Normal/FindNiuNiuNormal_0001.xml";
    FindNiuniuConfigService();

    const FindNiuniuGameConfig* Config() const { return config ? &*config : nullptr; }
    const FindNiuniuLevelData* TryGetLevel(int32_t level) const { return FindRow(levels, level); }
    int32_t MaxLevel() const { return levels.empty() ? 0 : std::max(levels.rbegin()->first, 0); }
    int32_t GetPlayableMaxLevel() const;  // at least 1

    bool Apply(const Roots& roots) override;

private:
    FindNiuniuGameConfig ReadConfig(const pugi::xml_node& root) const;
    void ReadLevels(const pugi::xml_node& root);
    void AddLevel(FindNiuniuLevelData data, const TableRow& row);

    std::optional<FindNiuniuGameConfig> config;
    RowsBy<int32_t, FindNiuniuLevelData> levels;
};

}  // namespace FindNiuniu
