/*
 * Plays the guides as a player meets them, on a stage with a local server. A test arranges an
 * account, logs in, answers prompts or taps where the hand points, and then checks which steps
 * came and what the server was asked. Career holds the edits of an account and two ways to go
 * along: Attend answers the prompts and returns their names, FollowHand returns the anchors it has
 * tapped. Edits mostly come before the login, which fetches the state they make. Delays, refusals,
 * cuts and kills are set at the very step that has to survive them.
 */
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Friends/Friends.road.h"
#include "MainGame/Guides/Aim.h"
#include "MainGame/Guides/Chains/ItemGuideControllers.h"
#include "MainGame/Guides/Chains/Light.test.h"
#include "MainGame/Guides/Chains/MailboxErrand.h"
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Guides/Chains/SceneUnlockGuideController.h"
#include "MainGame/Guides/GuideOverlayPanel.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazeroveUI/Guide/Reach.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "graphics/LatePicture.test.h"
#include "localserver/rules/Rules.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {
namespace {

using namespace GuideRoad;
using testing::ElementsAre;
using testing::IsEmpty;
using Account = localserver::Player;
using Names = std::vector<std::string>;

struct Career : GameStage {
    // Frames of 0.05 seconds keep long walks short. Tests that look for a flash of a frame or two
    // set 0.02 for that stretch.
    Career() { frameSeconds = 0.05; }

    // The edit gets the world beside the account, because localserver's own helpers for tasks and
    // stories need both.
    void Arrange(const std::string& phone, const std::function<void(localserver::World&, MainGame::Account&)>& edit) {
        server.Edit(phone, edit);
    }
    void Forget(const std::string& phone, const std::string& chainId) {
        Arrange(phone, [&](auto&, auto& account) {
            // A chain that is gone from the account counts as not yet played, so it can be due
            // again.
            std::erase_if(account.chains, [&](const auto& chain) { return chain.id == chainId; });
        });
    }
    // Everybody in his team has brought so many.
    void SetD(const std::string& phone, int count) {
        Arrange(phone, [&](auto&, auto& account) {
            for (auto& one : account.relations) one.pendingD = count;
        });
    }
    void SetMainTask(const std::string& phone, int order) {
        Arrange(phone, [&](auto& world, auto& account) {
            // The other tasks go first, so that the one opened is at the front. Its status and
            // progress are set back after the opening, and it starts with nothing done.
            account.tasks.clear();
            localserver::OpenMainTask(world, account, order);
            account.tasks.front().status = account.tasks.front().progress = 0;
        });
    }
    void FinishMainLine(const std::string& phone) {
        // The last task is marked as claimed without another being opened after it, which leaves
        // the player with no main task.
        SetMainTask(phone, 24);
        Arrange(phone, [](auto&, auto& account) { account.tasks.front().status = localserver::Task::Claimed; });
    }
    void SetMetrics(const std::string& phone, const std::map<std::string, int>& metrics) {
        Arrange(phone, [&](auto&, auto& account) {
            for (auto& one : account.relations)
                one.metric = metrics.contains(one.friendCode) ? metrics.at(one.friendCode) : 100;
        });
    }

    // The apprentice, with it in the bag and all hearts won but hers.
    void ReachTheCandle() {
        Forget(Apprentice, "引导赠送蜡烛给rir");
        SetMetrics(Apprentice, {{"ljh", 0}});
        server.Change(Apprentice, R"({"bag":{"02122":1}})");
    }
    // The returning player, with its voucher in the mail box.
    void ReachTheCapsule() {
        SetMainTask(Returning, CapsuleGuideChainController::TaskGateSortOrder);
        Arrange(Returning, [](auto& world, auto& account) {
            localserver::FinishStory(world, account, "rir成为朋友");
            // Taken out of the bag, so that the chain has to fetch it and can't go straight to its
            // use.
            account.bag.erase("01101");
        });
    }

    // What he has been asked.
    Names Attend() {
        Names names;
        // Returning false leaves the prompt to be answered by GuideRoad::Attend. A callback that
        // has answered it itself returns true, and the walk goes on either way.
        GuideRoad::Attend(*this, [&](const Prompt& prompt) { return names.push_back(prompt.name), false; });
        return names;
    }
    Names FollowHand() {
        Names anchors;
        // Ends when no hand has come for a second. The limit of six keeps a hand that returns for
        // ever from holding up the test.
        while (anchors.size() < 6 && RunUntil([] { return !PointedAt().empty(); }, 1)) {
            // Gives the hand time to settle before its anchor is read.
            Run(0.3);
            anchors.push_back(PointedAt());
            TapWhereTheHandPoints(*this);
        }
        return anchors;
    }
    static std::string Card(const std::string& prefix, const char* code) {
        // Anchors end in the relation's id, which the server gives. So this needs a roster that
        // has been loaded and that holds the code.
        return prefix + std::to_string(FriendDataCache::Current().TryGetByFriendCode(code)->relationId);
    }
    static int32_t ShownWorldLevel() { return UserDataService::Current().Profile()->WorldLevel(); }
};

// ---- Chains

TEST(GuideChains, TheMailStepsThatCannotBeDoneAreSkipped) {
    const std::string entry = "D引导/邮箱领取/点击邮件入口", letter = "D引导/邮箱领取/点击补偿邮件";
    // Each case takes the errand one step further. Without a letter neither step comes. One that
    // is claimed already still has the mail box opened. One with nothing attached is opened too,
    // but there is nothing to claim.
    const std::tuple<const char*, std::optional<localserver::Mail>, Names> cases[] = {
        {"missing", std::nullopt, {}},
        {"claimed", localserver::Mail{.status = 2, .attachment = {{"03303", 10}}}, {entry}},
        {"empty", localserver::Mail{}, {entry, letter}}};
    for (const auto& [name, mail, steps] : cases) {
        Career stage;
        stage.Forget(Rich, "D引导");
        stage.SetD(Rich, 1);
        stage.Arrange(Rich, [&mail = mail](auto&, Account& rich) {
            // The other introduction counts as done, so that this one has the hub to itself.
            rich.guideIds = {"equipAndFashion"};
            if (!mail) return;
            localserver::Mail& letter = rich.mails.emplace_back(*mail);
            // The expiry is borrowed from his first mail, for a letter that had lapsed would be
            // another case.
            letter.id = 1, letter.typeIdentifier = "rank_d_compensate", letter.expiresAt = rich.mails[0].expiresAt;
        });
        stage.LogInAs(Rich).Await("the chain", IsChainRunning);
        // What follows the mail is the same in all three cases. The pairing is among it because
        // everybody has brought one.
        Names expected = steps;
        expected.insert(expected.end(),
                        {"DIntroPanel", "D引导/对碰/打开团队", "D引导/对碰/点击对碰", "TeamGetGWTipPanel"});
        EXPECT_EQ(stage.Attend(), expected) << name;
        EXPECT_TRUE(UserDataService::Current().HasGuide("dCompensate")) << name;
    }
}

// The chain's last tap claims the letter, and the answer comes after its end.
TEST(GuideChains, TheMailBoxClosesBelowTheReward) {
    Career stage;
    stage.ReachTheCapsule();
    stage.server.Delay("/game/mail/claim", 1s);
    stage.LogInAs(Returning);
    const auto hasClaimed = [&] { return stage.server.Requests("/game/mail/claim") > 0; };
    // The last tap sends the claim and leaves no prompt behind. So the loop waits for either of
    // the two, and looks at the requests again before it answers.
    while (!hasClaimed()) {
        stage.Await("what comes next", [&] { return hasClaimed() || NextPrompt(stage); });
        if (!hasClaimed()) NextPrompt(stage)->answer();
    }
    stage.See("ItemObtainedWindow");
    // The window has this long to close beneath the reward, which is already there.
    stage.Run(1.5);
    EXPECT_FALSE(Panels::IsPresent("MailWindow"));
}

TEST(GuideOverlay, TheLightCutsNoTagInTwo) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"01101":1}})");
    stage.LogInAs(Returning);
    GuideOverlayPanel::StartFlow("胶囊/背包使用");
    stage.Tap("hole").See("BagPanel");
    // The overlay lies over the whole page. It is passed to IsUncovered as the guide, or no tag
    // would count as uncovered.
    const Node& guide = stage.See("GuideOverlayPanel").node;
    stage.See("hole");
    stage.Run(0.5);
    const Box light = ScreenBox(stage["hole"].node);
    int lit = 0;
    for (const Element* element : stage.App().Service<Interface>().Order()) {
        if (!dynamic_cast<const Plate*>(element) || !ReZazerove::IsUncovered(element->node, &guide)) continue;
        const Box tag = ScreenBox(element->node);
        // A tag that the light doesn't touch may lie where it likes. One that it touches must have
        // both corners inside.
        if (light.Intersection(tag).Empty()) continue;
        EXPECT_TRUE(light.Contains(tag.min) && light.Contains(tag.max)) << Seen(element->node).Text();
        ++lit;
    }
    // Without this count the test would also pass if no tag were near the light.
    EXPECT_EQ(lit, 1) << "the capsule's rarity";
}

