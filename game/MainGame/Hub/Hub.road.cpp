/*
 * Four journeys through the hub with a simulated player and a local server: the tabs and a claimed
 * reward, the doors and their ways back, the town at several levels, and a change of accounts.
 * They tap nodes by name, wait for what should appear and take pictures on the way. The last one
 * fills many services for one player, leaves answers under way at the logout, and checks that none
 * of it reaches the next player.
 */
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Map/Map.road.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Session/NewPlayer.road.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "device/TestDevice.h"
#include "localserver/rules/Rules.h"
#include "ui/widgets/TextField.h"

namespace MainGame {
namespace {

ROAD("town") {
    // Task 5 is done before the login, so its button offers the reward from the start.
    player.server.Edit(Returning, [](localserver::World&, localserver::Player& account) {
        for (localserver::Task& task : account.tasks)
            if (task.templateId == 5) task.progress = 1, task.status = TaskStatus::Completed;
    });
    player.LogInAs(Returning).See("mainTask/领取");
    player.Picture("hub");

    // The town comes last, because the main task below is tapped there.
    const std::pair<const char*, PanelType> tabs[] = {{"mapTab", PanelType::ZonePanel},
                                                      {"friendsTab", PanelType::FriendsClientsWindow},
                                                      {"teamTab", PanelType::TeamPanel},
                                                      {"trainTab", PanelType::TrainPanel},
                                                      {"townTab", PanelType::TownPanel}};
    for (const auto& [tab, page] : tabs) {
        player.Tap(tab).See(Key(page));
        player.Run(0.6);
        player.Picture(tab).Check(player[tab].As<Toggle>().On(), "the tab shows that it is chosen");
    }

    // Read before the claim, as the check below is for a difference of 500.
    const auto coins = player.Owned("03302");
    player.Tap("mainTask/action").See("ItemObtainedWindow");
    player.Picture("reward").Tap("获得奖励").Gone("ItemObtainedWindow");
    player.CheckEqual(player.Owned("03302"), coins + 500, "coins after the claim");
    player.Check(player["txt_title"].Text().starts_with("6."), "the next task shows");
    player.See("reminder");
    player.Picture("reminded");
}

// Nothing that can be tapped in the hub does nothing, and from everywhere there is a way back.
ROAD("town-doors") {
    // Rows of two values leave by `close`, the default.
    const struct {
        std::string door, key, wayOut = "close";
    } doors[] = {{"me", "MePanel", "btn_back"},
                 {"bag", "BagPanel"},
                 {"achievement", "AchievementPanel"},
                 {"quiz", "DailyProblemWindow"},
                 {"promote", "PromoteWindow"},
                 {"signin", "SignInPanel"},
                 {"mail", "MailWindow"},
                 {"message", "MainMessageWindow", "btn_close"},
                 {"settings", "SettingPanel"},
                 {"shop", "ShopPanel", "btn_back"},
                 {"stage", "StageMapPanel"},
                 {"archives", "ArchivesPanel", "Button Back"},
                 {"rank", "RankPanel", "btn_back"}};
    player.frameSeconds = 0.05;
    player.LogInAs(Rich);
    for (const auto& [door, key, wayOut] : doors) {
        player.Tap(door).See(key);
        // Several panels have a `close`, so the button is sought under its own panel.
        player.Settle().Tap(key + "/" + wayOut).Gone(key);
    }
    player.Tap("notice").Run(0.5);
    // The notice shows no panel of the game but opens a link, so the device's list of links is
    // asked.
    const auto& links = player.Device().links;
    player.Check(!links.empty() && links.back().find("/game/notice/1/page/") != std::string::npos,
                 "the browser shows the notice");
    // Not in the table, since its way back is a tab. Its description is closed only afterwards,
    // with the town already there.
    player.Tap("gate").See(Key(PanelType::GateOfOpportunity));
    player.Tap("townTab").See("mainTask");
    player.Tap("知道了").Gone("GateOfOpportunityDesc");
    MapRoad::TapHouse(player, "咖啡厅");
    player.See("ShopDoor/place");
    // The door is pictured on the way, before the other scene is awaited.
    player.Picture("shop-door").AwaitScene("咖啡厅");
}

ROAD("town-views") {
    player.LogInAs(Rich);
    Destroy(*EquipAndFashionGuideController::Instance());  // which would take a forced level back
    player.Frame();
    for (const int level : {0, 3, 5, 9, 12, 15, 17, 18}) {  // every frame, and the longest titles
        UserDataService::Current().ForceWorldLevel(level);
        player.Run(0.3);
        player.Picture(fmt::format("level-{}", level));
    }
}

ROAD("switch-account") {
    player.LogInAs(Rich).Tap("friendsTab").See("FriendsClientsWindow");
    player.Tap("townTab").Tap("settings").See("SettingPanel");
    // Gives two more services something to forget.
    RankDataService::Current().EnsureLoaded();
    StageDataService::Current().EnsureLoaded();
    player.Run(0.5);
    player.Picture("settings");
    // Leaves an unlocked venue waiting, which must not be pending for the second player.
    player.server.Push(Rich, "PLAYER_SCENE_UNLOCKED", R"({"sceneId":9001})");
    player.server.Edit(Rich, [](auto& world, auto& account) {
        localserver::SendMail(world, account, {.title = "只给第一位", .content = "别人不该看到。"});
    });
    const auto hasHisMail = [] {
        return std::ranges::count(MailService::Current().Mails(), "只给第一位", &MailModel::title) > 0;
    };
    player.Await("his mail is there", hasHisMail);

    // These answers come when the next player is in.
    for (const char* path :
         {"/game/user/profile", "/game/task/list", "/game/mail/list", "/item/get_inventory", "/game/friend/chat/topic"})
        player.server.Delay(path, 8s);
    MailService::Current().RefreshList();
    BagDataService::Current().RefreshFromServer();
    DailyChatService::Current().Initialize();
    UserDataService::Current().RefreshProfile();
    TaskDataService::Current().InitializeForSession(false);
    // Long enough for the requests to leave, far too short for their answers, which take 8
    // seconds.
    player.Run(0.2);
    // Lifted before the logout, so that the second player's own requests do not wait as well.
    player.server.ForgetTroubles();
    player.Tap("logout").See("LoginPanel/phone");
    // Checked while nobody is in, before a new login could cover up what was left.
    player.CheckEqual(SessionResetRegistry::FindResidues().size(), 0u, "what is left of the first player");
    player.Check(DailyChatService::Current().GetConversations().empty(), "his chats are gone");
    for (const char* badge : {"Mail", "Message", "Signin", "Achievement", "Train", "Story"})
        player.CheckEqual(ServiceContainer::Find<IRedDotModule>()->GetCount(badge), 0, badge);
    player.CheckEqual(player["LoginPanel/phone"].As<TextField>().Text(), "", "the number at the login");

    // The delayed answers were asked for before the logout, so 8 more seconds let them arrive
    // while he is in.
    player.LogInAs(Returning).Run(8);
    player.Picture("second-player");
    player.CheckEqual(UserDataService::Current().Profile()->Nickname, "周以安", "who is in");
    player.CheckEqual(player["wealth/amount"].Text(), std::to_string(player.Owned("03301")), "his wealth");
    player.Check(player["txt_title"].Text().starts_with("5."), "his own task shows");
    // The same question was answered with yes for the first player, so a no means something here.
    player.Check(!hasHisMail(), "the mail box is his own");
    player.Check(!MainGameLongConnectionHost::SceneUnlockHandler()->HasPending(), "no venue of the first one waits");
    // A chat of the first player would name a relation that the second one's friend data does not
    // know.
    for (const ConversationViewData* chat : DailyChatService::Current().GetConversations())
        player.Check(FriendDataService::Current().TryGetViewData(chat->relationId), "he chats with his own friends");
    // Compared with the server's count for him, since both players may own some.
    player.CheckEqual(BagDataCache::Current().GetQty("01101"), player.Owned("01101"), "his capsules");

    // A new account after an old one still makes its character.
    player.Tap("settings").Tap("logout").See("LoginPanel/phone");
    player.LogInAs(Newcomer);
    ReachCharacterChoice(player);
}

}  // namespace
}  // namespace MainGame
