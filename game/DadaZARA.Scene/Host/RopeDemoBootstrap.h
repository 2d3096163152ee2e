#pragma once
#include "DadaZARA.Scene/Host/RopeContentSources.h"
#include "DadaZARA.Scene/Host/RopePublishedLevels.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.View/RopeRenderAssets.h"

namespace engine {
class DirectionalLight;
enum class QualityLevel : uint8_t;
}  // namespace engine

namespace DadaZARA {

class RopeCameraRig;
class RopeDemoBootstrap;

// The developer tools stand above this module. Where the gate is open, a host adds to its own node the component that
// is registered as "RopeDeveloperTools", if the program has one, and speaks to it only so.
class IRopeDeveloperTools {
public:
    static constexpr std::string_view ClassName = "RopeDeveloperTools";
    virtual ~IRopeDeveloperTools() = default;
    virtual void Attach(RopeDemoBootstrap& host) = 0;    // once; there is a session, and no world yet
    virtual void OnWorldPromoted(RopeWorld& world) = 0;  // the camera has framed it already
    virtual bool BoardEditActive() const = 0;
};

// Makes a rope scene of an empty one: downloads the ropes' assets behind the loading page, sets up camera, light, floor
// and session, and puts the first content on the board. In spite of its name it is no demo: the corner store and the
// pier derive from it and replace what they have of their own.
class RopeDemoBootstrap : public engine::Component {
public:
    // ---- What the scene's author sets
    std::shared_ptr<RopeContentCatalog> ContentCatalog;  // none: the downloaded ones
    std::shared_ptr<RopeSkinCatalog> SkinCatalog;
    float Framing = 1;
    bool BalancedRendering = true;  // the quality level is Balanced while this host lives

    // The first content is the first of these that is given: a packaged level of schema 1, the one that was used last,
    // a layout of the catalog, the default tangle.
    std::string LevelAsset;
    bool LoadLevelOnStart = false;
    std::string InitialBoardId, InitialLayoutId;
    int InitialBoardRevision = 1, InitialLayoutRevision = 1;

    // The default tangle. Metres.
    int InitialColumns = 9, InitialRows = 9;
    float InitialHandleRestHeight = 0.13f;
    int Segments = 40;
    float SegLen = 0.06625f, Radius = 0.055f, BendCompliance = 0.00003f;
    int WarmStartSteps = 360;
    float WarmStartStep = 1.0f / 240;

    // Numbered levels, with their HUD. The files are packaged texts.
    bool UsePublishedContent = false;
    std::string ContentSeries{RopePublishedContract::DefaultSeriesId};
    std::string PublishedManifest;
    std::vector<std::string> PublishedLayoutFiles, PublishedSolutionFiles;
    std::string PublishedBaseUrl, PublishedCacheFolder{RopePublishedLevels::DefaultCacheFolder};
    bool PublishedAllowRemote = true, PublishedAutoLoadOnStart = true;
    int PublishedPrefetchAhead = 1, PublishedStartNumber = 1;

    // The developer tools' own.
    int RadialSegments = 16;
    bool RunAutoCapture = false, DebugPanelOpen = false;
    glm::vec2 DebugButtonPos{12, 12};

    // ---- Its parts
    RopeContentSources sources{*this};
    RopePublishedLevels published{*this};
    void FailContent(std::string message);  // the world on the board stays
    std::string LastLevelError;

    // ---- None until the workflow is ready
    bool IsContentWorkflowReady() const { return ready; }
    RopeRuntimeSession* Session() const { return session.get(); }
    RopeWorld* World() const { return session ? session->CurrentWorld() : nullptr; }
    engine::Camera* DemoCamera() const { return camera.Get(); }
    engine::DirectionalLight* KeyLight() const { return keyLight.Get(); }
    RopeCameraRig* CameraRig() const { return rig.Get(); }
    RopeSettings& Settings() { return World() ? World()->Settings() : settings; }

    // ---- Assets
    // Fetches what is still missing, also through PrepareAdditionalAssets: await it again after a failed download.
    engine::Task EnsureAssets();
    const std::string& AssetsLoadError() const;
    std::shared_ptr<RopeContentCatalog> ResolveCatalog() const;
    std::shared_ptr<engine::Material> ActiveMaterial() const;

    // ---- The view
    bool SetFraming(float value);
    float CurrentCameraY() const;
    float EffectiveFraming() const;
    bool FramingPreview() const;
    bool FramingPending() const;
    std::string ViewportText() const;

    bool BoardEditActive() const { return tools && tools->BoardEditActive(); }
    bool DebugPanelOpenOrEditing() const { return DebugPanelOpen || BoardEditActive(); }

    DESCRIBE(RopeDemoBootstrap, Component, ContentCatalog, SkinCatalog, Framing, LevelAsset, LoadLevelOnStart,
             InitialBoardId, InitialLayoutId, InitialBoardRevision, InitialLayoutRevision, InitialColumns, InitialRows,
             InitialHandleRestHeight, Segments, SegLen, Radius, BendCompliance, WarmStartSteps, WarmStartStep,
             UsePublishedContent, ContentSeries, PublishedManifest, PublishedLayoutFiles, PublishedSolutionFiles,
             PublishedBaseUrl, PublishedCacheFolder, PublishedAllowRemote, PublishedAutoLoadOnStart,
             PublishedPrefetchAhead, PublishedStartNumber, RadialSegments, RunAutoCapture, DebugPanelOpen,
             BalancedRendering, DebugButtonPos)

protected:
    // ---- For a game to replace, in the order in which they are asked
    virtual engine::Task PrepareAdditionalAssets() { return {}; }
    virtual engine::Camera* CreateCameraObject();  // none: ropes run unframed
    virtual engine::DirectionalLight* SetupLighting();
    virtual engine::DirectionalLight* CreateKeyLight();
    virtual void SetupFloor();
    virtual bool AllowDebugTools() const;  // without them no old world is kept for undo
    virtual bool ApplyInitialContentOnStart() const { return true; }
    virtual void OnContentWorkflowReady() {}  // who listens to the session from here hears it after this host

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;
    void OnDestroyed() override;

private:
    friend class RopePublishedLevels;
    engine::Task StartUp();
    void StartContentWorkflow();
    void SetupCamera();
    void FitShadows(const RopeWorld& world);
    bool IsCovered(glm::vec2 screenPoint) const;
    void AttachDeveloperTools();
    void EnsureInitialContent();
    void OnContentWorldPromoted(RopeWorld& world);
    void OnContentError(const std::string& message);

    std::unique_ptr<RopeRuntimeSession> session;
    RopeSettings settings;  // until there is a world
    engine::Ref<engine::Camera> camera;
    engine::Ref<engine::DirectionalLight> keyLight;
    engine::Ref<RopeCameraRig> rig;
    engine::Ref<IRopeDeveloperTools> tools;
    std::optional<engine::QualityLevel> previousQuality;  // if this host has switched it
    bool debugToolsEnabled = false, initialDefaultApplied = false, ready = false;
};

}  // namespace DadaZARA
