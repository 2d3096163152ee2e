#pragma once
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

class ICharacterRef;

// The tag of a story whose texts are shown as they are written, in every language.
inline constexpr std::string_view LocalizationOffTag = "localization:off";

struct StorySpeakerDefinition {
    static constexpr const char *SourceManual = "manual", *SourceImported = "imported";
    std::string id, displayName, source = SourceManual, sourceAssetGuid;
    std::string plate = "ui/plate/sky-shade";                     // what the name stands on
    bool IsImported() const { return source == SourceImported; }  // from a character catalogue
    DESCRIBE(StorySpeakerDefinition, Record, id, displayName, source, sourceAssetGuid, plate)
};

struct StoryBackgroundDefinition {
    std::string id;
    std::string address;  // of its screen; none: the id
    DESCRIBE(StoryBackgroundDefinition, Record, id, address)
};

// Who may speak in stories and where they may play, and how a story lists both at its top: "cast:self,zsf".
struct StorySystemSettingsSO {
    static constexpr const char* ResourcesPath = "Stories/StorySystemSettings";
    // The packaged one; the defaults where there is none.
    static std::shared_ptr<const StorySystemSettingsSO> OrDefaults();

    std::vector<StorySpeakerDefinition> speakers;
    bool emitCastTag = true;
    std::string castTagKey = "cast", castIdSeparator = ",";
    bool emitBgTag = true;
    std::string bgTagKey = "bg";
    std::vector<StoryBackgroundDefinition> backgrounds;
    float preloadGracePeriod = 0.3f;  // seconds of loading before a bar shows
    std::vector<std::string> presetTagKeys{"bg", "cast", "speaker", "continue", "reward"};

    // The defaults stand in for empty ones.
    std::string CastKey() const { return castTagKey.empty() ? "cast" : castTagKey; }
    std::string BgKey() const { return bgTagKey.empty() ? "bg" : bgTagKey; }
    std::string Separator() const { return castIdSeparator.empty() ? "," : castIdSeparator; }

    const StorySpeakerDefinition* TryGet(std::string_view id) const;
    bool Contains(std::string_view id) const { return TryGet(id) != nullptr; }
    std::string GetDisplayName(std::string_view id) const;  // the id where there is none
    const StoryBackgroundDefinition* TryGetBg(std::string_view id) const;
    bool ContainsBg(std::string_view id) const { return TryGetBg(id) != nullptr; }

    struct Merged {
        int added = 0, updated = 0;
        bool operator==(const Merged&) const = default;
    };
    Merged MergeFromRefs(std::span<const ICharacterRef* const> refs, const std::string& sourceAssetGuid);

    DESCRIBE(StorySystemSettingsSO, Record, speakers, emitCastTag, castTagKey, castIdSeparator, emitBgTag, bgTagKey,
             backgrounds, preloadGracePeriod, presetTagKeys)
};

}  // namespace ReZazerove
