/*
 * Shows a board as a grid of cells and turns finger events into requests. Build adopts a board,
 * makes cells if their number differs, then lays out, colours and marks them. Cells report
 * presses, entries, releases and clicks; the view keeps one stroke and the last click, and from
 * these raises the toggle, paint and reveal events. Marks change on screen when the owner calls
 * RefreshCell or Build.
 */
#include "FindNiuniu/View/CowBoardView.h"

#include "FindNiuniu/FindNiuniuConfig.h"
#include "core/Changes.h"
#include "core/Children.h"
#include "core/Now.h"
#include "ui/Interface.h"

namespace FindNiuniu {

// ---- A cell

bool CowCell::Touched(glm::vec2 point) const {
    // Cells stand 3 or 4 apart, so growing each by 2 closes the gap and a drag meets no dead
    // strip.
    constexpr float HalfGap = 2;
    return node.Area().Grown(HalfGap).Contains(point);
}

void CowCell::HideMarks() {
    // Stopped first, or an earlier timer could hide an error that has just been shown again.
    hidingError.Stop();
    for (const Ref<Node>& marker : {markRoot, niuRoot, errorRoot}) marker->SetActive(false);
}

void CowCell::Refresh(CellMark mark) {
    HideMarks();
    if (mark == CellMark::None) return;
    Node& marker = *(mark == CellMark::Cross ? markRoot : mark == CellMark::Cow ? niuRoot : errorRoot);
    marker.SetActive(true);
    if (mark == CellMark::Wrong) hidingError = Start(HideErrorLater());
}

Task CowCell::HideErrorLater() {
    co_await Seconds(errorSeconds, Clock::Real);
    // Hides the marker alone; the board's mark stays, and a later Refresh shows the error anew.
    errorRoot->SetActive(false);
}

// ---- The board

void CowBoardView::Build(std::shared_ptr<const CowBoard> shown) {
    currentBoard = std::move(shown);
    const CowBoard& board = *currentBoard;
    // A stroke or first tap on the previous board must not carry over to this one.
    drag.reset();
    lastClickIndex = -1;
    // Cells are reused when the number matches, even from 2x8 to 4x4, since ConfigureGrid places
    // them again.
    if (std::ssize(cells) != board.CellCount()) MakeCells(board.CellCount());
    ConfigureGrid();
    ClearTips();
    for (const Ref<CowCell>& cell : cells) {
        cell->SetRegionColor(ColorOf(board.RegionOf[cell->Index]));
        cell->Refresh(board.GetMark(cell->Index));
    }
}

void CowBoardView::MakeCells(int count) {
    DestroyChildren(*gridRoot);
    cells.clear();
    for (int index = 0; index < count; ++index) {
        CowCell& cell = *cellTemplate->Instantiate(*gridRoot).Get<CowCell>();
        cell.node.SetName("Cell_" + std::to_string(index));
        cell.Index = index;
        cell.Pressed.Add({this, &CowBoardView::OnCellPressed});
        cell.Entered.Add({this, &CowBoardView::OnCellEntered});
        cell.Released.Add({this, &CowBoardView::OnCellReleased});
        cell.Clicked.Add({this, &CowBoardView::OnCellClicked});
        cells.emplace_back(&cell);
    }
}

void CowBoardView::OnResized() {
    // A resize may come before the first Build, when there is nothing to lay out.
    if (currentBoard) ConfigureGrid();
}

void CowBoardView::ConfigureGrid() {
    const CowBoard& board = *currentBoard;
    const float spacing = std::max(board.Rows, board.Cols) < 8 ? 4 : 3;
    // Five columns in a width of 400 leave (400 - 4 * 4) / 5 = 76.8 for a cell. The smaller
    // direction decides, so cells stay square; the floor of 8 can make the grid overflow a tiny
    // space.
    const glm::vec2 count(board.Cols, board.Rows), room = (gridRoot->Size() - spacing * (count - 1.0f)) / count;
    const float side = std::max(std::min(room.x, room.y), 8.0f), pitch = side + spacing;
    for (int index = 0; index < board.CellCount(); ++index) {
        const glm::vec2 place(board.ColOf(index), board.RowOf(index));
        cells[index]->node.SetSize(glm::vec2(side));
        // Offsets are taken from the middle: five columns stand at -2 to 2 pitches. Rows count
        // downwards, hence the negative y.
        cells[index]->node.SetAnchoredPosition((place - (count - 1.0f) / 2.0f) * glm::vec2(pitch, -pitch));
    }
}

Color CowBoardView::ColorOf(int colorId) const {
    const FindNiuniuGameConfig* config = FindNiuniuConfigService::Current().Config();
    const std::vector<Color>& colors = config && !config->cellColors.empty() ? config->cellColors : palette;
    const int count = static_cast<int>(colors.size());
    // Ids wrap round in both directions: of 10 colours, 12 gives number 2 and -1 gives number 9.
    return count > 0 ? colors[(colorId % count + count) % count] : Color();
}

void CowBoardView::RefreshCell(int index) {
    if (currentBoard && currentBoard->Contains(index)) cells[index]->Refresh(currentBoard->GetMark(index));
}

void CowBoardView::ShowTips(const Cells& tipCells) {
    for (const Ref<CowCell>& cell : cells) cell->SetTip(std::ranges::count(tipCells, cell->Index) > 0);
}

void CowBoardView::ClearTips() {
    ShowTips({});
}

// ---- Gestures

void CowBoardView::OnCellPressed(int index, int finger) {
    if (drag && drag->finger != finger) return;
    // The first cell decides for the whole stroke: starting on a cross erases, starting elsewhere
    // adds.
    drag = Stroke{finger, index, index, currentBoard->GetMark(index) != CellMark::Cross};
    suppressClick = false;
}

void CowBoardView::OnCellEntered(int index, int finger) {
    if (!drag || drag->finger != finger || index == drag->last) return;
    // The starting cell is painted once the finger reaches a second one, so a plain tap is left to
    // OnCellClicked.
    if (First(suppressClick)) PaintCell(drag->start);
    lastClickIndex = -1;
    // Along a line, a quick finger leaps over cells between two frames.
    const CowBoard& board = *currentBoard;
    const int from = std::exchange(drag->last, index);
    // With 5 columns, going from 6 to 9 paints 7, 8 and 9, and from 2 to 17 paints 7, 12 and 17.
    // Off a line, the stride is the whole distance and just the new cell is painted.
    const int stride = board.RowOf(from) == board.RowOf(index)   ? 1
                       : board.ColOf(from) == board.ColOf(index) ? board.Cols
                                                                 : std::abs(index - from);
    for (int cell = from; cell != index;) PaintCell(cell += index > from ? stride : -stride);
}

void CowBoardView::PaintCell(int index) {
    if (!currentBoard->IsRevealed(index)) CrossSetRequested(index, drag->addsCrosses);
}

void CowBoardView::OnCellReleased(int, int finger) {
    // The suppressClick flag outlives the stroke, so that a click after the release is still
    // ignored.
    if (drag && drag->finger == finger) drag.reset();
}

void CowBoardView::OnCellClicked(int index) {
    if (suppressClick) return;
    const double now = ui.pointers.Time();
    const bool isSecond = index == lastClickIndex && now - lastClickTime <= doubleClickWindow;
    // Cleared after a pair, so a third quick tap starts a new one. The first tap of a pair has
    // already asked for a cross.
    lastClickIndex = isSecond ? -1 : index;
    lastClickTime = now;
    isSecond ? RevealRequested(index) : CrossRequested(index);
}

REGISTER(CowCell, CowBoardView)

}  // namespace FindNiuniu
