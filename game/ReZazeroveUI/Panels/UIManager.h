#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/PanelAssets.h"

namespace ReZazerove {

class IToastService {
public:
    virtual ~IToastService() = default;
    virtual void ShowToast(const std::string& message, float width, float height, float showTime) = 0;
};

// The one panel manager. Pages form a stack of which the top one runs and the others are paused; windows stand above
// them in any number and may pause the top page; global panels form a stack of their own that survives scene changes;
// tips only show. A panel is in one of these places at a time, and only here is it moved between them. Screens
// mostly reach it through Panels (Panels.h).
class UIManager : public Component {
public:
    static constexpr bool HasRectangle = true;
    static constexpr int CreationOrder = -50;
    static constexpr int PanelLayerSortingOrder = 0, WindowLayerSortingOrder = 20, GlobalLayerSortingOrder = 40,
                         LoadingSortingOrder = 80, TipLayerSortingOrder = 100;

    using Panel = AbstractBasePanel;
    using Loaded = Delegate<void(Panel*)>;  // none when it failed
    using Callback = Delegate<void()>;
    static constexpr double LongestStall = 30;  // seconds that a load may stand still; then it has failed

    static UIManager* Instance();
    // At once when there is a manager, else when the first one wakes.
    static void WhenReady(Callback callback);

    // ---- Show a panel that is loaded already
    void Show(const std::string& panelKey, PanelData data = {});
    void ShowAsWindow(const std::string& panelKey, PanelData data = {});
    void ShowGlobal(const std::string& panelKey, PanelData data = {});

    // ---- Load: joins a load of the same key that is under way
    void LoadPanel(const std::string& panelKey, PanelData parameter = {});  // and show it
    TaskHandle LoadPanelAsync(const std::string& panelKey, PanelData parameter = {});
    void PreloadPanel(const std::string& panelKey);
    TaskHandle PreloadPanelAsync(const std::string& panelKey, Loaded onLoaded = {});
    void EnsurePanelReady(const std::string& panelKey, const Loaded& onReady);
    Panel* EnsureGlobal(const std::string& panelKey);
    Panel& InstantiatePanel(const Template& source, const std::string& panelKey);
    void ReleasePanel(const std::string& panelKey);
    Event<const std::string&, const std::string&> OnPanelLoadFailed;  // key, reason
    void RegisterPanelAssetProvider(std::shared_ptr<IPanelAssetProvider> provider);
    bool UnregisterPanelAssetProvider(const std::shared_ptr<IPanelAssetProvider>& provider);

    // ---- Close. False when it is not shown.
    bool Close(const std::string& panelKey, Callback onClosed = {});
    std::string Pop(UILayerType layer = UILayerType::Panel);  // the key of what it closed, or nothing

    // ---- Questions
    Panel* GetPanel(const std::string& panelKey) const;
    template <class T>
    T* GetPanel(const std::string& panelKey) const {
        return dynamic_cast<T*>(GetPanel(panelKey));
    }
    bool IsPanelLoaded(const std::string& panelKey) const { return GetPanel(panelKey) != nullptr; }
    bool IsPanelPreloaded(const std::string& panelKey) const;
    bool IsPanelLoadInFlight(const std::string& panelKey) const { return inFlight.contains(panelKey); }
    bool IsPanelInStack(const std::string& panelKey) const;
    bool IsWindowShowing(const std::string& panelKey) const;
    bool IsPanelPresent(const std::string& panelKey) const;
    Panel* Peek(UILayerType layer = UILayerType::Panel) const;
    std::string PeekType() const;
    std::string PeekNormalPanelType() const { return PeekType(); }
    Panel* PeekGlobal() const { return Peek(UILayerType::Global); }
    std::string PeekTopmostPage() const;
    bool HasAnyActive(UILayerType layer) const;
    bool HasAnyWindowActive() const { return !GetActiveWindowKeys().empty(); }
    std::vector<std::string> GetActiveKeys(UILayerType layer) const;  // from the top down
    std::vector<std::string> GetActiveWindowKeys() const;

    // After every show and hide, also of what was shown or hidden already.
    Event<const std::string&, bool> OnPanelVisibilityChanged;

    // From the unloading of a scene until the next one is there.
    bool IsClearingLayers() const { return isClearingLayers; }
    void ResetLayerClearingFlag() { isClearingLayers = false; }

    // ---- Layers
    Node& PanelLayer() const { return LayerRoot(UILayerType::Panel); }
    Node& WindowLayer() const { return LayerRoot(UILayerType::Window); }
    Node& GlobalLayer() const { return LayerRoot(UILayerType::Global); }
    Node& TipLayer() const { return LayerRoot(UILayerType::Tip); }
    // A further full-screen layer that survives scene changes. The first call's settings stay.
    Node& EnsurePersistentLayer(const std::string& layerName, int sortingOrder, bool addRaycaster = false);
    void ReleasePersistentLayer(const std::string& layerName);
    void AttachTip(Node& tip);
    void SyncCanvasScalerTo(Canvas* other) const;  // a canvas of its own then has the units of the panels
    // Makes a panel known that was made elsewhere.
    void EnrollExternalPanel(Panel& panel, UILayerType layer);
    void AdoptChildrenPanelsFrom(Node& source) { RegisterPanels(source, true); }
    void RefreshLocalization();