TEST(GuideChains, TheWorldLevelShowsOnceItsGuideIsOverAlsoWhenTheReportIsRefused) {
    Career stage;
    stage.Forget(Rich, "装备时装引导");
    stage.Forget(Rich, "引导赠送蜡烛给rir");  // which can no longer be played
    stage.server.Change(Rich, R"({"guideIds":["dCompensate"]})");
    stage.LogInAs(Rich).Tap("friendsTab").Run(2);
    // While the introduction is still due the level is held at 0, and the friends' page is not a
    // place where it comes.
    EXPECT_EQ(stage.ShownWorldLevel(), 0);
    EXPECT_FALSE(stage.Has("EquipAndFashionIntroPanel")) << "only in the town or on the map";

    // Refused from here on, just before the way into the town lets the introduction begin.
    stage.server.Refuse("/game/user/guide", "SystemMessages.NOT_FOUND");
    stage.Tap("townTab").Await("his level", [&] { return stage.ShownWorldLevel() > 0; });
    EXPECT_TRUE(Panels::IsPresent(PanelType::EquipAndFashionIntroPanel));
    // It is already under way, and a second play on top of it is turned down.
    EXPECT_FALSE(EquipAndFashionGuideController::Instance()->ForcePlayForDebug());
    EXPECT_THAT(stage.Attend(), testing::Contains("玩家进入个人页面"));
    // A fresh profile from the server must not take the level away again.
    UserProfileRefresher::Refresh();
    stage.Run(0.5);
    EXPECT_EQ(stage.ShownWorldLevel(), 3);
    // The refused report and one more after it.
    EXPECT_EQ(stage.server.Requests("/game/user/guide"), 2);
    EXPECT_TRUE(UserDataService::Current().HasGuide("equipAndFashion"));
}

TEST(GuideChains, OneThatCannotBeFinishedLetsThePlayerGo) {
    Career stage;
    stage.Forget(Rich, "引导点击生命值");
    stage.Expect("强制引导异常中断").LogInAs(Rich);
    // The last hand has lost its target, so the chain must break off after its story each time.
    GuideItemAnchorUtility::ClearAnchor(&stage["topBar/life"].node);
    // Twice is what MostAborts allows. The refreshed profile has the chain judged again, which
    // brings the second attempt and would bring a third.
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_THAT(stage.Attend(), ElementsAre("第一粒胶囊"));
        UserProfileRefresher::Refresh();
    }
    EXPECT_THAT(stage.Attend(), IsEmpty());
    // A chain that broke off is never reported as done, and the last tap shows that the player is
    // free.
    EXPECT_EQ(stage.server.Requests("/game/story/node/complete"), 0);
    stage.Tap("bag").See("BagPanel");
}

TEST(GuideChains, TheCandleComesOnlyUpToTheThirdTask) {
    // No task has this number; it only picks FinishMainLine below.
    constexpr int NoneIsLeft = 25;
    for (const int order : {3, 4, NoneIsLeft}) {
        Career stage;
        stage.Forget(Apprentice, "引导赠送蜡烛给rir");
        // One point is missing to a full heart, so she could still take the candle. Only the task
        // decides between the cases.
        stage.SetMetrics(Apprentice, {{"ljh", 99}});
        order == NoneIsLeft ? stage.FinishMainLine(Apprentice) : stage.SetMainTask(Apprentice, order);
        stage.server.Change(Apprentice, R"({"bag":{"02122":1}})");
        stage.LogInAs(Apprentice).Run(1);
        EXPECT_EQ(IsChainRunning(), order == 3);
    }
}

TEST(GuideChains, AChainWaitsForTheWindowThatThePlayerIsIn) {
    Career stage;
    stage.SetMainTask(Returning, 16);
    stage.Arrange(Returning, [](auto& world, Account& account) {
        for (const char* seen : {"rir成为朋友", "引导打开邮箱领取胶囊"}) localserver::FinishStory(world, account, seen);
        account.bag.erase("01101");
    });
    // The window is open before the bag makes the chain due, so the chain finds the hub taken.
    stage.LogInAs(Returning).Tap("signin").See("SignInPanel");
    stage.server.Change(Returning, R"({"bag":{"01101":1,"03304":1}})");
    BagDataService::Current().RefreshFromServer();
    // Long enough for the bag to arrive and for a chain that didn't wait to show itself.
    stage.Run(3);
    EXPECT_FALSE(IsChainRunning());

    // With both in the bag he is not sent to the shop for a second capsule.
    stage.Tap("SignInPanel/close");
    EXPECT_THAT(stage.Attend(), ElementsAre("胶囊/背包使用/打开背包", "胶囊/背包使用/选择胶囊", "胶囊/背包使用/使用",
                                            "第一粒胶囊", "胶囊/生命值/点击生命值", "GetHealthWindow"));
}

TEST(GuideChains, ADebugPlayPassesEveryGateAndLeavesNoTrace) {
    Career stage;
    stage.LogInAs(Returning);
    auto& capsule = *CapsuleGuideChainController::Instance();
    // There is no chain under this index, and nothing starts.
    EXPECT_FALSE(capsule.PlayChainDebug(4));
    ASSERT_TRUE(DCompensateGuideController::Instance()->ForcePlayForDebug());
    // The second call comes before the chain is seen to run: the first has taken the place
    // already. The capsule's controller is kept out in the same way once it runs.
    EXPECT_FALSE(DCompensateGuideController::Instance()->ForcePlayForDebug());
    stage.Await("the chain", IsChainRunning);
    EXPECT_FALSE(capsule.PlayChainDebug(capsule.DebugIndexShop));
    stage.Attend();
    ASSERT_TRUE(capsule.PlayChainDebug(capsule.DebugIndexShop));
    stage.Attend();
    // Neither this session nor the server knows of the plays, so the real chains can still come.
    EXPECT_FALSE(capsule.IsChainCompleted("D引导") || capsule.IsChainCompleted("引导打开商店购买胶囊"));
    EXPECT_EQ(stage.server.Requests("/game/story/node/complete") + stage.server.Requests("/game/user/guide"), 0);
}

