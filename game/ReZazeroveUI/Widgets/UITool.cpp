/*
 * Ready-made motions for interface nodes, and points along a curve for things that fly. The fades
 * go through FadeAndScale or Faded, which cover both an Image and a CanvasGroup. Several motions
 * set their first state at once and put the last one in place with OnEnded. Breath_Tween and Shine
 * go on repeating, the first by endless loops, the second by calling itself each time it
 * completes.
 */
#include "ReZazeroveUI/Widgets/UITool.h"

#include <glm/gtc/quaternion.hpp>
#include <glm/trigonometric.hpp>

#include "ReZazerove/Tools/MyTool.h"
#include "core/maths/Maths.h"
#include "core/maths/Random.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace ReZazerove {

namespace {
constexpr Color White = Color::Hex(0xFFFFFF);

// Both kinds of target are an Element that fades.
template <class Target>
Sequence FadeAndScale(Target& target, bool shows, float size, float seconds) {
    const float to = shows ? 1.0f : 0.0f;
    target.SetAlpha(1 - to);
    target.node.SetScale(shows ? size : 1);
    Sequence both;
    both.Append(FadeTo(target, to, seconds).SetEase(Ease::OutQuad));
    both.Join(ScaleTo(target.node, shows ? 1 : size, seconds).SetEase(shows ? Ease::OutBack : Ease::InBack));
    both.OnEnded(&target, [&target, to] {
        // An image ends up white whatever its tint was. The alpha comes after the colour, which
        // may bring its own. `to` serves as the scale as well, so fading out ends at scale 0.
        if constexpr (std::is_same_v<Target, Image>) target.SetColor(White);
        target.SetAlpha(to);
        target.node.SetScale(to);
    });
    return both;
}

// What a node is faded by, and how opaque it is meant to be.
struct Faded {
    // A CanvasGroup comes first, and the image is looked up only without one, so at most one of
    // the two is set.
    explicit Faded(Node& node) : group(node.Get<CanvasGroup>()), image(group ? nullptr : node.Get<Image>()) {
        if (image) opaque = image->color.ToVector().a;
    }
    explicit operator bool() const { return group || image; }
    Element* Owner() const { return group ? static_cast<Element*>(group) : image; }
    // For an image the share is relative to the opacity it had when this was made: at 0.6, a share
    // of 0.5 sets 0.3. For a group the share is the alpha itself.
    void Set(float share) const { group ? group->SetAlpha(share) : image->SetAlpha(share * opaque); }
    Tween To(float share, float seconds) const {
        return group ? FadeTo(*group, share, seconds) : FadeTo(*image, share * opaque, seconds);
    }
    // Must stay declared before `image`, whose initializer reads it.
    CanvasGroup* group;
    Image* image;
    float opaque = 1;
};
}  // namespace

Sequence UITool::FadeInWithScale(Image& target, float startSize, float aniTime) {
    return FadeAndScale(target, true, startSize, aniTime);
}
Sequence UITool::FadeOutWithScale(Image& target, float endSize, float aniTime) {
    return FadeAndScale(target, false, endSize, aniTime);
}
Sequence UITool::FadeInWithScale(CanvasGroup& target, float startSize, float aniTime) {
    return FadeAndScale(target, true, startSize, aniTime);
}
Sequence UITool::FadeOutWithScale(CanvasGroup& target, float endSize, float aniTime) {
    return FadeAndScale(target, false, endSize, aniTime);
}

Tween UITool::FadeIn(Node& target, float aniTime) {
    target.SetActive(true);
    // Made before Set(0), because it records the image's opacity, which would be 0 afterwards. A
    // node without group or image has still been made active.
    const Faded faded(target);
    if (!faded) return {};
    faded.Set(0);
    return faded.To(1, aniTime).SetEase(Ease::OutQuart).OnEnded(faded.Owner(), [faded] { faded.Set(1); });
}

Tween UITool::FadeOut(Node& target, float aniTime) {
    const Faded faded(target);
    if (!faded) return {};
    // Completion switches the node off, and OnEnded brings its opacity back, so that it can be
    // seen when it is next made active.
    return faded.To(0, aniTime)
        .SetEase(Ease::InQuart)
        .OnCompleted(&target, [&target] { target.SetActive(false); })
        .OnEnded(faded.Owner(), [faded] { faded.Set(1); });
}

Tween UITool::ShowWithScale(Node& target, float aniTime) {
    // Taken as the scale to end at, so the node should have its intended scale when this is
    // called. A scale of 1.2 starts from 0.6.
    const glm::vec3 full(target.Scale().x, target.Scale().y, 1);
    target.SetScale({full.x / 2, full.y / 2, 1});
    return ScaleTo(target, full, aniTime).OnEnded(&target, [&target, full] { target.SetScale(full); });
}

