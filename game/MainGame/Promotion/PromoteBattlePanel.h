#pragma once
#include <string>

#include "GameServerApi/People/FriendModels.h"
#include "MainGame/Comic/Cutscene.h"
#include "MainGame/Promotion/PromoteBattle.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Control.h"

namespace engine {
class FigureView;
}

namespace MainGame {

class PromoteBattleScene;

// Makes a customer of a friend, or a downline of a customer. It is opened with the relation's id, hands the fingers to
// a PromoteBattle, asks the server after the last release, and tells of a success through
// FriendScreenEvents::OnChallengeSucceeded once the player has confirmed it, or at once if he no longer watches.
class PromoteBattlePanel : public BasePanel {
public:
    const PromoteBattle& Battle() const { return battle; }

    void HandleButtonPointerDown();
    void HandleButtonPointerUp();  // also when the finger leaves the button

    // For developers: no request, and a made-up result. The reasons are codes with commas between.
    bool debugSkipConvertRequest = false, debugForceResultSuccess = false;
    std::string debugForceFailReasons;

    DESCRIBE(PromoteBattlePanel, BasePanel, tuning, battleBgmTrack, test, successRoot, successSkeletal, failRoot,
             failGapText, failReasonText, waiting, btnSuccess, btnFail, btnClose, debugSkipConvertRequest,
             debugForceResultSuccess, debugForceFailReasons)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnUpdate() override;
    void OnExit() override;
    void OnDestroyed() override;

private:
    void ResolveReferences();
    void ResolveCloseButton();
    void ShowCloseButton();
    void ShowTest();

    void OnBattleClicked();
    Task PlayReleaseRoutine();
    void DoConvert();
    void OnConvertKnown(const RequestResult<FriendConvertUnifiedResult>& answer);
    FriendConvertUnifiedResult MakeDebugResult() const;

    void ShowConvertResult(const FriendConvertUnifiedResult& result);
    void ShowFailure(const std::string& reasons, const std::string& gaps = "");
    void OnSuccessClicked();
    void OnCloseClicked();

    BattleTuning tuning;
    ConfigLink<BgmTrackSO> battleBgmTrack;
    Ref<Control> test;  // what the verdict goes by: "意志 8/12"
    Ref<Node> successRoot, failRoot, waiting;
    Ref<FigureView> successSkeletal;
    Ref<Label> failGapText, failReasonText;
    Ref<Button> btnSuccess, btnFail, btnClose;

    Ref<PromoteBattleScene> scene;
    PromoteBattle battle;
    CutsceneMusic music;
    Attention::Turn turn;  // until the last blow
    int32_t relationId = 0, promotedToStatus = 0;
    bool isAwaitingVerdict = false;
};

}  // namespace MainGame
