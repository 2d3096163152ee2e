/*
 * Plays the dessert shop as a player would, by tapping and reading the screen, while a local
 * server is told to lose, delay or refuse its answers. A test sets the trouble first, then taps,
 * then compares three things: what the screen shows, what the client's Shop() holds and what the
 * server's account says. Tests that start inside a running shop use OpenShop; those about the
 * entrance or the first visit build a bare GameStage, because their account or trouble must be in
 * place before the shop is entered. Waiting goes by the stage's own clock, so the seconds in Run,
 * See and Await are compared with the delays given to the server.
 */
#include "DessertShop/Dessert.road.h"
#include "DessertShop/DessertShopServerApi.h"
#include "DessertShop/Guides.h"
#include "GameStage/Senses.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Profile/UserDataService.h"
#include "graphics/LatePicture.test.h"
#include "localserver/rules/Rules.h"
#include "tour/FrameAllocations.h"
#include "tour/Hands.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"
#include "ui/widgets/FigureView.h"

using namespace DessertRoad;
using Api = DessertShopServerApi;

namespace {

constexpr const char* NoStock = "ManagementMessages.STOCK_INSUFFICIENT";

// Four cookers with five desserts each, a fifth to be claimed, and the means for more.
struct OpenShop : GameStage {
    // The changes are laid over the basic account as a second patch, so a test names just what
    // differs. {"bag":{"02302":2}} lowers the plans and leaves the 50000 coins as they were.
    explicit OpenShop(const char* changes = "{}") {
        frameSeconds = 0.05;
        // 03302 is the item read back as Coin, and 02302 the plans that an expansion costs. Many
        // expected numbers below rest on these values: stock 5, level 8, expansion 0.
        server.Change(Rich, R"({"bag":{"03302":50000,"02302":30},"shop":{"unlocked":true,"level":8,"expansion":0,
            "basicClaimed":[1,2,4,6],"expansionClaimed":[],"stock":{"1":5,"2":5,"3":5,"4":5}}})");
        server.Change(Rich, changes);
        // Both patches have to be in the account by now, since entering the shop loads its state
        // from there.
        Enter(LogInAs(Rich));
    }
    // Reads the account, while the free Shop() used in the tests gives the client's manager.
    // Inside this struct the member hides the free function, so code added here must qualify the
    // other one.
    int64_t Shop(const char* what) const { return *Account()["shop"][what].To<int64_t>(); }
};

// Confirming the window has to lead out to the ZonePanel. The shop is left after this call, and a
// test that goes on must Enter again.
void LeaveByErrorWindow(GameStage& stage, const std::string& text) {
    stage.See(text);
    stage.Tap("确认").See("ZonePanel");
}

// Opens a question whose one answer does nothing, so that a test can see what waits behind it. It
// stays until "SelectionsWindow/answer" is tapped.
void Ask(GameStage& stage) {
    SelectionsWindow::Open({"title", "words", {{"answer", {&stage.App(), [] {}}}}}, {.cannotWait = true});
}

}  // namespace

// Each of the five commands is carried out by the server but its answer is lost. The client has to
// find out from the server's state that it worked, neither sending it again nor reporting a
// failure.
TEST(DessertShop, WhatTheServerDidWithoutAnsweringCountsOnce) {
    OpenShop stage;
    for (const char* path : {Api::EndpointSell, Api::EndpointToolGenerate, Api::EndpointUpgradeLevel,
                             Api::EndpointExpand, Api::EndpointClaimReward})
        stage.server.Cut(path);
    Serve(stage, 0);
    Cook(stage, 3);
    Upgrade(stage);
    Expand(stage);
    ClaimDessert(stage, "05");
    // Baking fills the tray: 5 were there and 10 are there now. Level 8 became 9 and expansion 0
    // became 1, one step each, so nothing was done twice.
    EXPECT_EQ(Shop().floor.GetStock(3), 10);
    EXPECT_TRUE(stage.Has("cooker5"));
    EXPECT_EQ(stage.server.Requests(Api::EndpointSell), 1);
    EXPECT_EQ(std::pair(stage.Shop("level"), stage.Shop("expansion")), std::pair(9l, 1l));
    EXPECT_FALSE(stage.Has("SelectionsWindow"));

    Leave(stage);
    stage.Tap("townTab").Tap("bag").See("BagPanel");
    // One expansion costs 3 plans, so 30 become 27. A second charge would leave fewer.
    EXPECT_TRUE(stage.RunUntil(
        [&] { return stage["BagPanel/烘焙图纸"].node.Parent()->Get<ItemCell>()->text.ends_with("27"); }, 2));
}

