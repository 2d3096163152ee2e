/*
 * Takes one film from preparing to its end: Prepare creates a Film, each update moves the pictures
 * that are due into one texture, and the audio clock tells where playback stands. While running,
 * the position is that clock minus `start`; otherwise it is the stored `position`, and Hold is
 * what switches from the first to the second. Commands only change the state, and the listeners
 * hear of the outcome from OnUpdate.
 */
#include "video/VideoPlayer.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "audio/SampleRing.h"
#include "core/Application.h"
#include "graphics/Texture.h"
#include "video/Film.h"

namespace engine {

namespace {
constexpr int PrepareLimit = 30;  // seconds

// Films that were given up while their thread was busy, such as with a slow server. Nobody waits for them.
class EndingFilms {
public:
    void Add(std::unique_ptr<Film> film) {
        film->Cancel();
        // Finished films are swept out when the next one is added, not at the moment they finish.
        std::erase_if(films, [](const auto& other) { return other->Done(); });
        films.push_back(std::move(film));
    }

private:
    std::vector<std::unique_ptr<Film>> films;
};

struct Streams {
    std::vector<Ref<VideoPlayer>> players;
};

Audio& Sounds() {
    return Application::Current().Service<Audio>();
}
}  // namespace

VideoPlayer::VideoPlayer() : picture(Texture::FromBitmap(Bitmap({1, 1}, Color::Hex(0x000000)), {.opaque = true})) {}
// Defined here because the unique_ptr needs the complete Film to delete it.
VideoPlayer::~VideoPlayer() = default;

void VideoPlayer::SetClip(std::shared_ptr<const VideoClip> value) {
    Stop();
    clip = std::move(value);
    address.clear();
    if (!clip) picture->Resize({1, 1});
}

void VideoPlayer::SetAddress(std::string value) {
    Stop();
    clip.reset();
    address = std::move(value);
}

// ---- Commands ----

void VideoPlayer::Prepare() {
    if (film) return;
    MediaSource source = clip ? clip->Source() : MediaSource{address};
    const bool runsFreely = Sounds().InRealTime() || source.Remote();
    film = std::make_unique<Film>(std::move(source), runsFreely);
    film->SetLoop(loop);
    auto& streaming = Application::Current().Service<Streams>().players;
    // Takes out dead players and this one, so that a player prepared again is listed once, and no
    // longer listed when it now has a clip.
    std::erase_if(streaming, [this](const auto& player) { return !player || player.Get() == this; });
    if (!clip) streaming.emplace_back(this);
    preparing = true;
    preparedBy = Application::Current().clocks.Now(Clock::Unscaled) + PrepareLimit;
}

void VideoPlayer::Play() {
    Prepare();
    if (state == State::Ended) SetTime(0);
    // Nothing runs yet: OnUpdate calls Run once the film is ready, so a Play during preparation is
    // remembered.
    state = State::Playing;
}

void VideoPlayer::Pause() {
    if (state != State::Playing) return;
    if (running) Hold(Position());
    state = State::Paused;
}

void VideoPlayer::Stop() {
    Hold(0);
    if (film) Application::Current().Service<EndingFilms>().Add(std::move(film));
    preparing = false;
    state = State::Stopped;
    round = 0;
}

void VideoPlayer::SetTime(double seconds) {
    if (!film) return;
    if (Seconds() > 0) seconds = std::min(seconds, Seconds());
    seconds = std::max(seconds, 0.0);
    // Standing there already: not every server can go back.
    if (!running && state != State::Ended && seconds == position) return;
    // The state stays Playing if it was, so OnUpdate runs the film again from here once it is
    // ready.
    Hold(seconds);
    film->Seek(position);
    if (state == State::Ended) state = State::Stopped;
    round = 0;
}

void VideoPlayer::SetVolume(float value) {
    voice.SetVolume(volume = std::clamp(value, 0.0f, 1.0f));
}

// ---- Readings ----

double VideoPlayer::Position() const {
    // Run puts the beginning a little into the future. Until then the clock gives less than
    // `position`, and the larger value keeps time from stepping back.
    return running ? std::max(position, Sounds().Now() - start) : position;
}

double VideoPlayer::Time() const {
    double length = film ? film->Round() : 0;
    // The position grows on through the rounds: 4.5 with rounds of 2 s reads as 0.5. After the end
    // no remainder is taken, or a film standing at its full length would read 0.
    return length > 0 && state != State::Ended ? std::fmod(Position(), length) : Position();
}

double VideoPlayer::Seconds() const {
    auto about = film ? film->Opened() : std::nullopt;
    return about ? about->seconds : clip ? clip->Seconds() : 0;
}

glm::ivec2 VideoPlayer::Size() const {
    auto about = film ? film->Opened() : std::nullopt;
    return about ? about->size : clip ? clip->Size() : glm::ivec2(0);
}

int VideoPlayer::SoundTracks() const {
    auto about = film ? film->Opened() : std::nullopt;
    return about ? about->soundTracks : 0;
}

int VideoPlayer::StreamsUnderWay() {
    int count = 0;
    for (const auto& player : Application::Current().Service<Streams>().players)
        count += player && player->film && player->film->RunsFreely() && player->film->Busy();
    return count;
}

// ---- Each frame ----

void VideoPlayer::OnUpdate() {
    if (!film) return;
    if (!calm || !running || Application::Current().clocks.Beat() > 0) Show();
    if (std::string reason = film->Error(); !reason.empty()) return Fail(reason);
    if (preparing) {
        if (film->Ready()) {
            Show();  // the first picture may have come only just now
            preparing = false;
            prepared();
        } else if (Application::Current().clocks.Now(Clock::Unscaled) > preparedBy) {
            Fail(fmt::format("nothing to show after {} s", PrepareLimit));
        }
        // A listener of `prepared` may have given up the film, so nothing below may touch it in
        // this call.
        return;
    }
    if (running)
        CheckEnd();
    else if (state == State::Playing && film->Ready())
        Run();
}

void VideoPlayer::Show() {
    double now = Position();
    while (true) {
        if (!film->RunsFreely()) film->CatchUp();
        auto next = film->Take(now);
        if (!next) return;
        shownUntil = next->end;
        film->Recycle(picture->Exchange(Size(), std::move(next->pixels)));
        if (film->RunsFreely()) return;
    }
}

void VideoPlayer::Run() {
    // The mixer is a little ahead of what is heard; this gives it the very first sample in time.
    constexpr double Lead = 0.05;
    double begin = Sounds().Now() + Lead;
    // With the clock at 10 and `position` at 2, the sound begins at 10.05 and `start` is 8.05; at
    // 11.05 the position is then 3.
    start = begin - position;
    running = true;
    if (auto sound = film->Sound())
        voice = Sounds().PlayAt(begin, std::move(sound), {.volume = volume, .from = position});
}

void VideoPlayer::Hold(double at) {
    voice.Stop();
    running = false;
    position = at;
}

void VideoPlayer::CheckEnd() {
    double now = Position();
    // A device that is lost reads nothing, and one that plays is ahead of this.
    if (auto sound = film->Sound()) sound->Pass(std::llround(now * SampleRate));
    if (auto end = film->End(); end && now >= *end) {
        // Counts within the last round: an end at 4 in round 1, with rounds of 2 s, leaves the
        // position at 2.
        Hold(*end - round * film->Round());
        state = State::Ended;
        ended();
        return;
    }
    constexpr double Patience = 0.25;
    // The pictures have run out, so sound and time go back to the end of the last one. The state
    // stays Playing, and OnUpdate runs on from there when the film is ready.
    if (now > shownUntil + Patience && !film->Ready()) Hold(shownUntil);
    if (double length = film->Round(); length > 0 && static_cast<int>(now / length) > round) {
        // Several rounds passed in one frame still give a single `ended`.
        round = static_cast<int>(now / length);
        ended();
    }
}

void VideoPlayer::Fail(const std::string& reason) {
    // Stopping comes first, so that a film which a listener starts is not stopped again.
    Stop();
    failed(reason);
}

REGISTER(VideoPlayer)

}  // namespace engine
