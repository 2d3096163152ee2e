/*
 * Prints a chain as JSON, with its id, its version and a short entry for each step in the order in
 * which they run.
 */
#include "MainGame/Guides/Chains/OnboardingChainSO.h"

#include "core/formats/Json.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(OnboardingChainSO)

std::string OnboardingChainSO::ExportToJson() const {
    Json::List list;
    for (const OnboardingStep& step : steps) {
        Json& item = list.emplace_back(Json::Of({{"stepId", step.stepId}, {"type", EnumName(step.stepType)}}));
        // Both ids appear only when they are set, so a plain Panel step shows just its stepId and
        // type.
        if (!step.storyId.empty()) item.Set("storyId", step.storyId);
        if (!step.guideFlowId.empty()) item.Set("guideFlowId", step.guideFlowId);
    }
    return Json::Of({{"chainId", chainId}, {"version", chainVersion}, {"steps", std::move(list)}}).Print();
}

}  // namespace MainGame
