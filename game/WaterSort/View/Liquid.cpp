// The shader paints level bands between two heights of the world. Upright, those are simply shares of the picture. For
// a bottle that leans, Vessel says where the same amount would stand, and the shader is given that span instead; taps,
// marks and the stream all ask the same Pool, so they meet what is drawn.
#include "WaterSort/View/Liquid.h"

#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace WaterSort {

namespace {
// Ties a shader property to the field it is read from and the range that field is held to. The
// same rows serve the upload in ClampAndWrite and the setters in Tune. With isPixels the stored
// value is a length in pixels, and the shader gets it divided by the picture's height.
template <class Look>
struct Knob {
    PropertyId id;
    float Look::* value;
    float least, most;
    bool isPixels = false;
};
// Stands for an open end. The clamp still runs, at a million.
constexpr float Any = 1e6f;
// Tune finds its range here by the field pointer and doesn't check for a miss, so a field handed
// to Tune must have a row. _LayerBlendPixels goes up undivided, despite its name.
constexpr Knob<SurfaceLook> SurfaceKnobs[] = {
    {"_FullWaveMin", &SurfaceLook::fullWaveMin, -Any, Any},
    {"_WaveAmplitude", &SurfaceLook::waveAmplitudePixels, 0, Any, true},
    {"_WaveSecondaryAmplitude", &SurfaceLook::waveSecondaryAmplitudePixels, 0, Any, true},
    {"_WaveFrequency", &SurfaceLook::waveFrequency, 0.1f, Any},
    {"_WaveSecondaryFrequency", &SurfaceLook::waveSecondaryFrequency, 0.1f, Any},
    {"_WaveSpeed", &SurfaceLook::waveSpeed, 0, Any},
    {"_EdgeLift", &SurfaceLook::edgeLiftPixels, 0, Any, true},
    {"_EdgeLiftPower", &SurfaceLook::edgeLiftPower, 1, Any},
    {"_SurfaceSoftness", &SurfaceLook::surfaceSoftnessPixels, 0.5f, Any, true},
    {"_HighlightWidth", &SurfaceLook::highlightWidthPixels, 0.5f, Any, true},
    {"_HighlightSoftness", &SurfaceLook::highlightSoftnessPixels, 0.5f, Any, true},
    {"_HighlightStrength", &SurfaceLook::highlightStrength, 0, 2},
    {"_LayerEllipseDepth", &SurfaceLook::layerEllipseDepth, 0, 0.12f},
    {"_TopEllipseHeight", &SurfaceLook::topEllipseHeight, 0, 0.2f},
    {"_TopCapLightStrength", &SurfaceLook::topCapLightStrength, 0, 1},
    {"_TopCapLighten", &SurfaceLook::topCapLighten, 0, 1},
    {"_TopRimHighlightCenter", &SurfaceLook::topRimHighlightCenter, 0, 1},
    {"_TopRimHighlightRange", &SurfaceLook::topRimHighlightRange, 0, 1},
    {"_TopRimHighlightFeather", &SurfaceLook::topRimHighlightFeather, 0.001f, 0.5f},
    {"_TopRimEdgeFalloffPower", &SurfaceLook::topRimEdgeFalloffPower, 0.5f, 8},
    {"_TopRimWaveLinkStrength", &SurfaceLook::topRimWaveLinkStrength, 0, 0.3f},
    {"_SurfaceProtrudeWidth", &SurfaceLook::surfaceProtrudeWidth, 0, 0.2f},
    {"_SurfaceProtrudeStrength", &SurfaceLook::surfaceProtrudeStrength, 0, 2},
    {"_LayerBlendPixels", &SurfaceLook::layerBlendPixels, 0, 4},
    {"_BodySideDarken", &SurfaceLook::bodySideDarken, 0, 1},
    {"_BodyCenterBrighten", &SurfaceLook::bodyCenterBrighten, 0, 1}};
constexpr Knob<VeilLook> VeilKnobs[] = {{"_HiddenSmokeScale", &VeilLook::hiddenSmokeScale, 0.5f, 8},
                                        {"_HiddenSmokeSpeed", &VeilLook::hiddenSmokeSpeed, 0, 2},
                                        {"_HiddenSmokeWarp", &VeilLook::hiddenSmokeWarp, 0, 3},
                                        {"_HiddenSmokeContrast", &VeilLook::hiddenSmokeContrast, 0, 1},
                                        {"_HiddenGreyAmp", &VeilLook::hiddenGreyAmp, 0, 0.4f},
                                        {"_HiddenGreySpeed", &VeilLook::hiddenGreySpeed, 0, 3},
                                        {"_HiddenIridescentSpread", &VeilLook::hiddenIridescentSpread, 0, 6},
                                        {"_QuestionOpacity", &VeilLook::questionOpacity, 0, 1},
                                        {"_QuestionSize", &VeilLook::questionSize, 0.1f, 2}};
// One name for each of the MaxShaderSegmentCount bands, bottom first. The two sizes have to grow
// together.
constexpr PropertyId SegmentColorIds[] = {"_SegmentColor0",  "_SegmentColor1",  "_SegmentColor2",  "_SegmentColor3",
                                          "_SegmentColor4",  "_SegmentColor5",  "_SegmentColor6",  "_SegmentColor7",
                                          "_SegmentColor8",  "_SegmentColor9",  "_SegmentColor10", "_SegmentColor11",
                                          "_SegmentColor12", "_SegmentColor13", "_SegmentColor14", "_SegmentColor15"};

// Clamps in place, so a value that was loaded out of range is corrected in the look itself and not
// just on its way to the material. Ten pixels on a picture 400 high go up as 0.025.
template <class Look, size_t Count>
void ClampAndWrite(Material& material, Look& look, const Knob<Look> (&knobs)[Count], float height) {
    for (const auto& [id, value, least, most, isPixels] : knobs) {
        look.*value = std::clamp(look.*value, least, most);
        material.Set(id, isPixels ? look.*value / height : look.*value);
    }
}
}  // namespace

