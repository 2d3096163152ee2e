#pragma once
#include <deque>
#include <optional>

#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Scene/Session/RopeEditing.h"
#include "DadaZARA.Scene/Session/RopeLiveLooks.h"
#include "DadaZARA.Scene/Session/RopeSessionDraft.h"
#include "DadaZARA/World/RopeWorld.h"

namespace engine {
class Camera;
}

namespace DadaZARA {

struct RopeSkinCatalog;

struct RopeApplyOptions {
    bool pushHistory = true;  // else the replaced world is destroyed
    bool clearDraftOnSuccess = false;
    int warmStartSteps = 0;  // 0: the ropes are shown as they are stored
    float warmStartStep = 1.0f / 240;
    std::string origin;  // the name by which its source knows it again
    bool edits = false;  // the layout is the current one with a change, and keeps its origin
};

// All that a rope scene shows goes through its session. Each change of structure is a request: a whole new world is
// built out of sight, over some frames, is compared with its layout, and only then takes the place of the current one.
// One request is under way at a time; one that fails or is cancelled leaves everything as it was.
//
//     session.WorldPromoted.Add({this, &Game::Play});
//     if (!session.RequestApply(RopeBoardSetup::Of(board, entry), layout)) Complain(session.LastError);
class RopeRuntimeSession : public engine::Object, public IRopeAutoRetractPolicy {
public:
    static constexpr int DefaultHistoryCapacity = 8;
    static constexpr std::string_view RulesVersion = RopeRules::Version, PhysicsProfileId = RopeRules::PhysicsProfile;
    static constexpr std::string_view GeneratorVersion = "rope-runtime-b2";

    // Requests run on `host`, and worlds stand below its node. `settings` are those of the first world.
    RopeRuntimeSession(engine::Component& host, engine::Ref<engine::Camera> camera, engine::Ref<IRopeCameraRig> rig,
                       RopeSettings settings = {}, std::shared_ptr<RopeContentCatalog> catalog = nullptr);
    ~RopeRuntimeSession() override;

    std::shared_ptr<RopeContentCatalog> Catalog;   // only kept, for whoever asks
    std::shared_ptr<RopeSkinCatalog> SkinCatalog;  // none: the registered one
    const RopeSkinCatalog* ResolveSkinCatalog();
    bool EditingAllowed;                           // as the developer gate stood at first
    int HistoryCapacity = DefaultHistoryCapacity;  // of undo and of redo, each
    bool AutoPump = true;                          // off: requests wait until they are cancelled
    bool PromoteAsPrimary = true;                  // off: worlds are seen, but don't run and are not announced

    // ---- Requests. A refusal changes nothing and raises nothing; these two leave its reason in LastError.
    // One that is accepted may have failed already when the call returns.
    bool RequestApply(RopeBoardSetup setup, std::optional<RopeLayoutV2> layout, const RopeApplyOptions& options = {});
    // Under the published rules, and never warmed up. Gives the request's serial, or 0.
    int RequestApplyPublished(RopeBoardSetup setup, std::optional<RopeLayoutV2> layout,
                              const RopeApplyOptions& options = {});
    bool RequestReplay(std::string& error);  // the current world, from its start
    // Why a request would be refused now; empty when none would.
    std::string_view StructureBlocked() const;

    bool IsBusy() const { return pending.has_value(); }
    void Pump();  // for the host, when it is enabled again: a request that was interrupted begins anew
    void Cancel();

    // Both come when the session is idle, so a listener may make the next request.
    engine::Event<RopeWorld&> WorldPromoted;
    engine::Event<const std::string&> ErrorReported;
    void ReportExternalError(std::string message);
    std::string LastError, ProgressText, StatusNote;
    void SetStatusNote(std::string note) { StatusNote = std::move(note); }