// The answer to the command is lost, and so is that of the status request which could tell how it
// ended. Until the state is known the player must see neither a toast nor a window, and the
// command must not go out twice.
TEST(DessertShop, NobodyReadsOfAFailureWhileTheShopIsNotKnown) {
    OpenShop stage(R"({"shop":{"stock":{"1":14,"2":14,"3":14,"4":14}}})");  // more than the trays hold
    const size_t toasts = stage.Toasts().size();
    for (const char* command : {Api::EndpointUpgradeLevel, Api::EndpointSell}) {
        stage.server.Cut(command);
        stage.server.Cut(Api::EndpointStatus);
        // Comparing pointers is enough here, because the list holds the endpoint constants
        // themselves.
        stage.Tap(command == Api::EndpointSell ? "customer1/serve" : "btn_upgradeLevel").Run(3);
        EXPECT_EQ(stage.server.Requests(command), 1);
    }
    EXPECT_EQ(stage["txt_level"].Text(), "Lv.9");
    // A customer who has had enough may already have left his place, so an empty place counts as
    // served too.
    EXPECT_TRUE(!Shop().floor.GetCustomer(0) || Shop().floor.GetCustomer(0)->satisfiedQuantity > 0);
    EXPECT_EQ(stage["txt_coins"].Text(), std::to_string(stage.Owned(Coin)));
    EXPECT_EQ(stage.Toasts().size(), toasts);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

// Answers take 60 seconds, far longer than the player is made to wait. He can leave, the purse
// becomes right without the answer, and on his return the books agree.
TEST(DessertShop, ASilentServerKeepsNobodyAtTheCounter) {
    OpenShop stage;
    const std::tuple<const char*, const char*, const char*> taps[] = {
        {"customer1/serve", Api::EndpointSell, "customer1/waits"},
        {"btn_upgradeLevel", Api::EndpointUpgradeLevel, "btn_upgradeLevel/waiting"}};
    for (const auto& [button, path, sign] : taps) {
        const auto isWaiting = [&] { return stage.Has(sign) && stage[sign].Visible(); };
        stage.server.Delay(path, 60s);
        stage.Tap(button).Run(0.4);
        // The sign of waiting has to stay hidden for the first 0.4 seconds, so that a quick answer
        // causes no flicker, and must show within one second more.
        EXPECT_FALSE(isWaiting());
        EXPECT_TRUE(stage.RunUntil(isWaiting, 1));
        stage.Picture("waiting");
        Leave(stage);
        // These 15 seconds end long before the delayed answer is due, so the coins must have been
        // learnt in another way.
        stage.Run(15);
        EXPECT_EQ(UserDataService::Current().TryGetCoin(), stage.Owned(Coin));
        Enter(stage);
        CheckBooks(stage);
    }
    // The loop has brought level 9, and this tap brings 10. With the status held back for 8
    // seconds the next price is unknown, so a second tap is turned away, while baking goes on
    // without a sign of waiting.
    stage.server.Delay(Api::EndpointStatus, 8s);
    stage.Tap("btn_upgradeLevel").See("Lv.10");
    stage.Tap("btn_upgradeLevel").SeeToast("操作进行中");  // its price is not known yet
    EXPECT_EQ(stage.Shop("level"), 10);
    Cook(stage, 0);
    EXPECT_FALSE(stage.Has("waits"));

    const auto takesNoTaps = [] { return Panels::Get(PanelType::GamePanel)->IsInputBlocked(); };
    // Nine delays for each path, so that repeated requests are held up as well and no early answer
    // can be what frees the panel.
    for (const char* path : {Api::EndpointSell, Api::EndpointExpand, Api::EndpointStatus})
        stage.server.Delay(path, 60s, 9);
    for (const char* button : {"customer1/serve", "btn_expand"}) {
        stage.Tap(button).Run(0.3);
        EXPECT_TRUE(takesNoTaps()) << button;
        // 1.1 seconds after the tap the panel must take input again and stay free for 8 seconds
        // more, although the answers are still a long way off.
        stage.Run(0.8);
        EXPECT_FALSE(stage.RunUntil(takesNoTaps, 8)) << button;
    }
}

// A sale and a bake at the same oven are tapped one right after the other. The bake has to be
// booked after the sale.
TEST(DessertShop, AnOvenWaitsForTheSaleFromItsTray) {
    OpenShop stage;
    Shop().floor.SpawnTestCustomer(0, FoodType::Juice, 1);
    stage.Run(1);
    const int cooker = Shop().floor.CookerOf(FoodType::Juice);
    stage.server.Delay(Api::EndpointSell, 2s);
    stage.Tap("customer1/serve").Tap(CookerName(cooker)).Await("it is done", [&] {
        return !Shop().floor.IsProducing(cooker);
    });
    // The sale takes one dessert and the bake then fills the tray to its maximum. In the opposite
    // order the tray would end one short.
    EXPECT_EQ(Shop().floor.GetStock(cooker), Shop().floor.GetMaxStock(cooker));
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "操作进行中"), 0);
    CheckBooks(stage);
}

// Both labels are read as soon as the total changes, with no time given to catch up. The expansion
// label has the form total/price, so its first part has to move together with the purse.
TEST(DessertShop, ThePurseAndThePriceBesideItTellEachNewTotalAtOnce) {
    OpenShop stage;
    for (const char* button : {"customer1/serve", "btn_upgradeLevel"}) {
        const int64_t before = Shop().TotalCoins();
        stage.Tap(button).Await("he has paid", [&] { return Shop().TotalCoins() != before; });
        const std::string total = std::to_string(Shop().TotalCoins());
        EXPECT_EQ(stage["txt_coins"].Text(), total);
        EXPECT_TRUE(stage["btn_expand/txt_num"].Text().starts_with(total + "/")) << stage["btn_expand/txt_num"].Text();
    }
}

// The player bakes at the fourth oven, sells from the first and goes home before either command
// has been settled. The shop he comes back to must already agree with the books.
TEST(DessertShop, ATrayShowsWhatWasAskedForOnTheLastVisit) {
    OpenShop stage;
    Shop().floor.SpawnTestCustomer(0, FoodType::Juice, 1);
    stage.Run(1);
    stage.server.ActLate(Api::EndpointSell, 8s);
    stage.server.ActLate(Api::EndpointToolGenerate, 8s);
    stage.TapNow(CookerName(3)).TapNow("customer1/serve");
    // One frame lets both taps take hold before the scene is left.
    stage.Frame();
    MiniGames::ReturnHome();
    stage.AwaitScene("MainScene");
    Enter(stage);
    CheckBooks(stage);
    // After 8 more seconds both delays have run out, and the late effects must not be counted a
    // second time: 5 less 1 is 4 in the first tray, and the fourth has gone from 5 to 10.
    stage.Run(8);
    CheckBooks(stage);
    EXPECT_EQ(std::pair(Shop().floor.GetStock(0), Shop().floor.GetStock(3)), std::pair(4, 10));
}

// A first sale is answered after 4 seconds and a later command at once, so the older balance
// arrives last. It must not overwrite the newer one.
TEST(DessertShop, AnOlderBalanceThatComesLaterIsNotTheLastWord) {
    OpenShop stage;
    // The two wishes differ on purpose. Sales of the same dessert wait for one another, and then
    // the second answer could not overtake the first.
    Shop().floor.SpawnTestCustomer(0, FoodType::Juice, 1);
    Shop().floor.SpawnTestCustomer(1, FoodType::Coffee, 1);
    stage.Run(1);
    for (const char* next : {"customer2/serve", "btn_upgradeLevel"}) {
        stage.server.Delay(Api::EndpointSell, 4s);
        // The std::string makes this compare the text; two equal literals need not share an
        // address. The 1.2 seconds let the short block of input after the first tap pass.
        stage.Tap(next == std::string("customer2/serve") ? "customer1/serve" : "customer3/serve").Run(1.2);
        // 1.2 and 4 seconds make 5.2, which is past the 4 seconds of the delayed answer.
        stage.Tap(next).Run(4);
        CheckBooks(stage);
    }
}

