#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Guides/Chains/OnboardingChainSO.h"

// How the player is led to where a task is done.
namespace MainGame {

// Where a thing on the screen lives. Files of content/data/TaskGuide.
struct GuidanceTaskSO {
    std::string taskGuidanceId;
    std::string targetScene;                                // empty: any
    std::string targetPage;                                 // a panel that must be open
    std::string targetNode;                                 // a guide anchor's id; may hold placeholders
    std::string intermediatePanel = "ZonePanel";            // through which another scene is entered
    std::string ensureVisiblePanelKey, ensureVisibleParam;  // who is asked to bring the target into view, and with what
    DESCRIBE(GuidanceTaskSO, Record, taskGuidanceId, targetScene, targetPage, targetNode, intermediatePanel,
             ensureVisiblePanelKey, ensureVisibleParam)
};

struct EventGuidanceEntry {
    std::string triggerEventType;  // "evt.friend.made"
    ConfigLink<GuidanceTaskSO> guidanceTask;
    DESCRIBE(EventGuidanceEntry, Record, triggerEventType, guidanceTask)
};

// The guidance for each event that tasks count. The first entry of an event counts.
struct EventGuidanceMappingSO {
    static constexpr const char* ResourcesPath = "TaskGuide/EventGuidanceMapping";
    std::vector<EventGuidanceEntry> entries;

    std::shared_ptr<const GuidanceTaskSO> FindByEventType(std::string_view eventType) const;
    void OnLoaded() const;
    DESCRIBE(EventGuidanceMappingSO, Record, entries)
};

// ---- By task

enum class TaskGuidanceKind : int32_t { None, Page, Scene, Story, Chain };
DESCRIBE_ENUM(TaskGuidanceKind, None, Page, Scene, Story, Chain)

struct TaskSceneParam {
    std::string key, value;
    DESCRIBE(TaskSceneParam, Record, key, value)
};

// What happens when the player follows a task; `kind` says which of the others counts.
struct TaskGuidance {
    TaskGuidanceKind kind = TaskGuidanceKind::None;
    std::string panel, sceneName;
    std::vector<TaskSceneParam> sceneParams;
    std::string storyId;
    ConfigLink<OnboardingChainSO> chain;
    DESCRIBE(TaskGuidance, Record, kind, panel, sceneName, sceneParams, storyId, chain)
};

struct TaskGuidanceEntry {
    int32_t templateId = 0;
    std::string nameKey, descKey;            // of translations
    std::string nameTemplate, descTemplate;  // as they stand, where there is no key
    TaskGuidance guidance;
    DESCRIBE(TaskGuidanceEntry, Record, templateId, nameKey, descKey, nameTemplate, descTemplate, guidance)
};

// Titles and guidance of single tasks. The first entry of a template counts.
struct TaskGuidanceConfigSO {
    static constexpr const char* ResourcesPath = "TaskGuidanceConfig";
    std::string packageName;  // without one, keys are not looked up
    std::vector<TaskGuidanceEntry> entries;

    const TaskGuidanceEntry* FindByTemplateId(int32_t templateId) const;
    void OnLoaded() const;
    DESCRIBE(TaskGuidanceConfigSO, Record, packageName, entries)
};

namespace TaskDisplayResolver {
// Fills "{{current}}" and "{{target}}"; other braces stay.
std::string Substitute(std::string_view text, int32_t current, int32_t target);
}  // namespace TaskDisplayResolver

}  // namespace MainGame
