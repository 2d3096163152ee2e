/*
 * Plays one trip of the truck: in from the left, loaded on the way or at the stop, then off to the
 * right, where it hides. Tweens of an earlier trip are killed first, so a new call starts over.
 */
#include "MoveCars/View/TowTruck.h"

#include "motion/NodeTweens.h"
#include "ui/widgets/Image.h"

namespace MoveCars {

using namespace engine;

REGISTER(TowTruck)

void TowTruck::Fetch(const std::vector<std::string>& cars, float pause, glm::vec2 from) {
    constexpr float Coming = 0.3f, Loading = 0.2f, Going = 0.5f;
    Tweens::Current().Kill(node);
    for (size_t at = 0; Node * place : node.Children()) {
        Tweens::Current().Kill(*place);
        place->SetActive(at < cars.size());
        if (at >= cars.size()) continue;
        // The index moves on here, before the delay is worked out, so the first picture waits one
        // pause and the second two.
        place->Get<Image>()->SetSprite(cars[at++]);
        place->SetScale(0);
        ScaleTo(*place, 1, Loading)
            .SetEase(Ease::OutBack)
            .SetDelay(pause * static_cast<float>(at))
            .SetClock(Clock::Scaled);
    }
    // When the last picture is at full size: three cars at a pause of 0.1 give 0.5. With no cars
    // it is 0.2, and the larger Coming decides when the truck goes.
    const float loaded = pause * static_cast<float>(cars.size()) + Loading;
    node.SetActive(true);
    node.SetAnchoredPosition(from);
    Sequence()
        .Append(SlideTo(node, {0, from.y}, Coming).SetEase(Ease::OutCubic))
        .Insert(std::max(loaded, Coming), SlideTo(node, {-from.x, from.y}, Going).SetEase(Ease::InCubic))
        .SetClock(Clock::Scaled)
        .OnEnded(this, [this] { node.SetActive(false); });
}

}  // namespace MoveCars
