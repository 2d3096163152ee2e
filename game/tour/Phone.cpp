/*
 * Runs the game against a local server on a clock that is moved by hand. Frame is the heart of it:
 * it waits until requests, workers and pushes have settled, passes the same time to phone and
 * server, lets the game do one frame, reports its cost and draws if somebody wants a picture. Run,
 * RunUntil and Skip are built on it. Restart puts a new Application together over the same files
 * and clock, while Close and Kill end the old one with or without a chance to save. Window and
 * renderer come with the first drawing.
 */
#include "tour/Phone.h"

#include <epoxy/gl.h>

#include <ctime>
#include <optional>
#include <thread>

#include "boot/Assembly.h"
#include "core/Changes.h"
#include "core/WorkerPool.h"
#include "device/TestDevice.h"
#include "graphics/Screenshots.h"
#include "graphics/Window.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/gpu/Shader.h"
#include "net/Network.h"
#include "net/Turnstile.h"
#include "storage/Files.h"
#include "tour/FrameTimes.h"
#include "tour/ScratchFolder.h"
#include "ui/Audience.h"
#include "ui/Interface.h"
#include "video/VideoPlayer.h"

namespace Tour {

using namespace std::chrono;
namespace fs = std::filesystem;

namespace {

// This is 08:00 UTC. The server is made to stand at the same second, so both clocks agree from the
// start.
constexpr int64_t Beginning = 1'781'078'400;  // 10 June 2026, 16:00 in the town

// On the wall's clock. They are reached only when something is broken, however busy the machine is.
constexpr auto LongestWait = 120s, LongestWaitForPushes = 10s;

// Counts whole microseconds, so that thousands of small steps add up without rounding errors. Only
// Phone::Pass moves it.
struct HandTime final : TimeSource {
    microseconds passed{0};
    double Seconds() override { return duration<double>(passed).count(); }
    int64_t UtcMilliseconds() override { return Beginning * 1000 + duration_cast<milliseconds>(passed).count(); }
};

double MillisecondsOfThisThread() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return duration<double, std::milli>(seconds(time.tv_sec) + nanoseconds(time.tv_nsec)).count();
}

// Asks before it sleeps, so what holds already costs no time.
bool WaitOnTheWall(seconds longest, const std::function<bool()>& holds) {
    for (const auto end = steady_clock::now() + longest; !holds(); std::this_thread::sleep_for(200us))
        if (steady_clock::now() > end) return false;
    return true;
}

}  // namespace

// The order matters. Members are destroyed from the last to the first, so the application ends
// before the renderer, the window and the clock whose address it holds, and the scratch folder
// goes after all of them.
struct Phone::Inside {
    ScratchFolder scratch;
    const fs::path data = scratch.path / "data";
    HandTime time;
    std::optional<Window> window;  // from the first picture on
    const std::shared_ptr<Files> content = std::make_shared<Files>("build/content");
    ShaderLibrary shaders{Boot::ShadersIn(content)};
    std::optional<Renderer> renderer;
    std::optional<Application> application;
    std::size_t strangePushes = 0;  // what the server has said to others than this phone
    bool lies = false;              // on its side, because the game has asked for it
};

Phone::Phone(const Options& given)
    : server({.files = given.files, .approveLogins = true, .standsAt = Beginning}),
      options(given),
      inside(std::make_unique<Inside>()) {
    // The server comes first, because Restart hands its address to the game.
    server.Start();
    Restart();
    options.language.clear();  // from now on the phone remembers it, or the player's next choice
}

// Stands here because unique_ptr can delete Inside only where the struct is complete.
Phone::~Phone() = default;

Application& Phone::App() const {
    if (!inside->application) throw std::logic_error("the game is closed");
    return *inside->application;
}

Interface& Phone::Ui() const {
    return App().Service<Interface>();
}

TestDevice& Phone::Device() const {
    return static_cast<TestDevice&>(engine::Device::Current());
}

// ---- Time

void Phone::Frame() {
    WaitForWhatIsOnItsWay();
    Pass(frameSeconds);
    if (!isOnTheWall)  // for what the server's new second has brought
        WaitOnTheWall(LongestWaitForPushes, [this] { return PushesAreThere(); });
    // Processor time of this thread for the game's frame alone; the waiting before it and the
    // drawing after it are not counted.
    const double before = MillisecondsOfThisThread();
    App().Frame();
    App().Service<FrameTimes>().measured(MillisecondsOfThisThread() - before);
    TurnWithDevice();
    if (options.drawsEveryFrame || Screenshots::Current().Wanted()) Draw(nullptr);
}

void Phone::TurnWithDevice() {
    const ScreenOrientation asked = Device().Orientation();
    const bool lies = asked == ScreenOrientation::LandscapeLeft || asked == ScreenOrientation::LandscapeRight;
    // A screen of 1080x1920 that shall lie becomes 1920x1080; one that is wide already stays.
    // Resize runs a Frame that comes back here, but by then the new position is stored, so it goes
    // no deeper.
    if (Changes(inside->lies, lies) && (options.screen.x > options.screen.y) != lies)
        Resize({options.screen.y, options.screen.x});
}

void Phone::Run(double seconds) {
    for (const double end = Now() + seconds; Now() < end;) Frame();
}

bool Phone::RunUntil(const std::function<bool()>& holds, double seconds) {
    // The condition is asked before the first frame, and after the last one again before time is
    // called up.
    for (const double end = Now() + seconds; !holds(); Frame())
        if (Now() >= end) return false;
    return true;
}

