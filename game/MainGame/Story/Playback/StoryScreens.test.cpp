/*
 * Drives the dialog screen, the transcript and the story list through a GameStage and checks what
 * the player sees, hears and can tap. A script has one spoken line per row: @ names the speaker, #
 * adds a tag such as bg or hideConversation, and * offers a choice. The fixture's stories go
 * either through Play, which starts the playback controller and waits for its panel, or through
 * Review, which opens the transcript on the same story module. Many checks depend on time, so the
 * seconds given to Run have to be read against the durations in the script and the delays set on
 * the server.
 */
#include "GameServerApi/Account/UserModels.h"
#include "GameStage/Senses.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "MainGame/Story/Playback/StorySessionCleanup.h"
#include "ReZazeroveUI/Story/Scripts.test.h"
#include "ReZazeroveUI/Story/StoryModule.h"
#include "graphics/LatePicture.test.h"
#include "localserver/rules/Rules.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {
namespace {

const std::string Report = "/game/story/node/complete";

// The real screens, over the login, with stories that the test writes.
struct StoryScreens : testing::Test {
    // The login must be up before the scripted module takes the place of IStoryModule, and the
    // controller is ensured only after that. The nickname holds a markup tag on purpose: it has to
    // appear letter by letter wherever it is filled in.
    StoryScreens() {
        stage.See("LoginPanel");
        ServiceContainer::Default().Register<IStoryModule>(std::make_shared<StoryModule>(scripts, nullptr));
        StoryPlaybackController::EnsureRegistered();
        UserDataService::Current().SetFromProfile({.nickname = "<b>午", .identityCode = "1002"});
    }
    // The title is numbered by the documents written so far, so a second story in the same test
    // does not overwrite the first. A failed ASSERT leaves only this helper, and the test itself
    // runs on.
    void Play(const std::string& script) {
        const std::string title = fmt::format("story {}", scripts->documents.size());
        scripts->Write(title, script);
        ASSERT_TRUE(StoryPlaybackController::Instance()->Play(title));
        stage.See("StoryDialogPanel");
        stage.Settle();
    }
    // The id is the same for each call, so a later script replaces the earlier one. Nothing is
    // awaited here; the caller looks for what it needs.
    void Review(const std::string& script) {
        scripts->Write("replay", script);
        stage.Open(PanelType::StoryReviewPanel, "replay");
    }
    // Dereferences the panel without a check, so it must have been loaded before, by Play or by a
    // preload.
    static StoryDialogPanel& Panel() { return *Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel); }
    static Label& Words() { return *Panel().node.FindDeep("words")->Get<Label>(); }
    std::string Bust(const std::string& side) { return stage["portraits/" + side].As<Image>().Shown()->name; }
    // Taps only once the text is fully typed and the gate is open, and then 0.2 seconds later. An
    // earlier tap would merely finish the typing or be swallowed, and the test would be one line
    // behind.
    void NextLine() {
        ASSERT_TRUE(stage.RunUntil([] { return !Panel().IsTyping() && !Panel().IsInputGated(); }));
        stage.Run(0.2);
        stage.TapNow("continue");
    }

    // Declared before the stage, so it exists when the constructor hands it to the module and
    // outlives the stage at the end.
    std::shared_ptr<Scripts> scripts = std::make_shared<Scripts>();
    GameStage stage;
};

