#pragma once
#include <string>

#include "core/Ref.h"
#include "immediate/Gui.h"

namespace DadaZARA {

class RopeDemoHud;
class RopeRuntimeSession;
class RopeSessionDraft;
class RopeWorld;

// What a button of the shell asks for. Pages never change the structure of a world while they are drawn: the last
// action that was asked for runs when the pass is over.
enum class ShellAction : uint8_t {
    None,
    Replay,
    ResetBoard,
    Undo,
    Redo,
    Save,
    DiscardDraft,
    ApplyRetain,
    ApplyGenerate,
    CreateGridDraft,
    CycleLayoutPrev,
    CycleLayoutNext,
    CycleBoardNext,
    SaveLevel,
    ReloadLevelSource,
    BeginPlace,
    BeginDelete,
    BeginLookSelect,
    PublishedCancel,
    PublishedRetry,
    PublishedCheckUpdates,
    PublishedLoadAhead,
    PublishedMarkCompleted,
};

// Each of these tells how it went in the shell's status line, and does nothing without a session.
void ExecuteShellActions(RopeDemoHud& hud);     // the pending one, once
void ContentHandleShortcuts(RopeDemoHud& hud);  // R and F9
void ContentRouteRebuild(RopeDemoHud& hud);
void ApplyDraftRetainCurrent(RopeDemoHud& hud);  // also a dirty draft

// The size that the level page shows, and that its buttons start from: the draft's, or else the current board's.
struct GridSize {
    int columns, rows;
    float height;

    static GridSize Of(const RopeSessionDraft& draft);
    static GridSize Shown(const RopeRuntimeSession& session);
};

enum class ContentOverlay : uint8_t { None, ResetWithDraft, SaveDraft };

// The question before unapplied work is thrown away. Its answer counts only for the world and the draft that it was
// asked about.
class ShellConfirmation {
public:
    explicit ShellConfirmation(RopeDemoHud& hud) : hud(hud) {}

    void OpenOverlay(ContentOverlay kind, std::string message);
    void CloseOverlay();
    void DropIfWorldHasChanged();
    bool Pending() const { return question.kind != ContentOverlay::None; }

    engine::GuiRect ContentOverlayRect() const;
    bool ContentOverlayContains(glm::vec2 point) const { return Pending() && ContentOverlayRect().Contains(point); }
    void DrawContentOverlay(engine::Gui& gui);

private:
    struct Geometry;
    Geometry Measure() const;
    std::string_view Title() const;
    std::string DraftContextKey() const;
    bool OverlayTokenValid() const;

    RopeDemoHud& hud;
    struct {
        ContentOverlay kind = ContentOverlay::None;
        std::string message, draftKey;
        engine::Ref<RopeWorld> world;
        int generation = -1;
    } question;
};

}  // namespace DadaZARA
