#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "MainGame/Common/People/Characters.h"

namespace MainGame {

// The numbers of `FriendViewData::status`, as the server and the tables count them.
struct RelationStatus {
    static constexpr int32_t Friend = 0, Customer = 1, Downline = 2;
};
// The numbers of `FriendViewData::zone`.
struct RelationZone {
    static constexpr int32_t None = 0, Left = 1, Right = 2;
};

// A story character as the screens see it: somebody whom the player has met, or a card that is still locked. It is
// copied, never shared; a change makes a new record.
struct FriendViewData {
    int32_t relationId = 0;  // 0 for a locked card
    std::string friendId;    // the identity code: "ljh"
    std::string displayName;
    CharacterClass rarity = CharacterClass::None;
    int32_t starLevel = 0;
    int32_t status = RelationStatus::Friend;
    int32_t affection = 0, trust = 0, intimacy = 0;  // of a friend, a customer, a downline
    int32_t metricMax = 1;                           // at which the present one of the three is full
    int32_t zone = RelationZone::None;
    const NpcConfigSO* npcConfig = nullptr;  // in the catalog of characters, if that knows them
    bool isUnlocked = false;
    int32_t fragmentRequiredQuantity = 0, catalogFriendId = 0;  // of a locked card only
    int32_t pendingDCount = 0;                                  // not yet paired off between the two zones
    int64_t totalEarnings = 0;
    float iq = 0, eq = 0, aq = 0;
    std::string category;  // "iq", "eq" or "aq": what he tests whoever wants to win him over on; empty: nobody can

    int32_t CurrentMetricValue() const;
    std::string_view CurrentMetricLabel() const;  // a key of the translations
    std::string_view CurrentMetricField() const;  // as the server calls it
    float NormalizedMetric() const;               // 0 to 1
    bool CanGift() const;
    bool IsLinJiaHui() const;

    [[nodiscard]] FriendViewData WithStatus(int32_t newStatus) const;
    // Sets the metric of its status. A maximum below 1 keeps the old one.
    [[nodiscard]] FriendViewData WithMetric(int32_t metricValue, int32_t newMetricMax) const;
    [[nodiscard]] FriendViewData WithZone(int32_t newZone) const;
    [[nodiscard]] FriendViewData AddAttributes(float deltaIq, float deltaEq, float deltaAq) const;

    bool operator==(const FriendViewData&) const = default;
};

// A real player in the placement tree.
struct RealMemberViewData {
    std::string memberId;
    std::string ownerId;  // the member whom this one hangs under
    std::string displayName, realName, rankCode;
    int32_t starLevel = 0;     // 0 without player data
    std::string identityCode;  // empty without player data
    bool hasPlayerData = false;

    bool operator==(const RealMemberViewData&) const = default;
};

}  // namespace MainGame
