#pragma once
#include <string_view>

#include "MainGame/MainGame.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "core/Component.h"
#include "motion/Tween.h"

namespace engine {
class Label;
}

namespace MainGame {

using namespace engine;

// Whoever shows the player how much he has. What has been given to him flies there.
class IPurse {
public:
    virtual ~IPurse() = default;
    virtual const Label* SumOf(std::string_view itemCode) const = 0;  // where it says how much; none for the rest
};

// A handful of coins, its children, that scatter, hang for a moment, fly to the purse and shrink away.
class FlyingCoinItem : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;

    float spreadRadius = 50, lingerDuration = 0.3f, flyDuration = 0.5f, shrinkDuration = 0.15f;
    float stagger = 0;  // seconds between one coin and the next

    Tween Play(glm::vec3 from, glm::vec3 to);
    void Reset() override;

    Attention::Turn turn;  // of a reward, which has the player's attention until it has arrived

    DESCRIBE(FlyingCoinItem, Component, spreadRadius, lingerDuration, flyDuration, shrinkDuration, stagger)

private:
    Tween currentTween;
};

// What the player has been given goes where he will find it: from `reward` to the purse on the page below, which gives
// a jump. Only coins and wealth have a purse; where none is in sight, nothing flies.
void FlyToPurse(const Node& reward, std::string_view itemCode);

}  // namespace MainGame
