#pragma once
#include "WaterSort/View/Effects.h"
#include "WaterSort/View/Liquid.h"
#include "WaterSort/WaterSortManager.h"

namespace WaterSort {

// One bottle on the shelf: it rises when chosen, pours into another, gets its cap, and unveils hidden layers. It knows
// no rule; the panel tells it what to show. The node moves and takes taps; its child `root` turns about the mouth.
class BottoleView : public Element {
public:
    static constexpr int32_t BottleCapacity = 4;  // that the times below are for; other bottles are scaled to it
    static constexpr float PourLevelTimes[] = {0, 0.28f, 0.57f, 0.83f, 1.45f};  // seconds until so many units are out
    static float GetPourDuration(float startLevel, float endLevel);
    static float CalculateFill(const WaterBottleState& state);

    Event<int32_t> clicked;                // with its index
    Event<int32_t, int32_t> layerClicked;  // instead, while a run is to be brought to the top

    // ---- Its place on the board
    void Bind(WaterSortManager& manager, int32_t index);  // and forgets all that it has shown
    void SetBasePosition(glm::vec2 position);
    glm::vec2 BasePosition() const { return basePosition; }

    // ---- What it shows
    void Refresh(const WaterBottleState& state);
    void SetSelected(bool selected);
    void SetHideLiquid(bool value);
    void RevealAllLayers();
    void StopCompletionEffect() { completionEffect->Stop(); }
    float CompletionPresentationRemaining() const { return completionEffect->PresentationRemaining(); }
    const WaterBottleLiquidController& Liquid() const { return *liquid; }

    // ---- Pouring. Neither bottle takes taps until it is over.
    struct PourCallbacks {
        Delegate<void()> onStreamStarted, onFilled;
        Delegate<void()> onCompleted;  // exactly once, also when the pour is cut short
    };
    // The states are those after the pour. `room` is where the bottle should stay, in its parent's lengths.
    void PourTo(BottoleView& target, const WaterBottleState& sourceFinalState, const WaterBottleState& targetFinalState,
                const Box& room, PourCallbacks callbacks);
    void FinishPour();  // at once
    bool IsBusy() const { return raycastBlockDepth > 0; }
    glm::vec3 GetPourOutWorldPoint() const;
    glm::vec3 GetPourTargetAnchorWorldPoint() const { return root->WorldPosition(); }
    glm::vec3 GetPourInWorldPoint() const { return liquid->WorldSurfaceCenterPoint(); }

    // ---- Taps
    void SetInputEnabled(bool enabled) { inputEnabled = enabled; }
    bool IsInteractable() const;
    uint8_t Handles() const override { return Click; }
    bool Touched(glm::vec2 point) const override;
    void OnClick(PointerEvent& event) override;

    DESCRIBE(BottoleView, Element, root, liquid, lid, stream, completionEffect, revealBurst, drinkMarks, sparkleCount,
             sparkleSize, sparkleDuration, sparkleColor, selectedOffsetY, selectionTweenDuration, selectionTweenEase,
             selectedSwayAngleZ, selectedSwayHalfCycleDuration, selectedSwayEase, selectedWaveAmplitudePixels,
             selectedWaveSecondaryAmplitudePixels, selectedWaveSpeed, lidDropOffsetY, lidDropDuration, lidDropEase,
             pourMoveDuration, pourReturnDuration, pourMoveEase, pourStreamWidth, pourHeight, lipOffset)

protected:
    void OnBuilt() override;
    void OnDisabled() override;

private:
    using Self = BottoleView;

    struct Pour {
        Ref<BottoleView> target;
        glm::vec2 sourceFill, targetFill;  // before and after
        float side;                        // 1: it hangs to the right of the target; -1: to the left
        glm::vec2 fromPosition;
        float fromAngle;
        Color color;
        PourCallbacks callbacks;
    };

    // A tween that hands `step` its share, from 0 to 1.
    Tween Progress(void (BottoleView::*step)(float), float seconds, Ease ease);
    void SetAngle(float degrees);
    void StandStill();
    void ApplySelectionLook();
    glm::vec2 RestingPlace() const { return basePosition + glm::vec2(0, isSelected ? selectedOffsetY : 0); }
    void SetWaves(float strength);
    void CalmDown();

    float ChooseSide(const BottoleView& target, const Box& room) const;
    glm::vec2 PouringPosition(float degrees) const;
    void Approach(float share);
    void StartPourStream();
    void Drain(float share);
    void FillTarget(float share);
    void Return(float share);

    void ApplySegmentsImmediate(const WaterBottleState& state);
    void UpdateLid();
    void UpdateReveal();
    void PlayPendingReveal();
    void Sparkle();
    void ThrowSparkles();
    std::optional<int32_t> ResolveLayer(glm::vec2 point) const;

    Ref<Node> root;
    Ref<WaterBottleLiquidController> liquid;
    Ref<Image> lid;
    Ref<WaterPourStreamView> stream;
    Ref<WaterBottleCompletionEffect> completionEffect;
    Ref<Particles> revealBurst;  // without one, a reveal throws plain sparkles
    int32_t sparkleCount = 12;
    float sparkleSize = 46, sparkleDuration = 0.42f;
    Color sparkleColor;
    std::vector<std::string> drinkMarks;  // for the drinks 1, 2, 3 …
    float selectedOffsetY = 100, selectionTweenDuration = 0.18f;
    float selectedSwayAngleZ = 10, selectedSwayHalfCycleDuration = 0.9f;
    float selectedWaveAmplitudePixels = 7.8f, selectedWaveSecondaryAmplitudePixels = 4, selectedWaveSpeed = 3;
    float lidDropOffsetY = 80, lidDropDuration = 0.25f;
    float pourMoveDuration = 0.5f, pourReturnDuration = 1, pourStreamWidth = 20;
    float pourHeight = 84;   // of the lip above the other bottle's mouth
    glm::vec2 lipOffset{0};  // from the mouth's middle to where the drink leaves it, on the right
    Ease selectionTweenEase = Ease::OutQuad, selectedSwayEase = Ease::InOutSine, lidDropEase = Ease::OutQuad,
         pourMoveEase = Ease::InOutQuad;

    Ref<WaterSortManager> manager;
    int32_t bottleIndex = -1, raycastBlockDepth = 0, pendingRevealMask = 0;
    std::optional<WaterBottleState> latestBottleState;
    std::optional<std::vector<int32_t>> lastDrinkSequence;  // none until something has been unveiled
    std::optional<Pour> pour;
    glm::vec2 basePosition{0}, lidSeat{0};
    float angle = 0;
    bool isSelected = false, inputEnabled = true, hasRefreshedBottleState = false;
    Tween motion, sway, calming, lidTween, revealDelay;
};

}  // namespace WaterSort
