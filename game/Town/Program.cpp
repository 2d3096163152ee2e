#include "Town/Program.h"

#include <chrono>
#include <thread>

#include "audio/Audio.h"
#include "audio/AudioOutput.h"
#include "boot/Assembly.h"
#include "core/Changes.h"
#include "device/SystemDevice.h"
#include "motion/Tween.h"
#include "ui/Audience.h"

namespace Town {

using namespace engine;
using namespace std::chrono;

static constexpr double HiddenFrameSeconds = 0.25;  // answers and saves still want to be seen to
static constexpr double StillFrameSeconds = 0.1;
static constexpr double StillAfterSeconds = 1;

static std::string DataFolder(const ProgramOptions& options) {
    return options.data.empty() ? SystemDevice::DataFolder("afternoon-town") : options.data;
}

Program::Program(const ProgramOptions& given)
    : options(given),
      window({.title = Boot::GameName,
              .size = options.size,
              .offscreen = options.offscreen,
              .waitsForDisplay = !options.offscreen,
              .staysUpright = true}),
      shaders(Boot::ShadersIn(options.content)),
      renderer(window, shaders),
      data(DataFolder(options)),
      ui(application.Service<Interface>()),
      events(window, ui) {
    Device::Use(std::make_unique<SystemDevice>(window, data));
    application.Service<Audience>().isLive = !options.offscreen;
    Boot::Assemble(application, shaders,
                   {options.content, DataFolder(options), options.server, options.language, options.debug});
    if (!options.offscreen) application.Service<Audio>().SetOutput(SystemAudioOutput());
    application.phases.draw.Add({&application, [this] { Draw(); }});
    ui.drawsAllGlyphs = options.offscreen;
}

Program::~Program() = default;

void Program::Start() {
    application.scenes.Load(Boot::FirstScene);
}

void Program::Frame() {
    application.Frame();
}

void Program::Run() {
    while (!application.Quitting()) {
        const auto start = steady_clock::now();
        const uint64_t drawnBefore = framesDrawn;
        Frame();
        if (application.Suspended()) {
            events.WaitForNews(HiddenFrameSeconds);
            continue;
        }
        // The display sets its own pace for frames that it shows. Only where that is faster than the game wants, or
        // nothing was shown, there is time to rest.
        const double pause = SecondsToNextFrame();
        if (application.targetFrameRate <= 0 && framesDrawn != drawnBefore) continue;
        const duration<double> left = duration<double>(pause) - (steady_clock::now() - start);
        if (left <= 2ms) continue;
        if (pause > 1.0 / 30)
            events.WaitForNews(left.count());
        else
            std::this_thread::sleep_for(left);
    }
}

// While something moves, frames follow one another. A second after that only what time or others bring is looked for:
// the next timer, the next beat while anything moves on those, and else ten times a second. Whatever is drawn is looked
// at once more right afterwards, so that a film or a movement that begins by itself is soon noticed.
double Program::SecondsToNextFrame() {
    const double now = application.clocks.Now(Clock::Real);
    const double shortest = 1.0 / (application.targetFrameRate > 0 ? application.targetFrameRate : 60);
    const bool isBeat = application.clocks.Beat() > 0;
    const bool drew = Changes(framesSeen, framesDrawn);
    if (isBeat) lastBeat = now;
    if (drew) lastDrawn = now;

    // One picture a second, such as a countdown's, is no movement yet.
    if (drew && !isBeat) drawnOffBeat[oldestOffBeat++ % drawnOffBeat.size()] = now;
    const bool moves = drawnOffBeat[oldestOffBeat % drawnOffBeat.size()] > now - StillAfterSeconds;
    if (moves || !ui.pointers.All().empty() || Tweens::Current().Moving() || wholeFrames.IsKeepingBack())
        lastMotion = now;

    if (drew || now < lastMotion + StillAfterSeconds) return shortest;
    const bool pleases = lastDrawn > now - StillAfterSeconds;
    const double longest = pleases ? lastBeat + Clocks::BeatSeconds - now : StillFrameSeconds;
    return std::max(shortest, std::min(longest, application.tasks.SecondsToNext()));
}

// What a frame that is kept back would have shown stands still until the eye has it: a window is seen opening however
// late its pictures are.
void Program::Draw() {
    Tweens& tweens = Tweens::Current();
    tweens.ResumeAll();
    if (application.Suspended() || (!events.TakeExposed() && !Boot::NeedsDrawing(renderer))) return;
    Boot::DrawGame(renderer);
    if (!wholeFrames.MayShow(renderer.EndFrame())) return tweens.PauseAll();
    window.Present();
    ++framesDrawn;
}

}  // namespace Town
