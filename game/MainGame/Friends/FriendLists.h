#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendCards.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Widgets/IScrollablePanel.h"
#include "ui/widgets/ScrollView.h"

// What the roster and the team panel share.
namespace MainGame {

enum class SortMode : int32_t { Rarity, Ability, Star, Quality, Affection };
DESCRIBE_ENUM(SortMode, Rarity, Ability, Star, Quality, Affection)

// A button that lets down the ways to sort, and keeps no choice itself: <Use screen="MainGame/Friends/SortMenu"
// name="sort"/>.
class SortDropdownController : public Component {
public:
    static constexpr bool HasRectangle = true;

    Event<SortMode> OnSortChanged;
    Event<bool> OnToggleChanged;

    bool IsOpen() const { return isOpen; }
    void SetOpen(bool open, bool fireEvent);
    void Toggle() { SetOpen(!isOpen, true); }
    void Select(SortMode mode);

    DESCRIBE(SortDropdownController, Component, switchSortButton, mask, selections, rarityOptionButton,
             abilityOptionButton, starOptionButton, qualityOptionButton, affectionOptionButton, openPaddingTop)

protected:
    void OnBuilt() override;
    void OnUpdate() override;
    void OnDisabled() override;

private:
    Ref<Button> switchSortButton;
    Ref<Node> mask, selections;
    Ref<Button> rarityOptionButton, abilityOptionButton, starOptionButton, qualityOptionButton, affectionOptionButton;
    float openPaddingTop = 0;

    bool isOpen = false;
    Tween movement;
};

// Relations as cards. It is their pool too: there are only as many cards as can be seen, however long the list.
//
//     <FriendCardList name="left" columns="2" spacing="24"><row><Use
//     screen="MainGame/Friends/SimpleCard"/></row></FriendCardList>
class FriendCardList : public List {
public:
    // For a card that has been reset and is to show `record`: its Setup, and whatever else it needs.
    using Dress = std::function<void(FriendBaseItem& card, const FriendViewData& record)>;

    void Show(std::vector<FriendViewData> newRecords, Dress dress);
    void Release() { Show({}, nullptr); }  // gives back portraits and guide anchors
    const std::vector<FriendViewData>& Records() const { return records; }

    Node* Reveal(int index);  // the card; scrolls at once, if it is out of sight

    DESCRIBE(FriendCardList, List, cardWidth)

protected:
    void OnResized() override;
    void OnScrolled() override;

private:
    void FitColumns();
    void ReleaseParkedCards();

    float cardWidth = 0;  // the least: there are as many columns as fit. 0 leaves it to `columns`

    struct Dressed {
        Ref<FriendBaseItem> card;
        int index;
    };
    std::vector<FriendViewData> records;
    std::vector<Dressed> dressed;
};

// A page of such lists, in a detailed and a simple view. It follows the roster while it shows.
class FriendListPanel : public BasePanel, public IScrollablePanel {
public:
    enum class ViewMode : int32_t { Detail, Simple };
    DESCRIBE(FriendListPanel, BasePanel, sortDropdown, OnOverviewSwitchClicked)

protected:
    using CardTest = std::function<bool(const FriendViewData&)>;

    // Shows the lists of the present tab and view, and fills them. Those that it leaves hidden are released.
    virtual void ApplyState() = 0;
    virtual bool IsSorted() const = 0;  // the present tab

    // Those who override these call them too.
    void OnStart() override;
    void OnEnter() override;
    void OnResume() override;
    void OnExit() override;
    virtual void Refetch();  // what is stale

    void Rebuild();
    void OnOverviewSwitchClicked();

    // Those of the roster that pass, in the chosen order: customers and members. Friends stand as the roster has them.
    std::vector<FriendViewData> SortedRelations(const CardTest& test) const;
    void OpenDetail(const FriendViewData& data);

    // ---- For guides. The lists that show are searched in the order of the screen file.
    std::optional<std::string> AnchorOfFirst(const CardTest& test);  // which is brought into sight
    bool ScrollToFirst(const CardTest& test);
    bool HasCards();

    ShownData shown;
    ViewMode viewMode = ViewMode::Detail;
    Ref<SortDropdownController> sortDropdown;

private:
    struct Found {
        FriendCardList* list = nullptr;
        int index = 0;
    };
    Found FindRenderedItem(const CardTest& test);
    void OnSortChanged(SortMode mode);

    std::vector<Ref<FriendCardList>> lists;
    SortMode currentSort = SortMode::Rarity;
};

}  // namespace MainGame
