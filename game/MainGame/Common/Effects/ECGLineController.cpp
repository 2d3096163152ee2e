/*
 * Drives the shader of a heartbeat line on an Image: the line is first written across the width,
 * then a gap travels round it. While enabled, the image wears a material of this component's own,
 * into which the settings and the animation's state are written on every update. Disabling puts
 * the former material back.
 */
#include "MainGame/Common/Effects/ECGLineController.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Now.h"
#include "graphics/Material.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace MainGame {

void ECGLineController::OnEnabled() {
    EnsureMaterial();
    ResetAnimation();
}

void ECGLineController::OnDisabled() {
    // Only if the image still wears our material; one that was set by someone else meanwhile is
    // left in place.
    if (image && image->OwnMaterial() == runtimeMaterial) image->SetMaterial(originalMaterial);
    runtimeMaterial = originalMaterial = nullptr;
}

void ECGLineController::Play() {
    // Goes on from where the line stands; Rewind is what starts it over.
    if (EnsureMaterial()) isPlaying = true;
}

void ECGLineController::Rewind(bool shouldPlay) {
    gapStart = waveTime = 0;
    // At 1 the writing is skipped and the gap moves from the first step on.
    writtenWidth = startFromZero ? 0 : 1;
    isPlaying = shouldPlay;
    ApplyBounds();
    WriteProperties();
}

void ECGLineController::OnUpdate() {
    ApplyBounds();
    // The line is written smoothly; after that it only goes round.
    const Clocks& clocks = Application::Current().clocks;
    // Scaled by hand, so that the round slows and stops with the game's time just as the writing
    // does.
    const auto beat = static_cast<float>(clocks.Beat() * clocks.TimeScale());
    if (isPlaying) Advance(writtenWidth < 1 ? FrameSeconds(Clock::Scaled) : beat);
    WriteProperties();
}

bool ECGLineController::EnsureMaterial() {
    if (runtimeMaterial) return true;
    image = node.Get<Image>();
    if (!image) return false;
    const std::shared_ptr<Material> shared = ui.SharedMaterial(ecgShader);
    if (!shared) {
        Log::Error("ECGLineController 找不到 Shader: {}", ecgShader);
        return false;
    }
    originalMaterial = image->OwnMaterial();
    // The image's own settings are kept if it already uses this shader. Either way a copy is made,
    // so that the writes below do not reach the source material.
    const bool hasSettings = originalMaterial && originalMaterial->GetShader() == shared->GetShader();
    runtimeMaterial = std::make_shared<Material>(hasSettings ? *originalMaterial : *shared);
    image->SetMaterial(runtimeMaterial);
    return true;
}

// Run before each use, because the fields may have been changed since the last frame.
void ECGLineController::ApplyBounds() {
    lineWidthPixels = std::max(lineWidthPixels, 0.5f);
    edgeSoftnessPixels = std::max(edgeSoftnessPixels, 0.f);
    amplitude = std::clamp(amplitude, 0.f, 0.48f);
    beatInterval = std::max(beatInterval, 0.2f);
    revealSpeed = std::max(revealSpeed, 0.05f);
    scrollSpeed = std::max(scrollSpeed, 0.05f);
    gapDuration = std::max(gapDuration, 0.01f);
}

// Writing stops at exactly 1, and from the next step on the gap moves instead. It wraps at the
// edge: from 0.95, a speed of 0.2 over 0.5 seconds leads to 0.05.
void ECGLineController::Advance(float seconds) {
    waveTime += seconds;
    if (writtenWidth < 1)
        writtenWidth = std::min(1.f, writtenWidth + revealSpeed * seconds);
    else
        gapStart = glm::fract(gapStart + scrollSpeed * seconds);
}

void ECGLineController::WriteProperties() {
    if (!runtimeMaterial || !image) return;
    const Rect uv = image->Shown() ? image->Shown()->uv : Rect{{0, 0}, {1, 1}};
    // At least one pixel, as the widths below are divided by the height.
    const glm::vec2 size = glm::max(node.Size(), 1.f);
    Material& material = *runtimeMaterial;
    material.Set("_UvMin", glm::vec4(uv.min, 0, 0));
    material.Set("_UvSize", glm::vec4(glm::max(uv.Size(), 0.0001f), 0, 0));
    material.Set("_RectMin", glm::vec4(node.Area().min, 0, 0));
    material.Set("_RectSize", glm::vec4(size, 0, 0));
    // Pixels become a share of the height: 3 pixels on a height of 60 give 0.05.
    material.Set("_LineWidth", lineWidthPixels / size.y);
    material.Set("_EdgeSoftness", std::max(edgeSoftnessPixels, 0.0001f) / size.y);
    material.Set("_SoftColor", softEdgeColor);
    material.Set("_Amplitude", amplitude);
    material.Set("_BeatInterval", beatInterval);
    material.Set("_ScrollSpeed", scrollSpeed);
    material.Set("_WaveTime", waveTime);
    material.Set("_Mode", writtenWidth < 1 ? 0.f : 1.f);
    material.Set("_WrittenWidth", writtenWidth);
    material.Set("_GapStart", gapStart);
    // The time the gap lasts becomes a share of the width: 0.25 seconds at a speed of 0.4 give
    // 0.1, and never more than the whole.
    material.Set("_GapWidth", std::min(gapDuration * scrollSpeed, 1.f));
}

REGISTER(ECGLineController)

}  // namespace MainGame
