/*
 * Runs the two reward windows. GetRareItemWindow plays a timed sequence that swaps the wrapped
 * present for the item while a mask covers the scene. ItemObtainedWindow builds a row for each
 * entry, works out columns and height from their number, and sends items flying to the purse as
 * soon as it begins to hide. Both use PopIn to bring their nodes on screen.
 */
#include "MainGame/Rewards/RewardWindows.h"

#include <algorithm>
#include <set>

#include "MainGame/Common/Effects/FlyingCoins.h"
#include "MainGame/Common/ItemElements.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Application.h"
#include "core/Children.h"
#include "core/Log.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"
#include "ui/Motion.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

// The old tween has to go before the scale is set, or it would keep writing to the same node. The
// delay grows with the place, so rows given rising places appear one after another.
void PopIn(Node& node, const char* time, int place) {
    const Theme& theme = Application::Current().Service<Theme>();
    Tweens::Current().Kill(node);
    node.SetScale(0.01f);
    ScaleTo(node, 1, theme.Seconds(time))
        .SetEase(Ease::OutBack)
        .SetDelay(static_cast<float>(place) * theme.Seconds("stagger"));
}

// ---- GetRareItemWindow

void GetRareItemWindow::OnEnter() {
    // A sequence left from an earlier item would otherwise go on switching the same nodes as the
    // new one.
    StopTasks();
    ApplyData(GetParameter<GetRareItemContext>());
    Start(PlaySequence());
}

void GetRareItemWindow::ApplyData(const GetRareItemContext& context) {
    // With no code to look up, the item and its description are cleared, so nothing of the
    // previous item stays visible.
    if (context.Code.empty()) {
        itemElement->Reset();
        itemElement->SetIcon("");
        return description->SetText("");
    }
    // Show fills the element and also returns the item's details, from which the description is
    // taken. An amount below 1 is shown as 1.
    description->SetText(itemElement->Show(context.Code, std::max<int64_t>(1, context.Num)).Description);
}

Task GetRareItemWindow::PlaySequence() {
    constexpr float ShortestFade = 0.01f;
    Tweens::Current().Kill(*transitionMask);
    transitionMask->SetAlpha(0);
    night->SetActive(true);
    for (const auto& part : {sunshine, itemRoot, closeButtonRoot}) part->SetActive(false);
    PlayUISound("unwrap");
    // The mask starts its lead time before the animation ends: 1.5 seconds with a lead of 0.3 make
    // a wait of 1.2. Clamping keeps the wait from going negative when the animation is shorter
    // than the lead.
    co_await Seconds(std::max(0.f, PlayAppear() - std::max(0.f, maskFadeInLeadSeconds)));
    // The scene may change only once this fade is complete, because Reveal switches everything in
    // a single step.
    co_await FadeTo(*transitionMask, 1, std::max(ShortestFade, maskFadeInDuration));
    Reveal();
    co_await FadeTo(*transitionMask, 0, std::max(ShortestFade, maskFadeOutDuration));
    co_await Seconds(std::max(0.f, closeButtonDelaySeconds));
    closeButtonRoot->SetActive(true);
    PopIn(*closeButtonRoot, "window-in");
}

float GetRareItemWindow::PlayAppear() {
    Figure* figure = skeletalGraphic->Player();
    // Either a missing figure or a missing animation ends in 0 seconds, so the item is still
    // revealed, only without the present's opening.
    if (const auto play = figure ? figure->Play(appearAnimation, {.blend = 0}) : nullptr)
        return play->animation->seconds;
    Log::Warning("[GetRareItemWindow] 骨架中未找到出现动画 '{}'，跳过强光演出直接进入待机", appearAnimation);
    return 0;
}

void GetRareItemWindow::Reveal() {
    if (Figure* figure = skeletalGraphic->Player()) figure->Play(idleAnimation, {.loops = true, .blend = 0});
    night->SetActive(false);
    sunshine->SetActive(true);
    itemRoot->SetActive(true);
    PopIn(itemElement->node, "reveal");
    PlayUISound("fanfare");
    VibrationManager::VibrateLong();
}

// ---- ItemObtainedWindow

void ItemObtainedWindow::OnEnter() {
    BuildList(GetParameter<ItemObtainedContext>());
    PlayUISound("reward");
    VibrationManager::VibrateShort();
}

void ItemObtainedWindow::BuildList(const ItemObtainedContext& context) {
    constexpr int LatestPlace = 16;  // the rest is out of sight
    DestroyChildren(itemGrid->node);
    int count = 0;
    for (const ItemObtainedEntry& entry : context.Items) {
        auto& row = *itemTemplate->Instantiate(itemGrid->node).Get<RarityItemElement>();
        row.Show(entry.ItemCode, entry.Quantity, entry.DisplayName);
        row.OnItemClicked.Add({this, &BasePanel::ClosePage});
        // The first row has place 1, and from the sixteenth on all share place 16, so a long list
        // does not add ever longer delays. The count itself goes on, since FitToItems needs the
        // full number.
        PopIn(row.node, "window-in", std::min(++count, LatestPlace));
    }
    FitToItems(count);
}

// Coins and wealth do not wait until the window has gone.
void ItemObtainedWindow::OnPanelVisibilityChanged(bool isShow) {
    BasePanel::OnPanelVisibilityChanged(isShow);
    if (isShow) return;
    // Several rows may hold the same item; only the first row of each code takes flight.
    std::set<std::string> flown;
    for (const Node* row : itemGrid->node.Children())
        if (const std::string& code = row->Get<RarityItemElement>()->ItemCode(); flown.insert(code).second)
            FlyToPurse(*row, code);
}

// The awning has one width, so the window grows downwards.
void ItemObtainedWindow::FitToItems(int count) {
    // Both divisions round up. Six items in at most four columns need two rows, and two rows need
    // only three columns. Thirty items give eight rows of four. An empty list still counts as one
    // row and one column, which keeps the second division from dividing by zero.
    const int allRows = std::max(1, (count + mostColumns - 1) / mostColumns);
    itemGrid->columns = std::max(1, (count + allRows - 1) / allRows);  // six stand three and three
    const float rows = std::min(mostRows, static_cast<float>(allRows));
    const float pitch = itemGrid->cell.y + itemGrid->spacing.y;
    // Each pitch includes a gap, but there is none after the last row, so one is taken off. With
    // cells of 100 and gaps of 10, two rows come to 210 before padding.
    const float height = rows * pitch - itemGrid->spacing.y + itemGrid->padding.top + itemGrid->padding.bottom;
    scrollView->node.GetOrAdd<LayoutSize>().preferredHeight = height;
    // The height was computed from the cells and not measured, so one layout is enough. The scroll
    // position is set after it, when the new size is known.
    Application::Current().Service<Interface>().LayoutNow(node);
    scrollView->SetVertical(1);
}

// Whoever taps on while it leaves need not wait for it.
void ItemObtainedWindow::OnUpdate() {
    for (const Pointers::Pointer& pointer : Application::Current().Service<Interface>().pointers.All())
        if (pointer.phase == Pointers::Phase::Began) FlushPendingExit();
}

REGISTER(GetRareItemWindow, ItemObtainedWindow)

}  // namespace MainGame
