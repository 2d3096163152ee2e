/*
 * Describes caches as text for comparison with the server, and lists the commands that the shared
 * suite runs, with the server state each of them starts from. A `prepare` function edits the
 * server's player directly, `send` calls the service as the game would, and `effect` reduces the
 * account to a number. The ids written by the preparations are the ones the commands send, so the
 * two have to be changed together. The last test starts real work and then changes the server step
 * by step, comparing the caches after each step.
 */
#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingChainSO.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/DispatchRewards.h"
#include "MainGame/Training/TrainingDataService.h"
#include "localserver/rules/Rules.h"

// The team, training, the town, the shop, gear and stories under the troubles of Commands.test.h.
namespace MainGame {
namespace {

using ServerPlayer = localserver::Player;
using ServerWorld = localserver::World;

// ---- The caches

template <class Model>
std::string Printed(const Model& model) {
    // Prints the whole model as JSON, so a field that is written to JSON takes part in the
    // comparison without being named here.
    return WriteJson(model).Print();
}

// The pending totals of both sides stand ahead of the rows, so the text shows a wrong total even
// when each friend is right. The rows keep the display order, which is therefore compared as well.
std::string DescribeRoster(FriendDataService&) {
    const FriendDataCache& cache = FriendDataCache::Current();
    std::string text = Printed(cache.LeftTotalPendingDCount()) + Printed(cache.RightTotalPendingDCount());
    for (const FriendViewData& one : cache.GetAllForDisplay())
        text += fmt::format("\n{} {} status {} zone {} star {} metric {} D {} stats {} {} {}", one.relationId,
                            one.friendId, one.status, one.zone, one.starLevel, one.CurrentMetricValue(),
                            one.pendingDCount, one.iq, one.eq, one.aq);
    return text;
}

// With no dispatch under way the text is empty. Only id, relation and status are compared, not the
// times, so the description does not change while a dispatch merely runs on.
std::string DescribeDispatches(DispatchDataService&) {
    std::string text;
    for (const ActiveDispatchModel& one : DispatchDataCache::Current().ActiveDispatches())
        text += fmt::format("{} {} {}\n", one.dispatchId, one.relationId, one.status);
    return text;
}

StarPromotionService& Promotion() {
    return StarPromotionService::Current();
}

// Training is spread over four fetches, and the mirror counts as fetched only if all of them
// succeed.
TaskOf<bool> FetchTraining() {
    TrainingDataService& training = TrainingDataService::Current();
    // Filling the list starts all four, so they run side by side and the loop below only collects
    // them.
    const std::vector<Answer<bool>> fetches{training.RefreshSelf(), training.RefreshFriendSlots(),
                                            Promotion().RefreshPromotionProgress(), training.RefreshVideoLibrary()};
    bool isWhole = true;
    // `&=` has no short circuit: the later fetches are still awaited after one has failed, so none
    // is left running when the caches are described.
    for (const Answer<bool>& fetch : fetches) isWhole &= co_await fetch;
    co_return isWhole;
}

// Puts the player's own training, the topic statistics, both kinds of progress and the friends'
// slots into one text, since the fetches above fill them together. Without a current training an
// empty model is printed, so having none also compares as a value.
std::string DescribeTraining() {
    const TrainingDataCache& cache = TrainingDataCache::Current();
    const TrainingCurrentModel own = cache.SelfCurrent().value_or(TrainingCurrentModel());
    std::string text =
        fmt::format("{} {} {} {}\n{}\n{}\n", EnumName(cache.SelfPhase()), own.trainingId, own.videoId,
                    cache.TopicStatsDump(), Printed(cache.SelfProgress()), Printed(cache.PromotionProgress()));
    for (const FriendTrainingActiveModel& slot : cache.FriendSlots())
        text += fmt::format("{} {} {} {}\n", slot.trainingId, slot.friendCode, slot.videoId, slot.phase);
    return text;
}

// One sign for each video, in the order of the topics: with two topics of two videos, of which
// only the first has been watched, the text is "x...".
std::string DescribeArchive(ArchivesDataService&) {
    std::string watched;
    for (const ArchivesTopicEntry& topic : ArchivesDataCache::Current().Topics())
        for (const TrainingVideoItemModel& video : topic.Videos) watched += video.watched ? 'x' : '.';
    return watched;
}

TaskOf<bool> FetchScenes() {
    co_return co_await SceneDataService::Current().RefreshFromServer();
}

// One sign for each scene: 'o' is open, '?' could be opened, '.' is neither. Being open is asked
// first, so an open scene shows 'o' whatever `canUnlock` says. An open, an openable and a closed
// scene give "o?.".
std::string DescribeScenes() {
    std::string text;
    for (const SceneDataEntry& scene : SceneDataService::Current().Entries())
        text += scene.isUnlocked ? 'o' : scene.canUnlock ? '?' : '.';
    return text;
}

// Asks through the hub and puts the answer into the cache itself, with no service in between. The
// data is stored before success is looked at, so after a failed fetch there may be no progress to
// describe.
TaskOf<bool> FetchStories() {
    const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
    const auto progress = co_await hub.storyProgress.GetProgress("");
    OnboardingProgressCache::Current().Progress = progress.data;
    co_return progress.IsSuccess();
}

// In any order: of two that are told at once either may arrive first.
std::string DescribeStories() {
    // Works on a copy, so sorting leaves the cache in its own order. There must be progress in the
    // cache by now, because it is read without asking.
    std::vector<std::string> told = OnboardingProgressCache::Current().Progress->completedChains;
    std::ranges::sort(told);
    return Printed(told);
}

// The lambdas ignore the service they are given and read its cache: MirrorOf uses the service for
// the fetch. Training, scenes and stories bring a fetch of their own. The name is the same as in
// the player's tests, which the unnamed namespace allows.
[[maybe_unused]] const bool mirrored = AddMirrors({
    MirrorOf<FriendDataService>("roster", DescribeRoster),
    MirrorOf<DispatchDataService>("dispatches", DescribeDispatches),
    {"training", FetchTraining, DescribeTraining},
    MirrorOf<ArchivesDataService>("archive", DescribeArchive),
    {"scenes", FetchScenes, DescribeScenes},
    MirrorOf<StageDataService>("stage", [](auto&) { return Printed(StageDataCache::Current().Progress()); }),
    MirrorOf<ShopDataService>("shop", [](auto&) { return Printed(ShopDataCache::Current().Items()); }),
    MirrorOf<EquipDataService>("equipment", [](auto&) { return Printed(EquipDataCache::Current().Levels()); }),
    MirrorOf<FashionDataService>("outfit",
                                 [](auto&) { return Printed(FashionDataCache::Current().CurrentFashionId()); }),
    {"stories", FetchStories, DescribeStories},
});

// ---- The commands

constexpr int32_t TrainingId = 77;

// Commands want the relation id, which the server assigns, while the tests know friends by their
// code. The lookup goes to the client's cache, so the roster must have been loaded and must hold
// this friend, or there is nothing to take the id from.
int32_t Member(const char* friendCode = "zsf") {
    return FriendDataCache::Current().TryGetByFriendCode(friendCode)->relationId;
}

// Makes a stage's `prepare` out of a plain edit of the server's world and player. The edit is
// captured by value, because the table keeps the function long after this call has returned.
std::function<void(PlayerStage&)> Arranged(std::function<void(ServerWorld&, ServerPlayer&)> edit) {
    return [edit](PlayerStage& stage) { stage.server.Edit(stage.Number(), edit); };
}

// Two members are home, with D that pairs off against the other zone's.
void DispatchesAreOver(ServerWorld& world, ServerPlayer& player) {
    // The ids follow from the order: the list is empty for "zsf", who gets "d1", and no longer
    // empty for "ltc", who gets "d2". ClaimDispatch sends just these pairs, so the list must be
    // empty at the start, and a third friend would get "d2" again.
    for (const char* code : {"zsf", "ltc"}) {
        localserver::Relation& member = localserver::Befriend(world, player, code);
        member.trainings = 1;
        const std::string id = player.dispatches.empty() ? "d1" : "d2";
        player.dispatches.push_back({.id = id, .relationId = member.id, .asked = 10800, .told = true});
    }
}

// Each of them brings a D that pairs off.
void TwoWaitForAZone(ServerWorld& world, ServerPlayer& player) {
    // Both are without a zone, so that either can be given one: `send` places "zsf", while
    // `sendToAnother` and the screen place "jmy". Whoever changes the codes here must change them
    // there too.
    for (const char* code : {"zsf", "jmy"}) {
        localserver::Relation& member = localserver::Befriend(world, player, code);
        member.zone = RelationZone::None, member.pendingD = 1;
    }
    player.areaD = {{2, 2}};
}

// Replaces whatever trainings the player had by a single one, with the id that MarkVideoWatched
// sends.
void VideoWaits(ServerWorld&, ServerPlayer& player) {
    player.trainings = {{.id = TrainingId, .type = TrainingType::Own, .topicId = 1, .videoId = 1, .told = true}};
}

// Gives "zsf" training 77 and "ltc" training 78, so that MarkFriendVideoWatched has one for `send`
// and another for `sendToAnother`. Trainings that are there already stay. The first pair is
// spelled out because the type of the list is taken from it.
void TwoDownlinesVideosWait(ServerWorld& world, ServerPlayer& player) {
    for (const auto& [id, friendCode] : {std::pair(TrainingId, "zsf"), {TrainingId + 1, "ltc"}})
        player.trainings.push_back({.id = id,
                                    .type = TrainingType::Downline,
                                    .relationId = localserver::Befriend(world, player, friendCode).id,
                                    .topicId = 1,
                                    .videoId = 1,
                                    .told = true});
}

// Kept as a service of the current application, which is how LearnForTheQuiz hands the answers to
// a `send` that captures nothing. Another application has a list of its own, so nothing is carried
// over from one to the next.
std::vector<StarQuizAnswer>& RightAnswers() {
    return Application::Current().Service<std::vector<StarQuizAnswer>>();
}

// Takes the right answers from the server's own table, so the quiz is still passed when the
// questions change. They are cleared first, or a second call would append to the old ones.
void LearnForTheQuiz(PlayerStage& stage) {
    std::vector<StarQuizAnswer>& answers = RightAnswers();
    answers.clear();
    stage.server.Edit(stage.Number(), [&](ServerWorld& world, ServerPlayer&) {
        for (const localserver::Row& row : world.tables.Rows("StarQuestions"))
            if (row.Integer("Star") == 2)
                answers.push_back(
                    {static_cast<int32_t>(answers.size() + 1), static_cast<int32_t>(row.Integer("Answer"))});
    });
}

// Lifts every relation the player has, so a promotion is not held back by the month's D or the
// stars of the team. The player's own side comes from the `changes` of the same case.
void TeamIsStrong(ServerWorld&, ServerPlayer& player) {
    for (localserver::Relation& relation : player.relations) relation.monthlyD = 999, relation.starLevel = 7;
}

// Follows the keys down into the account and gives 1 if the value there is true, else 0.
// SubmitStarQuiz adds this to the star level: at level 1 the sum is 1 before the quiz and 2 once
// it is passed, and a level gained on top would show as well.
std::function<int64_t(const PlayerStage&)> Holds(std::vector<std::string> path) {
    return [path](const PlayerStage& stage) {
        Json place = stage.Account();
        for (const std::string& key : path) place = Json(place[key]);
        return place == Json(true);
    };
}

// The chain is made up on the spot and has nothing but its id, so a case needs no chain from the
// game's data. Two different ids make two reports that do not stand in each other's way.
Sent ReportChain(const char* chainId) {
    OnboardingChainSO chain;
    chain.chainId = chainId;
    return Succeeded(StoryProgressCoordinator::Current().ReportChainCompleted(chain));
}

// Adds up the status numbers of all relations, so the sum moves by as much as any one of them
// does. Converting the same friend a step too far would therefore show, and so would converting
// another one by mistake.
int64_t Promotions(const PlayerStage& stage) {
    int64_t steps = 0;
    const Json relations = stage.Account()["relations"];
    for (const Json& one : *relations.AsList()) steps += one["status"].To<int64_t>().value();
    return steps;
}

TrainingDataService& Training() {
    return TrainingDataService::Current();
}

// The table is built before a test has its stage, so whatever needs a running game sits inside a
// lambda: Member() is looked up when the command is sent or the screen opened, not here. A
// `sendToAnother` is the same command for a different friend, training, chain or guide, and its
// target must be prepared as well as the first. Screens get the same ids through `context`;
// SetZone's is for "jmy", the friend that `send` does not touch.
const CommandCase ProgressCommands[] = {
    {.name = "UnlockByFragment",
     .path = "/game/friend/unlock-by-fragment",
     .like = Rich,
     .send = [] { return Succeeded(FriendDataService::Current().UnlockByFragment("01201", 7)); },
     .effect = InAccount({"bag", "01201"}),
     .told = Told{.screen = PanelType::GateOfOpportunityAction, .taps = {"card_lx/btn_redeem"}}},
    {.name = "SendGift",
     .path = "/game/friend/gift/send",
     .prepare = Arranged(
         [](ServerWorld& world, ServerPlayer& player) { localserver::Befriend(world, player, "zsf").metric = 0; }),
     .send = [] { return Succeeded(FriendDataService::Current().SendGift(Member(), "02101", 1)); },
     .effect = InAccount({"counts", "evt.gift.sent"}),
     .told = Told{.refused = "送礼失败",
                  .screen = PanelType::GiftPanel,
                  .taps = {"send"},
                  .context = [] { return PanelRelationParam{Member()}; }}},
    {.name = "SetZone",
     .path = "/game/friend/{relation}/zone",
     .like = Rich,
     .prepare = Arranged(TwoWaitForAZone),
     .send = [] { return Succeeded(FriendDataService::Current().SetZone(Member(), RelationZone::Left)); },
     .effect = InAccount({"bag", "03301"}),
     .sendToAnother = [] { return Succeeded(FriendDataService::Current().SetZone(Member("jmy"), RelationZone::Left)); },
     .told = Told{.refused = "设置失败，请重试",
                  .screen = PanelType::ChoiceDownlineAreaWindow,
                  .taps = {"toggle_left", "confirm"},
                  .context = [] { return ChoiceDownlineAreaWindowContext{Member("jmy")}; }}},
    {.name = "Convert",
     .path = "/game/friend/{relation}/convert",
     .prepare = Arranged([](ServerWorld& world, ServerPlayer& player) {
         // Both are put back to plain friends with a full measure, whatever they were before, so
         // that `send` can convert the first and `sendToAnother` the second. Promotions then sees
         // each conversion as a rise of the sum.
         for (const char* code : {"zsf", "ltc"}) {
             localserver::Relation& friendly = localserver::Befriend(world, player, code);
             friendly.status = RelationStatus::Friend, friendly.metric = 100;
         }
     }),
     .send = [] { return Succeeded(FriendDataService::Current().Convert(Member())); },
     .effect = Promotions,
     .sendToAnother = [] { return Succeeded(FriendDataService::Current().Convert(Member("ltc"))); }},
    {.name = "CollideD",
     .path = "/game/friend/d-collision",
     .like = Rich,
     .prepare = Arranged([](ServerWorld&, ServerPlayer& player) { player.areaD = {{1, 3}, {2, 2}}; }),
     .send = [] { return Succeeded(FriendDataService::Current().CollideD()); },
     .effect = InAccount({"bag", "03301"}),
     .told = Told{.refused = "D 对碰失败", .screen = PanelType::TeamPanel, .taps = {"btn_claim"}}},
    {.name = "StartDispatch",
     .path = "/game/friend/{relation}/dispatch",
     .like = Rich,
     .send = [] { return Succeeded(DispatchDataService::Current().StartDispatch(std::to_string(Member()), 10800)); },
     .effect = InAccount({"dispatches"}),
     .sendToAnother =
         [] { return Succeeded(DispatchDataService::Current().StartDispatch(std::to_string(Member("ltc")), 10800)); },
     .told = Told{.done = "派遣成功",
                  .refused = "派遣失败",
                  .screen = PanelType::DispatchWindow,
                  .taps = {"btn_go"},
                  .context = [] { return PanelRelationParam{Member()}; }}},
    {.name = "ClaimDispatch",
     .path = "/game/friend/{relation}/dispatch/{dispatch}/claim",
     .like = Rich,
     .prepare = Arranged(DispatchesAreOver),
     .send = [] { return Succeeded(DispatchDataService::Current().ClaimDispatch(std::to_string(Member()), "d1")); },
     .effect = InAccount({"counts", "d"}),
     .sendToAnother =
         [] { return Succeeded(DispatchDataService::Current().ClaimDispatch(std::to_string(Member("ltc")), "d2")); },
     .told = Told{.refused = "领取失败",
                  .found = "奖励已经收好，去背包里看看吧",
                  .screen = PanelType::DispatchFinishWindow,
                  .taps = {"btn_ok"},
                  .context = [] { return DispatchFinishContext{Member(), "d1"}; }}},
    {.name = "SelectVideo",
     .path = "/game/training/select",
     .like = Rich,
     .send = [] { return Succeeded(Training().SelectVideo(1, 1)); },
     .effect = InAccount({"bag", "02201"}),
     .told = Told{.done = "培训开始"}},
    {.name = "MarkVideoWatched",
     .path = "/game/training/mark-video-watched",
     .prepare = Arranged(VideoWaits),
     .send = [] { return Succeeded(Training().MarkVideoWatched(TrainingId)); },
     .effect = InAccount({"starTrainings"})},
    {.name = "TrainFriend",
     .path = "/game/friend/train",
     .like = Rich,
     .send = [] { return Succeeded(Training().TrainFriend(Member(), "02201", 1, 1)); },
     .effect = InAccount({"bag", "02201"}),
     .sendToAnother = [] { return Succeeded(Training().TrainFriend(Member("ltc"), "02201", 1, 1)); },
     .told = Told{.done = "培训开始"}},
    {.name = "MarkFriendVideoWatched",
     .path = "/game/friend/training/mark-video-watched",
     .like = Rich,
     .prepare = Arranged(TwoDownlinesVideosWait),
     .send = [] { return Succeeded(Training().MarkFriendVideoWatched(TrainingId, Member(), 0, 0)); },
     .effect = InAccount({"counts", "evt.training.finished"}),
     .sendToAnother = [] { return Succeeded(Training().MarkFriendVideoWatched(TrainingId + 1, 0, 0, 0)); }},
    {.name = "SubmitStarQuiz",
     .path = "/game/star/quiz/submit",
     .changes = R"({"starLevel":1,"starTrainings":99})",
     .prepare = LearnForTheQuiz,
     .send = [] { return Succeeded(Promotion().SubmitStarQuiz(2, RightAnswers())); },
     .effect = [](const PlayerStage& stage) { return Holds({"quizPassed"})(stage) + InAccount({"starLevel"})(stage); },
     .told = Told{.done = "答题通过", .refused = "答题失败"}},
    {.name = "SubmitPromotion",
     .path = "/game/star/promote",
     .like = Rich,
     .changes = R"({"starLevel":1,"starTrainings":99,"quizPassed":true})",
     .prepare = Arranged(TeamIsStrong),
     .send = [] { return Succeeded(Promotion().SubmitPromotion()); },
     .effect = InAccount({"starLevel"}),
     .told = Told{.done = "晋升成功",
                  .refused = "晋升失败，请稍后重试",
                  .screen = PanelType::PromoteWindow,
                  .taps = {"btn_submit"}}},
    {.name = "UpgradeEquipment",
     .path = "/game/equipment/upgrade",
     .like = Rich,
     .prepare = Arranged([](ServerWorld&, ServerPlayer& player) { player.equipment[3] = 1; }),
     .send = [] { return Succeeded(EquipDataService::Current().Upgrade(3)); },
     .effect = InAccount({"equipment", "3"}),
     .told = Told{.done = "升级成功",
                  .screen = PanelType::EquipUpgradePanel,
                  .taps = {"btn_ok"},
                  .context = [] { return 3; }}},
    {.name = "ChangeFashion",
     .path = "/game/fashion/change",
     .send = [] { return Succeeded(FashionDataService::Current().ChangeFashion(1)); },
     .effect = InAccount({"fashion"}),
     .told = Told()},
    {.name = "ReportStory",
     .path = "/game/story/node/complete",
     .send = [] { return Succeeded(StoryProgressCoordinator::Current().ReportStoryCompleted("初遇陆肖")); },
     .effect = InAccount({"counts", "evt.friend.made"})},
    {.name = "ReportChain",
     .path = "/game/story/node/complete",
     .send = [] { return ReportChain("tea"); },
     .effect = InAccount({"chains"}),
     .sendToAnother = [] { return ReportChain("cake"); }},
    {.name = "ReportGuide",
     .path = "/game/user/guide",
     .send = [] { return Succeeded(GuideReports::Current().Report("dCompensate", "")); },
     .effect = InAccount({"guideIds"}),
     .sendToAnother = [] { return Succeeded(GuideReports::Current().Report("equipAndFashion", "")); }},
};
// The suite itself is shared with the player's commands; the prefix keeps the two sets of cases
// apart, and NameOfCommand names each case after its row.
INSTANTIATE_TEST_SUITE_P(Progress, Commands, testing::ValuesIn(ProgressCommands), NameOfCommand);

// ---- The pushes

TEST(ProgressPushes, LeaveTheCachesAsTheServerIs) {
    PlayerStage stage;
    stage.Enter(Rich);
    stage.LoadCaches();
    // Changes the server and compares right away. A step must therefore tell the player of its
    // change by itself, through the rules or with Tell, since nothing here asks the services to
    // fetch.
    const auto happen = [&](const char* what, std::function<void(ServerWorld&, ServerPlayer&)> edit) {
        SCOPED_TRACE(what);
        stage.server.Edit(stage.Number(), edit);
        stage.ExpectCachesMirrorTheServer();
    };

    // The work is started by real commands, so that client and server both know of it before it
    // ends. These are assertions because the next step takes the first dispatch without asking
    // whether there is one.
    ASSERT_TRUE(stage.Wait(Training().SelectVideo(1, 1)));
    ASSERT_TRUE(stage.Wait(DispatchDataService::Current().StartDispatch(std::to_string(Member()), 60)));
    ASSERT_TRUE(stage.Wait(Training().TrainFriend(Member(), "02201", 1, 2)));
    happen("trainings and a dispatch end", [](ServerWorld& world, ServerPlayer& player) {
        // Rather than wait, the end is moved to the present, and PassTime then lets the rules
        // finish what is due. Setting the times alone would change the state without the rules
        // having acted on it.
        for (localserver::Training& training : player.trainings) training.finishesAt = world.Now();
        player.dispatches.front().finishesAt = world.Now();
        localserver::PassTime(world, player);
    });
    // Agreement alone would also hold if nothing had ended, so this checks that the player's own
    // training has moved on to its video.
    EXPECT_EQ(TrainingDataCache::Current().SelfPhase(), SelfTrainingPhase::VideoPending);

    happen("a level of the stage is done", [](ServerWorld& world, ServerPlayer& player) {
        // The state is set before the push is sent, so that a fetch which the push sets off
        // already finds level 2. The assignment replaces the whole stage: its other fields go back
        // to their defaults.
        player.stage = {.level = 2};
        world.Tell(player, "STAGE_LEVEL_COMPLETED", {{"completedLevel", 1}, {"newLevel", 2}});
    });
    happen("a downline is lost", [](ServerWorld& world, ServerPlayer& player) {
        localserver::Relation& lost = localserver::Befriend(world, player, "ltc");
        // The relation is lowered first and told of afterwards, by the id it has on the server.
        // Only the push names the trigger; the relation itself holds just the new status and
        // measure.
        lost.status = RelationStatus::Customer, lost.metric = 40;
        world.Tell(player, "FRIEND_DOWNGRADED", {{"relationId", lost.id}, {"trigger", "death_weakness"}});
    });

    // The venue is locked without a push, so the caches are loaded again to learn of it. Otherwise
    // they might still hold it as open, and its opening would prove nothing.
    stage.server.Edit(stage.Number(), [](ServerWorld&, ServerPlayer& player) { player.venues[2].unlocked = false; });
    stage.LoadCaches();
    happen("a venue opens", localserver::OpenVenues);
    // Names the venue that was locked above, so the test also fails if OpenVenues opened nothing
    // and both sides agreed on a closed one.
    EXPECT_TRUE(SceneDataService::Current().IsUnlocked(2));
}

}  // namespace
}  // namespace MainGame
