/*
 * Builds the tween sequences that bring a panel in and take it away, by fading, sliding or scaling
 * the whole group or its children one after another. Entering puts each element at its starting
 * look at once and tweens it to its rest; leaving changes nothing until the tweens run. Both write
 * the resting place or scale into the caller's record before they move anything, and Restore puts
 * it back from there. A record has to be restored before the next animation starts, or a halfway
 * place would be recorded as the resting one.
 */
#include "ReZazeroveUI/Panels/PanelAnimation.h"

#include <algorithm>

#include "core/Application.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"
#include "ui/Motion.h"

namespace ReZazerove {

namespace {

// Elements scale between 0.4 of their resting scale and the whole: one that rests at 1.5 enters
// from 0.6. The duration floor keeps a configured zero or negative duration from reaching the
// tweens.
constexpr float SmallScale = 0.4f, ShortestDuration = 0.01f;

// The result is never empty: without byElement, or when no direct child has a canvas group, the
// group itself is animated as one element. Deeper descendants are not looked for.
std::vector<CanvasGroup*> CollectElements(CanvasGroup& group, bool byElement) {
    std::vector<CanvasGroup*> elements;
    if (byElement)
        for (Node* child : group.node.Children())
            if (auto* own = child->Get<CanvasGroup>()) elements.push_back(own);
    if (elements.empty()) elements.push_back(&group);
    return elements;
}

// One own width or height towards a side.
glm::vec2 SlideOffset(int side, const Node& node) {
    // An axis without an extent of its own borrows that of the screen, so that the element still
    // travels. y points up: an element 300 high that comes from the top starts 300 above its rest.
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

// Both enumerations number the sides alike.
bool Slides(int motion) {
    // Left is 3 and bottom is 6 in both, which lets an exit type pass as an enter type in
    // SlideOffset.
    return motion >= static_cast<int>(EnterAnimationType::SlideFromLeft) &&
           motion <= static_cast<int>(EnterAnimationType::SlideFromBottom);
}

// The defaults of the config, OutQuad and InQuad, count as chosen; the usual ease takes over only
// where the config says Unset.
Ease Or(Ease chosen, Ease usual) {
    return chosen == Ease::Unset ? usual : chosen;
}

}  // namespace

void PanelAnimationRecord::Restore() {
    // The list is emptied before the loop, so a second Restore finds nothing to do.
    for (const Element& element : std::exchange(elements, {})) {
        if (!element.group) continue;
        Node& node = element.group->node;
        // Alpha goes to 1 whatever it was before, as the record keeps no alpha.
        element.group->SetAlpha(1);
        if (element.scale) node.SetScale(*element.scale);
        if (!element.position) continue;
        node.SetAnchoredPosition(*element.position);
        Application::Current().Service<Interface>().MarkLayout(node);  // its group may have moved on meanwhile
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
        // What Add returns lies in the record's vector and may move with the next Add, so `add`
        // must not keep the reference for later.
        add(sequence, record.Add(*element), start, duration);
        // With a stagger of 0.15 and a duration of 0.5, three elements start at 0, 0.15 and 0.3,
        // and the last ends at 0.8.
        start += config.stagger;
    }
    return sequence;
}

Tween PanelAnimationPlayer::PlayEnter(CanvasGroup& group, const PanelAnimationConfig& config,
                                      PanelAnimationRecord& record) {
    if (!config.HasEnter()) return {};
    const bool slides = Slides(static_cast<int>(config.enter));
    // A panel that is shown for the first time does not know yet where its elements rest.
    if (slides) Application::Current().Service<Interface>().LayoutNow(group.node);
    return Animate(group, config, record, [&](Sequence& sequence, auto& before, float start, float duration) {
        CanvasGroup& element = *before.group;
        Node& node = element.node;
        const Ease ease = Or(config.enterEase, Ease::OutQuad);
        if (config.enterFade) {
            // Set at once, since an element with a later start would otherwise be seen in full
            // until its turn.
            element.SetAlpha(0);
            sequence.Insert(start, FadeTo(element, 1, duration).SetEase(ease));
        }
        // A fade and a movement get the same start and so run together. Without a rect the slide
        // is left out and the fade remains.
        if (slides && node.HasRect()) {
            before.position = node.Layout().position;
            node.SetAnchoredPosition(*before.position + SlideOffset(static_cast<int>(config.enter), node));
            sequence.Insert(start, SlideTo(node, *before.position, duration).SetEase(ease));
        } else if (config.enter == EnterAnimationType::Scale) {
            before.scale = node.Scale();
            node.SetScale(*before.scale * SmallScale);
            sequence.Insert(start, ScaleTo(node, *before.scale, duration).SetEase(Or(config.enterEase, Ease::OutBack)));
        }
    });
}

Tween PanelAnimationPlayer::PlayExit(CanvasGroup& group, const PanelAnimationConfig& config,
                                     PanelAnimationRecord& record) {
    if (!config.HasExit()) return {};
    return Animate(group, config, record, [&](Sequence& sequence, auto& before, float start, float duration) {
        CanvasGroup& element = *before.group;
        Node& node = element.node;
        const Ease ease = Or(config.exitEase, Ease::InQuad);
        if (config.exitFade) sequence.Insert(start, FadeTo(element, 0, duration).SetEase(ease));
        if (Slides(static_cast<int>(config.exit)) && node.HasRect()) {
            before.position = node.Layout().position;
            const glm::vec2 away = *before.position + SlideOffset(static_cast<int>(config.exit), node);
            sequence.Insert(start, SlideTo(node, away, duration).SetEase(ease));
        } else if (config.exit == ExitAnimationType::Shrink) {
            before.scale = node.Scale();
            sequence.Insert(
                start, ScaleTo(node, *before.scale * SmallScale, duration).SetEase(Or(config.exitEase, Ease::InBack)));
        }
    });
}

}  // namespace ReZazerove
