#pragma once
#include "MusicSword/MusicSwordManager.h"
#include "core/maths/Random.h"
#include "models/Models.h"

// The moving backdrops of the stage. Each feeds a shader, through a material of its own, on the picture or mesh of its
// node.
namespace MusicSword {

class ShaderBackground : public Component {
public:
    const Material* OwnMaterial() const { return mat.get(); }
    DESCRIBE(ShaderBackground, Component, manager, targetMaterial, debugLogging)

protected:
    explicit ShaderBackground(const char* tag) : tag(tag) {}
    // Without a `shader` the node's own stays. False when the node shows nothing; then this is idle.
    bool ResolveMaterialAndRenderer(const std::string& shader);
    bool HasManager() const;
    template <class Value>
    void Write(PropertyId id, const Value& value) {
        if (mat) mat->Set(id, value);
    }
    template <class... Values>
    void Debug(fmt::format_string<Values...> format, Values&&... values) const {
        if (debugLogging) Log::Info("[{}] {}", tag, fmt::format(format, std::forward<Values>(values)...));
    }

    void Bump(float factor, float seconds);  // of the node's size
    // A number of the shader goes up to `peak` and back to `base`; `running` is the pulse that this one replaces.
    void Swell(Tween& running, PropertyId id, float peak, float base, float up, float down);

    Ref<MusicSwordManager> manager;
    std::shared_ptr<Material> mat;
    Random random{static_cast<uint64_t>(MiniGameSeed::Next())};

private:
    const char* const tag;
    std::shared_ptr<Material> targetMaterial;  // copied in place of the node's own
    bool debugLogging = false;
    glm::vec3 originalScale{1};
    Tween bump;
};

// Two colours that flow through one another. Each round has a colour of its own, and each cut stirs them.
class NoiseBackgroundController : public ShaderBackground {
public:
    static constexpr const char* ShaderName = "MusicSword/UI/NoiseBG";
    NoiseBackgroundController() : ShaderBackground("NoiseBG") {}

    void ApplyAll();
    void RandomizeColor1();
    void RandomizePattern();
    void Pulse(float intensity);
    void AnimateW(float targetW, float duration);
    void SetColorBias(float bias);
    void PulseColorBias(float targetBias);

    DESCRIBE(NoiseBackgroundController, ShaderBackground, noiseShader, color1, color2, colorBias, driftSpeed,
             pulseWDelta, pulseBiasShift, pulseDuration, RandomizePattern)

protected:
    void OnCreated() override;

private:
    void OnGameStateChanged(GameState state);
    void OnBlockHit(const CollisionResult&);

    std::string noiseShader = ShaderName;
    Paint color1 = Color::Hex(0x030514), color2 = Color::Hex(0x4073E6);
    float colorBias = 0.5f, driftSpeed = 0.03f;
    float pulseWDelta = 2, pulseBiasShift = 0.35f, pulseDuration = 0.5f;
    float currentNoiseW = 0;
    Tween wTween, biasTween;
};

enum class PaletteName : int32_t { Aurora, Sunset, DeepSea, Sakura, Jungle, Galaxy, Fire, Jade };
DESCRIBE_ENUM(PaletteName, Aurora, Sunset, DeepSea, Sakura, Jungle, Galaxy, Fire, Jade)
using PaletteData = std::array<glm::vec4, 8>;  // three of the gradient, five of the orbs

// A gradient with wandering orbs, which changes its colours with each round, with the score and with the result.
class PaletteBackgroundController : public ShaderBackground {
public:
    static constexpr const char* ShaderName = "MusicSword/UI/PaletteBG";
    PaletteBackgroundController() : ShaderBackground("PaletteBG") {}
    static PaletteData GetPalette(PaletteName name);

    void SwitchPalette(PaletteName name);
    void SwitchPaletteImmediate(PaletteName name);
    void RandomizePalette() { SwitchPalette(RandomPaletteName()); }

    DESCRIBE(PaletteBackgroundController, ShaderBackground, paletteShader, transitionDuration, transitionEase,
             orbMasterOpacity, gradOpacity, gradPulseAmount, gradPulseDuration, scalePunchScale, scalePunchDuration,
             scoreSwitchInterval, RandomizePalette)

protected:
    void OnCreated() override;

private:
    PaletteName RandomPaletteName() { return static_cast<PaletteName>(random.Range(8)); }
    void ShowTransition(float share);
    void OnGameStateChanged(GameState state);
    void OnScoreChanged(int32_t score);
    void OnBlockHit(const CollisionResult&);

    std::string paletteShader = ShaderName;
    float transitionDuration = 2.5f;
    Ease transitionEase = Ease::InOutCubic;
    float orbMasterOpacity = 0.5f, gradOpacity = 0.6f, gradPulseAmount = 0.25f, gradPulseDuration = 0.35f;
    float scalePunchScale = 1.08f, scalePunchDuration = 0.25f;
    int32_t scoreSwitchInterval = 100;  // 0: never

    PaletteName currentPalette = PaletteName::Aurora;
    int32_t lastScoreMilestone = 0;
    PaletteData fromColors{}, shownColors{};
    Tween transitionTween, gradOpacityTween;
};

// A glowing net that sways by itself.
class GlowGridBackground : public ShaderBackground {
public:
    GlowGridBackground() : ShaderBackground("GlowGridBG") {}
    void ApplyAll();
    DESCRIBE(GlowGridBackground, ShaderBackground, bgColor, lineColor, glowColor, gridSpacing, lineWidth, glowWidth,
             glowIntensity, moveSpeedX, moveSpeedY, moveAmplitude, noiseScale)

protected:
    void OnCreated() override;

private:
    Paint bgColor = Color::Hex(0x050514), lineColor = Color::Hex(0x3380FF), glowColor = Color::Hex(0x4D99FF);
    float gridSpacing = 0.1f, lineWidth = 0.003f, glowWidth = 0.03f, glowIntensity = 0.7f;
    float moveSpeedX = 0.2f, moveSpeedY = 0.1f, moveAmplitude = 0.06f, noiseScale = 4;
};

}  // namespace MusicSword
