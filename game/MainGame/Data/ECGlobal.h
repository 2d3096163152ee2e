#pragma once
#include <string_view>

// The item codes of the two currencies. Their amounts stand in the player's profile, not in the bag.
namespace MainGame::ECGlobal {
constexpr std::string_view GwItemCode = "03301";  // wealth
constexpr std::string_view CoinItemCode = "03302";
}  // namespace MainGame::ECGlobal
