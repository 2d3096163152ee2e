#pragma once
#include <climits>
#include <optional>

#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

// Ranks: the server's codes ("TS5"), their order as world levels, and their titles. Codes are found whatever their case
// and the blanks around them. Gender 1 is male, any other female.
class RankLevelConfig final : public Table<RankLevelConfig> {
public:
    static constexpr int32_t UnknownLevel = INT_MIN, FallbackMaxLevel = 18;
    struct Entry {
        std::string Code, NameMale, NameFemale;
        int32_t WorldLevel = 0;
        int32_t DTotal = 0;  // what the team must have made
        std::string LocKey;
    };

    RankLevelConfig();

    const std::vector<Entry>& Entries() const { return entries; }  // ascending
    std::vector<std::string> AllRankCodes() const;
    int32_t MaxLevel() const;

    std::optional<int32_t> TryGetLevel(std::string_view rankCode) const;
    int32_t GetLevel(std::string_view rankCode) const { return TryGetLevel(rankCode).value_or(UnknownLevel); }
    std::string GetRankCode(int32_t worldLevel) const;  // empty for an unknown one

    // Empty when there is none.
    std::string GetRawLevelName(int32_t worldLevel, int32_t gender) const;  // in Chinese
    std::string GetLevelName(int32_t worldLevel, int32_t gender) const;
    std::string GetLevelNameOrRaw(std::string_view rankCode, int32_t gender) const;  // at worst the code
    std::string GetTitleKey(int32_t worldLevel) const;
    std::optional<std::string> TryGetTitleKey(std::string_view rankCode) const;
    std::string GetTitleText(std::string_view rankCode, ILocalizationModule* localization) const;

    // Lists such as "3, 5,8"; what is no number is left out.
    static bool ContainsLevel(std::string_view levelList, int32_t worldLevel);
    static std::vector<int32_t> ParseLevels(std::string_view levelList);  // ascending, each once

private:
    bool Apply(const Roots& roots) override;
    void Add(const TableRow& row);

    std::vector<Entry> entries;
    RowsBy<std::string, int32_t> levelByCode;
    RowsBy<int32_t, std::string> codeByLevel;
};

}  // namespace MainGame
