#pragma once
#include <string>

#include "MainGame/Profile/LifeCountdown.h"

namespace MainGame {

struct MePanelCountdown {
    static constexpr const char *NotReadyText = "--", *ZeroText = "0";

    struct Parts {
        std::string Hours, Minutes, Seconds;
        bool operator==(const Parts&) const = default;
    };
    static Parts Format(int64_t seconds);
};

// The heart on the profile, with a label each for hours, minutes and seconds. The story that explains it is given five
// seconds of a life to watch.
class LifeHearts : public LifeCountdown {
public:
    static constexpr std::string_view HealthIntroStoryId = "玩家进入个人页面";
    static constexpr int32_t HealthIntroSeconds = 5;

    DESCRIBE(LifeHearts, LifeCountdown, lifeHourText, lifeMinuteText, lifeSecondText)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
    void ApplyHealthState() override;
    void ShowTime(std::optional<int64_t> secondsLeft) override;

private:
    void OnStoryLinePresented(const StoryLinePresentedSignal& signal);
    Task PlayHealthIntro();

    Ref<Label> lifeHourText, lifeMinuteText, lifeSecondText;
    bool healthIntroActive = false, healthIntroDone = false;
};

}  // namespace MainGame