// The letter takes its time, and he does not wait for it.
TEST(GuideChains, TheDGuideLeavesAPlayerAloneWhoHasOpenedAWindowMeanwhile) {
    Career stage;
    // The guide is due from the login on, but it has to know first whether its letter is there.
    stage.Forget(Rich, "D引导");
    stage.server.Change(Rich, R"({"guideIds":["equipAndFashion"]})");
    stage.server.Delay("/game/mail/list", 3s, 2);
    stage.LogInAs(Rich).Tap("signin").See("SignInPanel");
    // Outlasts both delayed lists of three seconds each, so the guide has had its answer and is
    // held back by the window alone.
    stage.Run(10);
    EXPECT_FALSE(IsChainRunning());
    stage.Tap("SignInPanel/close").Await("the chain", IsChainRunning);
}

TEST(GuideChains, AnIntroductionThatLoadsSlowlyDoesNotComeOverTheWindowThatHeHasOpened) {
    Career stage;
    stage.Forget(Rich, "装备时装引导");
    stage.server.Change(Rich, R"({"guideIds":["dCompensate"]})");
    stage.See("LoginPanel");
    // Provided before the login, so that the first request for the introduction already hangs
    // until done is set.
    const auto slow = SlowPanel::Provide("EquipAndFashionIntroPanel", "MainGame/Fashion/EquipAndFashionIntroPanel");
    stage.LogInAs(Rich).Run(2);
    stage.Tap("signin").See("SignInPanel");
    // The loading ends while the sign-in is open. The introduction must look at the hub again
    // then, and not trust what it saw when it asked.
    slow->done = true;
    stage.Run(2);
    EXPECT_FALSE(Panels::IsPresent(PanelType::EquipAndFashionIntroPanel));
    stage.Tap("SignInPanel/close").See("EquipAndFashionIntroPanel");
}

TEST(GuideChains, TheOutfitsWaitForNoCandleOnceEveryTaskIsDone) {
    Career stage;
    // The candle has not been played either, and with a task left the outfits would have to wait
    // for it.
    for (const char* chain : {"装备时装引导", "引导赠送蜡烛给rir"}) stage.Forget(Rich, chain);
    stage.server.Change(Rich, R"({"guideIds":["dCompensate"]})");
    // With no main task left the candle can't come any more, so nothing is ahead of the outfits.
    stage.FinishMainLine(Rich);
    stage.LogInAs(Rich).See("EquipAndFashionIntroPanel", 10);
}

TEST(GuideChains, TheOutfitsAreNotPutAwayBeforeTheirGiftHasArrived) {
    Career stage;
    stage.Forget(Rich, "装备时装引导");
    stage.Arrange(Rich, [](auto&, Account& rich) {
        // Only the compensation guide is done; the letter with the gift lies in the mail box under
        // its own type.
        rich.guideIds = {"dCompensate"};
        rich.mails.push_back({.id = 1,
                              .typeIdentifier = "fashion_gift",
                              .attachment = {{"02501", 1}},
                              .expiresAt = rich.mails[0].expiresAt});
    });
    stage.LogInAs(Rich).Await("the introduction", [&] { return NextPrompt(stage).has_value(); });
    GuideRoad::Attend(stage, [&](const Prompt& prompt) {
        if (prompt.name != "装备时装引导/邮箱领取/点击领取") return false;
        // Every request fails from just before the claim is sent. For a minute the chain must not
        // go on to the outfits as if the gift were there.
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
        prompt.answer();
        stage.Run(60);
        EXPECT_FALSE(stage.Has("EquipAndFashionVideoPanel") || stage.Has("EquipAndFashionSkeletalPanel"));
        // Once the server answers again the claim goes through by itself, and the gift is shown.
        stage.server.ForgetTroubles();
        stage.See("GetRareItemWindow");
        // The prompt has been answered above and must not be answered twice.
        return true;
    });
}

TEST(GuideChains, OfTwoThatAreDueOneWaitsForTheOthersEnd) {
    Career stage;
    stage.Forget(Rich, "D引导");
    stage.Forget(Rich, "装备时装引导");
    stage.Arrange(Rich, [](auto&, Account& rich) { rich.guideIds.clear(); });
    Names chains;
    // Each flow's id begins with the name of its chain, up to the first slash. The list so holds
    // one entry for each flow, in the order in which they began.
    SignalBus::Subscribe<GuideFlowStartedSignal>({&stage.App(), [&](const GuideFlowStartedSignal& signal) {
                                                      EXPECT_FALSE(Panels::IsPresent("EquipAndFashionIntroPanel"));
                                                      chains.push_back(
                                                          signal.FlowId.substr(0, signal.FlowId.find('/')));
                                                  }});
    stage.LogInAs(Rich).Await("the first", [&] { return NextPrompt(stage).has_value(); });
    stage.Run(6);  // he reads slowly, and the other's letter has come
    EXPECT_FALSE(IsChainRunning());
    stage.Attend();
    // What the first chain has left open would keep the hub from the second.
    for (const std::string& window : UIManager::Instance()->GetActiveKeys(UILayerType::Window)) Panels::Close(window);
    stage.Await("the second", IsChainRunning);
    stage.Attend();
    // In bytes 装 comes after D, so a falling order means that all flows of the outfits ran before
    // the first of the other. Had the two mixed, a D would stand before a 装.
    EXPECT_TRUE(std::ranges::is_sorted(chains, std::greater())) << "装备时装引导, then D引导";
    // An empty list, or one with a single chain, is in order too; both must have played.
    EXPECT_EQ((std::set<std::string>(chains.begin(), chains.end()).size()), 2u);
}

TEST(GuideChains, NobodyIsSentToPairOffWhatHeDoesNotHave) {
    Career stage;
    stage.Forget(Rich, "D引导");
    // Nobody in the team has brought anything. The team is still opened, but the button that pairs
    // off is left out.
    stage.SetD(Rich, 0);
    stage.server.Change(Rich, R"({"guideIds":["equipAndFashion"]})");
    stage.LogInAs(Rich).Await("the chain", IsChainRunning);
    EXPECT_THAT(stage.Attend(), testing::AllOf(testing::Contains("D引导/对碰/打开团队"),
                                               testing::Not(testing::Contains("D引导/对碰/点击对碰"))));
    // The guide counts as done all the same, or it would come at every login.
    EXPECT_TRUE(UserDataService::Current().HasGuide("dCompensate"));
}

// It would give up at a button that does not react.
TEST(GuideChains, NoneLeadsToACommandThatIsInDoubt) {
    Career stage;
    stage.ReachTheCapsule();
    stage.LogInAs(Returning);
    // The answer takes six seconds. After five the command is still open and no chain may begin,
    // though the capsule is due; once it is settled the chain comes by itself.
    stage.server.Delay("/game/equipment/upgrade", 6s);
    EquipDataService::Current().Upgrade(1);
    stage.Run(5);
    EXPECT_FALSE(IsChainRunning());
    stage.Await("the chain", IsChainRunning);
}

TEST(SceneUnlockGuide, AChainsEndBringsWhatHasWaitedInVain) {
    Career stage;
    stage.LogInAs(Returning);
    // Without this panel the guide can't begin, so the news of the venue waits.
    Panels::Release(PanelType::MainSceneGuidePanel);
    stage.server.Push(Returning, "PLAYER_SCENE_UNLOCKED", R"({"sceneId":2})");
    // Longer than the guide waits for its panel. It warns once and gives up for the time being.
    stage.Run(32);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "面板就绪等待超窗口"), 1u);
    Panels::Load(PanelType::MainSceneGuidePanel);
    stage.Run(1);
    // The panel alone doesn't bring it back; something has to have it looked at again.
    EXPECT_FALSE(stage.Has("ZonePanel"));
    // A chain without content begins and ends in one call. Its end is the event that has the
    // waiting venue tried again.
    OnboardingOrchestrator::Instance()->StartChain(nullptr);  // which is over at once
    stage.See("ZonePanel");
}

