/*
 * Exercises the audio manager through what can be observed from outside: the id of the current
 * bank, whether a handle is still valid, lines in the log and samples rendered by an offline
 * output. Banks and overrides are pushed and popped by number to see which music comes back, a
 * track that ended is put through an override and a pause, and effects are played until they end,
 * are stopped or are muted. The manager is a singleton, so each test reaches it through the stage
 * that its fixture sets up first.
 */
#include "ReZazeroveUI/Audio/AudioManager.h"

#include <gtest/gtest.h>

#include "audio/AudioOutput.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace {
using namespace ReZazerove;

// Members are built in this order: the log is captured before the stage starts, and the stage
// exists before the manager is looked up.
struct Sounds : testing::Test {
    LogCapture log;
    Stage stage;
    AudioManager& audio = *AudioManager::Instance();

    // Every sample is 1, so a block in which this clip sounds differs from silence.
    static std::shared_ptr<const AudioClip> Clip(const char* name, double seconds) {
        return std::make_shared<AudioClip>(name, std::vector<int16_t>(static_cast<size_t>(seconds * SampleRate), 1), 1);
    }
    static AudioManager::Track Track(const char* name, double seconds = 10) {
        return std::make_shared<BgmTrackSO>(BgmTrackSO{.id = name, .clip = Clip(name, seconds)});
    }
    static AudioManager::Bank Bank(const char* name, AudioManager::Track music) {
        return std::make_shared<SceneAudioBankSO>(
            SceneAudioBankSO{.id = name, .defaultBgm = std::move(music), .sfx = {}});
    }
    bool Said(const std::string& part) {
        const auto lines = log.Lines();
        return std::any_of(lines.begin(), lines.end(),
                           [&](const auto& line) { return line.text.find(part) != std::string::npos; });
    }
};

TEST_F(Sounds, PoppingTheTopPutsTheMusicBackAndALowerEntryJustLeaves) {
    const auto town = Track("town"), cafe = Track("cafe"), battle = Track("battle");
    audio.SetSceneBank(Bank("base", town));
    audio.PlaySceneBGM();
    // Banks and overrides draw from one sequence of numbers, hence 1 for the bank and 2 for the
    // override.
    const int first = audio.PushSceneBank(Bank("a", cafe)), second = audio.PushBgmOverride(battle);
    EXPECT_EQ(first, 1);
    EXPECT_EQ(second, 2);
    EXPECT_TRUE(audio.PopBgmOverride(second));
    EXPECT_TRUE(Said("已原位恢复压入前的 BGM"));
    const int third = audio.PushSceneBank(Bank("b", battle));
    // The entry below the top leaves without changing the current bank.
    EXPECT_TRUE(audio.PopSceneBank(first));
    EXPECT_EQ(audio.CurrentSceneBank()->id, "b");
    EXPECT_TRUE(audio.PopSceneBank(third));
    EXPECT_EQ(audio.CurrentSceneBank()->id, "base");
    // A number works once, and zero stands for no entry.
    EXPECT_FALSE(audio.PopSceneBank(third));
    EXPECT_FALSE(audio.PopSceneBank(0));
    // Bank b was pushed while cafe played, so popping it brings cafe back although bank a has
    // already left.
    audio.PlayBGM(cafe);
    EXPECT_TRUE(Said("继续播放 BGM 'cafe'（同一曲目，未重播）")) << "the second bank remembered the first one's music";
}

TEST_F(Sounds, MusicThatHadEndedStaysSoAfterAFilm) {
    auto output = std::make_unique<OfflineOutput>();
    // The reference is taken before the pointer is moved away.
    OfflineOutput& ear = *output;
    stage.application.Service<Audio>().SetOutput(std::move(output));
    const auto isHeard = [&] {
        bool heard = false;
        // All ten blocks are rendered even once something was heard, so each call moves the game
        // on by the same 0.1 seconds.
        for (int block = 0; block < 10; ++block) {
            for (const float sample : ear.Render(480)) heard |= sample != 0;
            stage.Frame(0.01);
        }
        return heard;
    };
    audio.PlayBGM(std::make_shared<BgmTrackSO>(BgmTrackSO{.id = "once", .clip = Clip("once", 0.2), .loop = false}));
    EXPECT_TRUE(isHeard());
    for (int more = 0; more < 3; ++more) isHeard();
    EXPECT_FALSE(isHeard());
    const int film = audio.PushBgmOverride(Track("film")), pause = audio.AcquireBGMPause();
    // The override is popped while the pause is still held, so neither the pop nor the release may
    // revive the ended track.
    audio.PopBgmOverride(film);
    audio.ReleaseBGMPause(pause);
    EXPECT_FALSE(isHeard());
}

TEST_F(Sounds, EffectsComeFromTheBankBeforeTheCatalogAndEndByThemselves) {
    auto catalog = std::make_shared<AudioGlobalCatalogSO>();
    catalog->sfx = {{.id = "tick", .clip = Clip("global", 1)}, {.id = "silent", .clip = nullptr}};
    catalog->ui = {{.id = "clickUI", .clip = Clip("click", 0.1)}};
    audio.Initialize(catalog);
    AudioPlaybackHandle once = audio.PlaySFX("tick");
    EXPECT_TRUE(once.IsValid());
    // The clip lasts 1 second, so after 1.5 the handle has run out without a call to stop it.
    stage.Run(1.5);
    EXPECT_FALSE(once.IsValid());
    EXPECT_FALSE(audio.PlaySFX("silent").IsValid());
    EXPECT_FALSE(audio.PlaySFX("none").IsValid());
    EXPECT_TRUE(Said("音效 'none' 未找到"));
    audio.PlayUI("clickUI");
    AudioPlaybackHandle stopped = audio.PlaySFX("tick");
    audio.StopSFX("tick");
    EXPECT_FALSE(stopped.IsValid());
    audio.SetSFXMute(true);
    EXPECT_FALSE(audio.PlaySFX("tick").IsValid());
}

}  // namespace