// Each refusal must leave stock, customer and purse as they were and show its own message: a toast
// for the upgrade, a window for the claim, and for sale and baking a window that leads out of the
// shop.
TEST(DessertShop, RefusalsChangeNothingAndSaySo) {
    OpenShop stage;
    for (const char* path :
         {Api::EndpointSell, Api::EndpointToolGenerate, Api::EndpointUpgradeLevel, Api::EndpointClaimReward})
        stage.server.Refuse(path, NoStock);
    stage.Tap("btn_upgradeLevel").SeeToast("升级失败: ");
    stage.Tap("btn_openUpgradePanel").Tap("Grid_05/claim").See("奖励领取上报失败，请稍后重试。");
    stage.Tap("关闭").Tap("UpgradeDessertshopPanel/close").Tap("customer1/serve").See("请求失败");
    EXPECT_EQ(Shop().floor.GetCustomer(0)->satisfiedQuantity, 0);
    CheckBooks(stage);
    LeaveByErrorWindow(stage, "出售请求失败，请返回登录页重试。");

    Enter(stage);
    // The refusal of baking set at the start has not been used up yet and strikes here, on the
    // second visit.
    Cook(stage, 0);
    EXPECT_EQ(Shop().floor.GetStock(0), 5);
    LeaveByErrorWindow(stage, "厨具补货请求失败，请返回登录页重试。");
}

// An expansion costs 3 plans and he has 2. The message must name what is lacking, and no coins may
// be taken.
TEST(DessertShop, WhoLacksPlansReadsWhereToGetThem) {
    OpenShop stage(R"({"bag":{"02302":2}})");
    stage.Tap("btn_expand").SeeToast("拓展失败: 烘焙图纸不够，商店里有卖");
    EXPECT_EQ(stage.Owned(Coin), 50000);
}

// The sale is refused after 2 seconds, while another question is open. That question must still be
// there to answer at 3 seconds, and the error window has to come after it instead of being
// dropped.
TEST(DessertShop, AFailureDoesNotTakeAnotherQuestionAway) {
    OpenShop stage;
    stage.server.Delay(Api::EndpointSell, 2s);
    stage.server.Refuse(Api::EndpointSell, NoStock);
    stage.Tap("customer1/serve");
    Ask(stage);
    stage.Run(3);
    stage.Tap("SelectionsWindow/answer");
    LeaveByErrorWindow(stage, "出售请求失败，请返回登录页重试。");
}

// The claim succeeds after 2 seconds behind an open question. The panel that presents the dessert
// is held back until the question has been answered.
TEST(DessertShop, ANewDessertIsPresentedAfterThePopUpThatCameMeanwhile) {
    OpenShop stage;
    stage.server.Delay(Api::EndpointClaimReward, 2s);
    stage.Tap("btn_openUpgradePanel").Tap("Grid_05/claim");
    // Read straight after the tap, long before the answer: the button has to look disabled from
    // the start.
    EXPECT_FALSE(stage["Grid_05/领取"].Interactable()) << "it looks as bright as before";
    Ask(stage);
    stage.Run(3);
    EXPECT_FALSE(stage.Has("BaseUnlockTipPanel"));
    stage.Tap("SelectionsWindow/answer").Tap("BaseUnlockTipPanel/go");
}

// 3240 coins are exactly the price of the step from level 8 to 9, so a single payment leaves 0.
TEST(DessertShop, DoubleTapsPayOnceAndThePurseFollowsAPlayerWhoLeaves) {
    OpenShop stage(R"({"bag":{"03302":3240}})");
    stage.server.Delay(Api::EndpointUpgradeLevel, 1s);
    stage.Tap("btn_upgradeLevel").TapNow("btn_upgradeLevel");
    // Reward 8 has been reached at level 8, yet a claim made while the upgrade is under way is
    // turned down, and its result can be read at once.
    EXPECT_FALSE(Shop().ClaimReward("basic", 8).Value());
    stage.SeeToast("操作进行中").See("Lv.9");
    stage.Frame();
    EXPECT_EQ(stage.server.Requests(Api::EndpointUpgradeLevel), 1);
    EXPECT_EQ(stage["txt_coins"].Text(), "0");  // to the last coin

    // The player leaves with a sale still unanswered for 3 seconds. Starting from an empty purse,
    // the coins of this one sale must reach both the account and the client while he is at home.
    stage.server.Delay(Api::EndpointSell, 3s);
    stage.Tap("customer1/serve").TapNow("customer1/serve");
    MiniGames::ReturnHome();
    stage.Run(5);
    EXPECT_EQ(stage.server.Requests(Api::EndpointSell), 1);
    EXPECT_GT(stage.Owned(Coin), 0);
    EXPECT_EQ(UserDataService::Current().TryGetCoin(), stage.Owned(Coin));
}

// The second tap comes 0.2 seconds after the first, when a quick server may have answered already.
// There are coins enough for more levels, so lack of money cannot be what holds the second
// purchase back.
TEST(DessertShop, ADoubleTapPaysForOneLevelAlsoOnAQuickLine) {
    OpenShop stage(R"({"bag":{"03302":100000}})");
    stage.frameSeconds = 0.02;
    stage.Tap("btn_upgradeLevel").Run(0.2);
    stage.TapNow("btn_upgradeLevel").Run(1);
    EXPECT_EQ(stage.server.Requests(Api::EndpointUpgradeLevel), 1);
}

// A refusal is a definite answer, so waiting makes no sense: within 5 seconds the window has to
// show, with neither cookers nor a level behind it. A hundred refusals cover repeated requests
// too.
TEST(DessertShop, AFirstStatusThatFailsLeadsOutAtOnce) {
    GameStage stage;
    stage.server.Refuse(Api::EndpointStatus, NoStock, {.times = 100});
    stage.LogInAs(Rich);
    const double before = stage.Now();
    Enter(stage);
    EXPECT_LT(stage.Now() - before, 5);
    EXPECT_FALSE(stage.Has("cooker1") || stage["txt_level"].Visible()) << "that is not his shop";
    LeaveByErrorWindow(stage, "甜品店数据请求失败，请返回主场景重试。");
}

