#pragma once
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

namespace ReZazerove {

// A loading page that is no panel: its node is active while it covers.
class SceneLoadingPageBase : public Component, public ISceneLoadingPage {
public:
    Node& Root() override { return node; }
    void OnPageEnter() override { node.SetActive(true); }
    void OnPageExit() override { node.SetActive(false); }
    DESCRIBE(SceneLoadingPageBase, Component)
};

// A loading page that the panel manager shows, above the global panels and below tips.
class SceneLoadingGlobalPanel : public AbstractBasePanel, public ISceneLoadingPage {
public:
    int RenderSortingOrder() const override;
    Node& Root() override { return node; }
    void OnPageEnter() override { OnEnter(); }
    void OnPageExit() override { OnExit(); }
    DESCRIBE(SceneLoadingGlobalPanel, AbstractBasePanel)
};

// The page that is always there: a plain dark cover that fades in and out and catches every touch.
class DefaultSceneLoadingPage : public SceneLoadingGlobalPanel {
public:
    void OnProgress(float) override {}
    DESCRIBE(DefaultSceneLoadingPage, SceneLoadingGlobalPanel)

protected:
    void OnBuilt() override;
};

}  // namespace ReZazerove
