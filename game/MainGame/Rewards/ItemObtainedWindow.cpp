/*
 * Lists everything received, one row for each entry, and fits the window to the rows. OnEnter
 * builds the list anew on each entry, and OnUpdate lets a new touch finish a closing that is still
 * under way.
 */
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
    DestroyChildren(itemGrid->node);
    int place = 0;
    for (const ItemObtainedEntry& entry : context.Items) {
        auto& row = *itemTemplate->Instantiate(itemGrid->node).Get<RarityItemElement>();
        row.Show(entry.ItemCode, entry.Quantity, entry.DisplayName);
        row.OnItemClicked.Add({this, &BasePanel::ClosePage});
        // Places count from 1, so even the first row starts one stagger step late.
        PopIn(row.node, "window-in", ++place);
    }
    FitToItems();
}

// The awning has one width, so the window grows downwards.
void ItemObtainedWindow::FitToItems() {
    Interface& interface = Application::Current().Service<Interface>();
    // The first layout gives the grid its real height, which the limit then caps: 1200 becomes
    // 890, while 400 stays. The second applies that height, and only then is the list scrolled to
    // its top.
    interface.LayoutNow(node);
    scrollView->node.GetOrAdd<LayoutSize>().preferredHeight = std::min(itemGrid->node.Size().y, mostHeight);
    interface.LayoutNow(node);
    scrollView->SetVertical(1);
}

// Whoever taps on while it leaves need not wait for it.
void ItemObtainedWindow::OnUpdate() {
    for (const Pointers::Pointer& pointer : Application::Current().Service<Interface>().pointers.All())
        if (pointer.phase == Pointers::Phase::Began) FlushPendingExit();
}

REGISTER(ItemObtainedWindow)

}  // namespace MainGame
