/*
 * Reads the topics and choices of the chat table into maps by id and lays their localized words
 * over what the server sent. Apply reads the topics before the choices, because the choices are
 * checked against them for orphans. Enrich then looks up the rows by id, and where a row or a text
 * is missing the server's words stay. Gaps are logged and do not stop the chat.
 */
#include "MainGame/Chat/ChatContentConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"

namespace MainGame {

static constexpr const char *TopicNodeName = "ChatTopics", *ChoiceNodeName = "ChatChoices";

// An empty text means that the table has nothing to offer, so it must not wipe out the server's
// words.
static void ReplaceUnlessEmpty(std::string& text, std::string better) {
    if (!better.empty()) text = std::move(better);
}

ChatContentConfigService::ChatContentConfigService()
    : Table({.name = "ChatContentConfigService",
             .configNames = {DataConfig::ChatData},
             .subject = "题库",
             .warnsAtTimeout = true}) {}

// ---- Queries

const ChatTopicConfig* ChatContentConfigService::TryGetTopic(int32_t topicId) const {
    // Before the table is loaded a miss proves nothing, so it gives nullptr without a warning;
    // otherwise a topic asked for too early would be reported as missing.
    if (topicId <= 0 || !IsLoaded()) return nullptr;
    const ChatTopicConfig* topic = FindRow(topicsById, topicId);
    if (!topic) WarnOnce(Format("表中无 topicId={0} 的题目，内容按服务器文本渲染", topicId));
    return topic;
}

// Unlike TryGetTopic it is silent about a miss. Enrich reports it instead, as it also knows the
// topic.
const ChatChoiceConfig* ChatContentConfigService::TryGetChoice(int32_t choiceId) const {
    return choiceId > 0 ? FindRow(choicesById, choiceId) : nullptr;
}

// The span points into choicesByTopic, so it must not be kept beyond a change of that map. An
// unknown topic gives an empty span.
std::span<const ChatChoiceConfig> ChatContentConfigService::TryGetChoices(int32_t topicId) const {
    if (const auto* choices = FindRow(choicesByTopic, topicId)) return *choices;
    return {};
}

std::string ChatContentConfigService::ResolveDialogue(int32_t topicId, const std::string& fallback) const {
    const ChatTopicConfig* topic = TryGetTopic(topicId);
    // A row without a dialogue counts like a missing row. The fallback is handed back as it came,
    // without a translation.
    return topic && !topic->dialogue.empty() ? LocalizeDisplay(topic->dialogue) : fallback;
}

// No row gives an empty text, which ReplaceUnlessEmpty takes as a sign to keep the old one.
std::string ChatContentConfigService::ResolveChoiceText(const ChatChoiceConfig* choice) {
    return choice ? LocalizeDisplay(choice->text) : "";
}

std::string ChatContentConfigService::ResolveReply(const ChatChoiceConfig* choice) {
    return choice ? LocalizeDisplay(choice->reply) : "";
}

// ---- The server's topics

void ChatContentConfigService::Enrich(ChatTopicModel& topic) const {
    // This also keeps the loop below from reporting every choice as missing while there is no
    // table.
    if (!IsLoaded()) return;
    topic.dialogue = ResolveDialogue(topic.topicId, topic.dialogue);
    for (ChatChoiceModel& choice : topic.choices) {
        const ChatChoiceConfig* row = TryGetChoice(choice.choiceId);
        // The loop goes on with a null row: both texts then resolve to empty and the choice keeps
        // its own.
        if (!row) WarnMissingChoice(topic.topicId, choice.choiceId);
        ReplaceUnlessEmpty(choice.choiceText, ResolveChoiceText(row));
        ReplaceUnlessEmpty(choice.reply, ResolveReply(row));
    }
}

void ChatContentConfigService::Enrich(AnsweredChatTopicModel& answered) const {
    Enrich(answered.topic);
    if (answered.topic.topicId <= 0 || !answered.chosenPosition) return;
    // The position only finds the server's own choice within this topic; the table row is then
    // taken by its id. If position 2 was chosen and that choice has the id 12, row 12 supplies the
    // words.
    const auto chosen = std::ranges::find(answered.topic.choices, *answered.chosenPosition, &ChatChoiceModel::position);
    if (chosen == answered.topic.choices.end()) return;
    const ChatChoiceConfig* row = TryGetChoice(chosen->choiceId);
    ReplaceUnlessEmpty(answered.chosenText, ResolveChoiceText(row));
    // An answered topic may come without a result, and then there is no reply to translate.
    if (answered.result) ReplaceUnlessEmpty(answered.result->reply, ResolveReply(row));
}

void ChatContentConfigService::WarnMissingChoice(int32_t topicId, int32_t choiceId) const {
    // Without an id all such choices share one text, so the cause is reported once. With an id the
    // text differs by choice and topic, so each pair has its own report.
    if (choiceId < 1)
        WarnOnce("服务端选项缺 choiceId（后端可能尚未发布该字段），选项文案按服务器文本兜底（同因不再提示）");
    else
        WarnOnce(Format("表中无 choiceId={0} 的选项（topicId={1}），该选项保留服务器文案", choiceId, topicId));
}

// ---- The table

bool ChatContentConfigService::Apply(const Roots& roots) {
    // The constructor names a single config, so the first root holds both sections.
    ReadTopics(roots.front());
    ReadChoices(roots.front());
    Info(Format("配置加载完成: topics={0}, choices={1}", TopicCount(), choiceCount));
    // Empty sections are logged as errors but do not make the loading fail.
    return true;
}

void ChatContentConfigService::ReadTopics(const pugi::xml_node& root) {
    for (const TableRow& row : Section(root, TopicNodeName, "，聊天题干配置为空")) {
        const ChatTopicConfig topic{row.Int("TopicID"),   row.Text("TopicCode"), row.Int("FriendStatus"),
                                    row.Text("Category"), row.Int("SortOrder"),  row.Int("IsActive"),
                                    row.Text("Dialogue")};
        if (row.Number("TopicID"))
            Keep(topicsById, "TopicID", topic.topicId, topic);
        else
            Skip(row, "TopicID 缺失/非数字的行");
    }
    // For a section that is there but gave no usable row, as after a change of the attribute
    // names; Section has its own message for the other case.
    if (root.child(TopicNodeName) && topicsById.empty())
        Error("解析到 0 条聊天题目（检查 XML 属性名，如 TopicID/Dialogue）");
}

void ChatContentConfigService::ReadChoices(const pugi::xml_node& root) {
    // Gathered first and handed out later, because the groups must be filled in sorted order.
    std::vector<ChatChoiceConfig> choices;
    for (const TableRow& row : Section(root, ChoiceNodeName, "，聊天选项配置为空")) {
        if (!row.Number("ChoiceID"))
            Skip(row, "ChoiceID 缺失/非数字的行");
        else if (row.Int("TopicID") <= 0)
            Warn(Format("跳过 TopicID 缺失/非正数的选项行: ChoiceID={0}", row.Int("ChoiceID")));
        else
            choices.push_back({row.Int("ChoiceID"), row.Int("TopicID"), row.Text("ChoiceKey"), row.Int("SortOrder"),
                               row.Int("Delta"), row.Int("IsActive"), row.Text("ChoiceText"), row.Text("Reply")});
    }
    // Sorted by topic, then SortOrder, then id. Choices 11, 12 and 10 of one topic with the orders
    // 2, 1 and 1 become 10, 12, 11. As the rows are appended in this order, each topic's own list
    // is sorted too.
    std::ranges::stable_sort(choices, {}, [](const ChatChoiceConfig& choice) {
        return std::tuple(choice.topicId, choice.sortOrder, choice.choiceId);
    });
    for (const ChatChoiceConfig& choice : choices) {
        choicesByTopic[choice.topicId].push_back(choice);
        Keep(choicesById, "ChoiceID", choice.choiceId, choice);
    }
    choiceCount = choices.size();
    // Orphans are only reported; they stay in both maps.
    for (const auto& [topicId, own] : choicesByTopic)
        if (!topicsById.contains(topicId))
            Warn(Format("选项表存在孤儿 TopicID={0}（题干表无该题，{1} 条选项不会被使用）", topicId, own.size()));
    if (root.child(ChoiceNodeName) && choices.empty())
        Error("解析到 0 条聊天选项（检查 XML 属性名，如 ChoiceID/TopicID/ChoiceText/Reply）");
}

}  // namespace MainGame
