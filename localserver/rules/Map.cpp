/*
 * Opens venues, runs the matches played in them, and sells the steps by which the stage grows. A
 * venue has to be unlocked first, by Unlock on request or by OpenVenues without one; both ask
 * CanOpen. EnterGame then charges energy and appends a match with a fresh id, and SettleGame finds
 * the match by that id, pays the reward and raises the venue's level. The stage handlers take
 * their figures from ViewOf, so the price shown and the price charged come from the same place.
 */
#include <algorithm>

#include "localserver/rules/Friends.h"

// The venues with their games, and the stage that fills with tables and people.
namespace localserver {

namespace {

constexpr Time MatchLasts = 3600;
// EnterGame drops the oldest match beyond this number, and a dropped match can no longer be
// settled.
constexpr std::size_t MatchesKept = 20;

// The handlers that take a scene id look it up here, so an unknown id ends the call with a refusal
// before anything is changed.
const Row& SceneOf(const Call& call) {
    const Row& scene = call.world.tables.Find("StageScenes", "SceneID", call.Integer("id"));
    if (!scene) throw Refusal{"SceneMessages.SCENE_NOT_FOUND"};
    return scene;
}

// Where his main task is done, or whom it is about is met, is open to him also when an edit has put it before that
// venue's turn.
bool IsNeeded(const World& world, const Player& player, const Row& scene) {
    // A task makes the venue needed in two ways: its template names the venue as the trigger
    // scene, or names a friend who is found there and is not yet known. Once that friend is known,
    // the second reason falls away. Tasks whose place is 0 or less do not count.
    const std::string place = scene.Text("SceneCode");
    return std::ranges::any_of(player.tasks, [&](const Task& task) {
        const Row& row = world.tables.Find("TaskTemplates", "TemplateID", task.templateId);
        const Row& person = world.tables.Find("Friends", "FriendCode", row.Text("TriggerFriendCode"));
        const bool isToBeMet = person && person.Text("SceneCode") == place && !Known(player, person);
        return task.place > 0 && (row.Text("TriggerSceneCode") == place || isToBeMet);
    });
}

bool CanOpen(const World& world, const Player& player, const Row& scene) {
    // An inactive venue stays shut whatever the tasks say. The comparison is strict: with
    // OpensAtTask at 5, an order of 5 is not enough and 6 is. IsNeeded is the exception that opens
    // it sooner.
    return scene.Integer("IsActive") != 0 &&
           (MainTaskOrder(world, player) > scene.Integer("OpensAtTask") || IsNeeded(world, player, scene));
}

json::object Requirement(const Row& scene) {
    return {{"mainTask", scene.Integer("OpensAtTask")}};
}

json::value Scenes(Call& call) {
    json::array scenes;
    for (const Row& scene : call.world.tables.Rows("StageScenes"))
        scenes.push_back({{"sceneId", scene.Integer("SceneID")},
                          {"sceneName", scene.Text("SceneName")},
                          {"energyCost", scene.Integer("EnergyCost")},
                          {"unlockRequirement", Requirement(scene)},
                          {"isUnlocked", call.player.venues[static_cast<int>(scene.Integer("SceneID"))].unlocked},
                          {"canUnlock", CanOpen(call.world, call.player, scene)},
                          {"isActive", scene.Integer("IsActive")}});
    return scenes;
}

json::value SceneFriends(Call& call) {
    const std::string scene = SceneOf(call).Text("SceneCode");
    json::array friends;
    for (const Row& row : call.world.tables.Rows("Friends")) {
        if (row.Text("SceneCode") != scene) continue;
        const bool known = Known(call.player, row);
        friends.push_back({{"friendId", row.Integer("FriendID")},
                           {"friendCode", row.Text("FriendCode")},
                           {"friendName", row.Text("FriendName")},
                           {"rarity", row.Text("Rarity")},
                           {"baseAffection", 0},
                           {"baseTrust", 0},
                           {"iq", row.Integer("IQ")},
                           {"eq", row.Integer("EQ")},
                           {"aq", row.Integer("AQ")},
                           {"skillBonus", nullptr},
                           {"storyFlow", row.Text("Story")},
                           {"isNew", !known},
                           {"isUnlocked", known}});
    }
    return friends;
}

// Reports without unlocking: entering depends on the stored flag alone, while canUnlock is worked
// out afresh. A venue may thus be unlockable and still not enterable until Unlock or OpenVenues
// has set the flag.
json::value Access(Call& call) {
    const Row& scene = SceneOf(call);
    const bool unlocked = call.player.venues[static_cast<int>(call.Integer("id"))].unlocked;
    const bool can = CanOpen(call.world, call.player, scene);
    return {{"canEnter", unlocked},
            {"isUnlocked", unlocked},
            {"canUnlock", can},
            {"unlockRequirement", Requirement(scene)},
            {"failedRequirements", can ? json::object() : Requirement(scene)},
            {"currentValues", {{"mainTask", MainTaskOrder(call.world, call.player)}}}};
}

json::value SceneProgress(Call& call) {
    return {{"playerId", call.player.id},
            {"sceneId", call.Integer("id")},
            {"sceneCode", SceneOf(call).Text("SceneCode")},
            {"currentLevel", call.player.venues[static_cast<int>(call.Integer("id"))].level},
            {"maxLevel", SceneOf(call).Integer("Levels")},
            {"energy", call.player.energy.value}};
}

json::value Unlock(Call& call) {
    const Row& scene = SceneOf(call);
    Venue& venue = call.player.venues[static_cast<int>(call.Integer("id"))];
    const bool already = venue.unlocked;
    // Conditions are checked for a venue still locked only. One already open stays open if the
    // tables change later, and asking again succeeds with alreadyUnlocked set.
    if (!already && !CanOpen(call.world, call.player, scene)) throw Refusal{"SceneMessages.SCENE_LOCKED"};
    venue.unlocked = true;
    return {{"sceneId", call.Integer("id")},
            {"sceneCode", scene.Text("SceneCode")},
            {"sceneName", scene.Text("SceneName")},
            {"unlockedAt", Moment(call.world.Now())},
            {"alreadyUnlocked", already}};
}

json::value EnterGame(Call& call) {
    Player& player = call.player;
    const Row& scene = SceneOf(call);
    const int id = static_cast<int>(call.Integer("id"));
    const Time now = call.world.Now();
    if (!player.venues[id].unlocked) throw Refusal{"SceneMessages.SCENE_LOCKED"};
    // While unlimited energy runs, the match costs nothing, and the answer reports a cost of 0
    // with the same energy before and after.
    const Count cost = player.energy.unlimitedUntil > now ? 0 : scene.Integer("EnergyCost");
    const Count before = player.energy.value;
    // The refusal comes before the deduction and before a match is recorded, so a failed entry
    // leaves the player as he was.
    if (before < cost) throw Refusal{"SceneMessages.ENERGY_INSUFFICIENT"};
    player.energy.value -= cost;

    // New matches go to the end, so the first is the oldest. Removing it before adding keeps the
    // list from growing past twenty: with 20 stored, one goes and one comes.
    if (player.matches.size() >= MatchesKept) player.matches.erase(player.matches.begin());
    // The match keeps the venue's level as it was on entry, and SettleGame pays by that level even
    // if the venue has risen meanwhile. The empty result marks it as unsettled.
    const Match& match =
        player.matches.emplace_back(Match{Secret(), "", id, player.venues[id].level, now + MatchLasts, nullptr});
    return {{"playerId", player.id},
            {"sceneId", id},
            {"energyCost", cost},
            {"energyBefore", before},
            {"energyAfter", before - cost},
            {"matchId", match.id},
            {"currentLevel", match.level},
            {"expiresAt", Moment(match.expiresAt)},
            {"serverTime", now}};
}

// A match is settled once; whoever asks again hears the same result as "duplicate". One that has lapsed unsettled is
// none.
json::value SettleGame(Call& call) {
    Player& player = call.player;
    const std::string result = call.Text("result");
    const auto match = std::find_if(player.matches.begin(), player.matches.end(),
                                    [&](const Match& one) { return one.id == call.Text("matchId"); });
    // A settled match remains known after its hour is over, so a repeated request still gets its
    // answer. An unsettled one is known only while expiresAt lies ahead.
    const bool isKnown =
        match != player.matches.end() && (!match->result.empty() || match->expiresAt > call.world.Now());
    // An unknown match or a result other than the two words changes nothing; an unsettled match
    // can still be settled by a later, proper request.
    if (!isKnown || (result != "win" && result != "fail"))
        return {{"playerId", player.id},
                {"matchId", call.Text("matchId")},
                {"status", "invalid"},
                {"result", result},
                {"rewards", json::array()}};

    const Row& scene = call.world.tables.Find("StageScenes", "SceneID", match->sceneId);
    Venue& venue = player.venues[match->sceneId];
    // Everything that changes the player happens only on this first settlement. A repeat reads the
    // stored result and rewards, so the result it sends is ignored in favour of the first one.
    const bool first = match->result.empty();
    if (first) {
        match->result = result;
        // Set before the result is looked at, so a failed match answers with an empty list and not
        // with the null it was created with.
        match->rewards = json::array();
        if (result == "win") {
            const Count coins =
                Raised(scene.Integer("Coins") + match->level, BonusesOf(call.world, player).gamePercent);
            std::vector<Amount> rewards;  // the rarest comes first, and is shown large
            // Levels divisible by 5 add a shard and odd levels add the venue's item, with coins in
            // each case. Level 5 gives shard, item and coins, level 10 shard and coins, level 7
            // item and coins, level 4 coins alone.
            if (match->level % 5 == 0) rewards.push_back({item::Shard, 1});
            if (match->level % 2 == 1) rewards.push_back({scene.Text("Item"), 1});
            rewards.push_back({item::Coin, coins});
            match->rewards = Reward(player, rewards);
            // Winning a match begun at a lower level must not pull the venue back: at venue level
            // 7, a won match of level 4 leaves 7, and one of level 7 gives 8. The outer bound
            // holds it at the scene's Levels.
            venue.level = std::min(std::max(venue.level, match->level + 1), static_cast<int>(scene.Integer("Levels")));
            Happened(call.world, player, {.event = "evt.minigame.won", .scene = scene.Text("SceneCode")});
        }
    }
    return {{"playerId", player.id},    {"sceneCode", scene.Text("SceneCode")},
            {"matchId", match->id},     {"status", first ? "success" : "duplicate"},
            {"result", match->result},  {"currentLevel", venue.level},
            {"rewards", match->rewards}};
}

// --- The stage

struct StageView {
    // Refers to a row in the world's tables, so a view is made for the length of one call and not
    // stored.
    const Row& row;
    Count tables, seats;  // of this level
    // One of recruit_person, unlock_table, advance_level or max_level. AdvanceStage acts on this
    // word and the client receives it, so the spellings must agree in both places.
    const char* next;
    Count price;
};

StageView ViewOf(const World& world, const Stage& stage) {
    const Row& row = world.tables.Find("StageLevels", "Level", stage.level);
    const Count tables = row.Integer("Tables"), seats = tables * Stage::SeatsAtATable;
    // Seats are filled before another table is offered, and the level ends when its last table is
    // full. With two tables in a level and one open, the order is people for the first, the second
    // table, people for that, then the advance.
    if (stage.people < stage.tables * Stage::SeatsAtATable)
        return {row, tables, seats, "recruit_person", row.Integer("PersonCost")};
    if (stage.tables < tables) return {row, tables, seats, "unlock_table", row.Integer("TableCost")};
    // The number of rows serves as the highest level, which holds as long as the levels are
    // numbered from 1 without gaps.
    const bool last = stage.level >= static_cast<int>(world.tables.Rows("StageLevels").size());
    return {row, tables, seats, last ? "max_level" : "advance_level", 0};
}

json::value StageProgress(Call& call) {
    const Stage& stage = call.player.stage;
    const StageView view = ViewOf(call.world, stage);
    // Held as a string_view so that the comparisons below look at the letters; comparing the bare
    // pointers would not.
    const std::string_view next = view.next;
    return {{"currentLevel", stage.level},
            {"maxLevel", call.world.tables.Rows("StageLevels").size()},
            {"unlockedTables", stage.tables},
            {"recruitedPeople", stage.people},
            {"availableTables", view.tables},
            {"maxPeopleCapacity", view.seats},
            {"tableUnlockCost", view.price},  // the game shows it for whatever comes next
            {"personRecruitCost", view.row.Integer("PersonCost")},
            {"canUnlockTable", next == "unlock_table"},
            {"canRecruitPerson", next == "recruit_person"},
            {"canAdvanceLevel", next == "advance_level"}};
}

// Takes one step for each call, whichever ViewOf names. Advancing a level costs 0, and at
// max_level the call goes through without a change and spends nothing.
json::value AdvanceStage(Call& call) {
    Stage& stage = call.player.stage;
    const StageView view = ViewOf(call.world, stage);
    const std::string_view action = view.next;
    // Checked before Take and before the counts change, so a refused step leaves coins and stage
    // untouched.
    if (Owned(call.player, item::Coin) < view.price) throw Refusal{"StageMessages.COIN_INSUFFICIENT"};
    Take(call.player, item::Coin, view.price);
    if (action == "recruit_person") ++stage.people;
    if (action == "unlock_table") ++stage.tables;
    if (action == "advance_level") {
        // The message is built from the old level, so it has to go out before the stage is
        // replaced.
        call.world.Tell(call.player, "STAGE_LEVEL_COMPLETED",
                        {{"completedLevel", stage.level}, {"newLevel", stage.level + 1}});
        stage = {stage.level + 1, 1, 0};
    }
    // Looked up again because the step has changed what comes next. The earlier view still holds
    // the price that was paid, and the answer gives both.
    const StageView next = ViewOf(call.world, stage);
    return {{"action", action},
            {"currentLevel", stage.level},
            {"maxLevel", call.world.tables.Rows("StageLevels").size()},
            {"unlockedTables", stage.tables},
            {"recruitedPeople", stage.people},
            {"spentCoin", view.price},
            {"balanceAfter", Owned(call.player, item::Coin)},
            {"nextUnlockType", next.next},
            {"nextUnlockPrice", next.price}};
}

// Quotes the level's price for a person even when the next step is a table or a new level, unlike
// nextUnlockPrice in AdvanceStage.
json::value NextPersonPrice(Call& call) {
    const Stage& stage = call.player.stage;
    return {{"currentLevel", stage.level},
            {"personRecruitCost", ViewOf(call.world, stage).row.Integer("PersonCost")},
            {"balance", Owned(call.player, item::Coin)}};
}

}  // namespace

std::span<const Endpoint> MapEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/scene/list", "", Scenes},
        {"GET", "/game/scene/{id}/friends", "id i", SceneFriends},
        {"GET", "/game/scene/{id}/access", "id i", Access},
        {"GET", "/game/scene/{id}/progress", "id i", SceneProgress},
        {"POST", "/game/scene/{id}/unlock", "id i", Unlock},
        {"POST", "/game/scene/{id}/enter", "id i, clientEventId s", EnterGame},
        {"POST", "/game/scene/minigame-cleared", "matchId s, result s", SettleGame},
        {"GET", "/game/stage/progress", "", StageProgress},
        {"POST", "/game/stage/advance", "", AdvanceStage},
        {"GET", "/game/stage/next-person-price", "", NextPersonPrice},
    };
    return table;
}

void OpenVenues(World& world, Player& player) {
    for (const Row& scene : world.tables.Rows("StageScenes")) {
        Venue& venue = player.venues[static_cast<int>(scene.Integer("SceneID"))];
        // Skipping venues already open means the player is told of each one once, however often
        // this runs. Nothing here closes a venue again.
        if (venue.unlocked || !CanOpen(world, player, scene)) continue;
        venue.unlocked = true;
        world.Tell(player, "PLAYER_SCENE_UNLOCKED", {{"sceneId", scene.Integer("SceneID")}});
    }
}

}  // namespace localserver
