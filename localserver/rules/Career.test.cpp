/*
 * Plays stretches of a career against a LocalServer in the same process: a test enters as a
 * prepared player, sends requests, moves the server's clock and checks the answers. The fixture
 * shortens this, with Get and Post for the data of an answer, Refusal for its message code, and
 * lookups that find a friend, an item or a letter by its code. Where a state is to be set or read
 * directly, server.Edit reaches into the stored player. Enter has to come first, because it starts
 * the server, creates the visitor that the requests go through and stores the phone that Wait uses
 * to log in again.
 */
#include <gmock/gmock.h>

#include <set>

#include "localserver/rules/Rules.h"
#include "localservertesting/Visitor.h"

// What a career meets on its way: every step that a guide or story waits for can be taken, and what is shown counts.
namespace localserver {
namespace {

using namespace std::chrono_literals;

struct Career : testing::Test {
    LocalServer server{{}};
    // Empty until Enter, so a request before it would use an optional without a value.
    std::optional<Visitor> game;
    std::string phone;

    void Enter(const std::string& number) {
        // Some tests enter more than once, so this also runs on a server that has been started
        // already. The emplace then replaces the former visitor, while the world and its other
        // players stay.
        server.Start();
        game.emplace(server).Enter(phone = number);
    }
    void Wait(std::chrono::seconds time) {
        // The clock moves first, so that the new token is fetched at the later time and not made
        // old by the jump.
        server.MoveClock(time);
        game->Enter(phone);  // a token does not last for ever
    }
    json::value Get(const std::string& path) { return game->Data("GET", path); }
    json::value Post(const std::string& path, const json::object& body = {}) {
        return game->Data("POST", path, json::serialize(body));
    }
    std::string Refusal(const std::string& path, const json::object& body = {}) {
        // Reads the code from the whole answer instead of its data, as a refusal is told by its
        // code.
        return MessageCode(game->Post(path, json::serialize(body)));
    }
    json::value Profile(std::string_view name) { return Get("/game/user/profile").at(name); }