// Two answers in a row are lost. The client has to ask again until one arrives, and the shop then
// opens with no error window.
TEST(DessertShop, ALostAnswerToTheFirstStatusShutsNobodyOut) {
    GameStage stage;
    stage.LogInAs(Rich).server.Cut(Api::EndpointStatus, 2);
    Enter(stage);
    stage.See("customer1/bubble");
    stage.Run(2);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
}

// Nothing ever answers in time here, so the client must give up by itself.
TEST(DessertShop, ASilentServerKeepsNobodyAtItsDoorForHalfAMinute) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    stage.LogInAs(Rich).server.Delay(Api::EndpointStatus, 60s, 100);
    stage.Open("ZonePanel");
    const double before = stage.Now();
    SceneTransitionManager::Instance()->LoadScene("DessertShop");
    // The patience of 60 seconds is larger than the limit of 25 checked below, so a window that
    // comes too late is reported with its time.
    stage.See("甜品店数据请求失败，请返回主场景重试。", 60);
    EXPECT_LT(stage.Now() - before, 25);
}

// An empty service container leaves the shop nothing to ask. It reports this and then keeps its
// own books, so the player can go on behind the window.
TEST(DessertShop, WithoutAConnectionItSaysSoAndPlaysByItself) {
    GameStage stage;
    stage.LogInAs(Rich);
    ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
    const double before = stage.Now();
    Enter(stage);
    EXPECT_LT(stage.Now() - before, 5);
    stage.See("甜品店数据请求失败，请返回主场景重试。");

    DessertShopManager& shop = Shop();
    const int64_t coins = shop.TotalCoins();
    // The coins were counted before these calls, so the difference checked below also shows that
    // the two levels cost nothing in this mode.
    shop.LevelUp(), shop.LevelUp(), shop.StartProduce(0);
    stage.Run(3.1);
    shop.floor.SpawnTestCustomer(0, FoodType::Juice, 2);
    EXPECT_TRUE(shop.TryServeCustomer(0).Value());
    // Two desserts bring 6 coins and leave 8 of the full tray of 10. No request for a sale may
    // have gone out.
    EXPECT_EQ(shop.TotalCoins() - coins, 6);
    EXPECT_EQ(shop.floor.GetStock(0), 8);
    EXPECT_EQ(stage.server.Requests(Api::EndpointSell), 0);
}

// On the first visit the unlocking is refused, so no customer may come and the window leads out.
// On the second it works but its answer is lost, and the shop has to open all the same. The logged
// text marks the start of the story chain, which must not run in either case.
TEST(DessertShop, ALateOwnerGetsHisShopWithoutTheStoryButNeverOneThatIsStillLocked) {
    GameStage stage;
    stage.server.Change(Rich, R"({"shop":{"unlocked":false,"level":1,"basicClaimed":[]}})");
    stage.server.Refuse(Api::EndpointUnlock, NoStock);
    Enter(stage.LogInAs(Rich));
    stage.SeeToast("解锁失败: ");
    EXPECT_EQ(Shop().floor.CountActiveCustomers(), 0);
    LeaveByErrorWindow(stage, "甜品店数据请求失败，请返回主场景重试。");

    stage.server.Cut(Api::EndpointUnlock);
    Enter(stage);
    stage.See("customer1/bubble");
    Sell(stage, 1);
    EXPECT_EQ(stage.log.Count(Severity::Info, "开始引导链路"), 0u);
}

TEST(DessertShop, WhoHasDoneEveryTaskIsPastItsStory) {
    GameStage stage;
    stage.server.Change(Rich, R"({"shop":{"unlocked":false,"level":1,"basicClaimed":[]}})");
    // With all tasks claimed nothing of the story is left to play, although the shop itself is
    // still locked. It has to open straight away, without the chain being started.
    stage.server.Edit(Rich, [](auto&, auto& player) {
        for (localserver::Task& task : player.tasks) task.status = localserver::Task::Claimed;
    });
    Enter(stage.LogInAs(Rich));
    stage.See("customer1/bubble");
    EXPECT_EQ(stage.log.Count(Severity::Info, "开始引导链路"), 0u);
}

// The game is killed in the middle of the story. The next start has to play the first visit from
// its beginning, and it ends in a shop that sells.
TEST(DessertShop, TheFirstVisitCanBeCutShortAndComesAgain) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    Enter(stage.LogInAs(Apprentice));
    stage.See("StoryDialogPanel");
    stage.Kill();
    stage.Restart();
    Enter(stage.Arrive());
    FirstVisit(stage);
    Sell(stage, 1);
    EXPECT_EQ(stage.server.Requests(Api::EndpointUnlock), 1);
}

TEST(DessertShop, TheFirstGuestsAreThereWithTheirWishes) {
    GameStage stage;
    Enter(stage.LogInAs(Apprentice));
    stage.ReadStory();
    // The unlocking is held up after the story, so that the moment between the last tap on the
    // guide and the first guests lasts long enough to be seen. An opening sign fills it and has to
    // be gone when the wishes appear.
    stage.server.Delay(Api::EndpointUnlock, 2s);
    for (int step = 0; step < 2; ++step) stage.Tap("GuideOverlayPanel/hole").Run(0.4);
    stage.See("GamePanel/opening");
    stage.See("customer1/bubble");
    EXPECT_FALSE(stage.Has("GamePanel/opening"));
    // The bubble and the figure are separate nodes, so one could show without the other.
    EXPECT_TRUE(stage["customer1"].node.InSubtree<FigureView>()) << "his wish hangs in the air";
}

