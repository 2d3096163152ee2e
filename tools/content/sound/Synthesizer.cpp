// Seven small instruments and a room.
//
// Strings are Karplus-Strong: a short burst of noise runs round a delay line as long as the wave and loses its
// sharpness on the way, as a plucked string does. Bells and pads are sums of partials, wood and brushes are shaped
// noise. The room is a set of echoes that feed each other. Every note is computed by itself, so nothing here needs to
// be fast or to run live.
#include "contentbuild/sound/Synthesizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <numbers>
#include <random>
#include <span>

namespace content {
namespace {

constexpr double Pi = std::numbers::pi;

using Samples = std::vector<float>;

// The factor that brings a level down by 60 dB within that time.
double FadePerSample(double seconds) {
    return std::pow(0.001, 1 / (std::max(seconds, 0.001) * SampleRate));
}

// Removes what is sharper than `frequency`.
class Softener {
public:
    explicit Softener(double frequency) : share(1 - std::exp(-2 * Pi * frequency / SampleRate)) {}
    double operator()(double in) { return state += share * (in - state); }

private:
    double share, state = 0;
};

double Noise(std::minstd_rand& random) {
    return 2.0 * random() / std::minstd_rand::max() - 1;
}

Samples Pluck(const Note& note, const Part& part) {
    const double period = SampleRate / note.frequency;
    // The averaging below delays by half a sample; an all-pass filter gives the rest, or the string would be off key.
    const int length = int(period - 0.6);
    const double rest = period - 0.5 - length, tuning = (1 - rest) / (1 + rest);

    // The finger's softness rounds the burst off, twice over so that its end meets its start. Plucked at a fifth of the
    // length, a string lacks every fifth partial.
    std::minstd_rand random(unsigned(note.frequency * 16));
    const double sharpest = std::min(note.frequency * (3 + 7 * part.brightness), 500 + 5000 * part.brightness);
    Softener finger(sharpest), skin(sharpest);
    Samples noise(length), string(length);
    for (float& value : noise) value = float(Noise(random));
    for (int i = 0; i < 2 * length; ++i) string[i % length] = float(skin(finger(noise[i % length])));
    double power = 1e-9;
    for (int i = 0; i < length; ++i) {
        noise[i] = string[i] - string[(i + std::max(1, length / 5)) % length];
        power += noise[i] * noise[i] / length;
    }
    for (int i = 0; i < length; ++i) string[i] = float(noise[i] * 0.3 / std::sqrt(power));

    // High strings die sooner.
    const double ring = part.decay * std::clamp(std::pow(220 / note.frequency, 0.35), 0.5, 1.6);
    const double held = std::pow(FadePerSample(ring), period), damped = std::pow(FadePerSample(0.18), period);
    const int release = int(note.seconds * SampleRate), end = release + SampleRate / 3;
    const int touch = SampleRate / 400;
    Samples out(end);
    double before = 0, allPassIn = 0, allPassOut = 0;
    for (int i = 0, at = 0; i < end; ++i, at = (at + 1) % length) {
        const double value = string[at];
        out[i] = float(value * std::min(1.0, double(i) / touch));
        const double smooth = 0.5 * (value + before);
        before = value;
        allPassOut = tuning * (smooth - allPassOut) + allPassIn;
        allPassIn = smooth;
        string[at] = float(allPassOut * (i < release ? held : damped));
    }
    return out;
}

// Adds a tone: the height of a point that goes round by `turn` with each sample, each time a little nearer the middle.
void AddTone(std::span<float> out, double turn, double level, double start = 0, double fade = 1) {
    const double across = fade * std::cos(turn), up = fade * std::sin(turn);
    double x = level * std::cos(start), y = level * std::sin(start);
    for (float& sample : out) {
        sample += float(y);
        const double next = x * across - y * up;
        y = x * up + y * across;
        x = next;
    }
}

Samples Partials(const Note& note, double seconds, const std::vector<std::array<double, 3>>& partials) {
    constexpr double Heard = 2.5;  // in times of decay: what is left is 150 dB down
    Samples out(size_t(seconds * SampleRate));
    for (const auto& [ratio, level, decay] : partials) {
        if (note.frequency * ratio > SampleRate * 0.4) continue;
        const size_t length = std::min(out.size(), size_t(Heard * decay * SampleRate));
        AddTone(std::span(out).first(length), 2 * Pi * note.frequency * ratio / SampleRate, level, 0,
                FadePerSample(decay));
    }
    return out;
}

// A thumb piano: nearly a pure tone, with a short knock of the tine on top.
Samples Bell(const Note& note, const Part& part) {
    const double bright = part.brightness,
                 ring = part.decay * std::clamp(std::pow(520 / note.frequency, 0.4), 0.4, 1.6);
    Samples out = Partials(note, ring * 1.2,
                           {{1, 0.8, ring},
                            {2, 0.1 * bright, ring * 0.6},
                            {3.01, 0.16 * bright, ring * 0.3},
                            {5.4, 0.3 * bright, ring * 0.1},
                            {8.9, 0.12 * bright, 0.05}});
    for (int i = 0; i < 48; ++i) out[i] *= float(i) / 48;
    return out;
}

Samples Wood(const Note& note, const Part& part) {
    Samples out = Partials(note, part.decay * 2,
                           {{1, 0.7, part.decay},
                            {2.57, 0.4 * part.brightness, part.decay * 0.5},
                            {4.3, 0.25 * part.brightness, part.decay * 0.25}});
    std::minstd_rand random(7);
    Softener soft(1500 + 6000 * part.brightness);
    const double fade = FadePerSample(0.012);
    double knock = 0.5;
    for (size_t i = 0; i < out.size(); ++i, knock *= fade) out[i] += float(knock * soft(Noise(random)));
    for (int i = 0; i < 24; ++i) out[i] *= float(i) / 24;
    return out;
}

// Noise around the note's pitch that swells and fades: a shaker, paper, wind.
Samples Brush(const Note& note, const Part& part) {
    std::minstd_rand random(unsigned(note.at * 1000) + 3);
    Samples out(size_t((part.decay + 0.05) * SampleRate));
    Softener high(note.frequency * 1.6), higher(note.frequency * 1.6), low(note.frequency * 0.6);
    const double swell = part.decay * (1 - part.brightness) * 0.8 + 0.002;
    for (size_t i = 0; i < out.size(); ++i) {
        const double time = double(i) / SampleRate, noise = higher(high(Noise(random)));
        const double shape =
            time < swell ? time / swell : std::pow(0.001, (time - swell) / (part.decay + 0.05 - swell));
        out[i] = float(2.2 * shape * shape * (noise - low(noise)));
    }
    return out;
}

// Soft strings: three slightly different voices with few overtones.
Samples Pad(const Note& note, const Part& part) {
    const double rise = 0.35, fall = part.decay;
    Samples out(size_t((note.seconds + fall) * SampleRate));
    for (const double detune : {0.9975, 1.0, 1.0028}) {
        for (int partial = 1; partial <= 5; ++partial) {
            const double turn = 2 * Pi * note.frequency * detune * partial / SampleRate;
            const double level = 0.3 * std::pow(partial, -1.2 - 2 * (1 - part.brightness));
            AddTone(out, turn, level, detune * 900);
        }
    }
    for (size_t i = 0; i < out.size(); ++i) {
        const double time = double(i) / SampleRate, over = time - note.seconds;
        const double up = std::min(1.0, time / rise), down = over < 0 ? 1 : std::max(0.0, 1 - over / fall);
        out[i] *= float(up * up * (3 - 2 * up) * down * down);
    }
    return out;
}

// A skin that is struck: the tone falls to the note's pitch while it fades.
Samples Drum(const Note& note, const Part& part) {
    Samples out(size_t(part.decay * 1.2 * SampleRate));
    const double fade = FadePerSample(part.decay);
    double turn = 0, level = 0.9;
    for (size_t i = 0; i < out.size(); ++i, level *= fade) {
        const double time = double(i) / SampleRate;
        turn += 2 * Pi * note.frequency * (1 + (2 + 4 * part.brightness) * std::exp(-time * 45)) / SampleRate;
        out[i] = float(level * std::min(1.0, time * 1500) * std::sin(turn));
    }
    return out;
}

// An electric voice for dance music, low as a bass and high as a lead: it bites, mellows, and stops with its note.
Samples Reed(const Note& note, const Part& part) {
    std::vector<std::array<double, 3>> partials;
    for (double number = 1; number <= 4 + 12 * part.brightness; ++number)
        partials.push_back({number, (std::fmod(number, 2) == 1 ? 0.5 : 0.3) / number, part.decay / std::sqrt(number)});
    Samples out = Partials(note, std::min(note.seconds, part.decay), partials);
    const double rise = SampleRate / 300, fall = SampleRate / 25;
    for (size_t i = 0; i < out.size(); ++i)
        out[i] *= float(std::min({1.0, double(i) / rise, double(out.size() - i) / fall}));
    return out;
}

Samples Play(const Note& note, const Part& part) {
    switch (part.instrument) {
        case Instrument::Drum:
            return Drum(note, part);
        case Instrument::Pluck:
            return Pluck(note, part);
        case Instrument::Bell:
            return Bell(note, part);
        case Instrument::Wood:
            return Wood(note, part);
        case Instrument::Brush:
            return Brush(note, part);
        case Instrument::Pad:
            return Pad(note, part);
        case Instrument::Reed:
            return Reed(note, part);
    }
    return {};
}

// Eight echoes that never fall together, softened at every turn, then two all-pass filters that blur them.
class Room {
public:
    explicit Room(int spread) {
        static constexpr int Lengths[] = {1557, 1617, 1491, 1422, 1277, 1356, 1188, 1116};
        for (size_t i = 0; i < echoes.size(); ++i) echoes[i].assign(Lengths[i] * 12 / 11 + spread, 0.f);
        blurs[0].assign(605 + spread, 0.f);
        blurs[1].assign(480 + spread, 0.f);
    }