    static json::value Where(const json::value& list, std::string_view name, std::string_view text) {
        // The first match wins, and null stands for no match. A caller that goes on with at() then
        // gets an exception, so a missing entry ends the test instead of passing unseen.
        for (const json::value& one : list.as_array())
            if (one.at(name).as_string() == text) return one;
        return nullptr;
    }
    // An item that the inventory does not list counts as 0, so counts can be compared before and
    // after without a special case.
    std::int64_t Owned(std::string_view code) {
        const json::value found = Where(Get("/item/get_inventory"), "itemCode", code);
        return found.is_null() ? 0 : found.at("quantity").as_int64();
    }
    json::value Person(std::string_view code) {
        // The roster is split by side and a member may stand in any of the three lists, so they
        // are searched in turn. It is fetched anew at each call and therefore shows the present
        // status.
        const json::value roster = Get("/game/friend/friend_downlines");
        for (const char* side : {"leftSide", "rightSide", "noSide"})
            if (json::value found = Where(roster.at(side), "friendCode", code); !found.is_null()) return found;
        return nullptr;
    }
    // The id is looked up by the friend's code, since tests know friends by code and the paths
    // want the number. Serialized, the number gives plain digits for the path.
    std::string PathOf(std::string_view code) {
        return "/game/friend/" + json::serialize(Person(code).at("relationId"));
    }
    void ClaimMail(std::string_view type) {
        // Looks at the first twenty letters only. If none has this type, reading mailId from null
        // throws and the test fails here.
        const json::value mails = Get("/game/mail/list?page_num=1&page_size=20").at("rows");
        Post("/game/mail/claim", {{"mailIds", json::array{Where(mails, "typeIdentifier", type).at("mailId")}}});
    }
    // Starts the trip and leaves him out there. Dispatch below also waits for the end and claims.
    json::value Send(std::string_view member, std::chrono::seconds time) {
        return Post(PathOf(member) + "/dispatch", {{"dispatchDuration", time.count()}});
    }
    json::value Dispatch(std::string_view member, std::chrono::seconds time) {
        // The id must be kept before the clock moves, because the claim names the trip by it.
        const std::string id(Send(member, time).at("dispatchId").as_string());
        Wait(time);
        return Post(PathOf(member) + "/dispatch/" + id + "/claim");
    }
    json::object Lesson(std::string_view member, std::string_view book = "02201") {
        // The lesson is film 1 of topic 1 throughout; callers vary just the member and the book
        // that is spent.
        return {{"relationId", Person(member).at("relationId")}, {"itemCode", book}, {"topicId", 1}, {"videoId", 1}};
    }
    json::value Train(std::string_view member, std::string_view book = "02201") {
        return Post("/game/friend/train", Lesson(member, book));
    }
};

TEST_F(Career, AMemberBringsDOnceHeIsTrainedAndByTheTimeThatHeWasOut) {
    Enter(Rich);
    Post(PathOf("jmy") + "/convert");
    // Three hours bring nothing yet, as he has had no lesson. The same three hours bring 2 after
    // it, so the lesson makes the difference and not the time.
    EXPECT_EQ(Dispatch("jmy", 3h).at("dCount"), 0);
    const json::value training = Train("jmy");
    // Rich's lesson with zsf lasts seven minutes, as EquipmentDoesWhatItSays checks, so ten should
    // see this one through before its film is marked as watched.
    Wait(10min);
    Post("/game/friend/training/mark-video-watched", {{"trainingId", training.at("trainingId")}});
    const json::value full = Dispatch("jmy", 3h);
    EXPECT_EQ(full.at("dCount"), 2);
    EXPECT_EQ(Where(full.at("resolvedItems"), "itemCode", "03303").at("quantity"), 2)
        << "the game shows this list only";
    // Half the time brings half: 2 for three hours, 1 for ninety minutes. The sixty seconds below
    // bring 0, and then the item must be missing from the list, not stand there with quantity 0.
    EXPECT_EQ(Dispatch("jmy", 90min).at("dCount"), 1);
    const json::value errand = Dispatch("jmy", 60s);
    EXPECT_EQ(errand.at("dCount"), 0);
    EXPECT_EQ(errand.at("resolvedItems"), json::array());
}

TEST_F(Career, EveryFriendCountsForTheAwardAlsoTheFirst) {
    Enter(Beginner);
    const json::value awards = Where(Get("/game/achievement/list").at("series"), "subSeries", "friend");
    std::size_t friends = 0;
    // Edit changes nothing here; it is the way to read the number of relations from the stored
    // player.
    server.Edit(phone, [&](World&, Player& player) { friends = player.relations.size(); });
    // The progress is compared with the plain number of friends, so the test stops if the prepared
    // player has more than eight.
    ASSERT_LE(friends, 8u);
    EXPECT_EQ(Where(awards.at("achievements"), "code", "friend_made_3").at("currentProgress"), friends);
}

TEST_F(Career, WhatSomebodyShowsIsWhatItTakesAndTheRightLessonIsRecommended) {
    Enter(Returning);  // 高远 and 林小满 could not be fonder of him
    // Sets the player's three sides low and the feelings of zsf to the given value, leaving his
    // other friends as they are.
    const auto setHeart = [&](int metric) {
        server.Edit(phone, [=](World&, Player& player) {
            player.iq = player.eq = 1, player.aq = 2;
            for (Relation& relation : player.relations)
                if (relation.friendCode == "zsf") relation.metric = metric;
        });
    };
    setHeart(30);
    EXPECT_EQ(Get("/game/training/progress").at("nextTopicId"), 3) << "the task is about him already";
    // Goes through game->Post and takes the data by hand, as the attempt is meant to fail. The
    // gate asks for 100 and he stands at 30, so the gap shown must be 70.
    const json::value cold = game->Post(PathOf("zsf") + "/convert").at("data");
    EXPECT_EQ(Where(cold.at("gaps"), "key", "gate").at("gap").to_number<double>(), 70) << "he reads what it takes";
    setHeart(100);
    // Status 0 is the step to customer and status 1 the step into the team; the second asks for
    // more, 12 instead of 8.
    for (const int status : {0, 1}) {
        const std::string zsf = PathOf("zsf");
        // The round before has left aq at 12, with which the attempt below would succeed.
        server.Edit(phone, [](World&, Player& player) { player.iq = player.eq = 1, player.aq = 2; });
        EXPECT_EQ(Get("/game/training/progress").at("nextTopicId"), 3) << "his weakest sides would not help";
        const json::value lost = game->Post(zsf + "/convert").at("data");
        EXPECT_EQ(lost.at("monsterValue").to_number<double>(), status == 0 ? 8 : 12);
        // What the lost attempt names as the obstacle has to be the same number that the roster
        // shows for him.
        EXPECT_EQ(lost.at("monsterValue"), Person("zsf").at("aq"));

        // With 12 he meets both thresholds. Then aq no longer holds him back, and the advice turns
        // from topic 3 to topic 1.
        server.Edit(phone, [](World&, Player& player) { player.aq = 12; });
        EXPECT_EQ(Get("/game/training/progress").at("nextTopicId"), 1);
        EXPECT_EQ(Post(zsf + "/convert").at("toStatus"), status + 1);
        // The feelings are filled again for the second round, so that aq alone decides it too.
        server.Edit(phone, [](World&, Player& player) {
            for (Relation& relation : player.relations)
                if (relation.friendCode == "zsf") relation.metric = 100;
        });
    }
}

// The first handbooks that a task brought came for the invitation that had called for them.
TEST_F(Career, WhoeverIsTooWeakToInviteTheFirstMemberHasWhatTheLessonsCost) {
    Enter(Returning);  // nobody has less will than an expert
    Count taskId = 0;
    server.Edit(phone, [&](World& world, Player& player) {
        // Without any 02201 in the bag, the books for both lessons have to come from claiming task
        // 9.
        player.bag.erase("02201");
        player.tasks.clear();
        OpenMainTask(world, player, 9);
        // The task is marked as done by hand, because the test is about its reward and not about
        // the way there.
        player.tasks.back().status = Task::Done;
        taskId = player.tasks.back().id;
        // A customer whose feelings are full: what still keeps him from joining is the player's
        // weakness.
        for (Relation& relation : player.relations)
            if (relation.friendCode == "zsf") relation.status = Relation::Customer, relation.metric = 100;
    });
    Post("/game/task/claim", {{"taskId", taskId}});
    const std::string zsf = PathOf("zsf");
    for (int lesson = 0; lesson < 2; ++lesson) {
        // Tried before each of the two lessons, so the test also fails if one lesson were already
        // enough.
        EXPECT_FALSE(game->Post(zsf + "/convert").at("data").at("converted").as_bool());
        const json::value training = Post("/game/training/select", {{"topicId", 3}, {"videoId", 7}});
        Wait(10min);
        Post("/game/training/mark-video-watched", {{"trainingId", training.at("trainingId")}});
    }
    EXPECT_EQ(Post(zsf + "/convert").at("toStatus"), Relation::Downline);
}

TEST_F(Career, ALessonThatABattleHasCalledForCountsForTheTaskAfterIt) {
    Enter(Returning);
    server.Edit(phone, [](World& world, Player& player) {
        player.tasks.clear();
        // The count is written before the task is opened. A lesson finished earlier must be found
        // at that moment, since no further event will come to complete the task.
        player.counts["evt.training.finished"] = 1;
        OpenMainTask(world, player, 11);
        EXPECT_EQ(player.tasks.back().status, Task::Done);
    });
}

// Whoever has met somebody there stands before the game, and plays.
TEST_F(Career, ARoundWonWhereAVenueHasJustOpenedCountsForTheTaskAfterIt) {
    Enter(Returning);
    server.Edit(phone, [](World& world, Player& player) {
        // A win at the cafe comes first and must not count for any venue below. The same holds for
        // the wins of earlier rounds, so each task has to look at its own scene.
        Happened(world, player, {.event = "evt.minigame.won", .scene = "cafe"});
        // The first pair is spelled out because the type of the list is taken from it; the others
        // are converted to that type.
        for (const auto& [task, venue] : {std::pair(8, "mall"), {14, "diner"}, {19, "library"}, {21, "station"}}) {
            EXPECT_EQ(OpenMainTask(world, player, task)->status, Task::Open) << venue;
            Happened(world, player, {.event = "evt.minigame.won", .scene = venue});
            // The task is opened a second time after the win, and now it has to be done from the
            // start.
            EXPECT_EQ(OpenMainTask(world, player, task)->status, Task::Done) << venue;
        }
    });
}

TEST_F(Career, NoTwoFriendsAskTheSameOnOneDay) {
    Enter(Rich);
    server.Edit(phone, [](World&, Player& player) {
        for (size_t place = 0; place < player.relations.size(); ++place) {
            // Every fifth friend is put into the team and the others are strangers, so no more
            // than five of the team are asked for among up to 25 friends.
            player.relations[place].status = place % 5 == 0 ? 2 : 0;  // there are five questions for the team
            // Whoever has a chatDay of today would keep his question. Cleared, he gets a new one
            // that fits the status just set.
            player.relations[place].chatDay.clear();
        }
    });
    const json::value topics = Get("/game/friend/chat/topic");
    std::set<std::int64_t> questions;
    for (const json::value& one : topics.as_array()) questions.insert(one.at("topic").at("topicId").as_int64());
    // More than five different questions show that the player has friends enough for the next
    // check to mean something.
    EXPECT_GT(questions.size(), 5u);
    EXPECT_EQ(questions.size(), topics.as_array().size());
}

TEST_F(Career, AWeakPlayerLosesTheIdleFirstAndKeepsWhatTheOthersHaveBrought) {
    Enter(Rich);
    Post(PathOf("jmy") + "/convert");
    // Counted before the lesson and the trip begin. The same number of 02202 at the end means that
    // the broken lesson has cost no book.
    const auto books = Owned("02202"), plans = Owned("02302");
    Train("zsf", "02202");
    Send("ltc", 3h);
    // Rich's life lasts 24 and a half hours at most, so after 50 hours he has been weak for at
    // least 25 and a half. That costs him jmy, who was idle, while ltc is still listed as out.
    Wait(50h);
    EXPECT_EQ(Person("jmy").at("status"), 1);
    EXPECT_EQ(Get("/game/friend/dispatch/active").as_array().size(), 1u);
    Wait(48h);
    EXPECT_EQ(Person("ltc").at("status"), 1);
    EXPECT_EQ(Get("/game/friend/dispatch/active"), json::array());
    EXPECT_EQ(Get("/game/friend/training/active"), json::array());
    EXPECT_EQ(Owned("02202"), books);
    EXPECT_GT(Owned("02302"), plans) << "he had long been back with them";
}

TEST_F(Career, NobodyIsSentOutOfALesson) {
    Enter(Rich);
    Train("ltc");
    // The lesson is still running, since the clock has not moved after Train.
    EXPECT_EQ(Refusal(PathOf("ltc") + "/dispatch", {{"dispatchDuration", 60}}), "TrainingMessages.ALREADY_TRAINING");
}

TEST_F(Career, WeaknessStaysWithinWhatTheGameCanRead) {
    Enter(Rich);
    Post("/game/gm/life/weakness",
         {{"weaknessElapsedSeconds", INT32_MAX}, {"resetLoseDownlineMark", false}, {"revive", false}});
    Wait(1h);
    EXPECT_EQ(Profile("weakElapsedSeconds"), INT32_MAX);
}

TEST_F(Career, NobodyGetsWhatHeMerelyAsksFor) {
    Enter(Rich);
    const json::value training = Train("zsf");
    Wait(10min);
    const json::value watched = Post("/game/friend/training/mark-video-watched",
                                     {{"trainingId", training.at("trainingId")}, {"videoId", 99999}});
    EXPECT_EQ(watched.at("videoId"), 1) << "there is no such film";

    const json::value mail = Get("/game/mail/list?page_num=1&page_size=20").at("rows").at(0);
    const auto lattes = Owned("02101");
    // A player in the tutorial does not age, as the next test shows. Reporting the tutorial as
    // unfinished must not bring that back for somebody who has left it behind.
    Post("/game/user/tutorial", {{"tutorialCompleted", 0}});
    Wait(31 * 24h);
    EXPECT_EQ(Profile("isDead"), 1) << "nobody lives for ever";
    Post("/game/mail/claim", {{"mailIds", json::array{mail.at("mailId")}}});
    EXPECT_EQ(Owned("02101"), lattes) << "the letter has lapsed";
}

TEST_F(Career, TheTicketBuysTheFirstCapsuleAndThenLifeRuns) {
    Enter(Returning);
    Post("/game/gm/task/advance", {{"command", "main_0016"}});
    // Two days pass without harm, because life starts to run with the first capsule.
    Wait(48h);
    EXPECT_EQ(Profile("isDead"), 0);
    ClaimMail("capsule_ticket");
    Post("/shop/purchase", {{"itemCode", "01101"}, {"quantity", 1}});
    Post("/shop/purchase", {{"itemCode", "capsule_coin"}, {"quantity", 2}});
    // An ASSERT, for the remainders below build on it: 4 less one for the first use and one for
    // the revival leaves 2.
    ASSERT_EQ(Owned("01101"), 4);
    EXPECT_EQ(Owned("03304"), 0);

    const json::object three = {{"itemCode", "01101"}, {"useCount", 3}};
    // Three are asked for and one is taken. The other two must stay in the bag, which the
    // remaining quantity at the end confirms.
    EXPECT_EQ(Post("/item/use_consumable_item", three).at("usedCount"), 1) << "one fills it";
    EXPECT_EQ(Profile("tutorialCompleted"), 1);
    EXPECT_EQ(Get("/game/task/list").at("mainTasks").at(0).at("status"), 1);
    Wait(59min);
    // After 59 minutes the life is still counted as full, and a refusal must not use up a capsule.
    EXPECT_EQ(Refusal("/item/use_consumable_item", three), "AssetMessages.LIFE_FULL") << "it would be wasted";
    Wait(25h);
    EXPECT_EQ(Profile("isDead"), 1);
    // The same request that was refused while he was full now revives him, again with a single
    // capsule.
    EXPECT_EQ(Post("/item/use_consumable_item", three).at("remainQuantity"), 2);
    EXPECT_EQ(Profile("isDead"), 0);
}

TEST_F(Career, AVenueIsOpenToWhoeverHasHisTaskThere) {
    Enter(Returning);
    constexpr const char *Diner = "/game/scene/4/unlock", *Library = "/game/scene/5/unlock";
    Post("/game/gm/task/advance", {{"command", "main_0014"}});
    // The place stored with the task is set to 5, the library, while task 14 belongs to the diner.
    // The diner must open all the same, so the stored number may not decide. Closing all venues
    // makes sure that neither was open before.
    server.Edit(Returning, [](World&, Player& player) {  // as after an edit of the main line
        for (Task& task : player.tasks)
            if (task.place > 0) task.place = 5;
        for (auto& [id, venue] : player.venues) venue.unlocked = false;
    });
    EXPECT_EQ(Refusal(Library, {}), "SceneMessages.SCENE_LOCKED");
    EXPECT_EQ(Post(Diner, {}).at("sceneCode"), "diner");
}

// He can't take another so soon.
TEST_F(Career, ACapsuleThatWasTakenBeforeItsTaskCounts) {
    Enter(Returning);
    // Two capsules, so that the second attempt fails for his full life and not for an empty bag.
    server.Edit(Returning, [](World&, Player& player) { player.bag["01101"] = 2; });
    Post("/item/use_consumable_item", {{"itemCode", "01101"}, {"useCount", 1}});
    Post("/game/gm/task/advance", {{"command", "main_0016"}});
    EXPECT_EQ(Refusal("/item/use_consumable_item", {{"itemCode", "01101"}, {"useCount", 1}}),
              "AssetMessages.LIFE_FULL");
    EXPECT_EQ(Get("/game/task/list").at("mainTasks").at(0).at("status"), 1);
}

TEST_F(Career, TheDByMailMakesPairsARankAndOutfits) {
    Enter(Returning);
    // Refused now and accepted after the pairs, which shows that the new level has opened the
    // outfit.
    EXPECT_EQ(Refusal("/game/fashion/change", {{"fashionId", 2}}), "FashionMessages.FASHION_LOCKED");
    Post("/game/story/node/complete",
         {{"chainId", "雷天成成为客户选择分区后"}, {"nodePath", "n"}, {"configVersion", 1}, {"clientEventId", "a"}});
    ClaimMail("rank_d_compensate");
    const json::value roster = Get("/game/friend/friend_downlines");
    EXPECT_EQ(roster.at("leftDistrictDCount"), 5);
    EXPECT_EQ(roster.at("rightDistrictDCount"), 5);
    // The D from the letter stand on the two sides of the roster, five each, and not as an item in
    // the bag.
    EXPECT_EQ(Owned("03303"), 0);
    // A pair takes one from each side, so five and five make 5 pairs. The second call finds
    // nothing left and answers 0 instead of refusing.
    EXPECT_EQ(Post("/game/friend/d-collision").at("pairs"), 5);
    EXPECT_EQ(Post("/game/friend/d-collision").at("pairs"), 0);

    EXPECT_EQ(Profile("worldLevel"), 1);
    Post("/game/fashion/change", {{"fashionId", 2}});
    ClaimMail("fashion_gift");
    EXPECT_EQ(Post("/game/fashion/use_unlock_item").at("remainQuantity"), 1);
}

// The game names a star as the rank with its number.
TEST_F(Career, APromotionLiftsARankToThatOfTheNewStarAndNeverLowersIt) {
    Enter(Returning);
    const struct {
        int worldLevel;
        const char *rank, *promoted;
    } cases[] = {{0, "T0", "T0"}, {1, "TS1", "TS2"}, {5, "TS5", "TS5"}};
    // Each case goes from star 1 to star 2. T0 is no star rank and stays, TS1 is below the new
    // star and becomes TS2, TS5 is above it and stays.
    for (const auto& [worldLevel, rank, promoted] : cases) {
        server.Edit(phone, [&](World&, Player& player) {
            player.worldLevel = worldLevel, player.rank = rank;
            // What this promotion asks for is filled in again for each case, as the promotion
            // before has changed the star.
            player.starLevel = 1, player.starTrainings = 2, player.quizPassed = true;
        });
        EXPECT_EQ(Post("/game/star/promote").at("toStar"), 2);
        EXPECT_EQ(Profile("rank"), promoted);
    }
    EXPECT_EQ(Profile("worldLevel"), 5);
}

TEST_F(Career, TheLastRewardOfTheMainLineBringsOneLetterMore) {
    const auto letters = [&] {
        // Counts among the first twenty letters, and for whoever has entered last.
        const json::value mails = Get("/game/mail/list?page_num=1&page_size=20").at("rows");
        return std::ranges::count_if(
            mails.as_array(), [](const json::value& mail) { return mail.at("typeIdentifier") == "main_line_done"; });
    };
    const struct {
        const char *phone, *last;
        bool hasHadJourney;  // when its task stood in the middle of the line
    } cases[] = {{Returning, "main_0017", false}, {Rich, "main_0024", true}};
    // The phone of the case hides the fixture's member of that name; Enter gives both the same
    // value, so Wait logs in the right player.
    for (const auto& [phone, lastTask, hasHadJourney] : cases) {
        Enter(phone);
        Post("/game/gm/task/advance", {{"command", lastTask}});
        server.Edit(phone, [&](World& world, Player& player) {
            if (hasHadJourney) player.counts["claimed/main_0017"] = 1;
            // Both events are sent in both cases, so that the last task is done whichever of the
            // two it waits for.
            Happened(world, player, {.event = "evt.dispatch.claimed", .friendCode = "zsf"});
            Happened(world, player, {.event = "evt.downline.made", .friendCode = "wdt"});
        });
        const json::value last = Get("/game/task/list").at("mainTasks").at(0);
        EXPECT_EQ(last.at("status"), Task::Done);
        EXPECT_EQ(letters(), 0) << "he has not taken what it thanks him for";
        // No next task means that this was really the end of the line; otherwise the letter would
        // be expected too early.
        EXPECT_TRUE(Post("/game/task/claim", {{"taskId", last.at("taskId")}}).at("nextTask").is_null());
        EXPECT_EQ(letters(), 1);
        Wait(24h);
        // A day later the count is the same, so neither time nor a new login sends the letter
        // again.
        EXPECT_EQ(letters(), 1);
    }
}

TEST_F(Career, SkillsDoWhatTheySay) {
    Enter(Returning);  // listens well
    const json::value flowers = Where(Get("/item/get_inventory"), "itemCode", "02102");
    EXPECT_EQ(flowers.at("effectType"), "103");
    // The inventory must already show the value with his skill, and the gift below must apply the
    // same number. Without extras the flowers give 8, as the 16 for two in the next test tells.
    EXPECT_EQ(flowers.at("effectValue").at("affection"), 9);
    const json::object gift = {{"relationId", Person("ltc").at("relationId")}, {"itemCode", "02102"}, {"quantity", 1}};
    EXPECT_EQ(Post("/game/friend/gift/send", gift).at("appliedDelta"), 9);

    Enter("13800000002");  // leaves the office on time
    const json::value match = Post("/game/scene/1/enter?clientEventId=e").at("matchId");
    const json::value won = Post("/game/scene/minigame-cleared", {{"matchId", match}, {"result", "win"}});
    EXPECT_EQ(Where(won.at("rewards"), "itemCode", "coin").at("quantity"), 34) << "instead of 31";

    server.AddAccount("13900000000", Newcomer);
    Enter("13900000000");
    Post("/game/user/set_identity", {{"identityCode", "1001"}});  // starts afresh
    // The lesson costs a book, which is bought here so that the start does not depend on what a
    // new identity brings along.
    Post("/shop/purchase", {{"itemCode", "02201"}, {"quantity", 1}});
    EXPECT_EQ(Post("/game/training/select", {{"topicId", 1}, {"videoId", 1}}).at("durationSeconds"), 540);
}

TEST_F(Career, EquipmentDoesWhatItSays) {
    Enter(Rich);  // a founder, with level 3 in every slot
    EXPECT_EQ(Profile("guideIds").as_array().back(), "equipAndFashion") << "or the game would hide her level";
    EXPECT_EQ(Profile("energyMax"), 33);
    EXPECT_EQ(Profile("lifeMax"), 24 * 3600 + 30 * 60);
    EXPECT_EQ(Profile("iq").to_number<int>(), 3 * 14 + 3);
    EXPECT_EQ(Train("zsf").at("durationSeconds"), 7 * 60);
    // Three per cent off three hours: 10800 * 97 / 100 = 10476 seconds.
    EXPECT_EQ(Send("ltc", 3h).at("dispatchDuration"), 10800 * 97 / 100);
    // Read from the trip that has just begun, so the Send above has to come first.
    const json::value prospects = Get("/game/friend/dispatch/active").at(0).at("rewards");
    EXPECT_EQ(Where(prospects, "itemCode", "03302").at("max"), 124);
    EXPECT_GT(Where(prospects, "itemCode", "02201").at("chancePercent").as_int64(), 60);
    const json::value shop = Get("/shop/management/status");
    // The total is the sum of basic, expansion and owner's share, so this difference is the last
    // two together: 16.
    EXPECT_EQ(shop.at("totalCoinBonusPercent").as_double() - shop.at("basicBonusPercent").as_double(), 10 + 6);

    Post("/game/equipment/upgrade", {{"slot", 1}, {"type", 2}});
    const json::object gift = {{"relationId", Person("ltc").at("relationId")}, {"itemCode", "02102"}, {"quantity", 2}};
    // Two at 8 would be 16; after the upgrade each gives 9.
    EXPECT_EQ(Post("/game/friend/gift/send", gift).at("appliedDelta"), 18) << "instead of 16";
}

TEST_F(Career, EachBoardHasItsOwnOrder) {
    Enter(Returning);
    const auto mostWorshipped = [&] { return Get("/game/rank/list?rankCode=worship").at("rows").at(0); };
    const json::value first = mostWorshipped();
    EXPECT_GT(first.at("worshipCount").as_int64(), 0) << "the town has its favourites before anybody comes";
    const json::value count = Post("/game/rank/worship", {{"playerId", first.at("playerId")}}).at("worshipCount");
    // One vote adds exactly one, and whoever led before still leads with the new count.
    EXPECT_EQ(count, first.at("worshipCount").as_int64() + 1);
    EXPECT_EQ(mostWorshipped().at("worshipCount"), count);
    const json::value byWealth = Get("/game/rank/list").at("rows");
    EXPECT_NE(byWealth.at(0).at("playerId"), first.at("playerId"));
    // Starts above any title that may follow, then carries the title of the row before, so that
    // each row is held against its predecessor. Comparing as text works, since T0 sorts before TS1
    // and the stars differ in one digit.
    std::string title = "TS9";  // the wealth itself is not shown
    for (const json::value& row : byWealth.as_array()) {
        if (row.at("playerId").as_int64() > 1000) continue;  // a player, whose title goes by his D
        EXPECT_LE(row.at("realLevel").as_string(), title) << row;
        title = row.at("realLevel").as_string();
    }
}

}  // namespace
}  // namespace localserver
