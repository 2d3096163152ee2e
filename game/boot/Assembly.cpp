#include "boot/Assembly.h"

#include "ServerConnection/Installation.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "boot/GameServer.h"
#include "boot/StartLanguage.h"
#include "core/Template.h"
#include "device/Device.h"
#include "graphics/Renderer.h"
#include "graphics/Scenery.h"
#include "motion/Tween.h"
#include "ui/Components.h"
#include "ui/Interface.h"

namespace Boot {

void Assemble(Application& application, ShaderLibrary& shaders, const Surroundings& surroundings) {
    const auto content = std::make_shared<Files>(surroundings.content);
    if (!content->Exists("index.xml")) throw std::runtime_error("there is no built content in " + surroundings.content);
    const auto read = [content](const std::string& path) { return content->Read(path); };
    StartInterface(application, read, &shaders);
    application.Service<Assets>().Open(application, read);

    Templates& templates = application.Service<Templates>();
    templates.modules = {"MainGame", "ReZazerove", "UI"};
    application.scenes.source = [&templates](const std::string& name) -> Scenes::Builder {
        const TemplateRef scene = templates.Scene(name);
        return scene ? [scene](Node& root) { scene->Instantiate(root); } : Scenes::Builder();
    };

    const auto kept = std::make_shared<Files>(surroundings.data);
    application.Service<Catalog>().KeepIn(kept);
    Installation::Current() = {kept, {"town.afternoon", "Afternoon", GameName, Device::Current().Info().id}};
    GameServer::Current().address = surroundings.server;
    if (!surroundings.language.empty()) SaveLanguage(surroundings.language);

    Interface& ui = application.Service<Interface>();
    Scenery& scenery = application.Service<Scenery>();
    scenery.SetScreen(ui.Screen());
    ui.screenChanged.Add({&scenery, [&ui, &scenery] { scenery.SetScreen(ui.Screen()); }});
    Tweens::Current().longestStep = 0.05f;  // what opens while a screen still loads is seen moving
}

void DrawGame(Renderer& renderer) {
    Application& application = Application::Current();
    renderer.BeginFrame(application.clocks.Now(Clock::Scaled));
    renderer.Clear(Color::Hex(0xFFF6E6));
    application.Service<Scenery>().Draw(renderer);
    application.Service<Interface>().Draw(renderer);
}

}  // namespace Boot
