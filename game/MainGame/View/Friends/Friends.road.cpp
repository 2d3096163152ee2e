#include "tour/Road.h"

ROAD("friends") {
    player.LogInAs(Rich).Tap("friendsTab").Picture("roster").Tap("总览切换").Picture("faces");
    player.Tap("toggle_client").Picture("c1").Tap("总览切换").Tap("btn_switchSort");
    player.Run(0.5);
    player.Picture("c2");
}
