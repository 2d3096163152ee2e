/*
 * Turns the puzzle's two XML tables into the general config and the levels by number. Apply gets
 * both roots, takes the first for the config and the second for the levels, and replaces what was
 * there. The parsers below do the texts within a row: size, regions, cows and colours. Bad pieces
 * are dropped or replaced by defaults, and a level is left out if its size is unusable or its
 * opening cows contradict the answer.
 */
#include "FindNiuniu/FindNiuniuConfig.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Unicode.h"

namespace FindNiuniu {
using namespace FindNiuniuXmlParser;

// ---- Texts

bool FindNiuniuXmlParser::TryParseSize(std::string_view text, int& rows, int& cols) {
    // Both halves start as the whole text, so "7" without a separator becomes 7 by 7, while "6x8"
    // is cut into 6 and 8. A side that can't be read counts as 0 and fails the check at the end.
    std::string_view first = text, second = text;
    for (const std::string_view separator : {"x", "X", "*", "×"})
        if (const size_t at = text.find(separator); at != text.npos)
            first = text.substr(0, at), second = text.substr(at + separator.size());
    rows = ParseInt(first).value_or(0);
    cols = ParseInt(second).value_or(0);
    return std::min(rows, cols) > 0 && std::max(rows, cols) <= LongestSide;
}

std::vector<int> FindNiuniuXmlParser::ParseCells(std::string_view text, int rows, int cols) {
    constexpr std::string_view Digits = "0123456789abcdefghijklmnopqrstuvwxyz";
    std::vector<int> regionOf;
    // Characters that are no digits are skipped, so separators are free: "01|1a" gives 0, 1, 1,
    // 10.
    for (const char character : ToLower(text))
        if (const size_t value = Digits.find(character); value != Digits.npos)
            regionOf.push_back(static_cast<int>(value));
    // Brings the list to exactly one entry per cell: missing ones fall to region 0, surplus ones
    // are cut off.
    regionOf.resize(rows * cols);
    return regionOf;
}

std::vector<bool> FindNiuniuXmlParser::ParseCows(std::string_view text, int rows, int cols) {
    std::vector<bool> cows(rows * cols);
    for (const std::string_view pair : PartsOfCell(text, ';')) {
        const auto parts = PartsOfCell(pair, ',');
        if (parts.size() != 2) continue;
        // An unreadable number becomes -1, which the range check below drops together with cells
        // off the board. In 6 columns "1,2" is cell 1 * 6 + 2 = 8.
        const int row = ParseInt(parts[0]).value_or(-1), col = ParseInt(parts[1]).value_or(-1);
        if (row >= 0 && row < rows && col >= 0 && col < cols) cows[row * cols + col] = true;
    }
    return cows;
}

std::vector<Color> FindNiuniuXmlParser::ParseColors(std::string_view text) {
    std::vector<Color> colors;
    for (const std::string_view piece : PartsOfCell(text, '|')) {
        std::string hex(Trim(piece));
        // Four digits are doubled to eight, "#1234" to "#11223344"; other lengths go to the parser
        // as they are.
        if (hex.size() == 5) hex = {hex[0], hex[1], hex[1], hex[2], hex[2], hex[3], hex[3], hex[4], hex[4]};
        // A bad colour leaves no gap, so those after it move up by one place.
        if (Color color; hex.starts_with('#') && TextForm<Color>::Parse(hex, color)) colors.push_back(color);
    }
    return colors;
}

int FindNiuniuXmlParser::RegionCountOf(const std::vector<int>& regionOf) {
    // Region numbers start at 0, so the count is the highest plus one, unused numbers included: 0,
    // 1 and 10 make 11. The empty list is caught first, since it has no maximum.
    return regionOf.empty() ? 1 : std::ranges::max(regionOf) + 1;
}

// ---- Tables

FindNiuniuConfigService::FindNiuniuConfigService()
    : Table({.name = "找牛牛", .configNames = {ConfigPath, NormalPath}, .required = 2}) {}

int32_t FindNiuniuConfigService::GetPlayableMaxLevel() const {
    // The config may hold levels back but can't promise more than the table has: 60 wanted and 46
    // there give 46, 60 wanted and 100 there give 60. A count of 0 or less means all of them.
    // Without levels the result is still at least 1, which keeps the range valid for the clamp in
    // FindNiuniuManager::FindLevel.
    const int32_t wanted = config ? config->levelCount : 0;
    if (MaxLevel() == 0) return std::max(wanted, 1);
    return wanted > 0 ? std::min(wanted, MaxLevel()) : MaxLevel();
}

bool FindNiuniuConfigService::Apply(const Roots& roots) {
    // The roots come in the order of configNames in the constructor: config first, levels second.
    config = ReadConfig(roots[0]);
    ReadLevels(roots[1]);
    Info(
        Format("配置就绪：关卡 {0} 关（最大 {1}），配色 {2} 色", levels.size(), MaxLevel(), config->cellColors.size()));
    return true;
}

FindNiuniuGameConfig FindNiuniuConfigService::ReadConfig(const pugi::xml_node& root) const {
    FindNiuniuGameConfig read;
    const std::vector<TableRow> rows = RowsOf(root.child("FindNiuNiuConfig"));
    if (rows.empty()) {
        Warn("未找到 FindNiuNiuConfig/info 节点，使用默认总配置");
        return read;
    }
    const TableRow& row = rows.front();
    const auto seconds = [&](const char* column, float usual) {
        return static_cast<float>(ParseDouble(row.Text(column)).value_or(usual));
    };
    // The right side is complete before it is assigned, so read still holds the defaults which
    // stand in for missing columns.
    read = {.levelCount = row.Number("NormalLevelCount").value_or(read.levelCount),
            .life = row.Number("NormalLife").value_or(read.life),
            .timeLimit = seconds("NormalTimeLimit", read.timeLimit),
            .hintCount = row.Number("NormalHintCount").value_or(read.hintCount),
            .star2Seconds = seconds("NormalStar2Seconds", read.star2Seconds),
            .star3Seconds = seconds("NormalStar3Seconds", read.star3Seconds),
            .cellColors = ParseColors(row.Text("CellColorList"))};
    if (read.cellColors.empty()) Warn("CellColorList 为空或解析失败，将使用视图内置调色板");
    // The times are expected to rise, as in 100, 150, 180. Otherwise there is a warning and they
    // are kept as read.
    if (read.star2Seconds > read.timeLimit || read.star2Seconds < read.star3Seconds)
        Warn(Format("星级门槛倒置（star3={0} star2={1} timeLimit={2}），请检查总配置", read.star3Seconds,
                    read.star2Seconds, read.timeLimit));
    return read;
}

void FindNiuniuConfigService::ReadLevels(const pugi::xml_node& root) {
    // The tables can be applied again, and levels gone from the new one must not survive.
    levels.clear();
    int skipped = 0;
    for (const pugi::xml_node group : root.children())
        for (const TableRow& row : RowsOf(group)) {
            // A row without a readable level number is passed over silently and not counted as
            // skipped.
            if (!row.Number("Level")) continue;
            FindNiuniuLevelData data{.level = row.Int("Level"), .guideId = row.Int("GuideId")};
            if (TryParseSize(row.Text("Size"), data.field.Rows, data.field.Cols)) {
                AddLevel(std::move(data), row);
            } else {
                Warn(Format("第 {0} 关 Size 非法，已跳过", data.level));
                ++skipped;
            }
        }
    if (levels.empty())
        Warn("解析到 0 关（检查 xml 是否含 <info Level=... Size=... Cells=...>）");
    else if (skipped > 0)
        Warn(Format("共跳过 {0} 关（Size 非法）", skipped));
}

void FindNiuniuConfigService::AddLevel(FindNiuniuLevelData data, const TableRow& row) {
    // A reference into data, so what is filled in here is stored with the level at the end.
    CowField& field = data.field;
    field.RegionOf = ParseCells(row.Text("Cells"), field.Rows, field.Cols);
    field.RegionCount = RegionCountOf(field.RegionOf);
    data.cows = ParseCows(row.Text("Cows"), field.Rows, field.Cols);
    data.initCows = ParseCows(row.Text("InitCows"), field.Rows, field.Cols);
    for (int cell = 0; cell < field.CellCount(); ++cell)
        if (data.initCows[cell] && !data.cows[cell])  // it would count towards the win
            return Warn(Format("第 {0} 关 InitCows 不在 Cows 之中，已跳过", data.level));
    const auto count = std::count(data.cows.begin(), data.cows.end(), true);
    // One cow for each line of the shorter side is expected, 6 on a board of 6 by 8. Another
    // number gets a warning, but the level is kept.
    if (const int shortSide = std::min(field.Rows, field.Cols); count != shortSide)
        Warn(Format("第 {0} 关牛数 {1} 与短边 {2} 不符（按配置照读，请回编辑器检查）", data.level, count, shortSide));
    // If a level number occurs twice, the later row wins.
    levels[data.level] = data;
}

}  // namespace FindNiuniu
