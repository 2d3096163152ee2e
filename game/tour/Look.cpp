/*
 * Puts one screen, or whatever a look script plays, on a fresh Player, lets it come to rest and
 * saves the picture as a PNG. Show chooses the way: a template that is found is made alone,
 * without a scene of the game; otherwise the first scene loads, a player logs in, and a script or
 * a panel takes over. What went wrong goes to stderr, so that Look leaves just the picture's name
 * on stdout. ListLooks prints names that Look takes.
 */
#include <algorithm>
#include <filesystem>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/DataStorage.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Catalog.h"
#include "boot/Assembly.h"
#include "boot/StartLanguage.h"
#include "core/reflection/Template.h"
#include "graphics/Bitmap.h"
#include "storage/Preferences.h"
#include "tour/Road.h"
#include "tour/Sight.h"
#include "tour/Tour.h"

namespace Tour {

namespace fs = std::filesystem;

namespace {

const fs::path Screens = "build/content/screens";

const Script* FindScript(const std::string& name) {
    for (const Script* look : Script::All(Script::Kind::Look))
        if (look->name == name) return look;
    return nullptr;
}

// Without a slash rfind gives npos, and npos + 1 is 0, so "LoginPanel" stays whole while
// "Gallery/Buttons" becomes "Buttons".
std::string KeyOfScreen(const std::string& name) {
    return name.substr(name.rfind('/') + 1);
}

// Screens are named as they are below content/screens, or by their last part: LoginPanel, Gallery/Buttons.
TemplateRef FindScreen(Player& player, const std::string& name) {
    Templates& templates = player.App().Service<Templates>();
    const TemplateRef screen = templates.Screen(name);
    return screen ? screen : templates.Panel(name);
}

// What every screen may count on, also without a game: a memory of the device's.
struct SampleMemory {
    Preferences preferences{*ReZazerove::Installation::Current().files};
    std::shared_ptr<ReZazerove::ServiceContainer> container = std::make_shared<ReZazerove::ServiceContainer>();
    SampleMemory() {
        using namespace ReZazerove;
        DataStorageRegistry::Register(std::make_shared<PreferenceStorageFactory>(preferences));
        container->Register<ILocalStorage>(DataStorageRegistry::Create("preferences"));
        ServiceContainer::SetDefault(container);
    }
};

Node& ShowSample(Player& player, const Template& screen, const std::string& key) {
    Boot::UseSavedLanguage();
    // Asked for only so that it exists: its constructor fills the default container before the
    // screen is made.
    player.App().Service<SampleMemory>();
    // What would be downloaded lies in the built content already.
    player.App().Service<Catalog>().transformLocation = [url = player.server.Url()](const std::string& location) {
        // Folders are dropped: "a/b/c.png" is fetched as /files/c.png from the player's own
        // server.
        return url + "/files/" + location.substr(location.rfind('/') + 1);
    };
    Node& root = player.App().world.Scene().AddChild("look", Node::Shape::Rectangle);
    root.Add<Canvas>();
    auto& panels = root.Add<ReZazerove::UIManager>();
    Node& made = screen.Instantiate(root);
    // Only an instance tells whether the template is a panel. A plain screen stays as it was made;
    // a panel is thrown away and made again through the UIManager, under the key by which it is
    // then shown.
    if (!made.Get<ReZazerove::AbstractBasePanel>()) return root;
    Destroy(made);
    panels.InstantiatePanel(screen, key);
    panels.Show(key);
    return root;
}

void Show(Player& player, const std::string& name, const std::string& phone) {
    if (const TemplateRef screen = phone.empty() ? FindScreen(player, name) : nullptr) {
        ShowSample(player, *screen, KeyOfScreen(name));
        return;
    }
    // Reached with a phone number, or when no template has the name. A script goes before a panel
    // of the same name, and a name without a script gets past the next check only if a number was
    // given.
    const Script* script = FindScript(KeyOfScreen(name));
    if (!script && phone.empty())
        throw std::invalid_argument("there is no screen " + name + "; ./look --list names them");
    player.App().scenes.Load(Boot::FirstScene);
    player.LogInAs(phone.empty() ? Returning : phone);
    script ? script->play(player) : void(player.Open(KeyOfScreen(name)));
}

}  // namespace

Node& ShowAlone(Player& player, const std::string& screen) {
    return ShowSample(player, *player.App().Service<Templates>().Screen(screen), KeyOfScreen(screen));
}

// False only if something threw while the screen was shown; texts that do not fit are printed but
// do not count. After such an exception the picture is still taken, of the state that was reached.
bool Look(const std::string& name, const std::string& file, const Wishes& wishes) {
    Player player({.screen = wishes.screen.value_or(Options().screen), .language = wishes.language, .boots = false});
    std::vector<std::string> remarks;
    bool shown = true;
    try {
        Show(player, name, wishes.phone);
        player.frameSeconds = 0.05;
        player.Run(3.5);  // opening movements come to rest, toasts leave, and films begin
        remarks = TextsThatDoNotFit();
    } catch (const std::exception& error) {
        remarks = {error.what()};
        shown = false;
    }
    for (const auto& lines : {player.Surprises(), player.Complaints(), remarks})
        for (const std::string& line : lines) fmt::print(stderr, "{}\n", line);
    if (!SavePng(player.Screenshot(), file)) throw std::runtime_error("cannot write " + file);
    fmt::print("{}\n", file);
    return shown;
}

void ListLooks() {
    std::vector<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(Screens))
        if (entry.path().extension() == ".xml")
            names.push_back(entry.path().lexically_relative(Screens).replace_extension());
    // A directory is walked in no particular order, so the files' names are sorted; the scripts
    // follow in the order of their own list.
    std::sort(names.begin(), names.end());
    for (const Script* look : Script::All(Script::Kind::Look)) names.emplace_back(look->name);
    for (const std::string& name : names) fmt::print("{}\n", name);
}

}  // namespace Tour
