#pragma once
#include "MatchArrow/Rules/BoarderData.h"
#include "ui/Graphic.h"

namespace MatchArrow {
using namespace engine;

// A tile with a dot in each cell. Its look is the shader's; this keeps the clocks, in scaled time, and rests while
// nothing plays.
class DotGridEffect : public Graphic {
public:
    static constexpr int ShaderMaxTrailPulseCount = 48;
    struct GridConfig {
        int32_t columns = 32, rows = 32;
        float dotRadius = 0.12f, dotSoftness = 0.03f, glowIntensity = 0.15f;
        Paint dotColor, pulseColor, tileColor;
        DESCRIBE(GridConfig, engine::Record, columns, rows, dotRadius, dotSoftness, glowIntensity, dotColor, pulseColor,
                 tileColor)
    };
    struct EntranceConfig {
        float duration = 2.5f, spreadFactor = 0.6f, noiseWeight = 0.4f;
        DESCRIBE(EntranceConfig, engine::Record, duration, spreadFactor, noiseWeight)
    };
    struct WaveConfig {
        float duration = 1, waveSpeed = 0.08f;  // seconds for a dot, and from one cell to the next
        float effectRadius = 10, bounceScale = 0.4f, pulseIntensity = 1;
        DESCRIBE(WaveConfig, engine::Record, duration, waveSpeed, effectRadius, bounceScale, pulseIntensity)
    };
    struct TrailPulseConfig {
        float duration = 0.45f, bounceScale = 0.5f, pulseIntensity = 1.2f;
        DESCRIBE(TrailPulseConfig, engine::Record, duration, bounceScale, pulseIntensity)
    };

    DotGridEffect() { material = "UI/DotGrid"; }
    void BindBoardLayout(Cell size, const Box& areaAroundParentCentre);
    void PlayEntrance();
    void PlayGameClearOutro();  // the dots stay gone until the next entrance
    void PlayRipple(glm::vec2 cellPosition);
    void PlayRippleAtScreenPos(glm::vec2 screenPosition);  // without a caller in the game
    void ScheduleTrailPulse(Cell cell, float startDelaySeconds);
    void ResetToHidden();

    float GlobalTotalDuration() const { return entranceConfig.duration * (1 + entranceConfig.spreadFactor / 2); }
    float LocalTotalDuration() const {
        return rippleConfig.duration + rippleConfig.effectRadius * rippleConfig.waveSpeed;
    }
    float GameClearOutroTotalDuration() const;
    bool HasCollapsed() const;  // the outro is over
    std::string GetDebugSummary() const;

    DESCRIBE(DotGridEffect, Graphic, gridConfig, entranceConfig, rippleConfig, maxTrailPulseCount, trailPulseConfig,
             gameClearOutroConfig)

protected:
    void OnBuilt() override;
    void OnLateUpdate() override;
    void Build(DrawMesh& mesh) override;

private:
    struct ScheduledTrailPulse {
        Cell cell;
        double StartTime;
    };
    void WriteSettings();
    void WriteTrail(Material& effect, double now);

    GridConfig gridConfig;
    EntranceConfig entranceConfig;
    WaveConfig rippleConfig, gameClearOutroConfig;
    int32_t maxTrailPulseCount = ShaderMaxTrailPulseCount;
    TrailPulseConfig trailPulseConfig;

    std::optional<double> entranceStart, outroStart, rippleStart;
    std::vector<ScheduledTrailPulse> scheduledTrailPulses;  // the earliest first
    size_t activeTrailPulses = 0;                           // those that the shader knows
    bool playing = false;
};

}  // namespace MatchArrow
