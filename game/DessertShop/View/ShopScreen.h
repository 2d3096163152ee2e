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

    // The screen takes no taps until the server has answered. After a second it is free again, and what was tapped goes
    // on waiting.
    Task Lock(std::function<bool()> isAnswered, double atLeast = 0);

    template <class Screen, class... Arguments>
    void Hear(Event<Arguments...>& event, void (Screen::*method)(Arguments...)) {
        const Delegate<void(Arguments...)> listener(static_cast<Screen*>(this), method);
        if (event.AddOnce(listener)) farewells.push_back([&event, listener] { event.Remove(listener); });
    }

    Ref<DessertShopManager> manager;

private:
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
