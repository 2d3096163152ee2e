/*
 * Decides whether a reward is delivered directly or by mail.
 */
#include "GameServerApi/Belongings/RewardModels.h"

#include "core/Log.h"

namespace ReZazerove {

bool RewardDelivery::IsDirect(std::string_view delivery) {
    if (delivery == Mail) return false;
    // An empty word counts as direct without a warning.
    if (!delivery.empty() && delivery != Direct)
        Log::Warning("[RewardDelivery] 未知投递方式 delivery={}，按 direct 兜底处理", delivery);
    return true;
}

}  // namespace ReZazerove
