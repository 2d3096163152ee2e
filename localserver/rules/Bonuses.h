#pragma once

#include "localserver/World.h"

namespace localserver {

// What a player's skill and equipment do for him, all added up. The tables that the game shows are the ones that count.
struct Bonuses {
    Count energyMinutes = 0, lifeMinutes = 0;  // more of each at most; energy by the time that it takes to come back
    Count trainingMinutes = 0, trainingPercent = 0, dispatchPercent = 0;  // less time
    Count iq = 0, eq = 0, aq = 0, iqPercent = 0, eqPercent = 0, aqPercent = 0;
    Count giftPercent = 0, intimacyPercent = 0;
    Count shopPercent = 0, gamePercent = 0, dispatchCoinPercent = 0, dispatchChancePercent = 0;
};
Bonuses BonusesOf(const World& world, const Player& player);

// The amount with so many per cent on top, to the nearest whole.
constexpr Count Raised(Count amount, Count percent) {
    return (amount * (100 + percent) + 50) / 100;
}

// The pieces of one slot, by level.
const std::vector<Row>& PiecesOf(const World& world, const Player& player, int slot);

// What he brings to a challenge and what others see of him.
struct Quotients {
    double iq, eq, aq;
};
Quotients QuotientsOf(const World& world, const Player& player);

}  // namespace localserver
