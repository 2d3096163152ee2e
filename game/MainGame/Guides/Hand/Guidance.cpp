/*
 * Looks up guidance by event or by template and fills the numbers into a task's text. Both tables
 * are searched from the front, so the first entry with a key hides later ones, and loading warns
 * of those.
 */
#include "MainGame/Guides/Hand/Guidance.h"

#include "MainGame/Core/FirstWith.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(EventGuidanceMappingSO, GuidanceTaskSO, TaskGuidanceConfigSO)

std::shared_ptr<const GuidanceTaskSO> EventGuidanceMappingSO::FindByEventType(std::string_view eventType) const {
    // An empty type is turned away before the search, or it would match an entry whose type was
    // left blank.
    const auto* entry =
        eventType.empty() ? nullptr : FirstWith(entries, &EventGuidanceEntry::triggerEventType, eventType);
    return entry ? entry->guidanceTask.Get() : nullptr;
}

void EventGuidanceMappingSO::OnLoaded() const {
    for (size_t index = 0; index < entries.size(); ++index) {
        const std::string& type = entries[index].triggerEventType;
        // An entry is a repeat if the search for its key ends at another one: of A, B, A the third
        // finds the first.
        if (!type.empty() && FirstWith(entries, &EventGuidanceEntry::triggerEventType, type) != &entries[index])
            Log::Warning("[EventGuidanceMappingSO] 重复事件类型 '{}'（index={}），后者忽略。", type, index);
    }
}

const TaskGuidanceEntry* TaskGuidanceConfigSO::FindByTemplateId(int32_t templateId) const {
    return FirstWith(entries, &TaskGuidanceEntry::templateId, templateId);
}

void TaskGuidanceConfigSO::OnLoaded() const {
    for (size_t index = 0; index < entries.size(); ++index)
        if (const int32_t id = entries[index].templateId; FindByTemplateId(id) != &entries[index])
            Log::Warning("[TaskGuidanceConfigSO] 重复 templateId={}（index={}），后者忽略。", id, index);
}

std::string TaskDisplayResolver::Substitute(std::string_view text, int32_t current, int32_t target) {
    // "{{current}}/{{target}}" with 2 and 5 becomes "2/5".
    return Fill(text, {{"current", current}, {"target", target}});
}

}  // namespace MainGame
