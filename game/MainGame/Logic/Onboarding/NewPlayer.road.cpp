/*
 * Plays a newcomer's first hours in three sittings, killing the game between them, to see that the
 * server's progress decides what comes again. A second road begins with an account that stands in
 * the middle of the chain, and a look stops at the choice of a character.
 */
#include "MainGame/Logic/Onboarding/NewPlayer.road.h"

#include "MainGame/Data/Player/OnboardingProgressCache.h"

namespace MainGame {
namespace {

void FollowTheFirstGuide(Tour::Player& player) {
    player.See("财富、金币和体力都在这里。玩一局小游戏要花一点体力");
    player.Picture("purse").Tap("hole").See("不知道做什么的时候，就跟着主线任务走");
    player.Picture("first-task").Tap("hole").Gone("GuideOverlayPanel");
    // The end of the chain is reported by a request. Killing the game before it arrives would lose
    // the progress that the next start relies on.
    player.Await("the server has heard of the chain's end",
                 [&] { return player.server.Requests("/game/story/node/complete") > 0; });
}

ROAD("new-player") {
    player.frameSeconds = 0.04;
    player.LogInAs(Newcomer).Picture("rebirth");
    ReachCharacterChoice(player);
    player.Picture("founder").Tap("female").Tap("tempAvatar_officeworker").Tap("random").Run(0.5);
    // Typed with blanks around it; the account must hold the name without them.
    player.Picture("office-woman").Type("nickname", " 阿午 ").Tap("enter").See("RebirthAwakening");
    player.CheckEqual(player.Account()["nickname"].To<std::string>().value_or(""), "阿午", "the name");
    player.CheckEqual(player.Account()["identityCode"].To<std::string>().value_or(""), "4002", "the character");
    player.Run(3);
    player.Tap("skip").See("StoryDialogPanel");
    player.Run(1.5);
    // The chain is cut here on purpose, after the character was made but before the story was
    // read.
    player.Picture("first-meeting").Kill();

    // The character stays; the chain was not complete, and comes again.
    player.Restart();
    player.Arrive().See("RebirthAwakening");
    player.Check(!player.Has("SelectCharacterPanel"), "nobody makes a second character");
    player.Tap("skip").ReadStory().ReadStory();
    FollowTheFirstGuide(player);
    player.Run(3);
    player.Picture("in-town").Kill();

    player.Restart();
    player.Arrive().Run(1);
    // Asked after a restart, so the answer cannot be left over from the sitting that completed the
    // chain.
    player.Check(OnboardingProgressCache::Current().IsChainCompleted("test1"),
                 "the server knows the chain as complete");
    player.Check(!player.Has("RebirthAwakening"), "it does not come a third time");
}

// The server knows the step at which this one stands.
ROAD("new-player-resumes") {
    player.frameSeconds = 0.04;
    player.LogInAs(Beginner).See("StoryDialogPanel");
    // The awakening lies before this account's step, so the road starts at once with the story.
    player.Check(!player.Has("RebirthAwakening"), "what he has seen does not come again");
    player.ReadStory().ReadStory();
    FollowTheFirstGuide(player);
}

// With --as 13800000001.
LOOK("SelectCharacterPanel") {
    ReachCharacterChoice(player);
}

}  // namespace
}  // namespace MainGame
