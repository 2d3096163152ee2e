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

void Toast(std::string_view text) {
    if (text.empty()) return;
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    ToastManager::ShowToast(localization && localization->HasText(text) ? GetText(text) : std::string(text));
}

}  // namespace ReZazerove
