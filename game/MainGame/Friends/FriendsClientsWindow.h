#pragma once
#include "MainGame/Common/ListFace.h"
#include "MainGame/Friends/FriendLists.h"

namespace engine {
class Toggle;
}

namespace MainGame {

// The roster. One tab has everybody without an area, met or not; the other the customers of the two areas.
class FriendsClientsWindow : public FriendListPanel {
public:
    enum class DataSource : int32_t { Friend, Client };
    static constexpr const char *TAB_FRIEND_ANCHOR = "friends.tab_friend", *TAB_CLIENT_ANCHOR = "friends.tab_client";
    static constexpr std::string_view SR_LOCKED_SCROLL_PARAM = "sr_locked";

    void SwitchDataSource(DataSource source);

    // ---- For guides: the cards of the present tab and view. One that is out of sight is scrolled to.
    bool HasFriendItems() { return dataSource == DataSource::Friend && HasCards(); }
    std::optional<std::string> TryGetRelationAnchorId(int64_t relationId, std::optional<RelationKind> kind = {});
    std::optional<std::string> TryGetFirstSrAnchorId(std::optional<RelationKind> kind = {});
    std::optional<std::string> TryGetFirstPromotableSrAnchorId();
    std::optional<std::string> TryGetFirstFriendAnchorId();
    // "sr_locked", a relation id or an anchor id.
    bool TryScrollToTarget(const std::string& param);
    void ScrollToTarget(const std::string& param) override { TryScrollToTarget(param); }

    // ---- For guides, without the window
    struct Pick {
        std::string anchorId;
        int32_t relationId = 0;
    };
    static std::optional<Pick> TryPickFirstGiftableFriendAnchor();
    static std::optional<int32_t> TryPickFullAffectionFriendRelationId();

    DESCRIBE(FriendsClientsWindow, FriendListPanel, toggleFriend, toggleClient, friendCountRoot, friendCountText,
             friendDetailContent, friendSimpleContent, clientDetailLeftContent, clientDetailRightContent,
             clientSimpleLeftContent, clientSimpleRightContent, areaSigns, face)

protected:
    void OnStart() override;
    void ApplyState() override;
    bool IsSorted() const override { return dataSource == DataSource::Client; }

private:
    void ShowFriends(FriendCardList& list);
    void ShowClients(FriendCardList& list, int32_t zone);
    void FillList(FriendCardList& list, std::vector<FriendViewData> records);
    void HandleFriendItemClick(const FriendViewData& data);
    Task ChooseArea(int32_t relationId);

    Ref<Toggle> toggleFriend, toggleClient;
    Ref<Node> friendCountRoot;
    Ref<Label> friendCountText;
    Ref<FriendCardList> friendDetailContent, friendSimpleContent;
    Ref<FriendCardList> clientDetailLeftContent, clientDetailRightContent;
    Ref<FriendCardList> clientSimpleLeftContent, clientSimpleRightContent;
    Ref<Node> areaSigns;  // of the customers' tab
    Ref<ListFace> face;

    DataSource dataSource = DataSource::Friend;
};

}  // namespace MainGame
