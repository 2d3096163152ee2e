/*
 * Decides who rises and says what is still lacking. Convert compares the player with one relation
 * and moves it a status up, from friend to customer to team member. For his own star the player
 * passes the quiz with SubmitQuiz, which only sets a flag, and then calls Promote. StarProgress
 * holds the conditions for a star, and Promote asks it, so what the player is shown and what is
 * enforced are one rule.
 */
#include <algorithm>
#include <set>

#include "localserver/rules/Friends.h"

// Who rises: a friend to customer and to member of the team by a challenge, the player from star to star by a quiz.
namespace localserver {

namespace {

// The share of right answers that is enough, itself included. Of 10 questions 8 will do; of 7 the
// bound is 5.6, so 6 are needed.
constexpr double QuizPassedFrom = 0.8;

json::value Convert(Call& call) {
    Relation& relation = RelationOf(call);
    Player& player = call.player;
    const Row& row = Character(call.world, relation);
    const std::string category = row.Text("Category");
    const double mine = SideOf(QuotientsOf(call.world, player), category);
    const double theirs = SideOf(QuotientsOf(call.world, relation), category);

    json::array reasons, gaps;
    // Notes a shortfall twice, as a reason and as a gap with its figures. Reaching the required
    // value exactly is enough: 60 against 60 passes, 55 against 60 leaves a gap of 5.
    const auto compare = [&](const char* reason, std::string_view key, const char* label, double current,
                             double required) {
        if (current >= required) return;
        reasons.push_back(reason);
        gaps.push_back({{"key", key},
                        {"label", label},
                        {"current", current},
                        {"required", required},
                        {"gap", required - current}});
    };
    if (relation.status == Relation::Downline) {
        reasons.push_back("already_final");
    } else if (category.empty()) {
        reasons.push_back("status_not_convertible");
    } else {
        // Both comparisons are made even if the first falls short, so the refusal names everything
        // that is missing at once.
        compare("gate_not_full", "gate", relation.status == Relation::Customer ? "信任度" : "好感度", relation.metric,
                FullMetric);
        compare("challenge_failed", category,
                category == "iq"   ? "认知"
                : category == "eq" ? "思维"
                                   : "意志",
                mine, theirs);
    }
    // Has to be settled before the result is built, because building it moves the reasons away.
    const bool won = reasons.empty();
    // Put together while the relation still has its old status, so fromStatus and toStatus are
    // right. The same object goes out with the refusal and with the success.
    json::object result = {{"relationId", relation.id},
                           {"friendId", row.Integer("FriendID")},
                           {"category", category},
                           {"fromStatus", relation.status},
                           {"toStatus", won ? relation.status + 1 : relation.status},
                           {"converted", won},
                           {"challengePassed", mine >= theirs},
                           {"playerValue", mine},
                           {"monsterValue", theirs},
                           {"retryable", relation.status < Relation::Downline && !category.empty()},
                           {"reasons", std::move(reasons)},
                           {"gaps", std::move(gaps)}};
    if (!won) throw Refusal{"FriendMessages.CONVERT_FAILED", {}, std::move(result)};
    ++relation.status;
    // The meter starts again from nothing: a new customer has to fill it once more before he can
    // join the team.
    relation.metric = 0;
    // The status has already been raised here, so Customer means that he has just become one.
    Happened(call.world, player,
             {.event = relation.status == Relation::Customer ? "evt.customer.made" : "evt.downline.made",
              .friendCode = relation.friendCode});
    return result;
}

// The order of the rows gives the questions their numbers, in Quiz and in SubmitQuiz alike. The
// pointers lead into the tables and are for use within the call.
std::vector<const Row*> Questions(const World& world, Count star) {
    std::vector<const Row*> questions;
    for (const Row& row : world.tables.Rows("StarQuestions"))
        if (row.Integer("Star") == star) questions.push_back(&row);
    return questions;
}

json::value Quiz(Call& call) {
    json::array questions;
    // Numbers run from 1, as the size is read before the question is added; SubmitQuiz takes 1 off
    // again to find the row. The right answer is not sent.
    for (const Row* row : Questions(call.world, call.player.starLevel + 1))
        questions.push_back({{"sortOrder", questions.size() + 1},
                             {"statement", row->Text("Statement")},
                             {"source", row->Text("Source")},
                             {"explanation", row->Text("Explanation")}});
    return {{"starLevel", call.player.starLevel + 1},
            {"quizReady", TrainingProgress(call)["starQuizReady"].as_bool()},
            {"questions", std::move(questions)}};
}

json::value StarProgress(Call& call) {
    const Player& player = call.player;
    const Row& star = NextStar(call);
    const auto& stars = call.world.tables.Rows("Stars");
    // Takes the last row for the highest star, so the table has to be in rising order.
    const Count maxStar = stars.empty() ? 1 : stars.back().Integer("Star");
    const Count needed = star.Integer("DownlineCount"), level = star.Integer("DownlineStar");
    // Indexed by the relation's zone, which must be 0, 1 or 2. Zones 1 and 2 are reported as left
    // and right; what falls into zone 0 counts towards neither.
    Count members[3] = {}, produced[3] = {};
    for (const Relation& relation : player.relations) {
        if (relation.status != Relation::Downline) continue;
        // The comparison adds 1 for a member whose star is high enough and 0 otherwise.
        members[relation.zone] += relation.starLevel >= level;
        produced[relation.zone] += relation.monthlyD;
    }
    const Count d = star.Integer("D"), trainings = star.Integer("Trainings");
    // No row for the next star means that he stands at the top; the target then stays at his
    // present star and canPromote is false.
    const bool last = !star;
    // Each side has to meet the demand alone. With 3 members needed, 5 on the left and 2 on the
    // right are not enough.
    const bool dReady = produced[1] >= d && produced[2] >= d, teamReady = members[1] >= needed && members[2] >= needed;
    const bool trained = player.starTrainings >= trainings;
    json::array missing;
    if (!dReady) missing.push_back("district_d");
    if (!teamReady) missing.push_back("downline");
    if (!trained) missing.push_back("training");
    if (!player.quizPassed) missing.push_back("quiz");
    // The quiz is left out here though it is listed as missing; canPromote adds it. A player can
    // thus be promotionReady and still have the quiz before him.
    const bool ready = dReady && teamReady && trained;
    return {{"currentStar", player.starLevel},
            {"targetStar", last ? player.starLevel : player.starLevel + 1},
            {"maxStar", maxStar},
            {"isMaxStar", last},
            {"promotionReady", ready},
            {"missing", std::move(missing)},
            {"treeStarLevel", player.starLevel},
            {"treeReady", true},
            {"districtDRequired", d},
            {"districtDLeft", produced[1]},
            {"districtDRight", produced[2]},
            {"districtDReady", dReady},
            {"downlineStarLevel", level},
            {"downlineRequiredCount", needed},
            {"downlineLeftCount", members[1]},
            {"downlineRightCount", members[2]},
            {"downlineGapLeft", std::max<Count>(0, needed - members[1])},
            {"downlineGapRight", std::max<Count>(0, needed - members[2])},
            {"downlineReady", teamReady},
            {"trainingRequired", trainings},
            {"trainingCompleted", player.starTrainings},
            {"trainingGap", std::max<Count>(0, trainings - player.starTrainings)},
            {"trainingReady", trained},
            {"trainingCumulativeRequired", trainings},
            {"trainingCumulativeCompleted", player.watchedVideos.size()},
            {"questionCount", Questions(call.world, player.starLevel + 1).size()},
            {"quizConfigured", !Questions(call.world, player.starLevel + 1).empty()},
            {"quizPassed", player.quizPassed},
            {"canPromote", !last && ready && player.quizPassed}};
}

json::value Promote(Call& call) {
    const json::value progress = StarProgress(call);
    if (!progress.at("canPromote").as_bool())
        throw Refusal{"StarMessages.NOT_READY", {}, {{"promoted", false}, {"reason", "requirements_not_met"}}};
    // Keeps the old star for the answer while raising it by one.
    const int from = call.player.starLevel++;
    // Quiz and trainings are earned anew for each star, so both are cleared with the rise. Watched
    // videos are not, as StarProgress reports them as a running total.
    call.player.quizPassed = false;
    call.player.starTrainings = 0;
    Happened(call.world, call.player, {.event = "evt.star.promoted"});
    return {{"fromStar", from}, {"toStar", from + 1}, {"promoted", true}, {"reason", ""}};
}

// The last step is the player's own.
json::value SubmitQuiz(Call& call) {
    const auto questions = Questions(call.world, call.player.starLevel + 1);
    // Answers are accepted only for the star that comes next: a player at star 3 must send 4. A
    // quiz opened before a promotion is refused and not marked against other questions.
    if (questions.empty() || call.Integer("starLevel") != call.player.starLevel + 1)
        throw Refusal{"StarMessages.QUIZ_OUTDATED"};
    const Count total = static_cast<Count>(questions.size());
    if (!TrainingProgress(call)["starQuizReady"].as_bool())
        throw Refusal{
            "StarMessages.QUIZ_NOT_READY", {}, {{"correctCount", 0}, {"totalCount", total}, {"reason", "not_ready"}}};
    Count correct = 0;
    std::set<Count> answered;  // of each question the first answer counts
    for (const json::value& answer : call.values.at("answers").as_array()) {
        const auto* order = answer.is_object() ? answer.as_object().if_contains("sortOrder") : nullptr;
        const auto* said = answer.is_object() ? answer.as_object().if_contains("answer") : nullptr;
        // An answer of the wrong shape is skipped without ending the call. As the total is the
        // number of questions, a skipped or absent answer weighs as a wrong one.
        if (!order || !said || !order->is_int64() || !said->is_int64()) continue;
        const Count number = order->as_int64();
        // The range is tested before the number is noted, which also keeps the index below within
        // the list.
        if (number < 1 || number > total || !answered.insert(number).second) continue;
        correct += questions[number - 1]->Integer("Answer") == said->as_int64();
    }
    if (static_cast<double>(correct) < QuizPassedFrom * static_cast<double>(total))
        throw Refusal{"StarMessages.QUIZ_FAILED",
                      {},
                      {{"correctCount", correct}, {"totalCount", total}, {"reason", "quiz_failed"}}};
    // Set before the answer is built, because StarProgress reads it to work out canPromote. The
    // star itself stays as it is until Promote is called.
    call.player.quizPassed = true;
    const int star = call.player.starLevel;
    return {{"fromStar", star},    {"toStar", star},     {"correctCount", correct},
            {"totalCount", total}, {"quizPassed", true}, {"canPromote", StarProgress(call).at("canPromote")},
            {"promoted", false},   {"reason", ""}};
}

}  // namespace

std::span<const Endpoint> PromotionEndpoints() {
    static constexpr Endpoint table[] = {
        {"POST", "/game/friend/{relationId}/convert", "relationId i", Convert},
        {"GET", "/game/star/quiz", "", Quiz},
        {"POST", "/game/star/quiz/submit", "starLevel i, answers l", SubmitQuiz},
        {"POST", "/game/star/promote", "", Promote},
        {"GET", "/game/star/promotion/progress", "", StarProgress},
    };
    return table;
}

}  // namespace localserver
