#include "localserver/TableChanges.h"

#include <algorithm>

#include "localserver/rules/Friends.h"

namespace localserver {

namespace {

// The places of the main line, in order.
std::vector<const Row*> MainLine(const World& world) {
    std::vector<const Row*> line;
    for (const Row& row : world.tables.Rows("TaskTemplates"))
        if (row.Text("TaskCategory") == "main") line.push_back(&row);
    std::ranges::sort(line, {}, [](const Row* row) { return row->Integer("SortOrder"); });
    return line;
}

// A task keeps its code when the rows are numbered anew. Older files know only the number.
const Row& TemplateOf(const World& world, const Task& task) {
    return task.code.empty() ? world.tables.Find("TaskTemplates", "TemplateID", task.templateId)
                             : world.tables.Find("TaskTemplates", "TaskCode", task.code);
}

// Who has lost his place, and nobody knows it any more, goes on at the first task that he has not done.
bool HasDone(const Player& player, const Row& row) {
    const auto count = player.counts.find(std::string(row.Json("TriggerEventTypes").at(0).as_string()));
    return count != player.counts.end() && count->second >= row.Integer("TargetValue");
}

void FollowTasks(World& world, Player& player) {
    Count next = 0;  // his next place in the main line, if no task of it is open
    bool isOpen = false, hasClaimed = false;
    std::erase_if(player.tasks, [&](Task& task) {
        const Row& row = TemplateOf(world, task);
        if (!row) {
            next = std::max<Count>(next, task.place);
            return true;
        }
        const bool isMain = row.Text("TaskCategory") == "main";
        task.templateId = static_cast<int>(row.Integer("TemplateID"));
        task.code = row.Text("TaskCode");
        task.place = isMain ? static_cast<int>(row.Integer("SortOrder")) : 0;
        if (task.status == Task::Open && task.progress >= row.Integer("TargetValue")) task.status = Task::Done;
        if (isMain && task.status == Task::Claimed)
            next = task.place + 1, hasClaimed = true;
        else
            isOpen |= isMain;
        return false;
    });
    if (isOpen) return;

    const auto line = MainLine(world);
    const auto place = std::ranges::find_if(
        line, [&](const Row* row) { return next > 0 ? row->Integer("SortOrder") >= next : !HasDone(player, *row); });
    const bool isOver = place == line.end();
    if (isOver && hasClaimed) return;  // he has finished the line, and it has not grown
    std::erase_if(player.tasks, [](const Task& task) { return task.place > 0; });
    OpenMainTask(world, player, (isOver ? line.back() : *place)->Integer("SortOrder"));
    if (isOver) player.tasks.back().status = Task::Claimed;  // by which everybody knows that the line is finished
}

// An answer keeps its id when others come or go above it. If it is gone, the question is open again; one that is gone
// itself makes room for another on the same day.
void FollowChats(const World& world, Player& player) {
    for (Relation& relation : player.relations) {
        const auto choices = Choices(world, relation.topicId);
        if (relation.position > 0 && relation.choiceId > 0) {
            const auto id = [](const Row* row) { return row->Integer("ChoiceID"); };
            const auto given = std::ranges::find(choices, relation.choiceId, id);
            relation.position = given == choices.end() ? 0 : static_cast<int>(given - choices.begin()) + 1;
        }
        if (relation.position > std::ssize(choices)) relation.position = 0;
        if (choices.empty()) relation.topicId = 0, relation.chatDay.clear();
    }
}

void FollowThings(const World& world, Player& player) {
    const Tables& tables = world.tables;
    if (!tables.Find("Fashions", "ID", player.fashion)) player.fashion = 0;
    const int levels = static_cast<int>(tables.Rows("StageLevels").size());
    if (player.stage.level > levels) player.stage = {levels, 1, 0};
    for (auto& [id, venue] : player.venues)
        if (const Row& scene = tables.Find("StageScenes", "SceneID", id))
            venue.level = static_cast<int>(std::min<Count>(venue.level, scene.Integer("Levels")));
    std::erase_if(player.matches,
                  [&](const Match& match) { return !tables.Find("StageScenes", "SceneID", match.sceneId); });
    // The lesson costs nothing more, and another film of its topic ends it.
    for (Training& training : player.trainings) {
        if (tables.Find("TrainVideos/StoryTriggerData", "VideoID", training.videoId)) continue;
        const Row& other = tables.Find("TrainVideos/StoryTriggerData", "TopicID", training.topicId);
        const Row& any = tables.Rows("TrainVideos/StoryTriggerData").front();
        training.videoId = static_cast<int>((other ? other : any).Integer("VideoID"));
        training.topicId = static_cast<int>((other ? other : any).Integer("TopicID"));
    }
}

}  // namespace

void FollowTables(World& world) {
    for (Player& player : world.state.players) {
        FollowTasks(world, player);
        FollowChats(world, player);
        FollowThings(world, player);
    }
    world.pushes.clear();  // nobody is there to hear of it
}

}  // namespace localserver