TEST_F(StoryScreens, ATapFinishesTheLineAndOnlyALaterOneLeavesIt) {
    const Senses senses(stage);
    Play("A rather long line, which takes its time, {{nickname}}.\nAnd more. # continue\nlast");
    ASSERT_TRUE(Panel().IsTyping());
    // The first tap completes the text; the second follows at once and must not leave the line,
    // which the length below proves.
    stage.TapNow("continue").TapNow("continue");
    EXPECT_FALSE(Panel().IsTyping());
    const int length = Words().CharacterCount();
    // 42 characters up to the placeholder, 4 for the nickname and 1 for the full stop make 47.
    // Read as markup, the tag would take 3 of them away.
    EXPECT_EQ(length, 47) << "the nickname is no markup";
    NextLine();
    EXPECT_TRUE(Words().text.ends_with(".\nAnd more."));
    // A continued line keeps what was already shown: typing resumes at character 47 instead of
    // starting again from 0.
    EXPECT_TRUE(Words().visible >= length && Words().visible < length + 5);
    NextLine();
    EXPECT_EQ(Words().text, "last");
    EXPECT_EQ(senses.Times("place"), 3u) << "each line is heard";
    NextLine();
    stage.Gone("StoryDialogPanel", 1);
    EXPECT_FALSE(StoryPlaybackController::Instance()->IsPlaying());
}

TEST_F(StoryScreens, ANewSpeakerHoldsTheTapsWhoTalksOnDoesNot) {
    Play("@zsf a\n@zsf b\n@self c\n@nobody d\ne # showItem:02101\nf");
    stage.See("speaker/高远");
    EXPECT_EQ(Bust("other"), "people/gaoyuan/smile");
    // From a to b the speaker stays the same, so one frame later the gate is already open.
    NextLine();
    stage.Frame();
    EXPECT_FALSE(Panel().IsInputGated());
    NextLine();
    // From b to c the speaker changes. A tap after 0.2 seconds still falls into the gate, so c
    // stays.
    stage.Run(0.2);
    stage.TapNow("continue");
    EXPECT_EQ(Words().text, "c");
    EXPECT_EQ(Bust("self"), "people/seeker-woman/smile");
    NextLine();
    // A tag without any art is shown as its own name, and the portraits of both sides leave.
    EXPECT_EQ(stage["speaker"].Text(), "nobody");
    EXPECT_FALSE(stage.Has("portraits/self") || stage.Has("portraits/other"));
    NextLine();
    EXPECT_FALSE(stage.Has("speaker"));
    stage.See("ItemShowcase/Icon", 1);
    // The item stands for at least 3 seconds and is gone at most 1.5 seconds later, without a tap.
    stage.Run(3);
    EXPECT_TRUE(stage.Has("ItemShowcase/Icon"));
    stage.Gone("ItemShowcase/Icon", 1.5);
}

TEST_F(StoryScreens, NobodyGoesBeforeTheNextSpeakerIsThereUnlessThatTakesLong) {
    UserDataService::Current().SetFromProfile({.playerId = 1001, .identityCode = "1002"});
    Play("@zsf a\n@ltc b\n@self c\n@self d\n@self e\nf\n@ltc g");
    // Counts the frames in which a side has no portrait or one that is not fully opaque; 0 means
    // that one speaker was exchanged for the next without a gap.
    const auto framesWithout = [this](const char* side, double seconds) {
        int count = 0;
        for (const double end = stage.Now() + seconds; stage.Now() < end; stage.Frame())
            count += !stage.Has(side) || stage[side].As<Image>().color.alpha < 255;
        return count;
    };
    NextLine();
    EXPECT_EQ(framesWithout("portraits/other", 0.5), 0);
    EXPECT_EQ(Bust("other"), "people/tiancheng/calm");
    NextLine();
    stage.Run(0.5);
    EXPECT_TRUE(stage.Has("portraits/self") && !stage.Has("portraits/other"));

    // One whose picture is slow to come is not taken for whoever spoke before.
    auto& entries = Panel().node.InSubtree<StoryPortraits>()->specialSelfPortraits;
    // The entry matches the player's id 1001, so the next line of the player needs a new picture,
    // and the server holds its file back for 2 seconds.
    entries = {{.matchValue = "1001", .requireEquipAndFashionGuide = false, .portraitReference = {"cover_topic_2"}}};
    stage.server.Delay("/files/{bundle}", 2s);
    NextLine();
    stage.Run(0.5);
    EXPECT_FALSE(stage.Has("portraits/self"));
    stage.TapNow("continue").TapNow("continue");
    EXPECT_EQ(Words().text, "d") << "taps wait for him";
    stage.See("portraits/self", 5);
    EXPECT_EQ(Bust("self"), "cover_topic_2");

    // No picture has this name, so there is nothing to wait for: the place must be filled from the
    // first frame on, but not with the picture of the line before.
    entries[0].portraitReference = {"nobody"};
    NextLine();
    EXPECT_EQ(framesWithout("portraits/self", 0.5), 0);
    EXPECT_NE(Bust("self"), "cover_topic_2") << "somebody stands in";
    NextLine();
    EXPECT_FALSE(stage.Has("portraits/self") || stage.Has("portraits/other"));
    NextLine();
    stage.Run(0.5);
    EXPECT_EQ(Bust("other"), "people/tiancheng/calm");
}

