/*
 * Asks the catalog for a film under a name with a language prefix, and falls back to the given
 * name when that query fails.
 */
#include "ReZazeroveUI/Localization/Films.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "assets/Catalog.h"

namespace ReZazerove {

TaskOf<std::string> FilmInThePlayersLanguage(std::string film) {
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    const std::string language = localization ? localization->CurrentLanguageCode() : "";
    // "talk" becomes "English talk" in en-US; in zh-CN the twin is "talk" itself.
    const std::string twin = (language == "zh-HK" ? "繁體 " : language == "en-US" ? "English " : "") + film;
    const auto size = Application::Current().Service<Catalog>().DownloadSize(twin);  // fails only for an unknown key
    co_await size.Wait();
    co_return size.Succeeded() ? twin : film;
}

}  // namespace ReZazerove
