#pragma once
#include <optional>

#include "WaterSort/Rules/Vessel.h"
#include "motion/Tween.h"
#include "ui/Sprites.h"
#include "ui/widgets/Image.h"

namespace WaterSort {
using namespace engine;

// Numbers that go to the shader as they are, or as a share of the picture's height where they are pixels. Liquid.cpp
// has their ranges.
struct SurfaceLook {
    float fullWaveMin = 0.05f, waveAmplitudePixels = 10, waveSecondaryAmplitudePixels = 4, waveFrequency = 1.4f,
          waveSecondaryFrequency = 2.8f, waveSpeed = 1.5f, edgeLiftPixels = 6, edgeLiftPower = 2.3f,
          surfaceSoftnessPixels = 2, highlightWidthPixels = 14, highlightSoftnessPixels = 10, highlightStrength = 0.45f,
          layerEllipseDepth = 0.035f, topEllipseHeight = 0.075f, topCapLightStrength = 0.22f, topCapLighten = 0.28f,
          topRimHighlightCenter = 0.5f, topRimHighlightRange = 0.45f, topRimHighlightFeather = 0.08f,
          topRimEdgeFalloffPower = 2.2f, topRimWaveLinkStrength = 0.06f, surfaceProtrudeWidth = 0.05f,
          surfaceProtrudeStrength = 0.6f, layerBlendPixels = 1, bodySideDarken = 0.2f, bodyCenterBrighten = 0.16f;
    Paint highlightColor;
    DESCRIBE(SurfaceLook, Record, fullWaveMin, waveAmplitudePixels, waveSecondaryAmplitudePixels, waveFrequency,
             waveSecondaryFrequency, waveSpeed, edgeLiftPixels, edgeLiftPower, surfaceSoftnessPixels,
             highlightWidthPixels, highlightSoftnessPixels, highlightStrength, layerEllipseDepth, topEllipseHeight,
             topCapLightStrength, topCapLighten, topRimHighlightCenter, topRimHighlightRange, topRimHighlightFeather,
             topRimEdgeFalloffPower, topRimWaveLinkStrength, surfaceProtrudeWidth, surfaceProtrudeStrength,
             layerBlendPixels, bodySideDarken, bodyCenterBrighten, highlightColor)
};

struct VeilLook {
    float hiddenSmokeScale = 2.4f, hiddenSmokeSpeed = 0.28f, hiddenSmokeWarp = 1.15f, hiddenSmokeContrast = 0.34f,
          hiddenGreyAmp = 0.09f, hiddenGreySpeed = 0.22f, hiddenIridescentSpread = 2.2f, questionOpacity = 0.92f,
          questionSize = 0.62f;
    Paint hiddenTintColor = Color::Hex(0x6B6E75), questionColor, glowColor;
    SpriteRef questionTexture;  // one with a texture of its own
    glm::vec2 questionOffset{0};
    float revealRiseDuration = 0.2f, revealHoldDuration = 0.2f, revealFadeDuration = 0.3f;
    DESCRIBE(VeilLook, Record, hiddenSmokeScale, hiddenSmokeSpeed, hiddenSmokeWarp, hiddenSmokeContrast, hiddenGreyAmp,
             hiddenGreySpeed, hiddenIridescentSpread, questionOpacity, questionSize, hiddenTintColor, questionColor,
             glowColor, questionTexture, questionOffset, revealRiseDuration, revealHoldDuration, revealFadeDuration)
};

// Draws the drink in a bottle, on the Image of its node, whose sprite is the bottle's inside: a band for each unit,
// level and of the same amount however the bottle is held. Masks have a bit for each band, the lowest for the bottom.
class WaterBottleLiquidController : public Component {
public:
    static constexpr const char* DefaultShaderName = "WaterSort/UI/BottleLiquid";
    static constexpr int32_t MaxShaderSegmentCount = 16, SegmentMaskAll = 0xFFFF;
    static int32_t SegmentMaskForCount(int32_t count) { return (1 << std::clamp(count, 0, MaxShaderSegmentCount)) - 1; }

    // ---- What is in it
    void SetSegmentCount(int32_t count);  // of a full bottle
    void SetSegmentColors(std::vector<Color> colors);
    void SetSegmentColor(int32_t index, Color color);
    void SetMarks(std::vector<std::string> sprites);  // that float in the bands, for those who mistake colours
    void SetFillAmount(float value);
    float FillAmount() const { return fillAmount; }
    const std::vector<Color>& SegmentColors() const { return segmentColors; }

