#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "ReZazerove/Engine.h"
#include "motion/Tween.h"

namespace engine {
class CanvasGroup;
class Image;
class Node;
}  // namespace engine

namespace ReZazerove {

// Ready-made ways for things to appear, leave and draw attention. Each leaves its target in its final state, also when
// it is killed; it needs the tween's own callbacks for that, so wait for its end with co_await.
struct UITool {
    // Fade and grow, or shrink away, together.
    static Sequence FadeInWithScale(Image& target, float startSize, float aniTime);
    static Sequence FadeOutWithScale(Image& target, float endSize, float aniTime);
    static Sequence FadeInWithScale(CanvasGroup& target, float startSize, float aniTime);
    static Sequence FadeOutWithScale(CanvasGroup& target, float endSize, float aniTime);

    // By the node's canvas group, else by its image; none without either. A node that has faded out is inactive and
    // ready to be shown again.
    static Tween FadeIn(Node& target, float aniTime);
    static Tween FadeOut(Node& target, float aniTime);

    static Tween ShowWithScale(Node& target, float aniTime);   // from half its size
    static Tween ShowWithRotate(Node& target, float aniTime);  // once about its upright axis
    static Tween Scale(Node& target, float size, float aniTime, Ease ease = Ease::Unset);
    // Group after group, `delta` seconds apart.
    static Sequence ShowPageEachScale(const std::vector<std::vector<Node*>>& items, float aniTime, float delta,
                                      Ease ease = Ease::Unset);

    // Until the target's tweens are killed.
    static void Breath_Tween(Node* target, float max, float min, float aniTime, Ease ease = Ease::Unset);
    static void Shine(Node& target, float aniTime, Ease ease = Ease::Unset);

    // Points on a curve from `start`, which is left out, to `end`, drawn towards `middle`.
    static std::vector<glm::vec3> CreatBezier(glm::vec3 start, glm::vec3 middle, glm::vec3 end, int pointCount);
    // A point that bends the way from `start` to `end`: so far along it, then turned about `start` by `angle` degrees.
    // Chance decides for a `lerp` of -1 and an `angle` of 0.
    static glm::vec3 CreateBezierMiddlePoint(glm::vec3 start, glm::vec3 end, float lerp = -1, float angle = 0);
};

}  // namespace ReZazerove
