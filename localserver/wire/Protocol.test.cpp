/*
 * Asks a server as the game would and checks its answers, its refusals and the rules behind them.
 * Between the first test and the last, each starts a LocalServer, enters with a Visitor as a
 * prepared account and feeds one answer into the next request. Data throws when an answer is not a
 * good one, so a step without an expectation is still checked; Ask and Post are for answers that
 * may be refusals. Time passes by moving the server's clock, and after hours of it the Visitor
 * enters again. The last test calls Play on a World without a socket.
 */
#include <gmock/gmock.h>

#include "localserver/Accounts.h"
#include "localserver/wire/Protocol.h"
#include "localserver/wire/Shape.test.h"
#include "localservertesting/Visitor.h"

// The whole protocol, asked over a real socket: each row is a request and the shape of its answer's data. Rows build on
// one another: "$name" stands for what an earlier answer gave under that name.
namespace localserver {
namespace {

// What several answers have in common.
const Shape::Models Models = {
    {"Reward", "itemCode s, quantity i, rewardKind s, delivery s"},
    {"Amount", "itemCode s, quantity i"},
    {"Rewards", "rewards [Reward]"},
    {"Task",
     "taskId i, templateId i, taskCode s, taskName s, taskCategory s, description s, iconUrl s, currentProgress i, "
     "targetValue i, status i, sortOrder i, rewardConfig Rewards, cycleIteration i, expiresAt s, createdAt s, "
     "triggerEventTypes [s], triggerSceneCode s, triggerFriendCode s"},
    {"TrainingProgress",
     "currentStar i, starTargetTrainingCount i, starCompletedTrainingCount i, starQuizReady b, nextTopicId i, "
     "nextVideoId i, starCumulativeTrainingCount i, starCumulativeTrainingRequired i, starTrainingBonus d"},
    {"Topic", "topicId i, topicCode s, dialogue s, choices [{position i, choiceId i, choiceText s, reply s}]"},
    {"Chat",
     "relationId i, friendId i, status i, metricField s, metricValue i, metricBase i, metricPct i, deltaApplied i, "
     "interactCount i, reply s"},
    {"Relation",
     "relationId i, playerId i, friendId s, friendCode s, friendName s, status i, zone i, starLevel i, affection i, "
     "trust i, intimacy i, friendRarity s, pendingDCount i, totalEarnings i, iq d, eq d, aq d, level i, experience d, "
     "interactCount i, valueAtRisk d, vanishStatus i, acquiredAt s, metricBase i, intimacyPct i, intimacyBonusPct i, "
     "downgradeProbabilityPct i, downgradeThresholdPct i"},
    {"Energy",
     "energy i, naturalRecoveryLimit i, recoveryIntervalSeconds i, nextRecoveryAt s, unlimitedActive b, unlimitedUntil "
     "s, unlimitedTicketCount i, videoRewardLimit i, videoRewardCount i, videoRewardRemaining i, videoRewardResetAt s, "
     "canClaimVideoReward b, serverTime s"},
    {"Equipment", "playerId i, slot1 i, slot2 i, slot3 i, slot4 i, slot5 i, slot6 i, totalLevel i, equippedSlots i"},
    {"Fashion", "playerId i, fashionId i, fashionName s, wornAt s"},
    {"Rank", "rankNo i, playerId i, identityCode s, displayName s, nickname s, realLevel s, worshipCount i"},
    {"Notice", "noticeId i, noticeTitle s, noticeType i, status i, sortOrder i, createTime s, updateTime s"},
    {"Activity", "activityId i, activityCode s, activityName s, description s"},
    {"Card",
     "friendId i, friendCode s, friendName s, rarity s, unlockCondition j, rawUnlockCondition j, shardItemCode s, "
     "shardItemName s, fragmentRequiredQuantity i, ownedShardQuantity i, currentValue i, conditionMet b, shardEnough "
     "b, alreadyUnlocked b, unlockable b"},
    {"Bonus", "basicBonusPercent d, expansionBonusPercent d, totalCoinBonusPercent d"},
    {"Dessert",
     "unlockLevel i, toolCode s, toolName s, productCode s, productName s, productBaseValue d, bonusPercent d, "
     "sellPrice d"},
    {"Milestone", "level i, bonusPercent d"},
    {"Pending", "basic [{level i, bonusPercent d, desserts j}], expansion [Milestone]"},
    {"Purchased",
     "dailyPurchasedCount i, monthlyPurchasedCount i, totalPurchasedCount i, dailyRemainingCount i?, "
     "monthlyRemainingCount i?, totalRemainingCount i?, cooldownRemainingSeconds i, nextAvailableTime s"},
};

// One step of the long conversation below. `path` and `body` may hold "$name", filled in just
// before sending. The waiting comes before the request, because it is an earlier row that began
// what has to run out.
struct Exchange {
    const char* method;
    const char* path;
    const char* body;
    const char* shape;      // of the data; "" when nothing is read
    // A later row that keeps the same name replaces the value: trainingId is first the friend's
    // training and then the player's own, so each has to be marked as watched before the next one
    // begins.
    const char* keep = "";  // a member of the data that later rows need
    int waitMinutes = 0;    // first
};

// The order matters: an answer in the chat needs the topic asked before it, a claim needs its
// dispatch, a result needs its match. The dispatch lasts 10800 seconds, which is 180 minutes, so
// its claim waits 181; the videos get 11. A row moved or taken out can make those after it fail,
// as they go on in the same world with the same things and energy.
const Exchange Exchanges[] = {
    // The account
    {"GET", "/game/user/profile", "",
     "playerId i, subId s, masterId s, phone s, nickname s, identityId i?, identityCode s, roles [s], starLevel i, "
     "skillCode s, skillName s, skillEffect s, skillPosition s, worldLevel i, goldWealth i, lifeExpireAt s, "
     "lifeRemainingSeconds i, lifeMax i, energy i, energyMax i, isDead i, deadNum i, tutorialCompleted i, "
     "tutorialPoints map<j>?, guideIds [s], isBinded i, rank s, leaderboard i, iq d, eq d, aq d, coin d, influence d, "
     "language s, iqCap d, eqCap d, aqCap d, weakLoseDownlineInSeconds i, weakElapsedSeconds i, weakIncomeReductionPct "
     "i",
     "playerId"},
    {"GET", "/game/user/identity_config?gender=1", "",
     "[{identityId i, identityCode s, identityName s, description s, gender i, iq d, eq d, aq d, isActive i, skillCode "
     "s, skillName s, skillEffect s, skillPosition s, skillBuffMap map<i>, skillBuffs map<d>, bonuses map<j>}]"},
    {"POST", "/game/user/set_nickname", R"({"nickname":"阿满"})", ""},
    {"POST", "/game/user/set_identity", R"({"identityCode":"2002"})", ""},
    {"POST", "/game/user/tutorial", R"({"tutorialCompleted":1,"tutorialPoints":{"a":1}})", ""},
    {"POST", "/game/user/guide", R"({"guideId":"dCompensate"})", "guideIds [s], idempotentHit b"},
    {"POST", "/game/player/language", R"({"language":"zh"})", ""},
    {"POST", "/game/archive/save?label=a%20b", "", ""},
    {"POST", "/game/archive/restore", "", ""},
    {"GET", "/game/vip/notify-login", "", ""},
    {"GET", "/game/god/notify-login", "", "i"},
    {"GET", "/game/vip/levels", "", "[{level i, name s, minScore i, color s}]"},
    {"GET", "/game/vip/calculate/1500", "", "level i, name s, color s, score i"},
    {"POST", "/game/system/notice", R"({"title":"a","content":"b"})", ""},
    {"POST", "/game/event/broadcast/levelUp", R"({"payload":1})", ""},
    // Tasks and stories
    {"GET", "/game/task/list", "",
     "mainTasks [Task], dailyTasks [Task], noviceTasks [Task], cycleTask Task?, cycleCompleted b"},
    {"POST", "/game/story/node?node=ch1%2Fintro", "", "[Task]"},
    {"GET", "/game/story/progress", "",
     "serverTime i, activeManifestVersion i, completedChains [s], inProgress [j], pendingRewards [j]"},
    {"POST", "/game/story/progress/checkpoint",
     R"({"chainId":"c","configVersion":1,"stepId":"s","lineIndex":0,"eventType":"DialogueLine","clientEventId":"e1"})",
     "authoritativeStepId s, authoritativeNodePath s, authoritativeLineIndex i, revision i, grantedRewards [j], "
     "idempotentHit b"},
    {"GET", "/game/story/progress?chainId=c", "",
     "inProgress [{chainId s, configId s, configVersion i, currentStepId s, currentNodePath s, currentLineIndex i, "
     "canRestart b, sourceType s, revision i}]"},
    {"POST", "/game/story/node/complete",
     R"({"chainId":"初遇陆肖","nodePath":"n","configVersion":1,"clientEventId":"e2"})",
     "authoritativeStepId s, authoritativeNodePath s, completedNodes [s], revision i, idempotentHit b"},
    // People
    {"GET", "/game/friend/placement_tree", "",
     "leftSide [{memberId s, ownerId s, playerId s, rank s, realName s, playerData {playerId s, identityCode s, "
     "nickname s, starLevel i}?}], rightSide [j]"},
    {"GET", "/game/friend/friend_downlines", "",
     "leftSide [Relation], rightSide [Relation], noSide [Relation], leftDistrictDCount i, rightDistrictDCount i, "
     "leftTotalPendingDCount i, rightTotalPendingDCount i, leftTotalEarnings i, rightTotalEarnings i"},
    {"GET", "/game/friend/relation/1", "", "memberId s, targetId s, relationship s, hasRelationship b"},
    {"GET", "/game/friend/gift/preview?relationId=$wdt&itemCode=02101", "",
     "relationId i, itemId i, itemCode s, metricField s, metricValue i, metricMax i, metricBase i, metricPct i, "
     "perItemDelta i, maxSendableCount i, ownedQuantity i, sendableCount i"},
    {"POST", "/game/friend/gift/send", R"({"relationId":$wdt,"itemCode":"02101","quantity":2})",
     "playerId s, relationId s, itemCode s, usedCount i, remainQuantity i, status i, metricField s, metricValue i, "
     "metricMax i, metricBase i, metricPct i, perItemDelta i, appliedDelta i, requestedDelta i, maxSendableCount i"},
    {"GET", "/game/friend/chat/topic?relationId=$wdt", "",
     "[{relationId i, topic Topic, answered b, chosenPosition i?, chosenText s, result {Chat}?, answeredAt s}]",
     "topicId"},
    {"POST", "/game/friend/$wdt/chat", R"({"topicId":$topicId,"position":1})", "Chat"},
    {"GET", "/game/friend/chat/topic?relationId=$wdt", "", "[{chosenPosition i, result {Chat}}]"},
    {"GET", "/game/friend/chat/daily-status", "",
     "totalFriends i, chattedToday [i], notChatted [i], pendingRelationId i?"},
    {"POST", "/game/friend/$jmy/convert", "",
     "relationId i, friendId i, category s, fromStatus i, toStatus i, converted b, challengePassed b, playerValue d, "
     "monsterValue d, retryable b, reasons [s], gaps [{key s, label s, current d, required d, gap d}]"},
    {"POST", "/game/friend/$jmy/zone", R"({"zone":2})", "zone i, pairEliminated i, goldWealthAdded i"},
    {"POST", "/game/friend/d-collision", "", "pairs i, goldWealthAdded i, zone1Remaining i, zone2Remaining i"},
    {"GET", "/game/friend/catalog", "",
     "items [{friendId i, friendCode s, friendName s, friendAvatar s, rarity s, category s, sceneCode s, isNew i, iq "
     "d, eq d, aq d, baseAffection i, baseTrust i, baseIntimacy i, affectionGain i, trustGain i, intimacyGain i, "
     "fragmentRequiredQuantity i, skillBonus map<j>?, unlockCondition map<j>?, rawUnlockCondition map<j>?, stackable "
     "b, stackedUnlockedCount i, baseRequiredValue i?, consumedValue i?, requiredValue i?, currentValue i?, "
     "conditionMet b, isUnlocked b, relationSnapshot {relationId i, status i, starLevel i, level i}?}], total i, "
     "unlockedCount i"},
    {"POST", "/game/friend/unlock-by-fragment", R"({"itemCode":"01201","friendId":8})",
     "relationId s, friendId s, friendCode s, friendName s, friendRarity s"},
    // Training
    {"POST", "/game/friend/train", R"({"relationId":$zsf,"itemCode":"02201","topicId":1,"videoId":1})",
     "trainingId i, trainingType i, relationId s, finishAt s, durationSeconds i, progress TrainingProgress?, topicId "
     "i, videoId i, phase s, videoWatched b, rewardGranted b, remainQuantity i",
     "trainingId"},
    {"GET", "/game/friend/training/active", "",
     "[{relationId s, friendId s, friendCode s, friendName s, trainingId i, trainingType i, startTime s, "
     "durationSeconds i, finishTime s, status i, zone i, expectedFinishTime s, remainSeconds i, itemCode s, phase s, "
     "videoWatched b, rewardGranted b, topicId i, topicTitle s, videoId i, videoTitle s, videoUrl s, "
     "videoDurationSeconds i}]"},
    {"POST", "/game/friend/training/mark-video-watched", R"({"trainingId":$trainingId})",
     "trainingId i, trainingType i, relationId s, phase s, videoWatched b, rewardGranted b, statGains map<d>, "
     "activityStatus i",
     "", 11},
    {"POST", "/game/training/select", R"({"topicId":1,"videoId":2})",
     "trainingId i, topicId i, videoId i, phase s, videoUrl s, videoTitle s, durationSeconds i, finishAt s, "
     "remainQuantity i",
     "trainingId"},
    {"GET", "/game/training/current", "",
     "trainingId i, phase s, videoWatched b, rewardGranted b, finishAt s, remainingSeconds i, topicId i, topicTitle s, "
     "videoId i, videoUrl s, videoTitle s, durationSeconds i, progress TrainingProgress?"},
    {"POST", "/game/training/mark-video-watched", R"({"trainingId":$trainingId})",
     "trainingId i, phase s, videoWatched b, rewardGranted b, statGains map<d>, trainingStageCount i", "", 11},
    {"GET", "/game/training/progress", "", "TrainingProgress"},
    {"GET", "/game/training/topics", "", "[{topicId i, topicTitle s, applicableStars s, videoCount i}]"},
    {"GET", "/game/training/topics/1/videos", "",
     "[{videoId i, videoTitle s, videoUrl s, durationSeconds i, sortOrder i, trainItemCode s, watched b}]"},
    {"GET", "/game/training/videos", "",
     "[{videoId i, titleI18n map<s>, videoUrl s, durationSeconds i, topicId i, sortOrder i, isActive i?, watched b, "
     "topic {topicId i, titleI18n map<s>, applicableStars s, sortOrder i, isActive i}?}]"},
    {"GET", "/game/star/quiz", "",
     "starLevel i, quizReady b, questions [{sortOrder i, statement s, source s, explanation s}]"},
    {"GET", "/game/star/promotion/progress", "",
     "currentStar i, targetStar i, maxStar i, treeStarLevel i, districtDRequired i, districtDLeft i, districtDRight i, "
     "downlineStarLevel i?, downlineRequiredCount i?, downlineLeftCount i, downlineRightCount i, downlineGapLeft i, "
     "downlineGapRight i, trainingRequired i, trainingCompleted i, trainingGap i, trainingCumulativeRequired i, "
     "trainingCumulativeCompleted i, questionCount i, isMaxStar b, promotionReady b, treeReady b, districtDReady b, "
     "downlineReady b, trainingReady b, quizConfigured b, quizPassed b, canPromote b, missing [s]"},
    // Dispatches
    {"POST", "/game/friend/$zsf/dispatch", R"({"dispatchDuration":10800,"sceneId":1})",
     "dispatchId s, relationId s, friendId s, sceneId i, dispatchTime s, dispatchDuration i, expectedFinishTime s",
     "dispatchId"},
    {"GET", "/game/friend/dispatch/active", "",
     "[{relationId s, friendId s, friendCode s, friendName s, dispatchId s, sceneId i, dispatchTime s, "
     "dispatchDuration i, expectedFinishTime s, remainSeconds i, status s, rewards [{itemCode s, itemName s, iconUrl "
     "s, chancePercent d, min i, max i}]}]"},
    {"POST", "/game/friend/$zsf/dispatch/$dispatchId/claim", "",
     "dispatchId s, relationId s, friendId s, dCount i, pairEliminatedCount i, goldWealthAdded i, friendPendingDCount "
     "i, friendMonthlyDCount i, friendStarLevel i, playerStarLevel i, leftDistrictDCount i, rightDistrictDCount i, "
     "claimedItems [{itemCode s, itemName s, quantity i}], rewards {resolvedItems [{itemCode s, itemName s, iconUrl s, "
     "quantity i, isGuaranteedReward b}]}, claimedAt s, playerGoldWealth i",
     "", 181},
    {"POST", "/game/friend/$zsf/promote-star", "",
     "relationId s, previousStarLevel i, currentStarLevel i, previousPlayerStarLevel i, currentPlayerStarLevel i, "
     "friendMonthlyDCount i, consumedItems [{itemCode s, itemName s, quantity i}]"},
    // Things and energy
    {"GET", "/item/get_inventory", "",
     "[{itemId i, itemCode s, itemName s, itemType i, description s, effectType s, effectValue j, quantity i, iconUrl "
     "s}]"},
    {"POST", "/item/use_consumable_item", R"({"itemCode":9001,"useCount":1,"clientEventId":"use_1"})",
     "playerId i, itemId i, itemCode s, usedCount i, remainQuantity i, lifeExpireAt s, lifeRemainingSeconds i?, energy "
     "i?, energyMax i?, effects {effect s, unlimitedUntil s, energy i?, seconds i?}"},
    {"GET", "/game/energy/status", "", "Energy"},
    {"POST", "/game/energy/settle", R"({"clientEventId":"sync_1"})", "Energy"},
    {"POST", "/game/energy/video/complete", R"({"clientEventId":"play_1","completed":true})",
     "clientEventId s, outcome s, rewardedEnergy i, rewardDate s, processedAt s"},
    // The shop and what is worn
    {"GET", "/shop/items", "",
     "[{shopId i, itemId i?, itemCode s, rarity s, shopName s, price i, currencyType s, currencyCode s, "
     "cooldownSeconds i, dailyLimit i, monthlyLimit i, totalLimit i, sortOrder i, isHot i, isActive i, canPurchase b, "
     "blockReason s, Purchased, purchaseGroupCount i?, payType s, exchangeItemCode s}]"},
    {"POST", "/shop/purchase", R"({"itemCode":"02101","quantity":3})",
     "playerId i, shopId i, itemId i, quantity i, itemCode s, currencyType s, payType s, exchangeItemCode s, "
     "costAmount d, balanceAfter d?, Purchased"},
    {"GET", "/game/equipment/level?playerId=$playerId", "", "Equipment"},
    {"POST", "/game/equipment/upgrade", R"({"slot":4,"type":1})", "playerId i, slot i, slotLevel i, type i"},
    {"POST", "/game/fashion/use_unlock_item", "",
     "playerId i, itemCode s, useCount i, remainQuantity i, worldLevel i, fashionIds [i], fashionCount i"},
    {"POST", "/game/fashion/change", R"({"fashionId":3})", "playerId i, fashionId i, wornAt s"},
    {"GET", "/game/fashion/current", "", "Fashion"},
    {"GET", "/game/achievement/list", "",
     "series [{series s, subSeries s, achievements [{achievementId i, code s, name s, series s, subSeries s, tier i, "
     "conditionType s, conditionValue i, rewardType s, rewardConfig {rewards [Reward], options [j]}, status i, "
     "currentProgress i}]}]"},
    {"POST", "/game/achievement/claim", R"({"achievementId":1})",
     "achievementId i, name s, rewards [{itemCode s, quantity i, rewardKind s}]"},
    // Venues and the stage
    {"GET", "/game/scene/list", "",
     "[{sceneId i, sceneName s, energyCost i, unlockRequirement j, isUnlocked b, canUnlock b, isActive i?}]"},
    {"GET", "/game/scene/1/friends", "",
     "[{friendId i, friendCode s, friendName s, rarity s, baseAffection d, baseTrust d, iq d, eq d, aq d, skillBonus "
     "j, storyFlow j, isNew b, isUnlocked b}]"},
    {"GET", "/game/scene/1/access", "",
     "canEnter b, isUnlocked b, canUnlock b, unlockRequirement j, failedRequirements j, currentValues j"},
    {"GET", "/game/scene/1/progress", "", "playerId i, sceneId i?, sceneCode s, currentLevel i, maxLevel i, energy i?"},
    {"POST", "/game/scene/1/unlock", "{}", "sceneId i, sceneCode s, sceneName s, unlockedAt s, alreadyUnlocked b"},
    {"POST", "/game/scene/1/enter?clientEventId=enter_1", "{}",
     "playerId i, sceneId i, energyCost i, energyBefore i, energyAfter i, matchId s, currentLevel i, expiresAt s, "
     "serverTime i",
     "matchId"},
    {"POST", "/game/scene/minigame-cleared", R"({"matchId":"$matchId","result":"win"})",
     "playerId i, sceneCode s, matchId s, status s, result s, currentLevel i, rewards [Amount]"},
    {"GET", "/game/stage/progress", "",
     "currentLevel i, maxLevel i, unlockedTables i, recruitedPeople i, availableTables i, maxPeopleCapacity i, "
     "tableUnlockCost d, personRecruitCost d, canUnlockTable b, canRecruitPerson b, canAdvanceLevel b"},
    {"POST", "/game/stage/advance", "{}",
     "action s, currentLevel i, maxLevel i, unlockedTables i, recruitedPeople i, spentCoin d, balanceAfter d, "
     "nextUnlockType s, nextUnlockPrice d"},
    {"GET", "/game/stage/next-person-price", "", "currentLevel i, personRecruitCost d, balance d"},
    // Days, mail, notices, ranking
    {"GET", "/game/signin/status", "",
     "lastSigninDate s, monthSigninCount i, continuousSigninDays i, totalSigninDays i, todaySigned b, canSigninToday "
     "b, milestones [{milestoneId i, requiredDays i, rewardConfig Rewards, isClaimed b, isUnlocked b}], dailyRewards "
     "[{dayIndex i, rewardConfig Rewards, isClaimed b}], todayReward {rewards [Reward], milestoneRewards [{milestoneId "
     "i, requiredDays i, rewards [Reward]}]}"},
    {"POST", "/game/signin/signin", "",
     "signinDate s, monthSigninCount i, continuousSigninDays i, totalSigninDays i, rewards [{itemCode s, quantity i, "
     "rewardKind s}]"},
    {"GET", "/game/mail/list?page_num=1&page_size=20", "",
     "rows [{mailId i, mailType i, title s, content s, sender s, status i, attachment [Amount]?, typeIdentifier s, "
     "createTime i, expireTime i, readTime i, receiveTime i}], total i",
     "mailId"},
    {"POST", "/game/mail/read", R"({"mailIds":[$mailId]})", "updated i"},
    {"POST", "/game/mail/claim", R"({"mailIds":[$mailId]})", "[{mailId i, success b, message s}]"},
    {"POST", "/game/mail/delete", R"({"mailIds":[$mailId]})", "deleted i"},
    {"GET", "/game/notice/list", "", "rows [{Notice}], total i"},
    {"GET", "/game/notice/1", "", "Notice, noticeContent s"},
    {"GET", "/game/rank/list", "", "rankCode s, total i, rows [{Rank}]"},
    {"GET", "/game/rank/detail?playerId=$playerId", "",
     "Rank, fashion {Fashion}, equipment {Equipment}, aura s, pet s, level i?, iq d?, eq d?, aq d?, influence d?"},
    {"POST", "/game/rank/worship", R"({"playerId":1})",
     "worshipCount i, dailyWorshipCount i, rewardItemCode s, rewardQuantity i, rewardKind s, coinBalanceAfter d?"},
    // The prize draw
    {"GET", "/game/activity/list", "", "[{Activity, sortOrder i}]", "activityCode"},
    {"GET", "/game/activity/status?activityCode=$activityCode", "",
     "Activity, ticketItemCode s, ticketItemName s, ticketQuantity i, freeTicket {dailyFreeTickets i, freeClaimedToday "
     "b}, watchTicket {maxDailyViews i, viewsPerTicket i, todayViewCount i, todayRemainingViews i, viewsToNextTicket "
     "i}, adTicket {adRewardEnabled b, maxDailyAds i, adTicketQuantity i, todayAdCount i, todayRemainingAds i, "
     "adsPerTicket i, adsToNextTicket i}, pools [{poolId i, poolCode s, poolName s, pityLimit i, pityCount i, prizes "
     "[{prizeId i, itemCode s, itemName s, quantity i, weight i, probabilityPct d, isSpecial i}]}], srConditions "
     "[Card]?",
     "poolId"},
    {"POST", "/game/activity/watch?activityCode=$activityCode&clientEventId=w1", "",
     "viewCount i, maxDailyViews i, todayRemainingViews i, ticketGranted b, ticketQuantity i"},
    {"POST", "/game/activity/claim-free-ticket?activityCode=$activityCode&clientEventId=f1", "", "ticketQuantity i"},
    {"POST", "/game/activity/report-ad", R"({"activityCode":"$activityCode","clientEventId":"ad_1"})",
     "activityCode s, clientEventId s, ticketItemCode s, rewardQuantity i, ticketGranted b, duplicate b"},
    {"POST", "/game/activity/draw", R"({"poolId":$poolId,"count":10,"clientEventId":"draw_1"})",
     "poolId i, pityCount i, pityLimit i, usedTicketQuantity i, remainingTicketQuantity i, draws [{itemCode s, "
     "itemName s, quantity i, isSpecial i, byPity i}]"},
    {"GET", "/game/activity/draw-records?pageNum=1&pageSize=5", "",
     "total i, rows [{logId i, poolId i, poolName s, itemCode s, itemName s, quantity i, isSpecial i, byPity i, "
     "createdAt s}]"},
    {"GET", "/game/activity/sr-conditions?activityCode=$activityCode", "", "[Card]"},
    // The dessert shop
    {"POST", "/shop/management/unlock", "", "playerId i, shopId i?, unlocked b, alreadyUnlocked b"},
    {"GET", "/shop/management/status", "",
     "playerId i, shopId i, unlocked b, basic {shopLevel i, nextUpgradeCost d?, nextBonusMilestone Milestone?, "
     "nextDessertUnlock Dessert?}, expansion {expansionLevel i, maxLevel i?, canExpand b, nextLevelCostItems [Amount], "
     "nextLevelCoinCost d?, nextBonusMilestone Milestone?}, activeDesserts [Dessert], pendingRewards Pending, "
     "basicRewards [{level i, bonusPercent d, desserts [Dessert], unlocked b, claimed b}], expansionRewards [{level i, "
     "bonusPercent d, costItems [Amount], unlocked b, claimed b}], baseCoinPerSec d, effectiveCoinPerSec d, "
     "toolProductQuantities map<i>, Bonus"},
    {"POST", "/shop/management/tool/generate", R"({"toolCode":"1"})", "toolCode s, batchQuantity i, currentQuantity i"},
    {"POST", "/shop/management/sell", R"({"toolCode":"1","quantity":2})",
     "toolCode s, productName s, productBaseValue d, toolLevel i, quantity i, remainingQuantity i, sellPrice d, "
     "balanceAfter d, Bonus"},
    {"POST", "/shop/management/upgrade-level", "",
     "previousLevel i, currentLevel i, upgradeCost d, balanceAfter d, pendingRewards Pending, Bonus"},
    {"POST", "/shop/management/claim-reward", R"({"category":"basic","level":5})",
     "category s, claimed Pending, Bonus"},
    {"POST", "/shop/management/expand", "",
     "previousLevel i, currentLevel i, consumedItems [{itemCode s, itemName s, quantity i}], pendingRewards Pending, "
     "Bonus"},
    // The developers' console
    {"POST", "/game/gm/task/advance", R"({"command":"main_0005"})",
     "command s, targetTaskCode s, targetTaskStatus i, status s, completedTaskCodes [s], createdTaskCodes [s]"},
    {"POST", "/game/gm/stage/clear", R"({"sceneId":1,"level":7})",
     "sceneId i, sceneCode s, currentLevel i, maxLevel i"},
    {"POST", "/game/gm/management/level", R"({"level":9})",
     "playerId i, previousLevel i, currentLevel i, upgradeCost d, topupAmount d"},
    {"POST", "/game/gm/stage/unlock", R"({"level":3})", "currentLevel i, maxLevel i, unlockedTables i"},
    {"POST", "/game/gm/mail/test", R"({"typeIdentifier":"fashion_gift","count":2})",
     "playerId i, typeIdentifier s, mailType i, mailIds [i]"},
    {"POST", "/game/gm/life/weakness", R"({"weaknessElapsedSeconds":60,"resetLoseDownlineMark":false,"revive":false})",
     "isDead b?, deadNum i?, weaknessElapsedSeconds i?, weakIncomeReductionPct d?, weakLoseDownlineInSeconds i?, "
     "rDownlineCount i?, willLoseDownline b?, applied j"},
};

// Mismatch gives an empty text for a fit and otherwise the path to one member and what is wrong
// with it. Members that the shape does not name are let be; a "?" lets a named one be missing.
TEST(Shape, TellsWhatIsWrong) {
    const json::value value = json::parse(R"({"a":1,"list":[{"b":"x"},{"b":2}],"map":{"k":1}})");
    // "j" takes the "x" as well as the 2, and `more` may be missing.
    EXPECT_EQ(Shape::Mismatch(value, "a i, list [{b j}], map map<i>, more s?", Models), "");
    // The first `b` is a text and passes; the second is the 2 that is told. The path does not say
    // which item of the list it was.
    EXPECT_EQ(Shape::Mismatch(value, "a i, list [{b s}]", Models), ".list.b: s is expected, not 2");
    // A model's name without braces puts its members among those of the object itself, so itemCode
    // is looked for beside `a`. The quantity is missing, too, but the first fault is the one told.
    EXPECT_EQ(Shape::Mismatch(value, "Amount, a i", Models), ".itemCode is missing");
    EXPECT_EQ(Shape::Mismatch(value, "map map<s>", Models), ".map: s is expected, not 1");
}

using Names = std::map<std::string, std::string>;

// Replaces each "$name" until none is left. A name must not be the beginning of another, or the
// shorter one is filled into the longer; a value must not contain its own "$name", or the loop has
// no end. A name that is not known stays in the text as it is.
std::string Filled(std::string text, const Names& names) {
    for (const auto& [name, value] : names)
        for (auto at = text.find("$" + name); at != text.npos; at = text.find("$" + name))
            text.replace(at, name.size() + 1, value);
    return text;
}

// The first member of that name, wherever it is.
std::string Search(const json::value& tree, std::string_view name) {
    if (tree.is_object()) {
        // An object's own members are looked at before those further in. A text is given without
        // its quotes, which is why bodies write "$matchId" in quotes but $topicId, a number,
        // without them.
        if (const auto* found = tree.get_object().if_contains(name))
            return found->is_string() ? std::string(found->get_string()) : json::serialize(*found);
        // mailId, for example, is no member of the page itself; it is found in the first entry of
        // its `rows`.
        for (const auto& [key, member] : tree.get_object())
            if (std::string found = Search(member, name); !found.empty()) return found;
    } else if (tree.is_array()) {
        for (const json::value& item : tree.get_array())
            if (std::string found = Search(item, name); !found.empty()) return found;
    }
    // Tells the loops above that a branch holds nothing, so they try the next. At the very end it
    // means that the name is nowhere, and a row that uses it would ask with a gap in its path or
    // body.
    return "";
}

// The relation ids come from the server, so rows name a friend by his code, as in "$zsf", and find
// the id here. The ids are kept as texts, ready to be put into a path or a body. Of two friends
// with the same code the later one stays, in the order left, right, no side.
Names RelationsByCode(Visitor& game) {
    Names relations;
    const json::value roster = game.Data("GET", "/game/friend/friend_downlines");
    for (const char* side : {"leftSide", "rightSide", "noSide"})
        for (const json::value& one : roster.at(side).as_array())
            relations[std::string(one.at("friendCode").as_string())] = json::serialize(one.at("relationId"));
    return relations;
}

// One account walks through all rows, so what a row spends or wins is there for the next. Data
// throws at the first answer that is not a good one and ends the test there, while a wrong shape
// is noted and the rows go on.
TEST(Protocol, EveryEndpointAnswersInItsShape) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Rich);
    // Taken once at the beginning, so friends won by later rows get no name.
    Names names = RelationsByCode(game);
    for (const Exchange& row : Exchanges) {
        server.MoveClock(std::chrono::minutes(row.waitMinutes));
        // After more than an hour the token is got anew; among these rows that is the claim of the
        // dispatch. The names stay good, as it is the same player.
        if (row.waitMinutes > 60) game.Enter(Rich);
        const json::value data = game.Data(row.method, Filled(row.path, names), Filled(row.body, names));
        if (*row.shape) EXPECT_EQ(Shape::Mismatch(data, row.shape, Models), "") << row.method << " " << row.path;
        if (*row.keep) names[row.keep] = Search(data, row.keep);
    }
}

