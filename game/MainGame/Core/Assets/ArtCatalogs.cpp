/*
 * Finds art by the names that tables give it. The lookups go through their entries in order and
 * take the first that fits under SameArtName, which ignores case, blanks at the ends and an
 * extension. When none fits, the answer is an empty string or a reference without a key.
 */
#include "MainGame/Core/Assets/ArtCatalogs.h"

#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(EquipAndFashionGuideVideosSO, EquipFramesSO, EquipIconsSO, FashionIconsSO, ItemIconsSO, MELevelBoxesSO,
              MainSceneBgsSO, StageBgSO, StageElementPrefabSO)

static std::string_view WithoutExtension(std::string_view name) {
    name = Trim(name);
    const size_t dot = name.rfind('.');
    // A leading dot stays, so ".png" does not shrink to an empty name.
    return dot == 0 ? name : name.substr(0, dot);
}

bool SameArtName(std::string_view a, std::string_view b) {
    return !IsBlank(a) && EqualsIgnoreCase(WithoutExtension(a), WithoutExtension(b));
}

std::string IconSet::GetSprite(std::string_view imageName) const {
    for (const std::string_view sprite : sprites)
        if (SameArtName(imageName, sprite.substr(sprite.rfind('/') + 1))) return std::string(sprite);
    return {};
}

AssetReference<Sprite> StageBgSO::Get(std::string_view name) const {
    for (const Entry& entry : bgs)
        if (SameArtName(name, entry.name)) return entry.sprite;
    return {};
}

AssetReference<Template> StageElementPrefabSO::Get(std::string_view name) const {
    for (const Entry& entry : prefabs)
        if (SameArtName(name, entry.name)) return entry.prefab;
    return {};
}

}  // namespace MainGame
