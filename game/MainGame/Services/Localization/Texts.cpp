/*
 * Asks the registered localization module for a text; without a module or a translation the key
 * itself comes back, an empty key without asking.
 */
#include "MainGame/Services/Localization/Texts.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"

namespace MainGame {

std::string GetText(std::string_view key) {
    auto* localization = key.empty() ? nullptr : ServiceContainer::Find<ILocalizationModule>();
    const std::string text = localization ? localization->GetText(key) : "";
    return text.empty() ? std::string(key) : text;
}

}  // namespace MainGame
