#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "core/Component.h"
#include "core/maths/Color.h"

namespace engine {
class Label;
}

namespace DessertShop {
using namespace MainGame;

struct Price {
    std::string cost;        // none: "已满级"
    bool isKnown = false;    // else a tap asks for it
    bool isPresent = false;  // else it is the last one, and the next is on its way
    bool isTooDear = false;
};

// What a button of the shop costs. It is grey until the price is the present one.
class PriceTag : public Component {
public:
    void Show(const Price& price);

    DESCRIBE(PriceTag, Component, text, coin, waits)

protected:
    void OnBuilt() override;

private:
    static constexpr Color ExpandCostInsufficientColor = Color::Hex(0xE70606);
    Ref<Label> text;
    Ref<Node> coin, waits;
    Color color;                        // of a price that can be paid
    std::string sprite, pressedSprite;  // of the button
};

}  // namespace DessertShop
