#include "MainGame/Rewards/ItemObtainedWindow.h"

#include <algorithm>

#include "MainGame/Common/ItemElements.h"
#include "MainGame/Rewards/PopIn.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Application.h"
#include "core/Children.h"
#include "ui/Interface.h"

namespace MainGame {

void ItemObtainedWindow::OnEnter() {
    BuildList(GetParameter<ItemObtainedContext>());
    PlayUISound("reward");
}

void ItemObtainedWindow::BuildList(const ItemObtainedContext& context) {
    constexpr int LatestPlace = 16;  // the rest is out of sight
    DestroyChildren(itemGrid->node);
    itemGrid->SetCell(context.Items.size() <= 3 ? largeCell : cell);
    int count = 0;
    for (const ItemObtainedEntry& entry : context.Items) {
        auto& row = *itemTemplate->Instantiate(itemGrid->node).Get<RarityItemElement>();
        row.Show(entry.ItemCode, entry.Quantity, entry.DisplayName);
        row.OnItemClicked.Add({this, &BasePanel::ClosePage});
        PopIn(row.node, "window-in", std::min(++count, LatestPlace));
    }
    FitToItems(count);
}

// The awning has one width, so the window grows downwards.
void ItemObtainedWindow::FitToItems(int count) {
    const int allRows = std::max(1, (count + mostColumns - 1) / mostColumns);
    itemGrid->columns = std::max(1, (count + allRows - 1) / allRows);  // six stand three and three
    const float rows = std::min(mostRows, static_cast<float>(allRows));
    const float pitch = itemGrid->cell.y + itemGrid->spacing.y;
    const float height = rows * pitch - itemGrid->spacing.y + itemGrid->padding.top + itemGrid->padding.bottom;
    scrollView->node.GetOrAdd<LayoutSize>().preferredHeight = height;
    Application::Current().Service<Interface>().LayoutNow(node);
    scrollView->SetVertical(1);
}

// Whoever taps on while it leaves need not wait for it.
void ItemObtainedWindow::OnUpdate() {
    for (const Pointers::Pointer& pointer : Application::Current().Service<Interface>().pointers.All())
        if (pointer.phase == Pointers::Phase::Began) FlushPendingExit();
}

REGISTER(ItemObtainedWindow)

}  // namespace MainGame
