/*
 * Checks the path from graph to script to played story. Small graphs are built in code and
 * generated, and the text is either compared as it stands or compiled and played, so an expected
 * string shows what a reader would meet. Section builds the nodes; Played folds lines, tags,
 * choices and outside calls into one string in the order they happen. The remaining tests take
 * single steps alone: quoting of arguments, the two scans, exits inferred from edges, and the
 * merging of speakers into the settings.
 */
#include <gtest/gtest.h>

#include "ReZazerove/Contracts/ICharacterCatalog.h"
#include "ReZazerove/Story/StoryScriptGenerator.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "core/Log.h"
#include "narrative/Compiler.h"
#include "narrative/Story.h"

namespace ReZazerove {
namespace {

using Exit = StoryNodeExitType;
using Ids = std::vector<std::string>;

// One id serves as node id and section name, so an edge's target reads the same in the script. The
// exit defaults to Done here, unlike the JumpToFirstEdge of a fresh StoryNodeSO.
StoryNodeSO Section(const std::string& id, std::vector<StoryLineSO> lines, std::vector<StoryEdgeSO> edges = {},
                    Exit exit = Exit::Done, const std::string& target = {}) {
    return {
        .nodeId = id, .sectionName = id, .lines = lines, .edges = edges, .exitType = exit, .exitTargetNodeId = target};
}

// Compiled and read to its end, always taking the last choice.
std::string Played(const std::string& script) {
    const auto compiled = narrative::Compile(script);
    // A mistake becomes the result together with the script, so the failed comparison prints both.
    if (!compiled.mistakes.empty()) return compiled.mistakes[0].what + " in\n" + script;
    std::string met;
    // The document is printed and read back before it plays, so its written form is tested too.
    narrative::Story story(narrative::Document::Read(compiled.document.Print(), met));
    // The comma notes the argument first and then makes true the result of the call. The note
    // lands ahead of the text that follows the call, as in "(BagPanel)* bye".
    story.Bind("ui_load", [&](auto arguments) { return met += "(" + narrative::ToText(arguments[0]) + ")", true; });
    // Lines come before choices, hence the body runs first. With no choices left, size() - 1 wraps
    // round to the largest index, and the loop ends because Choose turns that down.
    do {
        while (story.CanContinue()) {
            const auto line = story.Continue();
            met += line.text;
            for (const std::string& tag : line.tags) met += "<" + tag + ">";
            met += "|";
        }
        for (const auto& choice : story.Choices()) met += choice.text + "?";
    } while (story.Choose(story.Choices().size() - 1));
    return met;
}

// The last choice, B, leads to refuse, which has no lines and only jumps on, so the playthrough
// ends with the text of agree. No line has a background tag, and so the head holds a cast tag but
// no background tag.
TEST(StoryScriptGenerator, WritesAGraphOut) {
    StoryGraphSO graph;
    graph.variables = {{"score", StoryVariableType::Integer}};
    graph.nodes = {Section("intro", {{.text = "你好", .speaker = "npc_a"}},
                           {{.toNodeId = "agree", .choiceText = "A"}, {.toNodeId = "refuse", .choiceText = "B"}},
                           Exit::WaitForChoice),
                   Section("agree", {{.text = "好的"}}), Section("refuse", {}, {}, Exit::JumpToNode, "agree")};
    const StorySystemSettingsSO settings;
    LogCapture log;
    const std::string script = StoryScriptGenerator::Generate(graph, &settings);
    EXPECT_EQ(script,
              "# cast:npc_a\n\nVAR score = 0\n\nEXTERNAL grant_reward(rewardId)\nEXTERNAL ui_load(panelKey)\n\n"
              "-> intro\n\n=== intro ===\n你好 # speaker:npc_a\n*   [A] -> agree\n*   [B] -> refuse\n\n"
              "=== agree ===\n好的\n-> DONE\n\n=== refuse ===\n-> agree\n\n");
    // The default function list of a graph holds "grant_reward()", which differs from the built-in
    // signature and is replaced with one warning.
    EXPECT_EQ(log.Count(Severity::Warning, "'grant_reward()' → 'grant_reward(rewardId)'"), 1u);
    EXPECT_EQ(Played(script), "你好<speaker:npc_a>|A?B?好的|");
}

// Plays intro twice. The first time n becomes 1, the condition holds and the jump on n > 1 is not
// taken, so the choice is offered. Choosing it raises n to 2, which gives the other branch and
// then the jump to out.
TEST(StoryScriptGenerator, WritesWhatTheCompilerReads) {
    StoryGraphSO graph{.externalFunctions = {"ui_load(panelKey)", " knock "}, .localizationEnabled = false};
    // The value of who is written trimmed and without quotes, as VAR who = Ann Lee. The condition
    // below holds only if the compiler reads that as the text "Ann Lee".
    graph.variables = {{"n", StoryVariableType::Float}, {"who", StoryVariableType::String, " Ann Lee "}};
    const StoryEdgeSO enough{
        .toNodeId = "out", .edgeType = StoryEdgeType::ConditionalJump, .conditionExpression = "n > 1"};
    graph.nodes = {
        Section("intro",
                {{.lineType = StoryLineType::VariableAssignment, .variableExpression = "n = n + 1"},
                 {.lineType = StoryLineType::Conditional,
                  .conditionExpression = "n == 1 && who == \"Ann Lee\"",
                  .trueBranchText = "{{nickname}},\r\nhello",
                  .falseBranchText = "- room #3"}},
                {{.toNodeId = "gone", .choiceText = "lost"}, {.toNodeId = "intro", .choiceText = "[again]"}, enough},
                Exit::JumpToFirstEdge),
        Section("out", {{.lineType = StoryLineType::ExternalFunctionCall,
                         .externalFunctionName = "ui_load",
                         .externalFunctionArgs = "BagPanel"},
                        {.text = "* bye", .tags = {{"bg", " "}}, .continuePrevious = true}})};
    graph.nodes[0].tags = {{"bg", "cafe"}};
    // The edge to "gone" has no node, so neither its choice nor the exit through the first edge is
    // written. The blank value of the last bg tag leaves the bare key.
    EXPECT_EQ(Played(StoryScriptGenerator::Generate(graph, nullptr)),
              "{{nickname}},hello<bg:cafe>|[again]?- room #3<bg:cafe>|(BagPanel)* bye<continue><bg>|");
}

// A quoted piece is rebuilt from its trimmed text, while others keep their own spaces: " 3" joined
// with ", " gives the two spaces before 3. A comma inside quotes does not split.
TEST(StoryScriptGenerator, QuotesBareWordsOnly) {
    const std::pair<const char*, const char*> cases[] = {{"rewardA, 3, flag_1", "\"rewardA\",  3, \"flag_1\""},
                                                         {"\"a, b\",true,-x", "\"a, b\", true, -x"},
                                                         {"a+b,f(x),two words", "a+b, f(x), two words"},
                                                         {"  ", "  "}};
    for (const auto& [typed, written] : cases) EXPECT_EQ(StoryScriptGenerator::QuoteBareIdentifiers(typed), written);
}

// From intro the walk tries "Deep", which matches no node because case counts, then first, deep,
// second, and the exit target last; apart is reached only through the node list. The edge back to
// intro shows that a loop ends. Of the two bg tags on one line only "x" counts, and an empty value
// is still listed.
TEST(StoryGraph, IsScannedAsAReaderMeetsIt) {
    StoryGraphSO graph;
    graph.nodes = {
        Section("apart", {{.speaker = "e", .tags = {{"bg", ""}}}}),
        Section("exit", {{.speaker = "d"}}),
        Section("intro", {{.speaker = "a", .tags = {{"bg", "x"}, {"bg", "y"}}}},
                {{.toNodeId = "Deep"}, {.toNodeId = "first"}, {.toNodeId = "second"}}, Exit::JumpToNode, "exit"),
        Section("second", {{.speaker = "c"}, {.speaker = "a"}}),
        Section("first", {}, {{.toNodeId = "deep"}, {.toNodeId = "intro"}}),
        Section("deep", {{.speaker = "b"}})};
    EXPECT_EQ(StoryCastScanner::Scan(graph), (Ids{"a", "b", "c", "d", "e"}));
    EXPECT_EQ(StoryBackgroundScanner::Scan(graph, "bg"), (Ids{"x", ""}));
}

// One choice is enough to wait for it, even behind a jump. The last row keeps its chosen node
// although its edge offers a choice.
TEST(StoryGraph, ExitsFollowFromEdges) {
    const StoryEdgeSO choice, jump{.edgeType = StoryEdgeType::DirectJump};
    const std::tuple<std::vector<StoryEdgeSO>, Exit, Exit> cases[] = {{{jump, choice}, Exit::Done, Exit::WaitForChoice},
                                                                      {{jump}, Exit::Done, Exit::JumpToFirstEdge},
                                                                      {{}, Exit::WaitForChoice, Exit::Done},
                                                                      {{}, Exit::Done, Exit::Done},
                                                                      {{choice}, Exit::JumpToNode, Exit::JumpToNode}};
    for (const auto& [edges, before, after] : cases) {
        StoryNodeSO node = Section("a", {}, edges, before);
        EXPECT_EQ(StoryExitTypeInferrer::Apply(node), before != after);
        EXPECT_EQ(node.exitType, after);
    }
}

// The null entry and the person without an id add nothing. The first merge adds bo and changes
// ann, the repeat changes nothing, and a new source name changes both. Ann's name replaces the
// "Anna" in the settings, and bo, having no name, is shown by id.
TEST(StorySystemSettings, MergesSpeakersOnce) {
    struct Person : ICharacterRef {
        Person(std::string id, std::string name) : id(id), name(name) {}
        const std::string& SpeakerId() const override { return id; }
        const std::string& DisplayName() const override { return name; }
        std::string id, name;
    } ann("ann", "Ann"), bo("bo", ""), nobody("", "?");
    const ICharacterRef* people[] = {&ann, nullptr, &nobody, &bo};
    StorySystemSettingsSO settings{.speakers = {{"ann", "Anna"}}};
    using Merged = StorySystemSettingsSO::Merged;
    EXPECT_EQ(settings.MergeFromRefs(people, "town"), (Merged{1, 1}));
    EXPECT_EQ(settings.MergeFromRefs(people, "town"), (Merged{0, 0}));
    EXPECT_EQ(settings.MergeFromRefs(people, "city"), (Merged{0, 2}));
    EXPECT_EQ(settings.GetDisplayName("ann") + settings.GetDisplayName("bo"), "Annbo");
}

}  // namespace
}  // namespace ReZazerove
