/*
 * Plays the catalog's films through the advert window, one after another, and lets each run to its
 * end so that the reward is earned. The open bundles are noted before the first film: they must
 * differ while a film plays and be the same again once its window is gone. After a repeated film
 * the loads must equal those noted after its first showing.
 */
#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "assets/Catalog.h"
#include "tour/Road.h"

using namespace ReZazerove;

// All films of the remote catalog, one of them twice: what it needs is there once, and goes with it.
ROAD("adverts") {
    player.See("LoginPanel");
    player.Run(2);
    const Catalog& catalog = player.App().Service<Catalog>();
    const auto open = catalog.OpenBundles();
    std::map<std::string, int> heldAfterFirst;
    std::string before;
    for (const std::string film : {"cafe", "cafe", "gym", "library"}) {
        // Empty until the answer comes, so that no answer and an answer of false can be told
        // apart.
        const auto earned = std::make_shared<std::optional<bool>>();
        MiniGameAdPopupWindow::Show(
            {.onFinished = {&player.App(), [earned](bool reward) { *earned = reward; }}, .videoId = film});
        player.See("MiniGameAdPopupWindow");
        player.Run(3);
        if (film != before) player.Picture(film);
        player.Check(catalog.OpenBundles() != open, "an advert that plays needs its film");
        player.Await("the film ends", [&] { return earned->has_value(); }, 40);
        player.Check(**earned, "whoever sees the whole film earns the reward");
        player.Gone("MiniGameAdPopupWindow");
        player.Await("its film leaves the memory", [&] { return catalog.OpenBundles() == open; }, 3);
        // Only the second "cafe" comes here, while heldAfterFirst still has the loads noted after
        // the first.
        if (film == before)
            player.Check(catalog.Loads() == heldAfterFirst,
                         "an advert that comes again holds more than the first time");
        heldAfterFirst = catalog.Loads();
        before = film;
    }
}
