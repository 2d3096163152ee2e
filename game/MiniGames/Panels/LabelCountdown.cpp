/*
 * Runs a label down towards an end time fixed on the unscaled clock, so irregular calls to Tick
 * add no drift.
 */
#include "MiniGames/Panels/LabelCountdown.h"

#include <cmath>

#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "core/Now.h"

namespace MiniGames {

void LabelCountdown::Start(Label* on, int32_t seconds) {
    if (on) on->node.SetActive(seconds >= 0);
    label = seconds >= 0 ? on : nullptr;
    endsAt = Now(Clock::Unscaled) + seconds;
    shown = -1;
    Tick();
}

bool LabelCountdown::Tick() {
    if (!label) return false;
    // The small deduction absorbs rounding noise: 5.0000001 shows 5, not 6.
    const auto left = static_cast<int32_t>(std::ceil(std::max(0.0, endsAt - Now(Clock::Unscaled) - 1e-6)));
    if (Changes(shown, left)) label->SetText(HoursMinutesAndSeconds(left));
    return left == 0;
}

}  // namespace MiniGames
