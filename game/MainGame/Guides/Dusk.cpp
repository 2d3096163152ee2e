/*
 * Lays a dark sheet over the scene after a story and fades it out once a tutorial or the next
 * story is there, or once none is expected any more. LeaveDusk builds the sheet and starts Lift on
 * the sheet's own CanvasGroup. Lift polls, fades and finally destroys the node, so the caller has
 * nothing to keep or clean up.
 */
#include "MainGame/Guides/Dusk.h"

#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Now.h"
#include "ui/Motion.h"
#include "ui/widgets/Image.h"

namespace MainGame {
namespace {

bool IsTutorialThere() {
    const auto* guide = ServiceContainer::Find<IGuideModule>();
    return guide && guide->IsRunning();
}

bool IsTutorialComing() {
    const auto* chains = OnboardingOrchestrator::Instance();
    return Attention::Current().IsExpected() || (chains && chains->IsRunning());
}

// Its own dark comes with its first line.
bool IsNextStoryThere() {
    const auto* story = Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel);
    return story && Panels::IsPresent(PanelType::StoryDialogPanel) && story->HasSpoken();
}

Task Lift(CanvasGroup& dusk) {
    constexpr double BreathSeconds = 0.25, LimitSeconds = 2;  // nobody is expected while the last chain is reported
    constexpr float FadeSeconds = 0.3f;
    double comingAt = Now(Clock::Unscaled);
    // While a tutorial is expected, comingAt moves along, so the quarter second counts from the
    // last such moment. If one is expected until 0.6 s, the sheet goes at about 0.85 s; if none
    // ever is, at 0.25 s. The limit ends the wait after 2 s in any case.
    const auto mayGo = [&] {
        if (IsTutorialComing()) comingAt = Now(Clock::Unscaled);
        return IsTutorialThere() || IsNextStoryThere() || Now(Clock::Unscaled) - comingAt >= BreathSeconds;
    };
    co_await Until(mayGo, LimitSeconds);
    FadeTo(dusk, 0, FadeSeconds);
    co_await Seconds(FadeSeconds, Clock::Unscaled);
    Destroy(&dusk.node);
}

}  // namespace

void LeaveDusk(Color dark) {
    // It covers what the story did. A window that opens next is not to be dimmed.
    const UIManager* panels = UIManager::Instance();
    const bool isOverWindows = panels && panels->HasAnyActive(UILayerType::Window);
    Node& sheet = Application::Current().world.Scene().AddChild("afterStory", Node::Shape::Rectangle);
    // One below the global layer covers open windows too; one below the window layer leaves a
    // window that opens later undimmed.
    sheet.Add<Canvas>().SetOrder(
        (isOverWindows ? UIManager::GlobalLayerSortingOrder : UIManager::WindowLayerSortingOrder) - 1);
    auto& dusk = sheet.Add<CanvasGroup>();
    // Taps pass through the sheet to the page while it waits and fades.
    dusk.takesHits = false;
    Node& cover = sheet.AddChild("cover", Node::Shape::Rectangle);
    cover.Stretch();
    cover.Add<Image>().SetColor(dark);
    dusk.Start(Lift(dusk));
}

}  // namespace MainGame
