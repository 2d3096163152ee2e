/*
 * Turns the four equipment tables into lookup maps, and answers what a slot's piece is called,
 * looks like, gives and costs to upgrade. Apply fills the maps from the table roots, with one
 * reader for each table. A piece is then found in two steps: the slot leads to its type name, and
 * the type name with a gender suffix leads to a category whose rows are keyed by level plus one.
 * Text is localized when it is asked for, not when it is read.
 */
#include "MainGame/Equipment/EquipConfigService.h"

#include <algorithm>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Core/Tables/TableRow.h"
#include "MainGame/Profile/UserDataService.h"

namespace MainGame {
namespace {

constexpr const char *MaleCategorySuffix = "_Male", *FemaleCategorySuffix = "_Female";

// The column is looked up in the table rows as it stands, while name and format go through
// localization first. {0} is where the amount goes.
struct BonusKind {
    const char *column, *name, *format;
};
// In the order in which they are shown.
constexpr BonusKind BonusKinds[] = {
    {"Power", "体力上限", "+{0}分钟"},
    {"HP", "生命上限", "+{0}分钟"},
    {"CD", "复活等待时间", "-{0}分钟"},
    {"ReduceTime", "派遣时间", "-{0}%"},
    {"Bonus_IQ", "IQ", "+{0}%"},
    {"Bonus_EQ", "EQ", "+{0}%"},
    {"Bonus_AQ", "AQ", "+{0}%"},
    {"EQ", "思维", "+{0}"},
    {"IQ", "认知", "+{0}"},
    {"AQ", "意志", "+{0}"},
    {"Intimacy", "亲密度", "+{0}%"},
    {"ShopBonus", "甜品店收益", "+{0}%"},
    {"GameBonus", "小游戏奖励", "+{0}%"},
    {"TrafficBonus", "派遣金币", "+{0}%"},
    {"BonusRate", "派遣奖励概率", "+{0}%"},
};
// The time that a tool saves is another one.
constexpr BonusKind ToolTime = {"ReduceTime", "培训时长", "-{0}分钟"};

// The column is compared by content, not by pointer. Before localization, an amount of 10 under
// ReduceTime reads 培训时长 "-10分钟" for a Tool and 派遣时间 "-10%" for other types.
EquipBonusEntry BonusOf(const BonusKind& usual, int32_t amount, std::string_view typeName) {
    const BonusKind& kind = typeName == "Tool" && std::string_view(usual.column) == ToolTime.column ? ToolTime : usual;
    return {TableService::LocalizeDisplay(kind.name), Format(TableService::LocalizeDisplay(kind.format), amount)};
}

}  // namespace

// Apply takes the roots by their position in this list, so the two must change together.
EquipConfigService::EquipConfigService()
    : Table({.name = "EquipConfigService",
             .configNames = {DataConfig::EquipType, DataConfig::Equips, DataConfig::EquipUpgradeComsume,
                             DataConfig::EquipLevels},
             .required = 2}) {}

// ---- Queries

const EquipConfigService::Category* EquipConfigService::CategoryOf(int32_t slot, int32_t gender) const {
    const std::string* type = FindRow(slotTypeMap, slot);
    if (!type) return nullptr;
    // For type "Tool" and gender 2 the order is Tool_Female, Tool_Male, then plain Tool. A type
    // drawn for one gender alone thus still shows for the other.
    const Category* own = FindRow(categoryInfos, *type + MaleCategorySuffix);
    const Category* other = FindRow(categoryInfos, *type + FemaleCategorySuffix);
    if (gender != 1) std::swap(own, other);
    return own ? own : other ? other : FindRow(categoryInfos, *type);
}

int32_t EquipConfigService::GetMaxLevel(int32_t slot, int32_t gender) const {
    const Category* category = CategoryOf(slot, gender);
    // The last key is the highest id, so ids 1 to 11 give level 10. The lower bound of 1 keeps the
    // result at 0 or more, which leaves -1 to mean an unknown slot or category.
    return category ? std::max(category->rbegin()->first, 1) - 1 : -1;
}

std::optional<EquipConfigInfo> EquipConfigService::TryGetEquipInfo(int32_t slot, int32_t level, int32_t gender) const {
    const Category* category = level < 0 ? nullptr : CategoryOf(slot, gender);
    // With a top level of 10, level 25 is cut to 10 and finds id 11. Cutting before adding one
    // also keeps INT32_MAX from overflowing. A gap in the ids yields nothing.
    const Piece* piece = category ? FindRow(*category, std::min(level, GetMaxLevel(slot, gender)) + 1) : nullptr;
    if (!piece) return std::nullopt;
    EquipConfigInfo info{.Name = LocalizeDisplay(piece->name),
                         .Icon = piece->icon,
                         .LevelName = LocalizeDisplay(piece->levelName),
                         .Describe = LocalizeDisplay(piece->description)};
    for (const auto& [kind, amount] : piece->bonuses) {
        // at() finds its key here, because CategoryOf has already looked up this slot in the same
        // map.
        const auto& bonus = info.Bonuses.emplace_back(BonusOf(BonusKinds[kind], amount, slotTypeMap.at(slot)));
        info.BonusLines.push_back(bonus.Name + " " + bonus.Value);
    }
    return info;
}

std::string EquipConfigService::GetTypeName(int32_t slot) const {
    const std::string* name = FindRow(slotNameMap, slot);
    return name ? LocalizeDisplay(*name) : "";
}

std::optional<EquipLevelInfo> EquipConfigService::TryGetLevelInfo(int32_t level, int32_t gender) const {
    const EquipLevelInfo* names = FindRow(levelInfoMap, level);
    if (!names) return std::nullopt;
    const std::string male = LocalizeDisplay(names->NameMale), female = LocalizeDisplay(names->NameFemale);
    // The stored Name is the male one whatever the gender, so the answer is built anew rather than
    // copied from the row.
    return EquipLevelInfo{gender == 1 ? male : female, male, female};
}

const EquipUpgradeConsume* EquipConfigService::TryGetUpgradeConsume(int32_t level) const {
    // Levels are counted by where the upgrade ends, so nothing leads to level 0.
    return level > 0 ? FindRow(upgradeConsumeMap, level) : nullptr;
}

int32_t EquipConfigService::GetUpgradeCost(int32_t level) const {
    const EquipUpgradeConsume* consume = TryGetUpgradeConsume(level);
    return consume && consume->ItemCode == ECGlobal::GwItemCode ? consume->Quantity : 0;
}

int64_t EquipConfigService::GetConsumeBalance(std::string_view itemCode) {
    const UserData* profile = UserDataService::Current().Profile();
    // These two currencies are kept in the profile, and other items are counted in the bag.
    if (itemCode == ECGlobal::GwItemCode) return profile ? profile->Gold : 0;
    if (itemCode == ECGlobal::CoinItemCode) return profile ? static_cast<int64_t>(profile->Coin) : 0;
    return BagDataService::Current().TryGetQty(itemCode).value_or(0);
}

// ---- The four tables

bool EquipConfigService::Apply(const Roots& roots) {
    ReadTypes(roots[0]);
    ReadCategories(roots[1]);
    ReadUpgrades(roots[2]);
    ReadLevelNames(roots[3]);
    // Counted for the log alone: upgrades paid with another item are in the map but not in this
    // number.
    const auto paidInWealth = std::ranges::count(upgradeConsumeMap, ECGlobal::GwItemCode,
                                                 [](const auto& upgrade) { return upgrade.second.ItemCode; });
    Info(Format("配置加载完成: slotTypeMap={0}, categories={1}, upgradeCost={2}, levelInfo={3}", slotTypeMap.size(),
                categoryInfos.size(), paidInWealth, levelInfoMap.size()));
    return true;
}

void EquipConfigService::ReadTypes(const pugi::xml_node& root) {
    for (const TableRow& row : RowsOf(root.child("EquipType"))) {
        const int32_t slot = row.Int("Type");
        // Slots outside 1 to 6 are dropped here, so the queries find no type for them.
        if (slot < 1 || slot > SlotCount || row.Text("TypeName").empty()) continue;
        slotTypeMap[slot] = row.Text("TypeName");
        // A blank name leaves the slot without an entry, and GetTypeName then answers with an
        // empty string.
        if (const std::string name = row.Trimmed("Name"); !name.empty()) slotNameMap[slot] = name;
    }
}

void EquipConfigService::ReadCategories(const pugi::xml_node& root) {
    // The element's own name becomes the key, so it must be spelled as CategoryOf builds it: type
    // name, then suffix.
    for (const pugi::xml_node section : root.children()) {
        Category category;
        for (const TableRow& row : RowsOf(section)) {
            const auto id = row.Number("ID");
            if (!id) continue;
            Piece piece{row.Text("Name"), row.Text("Icon"), row.Text("LevelName"), row.Text("Describe"), {}};
            // Walking the kinds in their display order stores the bonuses in that order too. A
            // column without a number adds no bonus.
            for (size_t kind = 0; kind < std::size(BonusKinds); ++kind)
                if (const auto amount = row.Number(BonusKinds[kind].column)) piece.bonuses.emplace_back(kind, *amount);
            category[*id] = std::move(piece);
        }
        // GetMaxLevel reads the last row without asking whether there is one, so an empty category
        // must not get in.
        if (!category.empty()) categoryInfos[section.name()] = std::move(category);
    }
}

void EquipConfigService::ReadUpgrades(const pugi::xml_node& root) {
    for (const TableRow& row : RowsOf(root.child("EquipUpgradeComsume"))) {
        const std::string cell = row.Text("Comsume");
        const auto parts = PartsOfCell(cell, '|');
        const auto level = row.Number("Level");
        if (!level || parts.size() < 2) continue;
        // The cell holds item code and quantity, parted by "|". A quantity that is no number
        // becomes 0, and IsValid then rejects the row.
        const EquipUpgradeConsume consume{std::string(parts[0]), ParseInt(parts[1]).value_or(0)};
        if (consume.IsValid()) upgradeConsumeMap[*level] = consume;
    }
}

void EquipConfigService::ReadLevelNames(const pugi::xml_node& root) {
    for (const TableRow& row : RowsOf(root.child("EquipLevels"))) {
        const auto [male, female] = row.NamesByGender();
        if (const auto level = row.Number("Level")) levelInfoMap[*level] = {male, male, female};
    }
}

}  // namespace MainGame
