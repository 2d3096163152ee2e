/*
 * Carries out changes of scene and keeps what belongs to them: the loading pages, the parameters
 * handed to each scene and the keys a new scene must mark before it is uncovered. An asynchronous
 * switch shows its page, stores the parameters, loads, activates, waits for the keys and hides the
 * page. The immediate one only stores the parameters and loads. Both set pendingActivation before
 * they load, and the handlers for unloaded and loaded scenes read it to tell a reload from a
 * departure.
 */
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

void SceneTransitionManager::OnAwake() {
    Scenes& scenes = Application::Current().scenes;
    scenes.unloaded.AddOnce({this, &SceneTransitionManager::SceneUnloaded});
    scenes.loaded.AddOnce({this, &SceneTransitionManager::SceneLoaded});
    Log::Info("SceneTransitionManager: 已订阅场景加载/卸载事件，用于维护跨场景参数仓库。");
}

// ---- Switching

TaskHandle SceneTransitionManager::LoadSceneAsync(const std::string& sceneName, const std::string& transitionAnimation,
                                                  const SceneParameters& sceneParams) {
    // The comma expression logs first and then yields an empty handle, so a refused call starts no
    // task.
    if (isLoading) return Log::Warning("SceneTransitionManager: 当前已有场景切换任务正在执行"), TaskHandle();
    if (IsBlank(sceneName)) return Log::Warning("SceneTransitionManager: sceneName 为空"), TaskHandle();
    Log::Info("SceneTransitionManager: 开始异步切换到场景 '{}'，过渡='{}'，参数数量={}。", sceneName,
              transitionAnimation.empty() ? "None" : transitionAnimation, sceneParams.size());
    return Start(Switch(sceneName, transitionAnimation, sceneParams));
}

// This path never sets isLoading; it only respects a running asynchronous switch. The parameters
// must be stored before the load, so that the new scene finds them when it starts.
void SceneTransitionManager::LoadScene(const std::string& sceneName, const SceneParameters& sceneParams) {
    if (isLoading) return Log::Warning("SceneTransitionManager: 当前已有异步场景切换任务正在执行，忽略同步切场请求。");
    if (IsBlank(sceneName)) return Log::Warning("SceneTransitionManager: sceneName 为空");
    PrepareParameters(sceneName, sceneParams);
    Log::Info("SceneTransitionManager: 立即切换到场景 '{}'，参数数量={}。", sceneName, sceneParams.size());
    try {
        Application::Current().scenes.Load(sceneName);
    } catch (const std::exception& error) {
        Log::Error("SceneTransitionManager: 同步加载场景 '{}' 失败: {}", sceneName, error.what());
        // The scene will not arrive, so its mark is taken back before the caller gets the
        // exception.
        ClearPendingActivation(sceneName);
        throw;
    }
}

// The arguments are taken by value because the coroutine outlives the call that started it;
// references would dangle after the first wait.
Task SceneTransitionManager::Switch(std::string sceneName, std::string transitionAnimation,
                                    SceneParameters sceneParams) {
    isLoading = true;
    // PrepareParameters sets this again, but ShowPage already needs it, as it hands the name to
    // the panel it shows.
    pendingActivation = sceneName;
    ShowPage(transitionAnimation);
    PrepareParameters(sceneName, sceneParams);
    // The page is looked up on each report, so a switch without a page, or one whose page has
    // gone, reports to nobody.
    const auto report = [this](float progress) {
        if (auto* page = dynamic_cast<ISceneLoadingPage*>(activePage.component.Get())) page->OnProgress(progress);
    };
    report(0);

    std::shared_ptr<SceneLoad> load;
    // A catch block may not contain co_await, so the exception is kept here and thrown again once
    // GiveUp has hidden the page.
    std::exception_ptr failure;
    try {
        load = Application::Current().scenes.Load(sceneName, false);
    } catch (const std::exception& error) {
        Log::Error("SceneTransitionManager: 异步加载场景 '{}' 时抛出异常: {}", sceneName, error.what());
        failure = std::current_exception();
    }
    if (!load) {
        co_await GiveUp(sceneName);
        std::rethrow_exception(failure);
    }

    // The page finishes its entry animation before the scene may activate, so the change happens
    // behind a full cover. The condition also ends when the panel is gone, or the switch would
    // wait for ever.
    if (auto* panel = dynamic_cast<AbstractBasePanel*>(activePage.component.Get()))
        co_await Until([page = Ref<AbstractBasePanel>(panel)] { return !page || !page->IsPlayingAnimation(); });
    // Progress up to 0.9 is stretched over the whole bar: 0.45 is reported as 0.5. Checking done
    // as well ends the loop for a load that finishes without reaching 0.9.
    while (load->progress < 0.9f && !load->done) {
        report(std::clamp(load->progress / 0.9f, 0.0f, 1.0f));
        co_await NextFrame();
    }
    report(1);
    // Activation is held back until this point, after the page's entry and the progress loop.
    load->mayActivate = true;
    co_await Until([load] { return load->done; });
    // A failure found here is logged and the task ends normally, whereas an exception from Load
    // above is passed on to whoever awaits the task.
    if (!load->error.empty()) {
        Log::Error("SceneTransitionManager: 无法异步加载场景 {}", sceneName);
        co_return co_await GiveUp(sceneName);
    }

    // PrepareParameters emptied the set before the load, so these keys were registered during this
    // switch. One that is added during the wait prolongs it, within the same time limit.
    if (!openKeys.empty()) {
        Log::Info("SceneTransitionManager: 场景已激活，等待 {} 个就绪标记完成", openKeys.size());
        // Interface time: a scene that starts paused must not keep its loading page for ever.
        if (co_await Until([this] { return openKeys.empty(); }, ReadinessTimeout)) {
            Log::Info("SceneTransitionManager: 所有就绪标记已完成，准备隐藏加载页");
        } else {
            std::string open;
            for (const std::string& key : openKeys) open += (open.empty() ? "" : ", ") + key;
            Log::Warning("SceneTransitionManager: 场景就绪等待超时 (30s)，剩余未就绪: {}", open);
            // The leftovers are dropped, so a MarkReady that comes too late finds no key and only
            // logs a warning.
            openKeys.clear();
        }
    }
    co_await HidePage();
    co_await NextFrame();
    // New switches are refused until the page is hidden and one more frame has passed.
    isLoading = false;
}

