/*
 * Writes a story graph out as script text, appending to one string from top to bottom. The head
 * comes first: tags, variables, outside functions and the jump to the entry; then each node
 * becomes a section with its lines, edges and exit. Written text passes through the escaping
 * helpers so that it is not read as script, while conditions and expressions go in as typed. Links
 * are resolved through the graph's FindNode, and one without a target is left out.
 */
#include "ReZazerove/Story/StoryScriptGenerator.h"

#include <fmt/format.h>

#include <algorithm>

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "narrative/Compiler.h"

namespace ReZazerove {
namespace {

// Matched by function name alone; the whole text then replaces whatever the graph declares under
// that name.
constexpr std::string_view BuiltinExternalSignatures[] = {"grant_reward(rewardId)", "ui_load(panelKey)"};

// Without a parenthesis find gives npos and substr keeps everything, so "ui_load" and "ui_load
// (x)" both yield "ui_load".
std::string_view ExtractFunctionName(std::string_view declaration) {
    return Trim(declaration.substr(0, declaration.find('(')));
}

// Breaks are dropped, not turned into spaces: "a\r\nb" becomes "ab". In UTF-8 these bytes are
// never part of a longer character.
std::string NormalizeToSingleLine(std::string text) {
    std::erase_if(text, [](char byte) { return byte == '\r' || byte == '\n'; });
    return text;
}

// "{{x}}" becomes "\{\{x\}\}", while a brace that already follows a backslash is left as it is.
// The check looks at the source text, not at the backslashes added here.
std::string EscapeScriptBraces(std::string_view text) {
    std::string escaped;
    for (size_t i = 0; i < text.size(); ++i) {
        if ((text[i] == '{' || text[i] == '}') && (i == 0 || text[i - 1] != '\\')) escaped += '\\';
        escaped += text[i];
    }
    return escaped;
}

std::string AsLine(const std::string& text) {
    return narrative::EscapeLine(EscapeScriptBraces(NormalizeToSingleLine(text)));
}
std::string AsChoice(const std::string& text) {
    return narrative::EscapeChoice(EscapeScriptBraces(NormalizeToSingleLine(text)));
}

// Each part brings its own leading " # ", so the suffix can follow the text directly and is empty
// for a line without tags.
std::string BuildLineTagSuffix(const StoryLineSO& line) {
    std::string suffix;
    if (!line.speaker.empty()) suffix += " # speaker:" + line.speaker;
    if (line.continuePrevious) suffix += " # continue";
    for (const StoryTagSO& tag : line.tags) suffix += " # " + tag.ToScriptTag();
    return suffix;
}

// At the commas outside of quotes.
std::vector<std::string> SplitScriptArgs(std::string_view arguments) {
    // Starting with one piece means back() is valid from the first byte, and empty input gives one
    // empty piece.
    std::vector<std::string> pieces(1);
    bool quoted = false;
    for (const char byte : arguments) {
        // The quote itself stays in the piece, where IsBareIdentifier looks for it.
        quoted ^= byte == '"';
        if (byte == ',' && !quoted)
            pieces.emplace_back();
        else
            pieces.back() += byte;
    }
    return pieces;
}

// Tells a plain word, which gets quotes, from a literal or an expression, which must stay as
// typed. So rewardA passes, while 3, true, -x, a+b, f(x) and "two words" without quotes do not.
bool IsBareIdentifier(std::string_view text) {
    const auto has = [&](std::string_view signs) { return text.find_first_of(signs) != text.npos; };
    if (text.empty() || (text.starts_with('"') && text.ends_with('"')) || text == "true" || text == "false")
        return false;
    // Reading the first character relies on the check for empty text above.
    if (DigitValue(*Characters(text).begin()) >= 0 || text[0] == '-' || text[0] == '+') return false;
    if (has(" ") && !has("\"")) return false;
    if (has("+-*/><=!&|") && !text.starts_with('"')) return false;
    return !has("()");
}

}  // namespace

std::string StoryScriptGenerator::Generate(const StoryGraphSO& graph) {
    // The owner that Get returns lives until the whole expression is done, so the raw pointer
    // holds during the call.
    return Generate(graph, ConfigRegistry::Get<StorySystemSettingsSO>(StorySystemSettingsSO::ResourcesPath).get());
}

// Null settings only leave out the cast and background lists; the rest of the script is the same.
std::string StoryScriptGenerator::Generate(const StoryGraphSO& graph, const StorySystemSettingsSO* settings) {
    StoryScriptGenerator generator(graph);
    if (settings) {
        generator.AppendCastTag(*settings);
        generator.AppendBgTag(*settings);
    }
    generator.AppendGlobalTags();
    generator.AppendLocalizationGate();
    generator.AppendVariables();
    generator.AppendExternalFunctions();
    // Without an entry node there is no opening jump, but the sections are still written.
    if (graph.GetEntryNode()) {
        generator.AppendJump(graph.entryNodeId);
        generator.Write();
    }
    for (const StoryNodeSO& node : graph.nodes) generator.AppendNode(node);
    // A member of a local is not moved by a plain return; without std::move the whole script would
    // be copied.
    return std::move(generator.script);
}

std::string StoryScriptGenerator::QuoteBareIdentifiers(std::string_view arguments) {
    // A blank list comes back unchanged, spaces included, so a call without arguments stays
    // without them.
    if (IsBlank(arguments)) return std::string(arguments);
    std::vector<std::string> pieces = SplitScriptArgs(Trim(arguments));
    for (std::string& piece : pieces)
        if (IsBareIdentifier(Trim(piece))) piece = fmt::format("\"{}\"", Trim(piece));
    return fmt::format("{}", fmt::join(pieces, ", "));
}

// ---- The head

void StoryScriptGenerator::AppendCastTag(const StorySystemSettingsSO& settings) {
    if (settings.emitCastTag) AppendIdList(settings.CastKey(), StoryCastScanner::Scan(graph), settings.Separator());
}

void StoryScriptGenerator::AppendBgTag(const StorySystemSettingsSO& settings) {
    if (settings.emitBgTag)
        AppendIdList(settings.BgKey(), StoryBackgroundScanner::Scan(graph, settings.BgKey()), settings.Separator());
}

void StoryScriptGenerator::AppendIdList(const std::string& key, const std::vector<std::string>& ids,
                                        const std::string& separator) {
    // The line break in the format adds to the one Write puts out, leaving a blank line after the
    // tag. An empty list writes nothing, not even the key.
    if (!ids.empty()) Write(fmt::format("# {}:{}\n", key, fmt::join(ids, separator)));
}

void StoryScriptGenerator::AppendGlobalTags() {
    for (const StoryTagSO& tag : graph.globalTags) Write("# " + tag.ToScriptTag());
    if (!graph.globalTags.empty()) Write();
}

void StoryScriptGenerator::AppendLocalizationGate() {
    // Only the off state is written; a script without this tag has localization on.
    if (!graph.localizationEnabled) Write(fmt::format("# {}\n", LocalizationOffTag));
}

void StoryScriptGenerator::AppendVariables() {
    for (const StoryVariableSO& variable : graph.variables)
        if (!variable.name.empty()) Write(variable.ToScriptDeclaration());
    // The blank line depends on the list, not on what was written, so it also follows a list of
    // nameless variables.
    if (!graph.variables.empty()) Write();
}

// "grant_reward()" goes out as EXTERNAL grant_reward(rewardId) with a warning, and " knock " as
// EXTERNAL knock().
void StoryScriptGenerator::AppendExternalFunctions() {
    for (const std::string& typed : graph.externalFunctions) {
        std::string_view entry = Trim(typed);
        if (entry.empty()) continue;
        const auto* builtin =
            std::ranges::find(BuiltinExternalSignatures, ExtractFunctionName(entry), ExtractFunctionName);
        // The end must be ruled out before builtin is read. The texts are compared whole, so a
        // different parameter name or inner space also counts as a mismatch.
        if (builtin != std::end(BuiltinExternalSignatures) && entry != *builtin) {
            Log::Warning(
                "[StoryScriptGenerator] 外部函数声明签名不匹配，已自动修正：'{}' → '{}'。请在 StoryGraphSO 的 "
                "externalFunctions 列表中更新为正确签名。",
                entry, *builtin);
            entry = *builtin;
        }
        Write(fmt::format("EXTERNAL {}{}", entry, entry.find('(') == entry.npos ? "()" : ""));
    }
    if (!graph.externalFunctions.empty()) Write();
}

// ---- Sections

void StoryScriptGenerator::AppendNode(const StoryNodeSO& node) {
    // Without a section name the node is dropped whole, lines and edges included.
    if (node.sectionName.empty()) return;
    Write("=== " + node.sectionName + " ===");
    for (const StoryTagSO& tag : node.tags) Write("# " + tag.ToScriptTag());
    for (const StoryLineSO& line : node.lines) AppendLine(line);
    // Edges go before the exit, because the exit's jump is unconditional and a conditional jump
    // below it would not be reached.
    AppendEdges(node);
    AppendExit(node);
    Write();
}

void StoryScriptGenerator::AppendLine(const StoryLineSO& line) {
    switch (line.lineType) {
        case StoryLineType::Text:
            return AppendTextLine(line);
        case StoryLineType::Conditional:
            return AppendConditionalLine(line);
        case StoryLineType::ExternalFunctionCall:
            return AppendExternalFunctionCall(line);
        case StoryLineType::VariableAssignment:
            if (!line.variableExpression.empty()) Write("~ " + line.variableExpression);
    }
}

// A line without text writes nothing, so its speaker and tags are left out with it.
void StoryScriptGenerator::AppendTextLine(const StoryLineSO& line) {
    if (!line.text.empty()) Write(AsLine(line.text) + BuildLineTagSuffix(line));
}

// Either branch may be missing; without a condition the whole line is left out. Speaker and tags
// are not written for this type.
void StoryScriptGenerator::AppendConditionalLine(const StoryLineSO& line) {
    if (line.conditionExpression.empty()) return;
    Write("{ " + line.conditionExpression + ":");
    if (!line.trueBranchText.empty()) Write("    " + AsLine(line.trueBranchText));
    if (!line.falseBranchText.empty()) Write("- else:\n    " + AsLine(line.falseBranchText));
    Write("}");
}

void StoryScriptGenerator::AppendExternalFunctionCall(const StoryLineSO& line) {
    if (IsBlank(line.externalFunctionName)) return;
    // The name "ui_load" with the arguments "BagPanel" gives ~ ui_load("BagPanel"), so authors can
    // type ids without quotes.
    Write(fmt::format("~ {}({})", Trim(line.externalFunctionName), QuoteBareIdentifiers(line.externalFunctionArgs)));
}

void StoryScriptGenerator::AppendEdges(const StoryNodeSO& node) {
    for (const StoryEdgeSO& edge : node.edges)
        if (const auto* target = graph.FindNode(edge.toNodeId); target && edge.edgeType == StoryEdgeType::Choice)
            Write("*   [" + AsChoice(edge.choiceText) + "] -> " + target->sectionName);

    // Only the first conditional jump is written. If its condition is empty, later ones are not
    // tried.
    const auto jump = std::ranges::find(node.edges, StoryEdgeType::ConditionalJump, &StoryEdgeSO::edgeType);
    if (jump == node.edges.end() || jump->conditionExpression.empty()) return;
    if (const auto* target = graph.FindNode(jump->toNodeId))
        Write("{ " + jump->conditionExpression + " ? -> " + target->sectionName + " }");
}

// WaitForChoice writes nothing, since the choices above already end the section. The first edge is
// taken whatever its type.
void StoryScriptGenerator::AppendExit(const StoryNodeSO& node) {
    if (node.exitType == StoryNodeExitType::Done) Write("-> DONE");
    if (node.exitType == StoryNodeExitType::JumpToNode) AppendJump(node.exitTargetNodeId);
    if (node.exitType == StoryNodeExitType::JumpToFirstEdge && !node.edges.empty()) AppendJump(node.edges[0].toNodeId);
}

void StoryScriptGenerator::AppendJump(std::string_view nodeId) {
    if (const auto* target = graph.FindNode(nodeId)) Write("-> " + target->sectionName);
}

}  // namespace ReZazerove
