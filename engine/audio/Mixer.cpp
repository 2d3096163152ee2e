#include "audio/Mixer.h"

#include <algorithm>
#include <cmath>

// A voice that stops, or goes on elsewhere in its sound, leaves a step in the wave, which is heard as a click.
// The sum of all steps is kept in `residue`, added back to the mix and let fade within a few milliseconds. So
// no voice needs a fade of its own, and a sound that begins at its beginning keeps its attack.

namespace engine {

namespace {
constexpr float Unit = 1.0f / 32768;

// The frames of a source one by one, for voices that do not run at its own speed.
struct Cursor {
    SampleSource& source;
    int64_t end;
    int64_t begin = 0;
    SampleSource::Span span = {nullptr, 0, 1};

    std::pair<float, float> At(int64_t frame) {
        if (frame >= end) return {0, 0};
        if (frame < begin || frame >= begin + span.frames) {
            begin = frame;
            span = source.At(frame);
        }
        if (!span.samples) return {0, 0};
        const int16_t* sample = span.samples + (frame - begin) * span.channels;
        return {sample[0], sample[span.channels - 1]};
    }
};

// Leaves everyday levels alone and bends what is louder than that, so that many sounds at once do not crackle.
float Limit(float value) {
    constexpr float Knee = 0.8f, Room = 1 - Knee;
    float size = std::abs(value);
    if (size <= Knee) return value;
    float over = (size - Knee) / Room;
    return std::copysign(Knee + Room * over / (1 + over), value);
}
}  // namespace

bool Mixer::Send(int voice, const VoiceState& state) {
    if (sent - obeyed.load(std::memory_order_acquire) == changes.size()) return false;
    changes[sent % changes.size()] = {voice, state};
    published.store(++sent, std::memory_order_release);
    return true;
}

void Mixer::Obey() {
    uint64_t last = published.load(std::memory_order_acquire), next = obeyed.load(std::memory_order_relaxed);
    for (; next != last; ++next) {
        const Change& change = changes[next % changes.size()];
        Voice& voice = voices[static_cast<size_t>(change.voice)];
        if (voice.state.take != change.state.take) voice.jumped = true;
        voice.state = change.state;
    }
    obeyed.store(next, std::memory_order_release);
}

void Mixer::Mix(float* out, int frames, int64_t clock) {
    Obey();
    std::fill_n(out, frames * 2, 0.0f);
    for (Voice& voice : voices) {
        const VoiceState& state = voice.state;
        if (!state.source && !voice.jumped) continue;
        if (voice.jumped) {
            voice.delay = state.whole ? std::max<int64_t>(clock - state.start, 0) : 0;
            voice.left = state.left;
            voice.right = state.right;
        }
        float before[4] = {out[0], out[1], out[2 * frames - 2], out[2 * frames - 1]};
        float lastLeft = voice.lastLeft, lastRight = voice.lastRight;
        if (state.source) Add(voice, out, frames, clock);
        voice.lastLeft = out[2 * frames - 2] - before[2];
        voice.lastRight = out[2 * frames - 1] - before[3];
        if (!voice.jumped) continue;
        voice.jumped = false;
        bool fromBeginning = state.from == 0 && state.start + voice.delay >= clock;
        residue[0] += lastLeft - (fromBeginning ? 0 : out[0] - before[0]);
        residue[1] += lastRight - (fromBeginning ? 0 : out[1] - before[1]);
    }

    constexpr float Fade = 0.98f, Inaudible = 1e-5f;
    for (int channel = 0; channel < 2; ++channel) {
        float& rest = residue[channel];
        for (int i = channel; i < frames * 2 && std::abs(rest) > Inaudible; i += 2, rest *= Fade) out[i] += rest;
        if (std::abs(rest) <= Inaudible) rest = 0;
    }
    for (int i = 0; i < frames * 2; ++i) out[i] = Limit(out[i]);
}

void Mixer::Add(Voice& voice, float* out, int frames, int64_t clock) {
    const VoiceState& state = voice.state;
    int64_t start = state.start + voice.delay;
    int first = static_cast<int>(std::clamp<int64_t>(start - clock, 0, frames));
    double place = state.from + static_cast<double>(clock + first - start) * state.rate;

    // A change of volume is spread over the block.
    float left = voice.left * Unit, right = voice.right * Unit;
    float leftStep = (state.left * Unit - left) / static_cast<float>(frames);
    float rightStep = (state.right * Unit - right) / static_cast<float>(frames);
    voice.left = state.left;
    voice.right = state.right;

    auto at = static_cast<int64_t>(place);
    if (state.rate == 1 && place == static_cast<double>(at)) {
        for (int i = first; i < frames && at < state.end;) {
            SampleSource::Span span = state.source->At(at);
            auto count = static_cast<int>(std::min({span.frames, state.end - at, static_cast<int64_t>(frames - i)}));
            if (span.samples) {
                const int16_t* sample = span.samples;
                const int step = span.channels, second = span.channels - 1;
                for (int k = i; k < i + count; ++k, sample += step) {
                    out[2 * k] += sample[0] * (left + leftStep * static_cast<float>(k));
                    out[2 * k + 1] += sample[second] * (right + rightStep * static_cast<float>(k));
                }
            }
            i += count;
            at += count;
        }
        return;
    }
    Cursor cursor{*state.source, state.end};
    for (int i = first; i < frames; ++i, place += state.rate) {
        at = static_cast<int64_t>(place);
        if (at >= state.end) break;
        auto part = static_cast<float>(place - static_cast<double>(at));
        auto [left0, right0] = cursor.At(at);
        auto [left1, right1] = cursor.At(at + 1);
        out[2 * i] += (left0 + (left1 - left0) * part) * (left + leftStep * static_cast<float>(i));
        out[2 * i + 1] += (right0 + (right1 - right0) * part) * (right + rightStep * static_cast<float>(i));
    }
}

}  // namespace engine
