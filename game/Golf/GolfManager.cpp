/*
 * Runs a round of golf from laying out the course to the score. A task started on the first frame
 * waits for the island to rise, has Course pick a tee and a hole, and then reports the scene as
 * ready. Each update reads the pointers and decides whether the action button shows; its clicks
 * lead from moving the camera to aiming, and from aiming to power. Course cuts the hole into the
 * shared terrain data itself, so the land is restored before another layout and on destruction.
 */
#include "Golf/GolfManager.h"

#include "Golf/Directions.h"
#include "Golf/View/CamCtrl.h"
#include "Golf/View/Hole.h"
#include "Golf/View/Island.h"
#include "MiniGames/Scene/SceneSettings.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "ui/Interface.h"

namespace Golf {

static constexpr const char* ReadinessKey = "Golf";

GolfManager* GolfManager::Instance() {
    return Application::Current().world.First<GolfManager>();
}

void GolfManager::OnCreated() {
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->RegisterReadinessKey(ReadinessKey);
}

void GolfManager::OnFirstFrame() {
    World& world = Application::Current().world;
    if (!ball && playerObj) ball = playerObj->Get<Ball>();
    if (!terrain) terrain = world.First<Terrain>();
    if (!camCtrl) camCtrl = world.First<CamCtrl>();
    if (actionButton) actionButton->clicked.AddOnce({this, &GolfManager::OnActionButtonClicked});
    if (ball) ball->OnBallLaunched.AddOnce({this, &GolfManager::HandleBallLaunched});
    Physics::Current().gravity = SystemSettingsGuard::Gravity();
    random = Random(static_cast<uint64_t>(MiniGameSeed::Next()));
    // While the task waits for the island, laidOut is still false, so MayAct keeps the button
    // hidden.
    Start(Begin());
}

Task GolfManager::Begin() {
    if (Island* island = Application::Current().world.First<Island>()) co_await island->Raise();
    InitializeRound();
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->MarkReady(ReadinessKey);
}

void GolfManager::OnUpdate() {
    Input.Update(Application::Current().Service<Interface>().pointers.All());
    RefreshActionButton();
}

void GolfManager::OnDestroyed() {
    if (layout) layout->RestoreTerrainHeightmap();
}

void GolfManager::RestartGame() {
    if (camCtrl) camCtrl->ResetForNewRound();
    InitializeRound();
}

// The screen comes also without a course: it has the way home.
void GolfManager::InitializeRound() {
    gameOver = false;
    shotCount = 0;
    // The reference is emptied as the old hole goes, so a round that finds no course holds on to
    // nothing.
    Destroy(std::exchange(holeInstance, {}).Get());
    laidOut = LayOutCourse();
    if (laidOut) {
        SpawnHolePrefab(HoleWorldPos());
        const glm::vec3 start = TeeWorldPos() + Up * 0.3f;
        ball->ResetBall(start);
        if (teePeg) teePeg->SetWorldPosition(TeeWorldPos());
        if (camCtrl) {
            camCtrl->SetHolePosition(HoleWorldPos());
            camCtrl->SetInitialProjection(start, HoleWorldPos());
        }
        OnGameStart();
    }
    Panels::Show(PanelType::GamePanel);
    RefreshActionButton();
}

bool GolfManager::LayOutCourse() {
    if (!terrain || !terrain->Data() || !ball) {
        Log::Warning("[GolfManager] terrain 或 ball 引用缺失，无法初始化回合");
        return false;
    }
    // The old Course alone remembers what it changed, and emplace destroys it. Without this call
    // first, its hole and green would stay in the land.
    if (layout) layout->RestoreTerrainHeightmap();
    return layout.emplace(terrain->Data(), terrain->node.WorldPosition(), course).LayOut(currentDifficulty, random);
}

void GolfManager::SpawnHolePrefab(glm::vec3 position) {
    if (!holePrefab) return Log::Warning("[GolfManager] holePrefab 未设置，跳过终点预制体实例化");
    holeInstance = &node.AddChild("hole");
    holeInstance->SetWorldPosition(position);
    if (Hole* hole = holePrefab->Instantiate(*holeInstance).InSubtree<Hole>()) hole->Fit(*terrain, layout->CutSize());
}

void GolfManager::RefreshActionButton() {
    if (!actionButton || !ball) return;
    actionButton->node.SetActive(MayAct() && ((camCtrl && camCtrl->CanMoveCamera()) || ball->IsInAimPhase()));
}

void GolfManager::OnActionButtonClicked() {
    if (!MayAct()) return;
    // A click while the camera may move locks it and starts aiming; the next click finds it locked
    // and starts the power phase. HandleBallLaunched unlocks it again.
    if (camCtrl && camCtrl->CanMoveCamera()) {
        camCtrl->SetLockState(true);
        ball->BeginAimPhase();
    } else {
        ball->BeginPowerPhase();
    }
}

void GolfManager::HandleBallLaunched() {
    // Counted at the launch, so a ball that drops from its first shot is rated with 1, not 0.
    ++shotCount;
    if (!camCtrl) return;
    camCtrl->SetLockState(false);
    camCtrl->EnterFollowMode();
}

void GolfManager::OnBallInHole() {
    // Lets one call through in each round; InitializeRound clears the flag for the next.
    if (!First(gameOver)) return;
    const ScoreResult result = CurrentScoreResult();
    Log::Info("[GolfManager] 比赛结束！杆数: {0}, 标准杆: {1}, 成绩: {2}", shotCount, Par(), EnumName(result));
    OnGameOver(result);
    if (camCtrl) camCtrl->FreezeAfterHole();
    Panels::Show(PanelType::GameOverPanel);
}

REGISTER(GolfManager)

}  // namespace Golf
