/*
 * Sets a player's progress directly: main task, stages, dessert shop, life and test mails. The
 * commands work on the calling player and write the state without asking for the usual price or
 * progress. Levels and counts are forced into their range instead of being refused, while an
 * unknown task or scene is refused before anything changes. Each answer reports the state after
 * the command.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// Commands of the developers' console. This server knows only developers, so everybody may use them.
namespace localserver {

namespace {

json::value AdvanceTask(Call& call) {
    Player& player = call.player;
    const Row& target = call.world.tables.Find("TaskTemplates", "TaskCode", call.Text("command"));
    if (target.Text("TaskCategory") != "main") throw Refusal{"TaskMessages.TASK_NOT_FOUND"};
    json::array completed;
    // Collects the main tasks from the present one up to, but without, the target: from order 3 to
    // order 6 these are 3, 4 and 5. It has to run before the tasks are erased below, as it
    // measures from where the player stands now. A jump backwards gives an empty list.
    for (const Row& row : call.world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "main" && row.Integer("SortOrder") >= MainTaskOrder(call.world, player) &&
            row.Integer("SortOrder") < target.Integer("SortOrder"))
            completed.push_back(json::value(row.Text("TaskCode")));
    // Every main task goes, so that the target does not stand beside an old one. Tasks of other
    // categories stay.
    std::erase_if(player.tasks, [&](const Task& task) {
        return call.world.tables.Find("TaskTemplates", "TemplateID", task.templateId).Text("TaskCategory") == "main";
    });
    const Task* task = OpenMainTask(call.world, player, target.Integer("SortOrder"));
    OpenVenues(call.world, player);
    return {{"command", call.Text("command")},
            {"targetTaskCode", target.Text("TaskCode")},
            {"targetTaskStatus", task->status},
            {"status", "success"},
            {"completedTaskCodes", std::move(completed)},
            {"createdTaskCodes", json::array{json::value(target.Text("TaskCode"))}}};
}

json::value ClearStage(Call& call) {
    const Row& scene = call.world.tables.Find("StageScenes", "SceneID", call.Integer("sceneId"));
    // Refused before the venues are touched, because the access by index below would create an
    // entry for the unknown scene.
    if (!scene) throw Refusal{"SceneMessages.SCENE_NOT_FOUND"};
    Venue& venue = call.player.venues[static_cast<int>(call.Integer("sceneId"))];
    venue.unlocked = true;
    // Clearing a level opens the next one, up to the last. In a scene of 10 levels, clearing 4
    // leads to 5 and clearing 10 stays at 10, while a negative level ends at 1.
    venue.level = static_cast<int>(std::clamp<Count>(call.Integer("level") + 1, 1, scene.Integer("Levels")));
    return {{"sceneId", call.Integer("sceneId")},
            {"sceneCode", scene.Text("SceneCode")},
            {"currentLevel", venue.level},
            {"maxLevel", scene.Integer("Levels")}};
}

json::value SetShopLevel(Call& call) {
    DessertShop& shop = call.player.shop;
    // The number of rows serves as the highest level, so the table needs one row for each level,
    // starting at 1. The old level is kept for the answer before it is overwritten.
    const int before = shop.level, highest = static_cast<int>(call.world.tables.Rows("ShopLevels").size());
    shop.unlocked = true;
    shop.level = static_cast<int>(std::clamp<Count>(call.Integer("level"), 1, highest));
    return {{"playerId", call.player.id},
            {"previousLevel", before},
            {"currentLevel", shop.level},
            {"upgradeCost", 0},
            {"topupAmount", 0}};
}

json::value SetStageLevel(Call& call) {
    const int highest = static_cast<int>(call.world.tables.Rows("StageLevels").size());
    // Replaces the whole stage, so what was reached within the old level is lost as well.
    call.player.stage = {static_cast<int>(std::clamp<Count>(call.Integer("level"), 1, highest)), 1, 0};
    return {{"currentLevel", call.player.stage.level}, {"maxLevel", highest}, {"unlockedTables", 1}};
}

json::value SendTestMail(Call& call) {
    const std::string type = call.Text("typeIdentifier");
    const Row& known = call.world.tables.Find("StoryMails", "TypeIdentifier", type);
    json::array ids;
    // At least 1 and at most 20 mails are sent: a count of 0 sends 1 and a count of 50 sends 20.
    for (Count i = 0; i < std::clamp<Count>(call.Integer("count"), 1, 20); ++i) {
        // A type without a story mail still gets a mail, with a fixed text and 10 coins. A known
        // type uses the title, content and attachments of its row.
        if (!known)
            ids.push_back(
                SendMail(call.world, call.player, {"测试邮件", "这是一封测试邮件。", type, {{item::Coin, 10}}}));
        else
            ids.push_back(SendMail(call.world, call.player,
                                   {known.Text("Title"), known.Text("Content"), type, known.Amounts("Attachment")}));
    }
    return {{"playerId", call.player.id}, {"typeIdentifier", type}, {"mailType", 1}, {"mailIds", std::move(ids)}};
}

json::value SetWeakness(Call& call) {
    Player& player = call.player;
    const Time now = call.world.Now();
    player.tutorialCompleted = 1;  // or life would stand still
    // The three ways to set the end of life follow each other and the last one given wins: revive
    // beats the elapsed weakness, and that beats the remaining life.
    if (call.Has("lifeRemainingSeconds")) player.lifeExpiresAt = now + call.Integer("lifeRemainingSeconds");
    if (call.Has("weaknessElapsedSeconds")) player.lifeExpiresAt = now - call.Integer("weaknessElapsedSeconds");
    if (call.Flag("resetLoseDownlineMark")) player.downlinesLost = 0;
    if (call.Flag("revive")) player.lifeExpiresAt = now + LongestLife(call.world, player);
    // Derived after all changes to the end of life. Life that ends exactly now is over, so 0
    // remaining seconds means dead.
    player.dead = player.lifeExpiresAt <= now;
    // Measured after the new end of life is set. The answer takes it modulo the period to tell
    // when the next downline leaves: with a period of 100 and 250 weak seconds, 50 are left.
    const Count weak = WeakSeconds(call.world, player);
    return {{"isDead", player.dead},
            {"deadNum", player.deaths},
            {"weaknessElapsedSeconds", weak},
            {"weakIncomeReductionPct", player.dead ? WeakIncomeReductionPct : 0},
            {"weakLoseDownlineInSeconds", player.dead ? WeakLosesDownlineAfter - weak % WeakLosesDownlineAfter : 0},
            {"rDownlineCount", DownlineCount(player)},
            {"willLoseDownline", player.dead && DownlineCount(player) > 0},
            {"applied", call.values}};
}

}  // namespace

std::span<const Endpoint> GmEndpoints() {
    static constexpr Endpoint table[] = {
        {"POST", "/game/gm/task/advance", "command s", AdvanceTask},
        {"POST", "/game/gm/stage/clear", "sceneId i, level i", ClearStage},
        {"POST", "/game/gm/management/level", "level i", SetShopLevel},
        {"POST", "/game/gm/stage/unlock", "level i", SetStageLevel},
        {"POST", "/game/gm/mail/test", "typeIdentifier s?, count i", SendTestMail},
        {"POST", "/game/gm/life/weakness",
         "lifeRemainingSeconds i?, weaknessElapsedSeconds i?, resetLoseDownlineMark b, revive b", SetWeakness},
    };
    return table;
}

}  // namespace localserver
