/*
 * Shows one card and moves it: turning, glimmering under the magnifier, shaking and vanishing. The
 * turn, the glimmer and the body's motion each have their own tween, so that one can be stopped
 * without the others. isFrontState says which side shows now and changes only through
 * SetFlipState; Settle stops what is running and puts the card back into a resting state.
 */
#include "MatchPairs/View/MatchCard.h"

#include <glm/gtc/quaternion.hpp>

#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MatchPairs {

void MatchCard::Set(const CardSkinInfo& face, int32_t dealtAs, const CardBackInfo& back) {
    cardID = face.id;
    index = dealtAs;
    sp_bg = back.background;
    sp_fg = back.foreground;
    img_cardItem->SetSprite(face.cardSprite);
    // Comes after the two sprites are stored, because it picks the back from them.
    SetFlipState(false);
}

void MatchCard::Reset() {
    cardID.clear();
    index = -1;
    // Has to be cleared before Settle, which would otherwise leave the card shrunk to nothing and
    // not selectable.
    isEliminated = false;
    Settle();
}

void MatchCard::Settle() {
    // The tweens are stopped first; one still running would overwrite the values set below.
    Tweens::Current().Kill(node);
    flipSequence.Kill();
    bodyMotion.Kill();
    StopShine();
    SetFlipState(false);
    SetSelectable(!isEliminated);
    node.SetScale(1);
    canvasGroup->SetAlpha(1);
    img_cardBg->node.SetAngle(0);
    body->SetScale(isEliminated ? 0.0f : 1.0f);
    body->SetAnchoredPosition({0, 0});
}

void MatchCard::OnClick() {
    StopShine();
    EventCenter::Trigger(MyEventType::SelectObject, Ref<MatchCard>(this));
}

void MatchCard::SetFlipState(bool isFront) {
    isFrontState = isFront;
    img_cardBg->SetSprite(isFront ? sp_fg : sp_bg);
    img_cardItem->node.SetActive(isFront);
}

Tween MatchCard::FlipCard(bool showFront) {
    // Compares with the side that shows now, not the one being turned to: a call for the back
    // during the first half of a turn to the front changes nothing, and that turn goes on.
    if (isFrontState == showFront) return {};
    flipSequence.Kill();
    const auto turnTo = [this](float degrees) {
        const glm::quat aboutItsHeight = glm::angleAxis(glm::radians(degrees), glm::vec3(0, 1, 0));
        return Tween::To(img_cardBg->node, std::mem_fn(&Node::Rotation), std::mem_fn(&Node::SetRotation),
                         aboutItsHeight, aniTime / 2);
    };
    const auto turnOver = [this, showFront] {
        // A glimmer left running would go on changing the tint and the alpha of the face that now
        // shows.
        StopShine();
        SetFlipState(showFront);
        if (showFront) EventCenter::Trigger(EventCardRevealed, Ref<MatchCard>(this));
    };
    // The sprites are swapped at 90 degrees, when the card is seen edge on. Turning back to 0
    // instead of on to 180 keeps the face from being mirrored.
    return flipSequence = Sequence()
                              .Append(turnTo(90).SetEase(Ease::OutQuad))
                              .Call(this, turnOver)
                              .Append(turnTo(0).SetEase(Ease::InQuad));
}

Tween MatchCard::FadeInWithScale(float duration) {
    body->SetScale(0.6f);
    canvasGroup->SetAlpha(0);
    return Sequence()
        .Append(ScaleTo(*body, 1, duration).SetEase(Ease::OutBack))
        .Join(FadeTo(*canvasGroup, 1, duration));
}

Tween MatchCard::Tremble(float strength, float duration, int swings, float randomness) {
    return bodyMotion = ShakePlace(*body, {strength, 0}, duration,
                                   {.swings = swings, .randomness = randomness, .harmonic = true});
}

Tween MatchCard::Vanish() {
    // Ends at scale 0, the same that Settle gives an eliminated card. It does not mark the card
    // itself, so without MarkEliminated a later Settle brings it back.
    return bodyMotion =
               Sequence().Append(ScaleTo(*body, 1.2f, 0.25f)).Append(ScaleTo(*body, 0, 0.25f).SetEase(Ease::InQuad));
}

// ---- Under the magnifier

namespace {
constexpr float GlimpseSeconds = 2, TintSeconds = 0.5f;
}

Tween MatchCard::ShineSequence(float duration) {
    if (isFrontState) return {};
    constexpr float ForEver = 24 * 3600;
    // Cut down to whole glimpses, so that the face ends invisible: 5 seconds give end = 4, and the
    // tint takes another 0.5 to fade.
    const float end = GlimpseSeconds * std::floor((duration < 0 ? ForEver : duration) / GlimpseSeconds);
    StopShine();
    // Must follow StopShine, which hides the face of a card that lies face down.
    img_cardItem->node.SetActive(true);
    const auto show = [end](MatchCard& card, float seconds) { card.ShowShine(seconds, end); };
    return shineSequence = Tween::FromTo(*this, show, 0.0f, end + TintSeconds, end + TintSeconds)
                               .SetEase(Ease::Linear)
                               .OnCompleted(this, &MatchCard::StopShine);
}

void MatchCard::ShowShine(float seconds, float end) {
    // Rises from 0 to 1 in the first half second and falls back in the half second after `end`.
    // With end = 4, second 4.25 gives 0.5, a grey of 0.75.
    const float tint = glm::clamp(std::min(seconds, end + TintSeconds - seconds) / TintSeconds, 0.0f, 1.0f);
    img_cardBg->SetColor(Color::From({glm::vec3(1 - tint / 2), 1}));
    // Runs from -1 to 1 in each glimpse, which makes the alpha a parabola: 0 at its start, 0.75
    // after half a second, 1 after one second. After `end` the alpha stays 0.
    const float fromPeak = seconds < end ? std::fmod(seconds, GlimpseSeconds) - 1 : 1;
    img_cardItem->SetAlpha(1 - fromPeak * fromPeak);
}

void MatchCard::StopShine() {
    shineSequence.Kill();
    for (Image* part : {img_cardBg.Get(), img_cardItem.Get()}) part->SetColor(Color::Hex(0xFFFFFF));
    img_cardItem->node.SetActive(isFrontState);
}

REGISTER(MatchCard)

}  // namespace MatchPairs
