/*
 * Plays the piano game through its interface, classic first and then endless, and checks the
 * results against points counted here. Both modes go through the Pianist, whose return values give
 * the expected score, and both end in CheckResult. The order counts, as each mode starts from the
 * page that the step before left open.
 */
#include "PianoTiles/PianoTiles.road.h"

#include "core/Changes.h"
#include "ui/Interface.h"

using namespace PianoTiles;
using namespace PianoTiles::Road;

namespace {
void CheckResult(Player& player, int score) {
    player.See("PianoTilesGameOverPanel", 70);
    player.Run(0.8);
    player.CheckEqual(player["PianoTilesGameOverPanel/score"].Text(), std::to_string(score), "the score");
}

void PlayClassic(Player& player) {
    Pianist pianist(player);
    player.Tap("classic").Settle();
    Object ear;
    int clicks = 0;
    player.Ui().sound.Add({&ear, [&clicks](const std::string&) { ++clicks; }});
    for (int taps = 0; taps < 40; ++taps) pianist.PlayNext();
    player.CheckEqual(clicks, 0, "sounds of the interface beside the notes");
    player.Run(0.5);
    pianist.PlayNext();
    player.Run(0.1);
    player.Picture("classic").Tap("pause").Picture("pause").Tap("resume").Gone("resume");
    // Longer frames pass the rest of the minute quickly; the old length comes back afterwards for
    // the second game.
    const double frame = std::exchange(player.frameSeconds, 0.1);
    // Forty taps in the loop and one before the pause.
    CheckResult(player, 41);
    player.frameSeconds = frame;
    player.Picture("time-up").CheckEqual(player["PianoTilesGameOverPanel/time"].Text(), "01:00", "the time");

    player.Tap("replay").Settle();
    pianist.PlayNext();
    player.Run(0.3);
    // The white tile ends the game, so only the one tile played before it counts.
    player.Tap(Head(WhiteBeside(*Waiting().front()))).Run(0.1);
    player.Picture("wrong");
    CheckResult(player, 1);
}

void PlayEndless(Player& player) {
    Pianist pianist(player);
    player.Tap("endless").Settle();
    int points = 0;
    for (bool isPictured = false; points < 120;) {
        const int worth = pianist.PlayNext();
        points += worth;
        // Waits for a long tile, worth 2 or more, once 20 points are reached, and takes the
        // picture only once.
        if (worth < 2 || points < 20 || !First(isPictured)) continue;
        player.Run(0.35);
        player.Picture("endless");
    }
    while (Waiting().front()->Data().kind == TileKind::LongBlack) points += pianist.PlayNext();
    player.Await("a tile is missed", [] { return !TheGame().IsPlaying(); }).Run(0.32);
    player.Picture("missed");
    pianist.LiftAll();
    // PlayNext counts a long tile in full when it is pressed, but its last rows may not have
    // scored yet: with 121 points counted, 119 to 121 pass.
    player.Check(TheGame().Score() > points - 3 && TheGame().Score() <= points, "held tiles count for their length");
    CheckResult(player, TheGame().Score());
}
}  // namespace

ROAD("piano") {
    player.LogInAs(Rich);
    GoToBandstand(player);
    player.Picture("modes");
    PlayClassic(player);
    player.Tap("PianoTilesGameOverPanel/modes");
    PlayEndless(player);
    player.Tap("PianoTilesGameOverPanel/modes");
    GoHome(player, "PianoTilesModeSelectPanel");
}
