#pragma once
#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Core/Assets/HeldAssets.h"
#include "core/OwnTask.h"

namespace MainGame {

// The hall and the tables of the stage, by the names that its levels give. Whoever cannot be served hears of none.
class StageVisualAssetLoader : public Object {
public:
    bool IsCatalogReady() const { return Backgrounds() && Elements(); }
    void EnsureCatalogs(Delegate<void(bool)> onReady = {});
    // One room at a time: a newer request releases the older one, which is not answered any more.
    void LoadBg(const std::string& assetName, OnAsset<Sprite> onReady);
    void LoadElementPrefab(const std::string& assetName, OnAsset<Template> onReady);

    void ReleaseBg() { background.ReleaseAll(); }
    void ReleaseAll();  // nobody who waits is answered; it can be used again

private:
    AssetPtr<StageBgSO> Backgrounds() const { return catalogs.Find<StageBgSO>(StageBgSO::Address); }
    AssetPtr<StageElementPrefabSO> Elements() const {
        return catalogs.Find<StageElementPrefabSO>(StageElementPrefabSO::Address);
    }
    Task LoadCatalogs();
    void FetchBg(const std::string& assetName, const OnAsset<Sprite>& onReady);
    void FetchElement(const std::string& assetName, const OnAsset<Template>& onReady);

    HeldAssets catalogs, background, elements;
    Event<bool> pendingCatalogCallbacks;
    OwnTask loadingCatalogs;
};

}  // namespace MainGame
