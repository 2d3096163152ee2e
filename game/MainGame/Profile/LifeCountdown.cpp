/*
 * Draws the heart as locked, beating or weak from the player's profile and counts down to the
 * moment when the life expires. Each redraw first stops the running countdown and then starts a
 * new one if the end is known.
 */
#include "MainGame/Profile/LifeCountdown.h"

#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/formats/Time.h"

namespace MainGame {

REGISTER(LifeCountdown)

Task CountDownTo(int64_t utcMilliseconds, int64_t stepMilliseconds, Delegate<void(int64_t)> show) {
    for (;;) {
        const int64_t left = ServerClock::Current().MillisecondsUntil(utcMilliseconds);
        // Rounded up: 2300 ms in steps of 1000 show 3, then wait 300 ms, so that the next number
        // comes on the full step.
        const int64_t steps = (left + stepMilliseconds - 1) / stepMilliseconds;
        show(steps);
        // Checked after showing, so the 0 is still told.
        if (steps == 0) co_return;
        co_await Seconds(static_cast<double>(left - (steps - 1) * stepMilliseconds) / 1000, Clock::Real);
    }
}

void LifeCountdown::OnEnabled() {
    shown.Open(*this, &LifeCountdown::ApplyHealthState, {UserDataService::Current()});
}

void LifeCountdown::ApplyHealthState() {
    const UserData* profile = UserDataService::Current().Profile();
    const bool isLocked = !profile || profile->TutorialCompleted != 1;
    ShowHeart(isLocked ? Heart::Locked : profile->IsWeak() ? Heart::Weak : Heart::Beating);

    const auto end = isLocked ? std::nullopt : ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
    // Locked hearts and unreadable times show dashes and start no countdown.
    if (!end) return ShowTime(std::nullopt);
    counting = Start(CountDownTo(*end, 1000, {this, [this](int64_t seconds) { ShowTime(seconds); }}));
}

void LifeCountdown::ShowHeart(Heart heart) {
    counting.Stop();
    lockRoot->SetActive(heart == Heart::Locked);
    unlockRoot->SetActive(heart == Heart::Beating);
    weakenedRoot->SetActive(heart == Heart::Weak);
}

void LifeCountdown::ShowTime(std::optional<int64_t> secondsLeft) {
    if (!secondsLeft) return timeText->SetText("--:--:--");
    timeText->SetText(HoursMinutesAndSeconds(*secondsLeft));
}

}  // namespace MainGame
