#pragma once
#include "MatchPairs/Rules/Deck.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"

namespace MatchPairs {

// What a card was at one moment; the card itself goes back to its pool. Nothing in the game uses it.
struct MatchCardInfo {
    std::string cardID;
    int32_t index = -1;
    std::string ToString() const { return fmt::format("MatchCardInfo[ID={}, Index={}]", cardID, index); }
};

// One card. It reports a tap as "SelectObject" and the moment that its face shows as "CardRevealed", both with a
// Ref<MatchCard>. Its node keeps its place, its body jumps and shakes, and the part in that turns.
class MatchCard : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;
    static constexpr const char* EventCardRevealed = "CardRevealed";

    std::string cardID;
    int32_t index = -1;    // as it was dealt
    float aniTime = 0.5f;  // of a whole turn; set by the manager

    void Set(const CardSkinInfo& face, int32_t dealtAs, const CardBackInfo& back);  // face down
    void Reset() override;
    // Whatever it was doing, it lies face down and can be chosen; or is gone, once its pair has been found.
    void Settle();

    bool Selectable() const { return canvasGroup->takesHits; }
    void SetSelectable(bool value) { canvasGroup->takesHits = value; }
    bool IsFrontVisible() const { return isFrontState && !isEliminated; }
    bool IsEliminated() const { return isEliminated; }
    void MarkEliminated() { isEliminated = true; }

    void SetFlipState(bool isFront);
    Tween FlipCard(bool showFront);  // none when that side shows
    Tween FadeInWithScale(float duration);
    Tween ShineSequence(float duration);  // its face glimmers through its back, for ever below 0; none when it is up
    Tween Tremble(float strength, float duration, int swings, float randomness);
    Tween Vanish();

    DESCRIBE(MatchCard, Component, body, img_cardBg, img_cardItem, canvasGroup, OnClick)

private:
    void OnClick();
    void ShowShine(float seconds, float end);
    void StopShine();

    Ref<Node> body;
    Ref<Image> img_cardBg, img_cardItem;
    Ref<CanvasGroup> canvasGroup;

    std::string sp_bg, sp_fg;
    Tween flipSequence, shineSequence, bodyMotion;
    bool isFrontState = false, isEliminated = false;
};

}  // namespace MatchPairs
