/*
 * Checks the training cache on its own, with results fed in by hand, and then the service that
 * fills it against a local server. The cache tests watch the phases, the countdowns and the number
 * of signals. The service tests make the server refuse, delay or lose its messages and look at
 * what the cache, the toasts and the log then hold. Those run in a logged-in stage that is set up
 * anew for each test.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/formats/Time.h"
#include "testing/ManualTime.h"

namespace MainGame {
namespace {

constexpr const char* CurrentPath = "/game/training/current";

TEST(TrainingDataCache, FollowsThePhasesAndAnnouncesEachSettlementOnce) {
    Application application;
    LogCapture log;
    TrainingDataCache cache;
    int settled = 0;
    cache.SelfSettled.Add({&application, [&](const auto&) { ++settled; }});

    // A time left below zero still means the training phase, but it reads as 0 seconds. The
    // unknown phase "completed" is turned down and changes nothing.
    EXPECT_TRUE(cache.ReplaceSelfCurrent(TrainingCurrentModel{.phase = "training", .remainingSeconds = -5}));
    EXPECT_FALSE(cache.ReplaceSelfCurrent(TrainingCurrentModel{.phase = "completed"}));
    EXPECT_EQ(cache.SelfPhase(), SelfTrainingPhase::Training);
    EXPECT_EQ(cache.GetSelfRemainingSeconds(), 0);

    // Of these three only the first is announced: the second repeats the last settled id, and 0
    // stands for no training.
    for (const int32_t trainingId : {4, 4, 0}) cache.ApplySettled({.trainingId = trainingId});
    EXPECT_EQ(settled, 1);
    const DateTime soon = DateTime::At(application.clocks.UtcMilliseconds() + 90'500, TimeZone::Utc);
    // No duration is given, so the seconds come from finishAt: 90,500 ms make 90 whole seconds.
    // Selecting also forgets the last settlement, which is why training 4 can be announced a
    // second time.
    cache.ApplySelectResult({.trainingId = 4, .finishAt = soon.RoundTrip()});
    EXPECT_NEAR(cache.GetSelfRemainingSeconds(), 90, 5);
    cache.ApplySettled({.trainingId = 4});
    EXPECT_EQ(settled, 2);
}

TEST(TrainingDataCache, CountsDownThroughASleepWhateverThePhonesClockIsSetTo) {
    ManualTime time;
    Application application(&time);
    TrainingDataCache cache;
    cache.ApplySelectResult({.trainingId = 4, .durationSeconds = 600});
    cache.UpsertFriendSlot(7, {.trainingId = 9, .durationSeconds = 600});
    // The wall clock jumps 2 hours on and then 5 back, while 100 seconds really pass each time.
    // Only the latter count: 600 - 100 = 500, then 400.
    for (const auto& [hoursSet, left] : {std::pair(2, 500), {-5, 400}}) {
        time.utcMilliseconds += hoursSet * 3'600'000;
        time.seconds += 100;
        EXPECT_EQ(cache.GetSelfRemainingSeconds(), left);
        EXPECT_EQ(cache.GetFriendSlotRemainingSeconds(cache.TryGetFriendSlot("7")), left);
    }
}

TEST(TrainingDataCache, HoldsOneSlotForEachDownline) {
    Application application;
    TrainingDataCache cache;
    int changes = 0;
    cache.FriendSlotsChanged.Add({&application, [&] { ++changes; }});
    // The slot of type 2 is the player's own training and is dropped. Replacing sends no signal,
    // so the count of changes starts with the upsert.
    cache.ReplaceFriendSlots({{.relationId = "0", .trainingType = 2}, {.relationId = "7", .trainingType = 1}});
    cache.UpsertFriendSlot(0, {});
    cache.UpsertFriendSlot(7, {.trainingId = 9, .durationSeconds = 600});
    ASSERT_EQ(cache.FriendSlots().size(), 1u);

    // The second call finds the slot already waiting and stays silent. With the upsert and the
    // removal that makes 3 signals.
    cache.MarkFriendSlotVideoPending(7);
    cache.MarkFriendSlotVideoPending(7);
    EXPECT_TRUE(cache.IsFriendSlotVideoPending(cache.TryGetFriendSlot("7")));
    EXPECT_EQ(cache.GetFriendSlotRemainingSeconds(cache.TryGetFriendSlot("7")), 0);
    cache.RemoveFriendSlotByTrainingId(9);
    EXPECT_TRUE(cache.FriendSlots().empty());
    EXPECT_EQ(changes, 3);
}

// The stage is declared first because the services are fetched from the application it sets up.
// The login comes last, in the constructor's body, after both references are bound.
struct TrainingService : testing::Test {
    TrainingService() { stage.Enter(Rich); }
    PlayerStage stage;
    TrainingDataService& service = TrainingDataService::Current();
    TrainingDataCache& cache = TrainingDataCache::Current();
};

// The server's clock runs 3 hours ahead of the phone's. The end lies 600 seconds off by the
// server's time but 11,400 by the phone's, so the expected 600 shows which clock is used.
TEST_F(TrainingService, ShowsTheProfilesTrainingWhileTheServerCannotBeAsked) {
    constexpr int64_t PhoneIsSlowBy = 3 * 3600;
    stage.server.MoveClock(std::chrono::seconds(PhoneIsSlowBy));
    ASSERT_TRUE(stage.Wait(UserProfileRefresher::Refresh()));
    const DateTime end =
        DateTime::At(stage.App().clocks.UtcMilliseconds() + (PhoneIsSlowBy + 600) * 1000, TimeZone::Utc);
    UserDataService::Current().UpdateTrainingStatus("training", end.RoundTrip());
    stage.server.Refuse(CurrentPath, "", {.status = 503});

    // This request is refused, so the training in the profile is shown and even blocks a new one.
    // The next request gets through, and the server's answer that there is none wins.
    EXPECT_FALSE(stage.Wait(service.EnsureSelfLoaded()));
    stage.SeeToast("获取培训状态失败，请稍后重试");
    EXPECT_NEAR(cache.GetSelfRemainingSeconds(), 600, 3);
    EXPECT_EQ(stage.Wait(service.SelectVideo(1, 1)).errorMessage, "当前自我培训未完成，请先完成（看视频）");
    EXPECT_TRUE(stage.Wait(service.EnsureSelfLoaded()));
    EXPECT_EQ(cache.SelfPhase(), SelfTrainingPhase::Idle);
}

// With the pushes lost, the client learns of the end only by asking. Two notices in a row must
// lead to one request, and a third, given just before the account changes, to none.
TEST_F(TrainingService, AsksAgainWhenTheCountdownEndsButNotForTheNextAccount) {
    stage.server.LosePushes(true);
    ASSERT_TRUE(stage.Wait(service.SelectVideo(1, 1)));
    stage.Run(1);
    stage.Skip(std::chrono::seconds(cache.GetSelfRemainingSeconds() + 2));
    const int asked = stage.server.Requests(CurrentPath);
    service.NotifySelfExpired();
    service.NotifySelfExpired();
    stage.Run(2);
    EXPECT_EQ(cache.SelfPhase(), SelfTrainingPhase::VideoPending);

    service.NotifySelfExpired();
    stage.Enter(Returning);
    stage.Run(2);
    EXPECT_EQ(stage.server.Requests(CurrentPath), asked + 1);
    EXPECT_EQ(cache.SelfPhase(), SelfTrainingPhase::Unknown);
}

TEST_F(TrainingService, ASettlementGoesOnUntilItIsMadeOrRefused) {
    constexpr const char* Mark = "/game/training/mark-video-watched";
    stage.server.Change(stage.Number(), R"({"trainings":[{"id":7,"type":2,"topicId":1,"videoId":1,"told":true}]})");
    ASSERT_TRUE(stage.Wait(service.EnsureSelfLoaded()));
    // A refusal with a message is final: the call fails and the video stays pending.
    stage.server.Refuse(Mark, "TrainingMessages.NOT_FINISHED");
    EXPECT_FALSE(stage.Wait(service.MarkVideoWatched(7)));
    EXPECT_EQ(cache.SelfPhase(), SelfTrainingPhase::VideoPending);

    stage.server.Refuse(Mark, "", {.status = 503, .times = 100});
    stage.server.Refuse(CurrentPath, "", {.status = 503});  // nor does it say whether the training is open
    // With the server out of reach the caller gets an unknown fate while the service keeps trying.
    // The real outcome comes later through truth, once the troubles are over.
    const auto late = service.MarkVideoWatched(7);
    EXPECT_EQ(stage.Wait(late).fate, Fate::Unknown);
    EXPECT_TRUE(service.IsSettling(7));
    stage.Run(60);
    stage.server.ForgetTroubles();
    EXPECT_TRUE(stage.Wait(late.truth));
    EXPECT_GT(cache.LastSettledResult()->statGains.at("iq"), 0);
    EXPECT_EQ(stage.Toasts(),
              (std::vector<std::string>{"标记视频已看失败，请稍后重试", "标记视频已看失败，1 秒后重试（1/3）",
                                        "标记视频已看失败，1 秒后重试（2/3）", "操作进行中"}));
    EXPECT_FALSE(stage.Wait(service.MarkVideoWatched(0)).IsUnknownOutcome()) << "no training is of this number";
}

// The list of topic 1 is held back for 2 seconds, so topic 2 must be answered first. Both callers
// of topic 1 share one request, which with that of topic 2 makes 2.
TEST_F(TrainingService, EachTopicsCallersHearOfTheirOwnList) {
    stage.server.Delay("/game/training/topics/1/videos", 2s);
    const Answer<bool> first = service.RefreshTopicVideos(1), second = service.RefreshTopicVideos(1);
    EXPECT_TRUE(stage.Wait(service.RefreshTopicVideos(2)));
    EXPECT_FALSE(second.IsReady());
    EXPECT_TRUE(stage.Wait(second) && stage.Wait(first));
    EXPECT_NE(cache.TryGetTopicVideos(1), nullptr);
    EXPECT_EQ(stage.server.Requests("/game/training/topics/{id}/videos"), 2);
}

TEST_F(TrainingService, TheLibraryCountsOnlyTheCatalogsVideosAndReportsAListThatDisagrees) {
    stage.Expect("两接口口径不一致");
    ASSERT_TRUE(stage.Wait(service.EnsureVideoLibraryLoaded()));
    // Video 9999 is not in the catalog, so it adds nothing to the counts and is only named in a
    // warning. Video 1 is now watched according to the library.
    cache.ReplaceVideoLibrary({{1, true}, {9999, true}});
    EXPECT_EQ(cache.TryGetTopicVideoStats(1)->watched, 1);
    EXPECT_EQ(cache.TryGetVideoWatched(9999), std::nullopt);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "首条 videoId=9999"), 1u);

    // The server now marks nothing as watched, so its list for topic 1 contradicts the library
    // over video 1.
    stage.server.Change(stage.Number(), R"({"watchedVideos":[]})");
    EXPECT_TRUE(stage.Wait(service.RefreshTopicVideos(1)));
    EXPECT_EQ(stage.log.Count(Severity::Error, "1(库=1,列表=0)"), 1u);
}

}  // namespace
}  // namespace MainGame
