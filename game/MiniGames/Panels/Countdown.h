#pragma once
#include "MiniGames/MiniGames.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/widgets/Label.h"

namespace MiniGames {

// Flashes the edges of the screen, and takes no taps: <Use screen="MiniGames/ScreenWarning"/>.
class ScreenWarningTipView : public Component {
public:
    static constexpr bool HasRectangle = true;
    void Play(int loopCount, float singleDurationSeconds, float targetAlpha);  // fewer loops than 1: for ever
    void PlayOnce(float singleDurationSeconds, float targetAlpha) { Play(1, singleDurationSeconds, targetAlpha); }
    void Stop();
    bool IsPlaying() const { return activeSequence.Running(); }

    DESCRIBE(ScreenWarningTipView, Component, fadeInRatio, fadeInEase, fadeOutEase)

protected:
    void OnBuilt() override;
    void OnDisabled() override { Stop(); }

private:
    float fadeInRatio = 0.35f;
    Ease fadeInEase = Ease::OutQuad, fadeOutEase = Ease::InQuad;
    Ref<CanvasGroup> canvasGroup;
    Tween activeSequence;
};

// Shows a round's time, and warns as it runs out; the clock is the game's.
//
//     <Use screen="MiniGames/Countdown" screenWarningTip="warning"/>
class MiniGameCountdownView : public Component {
public:
    static constexpr bool HasRectangle = true;
    void SetRemainingSeconds(float remainingSeconds);  // costs nothing until another second shows
    void ResetStyle();
    Label* TimeText() const { return timeText.Get(); }

    DESCRIBE(MiniGameCountdownView, Component, timeText, warningSeconds, warningColor, pulseScale, pulseRiseSeconds,
             pulseFallSeconds, screenWarningTip, screenWarningStartSeconds, screenWarningPeakSeconds,
             screenWarningMinAlpha, screenWarningPulseSeconds)

protected:
    void OnDisabled() override { ResetStyle(); }

private:
    struct Style {
        Color color;
        glm::vec3 scale;
    };
    void Pulse();
    void Flash(float remainingSeconds);

    Ref<Label> timeText;
    float warningSeconds = 30;
    Paint warningColor = Color::Hex(0x8C1717);
    float pulseScale = 1.18f, pulseRiseSeconds = 0.09f, pulseFallSeconds = 0.15f;
    Ref<ScreenWarningTipView> screenWarningTip;
    float screenWarningStartSeconds = 30, screenWarningPeakSeconds = 10, screenWarningMinAlpha = 0.4f,
          screenWarningPulseSeconds = 0.5f;

    std::optional<Style> normal;
    int shownSecond = -1, lastDisplaySecond = -1;
    bool lastWarning = false;
    Tween pulse;
};

}  // namespace MiniGames
