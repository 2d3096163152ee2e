#pragma once
#include <functional>
#include <string>

#include "immediate/GuiStyle.h"

namespace engine {
class Gui;
}

namespace DadaZARA {

class RopeBoardEditController;

// The editor's two panels: what to do next above the board, and buttons below it. They only confirm, cancel and adjust.
class RopeBoardEditPanels {
public:
    explicit RopeBoardEditPanels(RopeBoardEditController& editor) : editor(editor) {}

    void Draw(engine::Gui& gui);
    void ToggleAdvanced() { advanced = !advanced; }

    static float Unit();  // pixels
    engine::GuiRect Top() const;
    engine::GuiRect Dock() const;

    static std::string_view HintFor(std::string_view error);  // in a few words

private:
    struct Action {
        std::string text;
        std::function<void()> run;
        bool enabled = true, dangerous = false;
    };
    void EnsureStyles(const engine::GuiSkin& skin);
    void FillAroundBoard(engine::Gui& gui) const;
    void DrawTop(engine::Gui& gui);
    void DrawDeleteDock(engine::Gui& gui, engine::GuiRect room);
    void DrawSimpleDock(engine::Gui& gui, engine::GuiRect room);
    void DrawAdvancedDock(engine::Gui& gui, engine::GuiRect room);
    void DrawEndpoint(engine::Gui& gui, const std::string& socketId, std::string_view text) const;
    void Row(engine::Gui& gui, const engine::GuiRect& room, float y, std::initializer_list<Action> actions);
    Action Cancel() const;
    Action Skin() const;
    Action Tint() const;

    std::string_view StepText() const;
    std::string HumanStatus() const;
    std::string AdvancedDetail() const;

    RopeBoardEditController& editor;
    bool advanced = false;
    float advancedDetailPx = 0, unit = -1;
    engine::GuiStyle title, body, small, button, danger;
    std::function<void()> pressed;  // runs when the pass is over
};

}  // namespace DadaZARA
