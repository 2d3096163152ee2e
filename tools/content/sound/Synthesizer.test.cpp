/*
 * Renders small scores written as XML text and checks the samples or the error that comes back.
 * The sound tests go from text through a parsed score to Synthesize, then measure pitch,
 * continuity across the loop point, or level, on the left channel alone. The last test stops at
 * parsing and compares the message of the thrown Mistake.
 */
#include "contentbuild/sound/Synthesizer.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>

namespace content {
namespace {

Score Read(const std::string& text) {
    const auto file = std::filesystem::temp_directory_path() / ("score-" + std::to_string(::getpid()) + ".xml");
    // The temporary stream closes at the end of this statement, so the text is written out before
    // Document opens the file.
    std::ofstream(file) << text;
    const Document document(file);
    std::filesystem::remove(file);
    return ReadScore(document, document.Root());
}

// How strongly a frequency sounds in the middle second.
double Strength(const Sound& sound, double frequency) {
    // Correlating with both cosine and sine makes the result independent of phase. The sound must
    // hold at least 72000 samples, as the loop doesn't check its length.
    double real = 0, imaginary = 0;
    for (int i = SampleRate / 2; i < SampleRate * 3 / 2; ++i) {
        const double turn = 2 * 3.14159265358979 * frequency * i / SampleRate;
        real += sound.left[i] * std::cos(turn), imaginary += sound.left[i] * std::sin(turn);
    }
    return std::hypot(real, imaginary);
}

TEST(Synthesizer, StringsAreInTune) {
    for (const auto& [note, frequency] : {std::pair("E2", 82.407), {"A4", 440.0}, {"B5", 987.767}}) {
        const Sound sound =
            Synthesize(Read("<score><voice play='pluck' decay='4'>" + std::string(note) + ":2</voice></score>"));
        // Tries 61 pitches a cent apart and keeps the strongest; at 12 cents, 440 Hz becomes about
        // 443.06.
        double best = 0, heard = 0;
        for (double cents = -30; cents <= 30; cents += 1) {
            const double strength = Strength(sound, frequency * std::pow(2, cents / 1200));
            if (strength > best) best = strength, heard = cents;
        }
        EXPECT_NEAR(heard, 0, 4) << note;
    }
}

TEST(Synthesizer, ALoopGoesOnWithoutASeam) {
    const Sound sound = Synthesize(Read(R"(<score loop="yes" room=".3" tempo="60">
        <voice play="bell" decay="2">-:1.8 C4:.2</voice></score>)"));
    // Two beats at tempo 60 last two seconds, 96000 samples. A wrong length must stop the test
    // here, because the lines below index into the sound.
    ASSERT_EQ(sound.left.size(), 2u * SampleRate);
    float step = 0;
    // The largest step between neighbours in the first 0.1 seconds is the yardstick for the jump
    // from last sample to first.
    for (size_t i = 1; i < 4800; ++i) step = std::max(step, std::abs(sound.left[i] - sound.left[i - 1]));
    EXPECT_GT(std::abs(sound.left[100]) + std::abs(sound.left[130]), 0.01f) << "the last note rings on at the start";
    EXPECT_LT(std::abs(sound.left.front() - sound.left.back()), step * 1.2f);
}

TEST(Synthesizer, MusicIsAsLoudAsItIsToldAndNeverPassesItsPeak) {
    const Sound sound = Synthesize(Read(R"(<score loop="yes" average="-16" peak="-9" tempo="120">
        <voice play="bell" decay="2">A4 C5 E5 A5</voice></score>)"));
    double loudest = 0, power = 0;
    for (const float value : sound.left) loudest = std::max(loudest, std::abs(double(value))), power += value * value;
    // Amplitude takes 20 times the logarithm, mean square 10 times: -9 dB is a peak near 0.355.
    EXPECT_NEAR(20 * std::log10(loudest), -9, 0.2);
    EXPECT_NEAR(10 * std::log10(power / double(sound.left.size())), -16, 1);
}

TEST(Score, TellsWhereItIsWrong) {
    const struct {
        const char *voice, *told;
    } cases[] = {
        {"<voice play='bell'>C4:3 | D4:1 |</voice>", "bar 1 does not end at the bar line"},
        {"<voice play='bell'>H4</voice>", "\"H4\" is no note"},
        {"<voice play='bell'>{gone}</voice>", "there is no phrase {gone}"},
        {"<voice play='flute'>C4</voice>", "play is none of"},
        {"<voice play='bell'>C4:4</voice><voice play='bell'>C4:3</voice>", "in a loop all voices end together"},
        {"<voice play='pluck' pattern='1'>X</voice>", "there is no chord \"X\""}};
    for (const auto& [voice, told] : cases) {
        try {
            Read(std::string("<score loop='yes'>\n") + voice + "</score>");
            ADD_FAILURE() << voice;
        } catch (const Mistake& mistake) {
            EXPECT_THAT(mistake.what(), testing::HasSubstr(std::string(".xml:2: error: ") + told));
        }
    }
}

}  // namespace
}  // namespace content
