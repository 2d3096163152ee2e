/*
 * Tests the hub and its main task widget in a whole game on a stage, against a local server whose
 * accounts can be edited and whose answers can be delayed, refused or lost. Each test logs a
 * player in and then looks at what the game shows or does, mostly after taps, service calls or
 * signals. The waits are part of what is tested: their lengths lie between what should have
 * happened by then and what must not have.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Core/Tables/DataManager.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "graphics/LatePicture.test.h"
#include "localserver/rules/Rules.h"
#include "tour/FrameAllocations.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace MainGame {
namespace {

bool IsChosen(GameStage& stage, const char* tab) {
    return stage[tab].As<Toggle>().On();
}

void SetMainTask(localserver::World& world, localserver::Player& player, int order) {
    player.tasks.clear();
    OpenMainTask(world, player, order);
}

TEST(Hub, ShowsOnePageAndTheBarsThatItsTabAsksFor) {
    GameStage stage;
    stage.LogInAs(Returning).Tap("friendsTab").See("FriendsClientsWindow");
    MainSceneGuidePanel& hub = *MainSceneGuidePanel::Instance();
    // The second tap is on the tab already chosen, which must not switch it off.
    stage.Gone("TownPanel").Tap("friendsTab");
    EXPECT_TRUE(IsChosen(stage, "friendsTab") && !IsChosen(stage, "townTab"));
    EXPECT_FALSE(stage.Has("topBar") || stage.Has("leftBar") || stage.Has("meadow"));

    // An unlisted word, a name in the wrong case and an unknown number change nothing, while 601
    // below is the friends page by its number.
    for (const char* nonsense : {"none", "townpanel", "104"}) hub.SwitchPanel(nonsense);
    EXPECT_EQ(hub.CurrentSubPanel(), PanelType::FriendsClientsWindow);
    Panels::Close(PanelType::FriendsClientsWindow);
    hub.SwitchPanel("601");
    EXPECT_TRUE(Panels::IsPresent(PanelType::FriendsClientsWindow));

    // A hub that is shown anew starts in town, whatever page was asked for before.
    Panels::Close(PanelType::FriendsClientsWindow);
    Panels::Close(PanelType::MainSceneGuidePanel);
    Panels::Show(PanelType::MainSceneGuidePanel);
    stage.Settle();
    EXPECT_TRUE(IsChosen(stage, "townTab") && stage.Has("topBar") && stage.Has("meadow"));

    // This player stands at task 5, so a page that needs task 9 stays shut: a toast says so, and
    // the town's tab is the chosen one.
    hub.PanelUnlockTaskSortOrder[PanelType::FriendsClientsWindow] = 9;
    stage.Tap("friendsTab").SeeToast("完成任务9后解锁");
    EXPECT_TRUE(IsChosen(stage, "townTab") && !IsChosen(stage, "friendsTab"));
}

// The last one has gone, so a page that fades in would begin as an empty one.
TEST(Hub, ThePageOfATabStandsThereAtOnce) {
    GameStage stage;
    stage.LogInAs(Rich);
    for (const char* tab : {"friendsTab", "teamTab", "trainTab", "townTab"}) {
        stage.Tap(tab);
        const PanelType page = MainSceneGuidePanel::Instance()->CurrentSubPanel();
        stage.Await(tab, [page] { return Panels::IsPresent(page); });
        // Looked at before Settle, which would give a fade the time to end unnoticed.
        EXPECT_EQ(Panels::Get<AbstractBasePanel>(page)->node.Get<CanvasGroup>()->Alpha(), 1) << tab;
        stage.Settle();
    }
}

TEST(Hub, TheMapHasItsPicturesBeforeItIsTapped) {
    GameStage stage;
    stage.LogInAs(Returning).Run(1);
    // Nobody has tapped the map yet, so the panel must have been loaded ahead.
    ASSERT_TRUE(Panels::Get(PanelType::ZonePanel));
    EXPECT_TRUE(HasItsPictures(PanelType::ZonePanel));
}

TEST(Hub, OpensTheTabThatTheLastSceneAsksFor) {
    GameStage stage;
    stage.LogInAs(Returning);
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade,
                                                       {{"targetSubPanel", "FriendsClientsWindow"}});
    stage.See("FriendsClientsWindow");
    stage.Arrive().Tap("townTab").See("mainTask");
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
}

// Holds back its answer for 5 seconds and then says no.
static TaskOf<bool> AskSlowServer() {
    co_await Seconds(5);
    co_return false;
}

TEST(Hub, TheDoorOpensOnAWholeTownWhateverStoryMayBeDue) {
    GameStage stage;
    stage.LogInAs(Returning);
    StoryTriggerQueue::Current().Request({.storyId = "one of many", .evaluateGate = AskSlowServer});
    const auto opened = [&] { return stage.log.Count(Severity::Info, "准备隐藏加载页"); };
    // The login may have logged the same words, so only a later entry counts.
    const size_t before = opened();
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    // 1.5 seconds are far less than the 5 of the story's gate, so the door cannot have waited for
    // it.
    stage.Await("the door opens", [&] { return opened() > before; }, 1.5);
    EXPECT_TRUE(stage.Has("meadow"));
}

TEST(Hub, NoTutorialTurnsToATownWithoutItsMeadow) {
    GameStage stage;
    LatePicture picture;
    stage.LogInAs(Returning).Tap("friendsTab").See("FriendsClientsWindow");
    stage.Gone("TownPanel").Settle();
    // A picture whose texture has not arrived, hung into the town's background while the friends
    // page is open.
    Node& view = MainSceneGuidePanel::Instance()->node.FindDeep("background")->AddChild("late", Node::Shape::Rectangle);
    view.Add<Image>().SetSprite(std::make_shared<Sprite>(Sprite{.texture = picture.texture}));
    bool isTaken = false;
    // Has a name, because the coroutine reaches what it captures through this object, which must
    // outlive it.
    const auto lead = [&]() -> Task {
        const Attention::Turn turn = co_await HubMoment::Take("test", HubMoment::Leftovers::MustBeClosed);
        HubMoment::ShowTown();
        isTaken = true;
    };
    stage.App().Start(lead());
    // Only half of the longest wait, so that a turn taken here could not be explained by the wait
    // having run out.
    stage.Run(LongestWaitForPictures / 2);
    EXPECT_FALSE(isTaken);
    picture.Arrive();
    stage.Run(2);
    EXPECT_TRUE(isTaken);
}

TEST(Hub, AllocatesNothingAtRest) {
    // Drawing is part of what is counted, so each frame is really drawn.
    GameStage stage({.screen = {270, 480}, .drawsEveryFrame = true});
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich).Tap("townTab").Run(3);
    // The 3 seconds before are for what a page does on arrival; these 40 frames are 4 seconds of
    // rest.
    EXPECT_EQ(Tour::AllocationsOfFrames(stage, 40), 0u);
}

TEST(Hub, FollowsTheProfile) {
    GameStage stage;
    stage.LogInAs(Rich);
    UserDataService& user = UserDataService::Current();
    user.UpdateGold(1234567);
    user.UpdateCoin(1234.5);
    user.UpdateEnergy(5);
    stage.Run(2);
    EXPECT_EQ(stage["wealth/amount"].Text(), "1,234,567");
    EXPECT_EQ(stage["coins/amount"].Text(), "1.23K");
    EXPECT_TRUE(stage["energy/amount"].Text().starts_with("5/"));
    user.UpdateGold(1235567);
    stage.Run(0.1);
    // Text against text, which works because both have the same length: a tenth of a second after
    // the change it is still short of 1,235,567.
    EXPECT_LT(stage["wealth/amount"].Text(), "1,235,500") << "it counts up before his eyes";
    stage.Run(2);
    EXPECT_EQ(stage["wealth/amount"].Text(), "1,235,567");
    const std::string life = stage["life/amount"].Text();
    stage.Skip(61s);
    stage.Frame();
    EXPECT_LT(stage["life/amount"].Text(), life);

    // Beyond the list of views the last one shows, and of two that are asked for at once the later one stays: the
    // outfit guide, which is over, takes a forced level back at once.
    stage.server.Edit(Rich, [](localserver::World&, localserver::Player& account) { account.worldLevel = 99; });
    user.RefreshProfile();
    stage.Await("the new level", [&] { return user.Profile()->WorldLevel() == 99; });
    // Forced only after level 99 has come, so that the view of 99 is the one to return to.
    user.ForceWorldLevel(0);
    stage.Run(0.5);
    EXPECT_EQ(stage.All("meadow").size(), 1u);
    EXPECT_TRUE(stage.Has("rainbow"));
    EXPECT_EQ(stage["me/ring"].As<Image>().sprite, "ranks/frame-legend");
}

// ---- The main task

void CompleteMainTask(GameStage& stage) {
    // Changes the server's account only, so a game that is already running still has to learn of
    // it.
    stage.server.Edit(Returning, [](localserver::World&, localserver::Player& account) {
        for (localserver::Task& task : account.tasks)
            if (task.templateId == 5) task.progress = 1, task.status = TaskStatus::Completed;
    });
}

TEST(MainTaskWidget, ClaimsOnceAndShowsTheRewardOnAnotherTabToo) {
    GameStage stage;
    CompleteMainTask(stage);
    stage.LogInAs(Returning);
    // The refusal gives one toast and leaves the task open for another try.
    stage.server.Refuse("/game/task/claim", "Common.BUSY");
    stage.Tap("mainTask/action").Run(1);
    EXPECT_EQ(stage.Toasts().size(), 1u);

    stage.server.ForgetTroubles();
    stage.server.Delay("/game/task/claim", 2s);
    const auto coins = stage.Owned("03302");
    // While the claim waits for its 2 seconds the button looks disabled but still takes taps, and
    // answers them with a toast.
    const Button& button = stage.Tap("mainTask/action")["mainTask/action"].As<Button>();
    EXPECT_EQ(button.sprite, button.disabledSprite);
    stage.Tap("mainTask/action").SeeToast("操作进行中").Tap("friendsTab").Tap("获得奖励");
    // The refused request and the delayed one; the tap during the wait sent none.
    EXPECT_EQ(stage.server.Requests("/game/task/claim"), 2);
    EXPECT_EQ(stage.Owned("03302"), coins + 500);
    EXPECT_TRUE(stage.Tap("townTab").See("txt_title").Text().starts_with("6."));
}

TEST(MainTaskWidget, SpeaksANewLanguageBeforeTheServerDoes) {
    GameStage stage;
    stage.LogInAs(Returning).See("mainTask/txt_title");
    // The server's list takes 6 seconds and the look comes after 0.3, so the title must come from
    // what the game already has.
    stage.server.Delay("/game/task/list", 6s, 9);
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    stage.Run(0.3);
    const std::string title = stage["mainTask/txt_title"].Text();
    EXPECT_FALSE(DataManager::ContainsChinese(title)) << title;
}

TEST(MainTaskWidget, RemindsNobodyOfARewardThatIsOnItsWay) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    CompleteMainTask(stage);
    stage.LogInAs(Returning).Tap("townTab");
    // The claim takes 14 seconds and the look comes after 12, when an idle player would have been
    // reminded already.
    stage.server.Delay("/game/task/claim", 14s, 9);
    stage.Tap("mainTask/领取").Run(12);
    EXPECT_TRUE(TaskManager::Current().IsClaiming());
    EXPECT_FALSE(stage.Has("reminder"));
}

TEST(MainTaskWidget, AClaimInDoubtIsStillUnderWay) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    CompleteMainTask(stage);
    stage.LogInAs(Returning).Tap("townTab");
    // Every path answers 503, so the game cannot know whether the claim went through.
    stage.server.Refuse("*", "", {.status = 503, .times = 10000});
    stage.Tap("mainTask/领取").SeeToast("领取请求无响应", 20);
    const Button& button = stage["mainTask/action"].As<Button>();
    EXPECT_EQ(button.sprite, button.disabledSprite);
    stage.Run(12);
    EXPECT_FALSE(stage.Has("reminder")) << "it would be tapped in vain";
    // Unlike a claim that is merely slow, one in doubt is sent again by a tap, though the toast is
    // the same.
    const int asked = stage.server.Requests("/game/task/claim");
    stage.Tap("mainTask/action").SeeToast("操作进行中").Run(1);
    EXPECT_GT(stage.server.Requests("/game/task/claim"), asked) << "the tap has the server asked again";

    stage.server.ForgetTroubles();
    stage.Tap("获得奖励").Gone("ItemObtainedWindow");
    EXPECT_NE(button.sprite, button.disabledSprite);
}

TEST(MainTaskWidget, LeadsToWhoeverIsAwayForItThoughOthersWait) {
    GameStage stage;
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
        SetMainTask(world, account, 24);
        std::erase_if(account.chains, [](const auto& chain) { return chain.id == "初遇雷天成"; });
        for (auto& [id, venue] : account.venues) venue.unlocked = true;
        // The account must have this relation, as the result is used without a check.
        const auto zsf = std::ranges::find(account.relations, "zsf", &localserver::Relation::friendCode);
        const localserver::Time now = world.Now(), threeHours = 3 * 3600;
        // Away for 10800 seconds from now, and so not back while the test runs.
        account.dispatches = {
            {.id = "d", .relationId = zsf->id, .startedAt = now, .finishesAt = now + threeHours, .asked = threeHours}};
    });
    stage.LogInAs(Rich).Tap("mainTask/前往").Run(1);
    EXPECT_EQ(GuidanceRunner::Current().CurrentTaskGuidanceId(), "evt.dispatch.claimed");
}

// Its channel may have died without a word, and nobody pushes the progress.
TEST(MainTaskWidget, KnowsWhatWasDoneOnAnotherPageAMomentAgo) {
    GameStage stage;
    // Without pushes, it is the return to the town tab that has to bring the news.
    stage.LogInAs(Returning).server.LosePushes(true);
    stage.Tap("friendsTab").Gone("TownPanel");
    CompleteMainTask(stage);
    stage.Tap("townTab").See("mainTask/领取", 3);
}

TEST(MainTaskWidget, RemindsAnIdlePlayerAndOneWhoseTaskIsDone) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    // Nine seconds are too few and eleven enough. The hand then stays for more than 4 seconds,
    // goes within 6 and is back within another 11.
    stage.LogInAs(Returning).Tap("townTab").Run(9);
    EXPECT_FALSE(stage.Has("reminder"));
    stage.See("reminder", 2);
    stage.Run(4);
    EXPECT_TRUE(stage.Has("reminder"));
    stage.Gone("reminder", 2).See("reminder", 11);
    stage.Tap("townTab");
    EXPECT_FALSE(stage.Has("reminder"));
    stage.Open("PromoteWindow").Run(12);
    EXPECT_FALSE(stage.Has("reminder")) << "he thinks about something else";
    stage.Tap("PromoteWindow/close").Gone("PromoteWindow");

    const int32_t taskId = TaskDataCache::Current().CurrentMainTask()->taskId;
    // The completion of another task says nothing about this one.
    SignalBus::Publish(TaskCompletedUiSignal{taskId + 1000});
    EXPECT_FALSE(stage.Has("reminder"));
    stage.Tap("mainTask/前往").Run(12);
    EXPECT_FALSE(stage.Has("reminder")) << "another hand leads him already";
    // Even its own completion has to wait while the other hand leads; once that stops, the
    // reminder shows within half a second, without the idle time.
    SignalBus::Publish(TaskCompletedUiSignal{taskId});
    stage.Run(1);
    EXPECT_FALSE(stage.Has("reminder"));
    GuidanceRunner::Current().Stop();
    stage.See("reminder", 0.5);
    EXPECT_EQ(Tour::FaultsOfHands(), std::vector<std::string>());
    // The test never edits the task on the server, so progress and button follow the signal.
    EXPECT_EQ(stage["txt_progress"].Text(), "1/1");
    EXPECT_EQ(stage["mainTask/action"].Text(), "领取");
}

TEST(MainTaskWidget, RemindsOfNothingThatIsOver) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    CompleteMainTask(stage);
    stage.LogInAs(Returning).Open("BagPanel");
    const int32_t taskId = TaskDataCache::Current().CurrentMainTask()->taskId;
    SignalBus::Publish(TaskCompletedUiSignal{taskId});
    // Claimed directly while the bag is still open, so that the task is over before the hub is
    // free again.
    TaskManager::Current().Claim(taskId);
    stage.Run(1);
    Panels::Close("BagPanel");
    stage.Run(2);
    EXPECT_FALSE(stage.Has("reminder")) << "it was for the task before";

    stage.See("reminder", 11);
    // With all tasks claimed there is none left to remind of, though the hand was already showing.
    stage.server.Edit(Returning, [](auto&, localserver::Player& account) {
        for (localserver::Task& task : account.tasks) task.status = TaskStatus::Claimed;
    });
    TaskManager::Current().RefreshFromServer();
    stage.Run(0.5);
    EXPECT_FALSE(stage.Has("reminder")) << "another phone has done the last one";
}

}  // namespace
}  // namespace MainGame
