#include <map>

#include "Town/Visitor.h"
#include "core/Inventory.h"
#include "device/Memory.h"
#include "testing/Bench.h"
#include "tour/FrameTimes.h"

namespace Town {
namespace {

constexpr int Rounds = 3;
constexpr double FrameBudget = 16;  // milliseconds

// Puts every frame down to the screen that was before the player.
class Watch : public Guidebook {
public:
    void Follow(Player& player) {
        Guidebook::Follow(player);
        player.App().Service<Tour::FrameTimes>().measured.Add(
            {this, [this](double time) { worst[Place()] = std::max(worst[Place()], time); }});
    }

    void ReportFrames() const {
        std::multimap<double, std::string, std::greater<>> byTime;
        for (const auto& [place, time] : worst) byTime.emplace(time, place);
        bench::Report("screens.open_worst_ms", byTime.begin()->first, "ms (" + byTime.begin()->second + ")");
        for (const auto& [time, place] : byTime)
            if (time >= FrameBudget) fmt::print(stderr, "  {:.1f} ms in {}\n", time, place);
    }

private:
    std::map<std::string, double> worst;
};

using Census = std::map<std::string, int>;

void CountNodes(const Node& node, const std::string& above, Census& census) {
    const std::string path = above + "/" + node.Name();
    ++census[path];
    for (const Node* child : node.Children()) CountNodes(*child, path, census);
}

// Assets by name and nodes by path.
Census WhatIsLoaded(Application& application) {
    Census census;
    for (const std::string& name : application.Service<Inventory>().Names()) ++census[name];
    for (const Node* root : {&application.world.Scene(), &application.world.Persistent()})
        CountNodes(*root, "", census);
    return census;
}

int Growth(Census before, const Census& after) {
    int total = 0;
    for (const auto& [name, count] : after) {
        if (count <= before[name]) continue;
        total += count - before[name];
        fmt::print(stderr, "  {} more of {}\n", count - before[name], name);
    }
    return total;
}

// What remains after all rounds, beyond what the first has left.
int GoRounds(Watch& watch) {
    Player player;
    watch.Follow(player);
    player.server.Change(Rich, DessertRoad::Flourishing);
    player.LogInAs(Rich);
    Visitor visitor(player, watch);
    visitor.Round();
    const Census afterFirst = WhatIsLoaded(player.App());
    for (int round = 1; round < Rounds; ++round) visitor.Round();
    return Growth(afterFirst, WhatIsLoaded(player.App()));
}

// What only a new player sees: the choice of his character and the guides.
void BeginAnew(Watch& watch) {
    Player player;
    watch.Follow(player);
    player.LogInAs(Newcomer);
    ReachCharacterChoice(player);
    player.Tap("female").Tap("tempAvatar_officeworker").Tap("enter").See("RebirthAwakening");
    GuideRoad::Attend(player);
    GuideRoad::TapWhereTheHandPoints(player);
}

void OpenConsoles(Watch& watch) {
    Player player({.debug = true});
    watch.Follow(player);
    player.LogInAs(Rich).Tap("logHandle").Run(1);
    player.Tap("gmHandle").Run(1);
    for (const std::string& name : watch.Unseen()) fmt::print(stderr, "  {} was not shown\n", name);
}

}  // namespace

// Every screen and every game with the richest account, three times; then what he cannot get to.
BENCH(screens) {
    const HeapReserve reserve;  // as the program has one
    Watch watch;
    const int leftLoaded = GoRounds(watch);
    BeginAnew(watch);
    OpenConsoles(watch);
    watch.ReportFrames();
    bench::Report("screens.left_loaded", leftLoaded, "assets and nodes");
}

}  // namespace Town
