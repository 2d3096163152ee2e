/*
 * Runs the team page: two columns of game members or real players, the D counts above them, and
 * the collision button. Changes in the roster, the placement or the dispatches lead to ApplyState,
 * which redraws the page from the caches; the panel itself keeps only the view choices and the
 * paging. A collision is requested here, but its result goes through the panel queue, so it does
 * not depend on this page staying open. The last part answers guides, partly from the cards and
 * partly from the cache alone.
 */
#include "MainGame/Team/TeamPanel.h"

#include <algorithm>

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/TeamCards.h"
#include "MainGame/Team/TeamGetGWTipPanel.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(TeamPanel)

namespace {

constexpr size_t Left = 0, Right = 1;
constexpr float RealBottomThreshold = 0.02f;

int32_t ZoneOf(size_t side) {
    return side == Left ? RelationZone::Left : RelationZone::Right;
}

template <class Kind>
Kind& ColumnOf(Node& columns, size_t side) {
    // Both lookups are dereferenced unchecked: each scroll root needs a LeftTeam and a RightTeam
    // that carry the requested component.
    return *columns.FindDeep(side == Left ? "LeftTeam" : "RightTeam")->Get<Kind>();
}

const std::vector<RealMemberViewData>& PlacementOf(size_t side) {
    return side == Left ? FriendDataCache::Current().PlacementLeft() : FriendDataCache::Current().PlacementRight();
}

// Plain friends, and members without a side, do not belong on this page.
bool IsPlacedMember(const FriendViewData& relation) {
    return (relation.status == RelationStatus::Customer || relation.status == RelationStatus::Downline) &&
           (relation.zone == RelationZone::Left || relation.zone == RelationZone::Right);
}

bool IsSr(const FriendViewData& member) {
    return member.rarity == CharacterClass::SR;
}

bool LacksD() {
    const FriendDataCache& cache = FriendDataCache::Current();
    // An unknown count is an empty optional, which compares as less than 1. The answer is
    // therefore true before the data has come, and callers have to rule that case out themselves.
    return cache.PendingD(RelationZone::Left) < 1 || cache.PendingD(RelationZone::Right) < 1;
}

void ShowPairs(const RequestResult<DCollisionResult>& collision) {
    // A collision can succeed without its details; the player is then told that it is done, with
    // no numbers.
    if (!collision.data) return ToastInTurn("D 对碰完成");
    LoadQueued(PanelType::TeamGetGWTipPanel, TeamGetGWContext{collision.data->pairs, collision.data->goldWealthAdded});
}

}  // namespace

void RealMemberPaging::Restart(int left, int right) {
    // The left column is served first and the right may take all that remains. With 150 and 200
    // members they start at 30 and 70; the budget of 100 is then spent and neither can grow.
    shown[Left] = std::min(left, realInitialShow);
    shown[Right] = std::min(right, std::max(0, realMaxInstances - shown[Left]));
}

bool RealMemberPaging::TryGrow(size_t side, int members) {
    // The smallest of a page, the members not yet shown and the free budget. It can be zero or
    // less when nothing is left, and then nothing changes.
    const int step = std::min({realPageStep, members - shown[side], realMaxInstances - shown[Left] - shown[Right]});
    if (step > 0) shown[side] += step;
    return step > 0;
}

// ---- Coming and going

void TeamPanel::OnStart() {
    GuideItemAnchorUtility::EnsureAnchor(&toggleDownLineGame->node, std::string(GameTabAnchor));
    GuideItemAnchorUtility::EnsureAnchor(&btn_claim->node, std::string(ClaimAnchor));
    // Listening to one toggle is enough, because its going off means that the game members are
    // wanted.
    toggleDownLineReal->changed.Add(
        {this, [this](bool on) { SwitchDataSource(on ? DataSource::Real : DataSource::Game); }});
    for (const size_t side : {Left, Right})
        ColumnOf<List>(*realScrollRoot, side).scrolled.Add({this, [this, side] { OnRealScroll(side); }});
    FriendListPanel::OnStart();
}

void TeamPanel::OnEnter() {
    FriendListPanel::OnEnter();
    WaitsFor(*btn_claim, FriendDataService::Current().collisions);
    // Cards copy the dispatch state when they are dressed, so the page has to follow its changes
    // as well as the roster's.
    shown.Follow(DispatchDataService::Current().StateChanged);
    // The level text needs both the profile and the rank names, whichever arrives last.
    shownLevel.Open(*this, &TeamPanel::UpdatePlayerLevelUI, {UserDataService::Current(), RankLevelConfig::Current()});
}

void TeamPanel::Refetch() {
    FriendListPanel::Refetch();
    DispatchDataService::Current().RefreshIfStale();
}

