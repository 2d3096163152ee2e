#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <optional>
#include <vector>

#include "ReZazerove/Engine.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"

namespace ReZazerove {

enum class EnterAnimationType : int32_t {
    None = 0,
    Scale = 2,
    SlideFromLeft,
    SlideFromRight,
    SlideFromTop,
    SlideFromBottom,
    Custom
};
DESCRIBE_ENUM(EnterAnimationType, None, Scale, SlideFromLeft, SlideFromRight, SlideFromTop, SlideFromBottom, Custom)
enum class ExitAnimationType : int32_t {
    None = 0,
    Shrink = 2,
    SlideToLeft,
    SlideToRight,
    SlideToTop,
    SlideToBottom,
    Custom
};
DESCRIBE_ENUM(ExitAnimationType, None, Shrink, SlideToLeft, SlideToRight, SlideToTop, SlideToBottom, Custom)

// How a panel comes and goes. By default it does not move.
struct PanelAnimationConfig {
    EnterAnimationType enter = EnterAnimationType::None;
    bool enterFade = false;
    ExitAnimationType exit = ExitAnimationType::None;
    bool exitFade = false;
    float duration = 0.5f;
    float stagger = 0.15f;  // between elements
    Ease enterEase = Ease::OutQuad, exitEase = Ease::InQuad;
    bool byElement = false;  // the direct children that have a canvas group, one after another

    bool HasEnter() const { return enter != EnterAnimationType::None || enterFade; }
    bool HasExit() const { return exit != ExitAnimationType::None || exitFade; }
    DESCRIBE(PanelAnimationConfig, Record, enter, enterFade, exit, exitFade, duration, stagger, enterEase, exitEase,
             byElement)
};

// What an animation moves, as it was before: put back when it ends or is cut short.
class PanelAnimationRecord {
public:
    struct Element {
        Ref<CanvasGroup> group;
        std::optional<glm::vec3> scale = {};  // none where the animation leaves it alone
        std::optional<glm::vec2> position = {};
    };
    Element& Add(CanvasGroup& group) { return elements.emplace_back(Element{&group}); }
    void Restore();

private:
    std::vector<Element> elements;
};

struct PanelAnimationPlayer {
    // None when there is nothing to play.
    static Tween PlayEnter(CanvasGroup& group, const PanelAnimationConfig& config, PanelAnimationRecord& record);
    static Tween PlayExit(CanvasGroup& group, const PanelAnimationConfig& config, PanelAnimationRecord& record);
};

}  // namespace ReZazerove
