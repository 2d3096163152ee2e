#include "DessertShop/View/ShopScreen.h"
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
    OnBusyChanged(false);
}

void ShopScreen::OnBusyChanged(bool busy) {
    if (std::exchange(isLockedByWrite, busy) != busy) SetInputBlocked(busy);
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
