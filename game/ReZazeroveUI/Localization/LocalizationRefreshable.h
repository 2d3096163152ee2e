#pragma once
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Ref.h"

namespace ReZazerove {

// Shows something that depends on the language, and reads it again when asked.
class ILocalizationRefreshable {
public:
    virtual ~ILocalizationRefreshable() = default;
    virtual void RefreshLocalization() = 0;
};

// Those that no panel refreshes: they stand outside of all panels. One of a kind for the application.
class LocalizationRefreshRegistry {
public:
    static void Register(Object& owner, ILocalizationRefreshable& refreshable);
    static void Unregister(ILocalizationRefreshable& refreshable);
    static void RefreshAll();
    static void Clear();

private:
    std::vector<Ref<ILocalizationRefreshable>> refreshables;
    static std::vector<Ref<ILocalizationRefreshable>>& All();
};

}  // namespace ReZazerove
