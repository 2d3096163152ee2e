/*
 * Runs the sample services against a local test server and checks both the requests they make and
 * what they read from the answers. One test goes through the example domain, the leaderboard and
 * the diagnostics in turn, sharing the server, its reply text and its list of requests. The order
 * matters: the platform with a click id is installed only after the case without one.
 */
#include <gtest/gtest.h>

#include "ReZazerove/EventCenter.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ServerConnection/TestHouse.h"
#include "ServerSamples/ExampleDomain.h"
#include "ServerSamples/ExamplePanel.h"
#include "ServerSamples/RankServerApi.h"
#include "ServerSamples/ServerDiagnosticsService.h"

namespace ReZazerove::ServerSamples {

// Gives the click id without which the diagnostics send nothing.
struct AdvertisedPlatform : BasePlatformAdapter {
    std::string GetClickID() override { return "c"; }
};

TEST(ServerSamples, AskAndReadAsTheirServersDo) {
    std::string answer = R"({"code":200,"data":{"items":[{"itemId":"a"}],"totalCount":1}})";
    // The reply is captured by reference, so assigning `answer` later changes what the next
    // request gets.
    TestHouse house([&](const std::string&) { return TestHouse::Reply{answer}; });
    house.session.ApplySessionState({.accessToken = "token", .expireAt = "2036-01-01T00:00:00Z"});
    LogCapture log;
    // Cuts the latest request before " HTTP", which leaves the method and the path with its query.
    auto asked = [&] { return house.Requests().back().substr(0, house.Requests().back().find(" HTTP")); };

    // The delegate is bound to this object, so it has to live until the listing has ended.
    Object screen;
    std::string first;
    const TaskHandle listing =
        ExampleDomainService(ExampleDomainServerApi(house.executor, house.session))
            .RefreshList(2, 5, {&screen, [&](const ExampleDomainListData& list) { first = list.items.at(0).itemId; }});
    house.RunUntil([&] { return !listing.Running(); });
    EXPECT_EQ(first, "a");
    EXPECT_EQ(asked(), "GET /example/domain/list?page=2&pageSize=5");

    struct : Object {
        void OnSelf(const RankResult_self& self) { score = self.rank_num; }
        int score = 0;
    } player;
    // The listener must be there before the ranking is asked for, since the event is raised while
    // that answer is handled.
    EventCenter::Add<RankResult_self>(MyEventType::GetPlayerInfoSuccess, {&player, &decltype(player)::OnSelf});
    answer = R"({"code":200,"data":{"rank_num":9},"rows":[{"nickName":"b"}],"total":1})";
    auto ranks = house.Run(RankServerApi(house.executor).GetRankFromServer());
    EXPECT_EQ(asked(), "GET /game_app/rank_list?rank_type=default&page_num=1&page_size=10");
    EXPECT_EQ(ranks.data->rows.at(0).nickName, "b");
    EXPECT_EQ(player.score, 9);
    EXPECT_NE(ranks.data->ToString().find(R"("nickName":"b")"), std::string::npos);

    size_t before = house.Requests().size();
    ServerDiagnosticsService diagnostics(house.executor);
    // The handle is empty here, as no click id is known yet.
    EXPECT_FALSE(diagnostics.StartSendActiveEvent().Running());
    PlatformBridge::Instance().SetAdapter(std::make_unique<AdvertisedPlatform>());
    TaskHandle sending = diagnostics.StartSendAdStartEvent();
    house.RunUntil([&] { return !sending.Running(); });
    EXPECT_EQ(house.Requests().size(), before + 1);
    // The body's fields come in the order in which the parameter's DESCRIBE lists them.
    EXPECT_NE(house.Requests().back().find(R"({"event_type":"game_addiction","click_id":"c")"), std::string::npos);
}

}  // namespace ReZazerove::ServerSamples
