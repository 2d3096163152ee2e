#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace MainGame {
using namespace ReZazerove;

// Which version of each story the game has, for the report of its end. A story that is listed twice has the first.
struct StoryVersionMapSO {
    static constexpr const char* ResourcesPath = "StoryVersionMap";
    struct StoryEntry {
        std::string storyId;  // its name
        int32_t version = 1;
        std::string assetGuid, contentHash;  // for authors' tools
        DESCRIBE(StoryEntry, Record, storyId, version, assetGuid, contentHash)
    };
    struct StoryPackage {
        std::string packageName;
        int32_t packageVersion = 1;
        std::vector<StoryEntry> entries;
        std::string folderGuid;
        DESCRIBE(StoryPackage, Record, packageName, packageVersion, entries, folderGuid)
    };
    std::vector<StoryPackage> packages;

    const StoryPackage* GetPackage(std::string_view name) const;
    bool ContainsPackage(std::string_view name) const { return GetPackage(name); }
    const StoryPackage* FindPackageOfStory(std::string_view storyId) const;
    bool ContainsStory(std::string_view storyId) const { return FindPackageOfStory(storyId); }
    int32_t GetStoryVersion(std::string_view storyId, int32_t defaultVersion = 1) const;
    DESCRIBE(StoryVersionMapSO, Record, packages)
};

}  // namespace MainGame
