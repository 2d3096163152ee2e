/*
 * Decides before a round whether the energy shown by the profile covers the active scene's cost.
 * It only reads: nothing is deducted or reserved here. Missing user data lets the player through,
 * endless energy does so too, and otherwise the energy is compared with the cost.
 */
#include "MainGame/Energy/MinigameEnergyGateService.h"

#include <algorithm>

#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

const SceneDataEntry* ActiveScene() {
    // Null when the catalogue doesn't know the active scene; both callers handle that.
    return SceneDataService::Current().TryGetBySceneName(Application::Current().scenes.Active());
}

}  // namespace

int32_t MinigameEnergyGateService::ResolveSceneEnergyCost() {
    const SceneDataEntry* scene = ActiveScene();
    // A cost of 3 stays 3, while 0, a negative cost or an unknown scene gives 1.
    return std::max(FallbackRequired, scene ? scene->energyCost : 0);
}

MinigameEnergyCheck MinigameEnergyGateService::CheckCanStartNewGame() const {
    const std::optional<EnergyStateSnapshot> state = UserDataService::Current().TryGetEnergyDisplay();
    if (!state) {
        Log::Warning(
            "[MinigameEnergyGate] 用户数据未就绪（UserDataService 未注册或 Current "
            "为空），本次不做体力校验（放行，交由服务端裁决）。");
        return {};
    }
    const int32_t cost = ResolveSceneEnergyCost();
    // Asked before the scene is looked at, so a missing cost raises no warning when nothing will
    // be charged.
    if (state->UnlimitedActive) {
        Log::Info("[MinigameEnergyGate] 无限体力生效，直接放行开局（energy={}/{}, 本场景配置费用={}，实际扣费=0）。",
                  state->Energy, state->Max, cost);
        return {.Resolved = true, .Energy = state->Energy, .Required = cost, .UnlimitedActive = true};
    }

    const std::string& name = Application::Current().scenes.Active();
    const SceneDataEntry* scene = ActiveScene();
    if (!scene)
        Log::Warning(
            "[MinigameEnergyGate] 当前场景 '{}' 未命中 SceneCatalog（或 SceneDataService 未就绪），energyCost 兜底按 "
            "{} 校验。",
            name, cost);
    else if (scene->energyCost < 1)
        Log::Warning("[MinigameEnergyGate] 场景 '{}'(sceneId={}) energyCost={}（未回填或为 0），兜底按 {} 校验。", name,
                     scene->sceneId, scene->energyCost, cost);
    // Equal is enough: 3 energy pays for a cost of 3.
    const bool isEnough = state->Energy >= cost;
    Log::Info("[MinigameEnergyGate] 开局体力校验: scene={}, sceneId={}, energy={}/{}, required={}, enough={}", name,
              scene ? scene->sceneId : 0, state->Energy, state->Max, cost, TrueOrFalse(isEnough));
    return {.Resolved = true, .Enough = isEnough, .Energy = state->Energy, .Required = cost};
}

}  // namespace MainGame
