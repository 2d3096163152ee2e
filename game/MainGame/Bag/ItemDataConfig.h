#pragma once
#include <optional>

#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

// The table of all items: what a five-digit code ("03301") stands for, in the language in force.
class ItemDataConfig final : public Table<ItemDataConfig> {
public:
    struct Entry {
        std::string code;
        int32_t itemId = 0;
        std::string name, iconName, description, rarity;
        std::string obtainPath;  // how to get it, in Chinese
        bool showInShop = false;
    };

    ItemDataConfig();

    // None for an unknown code, and while the table is not there. Good until the language changes.
    const Entry* TryGetByCode(std::string_view code) const;
    const Entry* TryGet(int32_t itemCode) const;
    // None also where the table leaves it empty.
    std::optional<std::string> TryGetItemName(int32_t itemCode) const { return Text(itemCode, &Entry::name); }
    std::optional<std::string> TryGetDescription(int32_t itemCode) const { return Text(itemCode, &Entry::description); }
    std::optional<std::string> TryGetObtainPath(int32_t itemCode) const { return Text(itemCode, &Entry::obtainPath); }

private:
    bool Apply(const Roots& roots) override;
    std::optional<std::string> Text(int32_t itemCode, std::string Entry::* column) const;

    RowsBy<std::string, Entry> entries;
};

}  // namespace MainGame
