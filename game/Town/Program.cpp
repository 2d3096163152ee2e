#include "Town/Program.h"

#include <chrono>
#include <thread>

#include "audio/Audio.h"
#include "audio/AudioOutput.h"
#include "boot/Assembly.h"
#include "device/SystemDevice.h"
#include "device/SystemEvents.h"

namespace Town {

using namespace engine;
using namespace std::chrono;

static std::string DataFolder(const ProgramOptions& options) {
    return options.data.empty() ? SystemDevice::DataFolder("afternoon-town") : options.data;
}

Program::Program(const ProgramOptions& given)
    : options(given),
      window({.title = Boot::GameName,
              .size = options.size,
              .offscreen = options.offscreen,
              .waitsForDisplay = !options.offscreen}),
      shaders(options.content + "/shaders"),
      renderer(window, shaders),
      data(DataFolder(options)),
      ui(application.Service<Interface>()) {
    Device::Use(std::make_unique<SystemDevice>(window, data));
    Boot::Assemble(application, shaders, {options.content, DataFolder(options), options.server, options.language});
    if (!options.offscreen) application.Service<Audio>().SetOutput(SystemAudioOutput());
    application.phases.draw.Add({&application, [this] { Draw(); }});
    ui.drawsAllGlyphs = options.offscreen;
    ui.SetScreen(window.Size());
}

Program::~Program() = default;

void Program::Start() {
    application.scenes.Load(Boot::FirstScene);
}

void Program::Frame() {
    application.Frame();
}

void Program::Run() {
    SystemEvents events(window, ui);
    while (!application.Quitting()) {
        const auto start = steady_clock::now();
        Frame();
        if (application.targetFrameRate <= 0) continue;
        // The display sets its own pace. Only where that is faster than the game wants, there is time to rest.
        const duration<double> left =
            duration<double>(1.0 / application.targetFrameRate) - (steady_clock::now() - start);
        if (left > 2ms) std::this_thread::sleep_for(left);
    }
}

void Program::Draw() {
    Boot::DrawGame(renderer);
    renderer.EndFrame();
    window.Present();
}

}  // namespace Town