// A request that must be answered with no. `dataShape` is for refusals that carry data about what
// is lacking; when it is left empty the data is not looked at.
struct Rejection {
    const char* method;
    const char* path;
    const char* body;
    const char* messageCode;
    const char* dataShape = "";
};

// These requests are in good form and fail for what they ask. Refuse answers such a thing with the
// HTTP status 200 unless its code is 401, 403 or 404, so the test reads `success` and the message
// code and not the status.
TEST(Protocol, RefusalsSayWhyAndChangeNothing) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    // "$ltc" and "$zsf" are filled from here. With an id that did not exist a request could be
    // refused for another reason than the one expected.
    const Names names = RelationsByCode(game);
    const Rejection rejections[] = {
        {"POST", "/game/task/claim", R"({"taskId":1})", "TaskMessages.TASK_NOT_FOUND"},
        {"POST", "/game/user/set_identity", R"({"identityCode":"1001"})", "UserMessages.IDENTITY_ALREADY_SET"},
        {"POST", "/game/friend/gift/send", R"({"relationId":$ltc,"itemCode":"02104","quantity":1})",
         "CommonMessages.ITEM_QUANTITY_INSUFFICIENT"},
        {"POST", "/game/friend/$ltc/convert", "", "FriendMessages.CONVERT_FAILED",
         "relationId i, converted b, retryable b, reasons [s], gaps [j]"},
        {"POST", "/game/friend/$ltc/zone", R"({"zone":1})", "FriendMessages.ZONE_NOT_YET"},
        {"POST", "/game/friend/unlock-by-fragment", R"({"itemCode":"01201","friendId":6})",
         "FriendMessages.UNLOCK_CONDITION_NOT_MET",
         "friendId i, field s, requiredValue i, currentValue i, consumedValue i, stackedUnlockedCount i, "
         "unlockCondition map<j>"},
        {"POST", "/game/friend/train", R"({"relationId":$zsf,"itemCode":"02201","topicId":1,"videoId":1})",
         "TrainingMessages.NOT_A_DOWNLINE"},
        {"POST", "/game/star/quiz/submit", R"({"starLevel":2,"answers":[{"sortOrder":1,"answer":1}]})",
         "StarMessages.QUIZ_NOT_READY", "correctCount i, totalCount i, reason s"},
        {"POST", "/game/star/promote", "", "StarMessages.NOT_READY"},
        {"POST", "/shop/purchase", R"({"itemCode":"01201","quantity":1})", "ShopMessages.PURCHASE_REFUSED",
         "reason s, required i, hold i, exchange_item_code s"},
        {"POST", "/shop/purchase", R"({"itemCode":"02401","quantity":4})", "ShopMessages.DAILY_LIMIT",
         "reason s, required i, hold i"},
        {"POST", "/game/equipment/upgrade", R"({"slot":7,"type":1})", "EquipMessages.SLOT_UNKNOWN"},
        {"POST", "/game/fashion/change", R"({"fashionId":4})", "FashionMessages.FASHION_LOCKED"},
        {"POST", "/game/energy/video/complete", R"({"clientEventId":"p","completed":false})",
         "EnergyMessages.VIDEO_INCOMPLETE"},
        {"POST", "/game/scene/6/enter?clientEventId=e", "{}", "SceneMessages.SCENE_LOCKED"},
        {"POST", "/game/scene/6/unlock", "{}", "SceneMessages.SCENE_LOCKED"},
        {"POST", "/game/activity/draw", R"({"poolId":1,"count":10,"clientEventId":"d"})",
         "CommonMessages.ITEM_QUANTITY_INSUFFICIENT"},
        {"POST", "/shop/management/sell", R"({"toolCode":"1","quantity":1})", "ManagementMessages.STOCK_INSUFFICIENT"},
        {"POST", "/shop/management/expand", "", "ManagementMessages.PLANS_INSUFFICIENT"},
        {"POST", "/game/user/set_nickname", R"({"nickname":"\u3000\t \u200b"})", "UserMessages.NICKNAME_INVALID"},
        {"POST", "/game/user/set_nickname", R"({"nickname":"a\nb"})", "UserMessages.NICKNAME_INVALID"},
        {"POST", "/game/user/set_nickname", R"({"nickname":"a\u2028b"})", "UserMessages.NICKNAME_INVALID"},
        {"GET", "/game/rank/list?rankCode=height", "", "RankMessages.BOARD_UNKNOWN"},
        {"GET", "/game/nowhere", "", "SystemMessages.NOT_FOUND"},
    };
    game.Get("/game/user/profile");
    // The bag as a text, to be compared with the one after all refusals: had a refused gift or
    // purchase taken or given anything, the two would differ.
    const std::string bag = json::serialize(game.Data("GET", "/item/get_inventory"));
    for (const Rejection& rejection : rejections) {
        const json::value answer =
            game.Ask(rejection.method, Filled(rejection.path, names), Filled(rejection.body, names));
        // Should the line break, the answer is a mere text, and at() throws instead of letting the
        // case pass.
        EXPECT_FALSE(answer.at("success").as_bool()) << rejection.path;
        EXPECT_EQ(MessageCode(answer), rejection.messageCode) << rejection.path;
        // Refuse looks the text up in ServerMessages by the code, so a code that a rule throws but
        // the table does not explain shows here.
        EXPECT_NE(answer.at("msg").as_string(), "") << rejection.messageCode << " has no text";
        if (*rejection.dataShape)
            EXPECT_EQ(Shape::Mismatch(answer.at("data"), rejection.dataShape, Models), "") << rejection.path;
    }
    // Form is what these fail on. 4294967297 is 2^32 + 1 and, cut to 32 bits, would be a purchase
    // of 1; the largest 64-bit number as a page would overflow when multiplied by the page size;
    // `answers` has to be a list. Each must be answered 422.
    for (const Rejection& wrong : {Rejection{"POST", "/shop/purchase", R"({"itemCode":"02101","quantity":4294967297})"},
                                   {"GET", "/game/mail/list?page_num=9223372036854775807&page_size=20", ""},
                                   {"POST", "/game/star/quiz/submit", R"({"starLevel":2,"answers":5})"},
                                   {"POST", "/control/clock", R"({"seconds":9223372036854775807})"}}) {
        game.Ask(wrong.method, wrong.path, wrong.body);
        EXPECT_EQ(game.status, 422u) << wrong.path;
    }
    // Covers both loops: a quantity cut down to 1 could have bought something, and the bag would
    // show it.
    EXPECT_EQ(json::serialize(game.Data("GET", "/item/get_inventory")), bag);

    const json::value invalid = game.Post("/game/friend/gift/send", R"({"relationId":"x","itemCode":"02101"})");
    EXPECT_EQ(game.status, 422u);
    EXPECT_EQ(Shape::Mismatch(invalid, "detail [{loc [s], message {messageCode s}}]", Models), "");
    // relationId "x" is no integer and the quantity is missing. Check gathers both, so there are
    // two entries, each with where and why.
    EXPECT_EQ(invalid.at("detail").as_array().size(), 2u);
}

