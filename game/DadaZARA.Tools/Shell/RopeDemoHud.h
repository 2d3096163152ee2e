#pragma once
#include <set>

#include "DadaZARA.Tools/Shell/ShellActions.h"
#include "DadaZARA.Tools/Shell/ShellLayout.h"

namespace DadaZARA {

class RopeBoardEditController;
class RopeDemoBootstrap;
class RopeRuntimeSession;
enum class RopeParamGroup : uint8_t;

enum class ShellTab : uint8_t { Level, Board, Look, Diagnostics };

// All that the shell's pages remember.
struct ShellView {
    ShellTab tab = ShellTab::Level;
    float scroll = 0;  // pixels
    ShellAction action = ShellAction::None;
    bool draftFold = false, shadowFold = false, lookAdvanced = false, techFold = false;
    std::set<RopeParamGroup> diagOpenGroups;
    struct LookFields {
        std::string tintText = "#FFFFFF", densityText = "0.50", emissionText = "#000000";
        std::string appliedTint = "#FFFFFF", appliedEmission = "#000000";
        std::string appliedKey;  // of the rope that they were filled from; empty: fill them again
        int ropeIndex = -1;      // while the editor has none selected
    } look;

    void Open(ShellTab page) { tab = page, scroll = 0; }
};

// The developer's shell of a rope scene: a button that can be moved, and the panel of four pages that it opens. It
// keeps only what it shows; every change goes through the session, the host, the board editor or a parameter.
class RopeDemoHud : public engine::Component {
public:
    static constexpr float BtnWidth = 140, BtnHeight = 40, BtnMargin = 8, DragSlop = 6;  // logical units
    static constexpr double LongPressSeconds = 0.22;

    // ---- For whoever sets it up. Without a session it shows and does nothing
    void Bind(RopeWorld* world, RopeDemoBootstrap* host);
    void BindSession(RopeRuntimeSession* session);
    void BindBoardEdit(RopeBoardEditController* controller);
    void RebindWorld(RopeWorld* world);
    bool HasContentSession() const { return Session() != nullptr; }

    // ---- For the board editor
    void CollapseForBoardEdit();
    void ReopenBoardTab() { Reopen(ShellTab::Board); }
    void ReopenLookTab() { Reopen(ShellTab::Look); }
    void ShowBoardEditStatus(std::string text);  // an empty one changes nothing

    // ---- The panel
    bool IsOpen() const { return open; }
    void SetPanelOpen(bool value);
    engine::GuiRect PanelRect() const;
    engine::GuiRect BtnRect() const;
    bool BlocksPointer(glm::vec2 screenPoint) const;

    // ---- For its pages and actions
    RopeRuntimeSession* Session() const;
    RopeDemoBootstrap* Host() const;
    RopeBoardEditController* BoardEdit() const;
    RopeWorld* World() const;
    const ShellStyles& Styles() const;
    ShellView view;
    ShellConfirmation confirmation{*this};

    void SetContentStatus(std::string text);
    std::string ContentStatusText() const;  // for six seconds
    const std::string& LastFullStatus() const { return status; }

    // ---- For checks of the layout, on a screen of so many logical units. They leave no trace
    static ShellLayoutSnapshot MeasureShellChromeForChecks(float ppu, glm::vec2 logicalSize, std::string contextText,
                                                           std::string footerText);
    ShellLayoutSnapshot MeasureShellForChecks(float ppu, glm::vec2 logicalSize);
    bool MeasuringShell() const { return measuringShell; }

    DESCRIBE(RopeDemoHud, Component)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;

private:
    void Reopen(ShellTab tab);
    void OnGui(engine::Gui& gui);

    bool ButtonAvailable() const;
    glm::vec2 ClampButtonToSafeArea(glm::vec2 corner) const;
    void SetButtonPosition(glm::vec2 corner);
    void HandleButtonInput(engine::Gui& gui);
    void DrawButton(engine::Gui& gui) const;

    void DrawContentShell(engine::Gui& gui);
    void DrawHeader(engine::Gui& gui, const ShellLayoutSnapshot& layout);
    void DrawTabs(engine::Gui& gui, const engine::GuiRect& bar);
    void DrawShellBody(engine::Gui& gui, const engine::GuiRect& body);
    void DrawScrollbar(engine::Gui& gui, const engine::GuiRect& body, float contentHeight);
    std::string ShellContextLine() const;
    std::string ShellStatusLine() const;

    engine::Ref<RopeRuntimeSession> session;
    engine::Ref<RopeDemoBootstrap> bootstrap;
    engine::Ref<RopeBoardEditController> boardEdit;
    engine::Ref<RopeWorld> world;
    mutable std::optional<ShellStyles> styles;

    bool open = false, measuringShell = false;
    std::optional<uint64_t> panelClosedFrame;
    std::string status;
    double statusUntil = 0;

    glm::vec2 btnPos{BtnMargin};
    struct ButtonPress {
        double time;
        glm::vec2 grab;  // from the button's corner to the finger
        bool dragging = false;
    };
    std::optional<ButtonPress> btnPress;
};

}  // namespace DadaZARA
