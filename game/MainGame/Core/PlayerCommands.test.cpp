/*
 * Adds the player's own state to the shared command tests and checks that pushes leave the caches
 * as the server has them. A mirror pairs a fetch with a function that prints the cache as text, so
 * that two states can be compared as strings. The command table gives a request's route, how it is
 * sent, and a number read from the server's account that shows its effect. The pushes test takes
 * one stage through a row of changes, each on top of the last, and compares after each.
 */
#include <fmt/format.h>

#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Energy/EnergyService.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Signin/SigninDataService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// ---- What must be as the server has it

TaskOf<bool> Await(Answer<bool> answer) {
    // Turns an answer into the task that a mirror's fetch has to be. The coroutine keeps its own
    // copy of the answer while it waits.
    co_return co_await answer;
}

// Energy reports through a callback. The copy of `settled` in the callback shares its state with
// the one returned, so what is given there reaches whoever waits here.
Answer<bool> Settle() {
    const Answer<bool> settled;
    EnergyService::Current().Settle({&Application::Current(), [=](bool succeeded) { settled.Give(succeeded); }});
    return settled;
}

std::string DescribeProfile() {
    const UserData* it = UserDataService::Current().Profile();
    if (!it) return "none";
    // The added 900 seconds keep the hours steady while a little time passes between two
    // descriptions: in whole seconds 86400 and 86390 both give 24, where plain division would give
    // 23 for the second.
    return fmt::format("{} {} {} rank={} level={} star={} coin={} gold={} iq={} eq={} aq={} dead={} hours={}",
                       it->PlayerId, it->Nickname, it->IdentityCode, it->Rank, it->WorldLevel(), it->StarLevel,
                       it->Coin, it->Gold, it->IQ, it->EQ, it->AQ, it->IsDead, (it->LifeRemainingSeconds + 900) / 3600);
}

// The energy is printed twice, from the energy service and, in brackets, from the user data, so
// that the text also differs when only one of the two has been brought up to date.
std::string DescribeEnergy() {
    const EnergyView view = EnergyService::Current().TryGetView().value_or(EnergyView());
    const auto shown = UserDataService::Current().TryGetEnergy().value_or(EnergyStateSnapshot());
    return fmt::format("{} ({}) unlimited={} tickets={} videos={}", view.Energy, shown.Energy, view.UnlimitedUntil,
                       view.UnlimitedTicketCount, view.VideoRewardCount);
}

std::string DescribeTasks() {
    std::string text;
    for (const GameTaskItemModel* task : TaskDataCache::Current().AllTasks())
        text += fmt::format("{}:{}:{} ", task->taskId, task->status, task->currentProgress);
    return text;
}

// The map sorts the rows by code and name, so the order in which the server lists the bag makes no
// difference.
std::string DescribeBag(BagDataService& bag) {
    std::map<std::string, int32_t> held;
    for (const InventoryItemModel& row : bag.GetSnapshot()) held[row.itemCode + row.itemName] = row.quantity;
    return WriteJson(held).Print();
}

std::string DescribeAchievements(AchievementDataService&) {
    std::string text;
    for (const AchievementItemModel* item : AchievementDataCache::Current().AllItems())
        text += fmt::format("{}:{} ", item->achievementId, item->status);
    return text;
}

std::string DescribeWorship(RankDataService&) {
    std::string text;
    // Players without worship are left out, so a row that merely enters or leaves the list with a
    // count of 0 does not change the text.
    for (const RankRowModel& row : RankDataCache::Current().Rows())
        if (row.worshipCount > 0) text += fmt::format("{}:{} ", row.playerId, row.worshipCount);
    return text;
}

std::string DescribeSignin(SigninDataService& signin) {
    return signin.TryGetStatus() ? WriteJson(*signin.TryGetStatus()).Print() : "none";
}

// The variable is there only so that the call runs while the program starts, before the tests do.
// The first three need a fetch of their own; the rest go through their service by MirrorOf.
[[maybe_unused]] const bool mirrored = AddMirrors({
    {"profile", [] { return Await(UserProfileRefresher::Refresh()); }, DescribeProfile},
    {"energy", [] { return Await(Settle()); }, DescribeEnergy},
    {"tasks", [] { return Await(TaskManager::Current().RefreshFromServer()); }, DescribeTasks},
    MirrorOf<BagDataService>("bag", DescribeBag),
    MirrorOf<AchievementDataService>("achievements", DescribeAchievements),
    MirrorOf<RankDataService>("leaderboard", DescribeWorship),
    MirrorOf<SigninDataService>("sign-in", DescribeSignin),
});

// ---- The commands

