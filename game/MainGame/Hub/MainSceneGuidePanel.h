#pragma once
#include <map>
#include <string>
#include <vector>

#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Core/Signals.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// The hub: the bars that frame the main scene, one page at a time between them, and the world level's view behind.
// A tab's page is loaded when it is first chosen, the map's with the hub. Without all three bars it brings a background
// of its own.
class MainSceneGuidePanel : public BasePanel {
public:
    struct TabButtonBinding {
        PanelType panel = PanelType::none;
        Ref<Toggle> button;                        // its parent grows when it is chosen
        std::string normalSprite, selectedSprite;  // of its icon; none leaves that as it is
        bool showTopBar = true, showSideBars = true, showBottomBars = true;
        float emphasisScaleMultiplier = 1;
        DESCRIBE(TabButtonBinding, Record, panel, button, normalSprite, selectedSprite, showTopBar, showSideBars,
                 showBottomBars, emphasisScaleMultiplier)
    };

    static MainSceneGuidePanel* Instance() { return Panels::Get<MainSceneGuidePanel>(PanelType::MainSceneGuidePanel); }

    void SwitchPanel(const std::string& panelName);  // a PanelType's name or number
    AbstractBasePanel* SwitchToZonePanel();
    PanelType CurrentSubPanel() const { return currentSubPanel; }
    bool IsTopPanel() const override { return true; }

    void OpenUserInfo() { Panels::Load(PanelType::MePanel); }
    // As a pop-up that waits its turn, and that others wait for in theirs.
    void LoadQueued(const std::string& panelKey);

    // The main task that must be done before a tab opens. Tabs without an entry are open.
    std::map<PanelType, int32_t> PanelUnlockTaskSortOrder;

    DESCRIBE(MainSceneGuidePanel, BasePanel, tabButtons, selectedButtonParentScaleMultiplier,
             normalButtonParentScaleMultiplier, buttonScaleTweenDuration, topBarGroup, leftBarGroup, rightBarGroup,
             bottomNavGroup, background, SwitchPanel, OpenUserInfo, LoadQueued)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    struct BoundTab : TabButtonBinding {
        glm::vec3 baseScale;
        Tween scaling;
    };
    enum class Motion { None, Animated };
    static constexpr int NoBgLevel = -1;

    void BuildBindings();
    const BoundTab* TabOf(PanelType panel) const;
    void OnTabClicked(PanelType panel);
    bool IsUnlocked(PanelType panel) const;
    void Switch(PanelType target, Motion motion);
    void ApplyChrome(const TabButtonBinding& tab);
    void RefreshTab(BoundTab& tab, Motion motion);

    void RefreshMainSceneBackground();
    void ShowBackground(const AssetReference<Template>& reference, int level);

    std::vector<TabButtonBinding> tabButtons;
    float selectedButtonParentScaleMultiplier = 1.2f, normalButtonParentScaleMultiplier = 1;
    float buttonScaleTweenDuration = 0.2f;
    Ref<Node> topBarGroup, leftBarGroup, rightBarGroup, bottomNavGroup, background;

    std::vector<BoundTab> tabs;
    PanelType currentSubPanel = PanelType::none;
    MainSceneBgAssetLoader bgAssetLoader;
    ShownData shown;
    int bgDesiredLevel = NoBgLevel;
};

}  // namespace MainGame
