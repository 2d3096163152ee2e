#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// Rewards as several domains promise and grant them.
namespace ReZazerove {

// One reward, promised or granted.
struct RewardItem {
    std::string itemCode;  // five digits; currencies have codes too
    int32_t quantity = 0;
    std::string rewardKind;
    std::string delivery;           // see RewardDelivery
    std::optional<int64_t> mailId;  // of the mail that brings it
    DESCRIBE(RewardItem, Record, itemCode, quantity, rewardKind, delivery, mailId)
};

struct RewardConfig {
    std::vector<RewardItem> rewards;
    DESCRIBE(RewardConfig, Record, rewards)
};

// What a claim has just paid.
struct GrantedReward {
    std::string itemCode;
    int32_t quantity = 0;
    std::string rewardKind;
    DESCRIBE(GrantedReward, Record, itemCode, quantity, rewardKind)
};

// How a reward comes to the player.
namespace RewardDelivery {
constexpr std::string_view Direct = "direct", Mail = "mail";
// False only for a reward that waits in a mail. An unknown word counts as direct, with a warning.
bool IsDirect(std::string_view delivery);
}  // namespace RewardDelivery

}  // namespace ReZazerove
