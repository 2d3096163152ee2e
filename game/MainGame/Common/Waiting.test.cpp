// What the screens say while the server's word is on its way, or does not come.
#include <filesystem>

#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Core/Tables/DataManager.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// One case of the table below. The screen's name doubles as the prefix of its node paths:
// "BagPanel" gives "BagPanel/重试" and "BagPanel/waiting". Where wordsForEmpty is "", there are no
// words to look for, and the checks on them pass by themselves.
struct ListOf {
    const char *screen, *path, *wordsForEmpty;
    std::vector<const char*> taps = {};  // when it is no window
    const char* row = nullptr;           // of one that is never empty, and has no words for it
};
// GoogleTest finds this by argument-dependent lookup and names a failing case by its path instead
// of dumping the bytes of the struct.
void PrintTo(const ListOf& list, std::ostream* out) {
    *out << list.path;
}

class Lists : public testing::TestWithParam<ListOf> {};

// Two rounds on one screen. First the list is refused, and a retry button must stand where the
// words for an empty list would mislead; then it comes late, and the sign of waiting must hold the
// place until the answer.
TEST_P(Lists, AreNotCalledEmptyBeforeTheServerSaysSo) {
    const auto& [screen, path, wordsForEmpty, taps, row] = GetParam();
    const std::string retry = std::string(screen) + "/重试", waiting = std::string(screen) + "/waiting";
    GameStage stage;
    // Refused before the login, so that a list which is already fetched there fails too. The count
    // is high enough that the refusals do not run out before ForgetTroubles.
    stage.server.Refuse(path, "", {.status = 503, .times = 100'000});
    stage.server.LosePushes(true);  // they bring conversations
    stage.LogInAs(Rich);
    if (taps.empty()) stage.Open(screen);
    for (const char* tap : taps) stage.Tap(tap);
    stage.See(retry);
    // The first character is tested first, so that a case without words does not search the stage
    // for an empty name.
    const auto isCalledEmpty = [&] { return *wordsForEmpty && stage.Has(wordsForEmpty); };
    EXPECT_FALSE(isCalledEmpty());
    EXPECT_FALSE(row && stage.Has(row));

    // The refusals have to go before the tap, or the retry would meet them again.
    stage.server.ForgetTroubles();
    stage.server.Delay(path, 3s);
    // The answer takes 3 s. At 0.3 s the sign must still be hidden; 0.7 s later, at 1 s, it must
    // show, and the list must still not be called empty.
    stage.Tap(retry).Run(0.3);
    EXPECT_FALSE(stage.Has(retry));
    EXPECT_FALSE(stage[waiting].Visible()) << "a short wait needs no sign";
    stage.Run(0.7);
    EXPECT_TRUE(stage[waiting].Visible());
    EXPECT_FALSE(isCalledEmpty());
    stage.Gone(waiting).Run(0.5);
    EXPECT_FALSE(stage.Has(retry));
    // Rich owns something in each list that has such words, so they must stay away after the
    // answer as well.
    EXPECT_FALSE(isCalledEmpty());
    EXPECT_TRUE(!row || stage.Has(row));
}

// GateOfOpportunityDraw is here twice because it depends on two answers, and the lack of either
// must not read as a closed pool. GoogleTest wants unique names, so the index is appended:
// GateOfOpportunityDraw16 and GateOfOpportunityDraw17.
INSTANTIATE_TEST_SUITE_P(Screens, Lists,
                         testing::Values(ListOf{"TrainSelectWindow", "/game/training/videos", "现在没有可以上的课"},
                                         ListOf{"ArchivesPanel", "/game/training/videos", "资料室里还没有片子"},
                                         ListOf{"TrainDownlineWindow", "/game/friend/training/active", "等大家下课"},
                                         ListOf{"TrainDownlineScenePanel", "/game/friend/training/active", ""},
                                         ListOf{"SignInPanel", "/game/signin/status", "", {}, "SignInPanel/reward"},
                                         ListOf{"RankPanel", "/game/rank/list", "这里的位置，还在等它的主人"},
                                         ListOf{"MainMessageWindow", "/game/friend/chat/topic", "认识了朋友"},
                                         ListOf{"BagPanel", "/item/get_inventory", "去商店逛逛"},
                                         ListOf{"GiftPanel", "/item/get_inventory", "去商店逛逛"},
                                         ListOf{"MailWindow", "/game/mail/list", "邮箱空空的"},
                                         ListOf{"AchievementPanel", "/game/achievement/list", "", {}, "btn_unfinished"},
                                         ListOf{"ShopPanel", "/shop/items", "店主还在上货"},
                                         ListOf{"StagePanel", "/game/stage/progress", ""},
                                         ListOf{"FriendsClientsWindow",
                                                "/game/friend/friend_downlines",
                                                "就可以向他们推广",
                                                {"friendsTab", "toggle_client"}},
                                         ListOf{
                                             "TeamPanel", "/game/friend/friend_downlines", "加入团队的人", {"teamTab"}},
                                         ListOf{"FashionListPanel", "/game/fashion/current", ""},
                                         ListOf{"GateOfOpportunityDraw", "/game/activity/list", "奖池未开放"},
                                         ListOf{"GateOfOpportunityDraw", "/game/activity/status", "奖池未开放"}),
                         [](const auto& info) { return info.param.screen + std::to_string(info.index); });

// The counterpart to Lists: here the server does answer, and the answer is empty, so the words
// must appear and no sign of waiting may remain.
TEST(EmptyLists, SayWhatToDoAboutIt) {
    GameStage stage;
    stage.server.Edit(Returning, [](auto&, auto& player) {
        player.bag.clear();
        player.relations.clear();
        player.mails.clear();
    });
    stage.LogInAs(Returning);
    // Only the first pair is spelt out: the element type is deduced from it, and the braces after
    // it are converted to that type.
    for (const auto& [screen, words] : {std::pair("GiftPanel", "去商店逛逛"),
                                        {"BagPanel", "去商店逛逛"},
                                        {"MainMessageWindow", "认识了朋友"},
                                        {"TrainDownlineWindow", "等大家下课"}}) {
        stage.Open(screen).See(std::string(screen) + "/" + words);
        EXPECT_FALSE(stage.Has(std::string(screen) + "/waiting")) << screen;
        Panels::Close(screen);
    }
}

// The same missing list is passed over in silence by the message window, but told once under the
// friends tab. Each stays open for 100 s, so a toast for each failed attempt would show up in the
// count.
TEST(Friends, AreMissedAloudOnlyWhereThePlayerAsksForThem) {
    GameStage stage;
    // Coarse frames keep the long waits cheap: 100 s are 1000 frames.
    stage.frameSeconds = 0.1;
    for (const char* path : {"/game/friend/friend_downlines", "/game/friend/chat/topic"})
        stage.server.Refuse(path, "", {.status = 503, .times = 100'000});
    stage.LogInAs(Returning).Run(5);
    const auto told = [&] { return std::ranges::count(stage.Toasts(), "获取朋友列表失败"); };
    // Taken after the login, so that a failure told during it does not count against the screens.
    const auto before = told();
    stage.Open("MainMessageWindow").Run(100);
    EXPECT_EQ(told(), before);
    Panels::Close("MainMessageWindow");
    stage.Tap("friendsTab").Run(100);
    EXPECT_EQ(told(), before + 1);
}

// ---- Buttons

TEST(Buttons, SpeakOfNoChoiceBeforeTheirListIsThere) {
    GameStage stage;
    for (const char* path : {"/game/mail/list", "/game/friend/training/active"})
        stage.server.Refuse(path, "", {.status = 503, .times = 100'000});
    stage.LogInAs(Rich);
    // MailWindow comes twice in a row, so each round ends only when the window has gone; otherwise
    // the next one could find the nodes of the old.
    for (const auto& [screen, button] : {std::pair("MailWindow", "btn_receiveAll"),
                                         {"MailWindow", "btn_readAll"},
                                         {"TrainDownlineWindow", "btn_ok"}}) {
        stage.Open(screen).See(std::string(screen) + "/重试");
        const auto told = [&] { return std::ranges::count(stage.Toasts(), "操作进行中"); };
        const auto before = told();
        stage.Tap(std::string(screen) + "/" + button).Run(0.2);
        // Exactly one more: the tap is answered by the general word that something is under way,
        // and not by silence or by two toasts.
        EXPECT_EQ(told(), before + 1) << button;
        Panels::Close(screen);
        stage.Gone(screen).Run(3);
    }
}

// Follows one claim through a closed and reopened panel. All claim buttons share its wait, but
// only one carries the sign.
TEST(Buttons, AreGreyFromTheTapToTheAnswerWithAllThatWouldBeRefused) {
    GameStage stage;
    stage.server.Edit(Rich, [](auto&, auto& player) { player.counts["evt.friend.chatted"] = 100; });
    stage.LogInAs(Rich).Open("AchievementPanel");
    stage.server.Delay("/game/achievement/claim", 4s);
    stage.Tap("btn_finished");
    const auto areFree = [&] {
        return std::ranges::count_if(stage.All("btn_finished"), [](const Seen& one) { return one.Interactable(); });
    };
    // With a single button, the check that none is free would say nothing about the buttons beside
    // the pressed one.
    ASSERT_GT(stage.All("btn_finished").size(), 1u);
    EXPECT_EQ(areFree(), 0);
    // The sign is held back for half a second after the tap, hence hidden now and visible after
    // 0.6 s.
    EXPECT_FALSE(stage["btn_finished/waiting"].Visible());
    stage.Run(0.6);
    EXPECT_TRUE(stage["btn_finished/waiting"].Visible());
    EXPECT_EQ(stage.All("btn_finished/waiting").size(), 1u);
    const glm::vec2 sign = stage.Middle("btn_finished/waiting"), button = stage.Middle("btn_finished");
    // With room beside the words, PlaceSign puts the sign 4 units off the middle line; without
    // room it goes to the upper corner, which the tolerance of 10 is there to catch.
    EXPECT_NEAR(sign.y, button.y, 10) << "there is room for it beside the words";

    // The claim is still under way, as about 1.6 s of its 4 s have passed. The new buttons can
    // know of it only from the command's own state, since the pressed button went with its panel.
    Panels::Close("AchievementPanel");
    stage.Run(1);
    stage.Open("AchievementPanel");
    EXPECT_EQ(areFree(), 0) << "a screen that is opened anew knows of it too";
    EXPECT_TRUE(stage.Has("btn_finished/waiting"));
    stage.Gone("btn_finished/waiting");
    EXPECT_EQ(areFree(), stage.All("btn_finished").size());
}

TEST(Buttons, ShowThatAllLettersAreBeingMarked) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MailWindow").See("未读");
    stage.server.Delay("/game/mail/read", 3s);
    // 0.7 s lies between the half second after which a sign shows and the 3 s of the answer.
    stage.Tap("btn_readAll").Run(0.7);
    EXPECT_FALSE(stage["btn_readAll"].Interactable());
    EXPECT_TRUE(stage["btn_readAll/waiting"].Visible());
    stage.Gone("btn_readAll/waiting").Gone("未读");
    EXPECT_TRUE(stage["btn_readAll"].Interactable());
}

// Success alone does not free the button. It waits on for the list of active journeys, and then
// gives way to the journey itself.
TEST(Buttons, WaitUntilAJourneyShows) {
    GameStage stage;
    stage.LogInAs(Rich);
    const int32_t member = FriendDataCache::Current().TryGetByFriendCode("zsf")->relationId;
    stage.Open("DispatchWindow", PanelRelationParam{member}).Run(1);
    stage.server.Delay("/game/friend/dispatch/active", 3s);
    // The list takes 3 s, so 2 s after the toast the journey cannot show yet and a second tap must
    // still be impossible.
    stage.Tap("btn_go").SeeToast("派遣成功", 1).Run(2);
    EXPECT_TRUE(stage.Has("btn_go/waiting"));
    stage.Gone("btn_go").See("派遣任务进行中");
}

TEST(Buttons, ShowThatTheServerIsAskedHowManyGiftsAreTaken) {
    GameStage stage;
    stage.LogInAs(Returning);
    const int32_t taker = FriendDataCache::Current().TryGetByFriendCode("ltc")->relationId;
    // Delayed before the panel opens, because the preview is asked for without a tap.
    stage.server.Delay("/game/friend/gift/preview", 3s);
    stage.Open("GiftPanel", PanelRelationParam{taker}).See("gifts/gift_02101");
    stage.Run(1);
    EXPECT_FALSE(stage["send"].Interactable());
    // This sign is called "checking" and not "waiting": nothing was pressed, the button only lacks
    // the number it needs.
    EXPECT_TRUE(stage["send/checking"].Visible());
    stage.Gone("send/checking");
    EXPECT_TRUE(stage["send"].Interactable());
}

// A refusal with 503 leaves open whether the command was carried out. So the button stays grey
// through 5 s of such answers, and its sign goes only once the server can be reached again.
TEST(Buttons, WaitUntilItIsKnownWhatTheyHaveDone) {
    const auto openOutfits = [](GameStage& stage) { stage.Open("MePanel").Tap("btn_fashion_list").Tap("向日葵工装"); };
    const auto openCards = [](GameStage& stage) { stage.Open("GateOfOpportunityAction"); };
    const auto openDispatch = [](GameStage& stage) {
        const int32_t member = FriendDataCache::Current().TryGetByFriendCode("zsf")->relationId;
        stage.Open("DispatchWindow", PanelRelationParam{member});
    };
    // The type is written out because each lambda has a type of its own; without captures they all
    // convert to one plain function pointer.
    for (const auto& [button, open] : std::initializer_list<std::pair<std::string, void (*)(GameStage&)>>{
             {"FashionListPanel/btn_ok", openOutfits}, {"card_lx/btn_redeem", openCards}, {"btn_go", openDispatch}}) {
        SCOPED_TRACE(button);
        GameStage stage;
        stage.server.Change(Rich, R"({"worldLevel":6})");
        stage.LogInAs(Rich);
        open(stage);
        stage.Run(0.5);
        // Everything is refused, but only after the screen has had half a second with a working
        // server, so that the button can be pressed at all.
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
        stage.Tap(button).SeeToast("操作进行中").Run(5);
        EXPECT_FALSE(stage[button].Interactable());
        EXPECT_TRUE(stage.Has(button + "/waiting"));
        stage.server.ForgetTroubles();
        stage.Gone(button + "/waiting");
    }
}

// A refused task list shows its own words and a retry button; after the retry the real task offers
// its way there.
TEST(MainTask, IsNotCalledAbsentBeforeTheServerSaysSo) {
    GameStage stage;
    stage.server.Refuse("/game/task/list", "", {.status = 503, .times = 100'000});
    stage.LogInAs(Returning).See("mainTask/任务还没有送到");
    stage.server.ForgetTroubles();
    stage.Tap("mainTask/重试").See("mainTask/前往");
}

// ---- Tables

std::string TablesFile() {
    // The file's name has a varying rest after "tables", so it is looked up. The path is relative
    // to the working directory, and a missing file throws, since a delay on a wrong name would
    // test nothing.
    for (const auto& file : std::filesystem::directory_iterator("build/content/remote"))
        if (const std::string name = file.path().filename().string(); name.starts_with("tables"))
            return "/files/" + name;
    throw std::runtime_error("no tables");
}

TEST(LateTables, FillTheWardrobe) {
    GameStage stage;
    stage.server.Delay(TablesFile(), 40s, 3);
    stage.LogInAs(Rich).Open("MePanel").Tap("btn_fashion_list").See("FashionListPanel/face/waiting");
    EXPECT_FALSE(stage.Has("向日葵工装"));
    // The limit of 60 s leaves room for the 40 s by which the tables are late.
    stage.See("向日葵工装", 60);
    EXPECT_FALSE(stage.Has("FashionListPanel/face/waiting"));
}

TEST(LateTables, ReachTheOpenScreensLongAfterTheLogin) {
    GameStage stage({.language = "en-US"});
    stage.server.Delay(TablesFile(), 40s, 3);
    stage.LogInAs(Rich);
    // Read anew at each call, as the title is expected to change under the open screen.
    const auto task = [&] { return stage["mainTask/txt_title"].Text(); };
    // Until the tables arrive, the Chinese text stands in although the language is English.
    EXPECT_TRUE(DataManager::ContainsChinese(task()));
    stage.Open("BagPanel");
    const auto pictured = [&] {
        const std::vector<Seen> cells = stage.All("BagPanel/picture");
        return std::ranges::count_if(cells, [](const Seen& cell) { return cell.As<Image>().Shown() != nullptr; });
    };
    EXPECT_EQ(pictured(), 0);
    stage.Run(60);
    EXPECT_GT(pictured(), 0);
    Panels::Close("BagPanel");
    // The title was written before the tables came and nobody opened it again, so it must have
    // been refreshed by their arrival.
    EXPECT_FALSE(DataManager::ContainsChinese(task())) << task();
    stage.Open("MainMessageWindow");
    const std::string question = stage["conversations/message"].Text();
    // Emptiness is checked too, because an empty text contains no Chinese and would pass.
    EXPECT_FALSE(question.empty() || DataManager::ContainsChinese(question)) << question;
}

}  // namespace
}  // namespace MainGame
