#pragma once
#include <string>

#include "MainGame/Services/Signals/Signals.h"
#include "core/Component.h"
#include "ui/Label.h"

namespace MainGame {

struct MePanelCountdown {
    static constexpr const char *NotReadyText = "--", *ZeroText = "0";

    struct Parts {
        std::string Hours, Minutes, Seconds;
        bool operator==(const Parts&) const = default;
    };
    static Parts Format(int64_t seconds);
};

// The player's heart on the profile, locked, beating or weak, and the time that is left. It follows the profile while
// it is shown. The story that explains it is given five seconds of a life to watch.
class LifeHearts : public Component {
public:
    static constexpr bool HasRectangle = true;
    static constexpr std::string_view HealthIntroStoryId = "玩家进入个人页面";
    static constexpr int32_t HealthIntroSeconds = 5;

    DESCRIBE(LifeHearts, Component, lifeHourText, lifeMinuteText, lifeSecondText, healthLockRoot, healthUnlockRoot,
             healthWeakenedRoot)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void OnStoryLinePresented(const ReZazerove::StoryLinePresentedSignal& signal);
    void ApplyHealthState();
    void ShowHeart(const Node& heart);
    void ShowTime(const MePanelCountdown::Parts& time);
    Task CountDownTo(int64_t utcMilliseconds);
    Task PlayHealthIntro();

    Ref<Label> lifeHourText, lifeMinuteText, lifeSecondText;
    Ref<Node> healthLockRoot, healthUnlockRoot, healthWeakenedRoot;

    TaskHandle countdown;
    bool healthIntroActive = false, healthIntroDone = false;
};

}  // namespace MainGame
