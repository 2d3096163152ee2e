/*
 * Shrinks a node almost to nothing and springs it to full size, dropping any tween still running
 * on it first.
 */
#include "MainGame/Rewards/PopIn.h"

#include "core/Application.h"
#include "motion/NodeTweens.h"

namespace MainGame {

void PopIn(Node& node, const char* time, int place) {
    const Theme& theme = Application::Current().Service<Theme>();
    Tweens::Current().Kill(node);
    node.SetScale(0.01f);
    // Place 3 starts three stagger lengths late, place 0 at once.
    ScaleTo(node, 1, theme.Seconds(time))
        .SetEase(Ease::OutBack)
        .SetDelay(static_cast<float>(place) * theme.Seconds("stagger"));
}

}  // namespace MainGame
