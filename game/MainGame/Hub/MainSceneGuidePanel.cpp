/*
 * Drives the hub's tabs, the bars around its pages and the view behind them. Tab clicks,
 * SwitchPanel and SwitchToZonePanel all end in Switch, which opens the page and then sets bars and
 * tabs from currentSubPanel; only a click asks IsUnlocked first. BuildBindings has to fill the
 * tabs before the first Switch, because a page without a bound tab is neither loaded there nor
 * given its own bars. The background runs apart from this: it follows the user data and the
 * catalog, with bgDesiredLevel as its memory.
 */
#include "MainGame/Hub/MainSceneGuidePanel.h"

#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"

namespace MainGame {

void MainSceneGuidePanel::OnStart() {
    BuildBindings();
    if (!background) Log::Warning("MainSceneGuidePanel: 未找到背景容器节点 background，背景效果不生效。");
}

void MainSceneGuidePanel::OnEnter() {
    Switch(PanelType::TownPanel, Motion::None);
    shown.Open(*this, &MainSceneGuidePanel::RefreshMainSceneBackground,
               {UserDataService::Current(), bgAssetLoader.Of<MainSceneBgsSO>()});
    Panels::PreloadAsync(PanelType::ZonePanel);  // fetched with the tap, its ground would come after its houses
}

// The tween is killed before the scale is put back, or it would go on writing over it. With
// currentSubPanel cleared, the next OnEnter takes the full path through Switch and shows the town
// anew.
void MainSceneGuidePanel::OnExit() {
    for (BoundTab& tab : tabs) {
        tab.scaling.Kill();
        if (tab.button) tab.button->node.Parent()->SetScale(tab.baseScale);
    }
    currentSubPanel = PanelType::none;
}

void MainSceneGuidePanel::LoadQueued(const std::string& panelKey) {
    if (IsBlank(panelKey)) return Log::Warning("MainSceneGuidePanel.LoadQueued: panelKey 为空。");
    // The qualifier is needed: a bare LoadQueued would find this method and call itself without
    // end.
    MainGame::LoadQueued(panelKey);
}

// ---- Tabs

void MainSceneGuidePanel::BuildBindings() {
    // The first binding of a panel wins. Only entries with a button and a panel reach tabs, so
    // later code uses both unchecked.
    for (size_t i = 0; i < tabButtons.size(); ++i) {
        const TabButtonBinding& binding = tabButtons[i];
        if (!binding.button) {
            Log::Warning("MainSceneGuidePanel: tabButtons[{}] 配置为空或缺少 Button，已跳过。", i);
        } else if (binding.panel == PanelType::none) {
            Log::Warning("MainSceneGuidePanel: tabButtons[{}] 未指定 PanelType，已跳过。", i);
        } else if (TabOf(binding.panel)) {
            Log::Warning("MainSceneGuidePanel: PanelType '{}' 重复绑定，后者忽略。", Key(binding.panel));
        } else {
            // The base scale is read before any tab has been scaled; all later scales are worked
            // out from it and so never add up.
            tabs.push_back({binding, binding.button->node.Parent()->Scale(), {}});
            // Captures the panel and not the BoundTab, whose address may change while tabs still
            // grows.
            binding.button->changed.Add({this, [this, panel = binding.panel](bool) { OnTabClicked(panel); }});
        }
    }
    for (BoundTab& tab : tabs) {
        if (tab.emphasisScaleMultiplier > 0) continue;
        // The exchange hands the bad value to the log and stores 1 in the same step.
        Log::Warning("MainSceneGuidePanel: Tab '{}' 的 emphasisScaleMultiplier={} 非法（需 >0），已按 1 处理。",
                     Key(tab.panel), std::exchange(tab.emphasisScaleMultiplier, 1.0f));
    }
}

// Null for a panel without a tab. The pointer leads into tabs, so it holds only while that vector
// does not grow.
const MainSceneGuidePanel::BoundTab* MainSceneGuidePanel::TabOf(PanelType panel) const {
    const auto tab = std::ranges::find(tabs, panel, &BoundTab::panel);
    return tab == tabs.end() ? nullptr : &*tab;
}

// Bound only to panels that are in tabs, so TabOf finds one here. The toast's lookup finds an
// entry too, since IsUnlocked is false only where one exists.
void MainSceneGuidePanel::OnTabClicked(PanelType panel) {
    if (IsUnlocked(panel))
        Switch(panel, Motion::Animated);
    else
        Toast(Fill(GetText("完成任务{{requiredSort}}后解锁"), {{"requiredSort", PanelUnlockTaskSortOrder[panel]}}));
    // A toggle follows the finger, also where the page did not.
    TabOf(panel)->button->SetOnSilently(panel == currentSubPanel);
}

bool MainSceneGuidePanel::IsUnlocked(PanelType panel) const {
    const auto required = PanelUnlockTaskSortOrder.find(panel);
    if (required == PanelUnlockTaskSortOrder.end()) return true;
    const TaskDataService& tasks = TaskDataService::Current();
    // Without a snapshot the tab counts as open; each click asks again.
    if (tasks.TryGetSnapshot()) return tasks.IsMainTaskCompletedBySortOrder(required->second);
    Log::Warning("MainSceneGuidePanel: 任务数据未就绪，Tab '{}' 临时放行。", Key(panel));
    return true;
}

void MainSceneGuidePanel::SwitchPanel(const std::string& panelName) {
    PanelType target = PanelType::none;
    // Names are tried before numbers. Whether a panel stands behind the number is left to Switch,
    // which warns and changes nothing if there is none.
    if (!EnumFrom(panelName, target)) target = PanelType{ParseInt(panelName).value_or(0)};
    if (target == PanelType::none) return Log::Warning("MainSceneGuidePanel: 无法识别的面板名称 '{}'。", panelName);
    Switch(target, Motion::Animated);
}

// Null if the panel has no instance even after Switch has tried to load it.
AbstractBasePanel* MainSceneGuidePanel::SwitchToZonePanel() {
    Switch(PanelType::ZonePanel, Motion::Animated);
    return Panels::Get(PanelType::ZonePanel);
}

void MainSceneGuidePanel::Switch(PanelType target, Motion motion) {
    const BoundTab* chosen = TabOf(target);
    if (chosen && !Panels::Get(target)) Panels::Preload(target);
    if (!Panels::Get(target)) return Log::Warning("MainSceneGuidePanel: 未找到面板 '{}' 的实例。", Key(target));
    if (target != currentSubPanel) {
        if (currentSubPanel != PanelType::none) Panels::Close(currentSubPanel);
        Log::Info("MainSceneGuidePanel: 切换 Tab '{}' -> '{}'。", Key(currentSubPanel), Key(target));
        // Set before Show, since the page may call Switch again while it opens. The check below
        // then sees another target and leaves the bars and tabs as the inner call set them.
        currentSubPanel = target;
        Panels::Show(target);
    } else if (!Panels::IsPresent(target)) {
        Panels::Show(target);
    }
    if (target != currentSubPanel) return;  // the page has sent the player on
    // A page without a tab keeps the bars of the page before, but the loop below still leaves no
    // tab chosen.
    if (chosen) ApplyChrome(*chosen);
    for (BoundTab& tab : tabs) RefreshTab(tab, motion);
}

void MainSceneGuidePanel::ApplyChrome(const TabButtonBinding& tab) {
    const auto show = [](const Ref<Node>& part, bool isShown) {
        if (part) part->SetActive(isShown);
    };
    show(topBarGroup, tab.showTopBar);
    show(leftBarGroup, tab.showSideBars);
    show(rightBarGroup, tab.showSideBars);
    show(bottomNavGroup, tab.showBottomBars);
    // One hidden bar is enough to hide it: with showBottomBars false it goes, though the top and
    // side bars stay.
    show(background, tab.showTopBar && tab.showSideBars && tab.showBottomBars);
}

void MainSceneGuidePanel::RefreshTab(BoundTab& tab, Motion motion) {
    const bool isChosen = tab.panel == currentSubPanel;
    // Silently, or the change would come back as a click and run Switch again.
    tab.button->SetOnSilently(isChosen);
    if (const std::string& icon = isChosen ? tab.selectedSprite : tab.normalSprite; !icon.empty())
        tab.button->SetIcon(icon);

    Node& holder = *tab.button->node.Parent();
    const float state = isChosen ? selectedButtonParentScaleMultiplier : normalButtonParentScaleMultiplier;
    // With an emphasis of 1.5 and the default multipliers, a chosen tab stands at 1.5 * 1.2 = 1.8
    // times its base, any other at 1.5.
    const glm::vec3 scale = tab.baseScale * tab.emphasisScaleMultiplier * state;
    tab.scaling.Kill();
    if (motion == Motion::None || buttonScaleTweenDuration <= 0)
        holder.SetScale(scale);
    else if (holder.Scale() != scale)
        tab.scaling =
            ScaleTo(holder, scale, buttonScaleTweenDuration).SetEase(isChosen ? Ease::OutBack : Ease::OutQuad);
}

// ---- The view behind, by world level

void MainSceneGuidePanel::RefreshMainSceneBackground() {
    const auto catalog = bgAssetLoader.BgsConfig();
    // Either source may arrive last, so an early call just returns and a later one does the work.
    if (!background || !catalog) return;
    const UserData* profile = UserDataService::Current().Profile();
    if (!profile) return Log::Warning("MainSceneGuidePanel: 用户数据未就绪，背景保持当前显示。");
    const auto& views = catalog->mainSceneBgs;
    if (views.empty()) return Log::Warning("MainSceneGuidePanel: MainSceneBgsSO 未配置任何背景，背景保持当前显示。");

    // With 5 views, level 7 gives index 4 and level -2 gives 0. The empty check above must stay
    // first: the upper bound would be -1, below the lower one.
    const int level = std::clamp(profile->WorldLevel(), 0, static_cast<int>(views.size()) - 1);
    if (level != profile->WorldLevel())
        Log::Warning("MainSceneGuidePanel: WorldLevel={} 超出背景表范围（{} 项），已按下标 {} 兜底。",
                     profile->WorldLevel(), views.size(), level);
    if (Changes(bgDesiredLevel, level)) ShowBackground(views[level], level);
}

void MainSceneGuidePanel::ShowBackground(const AssetReference<Template>& reference, int level) {
    if (!reference.HasValidKey())
        return Log::Warning("MainSceneGuidePanel: WorldLevel={} 未配置背景引用，保持当前显示。", level);
    Log::Info("MainSceneGuidePanel: 背景切换至 WorldLevel={}（请求 {}）。", level, reference.key);
    // The callback puts back NoBgLevel, which no clamped level equals, so the next refresh asks
    // for the view again.
    bgAssetLoader.InstantiateAsync(reference, *background, {}, {this, [this] { bgDesiredLevel = NoBgLevel; }});
}

// A part of such a view that is there from some world level on.
class WorldLevelThing : public Component {
public:
    // Inclusive: a thing from 2 is hidden in a view of level 1 and shown at 2 and 3.
    int from = 0;
    DESCRIBE(WorldLevelThing, Component, from)
};

class WorldLevelView : public Component {
public:
    int level = 0;
    DESCRIBE(WorldLevelView, Component, level)

protected:
    // Decided once, when the view is built, from the view's own level and not from the profile.
    void OnBuilt() override {
        node.EachInSubtree<WorldLevelThing>([&](WorldLevelThing& thing) { thing.node.SetActive(thing.from <= level); });
    }
};

REGISTER(MainSceneGuidePanel, WorldLevelThing, WorldLevelView)

}  // namespace MainGame
