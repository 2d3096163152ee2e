#pragma once
#include <chrono>
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>

#include "core/Application.h"
#include "core/Log.h"
#include "graphics/FrameStatistics.h"
#include "localserver/LocalServer.h"

namespace engine {
struct Bitmap;
class Interface;
class TestDevice;
}  // namespace engine

namespace Tour {

using namespace engine;

struct Options {
    glm::ivec2 screen{1080, 1920};
    std::string language;  // "en-US", "zh-HK"; empty: the game's own choice
    bool boots = true;     // off: the game is put together, but no scene is loaded
    bool drawsEveryFrame = false;
    std::string pictures = "build/pictures";     // the folder for them
    std::string files = "build/content/remote";  // the folder of what the game downloads
    bool debug = false;                          // as with ./play --debug
    bool judgesFrames = false;                   // the first of each page must be whole
    bool watchesHands = false;                   // complains of those that point wrongly: roads do
};

// The whole game on a phone of its own, with a local server of its own. It begins on a Wednesday at four in the
// afternoon, and nothing happens before the first frame, so the server can be arranged after the phone is made.
//
// Time is the game's and passes by hand, for phone and server alike. Before each frame the phone waits for all that is
// on its way (answers, pushes, work on other threads) except for answers that the server delays. So a run is the same
// on a fast machine and on a busy one, and nobody sleeps.
class Phone {
public:
    explicit Phone(const Options& options = {});
    ~Phone();

    LogCapture log;
    localserver::LocalServer server;

    // Of the game that runs now; a restart makes new ones.
    Application& App() const;
    Interface& Ui() const;
    TestDevice& Device() const;

    // ---- Time, in seconds of the game
    double frameSeconds = 1.0 / 60;
    void Frame();
    // On: a frame takes its time on the wall and waits for nothing. For lines that swallow what is said on them.
    bool isOnTheWall = false;
    void Run(double seconds);
    // False when the time is up first.
    bool RunUntil(const std::function<bool()>& holds, double seconds = 30);
    // Leaps, within one frame; also while the game is closed. `server.MoveClock` would leave the phone behind.
    void Skip(std::chrono::seconds time);
    double Now() const;  // since the phone was made

    // ---- The game's life. The phone keeps its files.
    void Close();    // by the player: the game may save
    void Kill();     // by the system, without a word
    void Restart();  // closes it first if it runs
    void Suspend(std::chrono::seconds time);
    void Resize(glm::ivec2 screen);
    void LoseContext();  // of the GPU, as a phone that needs its memory takes it

    Bitmap Screenshot();
    // Draws what is to be seen now, but no pixel of it, and tells what that took.
    FrameStatistics Glance();

protected:
    Options options;
    std::function<void()> restarted;

private:
    void Pass(double seconds);
    void TurnWithDevice();
    void WaitForWhatIsOnItsWay();
    bool PushesAreThere();
    void OpenWindow();
    FrameStatistics Draw(Bitmap* into);

    struct Inside;
    std::unique_ptr<Inside> inside;
};

}  // namespace Tour
