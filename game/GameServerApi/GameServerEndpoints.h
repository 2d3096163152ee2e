/*
 * Holds the default server path of each operation as an ordinary string field, so a caller can
 * replace one path and keep the defaults of the rest. GameServerApiHub takes an instance or makes
 * one itself, and hands the same shared pointer to const to each of its domain objects. Changes to
 * a path therefore belong before the hub is made. The list at the end names the fields again for
 * reflection.
 */
#pragma once
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Where on the server each operation lives, below the server's base address. {0} and {1} are filled by the operation.
struct GameServerEndpoints {
    // UserServerApi
    std::string userProfile = "/game/user/profile";
    std::string userIdentityConfig = "/game/user/identity_config";
    std::string userSetIdentity = "/game/user/set_identity";
    std::string userSetNickname = "/game/user/set_nickname";
    std::string userTutorial = "/game/user/tutorial";
    std::string userGuide = "/game/user/guide";
    // Sits directly under /game and not under /game/user like its neighbours, so the paths of a
    // group cannot be built from a common prefix.
    std::string userLogout = "/game/logout";
    std::string playerLanguage = "/game/player/language";
    std::string archiveSave = "/game/archive/save";
    std::string archiveRestore = "/game/archive/restore";
    std::string vipNotifyLogin = "/game/vip/notify-login";
    std::string godNotifyLogin = "/game/god/notify-login";
    std::string vipLevels = "/game/vip/levels";
    std::string vipCalculate = "/game/vip/calculate";
    std::string storyNode = "/game/story/node";
    std::string systemNotice = "/game/system/notice";
    std::string eventBroadcast = "/game/event/broadcast";

    // StoryProgressApi
    std::string storyProgress = "/game/story/progress";
    // Begins with the text of storyProgress but is a string of its own: replacing storyProgress
    // alone leaves this one at its default.
    std::string storyProgressCheckpoint = "/game/story/progress/checkpoint";
    std::string storyNodeComplete = "/game/story/node/complete";

    // TaskServerApi
    std::string taskList = "/game/task/list";
    std::string taskClaim = "/game/task/claim";

    // DispatchServerApi
    std::string friendDispatchActive = "/game/friend/dispatch/active";
    // The groups follow the class that uses the paths, not the paths themselves: this one begins
    // with /game/friend and still belongs to DispatchServerApi.
    std::string friendDispatch = "/game/friend/{0}/dispatch";
    // With 7 for {0} and 3 for {1} this becomes /game/friend/7/dispatch/3/claim. A replacement
    // without {1} would give the same path whatever the second value is.
    std::string friendDispatchClaim = "/game/friend/{0}/dispatch/{1}/claim";
    std::string friendPromoteStar = "/game/friend/{0}/promote-star";

    // GameInventoryServerApi
    std::string itemInventory = "/item/get_inventory";
    // The item paths start at /item and the shop's at /shop, so /game cannot be moved out of these
    // strings into the server's base address.
    std::string itemUseConsumable = "/item/use_consumable_item";

    // EnergyServerApi
    std::string energyStatus = "/game/energy/status";
    std::string energySettle = "/game/energy/settle";
    std::string energyVideoComplete = "/game/energy/video/complete";

    // FriendServerApi
    std::string friendPlacementTree = "/game/friend/placement_tree";
    std::string friendDownlines = "/game/friend/friend_downlines";
    std::string friendRelation = "/game/friend/relation";
    std::string friendGiftPreview = "/game/friend/gift/preview";
    std::string friendGiftSend = "/game/friend/gift/send";
    std::string friendChat = "/game/friend/{0}/chat";
    // Here chat stands where friendChat has its placeholder. This path is sent as it is, while
    // friendChat with 7 becomes /game/friend/7/chat.
    std::string friendChatTopic = "/game/friend/chat/topic";
    std::string friendDailyStatus = "/game/friend/chat/daily-status";
    std::string friendConvert = "/game/friend/{0}/convert";
    std::string friendTrain = "/game/friend/train";
    std::string friendTrainingActive = "/game/friend/training/active";
    // Differs from trainingMarkVideoWatched only by the friend segment. Mixing up the two fields
    // still compiles, and shows only as a request to the other path.
    std::string friendTrainingMarkVideoWatched = "/game/friend/training/mark-video-watched";
    std::string friendUnlockByFragment = "/game/friend/unlock-by-fragment";
    std::string friendCatalog = "/game/friend/catalog";
    std::string friendSetZone = "/game/friend/{0}/zone";
    std::string friendDCollision = "/game/friend/d-collision";
    std::string trainingCurrent = "/game/training/current";
    std::string trainingMarkVideoWatched = "/game/training/mark-video-watched";
    std::string trainingProgress = "/game/training/progress";
    std::string trainingTopics = "/game/training/topics";
    // Filled with 4 this gives /game/training/topics/4/videos; trainingVideos below has no
    // placeholder and names no topic.
    std::string trainingTopicVideos = "/game/training/topics/{0}/videos";
    std::string trainingSelect = "/game/training/select";
    std::string trainingVideos = "/game/training/videos";
    std::string starQuiz = "/game/star/quiz";
    std::string starQuizSubmit = "/game/star/quiz/submit";
    // Separate from friendPromoteStar, which has a placeholder in its path; this one has nothing
    // to fill in.
    std::string starPromote = "/game/star/promote";
    std::string starPromotionProgress = "/game/star/promotion/progress";

