#pragma once
#include <functional>
#include <string>

#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "tour/Road.h"
#include "tour/Sight.h"
#include "ui/Canvas.h"

// A player who does as he is told: he reads, taps what is lit, takes what he is given and follows the hand.
namespace MainGame::GuideRoad {

using Tour::Player;

// Something that lies over the game and wants an answer.
struct Prompt {
    std::string name;  // the same whenever it comes again
    std::function<void()> answer;
};

// Each with what he taps to answer it.
inline const std::pair<std::string, std::string> WindowsThatAsk[] = {
    {"GetRareItemWindow", "收下"},
    {"ItemObtainedWindow", "获得奖励"},
    {"GetClientWindow", "btn_close"},
    {"TeamGetGWTipPanel", "收下"},
    {"SelectionsWindow", "关闭"},
    {"DIntroPanel", "btn_back"},
    {"GetHealthWindow", "btn_back"},
    {"EquipAndFashionIntroPanel", "btn_back"},
    {"EquipAndFashionSkeletalPanel", "轻点屏幕继续"},
    {"FashionListPanel", "btn_back"},
    {"GateOfOpportunityDesc", "知道了"},
    {"SceneUnlockTipWindow", "解锁"},
};

// A rare one has a reveal of its own before the list.
inline void SeeReward(Player& player) {
    player.Await("a reward", [&] { return player.Has("GetRareItemWindow") || player.Has("ItemObtainedWindow"); });
}

inline bool IsChainRunning() {
    return OnboardingOrchestrator::Instance() && OnboardingOrchestrator::Instance()->IsRunning();
}

// The topmost.
inline std::optional<Prompt> NextPrompt(Player& player) {
    if (Panels::IsPresent(PanelType::StoryDialogPanel))
        return Prompt{ServiceContainer::Find<IStoryPlaybackController>()->CurrentStoryId(),
                      [&player] { player.ReadStory(); }};
    if (const IGuideModule& guide = *ServiceContainer::Find<IGuideModule>(); guide.IsRunning()) {
        if (!Tour::CanTouch("hole")) return std::nullopt;
        return Prompt{guide.CurrentFlowId() + "/" + guide.CurrentStepId(), [&player] { player.Tap("hole").Run(0.3); }};
    }
    for (const auto& [window, button] : WindowsThatAsk)
        if (const std::string path = window + "/" + button; Panels::IsPresent(window) && Tour::CanTouch(path))
            return Prompt{window, [&player, path] { player.Tap(path).Settle(); }};
    if (IsChainRunning() && Tour::CanTouch("skip"))
        return Prompt{"cut-scene/" + player["skip"].node.InAncestors<Canvas>()->node.Parent()->Name(),
                      [&player] { player.Tap("skip").Run(0.5); }};
    return std::nullopt;
}

// Answers all until the game has left him alone for a moment. `look` sees each prompt first, and may take its place.
inline void Attend(Player& player, const std::function<bool(const Prompt&)>& look = {}) {
    constexpr double Moment = 2.5, Patience = 40;
    std::optional<Prompt> prompt;
    const auto isAsked = [&] { return (prompt = NextPrompt(player)).has_value(); };
    const auto isOpen = [](const auto& window) { return Panels::IsPresent(window.first); };
    const auto isHeld = [&] { return IsChainRunning() || std::ranges::any_of(WindowsThatAsk, isOpen); };
    const auto isBusy = [&] { return isAsked() || isHeld(); };
    for (double askedAt = player.Now(); player.RunUntil(isBusy, Moment);) {
        if (!prompt && player.Now() - askedAt > Patience) throw std::runtime_error("he is held, and asked nothing");
        if (!prompt && !player.RunUntil(isAsked, 0.2)) continue;
        if (!look || !look(*prompt)) prompt->answer();
        askedAt = player.Now();
    }
}

// The anchor at which a task's hand points; empty when there is no hand.
inline std::string PointedAt() {
    const GuidanceTipPanel* tip = GuidanceTipPanel::Instance();
    return GuidanceRunner::Current().IsRunning() && tip && tip->IsPointing() ? tip->CurrentAnchorId() : "";
}

inline void TapWhereTheHandPoints(Player& player) {
    player.Await("the hand", [] { return GuideAnchorRegistry::TryGet(PointedAt()) != nullptr; });
    player.Tap(GuideAnchorRegistry::TryGet(PointedAt())->Target()).Run(0.5);
}

}  // namespace MainGame::GuideRoad
