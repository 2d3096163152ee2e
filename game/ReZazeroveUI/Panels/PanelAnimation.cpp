#include "ReZazeroveUI/Panels/PanelAnimation.h"

#include <algorithm>

#include "core/Application.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"

namespace ReZazerove {

namespace {

constexpr float SmallScale = 0.4f, ShortestDuration = 0.01f;

std::vector<CanvasGroup*> CollectElements(CanvasGroup& group, bool byElement) {
    std::vector<CanvasGroup*> elements;
    if (byElement)
        for (Node* child : group.node.Children())
            if (auto* own = child->Get<CanvasGroup>()) elements.push_back(own);
    if (elements.empty()) elements.push_back(&group);
    return elements;
}

// One own width or height towards a side; both enumerations number the sides alike.
glm::vec2 SlideOffset(int side, const Node& node) {
    const glm::vec2 screen = Application::Current().Service<Interface>().Screen();
    glm::vec2 size = node.Size();
    for (int axis = 0; axis < 2; ++axis)
        if (size[axis] <= 0) size[axis] = screen[axis];
    switch (static_cast<EnterAnimationType>(side)) {
        case EnterAnimationType::SlideFromLeft:
            return {-size.x, 0};
        case EnterAnimationType::SlideFromRight:
            return {size.x, 0};
        case EnterAnimationType::SlideFromTop:
            return {0, size.y};
        case EnterAnimationType::SlideFromBottom:
            return {0, -size.y};
        default:
            return glm::vec2(0);
    }
}

Ease Or(Ease chosen, Ease usual) {
    return chosen == Ease::Unset ? usual : chosen;
}
float AlphaOf(CanvasGroup& group) {
    return group.Alpha();
}
void SetAlphaOf(CanvasGroup& group, float alpha) {
    group.SetAlpha(alpha);
}

}  // namespace

void PanelAnimationRecord::Add(CanvasGroup& element) {
    elements.push_back(
        {&element, element.node.Scale(), element.node.HasRect() ? element.node.Layout().position : glm::vec2(0)});
}

void PanelAnimationRecord::Restore() {
    for (const Element& element : std::exchange(elements, {})) {
        if (!element.group) continue;
        element.group->SetAlpha(1);
        element.group->node.SetScale(element.scale);
        if (element.group->node.HasRect()) element.group->node.SetAnchoredPosition(element.position);
    }
}

// One after another: `add` puts the tweens of an element into the sequence, from `start` on.
template <class Add>
static Tween Animate(CanvasGroup& group, const PanelAnimationConfig& config, PanelAnimationRecord& record,
                     const Add& add) {
    Sequence sequence;
    float start = 0;
    const float duration = std::max(config.duration, ShortestDuration);
    for (CanvasGroup* element : CollectElements(group, config.byElement)) {
        record.Add(*element);
        add(sequence, *element, start, duration);
        start += config.stagger;
    }
    return sequence;
}

Tween PanelAnimationPlayer::PlayEnter(CanvasGroup& group, const PanelAnimationConfig& config,
                                      PanelAnimationRecord& record) {
    if (!config.HasEnter()) return {};
    return Animate(group, config, record, [&](Sequence& sequence, CanvasGroup& element, float start, float duration) {
        Node& node = element.node;
        if (config.enterFade) {
            element.SetAlpha(0);
            sequence.Insert(
                start,
                Tween::To(element, AlphaOf, SetAlphaOf, 1.0f, duration).SetEase(Or(config.enterEase, Ease::OutQuad)));
        }
        if (config.enter >= EnterAnimationType::SlideFromLeft && config.enter <= EnterAnimationType::SlideFromBottom &&
            node.HasRect()) {
            const glm::vec2 place = node.Layout().position;
            node.SetAnchoredPosition(place + SlideOffset(static_cast<int>(config.enter), node));
            sequence.Insert(start, SlideTo(node, place, duration).SetEase(Or(config.enterEase, Ease::OutQuad)));
        } else if (config.enter == EnterAnimationType::Scale) {
            const glm::vec3 scale = node.Scale();
            node.SetScale(scale * SmallScale);
            sequence.Insert(start, ScaleTo(node, scale, duration).SetEase(Or(config.enterEase, Ease::OutBack)));
        }
    });
}

Tween PanelAnimationPlayer::PlayExit(CanvasGroup& group, const PanelAnimationConfig& config,
                                     PanelAnimationRecord& record) {
    if (!config.HasExit()) return {};
    return Animate(group, config, record, [&](Sequence& sequence, CanvasGroup& element, float start, float duration) {
        Node& node = element.node;
        if (config.exitFade)
            sequence.Insert(
                start,
                Tween::To(element, AlphaOf, SetAlphaOf, 0.0f, duration).SetEase(Or(config.exitEase, Ease::InQuad)));
        if (config.exit >= ExitAnimationType::SlideToLeft && config.exit <= ExitAnimationType::SlideToBottom &&
            node.HasRect())
            sequence.Insert(
                start,
                SlideTo(node, node.Layout().position + SlideOffset(static_cast<int>(config.exit), node), duration)
                    .SetEase(Or(config.exitEase, Ease::InQuad)));
        else if (config.exit == ExitAnimationType::Shrink)
            sequence.Insert(
                start, ScaleTo(node, node.Scale() * SmallScale, duration).SetEase(Or(config.exitEase, Ease::InBack)));
    });
}

}  // namespace ReZazerove
