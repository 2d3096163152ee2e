/*
 * Shows the lives as a row of hearts, adding nodes as needed, and animates the one that is lost.
 */
#include "MatchArrow/View/Hearts.h"

#include "ui/Motion.h"
#include "ui/widgets/Image.h"

namespace MatchArrow {

void Hearts::Show(int32_t life, int32_t most) {
    while (std::ssize(row.Children()) < most)
        row.AddChild("heart", Node::Shape::Rectangle).Add<Image>().node.SetLayout(row.Children()[0]->Layout());
    for (int index = 0; Node * heart : row.Children()) {
        // With sprites a spent heart stays and shows `lost`; without them it is hidden.
        heart->SetActive(index < (HasSprites() ? most : life));
        if (HasSprites()) heart->Get<Image>()->SetSprite(index < life ? full : lost);
        ++index;
    }
}

void Hearts::Lose(int32_t life) {
    // The lives left are also the index of the heart just lost: going from 3 to 2 animates child
    // 2, the third.
    Node& heart = *row.Children()[static_cast<size_t>(life)];
    PopAnewFrom(heart, 1.7f, 0.3f);
    if (HasSprites()) FadeFull(heart);
}

// Over the lost one, until the arrow has bumped.
void Hearts::FadeFull(Node& heart) const {
    Image& image = heart.AddChild("full", Node::Shape::Rectangle).Add<Image>();
    image.node.SetLayout({.anchorMin = glm::vec2(0), .anchorMax = glm::vec2(1), .size = glm::vec2(0)});
    image.SetSprite(full);
    FadeTo(image, 0, 0.13f).OnCompleted(&image, [&image] { Destroy(image.node); });
}

}  // namespace MatchArrow
