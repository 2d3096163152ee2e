#pragma once
#include <optional>
#include <vector>

#include "GameServerApi/Career/AchievementModels.h"
#include "MainGame/Core/DataCache.h"

namespace MainGame {

// The player's achievements, in the order and words of the design table. Pointers hold until its next change.
class AchievementDataCache : public DataCache {
public:
    static AchievementDataCache& Current();

    const AchievementListModel* List() const { return list ? &*list : nullptr; }
    AchievementItemModel* TryFind(int32_t achievementId);
    std::vector<AchievementItemModel*> AllItems();
    int32_t ClaimableCount() const;

    // Neither raises anything.
    void ReplaceAll(AchievementListModel next) { list = std::move(next); }
    void MarkClaimed(int32_t achievementId);

private:
    void DropData() override { list.reset(); }
    std::optional<AchievementListModel> list;
};

}  // namespace MainGame
