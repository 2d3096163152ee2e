#pragma once
#include "DadaZARA.Tools/Editor/RopeBoardEditPanels.h"
#include "DadaZARA.Tools/Editor/RopePlacementDraft.h"

namespace engine {
class LineRenderer;
}

namespace DadaZARA {

class RopeCameraRig;
class RopeDemoHud;
class RopeDragVisuals;

enum class RopeBoardEditMode : int32_t { None, Place, Delete, LookSelect };

// Adds a rope, deletes one or picks one, by taps on the board itself. While a mode is active it owns the pointer: no
// rope can be dragged or leaves, and the board shrinks to the room between its two panels. Changes are requests to the
// session, and can be undone there.
class RopeBoardEditController : public engine::Component {
public:
    static constexpr float TapToleranceLogical = 18, MaxStepSeconds = 1.2f;  // how far and how long a tap may be

    void Bind(RopeRuntimeSession* forSession, RopeDemoHud* shell);

    bool Begin(RopeBoardEditMode wanted);  // why not, StatusText says
    void EndMode(std::string_view reason);
    void CancelAndExit() { EndMode("cancel"); }
    RopeBoardEditMode Mode() const { return mode; }
    bool Active() const { return mode != RopeBoardEditMode::None; }
    std::string_view StatusText() const;  // for some seconds

    RopePlacementDraft draft;
    bool ConfirmPlace();

    // The picked rope stays when its mode has ended.
    const std::string& SelectedRopeId() const { return selected.id; }
    int SelectedRopeIndex() const { return selected.index; }
    std::string SelectedRopeLabel() const;
    void ClearSelectedRope();
    bool AwaitsDeletion() const { return mode == RopeBoardEditMode::Delete && selected.index >= 0; }
    bool ConfirmDelete();

    void InjectPointerEvent(const RopePointerEvent& event);
    bool BlocksPointer(Vec2 screenPoint) const;

    RopeRuntimeSession* Session() const { return session.Get(); }
    DESCRIBE(RopeBoardEditController, Component)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;

private:
    struct Press {
        int id;
        Vec2 from;
        double time;
        bool moved = false;
    };
    struct Selection {
        std::string id;
        int index = -1, generation = -1;
    };
    std::string_view WhyNot(RopeBoardEditMode wanted) const;
    bool Say(std::string_view text, double seconds = 4);  // false, for refusals
    void ReserveViewport();
    void CollectInput();
    bool OnBoard(Vec2 point) const;
    void TapSocket(Vec2 point);
    void TapRope(Vec2 point);
    void Finish(std::string_view reason, const std::string& forShell);
    void ShowMarks();
    void ShowAvailableSockets();

    engine::Ref<RopeRuntimeSession> session;
    engine::Ref<RopeDemoHud> hud;
    RopeBoardEditPanels panels{*this};

    RopeBoardEditMode mode = RopeBoardEditMode::None;
    engine::Ref<RopeWorld> world;
    engine::Ref<RopeCameraRig> rig;
    std::optional<Press> press;
    std::vector<RopePointerEvent> pointerEvents;
    Selection selected;

    engine::Ref<RopeDragVisuals> visuals;
    engine::Ref<engine::LineRenderer> ghost;
    std::string status;
    double statusUntil = 0;
};

}  // namespace DadaZARA