// Shows two ways of counting once: an event id whose answer the protocol remembers, and a match
// that is known to be settled without any event id.
TEST(Protocol, AnEventCountsOnce) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    const auto energy = [&] { return game.Data("GET", "/game/energy/status").at("energy").as_int64(); };
    const json::value first = game.Data("POST", "/game/scene/1/enter?clientEventId=enter_a", "{}");
    // The same id with the same fields gets the data of the first time, the matchId included, so a
    // game that lost the first answer goes on with the match it has.
    EXPECT_EQ(game.Data("POST", "/game/scene/1/enter?clientEventId=enter_a", "{}"), first);
    // 30 less the 5 that this venue costs; entering twice would have left 20.
    EXPECT_EQ(energy(), 25);
    // The body is part of what AnswerOnce hashes. The same id with one field more is therefore
    // refused rather than answered with something that does not belong to it.
    EXPECT_EQ(MessageCode(game.Post("/game/scene/1/enter?clientEventId=enter_a", R"({"more":1})")),
              "SystemMessages.IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD");

    // This request has no event id, so AnswerOnce does not remember it and the endpoint runs both
    // times. It is the matchId that tells the repeat: the second answer is called a duplicate and
    // shows the rewards of the first.
    const std::string settle =
        R"({"matchId":")" + std::string(first.at("matchId").as_string()) + R"(","result":"win"})";
    const json::value won = game.Data("POST", "/game/scene/minigame-cleared", settle);
    const json::value again = game.Data("POST", "/game/scene/minigame-cleared", settle);
    EXPECT_EQ(won.at("status"), "success");
    EXPECT_EQ(again.at("status"), "duplicate");
    EXPECT_EQ(again.at("rewards"), won.at("rewards"));
    // One win leads from level 1 to 2; counted twice it would show 3.
    EXPECT_EQ(game.Data("GET", "/game/scene/1/progress").at("currentLevel"), 2);

    // Another match, left open for 61 minutes. It is then too late to win it, and the answer says
    // "invalid" without being a refusal, or Data would throw.
    const json::value late = game.Data("POST", "/game/scene/1/enter?clientEventId=enter_b", "{}");
    server.MoveClock(std::chrono::minutes(61));
    const json::object tooLate = {{"matchId", late.at("matchId")}, {"result", "win"}};
    EXPECT_EQ(game.Data("POST", "/game/scene/minigame-cleared", json::serialize(tooLate)).at("status"), "invalid");
    // The match that was won stays a duplicate and does not become invalid, although more than an
    // hour has passed since it began.
    EXPECT_EQ(game.Data("POST", "/game/scene/minigame-cleared", settle).at("status"), "duplicate");

    const std::string story = R"({"chainId":"初遇姜民宇","nodePath":"n","configVersion":1,"clientEventId":"s"})";
    // A repeated story step can be told by `idempotentHit`: false the first time, true when the
    // same event comes again.
    EXPECT_FALSE(game.Data("POST", "/game/story/node/complete", story).at("idempotentHit").as_bool());
    EXPECT_TRUE(game.Data("POST", "/game/story/node/complete", story).at("idempotentHit").as_bool());
}

