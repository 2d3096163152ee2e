/*
 * Finds the rows of the scene catalog by id, code or name, going through them in order and giving
 * a pointer into the list, or null for a miss.
 */
#include "MainGame/Map/SceneCatalogSO.h"

#include "MainGame/Core/FirstWith.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(SceneCatalogSO)

const SceneConfigEntry* SceneCatalogSO::TryGetBySceneId(int32_t sceneId) const {
    return FirstWith(entries, &SceneConfigEntry::sceneId, sceneId);
}

const SceneConfigEntry* SceneCatalogSO::TryGetBySceneCode(std::string_view sceneCode) const {
    // Without this, an empty key would match the first row whose code was left empty.
    return IsBlank(sceneCode) ? nullptr : FirstWith(entries, &SceneConfigEntry::sceneCode, sceneCode);
}

const SceneConfigEntry* SceneCatalogSO::TryGetBySceneName(std::string_view sceneName) const {
    return IsBlank(sceneName) ? nullptr : FirstWith(entries, &SceneConfigEntry::sceneName, sceneName);
}

void SceneCatalogSO::OnLoaded() const {
    // With ids 1, 2, 2 the third row's lookup gives the second, so the third is reported.
    for (const SceneConfigEntry& entry : entries)
        if (TryGetBySceneId(entry.sceneId) != &entry)
            Log::Warning("[SceneCatalogSO] 重复 sceneId={}，已忽略后续配置。", entry.sceneId);
}

}  // namespace MainGame
