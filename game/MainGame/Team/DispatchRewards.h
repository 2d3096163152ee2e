#pragma once
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/Career/DispatchModels.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"

// What a member brings home, on its way to the screen.
namespace MainGame {

// Without a result the window claims by itself.
struct DispatchFinishContext {
    int32_t RelationId = 0;
    std::string DispatchId;
    std::optional<ClaimDispatchResult> PreClaimedResult;
};

namespace DispatchRewardEntries {

struct Entry {
    std::string ItemCode;
    std::string ServerName;  // may be empty
    int64_t Quantity = 0;
    bool operator==(const Entry&) const = default;
};

std::vector<Entry> Collect(const ClaimDispatchResult& result);
std::vector<ItemObtainedEntry> ToObtainedEntries(const std::vector<Entry>& rows);
bool ContainsCode(const std::vector<Entry>& rows, std::string_view itemCode);

}  // namespace DispatchRewardEntries

// Arms the story of a first dispatch, with or without D. It plays when the finish window closes.
void MarkFirstDispatchStory(int32_t relationId, const ClaimDispatchResult& result);

// Shows what has been brought home, rare items first, then the finish window. Without a result, as after a lost answer,
// it only says where the goods are.
void PresentClaim(const DispatchFinishContext& claim);

// Calls a member home. Whatever has become of the caller's screen by then, a success is shown, arms the story and moves
// the member on to the next city. A failure is told as well.
Command<ClaimDispatchResult> ClaimDispatchAndPresent(int32_t relationId, const std::string& dispatchId);

}  // namespace MainGame