TEST(DessertShop, NoTapSlipsBetweenTheStepsOfTheFirstVisit) {
    GameStage stage;
    stage.frameSeconds = 0.05;
    Enter(stage.LogInAs(Apprentice));
    // The condition carries a check of its own: whenever RunUntil asks it, the button back to the
    // main scene must be out of reach. A gap of a single step between two panels is noticed that
    // way.
    const auto isOpenOr = [&](const char* next) {
        EXPECT_FALSE(Tour::TouchPoint(stage["btn_backToMain"].node)) << "before " << next << " at " << stage.Now();
        return stage.Has(next);
    };
    ASSERT_TRUE(stage.RunUntil([&] { return isOpenOr("StoryDialogPanel"); }));
    EXPECT_TRUE(stage.Has("Opening")) << "the bare counter flashes by";
    for (int taps = 0; taps < 100 && !stage.RunUntil([&] { return isOpenOr("GuideOverlayPanel/hole"); }, 0.5); ++taps)
        stage.TapNow(stage.Middle(stage.Has("可我不会做甜品。") ? "可我不会做甜品。" : "btn_notes"));
    EXPECT_TRUE(stage.Has("GuideOverlayPanel/hole"));
    EXPECT_FALSE(stage.Has("DessertNotesPanel"));
}

// Checks both directions. An open question holds back the next step of the chain, and a running
// step holds back a new question. Between two steps a waiting question goes first, so the story
// comes after the second answer.
TEST(DessertShop, AQuestionAndTheStepsOfAChainWaitForOneAnother) {
    OpenShop stage;
    auto chain = std::make_shared<OnboardingChainSO>();
    chain->steps = {{.stepType = OnboardingStepType::Timeline, .timelinePrefab = {"Cutscenes/RebirthAwakening"}},
                    {.stepType = OnboardingStepType::Story, .storyId = "初遇vad"}};
    Ask(stage);
    Shop().Start(DessertShopOnboardingRunner::RunChain(chain));
    stage.See("SelectionsWindow/answer");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("RebirthAwakening"));
    stage.Tap("SelectionsWindow/answer").See("RebirthAwakening");
    // Asked while the cut-scene is playing, so it may not appear until this has been skipped.
    Ask(stage);
    stage.Run(1);
    EXPECT_FALSE(stage.Has("SelectionsWindow"));
    stage.Tap("skip").See("SelectionsWindow/answer");
    stage.Run(1);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    stage.Tap("SelectionsWindow/answer").ReadStory();
}

TEST(DessertShop, TheShutterOfTheFirstVisitComesWithItsPictures) {
    OpenShop stage;
    LatePicture picture;
    // The picture is held back before the chain starts. A shutter shown without it would be seen
    // bare, so the step waits and must appear within half a second of its arrival.
    picture.Delay(stage.App().Service<Sprites>().Find("doors/shutter/rose"));
    auto chain = std::make_shared<OnboardingChainSO>();
    chain->steps = {{.stepType = OnboardingStepType::Timeline, .timelinePrefab = {"DessertShop/Opening"}}};
    Shop().Start(DessertShopOnboardingRunner::RunChain(chain));
    stage.Run(1);
    EXPECT_FALSE(stage.Has("Opening"));
    picture.Arrive();
    stage.See("Opening", 0.5);
}

// Five steps name things that cannot be played: a missing cut-scene, a missing story, a missing
// flow, a guide without a flow, and a panel. None may stop the chain, or the player would be stuck
// in it, so it has to end within 5 seconds and leave a shop that sells.
TEST(DessertShop, AChainPassesOverWhatCannotBePlayed) {
    OpenShop stage;
    stage.Expect("no such").Expect("未知步骤类型");
    auto chain = std::make_shared<OnboardingChainSO>();
    chain->chainId = "broken";
    chain->steps = {{.stepType = OnboardingStepType::Timeline, .timelinePrefab = {"no such cut-scene"}},
                    {.stepType = OnboardingStepType::Story, .storyId = "no such story"},
                    {.stepType = OnboardingStepType::Guide, .guideFlowId = "no such flow"},
                    {.stepType = OnboardingStepType::Guide},
                    {.stepType = OnboardingStepType::Panel, .panelKey = "BagPanel"}};
    const TaskHandle run = Shop().Start(DessertShopOnboardingRunner::RunChain(chain));
    EXPECT_TRUE(stage.RunUntil([&] { return !run.Running(); }, 5));
    Sell(stage, 1);
}

// The waffle comes from the second cooker, whose tray is empty. The guide therefore has to point
// at that cooker first and at the customer once there is something to give him.
TEST(DessertShop, TheGuidePointsAtTheCookerThatReallyMakesTheDessert) {
    OpenShop stage(R"({"shop":{"level":14,"basicClaimed":[1,2,4,6,14],"stock":{"2":0}}})");
    using Phase = DessertSoldGuidanceController::Phase;
    const auto& guide = *Shop().node.Get<DessertSoldGuidanceController>();
    // Counts the log lines in which the guide chose this anchor, so pointing twice at the same
    // place shows as 2.
    const auto pointsAt = [&](const std::string& anchor) {
        return stage.log.Count(Severity::Info, "targetNode='" + anchor + "'");
    };
    Shop().floor.SpawnTestCustomer(0, FoodType::CrispyIcedWaffle, 2);
    GuidanceRunner::Current().Start({.task = ConfigRegistry::Get<GuidanceTaskSO>("TaskGuide/dessert")});
    stage.See("GuidanceTipPanel/hint");
    stage.Tap("cooker2").Gone("GuidanceTipPanel/hint", 1).See("GuidanceTipPanel/hint");
    EXPECT_EQ(guide.CurrentPhase(), Phase::GuidingCustomer);
    stage.server.Delay(Api::EndpointSell, 2s);
    // The hint goes with the tap, but the phase may not end before the sale is answered 2 seconds
    // later.
    stage.Tap("customer1/serve").Gone("GuidanceTipPanel/hint", 1);
    EXPECT_EQ(guide.CurrentPhase(), Phase::GuidingCustomer) << "he has yet to get it";
    stage.Await("he has had enough", [] { return Shop().floor.ShouldLeave(0); });
    EXPECT_EQ(guide.CurrentPhase(), Phase::Idle);
    EXPECT_EQ(std::pair(pointsAt("dessert_class2"), pointsAt("dessert_pos1")), std::pair(1ul, 1ul));
}

