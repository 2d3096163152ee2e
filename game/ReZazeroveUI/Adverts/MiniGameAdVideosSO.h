#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/AssetType.h"

namespace ReZazerove {

struct MiniGameAdVideoEntry {
    std::string id, name;  // the name is for people
    AssetReference<VideoClip> video;
    bool IsValid() const { return video.HasValidKey(); }
    DESCRIBE(MiniGameAdVideoEntry, Record, id, name, video)
};

// The films that are shown for a reward.
struct MiniGameAdVideosSO {
    std::vector<MiniGameAdVideoEntry> videos;
    // Blanks around the id and its letters' case do not matter.
    const MiniGameAdVideoEntry* TryGetById(std::string_view targetId) const;
    const MiniGameAdVideoEntry* TryGetRandom() const;  // of those that have a film
    DESCRIBE(MiniGameAdVideosSO, Record, videos)
};

}  // namespace ReZazerove
