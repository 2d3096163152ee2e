/*
 * Keeps the tasks of a player, from opening to claim. Events come in through Happened, which
 * raises the counters in player.counts and the progress of open tasks that match; a task at its
 * target becomes Done, and ClaimTask pays it. Claims are kept in the same map of counts, and
 * Reached and NextTask find the place in the main line from them, not from the task list. Tasks of
 * the day carry no place and are replaced together when the day changes.
 */
#include "localserver/rules/Tasks.h"

#include <algorithm>

// The main line and the tasks of the day.
namespace localserver {

namespace {

// The task keeps only the number of its template, so an edited table changes open tasks too. For a
// number that is gone this is an empty row.
const Row& TemplateOf(const World& world, const Task& task) {
    return world.tables.Find("TaskTemplates", "TemplateID", task.templateId);
}

// A task whose template is gone reads an empty category and so passes for one of the day: it is
// listed there and goes with the next renewal.
bool IsMain(const World& world, const Task& task) {
    return TemplateOf(world, task).Text("TaskCategory") == "main";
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
    // This also turns away a task that is already Claimed. The last one of the main line stays in
    // the list in that state and would otherwise pay again.
    if (task->status != Task::Done) throw Refusal{"TaskMessages.TASK_NOT_COMPLETED"};
    // The row belongs to the tables and not to the task, so it stays good while the list of tasks
    // changes below.
    const Row& row = TemplateOf(call.world, *task);
    json::object answer = {{"taskId", task->id},
                           {"templateId", task->templateId},
                           {"taskCode", row.Text("TaskCode")},
                           {"taskName", row.Text("TaskName")},
                           {"rewards", Reward(call.player, row.Amounts("RewardConfig"))},
                           {"nextTask", nullptr}};
    // The id and the place are copied because OpenTask appends to the same list, after which
    // `task` may no longer point to anything.
    const int claimed = task->id;
    task->status = Task::Claimed;
    const bool isMain = row.Text("TaskCategory") == "main";
    // This has to come before NextTask, which would otherwise find this very task unclaimed and
    // open it again.
    if (isMain) call.player.counts[ClaimOf(row)] = 1;
    const Count place = task->place;
    const Row* next = isMain ? NextTask(call.world, call.player, place) : nullptr;
    if (next) {
        // The place always moves on, even to a task that an edit has put further back: after place
        // 5, a next task with SortOrder 3 gets max(3, 6) = 6.
        const Count nextPlace = std::max(next->Integer("SortOrder"), place + 1);
        answer["nextTask"] = TaskView(call.world, OpenTask(call.world, call.player, *next, nextPlace));
    }
    // The last one of the main line stays, or nobody could tell that the line is finished.
    if (next || !isMain) std::erase_if(tasks, [&](const Task& one) { return one.id == claimed; });
    DeliverMails(call.world, call.player);
    return answer;
}

}  // namespace

std::span<const Endpoint> TasksEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/task/list", "", Tasks},
        {"POST", "/game/task/claim", "taskId i, clientEventId s?", ClaimTask},
    };
    return table;
}

// A main task shows the place at which it was opened, a task of the day the SortOrder of its row.
// With place 6 and SortOrder 3 the game is told 6.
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
            {"sortOrder", task.place > 0 ? task.place : row.Integer("SortOrder")},
            {"rewardConfig", row.Json("RewardConfig")},
            {"cycleIteration", 0},
            {"expiresAt", ""},
            {"createdAt", Moment(task.createdAt)},
            {"triggerEventTypes", row.Json("TriggerEventTypes")},
            {"triggerSceneCode", row.Text("TriggerSceneCode")},
            {"triggerFriendCode", row.Text("TriggerFriendCode")}};
}

// The pointers lead into the tables and are good as long as those are.
std::vector<const Row*> MainLine(const World& world) {
    std::vector<const Row*> line;
    for (const Row& row : world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "main") line.push_back(&row);
    std::ranges::sort(line, {}, [](const Row* row) { return row->Integer("SortOrder"); });
    return line;
}

// The prefix keeps claims apart from the counters of events, which lie in the same map.
std::string ClaimOf(const Row& task) {
    return "claimed/" + task.Text("TaskCode");
}

// Walks down the line with a balance: a claimed task passed is one fewer on the wrong side, an
// unclaimed one is one more. The place behind the lowest balance wins. With 1 and 2 of four
// claimed it runs -1, -2, -1, 0, which gives 3; with none claimed it stays at 1.
Count Reached(const World& world, const Player& player) {
    Count reached = 1, wrong = 0, fewest = 0;
    for (const Row* row : MainLine(world)) {
        wrong += player.counts.contains(ClaimOf(*row)) ? -1 : 1;
        // A tie goes on to the later place. With 1 and 3 claimed and 2 not, the balance runs -1,
        // 0, -1, and the answer is 4.
        if (wrong > fewest) continue;
        fewest = wrong;
        reached = row->Integer("SortOrder") + 1;
    }
    return reached;
}

