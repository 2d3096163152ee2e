/*
 * Loads the background of the main scene and the template behind a rank's title, and releases them
 * when asked. Catalogs come through the shared base, whose log line carries the loader's name.
 * Both loaders keep the art before as long as a new reference is unusable, and they answer through
 * delegates.
 */
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"

#include "core/Log.h"

namespace MainGame {

CatalogLoader::CatalogLoader(std::string_view nameForLog)
    : catalogs([nameForLog](const Operation& load, std::string_view typeName) {
          Log::Warning("[{}] {} 加载失败: address={}, status={}", nameForLog, typeName, load.Key(),
                       EnumName(load.Status()));
      }) {}

// ---- The main scene

MainSceneBgAssetLoader::MainSceneBgAssetLoader()
    : CatalogLoader("MainSceneBgAssetLoader"),
      background({.noKey = "[MainSceneBgAssetLoader] 背景引用为空或资源键非法，跳过实例化",
                  .failed = "[MainSceneBgAssetLoader] 背景预制体实例化失败: status={0} key={1}"}) {}

void MainSceneBgAssetLoader::InstantiateAsync(const AssetReference<Template>& reference, Node& parent,
                                              Delegate<void(Node&)> onReady, Delegate<void()> onFailed) {
    const auto show = [this, onReady](InstanceTicket ticket) {
        std::exchange(shown, ticket).Dispose();
        onReady(*ticket.Result());
    };
    const InstanceTicket ticket = background.InstantiateAsync(reference, parent, {this, show}, onFailed);
    // No load has begun, so both tickets stay and the background before remains in sight.
    if (!ticket.Valid()) return;
    // If they differ, an earlier request may still be on its way and is dropped. Equal tickets
    // name the background in sight, which show disposes of once the new one stands.
    if (wanted != shown) wanted.Dispose();
    wanted = ticket;
}

void MainSceneBgAssetLoader::ReleaseAll() {
    background.ReleaseAll();
    // Emptied, so that the next request does not dispose of instances already released.
    shown = wanted = {};
    catalogs.ReleaseAll();
}

// ---- The profile

MePanelAssetLoader::MePanelAssetLoader() : CatalogLoader("MePanelAssetLoader") {}

LevelBoxSkeletalTicket MePanelAssetLoader::LoadLevelBoxSkeletal(const AssetReference<Template>* reference,
                                                                Delegate<void(LevelBoxSkeletalTicket)> onReady,
                                                                Delegate<void()> onFailed) {
    if (!reference || !reference->HasValidKey()) {
        Log::Warning("[MePanelAssetLoader] 等级名称框引用为空，跳过加载");
        onFailed();
        return {};
    }
    levelBox.ReleaseAll();
    const LevelBoxSkeletalTicket ticket(levelBox.Load<Template>(reference->key));
    ticket.WhenDone({this, [onReady, onFailed](const Operation& load) {
                         if (load.Succeeded()) return onReady(LevelBoxSkeletalTicket(load));
                         Log::Warning("[MePanelAssetLoader] 等级名称框加载失败 status={} key={}",
                                      EnumName(load.Status()), load.Key());
                         // The load is const here, but a copy names the same one and can release
                         // it.
                         Operation(load).Release();
                         onFailed();
                     }});
    return ticket;
}

void MePanelAssetLoader::ReleaseAll() {
    levelBox.ReleaseAll();
    // Comes before the catalogs go, for afterwards this one could not be found to release what it
    // has loaded.
    if (const auto outfits = FashionVideos()) outfits->ReleaseAll();
    catalogs.ReleaseAll();
}

}  // namespace MainGame
