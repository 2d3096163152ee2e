/*
 * A tour through a player's daily errands that takes pictures on the way: the mailbox, the daily
 * sign-in, an achievement and the bag. All steps run on one account, one after the other. Rewards
 * are checked as the difference between the server's account before and after, and CheckPurse then
 * compares the top bar with the same account. Counts are therefore read just before the step that
 * changes them.
 */
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Profile/UserDataService.h"
#include "localserver/rules/Rules.h"
#include "tour/Road.h"

namespace {

using Tour::Player;

void Post(Player& player, const localserver::Letter& letter) {
    // SendMail needs no namespace here: the type of the letter leads the compiler to localserver.
    player.server.Edit(player.Number(), [&](auto& world, auto& account) { SendMail(world, account, letter); });
}

void TakeReward(Player& player, const std::string& picture) {
    player.See("ItemObtainedWindow");
    // A second for the window to come to rest before its picture is taken.
    player.Run(1);
    player.Picture(picture).Tap("获得奖励").Gone("ItemObtainedWindow");
}

void CheckPurse(Player& player) {
    // Coins that are not known yet become -1, which no account holds, so the check fails instead
    // of passing by chance.
    const double coins = MainGame::UserDataService::Current().TryGetCoin().value_or(-1);
    player.CheckEqual(static_cast<int64_t>(coins), player.Owned("03302"), "the coins of the top bar");
}

void EmptyTheBox(Player& player) {
    // The box is emptied first, so that the sums below come from these four letters alone.
    player.server.Change(player.Number(), R"({"mails":[]})");
    const int64_t coins = player.Owned("03302"), lattes = player.Owned("02101");
    const auto in = localserver::InAllLanguages;
    Post(player, {in("周末市集", "週末市集", "Weekend market"),
                  in("钟楼下，下午四点。<b>别迟到</b>！", "鐘樓下，下午四點。<b>別遲到</b>！",
                     "Below the clock tower, at four. <b>Don't be late!</b>")});
    Post(player, {in("集市摊位", "市集攤位", "Market stall"),
                  in("这是你的那份收入。", "這是你的那份收入。", "Your share of the takings."),
                  "",
                  {{"03302", 100}}});
    Post(player, {in("失物招领", "失物認領", "Lost and found"),
                  in("长椅下面捡到的，是你的吧？", "長椅下面拾到的，是你的吧？", "These were under the bench."),
                  "",
                  {{"03302", 50}, {"02102", 1}}});
    Post(player, {in("热拿铁", "熱拿鐵", "Hot latte"),
                  in("给你留了两杯，趁热喝。", "給你留了兩杯，趁熱喝。", "Two for you, while they are hot."),
                  "",
                  {{"02101", 2}, {"03302", 10}}});
    player.Tap("mail").See("热拿铁");
    // A letter cannot be deleted while its attachment is unclaimed. After the claim the same
    // button removes it.
    player.Picture("inbox").Tap("热拿铁").Tap("btn_delete").SeeToast("请先领取附件");
    player.Tap("热拿铁").See("btn_receive");
    player.Picture("letter").Tap("btn_receive");
    TakeReward(player, "one-claimed");
    player.CheckEqual(player.Owned("02101"), lattes + 2, "lattes");
    player.Picture("letter-claimed").Tap("btn_delete").Gone("热拿铁");

    // Two letters with 100 and 50 coins are left and show as one sum of 150. With the 10 that came
    // beside the lattes this makes the 160 checked below.
    player.Tap("btn_receiveAll").See("ItemObtainedWindow/×150");
    TakeReward(player, "all-claimed");
    player.CheckEqual(player.Owned("03302"), coins + 160, "coins");
    // Nothing is left to claim, but the letter without an attachment was never opened. Marking
    // everything as read deals with it, and the red dot goes out.
    player.Tap("btn_receiveAll").SeeToast("没有可领取的邮件").Tap("btn_readAll").Gone("MailWindow/redDot");
    player.Picture("all-done").Tap("MailWindow/close").Gone("MailWindow").Gone("rightBar/mail/dot");
    CheckPurse(player);
}

void SignIn(Player& player) {
    // Two days in a row up to the day before make today the third, for which the calendar pays the
    // 300 coins checked below.
    player.server.Change(player.Number(), R"({"signIn":{"lastDay":"2026-06-09","monthDays":2,"inARow":2,"total":2}})");
    player.Skip(1min);
    player.Tap("signin").See("SignInPanel/rewardIcon");
    player.Run(1);
    const int64_t coins = player.Owned("03302");  // with what the dessert shop has earned meanwhile
    player.Picture("sign-in").Tap("btn_ok");
    TakeReward(player, "signed");
    player.CheckEqual(player.Owned("03302"), coins + 300, "coins after the third day");
    player.Tap("signin").See("已签到");
    player.Run(1);
    player.Check(!player["btn_ok"].Interactable(), "a day is signed once");
    player.Picture("signed-today").Tap("SignInPanel/close").Gone("SignInPanel");
    CheckPurse(player);
}

void ClaimAnAchievement(Player& player) {
    const int64_t coins = player.Owned("03302");
    player.Tap("achievement").See("btn_finished");
    // The button is named together with its row, since other achievements may be finished too and
    // only this one pays for the first friend.
    player.Picture("achievements").Tap("你好，邻居/btn_finished");
    TakeReward(player, "achieved");
    player.CheckEqual(player.Owned("03302"), coins + 100, "coins for the first friend");
    player.See("btn_claimed");
    player.Picture("claimed").Tap("闯关").See("小试身手");
    player.Picture("games").Tap("AchievementPanel/close").Gone("AchievementPanel");
    CheckPurse(player);
}

void FindItInTheBag(Player& player) {
    player.Tap("bag").See("item_02101");
    // The amounts drawn in the cells must agree with the server's account, which by now includes
    // the gifts from the mail.
    for (const std::string code : {"02101", "02102", "02401"})
        player.CheckEqual(player["item_" + code + "/amount"].Text(), std::to_string(player.Owned(code)), code);
    player.Picture("bag").Tap("item_01101").See("Capsule");
    player.Picture("capsule").Tap("Capsule/btn_use").SeeToast("使用成功").Gone("ItemUseWindow");
    MainGame::GuideRoad::Attend(player);  // the first one starts the clock of life
    // The guide that follows the first capsule leads out of the bag, so it is opened again. On the
    // gifts tab, 02401 must be gone while the latte stays.
    player.Tap("bag").Tap("gifts").Gone("item_02401").Tap("item_02101").See("Usually");
    // A latte is not used up here: its button closes the bag and leads to the people it can be
    // given to.
    player.Picture("gift").Tap("Usually/btn_use").Gone("BagPanel").See("FriendsClientsWindow");
}

}  // namespace

// The bag comes last because it shows what the mail has brought and because it ends in another
// window, not back in the town.
ROAD("mail") {
    player.LogInAs(Returning);
    EmptyTheBox(player);
    SignIn(player);
    ClaimAnAchievement(player);
    FindItInTheBag(player);
}
