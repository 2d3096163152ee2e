#pragma once
#include <optional>
#include <string>

#include "MainGame/Notices/WorldNoticeMarqueeConfigSO.h"
#include "core/Component.h"
#include "motion/Tween.h"

namespace engine {
class CanvasGroup;
class FigureView;
class Label;
}  // namespace engine

namespace MainGame {

// One banner of the marquee. It rises into place, shows its line, which scrolls when it is too long, and leaves
// upwards. Each of the three can be awaited, and stands still while the banner is paused.
//
//     root / AnimRoot (with a CanvasGroup) / ClipMask / the text, anchored in the middle
class MarqueeItemView : public Component {
public:
    static constexpr bool HasRectangle = true;

    // Out of sight until it enters.
    void Setup(const std::string& text, const WorldNoticeMarqueeConfigSO& config);
    // Hangs it from a point of its parent. Without a width it has its own.
    void ApplyFollow(glm::vec2 topEdge, float width);

    virtual Tween PlayEnter();
    Tween PlayScroll();
    Tween PlayExit();
    virtual void PauseContent() { motion.Pause(); }
    virtual void ResumeContent() { motion.Resume(); }
    void KillAll() { motion.Kill(); }

    DESCRIBE(MarqueeItemView, Component, animRoot, animGroup, clipMask, textContent)

protected:
    void OnBuilt() override;
    virtual float EnterDuration() const { return cfg.crossFadeSeconds; }

private:
    void ResetForEnter();
    float ViewWidth() const;
    bool Overflows() const { return ViewWidth() > 0 && textWidth > ViewWidth(); }
    void PlaceTextAtStart();
    Tween Track(Tween tween);
    Tween MoveAndFade(float y, Ease ease, float alpha, float seconds);

    Ref<Node> animRoot, clipMask;
    Ref<CanvasGroup> animGroup;
    Ref<Label> textContent;

    WorldNoticeMarqueeConfigSO cfg;
    Tween motion;
    float textWidth = 0;
    glm::vec2 designedSize{0};
};

// A banner with a figure, whose entrance sets the pace.
class MarqueeSkeletalItemView : public MarqueeItemView {
public:
    Tween PlayEnter() override;
    void PauseContent() override;
    void ResumeContent() override;

    DESCRIBE(MarqueeSkeletalItemView, MarqueeItemView, skeletonGraphic, enterAnimation, idleAnimation)

protected:
    void OnBuilt() override;
    float EnterDuration() const override;

private:
    float DurationOf(const std::string& animation) const;  // 0 for one that it has not

    Ref<FigureView> skeletonGraphic;
    std::string enterAnimation = "出场", idleAnimation = "待机";
    std::optional<float> resumeTimeScale;  // while it is frozen
};

// The marquee hangs from the lower edge of the active anchor with the highest priority, and is as wide as it.
class MarqueeAnchor : public Component {
public:
    static constexpr bool HasRectangle = true;
    int priority = 0;
    DESCRIBE(MarqueeAnchor, Component, priority)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
};

}  // namespace MainGame
