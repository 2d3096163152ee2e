#pragma once
#include <optional>

#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

struct TrainVideoConfig {
    int32_t videoId = 0;
    std::string videoName, topicName, coverAddress;
    int32_t durationSeconds = 0;
};

// Where the film and the cover of each lesson are, also of those that are no longer on offer.
class TrainVideoConfigService final : public Table<TrainVideoConfigService> {
public:
    // Films whose address does not follow from their name.
    static constexpr std::pair<int32_t, std::string_view> AddressOverrideTable[] = {{39, "产品 第3集"}};

    TrainVideoConfigService();

    size_t Count() const { return videos.size(); }
    bool IsKnownVideo(int32_t videoId) const { return videos.contains(videoId); }
    // A miss is an error. The addresses are for TrainVideoAssetLoader.
    const TrainVideoConfig* TryGetVideo(int32_t videoId) const;
    std::optional<std::string> TryResolveVideoAddress(int32_t videoId) const;
    std::optional<std::string> TryResolveCoverAddress(int32_t videoId) const;

private:
    bool Apply(const Roots& roots) override;

    RowsBy<int32_t, TrainVideoConfig> videos;
};

}  // namespace MainGame
