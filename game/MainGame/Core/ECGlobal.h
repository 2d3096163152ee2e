#pragma once
#include <string_view>

// Codes that the game knows by heart.
namespace MainGame::ECGlobal {
// The two currencies. Their amounts stand in the player's profile, not in the bag.
constexpr std::string_view GwItemCode = "03301";  // wealth
constexpr std::string_view CoinItemCode = "03302";
// Rewards name a currency either by its item or, as prices do, by itself.
constexpr bool IsCoin(std::string_view itemCode) {
    return itemCode == CoinItemCode || itemCode == "coin";
}

// Items with a use of their own.
constexpr std::string_view CapsuleItemCode = "01101", SrFragmentItemCode = "01201", DrawTicketItemCode = "02401",
                           FashionBoxItemCode = "02501", DItemCode = "03303", CapsuleTicketItemCode = "03304";

// How the codes of all gifts, and of all training materials, begin.
constexpr std::string_view GiftPrefix = "021", TrainingPrefix = "022";
}  // namespace MainGame::ECGlobal
