#include "MainGame/Guides/Chains/HubMoment.h"

#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Story/Playback/Curtain.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Now.h"
#include "ui/Interface.h"

namespace MainGame::HubMoment {
namespace {

constexpr double QuietSeconds = 0.4;
constexpr std::string_view LeftoverWindows[] = {"MailWindow", "BagPanel", "ShopPanel", "MyTeamPanel"};

bool IsInTheWay(const std::string& window) {
    return std::ranges::count(LeftoverWindows, window) == 0;
}

bool IsAtRest(Leftovers leftovers) {
    const UIManager* panels = UIManager::Instance();
    if (!Application::Current().Service<Interface>().pointers.All().empty()) return false;
    if (IsAnyCommandUnderWay()) return false;  // he would be led to a button that does not react
    if (!panels || !StoryTriggerQueue::Current().IsIdle() || !Panels::IsPresent(PanelType::MainSceneGuidePanel))
        return false;
    const bool isAnyInTheWay = leftovers == Leftovers::MustBeClosed
                                   ? panels->HasAnyActive(UILayerType::Window)
                                   : std::ranges::any_of(panels->GetActiveKeys(UILayerType::Window), IsInTheWay);
    return !isAnyInTheWay;
}

// Asked in each frame in which nothing but pictures can be lacking.
class PicturesToWaitFor {
public:
    explicit PicturesToWaitFor(PanelType page) : page(page) {}
    bool HaveComeOrNeverWill() {
        if (FrameNumber() > lastAsked + 1) since = Now(Clock::Unscaled);
        lastAsked = FrameNumber();
        return Now(Clock::Unscaled) - since >= LongestWaitForPictures || (HasTownItsPictures() && HasItsPictures(page));
    }

private:
    PanelType page;
    uint64_t lastAsked = 0;
    double since = 0;
};

}  // namespace

TaskOf<Attention::Turn> Take(std::string who, Leftovers leftovers, std::function<bool()> when, PanelType page) {
    const auto isMoment = [leftovers, when, pictures = PicturesToWaitFor(page)]() mutable {
        return IsAtRest(leftovers) && (!when || when()) && pictures.HaveComeOrNeverWill();
    };
    return Attention::Current().Take(
        {.who = std::move(who), .rank = Attention::Rank::Guide, .when = isMoment, .calmSeconds = QuietSeconds});
}

void ShowTown() {
    GuidanceRunner::Current().Stop();
    // Made anew when they are next opened: a guide finds them on their first tab, scrolled to the top.
    // Behind a curtain they go at once, or they would be seen through it as both fade.
    std::vector<std::string> windows(std::begin(LeftoverWindows), std::end(LeftoverWindows));
    if (const UIManager* panels = UIManager::Instance())
        std::ranges::copy(panels->GetActiveKeys(UILayerType::Window), std::back_inserter(windows));
    for (const std::string& window : windows) {
        AbstractBasePanel* panel = Panels::Get(window);
        if (!panel) continue;
        Panels::Release(window);
        if (Curtain::IsDown()) panel->FlushPendingExit();
    }
    if (MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance()) hub->SwitchPanel(EnumName(PanelType::TownPanel));
}

// The meadow is the hub's own.
bool HasTownItsPictures() {
    return HasItsPictures(PanelType::MainSceneGuidePanel) && HasItsPictures(PanelType::TownPanel);
}

bool IsStoryPlaying() {
    const auto* stories = ServiceContainer::Find<IStoryPlaybackController>();
    return stories && stories->IsPlaying();
}

}  // namespace MainGame::HubMoment
