#pragma once
#include <map>
#include <vector>

#include "GameServerApi/Career/TrainingModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

struct ArchivesTopicEntry {
    TrainingVideoTopicModel Topic;  // without titles: the catalog of videos has them
    std::vector<TrainingVideoItemModel> Videos;
};

// The library of training videos, by topic. The catalog says which there are, the server only which have been watched.
class ArchivesDataCache : public DataCache {
public:
    static ArchivesDataCache& Current();

    const std::vector<ArchivesTopicEntry>& Topics() const { return topics; }  // in the order of display
    const TrainingVideoTopicModel* TryGetTopic(int32_t topicId) const;
    const std::vector<TrainingVideoItemModel>* TryGetVideos(int32_t topicId) const;

    void ReplaceAll(const std::map<int32_t, bool>& watchedByVideoId);  // raises nothing
    void Clear() {
        if (IsLoaded()) DataCache::Clear();
    }

private:
    void DropData() override { topics.clear(); }
    const ArchivesTopicEntry* Find(int32_t topicId) const;

    std::vector<ArchivesTopicEntry> topics;
};

// The catalog's topics that have videos, in its order, with the server's marks. The catalog must be loaded.
std::vector<ArchivesTopicEntry> BuildVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId);
// The marks of the server's list; of two for one video the later counts.
std::map<int32_t, bool> WatchedByVideoId(const std::vector<TrainingVideoItemModel>& videos);

}  // namespace MainGame
