#pragma once
#include "DadaZARA.Scene/Ropes.road.h"
#include "MiniGames/MiniGames.road.h"
#include "UntieTheRope/RopeGameFlow.h"

namespace UntieTheRope::Road {

using namespace MiniGames::Road;
constexpr const char* Venue = "便利店";

inline RopeGameFlow& Flow() {
    return *RopeGameFlow::Instance();
}

// In the book, the store's levels come after the pier's.
inline DadaZARA::RopeBookLevel StoreLevel(int number) {
    return DadaZARA::BookLevel(DadaZARA::RopeBookLevel::Count + number);
}

inline void AwaitLevel(Player& player) {
    player.Await("the ropes lie ready", [] { return Flow().CurrentState() == RopeGameState::Playing; }).Settle();
}

// The round that has just been paid for.
inline void UntangleAll(Player& player) {
    AwaitLevel(player);
    DadaZARA::RopeRoad::Untangle(player, DadaZARA::RopeBookLevel::Count + Flow().CurrentLevel());
}

}  // namespace UntieTheRope::Road
