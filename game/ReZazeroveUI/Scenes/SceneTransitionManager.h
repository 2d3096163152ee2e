#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>

#include "ReZazerove/PersistentServices.h"
#include "ReZazeroveUI/Panels/PanelData.h"
#include "core/Scenes.h"

namespace ReZazerove {

// What covers a change of scene.
class ISceneLoadingPage {
public:
    virtual ~ISceneLoadingPage() = default;
    virtual Node& Root() = 0;
    virtual void OnPageEnter() = 0;
    virtual void OnPageExit() = 0;
    virtual void OnProgress(float progress) = 0;  // 0 to 1
};

using SceneParameters = std::map<std::string, PanelData>;

struct SceneTransitionAnimations {
    static constexpr const char* Fade = "Fade";
};

// Changes scenes, one at a time. With a loading page the new scene is built behind it, and the page stays until every
// readiness key that the scene registered while it started has been marked, or 30 seconds have passed.
class SceneTransitionManager : public Singleton<SceneTransitionManager> {
public:
    // Nothing when refused: another switch is running, or the name is empty. A scene that cannot be built leaves the
    // present one in its place.
    TaskHandle LoadSceneAsync(const std::string& sceneName, const std::string& transitionAnimation = "",
                              const SceneParameters& sceneParams = {});
    // At the next frame, without a page and without waiting for keys. Throws for an unknown scene.
    void LoadScene(const std::string& sceneName, const SceneParameters& sceneParams = {});

    bool IsLoading() const { return isLoading; }

    // What was handed to the scene that is active now.
    PanelData GetSceneParam(const std::string& key) const;

    void RegisterReadinessKey(const std::string& key);
    void MarkReady(const std::string& key);

    void RegisterLoadingPage(const std::string& transitionAnimation, Component& loadingPage);
    bool UnregisterLoadingPage(const std::string& transitionAnimation);
    ISceneLoadingPage* GetLoadingPage(const std::string& transitionAnimation) const;

    DESCRIBE(SceneTransitionManager, Component)

protected:
    void OnAwake() override;

private:
    struct Page {
        Ref<Component> component;
        std::string panelKey;
    };
    static constexpr float ReadinessTimeout = 30;

    Task Switch(std::string sceneName, std::string transitionAnimation, SceneParameters sceneParams);
    Task GiveUp(std::string sceneName);
    Task HidePage();
    void ShowPage(const std::string& transitionAnimation);
    void CreateDefaultPage();
    void PrepareParameters(const std::string& sceneName, const SceneParameters& sceneParams);
    void ClearPendingActivation(const std::string& sceneName);
    void SceneUnloaded(const std::string& sceneName);
    void SceneLoaded(const std::string& sceneName);

    std::map<std::string, Page> pages;  // by transition name
    std::map<std::string, SceneParameters> parameters;
    Page activePage;
    std::string pendingActivation;
    std::set<std::string> openKeys;
    bool isLoading = false;
};

}  // namespace ReZazerove
