/*
 * Sends each command as a Post to its own endpoint and returns a task for the typed answer.
 * Conditions on the arguments are attached with Needs, each beside the text that tells what was
 * expected.
 */
#include "GameServerApi/Account/GmServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

ServerTask<GmTaskAdvanceData> GmServerApi::AdvanceTask(const std::string& command) const {
    // The test and the sending treat spaces alike: " main_0005 " goes out as "main_0005", and a
    // command of spaces alone does not meet the condition.
    return Post(endpoints->gmTaskAdvance, GmTaskAdvanceRequest{std::string(Trim(command))})
        .Needs(!IsBlank(command), "command（任务编码）不能为空");
}

ServerTask<GmStageClearData> GmServerApi::ClearStage(int32_t sceneId, int32_t level) const {
    return Post(endpoints->gmStageClear, GmStageClearRequest{sceneId, level})
        .Needs(sceneId > 0 && level > 0, "sceneId 需为正数，level 需 ≥1");
}

ServerTask<GmManagementLevelData> GmServerApi::SetManagementLevel(int32_t level) const {
    return Post(endpoints->gmManagementLevel, GmManagementLevelRequest{level}).Needs(level > 0, "level 需 ≥1");
}

ServerTask<GmStageUnlockData> GmServerApi::UnlockStage(int32_t level) const {
    return Post(endpoints->gmStageUnlock, GmStageUnlockRequest{level}).Needs(level > 0, "level 需 ≥1");
}

ServerTask<GmTestMailData> GmServerApi::SendTestMail(std::optional<std::string> typeIdentifier, int32_t count) const {
    // Both arguments go out as they were given, and a missing type stays missing.
    return Post(endpoints->gmMailTest, GmTestMailRequest{std::move(typeIdentifier), count});
}

ServerTask<GmLifeWeaknessData> GmServerApi::SetLifeWeakness(std::optional<int32_t> lifeRemainingSeconds,
                                                            std::optional<int32_t> weaknessElapsedSeconds,
                                                            bool resetLoseDownlineMark, bool revive) const {
    // An absent time counts as 0 in the conditions only, so it passes, as 0 does, while -1 does
    // not. The request carries the optionals themselves, so absent is not turned into 0.
    return Post(endpoints->gmLifeWeakness,
                GmLifeWeaknessRequest{lifeRemainingSeconds, weaknessElapsedSeconds, resetLoseDownlineMark, revive})
        .Needs(lifeRemainingSeconds.value_or(0) >= 0, "lifeRemainingSeconds 需 ≥0（或留空表示不改）")
        .Needs(weaknessElapsedSeconds.value_or(0) >= 0, "weaknessElapsedSeconds 需 ≥0（或留空表示不改）");
}

}  // namespace ReZazerove
