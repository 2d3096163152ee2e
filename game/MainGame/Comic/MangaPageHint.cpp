/*
 * Builds a dark bar near the bottom of a comic, moves the authored tip into it, and fades both in
 * with a given text. Build comes first; until then FadeIn and Hide do nothing. FadeSmoothly is
 * shared with the comic's closing and runs on unscaled time, so a changed game speed does not
 * affect it.
 */
#include "MainGame/Comic/MangaPageHint.h"

#include "MainGame/Comic/MangaPages.h"
#include "ReZazeroveUI/Localization/LocalizedText.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace MainGame {
namespace {

constexpr float WidestBar = 760, BarHeight = 112, AboveSafeArea = 84;

RectLayout BarLayout(const Node& parent) {
    const glm::vec2 given = parent.HasRect() ? parent.Size() : glm::vec2(0);
    // A parent with no rectangle, or with no size yet, counts as 1080 by 1920.
    const glm::vec2 room(given.x > 1 ? given.x : 1080, given.y > 1 ? given.y : 1920);
    const Interface& ui = Application::Current().Service<Interface>();
    // Converts the covered part from screen units to the parent's: 100 of a 2400 high screen is 80
    // of 1920, which puts the bar at 80 + 84 = 164.
    const float covered = room.y * ui.Covered().bottom / std::max(ui.Screen().y, 1.0f);
    return {.anchorMin = {0.5f, 0},
            .anchorMax = {0.5f, 0},
            .position = {0, covered + AboveSafeArea},
            .size = {std::min(room.x * 0.88f, WidestBar), BarHeight}};
}

void FitIntoBar(Label& label) {
    // Without a size of its own the label takes that of its theme style. An authored 50 becomes
    // 30.
    const float authored =
        label.size > 0 ? label.size.value : Application::Current().Service<Theme>().Text(label.textStyle).size;
    label.size = {0.6f * authored};
    label.shrink = 0.75f;
    label.align = AlignX::Center;
    label.alignY = AlignY::Middle;
    label.hit = false;
    label.StyleChanged();
}

}  // namespace

Task FadeSmoothly(Ref<CanvasGroup> group, float from, float to, float seconds) {
    const Clocks& clocks = Application::Current().clocks;
    // The group may be destroyed between frames, so it is tested again each time. With 0 seconds
    // the loop is skipped and the final alpha set at once.
    for (float elapsed = 0; group && elapsed < seconds; elapsed += static_cast<float>(clocks.Delta(Clock::Unscaled))) {
        group->SetAlpha(glm::mix(from, to, glm::smoothstep(0.0f, seconds, elapsed)));
        co_await NextFrame();
    }
    if (group) group->SetAlpha(to);
}

void MangaPageHint::Build(Node& closeTip, const std::string& barSprite) {
    tip = &closeTip;
    Node& parent = *closeTip.Parent();
    bar = &StretchFrame("MangaHint", parent);
    // Must be read before the tip moves into the bar, which changes its place.
    bar->SetPlace(closeTip.Place());
    bar->SetLayout(BarLayout(parent));
    hintFadeGroup = &bar->Add<CanvasGroup>();
    hintFadeGroup->takesHits = false;
    hintFadeGroup->SetInteractable(false);

    auto& background = StretchFrame("Background", *bar).Add<Image>();
    background.SetSprite(barSprite);
    background.SetColor(Color::From({0.02f, 0.03f, 0.06f, 0.58f}));
    background.hit = false;

    closeTip.SetParent(*bar);
    if (closeTip.HasRect()) closeTip.Stretch(16, 8, 16, 8);
    hintText = closeTip.InSubtree<Label>();
    if (hintText) FitIntoBar(*hintText);
    // The wording now comes from FadeIn, and the localizer must not write over it.
    if (auto* hintLocalization = closeTip.InSubtree<LocalizedText>()) hintLocalization->SetEnabled(false);
    Hide();
}

Task MangaPageHint::FadeIn(std::string text, float seconds) {
    if (!Exists()) co_return;
    if (hintText) hintText->SetText(text);
    bar->SetActive(true);
    tip->SetActive(true);
    co_await FadeSmoothly(hintFadeGroup, 0, 1, seconds);
}

// Does not stop a FadeIn that is running; the caller has to end that first, or it raises the alpha
// again.
void MangaPageHint::Hide() {
    if (!Exists()) return;
    hintFadeGroup->SetAlpha(0);
    tip->SetActive(false);
    bar->SetActive(false);
}

}  // namespace MainGame