// The player stays where he was.
Task SceneTransitionManager::GiveUp(std::string sceneName) {
    // While the mark stood, SceneUnloaded would take an unload of this scene for a reload and keep
    // its parameters.
    ClearPendingActivation(sceneName);
    if (UIManager* manager = UIManager::Instance()) manager->ResetLayerClearingFlag();
    co_await HidePage();
    isLoading = false;
}

// ---- The loading page

void SceneTransitionManager::ShowPage(const std::string& transitionAnimation) {
    // With an empty activePage, progress reports and HidePage do nothing, which is how a switch
    // without a page runs.
    activePage = {};
    if (IsBlank(transitionAnimation)) return;
    if (transitionAnimation == SceneTransitionAnimations::Fade) CreateDefaultPage();
    // The lookup must follow CreateDefaultPage, which may just have added the entry. Without a UI
    // manager that creation is put off, and this switch goes on uncovered after the warning.
    const auto known = pages.find(transitionAnimation);
    UIManager* manager = UIManager::Instance();
    if (known == pages.end() || !GetLoadingPage(transitionAnimation))
        return Log::Warning("SceneTransitionManager: 未找到过渡动画 '{}' 对应的加载页", transitionAnimation);
    // This is a copy, so unregistering the page during the switch does not keep HidePage from
    // taking it away.
    activePage = known->second;
    if (manager && !activePage.panelKey.empty())
        manager->ShowGlobal(activePage.panelKey, pendingActivation);
    else
        dynamic_cast<ISceneLoadingPage&>(*activePage.component).OnPageEnter();
}

Task SceneTransitionManager::HidePage() {
    // The page is taken out of activePage first, so nothing reports to it while it closes.
    const Page page = std::exchange(activePage, {});
    auto* shown = dynamic_cast<ISceneLoadingPage*>(page.component.Get());
    if (!shown) co_return;
    UIManager* manager = UIManager::Instance();
    if (page.panelKey.empty() || !manager) {
        shown->OnPageExit();
        co_return;
    }
    // The callback and the waiting condition share this flag, so it stays valid for whichever is
    // released last. The wait also ends if the page's component disappears. If Close refuses, no
    // callback is awaited and the node is switched off directly.
    const auto hidden = std::make_shared<bool>(false);
    if (manager->Close(page.panelKey, {this, [hidden] { *hidden = true; }}))
        co_await Until([hidden, page] { return *hidden || !page.component; });
    else
        shown->Root().SetActive(false);
}

void SceneTransitionManager::RegisterLoadingPage(const std::string& transitionAnimation, Component& loadingPage) {
    if (IsBlank(transitionAnimation)) return Log::Warning("RegisterLoadingPage: transitionAnimation 为空");
    auto* page = dynamic_cast<ISceneLoadingPage*>(&loadingPage);
    if (!page) return Log::Warning("RegisterLoadingPage: loadingPage 无效");
    // An empty panelKey means that the page is entered and left directly. A loading panel
    // registered before there is a UI manager keeps this form too; otherwise it is enrolled in the
    // global layer and goes by its panel key.
    Page entry{&loadingPage, ""};
    auto* panel = dynamic_cast<SceneLoadingGlobalPanel*>(&loadingPage);
    if (UIManager* manager = UIManager::Instance(); panel && manager) {
        manager->EnrollExternalPanel(*panel, UILayerType::Global);
        entry.panelKey = panel->PanelKey();
        panel->node.SetName(entry.panelKey);
    }
    page->Root().SetActive(false);
    // A second registration under the same name replaces the first.
    pages[transitionAnimation] = entry;
}

bool SceneTransitionManager::UnregisterLoadingPage(const std::string& transitionAnimation) {
    return pages.erase(transitionAnimation) > 0;
}

