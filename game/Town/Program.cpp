#include "Town/Program.h"

#include <chrono>
#include <thread>

#include "MainGame/Logic/LoadingSceneEntry/LoadingSceneEntry.h"
#include "MainGame/MainGame.h"
#include "ServerConnection/Installation.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "audio/Audio.h"
#include "audio/AudioOutput.h"
#include "boot/GameServer.h"
#include "core/Log.h"
#include "core/Template.h"
#include "device/SystemDevice.h"
#include "device/SystemEvents.h"
#include "graphics/Scenery.h"
#include "motion/Tween.h"
#include "ui/Components.h"

namespace Town {

using namespace engine;
using namespace std::chrono;

static const char* Name = "午后小镇";

static std::string DataFolder(const ProgramOptions& options) {
    return options.data.empty() ? SystemDevice::DataFolder("afternoon-town") : options.data;
}

Program::Program(const ProgramOptions& given)
    : options(given),
      window(
          {.title = Name, .size = options.size, .offscreen = options.offscreen, .waitsForDisplay = !options.offscreen}),
      shaders(options.content + "/shaders"),
      renderer(window, shaders),
      content(options.content),
      data(DataFolder(options)),
      ui(application.Service<Interface>()) {
    const auto read = [this](const std::string& path) { return content.Read(path); };
    StartInterface(application, read, &shaders);
    application.Service<Assets>().Open(application, read);
    const auto kept = std::make_shared<Files>(DataFolder(options));
    application.Service<Catalog>().KeepIn(kept);
    Templates& templates = application.Service<Templates>();
    templates.modules = {"MainGame", "ReZazerove", "UI"};
    application.scenes.source = [&templates](const std::string& name) -> Scenes::Builder {
        const TemplateRef scene = templates.Scene(name);
        return scene ? [scene](Node& root) { scene->Instantiate(root); } : Scenes::Builder();
    };
    Device::Use(std::make_unique<SystemDevice>(window, data));
    ReZazerove::Installation::Current() = {kept, {"town.afternoon", "Afternoon", Name, Device::Current().Info().id}};
    Boot::GameServer::Current().address = options.server;
    if (!options.offscreen) application.Service<Audio>().SetOutput(SystemAudioOutput());
    application.phases.draw.Add({&application, [this] { Draw(); }});
    ui.drawsAllGlyphs = options.offscreen;
    ui.SetScreen(window.Size());
    Tweens::Current().longestStep = 0.05f;  // what opens while a screen still loads is seen moving
}

Program::~Program() = default;

void Program::Start() {
    application.scenes.Load("BootScene");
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
    Scenery& scenery = application.Service<Scenery>();
    scenery.SetScreen(window.Size());
    renderer.BeginFrame(application.clocks.Now(Clock::Scaled));
    renderer.Clear(Color::Hex(0xFFF6E6));
    scenery.Draw(renderer);
    ui.Draw(renderer);
    if (!looks.empty()) {
        const Bitmap picture = renderer.ReadPixels();
        for (const auto& look : std::exchange(looks, {})) look(picture);
    }
    renderer.EndFrame();
    window.Present();
}

Bitmap Program::Picture() {
    Bitmap picture;
    AfterDrawing([&](const Bitmap& drawn) { picture = drawn; });
    Frame();
    return picture;
}

}  // namespace Town
