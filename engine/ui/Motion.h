/*
 * Builds tweens for interface elements by handing Tween::To a getter, a setter, a target and a
 * duration; values are written through the elements' own setters, not into their fields.
 */
#pragma once
#include "motion/NodeTweens.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/Graphic.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/ScrollView.h"

// The usual movements of interface elements, beside those of nodes in motion/NodeTweens.h.
namespace engine {

// Springs from this scale to its own size, in place of whatever the node was doing.
inline Tween PopFrom(Node& node, float scale, float seconds) {
    // Tweens already running on the node would go on writing to it, so they end before the
    // starting scale is set. The target is 1, whatever scale the node had before, and OutBack
    // overshoots it a little before settling.
    Tweens::Current().Kill(node);
    node.SetScale(scale);
    return ScaleTo(node, 1, seconds).SetEase(Ease::OutBack);
}

inline Tween FadeTo(CanvasGroup& group, float alpha, float seconds) {
    return Tween::To(
        group, [](CanvasGroup& it) { return it.Alpha(); }, [](CanvasGroup& it, float value) { it.SetAlpha(value); },
        alpha, seconds);
}
// The colour keeps alpha as 0 to 255 while the tween runs from 0 to 1, so a stored 51 is read as
// 0.2.
inline Tween FadeTo(Graphic& graphic, float alpha, float seconds) {
    return Tween::To(
        graphic, [](Graphic& it) { return static_cast<float>(it.color.alpha) / 255; },
        [](Graphic& it, float value) { it.SetAlpha(value); }, alpha, seconds);
}
inline Tween ColorTo(Graphic& graphic, Color color, float seconds) {
    return Tween::To(
        graphic, [](Graphic& it) { return it.color.ToVector(); },
        [](Graphic& it, glm::vec4 value) { it.SetColor(Color::From(value)); }, color.ToVector(), seconds);
}
inline Tween FillTo(Image& image, float amount, float seconds) {
    return Tween::To(
        image, [](Image& it) { return it.fill; }, [](Image& it, float value) { it.SetFill(value); }, amount, seconds);
}
inline Tween ScrollTo(ScrollView& view, glm::vec2 position, float seconds) {
    return Tween::To(
        view, [](ScrollView& it) { return it.Position(); },
        [](ScrollView& it, glm::vec2 value) { it.SetPosition(value); }, position, seconds);
}

}  // namespace engine
