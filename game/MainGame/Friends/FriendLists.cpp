/*
 * Drives a drop-down sort menu, a pooled list of friend cards and the page that joins them. The
 * page opens on the cached roster and asks for a refresh; each rebuild lets the derived page's
 * ApplyState fill its lists, then empties the hidden ones. A sort choice arrives as an event and
 * leads to a rebuild only on a sorted tab. Guide lookups search the records held by the lists, so
 * they also find cards that are scrolled out of sight.
 */
#include "MainGame/Friends/FriendLists.h"

#include <algorithm>

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"

namespace MainGame {

// ---- The sort menu

void SortDropdownController::OnBuilt() {
    switchSortButton->clicked.Add({this, &SortDropdownController::Toggle});
    const std::pair<Button*, SortMode> options[] = {{rarityOptionButton.Get(), SortMode::Rarity},
                                                    {abilityOptionButton.Get(), SortMode::Ability},
                                                    {starOptionButton.Get(), SortMode::Star},
                                                    {qualityOptionButton.Get(), SortMode::Quality},
                                                    {affectionOptionButton.Get(), SortMode::Affection}};
    // An option button may be missing from the screen and is then skipped. The mode is copied into
    // the handler, since `option` is gone once the loop ends.
    for (const auto& option : options)
        if (option.first) option.first->clicked.Add({this, [this, mode = option.second] { Select(mode); }});
    mask->SetActive(false);
}

void SortDropdownController::Select(SortMode mode) {
    OnSortChanged(mode);
    SetOpen(false, true);
}

void SortDropdownController::SetOpen(bool open, bool fireEvent) {
    constexpr float SlideSeconds = 0.25f;
    isOpen = open;
    // The earlier slide is dropped first, so that a quick second toggle does not leave two tweens
    // moving the same node.
    movement.Kill();
    // With a padding of 10 and a height of 200, the list rests at -10 when open and at -210 when
    // closed.
    const float closedY = -openPaddingTop - selections->Size().y;  // below the mask
    if (open) {
        mask->SetActive(true);
        selections->SetAnchoredPosition({selections->Layout().position.x, closedY});
        movement = SlideToY(*selections, -openPaddingTop, SlideSeconds).SetEase(Ease::OutQuad);
    } else {
        movement = SlideToY(*selections, closedY, SlideSeconds).SetEase(Ease::InQuad);
        // The mask stays active until the slide down is over; hiding it at once would cut the
        // movement off.
        movement.OnCompleted(this, [this] { mask->SetActive(false); });
    }
    if (fireEvent) OnToggleChanged(open);
}

void SortDropdownController::OnUpdate() {
    if (!isOpen) return;
    // The switch button counts as inside. Otherwise a press on it would close the menu here, and
    // its own click would toggle it open again.
    const auto isOutside = [this](const Pointers::Pointer& pointer) {
        return pointer.phase == Pointers::Phase::Began && !ScreenBox(*selections).Contains(pointer.position) &&
               !ScreenBox(switchSortButton->node).Contains(pointer.position);
    };
    if (std::ranges::any_of(Application::Current().Service<Interface>().pointers.All(), isOutside))
        SetOpen(false, true);
}

// Closes at once, without a slide or an event, so that the menu is not found half open when it is
// enabled again.
void SortDropdownController::OnDisabled() {
    movement.Kill();
    isOpen = false;
    if (mask) mask->SetActive(false);
}

// ---- A list of cards

void FriendCardList::Show(std::vector<FriendViewData> newRecords, Dress dress) {
    // The records are stored before the fill, because the callback reads them by index and can run
    // again for cards that scroll into view.
    records = std::move(newRecords);
    FitColumns();
    Fill(static_cast<int>(records.size()), [this, dress = std::move(dress)](Node& cardNode, int index) {
        FriendBaseItem& card = *cardNode.Get<FriendBaseItem>();
        // A pooled card can return for another index. Its old entry must go first, or
        // ReleaseParkedCards would find the stale index and clear a card that is in use.
        std::erase_if(dressed, [&](const Dressed& other) { return other.card == &card; });
        dressed.push_back({&card, index});
        card.Reset();
        dress(card, records[static_cast<size_t>(index)]);
    });
    ReleaseParkedCards();
}

Node* FriendCardList::Reveal(int index) {
    if (!RowAt(index)) ScrollToRow(index);
    return RowAt(index);
}

void FriendCardList::FitColumns() {
    if (cardWidth <= 0) return;
    // One spacing is added because n cards have only n - 1 gaps. A width of 1000, paddings of 20,
    // spacing of 10 and cards of 230 give 970 / 240, hence 4 columns; there is always at least
    // one.
    const float room = node.Size().x - padding.left - padding.right + spacing.x;
    columns = std::max(1, static_cast<int>(room / (cardWidth + spacing.x)));
}

void FriendCardList::OnResized() {
    // The column count is settled before the base class handles the new size, so that it does not
    // work with the old one.
    FitColumns();
    List::OnResized();
    ReleaseParkedCards();
}

void FriendCardList::OnScrolled() {
    List::OnScrolled();
    ReleaseParkedCards();
}

// No guide may point at a card that waits out of sight.
void FriendCardList::ReleaseParkedCards() {
    // An entry survives only while the row of its index is still this very card. Entries of
    // destroyed cards are dropped without further work.
    std::erase_if(dressed, [this](const Dressed& each) {
        if (!each.card) return true;
        if (RowAt(each.index) == &each.card->node) return false;
        each.card->CancelLoading();
        GuideItemAnchorUtility::ClearAnchor(&each.card->node);
        return true;
    });
}

// ---- A page of lists

void FriendListPanel::OnStart() {
    // The lists are gathered once, in tree order, which is also the order in which
    // FindRenderedItem searches them.
    node.EachInSubtree<FriendCardList>([this](FriendCardList& list) { lists.push_back(&list); });
    if (sortDropdown) sortDropdown->OnSortChanged.Add({this, &FriendListPanel::OnSortChanged});
}

void FriendListPanel::OnEnter() {
    shown.Open(*this, &FriendListPanel::Rebuild, {FriendDataCache::Current()});
    Refetch();
}

void FriendListPanel::OnResume() {
    Rebuild();
    Refetch();
}

void FriendListPanel::OnExit() {
    StopTasks();
    for (const auto& list : lists) list->Release();
}

void FriendListPanel::Refetch() {
    FriendDataService::Current().RefreshIfStale();
}

void FriendListPanel::Rebuild() {
    ApplyState();
    // This has to follow ApplyState, which decides which lists are visible.
    for (const auto& list : lists)
        if (!list->node.ActiveInTree()) list->Release();
}

void FriendListPanel::OnOverviewSwitchClicked() {
    viewMode = viewMode == ViewMode::Detail ? ViewMode::Simple : ViewMode::Detail;
    Rebuild();
}

void FriendListPanel::OnSortChanged(SortMode mode) {
    if (mode == SortMode::Ability || mode == SortMode::Quality) {
        Log::Info("[{}] TODO: 排序方式 {} 暂未实现，回退为稀有度排序", Type().name, EnumName(mode));
        mode = SortMode::Rarity;
    }
    currentSort = mode;
    // The choice is kept even when the present tab is not sorted, and counts from the next rebuild
    // of one that is.
    if (IsSorted()) Rebuild();
}

std::vector<FriendViewData> FriendListPanel::SortedRelations(const CardTest& test) const {
    std::vector<FriendViewData> chosen;
    std::ranges::copy_if(FriendDataCache::Current().GetAll(), std::back_inserter(chosen), test);
    // Highest first; equal records keep their order in the cache. Affection compares the metric of
    // each one's own status, so a customer with trust 60 comes before a downline with intimacy 40.
    std::ranges::stable_sort(chosen, std::greater(), [this](const FriendViewData& data) {
        if (currentSort == SortMode::Star) return data.starLevel;
        return currentSort == SortMode::Affection ? data.CurrentMetricValue() : static_cast<int32_t>(data.rarity);
    });
    return chosen;
}

void FriendListPanel::OpenDetail(const FriendViewData& data) {
    if (!data.npcConfig)
        return Log::Warning("[{}] 点击项 {} 缺少 NpcConfig，无法打开团队面板。", Type().name, data.displayName);
    Panels::Load(PanelType::MyTeamPanel, MyTeamPanelContext{data.relationId, data.friendId, data.npcConfig});
}

FriendListPanel::Found FriendListPanel::FindRenderedItem(const CardTest& test) {
    // Settling comes before the search, which sees only what the lists were last given. Hidden
    // lists were emptied by Rebuild and so cannot match.
    shown.Settle();
    for (const auto& list : lists) {
        const std::vector<FriendViewData>& records = list->Records();
        if (const auto found = std::ranges::find_if(records, test); found != records.end())
            return {list.Get(), static_cast<int>(found - records.begin())};
    }
    return {};
}

std::optional<std::string> FriendListPanel::AnchorOfFirst(const CardTest& test) {
    const Found found = FindRenderedItem(test);
    // The card is revealed before its anchor is read, since cards out of sight have had theirs
    // cleared.
    return found.list ? GuideItemAnchorUtility::TryGetRegisteredAnchorId(found.list->Reveal(found.index))
                      : std::nullopt;
}

bool FriendListPanel::ScrollToFirst(const CardTest& test) {
    const Found found = FindRenderedItem(test);
    return found.list && GuideItemAnchorUtility::ScrollToCenter(found.list, found.list->Reveal(found.index));
}

bool FriendListPanel::HasCards() {
    return FindRenderedItem([](const FriendViewData&) { return true; }).list != nullptr;
}

// FriendListPanel is not registered: it is abstract, and derived pages supply ApplyState and
// IsSorted.
REGISTER(SortDropdownController, FriendCardList)

}  // namespace MainGame
