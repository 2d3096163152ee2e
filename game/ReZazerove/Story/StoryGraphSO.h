#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// A story drawn as a graph instead of written as a script, for authoring tools: StoryScriptGenerator writes the script.
// The game never reads these. Records name one another by node id; of two nodes with one id the first counts.
namespace ReZazerove {

enum class StoryEdgeType : int32_t { Choice, DirectJump, ConditionalJump };
enum class StoryLineType : int32_t { Text, VariableAssignment, Conditional, ExternalFunctionCall };
enum class StoryNodeExitType : int32_t { JumpToFirstEdge, JumpToNode, WaitForChoice, Done };
enum class StoryVariableType : int32_t { Boolean, Integer, Float, String };
DESCRIBE_ENUM(StoryEdgeType, Choice, DirectJump, ConditionalJump)
DESCRIBE_ENUM(StoryLineType, Text, VariableAssignment, Conditional, ExternalFunctionCall)
DESCRIBE_ENUM(StoryNodeExitType, JumpToFirstEdge, JumpToNode, WaitForChoice, Done)
DESCRIBE_ENUM(StoryVariableType, Boolean, Integer, Float, String)

struct StoryTagSO {
    std::string key, value;
    bool HasValue() const;
    std::string ToScriptTag() const { return HasValue() ? key + ":" + value : key; }
    DESCRIBE(StoryTagSO, Record, key, value)
};

struct StoryVariableSO {
    std::string name;
    StoryVariableType type = StoryVariableType::Boolean;
    std::string initialValue;
    std::string ToScriptDeclaration() const;
    std::string_view GetDefaultLiteral() const;
    DESCRIBE(StoryVariableSO, Record, name, type, initialValue)
};

// Its type says which of the fields count.
struct StoryLineSO {
    std::string text, speaker;
    std::vector<StoryTagSO> tags;
    bool continuePrevious = false;
    StoryLineType lineType = StoryLineType::Text;
    std::string variableExpression;
    std::string conditionExpression, trueBranchText, falseBranchText;
    std::string externalFunctionName, externalFunctionArgs;
    DESCRIBE(StoryLineSO, Record, text, speaker, tags, continuePrevious, lineType, variableExpression,
             conditionExpression, trueBranchText, falseBranchText, externalFunctionName, externalFunctionArgs)
};

struct StoryEdgeSO {
    std::string edgeId, fromNodeId, toNodeId;
    StoryEdgeType edgeType = StoryEdgeType::Choice;
    std::string choiceText, conditionExpression;
    DESCRIBE(StoryEdgeSO, Record, edgeId, fromNodeId, toNodeId, edgeType, choiceText, conditionExpression)
};

// Becomes a section.
struct StoryNodeSO {
    std::string nodeId = "node_0", displayName = "新节点", sectionName = "node_0";
    float editorPosX = 0, editorPosY = 0;
    std::vector<StoryLineSO> lines;
    std::vector<StoryTagSO> tags;
    std::vector<StoryEdgeSO> edges;
    StoryNodeExitType exitType = StoryNodeExitType::JumpToFirstEdge;
    std::string exitTargetNodeId;
    DESCRIBE(StoryNodeSO, Record, nodeId, displayName, sectionName, editorPosX, editorPosY, lines, tags, edges,
             exitType, exitTargetNodeId)
};

struct StoryGraphSO {
    std::string storyId = "story_main", displayName = "主线剧情", entryNodeId = "intro";
    std::vector<StoryNodeSO> nodes;
    std::vector<StoryVariableSO> variables;
    std::vector<std::string> externalFunctions{"grant_reward()", "ui_load(panelKey)"};
    std::vector<StoryTagSO> globalTags;
    bool localizationEnabled = true;

    const StoryNodeSO* FindNode(std::string_view id) const;
    const StoryNodeSO* GetEntryNode() const { return FindNode(entryNodeId); }
    DESCRIBE(StoryGraphSO, Record, storyId, displayName, entryNodeId, nodes, variables, externalFunctions, globalTags,
             localizationEnabled)
};

// The scanners list each id once, as a reader meets them: depth first from the entry, then the nodes out of its reach.
struct StoryCastScanner {
    static std::vector<std::string> Scan(const StoryGraphSO& graph);
};
struct StoryBackgroundScanner {
    static std::vector<std::string> Scan(const StoryGraphSO& graph, std::string_view bgTagKey);
    static const std::string* ExtractBgId(const std::vector<StoryTagSO>& tags, std::string_view bgTagKey);
};

struct StoryExitTypeInferrer {
    // Gives the node the exit that its edges call for, unless it jumps to a chosen node. Whether that was a change.
    static bool Apply(StoryNodeSO& node);
};

}  // namespace ReZazerove
