/*
 * Builds a rope scene around one session and keeps camera, light, tools and published levels in
 * step with it. An enabled host waits a frame, fetches the assets and then sets the stage; one
 * that is created disabled sets it at once. Requests for content go into the session, and the
 * worlds it promotes and the errors it reports come back through two listeners. So the camera and
 * rig must stand before the session is made, and the listeners before the first content is asked
 * for.
 */
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"

#include "DadaZARA.Scene/Hud/RopePublishedPlayerHud.h"
#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeRemoteAssets.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Log.h"
#include "core/maths/Euler.h"
#include "graphics/Display.h"
#include "graphics/scenery/Scenery.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;
using ReZazerove::SceneTransitionManager;

REGISTER(RopeDemoBootstrap)

constexpr const char* ReadinessKey = "RopeScene";

// Gives a reference to the level that the whole application shares, so that a host can swap it and
// later put it back.
static QualityLevel& CurrentQuality() {
    return Application::Current().Service<Quality>().level;
}

// ---- Its life

void RopeDemoBootstrap::OnCreated() {
    // The old level is remembered only if this host really switches it. An empty previousQuality
    // tells OnDestroyed that there is nothing to restore.
    if (BalancedRendering && CurrentQuality() != QualityLevel::Balanced)
        previousQuality = std::exchange(CurrentQuality(), QualityLevel::Balanced);
    RopeInputGate::Register(RopeInputGate::Blocker::Of<&RopeDemoBootstrap::IsCovered>(this));
    // For a host that is created disabled no StartUp runs, so the session is built here without
    // waiting for assets, and no readiness key is registered that nobody would mark. A later
    // OnEnabled finds the session and only pumps it.
    if (!Enabled()) return StartContentWorkflow();
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->RegisterReadinessKey(ReadinessKey);
}

void RopeDemoBootstrap::OnEnabled() {
    if (session)
        session->Pump();
    else
        Start(StartUp());
}

void RopeDemoBootstrap::OnDisabled() {
    if (session) published.ShutdownPublishedContent();
}

void RopeDemoBootstrap::OnDestroyed() {
    ready = false;
    // Session() and World() give null from here on. The session goes before the assets are
    // released, so that its worlds do not outlive what they are drawn with.
    session.reset();
    RopeRemoteAssets::Current().ReleaseAll();
    // Only Balanced, the value this host has set, is undone. A level that something else chose in
    // the meantime stays.
    if (previousQuality && CurrentQuality() == QualityLevel::Balanced) CurrentQuality() = *previousQuality;
}

Task RopeDemoBootstrap::StartUp() {
    co_await NextFrame();  // the rest of the scene stands by then
    co_await EnsureAssets();
    StartContentWorkflow();
    // Reached after a failed download too, because EnsureAssets logs the error and goes on; the
    // scene then opens with what it has.
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->MarkReady(ReadinessKey);
}

Task RopeDemoBootstrap::EnsureAssets() {
    co_await RopeRemoteAssets::Current().EnsureLoaded();
    if (!AssetsLoadError().empty()) Log::Error("[DadaZARA] {}", AssetsLoadError());
    // Resolved only after the load, since the registry's catalog can arrive with it. The local
    // pointer keeps the catalog alive across the await.
    const auto catalog = ResolveCatalog();
    // It reads every layout once and remembers its verdict: better now than in the frame of the first level.
    if (catalog) co_await catalog->ValidateAhead();
    // In the first pass there is no session yet, and StartContentWorkflow gives it the catalog.
    // When EnsureAssets is awaited again, the running session gets the new one here.
    if (session) session->Catalog = catalog;
    co_await PrepareAdditionalAssets();
}

const std::string& RopeDemoBootstrap::AssetsLoadError() const {
    return RopeRemoteAssets::Current().LastError();
}

std::shared_ptr<RopeContentCatalog> RopeDemoBootstrap::ResolveCatalog() const {
    return ContentCatalog ? ContentCatalog : RopeAssetRegistry::Current().ContentCatalog;
}

