#include "MiniGames/Panels/MiniGamePanelBase.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/formats/Format.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

// ---- The game's screen

void MiniGamePanelBase::InitializePanelExtensions() {
    BasePanel::InitializePanelExtensions();
    BindCommonControls();
    if (itemButtons) itemButtons->OnItemUsed.Add({this, &MiniGamePanelBase::OnItemUsedByKey});
}

void MiniGamePanelBase::BindCommonControls() {
    if (Button* button = PauseButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::ShowPausePanel});
    if (Button* button = HomeButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::GoHome});
    if (Button* button = BackToStartButton()) button->clicked.AddOnce({this, &MiniGamePanelBase::ReturnToStart});
}

void MiniGamePanelBase::UnbindCommonControls() {
    if (Button* button = PauseButton()) button->clicked.Remove({this, &MiniGamePanelBase::ShowPausePanel});
    if (Button* button = HomeButton()) button->clicked.Remove({this, &MiniGamePanelBase::GoHome});
    if (Button* button = BackToStartButton()) button->clicked.Remove({this, &MiniGamePanelBase::ReturnToStart});
}

void MiniGamePanelBase::ShowPausePanel() {
    OpenPanelByPanelName("PausePanel");
    OnPauseRequested();
}

void MiniGamePanelBase::GoHome() {
    if (ReportFailOnLeave()) EventCenter::Trigger(RoundEvents::FailConfirm);
    ReturnHome();
    EventCenter::Trigger(MyEventType::GamePause);  // the page that covers the way holds no round by itself
}

void MiniGamePanelBase::ReturnToStart() {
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

CollectionPanelBase::CollectionPanelBase() {
    SetAnimationConfig({.enter = EnterAnimationType::Scale,
                        .enterFade = true,
                        .exit = ExitAnimationType::Shrink,
                        .exitFade = true,
                        .duration = 0.25f,
                        .byElement = true});
}

void CollectionPanelBase::OnStart() {
    if (auto* board = node.InSubtree<Board>(); board && board->CloseButton())
        board->CloseButton()->clicked.Add({this, &BasePanel::ClosePage});
}

void CollectionPanelBase::OnEnter() {
    shown.Open(*this, &CollectionPanelBase::Render, {MiniGameLevelState::CurrentLevelChanged()});
}

void CollectionPanelBase::Render() {
    Node *grid = node.FindDeep("content"), *count = node.FindDeep("collected");
    if (!grid || !count) return;
    DestroyChildren(*grid);
    const TemplateRef card = Application::Current().Service<Templates>().Screen("MiniGames/CollectionCard");
    const std::vector<Entry> all = Entries();
    const bool dependsOnLevel = std::ranges::any_of(all, [](const Entry& entry) { return entry.level > 1; });
    const bool waits = dependsOnLevel && !MiniGameLevelState::IsKnown();
    node.FindDeep("waiting")->SetActive(waits);
    grid->SetActive(!waits);
    int found = 0;
    for (const Entry& entry : all) {
        const bool isFound = entry.level <= MiniGameLevelState::CurrentLevel();
        found += isFound;
        Node& made = card->Instantiate(*grid);
        Image& picture = *made.Find("picture")->Get<Image>();
        picture.SetSprite(entry.icon);
        if (!isFound) picture.SetColor(Color::Hex(0x2F2E4D, 40));
        made.Find("lock")->SetActive(!isFound);
        made.Find("title")->Get<Label>()->SetText(isFound ? GetText(entry.title)
                                                          : Fill(GetText("第{0}关解锁"), entry.level));
    }
    count->Get<Label>()->SetText(Fill(GetText("已收集 {0}/{1}"), found, all.size()));
    count->SetActive(dependsOnLevel && !waits);  // else all is there
    // As tall as its rows of three; from the fourth on they are scrolled.
    constexpr float Margins = 200, RowHeight = 324, Tallest = 1290;
    const auto rows = static_cast<float>((all.size() + 2) / 3);
    if (auto* board = node.InSubtree<Board>())
        board->node.SetSize({board->node.Size().x, std::min(Margins + rows * RowHeight, Tallest)});
}

REGISTER(MiniGamePanelBase, CollectionPanelBase)

}  // namespace MiniGames
