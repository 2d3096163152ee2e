/*
 * Follows the pointing hand through one main task, from the town to the start of a game at the
 * station, and checks that the guidance ends there.
 */
#include "MainGame/Logic/Guidance/GuidanceRunner.h"
#include "ReZazerove/GuideAnchorRegistry.h"
#include "localserver/Rules.h"
#include "tour/Road.h"

namespace MainGame {
namespace {

// Taps whatever the hand's current anchor points at, so a road names no button and notices when
// the hand leads elsewhere.
void FollowHand(Tour::Player& player, const std::string& picture) {
    player.Run(0.8);
    player.Await("the hand", [] { return GuidanceTipPanel::Instance() && GuidanceTipPanel::Instance()->IsShowing(); });
    Node& target = GuideAnchorRegistry::TryGet(GuidanceTipPanel::Instance()->CurrentAnchorId())->Target();
    player.Picture(picture).Tap(target);
    player.Run(0.5);
}

ROAD("guidance") {
    // Done before the login, so that the account arrives with this one task.
    player.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        account.tasks.clear();
        localserver::OpenMainTask(world, account, 22);  // a win at the station
    });
    player.LogInAs(Rich).Tap("mainTask/前往");
    FollowHand(player, "to-the-map");
    FollowHand(player, "to-the-station");
    player.ReadStory().Tap("太好了").Gone("GetClientWindow");  // a first meeting comes between
    FollowHand(player, "to-the-start");
    player.Check(!GuidanceRunner::Current().IsRunning(), "the guidance has arrived");
    player.Gone("StartPanel");
}

}  // namespace
}  // namespace MainGame
