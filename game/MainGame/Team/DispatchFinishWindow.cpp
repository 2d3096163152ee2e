/*
 * Shows the rewards of one dispatch, and claims them first if its context came without a result.
 * In that case the OK button sends the claim, and the answer either fills this window or, if the
 * window has closed or moved on to another dispatch, is presented afresh. Once the context has a
 * result, OK closes the window, and closing tries the stories that a first dispatch has armed.
 */
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/DispatchRewards.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Children.h"
#include "core/World.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// All that a member has brought home.
class DispatchFinishWindow : public BasePanel, public IPanelContext<DispatchFinishContext> {
public:
    void SetContext(const DispatchFinishContext& value) override;
    DESCRIBE(DispatchFinishWindow, BasePanel, btn_ok, rewardGrid, rewardCell, OnOkClicked)

protected:
    void OnEnter() override { ShowRewards(); }
    void OnExit() override;

private:
    void ShowRewards();
    void OnOkClicked();
    void ShowClaim(const DispatchFinishContext& claim);

    Ref<Button> btn_ok;
    Ref<Node> rewardGrid;
    TemplateRef rewardCell;

    DispatchFinishContext context;  // has its result once that is claimed
};

REGISTER(DispatchFinishWindow)

void DispatchFinishWindow::SetContext(const DispatchFinishContext& value) {
    context = value;
    // Before the window runs the context is only stored, and OnEnter draws it.
    if (State() == PanelState::Running) ShowRewards();
}

void DispatchFinishWindow::OnExit() {
    // Both are tried, as the window does not keep which of the two MarkFirstDispatchStory has
    // armed.
    FriendStoryPlayer::Current().TryPlayZsfNoDFirstStory();
    FriendStoryPlayer::Current().TryPlayZsfDFirstStory();
}

void DispatchFinishWindow::ShowRewards() {
    // Tied anew at each call, because SetContext may have brought another dispatch id. It comes
    // before the early return below, so that a window without a result shows the wait for its
    // claim too.
    WaitsFor(*btn_ok, DispatchDataService::Current().claims, context.DispatchId);
    // ShowRewards may run several times in one opening; without this the rows would pile up.
    DestroyChildren(*rewardGrid);
    if (!context.PreClaimedResult) return;
    const auto rewards = DispatchRewardEntries::Collect(*context.PreClaimedResult);
    for (const auto& [code, name, quantity] : rewards) {
        auto& item = *rewardCell->Instantiate(*rewardGrid).Get<RarityItemElement>();
        item.Show(code, quantity, name.empty() ? code : name);
        item.SetNum(std::to_string(quantity));
    }
    if (!rewards.empty()) PlayUISound("reward");
}

void DispatchFinishWindow::OnOkClicked() {
    if (context.PreClaimedResult) return ClosePage();
    if (context.DispatchId.empty()) return Toast("派遣信息缺失");
    const auto claim =
        DispatchDataService::Current().ClaimDispatch(std::to_string(context.RelationId), context.DispatchId);
    // Handles failures only; success is left to Tell below. The id is copied because SetContext
    // may change the context while the claim is under way, and a late answer must not close the
    // window on another dispatch.
    claim.Then(this, [this, asked = context.DispatchId](const RequestResult<ClaimDispatchResult>& claimed) {
        if (claimed) return;
        Log::Warning("[DispatchFinishWindow] 领取失败: {}", claimed.errorMessage);
        // The window has no other way out, and comes back with the rewards.
        if (claimed.IsUnknownOutcome() && context.DispatchId == asked) ClosePage();
    });
    // Holds a Ref and a copy of the context instead of using this, so that the rewards are still
    // presented when the window has gone.
    Tell(claim, {.refused = "领取失败"},
         [window = Ref(this), asked = context](const RequestResult<ClaimDispatchResult>& claimed) {
             const DispatchFinishContext claim{asked.RelationId, asked.DispatchId, claimed.data};
             const bool isOpen = window && Panels::IsPresent(window->PanelKey());
             if (isOpen && window->context.DispatchId == asked.DispatchId)
                 window->ShowClaim(claim);
             else
                 PresentClaim(claim);
         });
}

void DispatchFinishWindow::ShowClaim(const DispatchFinishContext& claim) {
    using namespace DispatchRewardEntries;
    // Claimed, but with no list of goods to draw: PresentClaim says so in a toast, and the window
    // closes.
    if (!claim.PreClaimedResult) return PresentClaim(claim), ClosePage();
    // Redraws the grid, and gives the context its result, so that the next click on OK closes
    // instead of claiming again.
    SetContext(claim);
    RareItemObtainPresenter::PresentRareOnly(ToObtainedEntries(Collect(*claim.PreClaimedResult)));
    // Must come before the window closes, since OnExit is where the story is tried.
    MarkFirstDispatchStory(claim.RelationId, *claim.PreClaimedResult);
}

}  // namespace MainGame
