#include "ReZazeroveUI/Panels/BasePanel.h"

// Panels that are nothing but their screen files.
namespace DessertShop {
using namespace ReZazerove;

// How the shop is run.
class DessertNotesPanel : public BasePanel {
    DESCRIBE(DessertNotesPanel, BasePanel)
};

// Empty, and nothing opens it.
class ExtensionPopupPanel : public BasePanel {
    DESCRIBE(ExtensionPopupPanel, BasePanel)
};

REGISTER(DessertNotesPanel, ExtensionPopupPanel)

}  // namespace DessertShop