void Phone::Skip(seconds time) {
    if (inside->application) WaitForWhatIsOnItsWay();
    Pass(static_cast<double>(time.count()));
    if (inside->application) Frame();
}

double Phone::Now() const {
    return inside->time.Seconds();
}

void Phone::Pass(double seconds) {
    // Rounded up once and then given to both clocks, so they do not drift apart: 1/60 s is 16,667
    // microseconds for each.
    const auto time = ceil<microseconds>(duration<double>(seconds));
    inside->time.passed += time;
    server.Pass(time);
}

void Phone::WaitForWhatIsOnItsWay() {
    if (isOnTheWall) {
        server.SendDueAnswers();
        return std::this_thread::sleep_for(duration<double>(frameSeconds));
    }
    const Network& network = App().Service<Network>();
    WorkerPool& workers = App().Service<WorkerPool>();
    const auto answered = [&] {
        // First: who gives up meanwhile must not be missing here and waiting there.
        const int asked = network.UnderWay() + VideoPlayer::StreamsUnderWay();
        return asked <= server.SendDueAnswers() && !workers.Busy();
    };
    // Whoever the turnstile lets through may bring new requests or jobs, so both waits are made
    // again until it lets nobody through.
    do {
        if (!WaitOnTheWall(LongestWait, answered)) throw std::runtime_error("a request or a worker's job does not end");
        // Pushes that fail to arrive are no error: the gap is remembered as meant for others. With
        // 7 said and 5 arrived it is 2, and from then on 8 said and 6 arrived counts as complete,
        // without another long wait.
        if (!WaitOnTheWall(LongestWaitForPushes, [this] { return PushesAreThere(); }))
            inside->strangePushes = server.Said() - App().Service<Network>().sockets.Arrived().value_or(0);
    } while (Turnstile::LetOneThrough());
}

bool Phone::PushesAreThere() {
    const auto arrived = App().Service<Network>().sockets.Arrived();
    const std::size_t said = server.Said();
    return arrived && (said == *arrived || said == *arrived + inside->strangePushes);
}

// ---- The game's life

void Phone::Close() {
    if (inside->application) App().Suspend();
    inside->application.reset();
}

// An application cannot end without being told, so what it writes while it ends is taken back.
void Phone::Kill() {
    const fs::path before = inside->scratch.path / "before";
    WaitForWhatIsOnItsWay();
    fs::copy(inside->data, before, fs::copy_options::recursive);
    inside->application.reset();
    // The folder has to be gone before the copy can take its name. Both lie in the scratch folder,
    // so a rename is enough.
    fs::remove_all(inside->data);
    fs::rename(before, inside->data);
}

void Phone::Restart() {
    Close();
    fs::create_directories(inside->data);
    Application& application = inside->application.emplace(&inside->time);
    application.Service<Audience>() = {.watches = options.drawsEveryFrame || options.judgesFrames, .isLive = true};
    TestDevice::Install().showsPages = false;
    Boot::Assemble(application, inside->shaders,
                   {inside->content, inside->data, server.Url(), options.language, options.debug});
    Ui().SetScreen(options.screen);
    if (options.boots) application.scenes.Load(Boot::FirstScene);
    // Still empty while Phone's constructor runs, so a derived class must make its first
    // preparations itself, as Player does.
    if (restarted) restarted();
}

void Phone::Suspend(seconds time) {
    // The frame after the cancelling lets the game see its fingers go before it is suspended.
    while (!Ui().pointers.All().empty()) {
        for (const Pointers::Pointer& finger : Ui().pointers.All()) Ui().pointers.Cancel(finger.id);
        Frame();
    }
    App().Suspend();
    App().focusChanged(false);
    WaitForWhatIsOnItsWay();
    Pass(static_cast<double>(time.count()));
    App().Resume();
    App().focusChanged(true);
    Frame();
}

void Phone::Resize(glm::ivec2 screen) {
    options.screen = screen;
    if (inside->window) inside->window->Resize(screen);
    Ui().SetScreen(screen);
    Frame();
}

void Phone::LoseContext() {
    if (inside->window) inside->window->RecreateContext();
}

// ---- Pictures

Bitmap Phone::Screenshot() {
    WorkerPool& workers = App().Service<WorkerPool>();
    if (options.drawsEveryFrame) WaitOnTheWall(LongestWait, [&] { return !workers.Busy(); });  // they decode pictures
    Bitmap picture;
    Draw(&picture);
    return picture;
}

FrameStatistics Phone::Glance() {
    OpenWindow();
    // OpenGL now drops primitives before they become pixels, while the renderer still goes through
    // the whole frame and counts. It needs a context, hence OpenWindow first, and must be switched
    // off again or the next screenshot would stay empty.
    glEnable(GL_RASTERIZER_DISCARD);
    const FrameStatistics frame = Draw(nullptr);
    glDisable(GL_RASTERIZER_DISCARD);
    return frame;
}

void Phone::OpenWindow() {
    if (inside->window) return;
    inside->window.emplace(Window::Options{.size = options.screen, .offscreen = true, .waitsForDisplay = false});
    inside->renderer.emplace(*inside->window, inside->shaders);
}

FrameStatistics Phone::Draw(Bitmap* into) {
    OpenWindow();
    const bool before = !First(Ui().drawsAllGlyphs);
    Boot::DrawGame(*inside->renderer);
    Ui().drawsAllGlyphs = before;
    // Read before Present, after which the content of the back buffer is no longer defined.
    if (into) *into = inside->renderer->ReadPixels();
    const FrameStatistics frame = inside->renderer->EndFrame();
    inside->window->Present();
    return frame;
}

}  // namespace Tour
