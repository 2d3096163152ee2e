#pragma once
#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "core/Component.h"
#include "core/reflection/Template.h"

namespace MainGame {

// The answers that a story offers; it lies on the canvas group that holds them. They take no tap while they rise: the
// second of a double tap on the line before decides nothing.
class StoryChoices : public Component {
public:
    Task Show(std::vector<StoryChoice> choices);  // ends when they can be taken
    void Hide() { node.SetActive(false); }
    Event<size_t /* place */> chosen;

    DESCRIBE(StoryChoices, Component, choiceContainer, choiceButtonPrefab)

private:
    Ref<Node> choiceContainer;
    TemplateRef choiceButtonPrefab;
};

}  // namespace MainGame
