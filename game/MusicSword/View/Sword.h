#pragma once
#include "MusicSword/Rules/Geometry.h"
#include "MusicSword/Rules/Tuning.h"
#include "motion/Tween.h"
#include "ui/Graphic.h"

namespace MusicSword {

Corners WorldCorners(const Node& node);

// The sword's picture. Its rectangle is the blade, with the pivot at the hilt.
class SwordView : public Element {
public:
    // Mirrored for a block on the left (`directionSign` below 0). It takes the place of a flash that still shows.
    void ShowHitEffect(float duration, int directionSign);
    DESCRIBE(SwordView, Element, normalImage, attackEffectImage)

protected:
    void OnEnabled() override { ShowAttack(false); }

private:
    void ShowAttack(bool attacks);

    Ref<Node> normalImage, attackEffectImage;
    Tween flash;
};

// Turns a finger, or the arrow keys, into a place on the arc, and that into the sword's pose.
class SwordController {
public:
    void ConfigureTrajectory(const SwordArc& newArc, float sensitivity);
    void Initialize(const MusicSwordConfigSO& config, SwordView& view);
    // For a new round: upright above this point of the world, and no finger holds it.
    void Reset(glm::vec3 restPosition);
    void ReadInput();  // once in each frame of a round
    void OnHitFeedback(int directionSign);

    float CurrentX() const { return currentX; }                  // 0 the right end of the arc, 1 the left
    float InputSensitivity() const { return inputSensitivity; }  // arcs for a drag across the screen
    Node& Blade() const { return swordView->node; }
    Corners GetPoseCorners(float x) const;  // in the world

    struct Contact {
        float distance;  // that the block falls until then
        float targetX;
    };
    // How a block meets the sword when the tip stands straight below it, or as near as it can.
    std::optional<Contact> TryGetBeatContact(const Obb2D& blockAtTop) const;

private:
    void FollowFinger();
    void UpdateSwordTransform();
    float TipX(float x) const;  // in the world
    // Where this point of the blade would be, in the space of the sword's parent.
    glm::vec2 PlaceAt(float x, glm::vec2 onBlade) const;

    struct Drag {
        int finger;
        float pointerStartX, xAtPointerStart;
    };
    Ref<SwordView> swordView;
    SwordArc arc;
    float inputSensitivity = 1.5f, hitEffectDuration = 0.3f;
    glm::vec3 baseLocalPosition{0};
    float currentX = 0.5f;
    std::optional<Drag> drag;
};

}  // namespace MusicSword