TEST(GuideChains, TheTownStaysDarkFromTheHandToTheWindowThatItOpens) {
    Career stage;
    stage.Forget(Rich, "引导点击生命值");
    stage.LogInAs(Rich).Await("the chain", IsChainRunning);
    stage.ReadStory().See("hole");
    stage.Run(1);
    // Finer frames, so that a single bright one can't slip by between two looks.
    stage.frameSeconds = 0.02;
    stage.TapNow("hole");
    // Forty frames of 0.02 seconds cover 0.8 seconds from the tap on. The light must stay below
    // 0.65 in all of them, also after the mask has gone and before the window is there.
    for (int frame = 0; frame < 40; ++frame, stage.Frame()) {
        EXPECT_LT(LightOn(stage), 0.65f) << frame;
    }
    EXPECT_TRUE(stage.Has("GetHealthWindow"));
}

TEST(SceneUnlockGuide, WaitsForAChainAndEndsOnTheLastVenue) {
    Career stage;
    stage.Forget(Rich, "引导点击生命值");
    stage.LogInAs(Rich).Await("the chain", IsChainRunning);
    // Both venues come while the chain still runs, so they have to be kept and shown in one go.
    for (const char* venue : {R"({"sceneId":2})", R"({"sceneId":6})"})
        stage.server.Push(Rich, "PLAYER_SCENE_UNLOCKED", venue);
    stage.ReadStory().Run(2);
    EXPECT_FALSE(stage.Has("ZonePanel"));
    // The window that the chain has opened is closed first; only then is the hub free for the map.
    stage.Tap("hole").Tap("GetHealthWindow/btn_back").See("ZonePanel");
    stage.Run(1);
    // Sent last, number 6 is where the tour ends, and its house must be within reach of a finger.
    EXPECT_TRUE(Tour::TouchPoint(GuideAnchorRegistry::TryGet("zone.scene_6")->Target()));
}

// On a slow line the news comes when he has begun something else.
TEST(SceneUnlockGuide, DoesNotPullTheTownAwayUnderAFinger) {
    GameStage stage;
    // Pressed and not lifted, so the finger stays down until Lift below.
    stage.LogInAs(Returning).Press("txt_title");
    stage.server.Push(Returning, "PLAYER_SCENE_UNLOCKED", R"({"sceneId":2})");
    // Time enough for the map to come if only the push counted.
    stage.Run(3);
    EXPECT_FALSE(stage.Has("ZonePanel"));
    stage.Lift().See("ZonePanel");
}

TEST(SceneUnlockGuide, ComesThoughAPictureNeverDoes) {
    for (const PanelType page : {PanelType::TownPanel, PanelType::ZonePanel}) {
        GameStage stage;
        LatePicture picture;
        stage.LogInAs(Returning).Await("the map", [] { return Panels::Get(PanelType::ZonePanel) != nullptr; });
        // The house hangs on the page itself, once on the town that is left and once on the map
        // that is entered, since a picture on either could hold up the change.
        Node& house = Panels::Get(page)->node.AddChild("house", Node::Shape::Rectangle);
        house.Add<Image>().SetSprite(std::make_shared<Sprite>(Sprite{.texture = picture.texture}));
        stage.server.Push(Returning, "PLAYER_SCENE_UNLOCKED", R"({"sceneId":2})");
        // For a while the picture is waited for. Within three more seconds the map comes without
        // it.
        stage.Run(1.5);
        EXPECT_FALSE(stage.Has("ZonePanel")) << "it may still come";
        stage.See("ZonePanel", 3);
    }
}

TEST(SceneUnlockGuide, HasItsTimeBeforeTheHandLeadsOn) {
    // The venue may open while the hand is still in the town, or when it already points at another
    // house on the map.
    for (const bool isOnMap : {false, true}) {
        Career stage;
        stage.SetMainTask(Returning, 8);  // a win at the mall
        stage.LogInAs(Returning).Tap("mainTask/前往").Await("the hand", [] { return !PointedAt().empty(); });
        if (isOnMap) TapWhereTheHandPoints(stage);
        const auto isAtMall = [] { return PointedAt() == "zone.scene_2"; };
        if (isOnMap) stage.Await("the hand at the mall", isAtMall);
        stage.server.Push(Returning, "PLAYER_SCENE_UNLOCKED", R"({"sceneId":7})");
        stage.See("indicator", 2);
        // The arrow is a mark, which ranks above a hand in Aim. For these two seconds no hand may
        // show, and afterwards the task's hand finds its way back alone.
        for (const double end = stage.Now() + 2; stage.Now() < end; stage.Frame()) {
            EXPECT_TRUE(stage.Has("indicator"));
            EXPECT_EQ(PointedAt(), "");
        }
        stage.Await("the hand again", isAtMall);
    }
}

// He taps each hole in the frame in which it opens, and the server takes its time.
TEST(GuideChains, AHastyPlayerOnASlowLineMissesNothing) {
    for (const bool isCandle : {true, false}) {
        Career stage;
        const std::string phone = isCandle ? Apprentice : Returning;
        isCandle ? stage.ReachTheCandle() : stage.ReachTheCapsule();
        // The delay is set after the login, which is therefore quick. From here on each answer
        // takes a second and a half.
        stage.LogInAs(phone).server.Delay("*", 1500ms, 1000);
        const auto isDone = [&] {
            return GuideChainController::IsChainCompleted(isCandle ? "引导赠送蜡烛给rir" : "引导点击生命值");
        };
        // Looks in each frame, so a hole is tapped as soon as it takes a touch. A walk that gets
        // stuck ends after 120 seconds and fails below.
        for (const double end = stage.Now() + 120; !isDone() && stage.Now() < end; stage.Run(0.05)) {
            if (Tour::CanTouch("hole"))
                stage.TapNow("hole");
            else if (const auto prompt = NextPrompt(stage))
                prompt->answer();
        }
        EXPECT_TRUE(isDone()) << phone;
        // What the chain is about has been given away or used up, not just shown.
        EXPECT_EQ(stage.Owned(isCandle ? "02122" : "03304"), 0) << phone;
    }
}

// It is sent when the server hears of the first chain, nobody says so, and the list of mails takes its time. The purse,
// which a letter may fill, takes its own: nobody reads that he has got the candle as he gives it away.
TEST(GuideChains, TheCandlesLetterIsWaitedForAndTheCandleIsSeenFirst) {
    Career stage;
    // Set after the first story is read, so that only what follows the first chain is slow.
    stage.LogInAs(Beginner).ReadStory().server.Delay("/game/mail/list", 9s, 9);
    stage.server.Delay("/game/user/profile", 2s, 99);
    stage.server.ActLate("/game/story/node/complete", 2s);
    // Without pushes the letter is found only by asking for the list again.
    stage.server.LosePushes(true);
    stage.ReadStory().Await("who comes next", [&] { return NextPrompt(stage).has_value(); });
    const Names asked = stage.Attend();
    EXPECT_EQ(asked.front(), "蜡烛/邮箱领取/点击邮件入口") << "one talk, and the town does not flash by in it";
    // The place in the order of prompts. The letter is claimed, then its gift is shown, and only
    // then does the way to her begin.
    const auto place = [&](const char* name) { return std::ranges::find(asked, name) - asked.begin(); };
    EXPECT_LT(place("蜡烛/邮箱领取/点击领取"), place("GetRareItemWindow"));
    EXPECT_LT(place("GetRareItemWindow"), place("蜡烛/赠送/打开人脉"));
    EXPECT_TRUE(GuideChainController::IsChainCompleted("引导赠送蜡烛给rir"));
}

