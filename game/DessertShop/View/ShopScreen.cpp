#include "DessertShop/View/ShopScreen.h"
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
    if (busy) Await([manager = manager] { return !manager || !manager->IsBusy(); });
}

struct ShopScreen::Sign {
    explicit Sign(ShopScreen* screen) : screen(screen) { Count(1); }
    ~Sign() { Count(-1); }
    void Count(int change) const {
        if (screen && screen->waitingSign) screen->waitingSign->SetActive((screen->signs += change) > 0);
    }
    Ref<ShopScreen> screen;
};

Task ShopScreen::Lock(std::function<bool()> isAnswered) {
    const MiniGames::ScreenLock lock(this);
    co_await Until(isAnswered, 1);
}

Task ShopScreen::ShowSign(std::function<bool()> isAnswered) {
    if (co_await Until(isAnswered, 1)) co_return;
    const Sign sign(this);
    co_await Until(isAnswered);
}

}  // namespace DessertShop
