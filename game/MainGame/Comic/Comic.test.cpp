/*
 * Checks the comic and the cut-scenes from the geometry of a page's fold up to whole scenes. The
 * Comic fixture builds a small comic of two pages from markup and drives it with raw pointer
 * events, where Swipe presses and moves and Lift releases and waits. The Rebirth fixture plays the
 * game's own cut-scenes and writes their signals into `told`, so a test can compare their order.
 * Its `ready` holds the callback that a cut-scene waits for before it hands over to the next view.
 */
#include <gtest/gtest.h>

#include "GameStage/GameStage.h"
#include "MainGame/Comic/CutsceneComponents.h"
#include "MainGame/Comic/MangaSequencePlayer.h"
#include "MainGame/Comic/RebirthTimelinePlayer.h"
#include "MainGame/Comic/UIFadeInOut.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "assets/Catalog.h"
#include "graphics/LatePicture.test.h"
#include "motion/Timeline.h"
#include "testing/Allocations.h"
#include "ui/Canvas.h"
#include "ui/Sprites.h"
#include "uitesting/InterfaceStage.h"

namespace MainGame {
namespace {

TEST(PageFold, RollsThePageOverFromAnUpperCorner) {
    const Box page{{-500, 0}, {500, 2000}};
    for (const int direction : {1, -1}) {
        const float side = 500.0f * static_cast<float>(direction);
        const PageFold early(page, {0.05f, direction}), over(page, {1, direction});
        EXPECT_TRUE(early.Lifts({side, 2000}));
        // Early in the turn only the upper corner on the turning side lifts, not the one below it
        // or the one across.
        EXPECT_FALSE(early.Lifts({side, 0}) || early.Lifts({-side, 2000}));
        const glm::vec3 point(120, 700, 0);
        const PageFold::Bent bent = over.Bend(point);
        // At the end the point has gone over a roll of radius 80: half its circumference, about
        // 251.3, shifts the mirrored distance, and its diameter gives the height of 160.
        EXPECT_NEAR(over.Project(bent.position), -3.14159f * 80 - over.Project(point), 0.01f);
        EXPECT_FLOAT_EQ(bent.position.z, -160);
        EXPECT_EQ(bent.facing, -1);
    }
}

// A graphic of several pieces, as a figure or a long label is.
class Stripes : public Graphic {
    DESCRIBE(Stripes, Graphic)
    void Build(DrawMesh& mesh) override {
        for (size_t piece = 0; piece < 3; ++piece) {
            const float y = 100.0f * static_cast<float>(piece);
            // The same mesh serves all three pieces, so without clearing it each would contain the
            // earlier ones as well.
            mesh.Clear();
            mesh.AddQuad({{-900, y}, {900, y + 50}}, {}, Color::Hex(0xFF0000));
            Show(piece, mesh, nullptr);
        }
    }
};
REGISTER(Stripes)

struct Comic : testing::Test, Object {
    void Open(const std::string& settings = "", bool draws = false) {
        // Replaces the stage of an earlier call, so a test can open more than one comic. Drawing
        // is off unless a test needs pixels.
        stage.emplace(InterfaceStage::Options{.screen = {540, 960}, .draws = draws});
        comic = stage
                    ->ShowText("<CanvasGroup name='host'><MangaSequencePlayer name='comic' " + settings + R"(>
            <CanvasGroup name='canvas'>
              <Image name='bg' color='#00FF00'/>
              <CanvasGroup name='one'>
                <Image name='bg' color='#0000FF'/>
                <Image name='a' with='UIFadeInOut' sprite='ui/card' anchor='topFill' height='300'>
                  <Label name='words' textStyle='display' outline='4' text='午后小镇午后小镇'/>
                </Image>
                <Stripes name='b' with='UIFadeInOut'/>
              </CanvasGroup>
              <CanvasGroup name='two'>
                <Image name='c' with='CanvasGroup UIFadeInOut' width='9' height='9'/>
              </CanvasGroup>
              <Label name='closeTip'/>
            </CanvasGroup>
            <Button name='turn'/></MangaSequencePlayer></CanvasGroup>)")
                    .InSubtree<MangaSequencePlayer>();
        comic->Finished.Add({this, [this] { ++finished; }});
    }
    void Swipe(float by, float up = 0) {  // pixels; the page is 540 wide
        stage->ui.pointers.Down(1, {270, 480});
        // A frame between press and move lets the press be handled at the starting point first.
        stage->Frame();
        Slide(by, up);
    }
    // Measured from where the press began, not from the last position: Slide(-30) after Swipe(-20)
    // is 30 pixels to the left in all.
    void Slide(float by, float up = 0) {
        stage->ui.pointers.Move(1, {270 + by, 480 + up});
        stage->Frame();
        finger = {270 + by, 480 + up};
    }
    int Lift() {
        stage->ui.pointers.Up(1, finger);
        // Long enough for the page to turn or fall back before the index is read.
        stage->Run(1.5);
        return comic->CurrentIndex();
    }
    float X(const char* name) { return (*stage)[name].node.Layout().position.x; }

