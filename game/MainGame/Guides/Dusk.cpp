#include "MainGame/Guides/Dusk.h"

#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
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

Task Lift(CanvasGroup& dusk) {
    constexpr double BreathSeconds = 0.25, LimitSeconds = 2;  // nobody is expected while the last chain is reported
    constexpr float FadeSeconds = 0.3f;
    double comingAt = Now(Clock::Unscaled);
    const auto mayGo = [&] {
        if (IsTutorialComing()) comingAt = Now(Clock::Unscaled);
        return IsTutorialThere() || Now(Clock::Unscaled) - comingAt >= BreathSeconds;
    };
    co_await Until(mayGo, LimitSeconds);
    FadeTo(dusk, 0, FadeSeconds);
    co_await Seconds(FadeSeconds, Clock::Unscaled);
    Destroy(&dusk.node);
}

}  // namespace

void LeaveDusk(Color dark) {
    Node& sheet = Application::Current().world.Scene().AddChild("dusk", Node::Shape::Rectangle);
    sheet.Add<Canvas>().SetOrder(UIManager::GlobalLayerSortingOrder - 1);
    auto& dusk = sheet.Add<CanvasGroup>();
    dusk.takesHits = false;
    Node& cover = sheet.AddChild("cover", Node::Shape::Rectangle);
    cover.Stretch();
    cover.Add<Image>().SetColor(dark);
    dusk.Start(Lift(dusk));
}

}  // namespace MainGame
