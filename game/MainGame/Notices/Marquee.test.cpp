/*
 * Checks the marquee from its text up to its banners on the stage. The first two tests feed
 * notices straight to the formatter and the queue. The others share a fixture: they log in, push
 * server messages or publish facts on the bus, then step frames until a line shows or the layer is
 * empty.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ui/Canvas.h"
#include "ui/widgets/Label.h"

namespace MainGame {
namespace {

std::string Times(int count, const std::string& text) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

TEST(WorldNotice, IsOneCleanLine) {
    Application application;
    // A wide character counts as two against a limit of 120: 130 of them are cut to 60, while 120
    // narrow ones pass whole. The emoji would reach 121, so it is dropped entirely and not split.
    const std::pair<WorldNoticeData, std::string> cases[] = {
        {{.TypeKey = "system", .Title = "维护", .Content = "今晚\n十点"}, "维护  今晚 十点"},
        {{.TypeKey = "system", .Content = Times(130, "镇")}, Times(60, "镇") + "…"},
        {{.TypeKey = "system", .Content = Times(119, "a") + "😀"}, Times(119, "a") + "…"},
        {{.TypeKey = "system", .Content = Times(120, "a")}, Times(120, "a")},
        {{.TypeKey = "god_login"}, "神秘高手 神秘玩家，强势登场！"},
        {{.TypeKey = "vip_login", .Nickname = "<b>{{rank}}", .Rank = "X9"}, "X9 <b>{{rank}}，闪耀登场！"},
        {{.TypeKey = "boss_login", .Nickname = "月华"}, "BOSS 月华，震撼上线！"},
        {{.TypeKey = "boss_login", .Nickname = "月华", .Roles = {"甲", "乙"}}, "甲、乙 月华"},
    };
    // The empty god template falls back to a built-in line. Placeholders inside a nickname are not
    // filled in again, and the template with roles applies only when there are roles.
    for (const auto& [notice, line] : cases)
        EXPECT_EQ(notice.FormatText({.godTemplate = "", .bossTemplateWithRoles = "{{roles}} {{nickname}}"}), line);
}

TEST(WorldNotice, WaitsByPriorityWithoutTwinsAndWithinTheLimit) {
    Application application;
    WorldNoticeMarqueeConfigSO config;
    config.queueLimit = 4;
    WorldNoticeQueue queue;
    // A negative enqueue time makes a notice `age` seconds old from the start, without waiting.
    const auto add = [&](std::string key, int priority, double age = 0) {
        queue.Enqueue({.TypeKey = "system",
                       .Priority = priority,
                       .EnqueueRealtime = -age,
                       .LifespanSeconds = 60,
                       .DedupKey = std::move(key)},
                      config);
    };
    // The second "a" is a twin, "expired" has outlived its 60 seconds, and "low" is crowded out by
    // the limit of 4. The second "old" stands because its forerunner is already 31 seconds old.
    // Equal priorities leave in order of arrival.
    add("low", 10), add("old", 50, 31), add("a", 50), add("a", 50), add("expired", 99, 61), add("old", 50),
        add("top", 90);
    std::string order;
    while (const auto next = queue.TakeNext()) order += next->DedupKey + " ";
    EXPECT_EQ(order, "top old a old ");
}

class Marquee : public testing::Test {
protected:
    void Notice(const std::string& text) {
        stage.server.Push(Returning, "SYSTEM_NOTICE", Json::Of({{"content", text}}).Print());
    }
    // The type doubles as the nickname, so the line on screen tells which login it came from.
    void Login(const std::string& type, int playerId) {
        stage.server.Push(Returning, "LOGIN_ANNOUNCEMENT",
                          Json::Of({{"noticeType", type}, {"playerId", playerId}, {"nickname", type}}).Print());
    }
    // Both getters dereference what they find: call them only once the layer, and for Line a
    // banner, exists.
    Node& Layer() const { return *FindActive(WorldNoticeMarqueeService::LayerName); }
    Label& Line() const { return *Layer().InSubtree<Label>(); }
    void AwaitTheEnd() {
        stage.Await("the last banner has left", [&] { return Layer().Children().empty(); });
    }

    GameStage stage;
};

TEST_F(Marquee, ScrollsALongLineAndStandsStillUnderAWindow) {
    stage.LogInAs(Returning);
    Notice(Times(30, "镇"));
    stage.See("MarqueeLayer/line");
    const auto place = [&] { return Line().node.Layout().position.x; };
    const float window = Line().node.Parent()->Size().x, start = place();
    EXPECT_FLOAT_EQ(Layer().Children()[0]->Size().x, stage["topBar"].Size().x - 2 * 156);
    // The text's position is its right edge, measured from the middle of the window, so here its
    // left edge touches the window's left.
    EXPECT_FLOAT_EQ(start, Line().node.Size().x - window / 2);
    stage.Run(3);
    // Only about 0.7 of the 3 seconds go to scrolling; the entrance and the pause before the
    // scroll take the rest.
    EXPECT_NEAR(start - place(), 0.7 * 120, 15);

    stage.Open("SettingPanel").Run(0.5);
    const float paused = place();
    stage.Run(10);
    EXPECT_EQ(Layer().Get<CanvasGroup>()->Alpha(), 0);
    // Exact equality shows that the scroll stood still and was not merely hidden.
    EXPECT_EQ(place(), paused);

    Panels::Close("SettingPanel");
    // The text rests at this end for the second half of its dwell, so stepping by frames can meet
    // the exact value.
    stage.Await("its end shows", [&] { return place() == window / 2; }, 5);
    EXPECT_EQ(Layer().Get<CanvasGroup>()->Alpha(), 1);
    AwaitTheEnd();
}

TEST_F(Marquee, GoesOnAfterABannerThatCannotBeLoaded) {
    stage.LogInAs(Returning).Expect("arquee");
    stage.server.Stop();
    stage.frameSeconds = 0.25;
    // The server is down, so the facts go straight to the bus. It must be up again before the
    // second one, whose banner has to load.
    SignalBus::Publish(WorldNoticeFact{.content = "lost"});
    stage.Await(
        "the load fails", [&] { return stage.log.Count(Severity::Warning, "跑马灯预制体实例化失败") > 0; }, 120);
    stage.server.Start();
    SignalBus::Publish(WorldNoticeFact{.content = "next"});
    stage.See("next");
}

TEST_F(Marquee, DropsWhatHasExpiredUnderAWindow) {
    stage.LogInAs(Returning);
    Login("vip_login", 1);
    stage.See("神秘高手 vip_login，闪耀登场！");
    stage.Open("SettingPanel").Run(0.5);
    Login("god_login", 2);
    Notice("keeps");
    // Lets both pushes arrive before the clock jumps, so that the skipped time counts towards
    // their age.
    stage.Frame();
    stage.Skip(61s);
    Panels::Close("SettingPanel");
    stage.See("keeps", 2);
    EXPECT_EQ(Layer().Children().size(), 1u);
    AwaitTheEnd();
}

TEST_F(Marquee, EndsWithTheLoginAndWaitsForTheNextMainScene) {
    stage.LogInAs(Returning);
    Notice("first"), Notice("second");
    stage.See("first");
    SessionResetRegistry::ResetAll();
    // Published after the reset, it must wait for the main scene. Seeing it within a second then
    // also shows that "second" was dropped, as it would have come first.
    SignalBus::Publish(WorldNoticeFact{.content = "third"});
    stage.Run(1);
    EXPECT_TRUE(Layer().Children().empty());
    WorldNoticeMarqueeService::Current().NotifyMainSceneReady();
    stage.See("third", 1);
}

}  // namespace
}  // namespace MainGame
