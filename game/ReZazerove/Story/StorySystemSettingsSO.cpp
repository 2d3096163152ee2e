/*
 * Looks up speakers and backgrounds by id and merges characters from a catalogue into the speaker
 * list. All lookups go through one linear search that returns a pointer into the settings' own
 * vector, so a merge that appends can leave a speaker pointer taken earlier dangling.
 */
#include "ReZazerove/Story/StorySystemSettingsSO.h"

#include <algorithm>

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Contracts/ICharacterCatalog.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(StorySystemSettingsSO)
namespace {

template <class List>
auto* FindById(List& list, std::string_view id) {
    // The first match wins; a later entry with the same id is never reached.
    const auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.id == id; });
    // An empty id finds nothing, even when an entry has an empty id itself.
    return id.empty() || found == list.end() ? nullptr : &*found;
}

}  // namespace

std::shared_ptr<const StorySystemSettingsSO> StorySystemSettingsSO::OrDefaults() {
    const auto packaged = ConfigRegistry::Get<StorySystemSettingsSO>(ResourcesPath);
    return packaged ? packaged : std::make_shared<const StorySystemSettingsSO>();
}

const StorySpeakerDefinition* StorySystemSettingsSO::TryGet(std::string_view id) const {
    return FindById(speakers, id);
}

std::string StorySystemSettingsSO::GetDisplayName(std::string_view id) const {
    const auto* speaker = TryGet(id);
    return speaker && !speaker->displayName.empty() ? speaker->displayName : std::string(id);
}

const StoryBackgroundDefinition* StorySystemSettingsSO::TryGetBg(std::string_view id) const {
    return FindById(backgrounds, id);
}

StorySystemSettingsSO::Merged StorySystemSettingsSO::MergeFromRefs(std::span<const ICharacterRef* const> refs,
                                                                   const std::string& sourceAssetGuid) {
    Merged merged;
    for (const ICharacterRef* character : refs) {
        if (!character || character->SpeakerId().empty()) continue;
        const StorySpeakerDefinition imported{std::string(character->SpeakerId()),
                                              std::string(character->DisplayName()),
                                              StorySpeakerDefinition::SourceImported, sourceAssetGuid};
        // Searched anew for each character, so a second one with the same id meets the entry that
        // the first has just added and can only update it.
        auto* known = FindById(speakers, imported.id);
        if (!known) {
            speakers.push_back(imported);
            ++merged.added;
        } else if (known->displayName != imported.displayName || !known->IsImported() ||
                   known->sourceAssetGuid != sourceAssetGuid) {
            // A speaker entered by hand becomes an imported one here but keeps its `plate`.
            // Because the fields are compared first, merging the same distinct characters again
            // counts as 0 added and 0 updated.
            known->displayName = imported.displayName;
            known->source = imported.source;
            known->sourceAssetGuid = sourceAssetGuid;
            ++merged.updated;
        }
    }
    return merged;
}

}  // namespace ReZazerove
