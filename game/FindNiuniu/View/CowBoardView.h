#pragma once
#include "FindNiuniu/Rules/CowBoard.h"
#include "MiniGames/MiniGames.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Image.h"

namespace FindNiuniu {
using namespace MiniGames;

// One cell: its region's colour, a marker, the light of a hint. It tells what fingers do to it.
class CowCell : public Element {
public:
    int Index = 0;
    Event<int> Clicked;
    Event<int, int> Pressed, Entered, Released;  // the cell, and the finger

    void SetRegionColor(Color color) { background->SetColor(color); }
    void Refresh(CellMark mark);
    void HideMarks();
    void SetTip(bool on) { tipRoot->SetActive(on); }
    bool IsShowingError() const { return errorRoot->Active(); }

    uint8_t Handles() const override { return Press | Click | Hover; }
    bool Touched(glm::vec2 point) const override;
    void OnPress(PointerEvent& event) override { Pressed(Index, event.id); }
    void OnEnter(PointerEvent& event) override { Entered(Index, event.id); }
    void OnRelease(PointerEvent& event) override { Released(Index, event.id); }
    void OnClick(PointerEvent&) override { Clicked(Index); }

    DESCRIBE(CowCell, Element, background, markRoot, niuRoot, errorRoot, tipRoot, errorSeconds)

private:
    Task HideErrorLater();

    Ref<Image> background;
    Ref<Node> markRoot, niuRoot, errorRoot, tipRoot;
    float errorSeconds = 1;
    TaskHandle hidingError;
};

// Draws a board and turns touches into wishes: a tap toggles a cross, a drag paints
// or erases them, a double tap reveals. It never changes the board.
class CowBoardView : public Element {
public:
    Event<int> CrossRequested, RevealRequested;
    Event<int, bool> CrossSetRequested;

    void Build(std::shared_ptr<const CowBoard> shown);
    void RefreshCell(int index);
    void ShowTips(const Cells& tipCells);
    void ClearTips();
    Color ColorOf(int colorId) const;
    CowCell& Cell(int index) const { return *cells[index]; }

    DESCRIBE(CowBoardView, Element, gridRoot, cellTemplate, doubleClickWindow, palette)

protected:
    void OnResized() override;
    void OnDisabled() override { drag.reset(); }

private:
    struct Stroke {
        int finger, start, last;
        bool addsCrosses;
    };
    void MakeCells(int count);
    void ConfigureGrid();

    void OnCellPressed(int index, int finger);
    void OnCellEntered(int index, int finger);
    void OnCellReleased(int, int finger);
    void OnCellClicked(int index);
    void PaintCell(int index);

    Ref<Node> gridRoot;
    TemplateRef cellTemplate;
    float doubleClickWindow = 0.25f;
    // For a table that names no colours.
    std::vector<Color> palette{Color::Hex(0xFF8A80), Color::Hex(0x82B1FF), Color::Hex(0xFFE082), Color::Hex(0xFFB74D),
                               Color::Hex(0x81C784), Color::Hex(0x4DD0E1), Color::Hex(0xB39DDB), Color::Hex(0xF48FB1),
                               Color::Hex(0x4DB6AC), Color::Hex(0xBCAAA4)};

    std::shared_ptr<const CowBoard> currentBoard;
    std::vector<Ref<CowCell>> cells;
    std::optional<Stroke> drag;  // of the first finger that is down
    bool suppressClick = false;  // it has painted since it came down
    int lastClickIndex = -1;
    double lastClickTime = -10;
};

}  // namespace FindNiuniu
