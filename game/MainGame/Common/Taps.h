#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Node.h"
#include "core/reflection/Template.h"
#include "ui/Element.h"

namespace engine {
class Particles;
}

namespace MainGame {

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

// Answers every short tap, wherever it lands, with a few sparks, and a sound if its screen names one.
class ClickFeedbackController : public Component {
public:
    static constexpr bool HasRectangle = true;

    static void EnsureCreated();  // on the tip layer
    DESCRIBE(ClickFeedbackController, Component, clickSoundName, longPressThreshold, maxParticles, sparks)

protected:
    void OnUpdate() override;

private:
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
    };
    std::optional<Press> press;
    std::vector<Ref<Particles>> slots;  // the one that has played longest first
};

}  // namespace MainGame
