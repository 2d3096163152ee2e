/*
 * Offers a story's answers as buttons that rise one after another, and reports the place of the
 * tapped one. Show fills the buttons, fades the group in and lets taps through at the end; a tap
 * hides them all, then fires chosen.
 */
#include "MainGame/Story/Playback/StoryChoices.h"

#include "MainGame/Story/Playback/StorySpeaker.h"
#include "ui/Motion.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Label.h"

namespace MainGame {

static constexpr float RiseSeconds = 0.3f;

// Buttons are kept for the next choices.
Task StoryChoices::Show(std::vector<StoryChoice> choices) {
    constexpr float Stagger = 0.05f, FirstScale = 0.85f;
    const auto buttons = choiceContainer->Children();
    // Starts at the count already there, so a kept button gets no second handler and its captured
    // place stays its position.
    for (size_t place = buttons.size(); place < choices.size(); ++place) {
        Button& button = *choiceButtonPrefab->Instantiate(*choiceContainer).Get<Button>();
        button.clicked.Add({this, [this, place] { Hide(), chosen(place); }});
    }
    for (size_t place = 0; Node * button : choiceContainer->Children()) {
        // place stands still once the choices run out, which switches off the surplus buttons.
        button->SetActive(place < choices.size());
        if (!button->Active()) continue;
        button->InSubtree<Label>()->SetText(ResolveStoryText(choices[place].Text));
        PopFrom(*button, FirstScale, RiseSeconds).SetDelay(Stagger * static_cast<float>(place++));
    }
    node.SetActive(true);
    auto& group = *node.Get<CanvasGroup>();
    group.takesHits = false;
    group.SetAlpha(0);
    co_await FadeTo(group, 1, RiseSeconds);
    group.takesHits = true;
}

REGISTER(StoryChoices)

}  // namespace MainGame
