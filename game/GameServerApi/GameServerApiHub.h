#pragma once
#include <memory>

#include "GameServerApi/AchievementServerApi.h"
#include "GameServerApi/DispatchServerApi.h"
#include "GameServerApi/EnergyServerApi.h"
#include "GameServerApi/EquipServerApi.h"
#include "GameServerApi/FashionServerApi.h"
#include "GameServerApi/FriendServerApi.h"
#include "GameServerApi/GameInventoryServerApi.h"
#include "GameServerApi/GmServerApi.h"
#include "GameServerApi/MailServerApi.h"
#include "GameServerApi/NoticeServerApi.h"
#include "GameServerApi/RankServerApi.h"
#include "GameServerApi/SceneServerApi.h"
#include "GameServerApi/ShopServerApi.h"
#include "GameServerApi/SigninServerApi.h"
#include "GameServerApi/StageServerApi.h"
#include "GameServerApi/StoryProgressApi.h"
#include "GameServerApi/TaskServerApi.h"
#include "GameServerApi/UserServerApi.h"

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
