#include "MainGame/Services/Profile/UserDataService.h"
#include "core/Application.h"
#include "core/Time.h"
#include "ui/Label.h"

namespace MainGame {

// The player's heart and the time that it has left, to the second. It is locked until the tutorial is over.
//
//     <LifeCountdown timeText="time" lockRoot="Lock" unlockRoot="Unlock" weakenedRoot="Weak"> … </LifeCountdown>
class LifeCountdown : public Component {
public:
    static constexpr bool HasRectangle = true;
    DESCRIBE(LifeCountdown, Component, timeText, lockRoot, unlockRoot, weakenedRoot)

protected:
    void OnEnabled() override {
        SignalBus::Subscribe(this, &LifeCountdown::OnUserDataChanged);
        ApplyHealthState();
    }
    void OnDisabled() override { SignalBus::Unsubscribe(this, &LifeCountdown::OnUserDataChanged); }

private:
    void OnUserDataChanged(const UserDataChangedSignal&) { ApplyHealthState(); }

    void ApplyHealthState() {
        const UserData* profile = UserDataService::Current().Profile();
        const bool isLocked = !profile || profile->TutorialCompleted != 1;
        const bool isWeak = !isLocked && profile->IsWeak();
        lockRoot->SetActive(isLocked);
        unlockRoot->SetActive(!isLocked && !isWeak);
        weakenedRoot->SetActive(isWeak);

        counting.Stop();
        const auto end = isLocked ? std::nullopt : ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
        if (end)
            counting = Start(CountDownTo(*end));
        else
            timeText->SetText("--:--:--");
    }

    // Each tick asks the wall clock, so it is right after the phone has slept.
    Task CountDownTo(int64_t utcMilliseconds) {
        for (;;) {
            const int64_t left = utcMilliseconds - Application::Current().clocks.UtcMilliseconds();
            const int64_t seconds = std::max<int64_t>(0, (left + 999) / 1000);
            timeText->SetText(fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60));
            if (seconds == 0) co_return;
            co_await Seconds(static_cast<double>(left - (seconds - 1) * 1000) / 1000, Clock::Real);
        }
    }

    Ref<Label> timeText;
    Ref<Node> lockRoot, unlockRoot, weakenedRoot;
    TaskHandle counting;
};

REGISTER(LifeCountdown)

}  // namespace MainGame
