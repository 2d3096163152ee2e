/*
 * Shader backdrops that react to the game. A component first gives its node a material of its own,
 * then copies its fields into shader properties, and the noise and palette backdrops subscribe to
 * the manager's events last, so their handlers run with a material in place. From then on events
 * start tweens that write to that material or scale the node. A tween kept in a member is killed
 * before its successor starts, because two running at once would write the same value in turn.
 */
#include "MusicSword/View/Backgrounds.h"

#include <glm/geometric.hpp>

#include "core/Application.h"
#include "core/Changes.h"
#include "graphics/scenery/Scenery.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"

namespace MusicSword {

// ---- What they share

bool ShaderBackground::ResolveMaterialAndRenderer(const std::string& shader) {
    auto* picture = node.Get<Graphic>();
    auto* mesh = node.Get<Visual>();
    // A configured material wins over what the node already shows, and a picture wins over a mesh.
    // In each branch the component ends up with its own instance, since the writes that follow
    // would otherwise show on whatever else uses the shared material.
    if (targetMaterial) {
        mat = std::make_shared<Material>(*targetMaterial);
        if (picture)
            picture->SetMaterial(mat);
        else if (mesh)
            mesh->material = mat;
    } else if (picture) {
        picture->MakeMaterial();
        mat = picture->OwnMaterial();
    } else if (mesh && mesh->material) {
        mat = mesh->material = std::make_shared<Material>(*mesh->material);
    } else {
        Log::Warning("[{}] {} 上没有材质：请添加图片或网格", tag, node.Name());
        return false;
    }
    // A node created at zero size, for instance one about to grow in, keeps the default of 1 here.
    // Bump returns to this scale, so storing zero would make the backdrop vanish after the first
    // hit.
    if (glm::length(node.Scale()) > 1e-5f) originalScale = node.Scale();

    const auto wanted = shader.empty() ? nullptr : Application::Current().Service<Interface>().SharedMaterial(shader);
    if (!wanted || wanted->GetShader() == mat->GetShader()) return true;
    // A missing shader is logged but doesn't fail the call: the material keeps the shader it has
    // and the component goes on working with it.
    if (wanted->GetShader()->IsFallback()) {
        Log::Error("[{}] 找不到着色器 '{}'", tag, shader);
    } else {
        mat->SetShader(wanted->GetShader());
        Debug("材质着色器 → {}", shader);
    }
    return true;
}

// The warning appears only with debug logging on; a backdrop without a manager still shows its
// starting look.
bool ShaderBackground::HasManager() const {
    if (!manager && debugLogging) Log::Warning("[{}] Manager 未设置，自动事件不会触发", tag);
    return static_cast<bool>(manager);
}

void ShaderBackground::Bump(float factor, float seconds) {
    // The jump starts from the stored scale and not the current one, so hits in quick succession
    // don't add up: at scale 1 and factor 1.08 a second hit starts at 1.08 again, not near 1.17.
    // OutBack dips slightly past the resting size before it settles.
    bump.Kill();
    node.SetScale(originalScale * factor);
    bump = ScaleTo(node, originalScale, seconds).SetEase(Ease::OutBack);
}

void ShaderBackground::Swell(Tween& running, PropertyId id, float peak, float base, float up, float down) {
    // The getter dereferences the material, unlike Write, which checks it.
    if (!mat) return;
    // The current value is read from the material, so a pulse that replaces another rises from
    // where that one stood.
    const auto get = [id](ShaderBackground& self) { return self.mat->GetFloat(id); };
    const auto set = [id](ShaderBackground& self, float value) { self.Write(id, value); };
    running.Kill();
    // Just the peak is held within 0 and 1; `base` is taken as given.
    running = Sequence()
                  .Append(Tween::To(*this, get, set, glm::clamp(peak, 0.0f, 1.0f), up).SetEase(Ease::OutQuad))
                  .Append(Tween::To(*this, get, set, base, down).SetEase(Ease::InOutQuad));
}

// ---- Noise

void NoiseBackgroundController::OnCreated() {
    if (!ResolveMaterialAndRenderer(noiseShader)) return;
    ApplyAll();
    if (!HasManager()) return;
    // Subscribing comes after the early returns, so a backdrop without a material hears no events.
    manager->BlockHit.Add({this, &NoiseBackgroundController::OnBlockHit});
    manager->GameStateChanged.Add({this, &NoiseBackgroundController::OnGameStateChanged});
    Debug("已订阅 BlockHit + GameStateChanged");
}

// Sends the current noise position and not zero, so applying the fields again doesn't make the
// pattern jump.
void NoiseBackgroundController::ApplyAll() {
    Write("_Color1", color1);
    Write("_Color2", color2);
    Write("_ColorBias", colorBias);
    Write("_DriftSpeed", driftSpeed);
    Write("_NoiseW", currentNoiseW);
    Debug("ApplyAll: color1={}, colorBias={:.2f}, noiseW={:.2f}", TextForm<Color>::Print(color1), colorBias,
          currentNoiseW);
}

void NoiseBackgroundController::OnGameStateChanged(GameState state) {
    if (state != GameState::Playing) return;
    Debug("游戏开始 → 随机 Color1");
    RandomizeColor1();
}

void NoiseBackgroundController::OnBlockHit(const CollisionResult&) {
    Debug("BlockHit → Pulse()");
    Bump(1.08f, 0.25f);
    Pulse(1);
}

void NoiseBackgroundController::RandomizeColor1() {
    // Hue covers the whole circle, while saturation and brightness stay in narrow bands that keep
    // the colour rich but dark. Hue and saturation are drawn in declarations because these run in
    // order; the order of draws inside one argument list would be unspecified.
    const float hue = random.Real(0, 1), saturation = random.Real(0.55f, 0.85f);
    color1 = Color::FromHsv(hue, saturation, random.Real(0.25f, 0.55f));
    Write("_Color1", color1);
    Debug("RandomizeColor1 → {}", TextForm<Color>::Print(color1));
}

void NoiseBackgroundController::RandomizePattern() {
    const float target = currentNoiseW + random.Real(2, 5);
    Debug("RandomizePattern: W {:.2f} → {:.2f}", currentNoiseW, target);
    AnimateW(target, pulseDuration);
}

void NoiseBackgroundController::Pulse(float intensity) {
    // W drifts up or down with equal chance, from wherever it stands now. With the defaults, W 3
    // and intensity 1 lead to 5 or 1.
    const float target = currentNoiseW + (random.Chance(0.5) ? pulseWDelta : -pulseWDelta) * intensity;
    Debug("Pulse(i={}): W {:.2f}→{:.2f}  bias弹跳{:.2f}", intensity, currentNoiseW, target, pulseBiasShift * intensity);
    AnimateW(target, pulseDuration);
    // The peak is measured from the resting bias, so repeated hits don't push it higher: 0.5 +
    // 0.35 gives 0.85. Swell cuts larger sums to 1.
    PulseColorBias(colorBias + pulseBiasShift * intensity);
}

void NoiseBackgroundController::AnimateW(float targetW, float duration) {
    // Each step is stored in the field as well as in the shader, which lets the next AnimateW
    // start where an interrupted one stopped.
    const auto set = [](NoiseBackgroundController& self, float w) { self.Write("_NoiseW", self.currentNoiseW = w); };
    wTween.Kill();
    wTween = Tween::FromTo(*this, set, currentNoiseW, targetW, duration).SetEase(Ease::InOutCubic);
}

void NoiseBackgroundController::SetColorBias(float bias) {
    // A pulse still running would overwrite the new bias and then return to the old one. The
    // clamped value becomes the rest for later pulses.
    biasTween.Kill();
    Write("_ColorBias", colorBias = glm::clamp(bias, 0.0f, 1.0f));
    Debug("SetColorBias: {:.2f}", colorBias);
}

void NoiseBackgroundController::PulseColorBias(float targetBias) {
    // Needed before the log line, whose arguments are evaluated even when logging is off.
    if (!mat) return;
    Debug("PulseColorBias: {:.2f} → {:.2f} → {:.2f}", mat->GetFloat("_ColorBias"), targetBias, colorBias);
    // A quick rise and a slower return that together last pulseDuration: 0.5 s splits into 0.175
    // and 0.325.
    Swell(biasTween, "_ColorBias", targetBias, colorBias, pulseDuration * 0.35f, pulseDuration * 0.65f);
}

// ---- Palettes

PaletteData PaletteBackgroundController::GetPalette(PaletteName name) {
    using Hexes = std::array<uint32_t, 8>;
    static constexpr Hexes Aurora{0x0F0C29, 0x302B63, 0x24243E, 0x06D6A0, 0x118AB2, 0x0353A4, 0x073B4C, 0xFFD166};
    // Indexed by the value of PaletteName, so rows must stay in the order of the enum. Within a
    // row come the three gradient colours, then the five orbs.
    static constexpr Hexes All[] = {
        Aurora,
        Aurora,                                                                            // Sunset
        {0x03045E, 0x0077B6, 0x00B4D8, 0x0077B6, 0x00B4D8, 0x90E0EF, 0x023E8A, 0x48CAE4},  // DeepSea
        {0x2D1B30, 0x6D2E46, 0x9C3A5A, 0xFFB3C6, 0xFF8FAB, 0xFB6F92, 0xFFC8DD, 0xCDB4DB},  // Sakura
        {0x081C15, 0x1B4332, 0x2D6A4F, 0x2D6A4F, 0x52B788, 0x95D5B2, 0x40916C, 0x74C69D},  // Jungle
        {0x0F172A, 0x1E1B4B, 0x312E81, 0x7C3AED, 0xA855F7, 0xC084FC, 0x6366F1, 0x818CF8},  // Galaxy
        {0x1C1917, 0x7F1D1D, 0xDC2626, 0xDC2626, 0xEA580C, 0xF97316, 0xFBBF24, 0xEF4444},  // Fire
        {0x022C22, 0x064E3B, 0x047857, 0x064E3B, 0x059669, 0x10B981, 0x34D399, 0x6EE7B7},  // Jade
    };
    const auto index = static_cast<size_t>(name);
    PaletteData palette;
    // A value outside the table gives Aurora; a negative one turns into a huge index and ends up
    // there too.
    std::ranges::transform(index < std::size(All) ? All[index] : Aurora, palette.begin(),
                           [](uint32_t hex) { return Color::Hex(hex).ToVector(); });
    return palette;
}

void PaletteBackgroundController::OnCreated() {
    if (!ResolveMaterialAndRenderer(paletteShader)) return;
    // Without a fade, so that shownColors holds real colours before the first SwitchPalette starts
    // from them.
    SwitchPaletteImmediate(RandomPaletteName());
    Write("_OrbMasterOpacity", orbMasterOpacity);
    Write("_GradOpacity", gradOpacity);
    if (!HasManager()) return;
    manager->GameStateChanged.Add({this, &PaletteBackgroundController::OnGameStateChanged});
    manager->BlockHit.Add({this, &PaletteBackgroundController::OnBlockHit});
    manager->ScoreChanged.Add({this, &PaletteBackgroundController::OnScoreChanged});
    Debug("已订阅 GameStateChanged + BlockHit + ScoreChanged");
}

void PaletteBackgroundController::SwitchPalette(PaletteName name) {
    if (!Changes(currentPalette, name)) return;
    // Starts from what is on screen, even halfway through another fade, so an interrupted
    // transition doesn't jump.
    fromColors = shownColors;
    const auto show = [](PaletteBackgroundController& self, float share) { self.ShowTransition(share); };
    transitionTween.Kill();
    transitionTween =
        Tween::FromTo(*this, show, 0.0f, 1.0f, transitionDuration).SetEase(transitionEase).OnCompleted(this, [this] {
            Debug("过渡完成 → {}", EnumName(currentPalette));
        });
    Debug("SwitchPalette: {} (duration={}s, ease={})", EnumName(name), transitionDuration, EnumName(transitionEase));
}

void PaletteBackgroundController::SwitchPaletteImmediate(PaletteName name) {
    // A fade still running would write its blends over the new colours. At share 1 the mix is the
    // target alone, whatever fromColors holds.
    transitionTween.Kill();
    currentPalette = name;
    ShowTransition(1);
    Debug("SwitchPaletteImmediate → {}", EnumName(name));
}

void PaletteBackgroundController::ShowTransition(float share) {
    // Same order as the colours in PaletteData; the loop pairs them by index.
    static constexpr PropertyId ColorPropIDs[] = {"_GradColor0", "_GradColor1", "_GradColor2", "_OrbColor0",
                                                  "_OrbColor1",  "_OrbColor2",  "_OrbColor3",  "_OrbColor4"};
    const PaletteData targetColors = GetPalette(currentPalette);
    for (size_t i = 0; i < shownColors.size(); ++i)
        Write(ColorPropIDs[i],
              shownColors[i] = glm::mix(fromColors[i], targetColors[i], glm::clamp(share, 0.0f, 1.0f)));
}

void PaletteBackgroundController::OnGameStateChanged(GameState state) {
    // Starting again at zero lets the first score threshold of the new round count.
    if (state == GameState::Idle || state == GameState::Playing) lastScoreMilestone = 0;
    if (state == GameState::Idle) {
        RandomizePalette();
        Debug("Idle → 随机切换到 {}", EnumName(currentPalette));
    } else if (state == GameState::Playing) {
        Debug("游戏开始");
    } else if (state == GameState::GameOver || state == GameState::Victory) {
        SwitchPalette(state == GameState::Victory ? PaletteName::Galaxy : PaletteName::Fire);
        Debug("{} → 切换到 {}", EnumName(state), EnumName(currentPalette));
    }
}

void PaletteBackgroundController::OnScoreChanged(int32_t score) {
    // Whole intervals reached: with 100, a score of 99 gives 0 and 250 gives 2. A jump over
    // several thresholds causes one switch, and a falling score none. An interval of 0 stays at
    // milestone 0, which doesn't pass the test below.
    const int32_t milestone = scoreSwitchInterval == 0 ? 0 : score / scoreSwitchInterval;
    if (milestone <= lastScoreMilestone) return;
    lastScoreMilestone = milestone;
    RandomizePalette();
    Debug("分数 {}（阈值 {}）→ 随机切换到 {}", score, scoreSwitchInterval * milestone, EnumName(currentPalette));
}

void PaletteBackgroundController::OnBlockHit(const CollisionResult&) {
    Debug("BlockHit → Opacity弹跳 + 缩放弹跳");
    // Unlike the noise bias, this peak builds on the current opacity, so quick hits climb: 0.6
    // goes to 0.85, and a hit there asks for 1.1, which Swell cuts to 1. The way back ends at
    // gradOpacity. The material needs no check because the handler is subscribed after it was
    // resolved.
    Swell(gradOpacityTween, "_GradOpacity", mat->GetFloat("_GradOpacity") + gradPulseAmount, gradOpacity,
          gradPulseDuration, gradPulseDuration * 1.5f);
    Bump(scalePunchScale, scalePunchDuration);
}

// ---- The net

void GlowGridBackground::OnCreated() {
    // No events are used here: after this one pass the shader moves the net by itself.
    if (ResolveMaterialAndRenderer({})) ApplyAll();
}

// The shader works on copies, so a field changed later has no effect until this runs again.
void GlowGridBackground::ApplyAll() {
    Write("_BgColor", bgColor);
    Write("_LineColor", lineColor);
    Write("_GlowColor", glowColor);
    Write("_GridSpacing", gridSpacing);
    Write("_LineWidth", lineWidth);
    Write("_GlowWidth", glowWidth);
    Write("_GlowIntensity", glowIntensity);
    Write("_MoveSpeedX", moveSpeedX);
    Write("_MoveSpeedY", moveSpeedY);
    Write("_MoveAmplitude", moveAmplitude);
    Write("_NoiseScale", noiseScale);
}

REGISTER(NoiseBackgroundController, PaletteBackgroundController, GlowGridBackground)

}  // namespace MusicSword
