#pragma once
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "assets/Catalog.h"
#include "core/Application.h"

namespace DadaZARA {

// The three data assets of the rope scenes, for everybody to read. The first two are the renderer's.
template <class Render, class Skins>
struct RopeAssetRegistryOf {
    static RopeAssetRegistryOf& Current() { return engine::Application::Current().Service<RopeAssetRegistryOf>(); }

    std::shared_ptr<Render> RenderAssets;
    std::shared_ptr<Skins> SkinCatalog;
    std::shared_ptr<RopeContentCatalog> ContentCatalog;
    bool HasCoreAssets() const { return RenderAssets && SkinCatalog; }
    engine::Event<> Registered;  // materials are to be resolved anew

    void Register(std::shared_ptr<Render> render, std::shared_ptr<Skins> skins,
                  std::shared_ptr<RopeContentCatalog> content) {
        RenderAssets = std::move(render);
        SkinCatalog = std::move(skins);
        ContentCatalog = std::move(content);
        Registered();
    }
    void Clear() { Register(nullptr, nullptr, nullptr); }
};

// Loads them from the remote catalog, one after another, and registers what has come.
template <class Render, class Skins>
class RopeRemoteAssetsOf {
public:
    static RopeRemoteAssetsOf& Current() { return engine::Application::Current().Service<RopeRemoteAssetsOf>(); }

    // To be awaited. All who ask share one load, which tries only what is missing.
    engine::TaskHandle EnsureLoaded() {
        if (!loading.Running()) loading = engine::Application::Current().Start(Load());
        return loading;
    }
    bool IsLoaded() const { return render.Result() && skins.Result(); }  // ropes can be drawn
    bool HasLevelContent() const { return content.Result() != nullptr; }
    const std::string& LastError() const { return lastError; }

    void Publish() { Registry::Current().Register(render.Result(), skins.Result(), content.Result()); }
    // Also ends a load that is under way.
    void ReleaseAll() {
        loading.Stop();
        content.Release();
        skins.Release();
        render.Release();
        lastError.clear();
        Registry::Current().Clear();
    }

private:
    using Registry = RopeAssetRegistryOf<Render, Skins>;

    engine::Task Load() {
        lastError.clear();
        if (!co_await Take(render, "DadaZARA/RopeRenderAssets")) {
            lastError =
                "渲染材质资源加载失败（地址 DadaZARA/RopeRenderAssets）。请确认该 SO 已在远程组内且远端清单可下载。";
            co_return;
        }
        if (!co_await Take(skins, "DadaZARA/SkinCatalog"))
            lastError = "皮肤目录加载失败（地址 DadaZARA/SkinCatalog）。请确认 SkinCatalog 已在远程组内。";
        else if (!co_await Take(content, RopeContentCatalog::Address))
            lastError =
                "关卡目录加载失败（地址 DadaZARA/RopeGameCatalog）。100 关内容都在这个 SO 及其依赖里，缺失将无法开局。";
        Publish();
    }

    template <class Asset>
    static engine::TaskOf<bool> Take(engine::AssetHandle<Asset>& handle, std::string_view address) {
        if (handle.Result()) co_return true;
        handle = engine::Application::Current().Service<engine::Catalog>().Load<Asset>(std::string(address));
        co_await handle.Wait();
        if (!handle.Result()) handle.Release();
        co_return handle.Valid();
    }

    engine::AssetHandle<Render> render;
    engine::AssetHandle<Skins> skins;
    engine::AssetHandle<RopeContentCatalog> content;
    engine::TaskHandle loading;
    std::string lastError;
};

struct RopeRenderAssetsSO;
struct RopeSkinCatalog;
using RopeAssetRegistry = RopeAssetRegistryOf<RopeRenderAssetsSO, RopeSkinCatalog>;
using RopeRemoteAssets = RopeRemoteAssetsOf<RopeRenderAssetsSO, RopeSkinCatalog>;

}  // namespace DadaZARA
