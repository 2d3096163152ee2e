/*
 * Gives a game's screen its common wiring, and fills a collection window with cards.
 * Initialization connects the optional buttons and the item bar; clicks then lead to pausing,
 * going home or returning to the start, with virtual hooks deciding the details. The item bar is
 * switched off on pause and back on at resume or when the panel is hidden.
 */
#include "MiniGames/Panels/MiniGamePanelBase.h"

#include "ui/widgets/Pieces.h"

namespace MiniGames {

// ---- The game's screen

void MiniGamePanelBase::InitializePanelExtensions() {
    BasePanel::InitializePanelExtensions();
    BindCommonControls();
    if (itemButtons) itemButtons->OnItemUsed.Add({this, &MiniGamePanelBase::OnItemUsedByKey});
}

// The buttons come from virtual getters, so a subclass can supply its own; a null one is skipped.
void MiniGamePanelBase::BindCommonControls() {
    if (Button* button = PauseButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::ShowPausePanel});
    if (Button* button = HomeButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::GoHome});
    if (Button* button = BackToStartButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::ReturnToStart});
}

// The getters must still return the buttons that were bound, or the handlers stay on the old ones.
void MiniGamePanelBase::UnbindCommonControls() {
    if (Button* button = PauseButton()) button->clicked.Remove({this, &MiniGamePanelBase::ShowPausePanel});
    if (Button* button = HomeButton()) button->clicked.Remove({this, &MiniGamePanelBase::GoHome});
    if (Button* button = BackToStartButton()) button->clicked.Remove({this, &MiniGamePanelBase::ReturnToStart});
}

void MiniGamePanelBase::ShowPausePanel() {
    // Opened before the hook runs, because OnPauseRequested counts on the pause panel being there.
    OpenPanelByPanelName("PausePanel");
    OnPauseRequested();
}

void MiniGamePanelBase::GoHome() {
    if (ReportFailOnLeave()) EventCenter::Trigger(RoundEvents::FailConfirm);
    ReturnHome();
    EventCenter::Trigger(MyEventType::GamePause);  // the page that covers the way holds no round by itself
}

void MiniGamePanelBase::ReturnToStart() {
    // The failure is reported first, then the hook runs, and only then does the screen change, by
    // event or directly.
    if (ReportFailOnLeave()) EventCenter::Trigger(RoundEvents::FailConfirm);
    OnBeforeReturnToStart();
    if (ReturnStartByEvent()) return EventCenter::Trigger(RoundEvents::ReturnStart);
    Panels::Show(PanelType::StartPanel);
    ClosePage();
}

void MiniGamePanelBase::OnItemUsedByKey(const std::string& key) {
    SignalBus::Publish(MiniGameItemUsedSignal{key});
}

void MiniGamePanelBase::OnPause() {
    if (itemButtons) itemButtons->SetInteractable(false);
}

void MiniGamePanelBase::OnResume() {
    if (itemButtons) itemButtons->SetInteractable(true);
}

// One that is closed while it is covered is never resumed.
void MiniGamePanelBase::OnPanelVisibilityChanged(bool isShow) {
    BasePanel::OnPanelVisibilityChanged(isShow);
    if (!isShow && itemButtons) itemButtons->SetInteractable(true);
}

// ---- The collection

void CollectionPanelBase::OnStart() {
    node.InSubtree<Board>()->CloseButton()->clicked.Add({this, &BasePanel::ClosePage});
    const TemplateRef card = Application::Current().Service<Templates>().Screen("MiniGames/CollectionCard");
    for (const Entry& entry : Entries()) {
        // Each entry becomes one card under "content"; the template must hold "picture" and
        // "title", which are used unchecked.
        Node& made = card->Instantiate(*node.FindDeep("content"));
        made.Find("picture")->Get<Image>()->SetSprite(entry.icon);
        made.Find("title")->Get<Label>()->SetKey(entry.title);
    }
}

REGISTER(MiniGamePanelBase, CollectionPanelBase)

}  // namespace MiniGames
