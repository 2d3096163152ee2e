#pragma once
#include "MainGame/Common/People/Characters.h"

namespace engine {
class Image;
class Node;
}  // namespace engine

// What is shown in place of somebody whose own art is missing or cannot be loaded.
namespace MainGame::FallbackAssetProvider {

constexpr float FallbackSkeletalScale = 1.4f;
enum class Size { Kept, Native };

const CharacterFallbackAssetsSO* Resolve();
AssetPtr<Sprite> Get(CharacterAssetType type);  // none for a figure
// Also enables the image. False when there is nothing to show.
bool TryApplyFallback(Image* image, CharacterAssetType type, Size size = Size::Kept);
// The caller's to destroy.
Node* InstantiateFallbackSkeletal(Node& parent);

}  // namespace MainGame::FallbackAssetProvider
