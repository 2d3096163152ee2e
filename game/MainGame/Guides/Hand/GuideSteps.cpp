/*
 * Carries out the guidance that a task names, and gathers vetoes on guide steps. Execute branches
 * on the kind: a panel is loaded, a scene change is requested, a story goes to the orchestrator,
 * and a chain is refused. Refusals log their reason and give false, whereas a kind of None is
 * skipped and counts as success. The bridge works apart from this: the guide module's hook asks
 * the current bridge, which runs the registered evaluators.
 */
#include "MainGame/Guides/Hand/GuideSteps.h"

#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

GuideStepSkipBridge& GuideStepSkipBridge::Current() {
    return Application::Current().Service<GuideStepSkipBridge>();
}

void GuideStepSkipBridge::Register(const Evaluator& evaluator) {
    evaluators.AddOnce(evaluator);
    // Without a guide module only the evaluator is kept, and a later registration sets the hook.
    // The lambda captures nothing and looks the bridge up on each call, so it holds no pointer
    // that could go stale.
    if (auto* guide = ServiceContainer::Find<IGuideModule>())
        guide->StepSkipEvaluator = [](const std::string& flowId, const std::string& stepId) {
            return Current().Evaluate(flowId, stepId);
        };
}

bool GuideStepSkipBridge::Evaluate(const std::string& flowId, const std::string& stepId) {
    // Every evaluator gets this same flag by reference, so one can overwrite what another has set.
    // With none registered the step is not skipped.
    bool skip = false;
    evaluators(flowId, stepId, skip);
    return skip;
}

namespace {

bool Refuse(std::string_view why) {
    Log::Warning("[TaskGuidanceExecutor] {}", why);
    return false;
}

bool EnterScene(const TaskGuidance& guidance) {
    if (IsBlank(guidance.sceneName)) return Refuse("Scene 引导未配置 sceneName");
    SceneParameters parameters;
    for (const auto& [key, value] : guidance.sceneParams)
        if (!key.empty()) parameters[key] = value;
    SceneTransitionManager& scenes = *SceneTransitionManager::Instance();
    if (scenes.IsLoading()) return Refuse("Scene 引导被拒（已有场景切换在途），sceneName=" + guidance.sceneName);
    // The load is not awaited: true means that the change was requested, not that the scene is
    // there.
    scenes.LoadSceneAsync(guidance.sceneName, "", parameters);
    return true;
}

bool PlayStory(const std::string& storyId) {
    if (IsBlank(storyId)) return Refuse("Story 引导未配置 storyId");
    OnboardingOrchestrator* orchestrator = OnboardingOrchestrator::Instance();
    if (!orchestrator) return Refuse("OnboardingOrchestrator 不可用，无法播放剧情引导");
    orchestrator->PlayStoryFollowUp(storyId);
    return true;
}

}  // namespace

bool TaskGuidanceExecutor::Execute(const TaskGuidance& guidance) {
    switch (guidance.kind) {
        case TaskGuidanceKind::None:
            Log::Warning("[TaskGuidanceExecutor] 引导配置缺失（guidance 为 null 或 kind=None），静默跳过");
            return true;
        case TaskGuidanceKind::Page:
            if (IsBlank(guidance.panel)) return Refuse("Page 引导未配置 panel");
            Panels::Load(guidance.panel);
            return true;
        case TaskGuidanceKind::Scene:
            return EnterScene(guidance);
        case TaskGuidanceKind::Story:
            return PlayStory(guidance.storyId);
        case TaskGuidanceKind::Chain:
            return Refuse(guidance.chain.Get() ? "Chain 引导为 Phase 2 功能（待 Runner 信号上报等前置），暂未接入"
                                               : "Chain 引导未配置 chain");
    }
    Log::Warning("[TaskGuidanceExecutor] 未支持的引导类型 {}，静默跳过", EnumName(guidance.kind));
    return true;
}

}  // namespace MainGame