TEST(GuideChains, AReportInDoubtKeepsTheHandOfTheTaskAwayForAWhileOnly) {
    Career stage;
    // The server acts on the report a minute late, so it stays in doubt during the whole test.
    stage.LogInAs(Beginner).ReadStory().server.ActLate("/game/story/node/complete", 60s, 99);
    stage.ReadStory().Run(8);
    EXPECT_FALSE(stage.Has("reminder"));
    // Eight seconds have gone and at most twenty more are waited, well within the sixty. So the
    // reminder comes with the report still open, not because it was answered.
    stage.See("reminder", 20);
}

// The horse has told him of it.
TEST(GuideChains, WhoFetchesTheCandleByHimselfKeepsTheMailBox) {
    Career stage;
    stage.LogInAs(Beginner).ReadStory().server.Delay("/game/mail/list", 4s, 9);
    stage.ReadStory().Tap("mail").See("给你的第一份礼物");
    // The list has arrived by now. The chain sees that the player is in the mail box himself and
    // neither closes it nor begins.
    stage.Run(6);
    EXPECT_TRUE(Panels::IsPresent("MailWindow"));
    EXPECT_FALSE(IsChainRunning());
    stage.Tap("给你的第一份礼物").Tap("领取").Tap("收下");
    // With the candle taken by his own hand the mail steps have nothing left to do, but the
    // giving, her thanks and the first task still follow.
    EXPECT_THAT(stage.Attend(), testing::IsSupersetOf({"甜品店活动赠送蜡烛后", "first_task/体力"}));
}

TEST(GuideChains, NobodyCanLeaveThePageThatTheNextStepIsAbout) {
    Career stage;
    stage.Forget(Rich, "装备时装引导");
    stage.server.Change(Rich, R"({"guideIds":["dCompensate"]})");
    stage.LogInAs(Rich).Await("the introduction", [&] { return NextPrompt(stage).has_value(); });
    GuideRoad::Attend(stage, [&](const Prompt& prompt) {
        // Interferes just at the steps on his own page; the others are answered as usual.
        if (!prompt.name.starts_with("装备时装引导/个人页面")) return false;
        prompt.answer();
        // The tap falls into the gap after one step and before the next has its hole, when the
        // page could be left.
        stage.Run(0.4);
        stage.TapNow("MePanel/btn_back");
        return true;
    });
    // Had the back button worked, the next step would have lost its target and the chain would not
    // be done.
    EXPECT_TRUE(GuideChainController::IsChainCompleted("装备时装引导"));
}

// Between her café and the hand in the dark town neither her page nor a bright town flashes up.
TEST(GuideChains, WhoGivesTheKeyIsNotSeenAgainAndTheTownComesDark) {
    const std::string thanks = "甜品店活动赠送蜡烛后";
    Career stage;
    stage.ReachTheCandle();
    stage.LogInAs(Apprentice).Await("the chain", IsChainRunning);
    // Answers all that comes before her thanks and leaves that story standing, because the frames
    // after it are the ones to be watched.
    for (std::optional<Prompt> next; !next || next->name != thanks;) {
        if (next) next->answer();
        stage.Await("what comes next", [&] { return (next = NextPrompt(stage)).has_value(); });
    }
    stage.frameSeconds = 0.02;
    stage.ReadStory();
    const AbstractBasePanel& story = *Panels::Get(PanelType::StoryDialogPanel);
    for (; !stage.Has("GuideOverlayPanel/hole"); stage.Frame()) {
        const AbstractBasePanel* page = Panels::Get(PanelType::MyTeamPanel);
        // A curtain with a CanvasGroup is already fading and lets the page through, so it no
        // longer counts as down.
        const bool isCurtainDown =
            stage.Has("curtain") && !stage["curtain"].node.Get<CanvasGroup>();  // it fades by that
        const bool isCovered = story.node.Active() || isCurtainDown;
        // In each frame until the hole opens, the story or the curtain covers everything, or else
        // her page is gone and the town is dark. The checks stand apart to show which of the two
        // failed.
        ASSERT_TRUE(isCovered || !page || !page->node.Active());
        ASSERT_TRUE(isCovered || LightOn(stage) < 0.65f);
    }
}

// Whether she has the candle, was refused it, or nobody knows.
TEST(GuideChains, HerStoryFollowsOnceTheSheetIsClosed) {
    constexpr const char *Send = "/game/friend/gift/send", *Thanks = "甜品店活动赠送蜡烛后";
    enum class Present { GivenAgain, Refused, InDoubt };
    for (const Present present : {Present::GivenAgain, Present::Refused, Present::InDoubt}) {
        SCOPED_TRACE(EnumName(present));
        Career stage;
        stage.ReachTheCandle();
        // Two of the cases are refused. The third gets no refusal; its line is cut below, so no
        // answer comes at all.
        if (present != Present::InDoubt) stage.server.Refuse(Send, "SystemMessages.NOT_FOUND");
        stage.LogInAs(Apprentice);
        for (const double end = stage.Now() + 60; stage.server.Requests(Send) == 0 && stage.Now() < end;
             stage.Run(0.1)) {
            // The line is cut just before the tap that sends the gift. Anything earlier would
            // break the chain before the case in question.
            const bool isLast = stage.Has("GiftPanel/send") && stage["GiftPanel/send"].Interactable();
            if (isLast && present == Present::InDoubt) stage.server.Cut("*", 999);
            if (const auto next = NextPrompt(stage)) next->answer();
        }
        // Nobody presses on while the sheet is open: the story waits for as long as he may still
        // try again.
        stage.Run(20);
        EXPECT_FALSE(NextPrompt(stage)) << "the sheet is open, and he may try again";
        // One case sends the gift a second time, now with success; the other two just close the
        // sheet. The same story follows all three.
        stage.Tap(present == Present::GivenAgain ? "GiftPanel/send" : "GiftPanel/close").Gone("GiftPanel").Run(3);
        const auto next = NextPrompt(stage);
        EXPECT_TRUE(next && next->name == Thanks);
        // The cut line has to work again before the last steps can be reported.
        stage.server.ForgetTroubles();
        EXPECT_THAT(stage.Attend(), testing::Contains("first_task/体力"));
    }
}

// He has given it, and closes the game: before the answer, while she thanks him, or before the last hand.
TEST(GuideChains, WhoLeavesAfterTheCandlesGiftFindsTheRestOnce) {
    constexpr const char *Send = "/game/friend/gift/send", *Thanks = "甜品店活动赠送蜡烛后", *Rest = "first_task/体力";
    for (const std::string place : {"", Thanks, Rest}) {
        SCOPED_TRACE(place);
        Career stage;
        stage.ReachTheCandle();
        // The empty place stands for the moment before the answer. Five seconds of delay leave
        // room to kill the game within it.
        if (place.empty()) stage.server.Delay(Send, 5s);
        stage.LogInAs(Apprentice);
        const auto isThere = [&] {
            const auto next = NextPrompt(stage);
            // In that case the sent request is the sign; in the others it is the prompt with the
            // name of the place.
            return place.empty() ? stage.server.Requests(Send) > 0 : next && next->name == place;
        };
        for (const double end = stage.Now() + 120; !isThere(); stage.Run(0.05)) {
            ASSERT_LT(stage.Now(), end);
            if (const auto next = NextPrompt(stage)) next->answer();
        }
        // Kills the game, starts it and logs in again, then goes along with whatever is left.
        const auto comeBack = [&] {
            stage.Kill(), stage.Restart(), stage.Arrive();
            return stage.Attend();
        };
        // The first return brings her thanks and the last hand, even where they had begun before
        // the kill. The second brings nothing, and the gift has been sent once in all.
        EXPECT_THAT(comeBack(), testing::IsSupersetOf({Thanks, Rest}));
        EXPECT_THAT(comeBack(), IsEmpty());
        EXPECT_EQ(stage.server.Requests(Send), 1);
    }
}