TEST_F(StoryScreens, ChosenAccountsHaveAPortraitOfTheirOwn) {
    UserDataService::Current().SetFromProfile({.playerId = 1001, .identityCode = "1002"});
    Play("a\n@self b\nc\n@self d");
    auto& entries = Panel().node.InSubtree<StoryPortraits>()->specialSelfPortraits;
    // The first entry shares only the beginning of the id 1001 and must not match. The second
    // matches in spite of its blanks, but as it leaves the guide condition at its default, it does
    // not count yet.
    entries = {{.matchValue = "100", .requireEquipAndFashionGuide = false, .portraitReference = {"suits/man"}},
               {.matchValue = " 1001 ", .portraitReference = {"suits/yian"}}};
    NextLine();
    stage.Run(0.5);
    EXPECT_EQ(Bust("self"), "people/seeker-woman/smile") << "not before the guide";
    entries[1].requireEquipAndFashionGuide = false;
    NextLine();
    NextLine();
    stage.Run(0.5);
    EXPECT_EQ(Bust("self"), "suits/yian");
}

TEST_F(StoryScreens, ABackgroundThatHangsHoldsTheTapsForFiveSecondsAndIsDroppedWhenLate) {
    stage.server.Delay("/files/{bundle}", 8s, 4);
    Play("a # bg:Cutscenes/CapsuleManga\nb # bg:咖啡厅\nc\nd # bg:");
    // At 4 seconds the tap is still held; at 5.5 the limit of 5 has passed and the next one goes
    // through, though the file takes 8.
    stage.Run(4);
    stage.TapNow("continue");
    EXPECT_EQ(Words().text, "a");
    stage.Run(1.5);
    stage.TapNow("continue");
    NextLine();
    stage.Run(20);
    // After 20 seconds the first picture has had time to arrive as well. Only the cafe may hang
    // there, since a later line has replaced what came too late.
    ASSERT_EQ(stage["backdrop"].node.Children().size(), 1u);
    EXPECT_TRUE(stage.Has("backdrop/cafe"));
    NextLine();
    EXPECT_FALSE(stage.Has("backdrop/cafe"));
}

TEST_F(StoryScreens, AStageLineWaitsForThePicturesOfItsPlace) {
    LatePicture picture;
    Panels::PreloadAsync(PanelType::StoryDialogPanel);
    stage.Await("the screen", [] { return Panels::Get(PanelType::StoryDialogPanel) != nullptr; });
    // Hung into the backdrop before the story starts, with a texture that has not arrived, so the
    // place is incomplete although its own background can be seen.
    Node& wall = Panel().node.FindDeep("backdrop")->AddChild("wall", Node::Shape::Rectangle);
    wall.Add<Image>().SetSprite(std::make_shared<Sprite>(Sprite{.texture = picture.texture}));
    Play("… # bg:咖啡厅 # hideConversation:1\none");
    stage.See("backdrop/cafe");
    // The stage line lasts 1 second. After 1.5 it would be over if its time ran before the
    // pictures were there; it begins to count only when the last one arrives.
    stage.Run(1.5);
    EXPECT_NE(Words().text, "one");
    picture.Arrive();
    stage.Run(1.5);
    EXPECT_EQ(Words().text, "one");
}

