/*
 * Looks up story packages and versions by walking the lists in order, so the first match counts.
 */
#include "MainGame/Story/StoryVersionMapSO.h"

#include "MainGame/Core/FirstWith.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(StoryVersionMapSO)

const StoryVersionMapSO::StoryPackage* StoryVersionMapSO::GetPackage(std::string_view name) const {
    return FirstWith(packages, &StoryPackage::packageName, name);
}

const StoryVersionMapSO::StoryPackage* StoryVersionMapSO::FindPackageOfStory(std::string_view storyId) const {
    for (const StoryPackage& package : packages)
        if (FirstWith(package.entries, &StoryEntry::storyId, storyId)) return &package;
    return nullptr;
}

int32_t StoryVersionMapSO::GetStoryVersion(std::string_view storyId, int32_t defaultVersion) const {
    const StoryPackage* package = FindPackageOfStory(storyId);
    // The second search can't come back null, because the package was chosen for having this very
    // entry. A story in no package gets defaultVersion.
    return package ? FirstWith(package->entries, &StoryEntry::storyId, storyId)->version : defaultVersion;
}

}  // namespace MainGame
