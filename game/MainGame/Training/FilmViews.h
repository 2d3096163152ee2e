#pragma once
#include "MainGame/Training/FilmPlayback.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "device/Device.h"
#include "ui/Element.h"

namespace engine {
class Button;
class Label;
class RawImage;
class Slider;
}  // namespace engine

namespace MainGame {

// Shows the nearest FilmPlayback above it. A screen names the parts that it has; several views may show one film.
class FilmView : public Component {
public:
    static constexpr bool HasRectangle = true;
    DESCRIBE(FilmView, Component, picture, waiting, progressText, pauseButton, volumeSlider, debugButton)

protected:
    void OnCreated() override;
    void OnEnabled() override { ShowState(); }
    void OnLateUpdate() override;

private:
    void ShowState();

    Ref<RawImage> picture;
    Ref<Node> waiting;
    Ref<Label> progressText;
    Ref<Button> pauseButton;
    Ref<Slider> volumeSlider;
    Ref<Button> debugButton;

    Ref<FilmPlayback> playback;
    int lastProgressSecond = -1;
};

// The film on the whole screen. The phone lies on its side for exactly as long as this node is active.
class FullscreenFilm : public Element {
public:
    // The largest picture that, with its frame and a margin around that, fits into `area`; 0 when there is no room.
    static glm::vec2 PictureSize(float aspect, glm::vec2 area, glm::vec2 border, float screenMarginRatio);
    DESCRIBE(FullscreenFilm, Element, area, frame, mask, border, screenMarginRatio)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;
    void OnResized() override { ApplyFullscreenFit(); }

private:
    void ShowState();
    void ApplyFullscreenFit();

    Ref<Node> area, frame, mask;
    glm::vec2 border{39, 42};
    float screenMarginRatio = 0.0446f;  // of the shorter side

    Ref<FilmPlayback> playback;
    ScreenOrientation originalOrientation = ScreenOrientation::Portrait;
    Attention::Turn turn;  // until the last picture
};

}  // namespace MainGame
