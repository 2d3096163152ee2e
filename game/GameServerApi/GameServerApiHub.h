#pragma once
#include <memory>

#include "GameServerApi/Account/GmServerApi.h"
#include "GameServerApi/Account/SigninServerApi.h"
#include "GameServerApi/Account/UserServerApi.h"
#include "GameServerApi/Belongings/EnergyServerApi.h"
#include "GameServerApi/Belongings/EquipServerApi.h"
#include "GameServerApi/Belongings/FashionServerApi.h"
#include "GameServerApi/Belongings/GameInventoryServerApi.h"
#include "GameServerApi/Belongings/ShopServerApi.h"
#include "GameServerApi/Career/AchievementServerApi.h"
#include "GameServerApi/Career/DispatchServerApi.h"
#include "GameServerApi/Career/RankServerApi.h"
#include "GameServerApi/Career/SceneServerApi.h"
#include "GameServerApi/Career/StageServerApi.h"
#include "GameServerApi/Career/StoryProgressApi.h"
#include "GameServerApi/Career/TaskServerApi.h"
#include "GameServerApi/People/FriendServerApi.h"
#include "GameServerApi/People/MailServerApi.h"
#include "GameServerApi/People/NoticeServerApi.h"

namespace ReZazerove {

struct GameServerEndpoints;

// Everything that the game can ask its server, by domain:
//
//     auto hub = GameServerApiHub::CreateFromContainer();
//     auto profile = co_await hub.user.GetProfile();
//
// A hub is cheap and may end before the operations that it made.
class GameServerApiHub {
public:
    // Without endpoints the usual ones are used.
    explicit GameServerApiHub(ServerRequestExecutor& executor,
                              std::shared_ptr<const GameServerEndpoints> endpoints = nullptr);
    // Over the connection in the default service container; throws when there is none.
    static GameServerApiHub CreateFromContainer(std::shared_ptr<const GameServerEndpoints> endpoints = nullptr);

    std::shared_ptr<const GameServerEndpoints> endpoints;  // shared by all below
    UserServerApi user;
    TaskServerApi task;
    GameInventoryServerApi inventory;
    SceneServerApi scene;
    ShopServerApi shop;
    StageServerApi stage;
    DispatchServerApi dispatch;
    FriendServerApi friends;
    StoryProgressApi storyProgress;
    SigninServerApi signin;
    AchievementServerApi achievement;
    NoticeServerApi notice;
    MailServerApi mail;
    RankServerApi rank;
    EquipServerApi equip;
    FashionServerApi fashion;
    GmServerApi gm;
    EnergyServerApi energy;
};

}  // namespace ReZazerove
