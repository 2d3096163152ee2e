/*
 * Splits the remaining life over three labels and plays a short demonstration when the story that
 * explains the heart comes up. While it plays, changes of the profile must not redraw the heart;
 * afterwards the real state is drawn again.
 */
#include "MainGame/Profile/LifeHearts.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "core/Log.h"

namespace MainGame {

REGISTER(LifeHearts)

static MePanelCountdown::Parts AllThree(const char* text) {
    return {text, text, text};
}

MePanelCountdown::Parts MePanelCountdown::Format(int64_t seconds) {
    // Hours are not limited to a day: 90061 seconds give 25, 01 and 01.
    seconds = std::max<int64_t>(seconds, 0);
    return {fmt::format("{:02}", seconds / 3600), fmt::format("{:02}", seconds % 3600 / 60),
            fmt::format("{:02}", seconds % 60)};
}

void LifeHearts::OnEnabled() {
    LifeCountdown::OnEnabled();
    SignalBus::Subscribe(this, &LifeHearts::OnStoryLinePresented);
    // The story may have begun before this was enabled, and its signal is then already gone.
    const auto* stories = ServiceContainer::Find<IStoryModule>();
    if (healthIntroDone || !stories || !stories->IsStoryRunning() || stories->CurrentStoryId() != HealthIntroStoryId)
        return;
    Log::Info("[MePanel] 检测到目标剧情已在运行（storyId=玩家进入个人页面），补触发 Health 引导演示");
    Start(PlayHealthIntro());
}

void LifeHearts::OnDisabled() {
    SignalBus::Unsubscribe(this, &LifeHearts::OnStoryLinePresented);
    // Frees the normal drawing for the next time. healthIntroDone stays, so the demonstration
    // isn't repeated.
    healthIntroActive = false;
}

void LifeHearts::OnStoryLinePresented(const StoryLinePresentedSignal& signal) {
    if (signal.StoryId == HealthIntroStoryId && !healthIntroDone) Start(PlayHealthIntro());
}

void LifeHearts::ApplyHealthState() {
    if (healthIntroActive) return Log::Info("[MePanel] Health 引导演示进行中，跳过常规态重算");
    LifeCountdown::ApplyHealthState();
}

void LifeHearts::ShowTime(std::optional<int64_t> secondsLeft) {
    const MePanelCountdown::Parts time =
        secondsLeft > 0 ? MePanelCountdown::Format(*secondsLeft)
                        : AllThree(secondsLeft ? MePanelCountdown::ZeroText : MePanelCountdown::NotReadyText);
    lifeHourText->SetText(time.Hours);
    lifeMinuteText->SetText(time.Minutes);
    lifeSecondText->SetText(time.Seconds);
}

Task LifeHearts::PlayHealthIntro() {
    // Set before the first wait, so a further line of the story can't start a second run.
    healthIntroActive = healthIntroDone = true;
    ShowHeart(Heart::Beating);
    Log::Info("[MePanel] Health 引导演示开始（storyId={0}，{1}s）", HealthIntroStoryId, HealthIntroSeconds);
    for (int32_t left = HealthIntroSeconds; left > 0; --left) {
        ShowTime(left);
        co_await Seconds(1, Clock::Scaled);
    }
    // Has to come before ApplyHealthState, which returns at once while this is set.
    healthIntroActive = false;
    Log::Info("[MePanel] Health 引导演示结束，按数据重算正常态");
    ApplyHealthState();
}

}  // namespace MainGame
