/*
 * Registers the framework's component classes with the application's type registry in a single
 * call. The classes are passed as template arguments, so each needs its full header included
 * above.
 */
#include "ReZazeroveUI/Components.h"

#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "ReZazeroveUI/Adverts/RemotePanels.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Localization/LocalizedText.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/RedDots/RedDotComponent.h"
#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"
#include "ReZazeroveUI/Settings/SettingPanel.h"
#include "ReZazeroveUI/Widgets/CameraComponents.h"
#include "ReZazeroveUI/Widgets/DrawerSwitcher.h"
#include "ReZazeroveUI/Widgets/RectSizeConstraint.h"
#include "ReZazeroveUI/Widgets/ScrollCellsView.h"
#include "ReZazeroveUI/Widgets/SwitchScrollRect.h"
#include "ReZazeroveUI/Widgets/VisualComponents.h"
#include "core/Application.h"

namespace ReZazerove {

// Screens name components in their markup, as in GuideAnchor.id, so this belongs before the first
// screen that uses one. A new component needs its include and a place in one of these lists.
void AddFrameworkComponents(Application& application) {
    application.types.Add<UIManager, BasePanel, DefaultSceneLoadingPage, SceneTransitionManager, AudioManager,
                          LocalizedText, LocalizedImage, GuideAnchor, RedDotComponent, SettingPanel>("");
    // The components for adverts and remote panels have a call of their own.
    application.types.Add<RemoteCatalogsPanelBootstrap, MiniGameAdPopupWindow>("");
    application.types
        .Add<ScrollCellsView, ScrollCellItem, SwitchScrollRect, DrawerSwitcher, UIDrawerSwitcher, RectSizeConstraint>(
            "");
    // Cameras, sprites and other small visual helpers come last.
    application.types.Add<CameraRaycastSelector, CameraWidthController, ResetPosAtStart, RotateObj, SpriteAniPlayer,
                          SpriteGroup, NoiseTextureGenerator, ElementTag>("");
}

}  // namespace ReZazerove
