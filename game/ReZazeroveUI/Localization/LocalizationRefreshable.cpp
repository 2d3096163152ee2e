/*
 * Keeps one application-wide list of weak references to localized elements and asks those still
 * alive to re-read their texts. Registering drops an earlier entry first, so an element is listed
 * once however often it is enabled.
 */
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"

#include "core/Application.h"

namespace ReZazerove {

std::vector<Ref<ILocalizationRefreshable>>& LocalizationRefreshRegistry::All() {
    return Application::Current().Service<LocalizationRefreshRegistry>().refreshables;
}

void LocalizationRefreshRegistry::Register(Object& owner, ILocalizationRefreshable& refreshable) {
    Unregister(refreshable);
    All().emplace_back(AnyRef(&owner), &refreshable);
}

void LocalizationRefreshRegistry::Unregister(ILocalizationRefreshable& refreshable) {
    std::erase_if(All(), [&](const auto& known) { return !known || known.Get() == &refreshable; });
}

void LocalizationRefreshRegistry::RefreshAll() {
    // Iterates over a copy, because a refresh may register or unregister elements and change the
    // list under the loop.
    const auto members = All();
    for (const auto& member : members)
        if (member) Guarded([&] { member->RefreshLocalization(); });
}

void LocalizationRefreshRegistry::Clear() {
    All().clear();
}

}  // namespace ReZazerove
