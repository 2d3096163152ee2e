#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Children.h"
#include "core/Node.h"
#include "core/reflection/Template.h"
#include "motion/Tween.h"
#include "ui/Element.h"

namespace engine {
class Particles;
}

namespace MainGame {

// Parts of a screen that has no field for them, such as the rows of a list: FindComponent<Label>(row, "name").
// A path is tried first, then the first node of that name, `root` included; inactive ones count.
inline namespace TransformExtensions {
Node* FindGameObject(Node& root, std::string_view path);
template <class T>
T* FindComponent(Node& root, std::string_view path) {
    Node* found = FindGameObject(root, path);
    return found ? found->Get<T>() : nullptr;
}
}  // namespace TransformExtensions

// What a node covers: in pixels of the screen, and in the own space of another, whatever canvases the two are on.
Box ScreenBox(const Node& node);
Box BoxIn(const Node& space, const Node& node);

// Takes the taps on its rectangle, and on what lies below its node without a use for them. Nothing shows a press.
class TapArea : public Element {
public:
    Call click;
    Event<> clicked;

    uint8_t Handles() const override { return Click; }
    bool Touched(glm::vec2 point) const override { return node.Area().Contains(point); }
    void OnClick(PointerEvent&) override;

    DESCRIBE(TapArea, Element, click)
};

// Answers every short tap, wherever it lands, with a few sparks; and with a click, unless a control makes its own.
class ClickFeedbackController : public Component {
public:
    static constexpr bool HasRectangle = true;

    static void EnsureCreated();  // on the tip layer
    DESCRIBE(ClickFeedbackController, Component, clickSoundName, longPressThreshold, maxParticles, sparks)

protected:
    void OnCreated() override;
    void OnUpdate() override;

private:
    void OnControlUsed(Node&);
    void PlayAt(glm::vec2 screenPoint);
    Particles& TakeSlot();

    std::string clickSoundName = "clickUI";
    float longPressThreshold = 0.35f;  // seconds
    int maxParticles = 5;
    TemplateRef sparks;

    struct Press {
        int pointer;
        double since;
        glm::vec2 position;
        bool usedControl = false;
    };
    std::optional<Press> press;
    std::vector<Ref<Particles>> slots;  // the one that has played longest first
};

// Rocks its node from side to side, as a speech bubble that wants to be noticed.
class WaveBubble : public Component {
public:
    void Play();
    void Stop();  // and stands as it did

    DESCRIBE(WaveBubble, Component, waveAngle, waveDuration, waveEase, waveLoops, playOnEnable, Play, Stop)

protected:
    void OnBuilt() override { baseRotation = node.Rotation(); }
    void OnEnabled() override;
    void OnDisabled() override { Stop(); }

private:
    float waveAngle = 12, waveDuration = 0.5f;  // degrees to each side, seconds for one way
    Ease waveEase = Ease::InOutSine;
    int waveLoops = -1;  // for ever
    bool playOnEnable = true;

    glm::quat baseRotation{1, 0, 0, 0};
    Tween waveTween;
};

}  // namespace MainGame
