/*
 * Looks up and changes single rows of the leaderboard, and finds where its podium ends.
 */
#include "MainGame/Leaderboard/RankDataCache.h"

#include <algorithm>

#include "MainGame/Core/FirstWith.h"
#include "core/Application.h"

namespace MainGame {

RankDataCache& RankDataCache::Current() {
    return Application::Current().Service<RankDataCache>();
}

std::vector<RankRowModel>::const_iterator RankDataCache::PodiumEnd() const {
    // With 2 rows both are on the podium and the list below is empty; a plain 3 would run past the
    // end.
    return rows.begin() + std::min<std::ptrdiff_t>(3, std::ssize(rows));
}

int32_t RankDataCache::GetWorshipCount(int32_t playerId) const {
    const RankRowModel* row = FirstWith(rows, &RankRowModel::playerId, playerId);
    return row ? row->worshipCount : 0;
}

bool RankDataCache::UpdateWorshipCount(int32_t playerId, int32_t worshipCount) {
    const auto row = std::ranges::find(rows, playerId, &RankRowModel::playerId);
    if (row == rows.end()) return false;
    row->worshipCount = worshipCount;
    // Raised after the write, so that listeners read the new count.
    NotifyChanged();
    return true;
}

}  // namespace MainGame
