#pragma once
#include "MainGame/Data/Tables/TableService.h"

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

private:
    bool Apply(const Roots& roots) override;

    RowsBy<std::string, Entry> entries;
};

}  // namespace MainGame