    // ---- Its surface. Every value is brought into its range.
    const SurfaceLook& Look() const { return look; }
    void SetWaveParameters(float amplitudePixels, float secondaryAmplitudePixels, float speed);
    void SetWaveStrength(float share);  // of both amplitudes, for waves that die down
    float WaveStrength() const { return waveStrength; }
    void PlayWave();
    void PauseWave();

    // ---- Hidden bands
    void SetHideLiquid(bool value);
    void ResetReveal(int32_t revealed);
    // They glow, then their veil fades; bands that show already are left out.
    void PlayReveal(int32_t mask, Delegate<void()> onFadeStarted = {});
    void RevealAll(Delegate<void()> onFadeStarted = {}) {
        PlayReveal(SegmentMaskForCount(segmentCount), onFadeStarted);
    }
    void CompleteRevealImmediate() { ResetReveal(revealedMask | glowMask); }
    bool HideLiquid() const { return hideLiquid; }
    int32_t RevealedMask() const { return revealedMask; }
    bool IsRevealing() const { return revealSequence.Running(); }

    // ---- Where things are, as they are drawn
    // From 0 to 1 across the drink, and upwards in the measure of the fill amount. None beside the picture.
    std::optional<glm::vec2> TryGetWorldUvAtScreenPoint(glm::vec2 point) const;
    glm::vec3 WorldSurfaceCenterPoint() const { return WorldMiddleAt(fillAmount); }
    glm::vec3 WorldMiddleAt(float fill) const;
    float SpillAngle(float fill) const;  // degrees from upright at which so much begins to run out

    // ---- For tuning while it moves; the game's bottles have these from their screen
    void SetLayerEllipseDepth(float value);
    void SetTopEllipseHeight(float value);
    void SetTopCapLighten(float value);
    void SetSurfaceProtrude(float width, float strength);
    void SetTopRimHighlightArc(float center, float range, float feather);
    void SetTopRimHighlightDynamics(float edgeFalloffPower, float waveLinkStrength);
    void SetLayerBlendPixels(float value);
    void SetBodyLateralShading(float sideDarken, float centerBrighten);

    DESCRIBE(WaterBottleLiquidController, Component, look, veil, rightWall, fillAmount, fillRemapStart, fillRemapEnd,
             playOnEnable, markTemplate, hiddenMark)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnLateUpdate() override;
    void OnDisabled() override { ResetReveal(revealedMask); }

private:
    using Self = WaterBottleLiquidController;

    // The drink as it stands now, in the picture's lengths from its middle, along the axes of the world.
    struct Pool {
        float angle, bottom, room;  // `room`: the height that a fill of 1 stands for
        float LevelAt(float fill) const { return bottom + room * fill; }
    };
    float Tune(float SurfaceLook::* knob, float value);  // what it has become
    Pool Settle() const;
    float AreaOf(float fill) const;
    float WorldScale() const { return glm::length(glm::vec2(node.ToWorld()[0])); }
    void ApplyMaterialProperties();
    void ApplyBands();
    void DriftVeil();
    void PushWorldLiquidBounds(const Pool& pool);
    void PlaceMarks(const Pool& pool);
    Tween Animate(float WaterBottleLiquidController::* value, float to, float seconds);

    SurfaceLook look;
    VeilLook veil;
    std::vector<glm::vec2> rightWall;  // of the sprite, from its middle, bottom to mouth; none: its rectangle
    float fillAmount = 1, fillRemapStart = 0, fillRemapEnd = 0.935f;  // what a fill spans of the upright picture
    bool playOnEnable = true;
    TemplateRef markTemplate;  // an Image
    std::string hiddenMark;

    Ref<Image> image;
    std::shared_ptr<Material> runtimeMaterial;
    std::optional<Vessel> vessel;
    int32_t segmentCount = 4;
    std::vector<Color> segmentColors{Color()};
    std::vector<std::string> marks;
    bool hideLiquid = false, isPlaying = false, isStale = true;
    int32_t revealedMask = 0, glowMask = 0;
    float waveStrength = 1, waveTime = 0, revealProgress = 0, glowAmount = 0;
    Tween revealSequence;
    glm::mat4 appliedPlacement{0};
};

}  // namespace WaterSort
