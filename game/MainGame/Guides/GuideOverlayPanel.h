#pragma once
#include <optional>
#include <string>

#include "MainGame/Common/Taps.h"
#include "MainGame/Guides/Aim.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace MainGame {

// Dims everything but a hole, and draws the eye to it with a frame, a glow and a finger. The frame lies on
// `holeRoot`; all other parts are its own children.
class GuideMaskBorders : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Appear();
    void SetHoleFromAnchor(const Node& anchorRect, float padding);    // and begins to pulse
    bool RefreshHolePosition(const Node& anchorRect, float padding);  // unless that has moved by a unit at most
    void CloseHole();                                                 // all is dim
    Color Dark() const;
    Node& Finger() { return *fingerRoot; }
    void SetGuideImageVisible(bool visible);
    void StopPulses();

    DESCRIBE(GuideMaskBorders, Component, topBorder, bottomBorder, leftBorder, rightBorder, holeRoot, guideImage, light,
             lightExtraSize, lightFadeMinAlpha, lightFadeDuration, fingerRoot, fingerPulseScale, fingerPulseDuration)

protected:
    void OnBuilt() override;

private:
    void LayoutHole(const Box& value);

    Ref<Node> topBorder, bottomBorder, leftBorder, rightBorder, holeRoot, guideImage, fingerRoot;
    Ref<Image> light;
    float lightExtraSize = 44, lightFadeMinAlpha = 0.3f, lightFadeDuration = 0.6f;
    float fingerPulseScale = 1.15f, fingerPulseDuration = 0.6f;

    Box hole;  // in its own space
    Tween fingerTween, lightTween;
    float lightBaseAlpha = 1;
};

using GuideHoleCatcher = TapArea;

// Blocks the screen while the guide module plays a flow, but for a hole around the target of each step, once that can
// be tapped. A tap in the hole goes to the target and leads on. It ends the flow rather than leave the player without a
// way.
class GuideOverlayPanel : public BasePanel {
public:
    static constexpr double WaitAnchorTimeout = 2;       // seconds that the first step's target may take to appear
    static constexpr double WaitLaterAnchorTimeout = 8;  // and a later one, which may wait for the server
    static constexpr double ArrivalSeconds = 0.5;        // then a target must be on the screen

    // Loads and shows the overlay, then starts the flow. If the flow does not start, nothing stays in the way.
    static void StartFlow(const std::string& flowId);

    void HideHoleAndHints();
    int RenderSortingOrder() const override { return 60; }

    DESCRIBE(GuideOverlayPanel, BasePanel, maskBorders, holeCatcher, backgroundCatcher, hintRoot, hintText)

protected:
    void OnStart() override;
    void OnExit() override;
    void OnLateUpdate() override;

private:
    void OnFlowStarted(const GuideFlowStartedSignal&);
    void OnStepEntered(const GuideStepEnteredSignal& signal);
    void OnFlowEnded(const GuideFlowEndedSignal& signal);
    void OnAnchorRegistered(const std::string& anchorId);
    bool MayStillWakeUp(const Node& button) const;
    void OnHoleClicked();
    void OnBackgroundClicked();

    bool HoldsCurrentStep() const;
    void Hold(IGuideAnchor& anchor);
    void ResolveTargetAgain(std::string_view reason);
    void WatchArrival();
    void Light();
    void Douse();
    bool WatchWait();  // false when it has given up
    void Dismiss();
    void Abort(const std::string& reason);

    Ref<GuideMaskBorders> maskBorders;
    Ref<GuideHoleCatcher> holeCatcher;
    Ref<TapArea> backgroundCatcher;
    Ref<Node> hintRoot;
    Ref<Label> hintText;

    std::optional<GuideStepEnteredSignal> step;  // the one that is shown
    double stepEnteredAt = 0;
    Ref<Node> target;
    Aim aim{Aim::Rank::Forced};
    bool isLit = false;                                        // the hole is there
    std::optional<double> waitingForStepSince, arrivingSince;  // unscaled
    Attention::Turn turn;                                      // for as long as a flow runs
};

}  // namespace MainGame
