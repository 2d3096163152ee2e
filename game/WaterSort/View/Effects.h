#pragma once
#include "ui/Sprites.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Particles.h"

namespace WaterSort {
using namespace engine;

class BottoleView;

// The drink on its way: a ribbon from the lip of one bottle, through the mouth of another, down to its surface. Every
// bottle has one behind its front glass, for what is poured into it.
class WaterPourStreamView : public Graphic {
public:
    void Initialize(BottoleView& source, BottoleView& target, Color streamColor, float width);
    void BeginDryUpAndRelease();  // its tail falls after it, and it is gone
    void StopAndRelease() { node.SetActive(false); }
    float GrowDuration() const { return growDuration; }  // until it lands

    DESCRIBE(WaterPourStreamView, Graphic, segmentCount, sagPixels, pulseAmplitude, pulseSpeed, growDuration,
             dryUpDuration)

protected:
    void OnLateUpdate() override;
    void Build(DrawMesh& mesh) override;

private:
    enum class StreamPhase { Growing, Sustaining, DryingUp };
    struct Sample {
        glm::vec2 point, normal;
    };
    void Enter(StreamPhase next);
    glm::vec2 GetVisibleRange() const;
    Sample EvaluateStream(float t) const;

    int32_t segmentCount = 18;
    float sagPixels = 36, pulseAmplitude = 0.08f, pulseSpeed = 7, growDuration = 0.12f, dryUpDuration = 0.16f;

    Ref<BottoleView> sourceView, targetView;
    glm::vec2 start{0}, anchor{0}, end{0};
    float baseWidth = 18, pulseTime = 0, phaseElapsed = 0;
    StreamPhase phase = StreamPhase::Growing;
};

// Draws no colour, but keeps a SparkSpiral below it from showing through its shape.
class WaterBottleCompletionMask : public Image {
public:
    void Record(Painter& painter) override;
    void RecordAfter(Painter& painter) override;
    DESCRIBE(WaterBottleCompletionMask, Image)
};

// The near or the far half of two strings of sparks that wind up through its rectangle.
class SparkSpiral : public Graphic {
public:
    static constexpr float TailShare = 0.6f;  // of the rise: how long a spark lasts
    void ShowAt(float share);                 // of the rise; beyond 1 the last sparks fade
    void Record(Painter& painter) override;
    DESCRIBE(SparkSpiral, Graphic, sprite, isRear, turns, sparkSize)

protected:
    void Build(DrawMesh& mesh) override;

private:
    SpriteRef sprite;
    bool isRear = false;
    float turns = 1.5f, sparkSize = 68;
    float head = 0;
};

// A bottle is finished: sparks in its colour wind up around it, and burst where the cap lands.
class WaterBottleCompletionEffect : public Component {
public:
    static constexpr bool HasRectangle = true;
    void Play(Color liquidColor);
    void Stop() { node.SetActive(false); }
    float RiseDuration() const { return riseDuration; }
    float PresentationRemaining() const;  // seconds

    DESCRIBE(WaterBottleCompletionEffect, Component, frontParticles, rearParticles, rearMask, corkFirework,
             riseDuration, whiteHighlight)

protected:
    void OnUpdate() override;
    void OnDisabled() override;

private:
    Ref<SparkSpiral> frontParticles, rearParticles;
    Ref<Node> rearMask;
    Ref<Particles> corkFirework;
    float riseDuration = 0.6f, whiteHighlight = 0.2f;
    float elapsed = 0;
};

}  // namespace WaterSort