// Without a drawn outline the wall is the right edge of the rectangle, from its lower corner to
// its upper one. It must be filled in before the vessel is made from it, and SpillAngle later
// reads its last point as the rim of the mouth.
void WaterBottleLiquidController::OnBuilt() {
    image = node.Get<Image>();
    const Box area = node.Area();
    if (rightWall.empty()) rightWall = {{area.max.x, area.min.y}, area.max};
    vessel.emplace(rightWall);
}

// Playing and staleness are set anew each time, while the material is made once and kept through
// later disabling. If the Image or the shader is lacking, runtimeMaterial stays empty,
// OnLateUpdate draws nothing, and the next enabling tries again.
void WaterBottleLiquidController::OnEnabled() {
    isPlaying = playOnEnable;
    isStale = true;
    if (runtimeMaterial) return;
    if (!image) return Log::Warning("WaterSort.BottleLiquid: 未找到 Image，无法驱动液面材质。");
    const auto shared = Application::Current().Service<Interface>().SharedMaterial(DefaultShaderName);
    if (!shared) return Log::Error("WaterSort.BottleLiquid: 找不到 Shader WaterSort/UI/BottleLiquid。");
    if (!image->Shown()) Log::Warning("WaterSort.BottleLiquid: 未设置液体剪影 Sprite，将退化为矩形液体区域。");
    // A copy for this bottle alone: colours, fill and world bounds are written into it, and on the
    // shared material they would show in the other bottles too.
    runtimeMaterial = std::make_shared<Material>(*shared);
    image->SetMaterial(runtimeMaterial);
    Log::Verbose("WaterSort.BottleLiquid: 已为 {} 创建液面运行时材质实例。", node.Name());
}

// ---- What is in it

void WaterBottleLiquidController::SetSegmentCount(int32_t count) {
    // At least one band, because PlaceMarks divides by the count.
    count = std::max(count, 1);
    if (!Changes(segmentCount, count)) return;
    isStale = true;
    Log::Verbose("WaterSort.BottleLiquid: 分段数更新为 {}。", count);
    // Just a warning: the full count is stored, and ApplyBands caps what the shader is told.
    if (count > MaxShaderSegmentCount)
        Log::Warning("WaterSort.BottleLiquid: 当前 shader 最多直接支持 {} 段颜色，已将 {} 段钳制显示。",
                     MaxShaderSegmentCount, count);
}

