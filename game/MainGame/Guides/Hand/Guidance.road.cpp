/*
 * Plays one guidance from the main task's button to its end: the tasks are set before the login,
 * then three legs follow the hand, with a story in between. After the last tap the run must be
 * over.
 */
#include "MainGame/Guides/Guides.road.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

void FollowHand(Tour::Player& player, const std::string& picture) {
    player.Run(0.8);
    // The anchor's name is empty until the hand shows, and its panel may still have to load.
    player.Await("the hand", [] { return !GuideRoad::PointedAt().empty(); });
    GuideRoad::TapWhereTheHandPoints(player.Picture(picture));
}

ROAD("guidance") {
    player.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        account.tasks.clear();
        localserver::OpenMainTask(world, account, 21);  // a win at the station
    });
    player.LogInAs(Rich).Tap("mainTask/前往");
    FollowHand(player, "to-the-map");
    FollowHand(player, "to-the-station");
    player.ReadStory().See("GetClientWindow");  // a first meeting comes between
    player.Run(6);                              // he looks at his new friend
    player.Tap("太好了").Gone("GetClientWindow");
    FollowHand(player, "to-the-start");
    player.Check(!GuidanceRunner::Current().IsRunning(), "the guidance has arrived");
    player.Gone("StartPanel");
}

}  // namespace
}  // namespace MainGame
