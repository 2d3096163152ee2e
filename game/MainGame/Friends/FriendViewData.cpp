/*
 * Reads a relation's metric by its status and makes changed copies of the record. The status
 * selects which of three stored metrics is the present one, and the gift check and the normalized
 * value both build on that choice.
 */
#include "MainGame/Friends/FriendViewData.h"

#include <algorithm>

#include "MainGame/Friends/FriendRules.h"

namespace MainGame {

int32_t FriendViewData::CurrentMetricValue() const {
    return status == RelationStatus::Downline ? intimacy : status == RelationStatus::Customer ? trust : affection;
}

std::string_view FriendViewData::CurrentMetricLabel() const {
    return status == RelationStatus::Downline ? "亲密度" : status == RelationStatus::Customer ? "信任度" : "好感度";
}

std::string_view FriendViewData::CurrentMetricField() const {
    return status == RelationStatus::Downline ? "intimacy" : status == RelationStatus::Customer ? "trust" : "affection";
}

float FriendViewData::NormalizedMetric() const {
    // The divisor is at least 1, so a maximum of 0 cannot divide by zero. 45 of 100 gives 0.45,
    // and 120 of 100 is held at 1.
    return std::clamp(static_cast<float>(CurrentMetricValue()) / static_cast<float>(std::max(1, metricMax)), 0.f, 1.f);
}

bool FriendViewData::CanGift() const {
    return FriendGiftRules::CanGift(isUnlocked, friendId, CurrentMetricValue(), metricMax);
}

bool FriendViewData::IsLinJiaHui() const {
    return friendId == FriendGiftRules::LinJiaHuiCode;
}

// The metrics are left as they are, but the present one changes with the status: a friend turned
// customer is now read by trust, whatever the affection was.
FriendViewData FriendViewData::WithStatus(int32_t newStatus) const {
    FriendViewData copy = *this;
    copy.status = newStatus;
    return copy;
}

FriendViewData FriendViewData::WithMetric(int32_t metricValue, int32_t newMetricMax) const {
    FriendViewData copy = *this;
    // The tests use the old status, so a change of status must be applied first. With an unknown
    // status no metric is written, although CurrentMetricValue reads affection for it.
    if (status == RelationStatus::Friend) copy.affection = metricValue;
    if (status == RelationStatus::Customer) copy.trust = metricValue;
    if (status == RelationStatus::Downline) copy.intimacy = metricValue;
    if (newMetricMax >= 1) copy.metricMax = newMetricMax;
    return copy;
}

FriendViewData FriendViewData::WithZone(int32_t newZone) const {
    FriendViewData copy = *this;
    copy.zone = newZone;
    return copy;
}

FriendViewData FriendViewData::AddAttributes(float deltaIq, float deltaEq, float deltaAq) const {
    FriendViewData copy = *this;
    copy.iq += deltaIq;
    copy.eq += deltaEq;
    copy.aq += deltaAq;
    return copy;
}

}  // namespace MainGame
