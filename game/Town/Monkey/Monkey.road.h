#pragma once
#include <map>
#include <span>
#include <string>
#include <vector>

#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "core/maths/Random.h"
#include "tour/Player.h"

// What the monkey needs beside his hands: a line that goes bad, the houses of the town, an ear for what the game says,
// and a look into the books.
namespace Town::Monkeys {

using namespace engine;

// A number that the caller of the tour may set, as MONKEY_SEED.
int FromEnvironment(const char* name, int otherwise);

// The number of whoever the game has logged in; empty between two players.
std::string LoggedIn();

// ---- The line

// One more trouble, which the game can notice and must get over by itself.
void SpoilTheLine(Tour::Player& player, Random& random);
// One that only meets the next requests, and so cannot end the session in the middle of a round.
void SpoilAnswers(Tour::Player& player, Random& random);
// An old answer said again, or pushes that vanish from an open channel: no game can know.
void LetTheLineLie(Tour::Player& player, Random& random);
void MendTheLine(Tour::Player& player);
// A letter with a gift in it, and a notice: something to be pushed.
void BringNews(Tour::Player& player);

// ---- The houses: the eleven games and the dessert shop

struct House {
    const char* scene;
    const char* start;                  // what begins a round; none where the game is on at once
    void (*win)(Tour::Player& player);  // by touch; none where there is nothing for the server to pay
};
std::span<const House> Houses();

// ---- The game's word

// Holds what the game says against what the server has done: a command that it calls done or failed, and the rewards
// that its windows show.
class Listener {
public:
    explicit Listener(Tour::Player& player);

    void LookAtRewards();  // those of the window that is open now
    std::string lies;      // each with both sides
    int verdicts = 0;      // that were heard
    bool isDeaf = false;   // while old answers are said again: no game can know

private:
    struct Shown {
        std::string last;
        std::map<std::string, int64_t> all;  // by account and item
    };
    void Hear(std::string_view line);
    template <class Window, class Context>
    void LookAt(Shown& shown, std::vector<MainGame::ItemObtainedEntry> (*rewardsOf)(const Context&));

    Tour::Player& player;
    Shown lists, reveals;
    LogSink ear;
};

// ---- The books

// A cache that knows itself to be out of date is fetched by whoever shows it next. This does the same.
void FetchWhatIsKnownToBeOld();
// All that the game believes of the player and the server does not, in every domain that it has loaded.
std::string Differences(Tour::Player& player);

}  // namespace Town::Monkeys
