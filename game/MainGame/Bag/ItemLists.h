#pragma once
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// Items that screens treat in a way of their own.
namespace MainGame {
using namespace ReZazerove;

// Held, but not shown in the bag.
struct BagHiddenItemConfigSO {
    static constexpr const char* ResourcesPath = "Config/BagHiddenItemConfig";
    struct Entry {
        std::string itemCode;
        std::string reason;  // a note for designers
        DESCRIBE(Entry, Record, itemCode, reason)
    };
    std::vector<Entry> entries;

    bool IsHidden(std::string_view itemCode) const;
    void OnLoaded() const;
    DESCRIBE(BagHiddenItemConfigSO, Record, entries)
};

// The same by the packaged list; the log says it once for each item.
class BagHiddenItems {
public:
    static bool IsHidden(std::string_view itemCode);
    static void Reset();

private:
    std::set<std::string, std::less<>> logged;
};

// Gained with a show of their own.
struct GetRareItemTableSO {
    static constexpr const char* ResourcesPath = "Config/GetRareItemTable";
    std::vector<std::string> itemCodes;

    bool Contains(std::string_view itemCode) const;
    void OnLoaded() const;
    DESCRIBE(GetRareItemTableSO, Record, itemCodes)
};

}  // namespace MainGame