TEST_F(StoryScreens, TheLastPictureStaysUntilTheNextStoryStandsWholeBehindIt) {
    LatePicture picture;
    // Holds back the portrait of the second story's speaker, so that story cannot stand whole
    // until Arrive is called.
    picture.Delay(stage.App().Service<Sprites>().Find("people/gaoyuan/smile"));
    Play("one # bg:咖啡厅");
    NextLine();
    stage.Gone("StoryDialogPanel");
    ASSERT_TRUE(stage.Has("curtain/cafe"));
    Play("@zsf two # bg:图书馆");
    stage.Run(1);
    EXPECT_TRUE(stage.Has("curtain"));
    EXPECT_EQ(Words().text, "two") << "nobody waits for his portrait";
    picture.Arrive();
    stage.Gone("curtain", 0.5);
}

TEST_F(StoryScreens, StageLinesGoOnByThemselvesAndLeaveNoLockBehind) {
    // With the game's clock stopped, stage lines must still run out, so their time cannot depend
    // on the time scale.
    stage.App().clocks.SetTimeScale(0);
    Play("… # hideConversation:1\n… # hideConversation:1\none\n… # hideConversation:5\ntwo");
    const auto alpha = [] { return Panel().node.Find("content")->Get<CanvasGroup>()->Alpha(); };
    // Two stage lines of 1 second each: 15 looks at 0.1 seconds pass the seam between them, where
    // neither the words nor the input may come back for a moment.
    for (int look = 0; look < 15; ++look, stage.Run(0.1)) ASSERT_TRUE(alpha() == 0 && Panel().IsInputBlocked());
    stage.Run(1.2);
    EXPECT_EQ(Words().text, "one");
    EXPECT_TRUE(alpha() == 1 && !Panel().IsInputBlocked());

    stage.App().clocks.SetTimeScale(1);
    NextLine();
    Panel().ClosePage();  // in the middle of the fade
    stage.Gone("StoryDialogPanel");
    Play("next story");
    // Longer than the 5 seconds of the stage line that was cut off, so a timer left over from it
    // would have fired into the new story by now.
    stage.Run(6);
    EXPECT_EQ(Words().text, "next story");
    EXPECT_TRUE(alpha() == 1 && !Panel().IsInputBlocked());
}

// A story without a background lies over somebody's page.
TEST_F(StoryScreens, WhoTalksIsNotSeenASecondTimeOnThePageBelow) {
    // This page shows the same person who speaks in the story, so he could be seen both as a
    // portrait and as a figure below.
    Panels::Load(PanelType::GetClientWindow, GetClientWindowContext{"zsf"});
    const FigureView& figure = stage.See("GetClientWindow/gaoyuan").As<FigureView>();
    const auto isSeen = [&] { return figure.color.alpha == 255; };
    Play("narration\n@zsf one\n… # hideConversation:1\n@zsf two\nthree # bg:咖啡厅");
    EXPECT_TRUE(isSeen());
    NextLine();
    stage.Run(0.5);
    EXPECT_EQ(figure.color.alpha, 0);
    NextLine();
    stage.Run(0.5);
    EXPECT_EQ(stage["shade"].As<CanvasGroup>().Alpha(), 0) << "the stage is in the light";
    EXPECT_TRUE(isSeen()) << "and it is the page, with everybody on it";
    // The stage line lasts 1 second and half of it has passed; 1.5 seconds more reach his second
    // line, where the figure has to be hidden again.
    stage.Run(1.5);
    EXPECT_EQ(figure.color.alpha, 0);
    Panel().ClosePage();
    stage.Gone("StoryDialogPanel").Run(0.5);
    EXPECT_TRUE(isSeen());
}

