/*
 * Tests the mail service against a local server and looks at both sides: the list and badge in the
 * game, and the account on the server. Reading, claiming and deleting go through the shared
 * Commands suite by way of a table. The tests after it cover the badge, long lists, coins, and
 * answers that come late or not at all. Such cases are made by delaying, cutting or refusing a
 * single path before the request that it should hit.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

constexpr const char* ListPath = "/game/mail/list";

int Badge() {
    return ServiceContainer::Find<IRedDotModule>()->GetCount("Mail");
}

// Gives one comparable line: two unread mails make "badge=2 900001:0 900002:0 ", with the status
// after each id.
std::string DescribeMails(MailService& service) {
    std::string text = fmt::format("badge={} ", Badge());
    for (const MailModel& mail : service.Mails()) text += fmt::format("{}:{} ", mail.mailId, mail.status);
    return text;
}

// The variable exists only so that the mirror is registered while the program starts, before a
// test runs.
[[maybe_unused]] const bool mirrored = AddMirrors({MirrorOf<MailService>("mail", DescribeMails)});

// Two mails, whose ids are the same in every account. The first has the attachment.
constexpr int64_t TheMail = 900001, AnotherMail = TheMail + 1;
// The attachment is passed without its outer braces, which the format adds. Taking id % 10 from
// the creation time makes TheMail one second newer than AnotherMail.
std::string Box(std::string_view attachment, int status = 0) {
    const auto mail = [=](int64_t id, std::string_view attached) {
        return fmt::format(
            R"({{"id":{},"type":1,"status":{},"title":"t","content":"c","sender":"","typeIdentifier":"",)"
            R"("attachment":{{{}}},"createdAt":{},"expiresAt":1981000000,"readAt":0,"claimedAt":0}})",
            id, status, attached, 1781000000 - id % 10);
    };
    return fmt::format(R"({{"mails":[{},{}]}})", mail(TheMail, attachment), mail(AnotherMail, ""));
}

// On the server.
int64_t UnreadMails(const PlayerStage& stage) {
    const Json mails = stage.Account()["mails"];
    // Status 0 means unread. The projection turns each status into a Json value of its own, to be
    // compared with Json(0).
    return std::ranges::count(*mails.AsList(), Json(0), [](const Json& mail) { return Json(mail["status"]); });
}

// Claim needs a box with an attachment. Delete gets one without, already read, because the server
// keeps letters that are still to be claimed. The table is built at program start, but the lambdas
// ask for the current service only when a case runs.
const CommandCase MailCommands[] = {
    {.name = "Read",
     .path = "/game/mail/read",
     .changes = Box(""),
     .send = [] { return Succeeded(MailService::Current().MarkRead({TheMail})); },
     .effect = UnreadMails,
     .sendToAnother = [] { return Succeeded(MailService::Current().MarkRead({AnotherMail})); }},
    {.name = "Claim",
     .path = "/game/mail/claim",
     .changes = Box(R"("02101":2,"03302":50)"),
     .send = [] { return Succeeded(MailService::Current().Claim({TheMail})); },
     .effect = InAccount({"bag", "02101"}),
     .told = Told{.refused = "领取失败", .screen = "MailWindow", .taps = {"btn_receiveAll"}}},
    {.name = "Delete",
     .path = "/game/mail/delete",
     .changes = Box("", 1),
     .send = [] { return Succeeded(MailService::Current().Delete({TheMail})); },
     .effect = InAccount({"mails"}),
     .told = Told{.refused = "删除失败", .screen = "MailWindow", .taps = {"mail", "btn_delete"}}},
};
INSTANTIATE_TEST_SUITE_P(Mail, Commands, testing::ValuesIn(MailCommands), NameOfCommand);

int64_t Send(PlayerStage& stage, std::vector<localserver::Amount> attachment = {}) {
    int64_t id = 0;
    // Puts the letter straight into the server's account, so the game has to learn of it by
    // itself. The id is the one the server gave it.
    stage.server.Edit(stage.Number(), [&](auto& world, auto& player) {
        id = localserver::SendMail(world, player, {.title = "t", .content = "c", .attachment = attachment});
    });
    return id;
}

TEST(Mail, TheBadgeLightsAheadOfTheListAndCountsWhatIsLeftToDo) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"mails":[]})");
    MailService& mail = MailService::Current();
    ASSERT_TRUE(stage.Wait(mail.RefreshList()));
    const int asked = stage.server.Requests(ListPath), before = Badge();
    ASSERT_EQ(before, 0);

    // The list now takes 2 seconds, yet the badge must show the gift after half a second, so it
    // cannot be waiting for the list.
    stage.server.Delay(ListPath, 2s);
    const int64_t gift = Send(stage, {{"02101", 1}});
    stage.Run(0.5);
    EXPECT_EQ(Badge(), 1);
    const int64_t first = Send(stage), second = Send(stage);
    stage.Run(3);
    // Three letters cost two requests: one for the gift, and one more for the two that arrived
    // while the first was still under way.
    EXPECT_EQ(stage.server.Requests(ListPath), asked + 2);
    EXPECT_EQ(Badge(), 3);

    // A list that left the server before these must not make them unread again.
    stage.server.Delay(ListPath, 2s);
    mail.RefreshList();
    // This frame sends the list request ahead of the marks, so its answer still describes all
    // three as unread.
    stage.Frame();
    for (const int64_t id : {gift, first, second}) mail.MarkRead({id});
    stage.Run(3);
    // The two plain letters are done once they are read. The gift still counts, because its
    // attachment has not been claimed.
    EXPECT_EQ(Badge(), 1);

    stage.Wait(mail.Delete({gift, first}));  // the server keeps what has not been claimed
    stage.Run(1);
    // 3 - 1 = 2: only the plain letter is deleted, and the gift stays although it was in the same
    // request.
    EXPECT_EQ(mail.Mails().size(), 2u);
}

TEST(Mail, GiftsOnLaterPagesAreReceivedToo) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"mails":[]})");
    // Five more than a page holds, so the list is complete only if a second page is fetched.
    for (int i = 0; i < MailService::ListPageSize + 5; ++i) Send(stage, {{"02101", 1}});
    MailService& mail = MailService::Current();
    ASSERT_TRUE(stage.Wait(mail.RefreshList()));
    ASSERT_EQ(std::ssize(mail.Mails()), MailService::ListPageSize + 5);
    MailService::Ids all;
    for (const MailModel& each : mail.Mails()) all.push_back(each.mailId);
    const int64_t before = stage.Owned("02101");
    ASSERT_TRUE(stage.Wait(mail.Claim(all)));
    EXPECT_EQ(stage.Owned("02101"), before + MailService::ListPageSize + 5);

    stage.Run(3);
    stage.server.Repeat("/game/mail/list", 1000);  // one page for ever: its total is never reached
    const Answer<bool> listed = mail.RefreshList();
    // What the answer says does not matter here, only that the loading comes to an end.
    EXPECT_TRUE(stage.RunUntil([&] { return listed.IsReady(); }, 1));
}

TEST(Mail, MoneyIsToldAtOnceAndComesToThePurseByItself) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"mails":[]})");
    const int64_t letter = Send(stage, {{"03302", 2}});
    ASSERT_TRUE(stage.Wait(MailService::Current().RefreshList()));
    stage.Run(1);
    // The profile takes 4 seconds while the claim has to settle within 2, so there is a moment
    // when the claim is known and the purse is still behind.
    stage.server.Delay("/game/user/profile", 4s);
    const auto claim = MailService::Current().Claim({letter});
    EXPECT_TRUE(stage.RunUntil([&] { return claim.truth.IsReady(); }, 2));
    const auto coins = static_cast<double>(stage.Owned("03302"));
    // The account already holds the new coins but the purse does not show them yet. The wait below
    // expects them without a further call from here.
    EXPECT_NE(UserDataService::Current().TryGetCoin(), coins);
    EXPECT_TRUE(stage.RunUntil([&] { return UserDataService::Current().TryGetCoin() == coins; }, 10));
}

TEST(Mail, ALetterStaysWhileItsClaimIsInDoubt) {
    PlayerStage stage;
    stage.Enter(Returning, R"({"mails":[]})");
    const int64_t letter = Send(stage, {{"03302", 2}});
    MailService& mail = MailService::Current();
    ASSERT_TRUE(stage.Wait(mail.RefreshList()));
    // The claim reaches the server but its answer is lost. With the list refused as well, the game
    // cannot find out for 20 seconds whether the gift was paid.
    stage.server.Cut("/game/mail/claim");
    const auto claim = mail.Claim({letter});
    stage.server.Refuse("/game/mail/list", "", {.status = 503, .times = 1000});
    stage.Run(20);
    const auto deletion = mail.Delete({letter});
    stage.Run(3);
    stage.server.ForgetTroubles();
    // Once the server answers again the claim turns out to have succeeded, while the deletion
    // asked for during the doubt must have failed.
    EXPECT_TRUE(stage.RunUntil([&] { return claim.truth.IsReady(); }, 40) && claim.truth.Value());
    EXPECT_FALSE(deletion.truth.Value());
}

TEST(Mail, AListThatComesAfterTheLogoutIsNobodys) {
    PlayerStage stage;
    stage.Enter(Returning, Box(""));
    stage.server.Delay(ListPath, 3s);
    MailService::Current().Initialize();
    // One frame lets the first request go out before the player changes; its answer, with two
    // mails, is due after 3 seconds.
    stage.Frame();

    stage.Enter(Returning, R"({"mails":[]})");
    MailService::Current().Initialize();
    stage.Run(1);
    EXPECT_TRUE(MailService::Current().HasLoadedOnce());
    // Together with the second above this makes 4, so the old answer has arrived by now. Were it
    // accepted, the empty box would show two mails of the earlier login.
    stage.Run(3);
    EXPECT_TRUE(MailService::Current().Mails().empty());
}

TEST(Mail, AGiftCanBeTakenWhileItsLetterIsStillBeingMarked) {
    GameStage stage;
    stage.server.Edit(Returning, [](localserver::World& world, localserver::Player& player) {
        localserver::SendMail(world, player, {.title = "礼物", .content = "c", .attachment = {{"02101", 2}}});
    });
    // Set after the window is open but before the letter is tapped, as opening the letter is what
    // sends the mark.
    stage.LogInAs(Returning).Open("MailWindow").server.Delay("/game/mail/read", 12s);
    // After 2 of the 12 seconds the mark is still unanswered, and the button to receive the gift
    // must be there all the same.
    stage.Tap("礼物").Run(2);
    ASSERT_TRUE(stage.Has("btn_receive"));
    stage.Tap("btn_receive").See("获得奖励");
}

}  // namespace
}  // namespace MainGame
