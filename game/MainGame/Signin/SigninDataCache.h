/*
 * Holds one optional sign-in status, which is empty until the first ReplaceStatus and again after
 * DropData.
 */
#pragma once
#include <optional>

#include "GameServerApi/Account/SigninModels.h"
#include "MainGame/Core/DataCache.h"
#include "core/Application.h"

namespace MainGame {

// Where the player stands in this month's sign-in.
class SigninDataCache : public DataCache {
public:
    static SigninDataCache& Current() { return Application::Current().Service<SigninDataCache>(); }

    // Points into the cache itself, so it must not be kept across DropData.
    const GameSigninStatusModel* Status() const { return status ? &*status : nullptr; }

    // Neither raises anything.
    void ReplaceStatus(GameSigninStatusModel next) { status = std::move(next); }
    // Leaves todaySigned and the milestones as they were until the next ReplaceStatus; without a
    // status the count is dropped.
    void MarkSignedToday(int32_t monthSigninCount) {
        if (!status) return;
        status->canSigninToday = false;
        status->monthSigninCount = monthSigninCount;
    }

private:
    void DropData() override { status.reset(); }
    std::optional<GameSigninStatusModel> status;
};

}  // namespace MainGame
