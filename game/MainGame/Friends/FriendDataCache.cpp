/*
 * Holds the roster, the locked cards, the real members and the zone totals in memory and answers
 * lookups from them. A change to one relation goes through Patch, which swaps the record for a
 * changed copy and announces it. The parts of a snapshot are written silently, so that a caller
 * can replace several of them and announce once. Totals sent by the server take precedence over
 * sums of the relations, and DropData empties every part together.
 */
#include "MainGame/Friends/FriendDataCache.h"

#include "MainGame/Core/FirstWith.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

FriendDataCache& FriendDataCache::Current() {
    return Application::Current().Service<FriendDataCache>();
}

const FriendViewData* FriendDataCache::TryGet(int32_t relationId) const {
    // The pointer leads into the vector: a new relation in Set or the clearing in ReplaceAll can
    // leave it dangling, so don't keep it across a wait.
    return FirstWith(relations, &FriendViewData::relationId, relationId);
}

const FriendViewData* FriendDataCache::TryGetByFriendCode(std::string_view friendCode) const {
    // An empty code is turned away first, or it would match a record that has no code itself.
    return friendCode.empty() ? nullptr : FirstWith(relations, &FriendViewData::friendId, friendCode);
}

std::vector<FriendViewData> FriendDataCache::GetAllDownlines() const {
    std::vector<FriendViewData> downlines = relations;
    std::erase_if(downlines, [](const FriendViewData& each) { return each.status != RelationStatus::Downline; });
    return downlines;
}

std::vector<FriendViewData> FriendDataCache::GetAllForDisplay() const {
    std::vector<FriendViewData> all = relations;
    all.insert(all.end(), lockedCache.begin(), lockedCache.end());
    return all;
}

// ---- Patches

bool FriendDataCache::Patch(int32_t relationId, const std::function<FriendViewData(const FriendViewData&)>& change) {
    // The changed copy takes the place of the old record, so the order stays. On a miss nothing is
    // announced, and the false lets the caller log which patch was lost.
    FriendViewData* record = FirstWith(relations, &FriendViewData::relationId, relationId);
    if (!record) return false;
    *record = change(*record);
    NotifyChanged();
    return true;
}

void FriendDataCache::UpdateStatus(int32_t relationId, int32_t newStatus) {
    if (!Patch(relationId, [&](auto& record) { return record.WithStatus(newStatus); }))
        Log::Warning("[FriendDataCache] UpdateStatus 未命中 relationId={}，无法更新 status", relationId);
}

void FriendDataCache::UpdateMetric(int32_t relationId, int32_t metricValue, int32_t metricMax) {
    if (!Patch(relationId, [&](auto& record) { return record.WithMetric(metricValue, metricMax); }))
        Log::Warning("[FriendDataCache] UpdateMetric 未命中 relationId={}，无法更新度量值", relationId);
}

void FriendDataCache::UpdateZone(int32_t relationId, int32_t newZone) {
    if (!Patch(relationId, [&](auto& record) { return record.WithZone(newZone); }))
        Log::Warning("[FriendDataCache] UpdateZone 未命中 relationId={}，无法更新 zone", relationId);
}

// The deltas go on top of what the record holds, so the same gains applied twice count twice.
void FriendDataCache::AddAttributes(int32_t relationId, float deltaIq, float deltaEq, float deltaAq) {
    if (!Patch(relationId, [&](auto& record) { return record.AddAttributes(deltaIq, deltaEq, deltaAq); }))
        Log::Warning("[FriendDataCache] AddAttributes 未命中 relationId={}，无法累加三商（待对账补入）", relationId);
}

void FriendDataCache::BulkSet(const std::vector<FriendViewData>& items) {
    // One announcement follows the whole list, even if it is empty or each item was skipped.
    for (const FriendViewData& item : items) Set(item);
    NotifyChanged();
}

// ---- Snapshots

void FriendDataCache::Set(const FriendViewData& data) {
    // Ids start at 1. Anything lower is dropped without a word here; ReplaceAll logs it
    // beforehand.
    if (data.relationId < 1) return;
    if (FriendViewData* known = FirstWith(relations, &FriendViewData::relationId, data.relationId))
        *known = data;
    else
        relations.push_back(data);
}

bool FriendDataCache::Remove(int32_t relationId) {
    return std::erase_if(relations, [&](const FriendViewData& each) { return each.relationId == relationId; }) > 0;
}

void FriendDataCache::ReplaceAll(const std::vector<FriendViewData>& items) {
    // The list handed in must not be the one from GetAll, which is emptied here. If an id occurs
    // twice, the later record wins but sits in the place of the earlier one.
    relations.clear();
    for (const FriendViewData& item : items) {
        if (item.relationId < 1)
            Log::Warning("[FriendDataCache] 丢弃 relationId<=0 的已解锁朋友: friendId={} relationId={} status={}",
                         item.friendId, item.relationId, item.status);
        Set(item);
    }
}

void FriendDataCache::SetZoneAggregates(std::optional<int32_t> leftTotalPendingDCount,
                                        std::optional<int32_t> rightTotalPendingDCount,
                                        std::optional<int64_t> leftTotalEarnings,
                                        std::optional<int64_t> rightTotalEarnings) {
    // Presence counts, not the value: a sent 0 overwrites. After a collision the service passes
    // both pending counts and no earnings, so the earnings stay as they were.
    if (leftTotalPendingDCount) leftPendingD = leftTotalPendingDCount;
    if (rightTotalPendingDCount) rightPendingD = rightTotalPendingDCount;
    if (leftTotalEarnings) leftEarnings = leftTotalEarnings;
    if (rightTotalEarnings) rightEarnings = rightTotalEarnings;
}

std::optional<int64_t> FriendDataCache::PendingD(int32_t zone) const {
    // Whatever is not Left reads the right total, whereas the sum only counts relations whose zone
    // is exactly the one asked for.
    const std::optional<int32_t> sent = zone == RelationZone::Left ? leftPendingD : rightPendingD;
    return sent ? std::optional<int64_t>(*sent) : SumOf(zone, &FriendViewData::pendingDCount);
}

std::optional<int64_t> FriendDataCache::TotalD(int32_t zone) const {
    const std::optional<int64_t> sent = zone == RelationZone::Left ? leftEarnings : rightEarnings;
    return sent ? sent : SumOf(zone, &FriendViewData::totalEarnings);
}

template <class Number>
std::optional<int64_t> FriendDataCache::SumOf(int32_t zone, Number FriendViewData::* count) const {
    // None before the load, but 0 for a loaded roster with nobody in the zone. With counts of 3
    // and 4 on the left and 5 on the right, the left gives 7.
    if (!IsLoaded()) return std::nullopt;
    int64_t sum = 0;
    for (const FriendViewData& relation : relations)
        if (relation.zone == zone) sum += relation.*count;
    return sum;
}

void FriendDataCache::ReplacePlacement(std::vector<RealMemberViewData> left, std::vector<RealMemberViewData> right) {
    placementLeft = std::move(left);
    placementRight = std::move(right);
    // Set for two empty sides as well, which tells a tree without members from one that has not
    // come yet.
    isPlacementLoaded = true;
}

void FriendDataCache::DropData() {
    relations.clear();
    lockedCache.clear();
    placementLeft.clear();
    placementRight.clear();
    isPlacementLoaded = false;
    // The totals have to go explicitly: SetZoneAggregates skips absent ones, so old numbers would
    // otherwise survive into the next roster.
    leftPendingD = rightPendingD = std::nullopt;
    leftEarnings = rightEarnings = std::nullopt;
}

}  // namespace MainGame
