#pragma once
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/Panels.h"

namespace MainGame {

// One row of a reward.
struct ItemObtainedEntry {
    std::string ItemCode;                // five digits
    std::string DisplayName = ItemCode;  // for an item that the table does not know
    int64_t Quantity = 0;
};

// What ItemObtainedWindow and GetRareItemWindow are shown with.
struct ItemObtainedContext {
    std::vector<ItemObtainedEntry> Items;
};
struct GetRareItemContext {
    std::string Code;
    int64_t Num = 0;
};

// Shows what the player has received: a reveal of its own for each rare item, then the whole list. All of it waits its
// turn among the pop-ups.
//
//     RareItemObtainPresenter::Present({{.ItemCode = "03301", .Quantity = 500}});
struct RareItemObtainPresenter {
    using Entries = std::vector<ItemObtainedEntry>;

    static void Present(const Entries& entries);
    // With a window of the caller's in place of the list.
    static void PresentThenShow(const Entries& entries, const PanelName& followUpPanel, PanelData followUpData = {});
    static int PresentRareOnly(const Entries& entries);  // how many reveals there will be

    static bool NeedsShow(std::string_view itemCode);
    static bool AnyNeedsShow(const std::vector<std::string>& itemCodes);
    // Before a claim is sent, so that the reveal need not load afterwards.
    static void PreloadIfAnyNeedsShow(const std::vector<std::string>& itemCodes);
};

}  // namespace MainGame
