/*
 * Plays the puzzle as one long journey through the real windows: crosses by hand, a win, a pause,
 * both kinds of loss, dozens of levels, the help buttons and the way home. Each stage starts from
 * the state which the one before has left, so their order matters.
 */
#include "FindNiuniu/FindNiuniu.road.h"

using namespace FindNiuniu;
using namespace FindNiuniu::Road;

namespace {
size_t Crosses() {
    return TheGame().Board()->CellsMarked(CellMark::Cross).size();
}

void CrossOutByHand(Player& player) {
    player.Run(0.8);
    // The stroke covers five cells, of which the one with the shown cow takes no cross: 5 - 1 = 4.
    player.Drag(Cell(player, 0), Cell(player, 4)).CheckEqual(Crosses(), 4u, "crosses beside the first cow");
    player.Tap(Cell(player, 7)).CheckEqual(Crosses(), 5u, "crosses after a tap");
    player.Run(0.4);
    player.Picture("first-level");
}

void FollowHints(Player& player, const std::string& until) {
    // The limit of 100 ends the loop if a hint changes nothing and the round neither ends nor
    // shows the awaited text.
    for (int taps = 0; taps < 100 && TheGame().IsPlaying() && !player.Has(until); ++taps) player.Tap("hint");
    player.Run(0.3);
}

void LoseBothWays(Player& player) {
    LoseAllLives(player);
    player.Picture("no-lives");
    Revive(player, "FailPanel2");
    player.CheckEqual(TheGame().LifeLeft(), 2, "lives after a revival");
    LetTimeRunOut(player);
    Revive(player);
    // The clock stood at zero and gets 60 seconds; 55 leaves room for those that pass meanwhile.
    player.Check(TheGame().TimeLeft() > 55, "a revival gives a minute");
}

void UseTheButtons(Player& player) {
    // With one cow to a row and none found before, a single shown cow leaves Rows - 1 hidden.
    player.Tap("show").Check(Hidden(true).size() + 1 == static_cast<size_t>(TheGame().Board()->Rows), "a cow is shown");
    player.Tap("mark").CheckEqual(Crosses(), Hidden(false).size(), "crosses after marking all");
    player.Tap("clear").CheckEqual(Crosses(), 0u, "crosses after clearing");
    // A cross on a real cow makes the board unsolvable, which the hint must log and tell the
    // player.
    player.Expect("当前标记导致无解").Tap(Cell(player, Hidden(true).front())).Tap("hint");
    player.See("当前标记可能有误，请检查打叉");
    // The wrong cross has to go, or the hints further down would meet the same dead end.
    player.Tap("clear");
}
}  // namespace

ROAD("find-niuniu") {
    player.LogInAs(Rich);
    GoToVenue(player, Pasture);
    player.Picture("start");
    StartRound(player);
    CrossOutByHand(player);
    FindCows(player);
    player.Run(0.25);
    player.Picture("all-found").See("WinPanel");
    player.Picture("win");

    NextLevel(player);
    Pause(player);
    const float time = TheGame().TimeLeft();
    player.Run(2);
    player.CheckEqual(TheGame().TimeLeft(), time, "the time in a pause");
    Resume(player);
    LoseBothWays(player);
    FollowHints(player, "WinPanel");

    // Until the fields are large and the hints have to think.
    player.frameSeconds = 0.05;
    for (NextLevel(player); TheGame().CurrentLevel() < 46; NextLevel(player)) FindCows(player);
    player.frameSeconds = 1 / 60.0;
    player.Run(0.6);
    UseTheButtons(player);
    // Costs a life and leaves an opened cell without a cow, which the hints then have to cope
    // with.
    Reveal(player, Hidden(false).back());
    FollowHints(player, "规则四·基础");
    player.Picture("hint");
    FollowHints(player, "WinPanel");
    player.CheckEqual(TheGame().CurrentLevel(), 47, "the level after a win by hints alone");
    GoHome(player, "WinPanel");
    player.Picture("home").Check(Matches(player).empty(), "the server has heard of nothing");
}
