#pragma once
#include <memory>
#include <string>

#include "MainGame/MainGame.h"
#include "ui/Element.h"
#include "ui/Theme.h"

namespace engine {
class Image;
class Material;
}  // namespace engine

namespace MainGame {

// Turns the image on its node into the trace of a heart monitor: written once from left to right, then swept by a gap
// for ever. The shader draws it, so the mesh never changes.
//
//     <Image color="persimmon" hit="false" width="600" height="160" with="ECGLineController"/>
class ECGLineController : public Element {
public:
    std::string ecgShader = "ReZazerove/UI/ECGLine";
    float lineWidthPixels = 4, edgeSoftnessPixels = 1.5f;
    Paint softEdgeColor{Color::Hex(0xFFFFFF, 89)};
    float amplitude = 0.3f;                         // share of the height
    float beatInterval = 1.1f, gapDuration = 0.2f;  // seconds
    float revealSpeed = 0.4f, scrollSpeed = 0.4f;   // widths a second
    bool startFromZero = true, playOnEnable = true;

    bool IsPlaying() const { return isPlaying; }
    void Play();
    void Pause() { isPlaying = false; }
    void ResetAnimation() { Rewind(playOnEnable); }
    void Rewind(bool shouldPlay);
    void StopAndReset() { Rewind(false); }

    DESCRIBE(ECGLineController, Element, ecgShader, lineWidthPixels, edgeSoftnessPixels, softEdgeColor, amplitude,
             beatInterval, revealSpeed, scrollSpeed, gapDuration, startFromZero, playOnEnable, Play, Pause,
             ResetAnimation, StopAndReset)

protected:
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;

private:
    bool EnsureMaterial();
    void ApplyBounds();
    void Advance(float seconds);
    void WriteProperties();

    Ref<Image> image;
    std::shared_ptr<Material> runtimeMaterial, originalMaterial;
    float writtenWidth = 0;  // at 1 the loop has begun
    float gapStart = 0, waveTime = 0;
    bool isPlaying = false;
};

}  // namespace MainGame
