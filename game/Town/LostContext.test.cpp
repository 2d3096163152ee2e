#include "GameStage/GameStage.h"
#include "MainGame/Training/TrainingParams.h"
#include "UntieTheRope/UntieTheRope.road.h"
#include "graphics/Bitmap.h"

namespace Town {
namespace {
using engine::Bitmap;

// Android does this to a game that sleeps: the ropes' meshes, the film's frame, letters, pictures and masks are made
// again from what the game still has.
TEST(LostContext, TakesNothingFromTheScreenInMidGame) {
    GameStage stage({.screen = {270, 480}});
    stage.LogInAs(Rich);
    UntieTheRope::Road::Arrange(stage, UntieTheRope::Road::Venue, 20);
    UntieTheRope::Road::GoToVenue(stage, UntieTheRope::Road::Venue);
    UntieTheRope::Road::StartRound(stage);
    UntieTheRope::Road::AwaitLevel(stage);
    const Bitmap ropes = stage.Screenshot();
    stage.LoseContext();
    EXPECT_TRUE(stage.Screenshot().pixels == ropes.pixels);

    stage.Open("VideoPopupWindow", MainGame::TrainingVideoParam{.BrowseVideoId = 5}).Run(2);
    const Bitmap film = stage.Screenshot();
    EXPECT_FALSE(film.pixels == ropes.pixels);
    stage.LoseContext();
    EXPECT_TRUE(stage.Screenshot().pixels == film.pixels);
}

}  // namespace
}  // namespace Town