std::shared_ptr<Material> RopeDemoBootstrap::ActiveMaterial() const {
    return RopeRenderAssets::Shared();
}

// ---- Setting the stage

void RopeDemoBootstrap::StartContentWorkflow() {
    SetupCamera();
    keyLight = SetupLighting();
    settings.FloorY = 0;
    SetupFloor();

    session = std::make_unique<RopeRuntimeSession>(*this, camera, rig, settings, ResolveCatalog());
    session->SkinCatalog = SkinCatalog;
    session->WorldPromoted.Add({this, &RopeDemoBootstrap::OnContentWorldPromoted});
    session->ErrorReported.Add({this, &RopeDemoBootstrap::OnContentError});
    // Asked once per host. The stored answer is passed to each promoted world, so a gate that
    // changes later has no effect on this scene.
    debugToolsEnabled = AllowDebugTools();
    if (debugToolsEnabled)
        AttachDeveloperTools();
    else
        session->HistoryCapacity = 0;

    // Published levels have the first say. The host looks for content of its own only if they are
    // not loading, so that two first requests do not compete for the board.
    published.InitializePublishedContent();
    if (!published.IsPublishedLoading()) EnsureInitialContent();
    if (UsePublishedContent) node.AddChild("PublishedPlayerHud").Add<RopePublishedPlayerHud>().Bind(this);
    ready = true;
    OnContentWorkflowReady();
}

void RopeDemoBootstrap::EnsureInitialContent() {
    if (!ApplyInitialContentOnStart() || initialDefaultApplied || World() || session->IsBusy()) return;
    // Set before the attempt: first content that fails is not tried again by another call.
    initialDefaultApplied = true;
    sources.ApplyInitialContent(ResolveCatalog().get());
}

void RopeDemoBootstrap::SetupCamera() {
    camera = CreateCameraObject();
    // A game may give no camera. The rig then stays empty as well, which is why the methods below
    // test it before use.
    if (!camera) return;
    camera->isMain = true;
    camera->node.SetRotation(Euler({90, 0, 0}));
    camera->node.SetWorldPosition({0, RopeFramingMath::MinCameraY, 0});
    camera->orthographic = false;
    camera->fieldOfView = RopeFramingMath::FixedVerticalFov;
    camera->nearPlane = 0.05f;
    camera->farPlane = 100;
    camera->clear = CameraClear::Color;
    camera->background = Color::From({0.055f, 0.065f, 0.085f, 1});
    rig = &camera->node.GetOrAdd<RopeCameraRig>();
}

Camera* RopeDemoBootstrap::CreateCameraObject() {
    return &node.AddChild("DemoCamera").Add<Camera>();
}

DirectionalLight* RopeDemoBootstrap::SetupLighting() {
    DirectionalLight* light = CreateKeyLight();
    Application::Current().Service<Scenery>().SetAmbient({0.3f, 0.33f, 0.42f});
    return light;
}

DirectionalLight* RopeDemoBootstrap::CreateKeyLight() {
    auto& light = node.AddChild("KeyLight").Add<DirectionalLight>();
    light.color = Color::From({1, 0.96f, 0.9f, 1});
    light.intensity = 1.15f;
    light.castsShadows = true;
    light.node.SetRotation(Euler({52, -34, 0}));
    return &light;
}

void RopeDemoBootstrap::SetupFloor() {
    auto& floor = node.AddChild("Floor").Add<MeshRenderer>();
    // For a cube of edge 1, a height of 0.1 centred at -0.06 reaches from -0.11 to -0.01. The top
    // thus lies a centimetre below FloorY 0, and the two do not coincide.
    floor.node.SetPosition({0, -0.06f, 0});
    floor.node.SetScale({7.4f, 0.1f, 7.4f});
    floor.mesh = Mesh::Cube();
    floor.material = ActiveMaterial();
    RopeRenderAssets::ApplyTint(floor, {0.17f, 0.18f, 0.21f, 1}, RopeRenderAssets::FloorSmoothness);
}

