/*
 * Plays the training screens by taps against a local server that can be told to refuse, delay or
 * cut a request and to lose its pushes, then checks what the player reads, what the server was
 * asked and what the log says. School sets the common start and puts trainings straight into the
 * server's world, so the game has to find them out for itself. Most lesson tests go from a due
 * training through its film to the settlement, which may become known by the answer, by a push or
 * by asking again. Troubles are arranged before the tap they are meant for, and that order decides
 * which way is tested.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Archive/ArchiveTitleResolver.h"
#include "MainGame/Archive/ArchivesDataCache.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/FilmViews.h"
#include "MainGame/Training/TopicTitleFormatter.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "MainGame/Training/Training.road.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/VideoPlayingPanel.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "assets/Catalog.h"
#include "localserver/Directory.h"
#include "localserver/State.h"
#include "ui/widgets/Toggle.h"
#include "video/VideoPlayer.h"

namespace MainGame {
namespace {

using namespace TrainingSteps;

// The two routes are kept apart so that a test can fail the game's own files while streamed
// lessons still come, or the other way round.
constexpr const char *AnyFile = "/files/{file}", *AnyStream = "/files/videos/{file}";
constexpr const char* MarkWatched = "/game/training/mark-video-watched";
constexpr const char *LoadFailed = "视频加载失败，请重试", *Quiz = "TrainChoicePopupWindow";
constexpr int Downline = 1, Own = 2;

// Rich is in the town, and the tables are on his phone.
struct School : GameStage {
    // The count of 6 is set before the login, so the game starts from it. Tests then expect
    // TrainingsDone to be 7 after one lesson of the player's own, and still 6 when the lesson was
    // not settled.
    explicit School(const Tour::Options& options = {}) : GameStage(options) {
        frameSeconds = 0.1;
        server.Change(Rich, R"({"starTrainings":6})");
        LogInAs(Rich);
        TrainingDataService::Current().EnsureVideoLibraryLoaded();
        Run(0.5);
    }

    // Of which the game is not told. Returns the relation.
    int Enrol(int type, int videoId, int secondsLeft, const char* who = "ltc") {
        // Stays 0 for the player's own training, where who is not looked at. For a downline, who
        // must be among the account's relations, because the result of the search is used
        // unchecked.
        int relationId = 0;
        server.Edit(Rich, [&](localserver::World& world, localserver::Player& account) {
            if (type == Downline)
                relationId = std::ranges::find(account.relations, who, &localserver::Relation::friendCode)->id;
            // The end is the server's now plus secondsLeft: 0 makes a training that is due at
            // once, 3725 one that runs for 1 hour, 2 minutes and 5 seconds. The id is counted up
            // first, so two trainings of one test never share one.
            account.trainings.push_back({++world.state.lastId, type, relationId, 2, videoId, "02202", world.Now(),
                                         world.Now() + secondsLeft, true});
        });
        // Only asks, and does not wait. A test that reads FriendSlots has to let the stage run
        // until the answer is there. The player's own training is not refreshed here, a screen
        // that opens has to ask for it.
        TrainingDataService::Current().RefreshFriendSlots();
        return relationId;
    }

    // Leaves the stage with the lesson's window open and its film not yet begun, so a test can
    // still arrange troubles for the film or for the settlement.
    void OpenDueLesson() {
        Enrol(Own, 5, 0);
        Open(PanelType::TrainScenePanel).Tap("State/培训视频").See("VideoPopupWindow/Button Play");
        Run(0.5);
    }

    // Counts from the beginning of the stage, so a number expected later in a test includes what
    // was logged before.
    size_t Said(std::string_view line) const { return log.Count(Severity::Info, line); }

    // Both numbers are totals since the stage began. Each turn to landscape must be matched by a
    // turn back, and each pause of the music by its return. Turns may outnumber pauses, because a
    // film that fails to load turns the phone but never stops the music.
    void ExpectAllGivenBack(size_t turns, size_t pauses) {
        EXPECT_FALSE(Lies(*this));
        EXPECT_EQ(Said("切横屏"), turns);
        EXPECT_EQ(Said("恢复屏幕方向"), turns);
        EXPECT_EQ(Said("背景音乐已暂停"), pauses);
        EXPECT_EQ(Said("背景音乐已恢复"), pauses);
    }
};

// ---- Rules

TEST(TopicTitleFormatter, BreaksOnlyTitlesWithCjkAndShrinksLongOnes) {
    // Four characters are split two and two, while six also get their first line at size 42. A
    // space or a line break already in the title decides where it is split, as in the sixth case.
    // Size tags that came with the title are dropped before it is laid out, whatever their case,
    // so a title of nothing but a tag and blanks ends up empty.
    const std::pair<const char*, const char*> cases[] = {
        {"产品", "产品"},
        {"Talking to People", "Talking to People"},
        {"产品知识", "产品\n知识"},
        {"坚持以及习惯", "<size=42>坚持以及</size>\n习惯"},
        {"AI 入门", "AI 入\n门"},
        {"用AI工具 做事", "<size=42>用AI工具</size>\n做事"},
        {"<SIZE=9>坚持以及</size>\r\n习惯", "<size=42>坚持以及</size>\n习惯"},
        {" <size=1>\n", ""}};
    for (const auto& [title, laidOut] : cases) EXPECT_EQ(TopicTitleFormatter::Format(title), laidOut) << title;
}

TEST(Films, AreFittedTimedAndFound) {
    // The margin and the fraction are taken off on both sides. For 2400 by 1080 the height is 1080
    // - 2 * 42 - 2 * 0.0446 * 1080 = 899.66, and 16:9 makes the width 1599.40. Upright, the width
    // is the limit: 1080 - 2 * 39 - 96.34 = 905.66. An area of 80 by 80 has nothing left after the
    // margins, and the size must be 0 rather than negative.
    for (const auto& [area, picture] : {std::pair<glm::vec2, glm::vec2>{{2400, 1080}, {1599.40f, 899.66f}},
                                        {{1080, 1920}, {905.66f, 509.44f}},
                                        {{80, 80}, {0, 0}}})
        EXPECT_LT(glm::length(FullscreenFilm::PictureSize(16.0f / 9, area, {39, 42}, 0.0446f) - picture), 0.02f);
    // Parts of a second are cut off, not rounded, and minutes run on past 60: 6005 seconds are 100
    // minutes and 5 seconds. A negative time or NAN, as a player may give before it knows its
    // film, reads as zero.
    for (const auto& [seconds, text] : {std::pair(75.9, "01:15"), {6005, "100:05"}, {-1, "00:00"}, {NAN, "00:00"}})
        EXPECT_EQ(FilmPlayback::FormatTime(seconds), text);
    // The slashes where host and path meet become a single one, and the host keeps its own path,
    // here /api. A full address is passed on as it is. A bare path without a host gives an empty
    // address.
    EXPECT_EQ(VideoPlayingPanel::ResolveVideoUrl("//a/b.mp4", "http://host/api//"), "http://host/api/a/b.mp4");
    EXPECT_EQ(VideoPlayingPanel::ResolveVideoUrl("https://far/b.mp4", "http://host"), "https://far/b.mp4");
    EXPECT_EQ(VideoPlayingPanel::ResolveVideoUrl("/etc/b.mp4", ""), "") << "never a file of the phone";
}

TEST(ArchiveTitles, AgreeWithTheCatalogInEveryLanguageAndFallBackInOrder) {
    School stage;
    stage.Open(PanelType::ArchivesPanel);
    ArchiveTitleResolver& titles = ArchiveTitleResolver::Current();
    const TrainVideoCatalogService& catalog = TrainVideoCatalogService::Current();
    // The resolver and the catalog have to follow a change of language while the game runs, so
    // each language gets half a second to arrive before the titles are compared. The fallbacks
    // passed in are empty, which leaves the resolver nothing but its own titles to agree with.
    for (const char* language : {"zh-CN", "zh-HK", "en-US"}) {
        ServiceContainer::Find<ILocalizationModule>()->SetLanguage(language);
        stage.Run(0.5);
        for (const TrainCatalogTopic& topic : catalog.Topics()) {
            EXPECT_EQ(titles.ResolveTopicTitle(topic.topicId, {}), catalog.GetTopicTitle(topic.topicId));
            for (const TrainCatalogVideo& video : catalog.GetVideos(topic.topicId))
                EXPECT_EQ(titles.ResolveVideoTitle(video.videoId, {}), catalog.GetVideoTitle(video.videoId));
        }
    }

    stage.Expect("[ArchiveTitleResolver]");
    // The language is still en-US from the loop above. Topic 1 comes twice and its second entry
    // has an empty English title, so neither "old" nor the empty text may be shown, but the
    // Chinese one. Topic 2 has neither English nor Chinese, and Japanese goes before German.
    const std::string map = R"({"topics":[{"topicId":1,"titleI18n":{"en":"old"}},
        {"topicId":1,"titleI18n":{"en":"","zh":"一"}}, {"topicId":2,"titleI18n":{"ja":"に","de":"zwei"}}]})",
                      broken = "{";
    titles.EnsureMap("small", &map);
    // A map that cannot be parsed must leave the titles of the map before it in place, which the
    // next two expectations rely on.
    titles.EnsureMap("broken", &broken);
    EXPECT_EQ(titles.ResolveTopicTitle(1, {}), "一");
    EXPECT_EQ(titles.ResolveTopicTitle(2, {}), "に");
    // Asked twice on purpose: the title passed in is used both times, but the missing topic is
    // logged as an error only once, or a list that is redrawn would flood the log.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(titles.ResolveTopicTitle(3, {{"en", "three"}}), "three");
    EXPECT_EQ(stage.log.Count(Severity::Error, "没有 topicId=3"), 1u);
    EXPECT_EQ(titles.TryGetTopicTitle(3), std::nullopt);
    titles.ResetStatics();
    EXPECT_EQ(titles.TryGetTopicTitle(1), std::nullopt);
}

// ---- Films in trouble

TEST(LessonWindow, AMissingDamagedOrStallingFilmLeavesAWayOutAndAWayOn) {
    School stage;
    stage.Expect("加载失败").Expect("lessons-talking");
    stage.OpenDueLesson();
    // One trouble for each way a film can fail: it is not there, what comes is no film, or it
    // comes too late. The high counts outlast whatever is asked again within one attempt, so
    // ForgetTroubles has to end them before the next round.
    const std::function<void()> troubles[] = {[&] { stage.server.Refuse(AnyFile, "", {.status = 404, .times = 9}); },
                                              [&] { stage.server.Refuse(AnyFile, "", {.times = 9}); },
                                              [&] { stage.server.Delay(AnyFile, 20s, 99); }};
    for (const auto& arrange : troubles) {
        arrange();
        stage.Tap("VideoPopupWindow/Button Play").SeeToast(LoadFailed);
        EXPECT_TRUE(stage.Has("FullWindow/still")) << "the frame is empty";
        stage.Tap("VideoPopupWindow/Button Back");
        stage.server.ForgetTroubles();
        // A due lesson has no close button at first. A film that failed brings it, so that the
        // player is not shut in with a lesson he cannot watch.
        EXPECT_TRUE(stage.Has("VideoPopupWindow/btn_close"));
    }
    // The music is paused only when a film really runs. The count is therefore still 1 here,
    // although three attempts went before.
    stage.Tap("VideoPopupWindow/Button Play").Await("the film", [&] { return stage.Said("背景音乐已暂停") == 1; });
    stage.Run(2);
    stage["VideoPopupWindow"].As<VideoPlayer>().Pause();  // as when its bytes run dry
    stage.SeeToast(LoadFailed).Tap("VideoPopupWindow/Button Back").Tap("VideoPopupWindow/btn_close");
    stage.Gone("VideoPopupWindow");
    // Three failed attempts and the one that stalled make four turns, and only the last of them
    // had paused the music. None of them may settle the training, so the count stays at 6.
    stage.ExpectAllGivenBack(4, 1);
    EXPECT_EQ(TrainingsDone(stage), 6);

    // The same lesson must still be on offer after all these failures, and watching it to the end
    // has to settle it with a single request.
    stage.Tap("State/培训视频");
    WatchLesson(stage);
    stage.ExpectAllGivenBack(5, 2);
    EXPECT_EQ(stage.server.Requests(MarkWatched), 1);
    EXPECT_EQ(stage.Said("培训已结算（无未完成记录），弹增益窗"), 1u) << "push and answer tell of one lesson";
}

TEST(LessonWindow, CanBeClosedOnlyWithoutAVideoAndGoesWithTheAnswerOrALogout) {
    School stage;
    // Opened without a parameter the window has no film, so it cannot be played but can be closed.
    stage.Open(PanelType::VideoPopupWindow);
    EXPECT_FALSE(stage["VideoPopupWindow/Button Play"].Interactable());
    stage.Tap("VideoPopupWindow/btn_close").Gone("VideoPopupWindow");

    stage.OpenDueLesson();
    EXPECT_FALSE(stage.Has("VideoPopupWindow/btn_close"));
    // The answer takes 12 seconds and the pushes are lost, so only the answer can end the window.
    // After 10 of them the waiting sign must still stand there, without a way to close.
    stage.server.Delay(MarkWatched, 12s);
    stage.server.LosePushes(true);
    stage.Tap("VideoPopupWindow/Button Play").Tap("VideoPopupWindow/Button Back").Run(10);
    EXPECT_EQ(stage["VideoPopupWindow/settling"].node.Area().Size().y, WaitingSign::PageSize);
    EXPECT_FALSE(stage.Has("VideoPopupWindow/btn_close"));
    stage.Gone("VideoPopupWindow").See("开始培训");
    stage.ExpectAllGivenBack(1, 1);

    // A browsed lesson belongs to no training. The logout comes while it plays, and screen and
    // music must be given back then, too.
    stage.Open(PanelType::VideoPopupWindow, TrainingVideoParam{.BrowseVideoId = 5});
    stage.Tap("VideoPopupWindow/Button Play").Run(2);
    stage.Open(PanelType::SettingPanel).TapNow("logout").See("LoginPanel/phone");
    stage.ExpectAllGivenBack(2, 2);
}

TEST(LessonWindow, WaitsForItsTableOnlySoLongAndPlaysOnceItHasCome) {
    // A plain GameStage, because School would load the video library and give the tables time to
    // arrive. The assertion makes sure that the config really is missing, else the test would
    // prove nothing.
    GameStage stage;
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich);
    ASSERT_FALSE(TrainVideoConfigService::Current().IsLoaded());
    stage.server.Refuse(AnyFile, "", {.status = 404, .times = 99});
    stage.Open(PanelType::VideoPopupWindow, TrainingVideoParam{.BrowseVideoId = 5});
    stage.Tap("VideoPopupWindow/Button Play").SeeToast(LoadFailed).Tap("VideoPopupWindow/Button Back");
    stage.server.ForgetTroubles();
    // The same window is used again without being reopened, so the wait that failed must not be
    // remembered as final.
    stage.Tap("VideoPopupWindow/Button Play").Await("the film", [&] {
        return stage["VideoPopupWindow"].As<VideoPlayer>().Time() > 1;
    });
}

// The picture cannot be read by the test, so the address that the log names shows which language's
// film was chosen.
TEST(LessonWindow, PlaysAFilmInThePlayersOwnLanguage) {
    for (const auto& [language, film] : {std::pair{"zh-HK", "繁體"}, {"en-US", "English"}}) {
        School stage({.language = language});
        stage.OpenDueLesson();
        stage.Tap("VideoPopupWindow/Button Play").Await("the film", [&] {
            return stage["VideoPopupWindow"].As<VideoPlayer>().Time() > 1;
        });
        EXPECT_EQ(stage.Said(fmt::format("address={} 沟通技巧 学会倾听", film)), 1u);
    }
}

// The line is bad when the film ends: its window goes, and the player is told the gains whenever they come.
TEST(LessonWindow, IsNotHeldByASettlementThatTakesLong) {
    School stage;
    stage.OpenDueLesson();
    // A 503 is worth another try, and the first toast names the wait of one second and the three
    // retries of TrainingDataService. The window has to go while the settlement is still under
    // way.
    stage.server.Refuse(MarkWatched, "", {.status = 503, .times = 100});
    stage.Tap("VideoPopupWindow/Button Play").SeeToast("1 秒后重试（1/3）", 30).Gone("VideoPopupWindow", 20);
    const int asked = stage.server.Requests(MarkWatched);
    stage.Tap("State/培训视频").SeeToast("操作进行中");
    EXPECT_FALSE(stage.Has("VideoPopupWindow"));
    stage.server.LosePushes(true);
    // The tap asked for nothing to be settled again. One more request is allowed, as the
    // settlement that is already running may have made it meanwhile.
    EXPECT_LE(stage.server.Requests(MarkWatched), asked + 1);
    // With the pushes lost, the gains can only come from the answer to the settlement that went on
    // after its window had closed.
    stage.server.ForgetTroubles();
    stage.See("TrainFinishTipWindow", 20);
    stage.ExpectAllGivenBack(1, 1);
    EXPECT_EQ(TrainingsDone(stage), 7);
}

// The server has counted it, and its answer with the gains is lost: then the push finds no line to confirm it, either.
// It has the gains, too.
TEST(LessonWindow, TellsInTheEndThatALessonInDoubtHasCounted) {
    School stage;
    stage.OpenDueLesson();
    // Cut lets the server do its work and loses only the answer. With the training's state refused
    // as well, the game can neither take the lesson as counted nor as open, and has to keep
    // asking.
    stage.server.Cut(MarkWatched);
    stage.server.Refuse("/game/training/current", "", {.status = 503, .times = 100});
    stage.Tap("VideoPopupWindow/Button Play").SeeToast("操作进行中", 60);
    stage.server.ForgetTroubles();
    stage.See("TrainFinishTipWindow", 40);
    // The game may learn that the lesson counted before it knows the gains. Zeros must not be
    // shown in their place.
    EXPECT_EQ(stage.Said("IQ+0, EQ+0, AQ+0"), 0u);
    EXPECT_EQ(TrainingsDone(stage), 7);
}

// Nor can the push be confirmed then. If answer and push are lost, he reads at least that it counted.
TEST(LessonWindow, TellsOfItsEndThoughTheServerCannotBeAskedForAWhile) {
    for (const bool isAnswered : {true, false}) {
        SCOPED_TRACE(isAnswered);
        School stage;
        stage.OpenDueLesson();
        // In the first round the answer and the push both arrive and bring the gains. In the
        // second both are lost, and only asking for the player's training can tell that it is
        // over.
        stage.server.LosePushes(!isAnswered);
        if (!isAnswered) stage.server.Cut(MarkWatched);
        stage.server.Refuse("/game/training/current", "", {.status = 503, .times = 3});
        stage.Tap("VideoPopupWindow/Button Play").Run(40);
        EXPECT_EQ(stage.Has("TrainFinishTipWindow"), isAnswered);
        // A count is compared with a bool, so the second round asks for exactly one toast, and the
        // first for none, because the window with the gains has told it already.
        EXPECT_EQ(std::ranges::count(stage.Toasts(), "培训完成"), !isAnswered);
    }
}

TEST(LessonWindow, TellsOfAMembersLessonInDoubtOnlyWhatIsTrueAndNew) {
    constexpr const char* MarkMember = "/game/friend/training/mark-video-watched";
    const struct {
        const char* what;
        bool isPushLost, leavesTheTeam, isTold;
    } cases[] = {{"the answer and the push are lost", true, false, true},
                 {"the push has told the gains", false, false, false},
                 {"the lesson has left with its member, uncounted", true, true, false}};
    // The three cases differ in what is already known when the server can be asked again: nothing,
    // the gains, or that the training is gone without having counted. Only the first may end with
    // the toast.
    for (const auto& [what, isPushLost, leavesTheTeam, isTold] : cases) {
        SCOPED_TRACE(what);
        School stage;
        const int relationId = stage.Enrol(Downline, 5, 0);
        const TrainingDataCache& cache = TrainingDataCache::Current();
        stage.Await("the lesson", [&] { return !cache.FriendSlots().empty(); });
        stage.server.LosePushes(isPushLost);
        stage.server.Refuse("/game/friend/training/active", "", {.status = 503, .times = 1000});
        // A refused request is never counted by the server, while a cut one is. That separates a
        // lesson that vanished with its member from one that was completed.
        if (leavesTheTeam)
            stage.server.Refuse(MarkMember, "", {.status = 503, .times = 1000});
        else
            stage.server.Cut(MarkMember);
        // Published directly, so no film has to be played. Topic and video stay 0 because the
        // training was enrolled with its lesson.
        SignalBus::Publish(FriendTrainingVideoWatchedSignal{cache.FriendSlots().front().trainingId, relationId});
        stage.SeeToast("操作进行中", 60);
        EXPECT_EQ(stage.Has("TrainFinishTipWindow"), !isPushLost);
        if (leavesTheTeam)
            stage.server.Edit(Rich, [&](localserver::World&, localserver::Player& account) {
                account.trainings.clear();
                std::ranges::find(account.relations, relationId, &localserver::Relation::id)->status = 1;
            });
        stage.server.ForgetTroubles();
        // Waits for the log and not for a toast, since two of the cases must show none. The five
        // seconds after it give a wrong toast time to appear.
        stage.Await("it is known", [&] { return stage.Said("答复丢失的命令已有结论") > 0; }, 60);
        stage.Run(5);
        EXPECT_EQ(std::ranges::count(stage.Toasts(), "培训完成"), isTold);
    }
}

// The push is there first, and cannot be confirmed; then the answer tells the gains.
TEST(LessonWindow, ShowsTheGainsOfTheAnswerWhenThePushWasInVain) {
    School stage;
    stage.OpenDueLesson();
    stage.server.Delay(MarkWatched, 6s);
    stage.server.Refuse("/game/training/current", "", {.status = 503, .times = 100});
    stage.Tap("VideoPopupWindow/Button Play");
    // The order matters: the push must have failed its confirmation before the troubles end, but
    // the delayed answer must still be on its way. Otherwise the window could come from the push,
    // and the test would pass for the wrong reason.
    stage.Await("the push", [&] { return stage.log.Count(Severity::Info, "完成推送确认非已结算态") > 0; }, 60);
    stage.server.ForgetTroubles();
    stage.See("TrainFinishTipWindow", 20);
}

TEST(LessonWindow, EachFilmIsSettledAndOnlyItsOwnWindowIsClosed) {
    School stage;
    stage.server.LosePushes(true);
    stage.OpenDueLesson();
    const TrainingDataCache& cache = TrainingDataCache::Current();
    const int32_t first = cache.SelfCurrent()->trainingId, relationId = stage.Enrol(Downline, 5, 0);
    stage.server.Delay(MarkWatched, 4s);
    stage.Tap("VideoPopupWindow/Button Play").See("VideoPopupWindow/Button Back");
    // Button Back appears when the film has ended, and by then the settlement runs. It belongs to
    // the service and not to the window, so it must outlive the closing.
    Panels::Close(PanelType::VideoPopupWindow);  // as when the scene changes
    stage.Gone("VideoPopupWindow");
    EXPECT_TRUE(TrainingDataService::Current().IsSettling(first));

    const int32_t second = cache.FriendSlots().front().trainingId;
    // A second window now stands for another training while the first is still being settled. The
    // answer for the first must leave it open, its own has to close it.
    stage.Open(PanelType::VideoPopupWindow,
               TrainingVideoParam{.BrowseVideoId = 5, .FriendTrainingId = second, .RelationId = relationId});
    SignalBus::Publish(FriendTrainingVideoWatchedSignal{second, relationId});
    stage.Await("both settled", [&] { return !cache.SelfCurrent() && cache.FriendSlots().empty(); }, 5);
    stage.Gone("VideoPopupWindow");
    // Two trainings were settled, but the count rises only from 6 to 7: the downline's does not
    // count for the player.
    EXPECT_EQ(TrainingsDone(stage), 7);
}

TEST(LessonWindow, DoesNotOpenOverAPopUpThatCameWhileTheServerAnswered) {
    School stage;
    stage.Enrol(Own, 5, 0);
    stage.Open(PanelType::TrainScenePanel).See("State/培训视频");
    stage.Run(1);
    // Everything the server says takes 2 seconds, so the pop-up is queued while the tap still
    // waits. After 3 seconds the answer is there, and the lesson has to be held back until the
    // pop-up is closed, not dropped.
    stage.server.Delay("*", 2s);
    stage.Tap("State/培训视频");
    LoadQueued(PanelType::CommonBlockTipsPanel, "news");
    stage.Run(3);
    EXPECT_FALSE(stage.Has("VideoPopupWindow"));
    stage.Tap("CommonBlockTipsPanel/btn_back").See("VideoPopupWindow/Button Play");
}

TEST(LessonWindow, StaysWhenTheFilmBeforeIsSettled) {
    School stage;
    stage.server.LosePushes(true);
    stage.OpenDueLesson();
    // One more than the open training's id stands for a film before it. The server refuses that
    // id, and the window of the lesson now open must not take the failure for its own.
    SignalBus::Publish(TrainingVideoWatchedSignal{TrainingDataCache::Current().SelfCurrent()->trainingId + 1});
    stage.SeeToast("标记视频已看失败，请稍后重试").Run(1);
    EXPECT_TRUE(stage.Has("VideoPopupWindow"));
}

TEST(LessonWindow, OneThatWasSettledElsewhereIsRefusedOnceAndCloses) {
    School stage;
    stage.OpenDueLesson();
    // The training disappears on the server without a word to the game. Unlike a 503, this refusal
    // is final, so there is one request, one toast and no retry, and the cache ends up idle.
    stage.server.Change(Rich, R"({"trainings":[]})");
    const size_t read = stage.Toasts().size();
    stage.Tap("VideoPopupWindow/Button Play").SeeToast("标记视频已看失败，请稍后重试", 60).Gone("VideoPopupWindow");
    stage.Run(5);
    EXPECT_EQ(stage.Toasts().size(), read + 1);
    EXPECT_EQ(stage.server.Requests(MarkWatched), 1);
    EXPECT_EQ(TrainingDataCache::Current().SelfPhase(), SelfTrainingPhase::Idle);
}

TEST(LessonWindow, ATapThatTheServerCannotAnswerSaysSo) {
    School stage;
    stage.Enrol(Own, 5, 0);
    stage.Open(PanelType::TrainScenePanel);
    // Refused a single time: the second tap gets through without ForgetTroubles and opens the
    // lesson.
    stage.server.Refuse("/game/training/current", "", {.status = 503});
    stage.Tap("State/培训视频").SeeToast("获取培训状态失败，请稍后重试");
    stage.Tap("State/培训视频").See("VideoPopupWindow");
}

TEST(LessonWindow, ALoginThatLapsesMeanwhileIsAskedForAndLeavesTheFilmOffered) {
    School stage;
    stage.OpenDueLesson();
    // The refresh of the login is refused together with the settlement, or the game could renew it
    // quietly and never send the player to the login.
    for (const char* path : {MarkWatched, "/game/refresh"})
        stage.server.Refuse(path, "", {.status = 401, .times = 100});
    stage.Tap("VideoPopupWindow/Button Play").See("登录已失效", 30);
    stage.Tap("SelectionsWindow/返回登录").See("LoginPanel/phone");
    stage.server.ForgetTroubles();
    stage.LogInAs(Rich);
    // The server never counted the lesson, so after the new login it has to be offered again and
    // can be completed as usual.
    stage.Open(PanelType::TrainScenePanel).Tap("State/培训视频");
    WatchLesson(stage);
    EXPECT_EQ(TrainingsDone(stage), 7);
}

TEST(StreamedFilm, ResumesPlaysToItsEndAndKeepsItsSignatureOutOfTheLog) {
    School stage;
    // The key stands for the signature of an address. The last line of the test looks for it in
    // what was logged as information and as warnings.
    const TrainingVideoParam film{.Url = localserver::Directory::FilmAddress("沟通技巧 学会倾听") + "?key=secret",
                                  .StartSeconds = 12};
    stage.Open(VideoPlayingPanel::RegistryKey, film).Await("the film", [&] { return stage.Said("续播：跳到 12.00"); });
    // The phone's back gesture is refused as long as the film runs. Button Back takes over after
    // the end, and the watching is announced once.
    stage.Back().SeeToast("请看完视频").Tap("VideoPlayingPanel/Button Back").Gone("VideoPlayingPanel");
    EXPECT_EQ(stage.Said("发布活动观看信号"), 1u);
    EXPECT_EQ(stage.Said("URL探测诊断: HTTP 206"), 1u);

    stage.server.Refuse(AnyStream, "", {.times = 9});  // no film, and more than the one byte
    // The film that just played is now refused, the second address leads to no film, and the third
    // parameter has none at all. Each must leave the player a toast and a way out. With the first
    // showing that makes four turns, but still only one pause of the music.
    for (const TrainingVideoParam& bad : {film, TrainingVideoParam{.Url = "/files/videos/none.mp4?key=secret"}, {}})
        stage.Open(VideoPlayingPanel::RegistryKey, bad)
            .SeeToast(LoadFailed)
            .Tap("VideoPlayingPanel/Button Back")
            .Gone("VideoPlayingPanel");
    stage.ExpectAllGivenBack(4, 1);
    EXPECT_EQ(stage.Said("secret") + stage.log.Count(Severity::Warning, "secret"), 0u);
}

TEST(Archive, IsSilentAboutAFilmThatWasLeftAndHoldsNothingAfterTen) {
    School stage;
    // What the catalog holds open and what it is still loading, taken together. Equal values
    // before and after mean that the panel has let go of everything.
    const auto loaded = [&] {
        const Catalog& catalog = stage.App().Service<Catalog>();
        return std::pair(catalog.OpenBundles(), catalog.Loads());
    };
    const auto before = loaded();
    stage.Tap("archives").Tap("ArchivesClassItem_1").Run(0.5);
    // The player leaves while the file is still delayed, and it fails only afterwards. In the 20
    // seconds that follow no toast may come for a film he no longer waits for.
    stage.server.Delay(AnyFile, 2s);
    stage.server.Refuse(AnyFile, "", {.status = 404});
    stage.Expect("lessons-products").Tap("ArchivesVideoItem_1").Run(0.5);
    stage.Tap("VideoPlay/Button Back").Run(20);
    EXPECT_EQ(stage.Toasts(), std::vector<std::string>());

    for (int video = 1; video <= 10; ++video) {
        // Every third film the class changes. For video 1, 4, 7 and 10 the whole-number division
        // gives class 1, 2, 3 and 4.
        if (video % 3 == 1) {
            stage.Tap("VideoSelect/Button Back").Run(0.5);
            stage.Tap(fmt::format("ArchivesClassItem_{}", video / 3 + 1)).Run(0.5);
        }
        stage.Tap(fmt::format("ArchivesVideoItem_{}", video)).Run(0.5);
        stage.Tap("Button PauseOrPlay").Run(0.5);
        stage.Tap("VideoPlay/Button Back").Run(0.5);
    }
    // Ten films make ten turns: the one left before it had loaded adds none. None was watched to
    // its end, so none is announced for the activity.
    stage.ExpectAllGivenBack(10, 10);
    EXPECT_EQ(stage.Said("发布活动观看信号"), 0u);
    EXPECT_EQ(stage.App().Service<Catalog>().OpenBundles().size(), before.first.size() + 1) << "only the covers";
    stage.Tap("VideoSelect/Button Back").Run(0.5);
    stage.Tap("ClassSelect/Button Back").Gone("ArchivesPanel").Run(0.5);
    EXPECT_EQ(loaded(), before);
}

TEST(Archive, SaysWhenItsListDoesNotComeAndTriesAgain) {
    School stage;
    // A list that is already in the cache would be shown without asking the server, and the retry
    // button would never appear.
    ArchivesDataCache::Current().Clear();
    stage.server.Refuse("/game/training/videos", "", {.status = 503, .times = 9});
    stage.Tap("archives").See("ArchivesPanel/retry");
    stage.server.ForgetTroubles();
    stage.Tap("ArchivesPanel/retry").See("ArchivesClassItem_4");
    EXPECT_FALSE(stage.Has("ArchivesPanel/retry"));
}

TEST(LessonWindow, KeepsPopUpsWaitingUntilThePhoneStandsAndLetsADeveloperSkip) {
    School stage({.debug = true});
    stage.OpenDueLesson();
    stage.Tap("VideoPopupWindow/Button Play").Run(1);
    // Queued while the phone lies on its side for the film. The window may open only when the
    // phone stands again, which the skip of the film brings about.
    LoadQueued(PanelType::SelectionsWindow, SelectionsWindowContext{.Title = "离线收益"});
    stage.Run(1);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
    // The developer's skip counts as watching to the end: the training is settled, and the count
    // goes to 7.
    stage.Tap("Button Editor").See("SelectionsWindow", 5);
    stage.ExpectAllGivenBack(1, 1);
    EXPECT_EQ(TrainingsDone(stage), 7);
}

TEST(LessonWindow, ANewFriendComesOnceThePhoneStandsAlsoAfterAFilmThatFailed) {
    School stage;
    stage.Expect("加载失败");
    stage.OpenDueLesson();
    stage.server.Refuse(AnyFile, "", {.status = 404, .times = 9});
    stage.Tap("VideoPopupWindow/Button Play").SeeToast(LoadFailed);
    // The failed film still keeps the phone on its side, so the new friend has to wait for Button
    // Back just as during a film that plays.
    FriendStoryPlayer::Current().Reveal({"lx"});
    stage.Run(2);
    EXPECT_FALSE(Panels::IsPresent(PanelType::GetClientWindow)) << "its button would lie below the edge";
    stage.Tap("VideoPopupWindow/Button Back").Tap("GetClientWindow/btn_close").Gone("GetClientWindow");
}

TEST(LessonWindow, PlaysInItsWindowForADeveloperWhoCanPauseIt) {
    School stage({.debug = true});
    stage.OpenDueLesson();
    const auto& film = stage["VideoPopupWindow"].As<FilmPlayback>();
    // Pausing before the film has begun must do nothing. Button Editor then plays it within the
    // window, so the phone does not turn.
    stage.Tap("Button Pause").Run(1);
    EXPECT_EQ(film.State(), FilmState::Idle);
    stage.Tap("Button Editor").Await("the film", [&] { return film.State() == FilmState::Playing; });
    // The five seconds show that the pause holds: the film neither runs to its end nor settles the
    // training. Only the second tap lets it finish.
    stage.Tap("Button Pause").Run(5);
    EXPECT_FALSE(stage.Has("TrainFinishTipWindow") || Lies(stage));
    stage.Tap("Button Pause").See("TrainFinishTipWindow");
}

// ---- Trainings

TEST(OwnTraining, CountsOnThroughTheBackgroundAndOffersOnlyTheTopicsOfItsStar) {
    School stage;
    // 3725 seconds are 01:02:05, so the text looked for comes up two seconds later. After 100
    // seconds in the background about 3623 are left, which is 01:00:23, and the prefix allows for
    // a few seconds either way. The server is refused then, so the countdown has to know the time
    // by itself.
    stage.Enrol(Own, 5, 3725);
    stage.Open(PanelType::TrainScenePanel).See("01:02:03");
    stage.server.Refuse("/game/training/current", "", {.status = 503});
    stage.Suspend(100s);
    EXPECT_TRUE(stage["countdown"].Text().starts_with("01:00:2"));
    // The training ends in the background. The button offers the film on return, but the window
    // must not open of its own accord.
    stage.Suspend(2h);
    stage.See("State/培训视频");
    EXPECT_FALSE(stage.Has("VideoPopupWindow"));

    stage.server.Change(Rich, R"({"starLevel":5})");
    TrainingDataService::Current().RefreshTrainingProgress();
    stage.Run(0.3);
    stage.Open(PanelType::TrainSelectWindow).See("ClassItem_Topic3");
    EXPECT_FALSE(stage.Has("ClassItem_Topic2"));
}

TEST(OwnTraining, ATapOnItsStateShowsThatTheServerIsAsked) {
    // 0 is a training whose film is due, 3000 one that still runs. Both taps ask the server first,
    // and the button is locked meanwhile so that a second tap cannot ask again.
    for (const int secondsLeft : {0, 3000}) {
        School stage;
        stage.Enrol(Own, 5, secondsLeft);
        stage.Open(PanelType::TrainScenePanel).See(secondsLeft ? "State/培训中" : "State/培训视频");
        stage.Run(1);
        stage.server.Delay("/game/training/current", 3s);
        stage.Tap("TrainScenePanel/State");
        EXPECT_FALSE(stage["TrainScenePanel/State"].Interactable());
        stage.Run(1);
        EXPECT_TRUE(stage["State/waiting"].Visible());
        stage.Gone("State/waiting");
        // Once the server has answered, the running training gives the button back, while the due
        // one may have opened its window instead.
        EXPECT_TRUE(stage["TrainScenePanel/State"].Interactable() || stage.Has("VideoPopupWindow"));
    }
}

TEST(OwnTraining, TopicsThatComeLateFillTheOpenList) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich);
    // The first request for the topics fails and the next succeeds. Nothing is tapped, so the open
    // list has to fill by itself.
    stage.server.Refuse("/game/training/videos", "", {.status = 503});
    stage.Open(PanelType::TrainSelectWindow).See("TrainSelectWindow/重试");
    stage.See("ClassItem_Topic2");
}

TEST(OwnTraining, TheChoiceOfALessonDoesNotOpenOverAPopUpThatCameMeanwhile) {
    School stage;
    stage.server.LosePushes(true);
    stage.Enrol(Own, 5, 3000);
    stage.Open(PanelType::TrainScenePanel).See("State/培训中");
    stage.Run(1);
    // The pushes are lost, so the game still shows a running training that the server no longer
    // has. The tap finds that out, and the choice of a new lesson has to wait behind the pop-up.
    stage.server.Edit(Rich, [](auto&, auto& account) { account.trainings.clear(); });
    stage.server.Delay("*", 2s);
    stage.Tap("State/培训中");
    LoadQueued(PanelType::CommonBlockTipsPanel, "news");
    stage.Run(3);
    EXPECT_FALSE(Panels::IsPresent(PanelType::TrainSelectWindow));
    stage.Tap("CommonBlockTipsPanel/btn_back").See("TrainSelectWindow");
}

TEST(DownlineTraining, ADoubleTapAndALostAnswerCostOneBook) {
    School stage;
    const int relationId = stage.Enrol(Downline, 5, 600);
    // Enrol is used only for the relation's id. Its training is taken away again, so that the
    // downline is free to be trained.
    stage.server.Edit(Rich, [](auto&, auto& account) { account.trainings.clear(); });
    const int64_t books = stage.Owned("02202");
    stage.Open(PanelType::TrainSelectWindow, PanelRelationParam{relationId});
    for (const double frame : {0.1, 0.3}) {  // on long ones the second tap is heard of late
        stage.frameSeconds = frame;
        stage.Tap("ClassItem_Topic2").Tap("TrainVideoSelectItem_4").Run(1);
        EXPECT_EQ(stage.server.Requests("/game/friend/train"), 0) << "the topic was tapped twice";
        stage.Tap("Video Window/Button Close");
    }
    stage.frameSeconds = 0.1;
    stage.Tap("ClassItem_Topic2").Run(1);
    // The server takes the order and the book, but its answer is lost. The game must find out that
    // the training has begun without ordering a second one, and the tap on another lesson in the
    // meantime must not count either.
    stage.server.Delay("/game/friend/train", 1s);
    stage.server.Cut("/game/friend/train");
    stage.Tap("TrainVideoSelectItem_4").TapNow("TrainVideoSelectItem_5").SeeToast("培训开始").Gone("TrainSelectWindow");
    EXPECT_EQ(stage.server.Requests("/game/friend/train"), 1);
    EXPECT_EQ(stage.Owned("02202"), books - 1);
}

TEST(DownlineTraining, ADeskAsksAgainWhileTheServerIsBehindAndAnOldTrainingChoosesItsLesson) {
    School stage;
    stage.server.LosePushes(true);
    // Video 0 makes a training without a lesson, due after 3 seconds. With the pushes lost and the
    // next two requests refused, the desk becomes usable only if the game keeps asking.
    stage.Enrol(Downline, 0, 3);
    stage.Open(PanelType::TrainDownlineScenePanel).See("desks/雷天成");
    stage.server.Refuse("/game/friend/training/active", "", {.status = 503, .times = 2});
    stage.Await("the desk", [&] { return Seen(*stage["desks"].node.Children()[0]).Interactable(); });
    stage.Tap("desks/看视频").Tap("ClassItem_Topic2").Run(0.5);
    stage.Tap("TrainVideoSelectItem_6").Gone("TrainSelectWindow");
    // The training exists already, so choosing its lesson must not order a new one. The choice is
    // sent when the film has been watched, and the server then has video 6 as the last one seen.
    EXPECT_EQ(stage.server.Requests("/game/friend/train"), 0);
    stage.server.LosePushes(false);
    WatchLesson(stage);
    EXPECT_EQ(stage.Account()["watchedVideos"].AsList()->back(), Json(6));
}

TEST(DownlineTraining, TheCoachTellsOfHisFirstOneOnlyOnceTheGainsAreClosed) {
    School stage;
    stage.server.Edit(Rich, [](auto&, localserver::Player& account) {
        // The story counts as not yet told once its chain is removed, and the restart makes the
        // game begin from that state.
        std::erase_if(account.chains, [](const auto& chain) { return chain.id == "vad首次培训完成"; });
    });
    stage.Enrol(Downline, 5, 0, "zsf");
    stage.Restart();
    stage.Arrive().Open(PanelType::TrainDownlineScenePanel).Tap("desks/看视频");
    WatchLesson(stage);
    // Three seconds for the story to come too early, on top of the window with the gains. It has
    // to wait until that is closed, and is then played once.
    stage.Run(3);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    stage.Tap("TrainFinishTipWindow/btn_close").ReadStory();
    EXPECT_EQ(stage.Said("Play storyId=vad首次培训完成"), 1u);
}

TEST(StarQuiz, IsHandedInOnceHoweverLongItIsMarked) {
    School stage;
    stage.Open(Quiz);
    AnswerStarQuiz(stage, "ftftt");
    // Every request is refused, not only the submission, so the game cannot learn the result
    // another way. The button must stay locked as long as the quiz is in doubt, or it could be
    // handed in twice.
    stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
    stage.Tap("btn_submit").SeeToast("操作进行中").Run(1);
    EXPECT_FALSE(stage["btn_submit"].Interactable());
    stage.server.ForgetTroubles();
    stage.SeeToast("答");
}

TEST(StarQuiz, KeepsItsAnswersAfterAnErrorAndOfLateGradesOnlyAPassEndsTheNextQuiz) {
    School stage;
    constexpr const char* Submit = "/game/star/quiz/submit";
    stage.Open(Quiz);
    // Four of the five answers, so there is nothing to submit yet. The next tap repeats the answer
    // to the fourth question, which must stay chosen.
    AnswerStarQuiz(stage, "ftft");
    stage.Tap("option_true");
    EXPECT_TRUE(stage["option_true"].As<Toggle>().On()) << "a second tap takes nothing back";
    EXPECT_FALSE(stage.Has("btn_submit"));
    stage.Tap("btn_next").Tap("option_false");
    stage.server.Refuse(Submit, "TrainingMessages.NOT_FINISHED");
    stage.Tap("btn_submit").SeeToast("答题失败");

    // Hands in the quiz, closes it before the grade arrives and begins another with one answer.
    // The grade then meets a quiz that it does not belong to.
    const auto submitAndReopen = [&] {
        stage.server.Delay(Submit, 4s);
        stage.Tap("btn_submit").Tap("TrainChoicePopupWindow/close").Gone(Quiz).Open(Quiz);
        AnswerStarQuiz(stage, "t");
    };
    // The answers were kept through the error, so they can be handed in again as they are. A late
    // pass ends the new quiz too, as the star no longer needs it.
    submitAndReopen();
    stage.SeeToast("答题通过").Gone(Quiz);

    stage.Open(Quiz);
    AnswerStarQuiz(stage, "ttttt");
    // All true is a fail. When that grade comes late, the quiz begun meanwhile stays open with its
    // first answer.
    submitAndReopen();
    stage.SeeToast("未通过").Run(1);
    EXPECT_TRUE(stage["option_true"].As<Toggle>().On());

    stage.Tap("TrainChoicePopupWindow/close").Gone(Quiz);
    // Without trainings toward the star there is no quiz to show, so the window has to say so and
    // go instead of standing empty.
    stage.server.Change(Rich, R"({"starTrainings":0})");
    Panels::Load(Quiz);
    stage.SeeToast("题库未配置").Gone(Quiz);
}

}  // namespace
}  // namespace MainGame
