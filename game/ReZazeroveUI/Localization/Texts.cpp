/*
 * Looks up translations and returns the given text itself when there is no localization service or
 * no translation, so callers need no check of their own.
 */
#include "ReZazeroveUI/Localization/Texts.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Toasts/ToastManager.h"

namespace ReZazerove {

std::string GetText(std::string_view key) {
    auto* localization = key.empty() ? nullptr : ServiceContainer::Find<ILocalizationModule>();
    const std::string text = localization ? localization->GetText(key) : "";
    return text.empty() ? std::string(key) : text;
}

std::string GetTextIfKey(std::string_view text) {
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    // Asks first whether the text is a key, so that text built at run time is passed through
    // without a lookup.
    return localization && localization->HasText(text) ? GetText(text) : std::string(text);
}

void Toast(std::string_view text) {
    if (!text.empty()) ToastManager::ShowToast(GetTextIfKey(text));
}

}  // namespace ReZazerove
