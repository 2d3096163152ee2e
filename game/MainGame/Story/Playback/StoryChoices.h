#pragma once
#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "core/Component.h"
#include "core/reflection/Template.h"

namespace MainGame {

// The answers that a story offers; it lies on the canvas group that holds them. They rise, and take no tap until no
// finger has been down for a moment: one that hurries through the lines decides nothing.
class StoryChoices : public Component {
public:
    static constexpr double CalmSeconds = 0.35;

    TaskHandle Show(const std::vector<StoryChoice>& choices);  // ends when they can be taken
    void Hide() { node.SetActive(false); }
    Event<size_t /* place */> chosen;

    DESCRIBE(StoryChoices, Component, choiceContainer, choiceButtonPrefab)

private:
    Task Rise();

    Ref<Node> choiceContainer;
    TemplateRef choiceButtonPrefab;
};

}  // namespace MainGame
