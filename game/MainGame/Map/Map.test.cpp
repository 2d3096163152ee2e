/*
 * Plays the map and the stage on the screen against a local server. A test typically shapes the
 * account with Change or Edit, logs in, taps its way and then checks toasts, panels and the number
 * of requests. Delays, cuts and refusals are mostly set after the login, so that they strike the
 * step under test and not the way to it. The commands AdvanceStage and UnlockScene are also handed
 * to the shared Commands suite as cases, and the table layout is checked without a stage.
 */
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Map/Map.road.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Map/StagePanel.h"
#include "localserver/rules/Rules.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"

namespace MainGame {
namespace {
using namespace MapRoad;

// Shuts venue 2, the house the tests tap as "购物中心" and whose anchor is zone.scene_2.
constexpr const char* MallIsShut = R"({"venues":{"2":{"unlocked":false}}})";

TEST(Map, BringsAHouseToTheMiddleByAnyOfItsNamesAndTheLastWishCounts) {
    GameStage stage;
    stage.server.Change(Returning, MallIsShut);
    ZonePanel& map = OpenMap(stage.LogInAs(Returning));
    for (const char* name : {"5", "zone.scene_5", "图书馆"}) {
        // Two other wishes come first, one of them immediate, so the library ends in the middle
        // only if the last wish replaces them.
        map.ScrollToTargetImmediate("咖啡厅");
        map.ScrollToButton(7);
        map.ScrollToTarget(name);
        // Names that lead to no house must leave the wish before them in force.
        for (const char* nothing : {"", "0", "zone.scene_x"}) map.ScrollToTarget(nothing);
        stage.Run(0.5);
        // HeightOf is 0 in the middle and counts in heights of the screen, so 0.002 allows a fifth
        // of a percent.
        EXPECT_NEAR(HeightOf(stage, "图书馆"), 0, 0.002) << name;
    }
    EXPECT_EQ(map.TryGetFirstUnlockableScene()->anchorId, "zone.scene_2");
    EXPECT_EQ(stage.log.Count(Severity::Info, "has empty anchorId"), 0u) << "the park's houses have no id";

    // At the check 4 seconds have passed since the first highlight and 2 since the second. The
    // sign must still be there, and be gone within 1.5 seconds more.
    map.HighlightSceneButton(4);
    stage.Run(2);
    map.HighlightSceneButton(5);
    stage.Run(2);
    EXPECT_EQ(stage.All("indicator").size(), 1u) << "the first one's time does not end the second";
    stage.Gone("indicator", 1.5);
}

TEST(Map, WithoutTheServersListNothingIsUnlockedAndARefusedUnlockCanBeTriedAgain) {
    GameStage stage;
    stage.server.Change(Returning, MallIsShut);
    stage.LogInAs(Returning);
    // Cut after the login and for 99 requests, so that the app's own repeats fail as well while
    // the map is open.
    stage.server.Cut("/game/scene/list", 99);
    OpenMap(stage);
    stage.SeeToast("场景数据加载失败");
    TapHouse(stage, "购物中心");
    stage.SeeToast("场景数据未就绪");
    stage.server.ForgetTroubles();
    // Nothing is tapped here: the map has to recover by its own refetch, which may be the longest
    // interval away.
    stage.See("ZonePanel/解锁", Refetches::LongestSeconds + 5);

    TapHouse(stage, "购物中心");
    stage.server.Refuse("/game/scene/{id}/unlock", "SceneMessages.SCENE_LOCKED");
    stage.Tap("解锁").SeeToast("解锁失败");
    // The delay keeps the first request under way while the second tap lands. Two requests in all
    // are the refused one and this one; a third would mean that the double tap was sent twice.
    stage.server.Delay("/game/scene/{id}/unlock", 1s);
    stage.Tap("解锁").TapNow("解锁").SeeToast("场景已解锁");
    EXPECT_EQ(stage.server.Requests("/game/scene/{id}/unlock"), 2);
}

TEST(Map, ATaskThatOpensAVenueLeavesTheRibbonToThePlayer) {
    // The list may come at once, come after two refusals, or have been asked for before the claim,
    // in which case it cannot yet know of the opened venue.
    enum class VenueList { Comes, FailsAtFirst, IsOlderThanTheClaim };
    for (const VenueList list : {VenueList::Comes, VenueList::FailsAtFirst, VenueList::IsOlderThanTheClaim}) {
        SCOPED_TRACE(static_cast<int>(list));
        GameStage stage;
        // Leaves one main task, ready to be claimed, so that the tap on "领取" below can mean no
        // other.
        stage.server.Edit(Returning, [](localserver::World& world, localserver::Player& player) {
            player.tasks.clear();
            OpenMainTask(world, player, 9);
            player.tasks.back().status = 1;
        });
        stage.LogInAs(Returning).Run(1);
        EXPECT_FALSE(Panels::IsPresent(PanelType::ZonePanel));
        if (list == VenueList::FailsAtFirst) stage.server.Refuse("/game/scene/list", "", {.status = 503, .times = 2});
        if (list == VenueList::IsOlderThanTheClaim) {
            stage.server.Delay("/game/scene/list", 4s);
            // Started before the claim and held back for 4 seconds, so that its answer is still on
            // its way when the task is claimed.
            SceneDataService::Current().RefreshFromServer();
        }
        stage.Tap("mainTask/领取").Tap("获得奖励");
        stage.See("ZonePanel/indicator", Refetches::LongestSeconds + 5);
        // Exactly one run of the guidance, even where the list had to be fetched several times.
        EXPECT_EQ(stage.log.Count(Severity::Info, "执行场景解锁引导 sceneId=3"), 1u);
        // The venue is still to be opened by the player's own tap; the guidance has just pointed
        // at it.
        TapHouse(stage, "便利店");
        stage.Tap("SceneUnlockTipWindow/解锁").SeeToast("场景已解锁");
    }
}

TEST(Map, AnUnlockWhoseAnswerIsLostOpensTheHouseAllTheSame) {
    GameStage stage;
    stage.server.Change(Returning, MallIsShut);
    // Without pushes the app cannot learn of the unlock from the side. With the list cut too, it
    // stays in doubt until the troubles end.
    stage.LogInAs(Returning).server.LosePushes(true);
    TapHouse(stage, "购物中心");
    for (const char* path : {"/game/scene/{id}/unlock", "/game/scene/list"}) stage.server.Cut(path, 99);
    // Waits one second beyond the patience of a command, so that the doubt has set in before the
    // server answers again.
    stage.Tap("SceneUnlockTipWindow/解锁").Run(CommandSlots::PatienceSeconds + 1);
    stage.server.ForgetTroubles();
    stage.SeeToast("场景已解锁").Gone("SceneUnlockTipWindow");
    EXPECT_FALSE(OpenMap(stage).TryGetFirstUnlockableScene());
    EXPECT_FALSE(stage.Has("ZonePanel/解锁")) << "the house has taken its sign in";
}

// The suite gets the command with its path, the place in the account where its effect shows, and
// the toasts expected when it is tapped on the panel.
INSTANTIATE_TEST_SUITE_P(Stage, Commands,
                         testing::Values(CommandCase{
                             .name = "AdvanceStage",
                             .path = "/game/stage/advance",
                             .send = [] { return Succeeded(StageDataService::Current().Advance()); },
                             .effect = InAccount({"stage", "people"}),
                             .told = Told{.refused = "推进失败: 道具数量不足",
                                          .pending = "推进请求无响应",
                                          .screen = PanelType::StagePanel,
                                          .taps = {"宣传"}}}),
                         NameOfCommand);

CommandCase UnlockScene() {
    // Both venues are shut, because `sendToAnother` needs a second house that can still be opened.
    const auto shut = [](auto&, auto& player) { player.venues[1].unlocked = player.venues[2].unlocked = false; };
    const auto isOpen = [](const PlayerStage& stage, const char* venue) {
        return stage.Account()["venues"][venue]["unlocked"] == Json(true);
    };
    return {.name = "UnlockScene",
            .path = "/game/scene/{id}/unlock",
            .prepare = [=](PlayerStage& stage) { stage.server.Edit(stage.Number(), shut); },
            .send = [] { return Succeeded(SceneDataService::Current().UnlockScene(1)); },
            .effect = [=](const PlayerStage& stage) { return isOpen(stage, "1") + isOpen(stage, "2"); },
            .sendToAnother = [] { return Succeeded(SceneDataService::Current().UnlockScene(2)); },
            .told = Told{.done = "场景已解锁，再次点击进入",
                         .refused = "解锁失败",
                         .screen = PanelType::SceneUnlockTipWindow,
                         .taps = {"解锁"},
                         .context = [] { return SceneUnlockTipContext{.SceneId = 1}; }}};
}
INSTANTIATE_TEST_SUITE_P(Scenes, Commands, testing::Values(UnlockScene()), NameOfCommand);

TEST(Stage, LaysOutItsTables) {
    EXPECT_EQ(StageLayout::Of(0, 12), (StageLayout{0, 0, 0}));
    EXPECT_EQ(StageLayout::Of(8, 12), (StageLayout{8, 1, 2}));
    EXPECT_EQ(StageLayout::Of(12, 12), (StageLayout{12, 2, {}}));
    EXPECT_EQ(StageLayout::Of(31, 36), (StageLayout{10, 5, {}}));
    EXPECT_EQ(StageLayout::Of(3, 8).segments, 4);
}

TEST(Stage, NoProgressIsToldBeforeItIsKnown) {
    GameStage stage;
    // Set before the login, so that a progress fetched on the way in is late as well.
    stage.server.Delay("/game/stage/progress", 3s);
    stage.server.Change(Returning, R"({"stage":{"level":1,"tables":1,"people":4}})");
    stage.LogInAs(Returning).Open("StagePanel").See("会场");
    EXPECT_FALSE(stage.Has("txt_level"));
    // The 5 agrees with 1 table and 4 guests, as the 30 in the last test does with 5 tables and 25
    // guests.
    EXPECT_EQ(stage.See("txt_level", 4).Text(), "5");
}

TEST(Stage, IsOnlySeenInItsOwnRoom) {
    GameStage stage;
    stage.server.Change(Returning, R"({"stage":{"level":2,"tables":2,"people":10},"bag":{"03302":60}})");
    stage.LogInAs(Returning).Open("StagePanel").See("onward");
    // The hall counts as seen by the alpha of its scroll view, the room by the image behind it.
    // The two are compared to catch the new hall appearing before the old room.
    const auto isSeen = [&] { return stage["StagePanel/Scroll View"].As<CanvasGroup>().Alpha() > 0; };
    const auto room = [&] { return stage["StagePanel/bg"].As<Image>().Shown(); };
    const auto before = room();
    stage.Tap("onward").Await("the next hall", [&] { return stage["txt_level"].Text() == "1"; });
    stage.Await("it is seen", isSeen);
    EXPECT_NE(room(), before);
    // This tap follows the move at once and must do nothing, not even complain. The same tap after
    // reopening the panel does bring the toast, which shows that the silence came from the timing.
    stage.TapNow("宣传").Run(0.2);
    EXPECT_EQ(stage.Toast(), "") << "a double tap";
    stage.Tap("back").Gone("StagePanel").Open("StagePanel").Tap("宣传").SeeToast("金币不足");
}

TEST(Stage, ADoubleTapOnATablesLastGuestPaysForNoTable) {
    GameStage stage;
    // One guest is lacking at the first table, and the purse is large enough that lack of money
    // cannot be what stops the second tap.
    stage.server.Change(Returning, R"({"stage":{"level":2,"tables":1,"people":4},"bag":{"03302":50000}})");
    stage.LogInAs(Returning).Open("StagePanel").Tap("宣传").See("招客");
    // Lands on the button right after its meaning has changed and must send nothing; half a second
    // later the same tap counts.
    stage.TapNow("招客").Run(0.5);
    EXPECT_EQ(stage.server.Requests("/game/stage/advance"), 1);
    stage.Tap("招客").Run(0.5);
    EXPECT_EQ(stage.server.Requests("/game/stage/advance"), 2);
}

TEST(Stage, ALateAnswerIsBookedAndAFullHallAlwaysHasAWayOn) {
    GameStage stage;
    stage.server.Change(Returning, R"({"stage":{"level":1,"tables":1,"people":4},"bag":{"03302":60}})");
    stage.LogInAs(Returning).Open("StagePanel");
    stage.server.Delay("/game/stage/advance", 3s);
    stage.Tap("宣传").TapNow("宣传").See("btn_宣传/waiting", 0.7);
    EXPECT_FALSE(stage["btn_宣传"].Interactable());
    // Leaves while the answer is still on its way; 4 seconds outlast the delay of 3.
    stage.Tap("StagePanel/back").Run(4);
    EXPECT_EQ(stage.server.Requests("/game/stage/advance"), 1);
    stage.Open("StagePanel");
    // From 60 to 10: the price was booked although the panel was closed when the answer came.
    EXPECT_EQ(stage["StagePanel/amount"].Text(), "10");
    stage.Tap("onward").See("progress/1");
    // The 10 that are left do not pay for the next step, so the move to the new hall has to have
    // worked before this toast.
    stage.Tap("宣传").SeeToast("金币不足");
}

// His last guest fills the hall, or it was full already, which only the server knew.
TEST(Stage, TheNextHallIsAnnouncedAfterThePopUpThatCameMeanwhile) {
    const std::string hall = R"({"stage":{"level":1,"tables":1,"people":4},"bag":{"03302":5000}})";
    for (const bool wasFull : {false, true}) {
        GameStage stage;
        stage.server.Change(Returning, hall);
        stage.LogInAs(Returning).Open("StagePanel").Run(0.5);
        // Changed behind the app's back: the panel still holds 4 guests while the server has 5.
        if (wasFull) stage.server.Change(Returning, R"({"stage":{"people":5}})");
        stage.server.Delay("/game/stage/advance", 2s);
        stage.Tap("宣传");
        // Queued during the 2 seconds of delay, so this pop-up is there first and the announcement
        // has to wait until it is closed.
        LoadQueued(PanelType::CommonBlockTipsPanel, "news");
        stage.Run(3);
        EXPECT_FALSE(Panels::IsPresent(PanelType::LevelNextPanel));
        stage.Tap("CommonBlockTipsPanel/btn_back").Tap("LevelNextPanel/nextLevelButton").See("progress/1");
        // One request brings the last guest and another goes on to the next hall. If the hall was
        // full already, a single one does, so the button on the panel sends none.
        EXPECT_EQ(stage.server.Requests("/game/stage/advance"), wasFull ? 1 : 2);
    }
}

TEST(Stage, TheWayOnShowsThatItIsUnderWay) {
    GameStage stage;
    stage.server.Change(Returning, R"({"stage":{"level":1,"tables":1,"people":4},"bag":{"03302":5000}})");
    stage.LogInAs(Returning).Open("StagePanel").Run(0.5);
    stage.Tap("宣传").See("LevelNextPanel/nextLevelButton", 1);
    // Set once the announcement is up, so that the guest arrives quickly and the move alone is
    // slow. Progress is held back for 9 requests, which leaves the advance's own answer as the
    // source of the new number.
    stage.server.Delay("/game/stage/advance", 3s);
    stage.server.Delay("/game/stage/progress", 3s, 9);
    stage.Tap("LevelNextPanel/nextLevelButton").Gone("LevelNextPanel").Run(1);
    EXPECT_TRUE(stage["onward/waiting"].Visible());
    stage.Gone("onward", 3);
    EXPECT_EQ(stage["txt_level"].Text(), "1") << "of the next hall, whose progress is still on its way";
}

// He would be asked to go where he is, and pay for a table there.
TEST(Stage, TheNextHallIsNotAnnouncedToWhoHasGoneThereBeforeThePopUpCame) {
    GameStage stage;
    stage.server.Change(Returning, R"({"stage":{"level":1,"tables":1,"people":4},"bag":{"03302":50000}})");
    stage.See("LoginPanel");
    // Provided before the login and held until `done` is set, so the queue stays blocked by a
    // panel that is still loading.
    const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
    stage.LogInAs(Returning).Open("StagePanel").Run(0.5);
    LoadQueued(PanelType::DIntroPanel);
    // The last guest fills the hall while the queue is blocked, and the player goes on by the
    // button in the hall instead of the announcement.
    stage.Tap("宣传").Tap("onward").See("progress/1");
    slow->done = true;
    // Closing the pop-up frees the queue; the second after it gives an outdated announcement time
    // to appear.
    stage.Tap("DIntroPanel/btn_back").Run(1);
    EXPECT_FALSE(Panels::IsPresent(PanelType::LevelNextPanel));
}

TEST(Stage, TheLastHallEndsWithItsLastGuest) {
    GameStage stage;
    stage.server.Change(Rich, R"({"stage":{"level":6,"tables":5,"people":24}})");
    stage.LogInAs(Rich).Open("StagePanel").Run(0.5);
    stage.Tap("宣传").See("progress/30");
    // Gives a wrongly announced next hall time to come up before its absence is checked.
    stage.Run(2);
    EXPECT_FALSE(stage.Has("onward") || stage.Has("LevelNextPanel"));
}

}  // namespace
}  // namespace MainGame