// The list is kept from being empty, since ApplyBands reads its last entry through size() - 1,
// which would wrap around at zero.
void WaterBottleLiquidController::SetSegmentColors(std::vector<Color> colors) {
    segmentColors = std::move(colors);
    if (segmentColors.empty()) segmentColors.emplace_back();
    isStale = true;
}

// Grows the list up to the index, filling any gap with the default colour, and raises the band
// count to match but doesn't lower it. From one colour, setting index 3 leaves four colours and at
// least four bands.
void WaterBottleLiquidController::SetSegmentColor(int32_t index, Color color) {
    if (index < 0) return Log::Warning("WaterSort.BottleLiquid: 忽略非法颜色段索引 {}。", index);
    segmentColors.resize(std::max(segmentColors.size(), static_cast<size_t>(index) + 1));
    segmentColors[static_cast<size_t>(index)] = color;
    SetSegmentCount(std::max(segmentCount, index + 1));
    // Needed besides the call above, which marks nothing when the count stays the same and just
    // the colour is new.
    isStale = true;
    Log::Verbose("WaterSort.BottleLiquid: 已更新颜色段 {}，当前分段数={}。", index, segmentCount);
}

// Adds children from the template until there is one for each mark. Surplus children of an
// earlier, longer list stay, and PlaceMarks makes them transparent.
void WaterBottleLiquidController::SetMarks(std::vector<std::string> sprites) {
    marks = std::move(sprites);
    while (markTemplate && node.Children().size() < marks.size()) markTemplate->Instantiate(node);
    isStale = true;
}

void WaterBottleLiquidController::SetFillAmount(float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    // Or-ed in, so that setting the same fill again can't clear a redraw that something else has
    // asked for.
    isStale |= Changes(fillAmount, value);
}

// ---- Its surface

float WaterBottleLiquidController::Tune(float SurfaceLook::* knob, float value) {
    // Looks up the row by field pointer, clamps and stores. What it returns is the stored value,
    // so the logs show what was taken: a layer ellipse depth of 0.5 becomes 0.12.
    const auto& range = *std::ranges::find(SurfaceKnobs, knob, &Knob<SurfaceLook>::value);
    isStale = true;
    return look.*knob = std::clamp(value, range.least, range.most);
}

// The Tune calls among the log's arguments do the actual storing. Taking out the log line, or
// skipping its arguments, would lose the change; the setters further down that log through Tune
// work the same way.
void WaterBottleLiquidController::SetWaveParameters(float amplitudePixels, float secondaryAmplitudePixels,
                                                    float speed) {
    Log::Verbose("WaterSort.BottleLiquid: 波动参数更新，amp={:.2f}, amp2={:.2f}, speed={:.2f}。",
                 Tune(&SurfaceLook::waveAmplitudePixels, amplitudePixels),
                 Tune(&SurfaceLook::waveSecondaryAmplitudePixels, secondaryAmplitudePixels),
                 Tune(&SurfaceLook::waveSpeed, speed));
}

// Kept apart from the amplitudes in the look, so waves can be faded to nothing and brought back
// without losing their tuned height.
void WaterBottleLiquidController::SetWaveStrength(float share) {
    isStale |= Changes(waveStrength, share);
}

void WaterBottleLiquidController::PlayWave() {
    if (First(isPlaying)) Log::Verbose("WaterSort.BottleLiquid: 已开启液面波动。");
}

// waveTime keeps its value while paused, so PlayWave goes on from the same phase without a jump.
void WaterBottleLiquidController::PauseWave() {
    if (std::exchange(isPlaying, false)) Log::Verbose("WaterSort.BottleLiquid: 已暂停液面波动。");
}

