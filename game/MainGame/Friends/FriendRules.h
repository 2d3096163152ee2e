#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// What holds for every relation, whatever the server says.
namespace MainGame {
using namespace ReZazerove;

// What somebody is to the player; the values are the server's `status`.
enum class CharacterIdentity : int32_t { Friend, Customer, Downline };
DESCRIBE_ENUM(CharacterIdentity, Friend, Customer, Downline)

namespace CharacterIdentityExtensions {
std::string GetDisplayName(CharacterIdentity identity);  // in Chinese
std::optional<CharacterIdentity> TryFromStatus(int32_t status);
}  // namespace CharacterIdentityExtensions

namespace FriendConstants {
constexpr int32_t DEFAULT_METRIC_MAX = 100;  // of affection, trust and intimacy
// Always the above; the log says what the server had wanted.
int32_t ResolveMetricBase(int32_t backendMetricBase);
}  // namespace FriendConstants

namespace FriendGiftRules {
constexpr std::string_view LinJiaHuiCode = "ljh";  // takes no gifts
// Nor does anybody whose metric is full.
bool CanGift(bool isUnlocked, std::string_view friendId, int32_t metricValue, int32_t metricMax);
}  // namespace FriendGiftRules

}  // namespace MainGame
