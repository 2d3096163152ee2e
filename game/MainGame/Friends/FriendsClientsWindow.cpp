/*
 * Shows the relations in two tabs, those without an area and the customers of the left and right
 * one, each as detailed or simple cards. A change of tab or data ends in ApplyState, which picks
 * the containers and fills the lists that are visible from the cache. Taps on cards lead to the
 * relation's screen or to the choice of an area. The last part answers guides: some questions
 * search the shown list and may scroll it, while the two picks read the cache and need no open
 * window.
 */
#include "MainGame/Friends/FriendsClientsWindow.h"

#include <algorithm>

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FriendDataService.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {
namespace {

// Without a kind every record passes.
bool IsOfKind(const FriendViewData& data, std::optional<RelationKind> kind) {
    return !kind || FriendBaseItem::KindOf(data) == *kind;
}

bool IsUnlockedSr(const FriendViewData& data) {
    return data.isUnlocked && data.rarity == CharacterClass::SR;
}

bool IsPromotableSrItem(const FriendViewData& data) {
    return IsUnlockedSr(data) && data.status == RelationStatus::Friend && !data.IsLinJiaHui();
}

bool IsLockedSrItem(const FriendViewData& data) {
    return !data.isUnlocked && data.rarity == CharacterClass::SR && data.fragmentRequiredQuantity > 0;
}

}  // namespace

void FriendsClientsWindow::OnStart() {
    FriendListPanel::OnStart();
    GuideItemAnchorUtility::EnsureAnchor(&toggleFriend->node, TAB_FRIEND_ANCHOR);
    GuideItemAnchorUtility::EnsureAnchor(&toggleClient->node, TAB_CLIENT_ANCHOR);
    // One listener serves both tabs: turning the customers off means turning to the friends.
    toggleClient->changed.Add(
        {this, [this](bool on) { SwitchDataSource(on ? DataSource::Client : DataSource::Friend); }});
}

void FriendsClientsWindow::SwitchDataSource(DataSource source) {
    // Takes over the new source before the toggle is set. Setting it fires the listener above,
    // which calls this method again; that inner call finds nothing changed and returns, so the
    // list is rebuilt once.
    if (!Changes(dataSource, source)) return;
    (source == DataSource::Friend ? toggleFriend : toggleClient)->SetOn(true);
    Rebuild();
}

void FriendsClientsWindow::ApplyState() {
    const bool friends = dataSource == DataSource::Friend, detailed = viewMode == ViewMode::Detail;
    friendCountRoot->SetActive(friends);
    areaSigns->SetActive(!friends);
    friendDetailContent->node.SetActive(friends && detailed);
    friendSimpleContent->node.SetActive(friends && !detailed);
    clientDetailLeftContent->node.Parent()->SetActive(!friends && detailed);
    clientSimpleLeftContent->node.Parent()->SetActive(!friends && !detailed);
    if (friends) return ShowFriends(detailed ? *friendDetailContent : *friendSimpleContent);

    FriendCardList& left = detailed ? *clientDetailLeftContent : *clientSimpleLeftContent;
    FriendCardList& right = detailed ? *clientDetailRightContent : *clientSimpleRightContent;
    ShowClients(left, RelationZone::Left);
    ShowClients(right, RelationZone::Right);
    // The notice for an empty tab depends on both sides together, so one empty area beside a
    // filled one does not count.
    face->Show(FriendDataService::Current(), left.Count() + right.Count() == 0);
}

void FriendsClientsWindow::ShowFriends(FriendCardList& list) {
    std::vector<FriendViewData> records = FriendDataCache::Current().GetAllForDisplay();
    std::erase_if(records, [](const FriendViewData& data) { return data.zone != RelationZone::None; });
    // Counted before the records are moved into the list. Locked cards stay listed but are left
    // out: five records with three locked ones give 2. Until the roster is loaded the text is
    // "--", as a zero would be a claim.
    const auto friends = std::ranges::count_if(records, &FriendViewData::isUnlocked);
    friendCountText->SetText(FriendDataCache::Current().IsLoaded() ? std::to_string(friends) : "--");
    face->Show(FriendDataService::Current(), !FriendDataCache::Current().IsLoaded());
    FillList(list, std::move(records));
}

void FriendsClientsWindow::ShowClients(FriendCardList& list, int32_t zone) {
    // Customers without an area are missing here because they stay among the friends until they
    // are placed; members are not listed on this tab at all.
    FillList(list, SortedRelations([zone](const FriendViewData& data) {
                 return data.zone == zone && data.status == RelationStatus::Customer;
             }));
}

void FriendsClientsWindow::FillList(FriendCardList& list, std::vector<FriendViewData> records) {
    // Cards are reused for other records while scrolling, so everything that depends on the record
    // or the tab is set again each time. The badge is decided before Setup, and only the friends'
    // tab needs it, since the other holds nothing but customers.
    list.Show(std::move(records), [this](FriendBaseItem& card, const FriendViewData& record) {
        card.ShowCustomerBadge = dataSource == DataSource::Friend;
        card.Setup(record);
        card.OnClick = {this, &FriendsClientsWindow::HandleFriendItemClick};
    });
}

void FriendsClientsWindow::HandleFriendItemClick(const FriendViewData& data) {
    if (!data.isUnlocked) return;
    // A friend's area does not matter, but a customer or member needs one first. A customer with
    // no area is asked to be placed; after that the same tap opens the relation's screen.
    if (data.status == RelationStatus::Friend || data.zone != RelationZone::None) return OpenDetail(data);
    Start(ChooseArea(data.relationId));
}

// Takes the id by value, because the record that was tapped may be replaced while the story is
// awaited.
Task FriendsClientsWindow::ChooseArea(int32_t relationId) {
    co_await ChoiceDownlineAreaWindow::AfterItsStory(relationId);
    ChoiceDownlineAreaWindow::Open(relationId);
}

// ---- For guides

std::optional<std::string> FriendsClientsWindow::TryGetRelationAnchorId(int64_t relationId,
                                                                        std::optional<RelationKind> kind) {
    return AnchorOfFirst(
        [=](const FriendViewData& data) { return data.relationId == relationId && IsOfKind(data, kind); });
}

std::optional<std::string> FriendsClientsWindow::TryGetFirstSrAnchorId(std::optional<RelationKind> kind) {
    return AnchorOfFirst([=](const FriendViewData& data) { return IsUnlockedSr(data) && IsOfKind(data, kind); });
}

std::optional<std::string> FriendsClientsWindow::TryGetFirstPromotableSrAnchorId() {
    return AnchorOfFirst(IsPromotableSrItem);
}

std::optional<std::string> FriendsClientsWindow::TryGetFirstFriendAnchorId() {
    if (!HasFriendItems()) return {};
    // Prefers somebody unlocked other than the one singled out here; failing that, the first card
    // will do, even a locked one.
    if (auto other = AnchorOfFirst([](const FriendViewData& data) { return data.isUnlocked && !data.IsLinJiaHui(); }))
        return other;
    return AnchorOfFirst([](const FriendViewData&) { return true; });
}

bool FriendsClientsWindow::TryScrollToTarget(const std::string& param) {
    if (param.empty()) return false;
    if (param == SR_LOCKED_SCROLL_PARAM) return ScrollToFirst(IsLockedSrItem);
    // The fixed word comes first, then a plain number as a relation's id, then the text as an
    // anchor: "1400" is an id, "friends.friend_1400" an anchor, and both find the same card.
    if (const auto relationId = ParseLong(param))
        return ScrollToFirst([&](const FriendViewData& data) { return data.relationId == *relationId; });
    return ScrollToFirst([&](const FriendViewData& data) { return FriendBaseItem::ResolveAnchorId(data) == param; });
}

std::optional<FriendsClientsWindow::Pick> FriendsClientsWindow::TryPickFirstGiftableFriendAnchor() {
    for (const FriendViewData& data : FriendDataCache::Current().GetAll()) {
        // Whoever has an area is not on the friends' tab, and a full heart takes no gift. A
        // customer is passed over with a warning, and a record without an anchor silently, so that
        // the search goes on to the next.
        if (data.zone != RelationZone::None || !data.CanGift()) continue;
        if (data.status == RelationStatus::Customer)
            Log::Warning(
                "[FriendsClientsWindow] 送礼预判跳过未分区顾客卡（{}，relationId={}）：点击进分区窗而非 "
                "MyTeamPanel，不能作为送礼目标",
                data.displayName, data.relationId);
        else if (std::string anchorId = FriendBaseItem::ResolveAnchorId(data); !anchorId.empty())
            return Pick{std::move(anchorId), data.relationId};
    }
    return {};
}

// Picks the first friend in the cache's order whose affection has reached its maximum, such as 100
// of 100. Records without a positive id are skipped, since the caller gets nothing but the id to
// go on with.
std::optional<int32_t> FriendsClientsWindow::TryPickFullAffectionFriendRelationId() {
    for (const FriendViewData& data : FriendDataCache::Current().GetAll())
        if (data.status == RelationStatus::Friend && data.zone == RelationZone::None && !data.IsLinJiaHui() &&
            data.affection >= data.metricMax && data.relationId > 0)
            return data.relationId;
    return {};
}

REGISTER(FriendsClientsWindow)

}  // namespace MainGame