TEST_F(StoryScreens, WhoTalksIsNeverSeenTwiceNorMissing) {
    Panels::Load(PanelType::GetClientWindow, GetClientWindowContext{"zsf"});
    const FigureView& figure = stage.See("GetClientWindow/gaoyuan").As<FigureView>();
    // Three ways into his first line: at once, after a narration that needs a tap, and after a
    // stage line that ends by itself.
    for (const std::string before : {"", "narration\n", "… # hideConversation:1\n"}) {
        scripts->Write("his" + before, before + "@zsf one");
        // Started without the fixture's Play, which would let the screen settle and so miss the
        // very frames that are checked here.
        StoryPlaybackController::Instance()->Play("his" + before);
        if (before == "narration\n") stage.See("StoryDialogPanel"), NextLine();
        while (!stage.Has("portraits/other") || Panel().IsInputGated()) {
            stage.Frame();
            ASSERT_EQ(Tour::SeenTwice(), "") << before;
        }
        Panel().ClosePage();
        const auto& talk = stage["StoryDialogPanel/content"].As<CanvasGroup>();
        // While the panel closes, each frame must show him in one place: his words never without
        // the portrait, and the figure whole again as soon as the words are gone.
        for (; Panel().Running(); stage.Frame()) {
            ASSERT_TRUE(talk.Alpha() == 0 || stage.Has("portraits/other")) << "his words are there without him";
            ASSERT_TRUE(talk.Alpha() > 0 || figure.color.alpha == 255) << "he is gone";
            ASSERT_EQ(Tour::SeenTwice(), "");
        }
        stage.Run(1);
    }
}

TEST_F(StoryScreens, WhoTalksOnDoesNotBlinkWhenHisPlaceGivesWayToThePageBelow) {
    Play("@zsf one # bg:咖啡厅\n@zsf two # bg:");
    NextLine();
    // The background is taken away under a speaker who stays, so his portrait must be present and
    // opaque in each of the 30 frames.
    for (int frame = 0; frame < 30; ++frame, stage.Frame())
        ASSERT_TRUE(stage.Has("portraits/other") && stage["portraits/other"].As<Image>().color.alpha == 255);
    EXPECT_EQ(Words().text, "two");
    EXPECT_FALSE(stage.Has("backdrop/cafe"));
}

TEST_F(StoryScreens, WhoTalksInAPlaceOfHisOwnIsNeverSeenWithThoseOnThePageBelow) {
    Panels::Load(PanelType::GetClientWindow, GetClientWindowContext{"zsf"});
    const FigureView& figure = stage.See("GetClientWindow/gaoyuan").As<FigureView>();
    scripts->Write("hers", "@ljh one # bg:咖啡厅");
    StoryPlaybackController::Instance()->Play("hers");
    // The speaker is not the one on the page. As soon as her portrait exists, the figure must be
    // fully hidden, even while the panel is still fading in.
    for (; !stage.Has("portraits/other") || Panel().IsPlayingAnimation(); stage.Frame())
        ASSERT_TRUE(!stage.Has("portraits/other") || figure.color.alpha == 0) << "both are seen while it fades in";
    stage.Run(1);
    Panel().ClosePage();
    // On the way out the talk goes first: the panel as a whole may turn transparent only when its
    // content is already at 0, or the page would shine through behind her.
    for (; Panel().node.Active(); stage.Frame())
        ASSERT_TRUE(stage["StoryDialogPanel"].As<CanvasGroup>().Alpha() == 1 ||
                    stage["StoryDialogPanel/content"].As<CanvasGroup>().Alpha() == 0);
}

