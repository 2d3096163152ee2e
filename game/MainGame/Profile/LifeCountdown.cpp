#include "MainGame/Profile/LifeCountdown.h"

#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/formats/Time.h"

namespace MainGame {

REGISTER(LifeCountdown)

void LifeCountdown::OnEnabled() {
    shown.Open(*this, &LifeCountdown::ApplyHealthState, {UserDataService::Current()});
}

void LifeCountdown::ApplyHealthState() {
    const UserData* profile = UserDataService::Current().Profile();
    const bool isLocked = !profile || profile->TutorialCompleted != 1;
    ShowHeart(isLocked ? Heart::Locked : profile->IsWeak() ? Heart::Weak : Heart::Beating);

    const auto end = isLocked ? std::nullopt : ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
    if (!end) return ShowTime(std::nullopt);
    counting = Start(CountDownTo(*end));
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

// Each tick asks the clock, so it is right after the phone has slept.
Task LifeCountdown::CountDownTo(int64_t utcMilliseconds) {
    for (;;) {
        const int64_t left = ServerClock::Current().MillisecondsUntil(utcMilliseconds);
        const int64_t seconds = (left + 999) / 1000;
        ShowTime(seconds);
        if (seconds == 0) co_return;
        co_await Seconds(static_cast<double>(left - (seconds - 1) * 1000) / 1000, Clock::Real);
    }
}

}  // namespace MainGame
