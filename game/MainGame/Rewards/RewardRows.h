#pragma once
#include "MainGame/Core/Telling.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"

// From the server's lists of rewards, whose entries have an `itemCode` and a `quantity`, to what the player is shown.
namespace MainGame {

// Those without a code are left out.
template <class Rewards>
RareItemObtainPresenter::Entries ToObtainedEntries(const Rewards& rewards) {
    RareItemObtainPresenter::Entries entries;
    for (const auto& reward : rewards)
        if (!reward.itemCode.empty()) entries.push_back({.ItemCode = reward.itemCode, .Quantity = reward.quantity});
    return entries;
}

template <class Rewards>
void PreloadRevealFor(const Rewards& rewards) {
    std::vector<std::string> codes;
    for (const auto& reward : rewards) codes.push_back(reward.itemCode);
    RareItemObtainPresenter::PreloadIfAnyNeedsShow(codes);
}

// With nothing to show, a toast says that it has worked.
inline void PresentOrToast(const RareItemObtainPresenter::Entries& entries, std::string_view toast) {
    if (entries.empty()) return ToastInTurn(std::string(toast));
    RareItemObtainPresenter::Present(entries);
}

}  // namespace MainGame
