/*
 * Turns a bare application into the game and draws its frames. Assemble sends all reading of
 * content through one function, opens interface and assets on it, and only then sorts scenes and
 * screens, because their names come from the opened package. Saves, certificates, network and
 * server follow, the network settings before whatever is derived from them. Each frame,
 * NeedsDrawing can be asked first and DrawGame draws; both bring the renderer up to date
 * themselves, so neither relies on the other having run.
 */
#include "boot/Assembly.h"

#include "ReZazerove/Development.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "audio/MediaNetwork.h"
#include "boot/GameServer.h"
#include "boot/StartLanguage.h"
#include "core/reflection/Template.h"
#include "device/Device.h"
#include "graphics/Screenshots.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/scenery/Scenery.h"
#include "motion/Tween.h"
#include "net/Network.h"
#include "ui/Components.h"
#include "ui/Interface.h"

namespace Boot {

namespace {
// Without a slash, find gives npos and the whole path comes back: "MoveCars/中央车站" gives
// "MoveCars", "BootScene" gives "BootScene".
std::string ModuleOf(const std::string& path) {
    return path.substr(0, path.find('/'));
}

// A scene is asked for by its name alone, also where it lies in a module's folder: scenes/MoveCars/中央车站.xml. A
// panel is looked for in the module of the scene in play, then in those that all share, last in those of other scenes;
// each with its rooms: screens/MainGame/Shop/ShopPanel.xml.
void FindScreensByFolder(Application& application) {
    const Shelf& package = *application.Service<Assets>().Package();
    std::map<std::string, std::string> scenes;
    std::set<std::string> withScenes, withScreens;
    for (const std::string& path : package.Names("scene")) {
        // For a path without a slash, npos + 1 wraps round to 0, so the key is the whole path. Of
        // two scenes with the same last name, the later one in the list wins.
        scenes[path.substr(path.rfind('/') + 1)] = path;
        withScenes.insert(ModuleOf(path));
    }
    // Screens that lie in no folder add nothing here. The set drops duplicates and leaves the
    // folders in alphabetical order.
    for (const std::string& path : package.Names("screen"))
        if (const size_t slash = path.rfind('/'); slash != path.npos) withScreens.insert(path.substr(0, slash));
    std::vector<std::string> folders(withScreens.begin(), withScreens.end());
    // Folders of modules without a scene of their own are the shared ones and move to the front.
    // The partition is stable, so both groups stay alphabetical.
    std::ranges::stable_partition(folders, [&](const std::string& in) { return !withScenes.contains(ModuleOf(in)); });

    Templates& templates = application.Service<Templates>();
    templates.modules = folders;
    // This function is called long after the local maps are gone, so it holds copies of them; only
    // the Templates service is held by reference.
    application.scenes.source = [&templates, scenes, folders](const std::string& name) -> Scenes::Builder {
        const auto found = scenes.find(name);
        // A name that is not in the map is tried as a path, so a scene can also be asked for with
        // its folder.
        const std::string path = found == scenes.end() ? name : found->second;
        const TemplateRef scene = templates.Scene(path);
        if (!scene) return {};
        return [&templates, folders, scene, own = ModuleOf(path)](Node& root) {
            scene->Instantiate(root);
            // Starts from the common order each time, so nothing of the scene before lingers. With
            // own = "MoveCars", the folders Bag, Common, MoveCars/Shop become MoveCars/Shop, Bag,
            // Common.
            templates.modules = folders;
            std::ranges::stable_partition(templates.modules,
                                          [&](const std::string& in) { return ModuleOf(in) == own; });
        };
    };
}
}  // namespace

ShaderLibrary::Read ShadersIn(std::shared_ptr<Files> content) {
    // The reader shares ownership of the content, so it stays usable after the caller has let go
    // of its own pointer.
    return [content = std::move(content)](const std::string& path, std::string& text) {
        auto found = content->Read("shaders/" + path);
        if (found) text = std::move(*found);
        // When the file is missing, text is left as it was and only the false tells of it.
        return found.has_value();
    };
}

void Assemble(Application& application, ShaderLibrary& shaders, const Surroundings& surroundings) {
    const auto content = surroundings.content;
    if (!content->Exists("index.xml"))
        throw std::runtime_error("there is no built content in " + content->Path("index.xml").value());
    ReZazerove::Development::Current().on = surroundings.debug;
    // Only this one path is swapped in a debug run; whoever asks for the table need not know which
    // edition is read.
    const auto read = [content, debug = surroundings.debug](const std::string& path) {
        return content->Read(debug && path == "data/GameConfigs.xml" ? "data/GameConfigsDebug.xml" : path);
    };
    StartInterface(application, read, &shaders);
    application.Service<Assets>().Open(application, read);

    FindScreensByFolder(application);

    const auto kept = std::make_shared<Files>(surroundings.data);
    // The network opens this one itself, so it must lie in a folder.
    constexpr auto Certificates = "certificates.pem";
    if (const auto trusted = content->Read(Certificates)) {
        // Without a kept copy, Read gives an empty optional, which differs from any text, so the
        // first start writes the file too. An equal copy is not written again.
        if (kept->Read(Certificates) != trusted) kept->Write(Certificates, *trusted);
        // On a full disk those of the version before are better than none.
        if (kept->Exists(Certificates))
            application.Service<NetworkSettings>().certificates = kept->Path(Certificates).value();
    }
    application.Service<NetworkSettings>().agent = "Afternoon/1.0";
    // The film options are made from the network settings, so certificates and agent have to be
    // set before this line.
    SetMediaNetwork(FilmOptions(application.Service<NetworkSettings>()));
    application.Service<Catalog>().KeepIn(kept);
    Installation::Current() = {kept, {"town.afternoon", "Afternoon", GameName, Device::Current().Info().id}};
    GameServer::Current().address = surroundings.server;
    // An empty language must not be saved, or it would replace the player's own choice.
    if (!surroundings.language.empty()) SaveLanguage(surroundings.language);

    Interface& ui = application.Service<Interface>();
    Scenery& scenery = application.Service<Scenery>();
    scenery.SetScreen(ui.Screen());
    // Asked anew whenever the scenery wants to know. Without a UIManager or an open page the
    // answer is no.
    scenery.isCovered = [] {
        const UIManager* panels = UIManager::Instance();
        const AbstractBasePanel* page = panels ? panels->Peek() : nullptr;
        return page && page->State() == PanelState::Paused;
    };
    ui.screenChanged.Add({&scenery, [&ui, &scenery] { scenery.SetScreen(ui.Screen()); }});
    // What opens while a screen still loads is seen moving. A frame that takes longer lets a game's clock run ahead.
    Tweens::Current().longestStep = 0.1f;
}

// Shared by the question and the drawing, so that both judge by the same quality and effects.
static void SetUp(Renderer& renderer, Application& application) {
    renderer.SetQuality(application.Service<Quality>());
    renderer.SetEffects(application.Service<Scenery>().FrameEffects());
}

bool NeedsDrawing(Renderer& renderer) {
    Application& application = Application::Current();
    SetUp(renderer, application);
    // A wanted screenshot asks for a frame even when nothing has changed, since DrawGame takes it
    // from freshly drawn pixels.
    return application.Service<Scenery>().NeedsDrawing(renderer) || Screenshots::Current().Wanted() ||
           application.Service<Interface>().NeedsDrawing(renderer);
}

void DrawGame(Renderer& renderer) {
    Application& application = Application::Current();
    SetUp(renderer, application);
    renderer.BeginFrame(application.clocks.Now(Clock::Scaled));
    renderer.DrawBelow(Color::Hex(0xFFF6E6), [&] { application.Service<Scenery>().Draw(renderer); });
    application.Service<Interface>().Draw(renderer);
    // Comes after scenery and interface, so the picture has both, and before the caller ends the
    // frame.
    if (Screenshots::Current().Wanted()) Screenshots::Current().Deliver(renderer.ReadPixels());
}

}  // namespace Boot
