/*
 * Draws a named screen offscreen into a PNG, collects the mistakes found in the content, and
 * prints the names by which screens can be asked for. Look runs a local server beside the program,
 * makes the screen below a fresh canvas, lets it play for a while and saves the picture. The
 * server and the rewriting of locations are set up before the screen is made, so that its first
 * download already finds them.
 */
#include "Town/Look.h"

#include <cstdio>
#include <filesystem>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "core/Template.h"
#include "localserver/LocalServer.h"

namespace Town {

using namespace engine;

// Screens are named as they are below content/screens, or by their last part: LoginPanel, Gallery/Buttons.
static TemplateRef FindScreen(Templates& templates, const std::string& name) {
    if (TemplateRef screen = templates.Screen(name)) return screen;
    return templates.Panel(name);
}

bool Look(ProgramOptions options, const std::string& name, const std::string& file) {
    options.offscreen = true;
    // The default size stands for "not given", so a caller who asks for exactly that size gets the
    // tall picture too.
    if (options.size == ProgramOptions().size) options.size = {1080, 1920};
    // What would be downloaded lies in the built content already.
    localserver::LocalServer server({.files = options.content + "/remote"});
    server.Start();
    Program program(options);
    // Only the part after the last slash counts: a/b/film.mp4 is asked for as /files/film.mp4.
    // Without a slash, npos + 1 wraps to 0 and the whole location is kept.
    program.application.Service<Catalog>().transformLocation = [&](const std::string& location) {
        return server.Url() + "/files/" + location.substr(location.rfind('/') + 1);
    };
    const TemplateRef screen = FindScreen(program.application.Service<Templates>(), name);
    if (!screen) return std::fprintf(stderr, "There is no screen %s; ./look --list names them.\n", name.c_str()), false;
    Node& root = program.application.world.Scene().AddChild("look", Node::Shape::Rectangle);
    root.Add<Canvas>();
    auto& panels = root.Add<ReZazerove::UIManager>();
    try {
        // The first copy only tells whether the screen is a panel. A panel is removed and made
        // anew by the manager, under the name that Show then looks up: Gallery/Buttons becomes
        // Buttons.
        if (screen->Instantiate(root).Get<ReZazerove::AbstractBasePanel>()) {
            root.Children().back()->SetActive(false);
            Destroy(*root.Children().back());
            panels.InstantiatePanel(*screen, name.substr(name.rfind('/') + 1));
            panels.Show(name.substr(name.rfind('/') + 1));
        }
    } catch (const ContentError& error) {
        return std::fprintf(stderr, "%s\n", error.what()), false;
    }
    // Opening movements come to rest, and films begin.
    const Clocks& clocks = program.application.clocks;
    for (const double end = clocks.RealNow() + 3; clocks.RealNow() < end;) program.Frame();
    if (!SavePng(program.Picture(), file)) return false;
    std::printf("%s\n", file.c_str());
    return true;
}

bool CheckContent(ProgramOptions options) {
    options.offscreen = true;
    Program program(options);
    const std::vector<std::string> mistakes = program.application.Service<Assets>().Check();
    for (const std::string& mistake : mistakes) std::fprintf(stderr, "content/%s\n", mistake.c_str());
    return mistakes.empty();
}

void ListLooks(const std::string& content) {
    const std::filesystem::path folder = std::filesystem::path(content) / "screens";
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".xml")
            std::printf("%s\n", entry.path().lexically_relative(folder).replace_extension().c_str());
}

}  // namespace Town
