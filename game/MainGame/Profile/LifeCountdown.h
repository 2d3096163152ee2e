#pragma once
#include <optional>

#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Signals.h"
#include "core/Component.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// Tells how many steps are left until then, at once and whenever one is over. It asks the server's clock each time, so
// it is right after the phone has slept.
Task CountDownTo(int64_t utcMilliseconds, int64_t stepMilliseconds, Delegate<void(int64_t)> show);

// The player's heart and the time that it has left, to the second. It is locked until the tutorial is over.
//
//     <LifeCountdown timeText="time" lockRoot="Lock" unlockRoot="Unlock" weakenedRoot="Weak"> … </LifeCountdown>
class LifeCountdown : public Component {
public:
    static constexpr bool HasRectangle = true;
    DESCRIBE(LifeCountdown, Component, timeText, lockRoot, unlockRoot, weakenedRoot)

protected:
    enum class Heart { Locked, Beating, Weak };

    // Those who override these call them too.
    void OnEnabled() override;
    virtual void ApplyHealthState();

    void ShowHeart(Heart heart);                                // and stops counting
    virtual void ShowTime(std::optional<int64_t> secondsLeft);  // none: it is not known

private:
    Ref<Label> timeText;
    Ref<Node> lockRoot, unlockRoot, weakenedRoot;
    ShownData shown;
    TaskHandle counting;
};

}  // namespace MainGame