// Beside the niche's upper edge it seemed to mean the sign above.
TEST(DessertShop, TheHandPointsAtTheTrayOfAnEmptyOven) {
    // Level 1 with one dessert claimed and no stock leaves a single empty oven to point at.
    OpenShop stage(R"({"shop":{"level":1,"basicClaimed":[1],"stock":{"1":0}}})");
    GuidanceRunner::Current().Start({std::make_shared<GuidanceTaskSO>(GuidanceTaskSO{.targetNode = "dessert_class1"})});
    stage.See("GuidanceTipPanel/hint");
    stage.Run(0.3);
    const glm::vec2 tip = ScreenBox(stage["fingertip"].node).Centre();
    // The middle of the fingertip must lie within the box of the tray, widened by 20 on its sides.
    EXPECT_TRUE(ScreenBox(stage["cooker1/layout"].node).Grown(20).Contains(tip)) << "it means something else";
}

TEST(DessertShop, TasksLeadToTheirButtons) {
    OpenShop stage;
    const auto mapping = ConfigRegistry::Get<EventGuidanceMappingSO>(EventGuidanceMappingSO::ResourcesPath);
    // Each event is looked up in the mapping, and the tap that follows has to count as a hit on
    // the guide's target. The log must show two such hits, one for each button.
    for (const auto& [event, button] : {std::pair{DessertShopEvents::ShopUpgraded, "btn_upgradeLevel"},
                                        {DessertShopEvents::ShopExpanded, "btn_expand"}}) {
        GuidanceRunner::Current().Start({.task = mapping->FindByEventType(event)});
        stage.See("GuidanceTipPanel/hint");
        TapAndWait(stage, button);
    }
    EXPECT_EQ(stage.log.Count(Severity::Info, "玩家点击目标 anchor 'dessert_"), 2u);

    GuidanceRunner::Current().Start({.task = ConfigRegistry::Get<GuidanceTaskSO>("TaskGuide/equipment")});
    stage.See("往这边走");
}

TEST(DessertShop, TheErrandToTheCafeWaitsForTheLastRewardAndPointsAtItsDoor) {
    GameStage stage;
    stage.server.Change(Rich, R"({"shop":{"level":2,"basicClaimed":[1]}})");  // a new cooker can wait
    // The old tasks are cleared first, so that the one opened here is both the sole task and the
    // last in the list, which back() relies on. As it is done, its reward can be taken in the
    // shop.
    stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& player) {
        player.tasks.clear();
        OpenMainTask(world, player, 2);
        player.tasks.back().status = localserver::Task::Done;
    });
    Enter(stage.LogInAs(Rich));
    stage.Tap("mainTask/领取").See("获得奖励");
    // While the window with the reward is open the guide must stay away, even though the next task
    // could already start.
    stage.Run(2);
    EXPECT_FALSE(stage.Has("GuidanceTipPanel/hint"));
    stage.Tap("获得奖励").See("先回到地图");
    const Node& finger = stage["fingertip"].node;
    const glm::vec2 tip = ScreenBox(finger).Centre(), palm = ScreenBox(*finger.Children()[0]).Centre();
    // The drawn hand is taken as a box around the palm, sized by 1.6 times the distance from palm
    // to fingertip, since the node of the fingertip alone would not tell whether the rest is cut
    // off.
    const Box hand = Box::Around(palm, glm::vec2(1.6f * glm::distance(tip, palm)));
    EXPECT_LT(hand.max.y, stage.App().Service<Interface>().Screen().y) << "the hand is cut off";
    const Box hint = ScreenBox(stage["GuidanceTipPanel/hint"].node);
    EXPECT_LT(glm::length(glm::max(hint.min - tip, tip - hint.max)), 300) << "nobody sees that they belong together";
    for (const char* told : {"mainTask/txt_title", "mainTask/progress"})
        EXPECT_TRUE(hint.Intersection(ScreenBox(stage[told].node)).Empty()) << told;
    Leave(stage);
    stage.See("ZonePanel");
    stage.Run(2);
    // Outside, the same errand goes on under the id "venue" and points at the place on the map,
    // with no complaint about the hands.
    EXPECT_EQ(GuideRoad::PointedAt(), "zone.scene_1");
    EXPECT_EQ(Tour::FaultsOfHands(), std::vector<std::string>());
    EXPECT_EQ(GuidanceRunner::Current().CurrentTaskGuidanceId(), "venue") << "it leads on to the start button";
}

// The first customer is served at once and smiles. The second is served after 5 seconds more,
// which is too late for a smile. The third is left waiting and frowns from time to time.
TEST(DessertShop, ACustomerFrownsNowAndThenAndSmilesOnlyAtQuickService) {
    OpenShop stage;
    const Senses senses(stage);
    Serve(stage, 0);
    stage.See("customer1/mood", 1);
    EXPECT_GT(senses.Times("served"), 0u);
    stage.Run(5);
    Serve(stage, 1);
    EXPECT_FALSE(stage.RunUntil([&] { return stage.Has("customer2/mood"); }, 2));
    const double since = stage.Now();
    stage.See("customer3/mood");
    stage.Gone("customer3/mood", 1.1).See("customer3/mood");
    // The clock was started before the first frown, so these 33 seconds run up to the second one
    // and are not the gap between the two.
    EXPECT_NEAR(stage.Now() - since, 33, 2);
}

TEST(DessertShop, NobodyStandsThereTwiceAndRarePeopleComeOnlyAsFriends) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    // The friendship is made before the login, and "lx" is expected among the guests because of
    // it.
    stage.server.Edit(Returning, [](auto& world, auto& player) { localserver::Befriend(world, player, "lx"); });
    Enter(stage.LogInAs(Returning));
    std::set<std::string> guests;
    // The guests are drawn anew in each round. Forty rounds with three places each give 120
    // chances, enough to meet all seven and to notice anybody who should not come.
    for (int round = 0; round < 40; ++round) {
        Shop().floor.ClearCustomers();
        Shop().floor.SpawnInitialCustomers();
        stage.Run(0.6);
        std::set<std::string> present;
        for (int slot = 0; slot < CustomerSlotCount; ++slot)
            present.insert(stage[CustomerName(slot)].As<CustomerSlot>().AssignedCharacterCode());
        // A set swallows duplicates, so a size of 3 means that three different people stand there.
        ASSERT_EQ(present.size(), 3u);
        guests.merge(present);
    }
    EXPECT_EQ(guests, (std::set<std::string>{"zsf", "ltc", "jmy", "wdt", "gdq", "syh", "lx"}));
}

