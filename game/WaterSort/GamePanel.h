#pragma once
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "WaterSort/View/BottleRows.h"

namespace WaterSort {

// The café's counter: hands taps and items to the manager, and has the bottles follow its events. The board is always
// ahead of the pictures: a pour has happened when its animation begins, and any number of them may be under way.
class GamePanel : public MiniGamePanelBase {
public:
    static constexpr float WinPanelShowDelaySeconds = 1, DeadlockItemHintSeconds = 2,
                           BringSegmentOverlayTweenDuration = 0.3f;
    static constexpr const char *SfxBottlePick = "watersort.pick", *SfxPourStart = "watersort.pour",
                                *SfxBottleFull = "watersort.full";
    static constexpr const char *ItemKeyBringSegmentToTop = "置顶", *ItemKeyUndo = "撤回",
                                *ItemKeyAddBottle = "增加酒瓶";
    static constexpr const char* ItemKeys[] = {ItemKeyBringSegmentToTop, ItemKeyUndo, ItemKeyAddBottle};

    Event<> PourEnded;
    BottoleView* GetBottleView(int32_t index) const;  // none beyond the board
    bool IsPouring() const;
    void RevealAllLiquids();
    void SetAllBottlesHideLiquid(bool value);
    void CancelBringSegmentToTopMode();  // the player has the item again

    DESCRIBE(GamePanel, MiniGamePanelBase, manager, gameAreaRoot, countdownView, bringSegmentToTopModeOverlay,
             bringSegmentToTopModeExit, bottleFullSfxDelaySeconds, RevealAllLiquids, CancelBringSegmentToTopMode)

protected:
    void OnStart() override;
    void OnResume() override;
    void OnPanelVisibilityChanged(bool isShow) override;
    void OnDisabled() override;
    void OnItemUsedByKey(const std::string& key) override;

private:
    const std::vector<Ref<BottoleView>>& Views() const { return gameAreaRoot->Views(); }
    void EndPresentation();

    void HandleDealing();
    void HandleBoardChanged(const SharedBoard& board);
    void ShowWholeBoard(const WaterSortBoardState& board);
    void HandleSelectionChanged(int32_t index);
    void ShowSelection();
    void HandleBottleLayerClicked(int32_t index, int32_t layer);
    void HandleGameFailedChanged(bool hasFailed);
    void HandlePhaseChanged();

    void HandleMoveResolved(const WaterSortMoveResult& result);
    void StartPourSound();
    void OnPourFilled(int32_t target);
    void OnPourCompleted(int32_t source, int32_t target);
    void RefreshBottle(int32_t index);

    Task ShowLastBottles();

    bool IsItemAllowed(const std::string& key) const;
    bool IsItemOffered(const std::string& key) const;
    void RefreshItemAvailability();
    void UndoLastMove();
    bool AddSingleEmptyBottle();
    void HandleBringSegmentToTopModeChanged(bool isInMode);
    void HandleDeadlockDetected();
    void HideDeadlockHint();

    Ref<WaterSortManager> manager;
    Ref<BottleRows> gameAreaRoot;
    Ref<MiniGameCountdownView> countdownView;
    Ref<Image> bringSegmentToTopModeOverlay;
    Ref<Node> bringSegmentToTopModeExit;
    float bottleFullSfxDelaySeconds = 0.4f;

    SharedBoard lastSyncedBoard;  // none: the next one begins a round
    int32_t lastSelectedBottleIndex = -1;
    bool pendingInsertSingleEmptyBottle = false;
    AudioPlaybackHandle pourSfxHandle;
    Tween bottleFullSfxTween, bringSegmentModeOverlayTween, deadlockItemHintTween;
};

}  // namespace WaterSort
