#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Image.h"

// Small notices around a promotion. Their words and buttons are all in their screens.
namespace MainGame {

class PromoteDelayWindow : public BasePanel {
public:
    DESCRIBE(PromoteDelayWindow, BasePanel)
};

class PromoteTipWindow : public BasePanel {
public:
    DESCRIBE(PromoteTipWindow, BasePanel)
};

struct PromoteTimeAddWindowContext {
    std::string itemCode;
};

// Shows the item that has bought time. For one without a picture it keeps what it showed.
class PromoteTimeAddWindow : public BasePanel {
public:
    DESCRIBE(PromoteTimeAddWindow, BasePanel, iconImage)

protected:
    void OnEnter() override;

private:
    Ref<Image> iconImage;
};

}  // namespace MainGame
