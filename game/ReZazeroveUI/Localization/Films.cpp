#include "ReZazeroveUI/Localization/Films.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"

namespace ReZazerove {

std::string FilmInThePlayersScript(const std::string& film) {
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    return localization && localization->CurrentLanguageCode() == "zh-HK" ? "繁體 " + film : film;
}

}  // namespace ReZazerove
