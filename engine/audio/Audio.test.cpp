/*
 * Checks the sound service, its clock, clip loading and the decoder with sounds whose samples can
 * be computed, so that a wrong place shows as a wrong value. The fixture follows each rendered
 * block with one stage frame of equal length and records the left side, so an index into the
 * record is also a frame of the audio clock. Tests that put in a device of their own render
 * through that one, because the fixture's pointer still names the first output. The clock and
 * decoder tests need no service.
 */
#include "audio/Audio.h"

#include <gtest/gtest.h>

#include <cmath>

#include "audio/AudioOutput.h"
#include "audio/AudioSource.h"
#include "audio/SampleRing.h"
#include "audio/SoundDecoder.h"
#include "audio/TestMedia.h"
#include "core/WorkerPool.h"
#include "testing/Allocations.h"
#include "testing/Stage.h"

namespace engine {
namespace {

// An application whose sound is rendered by hand, a frame of 10 ms at a time.
struct Listening : ::testing::Test {
    // 480 frames are 10 ms at 48000 frames a second. Rendering and stage time must advance by the
    // same amount, or record and clock drift apart.
    static constexpr int Block = 480;
    Stage stage;
    Application& application = stage.application;
    Audio& audio = application.Service<Audio>();
    OfflineOutput* output = nullptr;
    std::vector<float> heard;  // the left side, from the clock's beginning
    Object owner;

