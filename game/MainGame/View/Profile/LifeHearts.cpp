/*
 * Shows which heart the player has and counts down the time left to it. Profile changes and
 * enabling lead to ApplyHealthState, which picks the heart and restarts the countdown. The story's
 * demonstration takes over both for some seconds, holds that method off through
 * `healthIntroActive`, and calls it at the end to return to the real state.
 */
#include "MainGame/View/Profile/LifeHearts.h"

#include "MainGame/Services/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "core/Time.h"

namespace MainGame {

REGISTER(LifeHearts)

static MePanelCountdown::Parts AllThree(const char* text) {
    return {text, text, text};
}

MePanelCountdown::Parts MePanelCountdown::Format(int64_t seconds) {
    // A negative time counts as zero. 3725 seconds give "01", "02" and "05".
    seconds = std::max<int64_t>(seconds, 0);
    return {fmt::format("{:02}", seconds / 3600), fmt::format("{:02}", seconds % 3600 / 60),
            fmt::format("{:02}", seconds % 60)};
}

void LifeHearts::OnEnabled() {
    SignalBus::Subscribe(this, &LifeHearts::OnUserDataChanged);
    SignalBus::Subscribe(this, &LifeHearts::OnStoryLinePresented);
    const auto* stories = ServiceContainer::Find<IStoryModule>();
    // When the story is already running, its line may have been presented before this subscribed,
    // so the demonstration is started from here.
    if (healthIntroDone || !stories || !stories->IsStoryRunning() || stories->CurrentStoryId() != HealthIntroStoryId)
        return ApplyHealthState();
    Log::Info("[MePanel] 检测到目标剧情已在运行（storyId=玩家进入个人页面），补触发 Health 引导演示");
    Start(PlayHealthIntro());
}

void LifeHearts::OnDisabled() {
    SignalBus::Unsubscribe(this, &LifeHearts::OnUserDataChanged);
    SignalBus::Unsubscribe(this, &LifeHearts::OnStoryLinePresented);
    // Left set, it would make ApplyHealthState return at once when the heart is shown again.
    // `healthIntroDone` stays, so the demonstration is not repeated.
    healthIntroActive = false;
}

void LifeHearts::OnUserDataChanged(const UserDataChangedSignal& signal) {
    using enum UserDataChangeKind;
    if (signal.Kind == Full || signal.Kind == Life || signal.Kind == Tutorial) ApplyHealthState();
}

void LifeHearts::OnStoryLinePresented(const StoryLinePresentedSignal& signal) {
    if (signal.StoryId == HealthIntroStoryId && !healthIntroDone) Start(PlayHealthIntro());
}

void LifeHearts::ApplyHealthState() {
    // Nothing is lost by leaving: the demonstration ends with a fresh call that reads the profile
    // as it is then.
    if (healthIntroActive) return Log::Info("[MePanel] Health 引导演示进行中，跳过常规态重算");
    const UserData* profile = UserDataService::Current().Profile();
    const bool isLocked = !profile || profile->TutorialCompleted != 1;
    // The profile is read only when unlocked, which implies that it is not null.
    ShowHeart(isLocked ? *healthLockRoot : profile->IsWeak() ? *healthWeakenedRoot : *healthUnlockRoot);

    countdown.Stop();
    const auto end = isLocked ? std::nullopt : ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
    if (!end) return ShowTime(AllThree(MePanelCountdown::NotReadyText));
    countdown = Start(CountDownTo(*end));
}

void LifeHearts::ShowHeart(const Node& heart) {
    for (const Ref<Node>& root : {healthLockRoot, healthUnlockRoot, healthWeakenedRoot})
        root->SetActive(root.Get() == &heart);
}

void LifeHearts::ShowTime(const MePanelCountdown::Parts& time) {
    lifeHourText->SetText(time.Hours);
    lifeMinuteText->SetText(time.Minutes);
    lifeSecondText->SetText(time.Seconds);
}

// Reads the calendar at every tick, so that it is right after the phone has slept.
Task LifeHearts::CountDownTo(int64_t utcMilliseconds) {
    for (;;) {
        const int64_t left = utcMilliseconds - Application::Current().clocks.UtcMilliseconds();
        if (left <= 0) break;
        // Rounded up: 2500 ms show 3 and wait 0.5 seconds, until exactly 2000 are left; from there
        // each wait is a whole second.
        const int64_t seconds = (left + 999) / 1000;
        ShowTime(MePanelCountdown::Format(seconds));
        co_await Seconds(static_cast<double>(left - (seconds - 1) * 1000) / 1000, Clock::Real);
    }
    ShowTime(AllThree(MePanelCountdown::ZeroText));
}

Task LifeHearts::PlayHealthIntro() {
    // Both are set before the first wait, so that further lines of the story start no second run.
    healthIntroActive = healthIntroDone = true;
    countdown.Stop();
    ShowHeart(*healthUnlockRoot);
    Log::Info("[MePanel] Health 引导演示开始（storyId={0}，{1}s）", HealthIntroStoryId, HealthIntroSeconds);
    for (int32_t left = HealthIntroSeconds; left > 0; --left) {
        ShowTime(MePanelCountdown::Format(left));
        // Scaled time, unlike the real countdown: the demonstration stands still when the game's
        // time does.
        co_await Seconds(1, Clock::Scaled);
    }
    // Has to be cleared first, or the call below would return without doing anything.
    healthIntroActive = false;
    Log::Info("[MePanel] Health 引导演示结束，按数据重算正常态");
    ApplyHealthState();
}

}  // namespace MainGame
