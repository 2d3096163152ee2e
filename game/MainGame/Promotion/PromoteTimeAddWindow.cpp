/*
 * Opens the time notice with an item's picture, leaving the picture alone when the code or its
 * icon is empty.
 */
#include "MainGame/Promotion/PromoteTimeAddWindow.h"

#include "MainGame/Bag/ItemCatalog.h"

namespace MainGame {

void PromoteTimeAddWindow::OnEnter() {
    const std::string itemCode = GetParameter<PromoteTimeAddWindowContext>().itemCode;
    const std::string icon = itemCode.empty() ? "" : ItemCatalog::GetIcon(itemCode);
    if (!icon.empty()) iconImage->SetSprite(icon);
}

REGISTER(PromoteTimeAddWindow)

}  // namespace MainGame
