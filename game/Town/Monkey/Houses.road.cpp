/*
 * Gives the places that the map leads to as one fixed table: the scene, the control that begins a
 * round, and a function that wins it. A null control means that there is nothing to tap first, a
 * null function that there is no win to play. A caller who picks by a running number visits them
 * in this order.
 */
#include "LianLianKan/LianLianKan.road.h"
#include "MatchArrow/MatchArrow.road.h"
#include "MatchPairs/MatchPairs.road.h"
#include "MoveCars/MoveCars.road.h"
#include "MusicSword/MusicSword.road.h"
#include "Town/Monkey/Monkey.road.h"
#include "UntieTheRope/UntieTheRope.road.h"
#include "WaterSort/WaterSort.road.h"

namespace Town::Monkeys {

std::span<const House> Houses() {
    using Tour::Player;
    constexpr const char* Start = "StartPanel/start";
    // Static, because the span that is returned points into it. None of the lambdas captures, so
    // each turns into the plain function pointer that the row holds.
    static constexpr House All[] = {
        {MoveCars::Road::Station, Start, [](Player& player) { MoveCars::Road::DriveOut(player); }},
        {"DessertShop", nullptr, nullptr},
        {WaterSort::Road::Cafe, Start, WaterSort::Road::SortAll},
        {"Golf", nullptr, nullptr},
        {MatchArrow::Road::Mall, Start, [](Player& player) { MatchArrow::Road::SendOff(player); }},
        {"绳结码头", nullptr, nullptr},
        {LianLianKan::Road::Diner, Start, [](Player& player) { LianLianKan::Road::LinkPairs(player); }},
        {"PianoTiles", "classic", nullptr},
        {MatchPairs::Road::Library, Start, [](Player& player) { MatchPairs::Road::FindPairs(player); }},
        {"FindNiuniu", Start, nullptr},
        {UntieTheRope::Road::Venue, Start, UntieTheRope::Road::UntangleAll},
        {MusicSword::Road::Gym, Start, MusicSword::Road::CutToTheEnd},
    };
    return All;
}

}  // namespace Town::Monkeys