void WaterBottleLiquidController::SetLayerEllipseDepth(float value) {
    Log::Verbose("WaterSort.BottleLiquid: 分层椭圆弧深更新为 {:.3f}。", Tune(&SurfaceLook::layerEllipseDepth, value));
}

void WaterBottleLiquidController::SetTopEllipseHeight(float value) {
    Log::Verbose("WaterSort.BottleLiquid: 顶部椭圆高度更新为 {:.3f}。", Tune(&SurfaceLook::topEllipseHeight, value));
}

void WaterBottleLiquidController::SetTopCapLighten(float value) {
    Log::Verbose("WaterSort.BottleLiquid: 顶部盖面淡化更新为 {:.3f}。", Tune(&SurfaceLook::topCapLighten, value));
}

void WaterBottleLiquidController::SetSurfaceProtrude(float width, float strength) {
    Log::Verbose("WaterSort.BottleLiquid: 液面突出高光更新为 宽={:.3f} 强={:.3f}。",
                 Tune(&SurfaceLook::surfaceProtrudeWidth, width),
                 Tune(&SurfaceLook::surfaceProtrudeStrength, strength));
}

void WaterBottleLiquidController::SetTopRimHighlightArc(float center, float range, float feather) {
    Log::Verbose("WaterSort.BottleLiquid: 顶部弧向高光更新为 center={:.3f}, range={:.3f}, feather={:.3f}。",
                 Tune(&SurfaceLook::topRimHighlightCenter, center), Tune(&SurfaceLook::topRimHighlightRange, range),
                 Tune(&SurfaceLook::topRimHighlightFeather, feather));
}

void WaterBottleLiquidController::SetTopRimHighlightDynamics(float edgeFalloffPower, float waveLinkStrength) {
    Log::Verbose("WaterSort.BottleLiquid: 顶部弧向高光动态更新为 edgePow={:.3f}, waveLink={:.3f}。",
                 Tune(&SurfaceLook::topRimEdgeFalloffPower, edgeFalloffPower),
                 Tune(&SurfaceLook::topRimWaveLinkStrength, waveLinkStrength));
}

void WaterBottleLiquidController::SetLayerBlendPixels(float value) {
    Log::Verbose("WaterSort.BottleLiquid: 分层柔和过渡像素更新为 {:.2f}。",
                 Tune(&SurfaceLook::layerBlendPixels, value));
}

void WaterBottleLiquidController::SetBodyLateralShading(float sideDarken, float centerBrighten) {
    Log::Verbose("WaterSort.BottleLiquid: 主体横向明暗更新为 侧边暗化={:.3f} 中央提亮={:.3f}。",
                 Tune(&SurfaceLook::bodySideDarken, sideDarken),
                 Tune(&SurfaceLook::bodyCenterBrighten, centerBrighten));
}

// ---- Hidden bands

void WaterBottleLiquidController::SetHideLiquid(bool value) {
    // A reveal under way is finished first: its glowing bands count as revealed from here on,
    // whichever way the switch goes.
    if (Changes(hideLiquid, value)) CompleteRevealImmediate();
}

// Ends a reveal and sets which bands are open. The sequence is killed before the values are
// cleared, or it could go on writing to them. Callers decide what becomes of glowing bands:
// CompleteRevealImmediate passes them in as revealed, OnDisabled leaves them out, so they are
// hidden again.
void WaterBottleLiquidController::ResetReveal(int32_t revealed) {
    revealSequence.Kill();
    revealedMask = revealed & SegmentMaskAll;
    glowMask = 0;
    revealProgress = glowAmount = 0;
    isStale = true;
}

