#include "MainGame/Map/Map.road.h"
#include "WaterSort/WaterSort.road.h"

// What somebody is shown who has just built the game and has no display: the login, the town, a story and a game.
ROAD("first-look") {
    using namespace WaterSort::Road;
    player.See("LoginPanel");
    player.Picture("login").LogInAs(Rich).Picture("town");

    MainGame::MapRoad::OpenMap(player);
    player.Picture("map");
    MainGame::MapRoad::TapHouse(player, "中央车站");
    player.See("StoryDialogPanel");
    while (!player.Has("choice")) player.TapNow("continue").Run(0.2);
    player.Run(3);
    player.Picture("story").ReadStory().See("GetClientWindow");
    player.Run(1);
    player.Picture("new-friend").Tap("btn_close").Tap("StartPanel/home");
    player.Await("the town", [&] { return player.App().scenes.Active() == "MainScene"; }).Arrive();

    Arrange(player, Cafe, 12);
    GoToVenue(player, Cafe);
    StartRound(player);
    AwaitBottles(player);
    player.Picture("game");
    Win(player, [&] { SortAll(player); });
    player.Picture("won");
}
