/*
 * Lets a scripted player work the library's board by tapping cards as a person would. FindPairs
 * clears the desk through TurnTwo, which first waits in AwaitCards until no card is busy.
 */
#pragma once
#include "MatchPairs/MatchPairsManager.h"
#include "MiniGames/MiniGames.road.h"

namespace MatchPairs::Road {
using namespace MiniGames::Road;

inline constexpr const char* Library = "图书馆";

inline MatchPairsManager& TheGame() {
    // The player must have entered the venue, or there is no manager to return.
    return *Application::Current().world.First<MatchPairsManager>();
}

// Open or moving cards are not selectable: with two of 12 under way, 10 differs from 12 and the
// wait goes on.
inline void AwaitCards(Player& player) {
    player.Await("all cards lie still", [] {
        return TheGame().TakesTaps() && std::ssize(TheGame().GetSelectableCards()) == TheGame().UnmatchedCardCount();
    });
}

// Turns the first card, and then its partner or one that is not. A card may set off for another place under his finger.
enum class Second { Partner, Stranger };
inline void TurnTwo(Player& player, Second second) {
    AwaitCards(player);
    const std::vector<MatchCard*> cards = TheGame().GetSelectableCards();
    const auto isWanted = [&](MatchCard* it) {
        return (it->cardID == cards[0]->cardID) == (second == Second::Partner);
    };
    for (MatchCard* card : {cards[0], *std::find_if(cards.begin() + 1, cards.end(), isWanted)}) {
        const MatchCard* before = TheGame().FirstSelectedCard();
        // A tap has worked once the choice changes: from none to the first card, then back to
        // none.
        for (int tries = 0; tries < 3 && TheGame().FirstSelectedCard() == before; ++tries) player.Tap(card->node);
    }
}

inline void FindPairs(Player& player, int32_t cardsLeft = 0) {
    for (int32_t before = TheGame().UnmatchedCardCount(); before > cardsLeft; before -= 2) {
        TurnTwo(player, Second::Partner);
        player.CheckEqual(TheGame().UnmatchedCardCount(), before - 2, "cards after a pair");
    }
}

}  // namespace MatchPairs::Road
