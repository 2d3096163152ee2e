#pragma once
#include "MainGame/Core/Assets/HeldAssets.h"

namespace MainGame {

// The films and covers of lessons for one view, by the addresses of TrainVideoConfigService.
class TrainVideoAssetLoader {
public:
    using OnFailed = Delegate<void(const std::string& reason)>;
    TrainVideoAssetLoader();

    // One of the two is called, at once if the answer is known.
    void LoadClip(const std::string& address, OnAsset<VideoClip> onReady, OnFailed onFailed = {});
    void LoadCover(const std::string& address, OnAsset<Sprite> onReady, OnFailed onFailed = {});
    // What is there already.
    AssetPtr<VideoClip> TryGetClip(std::string_view address) const { return held.Find<VideoClip>(address); }
    AssetPtr<Sprite> TryGetCover(std::string_view address) const { return held.Find<Sprite>(address); }

    // For good: nobody who waits is answered, nor anybody who asks later.
    void ReleaseAll();
    bool IsDisposed() const { return disposed; }

private:
    template <class T>
    void LoadEntry(const std::string& address, OnAsset<T> onReady, OnFailed onFailed);

    HeldAssets held;
    bool disposed = false;
};

}  // namespace MainGame
