#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Component.h"
#include "core/Event.h"

namespace engine {
class VideoPlayer;
}

namespace MainGame {

struct FilmSource {
    int32_t videoId = 0;  // a lesson of the table, from the remote catalog
    std::string url;      // else streamed from here
    double startSeconds = 0;
};

//   Closed ─ Open ─→ Idle ─→ Loading ─→ Ready ─→ Playing ⇄ Paused
//                               ↑  ↘ Failed ←──────┘  └─→ Ended          Play goes on from everywhere
enum class FilmState : uint8_t { Closed, Idle, Loading, Ready, Playing, Paused, Ended, Failed };

// What all three players of lessons do: find the film, fetch it, prepare and play it, and keep the music quiet
// meanwhile. Every wait has a limit and ends in Failed, with a toast. Closed, it holds nothing and nothing of an
// earlier film reaches it. FilmView and FullscreenFilm, on nodes below it, show it.
class FilmPlayback : public Component {
public:
    void Open(FilmSource film);  // in place of the one before; nothing is loaded yet
    void Close();

    void Prepare();  // and stand on the first picture
    void Play();     // as soon as it can; after the end or a failure, from the beginning
    void TogglePause();
    void SkipToTail();  // for developers
    void SetVolume(float value);

    Event<> changed;   // the state
    Event<> finished;  // once each time that it has run to its end

    FilmState State() const { return state; }
    bool HasPicture() const { return state >= FilmState::Ready && state <= FilmState::Ended; }
    bool IsUnderWay() const { return state >= FilmState::Loading && state <= FilmState::Paused; }
    bool IsWaiting() const;  // for the film or the network
    float Aspect() const;    // width by height; 0 without a picture
    float Volume() const { return volume; }
    const VideoPlayer& Player() const { return *player; }

    // For the log: an address may be signed.
    std::string WithoutQuery(std::string text) const;
    static std::string FormatTime(double seconds);  // "01:15"

    std::string logName;    // of the screen that it plays for
    std::string retryHint;  // ends the log line of a failure
    float prepareTimeout = 15, configWaitSeconds = 15, debugSkipTailSeconds = 3;
    DESCRIBE(FilmPlayback, Component, logName, retryHint, prepareTimeout, configWaitSeconds, debugSkipTailSeconds)

protected:
    void OnBuilt() override;
    void OnUpdate() override;
    void OnDisabled() override { Halt(), state = FilmState::Closed; }

private:
    Task Load();
    TaskOf<std::string> FetchClip();  // why not, or nothing
    void OnPrepared();
    void Run();
    void JumpTo(double seconds);
    void OnEnded();
    void OnError(const std::string& message);
    void Fail(const std::string& reason);
    void Halt();
    void Enter(FilmState next);
    void PauseBgm();
    void ResumeBgm();

    Ref<VideoPlayer> player;
    FilmSource source;
    FilmState state = FilmState::Closed;
    TaskHandle loading;
    bool playOnPrepared = false, debugSeekPending = false;
    float volume = 1;
    MusicPause musicPause;

    double deadline = 0;                         // of fetching and preparing, in unscaled time
    double lastTime = 0, standingSeconds = 0;    // while it is meant to play
    bool hasMoved = false, probeLogged = false;  // since it was told to
};

}  // namespace MainGame
