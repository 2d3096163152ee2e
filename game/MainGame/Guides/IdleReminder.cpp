/*
 * Brings up a pointing hand when the player has been idle, and takes it away again. The caller
 * asks IsDue each frame and calls Point when it is true. Rest is the common way back: it drops the
 * aim, hides the guide and restarts the wait.
 */
#include "MainGame/Guides/IdleReminder.h"

#include <algorithm>

#include "MainGame/Guides/Pointing.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "core/Application.h"
#include "core/Now.h"
#include "ui/Interface.h"

namespace MainGame {

void IdleReminder::Rest() {
    idleSince = Now(Clock::Scaled);
    aim.Drop();
    if (shown) shown->SetActive(false);
}

bool IdleReminder::IsDue() {
    const auto begins = [](const Pointers::Pointer& pointer) { return pointer.phase == Pointers::Phase::Began; };
    const double now = Now(Clock::Scaled);
    const Interface& ui = Application::Current().Service<Interface>();
    const bool isActive = ui.keyboard.Focus() || std::ranges::any_of(ui.pointers.All(), begins);
    const bool hasStayed = aim.IsSeen() && displaySeconds > 0 && now - shownAt >= displaySeconds;
    const bool isLed = Aim::IsAnyAbove(Aim::Rank::Reminder) || !Attention::Current().IsClear();
    if (isActive || hasStayed || isLed) return Rest(), false;
    // A visible hand stays due without a new wait. Urgency outlasts Rest and is cleared only in
    // Point, once the hand is seen.
    return aim.IsSeen() || isUrgent || now - idleSince >= thresholdSeconds;
}

void IdleReminder::Point(Node& guide, Node& target) {
    shown = &guide;
    aim.At(target);
    const bool wasSeen = aim.IsSeen(), isSeen = aim.Follow(guide);
    guide.SetActive(isSeen);
    if (!isSeen) return;
    if (!wasSeen) shownAt = Now(Clock::Scaled);
    isUrgent = false;
    Node& hand = *guide.FindDeep("hand");
    aim.HasNewPlace() ? PointAt(hand, target) : StayAt(hand, target);
}

}  // namespace MainGame
