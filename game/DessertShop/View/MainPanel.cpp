#include "DessertShop/View/ShopScreen.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ui/widgets/Label.h"

namespace DessertShop {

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

REGISTER(DessertShopMainPanel)

}  // namespace DessertShop
