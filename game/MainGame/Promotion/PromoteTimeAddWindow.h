#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Image.h"

namespace MainGame {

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
