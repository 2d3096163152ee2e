#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "core/Node.h"

namespace engine {
class CanvasGroup;
class Label;
}  // namespace engine

namespace MainGame {

// The line near the bottom of a comic that says how to go on: the authored tip, in a dark bar.
class MangaPageHint {
public:
    // The bar takes the tip's place. Without a sprite it is a plain rectangle.
    void Build(Node& closeTip, const std::string& barSprite);
    bool Exists() const { return bar && tip; }
    Task FadeIn(std::string text, float seconds);
    void Hide();

private:
    Ref<Node> tip, bar;
    Ref<Label> hintText;
    Ref<CanvasGroup> hintFadeGroup;
};

// From one alpha to another, slow at both ends, in unscaled time.
Task FadeSmoothly(Ref<CanvasGroup> group, float from, float to, float seconds);

}  // namespace MainGame
