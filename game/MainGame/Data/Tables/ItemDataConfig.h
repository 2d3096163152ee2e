#pragma once
#include <cstdint>
#include <string>
#include <unordered_map>

#include "MainGame/Data/Tables/DataManager.h"

namespace MainGame {

// The table of all items: what a five-digit code ("03301") stands for, in the language in force.
class ItemDataConfig final : public TableService {
public:
    struct Entry {
        std::string code;
        int32_t itemId = 0;
        std::string name, iconName, description, rarity;
        std::string obtainPath;  // how to get it, in Chinese
        bool showInShop = false;
    };

    ItemDataConfig() : TableService({DataConfig::ItemData}) {}
    static ItemDataConfig& Instance();

    // None for an unknown code, and while the table is not there.
    const Entry* TryGetByCode(std::string_view code) const;
    const Entry* TryGet(int32_t itemCode) const;

protected:
    bool Apply(const Roots& roots) override;

private:
    std::unordered_map<std::string, Entry> entries;
};

}  // namespace MainGame
