/*
 * Checks what the operations send and how their answers are read, against a house that replies
 * with two strings. A test sets answer and status, runs an operation to its end on the house, and
 * looks at the result or at the recorded request. The strings hold until they are changed, so the
 * order of assignments within a test matters. Two plain tests at the end need no server: they
 * cover mail texts and the sums of equipment levels.
 */
#include <gtest/gtest.h>

#include "GameServerApi/GameServerApiHub.h"
#include "GameServerApi/GameServerEndpoints.h"
#include "GameServerApi/People/MailTextResolver.h"
#include "GameServerApi/ServerApiHooks.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/TestHouse.h"

namespace ReZazerove {
namespace {

// Operations towards a server that says what the test wants.
struct Api : ::testing::Test {
    // Signs the player in before the test body runs. GoogleTest builds the fixture anew for each
    // test, so a session cleared or a reply changed in one does not reach the next.
    Api() { house.session.ApplySessionState({.accessToken = "token", .expireAt = "2036-01-01T00:00:00Z"}); }

    // The outcome in a few words: "ok", "ok without data" or the message.
    template <class Result>
    std::string Ask(TaskOf<Result> operation) {
        Result result = house.Run(std::move(operation));
        // A failure gives its message even if data came along; data is looked at after a success
        // alone.
        if (!result) return result.errorMessage;
        return result.data ? "ok" : "ok without data";
    }

