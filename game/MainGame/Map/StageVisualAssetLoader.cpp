/*
 * Turns the names from a level's config into sprites and templates, by way of two catalogs that
 * map a name to an asset key. A request waits for both catalogs, looks up its name and then loads
 * the key. An empty name, an unknown one and a failed load are answered with null, so the caller
 * can go on with what it has. Requests that come while the catalogs load share that one load.
 */
#include "MainGame/Map/StageVisualAssetLoader.h"

#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

template <class T>
static HeldAssets::OnFailed AnswerWithNone(std::string what, std::string name, OnAsset<T> onReady) {
    // Captures copies, since the failure may come after the caller's strings are gone.
    return [=](const Operation& load) {
        Log::Warning("[StageVisualAssetLoader] {}「{}」加载失败: status={}", what, name, EnumName(load.Status()));
        onReady(nullptr);
    };
}

void StageVisualAssetLoader::EnsureCatalogs(Delegate<void(bool)> onReady) {
    // While a load runs, even a request that could be served joins the queue; otherwise it would
    // overtake those that wait.
    if (IsCatalogReady() && !loadingCatalogs.Running()) return onReady(true);
    if (onReady) pendingCatalogCallbacks.Add(std::move(onReady));
    // After a failure no load is running, so the next request tries again.
    if (!loadingCatalogs.Running()) loadingCatalogs = Application::Current().Start(LoadCatalogs());
}

Task StageVisualAssetLoader::LoadCatalogs() {
    // Both loads start before the first wait, so they run side by side.
    const Operation halls = catalogs.Load<StageBgSO>(StageBgSO::Address);
    const Operation tables = catalogs.Load<StageElementPrefabSO>(StageElementPrefabSO::Address);
    co_await halls.Wait();
    co_await tables.Wait();
    const bool ready = IsCatalogReady();
    if (!ready)
        Log::Warning("[StageVisualAssetLoader] 目录 SO 加载失败: bg={}, element={}", EnumName(halls.Status()),
                     EnumName(tables.Status()));
    // Cleared before the callbacks run, so one that asks again is served at once or starts a new
    // load.
    loadingCatalogs = {};
    std::exchange(pendingCatalogCallbacks, {})(ready);
}

void StageVisualAssetLoader::LoadBg(const std::string& assetName, OnAsset<Sprite> onReady) {
    if (assetName.empty()) {
        Log::Warning("[StageVisualAssetLoader] 背景名为空，跳过加载（保留当前背景）");
        return onReady(nullptr);
    }
    EnsureCatalogs({this, [=, this](bool) { FetchBg(assetName, onReady); }});
}

void StageVisualAssetLoader::FetchBg(const std::string& assetName, const OnAsset<Sprite>& onReady) {
    if (!IsCatalogReady()) return onReady(nullptr);
    const AssetReference<Sprite> sprite = Backgrounds()->Get(assetName);
    if (!sprite.HasValidKey()) {
        Log::Error("[StageVisualAssetLoader] StageBgSO 中无背景「{}」（检查表 BgName 与 SO 名称是否一致）", assetName);
        return onReady(nullptr);
    }
    // A sprite that is held already is kept, so the same room is not loaded twice.
    if (!background.Find<Sprite>(sprite.key)) ReleaseBg();
    background.Get<Sprite>(sprite.key, onReady, AnswerWithNone<Sprite>("背景", assetName, onReady));
}

void StageVisualAssetLoader::LoadElementPrefab(const std::string& assetName, OnAsset<Template> onReady) {
    if (assetName.empty()) {
        Log::Warning("[StageVisualAssetLoader] 元素预制体名为空，跳过（回退 elementPrefab）");
        return onReady(nullptr);
    }
    EnsureCatalogs({this, [=, this](bool) { FetchElement(assetName, onReady); }});
}

void StageVisualAssetLoader::FetchElement(const std::string& assetName, const OnAsset<Template>& onReady) {
    if (!IsCatalogReady()) return onReady(nullptr);
    const AssetReference<Template> prefab = Elements()->Get(assetName);
    if (!prefab.HasValidKey()) {
        Log::Error(
            "[StageVisualAssetLoader] StageElementPrefabSO 中无预制体「{}」（检查表 ElementPrefabName 与 SO "
            "名称是否一致）",
            assetName);
        return onReady(nullptr);
    }
    // Nothing is released first, unlike with the room: templates of earlier levels stay held until
    // ReleaseAll.
    elements.Get<Template>(prefab.key, onReady, AnswerWithNone<Template>("元素预制体", assetName, onReady));
}

void StageVisualAssetLoader::ReleaseAll() {
    loadingCatalogs.Stop();
    pendingCatalogCallbacks.Clear();
    for (HeldAssets* held : {&background, &elements, &catalogs}) held->ReleaseAll();
}

}  // namespace MainGame
