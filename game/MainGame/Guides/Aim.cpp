/*
 * Decides in each frame whether something may be pointed at. At puts a wish into a list that the
 * whole application shares, and the Aim that made it keeps it alive. Follow lets higher ranks go
 * first, waits until the target rests, scrolls it into sight once and then asks whether it can be
 * reached. HasNewPlace relies on the place that Follow has measured, so it comes after it.
 */
#include "MainGame/Guides/Aim.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "ReZazeroveUI/Guide/Reach.h"
#include "core/Application.h"
#include "core/Now.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {

// All that there are. One that is dropped, or whose target has gone, no longer counts.
struct Aim::Wishes {
    // Weak, so that a wish ends with its Aim or with Drop; At sweeps out what has expired.
    std::vector<std::weak_ptr<const Wish>> all;

    static Wishes& Current() { return Application::Current().Service<Wishes>(); }

    template <class Fits>
    bool HasAny(const Fits& fits) const {
        return std::ranges::any_of(all, [&](const auto& one) {
            const auto wish = one.lock();
            return wish && wish->target && wish->target->ActiveInTree() && fits(*wish);
        });
    }
};

void Aim::At(Node& target, For purpose) {
    // The same target again keeps its wish, or a call in every frame would start the rest and the
    // patience anew.
    if (wish && wish->target == &target && wish->purpose == purpose) return;
    wish = std::make_shared<Wish>(
        Wish{.rank = rank, .purpose = purpose, .target = &target, .lastInReach = Now(Clock::Unscaled)});
    auto& all = Wishes::Current().all;
    std::erase_if(all, [](const auto& one) { return one.expired(); });
    all.push_back(wish);
}

bool Aim::IsAnyAbove(Rank rank) {
    // Strictly higher: two of the same rank don't hold each other back.
    return Wishes::Current().HasAny([&](const Wish& one) { return one.rank > rank; });
}

bool Aim::IsAnyIn(const Node& page) {
    return Wishes::Current().HasAny(
        [&](const Wish& one) { return one.rank >= Rank::Hand && one.target->IsBelow(page); });
}

bool Aim::Follow(const Node& guide) {
    if (!wish) return false;
    // Last frame's answer is taken and cleared. Whoever was not seen then gets a new place when he
    // appears again.
    if (!std::exchange(wish->isSeen, false)) wish->placedFor.reset();
    if (!wish->target) return false;
    if (IsAnyAbove(rank)) return wish->hasScrolled = false;  // that one may scroll it out of sight
    const double now = Now(Clock::Unscaled);
    const bool rests = IsAtRest(now);
    if (rests) BringIntoSight();
    const auto isFree = wish->purpose == For::Look ? IsUncovered : IsWithinReach;
    const bool isReady = rests && isFree(*wish->target, &guide);
    if (isReady) wish->lastInReach = now;
    // After three seconds out of reach a forced guide shows itself, even while its target moves or
    // is covered.
    const bool mustShow = rank == Rank::Forced && now - wish->lastInReach > Patience;
    return wish->isSeen = isReady || mustShow;
}

bool Aim::HasNewPlace() {
    constexpr float Aside = 24;
    const glm::vec2 middle = wish->place.Centre();
    // Measured from the place last reported and not from the last frame, so a slow drift adds up
    // to a new place.
    if (wish->placedFor && glm::distance(middle, *wish->placedFor) < Aside) return false;
    wish->placedFor = middle;
    return true;
}

// What breathes or sways counts as resting.
bool Aim::IsAtRest(double now) {
    constexpr double Rest = 0.1, Fastest = 90;  // seconds; canvas units in one
    // Canvas units make the speed the same on all screens: at a width of 540 pixels, 45 pixels are
    // 90 units.
    const float unit = Application::Current().Service<Interface>().Screen().x / 1080;
    const Box pixels = ScreenBox(*wish->target), place{pixels.min / unit, pixels.max / unit};
    // Both corners are compared, so a target that grows in its place counts as moving.
    const double way = std::max(glm::distance(place.min, wish->place.min), glm::distance(place.max, wish->place.max));
    // In a frame of 0.05 seconds 4.5 units are still rest. The first look counts as a move, so
    // nothing is pointed at before 0.1 seconds have gone.
    if (!wish->lookedAt || way > Fastest * (now - *wish->lookedAt)) wish->movedAt = now;
    wish->place = place;
    wish->lookedAt = now;
    return now - wish->movedAt >= Rest;
}

void Aim::BringIntoSight() {
    constexpr float Seconds = 0.3f, Margin = 80;
    Node& target = *wish->target;
    // A locked target leaves hasScrolled unset, and the next frame tries again.
    if (wish->hasScrolled || LockedAt(target)) return;
    wish->hasScrolled = true;
    // Goes on to the root, for a list may lie inside another that has to scroll too.
    for (Node* above = target.Parent(); above; above = above->Parent())
        if (auto* page = above->Get<ScrollView>(); page && page->canScroll && !page->Lets(ReZazerove::MiddleOf(target)))
            page->ScrollTo(target, rank == Rank::Forced ? 0 : Seconds, Margin);
}

}  // namespace MainGame
