#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "assets/Catalog.h"
#include "tour/Road.h"

using namespace ReZazerove;

// A film from the remote catalog, seen twice: what it needs is there once, and goes with it.
ROAD("adverts") {
    player.See("LoginPanel");
    player.Run(2);
    const Catalog& catalog = player.App().Service<Catalog>();
    const auto open = catalog.OpenBundles();
    std::map<std::string, int> heldAfterFirst;
    for (const char* name : {"advert", "advert-again"}) {
        const auto earned = std::make_shared<std::optional<bool>>();
        MiniGameAdPopupWindow::Show(
            {.onFinished = {&player.App(), [earned](bool reward) { *earned = reward; }}, .videoId = "cafe"});
        player.See("MiniGameAdPopupWindow");
        player.Run(2);
        player.Picture(name);
        player.Check(catalog.OpenBundles() != open, "an advert that plays needs its film");
        player.Await("the film ends", [&] { return earned->has_value(); }, 40);
        player.Check(**earned, "whoever sees the whole film earns the reward");
        player.Gone("MiniGameAdPopupWindow");
        player.Await("its film leaves the memory", [&] { return catalog.OpenBundles() == open; }, 3);
        if (heldAfterFirst.empty()) heldAfterFirst = catalog.Loads();
    }
    player.Check(catalog.Loads() == heldAfterFirst, "an advert that comes again holds more than the first time");
}
