/*
 * Turns the JSON of server pushes into typed facts and enters a parser for each action, with its
 * consistency kind and the domains it touches, in the application's registry. A parser gets the
 * payload, the headers and a meta record, and answers with a fact, or with Drop or Invalidate and
 * a reason; the task and training parsers also write a version into the meta. The parsers share no
 * state, so one can be changed without the others, save for the small readers they have in common.
 * An Application must exist before the registry is asked for, and EnsureRegistered has to run
 * before a push can find its route.
 */
#include "MainGame.PushCore/PushRoutingBootstrap.h"

#include <algorithm>
#include <cmath>

#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/formats/Format.h"

// One parser a fact, and the table that binds actions to them. The server writes its keys in camelCase or snake_case
// and numbers as numbers or texts; a value that cannot be converted throws, and the dispatcher has the domains read
// again. FirstValue passes over a null to the other spelling, FirstKey does not.

namespace ReZazerove {
namespace {

using Keys = std::initializer_list<std::string_view>;

// Empty when no spelling has a value, so callers can tell a missing number from a real 0.
std::optional<int32_t> Int(const Json& data, Keys keys) {
    return data.FirstValue(keys).To<int32_t>();
}
// A missing text and an empty one both come back as "", so a caller that tests empty() treats them
// alike.
std::string Text(const Json& data, Keys keys) {
    return data.FirstValue(keys).To<std::string>().value_or("");
}

// ---- The player and the town ----

ParseResult<PlayerDeadFact> PlayerDeadParser(const Json& data, const Json&, DomainEventMeta&) {
    // No field is looked at, so this parser has no ground to refuse a payload; whoever takes the
    // fact must check raw.
    return PlayerDeadFact{.raw = data};
}

ParseResult<InventoryChangedFact> PlayerItemChangeParser(const Json&, const Json&, DomainEventMeta&) {
    return Drop{
        "PLAYER_ITEM_CHANGE_RESULT 载荷仅含 player_id（无 itemCode/quantity/items），无可应用数据，本链路已停用"};
}

ParseResult<CoinBalanceChangedFact> ManagementIncomeParser(const Json& data, const Json&, DomainEventMeta&) {
    // Kept optional up to the check: falling back to 0 would show a player without money. {"coin":
    // 50} alone is dropped, since an income does not tell the balance.
    auto balance = data.FirstValue({"balanceAfter", "balance_after"}).To<double>();
    if (!balance) return Drop{"balanceAfter 缺失，不覆盖权威余额"};
    return CoinBalanceChangedFact{.balanceAfter = balance,
                                  .isOffline = data.FirstValue({"isOffline", "is_offline"}).To<bool>().value_or(false),
                                  .incomeDelta = data["coin"].To<double>().value_or(0)};
}

ParseResult<SceneUnlockFact> SceneUnlockParser(const Json& data, const Json&, DomainEventMeta&) {
    // Tested apart from the id only to give the more exact reason; a list or a plain number ends
    // here too.
    if (!data.AsObject()) return Drop{"data 为 null，载荷缺失"};
    auto scene = Int(data, {"sceneId", "scene_id"});
    if (!scene) return Drop{"sceneId 缺失，无法定位解锁场景（旧行为=忽略）"};
    return SceneUnlockFact{.sceneId = *scene};
}

// Both levels are optional and the fact goes out even when neither came, so its readers must test
// each.
ParseResult<StageLevelCompletedFact> StageLevelCompletedParser(const Json& data, const Json&, DomainEventMeta&) {
    return StageLevelCompletedFact{.completedLevel = Int(data, {"completedLevel", "completed_level"}),
                                   .newLevel = Int(data, {"newLevel", "new_level"})};
}

// ---- Tasks and achievements ----

ParseResult<TaskCompletedFact> TaskCompletedParser(const Json& data, const Json&, DomainEventMeta& meta) {
    auto task = Int(data, {"taskId", "task_id"});
    if (!task) return Invalidate{"taskId 缺失"};
    // The task's id doubles as version: two pushes about task 7 both carry 7. TaskProgressParser
    // passes on the server's progressVersion instead.
    meta.entityVersion = *task;
    return TaskCompletedFact{.taskId = *task};
}

ParseResult<TaskProgressFact> TaskProgressParser(const Json& data, const Json&, DomainEventMeta& meta) {
    // The id is tested before the figures, because the answers differ: {"currentProgress": 3} is
    // dropped, as no task can be named, while {"taskId": 7, "currentProgress": 3} gives
    // Invalidate, as task 7 did change.
    auto task = Int(data, {"taskId", "task_id"});
    if (!task) return Drop{"taskId 缺失，无法定位目标任务"};
    auto current = Int(data, {"currentProgress", "current_progress"}),
         target = Int(data, {"targetValue", "target_value"});
    if (!current || !target) return Invalidate{"currentProgress/targetValue 缺失"};  // 0 of 0 would be a lie
    // May be missing: the progress is then still delivered, only without a version.
    auto version = data.FirstValue({"progressVersion", "progress_version"}).To<int64_t>();
    meta.entityVersion = version;
    return TaskProgressFact{
        .taskId = *task, .currentProgress = *current, .targetValue = *target, .progressVersion = version};
}

ParseResult<AchievementUnlockedFact> AchievementUnlockedParser(const Json& data, const Json&, DomainEventMeta&) {
    // Nothing is required here; the id may be empty and the texts "".
    return AchievementUnlockedFact{.playerId = Text(data, {"playerId", "player_id"}),
                                   .achievementId = Int(data, {"achievementId", "achievement_id"}),
                                   .name = Text(data, {"name"}),
                                   .series = Text(data, {"series"})};
}

// ---- Mail and notices ----

ParseResult<MailArrivedFact> MailArrivedParser(const Json& data, const Json&, DomainEventMeta&) {
    MailArrivedFact fact;
    // A null under mailIds hides a filled mail_ids, and the fact then has no ids. So does anything
    // that is no list, for the loop tests AsList before it touches an element.
    const Json& ids = data.FirstKey({"mailIds", "mail_ids"});
    for (size_t i = 0; ids.AsList() && i < ids.AsList()->size(); ++i) {
        std::optional<int64_t> id;
        if (const int64_t* number = ids[i].AsInteger()) id = *number;
        // Goes through text to share ParseLong with the texts; a plain cast would cut off
        // fractions and is undefined beyond the range of int64_t.
        if (const double* number = ids[i].AsReal()) id = ParseLong(Shortest(*number));
        if (const std::string* text = ids[i].AsText()) id = ParseLong(*text);
        // Elements of other kinds leave id empty and count as 0 here, so [3, 0, null, -2] yields
        // just 3. Duplicates stay, and the order is the server's.
        if (id.value_or(0) >= 1) fact.mailIds.push_back(*id);
    }
    return fact;
}

ParseResult<WorldNoticeFact> SystemNoticeParser(const Json& data, const Json&, DomainEventMeta&) {
    WorldNoticeFact fact{.noticeId = Int(data, {"noticeId", "notice_id"}),
                         .title = Text(data, {"title"}),
                         .content = Text(data, {"content"})};
    // One of the three is enough. An id of 0 is still an id, so {"noticeId": 0} passes, while
    // {"title": ""} is dropped.
    if (!fact.noticeId && fact.title.empty() && fact.content.empty())
        return Drop{"noticeId/title/content 全缺，无公告内容可展示"};
    return fact;
}

ParseResult<LoginNoticeFact> LoginNoticeParser(const Json& data, const Json&, DomainEventMeta&) {
    if (!data.AsObject()) return Drop{"data 为 null，载荷缺失"};
    std::string type = Text(data, {"notice_type", "noticeType"});
    if (type.empty()) return Drop{"noticeType 缺失，无法确认通告类型"};
    // The comparison is exact, case included. A new type must be added here before its notices get
    // through.
    if (type != "god_login" && type != "boss_login" && type != "vip_login")
        return Drop{"noticeType=" + type + " 为预留/不识别类型，静默丢弃"};
    // From here on gaps are filled: a missing playerId becomes 0 and missing texts "", so a reader
    // cannot tell them from sent ones.
    return LoginNoticeFact{.noticeType = type,
                           .playerId = data.FirstValue({"playerId", "player_id"}).To<int64_t>().value_or(0),
                           .nickname = Text(data, {"nickname", "nickName"}),
                           .rank = Text(data, {"rank"}),
                           .rankName = Text(data, {"rankName", "rank_name"})};
}

ParseResult<GuidanceEventFact> GameEventParser(const Json& data, const Json& headers, DomainEventMeta&) {
    // The payload goes before the headers, which are asked only when it has no value there. An
    // empty text is a value: it hides the header's type and leads to the Drop below.
    const Json& type = data["eventType"].HasValue() ? data["eventType"] : headers["eventType"];
    GuidanceEventFact fact{.eventType = type.To<std::string>().value_or(""), .raw = data};
    if (fact.eventType.empty()) return Drop{"eventType 缺失（data/headers 均无），无法定域引导事件"};
    return fact;
}

// ---- Friends, customers and downlines ----

ParseResult<FriendDispatchFinishedFact> FriendDispatchFinishedParser(const Json& data, const Json&, DomainEventMeta&) {
    FriendDispatchFinishedFact fact;
    // A number, or a text that ends in one: "r_1024".
    const Json& relation = data.FirstKey({"relationId", "relation_id"});
    // The kind is asked first because To throws on what it cannot convert. A null or a bool just
    // leaves relationId empty, and the fact still goes out.
    if (relation.AsInteger() || relation.AsReal()) fact.relationId = relation.To<int32_t>();
    if (const std::string* text = relation.AsText()) {
        // In "r_1024" the first digit is at index 2, so "1024" is parsed. What stands before it is
        // lost, a minus too: "-12" gives 12. A text without digits leaves the id empty.
        size_t digit = text->find_first_of("0123456789");
        if (digit != text->npos) fact.relationId = ParseInt(text->substr(digit));
    }
    const Json& dispatch = data.FirstValue({"dispatchId", "dispatch_id"});
    fact.dispatchId = dispatch.To<std::string>().value_or("");
    // A push without a dispatchId is accepted and carries "", but one that sends an empty text is
    // not. HasValue tells the two apart after the conversion has made them equal.
    if (dispatch.HasValue() && fact.dispatchId.empty()) return Invalidate{"dispatchId 为空"};
    return fact;
}

ParseResult<FriendDowngradedFact> FriendDowngradedParser(const Json& data, const Json&, DomainEventMeta&) {
    if (!data.AsObject()) return Drop{"载荷缺失，无法确认下线掉级事件"};
    // Figures to be shown: better none than no message at all.
    auto figure = [&](Keys keys) -> std::optional<int32_t> {
        // FirstKey takes the first spelling present, so a null there means no figure even if the
        // other spelling has one.
        const Json& value = data.FirstKey(keys);
        if (const std::string* text = value.AsText()) return ParseInt(*text);
        // Asking for the kind keeps To away from bools, lists and objects, where a throw would
        // cost the whole message.
        return value.AsInteger() || value.AsReal() ? value.To<int32_t>() : std::nullopt;
    };
    // No field is required, so the fact may arrive with nothing but gaps.
    return FriendDowngradedFact{
        .relationId = figure({"relationId", "relation_id"}),
        .friendId = figure({"friendId", "friend_id"}),
        .friendCode = Text(data, {"friendCode", "friend_code"}),
        .trigger = Text(data, {"trigger"}),
        .intimacyPct = figure({"intimacyPct", "intimacy_pct"}),
        .intimacyBonusPct = figure({"intimacyBonusPct", "intimacy_bonus_pct"}),
        .thresholdPct = figure({"thresholdPct", "threshold_pct"}),
        .probabilityPct = figure({"probabilityPct", "probability_pct"}),
        .rollPct = figure({"rollPct", "roll_pct"}),
        .trustAfter = figure({"trustAfter", "trust_after"}),
        .downlineCountAfter = figure({"downlineCountAfter", "downline_count_after"}),
        .downgradedAt = data.FirstKey({"downgradedAt", "downgraded_at"}).To<std::string>().value_or("")};
}

std::vector<DailyChatChoiceData> ReadChoices(const Json& choices) {
    std::vector<DailyChatChoiceData> result;
    // Anything but a list gives no choices, as the condition fails before the first element is
    // read.
    for (size_t i = 0; choices.AsList() && i < choices.AsList()->size(); ++i) {
        const Json& choice = choices[i];
        // Skipped elements leave no gap, so an index in the result need not match the server's.
        // Use position, which is 0 when not sent: [null, {"position": 2}] gives one choice, with
        // position 2.
        if (!choice.AsObject()) continue;
        result.push_back({.position = Int(choice, {"position"}).value_or(0),
                          .choiceText = Text(choice, {"choiceText", "choice_text"}),
                          .reply = Text(choice, {"reply"}),
                          .choiceId = choice["choiceId"].To<int64_t>().value_or(0)});
    }
    return result;
}

ParseResult<DailyChatArrivedFact> DailyChatArrivedParser(const Json& data, const Json&, DomainEventMeta&) {
    const Json& topic = data["topic"];
    // The topic is the one thing required. Other gaps become 0 or "", and since these keys are
    // read in camelCase only, a relation_id would leave relationId at 0.
    if (!topic.AsObject()) return Drop{"topic 缺失，无法确认聊天推送内容"};
    return DailyChatArrivedFact{.relationId = Int(data, {"relationId"}).value_or(0),
                                .friendId = Int(data, {"friendId"}).value_or(0),
                                .friendCode = Text(data, {"friendCode"}),
                                .friendName = Text(data, {"friendName"}),
                                .friendRarity = Text(data, {"friendRarity"}),
                                .status = Int(data, {"status"}).value_or(0),
                                .topicId = Int(topic, {"topicId"}).value_or(0),
                                .topicCode = Text(topic, {"topicCode"}),
                                .dialogue = Text(topic, {"dialogue"}),
                                .choices = ReadChoices(topic["choices"])};
}

// ---- Trainings ----

std::optional<StatGains> ReadGains(const Json& data) {
    const Json& gains = data.FirstValue({"stat_gains", "statGains"});
    // Thrown by hand so that a malformed value is not taken for a training without gains.
    if (gains.HasValue() && !gains.AsObject()) throw JsonError("stat_gains is no object");
    // No gains and gains of zero differ: {} returns empty, {"iq": 0} returns 0, 0, 0.
    if (!gains.FirstValue({"iq", "eq", "aq"}).HasValue()) return {};
    auto whole = [&](std::string_view key) {
        // Cuts towards zero, 2.9 to 2 and -2.9 to -2. The clamp must come before the cast, which
        // is undefined outside int32_t; 3e9 becomes 2147483647.
        double gain = std::trunc(gains[key].To<double>().value_or(0));
        return static_cast<int32_t>(std::clamp(gain, -2147483648.0, 2147483647.0));
    };
    return StatGains{.iq = whole("iq"), .eq = whole("eq"), .aq = whole("aq")};
}

ParseResult<FriendTrainingCompletedFact> TrainingFinishedParser(const Json& data, const Json&, DomainEventMeta& meta) {
    auto type = Int(data, {"trainingType", "training_type"}), id = Int(data, {"trainingId", "training_id"});
    // Both are needed: the id also names the event, so without it pushes could not be joined.
    if (!type || !id) return Invalidate{"trainingType/trainingId 缺失"};
    // All pushes about one training are one event.
    meta.eventId = "training:" + std::to_string(*id);
    // Training 12 gets the event id "training:12" and version 12. Both are set before ReadGains,
    // which can throw, so they stand in the meta even then.
    meta.entityVersion = *id;
    // pendingVideo stays optional, as not sent is something else than false.
    return FriendTrainingCompletedFact{.trainingType = *type,
                                       .trainingId = *id,
                                       .relationId = ParseInt(Text(data, {"relationId", "relation_id"})),
                                       .gains = ReadGains(data),
                                       .pendingVideo = data.FirstValue({"pendingVideo", "pending_video"}).To<bool>(),
                                       .phase = Text(data, {"phase"})};
}

}  // namespace

PushRouteRegistry& PushRoutingBootstrap::Routes() {
    // Asked anew on each call instead of being kept in a static, so the table follows the current
    // Application.
    return Application::Current().Service<PushRouteRegistry>();
}

void PushRoutingBootstrap::EnsureRegistered(PushRouteRegistry& routes) {
    using Action = GamePushActionKeys;
    using enum ConsistencyKind;
    using enum DomainId;
    // Generic in the parser because each returns its own fact type.
    auto add = [&](std::string_view action, auto parser, ConsistencyKind consistency, std::vector<DomainId> domains,
                   bool isDebugOnly = false) {
        // Makes repeated calls possible, as ReadAsEveryPush does for each payload. It also means
        // that a second row for an action below would be ignored without a word.
        if (routes.IsKnownAction(action)) return;
        routes.Register(
            action, parser,
            {.consistency = consistency, .expectedDomains = std::move(domains), .isDebugOnly = isDebugOnly});
    };
    // The three training actions share one parser and so one event id per training; they differ in
    // consistency and in whether Friend is touched.
    add(Action::FriendTrainingFinished, TrainingFinishedParser, Snapshot, {Training, Friend});
    add(Action::TrainingFinished, TrainingFinishedParser, Snapshot, {Training});
    // ConsistencyKind::Invalidate is a property of the route, not the Invalidate a parser answers
    // with.
    add(Action::TrainingVideoReady, TrainingFinishedParser, ConsistencyKind::Invalidate, {Training, Friend});
    add(Action::PlayerDead, PlayerDeadParser, ConsistencyKind::Invalidate, {User});
    add(Action::FriendDispatchFinished, FriendDispatchFinishedParser, ConsistencyKind::Invalidate, {Friend, Dispatch});
    add(Action::PlayerSceneUnlocked, SceneUnlockParser, Snapshot, {Scene});
    add(Action::TaskCompleted, TaskCompletedParser, ConsistencyKind::Invalidate, {DomainId::Task});
    // Stays in the table although its parser drops whatever comes, so the action is a known one.
    add(Action::PlayerItemChangeResult, PlayerItemChangeParser, ConsistencyKind::Invalidate, {Bag});
    add(Action::SystemNotice, SystemNoticeParser, ConsistencyKind::Invalidate, {Notice});
    add(Action::LoginAnnouncement, LoginNoticeParser, ConsistencyKind::Invalidate, {Notice});
    // The only route marked for debugging.
    add(Action::GameEvent, GameEventParser, ConsistencyKind::Invalidate, {Guidance}, true);
    add(Action::ManagementIncome, ManagementIncomeParser, Snapshot, {User});
    add(Action::TaskProgress, TaskProgressParser, Snapshot, {DomainId::Task});
    add(Action::FriendDailyChat, DailyChatArrivedParser, Snapshot, {Chat});
    add(Action::StageLevelCompleted, StageLevelCompletedParser, ConsistencyKind::Invalidate, {Stage});
    add(Action::AchievementUnlocked, AchievementUnlockedParser, ConsistencyKind::Invalidate, {Achievement});
    add(Action::MailNew, MailArrivedParser, ConsistencyKind::Invalidate, {Mail});
    add(Action::FriendDowngraded, FriendDowngradedParser, ConsistencyKind::Invalidate, {Friend});
}

}  // namespace ReZazerove
