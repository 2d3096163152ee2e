#include "DessertShop/View/ShopScreen.h"

#include "MainGame/Common/WaitsFor.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"

namespace DessertShop {

void ShopScreen::OnEnter() {
    manager = DessertShopManager::Instance();
    if (!manager) return Log::Error("[{}] 找不到 DessertShopManager", Type().name);
    Hear(manager->OnBusyChanged, &ShopScreen::OnBusyChanged);
    OnBusyChanged(manager->IsBusy());
    OnEnterShop();
}

void ShopScreen::OnExit() {
    for (const auto& farewell : std::exchange(farewells, {}))
        if (manager) farewell();
}

void ShopScreen::OnBusyChanged(bool busy) {
    if (busy) Start(Lock());
}

struct ShopScreen::Sign {
    explicit Sign(ShopScreen* screen) : screen(screen) { Count(1); }
    ~Sign() { Count(-1); }
    void Count(int change) const {
        if (screen && screen->waitingSign) screen->waitingSign->SetActive((screen->signs += change) > 0);
    }
    Ref<ShopScreen> screen;
};

// While the shop grows the screen takes no taps, as a second one is not meant. After a second it is free again; the
// button that was pressed goes on waiting.
Task ShopScreen::Lock() {
    const MiniGames::ScreenLock lock(this);
    co_await Seconds(MainGame::DoubleTapSeconds);
    co_await Until([manager = manager] { return !manager || !manager->IsBusy(); }, 1 - MainGame::DoubleTapSeconds);
}

Task ShopScreen::ShowSign(std::function<bool()> isAnswered) {
    if (co_await Until(isAnswered, 1)) co_return;
    const Sign sign(this);
    co_await Until(isAnswered);
}

}  // namespace DessertShop
