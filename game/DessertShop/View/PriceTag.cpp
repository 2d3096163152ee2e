/*
 * Dresses a button with its price: OnBuilt keeps the looks it was built with, so that Show can
 * turn it grey and back again.
 */
#include "DessertShop/View/PriceTag.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "ui/widgets/Control.h"

namespace DessertShop {

void PriceTag::OnBuilt() {
    const Button& button = *node.Get<Button>();
    color = text->color;
    sprite = button.sprite;
    pressedSprite = button.pressedSprite;
}

void PriceTag::Show(const Price& price) {
    Button& button = *node.Get<Button>();
    const bool isPresent = price.isKnown && price.isPresent;
    text->SetText(!price.isKnown ? "--" : price.cost.empty() ? GetText("已满级") : price.cost);
    text->SetColor(price.isTooDear ? ExpandCostInsufficientColor : color);
    // The coin stays beside "--" and goes only at the highest level.
    coin->SetActive(!price.isKnown || !price.cost.empty());
    waits->SetActive(price.isKnown && !isPresent);
    // Only the pictures change; whether the button takes taps is not touched here.
    button.SetSprites(isPresent ? sprite : button.disabledSprite, isPresent ? pressedSprite : "",
                      button.disabledSprite);
}

REGISTER(PriceTag)

}  // namespace DessertShop
