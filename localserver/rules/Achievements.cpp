/*
 * Works out achievements from the rows of game_achievement_templates and the counts kept on the
 * player; all that is stored here is the codes of those claimed. Listing, claiming and announcing
 * share Reached, so they agree about progress. TellOfAchievements only queues a push when a goal
 * is passed, and the reward is paid when the player claims it through ClaimAchievement.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// What a player has done in all his time here, and what he gets for it.
namespace localserver {

namespace {

// The first friend comes with the character, without an event.
Count Reached(const Player& player, const Row& row) {
    // Friends are counted from the relations as they stand now; the other conditions read the
    // running count of their event, where one that has not happened yet counts as 0.
    if (row.Text("Condition_type") == "friend_count") return std::ssize(player.relations);
    const auto found = player.counts.find(row.Text("Event"));
    return found == player.counts.end() ? 0 : found->second;
}

bool Claimed(const Player& player, const Row& row) {
    // Compared by code, not by id: if a code changes in the table, whoever claimed it under the
    // old one can claim it again.
    return std::ranges::count(player.achievements, row.Text("Achievement_code")) > 0;
}

json::value Achievements(Call& call) {
    json::array series;
    for (const Row& row : call.world.tables.Rows("game_achievement_templates")) {
        if (row.Integer("Active") == 0) continue;
        const std::string name = row.Text("Series"), part = row.Text("Sub_series");
        // Series appear in the order in which the table first names them; rows of one group need
        // not stand together.
        auto group = std::find_if(series.begin(), series.end(), [&](const json::value& one) {
            return one.at("series").as_string() == name && one.at("subSeries").as_string() == part;
        });
        if (group == series.end()) {
            series.push_back({{"series", name}, {"subSeries", part}, {"achievements", json::array()}});
            // Adding to the array may move its elements, so the iterator is taken afresh.
            group = series.end() - 1;
        }
        const Count id = row.Integer("Achievement_id"), reached = Reached(call.player, row),
                    needed = row.Integer("Condition_value");
        // A status of 2 means claimed, 1 ready to claim and 0 not reached yet; claimed is asked
        // first, since a claimed one has usually reached its goal too. Progress stops at the goal:
        // 7 of 5 is shown as 5.
        group->at("achievements")
            .as_array()
            .push_back({{"achievementId", id},
                        {"code", row.Text("Achievement_code")},
                        {"name", row.Text("Achievement_name")},
                        {"series", name},
                        {"subSeries", part},
                        {"tier", row.Integer("Tier")},
                        {"conditionType", row.Text("Condition_type")},
                        {"conditionValue", needed},
                        {"rewardType", row.Text("Reward_type")},
                        {"rewardConfig", row.Json("Reward_config")},
                        {"status", Claimed(call.player, row) ? 2
                                   : reached >= needed       ? 1
                                                             : 0},
                        {"currentProgress", std::min(reached, needed)}});
    }
    return {{"series", std::move(series)}};
}

json::value ClaimAchievement(Call& call) {
    const Count id = call.Integer("achievementId");
    const Row& row = call.world.tables.Find("game_achievement_templates", "Achievement_id", id);
    if (!row) throw Refusal{"AchievementMessages.ACHIEVEMENT_NOT_FOUND"};
    if (Claimed(call.player, row)) throw Refusal{"AchievementMessages.ALREADY_CLAIMED"};
    if (Reached(call.player, row) < row.Integer("Condition_value")) throw Refusal{"AchievementMessages.NOT_COMPLETED"};
    // This entry is what makes a second claim fail with ALREADY_CLAIMED.
    call.player.achievements.push_back(row.Text("Achievement_code"));
    return {{"achievementId", id},
            {"name", row.Text("Achievement_name")},
            {"rewards", Reward(call.player, row.Amounts("Reward_config"))}};
}

}  // namespace

std::span<const Endpoint> AchievementsEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/achievement/list", "", Achievements},
        {"POST", "/game/achievement/claim", "achievementId i", ClaimAchievement},
    };
    return table;
}

void TellOfAchievements(World& world, const Player& player, const Happening& happening) {
    for (const Row& row : world.tables.Rows("game_achievement_templates")) {
        const std::string condition = row.Text("Event");
        // A row may name the bare event or narrow it down, as "event/scene" or "event/friendCode".
        if (condition != happening.event && condition != happening.event + "/" + happening.scene &&
            condition != happening.event + "/" + happening.friendCode)
            continue;
        const Count now = Reached(player, row), needed = row.Integer("Condition_value");
        // Tells only at the step that crosses the goal, and so expects the counts to include this
        // happening already. With a goal of 10 and 3 just added, 11 now means 8 before, so he is
        // told; one more makes 12 from 11, and nothing is sent.
        if (now >= needed && now - happening.count < needed)
            world.Tell(player, "ACHIEVEMENT_UNLOCKED",
                       {{"playerId", std::to_string(player.id)},
                        {"achievementId", row.Integer("Achievement_id")},
                        {"name", row.Text("Achievement_name")},
                        {"series", row.Text("Series")}});
    }
}

}  // namespace localserver
