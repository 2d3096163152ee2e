/*
 * Presents one newly unlocked dessert: on entering, the panel reads the UnlockTipData it was
 * opened with, fills in name, price per portion and revenue in percent, and plays a sound.
 */
#include "DessertShop/View/BaseUnlockTipPanel.h"

#include "DessertShop/View/ShopScreen.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ui/widgets/Label.h"

namespace DessertShop {

class BaseUnlockTipPanel : public BasePanel {
public:
    DESCRIBE(BaseUnlockTipPanel, BasePanel, image_Icon, text_Name, text_Revenue, text_Price)

private:
    void OnEnter() override {
        const auto tip = GetParameter<UnlockTipData>();
        // Without an icon the image keeps the sprite it has.
        if (!tip.icon.empty()) image_Icon->SetSprite(tip.icon);
        text_Name->SetText(tip.name);
        text_Price->SetText("+" + FormatCost(tip.price) + GetText("/份"));
        text_Revenue->SetText("+" + FormatCost(tip.revenue) + "%");
        PlaySound("grown");
    }

    Ref<Image> image_Icon;
    Ref<Label> text_Name, text_Revenue, text_Price;
};

REGISTER(BaseUnlockTipPanel)

}  // namespace DessertShop
