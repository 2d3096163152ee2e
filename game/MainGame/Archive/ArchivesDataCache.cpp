/*
 * Joins the local catalog of videos with the server's watched marks and keeps the result as a list
 * of topics, each with its videos. WatchedByVideoId turns the server's list into marks by video
 * id, BuildVideoLibrary walks the catalog and looks each video up in them, and ReplaceAll swaps in
 * the new list as a whole. The lookups by topic then scan that list.
 */
#include "MainGame/Archive/ArchivesDataCache.h"

#include "MainGame/Training/TrainVideoCatalogService.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

ArchivesDataCache& ArchivesDataCache::Current() {
    return Application::Current().Service<ArchivesDataCache>();
}

// The pointer leads into topics, so the next ReplaceAll or DropData leaves it dangling. Use it at
// once and do not keep it across a co_await.
const ArchivesTopicEntry* ArchivesDataCache::Find(int32_t topicId) const {
    for (const ArchivesTopicEntry& entry : topics)
        if (entry.Topic.topicId == topicId) return &entry;
    return nullptr;
}

const TrainingVideoTopicModel* ArchivesDataCache::TryGetTopic(int32_t topicId) const {
    const ArchivesTopicEntry* entry = Find(topicId);
    return entry ? &entry->Topic : nullptr;
}

const std::vector<TrainingVideoItemModel>* ArchivesDataCache::TryGetVideos(int32_t topicId) const {
    const ArchivesTopicEntry* entry = Find(topicId);
    return entry ? &entry->Videos : nullptr;
}

void ArchivesDataCache::ReplaceAll(const std::map<int32_t, bool>& watchedByVideoId) {
    topics = BuildVideoLibrary(watchedByVideoId);
    size_t videos = 0, watched = 0;
    for (const ArchivesTopicEntry& entry : topics) {
        videos += entry.Videos.size();
        // A watched video adds 1, any other 0.
        for (const TrainingVideoItemModel& video : entry.Videos) watched += video.watched;
    }
    Log::Info("[ArchivesDataCache] 话题重建（本地目录）：话题 {} 个 / 视频 {} 条，已看 {}", topics.size(), videos,
              watched);
}

std::vector<ArchivesTopicEntry> BuildVideoLibrary(const std::map<int32_t, bool>& watchedByVideoId) {
    const TrainVideoCatalogService& catalog = TrainVideoCatalogService::Current();
    std::vector<ArchivesTopicEntry> library;
    for (const TrainCatalogTopic& topic : catalog.Topics()) {
        ArchivesTopicEntry entry{.Topic = {.topicId = topic.topicId,
                                           .applicableStars = topic.applicableStars,
                                           .sortOrder = topic.sortOrder,
                                           .isActive = 1}};
        for (const TrainCatalogVideo& video : catalog.GetVideos(topic.topicId)) {
            // The catalog decides what is listed. With marks for videos 7 and 9 and a catalog of 7
            // and 8, video 7 is watched, 8 is not because it has no mark, and 9 appears nowhere.
            const auto mark = watchedByVideoId.find(video.videoId);
            entry.Videos.push_back({.videoId = video.videoId,
                                    .durationSeconds = video.durationSeconds,
                                    .topicId = topic.topicId,
                                    .sortOrder = video.sortOrder,
                                    .isActive = 1,
                                    .watched = mark != watchedByVideoId.end() && mark->second,
                                    .topic = entry.Topic});
        }
        // A topic without videos is left out, so a list that is not empty has something to play
        // under each topic.
        if (!entry.Videos.empty()) library.push_back(std::move(entry));
    }
    return library;
}

std::map<int32_t, bool> WatchedByVideoId(const std::vector<TrainingVideoItemModel>& videos) {
    std::map<int32_t, bool> watched;
    // Ids of 0 and below are dropped, so the map can be smaller than the server's list.
    for (const TrainingVideoItemModel& video : videos)
        if (video.videoId > 0) watched[video.videoId] = video.watched;
    return watched;
}

}  // namespace MainGame