// With the server stopped, the sale and the claim both fail with a message and the stock stays as
// it was. Once it runs again, selling and leaving must work without a new login.
TEST(DessertShop, AServerThatGoesAwayLeavesHimAWayOut) {
    OpenShop stage;
    const int64_t before = Shop().floor.GetStock(0);
    stage.server.Stop();
    stage.Tap("customer1/serve").SeeToast("网络连接不稳定，请检查网络后重试");
    EXPECT_EQ(Shop().floor.GetStock(0), before);
    stage.Tap("btn_openUpgradePanel").Tap("Grid_05/claim").See("奖励领取上报失败，请稍后重试。");
    stage.Tap("关闭").Tap("UpgradeDessertshopPanel/close");
    stage.server.Start();
    Sell(stage, 1);
    Leave(stage);
}

TEST(DessertShop, WhoHasSoldNothingOnACutLineIsToldSoWhenItIsBack) {
    OpenShop stage;
    // The star covers all paths, and the large count keeps repeated requests failing until
    // ForgetTroubles. So the sale stays open, and what became of it can be told only after the
    // line is back.
    stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
    stage.Tap("customer1/serve").SeeToast("操作进行中");
    stage.server.ForgetTroubles();
    stage.SeeToast("网络连接不稳定，请检查网络后重试");
    EXPECT_FALSE(stage.Has("customer1/waits"));
    Serve(stage, 0);
}

TEST(DessertShop, AllocatesNothingWhileCustomersWait) {
    GameStage stage({.screen = {270, 480}, .drawsEveryFrame = true});
    stage.frameSeconds = 0.1;
    Enter(stage.LogInAs(Rich));
    // 7 seconds let the first customers arrive and settle, since building them may allocate. The
    // 40 frames counted after that are 4 seconds of plain waiting.
    stage.Run(7);
    EXPECT_EQ(Tour::AllocationsOfFrames(stage, 40), 0u);
}

// He taps whatever there is, while answers are late or lost, walks are cut off and the screen is hidden.
TEST(DessertShop, TenMinutesOfRandomPlayLeaveNoCustomerStuck) {
    OpenShop stage(R"({"bag":{"03302":400000}})");
    const ShopFloor& floor = Shop().floor;
    // A fixed seed gives the same draws in each run. Adding, removing or reordering a draw changes
    // all the moves that follow.
    Random random(22);
    // Holds for each place the last moment at which somebody there could be served.
    std::array<double, CustomerSlotCount> fineAt;
    fineAt.fill(stage.Now());
    const double end = stage.Now() + 600;
    while (stage.Now() < end) {
        const int slot = random.Range(CustomerSlotCount), cooker = random.Range(CookerCount), move = random.Range(100);
        auto& character = *stage[CustomerName(slot)].node.Find("character");
        // The number decides the move: half are taps on customers, 22 in 100 on ovens, 10 cut a
        // walk short, 4 hide the panel for a while, 8 trouble the server, 3 buy something and 3
        // claim rewards.
        if (move < 50) {
            stage.TapNow(stage.Middle(CustomerName(slot)));
        } else if (move < 72) {
            if (floor.IsCookerAvailable(cooker)) stage.TapNow(CookerName(cooker));
        } else if (move < 82) {
            Tweens::Current().Kill(character);
        } else if (move < 86) {
            Panels::Close(DessertShopPanels::GamePanel);
            stage.Run(random.Real(0, 1));
            Panels::Show(DessertShopPanels::GamePanel);
        } else if (move < 94) {
            const char* path = move % 2 ? Api::EndpointSell : Api::EndpointToolGenerate;
            // Old troubles go first, so they do not pile up. Odd numbers strike sales and even
            // ones baking; below 90 the answer is lost, from there on it is late. So 87 loses the
            // answer to a sale and 92 delays a bake.
            stage.server.ForgetTroubles();
            move < 90 ? stage.server.Cut(path) : stage.server.Delay(path, 700ms);
        } else if (move < 97) {
            stage.TapNow(move == 96 ? "btn_expand" : "btn_upgradeLevel");
        } else {
            for (const ManagementBasicReward& row : *Shop().CachedStatus().basicRewards)
                if (row.IsClaimable() && !row.desserts.empty() && Shop().CanGrow())
                    Shop().ClaimReward("basic", row.level);
        }
        stage.Run(random.Real(0, 0.6f));

        ASSERT_FALSE(stage.Has("SelectionsWindow")) << stage["SelectionsWindow"].Text();
        for (int place = 0; place < CustomerSlotCount; ++place) {
            const auto& seen = stage[CustomerName(place)].As<CustomerSlot>();
            double& since = fineAt[static_cast<size_t>(place)];
            // A customer counts as servable when he is there, has not had enough, is visible and
            // his button can be tapped. If one of these fails for 12 seconds, the place is stuck,
            // and a place that stays empty that long counts as well.
            if (floor.GetCustomer(place) && !floor.ShouldLeave(place) && seen.IsShowing() &&
                seen.clickButton->Interactable())
                since = stage.Now();
            ASSERT_LT(stage.Now() - since, 12) << "nobody can be served at place " << place;
        }
    }
    // With the troubles gone and 10 seconds to settle, each place must still be servable. The
    // number of sales shows that the play was not idle.
    stage.server.ForgetTroubles();
    stage.Run(10);
    for (int slot = 0; slot < CustomerSlotCount; ++slot) Serve(stage, slot);
    EXPECT_GT(stage.server.Requests(Api::EndpointSell), 100);
    EXPECT_GT(floor.GetCookerFoodType(0), FoodType::Pudding);  // the menu has changed under its customers
}