// Events are forgotten by their age and not by their number. A hundred draws follow the first,
// then an hour passes, and both ends of the row must still be answered from memory. AnswerOnce
// remembers for two hours: one hour is inside that, the three that follow are not.
TEST(Protocol, AnEventIsRememberedForAnHourHoweverManyFollow) {
    LocalServer server({.standsAt = 1'766'000'000});
    server.Start();
    Visitor game(server);
    game.Enter(Rich);
    // Each draw takes one ticket, so the tickets left tell a new draw from a repeated one.
    const auto draw = [&](int number) {
        return game.Data("POST", "/game/activity/draw",
                         R"({"poolId":1,"count":1,"clientEventId":"d)" + std::to_string(number) + "\"}");
    };
    const json::value first = draw(0);
    json::value last;
    for (int number = 1; number <= 100; ++number) last = draw(number);
    server.Pass(std::chrono::hours(1));
    // The repeat shows the tickets left as they were at that time, not as they are now, so
    // equality with the first answer means that nothing was drawn again.
    EXPECT_EQ(draw(0), first);
    EXPECT_EQ(draw(100), last);
    const auto ticketsLeft = last.at("remainingTicketQuantity").as_int64();
    // A new id, so one ticket goes. The two repeats before it took none.
    EXPECT_EQ(draw(101).at("remainingTicketQuantity"), ticketsLeft - 1);
    // No draw comes in between, so the old answer has to be dropped when the event itself comes
    // again and not just when a newer one is added. Three hours are also too long for the token,
    // hence the new login.
    server.Pass(std::chrono::hours(3));
    game.Enter(Rich);
    EXPECT_EQ(draw(101).at("remainingTicketQuantity"), ticketsLeft - 2) << "nor longer, when none have followed";

    // The energy is always today's, whatever the event id.
    const auto settle = [&] { return game.Data("POST", "/game/energy/settle", R"({"clientEventId":"s"})"); };
    const auto energy = settle().at("energy").as_int64();
    game.Data("POST", "/game/scene/1/enter?clientEventId=e", "{}");
    // Both settles carry the same id. Answered from memory, the second would show the first value
    // again; entering the venue cost 5, so it has to show 5 less.
    EXPECT_EQ(settle().at("energy"), energy - 5);
}

// The first steps of a newcomer: name, character, first chat, first task, first meetings. They
// build on one another; the chat needs the friend who is there once the character is chosen, and
// the task needs the chat.
TEST(Rules, ANewPlayerGetsHisCharacterHisFriendAndHisFirstReward) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Newcomer);
    // Empty until a character is chosen. Choosing again is refused, as IDENTITY_ALREADY_SET among
    // the refusals shows.
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("identityCode"), "");
    game.Data("POST", "/game/user/set_nickname", R"({"nickname":"小午"})");
    game.Data("POST", "/game/user/set_identity", R"({"identityCode":"1002"})");
    const Names friends = RelationsByCode(game);
    // An ASSERT, because at("ljh") below would throw without him.
    ASSERT_EQ(friends.count("ljh"), 1u);

    // The answer has to name a topic that was asked, so the topic is read first and its id taken
    // from there.
    const json::value topic = game.Data("GET", "/game/friend/chat/topic").at(0).at("topic");
    game.Data("POST", "/game/friend/" + friends.at("ljh") + "/chat",
              json::serialize(json::object{{"topicId", topic.at("topicId")}, {"position", 1}}));
    const json::value task = game.Data("GET", "/game/task/list").at("mainTasks").at(0);
    // After the chat the first task has reached its goal; in this state it can be claimed.
    EXPECT_EQ(task.at("status"), 1);
    const std::string claim =
        json::serialize(json::object{{"taskId", task.at("taskId")}, {"clientEventId", "claim-1"}});
    const json::value claimed = game.Data("POST", "/game/task/claim", claim);
    EXPECT_EQ(claimed.at("nextTask").at("sortOrder"), 2);
    // The same event again gives the same answer, next task included. That it paid once is seen in
    // the coins: claimed twice they would be 500 and not 300.
    EXPECT_EQ(game.Data("POST", "/game/task/claim", claim), claimed);
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("coin"), 300) << "100 to begin with, 200 once";

    // Two story nodes are completed, each with an event id of its own, since the same id with
    // another chainId would be refused. After both, the friend and the letter have to be there.
    game.Data("POST", "/game/story/node/complete",
              R"({"chainId":"初遇vad","nodePath":"n","configVersion":1,"clientEventId":"a"})");
    game.Data("POST", "/game/story/node/complete",
              R"({"chainId":"test1","nodePath":"n","configVersion":1,"clientEventId":"b"})");
    EXPECT_EQ(RelationsByCode(game).count("zsf"), 1u) << "the first meeting makes a friend";
    const json::value mail = game.Data("GET", "/game/mail/list?page_num=1&page_size=1").at("rows").at(0);
    EXPECT_EQ(mail.at("typeIdentifier"), "first_meeting");
    // The title is a text that is itself JSON, with languages for its keys, so it has to be parsed
    // once more.
    EXPECT_EQ(json::parse(mail.at("title").as_string()).at("zh-HK"), "給你的第一份禮物");
}

