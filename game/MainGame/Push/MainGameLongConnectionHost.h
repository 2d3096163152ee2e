#pragma once
#include <memory>
#include <string_view>

#include "MainGame/MainGame.h"
#include "core/Component.h"

namespace MainGame {

class SceneUnlockPushHandler;

// Owns the way of a push from the connection to the player, for the life of the process:
//
//     connection → dispatcher → facts → presenter → delivery gate → pop-up queue
//                                     → scene unlocks → their guide
//
// It stands beside GameBootstrap. The preload opens the connection.
class MainGameLongConnectionHost : public Component {
public:
    MainGameLongConnectionHost();
    ~MainGameLongConnectionHost() override;
    static MainGameLongConnectionHost* Instance();

    // None before the host's first frame.
    static SceneUnlockPushHandler* SceneUnlockHandler();

    // ---- At logout
    static void Disconnect(std::string_view reason = "ManualDisconnect");
    static void ClearPendingSceneUnlocks();
    static void ClearPendingPopups();  // and none shows until the next player's first scene is ready

    DESCRIBE(MainGameLongConnectionHost, Component)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDestroyed() override { TearDown(); }

private:
    struct Pipeline;
    static Pipeline* LivePipeline();
    void TearDown();

    std::unique_ptr<Pipeline> pipeline;
};

}  // namespace MainGame
