#pragma once
#include <array>
#include <optional>
#include <string>

#include "MainGame/Common/ListFace.h"
#include "MainGame/Friends/FriendLists.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// How many real members each of the two columns lists: a first page, and more at its end, within one budget for both.
struct RealMemberPaging {
    int realInitialShow = 30, realPageStep = 10, realMaxInstances = 100;
    std::array<int, 2> shown{};  // left, right

    void Restart(int left, int right);  // of so many members; the right column may take all that the left one leaves
    bool TryGrow(size_t side, int members);
    DESCRIBE(RealMemberPaging, Record, realInitialShow, realPageStep, realMaxInstances)
};

// The team in its two areas: the town's people whom the player has won, or the real players below him. Above them the
// D of each area, and the button that pairs them off for wealth.
class TeamPanel : public FriendListPanel {
public:
    static constexpr std::string_view MemberAnchorPrefix = "team.member_", GameTabAnchor = "team.tab_game",
                                      ClaimAnchor = "team.collision_button", ScrollParamFirstSr = "sr";

    // ---- For guides. Cards count only while the game members show, the left ones first.
    static std::string MemberAnchorId(int32_t relationId);                 // empty without a relation
    static int32_t RelationIdFromMemberAnchor(std::string_view anchorId);  // 0 for any other anchor
    static bool IsMemberAnchorId(std::string_view anchorId) { return RelationIdFromMemberAnchor(anchorId) > 0; }

    std::optional<std::string> TryGetMemberAnchorId(int32_t relationId);
    std::optional<std::string> TryGetFirstPromotableMemberAnchorId();
    std::optional<std::string> TryGetFirstSrAnchorId();
    bool HasGameMemberItems() { return HasCards(); }
    void ScrollToTarget(const std::string& param) override;  // a member's anchor, a relation's id, or "sr"

    // From the roster, whether or not the page is open.
    struct MemberAnchor {
        std::string anchorId;
        int32_t relationId = 0;
    };
    static std::optional<MemberAnchor> TryPickFirstGiftableMemberAnchor();
    static std::optional<int32_t> TryPickTrustUnfilledCustomer();
    static bool HasNothingToPairOff();  // false while that is not known

    DESCRIBE(TeamPanel, FriendListPanel, toggleDownLineGame, toggleDownLineReal, switchDetail, txt_leftDNum,
             txt_rightDNum, btn_claim, txt_totalCount, txt_playerLevel, gameDetailScrollRoot, gameSimpleScrollRoot,
             realScrollRoot, face, realPaging, OnTotalDModeChanged, OnClaimClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void Refetch() override;
    void ApplyState() override;
    bool IsSorted() const override { return dataSource == DataSource::Game; }

private:
    enum class DataSource { Game, Real };
    enum class DMode { CurrentD, TotalD };  // still to be paired off; all that the area has made

    void SwitchDataSource(DataSource source);
    size_t ShowGameMembers(Node& columns);
    size_t ShowRealMembers();
    void FillRealColumn(size_t side);
    void OnRealScroll(size_t side);

    void OnTotalDModeChanged(const std::string& on);
    void UpdateDNumberUI();
    void UpdatePlayerLevelUI();
    void OnClaimClicked();

    Ref<Toggle> toggleDownLineGame, toggleDownLineReal;
    Ref<Button> switchDetail, btn_claim;
    Ref<Label> txt_leftDNum, txt_rightDNum, txt_totalCount, txt_playerLevel;
    Ref<Node> gameDetailScrollRoot, gameSimpleScrollRoot, realScrollRoot;  // each with the lists LeftTeam and RightTeam
    Ref<ListFace> face;
    RealMemberPaging realPaging;

    ShownData shownLevel;
    DataSource dataSource = DataSource::Game;
    DMode dMode = DMode::CurrentD;
};

}  // namespace MainGame