// Gathers what star 4 needs piece by piece: the trainings, the quiz, then the D of both areas. On
// the server's clock this takes 19 hours: six trainings of ten minutes and six dispatches of three
// hours.
TEST(Rules, AStarTakesTrainingsAQuizAndWhatTheTeamEarns) {
    LocalServer server({.standsAt = 1'766'000'000});  // not the end of a month, which takes the D away
    server.Start();
    Visitor game(server);
    game.Enter(Rich);
    const Names friends = RelationsByCode(game);
    const auto canPromote = [&] {
        return game.Data("GET", "/game/star/promotion/progress").at("canPromote").as_bool();
    };
    for (int training = 0; training < 6; ++training) {
        const json::value started = game.Data("POST", "/game/training/select", R"({"topicId":1,"videoId":1})");
        const std::string watched = json::serialize(json::object{{"trainingId", started.at("trainingId")}});
        // Right after the choice the video has not run yet. Data would throw here, so the refusal
        // is read through Post; ten minutes later the same request goes through.
        EXPECT_EQ(MessageCode(game.Post("/game/training/mark-video-watched", watched)),
                  "TrainingMessages.NOT_FINISHED");
        server.MoveClock(std::chrono::minutes(10));
        game.Data("POST", "/game/training/mark-video-watched", watched);
    }
    // With 0 the answers are 0 1 0 1 0, which pass. With 1 the first two are turned round, giving
    // 1 0 0 1 0, and three of the five stay right.
    const auto submit = [&](int first) {
        json::array answers;
        // The list has not grown yet when sortOrder is worked out, so size() + 1 counts from 1 to
        // 5.
        for (const int answer : {first, 1, 0, 1, 0})
            answers.push_back({{"sortOrder", answers.size() + 1}, {"answer", answer}});
        answers[1].at("answer") = first == 0 ? 1 : 0;
        return game.Post("/game/star/quiz/submit",
                         json::serialize(json::object{{"starLevel", 4}, {"answers", answers}}));
    };
    // The right answer to the first question, five times over. It counts once, so one known answer
    // cannot stand for all five.
    const json::object oneAnswer = {{"starLevel", 4}, {"answers", json::array(5, {{"sortOrder", 1}, {"answer", 0}})}};
    EXPECT_EQ(game.Post("/game/star/quiz/submit", json::serialize(oneAnswer)).at("data").at("correctCount"), 1);
    EXPECT_EQ(submit(1).at("data").at("correctCount"), 3);
    const json::value passed = submit(0).at("data");
    EXPECT_TRUE(passed.at("quizPassed").as_bool());
    // The pass is kept all the same: the promotion further down goes through without another quiz.
    EXPECT_FALSE(passed.at("promoted").as_bool()) << "both areas still need D";

    // Three rounds with both members, one dispatch after another. 10800 seconds are the three
    // hours by which the clock is then moved, so each is just finished when it is claimed. Its id
    // is a text and goes into the path without quotes.
    for (int round = 0; round < 3; ++round) {
        for (const char* member : {"zsf", "ltc"}) {
            const std::string path = "/game/friend/" + friends.at(member) + "/dispatch";
            const json::value sent = game.Data("POST", path, R"({"dispatchDuration":10800})");
            server.MoveClock(std::chrono::hours(3));
            game.Enter(Rich);  // a token does not last that long
            game.Data("POST", path + "/" + std::string(sent.at("dispatchId").as_string()) + "/claim");
        }
    }
    // Stops here if anything is still lacking, as Data would otherwise throw at the promotion
    // without saying which step fell short.
    ASSERT_TRUE(canPromote());
    EXPECT_EQ(game.Data("POST", "/game/star/promote").at("toStar"), 4);
    // What sufficed for this star does not suffice for the next one.
    EXPECT_FALSE(canPromote());
}

// Four things are used up on the first day and must be there again on the next: energy, the
// sign-in, the question in the chat and the free ticket.
TEST(Rules, EachDayBringsItsOwn) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    game.Data("POST", "/game/scene/1/enter?clientEventId=e", "{}");
    game.Data("POST", "/game/signin/signin");
    // A second try on the same day is refused, here and for the chat below, so the first was
    // really used up. Without this, success on the next day would prove little.
    EXPECT_EQ(MessageCode(game.Post("/game/signin/signin")), "SignInMessages.ALREADY_SIGNED");
    const json::value topic = game.Data("GET", "/game/friend/chat/topic").at(0);
    const std::string chat = "/game/friend/" + json::serialize(topic.at("relationId")) + "/chat";
    const std::string answer =
        json::serialize(json::object{{"topicId", topic.at("topic").at("topicId")}, {"position", 2}});
    game.Data("POST", chat, answer);
    EXPECT_EQ(MessageCode(game.Post(chat, answer)), "ChatMessages.ALREADY_ANSWERED");
    game.Data("POST", "/game/activity/claim-free-ticket?activityCode=gate_of_opportunity&clientEventId=a");

    // A whole day, so the date is another one whatever the hour at which the server began.
    server.MoveClock(std::chrono::hours(24));
    game.Enter(Returning);
    // Entering the venue had left 25; by the next day it is 30 again.
    EXPECT_EQ(game.Data("GET", "/game/energy/status").at("energy"), 30);
    EXPECT_EQ(game.Data("POST", "/game/signin/signin").at("totalSigninDays"), 2);
    EXPECT_FALSE(game.Data("GET", "/game/friend/chat/topic").at(0).at("answered").as_bool());
    // No expectation is needed: Data throws if the second ticket is refused.
    game.Data("POST", "/game/activity/claim-free-ticket?activityCode=gate_of_opportunity&clientEventId=b");
}

// The game's event id for the free ticket names the day in UTC, which begins eight hours after the town's.
TEST(Rules, TheFreeTicketComesWithEachDayThatItsEventNames) {
    constexpr std::int64_t Midnight = 20'000 * 86'400;  // in UTC
    // The start is 15:00 in UTC and 23:00 in the town. Two hours later it is 17:00 and 01:00: a
    // new day in the town, still the old one in UTC. Seven hours more make midnight in UTC, the
    // very first moment of its new day, and 08:00 in the town.
    LocalServer server({.standsAt = Midnight + 15 * 3600});
    server.Start();
    Visitor game(server);
    // Enters anew each time, as the hours between outlast the token. `claim` goes with the token
    // got here, so activity() has to come first after the hours have passed.
    const auto activity = [&] {
        return game.Enter(Returning).Data("GET", "/game/activity/status?activityCode=gate_of_opportunity");
    };
    const auto claim = [&](const std::string& day) {
        return game.Post("/game/activity/claim-free-ticket?activityCode=gate_of_opportunity&clientEventId=free_" + day);
    };
    const auto tickets = activity().at("ticketQuantity").as_int64();
    EXPECT_TRUE(claim("1").at("success").as_bool());
    // One view, to have a count that the town's midnight can set back. It brings no ticket by
    // itself, or the sum at the end would be 3 more and not 2.
    game.Data("POST", "/game/activity/watch?activityCode=gate_of_opportunity&clientEventId=w");

    server.Pass(std::chrono::hours(2));
    const json::value inTheTown = activity();
    // The ticket still counts as taken, because its day is the one in UTC.
    EXPECT_TRUE(inTheTown.at("freeTicket").at("freeClaimedToday").as_bool());
    // The views go by the town's day, which has just begun.
    EXPECT_EQ(inTheTown.at("watchTicket").at("todayViewCount"), 0);

    server.Pass(std::chrono::hours(7));
    EXPECT_FALSE(activity().at("freeTicket").at("freeClaimedToday").as_bool());
    EXPECT_TRUE(claim("2").at("success").as_bool());
    EXPECT_EQ(activity().at("ticketQuantity"), tickets + 2);
}

// Six archives are saved in all. The first is gone and the second can still be restored, so five
// are kept.
TEST(Rules, OnlyTheNewestArchivesAreKept) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    const auto save = [&] { return json::serialize(game.Data("POST", "/game/archive/save").at("archiveId")); };
    // Both are saved in this order, as one declaration's initializers run from left to right, so
    // `first` is the oldest.
    const std::string first = save(), second = save();
    for (int more = 0; more < 4; ++more) save();
    EXPECT_EQ(MessageCode(game.Post("/game/archive/restore?archiveId=" + first)), "UserMessages.ARCHIVE_UNKNOWN");
    game.Data("POST", "/game/archive/restore?archiveId=" + second);
}

