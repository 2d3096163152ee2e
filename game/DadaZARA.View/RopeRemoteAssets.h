#pragma once
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "assets/Catalog.h"

namespace DadaZARA {

// The three data assets of the rope scenes, for everybody to read.
struct RopeAssetRegistry {
    static RopeAssetRegistry& Current();

    std::shared_ptr<RopeRenderAssetsSO> RenderAssets;
    std::shared_ptr<RopeSkinCatalog> SkinCatalog;
    std::shared_ptr<RopeContentCatalog> ContentCatalog;
    bool HasCoreAssets() const { return RenderAssets && SkinCatalog; }

    // The renderer takes its materials from them, too.
    void Register(std::shared_ptr<RopeRenderAssetsSO> renderAssets, std::shared_ptr<RopeSkinCatalog> skinCatalog,
                  std::shared_ptr<RopeContentCatalog> contentCatalog);
    void Clear() { Register(nullptr, nullptr, nullptr); }
};

// Loads them from the remote catalog, one after another, and registers what has come.
class RopeRemoteAssets {
public:
    static RopeRemoteAssets& Current();

    engine::TaskHandle EnsureLoaded();  // to be awaited. All who ask share one load, which tries only what is missing
    bool IsLoaded() const { return render.Result() && skins.Result(); }  // ropes can be drawn
    bool HasLevelContent() const { return content.Result() != nullptr; }
    const std::string& LastError() const { return lastError; }

    void Publish();
    void ReleaseAll();  // also ends a load that is under way

private:
    engine::Task Load();

    engine::AssetHandle<RopeRenderAssetsSO> render;
    engine::AssetHandle<RopeSkinCatalog> skins;
    engine::AssetHandle<RopeContentCatalog> content;
    engine::TaskHandle loading;
    std::string lastError;
};

}  // namespace DadaZARA
