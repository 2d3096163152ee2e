#include <algorithm>

#include "localserver/rules/Rules.h"

// The main line, the tasks of the day and the story chains.
namespace localserver {

namespace {

const Row& TemplateOf(const World& world, const Task& task) {
    return world.tables.Find("TaskTemplates", "TemplateID", task.templateId);
}

bool IsMain(const World& world, const Task& task) {
    return TemplateOf(world, task).Text("TaskCategory") == "main";
}

json::value ParsedText(const Row& row, std::string_view name) {
    const std::string text = row.Text(name);
    return text.empty() ? json::value(nullptr) : json::parse(text);
}

const Task& Open(World& world, Player& player, const Row& row) {
    Task task{++world.state.lastId, static_cast<int>(row.Integer("TemplateID")), 0, 0, world.Now()};
    if (row.Integer("CountsAll") != 0) {
        const std::string event(ParsedText(row, "TriggerEventTypes").at(0).as_string());
        const std::string with = row.Text("TriggerFriendCode");
        const Count target = row.Integer("TargetValue");
        task.progress = static_cast<int>(std::min(player.counts[with.empty() ? event : event + "/" + with], target));
        if (task.progress >= target) task.status = 1;
    }
    return player.tasks.emplace_back(task);
}

json::value Tasks(Call& call) {
    json::array main, daily;
    for (const Task& task : call.player.tasks)
        (IsMain(call.world, task) ? main : daily).push_back(TaskView(call.world, task));
    return {{"mainTasks", std::move(main)},
            {"dailyTasks", std::move(daily)},
            {"noviceTasks", json::array()},
            {"cycleTask", nullptr},
            {"cycleCompleted", false}};
}

json::value ClaimTask(Call& call) {
    auto& tasks = call.player.tasks;
    const auto task =
        std::find_if(tasks.begin(), tasks.end(), [&](const Task& one) { return one.id == call.Integer("taskId"); });
    if (task == tasks.end()) throw Refusal{"TaskMessages.TASK_NOT_FOUND"};
    if (task->status != 1) throw Refusal{"TaskMessages.TASK_NOT_COMPLETED"};
    const Row& row = TemplateOf(call.world, *task);
    json::object answer = {{"taskId", task->id},
                           {"templateId", task->templateId},
                           {"taskCode", row.Text("TaskCode")},
                           {"taskName", row.Text("TaskName")},
                           {"rewards", Reward(call.player, ConfiguredRewards(row.Text("RewardConfig")))},
                           {"nextTask", nullptr}};
    tasks.erase(task);
    if (row.Text("TaskCategory") == "main")
        if (const Task* next = OpenMainTask(call.world, call.player, row.Integer("SortOrder") + 1))
            answer["nextTask"] = TaskView(call.world, *next);
    DeliverMails(call.world, call.player);
    return answer;
}

Chain& ChainOf(Player& player, const std::string& id) {
    for (Chain& chain : player.chains)
        if (chain.id == id) return chain;
    Chain& chain = player.chains.emplace_back();
    chain.id = id;
    return chain;
}

json::value Progress(Call& call) {
    json::array completed, inProgress;
    for (const Chain& chain : call.player.chains) {
        if (call.Has("chainId") && chain.id != call.Text("chainId")) continue;
        if (chain.completed) {
            completed.push_back(json::value(chain.id));
        } else {
            inProgress.push_back({{"chainId", chain.id},
                                  {"configId", chain.id},
                                  {"configVersion", chain.version},
                                  {"currentStepId", chain.step},
                                  {"currentNodePath", chain.node},
                                  {"currentLineIndex", chain.line},
                                  {"canRestart", true},
                                  {"sourceType", "chain"},
                                  {"revision", chain.revision}});
        }
    }
    return {{"serverTime", call.world.Now()},
            {"activeManifestVersion", 1},
            {"completedChains", std::move(completed)},
            {"inProgress", std::move(inProgress)},
            {"pendingRewards", json::array()}};
}

// Business codes tell the game what to do with its own cursor: 4002 start the chain again, 4005 go back to the line
// given, 4006 the chain is over.
json::value Checkpoint(Call& call) {
    Chain& chain = ChainOf(call.player, call.Text("chainId"));
    const int version = static_cast<int>(call.Integer("configVersion")),
              line = static_cast<int>(call.Integer("lineIndex", -1));
    if (chain.completed) throw Refusal{"StoryMessages.CHAIN_COMPLETED", {}, nullptr, 4006};
    if (version < chain.version)
        throw Refusal{"StoryMessages.VERSION_OUTDATED", {}, {{"authoritativeConfigVersion", chain.version}}, 4002};
    const bool sameNode = chain.step == call.Text("stepId") && chain.node == call.Text("nodePath");
    if (sameNode && line > Count(chain.line) + 1)
        throw Refusal{"StoryMessages.LINE_OUT_OF_ORDER", {}, {{"authoritativeLineIndex", chain.line}}, 4005};
    chain.version = version;
    chain.step = call.Text("stepId");
    chain.node = call.Text("nodePath");
    if (line >= 0 || !sameNode) chain.line = std::max(line, 0);
    return {{"authoritativeStepId", chain.step},    {"authoritativeNodePath", chain.node},
            {"authoritativeLineIndex", chain.line}, {"revision", ++chain.revision},
            {"grantedRewards", json::array()},      {"idempotentHit", false}};
}

json::value CompleteNode(Call& call) {
    FinishStory(call.world, call.player, call.Text("chainId"));
    Chain& chain = ChainOf(call.player, call.Text("chainId"));
    chain.version = static_cast<int>(call.Integer("configVersion"));
    chain.node = call.Text("nodePath");
    if (std::find(chain.nodes.begin(), chain.nodes.end(), chain.node) == chain.nodes.end())
        chain.nodes.push_back(chain.node);
    return {{"authoritativeStepId", chain.step},
            {"authoritativeNodePath", chain.node},
            {"completedNodes", ToJson(chain.nodes)},
            {"revision", ++chain.revision},
            {"idempotentHit", false}};
}

json::value ReachNode(Call& call) {
    Happened(call.world, call.player, {.event = "evt.story.node", .scene = call.Text("node")});
    json::array tasks;
    for (const Task& task : call.player.tasks) tasks.push_back(TaskView(call.world, task));
    return tasks;
}

constexpr Endpoint Table[] = {
    {"GET", "/game/task/list", "", Tasks},
    {"POST", "/game/task/claim", "taskId i, clientEventId s?", ClaimTask},
    {"GET", "/game/story/progress", "chainId s?", Progress},
    {"POST", "/game/story/progress/checkpoint",
     "chainId s, storyId s?, configVersion i, stepId s, nodePath s?, lineIndex i?, fromNode s?, choiceKey s?, toNode "
     "s?, "
     "eventType s, clientEventId s",
     Checkpoint, "idempotentHit"},
    {"POST", "/game/story/node/complete", "chainId s, storyId s?, nodePath s, configVersion i, clientEventId s",
     CompleteNode, "idempotentHit"},
    {"POST", "/game/story/node", "node s", ReachNode},
};

}  // namespace

std::span<const Endpoint> StoryEndpoints() {
    return Table;
}

json::value TaskView(const World& world, const Task& task) {
    const Row& row = TemplateOf(world, task);
    return {{"taskId", task.id},
            {"templateId", task.templateId},
            {"taskCode", row.Text("TaskCode")},
            {"taskName", row.Text("TaskName")},
            {"taskCategory", row.Text("TaskCategory")},
            {"description", row.Text("Description")},
            {"iconUrl", ""},
            {"currentProgress", task.progress},
            {"targetValue", row.Integer("TargetValue")},
            {"status", task.status},
            {"sortOrder", row.Integer("SortOrder")},
            {"rewardConfig", ParsedText(row, "RewardConfig")},
            {"cycleIteration", 0},
            {"expiresAt", ""},
            {"createdAt", Moment(task.createdAt)},
            {"triggerEventTypes", ParsedText(row, "TriggerEventTypes")},
            {"triggerSceneCode", row.Text("TriggerSceneCode")},
            {"triggerFriendCode", row.Text("TriggerFriendCode")}};
}

const Task* OpenMainTask(World& world, Player& player, Count sortOrder) {
    const Task* opened = nullptr;
    for (const Row& row : world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "main" && row.Integer("SortOrder") == sortOrder)
            opened = &Open(world, player, row);
    OpenVenues(world, player);
    return opened;
}

void RenewDailyTasks(World& world, Player& player) {
    const std::string today = Day(world.Now());
    if (player.dailyTasksOn == today) return;
    player.dailyTasksOn = today;
    std::erase_if(player.tasks, [&](const Task& task) { return !IsMain(world, task); });
    for (const Row& row : world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "daily") Open(world, player, row);
}

Count MainTaskOrder(const World& world, const Player& player) {
    for (const Task& task : player.tasks)
        if (IsMain(world, task)) return TemplateOf(world, task).Integer("SortOrder");
    return 1000;
}

void Happened(World& world, Player& player, const Happening& happening) {
    player.counts[happening.event] += happening.count;
    if (!happening.scene.empty()) player.counts[happening.event + "/" + happening.scene] += happening.count;
    if (!happening.friendCode.empty()) player.counts[happening.event + "/" + happening.friendCode] += happening.count;

    for (Task& task : player.tasks) {
        const Row& row = TemplateOf(world, task);
        const std::string scene = row.Text("TriggerSceneCode"), friendCode = row.Text("TriggerFriendCode");
        const bool counts = row.Text("TriggerEventTypes").find('"' + happening.event + '"') != std::string::npos &&
                            (scene.empty() || scene == happening.scene) &&
                            (friendCode.empty() || friendCode == happening.friendCode);
        if (!counts || task.status != 0) continue;
        const Count target = row.Integer("TargetValue");
        task.progress = static_cast<int>(std::min(task.progress + happening.count, target));
        world.Tell(player, "TASK_PROGRESS",
                   {{"taskId", task.id},
                    {"currentProgress", task.progress},
                    {"targetValue", target},
                    {"progressVersion", task.progress}});
        if (task.progress < target) continue;
        task.status = 1;
        world.Tell(player, "TASK_COMPLETED", {{"taskId", task.id}});
    }

    for (const Row& row : world.tables.Rows("game_achievement_templates")) {
        const std::string condition = row.Text("Event");
        if (condition != happening.event && condition != happening.event + "/" + happening.scene &&
            condition != happening.event + "/" + happening.friendCode)
            continue;
        const Count now = player.counts[condition], needed = row.Integer("Condition_value");
        if (now >= needed && now - happening.count < needed)
            world.Tell(player, "ACHIEVEMENT_UNLOCKED",
                       {{"playerId", std::to_string(player.id)},
                        {"achievementId", row.Integer("Achievement_id")},
                        {"name", row.Text("Achievement_name")},
                        {"series", row.Text("Series")}});
    }
}

void FinishStory(World& world, Player& player, const std::string& story) {
    Chain& chain = ChainOf(player, story);
    if (chain.completed) return;
    chain.completed = true;
    if (const std::string code = world.tables.Find("Friends", "Story", story).Text("FriendCode"); !code.empty()) {
        Befriend(world, player, code);
        Happened(world, player, {.event = "evt.friend.made", .friendCode = code});
    }
    DeliverMails(world, player);
}

void DeliverMails(World& world, Player& player) {
    for (const Row& row : world.tables.Rows("StoryMails")) {
        const std::string type = row.Text("TypeIdentifier"), story = row.Text("Story");
        const auto isOver = [&](const Chain& chain) { return chain.completed && chain.id == story; };
        if (std::ranges::count(player.mailsHad, type) > 0 || player.worldLevel < row.Integer("WorldLevel") ||
            MainTaskOrder(world, player) < row.Integer("MainTask") ||
            (!story.empty() && std::ranges::none_of(player.chains, isOver)))
            continue;
        player.mailsHad.push_back(type);
        const auto words = [&](const std::string& column) {
            return InAllLanguages(row.Text(column), row.Text(column + "Traditional"), row.Text(column + "English"));
        };
        SendMail(world, player, {words("Title"), words("Content"), type, Amounts(row.Text("Attachment"))});
    }
}

}  // namespace localserver
