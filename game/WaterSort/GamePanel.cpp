/*
 * Keeps the bottles on screen in step with the manager's board. Taps and items go to the manager,
 * and its events come back here: a different board object has the views redrawn at once, while a
 * pour changes the same object and is shown by an animation between two views. lastSyncedBoard
 * tells these cases apart, and being null it marks a new round. Items are checked against the
 * phase, the mode and the stock before they act. After the winning move, ShowLastBottles waits for
 * the animations and then triggers the win.
 */
#include "WaterSort/GamePanel.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "ui/Motion.h"

namespace WaterSort {

void GamePanel::OnStart() {
    if (!manager) manager = Application::Current().world.First<WaterSortManager>();
    // Leaves manager null, which is why the item methods test for it before they use it.
    if (!manager) return Log::Error("[GamePanel] 场景中未找到 WaterSortManager，瓶子视图无法初始化。");
    if (!itemButtons) Log::Warning("[GamePanel] itemButtons 未拖入，道具点击不会生效。");
    // Bottles can be made anew during a round, so their clicks are hooked up as each view is
    // created. This has to come before the first HandleBoardChanged below, or the views built
    // there would miss it.
    gameAreaRoot->created.Add({this, [this](BottoleView& view) {
                                   view.clicked.Add({manager.Get(), &WaterSortManager::ClickBottle});
                                   view.layerClicked.Add({this, &GamePanel::HandleBottleLayerClicked});
                               }});
    manager->Dealing.Add({this, &GamePanel::HandleDealing});
    manager->BoardChanged.Add({this, &GamePanel::HandleBoardChanged});
    manager->SelectionChanged.Add({this, &GamePanel::HandleSelectionChanged});
    manager->MoveResolved.Add({this, &GamePanel::HandleMoveResolved});
    // A single function and not a listener, because it returns a Task that can be awaited until
    // the last bottles have been shown.
    manager->lastMove = [this] { return ShowLastBottles(); };
    manager->Changed.Add({this, &GamePanel::HandlePhaseChanged});
    manager->GameFailedChanged.Add({this, &GamePanel::HandleGameFailedChanged});
    manager->BringSegmentToTopModeChanged.Add({this, &GamePanel::HandleBringSegmentToTopModeChanged});
    manager->DeadlockDetected.Add({this, &GamePanel::HandleDeadlockDetected});
    manager->RemainingTimeChanged.Add({countdownView.Get(), &MiniGameCountdownView::SetRemainingSeconds});

    if (!manager->IsPlaying()) {
        Log::Verbose("[GamePanel] OnStart: 当前没有可用棋盘，等待 manager 生成新局。");
        return HandleDealing();
    }
    // A board dealt before these listeners were added has raised its event unheard, so the panel
    // catches up by hand. lastSyncedBoard is still null, which makes this a new round with all its
    // views built.
    HandleBoardChanged(manager->CurrentBoard());
    Log::Verbose("[GamePanel] OnStart: 已同步当前棋盘到瓶子视图，bottles={}", Views().size());
    countdownView->SetRemainingSeconds(manager->RemainingGameDurationSeconds());
}

void GamePanel::OnResume() {
    MiniGamePanelBase::OnResume();
    // The stock and the claims may have changed while the panel was not in front, so they are
    // asked for again.
    RefreshItemAvailability();
}

void GamePanel::OnPanelVisibilityChanged(bool isShow) {
    MiniGamePanelBase::OnPanelVisibilityChanged(isShow);
    if (!isShow) EndPresentation();
}

void GamePanel::OnDisabled() {
    if (!Application::Current().Quitting()) EndPresentation();
    MiniGamePanelBase::OnDisabled();
}

// Nothing that the round still had coming will come.
void GamePanel::EndPresentation() {
    HideDeadlockHint();
    bottleFullSfxTween.Kill();
    pourSfxHandle.Stop();
}

// ---- The board

BottoleView* GamePanel::GetBottleView(int32_t index) const {
    // The sign is tested before the cast, since -1 as a size_t would be a huge index.
    return index >= 0 && index < std::ssize(Views()) ? Views()[static_cast<size_t>(index)].Get() : nullptr;
}

void GamePanel::HandleDealing() {
    EndPresentation();
    // Forgetting the board makes the next one count as a new round, even if it has as many bottles
    // as the last.
    lastSyncedBoard = nullptr;
    gameAreaRoot->node.SetActive(false);
    countdownView->SetRemainingSeconds(WaterSortManager::InitialGameDurationSeconds);
    HandlePhaseChanged();
}

// The same object has had a pour, which its animation will show.
void GamePanel::HandleBoardChanged(const SharedBoard& board) {
    if (board != lastSyncedBoard) ShowWholeBoard(*board);
    // Set after ShowWholeBoard, which reads the old value to see whether a round begins.
    // OnPourCompleted compares it too, so pours finished in there still find the old board.
    lastSyncedBoard = board;
    HideDeadlockHint();
    HandlePhaseChanged();
}

void GamePanel::ShowWholeBoard(const WaterSortBoardState& board) {
    using enum BottleRows::Newcomer;
    // Running pours are finished before the sound is killed, so that a full-bottle sound set off
    // by finishing one is dropped as well.
    for (const Ref<BottoleView>& view : Views()) view->FinishPour();
    bottleFullSfxTween.Kill();
    gameAreaRoot->node.SetActive(true);
    const bool isNewRound = !lastSyncedBoard;
    // Another board with the same number of bottles keeps its views and is only refreshed. Going
    // from 8 bottles to 9, or back, has the rows set up again.
    const bool rebuilds = isNewRound || board.BottleCount() != std::ssize(Views());
    Log::Verbose("[GamePanel] BoardChanged 触发全量刷新，rebuilt={}，boardReferenceChanged=true", rebuilds);
    if (rebuilds)
        gameAreaRoot->InitBottles(*manager, board.BottleCount(), pendingInsertSingleEmptyBottle ? ToTheMiddleRow : None,
                                  isNewRound);
    // Relies on InitBottles having left one view for each bottle of the board.
    for (int32_t index = 0; index < board.BottleCount(); ++index) {
        BottoleView& view = *GetBottleView(index);
        view.SetHideLiquid(board.IsBottleHidden(index));
        view.Refresh(board.GetBottle(index));
    }
    ShowSelection();
}

void GamePanel::HandleSelectionChanged(int32_t index) {
    // Must come before ShowSelection, which overwrites the old index. Going from 2 to 3 makes a
    // sound; letting go, with -1, or picking 3 again does not.
    if (index >= 0 && index != lastSelectedBottleIndex) PlaySound(SfxBottlePick);
    Log::Verbose("[GamePanel] SelectionChanged 局部刷新，old={}，new={}", lastSelectedBottleIndex, index);
    ShowSelection();
}

void GamePanel::ShowSelection() {
    // Asks the manager instead of taking the event's index, so that a full redraw can use the same
    // method.
    lastSelectedBottleIndex = manager->SelectedBottleIndex();
    for (int32_t index = 0; const Ref<BottoleView>& view : Views())
        view->SetSelected(index++ == lastSelectedBottleIndex);
}

void GamePanel::HandleBottleLayerClicked(int32_t index, int32_t layer) {
    // A tapped layer matters only in this mode. Ordinary taps on a bottle go straight to
    // ClickBottle.
    if (manager->IsBringSegmentToTopMode()) return manager->TryBringSegmentToTop(index, layer);
    Log::Warning("[GamePanel] HandleBottleLayerClicked ignored: 当前不在置顶模式。index={}, layer={}", index, layer);
}

void GamePanel::HandleGameFailedChanged(bool hasFailed) {
    // Only logs. The bottles' input is switched in HandlePhaseChanged, which goes by IsPlaying.
    Log::Info("[GamePanel] 对局失败态变更: {}，瓶子输入 {}", hasFailed, hasFailed ? "锁定" : "解锁");
}

void GamePanel::HandlePhaseChanged() {
    // Called for a new deal, a changed board and a changed phase, so views that have just been
    // made get the right input state too.
    for (const Ref<BottoleView>& view : Views()) view->SetInputEnabled(manager->IsPlaying());
    if (!manager->IsPlaying()) HideDeadlockHint();
    RefreshItemAvailability();
}

void GamePanel::RevealAllLiquids() {
    for (const Ref<BottoleView>& view : Views()) view->RevealAllLayers();
    Log::Info("[GamePanel] 已触发全盘显色。");
}

void GamePanel::SetAllBottlesHideLiquid(bool value) {
    for (const Ref<BottoleView>& view : Views()) view->SetHideLiquid(value);
    Log::Info("[GamePanel] 隐匿液面开关设为 {}。", value);
}

// ---- Pours

bool GamePanel::IsPouring() const {
    return std::ranges::any_of(Views(), [](const Ref<BottoleView>& view) { return view && view->IsBusy(); });
}

void GamePanel::HandleMoveResolved(const WaterSortMoveResult& result) {
    using enum WaterSortMoveState;
    if (result.State == UndoApplied || result.State == BringSegmentToTopApplied) PlaySound(SfxBottlePick);
    // The winning pour arrives as Completed and not as PourApplied, and needs its animation all
    // the same. Undo and bringing to the top have none here; they get the pick sound above.
    if (!lastSyncedBoard || (result.State != PourApplied && result.State != Completed)) return;
    const int32_t source = result.SourceBottleIndex, target = result.TargetBottleIndex;
    // The board already holds the result of the pour, so both bottles are passed as they will be
    // at its end, while the views still show them as they were.
    GetBottleView(source)->PourTo(*GetBottleView(target), lastSyncedBoard->GetBottle(source),
                                  lastSyncedBoard->GetBottle(target), gameAreaRoot->Room(),
                                  {.onStreamStarted = {this, &GamePanel::StartPourSound},
                                   .onFilled = {this, [this, target] { OnPourFilled(target); }},
                                   .onCompleted = {this, [this, source, target] { OnPourCompleted(source, target); }}});
}

void GamePanel::StartPourSound() {
    // There is one handle for all pours. When a second stream starts during the first, its sound
    // replaces the other, which could not be stopped once the handle is overwritten.
    pourSfxHandle.Stop();
    pourSfxHandle = PlaySound(SfxPourStart);
}

void GamePanel::OnPourFilled(int32_t target) {
    pourSfxHandle.Stop();
    if (!lastSyncedBoard->GetBottle(target).IsSolved()) return;
    // Bottles filled in quick succession share one sound, timed from the last. With a delay of 0.4
    // seconds, fills at 0 and 0.3 are heard once, at 0.7.
    bottleFullSfxTween.Kill();
    bottleFullSfxTween =
        Tween::Wait(*this, bottleFullSfxDelaySeconds).OnCompleted(this, [] { PlaySound(SfxBottleFull); });
}

// It is the refresh that drops a cap and unveils a layer. A pour that another board cuts short shows nothing more.
void GamePanel::OnPourCompleted(int32_t source, int32_t target) {
    pourSfxHandle.Stop();
    if (!manager || lastSyncedBoard != manager->CurrentBoard()) return;
    RefreshBottle(source);
    RefreshBottle(target);
    PourEnded();
}

// One that is still in another pour is refreshed at the end of that.
void GamePanel::RefreshBottle(int32_t index) {
    BottoleView* view = GetBottleView(index);
    if (view && !view->IsBusy()) view->Refresh(lastSyncedBoard->GetBottle(index));
}

// ---- The win

Task GamePanel::ShowLastBottles() {
    Log::Info("[GamePanel] 收到完成事件，等待瓶子动画结束后弹出胜利页。");
    // Puts a limit on the wait: if a view is still busy after five seconds, the win goes on
    // without it.
    const Tween longestPour = Tween::Wait(*this, 5);
    co_await Until([&] { return !IsPouring() || !longestPour.Running(); });
    float delay = WinPanelShowDelaySeconds;
    // The longest remaining show decides, but never less than the one-second minimum: 1.6 seconds
    // left means waiting 1.6, and 0.4 left means waiting 1.
    for (const Ref<BottoleView>& view : Views()) delay = std::max(delay, view->CompletionPresentationRemaining());
    co_await Tween::Wait(*this, delay);  // the cap falls meanwhile: where frames are slow, both take longer
    Log::Info("[GamePanel] 瓶子封口演出结束，打开胜利页。");
    EventCenter::Trigger(MyEventType::GameWin);
}

// ---- Items

bool GamePanel::IsItemAllowed(const std::string& key) const {
    if (!manager || !manager->IsPlaying()) return false;
    // Undo depends on there being a move to take back, and a bottle can be added at any time in
    // play. Bringing to the top is barred while its mode is already on, so a second one cannot be
    // spent on it.
    return key == ItemKeyUndo ? manager->CanUndo() : key == ItemKeyAddBottle || !manager->IsBringSegmentToTopMode();
}

bool GamePanel::IsItemOffered(const std::string& key) const {
    // An item with none in stock is still offered as long as it has not been claimed. With a count
    // of 0 and a claim made, it is not.
    return itemButtons && IsItemAllowed(key) && (itemButtons->GetCount(key) > 0 || !UseItemPanel::IsClaimed(key));
}

void GamePanel::RefreshItemAvailability() {
    if (!itemButtons) return;
    for (const char* key : ItemKeys) itemButtons->SetItemAvailable(key, IsItemOffered(key));
}

void GamePanel::OnItemUsedByKey(const std::string& key) {
    HideDeadlockHint();
    if (!std::ranges::count(ItemKeys, key)) return Log::Warning("[GamePanel] 未知道具 key='{}'", key);
    if (!IsItemAllowed(key)) {
        if (key == ItemKeyUndo && !(manager && manager->IsPlaying()))
            Log::Info("[GamePanel] UndoLastMove skipped: 当前非对局进行中，禁止撤回。");
        Toast(key == ItemKeyUndo ? "当前没有可撤回的操作" : "当前无法使用该道具");
        // The item had been used before this method was called, so one that cannot act now is
        // returned.
        UseItemPanel::GiveBack(key);
    } else if (key == ItemKeyUndo) {
        // Leaving the mode first returns the item that was spent on it, before the board changes
        // under the choice. Outside the mode this does nothing.
        CancelBringSegmentToTopMode();
        UndoLastMove();
    } else if (!(key == ItemKeyAddBottle ? AddSingleEmptyBottle() : manager->EnterBringSegmentToTopMode())) {
        // Reached when the manager itself says no, although the check above had let the item
        // through.
        UseItemPanel::Refuse(key);
    }
    RefreshItemAvailability();
}

// A bottle that came after the move goes with it, and is his again.
void GamePanel::UndoLastMove() {
    // Counted before the undo: if 9 bottles become 8, the added one is given back; if 8 stay 8,
    // nothing is.
    const int32_t before = manager->CurrentBoard()->BottleCount();
    manager->UndoLastMove();
    if (manager->CurrentBoard()->BottleCount() < before) UseItemPanel::GiveBack(ItemKeyAddBottle);
}

bool GamePanel::AddSingleEmptyBottle() {
    // Read by ShowWholeBoard, which runs when the manager raises BoardChanged inside the call
    // below. The flag is cleared whether or not that succeeds, so a later rebuild does not take
    // its bottle for a newcomer.
    pendingInsertSingleEmptyBottle = true;
    const bool isAdded = manager->AddSingleEmptyBottle();
    pendingInsertSingleEmptyBottle = false;
    if (!isAdded) return Log::Warning("[GamePanel] AddSingleEmptyBottle failed"), false;
    PlaySound(SfxBottlePick);
    return true;
}

void GamePanel::CancelBringSegmentToTopMode() {
    if (!manager || !manager->IsBringSegmentToTopMode()) return;
    // Given back before the mode ends, so that the refresh brought on by the change of mode
    // already counts it.
    UseItemPanel::GiveBack(ItemKeyBringSegmentToTop);
    manager->CancelBringSegmentToTopMode();
}

void GamePanel::HandleBringSegmentToTopModeChanged(bool isInMode) {
    constexpr float Dimmed = 0.9f;
    Image& overlay = *bringSegmentToTopModeOverlay;
    // Entering the mode again within the 0.3 seconds of the fade-out would otherwise let the old
    // fade finish and switch the overlay off.
    bringSegmentModeOverlayTween.Kill();
    // Switched on in both directions, since fading out has to be seen as well. The node goes off
    // only when that fade is complete.
    overlay.node.SetActive(true);
    bringSegmentModeOverlayTween =
        FadeTo(overlay, isInMode ? Dimmed : 0, BringSegmentOverlayTweenDuration)
            .OnCompleted(&overlay, [&overlay, isInMode] { overlay.node.SetActive(isInMode); });
    bringSegmentToTopModeExit->SetActive(isInMode);
    RefreshItemAvailability();
    Log::Verbose("[GamePanel] 置顶模式状态变更: {}", isInMode);
}

void GamePanel::HandleDeadlockDetected() {
    HideDeadlockHint();
    Toast("没有可以倒的组合了，试试使用道具吧");
    std::vector<const char*> offered;
    std::ranges::copy_if(ItemKeys, std::back_inserter(offered), [this](const char* key) { return IsItemOffered(key); });
    const auto& presenter = ItemIdleHintPresenterSlot::Current();
    // Also guards the remainder below, which cannot be taken with a size of zero. With two items
    // offered it gives index 0 or 1.
    if (offered.empty() || !presenter) return;
    const char* key = offered[Random::Mix(Tweens::Current().NextSeed()) % offered.size()];
    Node* button = itemButtons->TryGetItemButtonTransform(key);
    if (!button || !presenter->RequestShow(*button, "")) return;
    // Set only once the hint is showing. HideDeadlockHint does no more than kill this tween, so
    // taking the hint away early rests on OnEnded and not on a full run of the time.
    deadlockItemHintTween = Tween::Wait(*this, DeadlockItemHintSeconds).OnEnded(this, [] {
        if (const auto& shown = ItemIdleHintPresenterSlot::Current()) shown->RequestHide();
    });
    Log::Info("[GamePanel] 死局弱引导：指向道具 '{}'，{} 秒后收起", key, DeadlockItemHintSeconds);
}

void GamePanel::HideDeadlockHint() {
    deadlockItemHintTween.Kill();
}

REGISTER(GamePanel)

}  // namespace WaterSort
