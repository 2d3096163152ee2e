/*
 * Walks through the story screens: a story played past its first choice, the list, and the review.
 */
#include "MainGame/Logic/Story/StoryPlaybackController.h"
#include "MainGame/View/Friends/FriendScreens.h"
#include "tour/Road.h"

namespace MainGame {
namespace {

// Taps through the lines until the story asks.
void ReadToChoice(Tour::Player& player) {
    // At 0.2 seconds a tap, the cap ends the wait after 40 seconds if no choice comes.
    for (int taps = 0; taps < 200 && !player.Has("choice"); ++taps) player.TapNow("continue").Run(0.2);
    player.Run(0.5);
}

LOOK("dialogue") {
    StoryPlaybackController::EnsureRegistered();
    StoryPlaybackController::Instance()->Play("初遇vad");
    player.See("StoryDialogPanel");
    ReadToChoice(player);
    player.Tap("choice");
    for (int line = 0; line < 3; ++line) player.Run(2), player.TapNow("continue");
    player.Run(2);
}

LOOK("story-list") {
    player.Open(PanelType::StoryListWindow, MyTeamPanelContext{.CharacterCode = "zsf"});
}

LOOK("story-review") {
    // Gone comes before the last See, which the choice just tapped could otherwise satisfy.
    player.Open(PanelType::StoryReviewPanel, "初遇vad").Tap("choice").Gone("choice").See("choice");
}

}  // namespace
}  // namespace MainGame
