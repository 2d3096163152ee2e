/*
 * Ties a screen to the manager while it is shown, and locks it briefly when a command of the shop
 * begins.
 */
#include "DessertShop/View/ShopScreen.h"

#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/Changes.h"

namespace DessertShop {

void ShopScreen::OnEnter() {
    manager = DessertShopManager::Instance();
    if (!manager) return Log::Error("[{}] 找不到 DessertShopManager", Type().name);
    Hear(DessertShopDataService::Current().growth.changed, &ShopScreen::OnBusyChanged);
    OnBusyChanged();
    OnEnterShop();
}

void ShopScreen::OnExit() {
    // The list is emptied first; without a manager the events are left alone.
    for (const auto& farewell : std::exchange(farewells, {}))
        if (manager) farewell();
}

void ShopScreen::OnBusyChanged() {
    // Only the step from idle to busy locks, not each change during it.
    if (Changes(isBusy, DessertShopDataService::Current().growth.IsAnyBusy()) && isBusy)
        Start(Lock([] { return !DessertShopDataService::Current().growth.IsAnyBusy(); }, ReZazerove::DoubleTapSeconds));
}

Task ShopScreen::Lock(std::function<bool()> isAnswered, double atLeast) {
    constexpr double AtMost = 1;
    const MiniGames::ScreenLock lock(this);
    co_await Seconds(atLeast);
    // With 0.3 seconds spent above, 0.7 remain.
    co_await Until(std::move(isAnswered), AtMost - atLeast);
}

}  // namespace DessertShop
