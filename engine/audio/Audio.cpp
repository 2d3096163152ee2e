/*
 * Plays clips and sample sources in a fixed number of voice slots. Play and PlayAt fill a free
 * slot through Begin and return a Voice, which names the slot and its generation and changes it
 * later. Changes are queued by Changed and passed on by Flush, while the output's callback takes
 * frames from the clock and lets the mixer render them. Step, once a frame, moves the clock on,
 * starts what has loaded, frees what has ended and tries a lost output again.
 */
#include "audio/Audio.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "audio/AudioOutput.h"
#include "audio/AudioSource.h"
#include "audio/SoundStream.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

// All state lies here, on the main thread: where a voice stands follows from the clock, so positions, ends and
// pauses need no answer from the mixer. It only gets told, by whole states, what to render from now on.

namespace engine {

namespace {
// Below 2^53, about 9e15, so a double still counts single frames there and StateOf can turn it
// into an int64_t.
constexpr double Endless = 1e15;
constexpr float LowestPitch = 0.01f;
}  // namespace

Audio::Audio() : clocks(Application::Current().clocks), clock(clocks) {
    for (int i = 0; i < Mixer::Voices; ++i) free.push_back(i);
    auto& application = Application::Current();
    application.phases.input.Add({this, &Audio::Step});
    application.suspended.Add({this, &Audio::Suspend});
    application.resumed.Add({this, &Audio::Resume});
}

Audio::~Audio() {
    // The callback uses the clock, the mixer and the streams, so the output has to go before they
    // do.
    output.reset();
}

bool Audio::SetOutput(std::unique_ptr<AudioOutput> wanted) {
    output = std::move(wanted);
    if (!output) return true;
    realTime = !output->ByHand();
    streams = std::make_unique<StreamWorker>(realTime);
    clock.Align();
    return StartOutput();
}

// One that does not start stays, and is tried again like a device that is lost later.
bool Audio::StartOutput() {
    lastAttempt = clocks.RealNow();
    output->prompt = prompt;
    return output->isOpen = output->Start([this](float* out, int frames, double latency) {
        // An output driven by hand does not wait for a worker, so the streams are filled before
        // the mixer reads them.
        if (!realTime) streams->FillAll();
        int64_t first = clock.Take(frames, latency);
        mixer.Mix(out, frames, first);
    });
}

// ---- Voices ----

Voice Audio::Play(std::shared_ptr<const AudioClip> clip, const VoiceOptions& options, Delegate<void()> ended) {
    if (!clip) return {};
    return Begin({.state = State::Loading,
                  .whole = true,
                  .clip = std::move(clip),
                  .options = options,
                  .ended = std::move(ended)});
}

Voice Audio::PlayAt(double seconds, std::shared_ptr<const AudioClip> clip, const VoiceOptions& options,
                    Delegate<void()> ended) {
    if (!clip) return {};
    // Running from the outset, with a start that may lie ahead: unlike Play, this does not wait
    // for the source to be ready.
    return Begin({.state = State::Running,
                  .clip = std::move(clip),
                  .options = options,
                  .ended = std::move(ended),
                  .start = seconds * SampleRate});
}

Voice Audio::PlayAt(double seconds, std::shared_ptr<SampleSource> source, const VoiceOptions& options) {
    return Begin(
        {.state = State::Running, .source = std::move(source), .options = options, .start = seconds * SampleRate});
}

Voice Audio::Begin(Slot wanted) {
    if (free.empty()) {
        Log::Warning("[Audio] {} sounds at once: one more is left out", slots.size());
        return {};
    }
    // The longest free one first: whatever it last played has faded.
    int number = free.front();
    free.pop_front();
    Slot& slot = slots[static_cast<size_t>(number)];
    // Handles to the slot's former sound carry the old generation and so no longer find it.
    wanted.generation = slot.generation + 1;
    wanted.take = slot.take + 1;
    // The slot may still be queued from its release; without the flag it would be queued twice.
    wanted.unsent = slot.unsent;
    wanted.options.pitch = std::max(wanted.options.pitch, LowestPitch);
    // Counted before the slot is filled, or the sound would count itself among the others.
    wanted.share = ShareOf(wanted);
    slot = std::move(wanted);
    double frames = slot.clip ? static_cast<double>(slot.clip->Frames()) : Endless;
    // A start beyond the clip moves to its last frame: with 100 frames, 250 becomes 99.
    slot.from = std::clamp(std::round(slot.options.from * SampleRate), 0.0, frames - 1);
    slot.end = slot.options.loop ? Endless : frames;
    OpenSource(slot);
    StartIfReady(slot);
    Changed(slot);
    return Voice(this, number, slot.generation);
}

// Equal sounds that begin together add up wave on wave: five would crackle. So each further one is softer, and together
// they grow as different sounds do, by their power.
float Audio::ShareOf(const Slot& wanted) const {
    if (!wanted.clip || !wanted.whole) return 1;
    const double together = static_cast<double>(clock.Open()) - 0.01 * SampleRate;
    const auto others = std::ranges::count_if(slots, [&](const Slot& slot) {
        const bool begins = slot.state == State::Loading || (slot.state == State::Running && slot.start > together);
        return begins && slot.whole && slot.clip == wanted.clip && slot.options.pitch == wanted.options.pitch;
    });
    // The first gets 1, the second 0.41, the third 0.32; five together reach the root of 5, about
    // 2.24, instead of 5.
    return std::sqrt(static_cast<float>(others + 1)) - std::sqrt(static_cast<float>(others));
}

void Audio::Release(Slot& slot) {
    slot.state = State::Free;
    slot.clip.reset();
    slot.ended = {};
    ++slot.take;
    free.push_back(static_cast<int>(&slot - slots.data()));
    // The mixer may still read the source until it obeys this change, so it is handed on to be
    // kept that long.
    Changed(slot, std::move(slot.source));
}

void Audio::OpenSource(Slot& slot) {
    // Without an output there is no source. StartIfReady takes that as ready, so the voice still
    // runs and ends in its time.
    if (!slot.clip || !output) return;
    slot.source = slot.clip->Open(static_cast<int64_t>(slot.from));
    auto stream = std::dynamic_pointer_cast<SoundStream>(slot.source);
    if (!stream) return;
    streams->Add(stream);
    if (!realTime) streams->FillAll();
}

bool Audio::StartIfReady(Slot& slot) {
    if (slot.state != State::Loading || (slot.source && !slot.source->Ready())) return false;
    slot.state = State::Running;
    slot.start = static_cast<double>(clock.Open());
    return true;
}

double Audio::Place(const Slot& slot) const {
    if (slot.state == State::Loading) return slot.from;
    double now = slot.state == State::Paused ? slot.pausedAt : clock.Frame();
    // With from 0, start 1000 and pitch 0.5, frame 3000 is place 1000 in the clip. Ahead of the
    // start the result is below from, which Heard clamps.
    return slot.from + (now - slot.start) * slot.options.pitch;
}

double Audio::Heard(const Slot& slot) const {
    return std::clamp(Place(slot), slot.from, slot.end);
}

bool TextForm<std::shared_ptr<const AudioClip>>::Parse(std::string_view text, std::shared_ptr<const AudioClip>& clip) {
    const auto& find = Application::Current().Service<Audio>().findClip;
    clip = find && !text.empty() ? find(text) : nullptr;
    // Empty text means no clip and is valid; a name that finds nothing is not.
    return clip || text.empty();
}

// ---- To the mixer ----

VoiceState Audio::StateOf(const Slot& slot) const {
    VoiceState state;
    state.take = slot.take;
    // Loading, paused and free slots send only their take, with no source to render.
    if (slot.state != State::Running) return state;
    state.source = slot.source.get();
    state.start = std::llround(slot.start);
    state.from = slot.from;
    state.rate = slot.options.pitch;
    state.end = static_cast<int64_t>(slot.end);
    state.whole = slot.whole;

    const VoiceOptions& options = slot.options;
    float volume = options.muted ? 0 : std::clamp(options.volume, 0.0f, 1.0f) * slot.share;
    float blend = std::clamp(options.spatialBlend, 0.0f, 1.0f);
    float left = 1, right = 1;
    if (blend > 0) {
        // Full volume up to a distance of 1, then half of it with each doubling.
        float distance = std::max(glm::length(options.position), 1.0f), side = options.position.x / distance;
        // At position (2, 0, 0) and blend 1, distance is 2 and side is 1: left gets 0, right 0.5.
        // With x at 0 both get 1 / distance.
        left = 1 - blend + blend * std::min(1.0f, 1 - side) / distance;
        right = 1 - blend + blend * std::min(1.0f, 1 + side) / distance;
    }
    state.left = volume * left;
    state.right = volume * right;
    return state;
}

void Audio::Changed(Slot& slot, std::shared_ptr<SampleSource> replaced) {
    // A slot waits only once, and its state is read when it is sent, so several changes merge into
    // the latest.
    if (!slot.unsent) unsent.push_back(static_cast<int>(&slot - slots.data()));
    slot.unsent = true;
    // Each waiting slot becomes one change: with 10 sent and 2 waiting, the source may go once
    // change 12 is obeyed, as this slot's turn has then come.
    if (replaced) retired.push_back({mixer.Sent() + unsent.size(), std::move(replaced)});
    Flush();
}

void Audio::Flush() {
    while (!unsent.empty()) {
        Slot& slot = slots[static_cast<size_t>(unsent.front())];
        // If the mixer takes no more, the rest waits in order for the next change or Step.
        if (!mixer.Send(unsent.front(), StateOf(slot))) return;
        slot.unsent = false;
        unsent.pop_front();
    }
}

// ---- Once a frame ----

void Audio::Step() {
    clock.Update(clocks.Now(Clock::Real));
    // With no callback at work, changes would pile up and retired sources would stay.
    if (!output || !output->isOpen || suspended) mixer.Obey();
    Flush();
    while (!retired.empty() && retired.front().change <= mixer.Obeyed()) retired.pop_front();

    // The last block may have begun a little late.
    constexpr double Tail = 1024;
    // Called after the loop, since a listener may play or stop sounds and so change the slots.
    std::vector<Delegate<void()>> ended;
    for (Slot& slot : slots) {
        if (StartIfReady(slot)) {
            Changed(slot);
        } else if (slot.state == State::Running && Place(slot) >= slot.end + Tail * slot.options.pitch) {
            if (slot.ended) ended.push_back(std::move(slot.ended));
            Release(slot);
        }
    }
    for (const auto& call : ended) Guarded(call);

    if (!output || suspended) return;
    if (!output->isOpen || output->Lost())
        ReplaceLostDevice();
    else if (realTime && output->prompt != prompt)
        Restart();
}

void Audio::ReplaceLostDevice() {
    constexpr double Pause = 2;
    if (clocks.RealNow() - lastAttempt >= Pause) Restart();
}

void Audio::Restart() {
    output->Hold(true);
    clock.Align();
    StartOutput();
}

void Audio::Suspend() {
    if (!First(suspended)) return;
    if (output) output->Hold(true);
    clock.Freeze();
}

void Audio::Resume() {
    if (!std::exchange(suspended, false)) return;
    clock.Go();
    if (output) output->Hold(false);
}

// ---- Handles ----

Audio::Slot* Voice::Find() const {
    if (!audio) return nullptr;
    Audio::Slot& found = audio->slots[static_cast<size_t>(slot)];
    return found.state != Audio::State::Free && found.generation == generation ? &found : nullptr;
}

bool Voice::Alive() const {
    auto* slot = Find();
    // Past its end a voice is no longer alive, though Find still returns it until Step has let the
    // tail pass.
    return slot && audio->Place(*slot) < slot->end;
}

bool Voice::Playing() const {
    return Alive() && Find()->state != Audio::State::Paused;
}

void Voice::Stop() {
    if (auto* slot = Find()) audio->Release(*slot);
}

void Voice::Pause() {
    if (!Playing()) return;
    auto* slot = Find();
    slot->pausedAt = audio->clock.Frame();
    // A loading voice has no start yet. This keeps its place at from and lets Resume send it back
    // to Loading.
    if (slot->state == Audio::State::Loading) slot->start = slot->pausedAt;
    slot->state = Audio::State::Paused;
    ++slot->take;
    audio->Changed(*slot);
}

void Voice::Resume() {
    auto* slot = Find();
    if (!slot || slot->state != Audio::State::Paused) return;
    if (slot->whole && slot->pausedAt <= slot->start) {
        slot->state = Audio::State::Loading;  // nothing of it was heard yet
        audio->StartIfReady(*slot);
    } else {
        slot->state = Audio::State::Running;
        // The start moves by the length of the pause: started at 1000, paused at 5000 and resumed
        // at 9000, it becomes 5000, and the place is 4000 frames on as before.
        slot->start += audio->clock.Frame() - slot->pausedAt;
        slot->whole = false;
    }
    ++slot->take;
    audio->Changed(*slot);
}

double Voice::Time() const {
    auto* slot = Find();
    if (!slot) return 0;
    double place = audio->Heard(*slot);
    // Places count on through the rounds of a loop: 250 in a clip of 100 frames is heard at 50.
    if (slot->options.loop && slot->clip) place = std::fmod(place, static_cast<double>(slot->clip->Frames()));
    return place / SampleRate;
}

void Voice::SetPitch(float pitch) {
    auto* slot = Find();
    pitch = std::max(pitch, LowestPitch);
    if (!slot || slot->options.pitch == pitch) return;
    // What is mixed already keeps the old pitch; a start that lies ahead stays where it is.
    double open = slot->state == Audio::State::Paused ? slot->pausedAt : static_cast<double>(audio->clock.Open());
    if (slot->state != Audio::State::Loading && open > slot->start) {
        // The place reached so far becomes the new origin, or the new pitch would apply to the
        // past too: from 0 and start 1000 at pitch 1 become 2000 and 3000 when the open frame is
        // 3000.
        slot->from = std::round(slot->from + (open - slot->start) * slot->options.pitch);
        slot->start = open;
    }
    slot->options.pitch = pitch;
    audio->Changed(*slot);
}

void Voice::SetLoop(bool loop) {
    auto* slot = Find();
    if (!slot || !slot->clip || slot->options.loop == loop) return;
    slot->options.loop = loop;
    auto frames = static_cast<double>(slot->clip->Frames());
    // The current round is played out: at 250 in a clip of 100 frames the end becomes 300.
    slot->end = loop ? Endless : (std::floor(audio->Heard(*slot) / frames) + 1) * frames;
    audio->Changed(*slot);
}

template <class T>
void Voice::Set(T VoiceOptions::* option, const T& value) {
    auto* slot = Find();
    if (!slot || slot->options.*option == value) return;
    slot->options.*option = value;
    audio->Changed(*slot);
}

void Voice::SetVolume(float volume) {
    Set(&VoiceOptions::volume, volume);
}
void Voice::SetMuted(bool muted) {
    Set(&VoiceOptions::muted, muted);
}

}  // namespace engine
