/*
 * Reveals a label's text by raising its count of visible characters each frame, in a task run by
 * the host. Play stops any earlier task first; Skip and Cancel end the current one.
 */
#include "ReZazeroveUI/Story/TypewriterPlayer.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "core/Application.h"

namespace ReZazerove {

void TypewriterPlayer::Play(Label* label, float charsPerSecond, int from, Delegate<void()> onFrame) {
    Cancel();
    target = label;
    if (!label) return;
    // What a player sees is counted, not the tags around it.
    from = std::max(from, 0);
    if (charsPerSecond <= 0 || from >= label->CharacterCount() || !host) return label->SetVisible(INT_MAX);
    label->SetVisible(from);
    routine = host->Start(Reveal(label, charsPerSecond, from, std::move(onFrame)));
}

Task TypewriterPlayer::Reveal(Ref<Label> target, double charsPerSecond, double shown, Delegate<void()> onFrame) {
    const auto& clocks = Application::Current().clocks;
    while (target && shown < target->CharacterCount()) {
        // Fractions add up across frames: at 30 characters a second and 60 frames, shown grows by
        // 0.5 and the visible count goes 1, 1, 2.
        shown += charsPerSecond * clocks.Delta(Clock::Scaled);
        target->SetVisible(static_cast<int>(std::ceil(shown)));
        onFrame();
        co_await NextFrame();
    }
    if (target) target->SetVisible(INT_MAX);
}

void TypewriterPlayer::Skip() {
    if (!IsTyping()) return;
    Cancel();
    if (target) target->SetVisible(INT_MAX);
}

void TypewriterPlayer::Cancel() {
    routine.Stop();
}

}  // namespace ReZazerove
