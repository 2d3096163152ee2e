#include "MainGame/Profile/LifeCountdown.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/formats/Time.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// The time left to live, in the hub's top bar, from the moment that it begins to run.
class LifeLeft : public Component {
public:
    DESCRIBE(LifeLeft, Component, pill)

protected:
    void OnEnabled() override { shown.Open(*this, &LifeLeft::Refresh, {UserDataService::Current()}); }

private:
    void Refresh() {
        const UserData* profile = UserDataService::Current().Profile();
        if (!profile) return;
        const auto end = ParseInstant(profile->LifeExpireAt, TimeZone::Utc);
        pill->node.SetActive(end.has_value());
        counting.Stop();
        if (end) counting = Start(CountDownTo(*end, 60'000, {this, &LifeLeft::Show}));
    }

    // Without seconds, so that the screen rests between two changes.
    void Show(int64_t minutes) { pill->SetText(fmt::format("{:02}:{:02}", minutes / 60, minutes % 60)); }

    Ref<Control> pill;
    ShownData shown;
    TaskHandle counting;
};

REGISTER(LifeLeft)

}  // namespace MainGame
