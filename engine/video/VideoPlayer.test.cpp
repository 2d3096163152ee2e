/*
 * Tests the player and its Film with made-up films, most of which turn bright and loud at the same
 * moment, so that picture and sound can be timed against each other. The stage's clock moves in
 * steps of 10 ms while the sound for each step is rendered by hand, and Watch notes when light and
 * sound first cross a threshold. Listeners append a word per event to `story`, which therefore
 * shows both order and number. Where a thread has to deliver something first, the stage's clock
 * stands still until it has.
 */
#include "video/VideoPlayer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <future>
#include <thread>

#include "audio/AudioOutput.h"
#include "audio/TestMedia.h"
#include "graphics/TestSurface.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"
#include "video/Film.h"

namespace engine {
namespace {

// Two seconds, dark and silent; from the middle on bright and loud.
TestMedia TurnsBright() {
    // The sound counts samples and the brightness counts pictures: SampleRate samples and 25
    // pictures both make one second.
    return {.container = "matroska",
            .seconds = 2,
            .soundCodec = "pcm_s16le",
            .sound = [](int64_t frame) { return frame < SampleRate ? 0.0f : 0.4f; },
            .pictureCodec = "mpeg4",
            .brightness = [](int picture) { return picture < 25 ? uint8_t{30} : uint8_t{220}; }};
}

// A player whose pictures are really drawn and whose sound is really mixed, in steps of 10 ms.
struct Cinema : testing::Test, TestSurface {
    // Watch renders from this one just the same; only its answer to ByHand differs.
    struct ThreadedOutput : OfflineOutput {
        bool ByHand() const override { return false; }
    };

    Stage stage;
    Audio& audio = stage.application.Service<Audio>();
    Node& node = stage.Scene().AddChild("cinema");
    VideoPlayer& player = node.Add<VideoPlayer>();
    DrawItem item = Square(64);
    OfflineOutput* output = nullptr;
    std::string story;  // what the listeners heard
    // Stage time of the first bright picture and the first loud sample; negative as long as there
    // was none.
    double bright = -1, loud = -1;

    Cinema() {
        Listen(std::make_unique<OfflineOutput>());
        item.SetTexture(player.Picture());
        player.prepared.Add({&player, [this] { story += "prepared "; }});
        player.ended.Add({&player, [this] { story += "ended "; }});
        player.failed.Add({&player, [this](const std::string& reason) { story += reason.empty() ? "?" : "failed "; }});
    }
    void Listen(std::unique_ptr<OfflineOutput> wanted) {
        // Taken before the ownership moves on; good until the next Listen replaces the output.
        output = wanted.get();
        audio.SetOutput(std::move(wanted));
    }
    bool Bright() {
        list.Begin();
        list.Draw(item);
        list.End();
        // The threshold lies between the 30 and the 220 of TurnsBright.
        return Frame().At(32, 32).green > 128;
    }
    // Notes when light and sound come.
    void Watch(double seconds) {
        // Thirty steps of 0.01 can add up to slightly less than 0.3; the small margin keeps that
        // from costing an extra frame.
        for (double end = stage.time.seconds + seconds - 1e-6; stage.time.seconds < end;) {
            // This clock would outrun any thread.
            ASSERT_TRUE(StepUntil([] { return VideoPlayer::StreamsUnderWay() == 0; }, [] {}));
            auto samples = output->Render(480);
            // Samples come in pairs, one for each channel, so i / 2 counts moments: i = 480 is the
            // 240th, halfway through the block. The time is taken before the stage steps on,
            // because the block belongs to the step that begins now.
            for (size_t i = 0; i < samples.size() && loud < 0; i += 2)
                if (samples[i] > 0.2f) loud = stage.time.seconds + static_cast<double>(i / 2) / SampleRate;
            stage.Frame(0.01);
            if (bright < 0 && Bright()) bright = stage.time.seconds;
        }
    }
    void WatchUntil(const std::string& word) {
        // Gives up after about 1000 s of stage time, so a word that never comes fails the checks
        // that follow instead of hanging the test.
        for (int i = 0; i < 100000 && story.find(word) == std::string::npos; ++i) Watch(0.01);
    }
    void SwitchOn(const char* name) {  // as a screen's file does
        const Field& field = *VideoPlayer::StaticType().FindField(name);
        field.type().parse(field.In(&player), "true");
    }
    // However long a thread takes for it: the clock stands meanwhile.
    void WaitUntilPrepared() {
        // Any event ends the wait, `failed` too, so the story has to be empty before and checked
        // after.
        while (story.empty()) {
            stage.Frame(0);
            std::this_thread::yield();
        }
    }
};

TEST_F(Cinema, PictureAndSoundKeepStepWhateverHappensInBetween) {
    auto bytes = TurnsBright().Make();
    auto clip = VideoClip::Load({"turns bright", bytes}, "turns bright");
    EXPECT_EQ(clip->Size(), glm::ivec2(64, 48));
    EXPECT_NEAR(clip->Seconds(), 2, 0.05);
    const std::string file = testing::TempDir() + "turns-bright.mkv";
    // The temporary stream closes at the end of this statement, so the file is complete before a
    // player opens it.
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(bytes->data()), bytes->size());