void Happen(PlayerStage& stage, const std::string& event, int count = 1) {
    // Goes through the server's own rules rather than setting numbers, so whatever an event brings
    // with it happens too. The friend code goes along with every event, also with those that are
    // not about a friend.
    stage.server.Edit(stage.Number(), [&](auto& world, auto& player) {
        localserver::Happened(world, player, {.event = event, .count = count, .friendCode = "zsf"});
    });
}

// As the screen that makes the character does it.
Sent ThenRefreshProfile(Command<NoData> command) {
    // Waits for `truth`, not for the first answer: that one may be given as unknown when patience
    // runs out, while `truth` comes when the outcome is known. A failed command fetches nothing.
    command.truth.Then(&Application::Current(), [](const auto& result) {
        if (result) UserDataService::Current().RefreshProfile();
    });
    return Succeeded(command);
}

// Gives 1 when the account holds this text under `key` and 0 otherwise. Both strings are captured
// by value, because the function outlives the call that makes it.
std::function<int64_t(const PlayerStage&)> Says(std::string key, std::string text) {
    return [=](const PlayerStage& stage) { return stage.Account()[key] == Json(text); };
}

const CommandCase PlayerCommands[] = {
    {.name = "SetNickname",
     .path = "/game/user/set_nickname",
     .send = [] { return ThenRefreshProfile(UserDataService::Current().SetNickname("阿晴")); },
     .effect = Says("nickname", "阿晴")},
    {.name = "SetIdentity",
     .path = "/game/user/set_identity",
     .like = Newcomer,
     .send = [] { return ThenRefreshProfile(UserDataService::Current().SetIdentity("3001")); },
     .effect = Says("identityCode", "3001")},
    {.name = "SetLanguage",
     .path = "/game/player/language",
     .send = [] { return Succeeded(UserDataService::Current().SetPlayerLanguage("en")); },
     .effect = Says("language", "en")},
};
INSTANTIATE_TEST_SUITE_P(Player, Commands, testing::ValuesIn(PlayerCommands), NameOfCommand);

// ---- Pushes

TEST(Pushes, LeaveTheCachesAsTheServerIs) {
    PlayerStage stage;
    stage.Enter();
    stage.LoadCaches();
    // Taken before the first push, while the main task is still the one that the false completion
    // is to name.
    const std::string taskId = std::to_string(TaskManager::Current().CurrentMainTask()->taskId);
    const auto change = [&](const std::string& changes) { stage.server.Change(stage.Number(), changes); };
    const auto push = [&](const std::string& action, const std::string& data) {
        // Sent twice, since a push may only make the caches follow the server: the second must not
        // add the income or the completion once more.
        for (int times = 0; times < 2; ++times) stage.server.Push(stage.Number(), action, data);
    };
    const std::pair<const char*, std::function<void()>> pushes[] = {
        {"a completion that never was", [&] { push("TASK_COMPLETED", R"({"taskId":)" + taskId + "}"); }},
        {"a completion", [&] { Happen(stage, "evt.customer.made"); }},
        {"an achievement", [&] { Happen(stage, "evt.friend.chatted", 5); }},
        {"income",
         [&] {
             // The balance is changed on the server before it is told. 16777217 is 2^24 + 1, which
             // a 32-bit float would round to 16777216, so a coin amount that passed through one
             // would fail the check at the end.
             change(R"({"bag":{"03302":16777217}})");
             push("MANAGEMENT_INCOME", R"({"balanceAfter":16777217,"coin":5})");
         }},
        {"death, while the profile is on its way",
         [&] {
             // The delayed profile request is sent in the frame before the death, so the push
             // comes in while that answer is still awaited. The two seconds that follow each step
             // are long enough for it to arrive.
             stage.server.Delay("/game/user/profile", 1s);
             UserDataService::Current().RefreshProfile();
             stage.Frame();
             change(R"({"dead":true,"lifeExpiresAt":1781070000})");
             push("PLAYER_DEAD", "{}");
         }},
    };
    for (const auto& [name, happen] : pushes) {
        SCOPED_TRACE(name);
        happen();
        stage.Run(2);
        stage.ExpectCachesMirrorTheServer();
    }
    // Cache and server could also agree because nothing had happened, so the results themselves
    // are checked: the coins outlast the death step, and the main task was completed by the event,
    // not by the push that came before it.
    EXPECT_EQ(UserDataService::Current().TryGetCoin(), 16777217);
    EXPECT_TRUE(UserDataService::Current().Profile()->IsDead);
    EXPECT_EQ(TaskManager::Current().CurrentMainTask()->status, TaskStatus::Completed);
}

}  // namespace
}  // namespace MainGame
