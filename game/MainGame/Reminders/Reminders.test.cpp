/*
 * Checks red dots and reminders on a game stage with a local server and a test device. The
 * Reminders fixture logs in, answers the permission question and then lets time pass in steps just
 * longer than the manager's evaluation interval. The life that is left is changed on the server or
 * directly in the user data. Results are read in two places: the notifications held by the device,
 * and the info log, where tips shown inside the game are counted. LogIn has to come first, because
 * the other helpers work on the account and frame length it sets.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Reminders/LocalNotificationManager.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "MainGame/Signin/SigninDataService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "core/formats/Time.h"
#include "device/TestDevice.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

using Manager = LocalNotificationManager;

TEST(RedDots, FollowTheirServicesUntilTheLogout) {
    GameStage stage;
    stage.LogInAs(Returning);
    const IRedDotModule& dots = *ServiceContainer::Find<IRedDotModule>();
    EXPECT_EQ(dots.GetCount("Signin"), 1);
    SigninDataService::Current().Signin();
    stage.Await("signed in", [&] { return dots.GetCount("Signin") == 0; });

    // The account may already have achievements to claim, so the test looks for a rise above this
    // count and not for a fixed number.
    const int claimable = dots.GetCount("Achievement");
    stage.server.Edit(Returning, [](auto& world, auto& player) {
        localserver::Happened(world, player, {.event = "evt.friend.chatted", .count = 100});
    });
    stage.Await("an achievement", [&] { return dots.GetCount("Achievement") > claimable; });

    // Dots belong to the session: after the reset each node must read 0, even the achievement that
    // has just raised its count.
    SessionResetRegistry::ResetAll();
    for (const char* node : {"Achievement", "Signin", "Train", "Mail", "Message"})
        EXPECT_EQ(dots.GetCount(node), 0) << node;
}

// Nobody tells the game that a day has begun.
TEST(RedDots, AskForTheNewDaysSignatureAfterANight) {
    GameStage stage;
    stage.LogInAs(Returning);
    const auto isAsked = [] { return ServiceContainer::Find<IRedDotModule>()->GetCount("Signin") == 1; };
    SigninDataService::Current().Signin();
    stage.Await("signed in", [&] { return !isAsked(); });
    stage.Suspend(16h);
    stage.Await("the new day", isAsked);
}

class Reminders : public testing::Test {
protected:
    // Logs in and lets one evaluation pass, so that the permission question can come up. Whether
    // it did is noted before the answer overwrites the Asking state, and the last frame lets the
    // game run once with that answer.
    void LogIn(const char* phone, Permission answer) {
        stage.server.Change(phone, R"({"shop":{"unlocked":false}})");  // no income interrupts
        stage.LogInAs(phone);
        stage.frameSeconds = 1;
        Tick();
        wasAsked = stage.Device().permission == Permission::Asking;
        stage.Device().permission = answer;
        stage.Frame();
    }
    // One second more than the interval, so that an evaluation falls within each tick.
    void Tick() { stage.Run(Manager::EvaluateIntervalSeconds + 1); }
    int64_t Now() const { return stage.App().clocks.UtcMilliseconds() / 1000; }
    // The server keeps the moment at which life ends, in seconds, so the wanted remainder is added
    // to the present time. The refresh fetches it, and the short run leaves time for the answer to
    // arrive and be acted on.
    void LeaveLife(std::chrono::seconds life) {
        stage.server.Change(stage.Number(), fmt::format(R"({{"lifeExpiresAt":{}}})", Now() + life.count()));
        UserProfileRefresher::Refresh();
        stage.Run(2);
    }
    // 0 for one that is not scheduled.
    int64_t MinutesTo(int id) const {
        // Adding 30 seconds rounds to the nearest minute, which absorbs the seconds spent in
        // LeaveLife: 10798 seconds give 180, where plain division would give 179. A notification
        // due in less than 30 seconds also reads as 0.
        const auto& all = stage.Device().notifications;
        return all.contains(id) ? (all.at(id).utcMilliseconds / 1000 - Now() + 30) / 60 : 0;
    }
    size_t Tips(std::string part) const { return stage.log.Count(Severity::Info, "在线提示已弹出：" + part); }

    GameStage stage;
    bool wasAsked = false;
};

TEST_F(Reminders, AreSilentBeforeTheMainLineHasExplainedThem) {
    LogIn(Returning, Permission::Granted);
    // Ten minutes of life lie below both warning marks, so silence here cannot come from having
    // enough life.
    UserDataService::Current().UpdateLife(600);
    Tick();
    EXPECT_FALSE(wasAsked);
    EXPECT_TRUE(stage.Device().notifications.empty());
    EXPECT_EQ(Tips(""), 0u);
}

TEST_F(Reminders, FollowTheLifeThatIsLeft) {
    LogIn(Rich, Permission::Granted);
    ASSERT_TRUE(wasAsked);
    const Notification daily = stage.Device().notifications.at(Manager::DailyNotificationId);
    EXPECT_TRUE(daily.daily);
    EXPECT_EQ(DateTime::At(daily.utcMilliseconds, TimeZone::Local).Format("HH:mm:ss"), "21:00:00");

    // With five hours left, the two-hour mark is three hours away and the one-hour mark four,
    // hence 180 and 240 minutes.
    LeaveLife(5h);
    EXPECT_EQ(MinutesTo(Manager::Life2hNotificationId), 180);
    EXPECT_EQ(MinutesTo(Manager::Life1hNotificationId), 240);

    // The two-hour mark is already behind, so it has no notification and its tip appears in the
    // game instead. The one-hour mark is a minute ahead and is crossed during the ticks below,
    // which must not repeat either tip.
    LeaveLife(61min);
    EXPECT_EQ(MinutesTo(Manager::Life2hNotificationId), 0);
    EXPECT_EQ(MinutesTo(Manager::Life1hNotificationId), 1);
    stage.Tap("知道了");
    for (int ticks = 0; ticks < 4; ++ticks) Tick();
    EXPECT_EQ(Tips("【生命系统警告】生命值剩余 2"), 1u);
    EXPECT_EQ(Tips("【生命系统警告】生命值剩余 1"), 1u);
    stage.Tap("知道了");  // a further one would only be dropped behind it

    // The value is the whole life left, not an addition: three hours put the two-hour mark 60
    // minutes away. Rising above the marks also makes the warnings available again.
    UserDataService::Current().UpdateLife(3 * 3600);  // a capsule
    EXPECT_EQ(MinutesTo(Manager::Life2hNotificationId), 60);
    // This drop passes both marks at once, and only the one-hour warning is given: its count rises
    // to 2 while the other stays at 1.
    LeaveLife(30min);
    EXPECT_EQ(Tips("【生命系统警告】生命值剩余 2"), 1u);
    EXPECT_EQ(Tips("【生命系统警告】生命值剩余 1"), 2u);

    SessionResetRegistry::ResetAll();
    EXPECT_TRUE(stage.Device().notifications.empty());
}

TEST_F(Reminders, SpeakTheLanguageThatHasBeenChosenSince) {
    LogIn(Rich, Permission::Granted);
    LeaveLife(5h);
    const auto before = stage.Device().notifications;
    EXPECT_EQ(before.size(), 3u);
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    stage.Run(2);
    // A change of language rewrites the texts under the same ids and leaves the times alone.
    for (const auto& [id, notification] : before) {
        EXPECT_NE(stage.Device().notifications[id].text, notification.text);
        EXPECT_EQ(stage.Device().notifications[id].utcMilliseconds, notification.utcMilliseconds);
    }
}

TEST_F(Reminders, TheEveningTipWaitsForTheGateAndIsNotMadeUpForAfterAnAbsence) {
    LogIn(Rich, Permission::Denied);
    // Enough life to stay far above the warning marks through both absences, which together last
    // about two days at most.
    LeaveLife(100h);
    const auto untilEvening = [&] {
        const DateTime now = DateTime::At(Now() * 1000, TimeZone::Local);
        // Seconds to the next 21:00 local time. Adding a day before the remainder keeps it from
        // going negative: at 22:00:00 the difference is -3600, which becomes 82800, or 23 hours.
        return std::chrono::seconds((((21 - now.hour) * 60 - now.minute) * 60 - now.second + 86400) % 86400);
    };
    // The player returns a minute after 21:00, too late for that evening's tip.
    stage.Suspend(untilEvening() + 1min);
    Tick();
    EXPECT_EQ(Tips("记得"), 0u);

    ModalReadiness cutScene("cut-scene");
    cutScene.Register();
    // This time the game is running when 21:00 comes, but the cut-scene is not ready and holds the
    // tip back. Once it is marked ready, the tip must still come, exactly once.
    stage.Suspend(untilEvening() - 10s);
    Tick(), Tick();
    EXPECT_EQ(Tips("记得"), 0u);
    cutScene.MarkReady();
    Tick(), Tick();
    EXPECT_EQ(Tips("记得"), 1u);
    EXPECT_TRUE(stage.Device().notifications.empty());
}

TEST_F(Reminders, ATestPushComesOneWayOnly) {
    // The same account gets no ordinary reminders in the first test, so a test push does not
    // depend on that condition.
    LogIn(Returning, Permission::Granted);
    Manager::Current().DebugSchedulePush(60, "away");
    stage.Frame();
    EXPECT_EQ(MinutesTo(Manager::DebugNotificationId), 1);
    // The push falls due during the absence, so it belongs to the device alone and must not appear
    // again as a tip. A delay of 0 does the opposite: it shows at once in the game and schedules
    // nothing.
    stage.Suspend(2min);
    stage.Run(2);
    Manager::Current().DebugSchedulePush(0, "here");
    stage.See("here");
    EXPECT_EQ(Tips("away"), 0u);
    EXPECT_TRUE(stage.Device().notifications.empty());
}

}  // namespace
}  // namespace MainGame
