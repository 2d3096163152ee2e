/*
 * Checks a running server from outside, as a game, the owner of an account or a browser meets it.
 * Visitor sends requests and Listener hears pushes, while the server object itself moves the
 * clock, orders troubles and pushes by hand. A Visitor carries its token and headers from one
 * request to the next, so the order of calls matters. Two tests do without the server and drive
 * Sockets directly, with NoHouse as their owner.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "localserver/wire/Sockets.h"
#include "localservertesting/Visitor.h"

namespace localserver {
namespace {

using testing::HasSubstr;

TEST(Login, WaitsForItsOwnerAndEndsInTokensThatRenew) {
    LocalServer server({});
    server.Start();
    Visitor game(server), owner(server);
    const json::value login = game.Post("/game/login", R"({"application":"KESTRO","phone":"13800000003"})");
    const std::string id(login.at("sessionId").as_string()), status = "/game/login/status/" + id;
    EXPECT_FALSE(game.Get(status).as_object().contains("accessToken"));
    owner.Get("/approve");
    EXPECT_THAT(owner.text, HasSubstr(id));
    owner.Post("/approve/" + id, R"({"approved":true})");
    const json::value approved = game.Get(status);
    EXPECT_EQ(approved.at("nickname"), "周以安");

    game.token = approved.at("accessToken").as_string();
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("phone"), Returning);
    server.ExpireTokens();
    EXPECT_EQ(MessageCode(game.Get("/game/user/profile")), "AuthMessages.LOGIN_EXPIRED");
    EXPECT_EQ(game.status, 401u);

    const std::string refresh = json::serialize(json::object{{"refreshToken", approved.at("refreshToken")}});
    // One refresh token is sent three times, as by a game whose answer got lost. It goes on
    // working because none of the new pairs has been used yet, so three pairs come back.
    const json::value lost = game.Post("/game/refresh", refresh), heard = game.Post("/game/refresh", refresh),
                      repeated = game.Post("/game/refresh", refresh);
    game.token = heard.at("accessToken").as_string();
    // Using heard's access token settles the matter: the session behind approved goes, since its
    // refresh hash is what heard was given for, and lost and repeated go because they were given
    // for the same hash.
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("phone"), Returning);
    for (const json::value& spent : {approved, lost, repeated}) {
        game.Post("/game/refresh", json::serialize(json::object{{"refreshToken", spent.at("refreshToken")}}));
        EXPECT_EQ(game.status, 401u) << "a refresh token works until the next pair is used";
    }
    game.Post("/game/logout");
    game.Get("/game/user/profile");
    EXPECT_EQ(game.status, 401u);
}

TEST(Login, EndsWhenItsOwnerSaysNo) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    const json::value login = game.Post("/game/login", R"({"application":"KESTRO","phone":"13800000003"})");
    server.AnswerLogin(Returning, false);
    const json::value answer = game.Get("/game/login/status/" + std::string(login.at("sessionId").as_string()));
    EXPECT_EQ(MessageCode(answer), "AuthMessages.LOGIN_REFUSED");
}

TEST(Login, IsApprovedAfterAMomentAndWorthOneSession) {
    LocalServer server({.approveLogins = true, .approvalTakes = std::chrono::minutes(1)});
    server.Start();
    Visitor game(server);
    const json::value login = game.Post("/game/login", R"({"application":"KESTRO","phone":"13800000003"})");
    const std::string status = "/game/login/status/" + std::string(login.at("sessionId").as_string());
    EXPECT_EQ(game.Get(status).at("status"), "waiting");
    // No timer approves the login: the next poll finds that approvesAt, set 60 seconds after the
    // request, has been reached. The login then stays approved, so three polls give three pairs.
    server.MoveClock(std::chrono::minutes(1));
    const json::value lost = game.Get(status), heard = game.Get(status), repeated = game.Get(status);
    game.token = heard.at("accessToken").as_string();
    game.Data("GET", "/game/user/profile");
    for (const json::value& other : {lost, repeated}) {
        game.token = other.at("accessToken").as_string();
        EXPECT_EQ(MessageCode(game.Get("/game/user/profile")), "AuthMessages.LOGIN_EXPIRED");
    }
    // The profile request made with heard's token removed the login as well, so its id is now
    // unknown and is answered like one that ran out.
    EXPECT_EQ(MessageCode(game.Get(status)), "AuthMessages.LOGIN_EXPIRED");
}

TEST(Login, RefusesWhoMayNotComeIn) {
    LocalServer server({.approveLogins = true});
    server.Start();
    Visitor game(server);
    const auto login = [&](const char* phone) {
        return game.Post("/game/login", std::string(R"({"application":"KESTRO","phone":")") + phone + "\"}");
    };
    EXPECT_EQ(MessageCode(login("10086")), "AuthMessages.THIRD_PARTY_PUSH_LOGIN_USER_NOT_FOUND");
    login("13800000006");
    EXPECT_EQ(game.status, 403u);
    // Although approveLogins is on, this account gets no time of approval, and a decision by hand
    // throws. An hour later the login has outlived its 10 minutes.
    const std::string never(login("13800000005").at("sessionId").as_string());
    EXPECT_EQ(game.Get("/game/login/status/" + never).at("status"), "waiting");
    EXPECT_ANY_THROW(server.AnswerLogin("13800000005", true));
    server.MoveClock(std::chrono::hours(1));
    EXPECT_EQ(MessageCode(game.Get("/game/login/status/" + never)), "AuthMessages.LOGIN_EXPIRED");
}

TEST(Pushes, ReachWhoeverListens) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    Listener channel(server, game.token);
    channel.Say(R"({"type":"heartbeat"})");
    const json::value pong = channel.Hear("HEARTBEAT_PONG");
    EXPECT_GT(pong.at("timestamp").as_int64(), 1'700'000'000'000);
    EXPECT_TRUE(server.Connected(Returning));

    // What a request brings about, what time brings about and what somebody sends by hand.
    game.Data("POST", "/game/gm/task/advance", R"({"command":"main_0003"})");
    const std::string match(game.Data("POST", "/game/scene/1/enter?clientEventId=e", "{}").at("matchId").as_string());
    game.Data("POST", "/game/scene/minigame-cleared", R"({"matchId":")" + match + R"(","result":"win"})");
    EXPECT_EQ(channel.Hear("TASK_PROGRESS").at("data").at("currentProgress"), 1);
    const json::value completed = channel.Hear("TASK_COMPLETED");
    EXPECT_GT(completed.at("headers").at("serverSeq").as_int64(), pong.at("headers").at("serverSeq").as_int64());
    game.Data("POST", "/game/training/select", R"({"topicId":1,"videoId":1})");
    server.MoveClock(std::chrono::minutes(11));
    EXPECT_EQ(channel.Hear("TRAINING_VIDEO_READY").at("data").at("phase"), "video");
    server.Push(Returning, "SYSTEM_NOTICE", R"({"title":"集市开张"})");
    EXPECT_EQ(channel.Hear("SYSTEM_NOTICE").at("data").at("title"), "集市开张");

    // A push made while pushes are being lost is dropped and not held back: the next SYSTEM_NOTICE
    // heard is the one sent after the switch is off again.
    server.LosePushes(true);
    server.Push(Returning, "SYSTEM_NOTICE", R"({"title":"谁也听不到"})");
    server.LosePushes(false);
    server.Push(Returning, "SYSTEM_NOTICE", R"({"title":"又能听到了"})");
    EXPECT_EQ(channel.Hear("SYSTEM_NOTICE").at("data").at("title"), "又能听到了");

    channel.Say("{}");
    EXPECT_EQ(channel.Hear("CLIENT_MESSAGE_REJECTED").at("data").at("code"), "WS_UNSUPPORTED_MESSAGE");
    server.Disconnect(Returning);
    EXPECT_EQ(channel.Hear("nothing"), "closed");

    // A wrong token does not keep the connection from opening. The listener first gets AUTH_ERROR
    // and is then closed with 1008, the WebSocket code for a policy violation.
    Listener stranger(server, "nobody's token");
    EXPECT_EQ(stranger.Hear().at("action"), "AUTH_ERROR");
    EXPECT_EQ(stranger.Hear(), "closed");
    EXPECT_EQ(stranger.CloseCode(), 1008);
}

// A game that starts asks before it listens, and what time has brought meanwhile is told only once.
TEST(Pushes, WaitForWhoDoesNotListenYet) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "localserver-untold.json";
    std::filesystem::remove(file);
    std::string token;
    {
        LocalServer server({.state = file});
        server.Start();
        // Four days pass before the player asks for the friends, and the downgrade this brings
        // finds no listener. The push has to outlast this server and reach whoever connects to the
        // next one.
        server.MoveClock(std::chrono::hours(24 * 4));
        Visitor game(server);
        token = game.Enter(Rich).token;
        game.Data("GET", "/game/friend/friend_downlines");
        game.Data("POST", "/game/system/notice", R"({"title":"三天前","content":""})");
    }
    LocalServer server({.state = file});
    server.Start();
    server.Push(Rich, "SYSTEM_NOTICE", R"({"title":"今天"})");
    Listener channel(server, token);
    EXPECT_EQ(channel.Hear("FRIEND_DOWNGRADED").at("data").at("trigger"), "death_weakness");
    EXPECT_EQ(channel.Hear("SYSTEM_NOTICE").at("data").at("title"), "今天") << "an old announcement";
}

TEST(Troubles, HappenAsOrdered) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    const auto coins = [&] { return game.Data("GET", "/game/user/profile").at("coin").as_int64(); };
    const auto worship = [&] { return game.Post("/game/rank/worship", R"({"playerId":1})"); };

    // The balance shows whether the server acted, as a worship brings 10 coins. A refused one
    // leaves 3560, and a refusal ordered without a count holds for one request, so the next order
    // starts afresh.
    server.Refuse("/game/rank/worship", "RankMessages.WORSHIP_LIMIT");
    EXPECT_EQ(MessageCode(worship()), "RankMessages.WORSHIP_LIMIT");
    EXPECT_EQ(coins(), 3560);
    server.Refuse("/game/rank/worship", "busy", {.status = 500});
    EXPECT_EQ(worship().at("detail"), "busy");
    EXPECT_EQ(game.status, 500u);

    server.Cut("/game/rank/worship");
    EXPECT_EQ(worship(), "cut");
    EXPECT_EQ(coins(), 3570) << "the server acted all the same";

    // This worship is carried out and brings 3580. The one after it gets the same answer again
    // without being carried out, so the balance stays at 3580.
    const json::value heard = worship();
    server.Repeat("/game/rank/worship");
    EXPECT_EQ(worship(), heard);
    EXPECT_EQ(coins(), 3580);

    server.Delay("/game/scene/{id}/progress", std::chrono::milliseconds(150));
    const auto begin = std::chrono::steady_clock::now();
    game.Get("/game/scene/1/progress");
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(150));

    server.Refuse("/game/rank/list", "x", {.times = 2});
    EXPECT_EQ(MessageCode(game.Get("/game/rank/list")), "x");
    EXPECT_EQ(MessageCode(game.Get("/game/rank/list")), "x");
    game.Data("GET", "/game/rank/list");
}

TEST(Troubles, LateActsComeWhetherOrNotSomebodyWaits) {
    constexpr auto Worship = "/game/rank/worship";
    // The clock stands at this moment until Pass moves it, so an act due in 5 seconds is not yet
    // due after 4, however slow the machine is.
    LocalServer server({.standsAt = 1'766'000'000});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    const auto coins = [&] { return game.Data("GET", "/game/user/profile").at("coin").as_int64(); };
    int requests = 0;
    const auto send = [&](Visitor& visitor) {
        server.ActLate(Worship, std::chrono::seconds(5));
        visitor.Send("POST", Worship, R"({"playerId":1})");
        // Send can return before the server has taken the request. Waiting for the count, 1 in the
        // first call and 2 in the second, keeps the clock from moving before the 5 seconds have
        // begun.
        for (++requests; server.Requests(Worship) != requests;) std::this_thread::yield();
        server.Pass(std::chrono::seconds(4));
    };

    Visitor patient(server);
    patient.token = game.token;
    send(patient);
    // The result counts the clients that still wait: one after 4 seconds, with the coins
    // untouched, and none after 5, when the act is done and answered.
    EXPECT_EQ(server.SendDueAnswers(), 1);
    EXPECT_EQ(coins(), 3560);
    server.Pass(std::chrono::seconds(1));
    EXPECT_EQ(server.SendDueAnswers(), 0);
    EXPECT_EQ(coins(), 3570);
    EXPECT_TRUE(patient.Hear().at("success").as_bool());

    auto hasty = std::make_unique<Visitor>(server);
    hasty->token = game.token;
    send(*hasty);
    // The client leaves before the act is due. The count of those waiting is 0 at once, but the
    // act is kept and still adds its 10 coins when the fifth second has passed.
    hasty.reset();
    EXPECT_EQ(server.SendDueAnswers(), 0) << "nobody waits any more";
    EXPECT_EQ(coins(), 3570);
    server.Pass(std::chrono::seconds(1));
    server.SendDueAnswers();
    EXPECT_EQ(coins(), 3580);
}

TEST(Balances, HoldWhenFiftyClientsSpendAtOnce) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    const std::string token = game.token;
    const auto owned = [&](const char* code) {
        // The loop's own initialiser keeps the bag alive; before C++23, iterating over as_array()
        // of a temporary would walk through a destroyed value.
        for (const json::value bag = game.Data("GET", "/item/get_inventory"); const json::value& one : bag.as_array())
            if (one.at("itemCode") == code) return one.at("quantity").as_int64();
        return std::int64_t{0};
    };
    const auto lattes = owned("02101");

    // 3560 coins buy 118 lattes at 30, though a thousand are asked for.
    std::atomic<int> bought = 0, refused = 0;
    std::vector<std::thread> clients;
    for (int client = 0; client < 50; ++client)
        clients.emplace_back([&] {
            Visitor visitor(server);
            visitor.token = token;
            for (int request = 0; request < 20; ++request)
                ++(visitor.Post("/shop/purchase", R"({"itemCode":"02101","quantity":1})").at("success").as_bool()
                       ? bought
                       : refused);
        });
    for (std::thread& client : clients) client.join();
    // Exact numbers show that checking the balance and taking the coins are one step; otherwise
    // two clients could both spend the same last 30. What remains is 3560 - 118 * 30 = 20.
    EXPECT_EQ(bought, 118);
    EXPECT_EQ(refused, 1000 - 118);
    EXPECT_EQ(owned("02101"), lattes + 118);
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("coin"), 20);
}

TEST(State, SurvivesARestart) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "localserver-state.json";
    std::filesystem::remove(file);
    std::string token, match;
    {
        LocalServer server({.state = file});
        server.Start();
        Visitor game(server);
        game.Enter(Returning);
        token = game.token;
        // The same clientEventId is sent again after the restart and has to lead back to this
        // match, so the link between the two must be in the file.
        match = game.Data("POST", "/game/scene/1/enter?clientEventId=e", "{}").at("matchId").as_string();
        server.AddAccount("13900000000", Newcomer);

        // Whatever is taken has to be read again.
        const std::string points = R"({"tutorialCompleted":0,"tutorialPoints":)";
        // 31 arrays inside the object make 32 levels, which is as deep as Boost.JSON parses by
        // default. Stored within a player they lie deeper still, so reading the state must allow
        // for more.
        game.Data("POST", "/game/user/tutorial", points + std::string(31, '[') + std::string(31, ']') + "}");
        game.Data("POST", "/game/archive/save");
        game.Post("/game/user/tutorial", points + "[1e999]}");
        game.Post("/game/user/set_nickname?nickname=%ff");
        EXPECT_EQ(game.status, 400u);
    }
    std::ifstream stored(file);
    const std::string text{std::istreambuf_iterator<char>(stored), {}};
    EXPECT_THAT(text, testing::Not(HasSubstr(token))) << "tokens are kept as hashes";

    LocalServer server({.state = file});
    server.Start();
    Visitor game(server);
    game.token = token;
    EXPECT_EQ(game.Data("POST", "/game/scene/1/enter?clientEventId=e", "{}").at("matchId").as_string(), match);
    EXPECT_EQ(game.Data("GET", "/game/energy/status").at("energy"), 25);
    EXPECT_EQ(game.Enter("13900000000").Data("GET", "/game/user/profile").at("identityCode"), "");
}

TEST(State, IsReadWithCareAfterSomebodyHasEditedIt) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "localserver-edited.json";
    const auto content = [&] {
        std::ifstream stored(file);
        return std::string{std::istreambuf_iterator<char>(stored), {}};
    };
    // An empty file, a wrong outer type, missing players, players of the wrong type and JSON that
    // breaks off: the constructor has to throw for each and leave the file as it was, so that its
    // contents are not lost.
    for (const char* damaged : {"", "[]", R"({"lastId":5})", R"({"players":{}})", R"({"players":[)"}) {
        std::ofstream(file) << damaged;
        EXPECT_ANY_THROW(LocalServer({.state = file})) << damaged;
        EXPECT_EQ(content(), damaged);
    }

    std::filesystem::remove(file);
    std::string token;
    {
        LocalServer server({.state = file});
        server.Start();
        token = Visitor(server).Enter(Returning).refreshToken;
    }
    json::value state = json::parse(content());
    for (json::value& player : state.at("players").as_array())
        for (json::value& relation : player.at("relations").as_array()) relation.at("zone") = relation.at("status") = 7;
    // The single login above made the session at index 0. Its refresh token was good until
    // playerId was changed here, and the refresh below gets 401 instead of a new pair.
    state.at("sessions").at(0).at("playerId") = 1;
    std::ofstream(file) << json::serialize(state);
    LocalServer server({.state = file});
    server.Start();
    Visitor game(server);
    game.Post("/game/refresh", json::serialize(json::object{{"refreshToken", token}}));
    EXPECT_EQ(game.status, 401u);
    const json::value roster = game.Enter(Returning).Data("GET", "/game/friend/friend_downlines");
    const std::string anybody = json::serialize(roster.at("rightSide").at(0).at("relationId"));
    game.Data("GET", "/game/friend/gift/preview?itemCode=02101&relationId=" + anybody);
}

// Stands behind sockets that stop with the first request.
struct NoHouse : Sockets::Owner {
    std::chrono::milliseconds Take(const Request&) override { return {}; }
    // Stops the loop from within a request and leaves a promise that Keep does not fulfil, so the
    // client is still waiting when Run returns.
    Reply Serve(const Request&) override {
        sockets->Stop();
        return {.isPromise = true};
    }
    std::optional<Reply> Keep() override { return std::nullopt; }
    void Complain(const std::string& fault) override { complaints.push_back(fault); }
    int Admit(const Request&) override { return 0; }
    std::string Farewell() override { return ""; }
    std::string Hear(std::string_view, int) override { return ""; }
    void Opened(int) override {}
    void Closed(int) override {}
    std::optional<std::chrono::microseconds> HandTime() const override { return std::nullopt; }
    std::vector<std::string> complaints;
    // As the last member, the sockets are made after complaints and destroyed before it, so
    // Complain has somewhere to write throughout. The optional lets a test end them while the
    // house still stands, and port 0 lets the system choose a free port.
    std::optional<Sockets> sockets = std::make_optional<Sockets>(*this, 0);
};

TEST(Sockets, CallAgainWhatHasThrown) {
    NoHouse house;
    house.sockets->Every(std::chrono::milliseconds(1), [&] {
        // The first two calls bring complaints to 1 and 2. The third sees 2, stops the loop and
        // throws as well, which makes three.
        if (house.complaints.size() == 2) house.sockets->Stop();
        throw std::runtime_error("no");
    });
    // If the first timer were not called again after throwing, this one would end Run after 10
    // seconds, and the test would fail instead of hanging.
    house.sockets->Every(std::chrono::seconds(10), [&] { house.sockets->Stop(); });
    house.sockets->Run();
    EXPECT_EQ(house.complaints, std::vector<std::string>(3, "no"));
}

TEST(Sockets, EndWithPromisesThatNobodyKeepsAnyMore) {
    NoHouse house;
    Visitor game(house.sockets->Port());
    game.Send("POST", "/");
    house.sockets->Run();
    house.sockets.reset();
    EXPECT_EQ(game.Hear(), "cut");
}

TEST(Directory, ListsEveryFileWithAnAddressThatWorks) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "localserver-files";
    std::filesystem::create_directories(folder / "视频");
    std::ofstream(folder / "视频" / "飞马 1.mp4") << "film";
    std::ofstream(folder / "catalog.json") << "{}";
    std::ofstream(folder.parent_path() / "secret.txt") << "secret";
    LocalServer server({.files = folder});
    server.Start();
    Visitor game(server);
    const auto list = [&] {
        return game.Get("/game/resource/folder?channel=dev&platform=Android&version=1.0&t=1").at("data");
    };
    const auto fetch = [&](const json::value& url) {
        return game.Get(std::string(url.as_string()).substr(server.Url().size()));
    };

    std::map<std::string, json::value> urls;
    const json::value listed = list();
    for (const json::value& file : listed.at("items").as_array())
        urls[std::string(file.at("fileName").as_string())] = file.at("url");
    // The folder holds two files; the third is update.json, which the server adds itself.
    EXPECT_EQ(urls.size(), 3u);
    EXPECT_EQ(fetch(urls["飞马 1.mp4"]), "film");
    // The file holds the bytes f, i, l, m, numbered from 0: 1-2 is "il", 2- runs to the end, -1
    // asks for the last byte, and 4- begins past the end and gets 416.
    for (const auto& [range, part, status] : {std::tuple{"bytes=1-2", "il", 206u},
                                              {"bytes=2-", "lm", 206u},
                                              {"bytes=-1", "m", 206u},
                                              {"bytes=4-", "", 416u}}) {
        game.headers["Range"] = range;
        fetch(urls["飞马 1.mp4"]);
        EXPECT_EQ(game.text, part) << range;
        EXPECT_EQ(game.status, status) << range;
    }
    // Headers stay with the visitor, so a Range left over would cut the answers that follow.
    game.headers.clear();
    EXPECT_FALSE(fetch(urls["update.json"]).at("maintenance").at("status").as_bool());
    // The .. comes plain and percent-encoded, and an absolute path appended to a
    // std::filesystem::path replaces it altogether. The last name is longer than common file
    // systems permit, so a failed lookup has to end in 404 too.
    for (const std::string& path :
         std::vector<std::string>{"/files/../secret.txt", "/files/%2e%2e/secret.txt", "/files//etc/hostname",
                                  "/files/%2Fetc%2Fhostname", "/files/" + std::string(400, 'x')}) {
        game.Get(path);
        EXPECT_EQ(game.status, 404u) << path;
    }

    server.SetMaintenance("小镇正在打扫");
    EXPECT_EQ(fetch(urls["update.json"]).at("maintenance").at("message"), "小镇正在打扫");
    server.HideFile("catalog.json");
    server.ExpireFilesAfter(std::chrono::seconds(60));
    // The list is fetched again after both orders: without catalog.json the film and update.json
    // remain, and an address from it works at first but gets 403 once 2 minutes have passed,
    // beyond its 60 seconds.
    const json::value signedList = list();
    EXPECT_EQ(signedList.at("count"), 2);
    const json::value url = signedList.at("items").at(0).at("url");
    fetch(url);
    EXPECT_EQ(game.status, 200u);
    server.MoveClock(std::chrono::minutes(2));
    fetch(url);
    EXPECT_EQ(game.status, 403u);
}

TEST(Pages, ObeyNoOtherSite) {
    LocalServer server({});
    server.Start();
    // Besides a plainly foreign page these cover an origin of "null", the right host on another
    // port, a Host and Origin that agree with one another but name another site, and a Host that
    // merely begins like the server's. Comparing the two headers, or the start of one, would not
    // be enough.
    const std::map<std::string, std::string> strangers[] = {{{"Origin", "https://example.com"}},
                                                            {{"Origin", "null"}},
                                                            {{"Origin", "http://127.0.0.1:1"}},
                                                            {{"Host", "example.com"}, {"Origin", "http://example.com"}},
                                                            {{"Host", "127.0.0.1.example.com"}}};
    Visitor browser(server);
    for (const auto& headers : strangers) {
        browser.headers = headers;
        browser.Post("/control/maintenance", R"({"message":"closed"})");
        EXPECT_EQ(browser.status, 403u);
        browser.Get("/approve");
        EXPECT_EQ(browser.status, 403u);
    }
    browser.headers = {{"Origin", server.Url()}};
    EXPECT_FALSE(browser.Get("/files/update.json").at("maintenance").at("status").as_bool());
    const std::string account = R"({"phone":"13900000000","like":"13800000001"})";
    browser.Post("/accounts/new", account);
    EXPECT_THAT(browser.text, HasSubstr("log in with 13900000000"));
    browser.Post("/accounts/new", account);
    EXPECT_EQ(browser.status, 400u);
}

TEST(Pages, ShowWhoIsThereAndWhatHappenedWithoutSecrets) {
    std::string log;
    LocalServer server({.log = [&](std::string_view line) { log += line; }});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    game.Get("/game/rank/list");
    game.Get("/");
    EXPECT_THAT(game.text, HasSubstr(Returning));
    EXPECT_THAT(game.text, HasSubstr("GET /game/rank/list"));
    EXPECT_THAT(game.text, testing::Not(HasSubstr(game.token)));
    // The server is stopped before the string is read, since its own thread appends to it. The log
    // keeps the first three and last four digits of a phone, whereas the page shows it whole.
    server.Stop();
    EXPECT_THAT(log, HasSubstr("138****0003  GET /game/rank/list"));
    EXPECT_THAT(log, testing::Not(testing::AnyOf(HasSubstr(Returning), HasSubstr(game.token))));
}

}  // namespace
}  // namespace localserver
