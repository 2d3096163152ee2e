/*
 * Blends one picture's filter values towards a preset and writes them into its material, and
 * resizes one node to fit another. ApplyPreset only sets the targets unless it is told to be
 * immediate; OnUpdate then moves the current values there frame by frame and falls idle once both
 * are equal.
 */
#include "MiniGames/Scene/PictureEffects.h"

#include "core/Now.h"
#include "ui/Interface.h"

namespace MiniGames {

void UIFilterController::OnCreated() {
    if (!targetImage) targetImage = node.Get<Image>();
    if (targetImage)
        targetImage->SetMaterial(Application::Current().Service<Interface>().SharedMaterial("MainGame/UI/Filter"));
    ApplyPreset(preset, true);
}

void UIFilterController::ApplyPreset(UIFilterPreset newPreset, bool immediate) {
    static constexpr Values Presets[] = {
        {0, 1, 0, 1, 0, 0, 0, 0},                      // None
        {1, 1, 0, 1, 0, 0, 0, 1},                      // Grayscale
        {0, 1.8f, 0, 1.2f, 0, 0, 0, 0.3f},             // HighSaturation
        {0, 1, 1, 1, 0, 0, 0, 1},                      // Invert
        {0, 1, 0, 1.8f, 0, 0, 0, 0.5f},                // HighContrast
        {0, 1, 0, 1, 0, 3, 0, 1},                      // Blur
        {0, 1, 0, 1.5f, 0, 0, 1, 1},                   // EdgeDetect
        {1, 0.2f, 0, 1.5f, 0.1f, 0, 0.8f, 1},          // Sketch
        {0, 1.2f, 0, 1.6f, 0, 2, 0.3f, 0.9f},          // OilPaint
        {0.3f, 0.6f, 0, 1.3f, -0.05f, 0.5f, 0, 0.7f},  // Vintage
        {0, 2, 0, 1.8f, 0, 0, 0.6f, 0.8f},             // Neon
    };
    preset = newPreset;
    // The enum value is the row number, so rows and enum must keep one order. A value outside the
    // table, also a negative one, which turns into a huge index, leaves the targets as they were.
    if (const auto index = static_cast<size_t>(preset); index < std::size(Presets)) targets = Presets[index];
    if (!immediate) return;
    current = targets;
    Write();
}

void UIFilterController::OnUpdate() {
    if (current == targets) return;
    const float seconds = FrameSeconds(Clock::Scaled);
    // This is a share of the gap still left, so the blend slows towards its end: with 0.3 seconds
    // and a frame of 0.03, saturation goes from 1 towards 1.8 by way of 1.08 and 1.152.
    const float share = std::min(seconds / std::max(transitionDuration, 0.001f), 1.0f);
    for (size_t i = 0; i < current.size(); ++i)
        current[i] = std::abs(targets[i] - current[i]) < 0.001f ? targets[i] : std::lerp(current[i], targets[i], share);
    Write();
}

void UIFilterController::Write() {
    static constexpr const char* Properties[] = {"_GrayScale",  "_Saturation", "_Invert",        "_Contrast",
                                                 "_Brightness", "_BlurRadius", "_EdgeIntensity", "_EffectIntensity"};
    if (!targetImage) return;
    Material& material = targetImage->MakeMaterial();
    for (size_t i = 0; i < current.size(); ++i) material.Set(PropertyId(Properties[i]), current[i]);
}

void RectTransformExtensions::FitInside(Node& rect, const Node& target, bool allowEnlarge) {
    const glm::vec2 size = rect.Size(), room = target.Size();
    if (std::min({size.x, size.y, room.x, room.y}) <= 0) return;
    // The tighter side decides: 200 by 100 in a room of 100 by 100 gives 0.5, hence 100 by 50.
    const float scale = std::min(room.x / size.x, room.y / size.y);
    rect.SetSize(size * (allowEnlarge ? scale : std::min(scale, 1.0f)));
}

REGISTER(UIGrayscale, UIFilterController)

}  // namespace MiniGames
