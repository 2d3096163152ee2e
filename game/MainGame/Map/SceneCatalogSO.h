#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/AssetType.h"

namespace MainGame {
using namespace ReZazerove;

struct SceneConfigEntry {
    int32_t sceneId = 0;    // the server's, from 1
    std::string sceneCode;  // as tasks call it
    std::string sceneName;  // under which it is loaded
    std::string nameKey;    // what the player reads
    AssetReference<Sprite> thumbnailReference;
    DESCRIBE(SceneConfigEntry, Record, sceneId, sceneCode, sceneName, nameKey, thumbnailReference)
};

// The venues of the town; the server adds none. Of two rows with one id, code or name the first counts.
struct SceneCatalogSO {
    static constexpr const char* ResourcesPath = "SceneCatalogSO";
    std::vector<SceneConfigEntry> entries;

    const SceneConfigEntry* TryGetBySceneId(int32_t sceneId) const;
    const SceneConfigEntry* TryGetBySceneCode(std::string_view sceneCode) const;
    const SceneConfigEntry* TryGetBySceneName(std::string_view sceneName) const;
    using Row = const SceneConfigEntry*;
    Row GetBySceneIdOrDefault(int32_t sceneId, Row fallback) const { return Or(TryGetBySceneId(sceneId), fallback); }
    Row GetBySceneCodeOrDefault(std::string_view code, Row fallback) const {
        return Or(TryGetBySceneCode(code), fallback);
    }
    Row GetBySceneNameOrDefault(std::string_view name, Row fallback) const {
        return Or(TryGetBySceneName(name), fallback);
    }

    void OnLoaded() const;
    DESCRIBE(SceneCatalogSO, Record, entries)

private:
    static Row Or(Row found, Row fallback) { return found ? found : fallback; }
};

}  // namespace MainGame