    // SceneServerApi
    std::string sceneList = "/game/scene/list";
    std::string sceneFriends = "/game/scene/{0}/friends";
    std::string sceneAccess = "/game/scene/{0}/access";
    std::string sceneUnlock = "/game/scene/{0}/unlock";
    std::string sceneProgress = "/game/scene/{0}/progress";
    std::string sceneEnter = "/game/scene/{0}/enter";
    // The last segment does not match the field's name, and there is no {0} as in the scene paths
    // just above, so look for minigame-cleared when searching a server's log for this operation.
    std::string sceneSettle = "/game/scene/minigame-cleared";

    // ShopServerApi
    std::string shopItems = "/shop/items";
    std::string shopPurchase = "/shop/purchase";

    // StageServerApi
    std::string stageProgress = "/game/stage/progress";
    std::string stageAdvance = "/game/stage/advance";
    std::string stageNextPersonPrice = "/game/stage/next-person-price";

    // SigninServerApi
    std::string signinStatus = "/game/signin/status";
    std::string signin = "/game/signin/signin";

    // AchievementServerApi
    std::string achievementList = "/game/achievement/list";
    std::string achievementClaim = "/game/achievement/claim";

    // NoticeServerApi
    std::string noticeList = "/game/notice/list";
    // The placeholder takes the position that list has in noticeList, so a value of "list" would
    // produce that other path.
    std::string noticeDetail = "/game/notice/{0}";
    // With 12 and 2 this becomes /game/notice/12/page/2, which extends the path that noticeDetail
    // gives for 12.
    std::string noticePage = "/game/notice/{0}/page/{1}";

    // MailServerApi
    std::string mailList = "/game/mail/list";
    // No placeholder is needed, because the ids travel in the request body, as in
    // {"mailIds":[5,6]}. One request can so cover several mails.
    std::string mailRead = "/game/mail/read";
    std::string mailClaim = "/game/mail/claim";
    std::string mailDelete = "/game/mail/delete";

    // RankServerApi
    std::string rankList = "/game/rank/list";
    std::string rankDetail = "/game/rank/detail";
    std::string rankWorship = "/game/rank/worship";

    // EquipServerApi
    std::string equipmentLevel = "/game/equipment/level";
    std::string equipmentUpgrade = "/game/equipment/upgrade";

    // FashionServerApi
    std::string fashionCurrent = "/game/fashion/current";
    std::string fashionChange = "/game/fashion/change";
    // Underscores here, hyphens in paths such as /game/friend/unlock-by-fragment: the spelling is
    // part of the address and cannot be made uniform on this side alone.
    std::string fashionUseUnlockItem = "/game/fashion/use_unlock_item";

    // GmServerApi
    std::string gmTaskAdvance = "/game/gm/task/advance";
    std::string gmStageClear = "/game/gm/stage/clear";
    std::string gmManagementLevel = "/game/gm/management/level";
    std::string gmStageUnlock = "/game/gm/stage/unlock";
    std::string gmMailTest = "/game/gm/mail/test";
    std::string gmLifeWeakness = "/game/gm/life/weakness";

    // A macro cannot find the fields of a struct by itself, so a new path needs both its
    // declaration above and its name here. The names follow the order of the declarations, which
    // makes a gap easier to spot.
    DESCRIBE(GameServerEndpoints, Record, userProfile, userIdentityConfig, userSetIdentity, userSetNickname,
             userTutorial, userGuide, userLogout, playerLanguage, archiveSave, archiveRestore, vipNotifyLogin,
             godNotifyLogin, vipLevels, vipCalculate, storyNode, systemNotice, eventBroadcast, storyProgress,
             storyProgressCheckpoint, storyNodeComplete, taskList, taskClaim, friendDispatchActive, friendDispatch,
             friendDispatchClaim, friendPromoteStar, itemInventory, itemUseConsumable, energyStatus, energySettle,
             energyVideoComplete, friendPlacementTree, friendDownlines, friendRelation, friendGiftPreview,
             friendGiftSend, friendChat, friendChatTopic, friendDailyStatus, friendConvert, friendTrain,
             friendTrainingActive, friendTrainingMarkVideoWatched, friendUnlockByFragment, friendCatalog, friendSetZone,
             friendDCollision, trainingCurrent, trainingMarkVideoWatched, trainingProgress, trainingTopics,
             trainingTopicVideos, trainingSelect, trainingVideos, starQuiz, starQuizSubmit, starPromote,
             starPromotionProgress, sceneList, sceneFriends, sceneAccess, sceneUnlock, sceneProgress, sceneEnter,
             sceneSettle, shopItems, shopPurchase, stageProgress, stageAdvance, stageNextPersonPrice, signinStatus,
             signin, achievementList, achievementClaim, noticeList, noticeDetail, noticePage, mailList, mailRead,
             mailClaim, mailDelete, rankList, rankDetail, rankWorship, equipmentLevel, equipmentUpgrade, fashionCurrent,
             fashionChange, fashionUseUnlockItem, gmTaskAdvance, gmStageClear, gmManagementLevel, gmStageUnlock,
             gmMailTest, gmLifeWeakness)
};

}  // namespace ReZazerove
