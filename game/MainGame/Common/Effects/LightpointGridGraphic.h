#pragma once
#include <vector>

#include "MainGame/MainGame.h"
#include "ui/Graphic.h"
#include "ui/Sprites.h"

namespace MainGame {

// A constellation: points of light that wander, lean with the phone and shy away from fingers, with lines between
// those that are near one another. It builds its mesh in every frame, and takes no taps.
//
//     <LightpointGridGraphic anchor="fill"><point count="40" lightTexture="reveal/light"/></LightpointGridGraphic>
class LightpointGridGraphic : public Graphic {
public:
    struct Points {
        int count = 18;
        float minSize = 8, maxSize = 24;
        SpriteRef lightTexture;  // none: squares
        Paint color{Color::Hex(0xB3D9FF)};
        float depthBrightness = 0.6f;
        bool useNoise = true;  // only where a field of noise reaches the threshold, so there may be fewer
        float noiseScale = 4, noiseThreshold = 0.45f, noiseSeed = 0;
        DESCRIBE(Points, engine::Record, count, minSize, maxSize, lightTexture, color, depthBrightness, useNoise,
                 noiseScale, noiseThreshold, noiseSeed)
    } point;
    struct Wandering {
        float radius = 12, speed = 0.4f;  // radians a second
        DESCRIBE(Wandering, engine::Record, radius, speed)
    } drift;
    struct Lines {
        float connectDistance = 140, width = 1.5f;
        Paint color{Color::Hex(0x99CCFF, 128)};
        bool fadeEnds = true;
        DESCRIBE(Lines, engine::Record, connectDistance, width, color, fadeEnds)
    } line;
    struct Parallax {
        bool enabled = true;
        float strength = 40, smoothing = 0.85f;
        DESCRIBE(Parallax, engine::Record, enabled, strength, smoothing)
    } parallax;
    struct Repel {
        float radius = 160, strength = 10, returnSpeed = 4;
        DESCRIBE(Repel, engine::Record, radius, strength, returnSpeed)
    } repel;
    SpriteRef mask;  // fades it, over the whole rectangle

    LightpointGridGraphic() { material = "ReZazerove/UI/LightpointGrid"; }

    void Regenerate();
    void RandomizeSeed();
    void RegenerateNoise();  // the same points in other places
    void SetNativeSizeFromMask();
    std::vector<glm::vec2> GetNormalizedPointPositions() const;  // their homes, 0 to 1

    struct Lightpoint {
        glm::vec2 basePos;
        float depth, size, phase;
        glm::vec2 repelOffset{0}, shownAt = basePos;
    };
    const std::vector<Lightpoint>& Lightpoints() const { return points; }

    DESCRIBE(LightpointGridGraphic, Graphic, point, drift, line, parallax, repel, mask, Regenerate, RandomizeSeed,
             RegenerateNoise, SetNativeSizeFromMask)

protected:
    void OnBuilt() override;
    void OnEnabled() override { Regenerate(); }
    void OnDisabled() override { parallaxSmooth = {0, 0}; }
    void OnUpdate() override;
    void Build(DrawMesh& mesh) override;

private:
    void Scatter(int count);
    void FollowTilt(float seconds);
    glm::vec2 Repulsion(glm::vec2 place, float size) const;

    std::vector<Lightpoint> points;
    std::vector<glm::vec2> touches;
    glm::vec2 parallaxSmooth{0};
};

}  // namespace MainGame
