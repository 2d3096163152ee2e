#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>

#include "MainGame/MainGame.h"
#include "core/formats/Json.h"

namespace MainGame {

// The titles of the archive in the player's language: from the map that the game carries, else from the server. At
// worst a title is empty.
class ArchiveTitleResolver : public Object {
public:
    using ServerTitles = std::map<std::string, std::string, std::less<>>;  // by the server's language code
    static ArchiveTitleResolver& Current();

    // Nothing if the map of this name is loaded already. One that cannot be read leaves the last one in use.
    void EnsureMap(const std::string& name, const std::string* document);
    bool IsMapReady() const { return loadedMapAsset.has_value(); }

    std::string ResolveTopicTitle(int32_t topicId, const ServerTitles& serverI18n);
    std::string ResolveVideoTitle(int32_t videoId, const ServerTitles& serverI18n);
    // From the map alone; a miss is not logged.
    std::optional<std::string> TryGetTopicTitle(int32_t topicId) const { return TryGetTitle(topicTitles, topicId); }
    std::optional<std::string> TryGetVideoTitle(int32_t videoId) const { return TryGetTitle(videoTitles, videoId); }

    void ResetStatics();  // as before the first map

private:
    using Titles = std::vector<std::pair<std::string, std::string>>;  // in the order of the document
    using TitlesById = std::map<int32_t, Titles>;

    static TitlesById Read(const Json& entries, std::string_view idKey);
    static std::string Resolve(const Titles& i18n);
    static std::optional<std::string> TryGetTitle(const TitlesById& map, int32_t id);
    std::string ResolveTitle(const TitlesById& map, std::string_view idKey, int32_t id, const ServerTitles& serverI18n);

    TitlesById topicTitles, videoTitles;
    std::optional<std::string> loadedMapAsset;
    bool mapMissingReported = false;
    std::set<std::string> missingTitleReported;
};

}  // namespace MainGame