    Listening() {
        // The service takes ownership; the raw pointer is kept so that Listen can ask for blocks.
        auto made = std::make_unique<OfflineOutput>();
        output = made.get();
        audio.SetOutput(std::move(made));
    }
    // Renders first and advances the stage afterwards, so what a test starts between two calls can
    // sound from the next recorded sample on. Time is rounded to whole blocks: 0.25 s gives 25.
    void Listen(double seconds) {
        for (auto blocks = std::llround(seconds * SampleRate / Block); blocks > 0; --blocks) {
            auto samples = output->Render(Block);
            for (size_t i = 0; i < samples.size(); i += 2) heard.push_back(samples[i]);
            stage.Frame(static_cast<double>(Block) / SampleRate);
        }
    }
    // Every sample tells its place.
    static float Level(int64_t frame) { return static_cast<float>(1000 + frame * 7 % 20000) / 32768; }
    // Levels run from 1000 to 20999, so no sample of the ruler is mistaken for silence. Frame 3000
    // gives 21000 % 20000 + 1000 = 2000. As 16-bit steps they survive the way through the clip
    // unchanged, which allows exact comparison.
    static std::shared_ptr<const AudioClip> Ruler(double seconds) {
        std::vector<int16_t> samples(static_cast<size_t>(seconds * SampleRate));
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = static_cast<int16_t>(std::lround(Level(static_cast<int64_t>(i)) * 32768));
        return std::make_shared<AudioClip>("ruler", std::move(samples), 1);
    }
    double Frames(double seconds) { return seconds * SampleRate; }
    // Rounds, because a start may fall between two samples.
    size_t Heard(double clock) { return static_cast<size_t>(std::llround(clock * SampleRate)); }
};

TEST_F(Listening, MusicStartsOnItsSampleAndKeepsItThroughPausesAndSuspension) {
    Listen(0.1);
    // Chosen to lie off both the block grid and the sample grid: from 0.1 s it is 0.5321 s, or
    // frame 25540.8, so the first sample is expected at 25541.
    const double start = audio.Now() + 0.4321;
    Voice music = audio.PlayAt(start, Ruler(8));
    Listen(0.5);
    const size_t first = Heard(start);
    ASSERT_EQ(heard[first - 1], 0);
    ASSERT_EQ(heard[first], Level(0));
    ASSERT_EQ(heard[first + 1000], Level(1000));

    // What a game computes from the clock and what is heard are the same, however often it stops.
    double origin = start;
    // `origin` is the clock time at which the music's first frame would have been heard without
    // pauses. Each pause moves it later by the time spent paused, and the last recorded sample
    // must then match the ruler at its distance from `origin`.
    for (double pause : {0.03, 1.01, 0.47}) {
        const double reached = audio.Now() - origin;
        music.Pause();
        Listen(pause);
        EXPECT_LT(std::abs(heard.back()), 1e-4f);
        music.Resume();
        origin = audio.Now() - reached;
        Listen(0.25);
        EXPECT_EQ(heard.back(), Level(static_cast<int64_t>(heard.size() - 1 - Heard(origin)))) << pause;
        EXPECT_NEAR(music.Time(), audio.Now() - origin, 1e-4);
    }

    // A minute passes for the stage while suspended, without any rendering. The clock must stand
    // still for it, which is why `origin` stays valid and needs no correction as it did after a
    // pause.
    const double before = audio.Now();
    application.Suspend();
    stage.Frame(60);
    EXPECT_NEAR(audio.Now(), before, 1e-9);
    application.Resume();
    Listen(0.25);
    EXPECT_NEAR(audio.Now(), before + 0.25, 1e-6);
    EXPECT_EQ(heard.back(), Level(static_cast<int64_t>(heard.size() - 1 - Heard(origin))));
}

TEST_F(Listening, AStartThatIsMissedBeginsInsideAndAnImmediateOneKeepsItsAttack) {
    Listen(0.1);
    // 0.05 s are already missed, so after another 0.1 s the last sample heard is the ruler's frame
    // 7200 - 1, not 4799.
    Voice late = audio.PlayAt(audio.Now() - 0.05, Ruler(1));
    Listen(0.1);
    EXPECT_EQ(heard.back(), Level(static_cast<int64_t>(Frames(0.15)) - 1));
    late.Stop();
    Listen(0.1);

    // The silence before this leaves nothing of the stopped voice in the mix, so the sample at
    // `now` belongs to the new sound alone. It must have its full level at once, without a fade.
    const size_t now = heard.size();
    audio.Play(Ruler(1));
    Listen(0.01);
    EXPECT_EQ(heard[now], Level(0));
}

TEST_F(Listening, EqualSoundsThatBeginTogetherDoNotCrackle) {
    const auto clip = std::make_shared<AudioClip>("loud", std::vector<int16_t>(SampleRate / 10, 10000), 1);
    constexpr float One = 10000.0f / 32768;
    audio.Play(clip);
    Listen(0.02);
    EXPECT_FLOAT_EQ(heard.back(), One);
    // Two voices that start at different times simply add up, here to about 0.61.
    audio.Play(clip);  // later, so it is a sound of its own
    Listen(0.01);
    EXPECT_FLOAT_EQ(heard.back(), 2 * One);
    Listen(0.2);
    // Five starts within one frame share their volume: the sum is the square root of 5 times one
    // sound, about 0.68. At full volume each they would reach 1.53, beyond full scale.
    for (int i = 0; i < 5; ++i) audio.Play(clip);
    Listen(0.01);
    EXPECT_NEAR(heard.back(), std::sqrt(5.0f) * One, 1e-4f);
}

TEST_F(Listening, AnotherBlockSizeWaitsUntilThePlayerIsBack) {
    // Claims to run in real time although the test still renders it, and counts its starts, which
    // shows when the service opens the output anew.
    struct Device : OfflineOutput {
        bool Start(Mix wanted) override {
            ++starts;
            Hold(false);
            return OfflineOutput::Start(std::move(wanted));
        }
        bool ByHand() const override { return false; }
        int starts = 0;
    };
    auto made = std::make_unique<Device>();
    Device& device = *made;
    audio.SetOutput(std::move(made));
    audio.Play(Ruler(2));
    // The wish for the prompt mode arrives while hidden and must wait: the frame in between
    // renders silence, two floats for each frame of the block.
    application.Suspend();
    audio.SetPrompt(true);
    stage.Frame();
    EXPECT_EQ(device.Render(Block), std::vector<float>(2 * Block)) << "nobody hears a game that is hidden";
    application.Resume();
    stage.Frame();
    EXPECT_TRUE(device.prompt);
    EXPECT_NE(device.Render(Block), std::vector<float>(2 * Block));
    // Both changes fall between two frames, so the service sees the same value as before. The two
    // starts counted are the one by SetOutput and the one after Resume.
    audio.SetPrompt(false);
    audio.SetPrompt(true);
    stage.Frame();
    EXPECT_EQ(device.starts, 2) << "the same game once more needs no other device";
}

TEST_F(Listening, ASoundReportsItsEndOnceAndOnlyWhenItEndsByItself) {
    int ends = 0;
    // All four voices share this counter. After 0.1 s only the fast one has ended, since 0.2 s at
    // pitch 4 last 0.05 s; the stopped one must never count.
    Delegate<void()> ended(&owner, [&ends] { ++ends; });
    Voice whole = audio.Play(Ruler(0.2), {}, ended);
    Voice stopped = audio.Play(Ruler(0.2), {}, ended);
    Voice fast = audio.Play(Ruler(0.2), {.pitch = 4}, ended);
    Voice loop = audio.Play(Ruler(0.2), {.loop = true}, ended);
    Listen(0.1);
    stopped.Stop();
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(fast.Alive());
    EXPECT_TRUE(whole.Playing());
    Listen(0.4);
    EXPECT_EQ(ends, 2);
    EXPECT_FALSE(whole.Alive());
    // 0.5 s have passed in a loop of 0.2 s: two full rounds and 0.1 s.
    EXPECT_NEAR(loop.Time(), 0.1, 1e-3);

    // A handle never reaches the sound that took its place.
    for (int i = 0; i < Mixer::Voices * 2; ++i) audio.Play(Ruler(0.2)).Stop();
    // After twice as many plays as there are slots, the old handles name slots that were used
    // again. Their generation no longer fits, so stopping `whole` must not touch this voice.
    Voice other = audio.Play(Ruler(0.2));
    whole.Stop();
    fast.SetVolume(0);
    EXPECT_TRUE(other.Playing());
    // The loop may now run out, which adds the third end. `other` ends too, but was given no
    // delegate.
    loop.SetLoop(false);
    Listen(0.5);
    EXPECT_EQ(ends, 3);
}

TEST_F(Listening, ASourceStopsWithItsNode) {
    Node& node = application.world.Scene().AddChild("music");
    auto& music = node.Add<AudioSource>();
    music.SetClip(Ruler(3));
    music.PlayAt(audio.Now());
    Listen(0.1);
    music.Pause();
    Listen(0.1);
    EXPECT_NEAR(music.Time(), 0.1, 1e-3);
    music.Resume();
    Listen(0.1);
    EXPECT_NEAR(music.Time(), 0.2, 1e-3);
    // Switching off and on again within one frame must still stop the sound, and being active
    // again does not restart it.
    node.SetActive(false);
    node.SetActive(true);
    Listen(0.1);
    EXPECT_EQ(heard.back(), 0);
}

// A tone that rises, so that a wrong place cannot look right.
float Siren(int64_t frame) {
    // The pitch is the derivative of the phase, 100 + 40t Hz: 100 Hz at the start and 340 Hz after
    // 6 s.
    const double t = static_cast<double>(frame) / SampleRate;
    return static_cast<float>(0.5 * std::sin(2 * M_PI * (100 * t + 20 * t * t)));
}

TEST_F(Listening, CompressedMusicIsExactFromAnyPlaceAndAcrossItsLoop) {
    struct Case {
        const char* container;
        const char* codec;
        double tolerance;
    };
    // Uncompressed sound is only rounded to 16 bits, a step of about 0.00003, so it gets a tight
    // limit. The lossy codecs need a wider one.
    for (auto [container, codec, tolerance] :
         {Case{"wav", "pcm_s16le", 1e-4}, {"ogg", "libvorbis", 0.03}, {"ogg", "libopus", 0.03}}) {
        SCOPED_TRACE(codec);
        constexpr double Length = 6;
        auto bytes = TestMedia{.container = container, .seconds = Length, .soundCodec = codec, .sound = Siren}.Make();
        WorkerPool workers(1);
        // A limit of 1 s forces the second clip to stream, while the default keeps the first in
        // memory. The third is decoded by the worker, whose reader refers to `bytes` of this
        // round; waiting until the pool is idle makes sure that the samples are there before the
        // voice starts.
        const std::pair<const char*, std::shared_ptr<const AudioClip>> clips[] = {
            {"in memory", AudioClip::Load({codec, bytes}, "siren")},
            {"streamed", AudioClip::Load({codec, bytes}, "siren", 1)},
            {"by a worker",
             AudioClip::DecodedBy(workers, {.address = codec, .read = [&] { return bytes; }}, "siren", Length, 1)}};
        while (workers.Busy()) std::this_thread::yield();
        for (const auto& [way, clip] : clips) {
            ASSERT_NEAR(clip->Seconds(), Length, 1e-3);
            const size_t began = heard.size();
            // Starting at 4.7 s of 6, the voice crosses the seam after 1.3 s and goes on to 0.7 s,
            // so one run covers both the seek and the loop.
            Voice voice = audio.Play(clip, {.loop = true, .from = 4.7});
            Listen(2);
            double worst = 0;
            for (size_t i = began + 2000; i < heard.size(); ++i) {
                // The start is frame 225600 of 288000, so 62400 samples later the place wraps to
                // 0.
                const auto place = static_cast<int64_t>(Frames(4.7) + static_cast<double>(i - began)) % clip->Frames();
                if (place < 500 || place > clip->Frames() - 500) continue;  // where the tone itself jumps
                worst = std::max<double>(worst, std::abs(heard[i] - Siren(place)));
            }
            EXPECT_LT(worst, tolerance) << way;
            voice.Stop();
            Listen(0.1);
        }
    }
    EXPECT_THROW(AudioClip::Load({"noise", std::make_shared<std::vector<unsigned char>>(5000, 'x')}, "noise"),
                 std::runtime_error);
}

// A phone that rings while the game starts gives it no device, and one that is lost reads nothing.
TEST(Audio, TriesADeviceThatIsNotThereAgainAndKeepsNoSoundForIt) {
    struct Device : OfflineOutput {
        bool isThere = false;
        int attempts = 0;
        // The comma counts the attempt before the result is decided, so failed ones are counted
        // too.
        bool Start(Mix mix) override { return ++attempts, isThere && OfflineOutput::Start(std::move(mix)); }
        bool Lost() const override { return !isThere; }
    };
    Stage stage;
    auto& audio = stage.application.Service<Audio>();
    auto made = std::make_unique<Device>();
    Device& device = *made;
    EXPECT_FALSE(audio.SetOutput(std::move(made)));

    for (int i = 0; i < 20; ++i) {
        // The test gives its only owning pointer away and watches through a weak one. With no
        // device rendering, the service itself has to let go of the source of a stopped voice.
        auto film = std::make_shared<SampleRing>(1, 0);
        const std::weak_ptr<SampleRing> kept = film;
        audio.PlayAt(audio.Now(), std::move(film)).Stop();
        stage.Run(0.5);
        EXPECT_TRUE(kept.expired());
    }
    // Ten seconds with about five attempts, the first by SetOutput included, mean a retry roughly
    // every two seconds.
    EXPECT_NEAR(device.attempts, 5, 1);
    device.isThere = true;
    const auto tone = std::make_shared<AudioClip>("tone", std::vector<int16_t>(SampleRate * 60, 8000), 1);
    const Voice voice = audio.Play(tone);
    // Longer than the pause between two attempts, so the device is running by now, and the tone of
    // 60 s is still far from its end.
    stage.Run(2.5);
    EXPECT_GT(device.Render(480).back(), 0.1f);
}

TEST(AudioClock, RunsSmoothlyWhateverTheDeviceDoes) {
    ManualTime time;
    Clocks clocks(time);
    AudioClock clock(clocks);
    constexpr int Block = 1024;
    constexpr double Quartz = 1.001;  // the device is a little fast, and asks in bursts of three
    double asked = 0, last = 0;
    for (int frame = 0; frame < 60 * 60; ++frame) {
        const double elapsed = frame % 7 == 0 ? 0.025 : 0.0145;
        time.seconds += elapsed;
        const bool lost = frame > 2000 && frame < 2200;
        double block = -1;
        // The device asks once three blocks are used up, about 64 ms, so most frames see no
        // request and leave `block` at -1. After the loss `asked` jumps forward, since the device
        // does not catch up on what it missed.
        if (const double consumed = clocks.RealNow() * SampleRate * Quartz; !lost && consumed > asked + 3 * Block) {
            asked = std::max(asked, consumed - 4 * Block);
            for (int i = 0; i < 3; ++i, asked += Block) {
                const auto first = static_cast<double>(clock.Take(Block, 0.04));
                if (i == 0) block = first;
            }
        }
        clock.Update(clocks.RealNow());
        if (block >= 0) {
            ASSERT_NEAR(block / SampleRate, clock.Frame() / SampleRate + 0.04, 0.05) << frame;
        }
        const double step = clock.Frame() - last;
        last = clock.Frame();
        // The clock may lean by 0.5 percent, so 0.6 leaves a little room: a frame of 14.5 ms is
        // 696 samples, give or take about 4.
        ASSERT_NEAR(step, elapsed * SampleRate, elapsed * SampleRate * 0.006) << frame;
    }
}

// A film repeats for hours, and its packets need not end where a block does.
TEST(SoundDecoder, KeepsOnlyWhatWaits) {
    const auto bytes = TestMedia{.container = "ogg", .seconds = 1, .soundCodec = "libopus", .sound = Siren}.Make();
    MediaFile file({"film", bytes});
    SoundDecoder decoder(*file.Sound(), file.Begin());
    AVPacket* packet = av_packet_alloc();
    constexpr int Block = 4097;
    const auto play = [&](int packets) {
        for (int i = 0; i < packets; ++i) {
            decoder.Feed(packet);
            while (decoder.Waiting() >= Block) decoder.Drop(Block);
        }
    };
    // One packet is fed again and again. The first 500 rounds let the buffers grow to their final
    // size; from then on any allocation would mean that played sound piles up.
    ASSERT_TRUE(file.Read(*packet));
    play(500);
    const size_t before = AllocationCount();
    play(8000);
    EXPECT_EQ(AllocationCount(), before);
    av_packet_free(&packet);
}

// As streams do between two programmes.
TEST(SoundDecoder, FollowsASoundThatGoesOverToAnotherForm) {
    // ADTS repeats its header with every frame, so two files can simply be joined, and the form
    // changes in the middle.
    const auto make = [](int channels) {
        return TestMedia{.container = "adts",
                         .seconds = 0.5,
                         .soundCodec = "aac",
                         .channels = channels,
                         .sound = [](int64_t frame) { return frame / 50 % 2 ? 0.5f : -0.5f; }}
            .Make();
    };
    const auto mono = make(1), stereo = make(2);
    for (const auto& [first, second] : {std::pair(mono, stereo), std::pair(stereo, mono)}) {
        // A copy, because both recordings are needed again for the opposite order.
        auto both = std::make_shared<std::vector<unsigned char>>(*first);
        both->insert(both->end(), second->begin(), second->end());
        EXPECT_NEAR(AudioClip::Load({"both", both}, "both")->Seconds(), 1, 0.1);
    }
}

}  // namespace
}  // namespace engine
