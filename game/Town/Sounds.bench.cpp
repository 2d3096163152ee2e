/*
 * Compares the loudness of the sound effects with the music they are heard over, and works out how
 * much of each a phone's speaker would lose. The benchmark first goes through the packaged data
 * for the loudest music, then sets the effects of the global catalog and of each scene's bank
 * against the music that fits them. Ears has each clip decoded and filtered once and gathers the
 * results for its report. The music has to come first, since the effects are judged by its level.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <numbers>
#include <pugixml.hpp>
#include <set>

#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "assets/Assets.h"
#include "audio/SoundDecoder.h"
#include "testing/Bench.h"
#include "tour/Phone.h"

// How loud the built sounds are, at the volumes that the catalogs give them. Loudness is what an ear makes of it
// (ITU-R BS.1770): that of an effect over its loudest 0.4 s, or all of it if it is shorter; that of music on average.
namespace Town {
namespace {

using namespace ReZazerove;

const std::string Folder = "build/content-workshop/sounds/";  // also of those that are downloaded
constexpr double LongestMoment = 0.4;                         // seconds
constexpr double LowestOnPhone = 400;                         // Hz; a small speaker gives little below
constexpr double MostLostOnPhone = 10;                        // dB
constexpr size_t Named = 10;

// A second-order filter for a stream of samples. It carries two values over from one sample to the
// next, so each channel needs a copy of its own that starts from silence.
class Filter {
public:
    Filter(double b0, double b1, double b2, double a1, double a2) : b0(b0), b1(b1), b2(b2), a1(a1), a2(a2) {}
    static Filter HighPass(double frequency, double resonance) {
        const double turn = 2 * std::numbers::pi * frequency / SampleRate, width = std::sin(turn) / 2 / resonance;
        const double whole = 1 + width, edge = (1 + std::cos(turn)) / 2 / whole;
        return {edge, -2 * edge, edge, -2 * std::cos(turn) / whole, (1 - width) / whole};
    }
    double operator()(double in) {
        const double out = b0 * in + first;
        // The order matters: first takes in the old second before the next line replaces it.
        first = b1 * in - a1 * out + second;
        second = b2 * in - a2 * out;
        return out;
    }

private:
    double b0, b1, b2, a1, a2, first = 0, second = 0;
};

// These coefficients are fixed and fit one sample rate only, unlike those of HighPass, which are
// worked out from SampleRate.
const std::vector<Filter> Ear = {
    {1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585},
    {1, -2, 1, -1.99004745483398, 0.99007225036621}};

struct Loudness {
    double average, loudest, loudestOnPhone;  // dB
};

// The mean power of the loudest stretch of so many frames.
double Loudest(const std::vector<int16_t>& samples, const std::vector<Filter>& filters, size_t frames) {
    // Running sums of power make any stretch a single subtraction. Powers of 1, 2, 3 and 4 give
    // the sums 0, 1, 3, 6 and 10; for two frames the loudest stretch is then 10 - 3 = 7, a mean of
    // 3.5.
    std::vector<double> sum(samples.size() / 2 + 1);  // up to each frame
    for (size_t channel : {0, 1}) {
        std::vector<Filter> chain = filters;
        double total = 0;
        for (size_t i = 0; i + 1 < sum.size(); ++i) {
            double value = samples[2 * i + channel] / 32768.0;
            for (Filter& filter : chain) value = filter(value);
            // Both channels add to the same sums, so the power is that of the two together, not
            // their mean.
            sum[i + 1] += total += value * value;
        }
    }
    frames = std::min(frames, sum.size() - 1);
    // Keeps the logarithm finite for silence.
    double most = 1e-12;
    for (size_t end = frames; end < sum.size(); ++end) most = std::max(most, sum[end] - sum[end - frames]);
    return 10 * std::log10(most / static_cast<double>(frames));
}

Loudness Measure(const std::string& clip) {
    SoundReader reader({.address = Folder + clip + ".ogg"});
    std::vector<int16_t> samples(static_cast<size_t>(reader.Frames()) * 2);
    // Cut to the frames that were really read, or the zeros behind them would lower the average.
    samples.resize(static_cast<size_t>(reader.Read(samples.data(), reader.Frames())) * 2);
    std::vector<Filter> phone = Ear;
    for (double resonance : {0.541, 1.307})  // together they fall by 24 dB an octave
        phone.push_back(Filter::HighPass(LowestOnPhone, resonance));
    const auto moment = static_cast<size_t>(LongestMoment * SampleRate);
    return {Loudest(samples, Ear, samples.size() / 2), Loudest(samples, Ear, moment), Loudest(samples, phone, moment)};
}

double Decibels(double volume) {
    // A volume of 1 changes nothing, 0.5 takes off about 6 dB, and 0 gives minus infinity.
    return 20 * std::log10(volume);
}

struct Effect {
    std::string clip;
    double overMusic, lostOnPhone;  // dB
};

class Ears {
public:
    void Note(const std::vector<AudioEntryData>& sounds, double music) {
        for (const AudioEntryData& sound : sounds) {
            const Loudness& loudness = Of(sound.clip->Name());
            // An effect of -20 dB at volume 0.5 over music of -24 dB comes to -20 - 6 + 24 = -2,
            // so it lies under the music.
            const double over = loudness.loudest + Decibels(sound.volume) - music;
            const auto [known, isNew] =
                effects.try_emplace({sound.clip->Name(), sound.volume},
                                    Effect{sound.clip->Name(), over, loudness.loudest - loudness.loudestOnPhone});
            // A clip that is used at the same volume in several places keeps its worst case, the
            // one over the loudest music.
            known->second.overMusic = std::min(known->second.overMusic, over);
        }
    }
    double Music(const BgmTrackSO& track) { return Music(track.clip->Name(), track.volume); }
    double Music(const std::string& clip, double volume) {
        heard.insert(clip);
        return Of(clip).average + Decibels(volume);
    }
    bool HasHeard(const std::string& clip) const { return heard.contains(clip); }

    void Report() const {
        std::vector<Effect> sorted;
        for (const auto& [key, effect] : effects) sorted.push_back(effect);
        // Lowest first, so that the ten printed in any case are the hardest to hear. Further down,
        // only those that a phone loses are added.
        std::ranges::sort(sorted, {}, &Effect::overMusic);
        const auto report = [&](const char* name, auto isBad) {
            bench::Report(name, static_cast<double>(std::ranges::count_if(sorted, isBad)),
                          fmt::format("of {}", sorted.size()));
        };
        report("sound.effects_under_music", [](const Effect& effect) { return effect.overMusic < 0; });
        report("sound.lost_on_a_phone", [](const Effect& effect) { return effect.lostOnPhone > MostLostOnPhone; });
        for (size_t i = 0; i < sorted.size(); ++i)
            if (i < Named || sorted[i].lostOnPhone > MostLostOnPhone)
                fmt::print(stderr, "  {}: {:+.1f} dB to the music, a phone loses {:.1f}\n", sorted[i].clip,
                           sorted[i].overMusic, sorted[i].lostOnPhone);
    }

private:
    const Loudness& Of(const std::string& clip) {
        const auto known = measured.find(clip);
        // Measuring decodes and filters the whole clip, so the result is kept. The reference stays
        // good, since a map does not move its entries when others are added.
        return known != measured.end() ? known->second : measured.emplace(clip, Measure(clip)).first->second;
    }

    std::map<std::string, Loudness> measured;
    std::set<std::string> heard;
    std::map<std::pair<std::string, float>, Effect> effects;
};

// The songs of the gym are in no catalog; their volume is that of the scene's player.
double LoudestSong(Ears& ears) {
    pugi::xml_document gym;
    gym.load_file("build/content/scenes/MusicSword/健身房.xml");
    const double volume = gym.select_node("//@AudioSource.volume").attribute().as_double(1);
    double loudest = -100;
    for (const auto& file : std::filesystem::directory_iterator(Folder + "music")) {
        const std::string clip = "music/" + file.path().stem().string();
        // Songs already counted for a catalog are passed over. Music marks each one as heard, so
        // this works once, after the catalogs' tracks: a second call would find no song left and
        // return -100.
        if (!ears.HasHeard(clip)) loudest = std::max(loudest, ears.Music(clip, volume));
    }
    return loudest;
}

}  // namespace

BENCH(sound) {
    const Tour::Phone phone({.boots = false});
    Shelf& package = *phone.App().Service<Assets>().Package();
    Ears ears;
    std::map<std::string, std::shared_ptr<SceneAudioBankSO>> banks;
    double loudest = -100;
    for (const std::string& name : package.Names("data")) {
        if (const auto track = package.Find<BgmTrackSO>(name)) loudest = std::max(loudest, ears.Music(*track));
        if (const auto bank = package.Find<SceneAudioBankSO>(name)) {
            banks[name] = bank;
            if (bank->defaultBgm) loudest = std::max(loudest, ears.Music(*bank->defaultBgm));
        }
    }
    // What belongs to the whole game, or to a place without music of its own, is heard over any.
    const auto catalog = package.Find<AudioGlobalCatalogSO>(AudioGlobalCatalogSO::ResourcesPath);
    ears.Note(catalog->sfx, loudest);
    ears.Note(catalog->ui, loudest);
    for (const auto& [name, bank] : banks) {
        const double music = bank->defaultBgm ? ears.Music(*bank->defaultBgm) : loudest;
        ears.Note(bank->sfx, name == "MusicSword/Audio" ? LoudestSong(ears) : music);
    }
    ears.Report();
}

}  // namespace Town