// Both customers want one dessert from the first tray. The second sale must not go out before the
// first is answered, yet his tap may not be lost.
TEST(DessertShop, WhoWantsTheSameWaitsForTheOneBeforeHimAndIsServed) {
    OpenShop stage;
    stage.Await("all places are taken", [] { return Shop().floor.CountActiveCustomers() == CustomerSlotCount; });
    const FoodType food = Shop().floor.GetCookerFoodType(0);
    for (const int slot : {0, 1}) Shop().floor.SpawnTestCustomer(slot, food, 1);
    stage.Run(2);
    stage.server.Delay(Api::EndpointSell, 2s, 2);
    stage.Tap("customer1/serve").Tap("customer2/serve").Run(0.5);
    EXPECT_EQ(stage.server.Requests(Api::EndpointSell), 1);
    // Two delays of 2 seconds in a row take 4, which fits into the 5 allowed. The tray goes from 5
    // to 3.
    stage.Await("both have had enough", [] { return Shop().floor.GetStock(0) == 3; }, 5);
    EXPECT_EQ(stage.server.Requests(Api::EndpointSell), 2);
    CheckBooks(stage);
}

TEST(DessertShop, AnOvenThatHasBakedNothingDoesNotCelebrate) {
    OpenShop stage;
    Senses senses(stage);
    stage.server.Refuse(Api::EndpointToolGenerate, NoStock);
    stage.Tap(CookerName(0)).Await("the oven rests", [] { return !Shop().floor.IsProducing(0); });
    // Half a second more, so that a sound coming a little after the end of baking would still be
    // counted.
    stage.Run(0.5);
    EXPECT_EQ(senses.Times("ready"), 0u);
}

// The upgrade works but the status with the next price does not arrive. Both buttons turn grey and
// the old price stays, as the player must not pay one he has not been shown.
TEST(DessertShop, AnOldPriceIsGreyAndWaitsForTheNext) {
    OpenShop stage;
    const std::string before = stage["txt_cost"].Text();
    const auto lookOf = [&](const char* button) { return stage[button].node.Get<Image>()->sprite; };
    stage.server.Refuse(Api::EndpointStatus, "", {.status = 503, .times = 100});
    stage.Tap("btn_upgradeLevel").See("expandWaits", 3);
    EXPECT_EQ(stage["txt_cost"].Text(), before);
    for (const char* button : {"btn_upgradeLevel", "btn_expand"}) EXPECT_EQ(lookOf(button), "ui/button-disabled");
    stage.server.ForgetTroubles();
    // This tap fetches the price and buys nothing, which is why the level is still 9 at the end.
    stage.Tap("btn_upgradeLevel");  // asks for it
    stage.Gone("upgradeWaits", 2);
    EXPECT_NE(stage["txt_cost"].Text(), before);
    EXPECT_EQ(lookOf("btn_upgradeLevel"), "ui/button-primary");
    EXPECT_EQ(stage.Shop("level"), 9);
}

// The label tells the next step, and it has to change together with the price. Until the status
// arrives it stays at "1 to 2", although the expansion has been made.
TEST(DessertShop, TheStepOfAnExpansionChangesWithItsPrice) {
    OpenShop stage(R"({"shop":{"expansion":1}})");
    const auto step = [&] { return stage["txt_before"].Text() + " to " + stage["txt_after"].Text(); };
    stage.server.Refuse(Api::EndpointStatus, "", {.status = 503, .times = 100});
    stage.Tap("btn_expand").See("expandWaits", 3);
    EXPECT_EQ(step(), "1 to 2");
    stage.server.ForgetTroubles();
    stage.Tap("btn_expand");  // asks for it
    stage.Gone("expandWaits", 2);
    EXPECT_EQ(step(), "2 to 3");
}

TEST(DessertShop, AnExpansionWithoutAPriceInCoinsCanStillBeHad) {
    OpenShop stage;
    auto& shop = DessertShopDataCache::Current();
    ManagementStatusModel status = shop.Status();
    // A price of 0 is put into the client's state alone. The button then looks as it does at the
    // highest level, but the tap must still reach the server, whose status brings the coins back.
    status.expansion->nextLevelCoinCost = 0;
    shop.Apply(status);
    // Applying changes the data; the screen hears of it through this call.
    shop.NotifyChanged();
    stage.See("btn_expand/已满级");
    stage.Gone("expandCoin").Tap("btn_expand").See("expandCoin");
    EXPECT_EQ(stage.Shop("expansion"), 1);
}

TEST(DessertShop, RewardsAreToldOfUntilEachIsClaimedAndNoneWaitsForTheNextStatus) {
    OpenShop stage(R"({"shop":{"expansion":2}})");
    // The status is held back for longer than the test needs it, so each claim has to mark its own
    // reward as taken.
    stage.server.Delay(Api::EndpointStatus, 20s, 9);
    // The 3 are the fifth dessert and the rewards of expansions 1 and 2.
    EXPECT_EQ(stage["btn_openUpgradePanel/unclaimed"].Text(), "3") << "with a dessert";
    stage.Tap("btn_openUpgradePanel").Tap("toggle_extension/unclaimed");
    for (const int row : {1, 2}) {
        const auto isClaimed = [&] { return DessertShopDataCache::Current().Status().RewardOfExpansion(row)->claimed; };
        stage.Tap(Format("ExtensionGrid_{0}/take", row)).Await("it is claimed", isClaimed, 2);
    }
    stage.Gone("toggle_extension/unclaimed").Tap("toggle_base").Tap("Grid_05/claim");
    stage.Tap("BaseUnlockTipPanel/go").See("cooker5", 2);
    EXPECT_FALSE(stage.Has("btn_openUpgradePanel/unclaimed"));
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "操作进行中"), 0);
}

TEST(DessertShop, WhoAsksForMoreThanTheHighestLevelReadsThatItIs) {
    // Expansion 8 is the highest already and level 29 is one below the highest, so the first
    // button refuses at once and the other after one more upgrade.
    OpenShop stage(R"({"shop":{"level":29,"expansion":8}})");
    stage.Gone("expandCoin").See("upgradeCoin");
    stage.Tap("btn_expand").SeeToast("拓展失败: 已经是最高等级");
    Upgrade(stage);
    stage.Gone("upgradeCoin").See("btn_upgradeLevel/已满级");
    stage.Tap("btn_upgradeLevel").SeeToast("升级失败: 已经是最高等级");
}
