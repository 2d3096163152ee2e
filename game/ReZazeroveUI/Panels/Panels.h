#pragma once
#include <string>
#include <type_traits>

#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazeroveUI/Panels/PanelData.h"
#include "core/Event.h"
#include "core/Task.h"

namespace ReZazerove {

class AbstractBasePanel;

// Names a panel: a member of PanelType or of another described enumeration, or the key of a screen that has none.
struct PanelName {
    template <class Enum>
        requires std::is_enum_v<Enum>
    PanelName(Enum panelType) : key(EnumName(panelType)) {}
    PanelName(std::string key) : key(std::move(key)) {}
    PanelName(const char* key) : key(key) {}
    std::string key;
};

// How screens open, find and close one another:
//
//     Panels::Load(PanelType::BagPanel);                                      // loads it if need be, and shows it
//     Panels::Load(PanelType::ItemWindow, ItemWindowContext{.code = code});   // with what it is to show
//     Panels::Close(PanelType::ItemWindow, {this, &BagPanel::Refresh});       // called once it is out of sight
//     if (auto* bag = Panels::Get<BagPanel>(PanelType::BagPanel)) bag->Refresh();
//
// The panel manager does the work. Without one, as while the game quits, nothing is shown and nothing is there.
struct PanelTypeExtensions {
    static void Load(const PanelName& panel, PanelData parameter = {});
    // False when it is not shown; then `onClosed` is not called.
    static bool Close(const PanelName& panel, Delegate<void()> onClosed = {});

    // ---- For a panel that is loaded already
    static void Show(const PanelName& panel, PanelData data = {});
    static void ShowAsWindow(const PanelName& panel, PanelData data = {});
    static void ShowAsGlobal(const PanelName& panel, PanelData data = {});  // stays through scene changes

    // ---- Loading ahead, out of sight. The handle can be awaited; `onLoaded` gets none after a failure.
    static void Preload(const PanelName& panel);
    static TaskHandle PreloadAsync(const PanelName& panel, Delegate<void(AbstractBasePanel*)> onLoaded = {});
    static void Release(const PanelName& panel);  // closes and destroys it

    // ---- Questions
    static bool IsPresent(const PanelName& panel);          // shown as a page, a window or a global panel
    static bool IsInStack(const PanelName& panel);          // shown as a page
    static AbstractBasePanel* Get(const PanelName& panel);  // shown or not; none until it is loaded
    template <class Panel>
    static Panel* Get(const PanelName& panel) {
        return dynamic_cast<Panel*>(Get(panel));
    }

    // Warns of an enumeration that is no catalogue of panels.
    template <class Enum>
    static void AssertHasAttribute() {
        if (!UIPanelTypeAttribute<Enum>) WarnOfUnmarked(NameOf<Enum>());
    }

private:
    static void WarnOfUnmarked(std::string_view enumeration);
};
using Panels = PanelTypeExtensions;

}  // namespace ReZazerove