// ---- The columns

void TeamPanel::SwitchDataSource(DataSource source) {
    // Choosing the current source again does nothing. Otherwise dataSource must hold the new value
    // before Rebuild, since ApplyState reads it.
    if (!Changes(dataSource, source)) return;
    Rebuild();
    // Real players are fetched only once somebody looks at them; until they arrive the count reads
    // "--".
    if (source == DataSource::Real) FriendDataService::Current().EnsurePlacementLoaded();
}

void TeamPanel::ApplyState() {
    UpdateDNumberUI();
    const bool isGame = dataSource == DataSource::Game, isDetail = viewMode == ViewMode::Detail;
    sortDropdown->node.SetActive(isGame);
    switchDetail->node.SetActive(isGame);
    // The label names the view that a tap leads to, not the one on screen.
    switchDetail->FaceLabel()->SetKey(isDetail ? "缩略" : "详细");
    gameDetailScrollRoot->SetActive(isGame && isDetail);
    gameSimpleScrollRoot->SetActive(isGame && !isDetail);
    realScrollRoot->SetActive(!isGame);

    const size_t members =
        isGame ? ShowGameMembers(isDetail ? *gameDetailScrollRoot : *gameSimpleScrollRoot) : ShowRealMembers();
    FriendDataService& roster = FriendDataService::Current();
    Arriving& source = isGame ? roster : roster.Placement();
    // Zero is shown only when the source has really answered; before that the number is unknown.
    txt_totalCount->SetText(source.Where() == Arrival::There ? std::to_string(members) : "--");
    face->Show(source, members == 0);
}

size_t TeamPanel::ShowGameMembers(Node& columns) {
    const auto dress = [this](FriendBaseItem& card, const FriendViewData& relation) {
        // The cast holds only while the cards in these columns derive from TeamElementItem. The
        // record is made at dressing time, so it has the dispatch as it is now.
        static_cast<TeamElementItem&>(card).Setup(TeamViewData::Of(relation));
        card.OnClick = {this, &TeamPanel::OpenDetail};
    };
    size_t count = 0;
    for (const size_t side : {Left, Right}) {
        auto members = SortedRelations([&](auto& one) { return IsPlacedMember(one) && one.zone == ZoneOf(side); });
        // Counted before the list is moved away.
        count += members.size();
        ColumnOf<FriendCardList>(columns, side).Show(std::move(members), dress);
    }
    return count;
}

size_t TeamPanel::ShowRealMembers() {
    const size_t left = PlacementOf(Left).size(), right = PlacementOf(Right).size();
    // Each redraw starts the paging over, so columns that had grown return to their first page.
    realPaging.Restart(static_cast<int>(left), static_cast<int>(right));
    FillRealColumn(Left);
    FillRealColumn(Right);
    return left + right;
}

void TeamPanel::FillRealColumn(size_t side) {
    // The row callback keeps its own copy of the placement, so its indices stay valid even if the
    // cache is replaced while the list is still asking for rows.
    ColumnOf<List>(*realScrollRoot, side).Fill(realPaging.shown[side], [members = PlacementOf(side)](Node& row, int i) {
        row.InSubtree<TeamElementRealItem>()->Setup(members[static_cast<size_t>(i)]);
    });
}

void TeamPanel::OnRealScroll(size_t side) {
    // Zero is the bottom, and the small threshold lets a column grow just before it gets there.
    if (dataSource != DataSource::Real || ColumnOf<List>(*realScrollRoot, side).Position().y > RealBottomThreshold)
        return;
    if (realPaging.TryGrow(side, static_cast<int>(PlacementOf(side).size()))) FillRealColumn(side);
}

// ---- Above them

void TeamPanel::OnTotalDModeChanged(const std::string& on) {
    // Anything other than "true" means the D that is still waiting.
    dMode = on == "true" ? DMode::TotalD : DMode::CurrentD;
    UpdateDNumberUI();
}

void TeamPanel::UpdateDNumberUI() {
    const FriendDataCache& cache = FriendDataCache::Current();
    const auto show = [&](Label& text, int32_t zone) {
        const std::optional<int64_t> count = dMode == DMode::CurrentD ? cache.PendingD(zone) : cache.TotalD(zone);
        text.SetText(Format("{0}\nD", count ? std::to_string(*count) : "--"));
    };
    show(*txt_leftDNum, RelationZone::Left);
    show(*txt_rightDNum, RelationZone::Right);
    // Off until the roster is loaded, which keeps OnClaimClicked from taking unknown D for missing
    // D.
    btn_claim->SetInteractable(cache.IsLoaded());
}

