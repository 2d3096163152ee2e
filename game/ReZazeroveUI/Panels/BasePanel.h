#pragma once
#include <string>
#include <vector>

#include "ReZazerove/EventCenter.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

namespace ReZazerove {

// What the game's screens share: click sounds and reports, and short ways to other panels and scenes, which screen
// files can call by name. A panel subscribes to signals in OnStart with itself as the owner; that lasts, hidden or not,
// until it is destroyed.
class BasePanel : public AbstractBasePanel {
public:
    // Runs when the panel is destroyed, the last one first.
    void RegisterCleanup(Callback cleanup) {
        if (cleanup) destroyCleanups.push_back(std::move(cleanup));
    }

    void ClosePage();
    void ClosePageByName(const std::string& panelName);
    void OpenPanelByPanelName(const std::string& panelName);  // it must be loaded
    void LoadPanelByPanelName(const std::string& panelName);
    void ReleaseSelf();
    void JumpToScene(const std::string& sceneName, const SceneParameters& sceneParams = {});
    TaskHandle JumpToSceneAsync(const std::string& sceneName,
                                const std::string& transitionAnimation = SceneTransitionAnimations::Fade,
                                const SceneParameters& sceneParams = {});

    virtual void PlayClickSound();
    virtual void ReportClickEvent();

    DESCRIBE(BasePanel, AbstractBasePanel, AddClickAudioForBtns, AddClickEventForBtns, ClosePage, ClosePageByName,
             OpenPanelByPanelName, LoadPanelByPanelName, ReleaseSelf)

protected:
    void InitializePanelExtensions() override;
    void OnPanelVisibilityChanged(bool isShow) override;
    void CleanupPanelExtensions() override;

    bool AddClickAudioForBtns = false, AddClickEventForBtns = false;

private:
    std::vector<Callback> destroyCleanups;
};

}  // namespace ReZazerove

extern template const engine::TypeInfo& engine::detail::TypeInfoOf<ReZazerove::BasePanel>();
