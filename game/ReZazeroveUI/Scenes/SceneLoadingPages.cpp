/*
 * Places loading panels at the UI manager's loading order and builds the default page in code,
 * without a layout.
 */
#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ui/widgets/Image.h"

namespace ReZazerove {

int SceneLoadingGlobalPanel::RenderSortingOrder() const {
    return UIManager::LoadingSortingOrder;
}

void DefaultSceneLoadingPage::OnBuilt() {
    // The page starts hidden and appears only once a switch of scene enters it.
    node.SetActive(false);
    node.Stretch();
    group = &node.GetOrAdd<CanvasGroup>();
    auto& background = node.GetOrAdd<Image>();
    background.SetColor(Color{53, 53, 53});
    background.hit = true;
    // Both fades are linear and last 0.15 seconds; a switch waits for the first before it lets the
    // new scene activate.
    SetAnimationConfig({.enterFade = true,
                        .exitFade = true,
                        .duration = 0.15f,
                        .stagger = 0,
                        .enterEase = Ease::Linear,
                        .exitEase = Ease::Linear});
}

REGISTER(DefaultSceneLoadingPage)

}  // namespace ReZazerove
