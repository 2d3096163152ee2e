/*
 * Turns a lesson's id into the addresses of its film and its cover, from the same table as the
 * catalog. IsActive is not looked at here, so lessons that are offline can still be resolved. Both
 * resolvers go through TryGetVideo, which reports a call made before the table is loaded.
 */
#include "MainGame/Training/TrainVideoConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"

namespace MainGame {

static constexpr const char* VideoSection = "StoryTriggerData";  // so the designers' sheet is called

TrainVideoConfigService::TrainVideoConfigService()
    : Table({.name = "TrainVideoConfigService", .configNames = {DataConfig::TrainVideos}}) {}

bool TrainVideoConfigService::Apply(const Roots& roots) {
    for (const TableRow& row : Section(roots.front(), VideoSection, "，培训视频配置为空")) {
        const TrainVideoConfig video{row.Int("VideoID"), row.Text("VideoName"), row.Text("TopicName"),
                                     row.Text("CoverAddress"), row.Int("DurationSeconds")};
        // The test is whether there is a number at all, not how large it is.
        if (row.Number("VideoID"))
            Keep(videos, "VideoID", video.videoId, video);
        else
            Skip(row, "VideoID 缺失/非数字的行");
    }
    // Says that rows were there but none could be used. The load still succeeds with an empty
    // table.
    if (roots.front().child(VideoSection) && videos.empty())
        Error("解析到 0 条培训视频（检查 XML 属性名是否与解析器一致，如 VideoID/VideoName/TopicName/CoverAddress）");
    Info(Format("配置加载完成: videos={0}", videos.size()));
    return true;
}

const TrainVideoConfig* TrainVideoConfigService::TryGetVideo(int32_t videoId) const {
    if (IsLoaded()) return Demand(videos, "videoId", videoId, "记录（本地无片源，无法播放）");
    Error("配置尚未加载完成，取不到培训视频配置（调用方应先 EnsureLoaded / WaitLoaded）");
    return nullptr;
}

// The row must exist even for an id in AddressOverrideTable, since the look-up comes first.
// Otherwise the address is the name with spaces for underscores: "a_b" gives "a b". An empty name
// gives an error and no address.
std::optional<std::string> TrainVideoConfigService::TryResolveVideoAddress(int32_t videoId) const {
    const TrainVideoConfig* video = TryGetVideo(videoId);
    if (!video) return std::nullopt;
    for (const auto& [id, address] : AddressOverrideTable)
        if (id == videoId) return std::string(address);
    std::string address = video->videoName;
    std::ranges::replace(address, '_', ' ');
    if (!address.empty()) return address;
    Error(Format("videoId={0} 的 VideoName 为空，推导不出视频地址", videoId));
    return std::nullopt;
}

std::optional<std::string> TrainVideoConfigService::TryResolveCoverAddress(int32_t videoId) const {
    const TrainVideoConfig* video = TryGetVideo(videoId);
    if (!video) return std::nullopt;
    if (!video->coverAddress.empty()) return video->coverAddress;
    Error(Format("videoId={0} 的 CoverAddress 为空，取不到本地封面", videoId));
    return std::nullopt;
}

}  // namespace MainGame
