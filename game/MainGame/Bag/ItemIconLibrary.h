#pragma once
#include <set>

#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Core/Assets/HeldAssets.h"

namespace MainGame {

// The pictures of all items, loaded once for the life of the application. Screens ask ItemCatalog.
class ItemIconLibrary : public Object {
public:
    ItemIconLibrary();
    static ItemIconLibrary& Current();

    bool IsReady() const { return Icons() != nullptr; }
    bool IsFailed() const { return failed; }  // the last attempt; the next call or look-up makes another
    AssetPtr<ItemIconsSO> Icons() const { return held.Find<ItemIconsSO>(ItemIconsSO::Address); }
    // `onDone` is called when the attempt has ended, well or not.
    void EnsureLoaded(Delegate<void()> onDone = {});

    // The sprite's name; empty when there is none, or none yet.
    std::string GetSprite(std::string_view iconName);

private:
    void OnFailed(const Operation& load);

    HeldAssets held;
    bool failed = false, warnedNotReady = false;
    double retryAt = 0;  // in real time
    std::set<std::string, std::less<>> warnedNotFound;
};

}  // namespace MainGame
