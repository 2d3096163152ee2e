#pragma once
#include <string_view>

#include "MainGame/Core/ShownData.h"
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Button;
class Label;
class Toggle;
}  // namespace engine

namespace MainGame {

struct ChoiceDownlineAreaWindowContext {
    int32_t RelationId = 0;
};

// Places a new customer in the left or the right area. The story has already placed two characters; for them a forced
// guide leads through the window.
class ChoiceDownlineAreaWindow : public BasePanel, public IPanelContext<ChoiceDownlineAreaWindowContext> {
public:
    static constexpr const char *AnchorToggleLeft = "choicedownline.toggle_left",
                                *AnchorToggleRight = "choicedownline.toggle_right",
                                *AnchorConfirm = "choicedownline.confirm";
    static constexpr const char *FlowZsfForcedZone = "vad分区强制", *FlowLtcForcedZone = "雷天成分区强制";
    static constexpr double ForcedGuideStartDelay = 0.6;

    static void Open(int32_t relationId);
    // Ends when the story that comes before this relation's choice is over, if there is one, and no pop-up is in the
    // way.
    static Task AfterItsStory(int32_t relationId);

    void SetContext(const ChoiceDownlineAreaWindowContext& value) override { context = value; }

    DESCRIBE(ChoiceDownlineAreaWindow, BasePanel, toggleLeft, toggleRight, confirmButton, txt_leftDNum, txt_rightDNum,
             txt_leftFriendNum, txt_rightFriendNum, OnConfirmClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    void RefreshFigures();
    void DecideForcedZone();
    Task RunForcedGuide();
    void OnConfirmClicked();
    void RequestZone(int32_t relationId, int32_t zone);

    Ref<Toggle> toggleLeft, toggleRight;
    Ref<Button> confirmButton;
    Ref<Label> txt_leftDNum, txt_rightDNum, txt_leftFriendNum, txt_rightFriendNum;

    std::optional<ChoiceDownlineAreaWindowContext> context;
    ShownData shown;
    int32_t forcedZone = 0;  // none: the player chooses
    std::string forcedFlowId;
};

}  // namespace MainGame
