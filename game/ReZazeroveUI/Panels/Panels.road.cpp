#include <algorithm>

#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "tour/Road.h"

using namespace ReZazerove;

// Pages, windows and a tip open and close in every order, some while others still move. Afterwards nothing is left over
// and the login reacts as before; so it does after a change of scene in the middle of a movement.
ROAD("panels") {
    player.See("LoginPanel");
    UIManager& panels = *UIManager::Instance();
    const auto settled = [&] {
        return panels.GetActiveKeys(UILayerType::Panel) == std::vector<std::string>{"LoginPanel"} &&
               !panels.HasAnyWindowActive();
    };
    std::vector<std::string> keys = {"FeedbackPanel", "LoginFailedWindow", "SettingPanel"};
    do {
        for (const std::string& key : keys) {
            panels.LoadPanel(key);
            panels.ShowToast(key);
            player.Run(0.04);
        }
        if (keys[0] == "SettingPanel" && keys[1] == "FeedbackPanel") player.Picture("many-panels");
        for (const std::string& key : {keys[0], keys[1]}) {
            panels.Close(key);
            player.Run(0.03);
        }
        // One comes back from its own close callback, and is closed again.
        const std::string last = keys[2];
        panels.Close(last, {&panels, [last] { Panels::Show(last); }});
        player.Run(0.03);
        player.Await(last + " is back", [&] { return panels.IsPanelPresent(last); }, 3);
        panels.Close(last);
        player.Check(player.RunUntil(settled, 3),
                     "a panel is left over after " + keys[0] + ", " + keys[1] + ", " + last);
    } while (std::next_permutation(keys.begin(), keys.end()));

    panels.LoadPanel("LoginFailedWindow");
    SceneTransitionManager::Instance()->LoadSceneAsync("LoadingScene", SceneTransitionAnimations::Fade);
    player.Run(1);
    player.Gone("ShopDoor");
    player.Check(!player.Has("LoginFailedWindow"), "a window outlives its scene");
    player.LogInAs(Returning);
}
