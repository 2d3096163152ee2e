#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"

namespace MainGame {

// Which way an item is used: the code alone decides.
class ItemUseRouteCatalog {
public:
    enum class UseRoute : int32_t { None, Capsule, TrainingMaterial, Gift, SrFragment, DrawTicket, ExchangeTicket };
    static std::string ToCode5(int32_t itemCode);
    // `itemType` is the server's: 1 is used up, 2 is given away, 0 is unknown. One that does not fit is reported once.
    static UseRoute Resolve(int32_t itemType, std::string_view itemCode5);

private:
    std::set<std::string, std::less<>> typeMismatchWarned;
};

}  // namespace MainGame
