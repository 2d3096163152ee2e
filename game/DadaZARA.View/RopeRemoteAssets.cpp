/*
 * Loads the three data assets of the rope scenes and hands them to a registry that others read.
 * EnsureLoaded starts one task that takes the render assets, the skins and the levels in this
 * order and stops at the first failure. Handles that already hold a result are kept, so a later
 * call goes on from what is missing. ReleaseAll gives everything back and empties the registry.
 */
#include "DadaZARA.View/RopeRemoteAssets.h"

#include "core/Application.h"

namespace DadaZARA {

using namespace engine;

// ---- The registry

RopeAssetRegistry& RopeAssetRegistry::Current() {
    return Application::Current().Service<RopeAssetRegistry>();
}

void RopeAssetRegistry::Register(std::shared_ptr<RopeRenderAssetsSO> renderAssets,
                                 std::shared_ptr<RopeSkinCatalog> skinCatalog,
                                 std::shared_ptr<RopeContentCatalog> contentCatalog) {
    RenderAssets = std::move(renderAssets);
    SkinCatalog = std::move(skinCatalog);
    ContentCatalog = std::move(contentCatalog);
    RopeRenderAssets::Inject(RenderAssets);
}

// ---- Loading

template <class Asset>
static TaskOf<bool> Take(AssetHandle<Asset>& handle, std::string_view address) {
    if (handle.Result()) co_return true;
    handle = Application::Current().Service<Catalog>().Load<Asset>(std::string(address));
    co_await handle.Wait();
    // A failed handle is let go, which makes the return value false and leaves the next attempt
    // free to load again.
    if (!handle.Result()) handle.Release();
    co_return handle.Valid();
}

RopeRemoteAssets& RopeRemoteAssets::Current() {
    return Application::Current().Service<RopeRemoteAssets>();
}

TaskHandle RopeRemoteAssets::EnsureLoaded() {
    if (!loading.Running()) loading = Application::Current().Start(Load());
    return loading;
}

Task RopeRemoteAssets::Load() {
    lastError.clear();
    if (!co_await Take(render, "DadaZARA/RopeRenderAssets")) {
        lastError =
            "渲染材质资源加载失败（地址 DadaZARA/RopeRenderAssets）。请确认该 SO 已在远程组内且远端清单可下载。";
        // Without render assets nothing is published, and the registry stays as it was. A failure
        // further on still publishes what has come, with null for the rest.
        co_return;
    }
    if (!co_await Take(skins, RopeSkinCatalog::Address))
        lastError = "皮肤目录加载失败（地址 DadaZARA/SkinCatalog）。请确认 SkinCatalog 已在远程组内。";
    else if (!co_await Take(content, RopeContentCatalog::Address))
        lastError =
            "关卡目录加载失败（地址 DadaZARA/RopeGameCatalog）。100 关内容都在这个 SO 及其依赖里，缺失将无法开局。";
    Publish();
}

void RopeRemoteAssets::Publish() {
    RopeAssetRegistry::Current().Register(render.Result(), skins.Result(), content.Result());
}

void RopeRemoteAssets::ReleaseAll() {
    // Stopped first, so that a load under way cannot fill the handles again or publish after they
    // have been released.
    loading.Stop();
    content.Release();
    skins.Release();
    render.Release();
    lastError.clear();
    RopeAssetRegistry::Current().Clear();
}

}  // namespace DadaZARA
