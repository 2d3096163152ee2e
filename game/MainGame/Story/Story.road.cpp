/*
 * Plays through the story screens as a scripted player and checks the result on the screen and on
 * the local server. The ROAD scripts go from login to a finished story: a first meeting and its
 * replay, an unread story in a friend's list, and friends who wait at houses on the map. Where
 * they need a special starting point they edit the server's account before logging in. The LOOK
 * scripts only bring one screen into a chosen state, and those for the dialogue start a story
 * directly through the playback controller.
 */
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Friends/Friends.road.h"
#include "MainGame/Map/Map.road.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/ServiceContainer.h"
#include "localserver/State.h"

namespace MainGame {
namespace {
using namespace FriendSteps;

// Taps through the lines until that is on the screen, and lets it come to rest.
Player& ReadTo(Player& player, const std::string& what) {
    // At most 200 taps, 0.2 s apart, or about 40 s of play. When they run out the function returns
    // without complaint, so the caller's next step has to notice that the target is absent.
    for (int taps = 0; taps < 200 && !player.Has(what); ++taps) player.TapNow("continue").Run(0.2);
    player.Run(3);
    return player;
}

// Asks the account rather than the screen, so it shows what was really recorded. A story without
// an entry counts as not completed.
bool IsCompleted(const Player& player, std::string_view story) {
    const Json account = player.Account();
    return std::ranges::any_of(*account["chains"].AsList(),
                               [&](const Json& chain) { return chain["id"] == story && chain["completed"] == true; });
}

void ReadTranscript(Player& player, const std::string& picture) {
    // The transcript has to be standing at a choice when this is called.
    player.See("StoryReviewPanel/choice");
    player.Picture(picture)
        .ReadTranscript()
        .Picture(picture + "-end")
        .Tap("StoryReviewPanel/close")
        .Gone("StoryReviewPanel");
}

ROAD("story") {
    player.LogInAs(Rich);
    player.CheckEqual(OnServer(player, "lx", "status"), -1, "a stranger's status");
    MapRoad::TapHouse(player, "中央车站");
    player.See("StoryDialogPanel");
    player.Run(3);
    ReadTo(player.Picture("narration"), "choice").Picture("choices").Tap("我走错了吗？");
    player.Gone("choice", 0.5);
    ReadTo(player, "没有。别人都是赶车的节奏，只有你是刚到的节奏。").Picture("answered");
    player.ReadStory().See("GetClientWindow/陆肖");
    player.CheckEqual(OnServer(player, "lx", "status"), 0, "the new friend's status");
    player.Run(1);
    player.Picture("new-friend").Tap("btn_close").Tap("StartPanel/home");
    player.Await("the town", [&] { return player.App().scenes.Active() == "MainScene"; }).Arrive();

    OpenFriend(player, "陆肖");
    player.Tap("btn_story").See("初遇陆肖");
    player.Picture("list");
    // Taken before the replay and compared after it: reading a finished story again must not
    // report its completion a second time.
    const int reports = player.server.Requests("/game/story/node/complete");
    player.Tap("confirm");
    ReadTranscript(player, "replay");
    player.CheckEqual(player.server.Requests("/game/story/node/complete"), reports, "reports after a replay");
}

// A friend who has grown fond of the player has something to tell.
ROAD("story-unread") {
    player.server.Edit(Returning, [](auto&, auto& account) {
        // Lifts each relation to at least 70, the mark this story is named for; a higher value,
        // say 85, is kept.
        for (auto& relation : account.relations) relation.metric = std::max(relation.metric, 70);
    });
    player.LogInAs(Returning);
    OpenFriend(player, "雷天成");
    player.Tap("btn_story").See("StoryListWindow");
    player.Tap("雷天成好感度70").Picture("unread").Tap("confirm");
    ReadTranscript(player, "reading");
    player.Gone("StoryListWindow/redDot").Picture("read");
    player.Check(IsCompleted(player, "雷天成好感度70"), "the server knows that it was read");
}

// Whose face shows over a house on the map tells it in person there, once.
ROAD("story-visit") {
    const struct {
        std::string friendCode, story, venue;
    } visits[] = {
        {"wdt", "魏大同好感度70", "快餐店"}, {"zsf", "vad好感度70", "咖啡厅"}, {"jmy", "姜民宇好感度70", "便利店"}};
    for (const auto& visit : visits)
        player.server.Edit(Rich, [&](auto&, auto& account) {
            // Removes any record of the story and puts the friend at 70, so that the visit is
            // still to come whatever the account held before.
            std::erase_if(account.chains, [&](const auto& chain) { return chain.id == visit.story; });
            for (auto& relation : account.relations)
                if (relation.friendCode == visit.friendCode) relation.status = relation.zone = 0, relation.metric = 70;
        });
    player.LogInAs(Rich);
    for (const auto& visit : visits) {
        // Opens the map anew at each call, so the check after the story sees the present state and
        // not that of before the visit.
        const auto waits = [&] {
            Node& house = MapRoad::OpenMap(player).GetButtonBySceneName(visit.venue)->node;
            return house.FindDeep("FriendAvatar")->Parent()->Active();
        };
        player.Check(waits(), "somebody waits at " + visit.venue);
        MapRoad::TapHouse(player, visit.venue);
        player.See("StoryDialogPanel");
        ReadTo(player, "choice").Picture("confiding").ReadStory().Tap("StartPanel/home");
        player.Await("the town", [&] { return player.App().scenes.Active() == "MainScene"; }).Arrive();
        player.Check(IsCompleted(player, visit.story), "the server knows that it was told");
        player.Check(!waits(), "nobody waits at " + visit.venue + " afterwards");
    }
}

Player& Play(Player& player, const std::string& story) {
    ServiceContainer::Find<IStoryPlaybackController>()->Play(story);
    player.See("StoryDialogPanel");
    return player;
}

LOOK("dialogue") {
    ReadTo(Play(player, "vad好感度100推广"), "choice");
}

LOOK("dialogue-item") {
    // One tap beyond the first spoken line brings the item, recognised by its glow.
    ReadTo(Play(player, "介绍礼物"), "speaker").TapNow("continue").See("Glow");
}

LOOK("dialogue-horse") {
    ReadTo(Play(player, "飞马的约定"), "speaker");
}

LOOK("story-list") {
    player.Open(PanelType::StoryListWindow, MyTeamPanelContext{.CharacterCode = "zsf"});
}

LOOK("story-review") {
    // Answers the first choice and stops at the next one. Waiting for the old one to go keeps it
    // from being taken for the new.
    player.Open(PanelType::StoryReviewPanel, "初遇vad").Tap("choice").Gone("choice").See("choice");
}

}  // namespace
}  // namespace MainGame