    // ---- Toasts
    void SetToastService(std::shared_ptr<IToastService> service) { toastService = std::move(service); }
    void ShowToast(const std::string& message, float width = 600, float height = 140, float showTime = 2);
    static void ShowPlatformToast(const std::string& message, const std::string& type = "message", int duration = 2000);

    DESCRIBE(UIManager, Component)

protected:
    void OnCreated() override;
    void OnDestroyed() override;

private:
    friend class AbstractBasePanel;
    using Stack = std::vector<Ref<Panel>>;  // the last is the top
    struct Record {
        std::shared_ptr<IPanelAssetProvider> provider;
        PanelAssetHandle handle;
        Ref<Panel> instance;
        bool wasPreloaded = false;
    };
    struct Request {
        bool show = false;
        PanelData parameter = {};
        std::vector<Loaded> callbacks = {};
    };
    struct InFlight {
        std::shared_ptr<IPanelAssetProvider> provider;
        PanelAssetHandle handle;
        TaskHandle waiting;
        Request request;
        uint32_t scene = 0;
    };

    Node& LayerRoot(UILayerType layer) const { return *layerRoots[static_cast<int>(layer)]; }
    Node& EnsureLayer(const std::string& name, int sortingOrder, bool takesHits);
    void Absorb(UIManager& newcomer);
    void RegisterPanels(Node& source, bool move);
    void PlaceInLayer(Panel& panel);
    void ApplyRenderPriority(Panel& panel);
    void SceneUnloaded(const std::string&);
    void SceneLoaded(const std::string&);
    void ClearLayers();
    void LanguageChanged(const LocalizationLanguageChangedSignal&) { RefreshLocalization(); }

    // Routing: UIManager.cpp
    void Route(Panel& panel, PanelData data);
    bool RefusedByUnload(Panel& panel);
    void AnnounceShown(Panel& panel);
    void AnnounceHidden(const std::string& key);
    void ShowPanelOnStack(Panel& panel, PanelData data);
    void ShowWindow(Panel& panel, PanelData data);
    void ShowGlobalInternal(Panel& panel, PanelData data);
    void DetachFromOtherContainers(Panel& panel, UILayerType target);
    bool ClosePanelInternal(Panel& panel, Callback onClosed);
    bool TakeOut(const Panel& panel, UILayerType layer);
    void SyncAfter(const Panel& leaving, UILayerType layer);
    void End(const std::string& panelKey);  // of one that is known
    void Forget(const Panel& panel);        // it is being destroyed
    void ChangePauseCount(int by);
    void SyncVisiblePanelStates();
    void SyncGlobalStates();
    void BringToFront(Panel& panel, bool staysOnTop, bool (*holdsTheTop)(const Panel&));
    static Panel* Top(const Stack& stack);
    static bool Remove(Stack& stack, const Panel& panel);
    static bool Has(const Stack& stack, const Panel& panel);

    // Loading: PanelLoading.cpp
    TaskHandle BeginPanelLoad(const std::string& panelKey, Request request, bool synchronous);
    TaskHandle JoinLoad(InFlight& load, const std::string& panelKey, Request request);
    Task WaitForPanelLoad(std::string panelKey, PanelAssetHandle handle);
    void CompletePanelLoad(const std::string& panelKey, std::shared_ptr<IPanelAssetProvider> provider,
                           PanelAssetHandle handle, Request request);
    void UseLoaded(const std::string& panelKey, Panel& panel, Request request);
    void FailPanelLoad(const std::string& panelKey, const std::string& reason, const std::vector<Loaded>& callbacks);
    std::shared_ptr<IPanelAssetProvider> ResolvePanelAssetProvider(const std::string& panelKey) const;
    Panel* Instantiate(const Template& source, const std::string& panelKey);

    Ref<Node> layerRoots[4];
    std::map<std::string, Ref<Panel>> panels;  // all that are known, shown or not
    Stack pageStack, globalStack;
    std::vector<std::pair<std::string, Ref<Panel>>> activeWindows;
    int pausePanelRefCount = 0;  // open windows that pause the top page
    bool isClearingLayers = false;
    bool isUnloading = false;  // the old scene's pages and windows are just being taken away
    std::shared_ptr<IToastService> toastService;

    std::vector<std::shared_ptr<IPanelAssetProvider>> providers;
    std::map<std::string, Record> records;
    std::map<std::string, InFlight> inFlight;
    std::set<std::string> releasing;
    uint32_t scene = 0;
};

}  // namespace ReZazerove
