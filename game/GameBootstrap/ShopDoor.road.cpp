/*
 * Opens the shop door for one scene after another and takes a picture of each, waiting until the
 * panel is gone so that the next opening starts afresh.
 */
#include "ReZazeroveUI/Panels/UIManager.h"
#include "tour/Road.h"

using namespace ReZazerove;

// Each door for a moment, without going through it.
ROAD("doors") {
    player.LogInAs(Rich);
    for (const char* scene : {"咖啡厅", "购物中心", "便利店", "快餐店", "图书馆", "中央车站", "健身房", "DessertShop",
                              "FindNiuniu", "Golf", "PianoTiles", "绳结码头", "MainScene"}) {
        UIManager::Instance()->ShowGlobal("ShopDoor", std::string(scene));
        player.Run(0.4);
        player.Picture(scene);
        UIManager::Instance()->Close("ShopDoor");
        player.Gone("ShopDoor");
    }
}
