/*
 * Checks what pushes bring about by writing each published signal as a line of text and comparing
 * it with a table. Ear subscribes to the signals and gathers the lines, which the Say and Show
 * overloads produce. The same table then supplies the payloads that are damaged at random to see
 * that reading them does no harm. The last test runs the whole way from a test server through an
 * attached dispatcher, with purchases going on at the same time.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <thread>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame.PushCore/GamePushDispatcher.h"
#include "MainGame.PushCore/PushFrames.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/TestTown.h"
#include "core/formats/Format.h"

namespace ReZazerove {
namespace {

std::string Show(const std::string& text) {
    return text;
}
// Whole numbers go through double, which is exact up to 2^53, so 16777217 and 4294967296 in the
// table keep their last digit. A float would lose it.
template <class T>
    requires std::is_arithmetic_v<T>
std::string Show(T number) {
    if constexpr (std::is_same_v<T, bool>) return number ? "yes" : "no";
    return Shortest(static_cast<double>(number));
}
std::string Show(const StatGains& gains) {
    return Format("{0}+{1}+{2}", gains.iq, gains.eq, gains.aq);
}
std::string Show(const Json& json) {
    return json.Print();
}
// An absent value is shown as "-", which keeps it apart from 0 and from an empty text.
template <class T>
std::string Show(const std::optional<T>& value) {
    return value ? Show(*value) : "-";
}
// Puts a space before each value, even an empty one. A notice with the id 4 and neither title nor
// content therefore ends in two spaces, and the table has to keep them.
template <class... Values>
std::string Row(std::string text, const Values&... values) {
    ((text += " " + Show(values)), ...);
    return text;
}

std::string Say(const PlayerDeadFact& f) {
    return Row("dead", f.raw);
}
std::string Say(const CoinBalanceChangedFact& f) {
    return Row("coins", f.balanceAfter, f.isOffline, f.incomeDelta);
}
std::string Say(const SceneUnlockFact& f) {
    return Row("scene", f.sceneId);
}
std::string Say(const StageLevelCompletedFact& f) {
    return Row("stage", f.completedLevel, f.newLevel);
}
std::string Say(const TaskCompletedFact& f) {
    return Row("done", f.taskId, f.meta.entityVersion);
}
std::string Say(const TaskProgressFact& f) {
    return Row("task", f.taskId, f.currentProgress, f.targetValue, f.progressVersion, f.meta.entityVersion);
}
std::string Say(const AchievementUnlockedFact& f) {
    return Row("won", f.playerId, f.achievementId, f.name, f.series);
}
// Ids are written in the order they arrive and with their repeats, so the table can tell whether
// the reader sorts or merges them.
std::string Say(const MailArrivedFact& f) {
    std::string ids = "mail";
    for (int64_t id : f.mailIds) ids += " " + std::to_string(id);
    return ids;
}
std::string Say(const WorldNoticeFact& f) {
    return Row("notice", f.noticeId, f.title, f.content);
}
std::string Say(const LoginNoticeFact& f) {
    return Row("welcome", f.noticeType, f.playerId, f.nickname, f.rank, f.rankName);
}
std::string Say(const GuidanceEventFact& f) {
    return Row("event", f.eventType);
}
std::string Say(const FriendDispatchFinishedFact& f) {
    return Row("home", f.relationId, f.dispatchId);
}
std::string Say(const FriendDowngradedFact& f) {
    return Row("lost", f.relationId, f.trigger, f.rollPct, f.downgradedAt);
}
std::string Say(const DailyChatArrivedFact& f) {
    std::string text = Row("chat", f.relationId, f.topicId, f.dialogue);
    for (const auto& choice : f.choices) text += Row(" /", choice.position, choice.choiceText, choice.choiceId);
    return text;
}
// The event id is shown because these pushes come without headers in the table, and the id is then
// made from the training: 31 gives "training:31".
std::string Say(const FriendTrainingCompletedFact& f) {
    return Row("trained", f.trainingType, f.trainingId, f.relationId, f.gains, f.pendingVideo, f.phase, f.meta.eventId);
}
// Begins with "read" for the domain that is to be read again. A push that invalidates two domains
// gives two such lines.
std::string Say(const DomainInvalidatedSignal& s) {
    return Row("read", EnumName(s.domain), s.hint);
}
std::string Say(const UnknownPushSignal& s) {
    return Row("unknown", s.action, s.raw);
}

// Everything that a push can bring about, as it is heard.
struct Ear : Object {
    Ear() {
        // A signal that is left out of this list goes unheard, and a row that expects silence
        // would then pass wrongly. Each type in it needs a Say overload.
        Listen<PlayerDeadFact, CoinBalanceChangedFact, SceneUnlockFact, StageLevelCompletedFact, TaskCompletedFact,
               TaskProgressFact, AchievementUnlockedFact, MailArrivedFact, WorldNoticeFact, LoginNoticeFact,
               GuidanceEventFact, FriendDispatchFinishedFact, FriendDowngradedFact, DailyChatArrivedFact,
               FriendTrainingCompletedFact, DomainInvalidatedSignal, UnknownPushSignal>();
    }
    template <class... Signals>
    void Listen() {
        (SignalBus::Subscribe<Signals>({this, [this](const Signals& signal) { heard += Say(signal) + "\n"; }}), ...);
    }
    // Hands over the text and empties it, so that a row sees only what its own push caused.
    std::string Heard() { return std::exchange(heard, ""); }
    std::string heard;
};

// An empty heard means that nothing at all may be published. Several signals are separated by line
// breaks, without one at the end.
struct Push {
    std::string_view action;
    const char* data;
    std::string heard;
};
// The rows also fix how odd input is read. Of the mail ids [3,"4",0,-2,"x",5.5,6.0,null,{},3]
// there remain 3, 4, 6 and 3: texts of digits and whole fractions count, while zero, negatives and
// the rest are skipped. Which spelling of a key wins differs by push: a null sceneId gives way to
// scene_id, but a null relationId hides relation_id in a finished dispatch. Fractions are cut, so
// 2.9 becomes 2.
const Push Pushes[] = {
    {"PLAYER_DEAD", R"({"a":1})", R"(dead {"a":1})"},
    {"PLAYER_ITEM_CHANGE_RESULT", R"({"player_id":1})", ""},
    {"MANAGEMENT_INCOME", R"({"balance_after":120.5})", "coins 120.5 no 0"},
    {"MANAGEMENT_INCOME", R"({"balanceAfter":16777217,"coin":"5","isOffline":1})", "coins 16777217 yes 5"},
    {"MANAGEMENT_INCOME", R"({"coin":5})", ""},
    {"PLAYER_SCENE_UNLOCKED", R"({"sceneId":null,"scene_id":"3"})", "scene 3"},
    {"PLAYER_SCENE_UNLOCKED", "{}", ""},
    {"STAGE_LEVEL_COMPLETED", R"({"completedLevel":2.5,"new_level":3})", "stage 2 3"},
    {"TASK_COMPLETED", R"({"task_id":7})", "done 7 7"},
    {"TASK_COMPLETED", "{}", "read Task taskId 缺失"},
    {"TASK_COMPLETED", R"({"taskId":"soon"})", R"(read Task 解析异常: a text is not a whole number)"},
    {"TASK_PROGRESS", R"({"taskId":"12","currentProgress":3,"targetValue":5})", "task 12 3 5 - -"},
    {"TASK_PROGRESS", R"({"taskId":12,"currentProgress":3,"target_value":5,"progressVersion":9})", "task 12 3 5 9 9"},
    {"TASK_PROGRESS", R"({"taskId":12,"currentProgress":3})", "read Task currentProgress/targetValue 缺失"},
    {"ACHIEVEMENT_UNLOCKED", R"({"playerId":5,"achievementId":2,"name":"n","series":"s"})", "won 5 2 n s"},
    {"MAIL_NEW", R"({"mailIds":[3,"4",0,-2,"x",5.5,6.0,null,{},3]})", "mail 3 4 6 3"},
    {"MAIL_NEW", R"({"mailIds":null,"mail_ids":[8]})", "mail"},
    {"SYSTEM_NOTICE", R"({"noticeId":4})", "notice 4  "},
    {"SYSTEM_NOTICE", R"({"title":""})", ""},
    {"LOGIN_ANNOUNCEMENT", R"({"notice_type":"vip_login","noticeType":"god_login","nickName":"a","rank":3})",
     "welcome vip_login 0 a 3 "},
    {"LOGIN_ANNOUNCEMENT", R"({"notice_type":"VIP_LOGIN"})", ""},
    {"GAME_EVENT", R"({"eventType":"levelUp"})", "event levelUp"},
    {"GAME_EVENT", R"({"eventType":""})", ""},
    {"FRIEND_DISPATCH_FINISHED", R"({"relation_id":"R-17","dispatchId":5})", "home 17 5"},
    {"FRIEND_DISPATCH_FINISHED", R"({"relationId":null,"relation_id":4})", "home - "},
    {"FRIEND_DISPATCH_FINISHED", R"({"relationId":"12ab","dispatchId":""})",
     "read Friend dispatchId 为空\nread Dispatch dispatchId 为空"},
    {"FRIEND_DOWNGRADED", R"({"relationId":"7","trigger":"death_weakness","rollPct":"37%","downgraded_at":"2026"})",
     "lost 7 death_weakness - 2026"},
    {"FRIEND_DOWNGRADED", R"({"roll_pct":12.5})", "lost -  12 "},
    {"FRIEND_DAILY_CHAT",
     R"({"relationId":1,"topic":{"topicId":2,"dialogue":"好吗","choices":[5,{"position":1,"choice_text":"好","choiceId":4294967296}]}})",
     "chat 1 2 好吗 / 1 好 4294967296"},
    {"FRIEND_DAILY_CHAT", R"({"topic":"x"})", ""},
    {"FRIEND_TRAINING_FINISHED", R"({"trainingType":1,"trainingId":31,"relationId":"9","stat_gains":{"eq":2.9}})",
     "trained 1 31 9 0+2+0 -  training:31"},
    {"TRAINING_VIDEO_READY",
     R"({"training_type":2,"trainingId":31,"pendingVideo":true,"phase":"video","statGains":{}})",
     "trained 2 31 - - yes video training:31"},
    {"TRAINING_FINISHED", R"({"trainingId":31})", "read Training trainingType/trainingId 缺失"},
    {"FRIEND_TRAINING_FINISHED", R"({"trainingType":1,"trainingId":31,"stat_gains":"x"})",
     "read Training 解析异常: stat_gains is no object\nread Friend 解析异常: stat_gains is no object"},
};

}  // namespace

TEST(Pushes, BecomeFactsOrHaveTheirDomainsReadAgain) {
    Application application;
    Ear ear;
    GamePushDispatcher dispatcher;
    // Needed because the pushes are handed to the dispatcher directly, without Attach.
    PushRoutingBootstrap::EnsureRegistered();
    std::set<std::string_view> understood;
    std::string error;
    for (const Push& push : Pushes) {
        dispatcher.DispatchEnvelope({.action = std::string(push.action), .data = *ParseJson(push.data, error)});
        // The action and payload are added to the message, since the rows share this one line and
        // a failure could not be traced to its row otherwise.
        EXPECT_EQ(ear.Heard(), push.heard.empty() ? "" : push.heard + "\n") << push.action << push.data;
        understood.insert(push.action);
    }
    // The table is whole: each route is tried above, names its domains and is registered once.
    PushRoutingBootstrap::EnsureRegistered();
    // A new route needs this number raised and a row in the table with its action. The second
    // registration just above would show up here as a larger count.
    EXPECT_EQ(PushRoutingBootstrap::Routes().Routes().size(), 18u);
    EXPECT_TRUE(PushRoutingBootstrap::Routes().Validate().empty());
    for (const PushRoute& route : PushRoutingBootstrap::Routes().Routes())
        EXPECT_TRUE(understood.contains(route.action)) << route.action;
}

TEST(Pushes, TellWhenAndForWhomTheyWereSent) {
    Application application;
    struct : Object {
        void OnScene(const SceneUnlockFact& fact) { meta = fact.meta; }
        DomainEventMeta meta;
    } ear;
    SignalBus::Subscribe(&ear, &decltype(ear)::OnScene);
    PushRoutingBootstrap::EnsureRegistered();
    // Uses the snake_case headers and a sequence number given as text, which the table does not
    // cover. A temporary dispatcher is enough, since dispatching needs no connection and the
    // listener copies the metadata.
    GamePushDispatcher().DispatchEnvelope({.action = "PLAYER_SCENE_UNLOCKED",
                                           .headers = Json::Of({{"event_id", "e"}, {"server_seq", "12"}}),
                                           .data = Json::Of({{"sceneId", 3}}),
                                           .timestamp = 1700000000000,
                                           .sessionGeneration = 4});
    EXPECT_EQ(ear.meta.eventId, "e");
    EXPECT_EQ(ear.meta.serverSequence, 12);
    EXPECT_EQ(ear.meta.serverAt, 1700000000000);
    EXPECT_EQ(ear.meta.sessionGeneration, 4) << "of the connection, not of the moment";
}

TEST(Pushes, DoNoHarmWhateverTheyHold) {
    // The path is relative, so the test has to run from the directory that contains game. If the
    // folder is not found the iterator throws and the test fails.
    for (const auto& file : std::filesystem::directory_iterator("game/MainGame.PushCore/corpus"))
        ReadAsEveryPush(std::string(std::istreambuf_iterator(std::ifstream(file.path()).rdbuf()), {}));

    // A fixed seed, so that a failure comes back on the next run.
    std::mt19937 random(7);
    for (const Push& push : Pushes) {
        for (int round = 0; round < 60; ++round) {
            std::string damaged = push.data;
            // Makes up to three wounds. Each replaces 0, 1 or 2 characters by one from a set of
            // twelve, mostly JSON punctuation, so the text grows, keeps its length or shrinks by
            // one. With no wounds the row is read as it stands.
            for (size_t wounds = random() % 4; wounds > 0 && !damaged.empty(); --wounds)
                damaged.replace(random() % damaged.size(), random() % 3, 1, "\"{}[]:,9-.en"[random() % 12]);
            ReadAsEveryPush(damaged);
        }
    }
}

// Two thousand pushes and a hundred purchases at once, while the token runs out in the middle.
TEST(Storm, LosesAndDoublesNothing) {
    constexpr int Calls = 100, Notices = 2000;
    int sold = 0, answered = 0;
    std::vector<int32_t> heard;
    TestTown town(TestTown::Rich);
    GameServerApiHub hub(town.bridge->executor);
    struct Ear : Object {
        std::vector<int32_t>* heard;
        // A notice without an id is noted as 0. The ids sent start at 1, so such a loss would be
        // seen in the comparison at the end.
        void OnNotice(const WorldNoticeFact& fact) { heard->push_back(fact.noticeId.value_or(0)); }
    } ear;
    ear.heard = &heard;
    SignalBus::Subscribe(&ear, &Ear::OnNotice);
    GamePushDispatcher dispatcher, second;
    dispatcher.Attach(town.bridge->longConnection);
    // This attachment is refused, as the connection already has a dispatcher. If it were not, each
    // notice would be heard twice and the count below would be wrong.
    second.Attach(town.bridge->longConnection);
    EXPECT_TRUE(GamePushDispatcher::IsAttachedTo(&town.bridge->longConnection));
    town.bridge->longConnection.Connect();
    // Pushing starts only when the server knows the connection, as the test expects each notice to
    // arrive.
    ASSERT_TRUE(town.RunUntil([&] { return town.server.Connected(TestTown::Rich); }));

    auto lattes = [&] {
        auto bag = town.Run(hub.inventory.GetInventory());
        auto found = std::ranges::find(*bag.data, "02101", &InventoryItemModel::itemCode);
        // No entry in the bag counts as 0. The test compares the difference, so it does not matter
        // what the account owned before.
        return found == bag.data->end() ? 0 : found->quantity;
    };
    const int before = lattes();
    std::thread storm([&] {
        for (int i = 1; i <= Notices; ++i)
            town.server.Push(TestTown::Rich, "SYSTEM_NOTICE", R"({"noticeId":)" + std::to_string(i) + "}");
    });
    // Captures nothing: the hub is copied into the coroutine and the counters are reached by
    // pointer, so both must live until the last purchase is answered.
    auto buy = [](GameServerApiHub hub, int* sold, int* answered) -> engine::Task {
        auto purchase = co_await hub.shop.Purchase("02101");
        *sold += purchase.IsSuccess();
        ++*answered;
    };
    for (int i = 0; i < Calls; ++i) {
        // 50 purchases are started before the tokens expire and 50 after.
        if (i == Calls / 2) town.server.ExpireTokens();
        town.stage.application.Start(buy(hub, &sold, &answered));
    }
    // Expects rather than asserts, so that join is reached even after a failure. Destroying a
    // thread that was not joined would end the whole program.
    EXPECT_TRUE(town.RunUntil([&] { return answered >= Calls && heard.size() >= Notices; }));
    storm.join();
    EXPECT_EQ(sold, Calls);
    EXPECT_EQ(lattes() - before, Calls);
    // However many calls meet the expired token, they have to share a single refresh.
    EXPECT_EQ(town.login->refreshes, 1) << "one for all";
    // Asserts, because the loop below indexes heard up to Notices. It then checks the order as
    // well: place 0 holds 1 and place 1999 holds 2000.
    ASSERT_EQ(heard.size(), static_cast<size_t>(Notices));
    for (int i = 0; i < Notices; ++i) ASSERT_EQ(heard[static_cast<size_t>(i)], i + 1);
}

}  // namespace ReZazerove