// An earlier reveal is completed first, so its bands are in revealedMask and drop out of the new
// glow. With bands 0111 asked for and 0001 open, 0110 glow.
void WaterBottleLiquidController::PlayReveal(int32_t mask, Delegate<void()> onFadeStarted) {
    CompleteRevealImmediate();
    glowMask = mask & SegmentMaskAll & ~revealedMask;
    // With nothing to uncover the callback runs at once, so a caller that waits for it still goes
    // on.
    if (glowMask == 0) return onFadeStarted();
    // With the default durations the glow rises for 0.2 s and holds for 0.2 s, the callback comes
    // at 0.4 s, then glow and veil fade together until 0.7 s. Only on completion do the glowing
    // bits move into revealedMask. The tweens needn't mark anything stale, because OnLateUpdate
    // redraws while glowMask isn't zero.
    revealSequence = Sequence()
                         .Append(Animate(&Self::glowAmount, 1, veil.revealRiseDuration).SetEase(Ease::OutQuad))
                         .Interval(veil.revealHoldDuration)
                         .Call(this, [onFadeStarted] { onFadeStarted(); })
                         .Append(Animate(&Self::glowAmount, 0, veil.revealFadeDuration).SetEase(Ease::InQuad))
                         .Join(Animate(&Self::revealProgress, 1, veil.revealFadeDuration).SetEase(Ease::InOutSine))
                         .SetClock(Clock::Scaled)
                         .OnCompleted(this, &Self::CompleteRevealImmediate);
}

// Reads and writes the field through its pointer, so one helper serves both glow and veil. A
// negative duration is taken as zero.
Tween WaterBottleLiquidController::Animate(float Self::* value, float to, float seconds) {
    return Tween::To(
        *this, [value](Self& it) { return it.*value; }, [value](Self& it, float now) { it.*value = now; }, to,
        std::max(seconds, 0.0f));
}

// ---- Where things are

float WaterBottleLiquidController::AreaOf(float fill) const {
    // Turns a fill into an amount of drink, measured with the bottle upright. The amount is what
    // stays the same when it leans. With the default remap a fill of 0.5 reaches 0.4675 of the
    // picture's height, and the area below that line is the result.
    return vessel->AreaBelow(node.Area().At({0, std::lerp(fillRemapStart, fillRemapEnd, fill)}).y, 0);
}

// Finds the level at which the current amount stands at the present tilt, then spreads fills
// evenly along the height from the bottom. If the bottom is at -100 and a fill of 0.7 stands at
// 40, room is 200 and LevelAt(1) is 100. The surface itself is exact, and the levels between are
// linear shares of it.
WaterBottleLiquidController::Pool WaterBottleLiquidController::Settle() const {
    constexpr float LeastFill = 0.002f;
    const glm::vec4 right = node.ToWorld()[0];
    // The tilt is read from the node's x axis in the world, so turns of its parents count too. The
    // least fill keeps an empty bottle from dividing by zero below.
    const float angle = glm::degrees(std::atan2(right.y, right.x)), fill = std::max(fillAmount, LeastFill);
    const float bottom = vessel->LevelOf(AreaOf(0), angle);
    // Room is at least 1, since TryGetWorldUvAtScreenPoint divides by it.
    return {angle, bottom, std::max((vessel->LevelOf(AreaOf(fill), angle) - bottom) / fill, 1.0f)};
}

float WaterBottleLiquidController::SpillAngle(float fill) const {
    constexpr float Wetted =
        0.6f;  // of the way from the mouth's middle to its rim: the drink stands a little above that
    // The point the drink must reach is on the mouth's left half, mirrored from the right wall: a
    // rim at (50, 200) gives (-30, 200).
    return vessel->SpillAngle(AreaOf(fill), rightWall.back() * glm::vec2(-Wetted, 1));
}

// Pool already lies along the world's axes, so its lengths need just the scale and the node's
// position. Turning them as well would count the tilt twice.
glm::vec3 WaterBottleLiquidController::WorldMiddleAt(float fill) const {
    const Pool pool = Settle();
    const glm::vec2 chord = vessel->Chord(pool.LevelAt(fill), pool.angle);
    return node.WorldPosition() + glm::vec3((chord.x + chord.y) / 2, pool.LevelAt(fill), 0) * WorldScale();
}

