#include "MainGame/Core/ShownData.h"
#include "MainGame/Profile/UserDataService.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/formats/Time.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// The time left to live, in the hub's top bar, from the moment that it begins to run.
class PlayerStanding : public Component {
public:
    DESCRIBE(PlayerStanding, Component, life)

protected:
    void OnEnabled() override { shown.Open(*this, &PlayerStanding::Refresh, {UserDataService::Current()}); }

private:
    void Refresh() {
        const UserData* profile = UserDataService::Current().Profile();
        if (!profile) return;
        const auto end = ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
        life->node.SetActive(end.has_value());
        counting.Stop();
        if (end) counting = Start(CountDownTo(*end));
    }

    // Hours and minutes, so that the screen rests between two changes.
    Task CountDownTo(int64_t utcMilliseconds) {
        constexpr int64_t Minute = 60'000;
        for (;;) {
            const int64_t left = ServerClock::Current().MillisecondsUntil(utcMilliseconds);
            const int64_t minutes = (left + Minute - 1) / Minute;
            life->SetText(fmt::format("{:02}:{:02}", minutes / 60, minutes % 60));
            if (left == 0) co_return;
            co_await Seconds(static_cast<double>(left - (minutes - 1) * Minute) / 1000, Clock::Real);
        }
    }

    Ref<Control> life;
    ShownData shown;
    TaskHandle counting;
};

REGISTER(PlayerStanding)

}  // namespace MainGame
