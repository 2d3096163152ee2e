#pragma once
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

namespace ReZazerove {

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
