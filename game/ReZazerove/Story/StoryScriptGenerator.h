#pragma once
#include <string>
#include <string_view>

#include "ReZazerove/Story/StoryGraphSO.h"

namespace ReZazerove {

struct StorySystemSettingsSO;

// Writes a graph out as a script that the story compiler reads. It never fails: what points to a missing node is left
// out, and a wrong declaration of one of the game's own functions is corrected.
class StoryScriptGenerator {
public:
    static std::string Generate(const StoryGraphSO& graph);  // with the packaged settings
    // Without settings the script does not list its cast and backgrounds.
    static std::string Generate(const StoryGraphSO& graph, const StorySystemSettingsSO* settings);

    // Arguments are typed without quotes: a, 3 becomes "a",  3.
    static std::string QuoteBareIdentifiers(std::string_view arguments);

private:
    explicit StoryScriptGenerator(const StoryGraphSO& graph) : graph(graph) {}
    void AppendCastTag(const StorySystemSettingsSO& settings);
    void AppendBgTag(const StorySystemSettingsSO& settings);
    void AppendIdList(const std::string& key, const std::vector<std::string>& ids, const std::string& separator);
    void AppendGlobalTags();
    void AppendLocalizationGate();
    void AppendVariables();
    void AppendExternalFunctions();
    void AppendNode(const StoryNodeSO& node);
    void AppendLine(const StoryLineSO& line);
    void AppendTextLine(const StoryLineSO& line);
    void AppendConditionalLine(const StoryLineSO& line);
    void AppendExternalFunctionCall(const StoryLineSO& line);
    void AppendEdges(const StoryNodeSO& node);
    void AppendExit(const StoryNodeSO& node);
    void AppendJump(std::string_view nodeId);
    void Write(std::string_view line = {}) { script.append(line).push_back('\n'); }

    const StoryGraphSO& graph;
    std::string script;
};

}  // namespace ReZazerove
