/*
 * Plays the store's rope game through twice as a player would, at level 1 and at level 80, and
 * takes pictures on the way. Both passes set up the venue, enter it, start a round and wait until
 * the ropes lie ready before an end is touched. The first is won by carrying a single end. The
 * second has a drop refused, runs out of time, is revived and won, and then leaves the next level
 * from the pause panel.
 */
#include "UntieTheRope/UntieTheRope.road.h"

namespace UntieTheRope::Road {

using namespace DadaZARA;
using namespace ReZazerove;

namespace {
void CarryTheOnlyEnd(Player& player) {
    RopeRoad::Carry(player, StoreLevel(1).Solution.Steps[0]);
    player.Run(0.3);
    player.Picture("carried").Lift().Run(1.1);
    player.Picture("leaving");
}

// On a socket that another end has.
void HaveADropRefused(Player& player) {
    RopeWorld& world = *Flow().World();
    const RopeHandle& end = world.Handles[0];
    // A copy, because end is a reference that is read again after the drop.
    const std::string from = end.SocketId;
    // Stays null if the world has a single end, so the level needs at least two.
    const RopeHandle* nearest = nullptr;
    for (const RopeHandle& other : world.Handles)
        if (&other != &end && (!nearest || glm::distance(other.Pin, end.Pin) < glm::distance(nearest->Pin, end.Pin)))
            nearest = &other;
    const std::string rope = RopeRoad::Host(player).Session()->looks.GetRopeId(end.RopeIndex);
    RopeRoad::Carry(player, {rope, end.IsStart, nearest->SocketId});
    player.Run(0.3);
    player.Picture("taken").Lift().Await("the end is back", [&] { return !world.IsGestureActive(); });
    player.CheckEqual(end.SocketId, from, "the socket after a refused drop");
    player.Check(!world.gestures.LastCancelReason.empty(), "the drop was refused");
}
}  // namespace

ROAD("untie-the-rope") {
    player.LogInAs(Rich);
    Arrange(player, Venue, 1);
    GoToVenue(player, Venue);
    player.Picture("start");
    StartRound(player);
    AwaitLevel(player);
    Win(player, [&] { CarryTheOnlyEnd(player); });
    player.Picture("won");
    GoHome(player, "WinPanel");

    Arrange(player, Venue, 80);
    GoToVenue(player, Venue);
    player.Tap("collectionButton").See("CollectionPanel");
    player.Picture("collection").Tap("CollectionPanel/close").Gone("CollectionPanel");
    StartRound(player);
    AwaitLevel(player);
    player.Picture("late-level");
    HaveADropRefused(player);
    LetTimeRunOut(player);
    player.Picture("time-up");
    Revive(player);
    // The clock had run out, so what is left is the revival's gift alone, less the moments since.
    player.Check(std::abs(Flow().RemainingSeconds() - 30) < 1, "a revival gives thirty seconds");
    Win(player, [&] { UntangleAll(player); });
    NextLevel(player);
    AwaitLevel(player);
    Pause(player);
    GoHome(player, "PausePanel");
}

}  // namespace UntieTheRope::Road
