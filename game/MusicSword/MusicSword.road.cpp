/*
 * Walks a player through the music game and takes pictures on the way. The first level is won, the
 * second is lost, revived and then won, and level 56 is given up, restarted and won. Each step
 * starts from the screen that the one before it left, so their order matters.
 */
#include "MusicSword/MusicSword.road.h"

using namespace MusicSword;
using namespace MusicSword::Road;

namespace {
// A moment after a block of this type was cut.
void PictureACut(Player& player, int32_t type, const std::string& name) {
    // Other blocks are cut on the way; it stops with one of this type as the next, and the Cut
    // below takes it.
    CutUntil(player, [type] { return NextBlock() && NextBlock()->due.beat.beatType == type; });
    Cut(player, 1);
    // The sword's x falls as the finger goes right, so from above 0.5 a slide to 0.7 brings it
    // back towards the middle.
    const float to = TheGame().Sword().CurrentX() > 0.5f ? 0.7f : 0.3f;
    player.Press(player.Ui().Screen() * glm::vec2(0.5f, 0.08f))
        .Slide(player.Ui().Screen() * glm::vec2(to, 0.08f), 0.07);
    player.Picture(name).Lift();
}
}  // namespace

ROAD("music-sword") {
    player.frameSeconds = 1.0 / 30;
    player.LogInAs(Rich);
    Arrange(player, Gym, 1);
    GoToVenue(player, Gym);
    player.Picture("start");
    StartRound(player);
    player.See("按住屏幕，左右滑动，用剑尖切开音符");
    player.Run(0.6);
    player.Picture("hint");
    Win(player, [&] {
        Cut(player, 6);
        player.Check(!player.Has("按住屏幕，左右滑动，用剑尖切开音符"), "the hint goes once the sword has moved");
        PictureACut(player, 0, "note");
        CutToTheEnd(player);
    });
    player.Picture("win");

    NextLevel(player);
    Cut(player, 2);
    player.Check(!player.Has("按住屏幕，左右滑动，用剑尖切开音符"), "no hint on the second level");
    Pause(player);
    player.Picture("pause");
    Resume(player);
    // This round is to be lost: with a target of 100, the cutting stops at the first score above
    // 70.
    CutUntil(player, [] { return TheGame().Score() > 0.7f * static_cast<float>(TheGame().ScoreTarget); });
    LetTimeRunOut(player);
    player.Run(2.5);  // the stage turns red
    player.Picture("lost");
    Revive(player);
    Win(player, [&] { CutToTheEnd(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Gym, 56);
    GoToVenue(player, Gym);
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    LetTimeRunOut(player);
    GiveUpAndRestart(player);
    Win(player, [&] {
        // Each type must still come in the song at this point, or CutUntil plays on to the end of
        // the round.
        PictureACut(player, 2, "bubble");
        PictureACut(player, 3, "drop");
        Cut(player, 40);
        PictureACut(player, 1, "star");
        CutToTheEnd(player);
    });
    GoHome(player, "WinPanel");
}