    struct Case {
        const char* name;
        std::function<void()> disturb;
        double delay;
    };
    // The last number is how much later the loud half should come than in an undisturbed run. For
    // the seek: 0.4 s after Play the film stands at 0.35, going back to 0.1 costs 0.25, and
    // starting again adds the lead of 0.05, which makes 0.3.
    const Case cases[] = {
        {"nothing", [] {}, 0},
        {"pause",
         [&] {
             // The pause of 0.7 s and the 0.05 s lead of the second start give the 0.75 below.
             player.Pause();
             Watch(0.7);
             EXPECT_TRUE(player.Paused());
             player.Play();
         },
         0.75},
        {"suspension",
         [&] {
             stage.application.Suspend();
             stage.Frame(5);
             stage.application.Resume();
         },
         5},
        {"seek", [&] { player.SetTime(0.1); }, 0.3},
        {"stopped play", [&] { stage.application.clocks.SetTimeScale(0); }, 0},
    };
    for (bool threaded : {false, true})
        for (const Case& now : cases) {
            SCOPED_TRACE(std::string(now.name) + (threaded ? ", threaded" : ""));
            if (threaded) Listen(std::make_unique<ThreadedOutput>());
            story.clear();
            // StreamsUnderWay counts only players with an address, so the threaded round uses one
            // for Watch to wait on.
            threaded ? player.SetAddress(file) : player.SetClip(clip);
            player.Prepare();
            // No listener may be called from inside Prepare itself.
            EXPECT_EQ(story, "");
            WaitUntilPrepared();
            EXPECT_FALSE(Bright());
            EXPECT_EQ(player.Picture()->Size(), glm::ivec2(64, 48));
            Watch(0.3);
            // A film that is prepared but not told to play stands at its beginning.
            EXPECT_EQ(player.Time(), 0);

            const double begin = stage.time.seconds;
            bright = loud = -1;
            player.Play();
            Watch(0.4);
            now.disturb();
            WatchUntil("ended");
            EXPECT_NEAR(bright, loud, 0.045);
            if (!threaded) {
                // The loud half begins at 1 s, and the player starts its sound 0.05 s ahead of
                // time: 1.05 undisturbed.
                EXPECT_NEAR(loud - begin, 1.05 + now.delay, 0.03);
            }
            EXPECT_EQ(story, "prepared ended ");
            EXPECT_FALSE(player.Playing());
            EXPECT_TRUE(Bright());  // the last picture stays
        }
}

TEST_F(Cinema, BeginsAnewAfterTheEndAndRepeatsWhenAsked) {
    player.SetClip(VideoClip::Load({"film", TurnsBright().Make()}, "film"));
    player.Play();
    Watch(2.3);
    EXPECT_EQ(story, "prepared ended ");
    EXPECT_NEAR(player.Time(), 2, 0.05);

    player.Play();
    Watch(2.3);
    EXPECT_EQ(story, "prepared ended ended ");

    player.Stop();
    story.clear();
    // Prepare hands `loop` to the film, so it is switched on while there is none.
    SwitchOn("loop");
    player.Play();
    // Less the lead of 0.05 this is 4.45 s of film: two full rounds of 2 s and 0.45 s of the
    // third, which is still in the dark half.
    Watch(4.5);
    EXPECT_EQ(story, "prepared ended ended ");
    EXPECT_NEAR(player.Time(), 0.45, 0.1);
    EXPECT_FALSE(Bright());
    player.SetTime(0);
    // This stops the player. Running on from 0, it would have told of another end within the 3 s.
    node.SetActive(false);
    Watch(3);
    EXPECT_EQ(story, "prepared ended ended ");
}

TEST_F(Cinema, ACalmFilmChangesItsPictureOnTheBeats) {
    TestMedia film = TurnsBright();  // 25 pictures a second
    // Goes 40, 80, 120, 160, 200 and back to 40, so neighbouring pictures differ by at least 40,
    // well over the 20 that counts as a change below.
    film.brightness = [](int picture) { return static_cast<uint8_t>(40 + picture % 5 * 40); };
    player.SetClip(VideoClip::Load({"film", film.Make()}, "film"));
    const auto changesInASecond = [&] {
        player.Play();
        Watch(0.3);
        int changes = 0;
        // `shown` begins at 0, darker than any of the pictures, so the first frame counts as a
        // change as well.
        for (int frame = 0, shown = 0; frame < 100; ++frame) {
            Watch(0.01);
            const int now = player.Picture()->Read().At(32, 24).green;
            changes += std::abs(std::exchange(shown, now) - now) > 20;
        }
        player.Stop();
        return changes;
    };
    EXPECT_GT(changesInASecond(), 20);
    SwitchOn("calm");
    EXPECT_LE(changesInASecond(), 16);
}

TEST_F(Cinema, AFilmThatWasOnItsWayWhileThePhoneSleptGoesOnComing) {
    Listen(std::make_unique<ThreadedOutput>());
    std::promise<void> arrives;
    // Blocks whoever reads until the promise is kept, so the film stays on its way for as long as
    // the test wants.
    const auto read = [arrival = arrives.get_future().share(), bytes = TurnsBright().Make()] {
        arrival.wait();
        return bytes;
    };
    player.SetClip(std::make_shared<VideoClip>("slow", MediaSource{.address = "slow", .read = read}));
    player.Prepare();
    stage.Frame();
    stage.application.Suspend();
    // Far longer than the 30 s that the player allows for preparing: time asleep must not count,
    // or the story would hold `failed`.
    stage.Frame(3600);
    stage.application.Resume();
    stage.Frame();
    EXPECT_EQ(story, "");
    arrives.set_value();
    WaitUntilPrepared();
    EXPECT_EQ(story, "prepared ");
}

TEST(Film, LetsGoOfItsPicturesWhenItIsGivenUp) {
    Film film({.address = "film", .bytes = TurnsBright().Make()}, true);
    EXPECT_TRUE(StepUntil([&] { return film.Ready(); }, [] {}));
    film.Cancel();
    EXPECT_TRUE(StepUntil([&] { return film.Done(); }, [] {}));
    // The film lasts 2 s, so at 99 any picture still kept would be due.
    EXPECT_FALSE(film.Take(99)) << "others that were given up are kept until the next film";
}

TEST_F(Cinema, ADamagedFilmEndsInItsError) {
    auto whole = TurnsBright().Make();
    // Keeps the first third of the bytes. The film may open before the gap is noticed, which is
    // why `prepared failed` is accepted for this source alone.
    auto half = std::make_shared<std::vector<unsigned char>>(whole->begin(),
                                                             whole->begin() + static_cast<long>(whole->size() / 3));
    auto noise = std::make_shared<std::vector<unsigned char>>(20000, 'n');
    auto silent =
        TestMedia{.container = "wav", .soundCodec = "pcm_s16le", .sound = [](int64_t) { return 0.0f; }}.Make();
    const MediaSource cases[] = {
        {"cut off", half}, {"noise", noise}, {"only sound", silent}, {"there is no such file"}};
    for (const MediaSource& source : cases) {
        SCOPED_TRACE(source.address);
        story.clear();
        player.SetClip(std::make_shared<VideoClip>("damaged", source));
        player.Play();
        // Failures, too, wait for a frame and are not told inside Play.
        EXPECT_EQ(story, "");
        Watch(3);
        EXPECT_TRUE(story == "failed " || (story == "prepared failed " && source.bytes == half)) << story;
        EXPECT_FALSE(player.Prepared());
    }
}

}  // namespace
}  // namespace engine
