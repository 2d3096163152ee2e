/*
 * Moves one banner through its life: Setup, then PlayEnter, PlayScroll and PlayExit, with
 * ApplyFollow placing it under its anchor. Each motion goes into the single `motion` slot, so
 * starting one ends the last, and pausing acts on whichever runs. Setup has to come first, since
 * it copies the config and measures the text that the scroll depends on. The variant with a figure
 * takes its entrance time from the figure's animation, and anchors are registered with the service
 * while they are enabled.
 */
#include "MainGame/Notices/MarqueeViews.h"

#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Particles.h"

namespace MainGame {
namespace {

constexpr float ShortestScrollSeconds = 0.1f;

// Names win over the component type. With no window at all ViewWidth is 0, and no text counts as
// too long.
Node* FindWindow(Node& parent) {
    for (const char* name : {"ClipMask", "textRoot"})
        if (Node* named = parent.Find(name)) return named;
    auto* mask = parent.InSubtree<ClipMask>();
    return mask ? &mask->node : nullptr;
}

}  // namespace

void MarqueeItemView::OnBuilt() {
    // Only references left empty are looked up, so those set in the description are kept.
    if (!animRoot) animRoot = node.Find("AnimRoot");
    if (!animGroup && animRoot) animGroup = &animRoot->GetOrAdd<CanvasGroup>();
    if (!clipMask && animRoot) clipMask = FindWindow(*animRoot);
    if (!clipMask) clipMask = FindWindow(node);
    if (!textContent) textContent = node.InSubtree<Label>();
    if (textContent) {
        textContent->wrap = false;
        textContent->SetMarkup(false);  // players choose their names
    }
    if (animGroup) animGroup->takesHits = false;
    // Taken before ApplyFollow can stretch the banner; Setup and ApplyFollow both go back to it.
    designedSize = node.Size();
}

void MarqueeItemView::Setup(const std::string& text, const WorldNoticeMarqueeConfigSO& config) {
    cfg = config;
    node.SetLayout({.size = designedSize});
    if (textContent) {
        textContent->SetText(text);
        const glm::vec2 size = textContent->Measure();
        textWidth = size.x;
        textContent->node.SetLayout({.pivot = {1, 0.5f}, .size = size});
    }
    ResetForEnter();
}

void MarqueeItemView::ApplyFollow(glm::vec2 topEdge, float width) {
    // The middle goes half a height below the point, so that the banner's top touches it.
    const RectLayout place{.position = {topEdge.x, topEdge.y - designedSize.y / 2},
                           .size = {width > 0 ? width : designedSize.x, designedSize.y}};
    if (place != node.Layout()) node.SetLayout(place);
}

// ---- Motion

void MarqueeItemView::ResetForEnter() {
    KillAll();
    // Starting below its place makes the move to 0 a rise; PlayExit goes on to the same distance
    // above.
    if (animRoot) animRoot->SetAnchoredPosition({0, -cfg.enterOffsetPx});
    if (animGroup) animGroup->SetAlpha(0);
}

Tween MarqueeItemView::PlayEnter() {
    ResetForEnter();
    // Placed before the entrance, so that the text does not jump when the scroll begins.
    PlaceTextAtStart();
    PlayParticles(node);
    return MoveAndFade(0, Ease::OutCubic, 1, EnterDuration());
}

Tween MarqueeItemView::PlayScroll() {
    // Placed again because ApplyFollow may have changed the window's width since the entrance.
    PlaceTextAtStart();
    if (!Overflows()) return Track(Tween::Wait(node, cfg.shortDwellSeconds));
    // A text of 900 in a window of 600 has 300 to go, which takes 2.5 seconds at 120 a second.
    // Overflowing implies a measured text, so textContent is set here.
    const float pause = cfg.longTextDwellSeconds / 2, way = textWidth - ViewWidth();
    // The speed is held to at least 1 to avoid dividing by zero, and a tiny overflow still takes
    // 0.1 seconds.
    const float seconds = std::max(way / std::max(cfg.scrollSpeedPxPerSec, 1.f), ShortestScrollSeconds);
    const Tween scroll = SlideToX(textContent->node, ViewWidth() / 2, seconds).SetEase(Ease::Linear);
    return Track(Sequence().Interval(pause).Append(scroll).Interval(pause));
}

Tween MarqueeItemView::PlayExit() {
    return MoveAndFade(cfg.enterOffsetPx, Ease::InCubic, 0, cfg.crossFadeSeconds);
}

float MarqueeItemView::ViewWidth() const {
    return clipMask ? clipMask->Size().x : 0;
}

// The text is held by its right edge.
void MarqueeItemView::PlaceTextAtStart() {
    // With 900 in 600 the right edge starts at 600, which puts the left edge at -300, the window's
    // left. A short text of 200 gets 100 and is centred.
    if (textContent)
        textContent->node.SetAnchoredPosition({Overflows() ? textWidth - ViewWidth() / 2 : textWidth / 2, 0});
}

Tween MarqueeItemView::MoveAndFade(float y, Ease ease, float alpha, float seconds) {
    Sequence both;
    // The wait keeps the full duration even when there is neither a root to move nor a group to
    // fade.
    both.Append(Tween::Wait(node, seconds));
    if (animRoot) both.Join(SlideToY(*animRoot, y, seconds).SetEase(ease));
    if (animGroup) both.Join(FadeTo(*animGroup, alpha, seconds));
    return Track(both);
}

Tween MarqueeItemView::Track(Tween tween) {
    motion.Kill();
    return motion = tween.BindTo(node);
}

// ---- With a figure

void MarqueeSkeletalItemView::OnBuilt() {
    MarqueeItemView::OnBuilt();
    if (!skeletonGraphic) skeletonGraphic = node.InSubtree<FigureView>();
}

float MarqueeSkeletalItemView::DurationOf(const std::string& animation) const {
    const Figure* figure = skeletonGraphic ? skeletonGraphic->Player() : nullptr;
    const FigureAnimation* found = figure ? figure->Data().Find(animation) : nullptr;
    // 0 also stands for a missing figure, and callers take it as "cannot be played".
    return found ? std::max(found->seconds, 0.f) : 0;
}

float MarqueeSkeletalItemView::EnterDuration() const {
    const float own = DurationOf(enterAnimation);
    // An entrance of 1.2 seconds makes the rise and the fade last 1.2 seconds too.
    return own > 0 ? own : MarqueeItemView::EnterDuration();
}

Tween MarqueeSkeletalItemView::PlayEnter() {
    if (DurationOf(enterAnimation) > 0) {
        // A duration above 0 proves that both the view and its player exist.
        Figure& figure = *skeletonGraphic->Player();
        figure.Play(enterAnimation, {.blend = 0});
        if (DurationOf(idleAnimation) > 0) figure.Queue(idleAnimation, {.loops = true});
    }
    return MarqueeItemView::PlayEnter();
}

void MarqueeSkeletalItemView::PauseContent() {
    MarqueeItemView::PauseContent();
    // A second pause must not store the frozen speed of 0, or resuming would leave the figure
    // still.
    if (!skeletonGraphic || resumeTimeScale) return;
    resumeTimeScale = skeletonGraphic->speed;
    skeletonGraphic->SetSpeed(0);
}

void MarqueeSkeletalItemView::ResumeContent() {
    MarqueeItemView::ResumeContent();
    if (skeletonGraphic && resumeTimeScale) skeletonGraphic->SetSpeed(*resumeTimeScale);
    // Cleared so that the next pause stores the speed afresh, and a resume without a pause changes
    // no speed.
    resumeTimeScale.reset();
}

// ---- Anchors

void MarqueeAnchor::OnEnabled() {
    WorldNoticeMarqueeService::Current().RegisterAnchor(*this);
}

void MarqueeAnchor::OnDisabled() {
    WorldNoticeMarqueeService::Current().UnregisterAnchor(*this);
}

REGISTER(MarqueeItemView, MarqueeSkeletalItemView, MarqueeAnchor)

}  // namespace MainGame
