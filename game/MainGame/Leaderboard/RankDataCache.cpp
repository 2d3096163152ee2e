#include "MainGame/Leaderboard/RankDataCache.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

RankDataCache& RankDataCache::Current() {
    return Application::Current().Service<RankDataCache>();
}

std::vector<RankRowModel>::const_iterator RankDataCache::PodiumEnd() const {
    return rows.begin() + std::min<std::ptrdiff_t>(3, std::ssize(rows));
}

bool RankDataCache::UpdateWorshipCount(int32_t playerId, int32_t worshipCount) {
    const auto row = std::ranges::find(rows, playerId, &RankRowModel::playerId);
    if (row == rows.end()) return false;
    row->worshipCount = worshipCount;
    NotifyChanged();
    return true;
}

}  // namespace MainGame
