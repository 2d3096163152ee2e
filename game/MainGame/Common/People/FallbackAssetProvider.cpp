/*
 * Finds replacement art for a person through the paths held by one CharacterFallbackAssetsSO in
 * the service container. Packaged reads a path and loads the asset, and Get chooses which path
 * belongs to a kind of picture. TryApplyFallback and InstantiateFallbackSkeletal put the result on
 * screen, or log a warning and change nothing when there is none. The container is asked again at
 * each call, so nothing is remembered between calls.
 */
#include "MainGame/Common/People/FallbackAssetProvider.h"

#include "ReZazerove/ServiceContainer.h"
#include "assets/Assets.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Image.h"

namespace MainGame::FallbackAssetProvider {

// The member pointer says which path to read, so pictures and the figure share one loader. An
// absent object and an empty path both end in null.
template <class T>
static AssetPtr<T> Packaged(std::string CharacterFallbackAssetsSO::* field) {
    const CharacterFallbackAssetsSO* assets = Resolve();
    return assets && !(assets->*field).empty() ? Application::Current().Service<Assets>().Load<T>(assets->*field)
                                               : nullptr;
}

const CharacterFallbackAssetsSO* Resolve() {
    return ServiceContainer::Find<CharacterFallbackAssetsSO>();
}

AssetPtr<Sprite> Get(CharacterAssetType type) {
    switch (type) {
        case CharacterAssetType::Avatar:
            return Packaged<Sprite>(&CharacterFallbackAssetsSO::fallbackAvatar);
        case CharacterAssetType::HalfLengthPhoto:
            return Packaged<Sprite>(&CharacterFallbackAssetsSO::fallbackHalfLengthPhoto);
        case CharacterAssetType::FullBodyPhoto:
            return Packaged<Sprite>(&CharacterFallbackAssetsSO::fallbackFullBodyPhoto);
        default:
            return nullptr;
    }
}

bool TryApplyFallback(Image* image, CharacterAssetType type, Size size) {
    if (!image) return false;
    const SpriteRef sprite = Get(type);
    if (!sprite) {
        Log::Warning("[FallbackAssetProvider] 兜底 Sprite 未配置: type={}", EnumName(type));
        return false;
    }
    image->SetSprite(sprite);
    // Follows SetSprite, because the size is to be that of the new sprite.
    if (size == Size::Native) image->TakeNativeSize();
    image->SetEnabled(true);
    Log::Info("[FallbackAssetProvider] 已应用兜底资源: type={}, sprite={}", EnumName(type), sprite->name);
    return true;
}

Node* InstantiateFallbackSkeletal(Node& parent) {
    const TemplateRef figure = Packaged<Template>(&CharacterFallbackAssetsSO::fallbackSkeletalPrefab);
    if (!figure) {
        Log::Warning("[FallbackAssetProvider] 兜底 Skeletal 预制体未配置");
        return nullptr;
    }
    Node& instance = figure->Instantiate(parent);
    // A node with a rectangle is placed by its anchor, another by its plain position. Placement,
    // angle and scale are all overwritten, whatever the template holds.
    instance.HasRect() ? instance.SetAnchoredPosition({0, 0}) : instance.SetPosition({0, 0, 0});
    instance.SetAngle(0);
    instance.SetScale(FallbackSkeletalScale);
    Log::Info("[FallbackAssetProvider] 已实例化兜底 Skeletal: {}", figure->File());
    return &instance;
}

}  // namespace MainGame::FallbackAssetProvider
