#pragma once
#include "MainGame/Guides/Aim.h"

namespace MainGame {

// A hand that comes by itself to a player who does nothing for a while, or at once when there is something new. It goes
// after some seconds or with any tap. Whoever writes, follows another hand or has something lying over the screen is
// not idle.
class IdleReminder {
public:
    float thresholdSeconds = 10;
    float displaySeconds = 5;  // 0: until the next tap

    void Rest();            // the hand goes, and the wait begins anew
    bool isUrgent = false;  // it comes as soon as its target can be tapped, whatever he does

    // Once a frame, while there is something to be reminded of: whether to point. After that the hand goes by itself.
    bool IsDue();
    // Shows the guide with its hand once the target can be tapped.
    void Point(Node& guide, Node& target);

private:
    Aim aim{Aim::Rank::Reminder};
    Ref<Node> shown;
    double idleSince = 0, shownAt = 0;  // scaled, as all times here
};

}  // namespace MainGame
