/*
 * Builds the list of lessons on offer from the TrainVideos table and answers look-ups by topic and
 * by video. Apply reads the topics before the videos, because a video is kept only if its topic
 * was, so a topic taken offline takes its videos with it. Each pass hands back a tally, from which
 * Apply writes its log. Titles are held as text keys and turned into text at each call.
 */
#include "MainGame/Training/TrainVideoCatalogService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "ReZazeroveUI/Localization/Texts.h"

namespace MainGame {

// Only the first underscore counts: "a_b_c" gives "b_c". A name without one, or with nothing after
// it, is its own key, so the key is empty only if the name is.
static std::string TitleKeyOf(const std::string& videoName) {
    const size_t mark = videoName.find('_');
    return mark == videoName.npos || mark + 1 == videoName.size() ? videoName : videoName.substr(mark + 1);
}

TrainVideoCatalogService::TrainVideoCatalogService()
    : Table({.name = "TrainVideoCatalogService", .configNames = {DataConfig::TrainVideos}}) {}

std::span<const TrainCatalogVideo> TrainVideoCatalogService::GetVideos(int32_t topicId) const {
    if (const auto* videos = FindRow(videosByTopic, topicId)) return *videos;
    return {};
}

std::string TrainVideoCatalogService::GetTopicTitle(int32_t topicId) const {
    const TrainCatalogTopic* topic = TryGetTopic(topicId);
    return topic ? GetText(topic->topicName) : "";
}

std::string TrainVideoCatalogService::GetVideoTitle(int32_t videoId) const {
    const TrainCatalogVideo* video = TryGetVideo(videoId);
    return video ? GetText(video->titleKey) : "";
}

// ---- The table

// Only a 0 takes a row out.
bool TrainVideoCatalogService::Tally::IsEnabled(const TableRow& row) {
    // A row without a readable flag has no value here. That is not equal to 0, so the row stays in
    // and raises only withoutFlag, which Apply reports as an error.
    const auto flag = row.Number("IsActive");
    withoutFlag += !flag;
    offline += flag == 0;
    return flag != 0;
}

// Without the topic sheet, or without a single enabled topic, the load fails. A missing video
// sheet only warns: ReadVideos then finds no rows and the topics stay on offer without lessons.
bool TrainVideoCatalogService::Apply(const Roots& roots) {
    const pugi::xml_node topicSection = roots.front().child("TrainTopics"),
                         videoSection = roots.front().child("StoryTriggerData");
    if (!topicSection) {
        Error(
            "配置里没有 TrainTopics 节点（检查 TrainVideos.xlsx 是否有该工作表、是否已重新导出 "
            "output_client/TrainVideos.xml），培训主题列表将为空");
        return false;
    }
    const Tally ofTopics = ReadTopics(topicSection);
    if (!videoSection) Warn("配置里没有 StoryTriggerData 节点（视频清单为空），主题卡会显示 0 进度");
    const Tally ofVideos = ReadVideos(videoSection);
    for (const auto& [section, tally] : {std::pair(topicSection, ofTopics), std::pair(videoSection, ofVideos)})
        if (tally.withoutFlag > 0)
            Error(Format("{0} 有 {1} 条 IsActive 未下发/异常，已按启用计入，请核对表", section.name(),
                         tally.withoutFlag));
    Info(Format("目录解析: 主题 {0} 个（下线 {1}）/ 视频 {2} 条（下线 {3}，主题无效 {4}）", topics.size(),
                ofTopics.offline, videoCount, ofVideos.offline, ofVideos.withoutTopic));
    if (topics.empty())
        Error("解析到 0 个启用主题（检查 TrainTopics 的 IsActive 列与 TopicID）");
    else
        Info(Format("目录加载完成: 主题 {0} 个 / 视频 {1} 条", topics.size(), videoCount));
    return !topics.empty();
}

TrainVideoCatalogService::Tally TrainVideoCatalogService::ReadTopics(const pugi::xml_node& section) {
    Tally tally;
    for (const TableRow& row : RowsOf(section)) {
        if (row.Int("TopicID") <= 0)
            Skip(row, "TopicID 缺失/非法的主题行");
        else if (tally.IsEnabled(row))
            topics.push_back(
                {row.Int("TopicID"), row.Text("TopicName"), row.Int("SortOrder"), row.Text("ApplicableStars")});
    }
    // Topics with the same SortOrder go by TopicID: (1, 7) comes before (2, 3), and (2, 3) before
    // (2, 5).
    std::ranges::stable_sort(topics, {}, [](const auto& topic) { return std::pair(topic.sortOrder, topic.topicId); });
    for (const TrainCatalogTopic& topic : topics) topicById[topic.topicId] = topic;
    return tally;
}

TrainVideoCatalogService::Tally TrainVideoCatalogService::ReadVideos(const pugi::xml_node& section) {
    Tally tally;
    for (const TableRow& row : RowsOf(section)) {
        // The topic is checked before the flag, so a disabled video of a missing topic counts
        // under withoutTopic and not under offline.
        const int32_t videoId = row.Int("VideoID"), topicId = row.Int("TopicID");
        if (videoId <= 0) {
            Skip(row, "VideoID 缺失/非法的视频行");
        } else if (!topicById.contains(topicId)) {
            Warn(Format("视频 videoId={0} 的 TopicID={1} 不在 TrainTopics 内（主题已下线或表内错行），该视频不显示",
                        videoId, topicId));
            ++tally.withoutTopic;
        } else if (tally.IsEnabled(row)) {
            auto& videos = videosByTopic[topicId];
            // The list's size is read before the push, so the first video kept in a topic gets 1
            // and the third gets 3. Rows left out make no gap.
            videos.push_back({videoId, topicId, row.Text("VideoName"), TitleKeyOf(row.Text("VideoName")),
                              row.Int("DurationSeconds"), row.Text("CoverAddress"), row.Text("item"),
                              static_cast<int32_t>(videos.size()) + 1});
            Keep(videoById, "VideoID", videoId, videos.back());
            ++videoCount;
        }
    }
    return tally;
}

}  // namespace MainGame
