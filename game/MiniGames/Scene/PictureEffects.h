#pragma once
#include <array>

#include "MiniGames/MiniGames.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"

namespace MiniGames {

// Takes the colour out of the pictures below while it is enabled, also of those that come later.
class UIGrayscale : public GreyOut {
public:
    float GrayIntensity() const { return Amount(); }
    void SetGrayIntensity(float value) { SetAmount(glm::clamp(value, 0.0f, 1.0f)); }
    DESCRIBE(UIGrayscale, GreyOut)
};

enum class UIFilterPreset : int32_t {
    None,
    Grayscale,
    HighSaturation,
    Invert,
    HighContrast,
    Blur,
    EdgeDetect,
    Sketch,
    OilPaint,
    Vintage,
    Neon
};
DESCRIBE_ENUM(UIFilterPreset, None, Grayscale, HighSaturation, Invert, HighContrast, Blur, EdgeDetect, Sketch, OilPaint,
              Vintage, Neon)

// No screen uses it: a colour filter for one picture, which blends from one setting to the next.
class UIFilterController : public Component {
public:
    // Grey, saturation, inversion, contrast, brightness, blur radius, edges, and how much of it all shows.
    using Values = std::array<float, 8>;

    void ApplyPreset(UIFilterPreset newPreset, bool immediate = false);
    void SetTargets(const Values& values) { targets = values; }
    void SetCustomParams(const Values& values) { preset = UIFilterPreset::None, targets = values; }
    UIFilterPreset Preset() const { return preset; }
    const Values& Shown() const { return current; }

    DESCRIBE(UIFilterController, Component, targetImage, preset, transitionDuration)

protected:
    void OnCreated() override;
    void OnUpdate() override;

private:
    void Write();

    Ref<Image> targetImage;  // none: that of its own node
    UIFilterPreset preset = UIFilterPreset::None;
    float transitionDuration = 0.3f;
    Values current{}, targets{};
};

namespace RectTransformExtensions {
// Without a caller in the game, where a BoardFrame fits boards and `fit` pictures. Resizes `rect`, in its own
// proportions, until it just fits into `target`.
void FitInside(Node& rect, const Node& target, bool allowEnlarge);
}  // namespace RectTransformExtensions

}  // namespace MiniGames
