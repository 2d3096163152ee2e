/*
 * Plays the library from the door to the win screen: a first level led by the hand, a second one
 * lost and revived, then level 27 with its fine, both items and a restart. Each step builds on the
 * state that the one before has left, so their order matters.
 */
#include "MatchPairs/MatchPairs.road.h"

using namespace MatchPairs;
using namespace MatchPairs::Road;

namespace {
void FollowTheHandToPartners(Player& player) {
    for (int step = 0; step < LevelGuide::MAX_HINT_STEPS; ++step) {
        player.Await("the hand points at the board",
                     [] { return MiniGameGuide::CurrentAnchorId() == "library_board"; });
        // Any card will do as the first. The wait gives the hand time to move on to the partner.
        player.Tap(TheGame().GetSelectableCards().back()->node).Run(0.7);
        if (step == 1) player.Picture("guide");
        player.Tap(HandTarget()).Run(0.3);  // until the card is open
        // The first level has six pairs of 100 / 6 points each, so the label reads 17, 33 and 50.
        player.CheckEqual(player["score"].Text(), std::to_string(std::lround((step + 1) / 0.06)), "the score");
    }
    player.Run(0.3);
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes after three pairs");
}

void UseBothItems(Player& player) {
    UseItem(player, "放大镜");
    const float frozen = TheGame().TimeLeft();
    player.Run(1);
    player.Picture("magnifier").CheckEqual(TheGame().TimeLeft(), frozen, "the time under the magnifier");
    GetItem(player, "闹钟");
    const float before = TheGame().TimeLeft();
    // The clock gives 30 seconds but also ends the magnifier's freeze, so time runs on during the
    // tap; 29 leaves room for that.
    player.Tap("闹钟").Check(TheGame().TimeLeft() > before + 29, "the alarm clock gives half a minute");
}
}  // namespace

ROAD("match-pairs") {
    player.LogInAs(Rich);
    Arrange(player, Library, 1);
    GoToVenue(player, Library);
    player.Picture("start");
    StartRound(player);
    FollowTheHandToPartners(player);
    Win(player, [&] { FindPairs(player); });
    player.Picture("win");

    NextLevel(player);
    // Eight cards stay on the desk, so the round is still open for the pause, the time-out and the
    // revival.
    FindPairs(player, 8);
    player.Check(!MiniGameGuide::IsShowing(), "no hand on the second level");
    Pause(player);
    Resume(player);
    LetTimeRunOut(player);
    player.Picture("lost");
    Revive(player);
    Win(player, [&] { FindPairs(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Library, 27);
    GoToVenue(player, Library);
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    FindPairs(player, 26);
    // The two strangers are still open when the next card is tapped, which makes it the third and
    // costs a second.
    TurnTwo(player, Second::Stranger);
    player.Tap(TheGame().GetSelectableCards().front()->node).Run(0.4);
    player.Picture("too-many").See("-1s");
    UseBothItems(player);
    LetTimeRunOut(player);
    GiveUpAndRestart(player);
    Win(player, [&] { FindPairs(player); });
    GoHome(player, "WinPanel");
}