    // ---- The current world. Addresses hold until another takes its place
    RopeWorld* CurrentWorld() const { return current.World.Any().Live() ? current.World.Get() : nullptr; }
    bool IsWorldCurrent(const RopeWorld* world) const { return world && world == CurrentWorld(); }
    IBoard* CurrentBoard() const { return CurrentWorld() ? CurrentWorld()->Board() : nullptr; }  // with its occupants
    const RopeLayoutV2* CurrentLayout() const { return CurrentWorld() ? &current.Layout : nullptr; }  // as it began
    // Whence the current layout came, edited or not; an undo brings it back.
    std::string_view CurrentOrigin() const { return CurrentWorld() ? std::string_view(current.Origin) : ""; }
    const RopeBoardSetup& CurrentSetup() const { return current.Setup; }
    RopeRuntimeMode CurrentMode() const { return current.Setup.mode; }
    engine::TemplateRef CurrentPrefab() const { return current.Setup.prefab; }
    int CurrentColumns() const { return current.Setup.columns; }
    int CurrentRows() const { return current.Setup.rows; }
    bool CurrentIsPublished() const { return current.Published; }
    bool IsWorldMoving() const;                    // a handle is on its way, or a rope is leaving
    int Generation() const { return generation; }  // grows with every change of world, and every cancel
    int LastPromotedRequestSerial() const { return current.RequestSerial; }

    // The ropes as they lie and look now, as a new layout.
    std::optional<RopeLayoutV2> TryCaptureLayout(std::string& error) const;

    // ---- History: whole worlds are kept, and come back at once and as they were left
    bool RequestUndo(std::string& error);
    bool RequestRedo(std::string& error);
    int HistoryCount() const { return static_cast<int>(history.size()); }
    int RedoCount() const { return static_cast<int>(redo.size()); }

    // ---- Whether freed ropes leave by themselves, in this world and all that follow
    bool SetUserAutoRetract(bool enabled);
    void RouteWorldAutoRetract(bool enabled) override { SetUserAutoRetract(enabled); }
    void SetAutoRetractEditHold(bool hold);
    bool AutoRetractUserEnabled() const { return autoRetractUser; }
    bool AutoRetractEditHold() const { return autoRetractEditHold; }
    bool EffectiveAutoRetract() const { return autoRetractUser && !autoRetractEditHold; }

    // ---- For editors
    RopeSessionDraft draft{*this};
    RopeEditing editing{*this};
    RopeLiveLooks looks{*this};
    void DemandEditing() const;  // throws a Refusal

private:
    struct WorldState {
        engine::Ref<RopeWorld> World;
        RopeBoardSetup Setup{.mode = RopeRuntimeMode::None};
        RopeLayoutV2 Layout;
        std::string Origin;
        bool Published = false;
        int RequestSerial = 0;
    };
    struct PendingRequest {
        WorldState state;  // without its world
        RopeApplyOptions options;
        std::optional<RopeSettings> SettingsOverride;
    };
    using Stack = std::deque<WorldState>;

    void DemandApplicable(const RopeBoardSetup& setup, const std::optional<RopeLayoutV2>& layout) const;
    void DemandUnblocked() const;
    int Accept(PendingRequest request, std::string_view progress);
    engine::Task RunPending();
    engine::Task RunPendingRequest();
    RopeWorld& SetUpWorld(engine::Node& root);
    void Promote(RopeWorld& world);
    void FinishFailure(std::string text);
    void Finish();

    void Step(Stack& from, Stack& to, std::string_view ifEmpty, std::string_view ifMoving);
    WorldState Activate(WorldState state);
    void Announce();
    void Keep(Stack& stack, WorldState state) const;
    void ApplyAutoRetractPolicy(RopeWorld* world);

    engine::Ref<engine::Component> host;
    engine::Ref<engine::Camera> camera;
    engine::Ref<IRopeCameraRig> rig;
    RopeSettings settings;

    WorldState current;
    Stack history, redo;  // the oldest first
    std::optional<PendingRequest> pending;
    engine::TaskHandle runner;
    int generation = 0, requestSerial = 0;
    bool autoRetractUser, autoRetractEditHold = false;
};

}  // namespace DadaZARA