// The finger drums on the very spot where the answers appear.
TEST_F(StoryScreens, ADoubleTapOnTheLineBeforeChoosesNothingAndHurryNeverLocksThePanel) {
    Play(
        "@zsf one # bg:咖啡厅\n… # hideConversation:0.3\n@self two\n* [a]\n    A\n* [b]\n    B\n* [c]\n    C\n"
        "… # hideConversation:0.3\n* [{{nickname}}]\n    D\n* [e]\n    E\n@ljh three");
    const glm::vec2 spot = stage.Ui().Screen() * glm::vec2(0.5f, 0.27f);
    // Taps the same spot until the condition holds, for 10 seconds at most. It fails nothing
    // itself, so the check after each call has to tell a success from a timeout.
    const auto drumUntil = [&](const std::function<bool()>& holds) {
        for (const double end = stage.Now() + 10; !holds() && stage.Now() < end;) stage.TapNow(spot);
    };
    const auto isAsked = [&] { return stage.Has("choice"); };
    drumUntil(isAsked);
    // One more tap in the moment the answers appear: all three must still be there and the line
    // unchanged.
    stage.TapNow(spot);
    ASSERT_EQ(stage.All("choice").size(), 3u);
    EXPECT_EQ(Words().text, "two");

    stage.Run(0.4);
    // Two answers are held at once and the second is released first. It wins, and releasing the
    // first afterwards must not choose again.
    stage.Press(stage.All("choice")[0], 0).Press(stage.All("choice")[1], 1).Lift(1).Lift(0);
    EXPECT_EQ(Words().text, "B");
    drumUntil(isAsked);
    ASSERT_EQ(stage.All("choice").size(), 2u);
    // The nickname in an answer is shown as its 4 characters too, tag included.
    EXPECT_EQ(stage.All("choice")[0].node.InSubtree<Label>()->CharacterCount(), 4);
    drumUntil([&] { return !stage.Has("StoryDialogPanel"); });
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
}

TEST_F(StoryScreens, AHandPointsAtTheChoicesOfTheFirstStoryOnly) {
    // Both rounds run on the same stage, so what the first one leaves behind is what keeps the
    // hand away in the second.
    for (const bool isFirst : {true, false}) {
        Play("one\n* [a]\n    two");
        stage.Run(2);
        EXPECT_EQ(stage.Has("GuidanceTipPanel"), isFirst);
        stage.Tap("choice").Gone("GuidanceTipPanel", 1).ReadStory().Gone("StoryDialogPanel");
    }
}

// ---- The transcript

TEST_F(StoryScreens, ATranscriptJoinsLinesSkipsStageLinesAndSaysTheChoice) {
    Review("… # hideConversation:9 # bg:图书馆\n@zsf one\n@zsf two # continue\n* [yes]\n    @ljh three");
    stage.See("backdrop/library");
    stage.ReadTranscript();
    std::vector<std::string> rows;
    for (const Seen& row : stage.All("DialogueContent")) rows.push_back(row.Text());
    // The stage line gives no row, but its background is used. The continued line joins the one
    // before it with a line break, and the chosen answer gets a row of its own.
    EXPECT_EQ(rows, (std::vector<std::string>{"one\ntwo", "yes", "three"}));
    EXPECT_TRUE(FriendStoryPlayer::HasPlayedOrCompleted("replay"));
}

TEST_F(StoryScreens, ATranscriptFollowsItsEndUnlessThePlayerHasScrolledBack) {
    std::string lines;
    for (int line = 0; line < 20; ++line) lines += "@zsf line\n";
    stage.frameSeconds = 0.05;
    Review(lines);
    ScrollView& view = stage["transcript"].As<ScrollView>();
    // By the panel's constants a line of 4 characters takes at least 4 / 35 + 1.2, about 1.3
    // seconds. So 18 seconds bring some 13 of the 20 rows, and rows are still being added during
    // the 5 seconds below.
    stage.Run(18);
    EXPECT_NEAR(view.Position().y, 0, 0.001);
    // Position 0 is the bottom and 1 the top; new rows must not pull the view down from here.
    view.SetVertical(1);
    stage.Run(5);
    EXPECT_NEAR(view.Position().y, 1, 0.001);
}