const Row* NextTask(const World& world, const Player& player, Count place) {
    const Row* passed = nullptr;
    for (const Row* row : MainLine(world)) {
        if (player.counts.contains(ClaimOf(*row))) continue;
        if (row->Integer("SortOrder") >= place) return row;
        // Only the earliest of those passed over is kept, for the case that nothing is left from
        // the place on.
        if (!passed) passed = row;
    }
    return passed;
}

// An open task that lies before the reached place is itself not done yet, so it takes one off:
// with 1 and 3 claimed and 2 open, Reached says 4 and this says 3.
Count PlaceWith(const World& world, const Player& player, const Row& open) {
    const Count reached = Reached(world, player);
    return open.Integer("SortOrder") < reached ? reached - 1 : reached;
}

Count HappenedBefore(const Player& player, const Row& task) {
    if (task.Integer("CountsAll") == 0) return 0;
    // Only the first event of the list is looked up, so a task with CountsAll needs at least one
    // there.
    const std::string event(task.Json("TriggerEventTypes").at(0).as_string());
    // Builds the key under which Happened counts: the event alone, or with "/" and the scene or
    // friend behind it.
    const std::string with = task.Text("TriggerSceneCode") + task.Text("TriggerFriendCode");
    const auto count = player.counts.find(with.empty() ? event : event + "/" + with);
    return count == player.counts.end() ? 0 : std::min(count->second, task.Integer("TargetValue"));
}

// The id comes from the counter that dispatches and trainings use too. The reference points into
// player.tasks and is good only until that list changes.
const Task& OpenTask(World& world, Player& player, const Row& row, Count place) {
    Task task{.id = ++world.state.lastId,
              .templateId = static_cast<int>(row.Integer("TemplateID")),
              .progress = static_cast<int>(HappenedBefore(player, row)),
              .createdAt = world.Now(),
              .code = row.Text("TaskCode"),
              .place = static_cast<int>(place)};
    // What happened before may already suffice: with a target of 3 and 5 counted, progress starts
    // at 3 and the task opens as Done, without a message.
    if (task.progress >= row.Integer("TargetValue")) task.status = Task::Done;
    return player.tasks.emplace_back(task);
}

// Sets the claims to fit the place: all before it claimed, all from it on not. Null when the line
// has nothing at or behind it.
const Task* OpenMainTask(World& world, Player& player, Count sortOrder) {
    for (const Row* row : MainLine(world))
        if (row->Integer("SortOrder") < sortOrder)
            player.counts[ClaimOf(*row)] = 1;
        else
            player.counts.erase(ClaimOf(*row));
    const Row* row = NextTask(world, player, sortOrder);
    return row ? &OpenTask(world, player, *row, row->Integer("SortOrder")) : nullptr;
}

void RenewDailyTasks(World& world, Player& player) {
    const std::string today = Day(world.Now());
    if (player.dailyTasksOn == today) return;
    player.dailyTasksOn = today;
    // Unclaimed rewards of yesterday go as well.
    std::erase_if(player.tasks, [&](const Task& task) { return !IsMain(world, task); });
    for (const Row& row : world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "daily" && row.Integer("IsActive") != 0) OpenTask(world, player, row, 0);
}

// A claimed main task does not count, so a finished line gives AfterMainLine although its last
// task is still listed.
Count MainTaskOrder(const World& world, const Player& player) {
    for (const Task& task : player.tasks)
        if (IsMain(world, task) && task.status != Task::Claimed) return task.place;
    return AfterMainLine;
}

// The counters rise whether or not a task is waiting, since HappenedBefore reads them for tasks
// that open later.
void Happened(World& world, Player& player, const Happening& happening) {
    player.counts[happening.event] += happening.count;
    if (!happening.scene.empty()) player.counts[happening.event + "/" + happening.scene] += happening.count;
    if (!happening.friendCode.empty()) player.counts[happening.event + "/" + happening.friendCode] += happening.count;

    for (Task& task : player.tasks) {
        const Row& row = TemplateOf(world, task);
        const std::string scene = row.Text("TriggerSceneCode"), friendCode = row.Text("TriggerFriendCode");
        // The quotes make the whole name match, so that "evt.training" is not found within
        // "evt.training.finished". An empty scene or friend in the row accepts every one.
        const bool counts = row.Text("TriggerEventTypes").find('"' + happening.event + '"') != std::string::npos &&
                            (scene.empty() || scene == happening.scene) &&
                            (friendCode.empty() || friendCode == happening.friendCode);
        if (!counts || task.status != Task::Open) continue;
        const Count target = row.Integer("TargetValue");
        // Never beyond the target: progress 2 and a count of 5 make 3 of 3.
        task.progress = static_cast<int>(std::min(task.progress + happening.count, target));
        world.Tell(player, "TASK_PROGRESS",
                   {{"taskId", task.id},
                    {"currentProgress", task.progress},
                    {"targetValue", target},
                    {"progressVersion", task.progress}});
        if (task.progress < target) continue;
        task.status = Task::Done;
        world.Tell(player, "TASK_COMPLETED", {{"taskId", task.id}});
    }

    TellOfAchievements(world, player, happening);
}

}  // namespace localserver