// Other gifts have won her heart, and the letter with the candle is still closed.
TEST(GuideChains, NobodyIsThankedForACandleThatHeNeverHad) {
    Career stage;
    for (const char* chain : {"test1", "引导打开邮箱领取蜡烛", "引导赠送蜡烛给rir"}) stage.Forget(Apprentice, chain);
    stage.SetMetrics(Apprentice, {{"ljh", 100}});
    stage.Arrange(Apprentice, [](auto& world, Account& account) {
        // The account has had this letter. It is struck off before the story is finished again, so
        // that finishing it sends a new one.
        std::erase(account.mailsHad, "first_meeting");
        localserver::FinishStory(world, account, "test1");
    });
    // The list comes late, so for a time nothing but her full heart is known, which might pass for
    // a candle that was given.
    stage.server.Delay("/game/mail/list", 4s, 9);
    stage.LogInAs(Apprentice).Run(6);
    EXPECT_THAT(stage.Attend(), IsEmpty());
    // The letter still lies there with its gift, which shows that he has not had the candle.
    EXPECT_EQ(MailboxErrand::ResolveTargetMailState("first_meeting"), MailboxErrand::TargetMailState::Claimable);
}

// Her button for presents lies below the one that has just sent the candle.
TEST(GuideChains, WhatHeOpensWhileSheIsGladIsGoneFromTheTown) {
    Career stage;
    stage.ReachTheCandle();
    // The answer takes two seconds, so the window of her joy comes some time after the tap.
    stage.server.Delay("/game/friend/gift/send", 2000ms);
    stage.LogInAs(Apprentice);
    for (const double end = stage.Now() + 60; !stage.Has("FavorabilityChangeWindow") && stage.Now() < end;
         stage.Run(0.1))
        if (const auto next = NextPrompt(stage)) next->answer();
    // Opened while that window is up, as by a second tap on the same spot.
    stage.Tap("MyTeamPanel/btn_gift").See("GiftPanel");
    GuideRoad::Attend(stage, [&](const Prompt& prompt) {
        // The last steps lead to the town, and a sheet that had stayed would lie over it there.
        if (prompt.name.starts_with("first_task")) EXPECT_FALSE(stage.Has("GiftPanel"));
        return false;
    });
    EXPECT_TRUE(GuideChainController::IsChainCompleted("引导赠送蜡烛给rir"));
}

TEST(GuideChains, NoneHoldsThePlayerWhenTheServerHasGone) {
    for (const std::string chain : {"D引导", "装备时装引导", "引导打开邮箱领取胶囊"}) {
        Career stage;
        const bool isCapsule = chain == "引导打开邮箱领取胶囊";
        if (isCapsule) stage.ReachTheCapsule();
        stage.Forget(Rich, chain);
        stage.server.Change(
            Rich, chain == "D引导" ? R"({"guideIds":["equipAndFashion"]})" : R"({"guideIds":["dCompensate"]})");
        // Waits for the first prompt, so that the server goes when the guide already has the
        // player.
        stage.LogInAs(isCapsule ? Returning : Rich).Await("the guide", [&] { return NextPrompt(stage).has_value(); });
        stage.server.Stop();
        stage.Expect("");
        // Each step must come to an end without an answer, and when nothing is left to attend to
        // the mask may not stay.
        EXPECT_NO_THROW(stage.Attend()) << chain;
        EXPECT_FALSE(Panels::IsPresent(PanelType::GuideOverlayPanel)) << chain;
    }
}

TEST(GuideChains, APopUpWaitsForTheMaskAndALapsedLoginTakesItAway) {
    Career stage;
    stage.Forget(Rich, "D引导");
    stage.server.Change(Rich, R"({"guideIds":["equipAndFashion"]})");
    stage.LogInAs(Rich).Tap("DIntroPanel/btn_back").Await("the mask", [] { return Tour::CanTouch("hole"); });
    // News that would normally open a window. With the mask up it has to wait, or it would lie
    // over what the hand points at.
    stage.server.Push(Rich, "MANAGEMENT_INCOME", R"({"balanceAfter":1,"coin":1280,"isOffline":true})");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("离线收益"));

    // A year later the login has lapsed, and the refreshed token is refused.
    stage.Expect("强制停止").server.MoveClock(24h * 365);
    // Two requests that fail side by side must lead to a single question. After the return to the
    // login no second one may be left over.
    for (int request = 0; request < 2; ++request)
        stage.App().Start(ServiceContainer::Find<ServerBridgeRoot>()->session.RefreshToken());
    stage.Tap("SelectionsWindow/返回登录").See("LoginPanel");
    stage.Run(3);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

