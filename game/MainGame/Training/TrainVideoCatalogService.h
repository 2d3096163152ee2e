#pragma once
#include <span>

#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

struct TrainCatalogTopic {
    int32_t topicId = 0;
    std::string topicName;
    int32_t sortOrder = 0;
    std::string applicableStars;  // for RankLevelConfig::ContainsLevel
};

struct TrainCatalogVideo {
    int32_t videoId = 0, topicId = 0;
    std::string videoName, titleKey;  // "topic_title", and the title of it
    int32_t durationSeconds = 0;
    std::string coverAddress;
    std::string trainItemCode;  // what a training with it uses up
    int32_t sortOrder = 0;      // within its topic, from 1
};

// The lessons that are on offer, by topic.
class TrainVideoCatalogService final : public Table<TrainVideoCatalogService> {
public:
    TrainVideoCatalogService();

    const std::vector<TrainCatalogTopic>& Topics() const { return topics; }  // in their order
    size_t TopicCount() const { return topics.size(); }
    size_t VideoCount() const { return videoCount; }
    const TrainCatalogTopic* TryGetTopic(int32_t topicId) const { return FindRow(topicById, topicId); }
    const TrainCatalogVideo* TryGetVideo(int32_t videoId) const { return FindRow(videoById, videoId); }
    std::span<const TrainCatalogVideo> GetVideos(int32_t topicId) const;

    // In the player's language; empty for what is unknown.
    std::string GetTopicTitle(int32_t topicId) const;
    std::string GetVideoTitle(int32_t videoId) const;

private:
    struct Tally {
        int offline = 0, withoutFlag = 0, withoutTopic = 0;
        bool IsEnabled(const TableRow& row);
    };
    bool Apply(const Roots& roots) override;
    Tally ReadTopics(const pugi::xml_node& section);
    Tally ReadVideos(const pugi::xml_node& section);

    std::vector<TrainCatalogTopic> topics;
    RowsBy<int32_t, TrainCatalogTopic> topicById;
    RowsBy<int32_t, TrainCatalogVideo> videoById;
    RowsBy<int32_t, std::vector<TrainCatalogVideo>> videosByTopic;
    size_t videoCount = 0;
};

}  // namespace MainGame
