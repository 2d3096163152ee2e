/*
 * Moves a node between the place where it was built and that place plus `way`. The position is
 * worked out afresh from the time within one round, so errors do not add up.
 */
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "MainGame/MainGame.h"
#include "ui/Element.h"

namespace MainGame {

// Walks to and fro, with a hop at each step and a rest at each end.
class Stroller : public Element {
public:
    DESCRIBE(Stroller, Element, way, speed)

protected:
    void OnBuilt() override { home = node.Layout().position; }
    void OnEnabled() override {
        calm = true;
        Animate();
    }
    bool OnAnimate(float seconds) override {
        constexpr float Rest = 1.6f, Step = 0.34f, Hop = 7;
        const float walk = glm::length(way) / speed;
        // A round is walk, rest, walk back, rest. By default a walk takes 200 / 46 = 4.35 s, a
        // round 11.9 s.
        time = std::fmod(time + seconds, 2 * (walk + Rest));
        const bool returns = time >= walk + Rest;
        const float walked = std::min(returns ? time - walk - Rest : time, walk);
        const float step = walked < walk ? std::fmod(walked, Step) / Step : 0;
        // The hop is a parabola: 0 at either end of a step, 7 at its middle.
        node.SetAnchoredPosition(home + way * (returns ? 1 - walked / walk : walked / walk) +
                                 glm::vec2(0, 4 * Hop * step * (1 - step)));
        node.SetScale({returns == (way.x < 0) ? 1 : -1, 1, 1});
        return true;
    }

private:
    glm::vec2 way{200, 0}, home{0};
    float speed = 46, time = 0;
};

REGISTER(Stroller)

}  // namespace MainGame