Tween UITool::ShowWithRotate(Node& target, float aniTime) {
    // Counted in degrees: a whole turn has no shortest way.
    const glm::quat upright = target.Rotation();
    return Tween::FromTo(
               target,
               [upright](Node& it, float degrees) {
                   // Each step is worked out from the starting rotation rather than the last step,
                   // so no rounding adds up.
                   it.SetRotation(upright * glm::angleAxis(glm::radians(degrees), glm::vec3(0, 1, 0)));
               },
               0.0f, 360.0f, aniTime * 1.1f)
        .SetEase(Ease::InOutQuart)
        .OnEnded(&target, [&target, upright] { target.SetRotation(upright); });
}

Tween UITool::Scale(Node& target, float size, float aniTime, Ease ease) {
    return ScaleTo(target, size, aniTime).SetEase(ease);
}

// The items of a group start together, and each group starts `delta` after the one before: at 0,
// 0.1 and 0.2 seconds for a delta of 0.1. All are scaled to 0 at once, so later groups stay hidden
// until their turn. The pointers must not be null.
Sequence UITool::ShowPageEachScale(const std::vector<std::vector<Node*>>& items, float aniTime, float delta,
                                   Ease ease) {
    Sequence all;
    float start = 0;
    for (const auto& group : items) {
        for (Node* item : group) {
            item->SetScale(0);
            all.Insert(start, ScaleTo(*item, 1, aniTime).SetEase(ease));
        }
        start += delta;
    }
    return all;
}

void UITool::Breath_Tween(Node* target, float max, float min, float aniTime, Ease ease) {
    if (!target) return;
    // The loop has no end of its own, so without this a second call would leave two tweens working
    // on one scale.
    Tweens::Current().Kill(*target);
    // Swings up from `min` only if the node is there already; otherwise it is put at `max` and
    // swings down first.
    const bool small = Maths::Approximately(target->Scale().x, min);
    const float start = small ? min : max;
    target->SetScale({start, start, target->Scale().z});
    ScaleTo(*target, small ? max : min, aniTime).SetEase(ease).SetLoops(-1, Tween::Loop::BackAndForth).SetCalm();
}

void UITool::Shine(Node& target, float aniTime, Ease ease) {
    const Faded faded(target);
    if (!faded) return;
    // Each run goes one way, and the next reads the state it left to choose its direction.
    const bool full = faded.group ? faded.group->Alpha() >= 1 : faded.image->color.alpha > 0;
    // `ease` shapes only the fade of a group; an image changes its colour with eases of its own.
    Tween half = faded.group ? FadeTo(*faded.group, full ? 0 : 1, aniTime).SetEase(ease)
                             : ColorTo(*faded.image, full ? Color::Hex(0, 0) : White, aniTime)
                                   .SetEase(full ? Ease::InQuad : Ease::OutQuad);
    half.OnCompleted(&target, [&target, aniTime, ease] { Shine(target, aniTime, ease); });
}

// Points of a quadratic curve at even steps of t. The start is left out and the end is the last: 4
// points lie at t = 0.25, 0.5, 0.75 and 1. A count of 0 or less gives no points.
std::vector<glm::vec3> UITool::CreatBezier(glm::vec3 start, glm::vec3 middle, glm::vec3 end, int pointCount) {
    std::vector<glm::vec3> points;
    for (int point = 1; point <= pointCount; ++point) {
        const float t = static_cast<float>(point) / static_cast<float>(pointCount);
        points.push_back((1 - t) * (1 - t) * start + 2 * t * (1 - t) * middle + t * t * end);
    }
    return points;
}

glm::vec3 UITool::CreateBezierMiddlePoint(glm::vec3 start, glm::vec3 end, float lerp, float angle) {
    // Here -1 for `lerp` and 0 for `angle` ask for a random value.
    if (lerp == -1) lerp = Luck().Real(0.2f, 0.7f);
    if (angle == 0) angle = static_cast<float>(Luck().Range(-90, 90));
    const glm::vec3 way = (end - start) * glm::clamp(lerp, 0.0f, 1.0f);
    // The shortened way is turned around the start: from (0, 0) to (10, 0), a lerp of 0.5 and an
    // angle of 90 give (0, 5).
    return start + glm::angleAxis(glm::radians(angle), glm::vec3(0, 0, 1)) * way;
}

}  // namespace ReZazerove
