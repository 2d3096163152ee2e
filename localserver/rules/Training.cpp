/*
 * Runs the trainings of the player and of his downlines. Start checks the video, takes the item
 * and puts a training into player.trainings; when its time is over, FinishTrainings announces the
 * video, and MarkWatched pays out and removes the training. Both kinds share this path: an own
 * training has relationId 0, the other the id of the member. Own ones also raise
 * player.starTrainings, which TrainingProgress holds against the row of the next star.
 */
#include <algorithm>

#include "localserver/Directory.h"
#include "localserver/rules/Friends.h"

// Training takes an item and time, then waits for its video; who has watched it is better by it. Enough trainings open
// the quiz of the next star.
namespace localserver {

namespace {

// In seconds: ten minutes before bonuses, and one minute that no bonus can undercut.
constexpr Time TrainingTakes = 10 * 60, ShortestTraining = 60;
constexpr int Downline = Training::Downlines, Own = Training::Own;

const std::vector<Row>& Videos(const World& world) {
    return world.tables.Rows("TrainVideos/StoryTriggerData");
}

// An empty row for an unknown id. Its IsActive reads 0, by which Start refuses it.
const Row& VideoOf(const World& world, Count videoId) {
    return world.tables.Find("TrainVideos/StoryTriggerData", "VideoID", videoId);
}

// "Topic_Title" without the topic.
std::string Title(const Row& video) {
    const std::string name = video.Text("VideoName");
    // Cuts at the first "_". Without one, find gives npos, and npos + 1 is 0, so the whole name is
    // returned.
    return name.substr(name.find('_') + 1);
}

// Unless the table knows better, the film of the same name.
std::string Url(const Row& video) {
    if (std::string url = video.Text("VideoUrl"); !url.empty()) return url;
    std::string name = video.Text("VideoName");
    // Only the copy is changed: "Topic_Title" is looked for as "Topic Title".
    std::ranges::replace(name, '_', ' ');
    return Directory::FilmAddress(name);
}

// What a topic is good for.
const char* SideOf(Count topicId) {
    // The sides take turns by number: topic 4 is "iq", 5 is "eq", 6 is "aq". MarkWatched tells
    // them apart by the first letter, so the three must keep different ones.
    return topicId % 3 == 1 ? "iq" : topicId % 3 == 2 ? "eq" : "aq";
}

// Only tasks still Open count; once the task is Done, this reason to train for him is gone.
bool IsWantedByTask(const World& world, const Player& player, const Relation& relation) {
    return std::ranges::any_of(player.tasks, [&](const Task& task) {
        const Row& row = world.tables.Find("TaskTemplates", "TemplateID", task.templateId);
        return task.status == Task::Open && row.Text("TriggerFriendCode") == relation.friendCode;
    });
}

// Where he falls shortest of somebody whose heart is full, or whom his task is about; none when nobody asks for more
// than he has.
std::string SideToTrain(const World& world, const Player& player) {
    const Quotients own = QuotientsOf(world, player);
    std::string side;
    // Starting from 0 leaves out everybody who asks for no more than the player has.
    double most = 0;
    for (const Relation& relation : player.relations) {
        const std::string asked = Character(world, relation).Text("Category");
        const double gap = SideOf(QuotientsOf(world, relation), asked) - SideOf(own, asked);
        // A later one must ask for strictly more, so the first of equals stays. If one is 2 ahead
        // in "iq" and another 4 ahead in "eq", the answer is "eq".
        if (relation.status == Relation::Downline || asked.empty() || gap <= most) continue;
        if (relation.metric < FullMetric && !IsWantedByTask(world, player, relation)) continue;
        most = gap;
        side = asked;
    }
    return side;
}

bool Watched(const Player& player, const Row& video) {
    const auto& watched = player.watchedVideos;
    return std::find(watched.begin(), watched.end(), video.Integer("VideoID")) != watched.end();
}

// At the very second of finishesAt it is already "video", as MarkWatched then accepts it.
const char* Phase(const World& world, const Training& training) {
    return training.finishesAt > world.Now() ? "training" : "video";
}

Training& Start(Call& call, int type, int relationId, const std::string& itemCode) {
    const Row& video = VideoOf(call.world, call.Integer("videoId"));
    // The topic must be that of the video, because it is stored and later decides which side
    // gains.
    if (video.Integer("TopicID") != call.Integer("topicId") || video.Integer("IsActive") == 0)
        throw Refusal{"TrainingMessages.VIDEO_UNKNOWN"};
    // One at a time for each member, and one for the player himself, whose relationId is 0.
    // Trainings of different members may run side by side.
    for (const Training& training : call.player.trainings)
        if (training.type == type && training.relationId == relationId)
            throw Refusal{"TrainingMessages.ALREADY_TRAINING"};
    Take(call.player, itemCode, 1);
    Training& training = call.player.trainings.emplace_back();
    training.id = ++call.world.state.lastId;
    training.type = type;
    training.relationId = relationId;
    training.topicId = static_cast<int>(call.Integer("topicId"));
    training.videoId = static_cast<int>(call.Integer("videoId"));
    // Remembered so that CallOff can give it back.
    training.itemCode = itemCode;
    training.startedAt = call.world.Now();
    const Bonuses bonuses = BonusesOf(call.world, call.player);
    // The percentage comes off first, then the minutes. If 600 seconds remain and 12 minutes come
    // off, that is -120, which the next line lifts to 60.
    const Time takes = Raised(TrainingTakes, -bonuses.trainingPercent) - bonuses.trainingMinutes * 60;
    training.finishesAt = training.startedAt + std::max(takes, ShortestTraining);
    return training;
}

// Describes a training that is still in the list, hence not yet paid: videoWatched and
// rewardGranted are false here, and MarkWatched overwrites them in its answer.
json::object View(const World& world, const Training& training) {
    const Row& video = VideoOf(world, training.videoId);
    return {{"trainingId", training.id},
            {"trainingType", training.type},
            {"relationId", std::to_string(training.relationId)},
            {"phase", Phase(world, training)},
            {"videoWatched", false},
            {"rewardGranted", false},
            {"finishAt", Moment(training.finishesAt)},
            {"remainingSeconds", std::max<Time>(0, training.finishesAt - world.Now())},
            {"topicId", training.topicId},
            {"topicTitle", video.Text("TopicName")},
            {"videoId", training.videoId},
            {"videoTitle", Title(video)},
            {"videoUrl", Url(video)},
            {"durationSeconds", training.finishesAt - training.startedAt}};
}

json::value TrainDownline(Call& call) {
    const auto& relations = call.player.relations;
    const auto relation = std::find_if(relations.begin(), relations.end(),
                                       [&](const Relation& one) { return one.id == call.Integer("relationId"); });
    if (relation == relations.end() || relation->status != Relation::Downline)
        throw Refusal{"TrainingMessages.NOT_A_DOWNLINE"};
    const std::string code = call.Text("itemCode");
    // The caller chooses the item for a downline, so its kind is checked here. For an own training
    // the row of the video names it.
    if (!code.starts_with("022")) throw Refusal{"AssetMessages.ITEM_NOT_USABLE"};
    // Start has to run before the two lines below, so that the quantity told is what is left after
    // paying.
    json::object answer = View(call.world, Start(call, Downline, relation->id, code));
    answer["progress"] = TrainingProgress(call);
    answer["remainQuantity"] = Owned(call.player, code);
    return answer;
}

json::value ActiveTrainings(Call& call) {
    json::array active;
    for (const Training& training : call.player.trainings) {
        if (training.type != Downline) continue;
        // Finds the member for his name and zone. A training whose relation is gone is not listed.
        for (const Relation& relation : call.player.relations) {
            if (relation.id != training.relationId) continue;
            const Row& row = call.world.tables.Find("Friends", "FriendCode", relation.friendCode);
            json::object view = View(call.world, training);
            view["friendId"] = row.Text("FriendID");
            view["friendCode"] = relation.friendCode;
            view["friendName"] = row.Text("FriendName");
            view["startTime"] = Moment(training.startedAt);
            view["finishTime"] = view["expectedFinishTime"] = view["finishAt"];
            view["remainSeconds"] = view["remainingSeconds"];
            view["status"] = 0;
            view["zone"] = relation.zone;
            view["itemCode"] = training.itemCode;
            // The length of the film itself, whereas durationSeconds from View is how long the
            // training takes.
            view["videoDurationSeconds"] = VideoOf(call.world, training.videoId).Integer("DurationSeconds");
            active.push_back(std::move(view));
        }
    }
    return active;
}

// The video is over: the training pays out and is gone.
json::value MarkWatched(Call& call, int type) {
    Player& player = call.player;
    // The kind must match as well, so that the call for own trainings cannot finish one of a
    // downline, or the other way round.
    const auto training = std::find_if(player.trainings.begin(), player.trainings.end(), [&](const Training& one) {
        return one.id == call.Integer("trainingId") && one.type == type;
    });
    if (training == player.trainings.end()) throw Refusal{"TrainingMessages.TRAINING_NOT_FOUND"};
    if (training->finishesAt > call.world.Now()) throw Refusal{"TrainingMessages.NOT_FINISHED"};
    // Another video may have been watched than the one chosen. It replaces the id, which goes into
    // the answer and the watched list; topicId stays, so the gain still goes to the side picked at
    // the start.
    if (const Row& other = VideoOf(call.world, call.Integer("videoId")); other)
        training->videoId = static_cast<int>(other.Integer("VideoID"));

    // Grows with the player's own star, also when a downline is trained: 2 at star 1, 4 at star 3.
    const Count gain = 1 + player.starLevel;
    json::object gains = {{"iq", 0}, {"eq", 0}, {"aq", 0}};
    const char* const stat = SideOf(training->topicId);
    gains[stat] = gain;
    // Points to the player's value for the side by its first letter. It is written only for an own
    // training.
    double* const own = stat[0] == 'i' ? &player.iq : stat[0] == 'e' ? &player.eq : &player.aq;
    if (type == Own) *own += static_cast<double>(gain);
    // Raises the same side of the trained member. An own training carries 0 and finds nobody, as
    // long as no relation has that id.
    for (Relation& relation : player.relations) {
        if (relation.id != training->relationId) continue;
        *(stat[0] == 'i' ? &relation.iq : stat[0] == 'e' ? &relation.eq : &relation.aq) += gain;
        // From the first one on, Prospects lets the member bring D home.
        ++relation.trainings;
    }

    // Each video is entered once, so the size of this list counts different videos.
    // TrainingProgress reports it.
    if (!Watched(player, VideoOf(call.world, training->videoId))) player.watchedVideos.push_back(training->videoId);
    // Counts every own training towards the next star, even with a video seen before.
    if (type == Own) ++player.starTrainings;
    // The view is made while the training still exists. The lines below turn it into that of a
    // finished one.
    json::object answer = View(call.world, *training);
    answer["phase"] = "completed";
    answer["videoWatched"] = answer["rewardGranted"] = true;
    answer["statGains"] = gains;
    answer["activityStatus"] = 0;
    answer["trainingStageCount"] = player.starTrainings;
    call.world.Tell(player, type == Own ? "TRAINING_FINISHED" : "FRIEND_TRAINING_FINISHED",
                    {{"trainingType", type},
                     {"trainingId", training->id},
                     {"relationId", std::to_string(training->relationId)},
                     {"statGains", gains},
                     {"pendingVideo", false},
                     {"phase", "completed"}});
    // From here on `training` points to nothing, so the answer and the message had to be ready. A
    // second call with this id is refused as not found, which keeps it from paying twice.
    player.trainings.erase(training);
    // Comes after the gains and the counts are in place, so that whatever reacts to the event sees
    // the new state.
    Happened(call.world, player, {.event = "evt.training.finished"});
    return answer;
}

json::value MarkDownlineWatched(Call& call) {
    return MarkWatched(call, Downline);
}
json::value MarkOwnWatched(Call& call) {
    return MarkWatched(call, Own);
}

// The first own training is the only one, as Start refuses a second. The answer is null when there
// is none.
json::value CurrentTraining(Call& call) {
    for (const Training& training : call.player.trainings) {
        if (training.type != Own) continue;
        json::object view = View(call.world, training);
        view["progress"] = TrainingProgress(call);
        return view;
    }
    return nullptr;
}

json::value OwnProgress(Call& call) {
    return TrainingProgress(call);
}

json::value Topics(Call& call) {
    json::array topics;
    for (const Row& topic : call.world.tables.Rows("TrainTopics")) {
        if (topic.Integer("IsActive") == 0) continue;
        // Begin and end must come from the same list. They do because Videos returns a reference;
        // with a copy they would belong to two.
        const auto videos = std::count_if(Videos(call.world).begin(), Videos(call.world).end(), [&](const Row& video) {
            return video.Integer("TopicID") == topic.Integer("TopicID");
        });
        topics.push_back({{"topicId", topic.Integer("TopicID")},
                          {"topicTitle", topic.Text("TopicName")},
                          {"applicableStars", topic.Text("ApplicableStars")},
                          {"videoCount", videos}});
    }
    return topics;
}

json::value VideosOfTopic(Call& call) {
    json::array videos;
    for (const Row& video : Videos(call.world)) {
        if (video.Integer("TopicID") != call.Integer("topicId")) continue;
        // The sortOrder is the position in this answer, counted from 1: the size is read before
        // the video is added.
        videos.push_back({{"videoId", video.Integer("VideoID")},
                          {"videoTitle", Title(video)},
                          {"videoUrl", Url(video)},
                          {"durationSeconds", video.Integer("DurationSeconds")},
                          {"sortOrder", videos.size() + 1},
                          {"trainItemCode", video.Text("item")},
                          {"watched", Watched(call.player, video)}});
    }
    return videos;
}

json::value SelectTraining(Call& call) {
    // An unknown video gives an empty code here. Start refuses the video before it takes the item,
    // so the code is not used then.
    const std::string code = VideoOf(call.world, call.Integer("videoId")).Text("item");
    json::object answer = View(call.world, Start(call, Own, 0, code));
    answer["remainQuantity"] = Owned(call.player, code);
    return answer;
}

json::value VideoLibrary(Call& call) {
    json::array library;
    // Lists inactive videos too, with a flag that says so. The numbering runs through all topics,
    // unlike that of VideosOfTopic.
    for (const Row& video : Videos(call.world)) {
        const Row& topic = call.world.tables.Find("TrainTopics", "TopicID", video.Integer("TopicID"));
        library.push_back({{"videoId", video.Integer("VideoID")},
                           {"titleI18n", {{"zh", Title(video)}}},
                           {"videoUrl", Url(video)},
                           {"durationSeconds", video.Integer("DurationSeconds")},
                           {"topicId", video.Integer("TopicID")},
                           {"sortOrder", library.size() + 1},
                           {"isActive", video.Integer("IsActive")},
                           {"createdAt", TablesWrittenAt},
                           {"updatedAt", TablesWrittenAt},
                           {"watched", Watched(call.player, video)},
                           {"topic",
                            {{"topicId", topic.Integer("TopicID")},
                             {"titleI18n", {{"zh", topic.Text("TopicName")}}},
                             {"applicableStars", topic.Text("ApplicableStars")},
                             {"sortOrder", topic.Integer("SortOrder")},
                             {"isActive", topic.Integer("IsActive")},
                             {"createdAt", TablesWrittenAt},
                             {"updatedAt", TablesWrittenAt}}}});
    }
    return library;
}

}  // namespace

// The two calls that mark a video as watched lead to the same code and differ only in the kind of
// training they look for.
std::span<const Endpoint> TrainingEndpoints() {
    static constexpr Endpoint table[] = {
        {"POST", "/game/friend/train", "relationId i, itemCode s, topicId i, videoId i", TrainDownline},
        {"GET", "/game/friend/training/active", "", ActiveTrainings},
        {"POST", "/game/friend/training/mark-video-watched", "trainingId i, topicId i?, videoId i?",
         MarkDownlineWatched},
        {"GET", "/game/training/current", "", CurrentTraining},
        {"POST", "/game/training/mark-video-watched", "trainingId i", MarkOwnWatched},
        {"GET", "/game/training/progress", "", OwnProgress},
        {"GET", "/game/training/topics", "", Topics},
        {"GET", "/game/training/topics/{topicId}/videos", "topicId i", VideosOfTopic},
        {"POST", "/game/training/select", "topicId i, videoId i", SelectTraining},
        {"GET", "/game/training/videos", "", VideoLibrary},
    };
    return table;
}

// An empty row when the table has no higher star. TrainingProgress has to test for that.
const Row& NextStar(const Call& call) {
    return call.world.tables.Find("Stars", "Star", call.player.starLevel + 1);
}

json::object TrainingProgress(Call& call) {
    const Player& player = call.player;
    const Row& star = NextStar(call);
    const std::string side = SideToTrain(call.world, player);
    const Row* next = nullptr;
    // Takes the first video of the wanted side, or of any side if none is wanted, and gives it up
    // only for an unwatched one when it has been watched itself. So with A and B watched and C and
    // D not, it is C; when all are watched, it stays with A.
    for (const Row& video : Videos(call.world))
        if ((side.empty() || side == SideOf(video.Integer("TopicID"))) &&
            (!next || (Watched(player, *next) && !Watched(player, video))))
            next = &video;
    // Without a next star the required count reads 0, which any number reaches, so starQuizReady
    // asks for the row first. With 5 required, the fifth own training makes it true.
    return {{"currentStar", player.starLevel},
            {"starTargetTrainingCount", star.Integer("Trainings")},
            {"starCompletedTrainingCount", player.starTrainings},
            {"starQuizReady", star && player.starTrainings >= star.Integer("Trainings")},
            {"nextTopicId", next ? next->Integer("TopicID") : 0},
            {"nextVideoId", next ? next->Integer("VideoID") : 0},
            {"starCumulativeTrainingCount", player.watchedVideos.size()},
            {"starCumulativeTrainingRequired", star.Integer("Trainings")},
            {"starTrainingBonus", player.starLevel - 1}};
}

// Announces each training once when its video can be watched; `told` stops a repeat. It pays
// nothing and leaves the training in the list, where it waits for MarkWatched.
void FinishTrainings(World& world, Player& player) {
    for (Training& training : player.trainings) {
        if (training.told || training.finishesAt > world.Now()) continue;
        training.told = true;
        world.Tell(player, "TRAINING_VIDEO_READY",
                   {{"trainingType", training.type},
                    {"trainingId", training.id},
                    {"relationId", std::to_string(training.relationId)},
                    {"pendingVideo", true},
                    {"phase", "video"}});
    }
}

}  // namespace localserver