    std::optional<InterfaceStage> stage;
    Ref<MangaSequencePlayer> comic;
    glm::vec2 finger{0};
    int finished = 0;
};

TEST_F(Comic, IsRevealedPieceByPieceAndTakesNoTapMeanwhile) {
    Open();
    // The pieces come one after another: `a` at once, `words` within 0.15 seconds, `b` later
    // still.
    EXPECT_TRUE(stage->Has("a") && !stage->Has("words") && !stage->Has("b"));
    stage->Tap("turn").Run(0.15);
    EXPECT_TRUE(stage->Has("words") && !stage->Has("b"));
    stage->PressDown("turn").Run(2);
    stage->LiftUp().Run(1);  // the press began too early
    EXPECT_EQ(comic->CurrentIndex(), 0);
    EXPECT_EQ((*stage)["closeTip"].Text(), "左右滑动翻页");

    // The second tap comes while the page is turning and must be ignored; taken on the last page,
    // it would close the comic.
    stage->Tap("turn").Tap("turn");
    EXPECT_FALSE(stage->Has("closeTip"));
    stage->Run(2);
    // Page two has no `bg` of its own in the markup, so this one comes from the canvas.
    EXPECT_TRUE(stage->Has("Page_two/two/bg") && !stage->Has("a"));
    EXPECT_EQ((*stage)["closeTip"].Text(), "点击任意处关闭");
    EXPECT_FALSE(comic->node.FindDeep("CurlBack"));

    stage->Tap("turn").Run(0.2);
    EXPECT_EQ(finished, 0);
    stage->Run(0.3);
    EXPECT_EQ(finished, 1);
    // The Ref becomes null with the destroyed comic, while the host around it has to remain.
    EXPECT_TRUE(!comic && stage->Has("host"));
}

TEST_F(Comic, FollowsASwipe) {
    Open();
    stage->Run(2);
    Swipe(200);  // there is no page before the first
    // The layout is 1080 units wide on 540 pixels, so 200 pixels would be 400 units; with no page
    // to turn to, the pull yields only a fifth of that.
    EXPECT_FLOAT_EQ(X("Page_one"), 80);
    EXPECT_EQ(Lift(), 0);
    // 120 pixels sideways would be enough for a turn, but the finger moves further vertically.
    Swipe(-120, 200);
    EXPECT_EQ(Lift(), 0);
    // With 109 pixels below, this brackets the limit: 107 falls back and 109 turns, on either side
    // of a fifth of the 540 pixels.
    Swipe(-107);
    EXPECT_FLOAT_EQ(X("Page_two"), 1080 - 214);
    EXPECT_EQ(Lift(), 0);

    Swipe(-200);
    // A second finger that comes and goes must not end or move the first one's swipe.
    stage->ui.pointers.Down(2, {50, 50});
    stage->ui.pointers.Up(2, {50, 50});
    stage->Run(0.1);
    EXPECT_FLOAT_EQ(X("Page_one"), -400);
    // Losing the focus puts the page back at once, and lifting the same finger afterwards no
    // longer turns it.
    stage->application.focusChanged(false);
    EXPECT_EQ(X("Page_one"), 0);
    EXPECT_EQ(Lift(), 0);

    Swipe(-109);
    EXPECT_EQ(Lift(), 1);
    Swipe(-260);
    EXPECT_EQ(Lift(), 1);
    Swipe(200);
    // Going back shows the first page complete, without revealing its pieces again.
    EXPECT_EQ((*stage)["a"].node.Get<Image>()->color.alpha, 255);
    EXPECT_EQ(Lift(), 0);
    EXPECT_EQ(finished, 0);
}

TEST_F(Comic, GoesOnWhereverItWasPutAside) {
    Open();
    const auto putAside = [&] {
        comic->node.SetActive(false);
        stage->Run(0.1);
        comic->node.SetActive(true);
    };
    stage->Run(0.05);
    putAside();
    // Hidden in the middle of its fade, the piece is fully opaque on return, and the reveal goes
    // on to `b`.
    EXPECT_EQ((*stage)["a"].node.Get<Image>()->color.alpha, 255);
    stage->Run(2);
    ASSERT_TRUE(stage->Has("b"));
    stage->Tap("turn").Run(0.1);
    putAside();
    // A turn that was cut short is undone, not completed, and input is accepted again.
    EXPECT_TRUE(comic->CanAcceptInput() && comic->CurrentIndex() == 0 && X("Page_one") == 0);
    Swipe(-200);
    putAside();
    EXPECT_EQ(Lift(), 0);
    // Unlike a turn, a close that has begun is carried through, and Finished still comes exactly
    // once.
    comic->BeginClose();
    putAside();
    stage->Run(1);
    EXPECT_EQ(finished, 1);
}

TEST_F(Comic, WaitsForItsHostButNotForEver) {
    for (const bool answers : {true, false}) {
        comic = nullptr;
        // Without fading or destroying itself, the comic is still there to be asked whether it has
        // finished.
        Open("fadeOutOnClose='false' destroyOnClose='false'");
        Delegate<void()> ready;
        comic->Closing.Add({this, [&](const Delegate<void()>& given) { ready = given; }});
        comic->BeginClose();
        stage->Run(5);
        EXPECT_FALSE(comic->IsFinished());
        if (answers) ready();
        // An answer ends the wait almost at once. Without one the comic gives up by itself, after
        // more than 5 but within 10.1 seconds.
        stage->Run(answers ? 0.05 : 5.1);
        EXPECT_TRUE(comic->IsFinished() && !comic->node.Active());
    }
}

TEST_F(Comic, CurlsEveryPieceOfEveryGraphicWithoutAllocating) {
    Open("pageTurnStyle='Curl'", true);
    stage->Run(2);
    const auto strayPixels = [&] {  // on the right, where only the next page's green belongs
        const Bitmap seen = stage->Screenshot();
        int stray = 0;
        // Every second pixel both ways gives 480 x 105 = 50400 samples, so more than 40000 strays
        // means that the page still covers most of this strip.
        for (int y = 0; y < 960; y += 2)
            for (int x = 330; x < 540; x += 2) stray += seen.At(x, y) != Color::Hex(0x00FF00);
        return stray;
    };
    const Bitmap flat = stage->Screenshot();
    Swipe(-20);
    EXPECT_GT(strayPixels(), 40000);
    Slide(-30);
    // The first curled frames are drawn before counting starts, so what they may have to set up is
    // not held against the nine steps that follow.
    stage->Draw();

    const size_t before = AllocationsOfThisThread();
    for (float by = -40; by >= -360; by -= 40) {
        Slide(by);
        stage->Draw();
    }
    EXPECT_EQ(AllocationsOfThisThread() - before, 0u);
    EXPECT_EQ(strayPixels(), 0);
    EXPECT_NEAR(stage->Screenshot().At(20, 480).blue, 230, 1);  // the back of the page

    Slide(-10);
    EXPECT_EQ(Lift(), 0);
    // Once the page is back, not a single pixel may differ from the picture taken before the curl.
    EXPECT_TRUE(stage->Screenshot().pixels == flat.pixels);
}

TEST(UIFadeInOut, FadesInEachTimeAndOutFromWhereItIs) {
    InterfaceStage stage;
    Node& node = stage.ShowText("<Image with='CanvasGroup UIFadeInOut'/>");
    const CanvasGroup& group = *node.Get<CanvasGroup>();
    stage.Run(0.2);
    const float alpha = group.Alpha();
    // With a CanvasGroup on the node the fade works on the group and leaves the image's own alpha
    // at full.
    EXPECT_TRUE(alpha > 0 && alpha < 1 && node.Get<Image>()->color.alpha == 255);
    node.Get<UIFadeInOut>()->FadeOut();
    stage.Frame();
    // Fading out starts from the alpha reached so far; a start from 1 would make the next frame
    // brighter than before.
    EXPECT_LT(group.Alpha(), alpha);
    stage.Run(0.6);
    EXPECT_FALSE(node.Active());
    node.SetActive(true);
    EXPECT_EQ(group.Alpha(), 0);
}

// ---- The cut-scenes of the game

struct Rebirth : testing::Test, Object {
    Rebirth() { stage.See("LoginPanel"); }
    void Play(const std::string& cutscene) {
        if (!player) player = &stage.App().world.Scene().AddChild("entry").Add<RebirthTimelinePlayer>();
        told.clear();
        // Listeners are added at each Play, so with a reused player an exact match also shows that
        // those of the last run no longer fire.
        player->OnReady.Add({this, [this] { told += "ready "; }});
        player->OnPrepareNextView.Add(
            {this, [this](const Delegate<void()>& given) { told += "next ", ready = given; }});
        player->OnComplete.Add({this, [this] { told += "complete"; }});
        player->Play({cutscene});
    }
    bool Hears(const std::string& what) {
        // Compares the whole text, so a signal that is repeated or out of order fails as well as
        // one that is missing.
        return stage.RunUntil([&] { return told == what; });
    }
    void ExpectNothingLeft() {
        // One more frame leaves time for what is released at the end before the leftovers are
        // looked for.
        stage.Frame();
        EXPECT_FALSE(player->IsPlaying() || stage.Has("RebirthFadeOverlay"));
        EXPECT_EQ(AudioManager::Instance()->BgmOverrideDepth(), 0);
        for (const std::string& bundle : stage.App().Service<Catalog>().OpenBundles()) EXPECT_NE(bundle, "rebirth");
    }
    GameStage stage;
    Ref<RebirthTimelinePlayer> player;
    std::string told;
    Delegate<void()> ready;
};

TEST_F(Rebirth, AComicFadesOutOverTheNextView) {
    Play("Cutscenes/RebirthComic");
    ASSERT_TRUE(Hears("ready "));
    stage.Frame();
    EXPECT_EQ(AudioManager::Instance()->BgmOverrideDepth(), 1);
    stage["RebirthComic"].node.Get<MangaSequencePlayer>()->BeginClose();
    // Nobody has called `ready` yet, so the comic itself has to stay in view, with no black
    // overlay.
    stage.Run(2);
    EXPECT_TRUE(told == "ready next " && stage.Has("RebirthComic") && !stage.Has("RebirthFadeOverlay"));
    ready();
    ASSERT_TRUE(Hears("ready next complete"));
    ExpectNothingLeft();
}

TEST_F(Rebirth, ATimelineHandsOverBehindBlack) {
    // With game time standing still, the scene can only get on if it doesn't follow the time
    // scale.
    stage.App().clocks.SetTimeScale(0);
    Play("Cutscenes/RebirthAwakening");
    ASSERT_TRUE(Hears("ready "));
    const Node& lid = stage["upperLid"].node;
    EXPECT_TRUE(stage.RunUntil([&] { return lid.Layout().position.y < -200; }, 3)) << "no blink";
    ASSERT_TRUE(Hears("ready next "));
    stage.Run(2);
    // While the next view is awaited, full black covers the screen and the timeline behind it is
    // already gone.
    EXPECT_EQ(stage["BlackImage"].node.Get<Image>()->color.alpha, 255);
    EXPECT_FALSE(stage.Has("RebirthAwakening"));
    ready();
    ASSERT_TRUE(Hears("ready next complete"));
    ExpectNothingLeft();
}

// The login has lapsed while it was on its way.
TEST_F(Rebirth, WaitsForAnOpenQuestionAndKeepsTheNextOneWaiting) {
    Attention::Turn question = Attention::Current().Seize("question");
    Play("Cutscenes/RebirthAwakening");
    stage.Run(2);
    EXPECT_FALSE(stage.Has("RebirthAwakening"));
    question.reset();
    ASSERT_TRUE(Hears("ready "));
    // Now the cut-scene holds the attention itself, and gives it back only once it is complete.
    EXPECT_FALSE(Attention::Current().IsClear());
    ASSERT_TRUE(Hears("ready next "));
    ready();
    ASSERT_TRUE(Hears("ready next complete"));
    EXPECT_TRUE(Attention::Current().IsClear());
}

TEST_F(Rebirth, ComesWithItsPictures) {
    LatePicture picture;
    // The delay has to be in place before Play asks for the picture.
    picture.Delay(stage.App().Service<Sprites>().Find("places/cafe-inside"));
    Play("Cutscenes/RebirthAwakening");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("RebirthAwakening"));
    picture.Arrive();
    ASSERT_TRUE(Hears("ready "));
}

TEST_F(Rebirth, WhatCannotBePlayedIsOverAtOnce) {
    for (const char* cutscene : {"", "Cutscenes/Lost", "StoryBackgrounds/cafe"}) {
        Play(cutscene);
        // Only "complete" is heard, without "ready" or "next", so whoever waits for the end goes
        // on.
        EXPECT_TRUE(Hears("complete")) << cutscene;
        ExpectNothingLeft();
    }
}

TEST_F(Rebirth, TheCapsuleGivesTheMusicBackHoweverItEnds) {
    for (const bool skips : {true, false}) {
        told.clear();
        stage.log.Clear();
        InstanceHandle shown =
            stage.App().Service<Catalog>().Instantiate("Cutscenes/CapsuleManga", stage.App().world.Scene());
        stage.See("CapsuleManga/film").node.Get<CapsuleMangaTimelineController>()->OnFinished.Add({this, [this] {
                                                                                                       told +=
                                                                                                           "finished";
                                                                                                   }});
        stage.Run(1);
        // Either the player skips, which tells "finished", or the instance is released midway,
        // which tells nothing; the music has to be restored exactly once in both cases.
        skips ? void(stage.Tap("skip")) : shown.Release();
        stage.Gone("CapsuleManga/film", 0.1).Frame();
        EXPECT_EQ(told, skips ? "finished" : "");
        EXPECT_EQ(stage.log.Count(Severity::Info, "背景音乐已恢复"), 1u);
    }
}

}  // namespace
}  // namespace MainGame
