/*
 * Walks a rich test town through a table of calls and checks, for those that bring data, that the
 * model holds what the server sent. A CALL row runs through Visit::Check: the call is made,
 * Remember keeps ids for later rows, SaidAgain fetches the raw answer once more, and Difference
 * compares it with the model written back to JSON. Paths seen in the server's log are collected on
 * the way and held against the endpoint table at the end. The rows share one town, one player and
 * one clock, so their order matters.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <mutex>
#include <set>

#include "GameServerApi/GameServerApiHub.h"
#include "GameServerApi/GameServerEndpoints.h"
#include "ServerConnection/TestTown.h"
#include "localservertesting/Visitor.h"

// Every operation is called once against the local server, over a real connection. Behind each call the server says its
// answer again, so that the model can be compared with it member by member: a key that is spelled wrong shows at once.
namespace ReZazerove {
namespace {

// Where a model differs from the answer that it was read from; empty for nowhere. Null reads as the empty value, and
// the server may say more than the game asks for.
std::string Difference(const Json& sent, const Json& read) {
    // A null in the answer ends here, whatever default the model holds for it.
    if (!sent.HasValue() || sent == read) return "";
    if (sent.AsObject()) {
        if (!read.AsObject()) return " is no object";
        // Goes by the model's keys, so extra members of the answer pass unseen, while a model key
        // that the answer lacks is reported.
        for (const auto& [key, member] : *read.AsObject()) {
            // A model key "mailID" against a sent "mailId" gives ".mailID was not sent". An unset
            // optional passes, since it has no value.
            if (!sent[key].Exists() && member.HasValue()) return "." + key + " was not sent";
            // The path grows from the inside out: ": 4 was read as 5" becomes ".mailId: 4 was read
            // as 5" and at last ".rows[].mailId: 4 was read as 5".
            if (std::string inner = Difference(sent[key], member); !inner.empty()) return "." + key + inner;
        }
        return "";
    }
    if (const Json::List* items = sent.AsList()) {
        // Has to come before the loop, which indexes both lists by the same i. Order counts too.
        if (!read.AsList() || read.AsList()->size() != items->size()) return " has another length";
        for (size_t i = 0; i < items->size(); ++i)
            if (std::string inner = Difference((*items)[i], read[i]); !inner.empty()) return "[]" + inner;
        return "";
    }
    // An answer's 0.1 is a double, yet a float member holds the nearest float, so both sides are
    // narrowed before comparing; 30 and 30.0 agree as well. A 2.9 that an integer member cut to 2
    // still differs.
    bool areNumbers = (sent.AsInteger() || sent.AsReal()) && (read.AsInteger() || read.AsReal());
    if (areNumbers && static_cast<float>(*sent.To<double>()) == static_cast<float>(*read.To<double>())) return "";
    return ": " + sent.Print() + " was read as " + read.Print();
}

// A town in which the calls build on one another.
struct Visit {
    // The town's callback writes lastRequest under this lock and SaidAgain reads it under the
    // same. The lock and the two members below stand before town, so they exist before the first
    // line arrives and outlive the last.
    std::mutex mutex;
    std::string lastRequest;  // "GET /game/mail/list"
    std::set<std::string> requested;
    TestTown town{TestTown::Rich, [this](std::string_view line) {
                      std::lock_guard lock(mutex);
                      for (std::string_view method : {"GET /", "POST /"}) {
                          size_t at = line.find(method);
                          // A line that names no request leaves the last one as it was.
                          if (at == line.npos) continue;
                          line = line.substr(at);
                          // Two blanks end the path, or the line's end when there are none. What
                          // is kept is "GET /game/mail/list", and the set below gets
                          // "/game/mail/list".
                          lastRequest = line.substr(0, line.find("  "));
                          requested.insert(lastRequest.substr(lastRequest.find('/')));
                      }
                  }};
    // Has to follow town, whose executor it is built with.
    GameServerApiHub hub{town.bridge->executor};

    // Left behind by Remember for the rows that follow; 0 or empty until the call that brings them
    // has run.
    int32_t playerId = 0, trainingId = 0, finishedTask = 0;
    std::string matchId, dispatchId;
    int64_t mailId = 0;
    ChatTopicModel topic;
    std::map<std::string, int32_t> relations;  // by the character's code

    // operator[] adds an unknown code as 0, so a name missing from the roster asks for relation
    // "0".
    std::string Relation(const char* code) { return std::to_string(relations[code]); }

    // The model's type picks the overload, and the auto version below takes what has none of its
    // own. A row that needs a new id from an earlier answer needs an overload here.
    void Remember(const PlayerProfileModel& profile) { playerId = profile.playerId; }
    void Remember(const FriendDownlinesModel& roster) {
        for (auto* side : {&roster.leftSide, &roster.rightSide, &roster.noSide})
            for (const FriendDownlineModel& one : *side) relations[one.friendCode] = one.relationId;
    }
    void Remember(const GameTaskListResultModel& tasks) {
        // The last main task with status 1 wins; a list without one leaves the former id.
        for (const GameTaskItemModel& task : tasks.mainTasks)
            if (task.status == 1) finishedTask = task.taskId;
    }
    void Remember(const AnsweredChatTopicModel& chat) { topic = chat.topic; }
    void Remember(const FriendTrainResult& training) { trainingId = training.trainingId; }
    void Remember(const TrainingSelectResult& training) { trainingId = training.trainingId; }
    void Remember(const StartDispatchResult& dispatch) { dispatchId = dispatch.dispatchId; }
    void Remember(const GameSceneEnterResultModel& match) { matchId = match.matchId; }
    // at throws on an empty list, which ends the test here instead of letting the mail rows run
    // with id 0.
    void Remember(const MailListModel& mails) { mailId = mails.rows.at(0).mailId; }
    void Remember(const auto&) {}

    // What is wrong with the operation, or nothing.
    template <class Result>
    std::string Check(TaskOf<Result> operation) {
        Result result = town.Run(std::move(operation));
        // A checkpoint is judged by its outcome: what is not Proceed, or comes without data,
        // counts as refused.
        if constexpr (std::is_same_v<Result, CheckpointResult>) {
            if (result.outcome != CheckpointOutcome::Proceed || !result.data) return "refused: " + result.message;
        } else if (!result) {
            return EnumName(result.errorCode) + " " + result.errorMessage;
        }
        using Data = std::remove_reference_t<decltype(*result.data)>;
        if constexpr (!std::is_same_v<Data, NoData>) {
            if (!result.data) return "no data";
            // Comes before the comparison, so a model that was read wrongly still leaves its ids
            // to the next rows.
            Remember(*result.data);
            // A chat topic is read out of a list, hence its model is held against the first entry
            // alone.
            return Difference(SaidAgain(std::is_same_v<Data, AnsweredChatTopicModel>), WriteJson(*result.data));
        }
        return "";
    }

    // What the next star takes: trainings of the player's own …
    std::string TrainOften() {
        // Choose, let eleven minutes pass on the server's clock, mark as watched, six times over;
        // the first failure ends it.
        for (int round = 0; round < 6; ++round) {
            auto training = town.Run(hub.friends.TrainingSelect(1, 1));
            town.server.MoveClock(std::chrono::minutes(11));
            if (!training || !town.Run(hub.friends.MarkVideoWatched(training.data->trainingId))) return "not trained";
        }
        return "";
    }
    // … and what a downline in each area brings home within a month, which may end meanwhile.
    std::string DispatchOften() {
        // 10800 seconds are the three hours that the clock is moved by, so a claim comes just when
        // the dispatch is due. Two members in turn make six hours a round, 36 at most; the
        // progress is asked after each round and ends the loop once promotion is possible.
        for (int round = 0; round < 6; ++round) {
            for (const char* member : {"zsf", "ltc"}) {
                auto sent = town.Run(hub.dispatch.StartDispatch(Relation(member), 10800, {}));
                town.server.MoveClock(std::chrono::hours(3));
                if (!sent || !town.Run(hub.dispatch.ClaimDispatch(Relation(member), sent.data->dispatchId)))
                    return "not home";
            }
            const auto progress = town.Run(hub.friends.GetStarPromotionProgress());
            if (progress && progress.data->canPromote) return "";
        }
        return "not enough";
    }

    Json SaidAgain(bool onlyFirst) {
        std::string request;
        {
            // Copied under the lock, which is then released at once: the repeated request below
            // may be logged as well, and the callback takes the same mutex.
            std::lock_guard lock(mutex);
            request = lastRequest;
        }
        // Parts "GET /game/mail/list" at position 3 into method and path.
        size_t blank = request.find(' ');
        // Has the server give its former answer for this path instead of acting again, as a second
        // claim could be answered differently.
        town.server.Repeat(request.substr(blank + 1));
        localserver::Visitor visitor(town.server);
        visitor.token = town.bridge->session.AccessToken();
        visitor.Ask(request.substr(0, blank), request.substr(blank + 1));
        std::string error;
        Json answer = ParseJson(visitor.text, error).value_or(Json());
        return onlyFirst ? answer["data"][0] : answer["data"];
    }
};

struct Row {
    std::string_view name;
    // A plain pointer is enough because the rows' functions capture nothing and get the visit as
    // an argument.
    std::string (*call)(Visit&);
    // Server time that passes before the call, not after it.
    int minutesBefore = 0;
    // Copies the row with its wait: a dispatch of 10800 seconds takes 180 minutes, and After(181)
    // claims it a minute later.
    Row After(int minutes) const { return {name, call, minutes}; }
};
#define CALL(operation) Row(#operation, [](auto& visit) { return visit.Check(visit.hub.operation); })

// Rows feed one another from top to bottom. GetFriendDownlines fills the relations before "wdt" is
// used, the second GetTaskList picks up finishedTask after AdvanceTask, and EnterScene gives the
// matchId that SettleMinigame takes. Logout stands last, since the other rows need the session.
const Row Rows[] = {
    CALL(user.GetProfile()),
    CALL(user.GetIdentityConfig(1)),
    CALL(user.SetNickname("阿满")),
    CALL(user.SetIdentity("2002")),
    CALL(user.UpdateTutorial(1, Json::Of({{"a", 1}}))),
    CALL(user.ReportGuide(" dCompensate ")),
    CALL(user.SetPlayerLanguage("zh")),
    CALL(user.SaveArchive("a b")),
    CALL(user.RestoreArchive()),
    CALL(user.NotifyVipLogin()),
    CALL(user.NotifyGodLogin()),
    CALL(user.GetVipLevels()),
    CALL(user.CalculateVip(1500)),
    CALL(user.ReportStoryNode("ch1/intro")),
    CALL(user.SendSystemNotice("集市", "今晚开张")),
    CALL(user.BroadcastEvent("levelUp", Json::List{1, 2})),

    CALL(task.GetTaskList()),
    CALL(gm.AdvanceTask(" main_0005 ")),
    CALL(task.GetTaskList()),
    CALL(task.ClaimTask(visit.finishedTask, "claim_1", 0)),
    CALL(storyProgress.GetProgress("")),
    CALL(storyProgress.ReportCheckpoint({.chainId = "c",
                                         .configVersion = 1,
                                         .stepId = "s",
                                         .lineIndex = 0,
                                         .eventType = "DialogueLine",
                                         .clientEventId = "e1"})),
    CALL(storyProgress.GetProgress("c")),
    CALL(storyProgress.ReportNodeComplete(
        {.chainId = "初遇陆肖", .nodePath = "n", .configVersion = 1, .clientEventId = "e2"})),

    CALL(friends.GetPlacementTree()),
    CALL(friends.GetFriendDownlines()),
    CALL(friends.GetFriendCatalog()),
    CALL(friends.GetRelation("1")),
    CALL(friends.GetGiftPreview(visit.relations["wdt"], "02101")),
    CALL(friends.SendGift(visit.relations["wdt"], "02101", 2)),
    CALL(friends.GetChatTopic(visit.relations["wdt"])),
    CALL(friends.Chat(visit.relations["wdt"], visit.topic.topicId, 1)),
    CALL(friends.GetChatTopics()),
    CALL(friends.GetDailyChatStatus()),
    CALL(friends.Convert(visit.Relation("jmy"))),
    CALL(friends.SetFriendZone(visit.relations["jmy"], 2)),
    CALL(friends.ManualDCollision()),
    CALL(friends.UnlockByFragment("01201", 8)),

    CALL(friends.TrainFriend(visit.relations["zsf"], "02201", 1, 1)),
    CALL(friends.GetTrainingActive()),
    CALL(friends.FriendTrainingMarkVideoWatched(visit.trainingId, 0, 9)).After(11),
    CALL(friends.GetTrainingTopics()),
    CALL(friends.GetTrainingTopicVideos(1)),
    CALL(friends.TrainingSelect(1, 2)),
    CALL(friends.GetCurrentTraining()),
    CALL(friends.MarkVideoWatched(visit.trainingId)).After(11),
    CALL(friends.GetTrainingProgress()),
    CALL(friends.GetTrainingVideos()),
    CALL(friends.GetStarQuiz()),
    CALL(friends.GetStarPromotionProgress()),
    {"(trainings)", [](Visit& visit) { return visit.TrainOften(); }},
    CALL(friends.SubmitStarQuiz(4, {{1, 0}, {2, 1}, {3, 0}, {4, 1}, {5, 0}})),
    {"(dispatches)", [](Visit& visit) { return visit.DispatchOften(); }},
    CALL(friends.PromoteStar()),

    CALL(dispatch.StartDispatch(visit.Relation("zsf"), 10800, 1)),
    CALL(dispatch.GetActiveDispatches()),
    CALL(dispatch.ClaimDispatch(visit.Relation("zsf"), visit.dispatchId)).After(181),
    CALL(dispatch.PromoteStar(visit.Relation("zsf"))),

    CALL(inventory.GetInventory()),
    CALL(inventory.UseConsumable(9001, 1, "use_1")),
    CALL(inventory.UseConsumable("09001", 1, "use_2")),
    CALL(energy.Status()),
    CALL(energy.Settle("sync_1")),
    CALL(energy.CompleteVideo("play_1", true, {})),
    CALL(shop.GetShopItems()),
    CALL(shop.Purchase("02101", 3)),
    CALL(equip.GetEquipmentLevel(visit.playerId)),
    CALL(equip.UpgradeEquipment(4, 1)),
    CALL(fashion.UseUnlockItem()),
    CALL(fashion.ChangeFashion(3)),
    CALL(fashion.GetFashionCurrent()),
    CALL(achievement.GetAchievementList()),
    CALL(achievement.ClaimAchievement(1)),

    CALL(scene.GetSceneList()),
    CALL(scene.GetSceneFriends(1)),
    CALL(scene.GetSceneAccess(1)),
    CALL(scene.GetSceneProgress(1)),
    CALL(scene.UnlockScene(1)),
    CALL(scene.EnterScene(1, "enter_1")),
    CALL(scene.SettleMinigame(visit.matchId, "win")),
    CALL(stage.GetStageProgress()),
    CALL(stage.GetNextPersonPrice()),
    CALL(stage.AdvanceStage()),

    CALL(signin.GetSigninStatus()),
    CALL(signin.Signin()),
    CALL(mail.GetMailList(1, 20)),
    CALL(mail.ReadMails({visit.mailId})),
    CALL(mail.ClaimMails({visit.mailId})),
    CALL(mail.DeleteMails({visit.mailId})),
    CALL(notice.GetNoticeList({}, 1, 5)),
    CALL(notice.GetNoticeDetail(1)),
    CALL(rank.GetRankList("")),
    CALL(rank.GetRankDetail(visit.playerId, "")),
    CALL(rank.Worship(1, {})),

    CALL(gm.ClearStage(1, 7)),
    CALL(gm.SetManagementLevel(9)),
    CALL(gm.UnlockStage(3)),
    CALL(gm.SendTestMail("fashion_gift", 2)),
    CALL(gm.SetLifeWeakness({}, 60, false, false)),
    CALL(user.Logout()),
};

// "/game/friend/{0}/chat" is asked for by "/game/friend/7/chat", "/game/vip/calculate" also by what lies below.
bool IsRequest(std::string_view path, std::string_view endpoint) {
    while (!endpoint.empty() && !path.empty()) {
        if (endpoint[0] == '{') {
            // Three characters are "{0}", so a placeholder has to have a single digit. The path
            // loses its part up to the next slash, or its whole rest when find gives npos, hence
            // the min.
            endpoint.remove_prefix(3);
            path.remove_prefix(std::min(path.find('/'), path.size()));
        } else if (endpoint[0] != path[0]) {
            return false;
        } else {
            endpoint.remove_prefix(1);
            path.remove_prefix(1);
        }
    }
    // The endpoint must be used up, and the path may go on only at a slash: "/game/mail/listing"
    // does not count for "/game/mail/list".
    return endpoint.empty() && (path.empty() || path[0] == '/');
}

TEST(GameServerApi, EveryOperationIsUnderstoodByTheServerAndReadsItsWholeAnswer) {
    Visit visit;
    for (const Row& row : Rows) {
        visit.town.server.MoveClock(std::chrono::minutes(row.minutesBefore));
        // Goes on after a failure, so one broken row can bring down those that need its ids; the
        // first one named is the place to look.
        EXPECT_EQ(row.call(visit), "") << row.name;
    }
    // Nobody can add an operation without calling it here.
    GameServerEndpoints endpoints;
    for (const Field& field : GameServerEndpoints::StaticType().fields) {
        // The cast holds as long as the endpoint table's fields are std::string.
        const auto& endpoint = *static_cast<const std::string*>(field.In(&endpoints));
        bool isCalled =
            std::ranges::any_of(visit.requested, [&](const auto& path) { return IsRequest(path, endpoint); });
        // noticePage is excused by name; another endpoint without a call fails with its path.
        EXPECT_TRUE(isCalled || field.name == "noticePage") << endpoint << " is never called";
    }
}

}  // namespace
}  // namespace ReZazerove