TEST_F(StoryScreens, ALiveStoryAndAReplayNeverTakeEachOthersLines) {
    Review("r1\nr2\nr3");
    EXPECT_FALSE(StorySessionCleanup::TryClearStaleSession("test", "a replay is an owner"));
    Play("one\ntwo");
    // Enough time for the replay to write several rows. It still has one, so it has stopped with
    // the live story's start and has not taken that story's lines either.
    stage.Run(6);
    EXPECT_EQ(Words().text, "one");
    EXPECT_EQ(stage.All("DialogueContent").size(), 1u);
    Panels::Close(PanelType::StoryReviewPanel);
    stage.Run(1);
    // The live story still runs, so the replay is refused with a message, and the live one goes on
    // undisturbed below.
    Review("r1\nr2");
    stage.SeeToast("剧情播放失败");
    Panels::Close(PanelType::StoryReviewPanel);
    NextLine();
    EXPECT_EQ(Words().text, "two");

    Panel().ClosePage();  // its end is pending, and nobody will ever tap
    stage.Run(1);
    // A closed live story whose end is still pending must not block a replay, which can begin
    // without any further tap.
    Review("r1\nr2");
    EXPECT_FALSE(FriendStoryPlayer::HasPlayedOrCompleted("replay"));
    stage.ReadTranscript();
}

TEST(StoryList, SaysThatItHasNotComeAndIsFetchedAgain) {
    GameStage stage;
    // Refuses each table file before the game gets to fetch it, so the list opens without its data
    // and must say so instead of claiming that there are no stories.
    for (const auto& file : std::filesystem::directory_iterator("build/content/remote"))
        if (file.path().filename().string().starts_with("tables"))
            stage.server.Refuse("/files/" + file.path().filename().string(), "", {.status = 503, .times = 99});
    stage.Expect("").See("LoginPanel");
    stage.Open(PanelType::StoryListWindow, MyTeamPanelContext{.CharacterCode = "ltc"});
    stage.See("还没有送到，请检查网络。");
    EXPECT_FALSE(stage.Has("你们的故事还没有开始。"));
    // The server answers again, but the list is only filled after the retry button is tapped.
    stage.server.ForgetTroubles();
    stage.Tap("重试").See("StoryListWindow/Item");
}

TEST(StoryList, LocksWhatIsNotDueAndReportsAFirstReadingOnce) {
    GameStage stage;
    // The relation is set to 70 before the login, which opens two of the three stories and leaves
    // one locked.
    stage.server.Edit(Returning, [](auto&, auto& player) { player.relations.back().metric = 70; });
    stage.LogInAs(Returning).Open(PanelType::StoryListWindow, MyTeamPanelContext{.CharacterCode = "ltc"});
    ASSERT_EQ(stage.All("StoryListWindow/Item").size(), 3u);
    EXPECT_EQ(stage.All("StoryListWindow/Lock").size(), 1u);
    stage.frameSeconds = 0.1;
    stage.Tap("雷天成好感度70")
        .TapNow("雷天成成为下线")
        .Tap("confirm")
        .Tap("choice")
        .Tap("StoryReviewPanel/close")
        .Gone("StoryReviewPanel");
    EXPECT_TRUE(stage.Has("StoryListWindow/redDot")) << "it was left halfway";

    // The first full reading clears the red dot and sends one report; after the second the count
    // must still be 1.
    for (int reading = 0; reading < 2; ++reading) {
        stage.Tap("雷天成好感度70").Tap("confirm").ReadTranscript();
        stage.Tap("StoryReviewPanel/close").Gone("StoryReviewPanel");
        EXPECT_FALSE(stage.Has("StoryListWindow/redDot"));
        EXPECT_EQ(stage.server.Requests(Report), 1);
    }
}

}  // namespace
}  // namespace MainGame
