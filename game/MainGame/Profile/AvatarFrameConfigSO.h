#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/AssetType.h"

namespace MainGame {
using namespace ReZazerove;

// The frame around a portrait, by rank. AvatarFrameAssetLoader puts it there.
struct AvatarFrameConfigSO {
    static constexpr const char* ResourcesPath = "Config/AvatarFrameConfig";
    struct Entry {
        std::string rankCode;
        AssetReference<Template> framePrefabRef;
        std::string tierGroup;  // a note for designers
        bool IsValid() const;
        DESCRIBE(Entry, Record, rankCode, framePrefabRef, tierGroup)
    };
    std::vector<Entry> entries;
    AssetReference<Template> defaultFrameRef;  // where no rank has one

    static std::string Normalize(std::string_view rank);              // " ts5" is "TS5"
    const Entry* TryGetEntry(std::string_view normalizedRank) const;  // the last valid one of that rank
    void OnLoaded() const;
    DESCRIBE(AvatarFrameConfigSO, Record, entries, defaultFrameRef)
};

}  // namespace MainGame