// The two parts are measured differently: x is a share of the picture's own width, while y is
// taken after turning the point upright, in the same measure as the fill. A y above FillAmount
// therefore lies over the surface, even in a leaning bottle.
std::optional<glm::vec2> WaterBottleLiquidController::TryGetWorldUvAtScreenPoint(glm::vec2 point) const {
    glm::vec2 local;
    if (!Application::Current().Service<Interface>().ToLocal(node, point, local) || !node.Area().Contains(local))
        return {};
    const Pool pool = Settle();
    return glm::vec2((local.x - node.Area().min.x) / node.Size().x,
                     (Turned(local, pool.angle).y - pool.bottom) / pool.room);
}

// ---- Drawing

void WaterBottleLiquidController::OnLateUpdate() {
    if (isPlaying) waveTime += FrameSeconds(Clock::Scaled);
    // Stands before the check below, so the smoke can move in a bottle that is otherwise at rest.
    if (runtimeMaterial) DriftVeil();
    // The material holds bounds in world space, so a move, turn or change of scale needs a redraw
    // even when the contents are the same.
    if (!runtimeMaterial || !(isStale || isPlaying || glowMask != 0 || appliedPlacement != node.ToWorld())) return;
    isStale = false;
    appliedPlacement = node.ToWorld();
    ApplyMaterialProperties();
    ApplyBands();
    // One Pool for both calls, so the marks sit in the bands as they are drawn this frame.
    const Pool pool = Settle();
    PushWorldLiquidBounds(pool);
    PlaceMarks(pool);
}

void WaterBottleLiquidController::ApplyMaterialProperties() {
    Material& material = *runtimeMaterial;
    // Where the sprite lies in its texture; without a sprite, the whole of it.
    const Box uv = image->Shown() ? image->Shown()->uv : Box{{0, 0}, {1, 1}};
    material.Set("_UvMin", glm::vec4(uv.min, 0, 0));
    material.Set("_UvSize", glm::vec4(uv.Size(), 0, 0));
    // A node that has no height yet would otherwise divide by zero.
    const float height = std::max(node.Size().y, 1.0f);
    ClampAndWrite(material, look, SurfaceKnobs, height);
    ClampAndWrite(material, veil, VeilKnobs, height);
    // These two overwrite what the table has just written, now with the wave strength applied, and
    // so must come after it. They use the clamped amplitude: 10 pixels at strength 0.5 on a height
    // of 400 give 0.0125.
    material.Set("_WaveAmplitude", look.waveAmplitudePixels * waveStrength / height);
    material.Set("_WaveSecondaryAmplitude", look.waveSecondaryAmplitudePixels * waveStrength / height);
    material.Set("_WaveTime", waveTime);
    material.Set("_HighlightColor", look.highlightColor);
    material.Set("_HiddenTintColor", veil.hiddenTintColor);
    material.Set("_GlowColor", veil.glowColor);
    material.Set("_QuestionColor", veil.questionColor);
    material.Set("_QuestionOffset", glm::vec4(glm::clamp(veil.questionOffset, -1.0f, 1.0f), 0, 0));
    if (veil.questionTexture) material.Set("_QuestionTex", veil.questionTexture->texture);
}

void WaterBottleLiquidController::ApplyBands() {
    Material& material = *runtimeMaterial;
    material.Set("_SegmentCount", static_cast<float>(std::min(segmentCount, MaxShaderSegmentCount)));
    // Writes all sixteen, so no colour of an earlier filling stays behind. Bands past the end of
    // the list repeat its last colour.
    for (size_t band = 0; band < std::size(SegmentColorIds); ++band)
        material.Set(SegmentColorIds[band], segmentColors[std::min(band, segmentColors.size() - 1)]);
    material.Set("_FillAmount", fillAmount);
    material.Set("_HideLiquid", hideLiquid ? 1.0f : 0.0f);
    // Masks travel as floats. Sixteen bits fit exactly, as a float holds whole numbers up to 2^24.
    material.Set("_RevealMask", static_cast<float>(revealedMask));
    material.Set("_GlowMask", static_cast<float>(glowMask));
    material.Set("_RevealProgress", revealProgress);
    material.Set("_GlowAmount", glowAmount);
}

