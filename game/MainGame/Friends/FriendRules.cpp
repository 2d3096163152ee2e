/*
 * Turns status numbers into identities and names, fixes the metric maximum and decides who can be
 * given a gift.
 */
#include "MainGame/Friends/FriendRules.h"

#include "core/Log.h"

namespace MainGame {

std::string CharacterIdentityExtensions::GetDisplayName(CharacterIdentity identity) {
    constexpr const char* Names[] = {"朋友", "顾客", "下线"};
    const auto status = static_cast<int32_t>(identity);
    // The range check guards the array: 1 gives the second name, while 7 gives the text "7".
    return TryFromStatus(status) ? Names[status] : std::to_string(status);
}

std::optional<CharacterIdentity> CharacterIdentityExtensions::TryFromStatus(int32_t status) {
    if (status < 0 || status > static_cast<int32_t>(CharacterIdentity::Downline)) return std::nullopt;
    return static_cast<CharacterIdentity>(status);
}

int32_t FriendConstants::ResolveMetricBase(int32_t backendMetricBase) {
    Log::Info("<color=red>[FriendConstants] 不接受后端度量上限 metricBase={}，已强制替换为 {}</color>",
              backendMetricBase, DEFAULT_METRIC_MAX);
    return DEFAULT_METRIC_MAX;
}

bool FriendGiftRules::CanGift(bool isUnlocked, std::string_view friendId, int32_t metricValue, int32_t metricMax) {
    // The upper bound is exclusive: with a maximum of 100, 99 passes and 100 does not. A negative
    // metric is refused too.
    return isUnlocked && !friendId.empty() && friendId != LinJiaHuiCode && metricValue >= 0 && metricValue < metricMax;
}

}  // namespace MainGame
