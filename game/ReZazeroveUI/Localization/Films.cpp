#include "ReZazeroveUI/Localization/Films.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"

namespace ReZazerove {

std::string FilmInThePlayersLanguage(const std::string& film) {
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    const std::string language = localization ? localization->CurrentLanguageCode() : "";
    return language == "zh-HK" ? "繁體 " + film : language == "en-US" ? "English " + film : film;
}

}  // namespace ReZazerove
