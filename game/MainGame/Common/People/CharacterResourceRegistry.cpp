/*
 * Publishes the catalogs and itself as services when it is created, then loads the avatars of the
 * players' characters and the default frame into its own loader. The first registered instance
 * wins, and a later one destroys its node. The getters look only at what that loader already has
 * and start no load, so they give nothing until the preload has finished.
 */
#include "MainGame/Common/People/CharacterResourceRegistry.h"

#include "MainGame/Profile/AvatarFrameConfigSO.h"
#include "ReZazerove/PersistentServices.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Log.h"

namespace MainGame {

REGISTER(CharacterResourceRegistry)

// They are asked for by their plain types, and only read.
template <class T>
static bool Publish(IServiceContainer& container, const ConfigLink<T>& link) {
    // A link that yields nothing registers nothing; the result lets the caller decide whether that
    // deserves a warning.
    const auto asset = std::const_pointer_cast<T>(link.Get());
    if (asset) container.Register(asset);
    return asset != nullptr;
}

void CharacterResourceRegistry::OnCreated() {
    // Finds an instance only once it has reached Register(this) below.
    if (ServiceContainer::Find<CharacterResourceRegistry>()) {
        Log::Warning("[CharacterResourceRegistry] 检测到重复实例，已销毁。");
        return Destroy(node);
    }
    // Moved before it is registered, since the container's pointer to it must outlast the scene.
    node.SetParent(Application::Current().world.Persistent());
    IServiceContainer* container = ServiceContainer::DefaultOrNull();
    // Without a container there is no preload either.
    if (!container)
        return Log::Error(
            "[CharacterResourceRegistry] ServiceContainer 未初始化（GameBootstrap 可能缺失），跳过资源注册。");
    Publish(*container, characterManager);
    Publish(*container, npcCatalog);
    if (Publish(*container, fallbackAssets))
        Log::Info("[CharacterResourceRegistry] 已注册兜底资源: CharacterFallbackAssetsSO");
    else
        Log::Warning("[CharacterResourceRegistry] 未找到兜底资源文件，角色资源加载失败时将无降级显示");
    container->Register(this);
    Preload();
}

void CharacterResourceRegistry::Preload() {
    if (const auto characters = characterManager.Get())
        for (const CharacterConfigSO& config : characters->characterConfigList) {
            // The returned handles can be dropped because residentLoader keeps them.
            residentLoader.LoadAvatarAsync(&config);
            // The suit is loaded too, as a player may be shown in either look. A character without
            // one passes null, which loads nothing.
            residentLoader.LoadAvatarAsync(config.suitVariantConfig.get());
        }
    residentLoader.LoadAssetAsync(ResolveFallbackAvatarFrameRef());
}

AssetPtr<Sprite> CharacterResourceRegistry::GetResidentAvatar(const CharacterConfigSO* config) const {
    return residentLoader.GetLoadedAsset<Sprite>(config, CharacterAssetType::Avatar);
}

AssetPtr<Template> CharacterResourceRegistry::TryGetResidentFallbackFrame() const {
    return residentLoader.GetLoadedAsset(ResolveFallbackAvatarFrameRef());
}

AssetReference<Template> CharacterResourceRegistry::ResolveFallbackAvatarFrameRef() {
    const auto frames = ConfigRegistry::Get<AvatarFrameConfigSO>(AvatarFrameConfigSO::ResourcesPath);
    return frames ? frames->defaultFrameRef : AssetReference<Template>();
}

}  // namespace MainGame
