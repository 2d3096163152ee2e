/*
 * Turns a claim's result into rows of rewards and takes them to the screen. Collect builds the
 * rows, ToObtainedEntries recasts them for the rare item presenter, and PresentClaim arms the
 * story and opens the finish window behind it. ClaimDispatchAndPresent joins this to the claim
 * itself and raises the dispatch count.
 */
#include "MainGame/Team/DispatchRewards.h"

#include <algorithm>

#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/DispatchLocationCatalog.h"

namespace MainGame {

namespace DispatchRewardEntries {

template <class Item>
static std::vector<Entry> RowsOf(const std::vector<Item>& items) {
    std::vector<Entry> rows;
    // Items without a code are dropped, as the code is what the rows are compared by and the name
    // shown when the server gives none.
    for (const Item& item : items)
        if (!item.itemCode.empty()) rows.push_back({item.itemCode, item.itemName, item.quantity});
    return rows;
}

// Resolved items are all that there is; claimed ones may leave out wealth and D.
std::vector<Entry> Collect(const ClaimDispatchResult& result) {
    if (!result.ActualResolvedItems().empty()) return RowsOf(result.ActualResolvedItems());
    std::vector<Entry> rows = RowsOf(result.claimedItems);
    const auto add = [&](std::string_view code, int64_t quantity) {
        // Adds only what the items lack. If they list DItemCode but no wealth, a goldWealthAdded
        // of 50 gives one more row of 50, while dCount adds nothing.
        if (quantity > 0 && !ContainsCode(rows, code)) rows.push_back({std::string(code), "", quantity});
    };
    add(ECGlobal::GwItemCode, result.goldWealthAdded);
    add(ECGlobal::DItemCode, result.dCount);
    return rows;
}

std::vector<ItemObtainedEntry> ToObtainedEntries(const std::vector<Entry>& rows) {
    std::vector<ItemObtainedEntry> entries;
    for (const auto& [code, name, quantity] : rows)
        if (!code.empty()) entries.push_back({code, name.empty() ? code : name, quantity});
    return entries;
}

bool ContainsCode(const std::vector<Entry>& rows, std::string_view itemCode) {
    return std::ranges::find(rows, itemCode, &Entry::ItemCode) != rows.end();
}

}  // namespace DispatchRewardEntries

void MarkFirstDispatchStory(int32_t relationId, const ClaimDispatchResult& result) {
    if (result.dCount < 1)
        FriendStoryPlayer::Current().MarkZsfNoDFirst(relationId);
    else
        FriendStoryPlayer::Current().MarkZsfDFirst(relationId);
}

void PresentClaim(const DispatchFinishContext& claim) {
    using namespace DispatchRewardEntries;
    if (!claim.PreClaimedResult) return ToastInTurn("奖励已经收好，去背包里看看吧");
    // Armed before the finish window is shown, because that window tries the story as it closes.
    MarkFirstDispatchStory(claim.RelationId, *claim.PreClaimedResult);
    // The context passed on already has its result, so the window shows the rewards at once and
    // does not claim again.
    RareItemObtainPresenter::PresentThenShow(ToObtainedEntries(Collect(*claim.PreClaimedResult)),
                                             PanelType::DispatchFinishWindow, claim);
}

Command<ClaimDispatchResult> ClaimDispatchAndPresent(int32_t relationId, const std::string& dispatchId) {
    const auto claim = DispatchDataService::Current().ClaimDispatch(std::to_string(relationId), dispatchId);
    // Captures copies, as the answer may come after the caller and its strings have gone.
    Tell(claim, {.refused = "领取失败"}, [=](const RequestResult<ClaimDispatchResult>& claimed) {
        PresentClaim({relationId, dispatchId, claimed.data});
        // Without a profile there is no player id to count under, so the city stays as it is.
        if (const UserData* profile = UserDataService::Current().Profile())
            DispatchLocationCatalog::IncrementDispatchCount(profile->PlayerId, relationId);
    });
    // Handed back so that the caller can follow the same command, as DispatchWindow does to log
    // and refresh.
    return claim;
}

}  // namespace MainGame
