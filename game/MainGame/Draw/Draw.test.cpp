/*
 * Tests the draw's data service, its wire format and the rule by which a card can be redeemed. The
 * service is driven on a staged player whose server can lose answers, refuse or run on another
 * clock, and the outcome is read from the account as well as from the service. The draw commands
 * and the gate's mirror are also entered in the shared command suite, which plays its own troubles
 * on them. The wire and card tests need no stage: they read small pieces of JSON and compare the
 * results.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Draw/GateOfOpportunityServerApi.h"
#include "MainGame/Draw/SrRedeemRequirement.h"
#include "MainGame/Training/TrainingParams.h"

namespace MainGame {
namespace {

using Api = GateOfOpportunityServerApi;

GateOfOpportunityDataService& Gate() {
    return GateOfOpportunityDataService::Current();
}

// A text that does not parse fails the test with the reader's error, yet the model is still
// returned and the test goes on.
template <class Model>
Model Read(std::string_view text) {
    Model model;
    std::string error;
    EXPECT_TRUE(ReadJsonText(text, model, error)) << error;
    return model;
}

// Takes only the members of one condition and wraps them as the list the server sends. The derived
// fields are filled in afterwards, as reading alone does not set them.
ActivitySrConditionModel Condition(const std::string& members) {
    auto conditions = Read<Api::Conditions>("[{" + members + "}]");
    Api::HydrateConditionDerivedFields(conditions);
    return conditions.at(0);
}

// ---- Through all troubles

TaskOf<bool> FetchGate() {
    // The activity must be known first, since the status that is reconciled belongs to it.
    co_await Gate().EnsureCurrentActivity();
    co_return co_await Gate().Reconcile();
}

// Without the tickets: other features pay those too, and the activity hears of that only when its screen opens.
std::string DescribeGate() {
    const ActivityStatusModel* status = Gate().TryGetStatus();
    if (!status) return "none";
    return fmt::format("{} {} {}", status->freeClaimedToday, status->todayViewCount, status->todayAdCount);
}
// Runs while the program's globals are initialised, so the mirror is entered before the first test
// starts; the value itself is of no use.
const bool mirrored = AddMirrors({{"prize draw", FetchGate, DescribeGate}});

Sent ReportAnAdvert() {
    // When an advert is still pending, BeginAdEvent gives none and the report below goes out for
    // that one. A second call thus repeats the report under its old id.
    if (const auto watched = Gate().BeginAdEvent()) Gate().MarkAdEventCompleted(*watched);
    return Succeeded(Gate().ReportAd(Gate().PendingAdEventId().value()));
}

// There is room for one video and one draw.
const CommandCase DrawCommands[] = {
    {.name = "FreeTicket",
     .path = Api::EndpointClaimFree,
     .send = [] { return Succeeded(Gate().ClaimFreeTicket()); },
     .effect = InAccount({"bag", "02401"}),
     .told = Told{.screen = PanelType::GateOfOpportunityDraw, .taps = {"task1/btn_go"}}},
    {.name = "Advert", .path = Api::EndpointReportAd, .send = ReportAnAdvert, .effect = InAccount({"bag", "02401"})},
    {.name = "Video",
     .path = Api::EndpointWatch,
     .changes = R"({"draws":{"day":"2026-06-10","views":9}})",
     .send = [] { return Succeeded(Gate().WatchVideo()); },
     .effect = InAccount({"bag", "02401"})},
    {.name = "Draw",
     .path = Api::EndpointDraw,
     .changes = R"({"bag":{"02401":1}})",
     .send = [] { return Succeeded(Gate().Draw(1, 1)); },
     .effect = InAccount({"draws", "records"}),
     .told = Told{.pending = "抽奖处理中，请稍候", .screen = PanelType::GateOfOpportunityDraw, .taps = {"btn_draw"}}},
};
// Runs each test of the Commands suite once for each case above, under the name of the case.
INSTANTIATE_TEST_SUITE_P(Draw, Commands, testing::ValuesIn(DrawCommands), NameOfCommand);

// Two answers are lost while the draw goes on asking. One ticket spent at the end proves that the
// repeats were known by their id.
TEST(DrawService, ADrawThatIsLostTwiceIsAskedForAgainNotMadeAgain) {
    PlayerStage stage;
    stage.Enter(Rich);
    ASSERT_TRUE(stage.Wait(Gate().AwaitAuthoritative()));
    stage.server.Cut(Api::EndpointDraw, 2);
    const auto draw = Gate().Draw(1, 1);
    // Another count meets the booked draw and is refused as unconfirmed, while the same count on
    // the next line is refused as still in progress.
    EXPECT_EQ(stage.Wait(Gate().Draw(1, 10)).errorMessage, "有未确认的抽奖命令，请稍后重试");
    EXPECT_EQ(stage.Wait(Gate().Draw(1, 1)).errorMessage, "抽奖处理中，请稍候");
    EXPECT_TRUE(stage.Wait(draw));
    EXPECT_EQ(stage.Owned("02401"), 998);

    // The first draw is settled by now, so this refusal concerns the count itself.
    EXPECT_EQ(stage.Wait(Gate().Draw(1, 5)).errorMessage, "抽取次数仅支持 1 单抽 / 10 十连");
    EXPECT_EQ(stage.Wait(Gate().Draw(1, 10)).data.value().draws.size(), 10u);
    // 999 tickets at first, less 1 and less 10.
    EXPECT_EQ(Gate().GetTicketQuantity(), 988);
    // The two draws left 1 + 10 = 11 records, so the second page of ten holds one.
    EXPECT_EQ(stage.Wait(Gate().GetDrawRecords(2, 10)).data.value().rows.size(), 1u);
}

TEST(DrawService, CountsEachVideoOnceAlsoBeforeTheFirstVisit) {
    PlayerStage stage;
    stage.Enter();
    Gate().InitializeForSession();
    // Publishes the videos one straight after another, gives the reports three seconds to arrive
    // and returns the views that the server has counted.
    const auto watch = [&](int videos) {
        while (videos-- > 0) SignalBus::Publish(ActivityVideoWatchedSignal());
        stage.Run(3);
        return InAccount({"draws", "views"})(stage);
    };
    EXPECT_EQ(watch(2), 2) << "the second ends while the first is reported";
    // The server counts the view but its answer is lost twice. The retry must keep the id or the
    // count would be 4 here, and the next video needs a new one or it would stay at 3.
    stage.server.Cut(Api::EndpointWatch, 2);
    EXPECT_EQ(watch(1), 3);
    EXPECT_EQ(watch(1), 4) << "it must not pass for the one whose answer was lost";
    // Here the request is refused and not counted, so only a later retry can bring the view in.
    stage.server.Refuse(Api::EndpointWatch, "", {.status = 503, .times = 2});
    EXPECT_EQ(watch(1), 5) << "it has not arrived at first";
    EXPECT_EQ(watch(1), 6);
    // The service's own count must have followed the server's through all of this.
    EXPECT_EQ(Gate().TryGetStatus()->todayViewCount, 6);
}

// The ticket's event id bears the day, and the server repeats its answer to a known one: a phone whose clock is slow
// must not ask with yesterday's.
TEST(DrawService, TheFreeTicketIsThatOfTheServersDay) {
    PlayerStage stage;
    // The server's clock is ten minutes ahead of the phone's. After the 15 hours it stands at
    // about 23:10 and the phone at 23:00; 52 minutes later the server has 00:02 of the new day
    // while the phone still has 23:52.
    stage.server.MoveClock(10min);
    stage.Enter();
    stage.Skip(15h);
    ASSERT_TRUE(stage.Wait(Gate().EnsureCurrentActivity()));
    ASSERT_TRUE(stage.Wait(Gate().ClaimFreeTicket()));
    // Counted after the first claim, so that only the second can add to it.
    const int64_t before = stage.Owned("02401");
    stage.Skip(52min);  // two minutes past the end of the server's day; it still knows the first answer
    ASSERT_TRUE(stage.Wait(Gate().RefreshFromServer()));
    // An id with the phone's day would be the one already used, and the server would repeat its
    // first answer without giving a ticket.
    ASSERT_TRUE(stage.Wait(Gate().ClaimFreeTicket()));
    EXPECT_EQ(stage.Owned("02401"), before + 1);
}

TEST(DrawService, AsksNoMoreForAVideoWhenNoActivityRuns) {
    PlayerStage stage;
    stage.Enter();
    // Frames of a whole second make the two minutes below cheap to play.
    stage.frameSeconds = 1;
    stage.server.Refuse(Api::EndpointList, "ActivityMessages.ACTIVITY_NOT_FOUND", {.times = 100});
    Gate().WatchVideo();
    stage.Run(120);
    // A service that kept asking for the missing activity would have sent more than one request in
    // 120 seconds.
    EXPECT_EQ(stage.server.Requests(Api::EndpointList), 1);
}

TEST(DrawService, WaitsForNoActivityWhenNobodyIsAsked) {
    GameStage stage;
    stage.LogInAs(Rich);
    // From here nobody is logged in, so no answer can come. Both calls must leave the service in
    // some other state than waiting, or a screen would wait for good.
    DataService::ResetAllForLogout();
    Gate().Preload();  // by a screen that is still there
    Gate().InitializeForSession();
    EXPECT_NE(Gate().Where(), Arrival::OnItsWay);
}

TEST(DrawService, NeverShowsOneActivityUnderTheCodeOfAnother) {
    PlayerStage stage;
    stage.Enter();
    Gate().SetCurrentActivity("gate_of_opportunity");
    // Both requests are begun under the first code and end under the second. Their answers must
    // fail instead of filling in the data of "over".
    const Answer<bool> status = Gate().EnsureLoaded(), conditions = Gate().EnsureSrConditions();
    Gate().SetCurrentActivity("over");
    EXPECT_FALSE(stage.Wait(status));
    EXPECT_FALSE(stage.Wait(conditions));
    EXPECT_FALSE(Gate().TryGetStatus());

    EXPECT_FALSE(stage.Wait(Gate().EnsureSrConditions()));
    EXPECT_FALSE(stage.Wait(Gate().EnsureSrConditions()));
    // One request went out before the change of activity and one for "over"; the second call for
    // "over" sent none.
    EXPECT_EQ(stage.server.Requests(Api::EndpointSrConditions), 2) << "a failure is not asked for again";
    // A change of activity lifts the earlier failure, so this call asks again.
    Gate().SetCurrentActivity("gate_of_opportunity");
    EXPECT_TRUE(stage.Wait(Gate().EnsureSrConditions()));
    EXPECT_TRUE(Gate().TryGetSrConditionByFriendCode("LX"));
}

// ---- The wire

TEST(DrawWire, SectionsWinOverFlatFields) {
    // The section gives 5 against the flat 3 and wins. There is no section for adverts here, so
    // their flat 7 stays.
    auto status = Read<ActivityStatusModel>(R"({"maxDailyViews":3,"maxDailyAds":7,"watchTicket":{"maxDailyViews":5}})");
    Api::NormalizeTicketSections(status);
    EXPECT_EQ(status.maxDailyViews, 5);
    EXPECT_EQ(status.maxDailyAds, 7);
}

TEST(DrawWire, ReadsConditionsOfAnyShape) {
    const auto nested =
        Condition(R"("unlockCondition":{"all":[{"field":"TOTAL_DOWNLINE_COUNT","value":4},{"field":7}]})");
    // The threshold comes from the entry inside "all", whose field name is matched in capitals
    // too. The neighbour with a number for a field does no harm.
    EXPECT_EQ(nested.conditionDownlineThreshold, 4);
    EXPECT_EQ(nested.conditionIsDownlineCount, true);
    // A condition with an unusable field is known not to count downlines; without a condition, as
    // on the next line, the question stays open.
    EXPECT_EQ(Condition(R"("unlockCondition":{"type":null,"field":{}})").conditionIsDownlineCount, false);
    EXPECT_EQ(Condition("").conditionIsDownlineCount, std::nullopt);

    for (const std::string seven : {"7", "7.0", R"(" 7 ")"})
        EXPECT_EQ(Condition(R"("currentValue":)" + seven).FreeDownlines(), 7) << seven;
    // 4294967303 is 2^32 + 7: cut down to 32 bits it would pass for 7, so it must be rejected by
    // its range. The fraction is not rounded either.
    for (const std::string none : {"7.5", "true", R"("many")", "4294967303", "null", "[7]"})
        EXPECT_EQ(Condition(R"("currentValue":)" + none).FreeDownlines(), std::nullopt) << none;
}

TEST(DrawWire, TheFreeTicketHasOneIdADay) {
    // Midnight UTC at the start of that day. One millisecond less gives the day before, 20250228,
    // which shows that the day is taken in UTC and not in the local zone.
    constexpr int64_t FirstOfMarch2025 = 1'740'787'200'000;
    EXPECT_EQ(ActivityClientEventIds::FreeClaimEventId("spring-2025", FirstOfMarch2025), "free_20250301_spring-2025");
    EXPECT_EQ(ActivityClientEventIds::FreeClaimEventId("a 春&", FirstOfMarch2025 - 1), "free_20250228_a___");
}

// ---- Cards

TEST(SrRedeemRequirement, BelievesARefusalThenTheServerThenItself) {
    // The refusal says 5 required, 3 current and 1 consumed. Its cases below show 2 held, which is
    // 3 - 1, instead of the 5 of the local snapshot.
    const SrConditionOverride refusal{"total_downline_count", 5, 3, 1};
    const struct {
        std::string server;
        // In order: whether the friend is already in the roster, the downlines and the shards.
        SrLocalSnapshot local;
        SrConditionOverride refusal;
        // Downlines held and needed, shards held and needed, and whether the card can be redeemed.
        // Current 6 less consumed 2 shows 4, and 3 less 5 shows 0, not a negative number.
        std::string expected;
    } cases[] = {
        {"", {false, 5, 12}, {}, "5/3 12/10 true"},
        {"", {false, 5, 9}, {}, "5/3 9/10 false"},
        {"", {true, 5, 12}, {}, "5/3 12/10 false"},
        {R"("alreadyUnlocked":false)", {true, 5, 12}, {}, "5/3 12/10 true"},
        {R"("currentValue":6,"consumedValue":2,"ownedShardQuantity":11)", {}, {}, "4/3 11/10 true"},
        {R"("currentValue":3,"consumedValue":5,"ownedShardQuantity":1)", {false, 5, 12}, {}, "0/3 12/10 false"},
        {R"("unlockCondition":{"field":"total_downline_count","value":6})", {false, 5, 12}, {}, "5/6 12/10 false"},
        {R"("unlockCondition":{"field":"stars"})", {false, 5, 12}, {}, "5/3 12/10 false"},
        {R"("conditionMet":true,"shardEnough":true)", {}, {}, "0/3 0/10 true"},
        {R"("baseRequiredValue":1)", {false, 5, 12}, refusal, "2/4 12/10 false"},
        {R"("unlockable":true)", {false, 5, 12}, refusal, "2/4 12/10 true"},
        {"", {false, 5, 12}, {"stars", 9, 1}, "5/3 12/10 false"},
    };
    for (const auto& each : cases) {
        const ActivitySrConditionModel server = Condition(each.server);
        // An empty text stands for a server that has said nothing, which is a null pointer and not
        // a condition without members. The card itself asks for 3 downlines and 10 shards unless
        // another source says otherwise.
        const auto card = SrRedeemRequirement::Resolve(each.server.empty() ? nullptr : &server, {"lx", 3, 10, "01201"},
                                                       each.local, false, each.refusal);
        EXPECT_EQ(fmt::format("{}/{} {}/{} {}", card.ownDownline, card.needDownline, card.ownItem, card.needItem,
                              card.CanRedeem()),
                  each.expected)
            << each.server;
    }
}

}  // namespace
}  // namespace MainGame
