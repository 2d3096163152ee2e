#include "MainGame/Guides/Chains/HubMoment.h"

#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

namespace MainGame::HubMoment {
namespace {

constexpr double QuietSeconds = 0.4;
constexpr std::string_view LeftoverWindows[] = {"MailWindow", "BagPanel", "ShopPanel", "MyTeamPanel"};

bool IsInTheWay(const std::string& window) {
    return std::ranges::count(LeftoverWindows, window) == 0;
}

bool IsFree(Leftovers leftovers) {
    const UIManager* panels = UIManager::Instance();
    const OnboardingOrchestrator* orchestrator = OnboardingOrchestrator::Instance();
    if (!panels || (orchestrator && orchestrator->IsRunning()) || SceneTransitionManager::Instance()->IsLoading())
        return false;
    if (!Attention::Current().IsClear() || !StoryTriggerQueue::Current().IsIdle()) return false;
    if (!Panels::IsPresent(PanelType::MainSceneGuidePanel) || Panels::IsPresent(PanelType::GuideOverlayPanel))
        return false;
    if (!panels->HasAnyActive(UILayerType::Window)) return true;
    return leftovers == Leftovers::MayBeOpen &&
           std::ranges::none_of(panels->GetActiveKeys(UILayerType::Window), IsInTheWay);
}

}  // namespace

Task UntilFree(Leftovers leftovers) {
    do {
        co_await Until([leftovers] { return IsFree(leftovers); });
    } while (co_await Until([leftovers] { return !IsFree(leftovers); }, QuietSeconds));
}

void ShowTown() {
    GuidanceRunner::Current().Stop();
    // Made anew when they are next opened: a guide finds them on their first tab, scrolled to the top.
    for (const std::string_view window : LeftoverWindows)
        if (const std::string key(window); Panels::Get(key)) Panels::Release(key);
    if (MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance()) hub->SwitchPanel(EnumName(PanelType::TownPanel));
}

bool IsStoryPlaying() {
    const auto* stories = ServiceContainer::Find<IStoryPlaybackController>();
    return stories && stories->IsPlaying();
}

}  // namespace MainGame::HubMoment
