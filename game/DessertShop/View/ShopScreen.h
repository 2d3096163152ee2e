#pragma once
#include "DessertShop/DessertShopManager.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace DessertShop {

// A screen that shows the shop: it hears the manager for as long as it is shown.
class ShopScreen : public BasePanel {
public:
    DESCRIBE(ShopScreen, BasePanel)

protected:
    // In place of OnEnter; not without a manager.
    virtual void OnEnterShop() {}
    void OnEnter() final;
    void OnExit() override;

    template <class Screen, class... Arguments>
    void Hear(Event<Arguments...>& event, void (Screen::*method)(Arguments...)) {
        const Delegate<void(Arguments...)> listener(static_cast<Screen*>(this), method);
        if (event.AddOnce(listener)) farewells.push_back([&event, listener] { event.Remove(listener); });
    }

    Ref<DessertShopManager> manager;

private:
    Task Lock();
    void OnBusyChanged();

    bool isBusy = false;
    std::vector<std::function<void()>> farewells;
};

// With at most two decimals.
inline std::string FormatCost(double value) {
    return FormatNumber(value, "0.##");
}

inline std::string LevelText(int32_t level) {
    return Format("Lv.{0}", level);
}

}  // namespace DessertShop
