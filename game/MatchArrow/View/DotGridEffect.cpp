/*
 * Drives the shader of a dot grid from start times: one each for entrance, outro and ripple, and a
 * sorted queue of pulses on single cells. The calls that play something note a start and set
 * `playing`; OnLateUpdate then sends the seconds since each start, with -1 for a clock that is not
 * set, until nothing is left to play. The configuration travels apart from this, through
 * WriteSettings, which has to run again after a change, as in BindBoardLayout.
 */
#include "MatchArrow/View/DotGridEffect.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Now.h"
#include "ui/Interface.h"

namespace MatchArrow {

void DotGridEffect::OnBuilt() {
    Graphic::OnBuilt();
    if (!MakeMaterial().GetShader())
        Log::Error("[DotGridEffect] 找不到 Shader 'UI/DotGrid'，请确认 Shader 文件在工程中且编译通过。");
    // Bounds the index into WriteTrail's fixed arrays. A negative value would become a huge size_t
    // there and no longer stop the loop.
    maxTrailPulseCount = std::clamp(maxTrailPulseCount, 1, ShaderMaxTrailPulseCount);
    // Comes before WriteSettings, which copies the values: a duration of zero or less reaches the
    // shader as 0.01.
    for (float* seconds : {&entranceConfig.duration, &trailPulseConfig.duration, &gameClearOutroConfig.duration})
        *seconds = std::max(*seconds, 0.01f);
    WriteSettings();
}

void DotGridEffect::Build(DrawMesh& mesh) {
    // One quad whatever the grid's size; the shader learns the columns and rows from `_GridSize`.
    mesh.AddQuad(node.Area(), {{0, 0}, {1, 1}});
    Show(0, mesh, nullptr);
}

void DotGridEffect::WriteSettings() {
    Material& effect = *OwnMaterial();
    effect.Set("_GridSize", glm::vec4(gridConfig.columns, gridConfig.rows, 0, 0));
    effect.Set("_DotColor", gridConfig.dotColor);
    effect.Set("_PulseColor", gridConfig.pulseColor);
    effect.Set("_TileColor", gridConfig.tileColor);
    const std::pair<PropertyId, float> settings[] = {
        {"_DotRadius", gridConfig.dotRadius},
        {"_DotEdgeSoftness", gridConfig.dotSoftness},
        {"_GlowIntensity", gridConfig.glowIntensity},
        {"_GlobalDuration", entranceConfig.duration},
        {"_GlobalSpreadFactor", entranceConfig.spreadFactor},
        {"_GlobalNoiseWeight", entranceConfig.noiseWeight},
        {"_GlobalOutroDuration", gameClearOutroConfig.duration},
        {"_GlobalOutroWaveSpeed", gameClearOutroConfig.waveSpeed},
        {"_GlobalOutroBounceScale", gameClearOutroConfig.bounceScale},
        {"_GlobalOutroPulseIntensity", gameClearOutroConfig.pulseIntensity},
        {"_LocalDuration", rippleConfig.duration},
        {"_LocalWaveSpeed", rippleConfig.waveSpeed},
        {"_LocalEffectRadius", rippleConfig.effectRadius},
        {"_LocalBounceScale", rippleConfig.bounceScale},
        {"_LocalPulseIntensity", rippleConfig.pulseIntensity},
        {"_TrailNow", 0},  // pulses are timed from now, which keeps their digits however long the game has run
        {"_TrailPulseDuration", trailPulseConfig.duration},
        {"_TrailPulseScale", trailPulseConfig.bounceScale},
        {"_TrailPulseIntensity", trailPulseConfig.pulseIntensity},
    };
    for (const auto& [property, value] : settings) effect.Set(property, value);
}

void DotGridEffect::BindBoardLayout(Cell size, const Box& area) {
    // An empty board still counts as one cell, so the outro's distance to the corner starts from
    // 0.
    gridConfig.columns = std::max(size.x, 1);
    gridConfig.rows = std::max(size.y, 1);
    node.SetLayout({.position = area.Centre(), .size = glm::max(area.Size(), 0.0f)});
    WriteSettings();
}

float DotGridEffect::GameClearOutroTotalDuration() const {
    // In cells, from the middle to a corner dot. With 5 by 4 cells it is 2.5, which at 0.08
    // seconds a cell and 1 second a dot makes 1.2 seconds.
    const float toCorner = glm::length(glm::vec2(gridConfig.columns - 1, gridConfig.rows - 1)) / 2;
    return toCorner * gameClearOutroConfig.waveSpeed + gameClearOutroConfig.duration;
}

bool DotGridEffect::HasCollapsed() const {
    return outroStart && Now(Clock::Scaled) - *outroStart >= GameClearOutroTotalDuration();
}

std::string DotGridEffect::GetDebugSummary() const {
    const glm::vec2 size = node.Size(), centre = node.Layout().position;
    return fmt::format(
        "Grid={}x{}, Rect={:.1f}x{:.1f}@({:.1f}, {:.1f}), Global={}, Outro={}/{}, Local={}, TrailScheduled={}, "
        "TrailActive={}",
        gridConfig.columns, gridConfig.rows, size.x, size.y, centre.x, centre.y, entranceStart.has_value(),
        outroStart && !HasCollapsed(), HasCollapsed(), rippleStart.has_value(), scheduledTrailPulses.size(),
        activeTrailPulses);
}

void DotGridEffect::PlayEntrance() {
    // Otherwise the outro's clock, which is kept after its end, would still be sent.
    outroStart.reset();
    entranceStart = Now(Clock::Scaled);
    playing = true;
}

void DotGridEffect::PlayGameClearOutro() {
    outroStart = Now(Clock::Scaled);
    playing = true;
    const WaveConfig& wave = gameClearOutroConfig;
    Log::Verbose("[DotGridEffect] 播放通关全局消失动画，duration={:.2f}, waveSpeed={:.3f}, bounce={:.2f}, pulse={:.2f}",
                 wave.duration, wave.waveSpeed, wave.bounceScale, wave.pulseIntensity);
}

void DotGridEffect::PlayRipple(glm::vec2 cellPosition) {
    // There is one centre and one clock, so a new ripple replaces the one that runs.
    OwnMaterial()->Set("_LocalCenter", glm::vec4(cellPosition, 0, 0));
    rippleStart = Now(Clock::Scaled);
    playing = true;
}

void DotGridEffect::PlayRippleAtScreenPos(glm::vec2 screenPosition) {
    const Box area = node.Area();
    // An empty area would divide by zero. A point a quarter of the way across 32 columns becomes
    // 8; one outside lands on the edge.
    if (glm::vec2 point; !area.Empty() && ui.ToLocal(node, screenPosition, point))
        PlayRipple(glm::clamp((point - area.min) / area.Size(), 0.0f, 1.0f) *
                   glm::vec2(gridConfig.columns, gridConfig.rows));
}

// In order of time, so that the shader's few places go to the pulses that are due, whichever line they follow.
void DotGridEffect::ScheduleTrailPulse(Cell cell, float startDelaySeconds) {
    const double start = Now(Clock::Scaled) + std::max(startDelaySeconds, 0.0f);
    // Equal starts keep the order of their calls. WriteTrail stops at the first pulse that is not
    // due, so the list must stay sorted.
    scheduledTrailPulses.insert(
        std::ranges::upper_bound(scheduledTrailPulses, start, {}, &ScheduledTrailPulse::StartTime), {cell, start});
    playing = true;
}

void DotGridEffect::ResetToHidden() {
    entranceStart = outroStart = rippleStart = std::nullopt;
    scheduledTrailPulses.clear();
    playing = true;  // for one more word to the shader
}

void DotGridEffect::OnLateUpdate() {
    if (!playing) return;
    Material& effect = *OwnMaterial();
    const double now = Now(Clock::Scaled);
    // Entrance and ripple are dropped when their time is up, and so sent as -1. With the default
    // settings that is after 3.25 and 1.8 seconds.
    if (entranceStart && now - *entranceStart >= GlobalTotalDuration()) entranceStart.reset();
    if (rippleStart && now - *rippleStart >= LocalTotalDuration()) rippleStart.reset();
    const auto since = [now](std::optional<double> start) { return start ? static_cast<float>(now - *start) : -1; };
    // The outro's clock is held at its end instead, so the last value sent is the finished state;
    // -1 passes through unchanged.
    const float outro = std::min(since(outroStart), GameClearOutroTotalDuration());
    effect.Set("_GlobalTime", since(entranceStart));
    effect.Set("_LocalTime", since(rippleStart));
    effect.Set("_GlobalOutroTime", outro);
    WriteTrail(effect, now);
    // Decided after the writes, so the shader has the cleared clocks before the rest begins. A
    // pulse still to come keeps the updates going.
    playing = entranceStart || rippleStart || !scheduledTrailPulses.empty() || (outroStart && !HasCollapsed());
}

void DotGridEffect::WriteTrail(Material& effect, double now) {
    std::erase_if(scheduledTrailPulses,
                  [&](const ScheduledTrailPulse& pulse) { return now - pulse.StartTime > trailPulseConfig.duration; });
    std::array<glm::vec4, ShaderMaxTrailPulseCount> cells{};
    std::array<float, ShaderMaxTrailPulseCount> startTimes{};
    // The shader looks at each pulse for each pixel, so it hears only of those that have begun.
    size_t count = 0;
    for (const ScheduledTrailPulse& pulse : scheduledTrailPulses) {
        // When all places are taken, later pulses wait for older ones to expire but keep their
        // start, so they may join partway through or not show.
        if (pulse.StartTime > now || count == static_cast<size_t>(maxTrailPulseCount)) break;
        cells[count] = {pulse.cell, 0, 0};
        // Zero or negative: a pulse that began 0.2 seconds ago is sent as -0.2, to match the
        // `_TrailNow` of 0.
        startTimes[count++] = static_cast<float>(pulse.StartTime - now);
    }
    activeTrailPulses = count;
    // The arrays go out at full length, padded with zeros; this tells how many entries hold a
    // pulse.
    effect.Set("_TrailPulseCount", static_cast<float>(count));
    effect.Set("_TrailPulseCells", std::span<const glm::vec4>(cells));
    effect.Set("_TrailPulseStartTimes", std::span<const float>(startTimes));
}

REGISTER(DotGridEffect)

}  // namespace MatchArrow
