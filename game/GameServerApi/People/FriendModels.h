/*
 * Describes relations and the actions on them in the form that `FriendServerApi` sends and
 * receives: the placement tree, the relations by area, the catalogue, gifts, conversions, areas
 * and unlocking. The structs hold data without logic, and each lists its fields in DESCRIBE for
 * reflection, so a new field has to be added there as well. Ids change type from one struct to the
 * next, here a number and there a string. Optional members keep an absent value apart from a real
 * 0.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/People/ChatModels.h"
#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

// A relation goes from friend (status 0, metric affection) over customer (1, trust) to downline (2, intimacy). Zone 1
// is the left area, 2 the right one, 0 none.
namespace ReZazerove {

struct PlacementPlayerData {
    std::string playerId, identityCode;
    std::string nickname;  // shown when there is one, else the member's `realName`, else the `memberId`
    int32_t starLevel = 0;
    DESCRIBE(PlacementPlayerData, Record, playerId, identityCode, nickname, starLevel)
};

// A real member of the placement tree.
struct PlacementMember {
    std::string memberId, ownerId, playerId, rank, realName;
    // May be absent. There is no nickname to show then, and the name falls back to `realName` or
    // `memberId` of this member.
    std::optional<PlacementPlayerData> playerData;
    DESCRIBE(PlacementMember, Record, memberId, ownerId, playerId, rank, realName, playerData)
};

struct PlacementTreeModel {
    std::vector<PlacementMember> leftSide, rightSide;
    DESCRIBE(PlacementTreeModel, Record, leftSide, rightSide)
};

// One relation.
struct FriendDownlineModel {
    int32_t relationId = 0, playerId = 0;
    // A string here, but a number in `FriendCatalogItemModel` and `FriendConvertUnifiedResult`;
    // matching the two takes a conversion.
    std::string friendId;
    std::string friendCode;  // the character's identity code
    std::string friendName;
    // The three metrics stand side by side, and `status` tells which one counts: with status 1,
    // for example, it is `trust`, whatever the other two hold.
    int32_t status = 0, zone = 0, starLevel = 0, affection = 0, trust = 0, intimacy = 0;
    std::string friendRarity;  // empty or unknown: the catalogue's
    int32_t pendingDCount = 0;
    int64_t totalEarnings = 0;
    float iq = 0, eq = 0, aq = 0;
    int32_t level = 0;
    float experience = 0;
    int32_t interactCount = 0;
    double valueAtRisk = 0;
    int32_t vanishStatus = 0;
    std::string acquiredAt;
    int32_t metricBase = 0, intimacyPct = 0, intimacyBonusPct = 0, downgradeProbabilityPct = 0,
            downgradeThresholdPct = 0;
    DESCRIBE(FriendDownlineModel, Record, relationId, playerId, friendId, friendCode, friendName, status, zone,
             starLevel, affection, trust, intimacy, friendRarity, pendingDCount, totalEarnings, iq, eq, aq, level,
             experience, interactCount, valueAtRisk, vanishStatus, acquiredAt, metricBase, intimacyPct,
             intimacyBonusPct, downgradeProbabilityPct, downgradeThresholdPct)
};

// All relations, by area.
struct FriendDownlinesModel {
    std::vector<FriendDownlineModel> leftSide, rightSide, noSide;
    // Totals of the left and right areas; `noSide` has none. An empty optional means that no total
    // was given, which is not the same as a total of 0.
    std::optional<int32_t> leftDistrictDCount, rightDistrictDCount, leftTotalPendingDCount, rightTotalPendingDCount;
    std::optional<int64_t> leftTotalEarnings, rightTotalEarnings;
    DESCRIBE(FriendDownlinesModel, Record, leftSide, rightSide, noSide, leftDistrictDCount, rightDistrictDCount,
             leftTotalPendingDCount, rightTotalPendingDCount, leftTotalEarnings, rightTotalEarnings)
};

struct FriendRelationSnapshotModel {
    int32_t relationId = 0, status = 0, starLevel = 0, level = 0;
    DESCRIBE(FriendRelationSnapshotModel, Record, relationId, status, starLevel, level)
};

// A character, whether met or not.
struct FriendCatalogItemModel {
    int32_t friendId = 0;
    std::string friendCode, friendName, friendAvatar, rarity, category, sceneCode;
    int32_t isNew = 0;
    float iq = 0, eq = 0, aq = 0;
    int32_t baseAffection = 0, baseTrust = 0, baseIntimacy = 0, affectionGain = 0, trustGain = 0, intimacyGain = 0,
            fragmentRequiredQuantity = 0;
    // Kept as raw Json because their shape is not fixed by this struct. Code that reads them has
    // to check for the members it expects.
    Json skillBonus, unlockCondition, rawUnlockCondition;
    bool stackable = false;  // may be unlocked more than once
    int32_t stackedUnlockedCount = 0;
    // This and the next three are optional, since a character may come without such numbers. Test
    // them before comparing: an empty `requiredValue` is not a requirement of 0.
    std::optional<int32_t> baseRequiredValue;
    std::optional<int32_t> consumedValue;  // by earlier unlocks
    std::optional<int32_t> requiredValue, currentValue;
    bool conditionMet = false, isUnlocked = false;
    // Empty when no relation came with the character, so check it before reading a status or star
    // level from it.
    std::optional<FriendRelationSnapshotModel> relationSnapshot;
    DESCRIBE(FriendCatalogItemModel, Record, friendId, friendCode, friendName, friendAvatar, rarity, category,
             sceneCode, isNew, iq, eq, aq, baseAffection, baseTrust, baseIntimacy, affectionGain, trustGain,
             intimacyGain, fragmentRequiredQuantity, skillBonus, unlockCondition, rawUnlockCondition, stackable,
             stackedUnlockedCount, baseRequiredValue, consumedValue, requiredValue, currentValue, conditionMet,
             isUnlocked, relationSnapshot)
};

struct FriendCatalogListModel {
    std::vector<FriendCatalogItemModel> items;
    int32_t total = 0, unlockedCount = 0;
    DESCRIBE(FriendCatalogListModel, Record, items, total, unlockedCount)
};

// Both ids are strings. `GetRelation` takes its target as a string as well.
struct FriendRelationModel {
    std::string memberId, targetId, relationship;
    bool hasRelationship = false;
    DESCRIBE(FriendRelationModel, Record, memberId, targetId, relationship, hasRelationship)
};

// `SendGift` fills this from its arguments and requires a `relationId` of at least 1 and an
// `itemCode` that is not blank.
struct SendGiftRequest {
    int32_t relationId = 0;
    std::string itemCode;
    int32_t quantity = 0;
    DESCRIBE(SendGiftRequest, Record, relationId, itemCode, quantity)
};

struct SendGiftResult {
    // `relationId` comes back as a string although the request sent it as a number.
    std::string playerId, relationId, itemCode;
    int32_t usedCount = 0, remainQuantity = 0, status = 0;
    std::string metricField;  // "affection", "trust" or "intimacy"
    // Requested and applied change are separate fields, so a display of what the gift did should
    // use `appliedDelta` and not work it out from the quantity.
    int32_t metricValue = 0, metricMax = 0, metricBase = 0, metricPct = 0, perItemDelta = 0, appliedDelta = 0,
            requestedDelta = 0, maxSendableCount = 0;
    DESCRIBE(SendGiftResult, Record, playerId, relationId, itemCode, usedCount, remainQuantity, status, metricField,
             metricValue, metricMax, metricBase, metricPct, perItemDelta, appliedDelta, requestedDelta,
             maxSendableCount)
};

// Comes from a GET with relation and item, so it can be shown before `SendGift` posts anything.
// The metric fields have the same names as in `SendGiftResult`.
struct FriendGiftPreviewModel {
    int32_t relationId = 0, itemId = 0;
    std::string itemCode, metricField;
    int32_t metricValue = 0, metricMax = 0, metricBase = 0, metricPct = 0, perItemDelta = 0;
    int32_t maxSendableCount = 0;  // what the metric still takes
    // Stock and room are different limits: owning 10 of an item says nothing about whether the
    // metric still takes 10. Use `sendableCount` for what can be sent.
    int32_t ownedQuantity = 0;
    int32_t sendableCount = 0;  // what may be sent now
    DESCRIBE(FriendGiftPreviewModel, Record, relationId, itemId, itemCode, metricField, metricValue, metricMax,
             metricBase, metricPct, perItemDelta, maxSendableCount, ownedQuantity, sendableCount)
};

// A value that falls short.
struct FriendConvertGapModel {
    std::string key, label;
    double current = 0, required = 0, gap = 0;
    DESCRIBE(FriendConvertGapModel, Record, key, label, current, required, gap)
};

// Reaches the caller in two ways: as the data of a successful request, or read from the payload of
// a refusal that `AcceptReasonedRefusal` turns into a success. A successful request is therefore
// no proof of a conversion; `converted` has to be checked.
struct FriendConvertUnifiedResult {
    int32_t relationId = 0, friendId = 0;
    std::string category;
    int32_t fromStatus = 0, toStatus = 0;
    bool converted = false, challengePassed = false;
    double playerValue = 0, monsterValue = 0;
    bool retryable = false;
    // May hold several codes at once, so search the list and don't compare just its first entry.
    std::vector<std::string> reasons;  // "gate_not_full", "challenge_failed", "already_final", "status_not_convertible"
    std::vector<FriendConvertGapModel> gaps;
    DESCRIBE(FriendConvertUnifiedResult, Record, relationId, friendId, category, fromStatus, toStatus, converted,
             challengePassed, playerValue, monsterValue, retryable, reasons, gaps)
};

// The relation is named in the path and not here. `SetFriendZone` requires 1 or 2, so the default
// 0 does not meet its condition.
struct SetFriendZoneRequest {
    int32_t zone = 0;
    DESCRIBE(SetFriendZoneRequest, Record, zone)
};

struct SetFriendZoneResult {
    int32_t zone = 0, pairEliminated = 0, goldWealthAdded = 0;
    DESCRIBE(SetFriendZoneResult, Record, zone, pairEliminated, goldWealthAdded)
};

struct DCollisionResult {
    int32_t pairs = 0, goldWealthAdded = 0, zone1Remaining = 0, zone2Remaining = 0;
    DESCRIBE(DCollisionResult, Record, pairs, goldWealthAdded, zone1Remaining, zone2Remaining)
};

struct UnlockByFragmentRequest {
    std::string itemCode;
    // Takes over the optional `friendId` of `UnlockByFragment`, so a request can be built without
    // naming a character.
    Maybe<int32_t> friendId;
    DESCRIBE(UnlockByFragmentRequest, Record, itemCode, friendId)
};

// Ids are strings here, while the failure data below carries `friendId` as a number.
struct UnlockByFragmentResult {
    std::string relationId, friendId, friendCode, friendName, friendRarity;
    DESCRIBE(UnlockByFragmentResult, Record, relationId, friendId, friendCode, friendName, friendRarity)
};

// Why a character stays locked.
struct UnlockByFragmentFailureData {
    // This struct is the refusal side of `UnlockByFragment`, read from the payload by `RefusalAs`.
    // The success side is `UnlockByFragmentResult`.
    int32_t friendId = 0;
    std::string field;  // "total_downline_count" …
    int32_t requiredValue = 0, currentValue = 0, consumedValue = 0, stackedUnlockedCount = 0;
    Json unlockCondition;
    DESCRIBE(UnlockByFragmentFailureData, Record, friendId, field, requiredValue, currentValue, consumedValue,
             stackedUnlockedCount, unlockCondition)
};

}  // namespace ReZazerove
