/*
 * Puts the opening and the settling of matches through the shared Commands suite, against a local
 * server. Each case says which path it uses, how it is sent and how a different command of its
 * kind is sent. Two tests of their own follow: on a match that the server gives back, and on a
 * progress answer that comes too late.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Profile/UserDataService.h"
#include "MiniGames/Session/MatchService.h"
#include "localserver/World.h"

// Matches under the troubles of Commands.test.h.
namespace MiniGames {
namespace {

TaskOf<bool> FetchProfile() {
    co_return co_await UserProfileRefresher::Refresh();
}

std::string DescribeProfile() {
    const UserData* it = UserDataService::Current().Profile();
    return it ? fmt::format("coin={} energy={}", it->Coin, UserDataService::Current().TryGetEnergy()->Energy) : "none";
}

// The variable is there for its initializer, which adds the mirror before the tests run.
[[maybe_unused]] const bool mirrored = AddMirrors({{"profile", FetchProfile, DescribeProfile}});

// NextAt returns the same match while it is unplayed and playable, so sending twice at one venue
// means one start.
Sent OpenAt(int32_t sceneId) {
    MatchService& matches = MatchService::Current();
    return Succeeded(matches.Open(matches.NextAt(sceneId, "Test")));
}

// Two matches that are open at one venue, and will be for a day.
std::string MatchId(int32_t playerId, int number) {
    // Made from player and number alone, so that Win can name a match that PlayTwo has put into
    // the server without asking for it.
    return fmt::format("{}-{}", playerId, number);
}
void PlayTwo(PlayerStage& stage) {
    stage.server.Edit(stage.Number(), [](localserver::World& world, localserver::Player& player) {
        for (const int number : {1, 2})
            player.matches.push_back({MatchId(player.id, number), "", 1, number, world.Now() + 86'400, nullptr});
    });
}

// Whoever taps again before he has heard of it means the same win.
Sent Win(int number) {
    // Kept as a service of the current application and not as a static, so its matches belong to
    // that application.
    auto& won = Application::Current().Service<std::map<std::string, std::shared_ptr<Match>>>();
    const std::string id = MatchId(UserDataService::Current().PlayerId(), number);
    // A match that is still settling is used again, and the service's End then sends nothing, as
    // it is no longer Open. Otherwise a fresh match with the same id is made, so the same win goes
    // out anew.
    if (std::shared_ptr<Match>& match = won[id]; !match || match->Now() != Match::State::Settling) {
        Match::EnterAnswer entered;
        entered.Succeed();
        entered.data = {.matchId = id, .currentLevel = number};
        match = std::make_shared<Match>(1, "Test");
        // Opens the match without a command, by an answer made here.
        match->Hear(entered, "enter_1");
    }
    return Succeeded(MatchService::Current().End(won[id], MatchResult::Win));
}

const CommandCase MatchCommands[] = {
    {.name = "Open",
     .path = "/game/scene/{id}/enter",
     .like = Rich,
     .send = [] { return OpenAt(1); },
     .effect = InAccount({"matches"}),
     .sendToAnother = [] { return OpenAt(2); }},
    {.name = "End",
     .path = "/game/scene/minigame-cleared",
     .like = Rich,
     .prepare = PlayTwo,
     .send = [] { return Win(1); },
     .effect = InAccount({"counts", "evt.minigame.won"}),
     .sendToAnother = [] { return Win(2); }},
};
INSTANTIATE_TEST_SUITE_P(Matches, Commands, testing::ValuesIn(MatchCommands), NameOfCommand);

// As after a round that was left by the pause panel.
TEST(MatchService, PlaysAMatchThatIsStillOpenAndGivenBack) {
    PlayerStage stage;
    stage.Enter(Rich);
    MatchService& matches = MatchService::Current();
    const std::shared_ptr<Match> left = matches.NextAt(1, "Test");
    ASSERT_TRUE(stage.Wait(matches.Open(left)));
    // A played match is not handed out again, so NextAt has to make a new one below.
    left->isPlayed = true;

    stage.server.Repeat("/game/scene/{id}/enter");
    const std::shared_ptr<Match> next = matches.NextAt(1, "Test");
    ASSERT_NE(next, left);
    EXPECT_TRUE(stage.Wait(matches.Open(next)));
    // The first match was never ended here, so its id is not among the ended ones and the service
    // accepts it for the new match.
    EXPECT_EQ(next->Id(), left->Id());
    EXPECT_TRUE(stage.Wait(matches.End(next, MatchResult::Win)));
    EXPECT_EQ(next->Now(), Match::State::Settled);
}

TEST(MatchService, AnOldLevelAndEnergyAreNotHeardOnceARoundHasBegun) {
    PlayerStage stage;
    stage.Enter(Rich);
    MatchService& matches = MatchService::Current();
    const std::shared_ptr<Match> match = matches.NextAt(1, "Test");
    // Holds the progress back long enough for the opening to be answered first.
    stage.server.Delay("/game/scene/{id}/progress", std::chrono::seconds(5));
    const Answer<int32_t> level = matches.FetchCurrentLevel(1, "Test");
    ASSERT_TRUE(stage.Wait(matches.Open(match)));
    EXPECT_FALSE(level.IsReady());
    // When the level was asked for, the venue's match had none yet; now it has one. FetchProgress
    // takes that as a newer source and gives 0.
    EXPECT_EQ(stage.Wait(level), 0);
}

}  // namespace
}  // namespace MiniGames
