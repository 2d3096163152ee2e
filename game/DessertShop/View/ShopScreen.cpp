#include "DessertShop/View/ShopScreen.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ui/widgets/Label.h"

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

Task ShopScreen::LockOrShow(std::function<bool()> isAnswered) {
    {
        const MiniGames::ScreenLock lock(this);
        if (co_await Until(isAnswered, 1)) co_return;
    }
    const Sign sign(this);
    co_await Until(isAnswered);
}

// A start screen in front of the shop. The scene does without it, and opens at the counter.
class DessertShopMainPanel : public ShopScreen {
public:
    DESCRIBE(DessertShopMainPanel, ShopScreen, levelText, coinText, StartGame, LevelUp)

private:
    void OnEnterShop() override {
        Hear(manager->OnLevelChanged, &DessertShopMainPanel::ShowLevel);
        Hear(manager->OnCoinChanged, &DessertShopMainPanel::ShowCoins);
        ShowLevel({manager->CurrentLevel()});
        ShowCoins({manager->TotalCoins(), 0});
    }
    void ShowLevel(const LevelChangedEvent& change) { levelText->SetText(LevelText(change.level)); }
    void ShowCoins(const CoinChangedEvent& change) { coinText->SetText(std::to_string(change.total)); }
    void StartGame() { Panels::Show(DessertShopPanels::GamePanel); }
    void LevelUp() {
        if (manager) manager->LevelUp();
    }

    Ref<Label> levelText, coinText;
};

// How the shop is run; its screen file says it all.
class DessertNotesPanel : public BasePanel {
    DESCRIBE(DessertNotesPanel, BasePanel)
};

// A pop-up that is all content, for a screen about expansions.
class ExtensionPopupPanel : public BasePanel {
    DESCRIBE(ExtensionPopupPanel, BasePanel)
};

REGISTER(DessertShopMainPanel, DessertNotesPanel, ExtensionPopupPanel)

}  // namespace DessertShop