    float operator()(float in) {
        double sum = 0;
        for (size_t i = 0; i < echoes.size(); ++i) {
            float& slot = echoes[i][time % echoes[i].size()];
            sum += slot;
            soft[i] += 0.55f * (slot - soft[i]);
            slot = in + 0.80f * soft[i];
        }
        for (Samples& blur : blurs) {
            float& slot = blur[time % blur.size()];
            const double out = slot - sum * 0.5;
            slot = float(sum + slot * 0.5);
            sum = out;
        }
        ++time;
        return float(sum * 0.12);
    }

private:
    std::array<Samples, 8> echoes;
    std::array<float, 8> soft{};
    std::array<Samples, 2> blurs;
    size_t time = 0;
};

void AddRoom(Samples& channel, double share, int spread, bool loop) {
    Room room(spread);
    if (loop) {  // once round first: the room still sounds of the end when the start comes again
        for (const float value : channel) room(value);
    }
    for (float& value : channel) value += float(share) * room(value);
}

}  // namespace

namespace {

double Factor(double decibels) {
    return std::pow(10, decibels / 20);
}

void Amplify(Sound& sound, double gain) {
    for (Samples* channel : {&sound.left, &sound.right}) {
        for (float& value : *channel) value *= float(gain);
    }
}

// Turns the sound down around every moment that would pass the ceiling. The gain goes down and up again within a few
// milliseconds: the lowest that is needed nearby, averaged over the same time, which keeps it low enough.
void HoldBelow(Sound& sound, double ceiling) {
    const int size = int(sound.left.size()), reach = std::min(SampleRate / 250, size / 2);
    const auto around = [&](int i) { return (i % size + size) % size; };  // loops go on at their start
    std::vector<double> needed(size), lowest(size);
    for (int i = 0; i < size; ++i) {
        needed[i] = std::min(1.0, ceiling / std::max({std::abs(sound.left[i]), std::abs(sound.right[i]), 1e-6f}));
    }
    std::deque<int> falling;  // places within reach whose gains rise from front to back
    for (int i = -reach; i < size + reach; ++i) {
        while (!falling.empty() && needed[around(falling.back())] >= needed[around(i)]) falling.pop_back();
        falling.push_back(i);
        if (falling.front() < i - 2 * reach) falling.pop_front();
        if (i >= reach) lowest[i - reach] = needed[around(falling.front())];
    }
    double sum = 0;
    for (int i = -reach; i < reach; ++i) sum += lowest[around(i)];
    for (int i = 0; i < size; ++i) {
        sum += lowest[around(i + reach)];
        const float gain = float(std::min(1.0, sum / (2 * reach + 1)));
        sum -= lowest[around(i - reach)];
        sound.left[i] *= gain;
        sound.right[i] *= gain;
    }
}

void SetLoudness(Sound& sound, const Score& score) {
    double loudest = 1e-6, power = 1e-12;
    for (const Samples* channel : {&sound.left, &sound.right}) {
        for (const float value : *channel) {
            loudest = std::max(loudest, double(std::abs(value)));
            power += double(value) * value / double(2 * channel->size());
        }
    }
    const double ceiling = Factor(score.peak);
    if (!score.average) return Amplify(sound, ceiling / loudest);
    Amplify(sound, Factor(*score.average) / std::sqrt(power));
    HoldBelow(sound, ceiling);
}

}  // namespace

Sound Synthesize(const Score& score) {
    const size_t length = size_t(std::llround(score.seconds * SampleRate));
    Sound sound{Samples(length), Samples(length)};
    for (const Part& part : score.parts) {
        // Equal power: the middle is as loud as the sides.
        const double angle = (part.pan + 1) * Pi / 4;
        for (const Note& note : part.notes) {
            const Samples samples = Play(note, part);
            const size_t start = size_t(note.at * SampleRate);
            const double loudness = part.gain * note.loudness;
            const double left = loudness * std::cos(angle), right = loudness * std::sin(angle);
            if (!score.loop && sound.left.size() < start + samples.size()) {
                sound.left.resize(start + samples.size());
                sound.right.resize(start + samples.size());
            }
            size_t at = start % sound.left.size();
            for (const float sample : samples) {
                sound.left[at] += float(left * sample);
                sound.right[at] += float(right * sample);
                if (++at == sound.left.size()) at = 0;
            }
        }
    }
    if (score.room > 0 && !score.loop) {
        sound.left.resize(sound.left.size() + SampleRate);
        sound.right.resize(sound.left.size());
    }
    AddRoom(sound.left, score.room, 0, score.loop);
    AddRoom(sound.right, score.room, 23, score.loop);

    SetLoudness(sound, score);
    if (score.loop) return sound;

    // Silence at the end is cut, and the last of the sound faded, so that nothing clicks.
    size_t end = sound.left.size();
    while (end > 1 && std::abs(sound.left[end - 1]) < 3e-4f && std::abs(sound.right[end - 1]) < 3e-4f) --end;
    const size_t fade = std::min<size_t>(end, SampleRate / 200);
    for (Samples* channel : {&sound.left, &sound.right}) {
        channel->resize(end);
        for (size_t i = 0; i < fade; ++i) (*channel)[end - 1 - i] *= float(i) / float(fade);
    }
    return sound;
}

}  // namespace content
