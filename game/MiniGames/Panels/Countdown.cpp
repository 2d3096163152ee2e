/*
 * Shows a remaining time that the caller supplies and, inside a warning window, recolours the
 * label, swells it and flashes a screen overlay as each new second begins. SetRemainingSeconds
 * drives it all: its first call with a label captures the normal colour and scale, which Pulse and
 * ResetStyle then rely on. Rising out of the window or being disabled ends in ResetStyle, which
 * also stops the overlay.
 */
#include "MiniGames/Panels/Countdown.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MiniGames {

void ScreenWarningTipView::OnBuilt() {
    canvasGroup = &node.GetOrAdd<CanvasGroup>();
    canvasGroup->takesHits = false;
    canvasGroup->SetAlpha(0);
}

void ScreenWarningTipView::Play(int loopCount, float singleDurationSeconds, float targetAlpha) {
    Stop();
    if (targetAlpha <= 0.0001f) return;
    const float single = std::max(singleDurationSeconds, 0.02f);
    // With a duration of 0.5 and the default ratio of 0.35, this gives 0.175 s in and 0.325 s out.
    const float fadeIn = std::max(single * std::clamp(fadeInRatio, 0.05f, 0.95f), 0.01f);
    activeSequence = Sequence()
                         .Append(FadeTo(*canvasGroup, std::min(targetAlpha, 1.0f), fadeIn).SetEase(fadeInEase))
                         .Append(FadeTo(*canvasGroup, 0, std::max(single - fadeIn, 0.01f)).SetEase(fadeOutEase))
                         .SetLoops(loopCount < 1 ? -1 : loopCount);
}

void ScreenWarningTipView::Stop() {
    activeSequence.Kill();
    if (canvasGroup) canvasGroup->SetAlpha(0);
}

void MiniGameCountdownView::SetRemainingSeconds(float remainingSeconds) {
    if (!timeText) return;
    if (!normal) normal = Style{timeText->color, timeText->node.Scale()};
    const float left = std::max(remainingSeconds, 0.0f);
    // Rounding up keeps 0 off the label until time is up: 9.2 reads as 10, while the warning below
    // counts it as second 9.
    if (const int whole = static_cast<int>(std::ceil(left)); Changes(shownSecond, whole))
        timeText->SetText(MinutesAndSeconds(whole));

    if (warningSeconds <= 0 || left > warningSeconds) {
        if (lastWarning) ResetStyle();
        return;
    }
    if (First(lastWarning)) timeText->SetColor(warningColor);
    if (const int second = static_cast<int>(left); Changes(lastDisplaySecond, second) && Running()) {
        Pulse();
        Flash(left);
    }
}

void MiniGameCountdownView::Pulse() {
    pulse.Kill();
    // A pulse cut short would otherwise leave the next one rising from a swollen size.
    timeText->node.SetScale(normal->scale);
    pulse = Sequence()
                .Append(ScaleTo(timeText->node, normal->scale * pulseScale, pulseRiseSeconds).SetEase(Ease::OutQuad))
                .Append(ScaleTo(timeText->node, normal->scale, pulseFallSeconds).SetEase(Ease::InQuad));
}

void MiniGameCountdownView::Flash(float remainingSeconds) {
    if (!screenWarningTip || screenWarningStartSeconds <= 0) return;
    const float span = screenWarningStartSeconds - screenWarningPeakSeconds;
    // With the defaults of 30 and 10, 20 seconds left gives an urgency of 0.5 and an alpha of 0.7.
    const float urgency = span > 0 ? std::clamp((screenWarningStartSeconds - remainingSeconds) / span, 0.0f, 1.0f) : 1;
    screenWarningTip->PlayOnce(screenWarningPulseSeconds,
                               std::lerp(std::clamp(screenWarningMinAlpha, 0.0f, 1.0f), 1.0f, urgency));
}

void MiniGameCountdownView::ResetStyle() {
    pulse.Kill();
    if (normal && timeText) {
        timeText->SetColor(normal->color);
        timeText->node.SetScale(normal->scale);
    }
    if (screenWarningTip) screenWarningTip->Stop();
    // No remaining time truncates to -1, so the next warning starts with a fresh beat.
    lastDisplaySecond = -1;
    lastWarning = false;
}

REGISTER(ScreenWarningTipView, MiniGameCountdownView)

}  // namespace MiniGames
