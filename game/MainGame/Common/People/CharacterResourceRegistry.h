#pragma once
#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Component.h"

namespace MainGame {

// Puts the catalogs of people, their stand-ins and itself into the service container, and keeps the portraits of all
// players' characters and the plain frame at hand. Placed once, behind GameBootstrap; it stays when scenes change.
class CharacterResourceRegistry : public Component {
public:
    // None until they have come.
    AssetPtr<Sprite> GetResidentAvatar(const CharacterConfigSO* config) const;
    AssetPtr<Template> TryGetResidentFallbackFrame() const;
    static AssetReference<Template> ResolveFallbackAvatarFrameRef();

    DESCRIBE(CharacterResourceRegistry, Component, characterManager, npcCatalog, fallbackAssets)

protected:
    void OnCreated() override;

private:
    void Preload();

    ConfigLink<CharacterManagerSO> characterManager;
    ConfigLink<NpcCatalogConfigSO> npcCatalog;
    ConfigLink<CharacterFallbackAssetsSO> fallbackAssets{CharacterFallbackAssetsSO::ResourcesPath};
    CharacterAssetLoader residentLoader;
};

}  // namespace MainGame
