#pragma once
#include <string>
#include <vector>

#include "MiniGames/Items/ItemButtons.h"
#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Control.h"

// The two screens that every game makes its own.
namespace MiniGames {

// The screen on which a game is played. Its buttons and its item bar may be left out; those that it has are bound
// before OnStart.
class MiniGamePanelBase : public BasePanel {
public:
    void ShowPausePanel();
    void GoHome();
    void ReturnToStart();

    DESCRIBE(MiniGamePanelBase, BasePanel, pauseButton, homeButton, backToStartButton, itemButtons)

protected:
    virtual Button* PauseButton() const { return pauseButton.Get(); }
    virtual Button* HomeButton() const { return homeButton.Get(); }
    virtual Button* BackToStartButton() const { return backToStartButton.Get(); }
    virtual bool ReportFailOnLeave() const { return true; }
    virtual bool ReturnStartByEvent() const { return true; }  // false: it shows the start panel itself, and closes
    virtual void OnPauseRequested() { EventCenter::Trigger(MyEventType::GamePause); }  // the pause panel is there
    virtual void OnBeforeReturnToStart() {}

    // The item has been spent already. Unless overridden, it is published as MiniGameItemUsedSignal.
    virtual void OnItemUsedByKey(const std::string& key);

    // Those who override these call them too: the item bar rests while the panel is covered.
    void OnPause() override;
    void OnResume() override;
    void InitializePanelExtensions() override;
    void OnPanelVisibilityChanged(bool isShow) override;

    void BindCommonControls();
    void UnbindCommonControls();

    Ref<Button> pauseButton, homeButton, backToStartButton;
    Ref<ItemButtons> itemButtons;
};

// The game's screen takes no taps while this lives: a round that is as good as won cannot be left.
struct ScreenLock {
    explicit ScreenLock(AbstractBasePanel* screen = Panels::Get(PanelType::GamePanel)) : panel(screen) { Set(true); }
    ~ScreenLock() { Set(false); }
    void Set(bool blocked) const {
        if (panel) panel->SetInputBlocked(blocked);
    }
    Ref<AbstractBasePanel> panel;
};

// A window with all that a game has to show. Its screen is a <Use> of MiniGames/Collection.
class CollectionPanelBase : public BasePanel {
public:
    struct Entry {
        std::string icon, title;
        DESCRIBE(Entry, Record, icon, title)
    };
    UILayerType Layer() const override { return UILayerType::Window; }

    DESCRIBE(CollectionPanelBase, BasePanel, entries)

protected:
    virtual std::vector<Entry> Entries() const { return entries; }  // unless overridden, those of its screen file
    void OnStart() override;

private:
    std::vector<Entry> entries;
};

}  // namespace MiniGames
