#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "MainGame/Core/DataCache.h"
#include "MainGame/Friends/FriendViewData.h"

namespace MainGame {

// The player's relations, the cards that are still locked, and the real members below the player. Copy a record to
// keep it: the next change replaces it.
class FriendDataCache : public DataCache {
public:
    static FriendDataCache& Current();

    // ---- Relations, in the server's order ----
    const FriendViewData* TryGet(int32_t relationId) const;
    const FriendViewData* TryGetByFriendCode(std::string_view friendCode) const;  // never a locked card
    const std::vector<FriendViewData>& GetAll() const { return relations; }
    std::vector<FriendViewData> GetAllDownlines() const;
    const std::vector<FriendViewData>& GetLocked() const { return lockedCache; }
    std::vector<FriendViewData> GetAllForDisplay() const;  // the relations, then the locked cards

    // ---- The two zones ----
    // The server's totals; without one, the sum over the relations. None while the roster is not loaded.
    std::optional<int64_t> PendingD(int32_t zone) const;
    std::optional<int64_t> TotalD(int32_t zone) const;
    std::optional<int32_t> LeftTotalPendingDCount() const { return leftPendingD; }
    std::optional<int32_t> RightTotalPendingDCount() const { return rightPendingD; }
    std::optional<int64_t> LeftTotalEarnings() const { return leftEarnings; }
    std::optional<int64_t> RightTotalEarnings() const { return rightEarnings; }
    bool IsPlacementLoaded() const { return isPlacementLoaded; }
    const std::vector<RealMemberViewData>& PlacementLeft() const { return placementLeft; }
    const std::vector<RealMemberViewData>& PlacementRight() const { return placementRight; }

    // ---- Patches: they raise CacheUpdated, or warn of a relation that is not here ----
    void UpdateStatus(int32_t relationId, int32_t newStatus);
    void UpdateMetric(int32_t relationId, int32_t metricValue, int32_t metricMax);
    void UpdateZone(int32_t relationId, int32_t newZone);
    void AddAttributes(int32_t relationId, float deltaIq, float deltaEq, float deltaAq);
    void BulkSet(const std::vector<FriendViewData>& items);

    // ---- The parts of a snapshot: they raise nothing ----
    void Set(const FriendViewData& data);  // a relation that is here already keeps its place
    bool Remove(int32_t relationId);
    void ReplaceAll(const std::vector<FriendViewData>& items);
    void SetLocked(std::vector<FriendViewData> items) { lockedCache = std::move(items); }
    // An absent total leaves the old one.
    void SetZoneAggregates(std::optional<int32_t> leftTotalPendingDCount,
                           std::optional<int32_t> rightTotalPendingDCount, std::optional<int64_t> leftTotalEarnings,
                           std::optional<int64_t> rightTotalEarnings);
    void ReplacePlacement(std::vector<RealMemberViewData> left, std::vector<RealMemberViewData> right);

private:
    void DropData() override;
    template <class Number>
    std::optional<int64_t> SumOf(int32_t zone, Number FriendViewData::* count) const;
    bool Patch(int32_t relationId, const std::function<FriendViewData(const FriendViewData&)>& change);

    std::vector<FriendViewData> relations, lockedCache;
    std::vector<RealMemberViewData> placementLeft, placementRight;
    std::optional<int32_t> leftPendingD, rightPendingD;
    std::optional<int64_t> leftEarnings, rightEarnings;
    bool isPlacementLoaded = false;
};

}  // namespace MainGame