void TeamPanel::UpdatePlayerLevelUI() {
    const UserDataService& user = UserDataService::Current();
    if (!user.Profile()) return txt_playerLevel->SetText("");
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    // A level beyond the known ranks takes the last name: 12 with a maximum of 9 reads as 9.
    // std::clamp requires that MaxLevel() is not below 0.
    const int32_t level = std::clamp(user.Profile()->WorldLevel(), 0, ranks.MaxLevel());
    txt_playerLevel->SetText(ranks.GetLevelName(level, user.ResolveCurrentGender()));
}

void TeamPanel::OnClaimClicked() {
    // Checked here first, so a tap without a pair costs no request.
    if (LacksD()) return Toast("没有足够的D进行对碰");
    const auto collision = FriendDataService::Current().CollideD();
    collision.Then(this, [](const RequestResult<DCollisionResult>& collided) {
        if (!collided) Log::Warning("[TeamPanel] D 对碰失败: {}", collided.errorMessage);
    });
    // Tell is not given this panel, and ShowPairs is a free function, so the outcome can be shown
    // after the player has moved to another tab.
    Tell(collision, {.refused = "D 对碰失败"}, ShowPairs);
}

// ---- For guides

std::string TeamPanel::MemberAnchorId(int32_t relationId) {
    // Ids start at 1; a smaller one has no anchor and gives an empty string.
    return relationId < 1 ? "" : std::string(MemberAnchorPrefix) + std::to_string(relationId);
}

// The reverse of MemberAnchorId: "team.member_42" gives 42. A foreign prefix or an unreadable
// number gives 0, which stands for no member.
int32_t TeamPanel::RelationIdFromMemberAnchor(std::string_view anchorId) {
    if (!anchorId.starts_with(MemberAnchorPrefix)) return 0;
    return ParseInt(anchorId.substr(MemberAnchorPrefix.size())).value_or(0);
}

std::optional<std::string> TeamPanel::TryGetMemberAnchorId(int32_t relationId) {
    return AnchorOfFirst([=](const FriendViewData& member) { return member.relationId == relationId; });
}

std::optional<std::string> TeamPanel::TryGetFirstPromotableMemberAnchorId() {
    // Only an unlocked SR customer qualifies; the one IsLinJiaHui names is passed over.
    return AnchorOfFirst([](const FriendViewData& member) {
        return member.isUnlocked && IsSr(member) && member.status == RelationStatus::Customer && !member.IsLinJiaHui();
    });
}

std::optional<std::string> TeamPanel::TryGetFirstSrAnchorId() {
    return AnchorOfFirst(IsSr);
}

std::optional<TeamPanel::MemberAnchor> TeamPanel::TryPickFirstGiftableMemberAnchor() {
    // Searches the cache in its own order, not the sorted cards, so the member found need not be
    // the first on screen, or on screen at all.
    for (const FriendViewData& one : FriendDataCache::Current().GetAll())
        if (IsPlacedMember(one) && one.CanGift()) return MemberAnchor{MemberAnchorId(one.relationId), one.relationId};
    return std::nullopt;
}

std::optional<int32_t> TeamPanel::TryPickTrustUnfilledCustomer() {
    for (const FriendViewData& one : FriendDataCache::Current().GetAll())
        if (IsPlacedMember(one) && one.status == RelationStatus::Customer && one.CanGift()) return one.relationId;
    return std::nullopt;
}

bool TeamPanel::HasNothingToPairOff() {
    // LacksD is also true for unknown counts, hence the check for loaded data; while the service
    // is busy the counts may be about to change.
    return FriendDataCache::Current().IsLoaded() && !FriendDataService::Current().IsBusy() && LacksD();
}

void TeamPanel::ScrollToTarget(const std::string& param) {
    if (param.empty() || dataSource == DataSource::Real) return;
    // Takes an anchor, a bare relation id or the word for the first SR. An anchor with a broken
    // number becomes id 0, so it ends in the "not found" message below rather than in the warning.
    const std::optional<int32_t> id = IsMemberAnchorId(param) ? RelationIdFromMemberAnchor(param) : ParseInt(param);
    if (!id && param != ScrollParamFirstSr)
        return Log::Warning(
            "[TeamPanel] ScrollToTarget 无法解析参数 '{}'（可用 team.member_{{relationId}}、relationId 或 sr）", param);
    // Without an id the parameter can only be the SR word by now, so the first SR is the target.
    if (!ScrollToFirst([&](const FriendViewData& member) { return id ? member.relationId == *id : IsSr(member); }))
        Log::Info("[TeamPanel] ScrollToTarget('{}') 未找到目标项，跳过滚动", param);
}

}  // namespace MainGame
