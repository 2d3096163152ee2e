#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/AssetType.h"

// From what tables say, a name or a level, to art. Each catalog is loaded from the remote catalog by its `Address`; the
// sprites that it names can be shown while it is held.
namespace MainGame {
using namespace ReZazerove;

// Tables name pictures as their makers do: " Sword.png" is "sword".
bool SameArtName(std::string_view a, std::string_view b);

// ---- By name

struct IconSet {
    std::vector<std::string> sprites;  // "items/coin" answers to "coin"
    // The sprite's whole name, of the first that fits; empty when none does.
    std::string GetSprite(std::string_view imageName) const;
    DESCRIBE(IconSet, Record, sprites)
};
struct ItemIconsSO : IconSet {
    static constexpr const char* Address = "ItemIconsSO";
    DESCRIBE(ItemIconsSO, IconSet)
};
struct EquipIconsSO : IconSet {
    static constexpr const char* Address = "EquipIconsSO";
    DESCRIBE(EquipIconsSO, IconSet)
};
struct FashionIconsSO : IconSet {
    static constexpr const char* Address = "FashionIconsSO";
    DESCRIBE(FashionIconsSO, IconSet)
};

// The halls of the stage.
struct StageBgSO {
    static constexpr const char* Address = "StageBgSO";
    struct Entry {
        std::string name;
        AssetReference<Sprite> sprite;
        DESCRIBE(Entry, Record, name, sprite)
    };
    std::vector<Entry> bgs;
    AssetReference<Sprite> Get(std::string_view name) const;  // without a key when there is none
    DESCRIBE(StageBgSO, Record, bgs)
};

// The tables that stand in them.
struct StageElementPrefabSO {
    static constexpr const char* Address = "StageElementPrefabSO";
    struct Entry {
        std::string name;
        AssetReference<Template> prefab;
        DESCRIBE(Entry, Record, name, prefab)
    };
    std::vector<Entry> prefabs;
    AssetReference<Template> Get(std::string_view name) const;
    DESCRIBE(StageElementPrefabSO, Record, prefabs)
};

// ---- By level, from 0

// None for a level that has no entry, or an empty one.
template <class T>
const AssetReference<T>* ReferenceAt(const std::vector<AssetReference<T>>& references, int32_t level) {
    const auto index = static_cast<size_t>(level);
    return index < references.size() && references[index].HasValidKey() ? &references[index] : nullptr;
}

// Behind a piece of equipment, by its level.
struct EquipFramesSO {
    static constexpr const char* Address = "EquipFramesSO";
    std::vector<std::string> equipFrames;  // names of sprites
    DESCRIBE(EquipFramesSO, Record, equipFrames)
};

// Behind the title of a rank, by world level.
struct MELevelBoxesSO {
    static constexpr const char* Address = "MELevelBoxesSO";
    std::vector<AssetReference<Template>> assetReferences;
    const AssetReference<Template>* TryGetAssetReference(int32_t index) const {
        return ReferenceAt(assetReferences, index);
    }
    DESCRIBE(MELevelBoxesSO, Record, assetReferences)
};

// Films that show equipment and outfits, by the level that opens them.
struct EquipAndFashionGuideVideosSO {
    static constexpr const char* Address = "EquipAndFashionGuideVideosSO";
    std::vector<AssetReference<VideoClip>> equipGuideVideos;
    const AssetReference<VideoClip>* TryResolveVideoReference(int32_t level) const {
        return ReferenceAt(equipGuideVideos, level);
    }
    DESCRIBE(EquipAndFashionGuideVideosSO, Record, equipGuideVideos)
};

// Behind the main scene, by world level; higher ones have the last.
struct MainSceneBgsSO {
    static constexpr const char* Address = "MainSceneBgsSO";
    std::vector<AssetReference<Template>> mainSceneBgs;
    DESCRIBE(MainSceneBgsSO, Record, mainSceneBgs)
};

}  // namespace MainGame