// Sixty requests of ten make 600 draws. If a special prize comes with the fiftieth draw since the
// last at the latest, there are at least 600 / 50 = 12 of them, however the luck falls, so the
// test does not depend on chance.
TEST(Rules, APrizeComesForCertainInTheEnd) {
    LocalServer server({});
    server.Start();
    Visitor game(server);
    game.Enter(Rich);
    // `since` is kept over the ends of the requests, as the server's pityCount has to be.
    int special = 0, since = 0, longest = 0;
    for (int draw = 0; draw < 60; ++draw) {
        // Each request has an event id of its own, or the remembered draws would come again and be
        // counted twice.
        const json::value drawn =
            game.Data("POST", "/game/activity/draw",
                      R"({"poolId":1,"count":10,"clientEventId":"d)" + std::to_string(draw) + "\"}");
        for (const json::value& prize : drawn.at("draws").as_array()) {
            // Counted before the prize is looked at, so a special one in the fiftieth draw makes
            // 50 and not 49. The run at the very end that has brought none yet counts, too.
            longest = std::max(longest, ++since);
            if (prize.at("isSpecial") == 0) continue;
            ++special;
            since = 0;
        }
        // After each ten the two counts must agree; when the tenth prize was special, both are 0.
        EXPECT_EQ(drawn.at("pityCount"), since);
    }
    EXPECT_LE(longest, 50);
    EXPECT_GE(special, 12);
}

// The day's questions are asked before the answer is looked at.
TEST(Protocol, ARefusedCommandLeavesNeitherWhatItBeganNorTheNewsOfIt) {
    // Play is called directly, so that the player and the waiting pushes can be looked at
    // afterwards.
    World world("content/tables");
    OpenAccounts(world);
    Player& player = *world.FindPlayer(Returning);
    const Relation& asked = player.relations.front();
    Fields fields;
    // The form is right, so the request gets past Check, but there is no such topic. The refusal
    // comes when the day's questions have already been set.
    fields.values = {{"topicId", 9999}, {"position", 1}};
    // Built before Play, since a refusal puts a copy in the player's place and `asked` may then
    // refer to what is gone. For the same reason the relation is fetched anew below.
    const std::string path = "/game/friend/" + std::to_string(asked.id) + "/chat";
    EXPECT_EQ(Play(world, player, "", "POST", path, fields).body.at("success"), false);
    // Empty as it was before: the day noted for the questions went away with the undone player.
    EXPECT_EQ(player.relations.front().chatDay, "");
    // The pushes are cut back to their number before the request, which was none.
    EXPECT_TRUE(world.pushes.empty());
}

}  // namespace
}  // namespace localserver
