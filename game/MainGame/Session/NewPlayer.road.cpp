/*
 * Plays the first minutes of a new account and checks what it meets: the choice of a character,
 * the awakening, the story and the first guides. One road kills and restarts the game twice to see
 * what has been kept; the other enters with an account that stands in the middle.
 */
#include "MainGame/Session/NewPlayer.road.h"

#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/Guides.road.h"

namespace MainGame {
namespace {

// The candle comes between the first chain and the first task.
void FollowTheFirstGuides(Tour::Player& player) {
    GuideRoad::Attend(player);
    player.Check(OnboardingProgressCache::Current().IsChainCompleted("引导赠送蜡烛给rir"), "the candle has been given");
    player.CheckEqual(GuideRoad::PointedAt(), "main.message_button", "where the hand leads for the first task");
}

ROAD("new-player") {
    player.frameSeconds = 0.04;
    player.LogInAs(Newcomer).Picture("rebirth");
    ReachCharacterChoice(player);
    player.Picture("founder").Tap("female").Tap("tempAvatar_officeworker").Tap("random").Run(0.5);
    // The name is typed with a blank on either side; the account must hold it without them.
    player.Picture("office-woman").Type("nickname", " 阿午 ").Tap("enter").See("RebirthAwakening");
    player.CheckEqual(player.Account()["nickname"].To<std::string>().value_or(""), "阿午", "the name");
    player.CheckEqual(player.Account()["identityCode"].To<std::string>().value_or(""), "4002", "the character");
    player.Run(3);
    player.Tap("skip").See("StoryDialogPanel");
    player.Run(1.5);
    // Ended with the character made and the story still open, which is what the restart has to
    // pick up.
    player.Picture("first-meeting").Kill();

    // The character stays; the chain was not complete, and comes again.
    player.Restart();
    player.Arrive().See("RebirthAwakening");
    player.Check(!player.Has("SelectCharacterPanel"), "nobody makes a second character");
    player.Tap("skip").ReadStory().ReadStory();
    FollowTheFirstGuides(player);
    player.Run(3);
    player.Picture("in-town").Kill();

    // By now the story has been read, so after this restart, unlike the first, the awakening must
    // stay away.
    player.Restart();
    player.Arrive().Run(1);
    player.Check(OnboardingProgressCache::Current().IsChainCompleted("test1"),
                 "the server knows the chain as complete");
    player.Check(!player.Has("RebirthAwakening"), "it does not come a third time");
}

// The server knows the step at which this one stands.
ROAD("new-player-resumes") {
    player.frameSeconds = 0.04;
    player.LogInAs(Beginner).See("StoryDialogPanel");
    player.Check(!player.Has("RebirthAwakening"), "what he has seen does not come again");
    player.ReadStory().ReadStory();
    FollowTheFirstGuides(player);
}

// With --as 13800000001.
LOOK("SelectCharacterPanel") {
    // Ends with the guide's overlay gone, so the panel is seen uncovered.
    ReachCharacterChoice(player);
}

}  // namespace
}  // namespace MainGame
