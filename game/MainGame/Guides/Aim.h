#pragma once
#include <memory>
#include <optional>

#include "MainGame/MainGame.h"
#include "core/maths/Box.h"

namespace MainGame {

// A wish to point at something. Whoever draws a hand, a light or an arrow has one, and shows it only while Follow says
// so: nobody is pointed at what he can't tap yet, and never at two things at once.
//
//     aim.At(button);                       // as often as you like
//     hand->SetActive(aim.Follow(node));    // in every frame
class Aim {
public:
    // Who comes later here goes first. A mark is what a place wears for some seconds to be noticed, such as the arrow
    // on a new venue.
    enum class Rank : uint8_t { Reminder, Hand, Mark, Forced };
    explicit Aim(Rank rank) : rank(rank) {}

    // Another target begins anew: it is scrolled into sight once, before it is pointed at, and again after a higher
    // one. Apart from that the page is the player's. What is only to be looked at need take no tap.
    enum class For : uint8_t { Tap, Look };
    void At(Node& target, For purpose = For::Tap);
    void Drop() { wish.reset(); }

    // Whether it may be seen that this points: no higher one wants to, and the target is at rest, in sight and would
    // take a tap. `guide` is what draws it, and does not count as lying over the target. A forced guide stays away for
    // no longer than `Patience`, for the player has no other way.
    bool Follow(const Node& guide);
    bool IsSeen() const { return wish && wish->isSeen; }
    // After Follow: true when it has just come to be seen, and again whenever the target has gone elsewhere since.
    // Words look for their place then.
    bool HasNewPlace();

    // Also while that one still waits.
    static bool IsAnyAbove(Rank rank);
    // Whether somebody wants to point at something in there, and so scrolls it. A reminder does not count.
    static bool IsAnyIn(const Node& page);

    static constexpr double Patience = 3;  // seconds, while the target is there but can't be tapped

private:
    struct Wish {
        Rank rank;
        For purpose;
        Ref<Node> target;
        double lastInReach;  // or first wanted; unscaled, as all times here
        std::optional<double> lookedAt = {};
        double movedAt = 0;
        Box place = {};
        std::optional<glm::vec2> placedFor = {};
        bool isSeen = false, hasScrolled = false;
    };
    struct Wishes;
    bool IsAtRest(double now);
    void BringIntoSight();

    const Rank rank;
    std::shared_ptr<Wish> wish;
};

}  // namespace MainGame
