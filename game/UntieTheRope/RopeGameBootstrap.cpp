/*
 * Fits the rope host into a scene with its own art and turns level numbers into worlds. The level
 * table is loaded along with the other assets; when the content is ready, the session's events are
 * connected and the scene's camera gets its values back. A request looks up the level in the
 * table, then its board and layout in the catalog, and leaves the building to the session. The
 * finished world comes back through OnWorldPromoted, which dresses it and announces it.
 */
#include "UntieTheRope/RopeGameBootstrap.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.View/Pegboard/RopePegboard.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeRemoteAssets.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "ReZazeroveUI/Widgets/CameraComponents.h"

namespace UntieTheRope {

using namespace DadaZARA;

REGISTER(RopeGameBootstrap)

// ---- Setting the stage

Task RopeGameBootstrap::PrepareAdditionalAssets() {
    // A table that is already there is kept, so this may run again after a failed download and
    // loads only what is lacking.
    if (LevelTable) co_return;
    levelTableHandle = Application::Current().Service<Catalog>().Load<RopeGameLevelTable>(RopeGameLevelTable::Address);
    co_await levelTableHandle.Wait();
    LevelTable = levelTableHandle.Result();
    levelTableError = LevelTable ? "" : "关卡表加载失败（地址 DadaZARA/RopeGameLevelTable）";
    if (LevelTable) co_return;
    Log::Error("[UntieTheRope] {}", levelTableError);
    levelTableHandle.Release();
}

bool RopeGameBootstrap::HasAllAssets() const {
    return LevelTable && RopeRemoteAssets::Current().IsLoaded() && RopeRemoteAssets::Current().HasLevelContent();
}

Camera* RopeGameBootstrap::CreateCameraObject() {
    Camera* own = Application::Current().Service<Scenery>().MainCamera();
    if (!own) {
        Log::Warning(
            "[UntieTheRope] 场景里没有 tag=MainCamera 的相机，回退到基类程序化相机 DemoCamera（请检查场景美术配置）。");
        return RopeDemoBootstrap::CreateCameraObject();
    }
    // Taken before the camera is handed to the base class, since RestoreSceneCamera needs the
    // values as they were. With the fallback camera the snapshot stays empty.
    sceneCamera = {own->node.Position(), own->node.Rotation(), own->orthographic, own->fieldOfView,
                   own->nearPlane,       own->farPlane,        own->clear,        own->background};
    return own;
}

void RopeGameBootstrap::RestoreSceneCamera() {
    Camera& own = *DemoCamera();
    // Only a camera without a snapshot keeps this background, along with the placement and lens it
    // already has; otherwise the last assignment below replaces it.
    own.background = Color::Hex(0xFFFFFF, 0);
    if (!sceneCamera) return;
    own.node.SetPosition(sceneCamera->position);
    own.node.SetRotation(sceneCamera->rotation);
    own.orthographic = sceneCamera->orthographic;
    own.fieldOfView = sceneCamera->fieldOfView;
    own.nearPlane = sceneCamera->nearPlane;
    own.farPlane = sceneCamera->farPlane;
    own.clear = sceneCamera->clear;
    own.background = sceneCamera->background;
    if (const auto* width = own.node.Get<ReZazerove::CameraWidthController>())
        CameraRig()->SetMinViewportAspect(width->minAspectRatio);
}

DirectionalLight* RopeGameBootstrap::CreateKeyLight() {
    if (auto* own = Application::Current().world.Scene().InSubtree<DirectionalLight>()) return own;
    Log::Warning("[UntieTheRope] 场景里没有 Light，回退到基类程序化主光 KeyLight（请检查场景美术配置）。");
    return RopeDemoBootstrap::CreateKeyLight();
}

DirectionalLight* RopeGameBootstrap::SetupLighting() {
    Application::Current().Service<Scenery>().ambient = {
        .sky = {0.212f, 0.227f, 0.259f}, .equator = {0.114f, 0.125f, 0.133f}, .ground = {0.047f, 0.043f, 0.035f}};
    return CreateKeyLight();
}

void RopeGameBootstrap::OnContentWorkflowReady() {
    // Both handlers are in place before ContentWorkflowReady is raised, so a listener that asks
    // for a level straight away misses neither the world nor an error.
    Session()->WorldPromoted.Add({this, &RopeGameBootstrap::OnWorldPromoted});
    Session()->ErrorReported.Add({this, [this](const std::string& message) { LastSessionError = message; }});
    RestoreSceneCamera();
    ContentWorkflowReady();
}

// ---- Levels

bool RopeGameBootstrap::TryLoadLevel(int levelNumber, std::string& error) {
    // Refusals thrown inside RequestLevel end up as false and a text in `error`. True means only
    // that the request was accepted.
    return Passes(error, [&] { RequestLevel(levelNumber); });
}

void RopeGameBootstrap::RequestLevel(int levelNumber) {
    Demand(IsContentWorkflowReady(), "{0}", AssetsLoadError().empty() ? "资源加载中，请稍候" : AssetsLoadError());
    RopeRuntimeSession& running = *Session();
    Demand(!running.IsBusy(), "内容正在应用，稍后再试");
    Demand(RopeRemoteAssets::Current().HasLevelContent(), "关卡内容尚未下载完成");
    Demand(LevelTable != nullptr, "{0}", levelTableError.empty() ? "关卡表未就绪" : levelTableError);
    // A disabled level also comes back as null, and so gets the same refusal as a number that is
    // not in the table.
    const RopeGameLevelEntry* level = LevelTable->TryGet(levelNumber);
    Demand(level, "关卡表没有第 {0} 关", levelNumber);
    Demand(running.Catalog != nullptr, "未配置内容目录");

    const RopeContentCatalog& catalog = *running.Catalog;
    const auto entry = catalog.TryGetBoardEntry(level->BoardId, level->BoardRevision);
    Demand(entry.has_value(), "内容目录没有棋盘 {0} R{1}", level->BoardId, level->BoardRevision);
    std::string reason;
    const auto board = catalog.TryGetBoard(level->BoardId, level->BoardRevision, reason);
    if (!board) throw Refusal(reason);
    auto layout = catalog.TryGetLayout(level->LayoutId, level->LayoutRevision, reason);
    if (!layout) throw Refusal(reason);

    // Cleared before the request: an error reported during the call would be wiped if this came
    // after it. The layout is moved into the session and must not be used below.
    LastSessionError.clear();
    if (!running.RequestApply(RopeBoardSetup::Of(board, *entry), std::move(layout))) throw Refusal(running.LastError);
    running.SetStatusNote(Format("第 {0} 关：{1}", levelNumber, level->DisplayName));
}

void RopeGameBootstrap::OnWorldPromoted(RopeWorld& world) {
    // The spacing is measured anew for each world, from its own board. LevelReady comes last, so
    // that listeners receive a world already dressed and with its tubes' shadows off.
    world.Settings().GridSpacing = RopeBoardSpacing::Measure(world.Board());
    if (pegboard) pegboard->Dress(world);
    world.node.EachInSubtree<RopeTubeRenderer>(
        [](const RopeTubeRenderer& tube) { tube.Renderer().castsShadows = tube.Renderer().receivesShadows = false; });
    LevelReady(world);
}

}  // namespace UntieTheRope