    // The house reads both for each request, so an assignment changes the replies from then on.
    // They stand before house, whose function reaches them through this, and so outlive it.
    std::string answer = R"({"code":200,"data":null})", status = "200 OK";
    TestHouse house{[this](const std::string&) { return TestHouse::Reply{answer, status}; }};
    GameServerApiHub hub{house.executor};
    LogCapture log;
};

// Lets a test act while the call is still on its way, which Ask and house.Run do not, as they wait
// for the end. The result is written through the pointer, so it must outlive the task.
template <class Result>
Task Keep(TaskOf<Result> operation, Result* result) {
    *result = co_await std::move(operation);
}

// Left open after "data": on purpose of use: a test appends the value and the closing brace, as in
// Refused + "null}".
const std::string Refused = R"({"code":400,"success":false,"message":{"messageCode":"No"},"data":)";

}  // namespace

TEST_F(Api, SendsWhatTheServerExpects) {
    struct Case {
        // Wrapped in a function so that the operation starts when its case is reached; the loop
        // then finds its request as the last one recorded.
        std::function<std::string()> call;
        std::string_view line, body;
    };
    // The rows pin down small differences. A nickname keeps its outer blanks, while a guide id
    // loses them, the wide one included. Ids and labels are percent-encoded, so "../login" stays
    // one path segment as "..%2Flogin". An unset value is left out in most bodies, but
    // set_identity and the two gm calls send it as null. A blank archive label drops the whole
    // query.
    const Case cases[] = {
        {[&] { return Ask(hub.user.GetIdentityConfig()); }, "GET /game/user/identity_config", ""},
        {[&] { return Ask(hub.user.SetIdentity({})); }, "POST /game/user/set_identity", R"({"identityCode":null})"},
        {[&] { return Ask(hub.user.SetNickname(" 阿满 ")); }, "POST /game/user/set_nickname",
         R"({"nickname":" 阿满 "})"},
        {[&] { return Ask(hub.user.UpdateTutorial(1)); }, "POST /game/user/tutorial", R"({"tutorialCompleted":1})"},
        {[&] { return Ask(hub.user.ReportGuide("　dCompensate ")); }, "POST /game/user/guide",
         R"({"guideId":"dCompensate"})"},
        {[&] { return Ask(hub.user.SaveArchive(" ")); }, "POST /game/archive/save", ""},
        {[&] { return Ask(hub.user.SaveArchive("a b")); }, "POST /game/archive/save?label=a%20b", ""},
        {[&] { return Ask(hub.user.RestoreArchive(7)); }, "POST /game/archive/restore?archiveId=7", ""},
        {[&] { return Ask(hub.user.ReportStoryNode("ch1/intro")); }, "POST /game/story/node?node=ch1%2Fintro", ""},
        {[&] { return Ask(hub.user.SendSystemNotice("a", "b")); }, "POST /game/system/notice",
         R"({"title":"a","content":"b"})"},
        {[&] { return Ask(hub.user.BroadcastEvent("level/up", Json::List{1, 2})); },
         "POST /game/event/broadcast/level%2Fup", R"({"payload":[1,2]})"},
        {[&] { return Ask(hub.user.BroadcastEvent("x", Json())); }, "POST /game/event/broadcast/x", "{}"},
        {[&] { return Ask(hub.friends.GetRelation("../login")); }, "GET /game/friend/relation/..%2Flogin", ""},
        {[&] { return Ask(hub.friends.GetGiftPreview(12, "a b")); },
         "GET /game/friend/gift/preview?relationId=12&itemCode=a%20b", ""},
        {[&] { return Ask(hub.friends.UnlockByFragment("01201", {})); }, "POST /game/friend/unlock-by-fragment",
         R"({"itemCode":"01201"})"},
        {[&] { return Ask(hub.friends.FriendTrainingMarkVideoWatched(5, 0, 9)); },
         "POST /game/friend/training/mark-video-watched", R"({"trainingId":5})"},
        {[&] { return Ask(hub.friends.FriendTrainingMarkVideoWatched(5, 3, 9)); },
         "POST /game/friend/training/mark-video-watched", R"({"trainingId":5,"topicId":3,"videoId":9})"},
        {[&] { return Ask(hub.dispatch.StartDispatch("12", 10800, {})); }, "POST /game/friend/12/dispatch",
         R"({"dispatchDuration":10800})"},
        {[&] { return Ask(hub.dispatch.ClaimDispatch("12", "d-9?x")); }, "POST /game/friend/12/dispatch/d-9%3Fx/claim",
         ""},
        {[&] { return Ask(hub.inventory.UseConsumable(9001)); }, "POST /item/use_consumable_item",
         R"({"itemCode":9001,"useCount":1})"},
        {[&] { return Ask(hub.energy.CompleteVideo("e", false, {})); }, "POST /game/energy/video/complete",
         R"({"clientEventId":"e","completed":false})"},
        {[&] { return Ask(hub.scene.EnterScene(7, "a&b")); }, "POST /game/scene/7/enter?clientEventId=a%26b", "{}"},
        {[&] { return Ask(hub.task.ClaimTask(3, {}, 0)); }, "POST /game/task/claim", R"({"taskId":3})"},
        {[&] { return Ask(hub.rank.GetRankDetail(42, "")); }, "GET /game/rank/detail?playerId=42", ""},
        {[&] { return Ask(hub.rank.Worship(42, {})); }, "POST /game/rank/worship", R"({"playerId":42})"},
        {[&] { return Ask(hub.signin.Signin()); }, "POST /game/signin/signin", ""},
        {[&] { return Ask(hub.notice.GetNoticeList({}, {}, 5)); }, "GET /game/notice/list?pageSize=5", ""},
        {[&] { return Ask(hub.mail.ClaimMails({})); }, "POST /game/mail/claim", R"({"mailIds":[]})"},
        {[&] { return Ask(hub.gm.SetLifeWeakness({}, {}, true, false)); }, "POST /game/gm/life/weakness",
         R"({"lifeRemainingSeconds":null,"weaknessElapsedSeconds":null,"resetLoseDownlineMark":true,"revive":false})"},
        {[&] { return Ask(hub.gm.SendTestMail({}, 2)); }, "POST /game/gm/mail/test",
         R"({"typeIdentifier":null,"count":2})"},
    };
    for (const Case& one : cases) {
        // The house's standing reply has null as data, so a call that got through ends in these
        // words.
        EXPECT_EQ(one.call(), "ok without data") << one.line;
        std::string request = house.Requests().back();
        // The request line is compared up to " HTTP", which leaves method, path and query.
        EXPECT_EQ(request.substr(0, request.find(" HTTP")), one.line);
        // The body begins four characters after the start of the blank line, "\r\n\r\n"; an
        // operation without a body must leave nothing there.
        EXPECT_EQ(request.substr(request.find("\r\n\r\n") + 4), one.body) << one.line;
    }
}

TEST_F(Api, SendsNothingThatTheServerCannotMean) {
    // Where several arguments are bad, the first check decides: SendGift(0, "", 1) complains about
    // the relation, not the item. The wide blank counts as blank too. A topic without its video is
    // refused here, whereas topic 0 with video 9 drops the pair and is sent.
    const std::pair<std::function<std::string()>, std::string_view> cases[] = {
        {[&] { return Ask(hub.user.SetNickname("　 ")); }, "nickname 不能为空"},
        {[&] { return Ask(hub.user.ReportGuide("")); }, "guideId（引导指引 id）不能为空"},
        {[&] { return Ask(hub.user.ReportStoryNode(" ")); }, "story node 不能为空"},
        {[&] { return Ask(hub.user.SetPlayerLanguage("")); }, "language 不能为空"},
        {[&] { return Ask(hub.friends.SendGift(0, "", 1)); }, "relationId 无效"},
        {[&] { return Ask(hub.friends.SendGift(1, " ", 1)); }, "itemCode 不能为空"},
        {[&] { return Ask(hub.friends.Chat(1, 0, 1)); }, "topicId 无效"},
        {[&] { return Ask(hub.friends.GetChatTopic(0)); }, "relationId 无效"},
        {[&] { return Ask(hub.friends.Convert(" ")); }, "relationId 不能为空"},
        {[&] { return Ask(hub.friends.SetFriendZone(1, 3)); }, "zone 必须为 1（左区）或 2（右区）"},
        {[&] { return Ask(hub.friends.UnlockByFragment("", {})); }, "itemCode 不能为空"},
        {[&] { return Ask(hub.friends.TrainFriend(0, "a", 1, 1)); }, "relationId 非法"},
        {[&] { return Ask(hub.friends.TrainFriend(1, "a", 1, 0)); }, "topicId / videoId 无效"},
        {[&] { return Ask(hub.friends.FriendTrainingMarkVideoWatched(5, 3, 0)); },
         "补绑必须同时提供 topicId 与 videoId"},
        {[&] { return Ask(hub.friends.SubmitStarQuiz(1, {})); }, "answers 不能为空"},
        {[&] { return Ask(hub.energy.Settle("")); }, "clientEventId 不能为空"},
        {[&] { return Ask(hub.scene.EnterScene(1, "")); }, "clientEventId 不能为空"},
        {[&] { return Ask(hub.scene.SettleMinigame(" ", "win")); }, "matchId 不能为空"},
        {[&] { return Ask(hub.equip.UpgradeEquipment(0, 0)); }, "slot 必须为 1~6"},
        {[&] { return Ask(hub.equip.UpgradeEquipment(3, 3)); }, "type 必须为 1(升1级) / 2(升满级)"},
        {[&] { return Ask(hub.fashion.ChangeFashion(-1)); }, "fashionId 必须 >= 0"},
        {[&] { return Ask(hub.achievement.ClaimAchievement(0)); }, "achievementId 无效"},
        {[&] { return Ask(hub.inventory.UseConsumable("", 1, {})); }, "itemCode 不能为空"},
        {[&] { return Ask(hub.mail.DeleteMails({})); }, "mailIds 不能为空"},
        {[&] { return Ask(hub.notice.GetNoticeDetail(0)); }, "noticeId 无效"},
        {[&] { return Ask(hub.rank.Worship(0, {})); }, "playerId 不能为空"},
        {[&] { return Ask(hub.gm.AdvanceTask(" ")); }, "command（任务编码）不能为空"},
        {[&] { return Ask(hub.gm.ClearStage(1, 0)); }, "sceneId 需为正数，level 需 ≥1"},
        {[&] { return Ask(hub.gm.SetLifeWeakness(-1, -1, false, false)); },
         "lifeRemainingSeconds 需 ≥0（或留空表示不改）"},
    };
    for (const auto& [call, message] : cases) EXPECT_EQ(call(), message);
    // Asked once after the loop, so a single request from one of the cases is enough to fail.
    EXPECT_TRUE(house.Requests().empty());
}

TEST_F(Api, APurchaseIsSoldOrRefusedOrUncertain) {
    // Numbers are read leniently: the text "3" becomes 3, and 2.9 loses its fraction and becomes
    // 2.
    answer = R"({"code":200,"data":{"itemCode":"02101","quantity":"3","costAmount":30.5,"dailyRemainingCount":2.9}})";
    auto bought = house.Run(hub.shop.Purchase("02101", 3));
    ASSERT_TRUE(bought && bought.data && !bought.refusal);
    EXPECT_EQ(bought.data->quantity, 3);
    EXPECT_EQ(bought.data->dailyRemainingCount, 2);
    // A balance that was not sent stays unset and is not taken for 0.
    EXPECT_FALSE(bought.data->balanceAfter);

    // The HTTP status is still 200 OK; the refusal comes from the code and success in the body,
    // and its data is read as the refusal's details.
    answer = Refused + R"({"reason":"insufficient_exchange_item","required":3,"hold":1,"exchange_item_code":"01201"}})";
    auto refused = house.Run(hub.shop.Purchase("02101"));
    ASSERT_TRUE(!refused && refused.refusal);
    EXPECT_EQ(refused.refusal->reason, "insufficient_exchange_item");
    // 3 required less 1 held leaves 2 to be found.
    EXPECT_EQ(refused.refusal->required - refused.refusal->hold, 2);

    // Set on the codec and not on the hub, so it also governs the two purchases further down. Here
    // code 200 stands beside success false, and the purchase must count as refused, with details
    // and without data.
    ApiEnvelopeCodec::SetStrictSuccess(false);
    answer = R"({"code":200,"success":false,"msg":"金币不足","data":{"reason":"insufficient_balance"}})";
    refused = house.Run(hub.shop.Purchase("02101"));
    ASSERT_TRUE(!refused && refused.refusal && !refused.data);
    // Joined to check the message and the reason at once.
    EXPECT_EQ(refused.refusal->msg + refused.refusal->reason, "金币不足insufficient_balance");

    // A server in trouble has neither sold nor refused, whatever it sends along.
    answer = R"({"code":500,"success":false,"data":{"itemCode":"02101","quantity":3}})";
    // The body alone would look like a sale with its quantity; together with a 500 neither data
    // nor refusal may be filled.
    status = "500 Internal Server Error";
    auto failed = house.Run(hub.shop.Purchase("02101"));
    EXPECT_TRUE(!failed && !failed.data && !failed.refusal);

    // Code 200 says that the purchase went through, but "many" is no quantity. The result must be
    // an unknown outcome and not a plain failure, which would invite the player to buy again.
    answer = R"({"code":200,"data":{"quantity":"many"}})";
    // Back to 200, or the status from the step before would decide this one.
    status = "200 OK";
    EXPECT_TRUE(house.Run(hub.shop.Purchase("02101")).IsUnknownOutcome()) << "sold, but nobody can say what";
}

// Callers read `data` alone, so it must be whole, and the present player's.
TEST_F(Api, OnlyASuccessHasData) {
    // slot and slotLevel can be read, type cannot; a half-read record must not reach the caller.
    answer = R"({"code":200,"data":{"slot":3,"slotLevel":4,"type":"soon"}})";
    const auto broken = house.Run(hub.equip.UpgradeEquipment(3, 1));
    EXPECT_TRUE(broken.IsUnknownOutcome() && !broken.data);

    answer = R"({"code":200,"data":{"slot":3,"slotLevel":4,"type":1}})";
    RequestResult<EquipmentUpgradeResultModel> late;
    // Started without waiting, so that the session can be cleared while the call is under way.
    const TaskHandle asked = house.stage.application.Start(Keep(hub.equip.UpgradeEquipment(3, 1), &late));
    // Has to stand between the start and RunUntil: the answer then arrives for a session that is
    // gone, and its sound data is withheld.
    house.session.ClearSession();
    house.RunUntil([&] { return !asked.Running(); });
    EXPECT_TRUE(late.IsBadToken() && !late.data);
}

TEST_F(Api, RefusalsOfFriendsTellWhy) {
    // The fixture's reply has code 200 with null data, which for a chat is a failure with the
    // game's own text; the next step shows that a message from the server takes its place.
    EXPECT_EQ(Ask(hub.friends.Chat(1, 1, 1)), "聊天失败，请稍后重试");
    answer = R"({"code":200,"msg":"今天聊过了"})";
    EXPECT_EQ(Ask(hub.friends.Chat(1, 1, 1)), "今天聊过了");
    // An empty list means that there is no topic, which is a success without data and not an
    // error.
    answer = R"({"code":200,"data":[]})";
    EXPECT_EQ(Ask(hub.friends.GetChatTopic(1)), "ok without data");

    // A conversion turned down with code 400 or 422 comes back as a success whose data says
    // converted false and why, so callers read the reasons there.
    for (const char* code : {"400", "422"}) {
        answer = std::string(R"({"success":false,"data":{"converted":false,"reasons":["challenge_failed"]},"code":)") +
                 code + "}";
        auto converted = house.Run(hub.friends.Convert("7"));
        ASSERT_TRUE(converted && converted.data) << code;
        EXPECT_FALSE(converted.data->converted);
        EXPECT_EQ(converted.data->reasons, std::vector<std::string>{"challenge_failed"});
    }

    // With 500 or 403 and data that says nothing about a conversion, the call stays failed.
    for (const char* code : {"500", "403"}) {
        answer = std::string(R"({"success":false,"data":{"trace":"x"},"code":)") + code + "}";
        EXPECT_FALSE(house.Run(hub.friends.Convert("7"))) << code;
    }

    // These details come in members of their own: 5 downlines are required where 2 are there.
    answer = Refused + R"({"field":"total_downline_count","requiredValue":5,"currentValue":2}})";
    auto unlocked = house.Run(hub.friends.UnlockByFragment("01201", 6));
    ASSERT_TRUE(!unlocked && unlocked.refusal);
    EXPECT_EQ(unlocked.refusal->requiredValue, 5);

    answer = Refused + R"({"correctCount":3,"totalCount":5}})";
    auto quiz = house.Run(hub.friends.SubmitStarQuiz(2, {{1, 1}}));
    ASSERT_TRUE(!quiz && quiz.refusal);
    EXPECT_EQ(quiz.refusal->correctCount, 3);

    // With null as data there is nothing to read a refusal from: the message code is what remains,
    // and refusal stays unset.
    answer = Refused + "null}";
    EXPECT_EQ(Ask(hub.friends.Convert("7")), "No");
    EXPECT_FALSE(house.Run(hub.friends.UnlockByFragment("01201", 6)).refusal);
    EXPECT_FALSE(house.Run(hub.friends.SubmitStarQuiz(2, {{1, 1}})).refusal);
}

TEST_F(Api, AStoryGoesOnAsTheServerSays) {
    using enum CheckpointOutcome;
    // The code alone picks the outcome, as the data is the same for each: 4001 and 4006 go on,
    // 4002 and 4003 are out of step, 4004 and 4005 bring the right line, 5001 asks again.
    const std::pair<int, CheckpointOutcome> cases[] = {{4001, Proceed}, {4002, Desync},  {4003, Desync},
                                                       {4004, Correct}, {4005, Correct}, {4006, Proceed},
                                                       {5001, Retry}};
    for (const auto& [code, outcome] : cases) {
        answer = R"({"code":)" + std::to_string(code) + R"(,"data":{"authoritativeLineIndex":4}})";
        auto result = house.Run(hub.storyProgress.ReportCheckpoint({}));
        EXPECT_EQ(result.outcome, outcome) << code;
        EXPECT_EQ(result.bizCode, code);
        // The line index is checked for Correct alone, the outcome that brings the right line.
        if (outcome == Correct) EXPECT_EQ(result.authoritativeLineIndex, 4);
    }
    answer = R"({"code":4004})";
    // -1 stands for a line that the server did not name, since 0 is a line of its own.
    EXPECT_EQ(house.Run(hub.storyProgress.ReportCheckpoint({})).authoritativeLineIndex, -1);
    // The house now replies with an empty status, which must lead to another try and not to going
    // on.
    status = "";
    EXPECT_EQ(house.Run(hub.storyProgress.ReportCheckpoint({})).outcome, Retry) << "no answer";
}

TEST_F(Api, ShowsTheGamesOwnWordsWhereItHasThem) {
    ServerApiHooks& hooks = ServerApiHooks::Current();
    hooks.applyTaskContent = [](GameTaskItemModel& task) { task.taskName = "任务" + std::to_string(task.templateId); };
    // Knows template 5 alone; the empty name for others must leave the server's name in place.
    hooks.taskName = [](int32_t templateId) { return templateId == 5 ? "五" : ""; };
    // The claimed task comes without a templateId, so the fallback decides. With 5 the hook's name
    // replaces "five"; with 0 the hook is not asked and "five" stays. The next task has its own
    // template 6 and gets its text from the other hook.
    answer = R"({"code":200,"data":{"taskName":"five","nextTask":{"templateId":6}}})";
    auto claimed = house.Run(hub.task.ClaimTask(1, "e", 5));
    EXPECT_EQ(claimed.data->taskName, "五");
    EXPECT_EQ(claimed.data->nextTask->taskName, "任务6");
    EXPECT_EQ(house.Run(hub.task.ClaimTask(1, "e", 0)).data->taskName, "five");
    // One task in a list and one in the optional cycleTask, as the two are reached by different
    // steps in ApplyLocalContent.
    answer = R"({"code":200,"data":{"dailyTasks":[{"templateId":7}],"cycleTask":{"templateId":8}}})";
    auto tasks = house.Run(hub.task.GetTaskList());
    EXPECT_EQ(tasks.data->dailyTasks.at(0).taskName, "任务7");
    EXPECT_EQ(tasks.data->cycleTask->taskName, "任务8");
}

TEST_F(Api, ForgetsThePlayerEvenWhenTheServerDoesNotHearTheLogout) {
    int resets = 0;
    // Counts by reference, so resets has to outlive the calls below.
    ServerApiHooks::Current().resetSession = [&] { ++resets; };
    EXPECT_EQ(Ask(hub.user.Logout()), "ok without data");
    status = "";
    house.Run(hub.user.Logout());
    // One reset for the logout that was answered and one for the logout that was not.
    EXPECT_EQ(resets, 2);
    // Without a container that offers the hub, creating one throws instead of giving a hub that
    // cannot call.
    EXPECT_THROW(GameServerApiHub::CreateFromContainer(), std::logic_error);
}

TEST(MailText, IsShownInThePlayersLanguage) {
    struct Case {
        const char *raw, *language, *shown;
    };
    // What is not an object with texts is shown as it stands, "{}" included. Otherwise a near
    // language serves, en for en-US and zh-Hant before zh for zh-HK. Empty texts are passed over:
    // with en-US empty the zh-CN text is shown, and with fr empty the de text.
    for (const Case& one : std::initializer_list<Case>{
             {"你好", "en-US", "你好"},
             {"", "en-US", ""},
             {"[1]", "en-US", "[1]"},
             {"{}", "en-US", "{}"},
             {R"({"zh-CN":"你好","en":"Hello"})", "en-US", "Hello"},
             {R"({"zh-CN":"你好","en-US":""})", "en-US", "你好"},
             {R"({"zh-Hant":"妳好","zh":"你好"})", "zh-HK", "妳好"},
             {R"({"fr":"","de":"Hallo"})", "zh-CN", "Hallo"},
         }) {
        EXPECT_EQ(MailTextResolver::Resolve(one.raw, one.language), one.shown) << one.raw;
    }
    // Status 1 is a mail that has been read; its attachment makes it unclaimed, and without one it
    // needs no attention. Status 0 needs attention even without an attachment.
    EXPECT_EQ(MailStateHelper::Classify({.status = 1, .attachment = {{"03302", 5}}}), MailDisplayState::ReadUnclaimed);
    EXPECT_FALSE(MailStateHelper::NeedsAttention({.status = 1}));
    EXPECT_TRUE(MailStateHelper::NeedsAttention({.status = 0}));
}

TEST(EquipmentLevel, KeepsItsSums) {
    EquipmentLevelModel levels;
    levels.SetSlotLevel(3, 5);
    // Slot 7 lies outside the six slots and must change nothing: the total stays 5 instead of 10,
    // and one slot counts as equipped.
    levels.SetSlotLevel(7, 5);
    EXPECT_EQ(levels.slot3, 5);
    EXPECT_EQ(levels.totalLevel, 5);
    EXPECT_EQ(levels.equippedSlots, 1);
    // Reading a slot that does not exist gives 0.
    EXPECT_EQ(levels.GetSlotLevel(0), 0);
}

}  // namespace ReZazerove
