#include "MainGame/Training/TrainingParams.h"

#include "MainGame/Training/TrainVideoCatalogService.h"

namespace MainGame {

// The server's titles are Chinese, so the catalog's comes first.
std::string TrainingVideoParam::ResolvedTitle() const {
    const std::string known = TrainVideoCatalogService::Current().GetVideoTitle(VideoId());
    if (!known.empty()) return known;
    if (!Title.empty() || !Video) return Title;
    return Video->videoTitle.empty() ? Video->topicTitle : Video->videoTitle;
}

}  // namespace MainGame
