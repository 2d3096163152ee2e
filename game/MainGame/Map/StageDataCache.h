#pragma once
#include <optional>

#include "GameServerApi/Career/StageModels.h"
#include "MainGame/Core/DataCache.h"
#include "core/Application.h"

namespace MainGame {

// How far the player's stage is filled with tables and people, and what the next step costs.
class StageDataCache : public DataCache {
public:
    static StageDataCache& Current() { return Application::Current().Service<StageDataCache>(); }

    const std::optional<StageProgressModel>& Progress() const { return progress; }

    void Replace(const StageProgressModel& snapshot) { progress = snapshot; }  // raises nothing
    // What the result does not tell stays as it was, or 0.
    void ApplyAdvance(const AdvanceStageResultModel& result) {
        if (!progress) progress.emplace();
        progress->currentLevel = result.currentLevel;
        progress->maxLevel = result.maxLevel;
        progress->unlockedTables = result.unlockedTables;
        progress->recruitedPeople = result.recruitedPeople;
        if (result.nextUnlockPrice > 0) progress->tableUnlockCost = result.nextUnlockPrice;  // whatever comes next
        progress->canUnlockTable = result.nextUnlockType == StageAdvanceAction::UnlockTable;
        progress->canRecruitPerson = result.nextUnlockType == StageAdvanceAction::RecruitPerson;
        progress->canAdvanceLevel = result.nextUnlockType == StageAdvanceAction::AdvanceLevel;
        MarkLoaded();
        NotifyChanged();
    }

private:
    void DropData() override { progress.reset(); }

    std::optional<StageProgressModel> progress;
};

}  // namespace MainGame