// He has taken the letter's gift, and nobody knows whether he has it.
TEST(GuideChains, AnOutageTakesTheMaskAwayAndTheTruthBringsTheRest) {
    constexpr const char* Claim = "/game/mail/claim";
    Career stage;
    stage.ReachTheCapsule();
    stage.LogInAs(Returning);
    for (const double end = stage.Now() + 60; stage.server.Requests(Claim) == 0; stage.Run(0.05)) {
        ASSERT_LT(stage.Now(), end);
        // The failures begin right before the claim is answered, so everything up to it has gone
        // through and just its outcome is unknown.
        const auto prompt = NextPrompt(stage);
        if (prompt && prompt->name.ends_with("领取"))
            stage.server.Refuse("*", "down", {.status = 503, .times = 100'000});
        if (prompt) prompt->answer();
    }
    // The chain lets go of the player, and does not start again during the outage that follows.
    stage.Gone("GuideOverlayPanel", 15);
    stage.Run(20);
    EXPECT_FALSE(IsChainRunning());
    stage.server.ForgetTroubles();
    // When the server is back the open claim is settled and its reward shown; closing that brings
    // the chain's other steps.
    stage.See("获得奖励", 90);
    stage.Tap("获得奖励").Await("the rest", IsChainRunning);
    stage.Attend();
    EXPECT_TRUE(GuideChainController::IsChainCompleted("引导点击生命值"));
    // Neither is left over, so the claim was not made twice and what it brought was used.
    EXPECT_EQ(stage.Owned("01101") + stage.Owned("03304"), 0);
}

// Those that a window plays over itself.
TEST(GuidesOfAScreen, WaitForAPopUpAndKeepTheNextOneWaiting) {
    Career stage;
    stage.LogInAs(Rich);
    // Pushes an income for offline time, which opens a pop-up as soon as the screen is free for
    // one.
    const auto earn = [&](int coins) {
        stage.server.Push(Rich, "MANAGEMENT_INCOME",
                          fmt::format(R"({{"balanceAfter":1,"coin":{},"isOffline":true}})", coins));
    };
    ChoiceDownlineAreaWindow::Open(FriendDataCache::Current().TryGetByFriendCode("zsf")->relationId);
    // Comes right after the window is opened, before its guide has begun, so the pop-up goes first
    // and the mask waits.
    earn(1);
    stage.See("离线收益");
    stage.Run(2);
    EXPECT_FALSE(Panels::IsPresent(PanelType::GuideOverlayPanel));
    stage.Tap("SelectionsWindow/关闭").Await("the mask", [] { return Tour::CanTouch("hole"); });
    // Now the guide is there first, and the second pop-up has to wait until the window is closed
    // with its guide.
    earn(2);
    stage.Run(1);
    EXPECT_FALSE(stage.Has("离线收益"));
    Panels::Close(PanelType::ChoiceDownlineAreaWindow);
    stage.Gone("GuideOverlayPanel").Tap("SelectionsWindow/关闭");
}

// The question about it waits for the end of the story, and the mask would come with its answer.
TEST(GuideChains, NoStepFollowsAPlayerToTheLogin) {
    Career stage;
    stage.Forget(Rich, "引导点击生命值");
    stage.LogInAs(Rich).See("StoryDialogPanel");
    // The login lapses in the middle of the story.
    stage.server.MoveClock(24h * 365);
    for (int request = 0; request < 2; ++request)
        stage.App().Start(ServiceContainer::Find<ServerBridgeRoot>()->session.RefreshToken());
    stage.ReadStory().Tap("SelectionsWindow/返回登录");
    // Watches for two seconds in short steps, since the mask might come up and vanish again before
    // the login page is there.
    for (const double end = stage.Now() + 2; stage.Now() < end; stage.Run(0.05))
        ASSERT_FALSE(Panels::IsPresent(PanelType::GuideOverlayPanel));
    stage.See("LoginPanel/phone");
}

TEST(GuideChains, AKillBetweenACommandAndItsAnswerCostsOneCapsule) {
    for (const char* command : {"/game/mail/claim", "/shop/purchase", "/item/use_consumable_item"}) {
        Career stage;
        stage.ReachTheCapsule();
        stage.server.Delay(command, 5s);
        stage.LogInAs(Returning);
        // Stops once the request has reached the server; its answer is still five seconds away
        // when the game is killed.
        for (const double end = stage.Now() + 120; stage.server.Requests(command) == 0; stage.Run(0.05)) {
            ASSERT_LT(stage.Now(), end) << command;
            if (const auto prompt = NextPrompt(stage)) prompt->answer();
        }
        // Ten seconds pass while the game is closed, longer than the delay, so the command has
        // been carried out when the player returns.
        stage.Kill(), stage.Skip(10s), stage.Restart(), stage.Arrive();
        stage.Attend();
        EXPECT_TRUE(GuideChainController::IsChainCompleted("引导点击生命值")) << command;
        EXPECT_EQ(stage.Owned("01101") + stage.Owned("03304"), 0) << command;
        // The restarted chain must see what the lost command has done. A second purchase would
        // show that it had gone by its own memory.
        EXPECT_EQ(stage.server.Requests("/shop/purchase"), 1) << command;
    }
}

TEST(GuideChains, OneThatIsDueComesThoughTheLoginBroughtNoProgress) {
    Career stage;
    stage.Forget(Rich, "D引导");
    stage.SetD(Rich, 1);
    stage.server.Change(Rich, R"({"guideIds":["equipAndFashion"]})");
    // The login gets no progress, and without it no controller can tell what has been seen.
    stage.server.Refuse("/game/story/progress", "SystemMessages.NOT_FOUND");
    stage.LogInAs(Rich).Await("the chain", IsChainRunning);
    EXPECT_THAT(stage.Attend(), testing::Contains("D引导/对碰/点击对碰"));
    // The progress is fetched once more by itself, and that is what lets the chain be judged.
    EXPECT_EQ(stage.log.Count(Severity::Info, "兜底拉取完成"), 1u);
}

TEST(GuideChains, ADevelopersPlayBringsItsOwnLetter) {
    // A plain stage in debug mode and no edits to the account: the guide has been played, and no
    // letter of it is waiting.
    GameStage stage({.debug = true});
    stage.frameSeconds = 0.05;
    stage.LogInAs(Rich);
    ASSERT_TRUE(DCompensateGuideController::Instance()->ForcePlayForDebug());
    stage.Await("the chain", IsChainRunning);
    Names asked;
    Attend(stage, [&](const Prompt& prompt) { return asked.push_back(prompt.name), false; });
    // The letter's step comes and is claimed once, so the play has had a letter made for it and
    // didn't skip the mail.
    EXPECT_THAT(asked, testing::Contains("D引导/邮箱领取/点击补偿邮件"));
    EXPECT_EQ(stage.server.Requests("/game/mail/claim"), 1);
}

// ---- What a guide has left undone

TEST(Detours, TheTaskLeadsToTheCapsuleWhereverItHasGotStuck) {
    Career stage;
    stage.ReachTheCapsule();
    // Both commands are refused when the chain reaches them, so it gets stuck first at the letter
    // and later at the shop.
    for (const char* command : {"/game/mail/claim", "/shop/purchase"})
        stage.server.Refuse(command, "SystemMessages.NOT_FOUND");
    stage.LogInAs(Returning);
    stage.Attend();
    // A new start forgets the attempts of the chain, and the tap on the task comes before it
    // begins again.
    stage.Kill(), stage.Restart(), stage.Arrive();
    stage.Tap("mainTask/前往");
    EXPECT_THAT(stage.FollowHand(), ElementsAre("main.mail_button", "MailWindow.capsule_ticket"));
    // This time the claim succeeds. The chain goes on by itself from there to the exchange, which
    // is the next to be refused.
    stage.Tap("领取");
    EXPECT_THAT(stage.Attend(), testing::Contains("胶囊/商店兑换/兑换"));
    stage.Kill(), stage.Restart(), stage.Arrive();
    stage.Tap("mainTask/前往");
    // With the voucher in the bag the mail has nothing more to give, so the same tap on the task
    // now leads to the shop.
    EXPECT_THAT(stage.FollowHand(), ElementsAre("main.shop_button", "ShopPanel.红色胶囊"));
}

TEST(Detours, WhoHasNeitherCapsuleNorVoucherIsLedToTheOneForCoins) {
    Career stage;
    stage.SetMainTask(Returning, CapsuleGuideChainController::TaskGateSortOrder);
    stage.Arrange(Returning, [](auto& world, Account& account) {
        // Both earlier chains count as seen, and no mail is left, so neither a chain nor the mail
        // box can help him.
        for (const char* seen : {"rir成为朋友", "引导打开邮箱领取胶囊"}) localserver::FinishStory(world, account, seen);
        account.bag.erase("01101"), account.bag.erase("03304");
        account.mails.clear();
    });
    stage.LogInAs(Returning).Tap("mainTask/前往");
    // There is one anchor only, and the hand stops once the shop is open.
    EXPECT_THAT(stage.FollowHand(), ElementsAre("main.shop_button"));
    stage.See("ShopPanel");
}

TEST(Detours, ATaskThatNeedsACustomerInTheTeamLeadsFirstToHimWhoHasNoArea) {
    // Both start from the same account. Task 13 goes straight to its place, while task 9 needs
    // somebody in the team.
    for (const int order : {13, 9}) {
        Career stage;
        stage.SetMainTask(Returning, order);
        stage.Arrange(Returning, [](auto&, Account& account) {
            for (auto& one : account.relations)
                if (one.friendCode == "zsf") one.status = RelationStatus::Customer, one.metric = 0;
        });
        stage.LogInAs(Returning);
        stage.Attend();
        stage.Tap("townTab").Tap("mainTask/前往").Run(1);
        if (order == 13) {
            EXPECT_EQ(GuidanceRunner::Current().CurrentTaskGuidanceId(), "dessert") << "it does not need him";
            continue;
        }
        // The first walk ends at the card of the customer, where choosing his area makes him a
        // member.
        EXPECT_THAT(stage.FollowHand(), ElementsAre("main.friends_button", stage.Card("friends.customer_", "zsf")));
        EXPECT_THAT(stage.Attend(), testing::Contains("vad分区强制/confirm"));
        stage.Tap("townTab").Tap("mainTask/前往");
        // The same tap now finds him in the team, and the way leads on to his gifts.
        EXPECT_THAT(stage.FollowHand(),
                    ElementsAre("main.team_button", stage.Card("team.member_", "zsf"), "myTeam.gift"));
    }
}

// ---- To a person

TEST(GiftGuide, LeadsToWhoeverCanTakeOne) {
    for (const std::string taker : {"lcy", "wdt", "nobody"}) {
        Career stage;
        stage.SetMainTask(Rich, 4);
        // Everybody but the taker is full. No code reads "nobody", so in the last case nobody can
        // take a gift.
        stage.SetMetrics(Rich, {{taker, 10}});
        // The friends' page is left on its other list, so the guide can't rely on the list that
        // happens to be open.
        stage.LogInAs(Rich).Tap("friendsTab").Tap("toggle_client").Tap("townTab").Tap("mainTask/前往");
        const Names way = stage.FollowHand();
        if (taker == "lcy")
            EXPECT_EQ(way, Names({"main.friends_button", stage.Card("friends.friend_", "lcy"), "myTeam.gift"}));
        if (taker == "wdt")
            EXPECT_EQ(way, Names({"main.team_button", stage.Card("team.member_", "wdt"), "myTeam.gift"}));
        EXPECT_EQ(stage.Has("GiftPanel"), taker != "nobody");
        EXPECT_EQ(stage.Toast() == "暂无可送礼的对象", taker == "nobody");
    }
}

// Any gift, and one for the friend of the task.
TEST(GiftGuide, LeadsByTheStoryThatHasToBeReadBefore) {
    for (const int order : {4, 12}) {
        Career stage;
        stage.SetMainTask(Returning, order);
        // At 70 he has a story to be read first, and the others are full, so the way can't go to
        // somebody else.
        stage.SetMetrics(Returning, {{"ltc", 70}});
        stage.LogInAs(Returning);
        stage.Attend();
        stage.Tap("townTab").Tap("mainTask/前往");
        const std::string card = stage.Card("friends.friend_", "ltc");
        // A row ends in a number that the test can't know beforehand.
        const auto row = testing::MatchesRegex("StoryListWindow.[0-9]+");
        EXPECT_THAT(stage.FollowHand(),
                    ElementsAre("main.friends_button", card, "myTeam.story", row, "StoryListWindow.read"))
            << order;
        stage.See("StoryReviewPanel");
        FriendSteps::ReadOpenStory(stage);
        // Once it is read, the hand leads out of the list and to the gift that it had put off.
        EXPECT_THAT(stage.FollowHand(), ElementsAre("StoryListWindow.close", "myTeam.gift")) << order;
        stage.See("GiftPanel");
    }
}

// Also for who has none: there he reads where they come from.
TEST(TeamGuide, EndsWhereTheGiftsOpen) {
    Career stage;
    stage.SetMainTask(Rich, 9);
    stage.SetMetrics(Rich, {{"wdt", 60}});
    stage.Arrange(Rich, [](auto&, Account& account) {
        // Takes every gift out of the bag by the beginning of its id, so the sheet has only its
        // advice to show.
        std::erase_if(account.bag, [](const auto& held) { return held.first.starts_with("021"); });
    });
    stage.LogInAs(Rich).Tap("mainTask/前往");
    EXPECT_THAT(stage.FollowHand(), testing::Contains("myTeam.gift"));
    stage.See("GiftPanel/去商店逛逛，或者玩一局小游戏吧。");
    // The way is at its end when the sheet opens. After closing it the hand must not begin again.
    stage.Tap("GiftPanel/close").Gone("GiftPanel").Run(2);
    EXPECT_EQ(PointedAt(), "");
}

// Another device has made a customer of him meanwhile.
TEST(GiftGuide, ChoosesAnotherWhenItsFriendCanTakeNoGift) {
    Career stage;
    stage.SetMainTask(Rich, 4);
    // Two can take a gift. The friend is chosen first, which the first hand shows.
    stage.SetMetrics(Rich, {{"lcy", 10}, {"wdt", 10}});
    stage.LogInAs(Rich).Tap("mainTask/前往").Await("the hand", [] { return PointedAt() == "main.friends_button"; });
    FriendDataCache& roster = FriendDataCache::Current();
    // Changed in the cache alone, as news from the server would do it. The choice has to be made
    // again while the hand is up, without another tap on the task.
    roster.UpdateStatus(roster.TryGetByFriendCode("lcy")->relationId, RelationStatus::Customer);
    stage.Await("the other way", [] { return PointedAt() == "main.team_button"; });
    EXPECT_EQ(stage.FollowHand(), Names({"main.team_button", stage.Card("team.member_", "wdt"), "myTeam.gift"}));
}

TEST(GiftGuide, ComesBackToAPlayerWhoHasStrayed) {
    Career stage;
    stage.SetMainTask(Returning, 4);
    stage.LogInAs(Returning).Tap("mainTask/前往").Run(0.3);
    stage.Tap("trainTab");
    // The hand goes as soon as the tab is left, and returns after a moment to the start of the
    // way.
    EXPECT_EQ(PointedAt(), "");
    stage.Run(1.5);
    EXPECT_EQ(PointedAt(), "main.friends_button");
}

TEST(GiftGuide, GivesUpOnARosterThatNeverComes) {
    Career stage;
    stage.SetMainTask(Returning, 4);
    // Refused far more often than the game asks, so the roster stays missing for the whole test.
    stage.server.Refuse("/game/friend/friend_downlines", "SystemMessages.NOT_FOUND", {.times = 100});
    stage.Expect("朋友缓存").LogInAs(Returning).Tap("mainTask/前往").SeeToast("暂无可送礼的对象");
    EXPECT_EQ(PointedAt(), "");
    // After the toast the guide is over and the player can go where he likes.
    stage.Tap("bag").See("BagPanel");
}

TEST(TeamGuide, SaysSoWhenThereIsNoFriendToPointAt) {
    Career stage;
    stage.Arrange(Returning, [](auto&, Account& account) { account.relations.clear(); });
    stage.server.Refuse("/game/friend/catalog", "SystemMessages.NOT_FOUND", {.times = 100});  // or strangers have cards
    stage.LogInAs(Returning).Tap("mainTask/前往");
    // The first hand leads to the friends' page, and it is there that nobody is found.
    TapWhereTheHandPoints(stage);
    stage.SeeToast("请先获得朋友");
}

TEST(TeamGuide, PointsAtThePersonOfTheTaskAndAtNobodyElse) {
    {
        Career stage;
        stage.LogInAs(Returning).Tap("mainTask/前往");
        TapWhereTheHandPoints(stage);
        EXPECT_EQ(PointedAt(), stage.Card("friends.friend_", "zsf"));
        TapWhereTheHandPoints(stage);
        EXPECT_EQ(PointedAt(), "myTeam.promote");
        // Closing the page that the last hand was on ends the guidance, and it doesn't start over.
        Panels::Close(PanelType::MyTeamPanel);
        stage.Run(0.5);
        EXPECT_FALSE(GuidanceRunner::Current().IsRunning());
    }
    {
        Career stage;
        stage.LogInAs(Returning).Tap("mainTask/前往");
        TapWhereTheHandPoints(stage);
        EXPECT_EQ(PointedAt(), stage.Card("friends.friend_", "zsf"));
        // Opens somebody else's page by his own choice. The hand gives way there instead of
        // pointing at this one's buttons.
        stage.Tap("FriendsClientsWindow/雷天成").Run(2);
        EXPECT_EQ(PointedAt(), "") << "it meant his neighbour";
    }
    // Nobody whose trust is still to be won; then somebody who is not in the team.
    for (const int order : {9, 10}) {
        Career stage;
        stage.SetMainTask(Returning, order);
        stage.LogInAs(Returning);
        stage.Attend();
        stage.Tap("townTab").Tap("mainTask/前往");
        TapWhereTheHandPoints(stage);
        // Waits more than ten seconds, so that a tip that comes late would be noticed as well.
        stage.Run(10.5);
        EXPECT_FALSE(GuidanceTipPanel::Instance()->IsShowing()) << "task " << order;
    }
}

}  // namespace
}  // namespace MainGame