// Smoke moves only to please.
void WaterBottleLiquidController::DriftVeil() {
    // A band that is partly full counts: a fill of 0.6 in four bands is 2.4, so three bits are
    // set. The smoke needs moving just when one of these is still unrevealed.
    const int32_t filled = SegmentMaskForCount(static_cast<int32_t>(std::ceil(fillAmount * segmentCount)));
    const bool isVeiled = hideLiquid && (filled & ~revealedMask) != 0;
    if (!isVeiled || Application::Current().clocks.Beat() == 0 || CoveredAt(node)) return;
    runtimeMaterial->Set("_VeilTime", static_cast<float>(Now(Clock::Scaled)));
}

// Across, the span is that of the surface, so that its oval always meets both walls.
void WaterBottleLiquidController::PushWorldLiquidBounds(const Pool& pool) {
    const glm::vec3 middle = node.WorldPosition();
    // Both ends of the surface's chord, taken from the picture's lengths into world units.
    const glm::vec2 across = middle.x + vessel->Chord(pool.LevelAt(fillAmount), pool.angle) * WorldScale();
    // Spans fills 0 to 1 and not just the drink present; the shader gets the fill amount
    // separately.
    const glm::vec2 upwards = middle.y + glm::vec2(pool.LevelAt(0), pool.LevelAt(1)) * WorldScale();
    runtimeMaterial->Set("_WorldLiquidXRange", glm::vec4(across, 0, 0));
    runtimeMaterial->Set("_WorldLiquidYRange", glm::vec4(upwards, 0, 0));
    // AreaOf has already applied the bottle's own remap to these bounds, so the shader is given
    // the neutral one. Passing fillRemapStart and fillRemapEnd here would count it twice.
    runtimeMaterial->Set("_FillRemapStart", 0.0f);
    runtimeMaterial->Set("_FillRemapEnd", 1.0f);
}

// A mark shows while its band is deep enough for it.
void WaterBottleLiquidController::PlaceMarks(const Pool& pool) {
    const float bands = static_cast<float>(segmentCount);
    // Full up to 20 degrees, half at 32.5 and gone from 45 on.
    const float uprightness = 1 - glm::smoothstep(20.0f, 45.0f, std::abs(pool.angle));
    // Every child is taken for a mark and must carry an Image, so nothing else should be hung
    // under this node.
    for (size_t band = 0; Node * mark : node.Children()) {
        // How full this band is, at most 1 and negative above the drink. At a fill of 0.6 in four
        // bands, band 2 has 0.4, and its mark stays hidden because it starts to show at 0.7.
        const float depth = std::min(fillAmount * bands - static_cast<float>(band), 1.0f);
        // Bands beyond the mask get no bit, which also keeps the shift in range.
        const int32_t bit = band < MaxShaderSegmentCount ? 1 << band : 0;
        // 1 is open, 0 is veiled, and a glowing band moves between them with the fade.
        const float unveiled = !hideLiquid || revealedMask & bit ? 1 : glowMask & bit ? revealProgress : 0;
        Image& picture = *mark->Get<Image>();
        const bool isMarked = band < marks.size();
        if (isMarked) picture.SetSprite(unveiled > 0.5f ? marks[band] : hiddenMark);
        // The sprite changes at half of the fade, just where the last factor reaches zero, so the
        // swap isn't seen. At 0.25 the hidden mark is at half strength.
        picture.SetAlpha(isMarked ? uprightness * glm::smoothstep(0.7f, 1.0f, depth) * std::abs(2 * unveiled - 1) : 0);

        // The middle of the band, lowered a little by its curved edge: band 1 of four sits at
        // 0.375 - 0.028 = 0.347 by default. The index advances here, so code below this line would
        // see the next band.
        const float level = pool.LevelAt((static_cast<float>(band++) + 0.5f) / bands - look.layerEllipseDepth * 0.8f);
        const glm::vec2 chord = vessel->Chord(level, pool.angle);
        // The level is found along the world's axes, and turning it back gives the place in the
        // node's own leaning ones.
        mark->SetAnchoredPosition(Turned({(chord.x + chord.y) / 2, level}, -pool.angle));
    }
}

REGISTER(WaterBottleLiquidController)

}  // namespace WaterSort
