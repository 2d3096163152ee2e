/*
 * Keeps panels in four layers and decides which are shown, paused, closed or destroyed. A key
 * leads through the map of panels to a panel, and showing it puts it into the page stack, the
 * window list or the global stack, takes it out of the other two and works out anew who runs. Tips
 * are in none of them. Closing undoes that, while End also drops the panel from the map together
 * with its provider record. The first manager stays active across scenes; unloading a scene sweeps
 * away pages and windows but leaves global panels and tips.
 */
#include "ReZazeroveUI/Panels/UIManager.h"

#include <algorithm>
#include <stdexcept>

#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ReZazeroveUI/Panels/WindowHandlers.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

// Hooks of panels, close callbacks and listeners of the visibility event call back into the manager at any point, so
// every step here first brings the books in order and then calls out, and takes nothing for granted afterwards.
namespace ReZazerove {

namespace {
// Belongs to the application and not to a manager, so callbacks can queue up here before the first
// manager exists.
struct Manager {
    Ref<UIManager> active;
    std::vector<UIManager::Callback> waiting;
};
Manager& TheManager() {
    return Application::Current().Service<Manager>();
}

struct LayerInfo {
    const char* name;
    int order;
};
// The order matters: Absorb picks an entry by the numeric value of UILayerType, and OnCreated
// fills layerRoots by the same position.
constexpr LayerInfo Layers[] = {{"PanelLayer", UIManager::PanelLayerSortingOrder},
                                {"WindowLayer", UIManager::WindowLayerSortingOrder},
                                {"GlobalLayer", UIManager::GlobalLayerSortingOrder},
                                {"TipLayer", UIManager::TipLayerSortingOrder}};

bool IsReserved(const std::string& name) {
    return std::any_of(std::begin(Layers), std::end(Layers),
                       [&](const LayerInfo& layer) { return name == layer.name; });
}
}  // namespace

UIManager* UIManager::Instance() {
    return Application::Exists() ? TheManager().active.Get() : nullptr;
}

// Runs the callback at once when a manager is active; otherwise it waits for OnCreated, which runs
// the queue in the order of arrival. An empty callback is ignored.
void UIManager::WhenReady(Callback callback) {
    if (!callback) return;
    if (Instance())
        callback();
    else
        TheManager().waiting.push_back(std::move(callback));
}

// ---- Waking and layers

void UIManager::OnCreated() {
    // A later manager hands its panels to the active one and goes. It never becomes active itself,
    // which is why OnDestroyed does nothing for it.
    if (UIManager* active = Instance()) {
        active->Absorb(*this);
        Destroy(node);
        return;
    }
    TheManager().active = this;
    Application& application = Application::Current();
    if (node.Parent() != &application.world.Persistent()) node.SetParent(application.world.Persistent());
    // The layers have to stand before RegisterPanels below, because that moves panels into them.
    for (int layer = 0; layer < 4; ++layer)
        layerRoots[layer] = &EnsureLayer(Layers[layer].name, Layers[layer].order, true);
    RegisterPanelAssetProvider(std::make_shared<ResourcesPanelAssetProvider>());
    Log::Info("UIManager: 已注册默认 ResourcesPanelAssetProvider。");
    RegisterPanels(node, true);
    Log::Info("页面载入字典完毕");
    application.scenes.unloaded.Add({this, &UIManager::SceneUnloaded});
    application.scenes.loaded.Add({this, &UIManager::SceneLoaded});
    // The queue is emptied before the first callback runs. A callback that calls WhenReady again
    // finds the active manager and is served at once, so the list being walked does not change.
    // One that throws is logged and does not keep the rest from running.
    for (const Callback& callback : std::exchange(TheManager().waiting, {})) {
        try {
            callback();
        } catch (const std::exception& error) {
            Log::Error("UIManager.NotifyInstanceReady: 就绪回调抛出异常: {}", error.what());
        }
    }
    SignalBus::Subscribe(this, &UIManager::LanguageChanged);
}

void UIManager::OnDestroyed() {
    if (Instance() != this) return;
    // From here on Instance() gives null, so the load callbacks below cannot reach a manager that
    // is half gone. The loads in flight are moved out for the same reason, and their callers get a
    // null panel instead of waiting for good.
    TheManager().active = nullptr;
    auto loading = std::exchange(inFlight, {});
    Log::Info("UIManager: 开始清理页面 provider 运行时状态，当前页面记录数={}。", records.size());
    records.clear();
    for (auto& [key, load] : loading) {
        load.waiting.Stop();
        for (const Loaded& callback : load.request.callbacks) {
            try {
                callback(nullptr);
            } catch (const std::exception& error) {
                Log::Error("UIManager.CleanupPanelAssetProviders: 挂起加载回调抛异常: {}", error.what());
            }
        }
    }
    // The records refer to their providers and were cleared above, so the providers go last.
    providers.clear();
}

Node& UIManager::EnsureLayer(const std::string& name, int sortingOrder, bool takesHits) {
    Node* root = node.Find(name);
    // A child of that name without a rectangle does not serve as a layer, so a new one is added
    // beside it. One that does serve is reused, with its stretch, order and hits set again.
    if (!root || !root->HasRect()) root = &node.AddChild(name, Node::Shape::Rectangle);
    root->Stretch();
    auto& canvas = root->GetOrAdd<Canvas>();
    canvas.SetOrder(sortingOrder);
    canvas.takesHits = takesHits;
    return *root;
}

// Copies the scaling of the canvas at the root of the panel layer, so that a canvas elsewhere
// scales alike. The layers must exist by then.
void UIManager::SyncCanvasScalerTo(Canvas* other) const {
    if (!other) return;
    const Canvas& shared = PanelLayer().Get<Canvas>()->Root();
    other->reference = shared.reference;
    other->matchHeight = shared.matchHeight;
    other->Fit();
}

// A scene may carry a manager of its own, for its panels: the first one takes them over.
void UIManager::Absorb(UIManager& newcomer) {
    for (UILayerType layer : {UILayerType::Panel, UILayerType::Window}) {
        Node* source = newcomer.node.Find(Layers[static_cast<int>(layer)].name);
        // Moving the front child away shortens the list, so the loop ends when the source layer is
        // empty. The children are already in their new layer, hence the registration without a
        // move.
        while (source && !source->Children().empty()) {
            Node& child = *source->Children().front();
            child.SetParent(LayerRoot(layer));
            RegisterPanels(child, false);
        }
    }
    // Picks up panels outside those two layers and moves them into ours, since the newcomer's node
    // is destroyed right after. Those whose key is already taken stay behind and go with it.
    RegisterPanels(newcomer.node, true);
}

// Enters the panels beneath the source under their key, or under the name of their node if they
// have none: a panel without a key on a node "Shop" becomes "Shop". The first panel with a key
// keeps it, unless its entry has become empty.
void UIManager::RegisterPanels(Node& source, bool move) {
    std::vector<Panel*> found;
    // Collected first, because PlaceInLayer changes parents and would disturb the walk through the
    // tree.
    source.EachInSubtree<Panel>([&](Panel& panel) { found.push_back(&panel); });
    for (Panel* panel : found) {
        const std::string key = panel->panelKey.empty() ? panel->node.Name() : panel->panelKey;
        if (auto& known = panels[key]; !known) {
            // Written back because showing, closing and Forget look the panel up by its own
            // panelKey.
            panel->panelKey = key;
            known = panel;
            if (move) PlaceInLayer(*panel);
        }
    }
}

void UIManager::PlaceInLayer(Panel& panel) {
    Node& root = LayerRoot(panel.Layer());
    if (panel.node.Parent() != &root) panel.node.SetParent(root);
    ApplyRenderPriority(panel);
}

// An order above zero needs a canvas of the panel's own, which is added if missing. When the order
// is no longer above zero, a canvas with a nonzero order is destroyed, while one with order zero
// stays.
void UIManager::ApplyRenderPriority(Panel& panel) {
    const int order = panel.RenderSortingOrder();
    Canvas* own = panel.node.Get<Canvas>();
    if (order > 0)
        (own ? *own : panel.node.Add<Canvas>()).SetOrder(order);
    else if (own && own->Order())
        Destroy(*own);
}

Node& UIManager::EnsurePersistentLayer(const std::string& layerName, int sortingOrder, bool addRaycaster) {
    if (IsBlank(layerName)) throw std::invalid_argument("EnsurePersistentLayer: layerName 不能为空");
    if (IsReserved(layerName))
        throw std::invalid_argument("EnsurePersistentLayer: '" + layerName + "' 是框架四层保留名，禁止用作常驻层名");
    // A layer that exists is returned as it is: the sorting order and the raycaster flag count
    // only for the call that creates it.
    if (Node* known = node.Find(layerName); known && known->HasRect()) return *known;
    Node& root = EnsureLayer(layerName, sortingOrder, addRaycaster);
    root.Add<CanvasGroup>();
    return root;
}

void UIManager::ReleasePersistentLayer(const std::string& layerName) {
    // The four layers of the framework cannot be released this way, because layerRoots points to
    // them.
    if (!layerName.empty() && !IsReserved(layerName)) Destroy(node.Find(layerName));
}

void UIManager::AttachTip(Node& tip) {
    if (tip.Parent() != &TipLayer()) tip.SetParent(TipLayer());
    tip.SetPlace(-1);
}

// Unlike RegisterPanels, this replaces whatever panel had the key before.
void UIManager::EnrollExternalPanel(Panel& panel, UILayerType layer) {
    panel.SetRuntimeLayer(layer);
    if (panel.node.Parent() != &LayerRoot(layer)) panel.node.SetParent(LayerRoot(layer));
    ApplyRenderPriority(panel);
    if (panel.panelKey.empty()) panel.panelKey = panel.node.Name();
    panels[panel.panelKey] = &panel;
}

void UIManager::RefreshLocalization() {
    LocalizationRefreshRegistry::RefreshAll();
    // A copy, since a panel's hook may load or end panels and so change the map during the walk.
    const auto known = panels;
    for (const auto& [key, panel] : known)
        if (panel) Guarded([&] { panel->OnLocalizationChanged(); });
}

void UIManager::ShowToast(const std::string& message, float width, float height, float showTime) {
    if (toastService)
        toastService->ShowToast(message, width, height, showTime);
    else
        Log::Warning("UIManager.ShowToast: 未注册 IToastService，消息被丢弃: {}", message);
}

void UIManager::ShowPlatformToast(const std::string& message, const std::string& type, int duration) {
    PlatformBridge::Instance().ShowToast(message, type, duration);
}

// ---- Scenes

void UIManager::SceneUnloaded(const std::string&) {
    isClearingLayers = isUnloading = true;
    // Pages and windows leave the books before the first hook runs, so a hook that asks finds
    // nothing open. Pages then close from the top down. The global stack is not touched.
    const Stack pages = std::exchange(pageStack, {});
    const auto windows = std::exchange(activeWindows, {});
    pausePanelRefCount = 0;
    for (auto page = pages.rbegin(); page != pages.rend(); ++page) {
        Panel* panel = page->Get();
        if (!panel) continue;
        panel->ShowPanel(false);
        AnnounceHidden(panel->panelKey);
    }
    for (const auto& [key, window] : windows) {
        if (!window) continue;
        window->ShowPanel(false);
        AnnounceHidden(key);
    }
    ClearLayers();
    isUnloading = false;
    // Counted up only when the sweep is over.
    ++scene;
}

void UIManager::ClearLayers() {
    // Empty entries go too. Searching from the start each time is needed because End may change
    // the map and leave an iterator invalid; it takes its entry out first, which brings the loop
    // nearer to its end.
    const auto goes = [](const auto& entry) { return !entry.second || entry.second->Layer() <= UILayerType::Window; };
    // One by one: a panel that ends may load another.
    for (auto next = panels.begin(); (next = std::find_if(panels.begin(), panels.end(), goes)) != panels.end();)
        End(next->first);
    // What remains in the two layers without a panel in its subtree belongs to no entry of the
    // map, so End would not reach it.
    for (const Node* root : {&PanelLayer(), &WindowLayer()})
        for (Node* child : std::vector(root->Children().begin(), root->Children().end()))
            if (!child->InSubtree<Panel>()) Destroy(*child);
}

void UIManager::SceneLoaded(const std::string&) {
    isClearingLayers = false;
    RegisterPanels(Application::Current().world.Scene(), true);
}

// ---- Showing

// A panel that is still on its way out leaves first, so that its OnExit sees the data with which it was shown.
// False when that was the end of it.
static bool FinishLeaving(AbstractBasePanel& panel) {
    panel.FlushPendingExit();
    return !panel.Retired();
}

void UIManager::Show(const std::string& panelKey, PanelData data) {
    if (Panel* panel = GetPanel(panelKey))
        Route(*panel, std::move(data));
    else
        Log::Error("Show: 未找到面板 {}", panelKey);
}

void UIManager::ShowAsWindow(const std::string& panelKey, PanelData data) {
    // Skips Route, and with it the panel's own layer, so the pending release has to be taken back
    // here.
    if (Panel* panel = GetPanel(panelKey))
        releasing.erase(panelKey), ShowWindow(*panel, std::move(data));
    else
        Log::Error("ShowAsWindow: 未找到 {}", panelKey);
}

void UIManager::ShowGlobal(const std::string& panelKey, PanelData data) {
    if (Panel* panel = GetPanel(panelKey))
        releasing.erase(panelKey), ShowGlobalInternal(*panel, std::move(data));
    else
        Log::Error("ShowGlobal: 未找到 {}", panelKey);
}

void UIManager::Route(Panel& panel, PanelData data) {
    releasing.erase(panel.panelKey);  // whoever wants to see it again takes its release back
    if (const auto record = records.find(panel.panelKey); record != records.end()) record->second.wasPreloaded = false;
    switch (panel.Layer()) {
        // Tips have no stack, so nothing is paused or detached for them.
        case UILayerType::Tip:
            if (!FinishLeaving(panel)) return;
            ApplyRenderPriority(panel);
            panel.SetContextObject(std::move(data));
            panel.node.SetPlace(-1);
            panel.ShowPanel(true);
            AnnounceShown(panel);
            break;
        case UILayerType::Global:
            ShowGlobalInternal(panel, std::move(data));
            break;
        case UILayerType::Window:
            ShowWindow(panel, std::move(data));
            break;
        default:
            ShowPanelOnStack(panel, std::move(data));
    }
}

// What an ending panel opens would end with the scene before anybody saw it.
bool UIManager::RefusedByUnload(Panel& panel) {
    if (isUnloading && panel.State() == PanelState::None) panel.node.SetActive(false);
    return isUnloading;
}

// Not for a panel that has closed itself on its way in: the last word about it was the right one.
void UIManager::AnnounceShown(Panel& panel) {
    if (panel.IsShown() && !panel.Retired()) OnPanelVisibilityChanged(panel.panelKey, true);
}

// Nor for one that its own end, or whoever heard of that, has brought back.
void UIManager::AnnounceHidden(const std::string& key) {
    if (const Panel* panel = GetPanel(key); !panel || !panel->IsShown()) OnPanelVisibilityChanged(key, false);
}

void UIManager::ShowPanelOnStack(Panel& panel, PanelData data) {
    if (RefusedByUnload(panel) || !FinishLeaving(panel)) return;
    const auto isTopPage = [](const Panel& other) { return other.Layer() == UILayerType::Panel && other.IsTopPanel(); };
    ApplyRenderPriority(panel);
    // A page already on top keeps its context and is not shown again. One from further down is
    // moved up: with A, B, C open, showing A gives B, C, A. It is still open, so it gets no second
    // ShowPanel; SyncVisiblePanelStates resumes it and pauses C.
    if (Top(pageStack) != &panel) {
        const bool buried = Remove(pageStack, panel);
        if (!buried) {
            DetachFromOtherContainers(panel, UILayerType::Panel);
            panel.SetRuntimeLayer(UILayerType::Panel);
            if (panel.node.Parent() != &PanelLayer()) panel.node.SetParent(PanelLayer());
        }
        pageStack.emplace_back(&panel);
        BringToFront(panel, panel.IsTopPanel(), isTopPage);
        panel.SetContextObject(std::move(data));
        if (!buried) panel.ShowPanel(true);
        SyncVisiblePanelStates();
    }
    AnnounceShown(panel);
}

void UIManager::ShowWindow(Panel& panel, PanelData data) {
    if (RefusedByUnload(panel) || !FinishLeaving(panel)) return;
    panel.SetRuntimeLayer(UILayerType::Window);
    // Runs after the layer is set and before the window is listed, so a panel that was a page
    // leaves the page stack and the page beneath can resume.
    DetachFromOtherContainers(panel, UILayerType::Window);
    if (panel.node.Parent() != &WindowLayer()) panel.node.SetParent(WindowLayer());
    ApplyRenderPriority(panel);
    if (panel.windowConfig.draggable) panel.node.GetOrAdd<WindowDragHandler>().SetTarget(panel.node);
    // The focus handler keeps this beyond the call, so it holds a reference that it can test and
    // not a bare pointer.
    const auto focus = [this, window = Ref<Panel>(&panel)] {
        if (window)
            BringToFront(*window, window->windowConfig.alwaysOnTop,
                         [](const Panel& other) { return other.windowConfig.alwaysOnTop; });
    };
    panel.node.GetOrAdd<WindowFocusHandler>().OnFocus = focus;
    // Showing an open window again must not list it twice or count its pause twice. The matching
    // minus one comes from SyncAfter, which reads pauseUnderlyingPanel again, so the flag must not
    // change while the window is open.
    if (!IsWindowShowing(panel.panelKey)) {
        activeWindows.emplace_back(panel.panelKey, &panel);
        if (panel.windowConfig.pauseUnderlyingPanel) ChangePauseCount(1);
    }
    panel.SetContextObject(std::move(data));
    focus();
    panel.ShowPanel(true);
    AnnounceShown(panel);
}

// Not refused while a scene unloads, because the sweep leaves this layer alone.
void UIManager::ShowGlobalInternal(Panel& panel, PanelData data) {
    if (!FinishLeaving(panel)) return;
    panel.SetRuntimeLayer(UILayerType::Global);
    DetachFromOtherContainers(panel, UILayerType::Global);
    if (panel.node.Parent() != &GlobalLayer()) panel.node.SetParent(GlobalLayer());
    ApplyRenderPriority(panel);
    const bool isTop = Top(globalStack) == &panel;
    if (!isTop)
        if (Panel* top = Top(globalStack)) top->SetPaused(true);
    // A panel from further down is only moved up and resumed by SyncGlobalStates. The one on top,
    // unlike a top page, takes the new data and is shown again.
    const bool buried = !isTop && Remove(globalStack, panel);
    if (!isTop) globalStack.emplace_back(&panel);
    panel.node.SetPlace(-1);
    panel.SetContextObject(std::move(data));
    if (!buried) panel.ShowPanel(true);
    SyncGlobalStates();
    AnnounceShown(panel);
}

// Tip as the target means all three containers, since none of them is the tip layer. End uses it
// that way.
void UIManager::DetachFromOtherContainers(Panel& panel, UILayerType target) {
    for (const UILayerType layer : {UILayerType::Panel, UILayerType::Window, UILayerType::Global})
        if (layer != target && TakeOut(panel, layer)) SyncAfter(panel, layer);
}

// True only if the panel was in there. Callers rely on it to sync no more than once for one
// departure, which keeps the pause count right.
bool UIManager::TakeOut(const Panel& panel, UILayerType layer) {
    if (layer == UILayerType::Window)
        return std::erase_if(activeWindows, [&](const auto& entry) { return entry.second == &panel; }) > 0;
    return Remove(layer == UILayerType::Global ? globalStack : pageStack, panel);
}

// Those that it has paused may go on.
void UIManager::SyncAfter(const Panel& leaving, UILayerType layer) {
    if (layer == UILayerType::Panel) SyncVisiblePanelStates();
    if (layer == UILayerType::Window && leaving.windowConfig.pauseUnderlyingPanel) ChangePauseCount(-1);
    if (layer == UILayerType::Global) SyncGlobalStates();
}

void UIManager::ChangePauseCount(int by) {
    // Two pausing windows make 2, and closing one leaves 1, so the pages stay paused until the
    // second goes. The count does not fall below zero.
    pausePanelRefCount = std::max(0, pausePanelRefCount + by);
    SyncVisiblePanelStates();
}

// Only the top page runs, and that only while no window pauses it.
void UIManager::SyncVisiblePanelStates() {
    // Walks a copy, because pausing or resuming runs hooks that may open or close pages. Hence the
    // place is looked up anew for each page, and one that has left meanwhile is skipped.
    for (const Ref<Panel>& page : Stack(pageStack)) {
        const auto place = std::find(pageStack.begin(), pageStack.end(), page);
        if (!page || place == pageStack.end()) continue;
        // Only a page of the same kind covers another. With A and B ordinary and C a top panel, C
        // runs, B is paused but uncovered, and A is paused and covered by B. While a window pauses
        // them, all three count as covered.
        const auto covers = [&](const Ref<Panel>& above) { return above && above->IsTopPanel() == page->IsTopPanel(); };
        if (page == Top(pageStack) && pausePanelRefCount == 0)
            page->SetResumed();
        else
            page->SetPaused(pausePanelRefCount > 0 || std::any_of(place + 1, pageStack.end(), covers));
    }
}

void UIManager::SyncGlobalStates() {
    for (const Ref<Panel>& panel : Stack(globalStack))
        if (panel) panel == Top(globalStack) ? panel->SetResumed() : panel->SetPaused(true);
}

// Right beneath the first of the panels that stay on top.
void UIManager::BringToFront(Panel& panel, bool staysOnTop, bool (*holdsTheTop)(const Panel&)) {
    if (!panel.node.Parent()) return;
    // The panel itself is not counted, so the place is the one it has once it is taken out. With
    // A, W, T, where T holds the top, bringing A forward counts only W and gives W, A, T. A panel
    // that stays on top itself counts all the others and comes last.
    int place = 0;
    for (const Node* sibling : panel.node.Parent()->Children()) {
        if (sibling == &panel.node) continue;
        if (const Panel* other = sibling->Get<Panel>(); other && !staysOnTop && holdsTheTop(*other)) break;
        ++place;
    }
    panel.node.SetPlace(place);
}

// ---- Closing

bool UIManager::Close(const std::string& panelKey, Callback onClosed) {
    Panel* panel = GetPanel(panelKey);
    return panel && ClosePanelInternal(*panel, std::move(onClosed));
}

bool UIManager::ClosePanelInternal(Panel& panel, Callback onClosed) {
    // Key and layer are noted before ShowPanel, whose hooks may change either.
    const std::string key = panel.panelKey;
    const UILayerType layer = panel.Layer();
    if (layer != UILayerType::Tip && !TakeOut(panel, layer)) return false;
    panel.ShowPanel(false, std::move(onClosed));
    // Pages and windows let the others go on before listeners hear of the closing; for global
    // panels the listeners hear first.
    if (layer != UILayerType::Global) SyncAfter(panel, layer);
    AnnounceHidden(key);
    if (layer == UILayerType::Global) SyncAfter(panel, layer);
    return true;
}

std::string UIManager::Pop(UILayerType layer) {
    if (layer == UILayerType::Tip) {
        Log::Warning("Pop: Tip 层无 Pop 语义，返回 null");
        return {};
    }
    Panel* top = Peek(layer);
    // Peek gives null for windows, so the frontmost is found by place among its siblings. Focus
    // changes that place, so the window that goes is not necessarily the one opened last.
    if (layer == UILayerType::Window)
        for (const std::string& key : GetActiveWindowKeys())
            if (Panel* window = GetPanel(key); window && (!top || window->node.Place() > top->node.Place()))
                top = window;
    if (!top) return {};
    const std::string key = top->panelKey;
    ClosePanelInternal(*top, {});
    return key;
}

// ---- The end of a panel. Released, swept away with its scene or destroyed by somebody else: each ends here, once.

void UIManager::End(const std::string& panelKey) {
    // Out of the books first: a panel that is destroyed ends its exit, and whoever waits for that comes back.
    const auto entry = panels.extract(panelKey);
    // The extracted entry owns the key, which callers may have passed as a reference into the map.
    // The key must be in the map when End is called.
    const std::string& key = entry.key();
    Panel* panel = entry.mapped().Get();
    // Asked before anything is torn down, because the detaching below empties the very containers
    // that tell.
    const bool wasShown = panel && (Has(pageStack, *panel) || IsWindowShowing(key) || Has(globalStack, *panel));
    releasing.erase(key);
    const auto found = records.find(key);
    // A record that names another instance belongs to a newer panel with the same key and stays.
    // One that is taken out lives until End returns, so the provider's handle is let go after the
    // node's destruction and the announcement.
    const bool isOwn = found != records.end() && (!found->second.instance || found->second.instance == panel);
    const auto record = isOwn ? records.extract(found) : decltype(records)::node_type();

    if (panel) Destroy(panel->node);
    if (isOwn)
        Log::Info("UIManager: 释放页面 '{}' 的 provider 句柄，provider={}。", key, record.mapped().provider->Name());
    if (panel) DetachFromOtherContainers(*panel, UILayerType::Tip);
    if (wasShown) AnnounceHidden(key);
}

void UIManager::Forget(const Panel& panel) {
    if (Retired() || Application::Current().Quitting()) return;
    const auto known = panels.find(panel.panelKey);
    // The entry must point to this very panel, so the end of an old one does not tear down its
    // successor. After End the key is gone, so being called again for the same panel does nothing.
    if (known != panels.end() && known->second == &panel) End(known->first);
}

void UIManager::ReleasePanel(const std::string& panelKey) {
    Panel* panel = GetPanel(panelKey);
    // A second release while the first is pending changes nothing.
    if (!panel || !releasing.insert(panelKey).second) return;
    // A show in the meantime takes the release back, by taking the key out of the set.
    const auto removal = [this, panelKey, kept = Ref<Panel>(panel)] {
        if (!releasing.erase(panelKey) || !kept) return;
        Forget(*kept);
        Destroy(kept->node);  // also when a newer panel has taken its key
    };
    // A panel that is not visible has no exit to wait for and goes at once. Otherwise Close runs
    // the removal when the exit is over. If Close refuses because the panel is in no container, it
    // is hidden directly, and the announcement that Close would have made comes first.
    if (!panel->node.ActiveInTree()) return removal();
    if (Close(panelKey, {this, removal})) return;
    const auto hidden = [this, panelKey, removal] {
        AnnounceHidden(panelKey);
        removal();
    };
    panel->ShowPanel(false, {this, hidden});
}

// ---- Questions

UIManager::Panel* UIManager::Top(const Stack& stack) {
    // Entries that are no longer live may still lie in a stack, so the topmost live one counts:
    // with A below and a dead B above, the top is A.
    const auto top = std::find_if(stack.rbegin(), stack.rend(), [](const Ref<Panel>& it) { return it.Any().Live(); });
    return top == stack.rend() ? nullptr : top->Get();
}
bool UIManager::Remove(Stack& stack, const Panel& panel) {
    return std::erase_if(stack, [&](const Ref<Panel>& entry) { return entry == &panel; }) > 0;
}
bool UIManager::Has(const Stack& stack, const Panel& panel) {
    return std::find(stack.begin(), stack.end(), &panel) != stack.end();
}

UIManager::Panel* UIManager::GetPanel(const std::string& panelKey) const {
    const auto found = panels.find(panelKey);
    // An entry whose panel is no longer live counts as not found, even before End has removed it.
    return found != panels.end() && found->second.Any().Live() ? found->second.Get() : nullptr;
}

bool UIManager::IsPanelInStack(const std::string& panelKey) const {
    const Panel* panel = GetPanel(panelKey);
    return panel && panel->Layer() == UILayerType::Panel && Has(pageStack, *panel);
}

bool UIManager::IsWindowShowing(const std::string& panelKey) const {
    // Goes by the key alone, so a window still counts here until it is taken out of the list,
    // whereas GetActiveWindowKeys asks that it is running.
    return std::any_of(activeWindows.begin(), activeWindows.end(),
                       [&](const auto& entry) { return entry.first == panelKey; });
}

bool UIManager::IsPanelPresent(const std::string& panelKey) const {
    const Panel* panel = GetPanel(panelKey);
    return panel && (Has(pageStack, *panel) || IsWindowShowing(panelKey) || Has(globalStack, *panel));
}

UIManager::Panel* UIManager::Peek(UILayerType layer) const {
    return layer == UILayerType::Panel ? Top(pageStack) : layer == UILayerType::Global ? Top(globalStack) : nullptr;
}

std::string UIManager::PeekType() const {
    return Top(pageStack) ? Top(pageStack)->panelKey : "";
}

std::string UIManager::PeekTopmostPage() const {
    const Panel* topmost = nullptr;
    // Searches all known panels and not just the listed windows, leaving out those on their way
    // out. Without a visible window, the top page is the answer.
    for (const auto& [key, panel] : panels)
        if (panel && panel->Layer() == UILayerType::Window && panel->node.ActiveInTree() && !panel->isExitPending &&
            (!topmost || panel->node.Place() > topmost->node.Place()))
            topmost = panel.Get();
    return topmost ? topmost->panelKey : PeekType();
}

bool UIManager::HasAnyActive(UILayerType layer) const {
    if (layer != UILayerType::Window) return Peek(layer) != nullptr;
    return std::ranges::any_of(activeWindows, [](const auto& each) { return each.second && each.second->Running(); });
}

std::vector<std::string> UIManager::GetActiveKeys(UILayerType layer) const {
    if (layer == UILayerType::Window) return GetActiveWindowKeys();
    std::vector<std::string> keys;
    // From the top down: pages opened as A, B, C give C, B, A. Windows come in the order in which
    // they were listed, and tips give an empty list.
    const Stack& stack = layer == UILayerType::Global ? globalStack : pageStack;
    if (layer != UILayerType::Tip)
        for (auto entry = stack.rbegin(); entry != stack.rend(); ++entry)
            if (*entry && !(*entry)->panelKey.empty()) keys.push_back((*entry)->panelKey);
    return keys;
}

std::vector<std::string> UIManager::GetActiveWindowKeys() const {
    std::vector<std::string> keys;
    for (const auto& [key, window] : activeWindows)
        if (window && window->Running()) keys.push_back(key);
    return keys;
}

REGISTER(UIManager)

}  // namespace ReZazerove
