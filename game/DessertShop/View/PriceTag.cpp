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
    const bool isOffered = !price.isKnown || !price.cost.empty(), isPresent = price.isKnown && price.isPresent;
    text->SetText(!price.isKnown ? "--" : isOffered ? price.cost : GetText("已满级"));
    text->SetColor(ColorOf(price.isTooDear));
    coin->SetActive(isOffered);
    waits->SetActive(price.isKnown && isOffered && !isPresent);
    button.SetInteractable(isOffered);
    button.SetSprites(isPresent ? sprite : button.disabledSprite, isPresent ? pressedSprite : "",
                      button.disabledSprite);
}

REGISTER(PriceTag)

}  // namespace DessertShop