bool RopeDemoBootstrap::AllowDebugTools() const {
    return RopeDemoDebugGate::Current().Enabled();
}

void RopeDemoBootstrap::AttachDeveloperTools() {
    const TypeInfo* type = Application::Current().types.Find("DadaZARA", IRopeDeveloperTools::ClassName);
    if (!type) return;
    Component& added = node.Add(*type);
    // The interface is no Component, so the reference is made from both the added component and
    // its interface. The cast throws std::bad_cast if the registered type does not implement it.
    tools = {AnyRef(&added), &dynamic_cast<IRopeDeveloperTools&>(added)};
    tools->Attach(*this);
}

// ---- What the session tells

void RopeDemoBootstrap::OnContentWorldPromoted(RopeWorld& world) {
    world.DebugToolsEnabled = debugToolsEnabled;
    // The camera is bound before the tools hear of the world, because their OnWorldPromoted may
    // rely on a framed view.
    if (rig) rig->Bind(camera.Get(), &world, world.Settings(), Framing);
    FitShadows(world);
    if (tools) tools->OnWorldPromoted(world);
    published.NotifyPublishedWorldPromoted(world);
}

void RopeDemoBootstrap::OnContentError(const std::string& message) {
    if (!message.empty()) Log::Warning("[DadaZARA] Content: {}", message);
    // An empty message is not logged above, yet it is still passed on.
    published.NotifyContentError(message);
}

void RopeDemoBootstrap::FailContent(std::string message) {
    // Copied first, because the message is moved away below.
    LastLevelError = message;
    if (session)
        session->ReportExternalError(std::move(message));
    else
        Log::Error("[DadaZARA] {}", message);
}

// ---- The view

// A finger on a button or a window takes no rope.
bool RopeDemoBootstrap::IsCovered(glm::vec2 screenPoint) const {
    return Application::Current().Service<Interface>().pointers.TopAt(screenPoint) != nullptr;
}

void RopeDemoBootstrap::FitShadows(const RopeWorld& world) {
    if (!keyLight || !keyLight->castsShadows || !world.Board()) return;
    constexpr float Overhang = 0.6f;  // of ropes that are lifted or swing out
    const BoardRect rect = world.Board()->VisualBounds();
    // This box is flat: its y holds the world's z, which is why Centre().y is used as z below.
    const Box board{{rect.XMin, rect.ZMin}, {rect.XMax, rect.ZMax}};
    keyLight->node.SetWorldPosition({board.Centre().x, world.FloorY(), board.Centre().y});
    // Half the diagonal reaches the corners whichever way the light is turned. A board of 3 by 4
    // metres has a diagonal of 5, so the reach is 2.5 + 0.6 = 3.1.
    keyLight->shadowReach = glm::length(board.Size()) / 2 + Overhang;
}

bool RopeDemoBootstrap::SetFraming(float value) {
    const auto framing = RopeFramingMath::TryNormalizeFraming(value);
    if (!framing) {
        Log::Warning("[DadaZARA] 取景参数拒绝 NaN/Infinity，保持当前值 {:.2f}", Framing);
        return false;
    }
    // Kept even while there is no rig, since Bind hands it over with the next promoted world.
    Framing = *framing;
    return !rig || rig->SetFraming(Framing);
}

float RopeDemoBootstrap::CurrentCameraY() const {
    return rig ? rig->CameraY() : 0;
}

float RopeDemoBootstrap::EffectiveFraming() const {
    return rig ? rig->EffectiveFraming() : RopeFramingMath::EffectiveFraming(Framing);
}

bool RopeDemoBootstrap::FramingPreview() const {
    return rig && rig->Preview();
}

bool RopeDemoBootstrap::FramingPending() const {
    return rig && rig->FramingPending();
}

std::string RopeDemoBootstrap::ViewportText() const {
    return rig ? rig->ViewportText() : "-";
}

}  // namespace DadaZARA
