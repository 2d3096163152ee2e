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
    for (const auto& farewell : std::exchange(farewells, {}))
        if (manager) farewell();
}

void ShopScreen::OnBusyChanged() {
    if (Changes(isBusy, DessertShopDataService::Current().growth.IsAnyBusy()) && isBusy) Start(Lock());
}

// While the shop grows the screen takes no taps, as a second one is not meant. After a second it is free again; the
// button that was pressed goes on waiting.
Task ShopScreen::Lock() {
    const MiniGames::ScreenLock lock(this);
    co_await Seconds(ReZazerove::DoubleTapSeconds);
    co_await Until([] { return !DessertShopDataService::Current().growth.IsAnyBusy(); },
                   1 - ReZazerove::DoubleTapSeconds);
}

}  // namespace DessertShop