// Null means either that the name is unknown or that its entry no longer leads to a loading page.
ISceneLoadingPage* SceneTransitionManager::GetLoadingPage(const std::string& transitionAnimation) const {
    const auto page = pages.find(transitionAnimation);
    return page == pages.end() ? nullptr : dynamic_cast<ISceneLoadingPage*>(page->second.component.Get());
}

void SceneTransitionManager::CreateDefaultPage() {
    // A page already registered under this name takes precedence over the default. When creation
    // is put off until the manager is ready, this check runs again then.
    if (GetLoadingPage(SceneTransitionAnimations::Fade)) return;
    UIManager* manager = UIManager::Instance();
    if (!manager) return UIManager::WhenReady({this, &SceneTransitionManager::CreateDefaultPage});
    Node& page = manager->GlobalLayer().AddChild("DefaultSceneLoadingPage", Node::Shape::Rectangle);
    RegisterLoadingPage(SceneTransitionAnimations::Fade, page.Add<DefaultSceneLoadingPage>());
}

// ---- Readiness

void SceneTransitionManager::RegisterReadinessKey(const std::string& key) {
    if (IsBlank(key)) return Log::Warning("SceneTransitionManager: RegisterReadinessKey key 为空");
    // The keys form a set: registering one twice still takes a single MarkReady. A key must be
    // registered after PrepareParameters, which clears them all.
    openKeys.insert(key);
    Log::Info("SceneTransitionManager: 注册就绪标记 '{}'，当前等待数={}", key, openKeys.size());
}

void SceneTransitionManager::MarkReady(const std::string& key) {
    if (IsBlank(key)) return Log::Warning("SceneTransitionManager: MarkReady key 为空");
    if (!openKeys.erase(key))
        return Log::Warning("SceneTransitionManager: 尝试标记不存在的 key '{}'（可能重复调用或未注册）", key);
    Log::Info("SceneTransitionManager: 就绪标记 '{}' 已移除，剩余等待数={}", key, openKeys.size());
}

// ---- Parameters: they live until their scene unloads; one that is loaded again keeps them.

void SceneTransitionManager::PrepareParameters(const std::string& sceneName, const SceneParameters& sceneParams) {
    openKeys.clear();
    pendingActivation = sceneName;
    if (!sceneParams.empty()) {
        // The new parameters replace the old ones as a whole and are not merged. A switch without
        // parameters erases what an earlier one left, so the scene never reads stale values.
        parameters[sceneName] = sceneParams;
        Log::Info("SceneTransitionManager: 已为场景 '{}' 准备 {} 个跨场景参数。", sceneName, sceneParams.size());
    } else if (parameters.erase(sceneName)) {
        Log::Info("SceneTransitionManager: 场景 '{}' 本次未传参数，已主动清理旧参数。", sceneName);
    } else {
        Log::Info("SceneTransitionManager: 场景 '{}' 本次未传参数，仓库中无旧参数可清理。", sceneName);
    }
}

// Values are looked up under the active scene's name, so those prepared for the next scene stay
// out of sight until it is active. An absent key gives empty data without a warning.
PanelData SceneTransitionManager::GetSceneParam(const std::string& key) const {
    if (IsBlank(key)) return Log::Warning("SceneTransitionManager: TryGetSceneParam 的 key 为空。"), PanelData();
    const std::string& active = Application::Current().scenes.Active();
    if (active.empty())
        return Log::Warning("SceneTransitionManager: 当前激活场景无效，无法读取参数 key='{}'。", key), PanelData();
    const auto scene = parameters.find(active);
    if (scene == parameters.end()) return {};
    const auto value = scene->second.find(key);
    return value == scene->second.end() ? PanelData() : value->second;
}

void SceneTransitionManager::ClearPendingActivation(const std::string& sceneName) {
    // Only the scene's own mark is cleared; one that names another scene stays.
    if (pendingActivation.empty() || pendingActivation != sceneName) return;
    Log::Info("SceneTransitionManager: 清除待激活场景标记 '{}'。", pendingActivation);
    pendingActivation.clear();
}

void SceneTransitionManager::SceneUnloaded(const std::string& sceneName) {
    if (sceneName.empty()) return;
    // On a reload the new parameters are already stored under the same name when the old scene
    // unloads, so erasing by name would destroy them.
    if (pendingActivation == sceneName)
        Log::Info("SceneTransitionManager: 场景 '{}' 正在执行同名重载，跳过参数清理。", sceneName);
    else if (parameters.erase(sceneName))
        Log::Info("SceneTransitionManager: 场景 '{}' 已卸载，已清理其跨场景参数。", sceneName);
}

void SceneTransitionManager::SceneLoaded(const std::string& sceneName) {
    if (sceneName.empty() || pendingActivation != sceneName) return;
    Log::Info("SceneTransitionManager: 场景 '{}' 已激活，清除待激活场景标记。", sceneName);
    // From here on, an unload of this scene is a real departure and erases its parameters.
    pendingActivation.clear();
}

REGISTER(SceneTransitionManager)

}  // namespace ReZazerove
