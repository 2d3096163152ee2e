#pragma once
#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Core/Assets/FashionVideosSO.h"
#include "MainGame/Core/Assets/InstanceLoader.h"
#include "MainGame/Core/ShownData.h"

// The large art of two screens, which goes when they go.
namespace MainGame {

// Catalogs of art, each at its own address.
class CatalogLoader : public Object {
public:
    // For a screen that draws from it.
    template <class T>
    ShownData::Source Of() {
        return ShownData::Source([this](ShownData& shown) {
            if (!Loaded<T>()) catalogs.Get<T>(T::Address, {&shown, [&shown](AssetPtr<T>) { shown.DrawSoon(); }});
        });
    }

protected:
    explicit CatalogLoader(std::string_view nameForLog);

    // Only the call that starts a load hears of it, and only of its success.
    template <class T>
    void Ensure(Delegate<void()> onReady) {
        if (!catalogs.Has<T>(T::Address)) catalogs.Get<T>(T::Address, {this, [onReady](AssetPtr<T>) { onReady(); }});
    }
    template <class T>
    AssetPtr<T> Loaded() const {
        return catalogs.Find<T>(T::Address);
    }

    HeldAssets catalogs;
};

// For a screen that wants nothing but a few catalogs.
class ScreenCatalogs : public CatalogLoader {
public:
    explicit ScreenCatalogs(std::string_view nameForLog) : CatalogLoader(nameForLog) {}
    using CatalogLoader::Loaded;
};

// The background of the main scene, one at a time.
class MainSceneBgAssetLoader : public CatalogLoader {
public:
    MainSceneBgAssetLoader();

    void EnsureBgsConfig(Delegate<void()> onReady) { Ensure<MainSceneBgsSO>(onReady); }
    AssetPtr<MainSceneBgsSO> BgsConfig() const { return Loaded<MainSceneBgsSO>(); }
    // Takes the one before it away, unless the reference is empty. That stays in sight until this one stands.
    void InstantiateAsync(const AssetReference<Template>& reference, Node& parent, Delegate<void(Node&)> onReady,
                          Delegate<void()> onFailed = {});
    void ReleaseAll();

private:
    InstanceLoader background;
    InstanceTicket shown, wanted;  // the same, but while one comes
};

// The template of the box behind a rank's title; the screen builds it. Copies name the same one.
class LevelBoxSkeletalTicket : public AssetHandle<Template> {
public:
    using AssetHandle::AssetHandle;
    bool Released() const { return !Valid(); }
    bool IsReady() const { return Succeeded(); }
    AssetPtr<Template> Prefab() const { return Result(); }
    void Dispose() { Release(); }
};

// What the profile shows of equipment, outfits and rank.
class MePanelAssetLoader : public CatalogLoader {
public:
    MePanelAssetLoader();
    ~MePanelAssetLoader() override { ReleaseAll(); }

    void EnsureEquipIcons(Delegate<void()> onReady) { Ensure<EquipIconsSO>(onReady); }
    void EnsureEquipFrames(Delegate<void()> onReady) { Ensure<EquipFramesSO>(onReady); }
    void EnsureFashionVideos(Delegate<void()> onReady) { Ensure<FashionVideosSO>(onReady); }
    void EnsureLevelBoxes(Delegate<void()> onReady) { Ensure<MELevelBoxesSO>(onReady); }
    // None until they have come.
    AssetPtr<EquipIconsSO> EquipIcons() const { return Loaded<EquipIconsSO>(); }
    AssetPtr<EquipFramesSO> EquipFrames() const { return Loaded<EquipFramesSO>(); }
    AssetPtr<FashionVideosSO> FashionVideos() const { return Loaded<FashionVideosSO>(); }
    AssetPtr<MELevelBoxesSO> LevelBoxes() const { return Loaded<MELevelBoxesSO>(); }

    // Disposes of the one before it, unless there is no reference.
    LevelBoxSkeletalTicket LoadLevelBoxSkeletal(const AssetReference<Template>* reference,
                                                Delegate<void(LevelBoxSkeletalTicket)> onReady,
                                                Delegate<void()> onFailed = {});
    void ReleaseAll();  // also what the catalog of outfits has loaded

private:
    HeldAssets levelBox;
};

}  // namespace MainGame
