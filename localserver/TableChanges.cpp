#include "localserver/TableChanges.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "localserver/rules/Friends.h"
#include "localserver/rules/Tasks.h"

namespace localserver {

namespace {

// A task keeps its code when the rows are numbered anew. Older files know only the number.
const Row& TemplateOf(const World& world, const Task& task) {
    return task.code.empty() ? world.tables.Find("TaskTemplates", "TemplateID", task.templateId)
                             : world.tables.Find("TaskTemplates", "TaskCode", task.code);
}

// Older files do not say what he has claimed: all before his place, or before what he has not done if that is lost,
// too.
bool HasDone(const Player& player, const Row& row) {
    const auto count = player.counts.find(std::string(row.Json("TriggerEventTypes").at(0).as_string()));
    return count != player.counts.end() && count->second >= row.Integer("TargetValue");
}

void FollowTasks(World& world, Player& player) {
    Count place = 0;  // in the line as it was
    bool isOpen = false, isOver = false;
    std::erase_if(player.tasks, [&](Task& task) {
        const Row& row = TemplateOf(world, task);
        if (!row) {
            place = std::max<Count>(place, task.place);
            return true;
        }
        const bool isMain = row.Text("TaskCategory") == "main", isClaimed = task.status == Task::Claimed;
        task.templateId = static_cast<int>(row.Integer("TemplateID"));
        task.code = row.Text("TaskCode");
        if (!isMain) task.place = 0;
        if (isMain && task.place == 0) task.place = static_cast<int>(row.Integer("SortOrder"));
        // Another task may have come to this one's code, and what it asks for may happen only once.
        task.progress = std::max(task.progress, static_cast<int>(HappenedBefore(player, row)));
        if (task.status == Task::Open && task.progress >= row.Integer("TargetValue")) task.status = Task::Done;
        if (isMain) place = task.place + isClaimed;
        (isClaimed ? isOver : isOpen) |= isMain;
        return false;
    });

    const auto line = MainLine(world);
    const auto isKnown = [&](const Row* row) { return player.counts.contains(ClaimOf(*row)); };
    const auto isClaim = [](const auto& count) { return count.first.starts_with("claimed/"); };
    if (std::ranges::none_of(player.counts, isClaim))  // a file from before they were kept
        for (const Row* row : line) {
            if (place > 0 ? row->Integer("SortOrder") >= place : !HasDone(player, *row)) break;
            player.counts[ClaimOf(*row)] = 1;
        }
    for (Task& task : player.tasks) {
        if (task.place == 0 || task.status == Task::Claimed) continue;
        const Row& open = TemplateOf(world, task);
        const Count nearest = PlaceWith(world, player, open), from = std::min<Count>(task.place, nearest);
        const auto next = std::ranges::find_if(
            line, [&](const Row* row) { return row != &open && !isKnown(row) && row->Integer("SortOrder") >= from; });
        task.place = static_cast<int>(std::max<Count>(task.place, nearest));
        if (next != line.end())  // he would pass it
            task.place = std::min(task.place, static_cast<int>((*next)->Integer("SortOrder")));
    }
    if (isOpen) return;

    const Row* next = NextTask(world, player, Reached(world, player));
    if (!next && isOver) return;
    std::erase_if(player.tasks, [](const Task& task) { return task.place > 0; });
    const Row& open = next ? *next : *line.back();
    OpenTask(world, player, open, PlaceWith(world, player, open));
    if (!next) player.tasks.back().status = Task::Claimed;  // by which everybody knows that the line is finished
}

// Who is no longer in the tables is out of town: nobody sees him, and he comes back as he was with his row.
void FollowPeople(World& world, Player& player) {
    std::vector<Relation> known = std::exchange(player.relations, {});
    std::ranges::move(std::exchange(player.away, {}), std::back_inserter(known));
    for (Relation& relation : known) {
        const bool isHere(Character(world, relation));
        (isHere ? player.relations : player.away).push_back(std::move(relation));
    }
    for (Relation& relation : player.away) CallOff(world, player, relation);
}

// An answer keeps its id when others come or go above it. If it is gone, the one in its place counts as given: an
// answer pays once a day. A question that is gone makes room for another, unless it was answered.
void FollowChats(const World& world, Player& player) {
    for (Relation& relation : player.relations) {
        const auto choices = Choices(world, relation.topicId);
        if (choices.empty()) {
            relation.topicId = 0;
            if (relation.position == 0) relation.chatDay.clear();
        } else if (relation.position > 0) {
            const auto id = [](const Row* row) { return row->Integer("ChoiceID"); };
            const auto given = std::ranges::find(choices, relation.choiceId, id);
            relation.position =
                static_cast<int>(given != choices.end() ? given - choices.begin() + 1
                                                        : std::min<std::ptrdiff_t>(relation.position, choices.size()));
        }
    }
}

// Older files know claimed achievements and purchases by the numbers of their rows.
void ReadNumbers(const Tables& tables, Player& player) {
    const auto code = [&](const char* section, const char* column, const char* number, const std::string& name) {
        const Row& row = tables.Find(section, number, name);
        return tables.Find(section, column, name) || !row ? name : row.Text(column);
    };
    for (std::string& name : player.achievements)
        name = code("game_achievement_templates", "Achievement_code", "Achievement_id", name);
    for (auto& [name, purchases] : std::exchange(player.purchases, {}))
        player.purchases[code("ShopOffers", "ItemCode", "ShopID", name)] = std::move(purchases);
}

void FollowThings(const World& world, Player& player) {
    const Tables& tables = world.tables;
    if (!player.rank.empty() && !tables.Find("RankLevels", "Code", player.rank)) {
        const Row& highest = tables.Rows("RankLevels").back();  // his D raise him again, as far as there are ranks
        player.rank = highest.Text("Code");
        player.worldLevel = std::min(player.worldLevel, static_cast<int>(highest.Integer("WorldLevel")));
    }
    if (!tables.Find("Fashions", "ID", player.fashion)) player.fashion = 0;
    const Row& last = tables.Rows("StageLevels").back();  // who was beyond it has filled it
    if (player.stage.level > last.Integer("Level")) {
        const int desks = static_cast<int>(last.Integer("Tables"));
        player.stage = {static_cast<int>(last.Integer("Level")), desks, desks * Stage::SeatsAtATable};
    }
    // What a letter still holds of a thing that is gone lies with the rest of it in his bag.
    for (Mail& mail : player.mails)
        std::erase_if(mail.attachment, [&](const auto& thing) {
            if (tables.Find("ItemData", "ItemCode", thing.first)) return false;
            if (mail.status != Mail::Claimed) player.bag[thing.first] += thing.second;
            return true;
        });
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

void FollowTables(World& world, Player& player) {
    ReadNumbers(world.tables, player);
    FollowTasks(world, player);
    FollowPeople(world, player);
    FollowChats(world, player);
    FollowThings(world, player);
}

void FollowTables(World& world) {
    for (Player& player : world.state.players) FollowTables(world, player);
    world.pushes.clear();  // nobody is there to hear of it
}

}  // namespace localserver
