#pragma once
#include <optional>
#include <string>

#include "MainGame/Guides/Aim.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "assets/Catalog.h"

namespace engine {
class Label;
}

namespace MainGame {

// What a guide has found to be the player's next step.
enum class SolveResultType : int32_t { AtTarget, Waiting, SceneOpener, PageOpener, ClosePage, TargetNode };
DESCRIBE_ENUM(SolveResultType, AtTarget, Waiting, SceneOpener, PageOpener, ClosePage, TargetNode)

// The hand that points at an anchor and follows it, with a line of advice, for as long as a tap there would do
// something. It takes no taps and decides nothing.
// Guides load it ahead, by Panels::PreloadAsync(GuidanceTipPanel::RegistryKey, …), and never open it as a panel.
class GuidanceTipPanel : public BasePanel {
public:
    static constexpr const char* RegistryKey = "GuidanceTipPanel";
    static GuidanceTipPanel* Instance();  // none until it is loaded

    void ShowTip(const std::string& anchorId, const std::string& hintKey,
                 SolveResultType type = SolveResultType::TargetNode);
    // After ShowTip, where advice beside the anchor would hide a board: so far below the safe area's upper edge.
    void MoveHintToTop(float distance);
    void HideTip();
    bool IsShowing() const { return isShowing; }  // wanted, that is: until its target can be tapped there is no hand
    bool IsPointing() const { return isShowing && aim.IsSeen(); }
    const std::string& CurrentAnchorId() const { return currentAnchorId; }

    // In every frame in which the tip shows and its anchor is not there. A listener may hide it.
    static Event<>& OnTargetLost();
    // The hand is free again: whoever had it before may take it back.
    static Event<>& OnHidden();

    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 65; }

    DESCRIBE(GuidanceTipPanel, BasePanel, gestureRoot, hintRoot, hintText, gesturePrefabRef)

protected:
    void OnEnter() override;
    void OnExit() override;
    void OnLateUpdate() override;
    void OnDestroyed() override;

private:
    bool Follow();  // false when the anchor is not there
    void EnsureGesture();
    void OnGestureLoaded(const Operation&);

    Ref<Node> gestureRoot, hintRoot;
    Ref<Label> hintText;
    AssetReference<Template> gesturePrefabRef;

    AssetHandle<Template> gestureHandle;
    std::string currentAnchorId;
    Aim aim{Aim::Rank::Hand};
    bool isShowing = false, isAtTop = false;
    // The same words at the top stay while the hand goes on to its next target.
    static constexpr double TimeToGoOn = 0.3;
    std::optional<double> pointedAt;  // unscaled
};

}  // namespace MainGame
