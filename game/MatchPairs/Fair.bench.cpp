// How often a careful player clears a desk of the library in time. He turns what he remembers as a pair, else a card
// that he does not know, and waits until two that differ lie face down again. Now and then he forgets a card.
#include <map>

#include "MatchPairs/MatchPairs.road.h"
#include "MiniGames/Fair.bench.h"

namespace MatchPairs {
namespace {

class CarefulPlayer {
public:
    CarefulPlayer(const LibraryLevelRange& level, const CardSkinPackageSO& faces, uint32_t seed)
        : random(seed), level(level), cards(faces.Deal(level.CardCount(), random)) {}

    bool Wins() {
        for (size_t gone = 0; gone < cards.size() && clock < level.timeLimit;) {
            const auto [first, second] = ChooseTwo();
            clock += 2 * (Decide + Turn);
            if (cards[first] == cards[second]) {
                cards[first] = cards[second] = nullptr;
                known.erase(first), known.erase(second);
                gone += 2;
            } else {
                clock += TurnBack;
                known[first] = cards[first], known[second] = cards[second];
                std::erase_if(known, [&](const auto&) { return random.Real() < Forgets; });
            }
        }
        return clock < level.timeLimit;
    }

private:
    static constexpr double Decide = 0.7, Turn = 0.3, TurnBack = 0.85;  // seconds
    static constexpr double Forgets = 0.15;
    using Face = const CardSkinInfo*;

    std::pair<size_t, size_t> ChooseTwo() {
        for (const auto& [place, face] : known)
            if (const auto twin = Twin(place, face)) return {place, *twin};
        const size_t first = Unknown(cards.size());
        const auto twin = Twin(first, cards[first]);
        return {first, twin ? *twin : Unknown(first)};
    }

    std::optional<size_t> Twin(size_t place, Face face) const {
        for (const auto& [other, shown] : known)
            if (other != place && shown == face) return other;
        return {};
    }

    // A card that he does not know; any, if there is none but `except`.
    size_t Unknown(size_t except) {
        std::vector<size_t> unknown, others;
        for (size_t place = 0; place < cards.size(); ++place) {
            if (!cards[place] || place == except) continue;
            others.push_back(place);
            if (!known.contains(place)) unknown.push_back(place);
        }
        const std::vector<size_t>& choice = unknown.empty() ? others : unknown;
        return choice[static_cast<size_t>(random.Range(static_cast<int>(choice.size())))];
    }

    Random random;
    const LibraryLevelRange& level;
    std::vector<Face> cards;  // none where a pair has gone
    std::map<size_t, Face> known;
    double clock = 0;
};

BENCH(fair) {
    const Tour::Player player;
    const auto levels = ConfigRegistry::Get<LibraryLevelConfigSO>("MatchPairs/Levels");
    const auto faces = ConfigRegistry::Get<CardSkinPackageSO>("MatchPairs/Faces");
    ReportFairness("library", levels->levelConfigs, 200, [&](const LibraryLevelRange& level, uint32_t seed) {
        return CarefulPlayer(level, *faces, seed).Wins();
    });
}

}  // namespace
}  // namespace MatchPairs
