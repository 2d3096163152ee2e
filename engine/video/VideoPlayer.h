#pragma once
#include <memory>
#include <string>

#include "audio/Audio.h"
#include "core/Component.h"
#include "video/VideoClip.h"

namespace engine {

class Film;
class Texture;

// Plays one film into a texture, with its sound. It goes by the clock of the audio, so it does not follow the time
// scale, stands still while the application is suspended, and waits when the network does.
//
// It needs an active node; switching that off stops the film.
class VideoPlayer : public Component {
public:
    VideoPlayer();
    ~VideoPlayer() override;

    // Either one takes the place of what was set before, and stops it. No clip: the picture is given up as well.
    void SetClip(std::shared_ptr<const VideoClip> value);
    const std::shared_ptr<const VideoClip>& Clip() const { return clip; }
    void SetAddress(std::string value);  // http(s)
    const std::string& Address() const { return address; }

    // Ends in `prepared`, with the first picture visible, or in `failed`.
    void Prepare();
    // Prepares first if need be. After the end it begins anew.
    void Play();
    void Pause();
    void Stop();  // gives up everything but the last picture

    // Always on the main thread and never inside the calls above. After `failed` the film is stopped.
    Event<> prepared;
    Event<> ended;  // of each round, when it loops
    Event<const std::string&> failed;

    bool Prepared() const { return film && !preparing; }
    bool Playing() const { return Prepared() && state == State::Playing; }
    bool Paused() const { return Prepared() && state == State::Paused; }

    double Time() const;
    void SetTime(double seconds);
    double Seconds() const;  // 0 when the film does not tell
    glm::ivec2 Size() const;
    int SoundTracks() const;
    void SetVolume(float value);  // 0 to 1

    // The same texture for the player's whole life: it takes on the size of each film.
    const std::shared_ptr<Texture>& Picture() const { return picture; }

    // The films from an address that are fetching their next pictures: who moves time by hand waits for them.
    static int StreamsUnderWay();

protected:
    void OnUpdate() override;
    void OnDisabled() override { Stop(); }

private:
    //   Stopped ─→ Playing ⇄ Paused
    //      ↑          ↓
    //      └─────── Ended          by another time, or by Play, which begins anew
    enum class State : uint8_t { Stopped, Playing, Paused, Ended };
    double Position() const;
    void Show();
    void Run();
    void Hold(double at);
    void CheckEnd();
    void Fail(const std::string& reason);

    std::shared_ptr<const VideoClip> clip;
    std::string address;
    float volume = 1;
    bool loop = false;
    bool calm = false;  // a backdrop: its pictures change on the beats, with all else that moves only to please

    std::shared_ptr<Texture> picture;
    std::unique_ptr<Film> film;
    State state = State::Stopped;  // as it was told; it may have to wait for its film all the same
    bool preparing = false;
    // Runs: shows what lies at Now - start. Else it stands at `position`, because it was told to or has to wait.
    bool running = false;
    double start = 0, position = 0, shownUntil = 0, preparedBy = 0;
    int round = 0;
    Voice voice;

    DESCRIBE(VideoPlayer, Component, clip, volume, loop, calm, Play, Stop)
};

}  // namespace engine
