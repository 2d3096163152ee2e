/*
 * Registers the promotion popups; the time-add one shows its item's icon, or keeps its present
 * image if no icon is found.
 */
#include "MainGame/Promotion/PromotePopups.h"

#include "MainGame/Bag/ItemCatalog.h"

namespace MainGame {

REGISTER(PromoteDelayWindow, PromoteTipWindow, PromoteTimeAddWindow)

void PromoteTimeAddWindow::OnEnter() {
    const std::string itemCode = GetParameter<PromoteTimeAddWindowContext>().itemCode;
    const std::string icon = itemCode.empty() ? "" : ItemCatalog::GetIcon(itemCode);
    if (!icon.empty()) iconImage->SetSprite(icon);
}

}  // namespace MainGame
