#pragma once
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Core/Assets/HeldAssets.h"
#include "MainGame/Core/Assets/InstanceLoader.h"

namespace MainGame {

// The pictures and figures of the people on one screen. Handles are shared by all who ask and stay the loader's to
// release; for a missing character or reference they are not valid.
//
//     auto photo = loader.LoadHalfLengthPhotoAsync(npc);
//     co_await photo.Wait();
//     if (photo.Succeeded()) image->SetSprite(photo.Result());
//     else FallbackAssetProvider::TryApplyFallback(image.Get(), CharacterAssetType::HalfLengthPhoto);
class CharacterAssetLoader {
public:
    CharacterAssetLoader();
    // Whether loads and releases are traced in the log, for the whole application.
    static bool& AvatarBlackDebug();

    // For a player's character and for somebody of the town alike.
    AssetHandle<Sprite> LoadAvatarAsync(const CharacterArt* config);
    AssetHandle<Sprite> LoadHalfLengthPhotoAsync(const CharacterArt* config);
    AssetHandle<Sprite> LoadFullBodyPhotoAsync(const CharacterArt* config);
    AssetHandle<Template> LoadSkeletalPrefabAsync(const CharacterArt* config);
    AssetHandle<Template> LoadScenePrefabAsync(const NpcConfigSO* config);
    template <class T>
    AssetHandle<T> LoadAssetAsync(const AssetReference<T>& reference) {
        const bool known = loadedHandles.Has<T>(reference.key);
        const AssetHandle<T> handle = loadedHandles.Load<T>(reference.key);
        known ? TraceHit(handle, NameOf<T>()) : TraceLoad(handle, NameOf<T>());
        return handle;
    }

    // None unless this loader has it already.
    template <class T>
    AssetPtr<T> GetLoadedAsset(const AssetReference<T>& reference) const {
        return loadedHandles.Find<T>(reference.key);
    }
    template <class T>
    AssetPtr<T> GetLoadedAsset(const CharacterArt* config, CharacterAssetType type) const {
        return GetLoadedAsset(GetAssetReference<T>(config, type));
    }
    template <class T>
    static AssetReference<T> GetAssetReference(const CharacterArt* config, CharacterAssetType type) {
        return {config ? config->KeyOfAsset(type) : ""};
    }

    // Figures that stand below `parent` until they are released: in its space, or where they would stand in the world.
    InstanceTicket InstantiateAsync(const AssetReference<Template>& reference, Node& parent,
                                    bool worldPositionStays = false);
    InstanceTicket InstantiateSkeletalPrefabAsync(const CharacterArt* config, Node& parent,
                                                  bool worldPositionStays = false);
    void ReleaseInstance(const Node& instance) { instantiatedHandles.ReleaseInstance(instance); }

    void Release(const std::string& key);
    void Release(const CharacterArt* config, CharacterAssetType type);
    void ReleaseAll();  // it can be used again
    size_t LoadedHandleCount() const { return loadedHandles.Keys().size(); }

private:
    static void TraceHit(const Operation& load, std::string_view typeName);
    static void TraceLoad(const Operation& load, std::string_view typeName);

    HeldAssets loadedHandles;
    InstanceLoader instantiatedHandles;
};

}  // namespace MainGame
