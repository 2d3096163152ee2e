#pragma once
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "UntieTheRope/RopeGameLevelTable.h"
#include "assets/Catalog.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {
class RopePegboard;
}

namespace UntieTheRope {

using namespace engine;
using DadaZARA::RopeWorld;

// The rope host of a scene that has its own camera, light and pegboard. It shows nothing until a level is asked for.
class RopeGameBootstrap : public DadaZARA::RopeDemoBootstrap {
public:
    std::shared_ptr<RopeGameLevelTable> LevelTable;  // none: it is downloaded
    bool HasAllAssets() const;

    // True when the level is being built: LevelReady follows, or LastSessionError.
    bool TryLoadLevel(int levelNumber, std::string& error);
    Event<RopeWorld&> LevelReady;  // for every new world, whoever has asked for it
    std::string LastSessionError;
    Event<> ContentWorkflowReady;

    DESCRIBE(RopeGameBootstrap, RopeDemoBootstrap, pegboard)

protected:
    Task PrepareAdditionalAssets() override;
    Camera* CreateCameraObject() override;
    DirectionalLight* SetupLighting() override;
    DirectionalLight* CreateKeyLight() override;
    void SetupFloor() override {}
    bool ApplyInitialContentOnStart() const override { return false; }
    void OnContentWorkflowReady() override;

private:
    // What the scene's author has set, and the host overwrites.
    struct SceneCameraSnapshot {
        glm::vec3 position;
        glm::quat rotation;
        bool orthographic;
        float fieldOfView, nearPlane, farPlane;
        CameraClear clear;
        Color background;
    };
    void RestoreSceneCamera();
    void RequestLevel(int levelNumber);
    void OnWorldPromoted(RopeWorld& world);

    Ref<DadaZARA::RopePegboard> pegboard;
    AssetHandle<RopeGameLevelTable> levelTableHandle;
    std::string levelTableError;
    std::optional<SceneCameraSnapshot> sceneCamera;
};

}  // namespace UntieTheRope
