/*
 * Checks that a saved player is led to something valid when the tables have changed under him.
 * Some tests leave the tables alone and edit the account into what would have been saved under
 * others; the rest edit a copy of the task table and run on that. Where a restart matters, one
 * server saves the state file and the next reads it, so the first has to be gone or stopped
 * before. The results are mostly read from the answers to ordinary requests.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <numeric>

#include "localserver/Accounts.h"
#include "localserver/State.h"
#include "localserver/TableChanges.h"
#include "localserver/World.h"
#include "localserver/rules/Rules.h"
#include "localservertesting/Visitor.h"

namespace localserver {
namespace {

// The tables as they stand, but for the tasks.
struct OtherTasks {
    // The edit gets the whole text of TaskTemplates.xml and changes it in place. Only one object
    // may live at a time, since the folder has a fixed name and copying onto files that exist
    // throws.
    explicit OtherTasks(const std::function<void(std::string&)>& edit) {
        std::filesystem::create_directories(folder);
        std::filesystem::copy("content/tables", folder / "tables", std::filesystem::copy_options::recursive);
        std::filesystem::copy("content/tables.xml", folder);
        std::ostringstream text;
        text << std::ifstream("content/tables/TaskTemplates.xml").rdbuf();
        std::string tasks = text.str();
        edit(tasks);
        std::ofstream(folder / "tables/TaskTemplates.xml") << tasks;
    }
    ~OtherTasks() { std::filesystem::remove_all(folder); }

    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "localserver-content";
};

// An account is changed into what an older server would have saved under other tables; then the server starts anew.
class TableChanges : public testing::Test {
protected:
    TableChanges() { std::filesystem::remove(file); }
    ~TableChanges() override { std::filesystem::remove(file); }

    // What the account then gets from this address.
    json::value After(const std::function<void(World&, Player&)>& edit, const std::string& target) {
        {
            LocalServer server({.state = file});
            server.Start();
            Visitor(server).Enter(Returning).Data("GET", "/game/friend/chat/topic");
            server.Edit(Returning, edit);
        }
        // Reads what the first server left when its scope ended. A second call of After in the
        // same test goes on from there, with the earlier edits still in the account.
        LocalServer server({.state = file});
        server.Start();
        return Visitor(server).Enter(Returning).Data("GET", target);
    }

    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "localserver-tables.json";
};

// Only tasks of the main line have a place above 0. One must be there, as the end is not checked
// for.
Task& MainTask(Player& player) {
    return *std::ranges::find_if(player.tasks, [](const Task& task) { return task.place > 0; });
}

// Each case goes on with the account that the one before left, so some set back more than their
// own point. In the tables as they stand main_0017 ends the line at place 24, and main_0020 has
// place 19: the codes do not follow the places to the end.
TEST_F(TableChanges, ThePlayerGoesOnAtTheNearestPlaceOfTheMainLine) {
    const struct {
        const char* what;
        std::function<void(World&, Player&)> edit;
        const char* code;
        int status;
    } cases[] = {
        {"numbered anew", [](World&, Player& player) { MainTask(player).templateId = 103; }, "main_0005", Task::Open},
        {"gone", [](World&, Player& player) { MainTask(player).code = "main_0005b"; }, "main_0005", Task::Open},
        {"known by its number only, as older servers saved it",
         [](World&, Player& player) { MainTask(player).code.clear(); }, "main_0005", Task::Open},
        {"gone, and nobody knows its place",
         [](World&, Player& player) {
             // Taken once, since MainTask would not find it after its place is 0. With neither row
             // nor place known, HasDone decides from the player's counts where the line goes on.
             Task& task = MainTask(player);
             task.code.clear(), task.place = 0, task.templateId = 999;
         },
         "main_0005", Task::Open},
        {"gone with all after it",
         [](World&, Player& player) { MainTask(player).code = "main_0099", MainTask(player).place = 99; }, "main_0017",
         Task::Claimed},
        {"more tasks after the last",
         [](World&, Player& player) {
             // Place 19 is claimed, so FollowTasks marks the rows below 20 as claimed, and the one
             // at 20, main_0021, is opened.
             Task& last = MainTask(player);
             last.code = "main_0020", last.place = 19, last.status = Task::Claimed;
         },
         "main_0021", Task::Open},
        {"finished, and nothing has changed",
         [](World&, Player& player) {
             Task& last = MainTask(player);
             last.code = "main_0017", last.place = 24, last.status = Task::Claimed;
         },
         "main_0017", Task::Claimed},
        {"no main task, as earlier servers left it",
         [](World&, Player& player) { std::erase_if(player.tasks, [](const Task& task) { return task.place > 0; }); },
         "main_0005", Task::Open},
        {"asks for less", [](World&, Player& player) { MainTask(player).progress = 7; }, "main_0005", Task::Done},
        {"another has come to its place, for what happens only once and has long since",
         [](World&, Player& player) {
             // The case before left the task done. From open and 0, only the count of the past
             // event can make it done again.
             MainTask(player).progress = 0, MainTask(player).status = Task::Open;
             player.counts["evt.customer.made/zsf"] = 1;
         },
         "main_0005", Task::Done},
    };
    for (const auto& [what, edit, code, status] : cases) {
        const auto inAnOlderFile = [&](World& world, Player& player) {
            // Without these counts FollowTasks has to work out from the place what was claimed:
            // with place 5, the four rows before it.
            std::erase_if(player.counts, [](const auto& count) { return count.first.starts_with("claimed/"); });
            edit(world, player);
        };
        const json::value tasks = After(inAnOlderFile, "/game/task/list");
        ASSERT_EQ(tasks.at("mainTasks").as_array().size(), 1u) << what;
        EXPECT_EQ(tasks.at("mainTasks").at(0).at("taskCode"), code) << what;
        EXPECT_EQ(tasks.at("mainTasks").at(0).at("status"), status) << what;
        EXPECT_EQ(tasks.at("dailyTasks").as_array().size(), 3u) << what;
    }
}

// Returning has claimed the first four tasks, and the fifth is open. Whoever walks the rest is paid once for each, and
// never set back to where the game introduces what he knows, or where his venues are still closed.
TEST_F(TableChanges, NoTaskIsLostOrPaysAgainWhenTheMainLineHasAnotherOrder) {
    constexpr int Last = 24, New = 99;
    const struct {
        const char* what;
        // In "a later one up past him" task 22 moves to place 1, and the open task 5 slides to
        // place 6. He walks 5 to 21, then 23 and 24, and task 22, which he has not done, comes at
        // the very end.
        int task, to;           // that place in the line
        int first = 5, at = 5;  // he goes on with this task, at this place
        int last = Last;
        const char* phone = Returning;
        int count = 1;  // of those that are moved, and that come last
    } cases[] = {
        {"the open one far back", 5, Last},
        {"the open one behind the next", 5, 6},
        {"the open one far up", 5, 1},
        {"a later one up past him", 22, 1, 5, 6, 22},
        {"a new one in place of the open one, and far up", 5, 1, 6, 6, New},
        {"the very first one far back", 1, Last, 1, 1, Last, Newcomer},
        {"the open one far back with the one before", 4, Last - 1, 5, 4, Last - 1, Returning, 2},
        {"the open one and the one before behind the next two", 4, 6, 5, 4, Last - 1, Returning, 2},
        {"two later ones up past him", 21, 1, 5, 7, 21, Returning, 2},
    };
    const auto codeOf = [](int task) { return (task < 10 ? "main_000" : "main_00") + std::to_string(task); };
    for (const auto& [what, moved, to, first, at, last, phone, count] : cases) {
        SCOPED_TRACE(what);
        std::filesystem::remove(file);
        {
            LocalServer({.state = file}).Start();
        }
        std::vector<int> line(Last);
        std::iota(line.begin(), line.end(), 1);
        // Taken out first, so that "to" is a place in the finished line: 5 to 6 gives 1, 2, 3, 4,
        // 6, 5, 7.
        line.erase(line.begin() + moved - 1, line.begin() + moved - 1 + count);
        for (int i = 0; i < count; ++i) line.insert(line.begin() + to - 1 + i, moved + i);
        const OtherTasks other([&](std::string& tasks) {
            for (int place = 1; place <= Last; ++place) {
                // Finds the code and then the next SortOrder, so that attribute must stand behind
                // TaskCode in its row, with a space after the value.
                const size_t begin = tasks.find("SortOrder=", tasks.find("TaskCode=\"" + codeOf(line[place - 1])));
                tasks.replace(begin, tasks.find(' ', begin) - begin, "SortOrder=\"" + std::to_string(place) + '"');
            }
            // Only after the numbering, which still searches for the old code. The search may
            // resume at the same spot, since the new code does not contain the old one.
            for (size_t name = 0; last == New && (name = tasks.find(codeOf(moved), name)) != tasks.npos;)
                tasks.replace(name, codeOf(moved).size(), codeOf(New));
        });
        LocalServer server({.state = file, .tables = other.folder / "tables"});
        server.Start();
        Visitor game(server);
        game.Enter(phone);

        std::vector<std::string> done, all;
        std::vector<int64_t> places;
        for (int task = first; task <= Last; ++task)
            if (task < last || task >= last + count) all.push_back(codeOf(task));
        for (int i = 0; i < count; ++i) all.push_back(codeOf(last + i));
        // One turn more than expected is allowed: a task paid twice then shows up in done, and a
        // line without end still stops.
        while (done.size() <= all.size()) {
            const json::value task = game.Data("GET", "/game/task/list").at("mainTasks").at(0);
            if (task.at("status") == Task::Claimed) break;
            done.emplace_back(task.at("taskCode").as_string());
            places.push_back(task.at("sortOrder").as_int64());
            server.Edit(phone, [](World& world, Player& player) {
                FollowTables(world, player);  // as when the server starts anew
                // Looked up after FollowTables, which may put another task in the list.
                MainTask(player).status = Task::Done;
            });
            game.Data("POST", "/game/task/claim", json::serialize(json::object{{"taskId", task.at("taskId")}}));
        }
        EXPECT_EQ(done, all);
        EXPECT_EQ(places.front(), at);
        // With less_equal two equal neighbours count as unsorted, so the places have to rise
        // strictly: 5, 6, 6 fails.
        EXPECT_TRUE(std::ranges::is_sorted(places, std::less_equal())) << testing::PrintToString(places);
    }
}

TEST_F(TableChanges, NoTaskPassesForClaimedWhenAllThatWereHaveGone) {
    const auto inARenumberedLine = [](World&, Player& player) {
        std::erase_if(player.counts, [](const auto& count) { return count.first.starts_with("claimed/"); });
        // One claimed count, even for a code that has gone, tells FollowTasks that claims were
        // kept. Otherwise it would conclude from place 5 that main_0001 to main_0004 were claimed,
        // and main_0002 would be passed over.
        player.counts["claimed/main_0099"] = 1;
        MainTask(player).code = "main_0001", MainTask(player).status = Task::Done;  // the fifth until now
    };
    const json::value task = After(inARenumberedLine, "/game/task/list").at("mainTasks").at(0);
    EXPECT_EQ(task.at("taskCode"), "main_0001");
    LocalServer server({.state = file});
    server.Start();
    const std::string claim = json::serialize(json::object{{"taskId", task.at("taskId")}});
    const json::value claimed = Visitor(server).Enter(Returning).Data("POST", "/game/task/claim", claim);
    EXPECT_EQ(claimed.at("nextTask").at("taskCode"), "main_0002");
}

TEST_F(TableChanges, AVenueIsOpenToWhoeverHasToMeetSomebodyThere) {
    const OtherTasks other([](std::string& tasks) {
        tasks.replace(tasks.find("\"zsf\"", tasks.find("TaskCode=\"main_0005\"")), 5, "\"wdt\"");
    });
    LocalServer server({.state = file, .tables = other.folder / "tables"});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    constexpr const char *Diner = "/game/scene/4/unlock", *Library = "/game/scene/5/unlock";
    // The library stays closed to the same player, which shows that the diner opens because of the
    // task.
    EXPECT_EQ(MessageCode(game.Post(Library, "{}")), "SceneMessages.SCENE_LOCKED");
    EXPECT_EQ(game.Data("POST", Diner).at("sceneCode"), "diner");

    // Closed again by hand, as the request above has opened it. Once wdt is a friend, the task
    // gives no more reason to open it.
    server.Edit(Returning, [](World& world, Player& player) {
        player.venues[4].unlocked = false;
        Befriend(world, player, "wdt");
    });
    EXPECT_EQ(MessageCode(game.Post(Diner, "{}")), "SceneMessages.SCENE_LOCKED") << "he has met him";
}

TEST_F(TableChanges, AnAnswerIsFoundWhereItStandsNowAndIsPaidOnce) {
    const auto answer = [](int position, int choiceId) {
        return [=](World& world, Player& player) {
            Relation& relation = player.relations.front();
            const Row& choice = world.tables.Find("ChatChoices", "TopicID", relation.topicId);
            relation.position = position;
            // A choiceId of 0 asks for the id of the row that Find gives for the topic. Stored
            // with position 3, the answer is found again by its id and moved to position 1.
            relation.choiceId = choiceId > 0 ? choiceId : static_cast<int>(choice.Integer("ChoiceID"));
        };
    };
    const json::value moved = After(answer(3, 0), "/game/friend/chat/topic").at(0);
    EXPECT_EQ(moved.at("chosenPosition"), 1);
    EXPECT_EQ(moved.at("chosenText"), moved.at("topic").at("choices").at(0).at("choiceText"));
    // No choice has the id 9999, so the position is only cut to the number of choices: with three
    // of them, 9 would become 3.
    const json::value gone = After(answer(9, 9999), "/game/friend/chat/topic").at(0);
    EXPECT_EQ(gone.at("chosenPosition"), gone.at("topic").at("choices").as_array().size());

    // FollowChats sets a topic without choices to 0. At position 0 it clears chatDay too, and the
    // same friend asks again; at position 1 the day stays used, so the first in the list is
    // somebody else.
    const auto loseQuestion = [](int position) {
        return [=](World&, Player& player) {
            player.relations.front().topicId = 9999;
            player.relations.front().position = position;
        };
    };
    const auto friends = gone.at("relationId");
    EXPECT_EQ(After(loseQuestion(0), "/game/friend/chat/topic").at(0).at("relationId"), friends) << "another question";
    EXPECT_NE(After(loseQuestion(1), "/game/friend/chat/topic").at(0).at("relationId"), friends) << "not another gain";
}

TEST_F(TableChanges, WhoLeavesTheTownComesBackAsHeWas) {
    const auto nameless = [](const json::value& roster) {
        int count = 0;
        for (const char* side : {"leftSide", "rightSide", "noSide"})
            for (const json::value& one : roster.at(side).as_array()) count += one.at("friendName") == "";
        return count;
    };
    const auto leave = [](World&, Player& player) { player.relations.front().friendCode = "nobody"; };
    EXPECT_EQ(nameless(After(leave, "/game/friend/friend_downlines")), 0);
    const auto comeBack = [](World&, Player& player) {
        // Ends only this lambda, not the test. It relies on the first call of After having saved
        // the one who left.
        ASSERT_EQ(player.away.size(), 1u);
        player.away.front().friendCode = "ljh";
        player.away.front().interactCount = 77;
    };
    EXPECT_THAT(json::serialize(After(comeBack, "/game/friend/friend_downlines")),
                testing::HasSubstr(R"("interactCount":77)"));
}

// Rows are numbered anew when others come and go; nobody may then be paid twice, or be refused what he has not bought.
TEST_F(TableChanges, ClaimsAndPurchasesGoByCodeAndOlderFilesAreRead) {
    LocalServer server({.state = file});
    server.Start();
    Visitor game(server);
    game.Enter(Rich);
    game.Data("POST", "/game/achievement/claim", R"({"achievementId":1})");
    game.Data("POST", "/shop/purchase", R"({"itemCode":"02401","quantity":2})");
    const json::value account = json::parse(server.Account(Rich));
    EXPECT_EQ(account.at("achievements").at(0), "friend_made_1");
    EXPECT_EQ(account.at("purchases").at("02401").at("total"), 2);

    // Put in as an older file would have them: 1 and 11 are row numbers, which ReadNumbers turns
    // into friend_made_1 and 02401.
    server.Change(Returning, R"({"achievements":[1],"purchases":{"11":{"total":2}}})");
    // The first server is still in scope, so it is stopped before the next one reads the file.
    // That one is not started: the codes have to be right without it.
    server.Stop();
    LocalServer next({.state = file});
    const json::value older = json::parse(next.Account(Returning));
    EXPECT_EQ(older.at("achievements"), account.at("achievements"));
    EXPECT_EQ(older.at("purchases").at("02401").at("total"), 2);
}

TEST_F(TableChanges, ASavedArchiveFollowsToo) {
    LocalServer server({.state = file});
    server.Start();
    Visitor game(server);
    game.Enter(Returning);
    // Changed while the server runs, so what happens at its start cannot help; restoring the
    // archive has to lead the player on.
    server.Edit(Returning, [](World&, Player& player) { MainTask(player).code = "main_0005b"; });
    game.Data("POST", "/game/archive/save");
    game.Data("POST", "/game/archive/restore");
    EXPECT_EQ(game.Data("GET", "/game/task/list").at("mainTasks").at(0).at("taskCode"), "main_0005");
}

TEST_F(TableChanges, NobodyIsRefusedForWhatIsGone) {
    const auto lose = [](World&, Player& player) {
        player.stage.level = 99;
        player.rank = "TS99";
        player.fashion = 99;
        player.trainings.push_back({.id = 1, .type = Training::Own, .topicId = 99, .videoId = 99, .itemCode = "02201"});
    };
    for (const char* target : {"/game/friend/friend_downlines", "/game/friend/chat/topic", "/game/stage/progress",
                               "/game/fashion/current", "/game/user/profile"})
        EXPECT_FALSE(After(lose, target).is_null()) << target;
    EXPECT_EQ(After(lose, "/game/stage/progress").at("tableUnlockCost"), 0) << "the last hall is full";
    // Neither film 99 nor topic 99 is in the tables, so the lesson takes the first film there is,
    // which has a title.
    EXPECT_NE(After(lose, "/game/training/current").at("videoTitle"), "");
    EXPECT_NE(After(lose, "/game/user/profile").at("rank"), "TS99");
    const json::value cafe =
        After([](World&, Player& player) { player.venues[1].level = 999; }, "/game/scene/1/progress");
    EXPECT_EQ(cafe.at("currentLevel"), cafe.at("maxLevel"));
}

TEST_F(TableChanges, ATaskOfTheDayThatIsSwitchedOffIsNotGiven) {
    const OtherTasks other([](std::string& tasks) {
        // Switches off the first daily row, whose IsActive has to stand behind the category. Both
        // texts are 12 characters long.
        tasks.replace(tasks.find("IsActive=\"1\"", tasks.find("\"daily\"")), 12, "IsActive=\"0\"");
    });
    World world(other.folder / "tables");
    OpenAccounts(world);
    Player& player = *world.FindPlayer(Returning);
    RenewDailyTasks(world, player);
    EXPECT_EQ(std::ranges::count(player.tasks, 0, &Task::place), 2);
}

TEST_F(TableChanges, AThingThatIsGoneIsNotShown) {
    const auto lose = [](World& world, Player& player) {
        // FollowThings moves the 2 from the letter to the 3 in the bag. The account therefore
        // still holds the thing after the restart, and the answers must leave it out.
        player.bag["09999"] = 3;
        SendMail(world, player, {.title = "一点心意", .content = "", .attachment = {{"09999", 2}}});
    };
    for (const char* target : {"/item/get_inventory", "/game/mail/list?page_num=1&page_size=20"})
        EXPECT_THAT(json::serialize(After(lose, target)), testing::Not(testing::HasSubstr("09999"))) << target;
}

}  // namespace
}  // namespace localserver
