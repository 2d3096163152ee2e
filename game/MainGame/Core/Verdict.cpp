#include "MainGame/Core/Verdict.h"

namespace MainGame {

// Once a try has been lost, the refusal of the next may only mean that the lost one has worked.
static bool TellsNothing(const Doubt& doubt, const IfLost& ifLost) {
    return doubt.said == Said::No && doubt.wasLost && ifLost.twice == Twice::IsRefused;
}

Next AfterAnswer(const Doubt& doubt, const IfLost& ifLost) {
    if (TellsNothing(doubt, ifLost)) return Next::Wait;
    if (doubt.said == Said::Nothing) return doubt.wasLost || ifLost.mustArrive ? Next::Wait : Next::Answered;
    // An answer may tell less than both tries have done, and a refusal nothing of the first.
    const bool tellsAll = doubt.said == Said::Yes && ifLost.twice != Twice::IsRefused;
    return doubt.wasLost && !tellsAll ? Next::Checked : Next::Answered;
}

Next AfterWait(const Doubt& doubt, const IfLost& ifLost) {
    const bool isHarmless = ifLost.twice == Twice::IsAnswered && doubt.knownSeconds <= ifLost.rememberedSeconds;
    return doubt.wasLost && !isHarmless ? Next::Look : Next::Send;
}

Next AfterLook(const Doubt& doubt, const IfLost& ifLost, bool hasHappened) {
    if (hasHappened) return Next::Happened;
    if (doubt.said == Said::No) return Next::Answered;
    if (ifLost.twice == Twice::IsRefused) return Next::Send;
    return doubt.lostSeconds < LateSeconds ? Next::Wait : Next::GiveUp;
}

}  // namespace MainGame
