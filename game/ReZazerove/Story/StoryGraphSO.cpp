/*
 * Answers questions about a story graph without changing it, save for the exit inference, which
 * rewrites one node. Both scans share Collect, which walks the nodes with a stack and asks a small
 * function what each line adds. Node ids are looked up through FindNode, so a link that leads
 * nowhere is passed over.
 */
#include "ReZazerove/Story/StoryGraphSO.h"

#include <algorithm>
#include <set>

#include "core/Changes.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {
namespace {

// `pick` gives what a line adds, or none.
template <class Pick>
std::vector<std::string> Collect(const StoryGraphSO& graph, const Pick& pick) {
    std::vector<std::string> found;
    // These views point into the graph's own strings, which stay put while the walk runs.
    std::set<std::string_view> visited;
    std::vector<std::string_view> open;  // the last is the next
    // Pushed backwards and below the entry, so nodes the entry does not reach come last, in list
    // order.
    for (auto node = graph.nodes.rbegin(); node != graph.nodes.rend(); ++node) open.push_back(node->nodeId);
    open.push_back(graph.entryNodeId);
    while (!open.empty()) {
        const StoryNodeSO* node = graph.FindNode(open.back());
        open.pop_back();
        // Marking a node on its first visit is what ends the walk when sections link in a circle.
        if (!node || !visited.insert(node->nodeId).second) continue;
        for (const StoryLineSO& line : node->lines)
            if (const std::string* id = pick(line); id && std::ranges::count(found, *id) == 0) found.push_back(*id);
        // Pushed before the edges, so the exit target is visited after them; the edges go on
        // backwards so that the first is popped first.
        if (node->exitType == StoryNodeExitType::JumpToNode) open.push_back(node->exitTargetNodeId);
        for (auto edge = node->edges.rbegin(); edge != node->edges.rend(); ++edge) open.push_back(edge->toNodeId);
    }
    return found;
}

}  // namespace

bool StoryTagSO::HasValue() const {
    return !IsBlank(value);
}

std::string StoryVariableSO::ToScriptDeclaration() const {
    return "VAR " + name + " = " + std::string(IsBlank(initialValue) ? GetDefaultLiteral() : Trim(initialValue));
}

std::string_view StoryVariableSO::GetDefaultLiteral() const {
    switch (type) {
        case StoryVariableType::Integer:
            return "0";
        case StoryVariableType::Float:
            return "0.0";
        case StoryVariableType::String:
            return "\"\"";
        default:
            return "false";
    }
}

// An empty id finds nothing, even if a node has an empty id.
const StoryNodeSO* StoryGraphSO::FindNode(std::string_view id) const {
    const auto found = std::ranges::find(nodes, id, &StoryNodeSO::nodeId);
    return id.empty() || found == nodes.end() ? nullptr : &*found;
}

std::vector<std::string> StoryCastScanner::Scan(const StoryGraphSO& graph) {
    return Collect(graph, [](const StoryLineSO& line) { return line.speaker.empty() ? nullptr : &line.speaker; });
}

std::vector<std::string> StoryBackgroundScanner::Scan(const StoryGraphSO& graph, std::string_view bgTagKey) {
    return Collect(graph, [&](const StoryLineSO& line) { return ExtractBgId(line.tags, bgTagKey); });
}

// Only the first tag with the key counts. The pointer leads into tags and must not outlive them;
// an empty value still gives a pointer, not null.
const std::string* StoryBackgroundScanner::ExtractBgId(const std::vector<StoryTagSO>& tags, std::string_view bgTagKey) {
    const auto found = std::ranges::find(tags, bgTagKey, &StoryTagSO::key);
    return found == tags.end() ? nullptr : &found->value;
}

// A choice anywhere among the edges wins over jumps; the conditions on edges play no part.
bool StoryExitTypeInferrer::Apply(StoryNodeSO& node) {
    if (node.exitType == StoryNodeExitType::JumpToNode) return false;
    const bool offersChoices = std::ranges::count(node.edges, StoryEdgeType::Choice, &StoryEdgeSO::edgeType) > 0;
    const auto inferred = offersChoices        ? StoryNodeExitType::WaitForChoice
                          : node.edges.empty() ? StoryNodeExitType::Done
                                               : StoryNodeExitType::JumpToFirstEdge;
    return Changes(node.exitType, inferred);
}

}  // namespace ReZazerove
