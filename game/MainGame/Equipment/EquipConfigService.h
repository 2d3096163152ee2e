#pragma once
#include <optional>

#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

struct EquipBonusEntry {
    std::string Name, Value;  // "生命上限", "+20分钟"
};

// A slot's piece at one level, in the player's language.
struct EquipConfigInfo {
    std::string Name;
    std::string Icon;  // for EquipIconsSO
    std::string LevelName, Describe;
    std::vector<EquipBonusEntry> Bonuses;
    std::vector<std::string> BonusLines;  // name and value of each bonus
};

struct EquipLevelInfo {
    std::string Name;  // for the gender that was asked for
    std::string NameMale, NameFemale;
};

struct EquipUpgradeConsume {
    std::string ItemCode;
    int32_t Quantity = 0;
    bool IsValid() const { return !ItemCode.empty() && Quantity > 0; }
};

// What the player wears in the slots 1 to 6, and what the next level costs. Gender 1 is male, any other female.
class EquipConfigService final : public Table<EquipConfigService> {
public:
    static constexpr int32_t SlotCount = 6;

    EquipConfigService();

    // A level above the top shows the top piece.
    std::optional<EquipConfigInfo> TryGetEquipInfo(int32_t slot, int32_t level, int32_t gender) const;
    std::string GetTypeName(int32_t slot) const;              // as the player reads it; empty when unknown
    int32_t GetMaxLevel(int32_t slot, int32_t gender) const;  // -1 when unknown
    std::optional<EquipLevelInfo> TryGetLevelInfo(int32_t level, int32_t gender = 1) const;

    // Of the upgrade that reaches `level`.
    const EquipUpgradeConsume* TryGetUpgradeConsume(int32_t level) const;
    int32_t GetUpgradeCost(int32_t level) const;  // in wealth; 0 when it is paid with something else
    // How much of it the player has, in the profile or in the bag; 0 while that is not known.
    static int64_t GetConsumeBalance(std::string_view itemCode);

private:
    struct Piece {
        std::string name, icon, levelName, description;
        std::vector<std::pair<size_t, int32_t>> bonuses;  // which kind, how much
    };
    using Category = RowsBy<int32_t, Piece>;  // the id is the level plus one

    bool Apply(const Roots& roots) override;
    void ReadTypes(const pugi::xml_node& root);
    void ReadCategories(const pugi::xml_node& root);
    void ReadUpgrades(const pugi::xml_node& root);
    void ReadLevelNames(const pugi::xml_node& root);
    const Category* CategoryOf(int32_t slot, int32_t gender) const;

    RowsBy<int32_t, std::string> slotTypeMap, slotNameMap;
    RowsBy<std::string, Category> categoryInfos;
    RowsBy<int32_t, EquipUpgradeConsume> upgradeConsumeMap;
    RowsBy<int32_t, EquipLevelInfo> levelInfoMap;
};

}  // namespace MainGame
