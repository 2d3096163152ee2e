#pragma once
#include "MainGame/Draw/ActivityModels.h"

namespace MainGame {

// What a card asks for when the server does not say.
struct SrCardFallback {
    std::string friendCode;
    int32_t needDownline = 0, needItem = 0;
    std::string shardItemCode;
};

// What the roster and the bag know; none while they are not loaded.
struct SrLocalSnapshot {
    bool owned = false;
    std::optional<int32_t> ownDownline, ownItem;
};

// The numbers with which the server has refused a card. They hold until it sends its conditions again.
struct SrConditionOverride {
    std::string field;  // empty: there was no refusal
    int32_t requiredValue = 0, currentValue = 0, consumedValue = 0, stackedUnlockedCount = 0;
    int32_t version = 0;  // of the conditions at that time
};

// Whether a card can be redeemed, and what is missing. A refusal goes before the server's record, and that before the
// card's own numbers and the roster; only for the fragments held the bag goes first.
struct SrRedeemRequirement {
    static constexpr std::string_view DownlineField = ActivitySrConditionModel::DownlineFieldName;

    static SrRedeemRequirement Resolve(const ActivitySrConditionModel* server, const SrCardFallback& fallback,
                                       const SrLocalSnapshot& local, bool busy,
                                       const SrConditionOverride& conditionOverride = {});
    static bool IsOverrideFresh(const SrConditionOverride& conditionOverride, int32_t currentConditionsVersion) {
        return !conditionOverride.field.empty() && conditionOverride.version == currentConditionsVersion;
    }
    bool CanRedeem() const;

    std::string friendCode;
    bool owned = false;
    int32_t ownDownline = 0, needDownline = 0, ownItem = 0, needItem = 0;
    std::string shardItemCode;
    bool busy = false, rejectedByServer = false;
    std::optional<bool> serverUnlockable, conditionMet, shardEnough;
    bool conditionFieldMismatch = false;  // the server asks for something else than downlines
};

}  // namespace MainGame
