/*
 * Searches and counts the achievements of the cached list, which nests items in series, and marks
 * one as claimed in place. With no list held, a lookup gives null, an empty vector or zero. The
 * pointers handed out lead into the list itself, so a write through one changes the cache, which
 * is how MarkClaimed works.
 */
#include "MainGame/Achievements/AchievementDataCache.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

AchievementDataCache& AchievementDataCache::Current() {
    return Application::Current().Service<AchievementDataCache>();
}

AchievementItemModel* AchievementDataCache::TryFind(int32_t achievementId) {
    if (achievementId < 1) return nullptr;
    for (AchievementItemModel* item : AllItems())
        if (item->achievementId == achievementId) return item;
    return nullptr;
}

std::vector<AchievementItemModel*> AchievementDataCache::AllItems() {
    std::vector<AchievementItemModel*> all;
    if (!list) return all;
    for (AchievementSeriesModel& series : list->series)
        for (AchievementItemModel& item : series.achievements) all.push_back(&item);
    return all;
}

int32_t AchievementDataCache::ClaimableCount() const {
    int32_t count = 0;
    if (!list) return count;
    for (const AchievementSeriesModel& series : list->series)
        for (const AchievementItemModel& item : series.achievements)
            count += item.status == AchievementStatus::Claimable;
    return count;
}

void AchievementDataCache::MarkClaimed(int32_t achievementId) {
    AchievementItemModel* item = TryFind(achievementId);
    if (!item) return;
    item->status = AchievementStatus::Claimed;
    // Lifts progress to the goal so that a claimed item reads as complete: 3 of 5 becomes 5, while
    // 7 of 5 stays 7.
    item->currentProgress = std::max(item->currentProgress, item->conditionValue);
}

}  // namespace MainGame
