/*
 * Merges what the server, the screen's defaults and the local state say about redeeming into one
 * record, and decides from it whether redeeming is allowed. Resolve settles which source wins for
 * each field, and CanRedeem then looks at nothing but the result.
 */
#include "MainGame/Draw/SrRedeemRequirement.h"

#include <algorithm>

#include "core/formats/Unicode.h"

namespace MainGame {

SrRedeemRequirement SrRedeemRequirement::Resolve(const ActivitySrConditionModel* server, const SrCardFallback& fallback,
                                                 const SrLocalSnapshot& local, bool busy,
                                                 const SrConditionOverride& refusal) {
    // Without a server record an empty one stands in, so each field below falls through to its
    // next source.
    const ActivitySrConditionModel none, &record = server ? *server : none;
    std::optional<int32_t> required =
        record.baseRequiredValue ? record.baseRequiredValue : record.conditionDownlineThreshold;
    std::optional<int32_t> current = record.FreeDownlines();
    if (EqualsIgnoreCase(refusal.field, DownlineField)) {
        // The numbers of a refusal replace those of the record. Consumed downlines leave both
        // sides: 10 required, 7 current and 4 consumed become 6 needed and 3 owned.
        required = refusal.requiredValue - refusal.consumedValue;
        current = refusal.currentValue - refusal.consumedValue;
    }
    return {.friendCode = fallback.friendCode.empty() ? record.friendCode : fallback.friendCode,
            .owned = record.alreadyUnlocked.value_or(local.owned),
            .ownDownline = std::max(0, current.value_or(local.ownDownline.value_or(0))),
            .needDownline = required.value_or(fallback.needDownline),
            .ownItem = local.ownItem.value_or(record.ownedShardQuantity.value_or(0)),
            .needItem = record.fragmentRequiredQuantity.value_or(fallback.needItem),
            .shardItemCode = record.shardItemCode.empty() ? fallback.shardItemCode : record.shardItemCode,
            .busy = busy,
            .rejectedByServer = !refusal.field.empty(),
            .serverUnlockable = record.unlockable,
            .conditionMet = record.conditionMet,
            .shardEnough = record.shardEnough,
            .conditionFieldMismatch = record.conditionIsDownlineCount == false};
}

bool SrRedeemRequirement::CanRedeem() const {
    if (busy || owned) return false;
    // A verdict from the server decides alone. Only without one are the parts weighed, where
    // conditionMet and shardEnough each replace the local comparison if present.
    if (serverUnlockable) return *serverUnlockable;
    return !rejectedByServer && conditionMet.value_or(!conditionFieldMismatch && ownDownline >= needDownline) &&
           shardEnough.value_or(ownItem >= needItem);
}

}  // namespace MainGame
