/*
 * Keeps a small window of pooled cells over a long list. Bind measures the template, sizes the
 * content, scrolls to the start and fills the view; later scrolls and resizes end in UpdateCells,
 * which compares the visible range with `shown` and gives cells that left to entries that came in.
 * A null `datas` means that nothing is bound and holds updates back, while `refreshing` keeps one
 * pass from starting inside another.
 */
#include "ReZazeroveUI/Widgets/ScrollCellsView.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/EventCenter.h"
#include "ui/Interface.h"

// Fingers, speed, ends and clipping are the scroll view's. This adds what shows: the content is as large as all cells
// together, and only the columns and rows that the view touches have a cell.
namespace ReZazerove {

namespace {
constexpr float Hair = 0.01f;  // what rounding may add to a length

// Holds the flag up for a scope and lowers it on the way out, also when a cell throws. It clears
// the flag rather than restoring it, so two must not be nested; callers test `refreshing` first.
struct Flag {
    explicit Flag(bool& flag) : flag(flag) { flag = true; }
    ~Flag() { flag = false; }
    bool& flag;
};

// Rounds up: 7 entries in rows of 3 need 3 rows, and 0 entries need 0. `by` must be at least 1.
int Divided(int count, int by) {
    return (count + by - 1) / by;
}
}  // namespace

// ---- Cells

void ScrollCellItem::Set(glm::ivec2 newPos, int newIndex, const CellData& data) {
    pos = newPos;
    index = newIndex;
    // Position and index are set by now, so an override can read them.
    OnGetData(data);
    if (button) button->clicked.AddOnce({this, &ScrollCellItem::OnClick});
}

void ScrollCellItem::Reset() {
    // No range holds (-1, -1), so a cell that was reset does not pass for one that is showing.
    pos = {-1, -1};
    OnReset();
}

void ScrollCellItem::OnClick() {
    // The index is read at the click, so a reused cell reports the entry that it shows now.
    EventCenter::Trigger(MyEventType::SelectObject, index);
}

// ---- Where things are

ScrollCellsView::ScrollCellsView() {
    elastic = false;
}

// Entry 7 is at column 2, row 1 in a sideways list of 3 rows, and at column 3, row 1 in a list of
// 4 columns. IndexOf is the reverse. A grid that scrolls both ways takes its columns from
// ViewSize, because viewSize may have been cut down to what fits.
glm::ivec2 ScrollCellsView::PositionOf(int index) const {
    const int columns = dragDirection == DragDirection::两者 ? std::max(1, static_cast<int>(ViewSize.x)) : viewSize.x;
    if (dragDirection == DragDirection::水平) return {index / viewSize.y, index % viewSize.y};
    return {index % columns, index / columns};
}

int ScrollCellsView::IndexOf(glm::ivec2 cell) const {
    return dragDirection == DragDirection::水平 ? cell.x * viewSize.y + cell.y : cell.y * Cells().x + cell.x;
}

int ScrollCellsView::StartIndex() const {
    const ScrollCellItem* first = activeCells.empty() ? nullptr : activeCells.front().Get();
    if (!datas) return -1;
    return first && dragDirection != DragDirection::两者 ? first->index : 0;
}

int ScrollCellsView::EndIndex() const {
    const ScrollCellItem* last = activeCells.empty() ? nullptr : activeCells.back().Get();
    if (datas && dragDirection == DragDirection::两者) return 0;
    return last ? last->index : -1;
}

glm::ivec2 ScrollCellsView::Cells() const {
    if (dragDirection == DragDirection::水平) return {Divided(cellCount, viewSize.y), viewSize.y};
    const int columns = dragDirection == DragDirection::两者 ? std::max(1, static_cast<int>(ViewSize.x)) : viewSize.x;
    return {columns, Divided(cellCount, columns)};
}

// Gives the lower left corner, with y upwards. With a view 600 high and content 1000 high,
// `spare.y` is -400, which makes the tops meet; scrolled by 100, the corner is at -300. In reverse
// the lower right corners meet instead.
glm::vec2 ScrollCellsView::Corner(glm::vec2 scrolled) const {
    const glm::vec2 spare = node.Size() - Content()->Size();  // what hangs over, below 0
    return reverse ? glm::vec2(spare.x + scrolled.x, -scrolled.y) : glm::vec2(-scrolled.x, spare.y + scrolled.y);
}

glm::vec2 ScrollCellsView::ScrollIndex() const {
    if (!Content()) return {0, 0};
    // The content moves left but up, and the other way round in reverse; the absolute value makes
    // all of these count from 0 onwards.
    return glm::abs(ScrollView::Corner() - Corner({0, 0})) / Pitch();
}

glm::vec2 ScrollCellsView::MaxScrollIndex() const {
    const glm::vec2 over = Content() ? Content()->Size() - node.Size() : glm::vec2(0);
    // Without Hair, a surplus from rounding would let a list scroll that just fits.
    return {Moves(0) && over.x > Hair ? over.x / Pitch().x : 0, Moves(1) && over.y > Hair ? over.y / Pitch().y : 0};
}

void ScrollCellsView::SetScrollIndex(glm::vec2 value) {
    Stop();
    if (Content()) MoveTo(Corner(glm::clamp(value, glm::vec2(0), MaxScrollIndex()) * Pitch()));
}

void ScrollCellsView::DragView(glm::vec2 delta) {
    SetScrollIndex(ScrollIndex() + delta * dragSensitivity / Pitch());
}

// With one column and 8 cells showing, a lastIndex of 20 leaves 12 behind, so rows 12 to 19 show.
// A grid that scrolls both ways puts the entry itself into the last column and row of the view, or
// as near as the beginning allows.
glm::vec2 ScrollCellsView::StartFor(int lastIndex) const {
    if (lastIndex < 0) return {0, 0};
    if (dragDirection == DragDirection::两者)
        return glm::max(PositionOf(std::min(lastIndex, std::max(0, cellCount - 1))) - viewSize + 1, 0);
    const int behind = std::max(0, lastIndex - ShowCellCount());
    return dragDirection == DragDirection::水平 ? glm::vec2(Divided(behind, viewSize.y), 0)
                                                : glm::vec2(0, Divided(behind, viewSize.x));
}

// ---- Sizes

void ScrollCellsView::MeasureCell() {
    cellPool.emplace(
        [this]() -> ScrollCellItem& { return cellTemplate->Instantiate(*Content()).GetOrAdd<ScrollCellItem>(); },
        static_cast<size_t>(std::max(1, maxPooledCellCount)));
    // One cell is taken only to be laid out and measured, then goes back to the pool.
    ScrollCellItem& cell = cellPool->Get();
    ui.LayoutNow(cell.node);
    const RectLayout& layout = cell.node.Layout();
    const bool open[] = {layout.fitWidth, layout.fitHeight};
    for (int axis = 0; axis < 2; ++axis) {
        const bool spans = layout.anchorMin[axis] != layout.anchorMax[axis];
        // A 0 leaves the size to the lane: for anchors that stretch, and for an open size across
        // the scrolling direction. Along that direction a fitted size is kept.
        ownSize[axis] = spans || (open[axis] && !Moves(axis)) ? 0 : std::max(0.0f, cell.node.Size()[axis]);
    }
    cellPool->Release(cell);
}

bool ScrollCellsView::RecalculateViewSize() {
    const glm::ivec2 before = viewSize, configured = glm::max(glm::ivec2(ViewSize), 1);
    const glm::vec2 room =
        glm::max(node.Size() - glm::vec2(padding.left + padding.right, padding.top + padding.bottom), glm::vec2(0));
    for (int axis = 0; axis < 2; ++axis) {
        // Between n cells there are n - 1 gaps, so one spacing is added before dividing: a room of
        // 420 with spacing 20 and 4 lanes gives 440 / 4 - 20 = 90.
        const float lane = (room[axis] + spacing[axis]) / static_cast<float>(configured[axis]) - spacing[axis];
        cellSize[axis] = ownSize[axis] > 0 ? ownSize[axis] : Moves(axis) || lane < 1 ? 100 : lane;
        viewSize[axis] = configured[axis];
        if (!autoFitViewport) continue;
        // One that shows in part counts where the list scrolls.
        const float fit = (room[axis] + spacing[axis]) / Pitch()[axis];
        // A fit of 5.4 counts as 6 along the scrolling direction and 5 across it. Hair keeps 5.001
        // from becoming 6 and 4.999 from becoming 4.
        const int most = std::max(1, static_cast<int>(Moves(axis) ? std::ceil(fit - Hair) : std::floor(fit + Hair)));
        // Along a list that scrolls one way the room alone decides; everywhere else ViewSize is
        // the upper limit.
        const bool limited = !Moves(axis) || dragDirection == DragDirection::两者;
        viewSize[axis] = limited ? std::min(configured[axis], most) : most;
    }
    return viewSize != before;
}

void ScrollCellsView::RecalculateScrollBounds() {
    const glm::vec2 around(padding.left + padding.right, padding.top + padding.bottom), cells(Cells());
    // No gap follows the last cell, hence one spacing less; the lower bound keeps an empty list
    // from getting a negative length.
    const glm::vec2 all = around + glm::max(cells * Pitch() - spacing, glm::vec2(0));
    const glm::vec2 size(Moves(0) ? std::max(all.x, node.Size().x) : node.Size().x,
                         Moves(1) ? std::max(all.y, node.Size().y) : node.Size().y);
    // Held at the corner where the list begins, so what is seen stays when its end moves.
    const glm::vec2 start = reverse ? glm::vec2(1, 0) : glm::vec2(0, 1);
    const RectLayout& layout = Content()->Layout();
    // The old position only means something if it was measured from this same corner; otherwise
    // the list starts at 0.
    const glm::vec2 position = layout.anchorMin == start && layout.pivot == start ? layout.position : glm::vec2(0);
    Content()->SetLayout({.anchorMin = start, .anchorMax = start, .pivot = start, .position = position, .size = size});
    KeepInside();
}

// ---- What shows

ScrollCellsView::Range ScrollCellsView::VisibleRange() const {
    if (cellCount == 0) return {};
    const glm::ivec2 cells = Cells();
    Range range{{0, 0}, cells};
    const glm::vec2 pitch = Pitch(), before(padding.left, padding.top);
    const glm::vec2 from = ScrollIndex() * pitch - before, to = from + node.Size();
    for (int axis = 0; axis < 2; ++axis) {
        if (!Moves(axis)) continue;
        // With cells of 152 and a pitch of 176, scrolled by 160 in a view of 600, cell 0 ended at
        // 152 and only its gap is left, so the first is 1. The end is ceil(760 / 176) = 5, so
        // cells 1 to 4 show. An axis that does not move keeps all its cells.
        range.first[axis] =
            std::max(0, static_cast<int>(std::floor((from[axis] - cellSize[axis] + Hair) / pitch[axis])) + 1);
        range.end[axis] =
            std::clamp(static_cast<int>(std::ceil((to[axis] - Hair) / pitch[axis])), range.first[axis], cells[axis]);
    }
    return range;
}

void ScrollCellsView::Place(ScrollCellItem& cell) const {
    const glm::vec2 start = reverse ? glm::vec2(1, 0) : glm::vec2(0, 1);
    // The way from the start corner to the middle of the cell, where its pivot is.
    const glm::vec2 way = glm::vec2(padding.left, padding.top) + Pitch() * glm::vec2(cell.pos) + cellSize * 0.5f;
    const RectLayout wanted{.anchorMin = start,
                            .anchorMax = start,
                            .pivot = {0.5f, 0.5f},
                            .position = reverse ? glm::vec2(-way.x, way.y) : glm::vec2(way.x, -way.y),
                            .size = cellSize};
    // This is the present layout with just the position exchanged; if it equals `wanted`, then
    // anchors, pivot and size are right already.
    RectLayout moved = cell.node.Layout();
    moved.position = wanted.position;
    // A cell that only moves is not laid out anew.
    moved == wanted ? cell.node.SetAnchoredPosition(wanted.position) : cell.node.SetLayout(wanted);
}

void ScrollCellsView::InitOneCell(ScrollCellItem& cell, int index) {
    // Listed before it is set: if Set throws, the next pass still finds the cell and can use it
    // again.
    activeCells.push_back(&cell);
    const glm::ivec2 position = PositionOf(index);
    cell.Set(position, index, datas(index));
    Place(cell);
}

// Going from rows 0 to 4 to rows 2 to 6, the cells of 2 to 4 are not touched, and those of 0 and 1
// take on entries 5 and 6. A cell that moves the list while it is being set could come back here
// through OnScrolled; `refreshing` turns that call away.
void ScrollCellsView::UpdateCells() {
    if (refreshing || !datas) return;
    const Range before = shown, now = VisibleRange();
    if (now == before) return;
    const Flag guard(refreshing);
    shown = Nothing;  // until all of it does: a cell may throw
    // When `before` is Nothing no cell counts as staying, so each of them is set anew.
    const auto leaves = std::partition(activeCells.begin(), activeCells.end(), [&](const auto& cell) {
        return cell && before.Has(cell->pos) && now.Has(cell->pos);
    });
    std::vector<Ref<ScrollCellItem>> free(leaves, activeCells.end());
    activeCells.erase(leaves, activeCells.end());
    std::erase_if(free, [](const auto& cell) { return !cell; });
    const auto next = [&]() -> ScrollCellItem& {
        if (free.empty()) return cellPool->Get();
        // Straight from one entry to another, so that nothing is switched off and on while the list moves.
        ScrollCellItem& cell = *free.back();
        free.pop_back();
        cell.Reset();
        return cell;
    };
    const auto releaseRest = [&] {
        for (const auto& cell : free) cellPool->Release(*cell);
    };
    try {
        // The last line may be filled only in part: 10 entries in 4 columns make 3 rows with 2
        // empty places, which the test against cellCount skips.
        for (glm::ivec2 cell = now.first; cell.y < now.end.y; ++cell.y)
            for (cell.x = now.first.x; cell.x < now.end.x; ++cell.x)
                if (const int index = IndexOf(cell); !before.Has(cell) && index < cellCount) InitOneCell(next(), index);
    } catch (...) {
        // These cells have left activeCells already, so they would be lost if not released here.
        // `shown` remains Nothing, and the next pass starts over.
        releaseRest();
        throw;
    }
    releaseRest();
    shown = now;
    // Reuse mixes the order up, and StartIndex and EndIndex read the first and the last cell.
    std::sort(activeCells.begin(), activeCells.end(), [](const auto& a, const auto& b) { return a->index < b->index; });
}

void ScrollCellsView::RebuildCells() {
    // Nothing ends at (-1, -1), which VisibleRange does not return even for an empty list, so
    // UpdateCells runs through and lets old cells go.
    shown = Nothing;
    UpdateCells();
}

void ScrollCellsView::Bind(int count, std::function<CellData(int)> newDatas, int lastIndex) {
    if (!Content() || !cellTemplate) return Log::Error("[ScrollCellsView] {} 没有 cellTemplate", node.Name());
    // Measured on the first bind only; later ones keep the pool and the template's size.
    if (!cellPool) MeasureCell();
    datas = nullptr;  // moves show nothing meanwhile
    cellCount = count;
    // The order matters: the content's size is made from the cell size, and the start is clamped
    // by the content's size.
    RecalculateViewSize();
    RecalculateScrollBounds();
    SetScrollIndex(StartFor(lastIndex));
    datas = std::move(newDatas);
    RebuildCells();
}

// ---- Life

void ScrollCellsView::OnBuilt() {
    if (!node.Find("content")) node.AddChild("content", Node::Shape::Rectangle);
    ScrollView::OnBuilt();
    horizontal = Moves(0);
    vertical = Moves(1);
    // Turns the loss per sixtieth into what is left after a second: a damping of 0.1 leaves 0.9 to
    // the power of 60, about 0.002.
    friction = std::pow(1 - std::clamp(dragDamping, 0.0f, 1.0f), 60.0f);
}

void ScrollCellsView::OnFirstFrame() {
    if (runTestsOnStart && !datas) RunTests(cellCount);
}

void ScrollCellsView::RunTests(int count) {
    std::vector<std::string> numbers;
    for (int number = 0; number < count; ++number) numbers.push_back(std::to_string(number));
    InitView(std::move(numbers));
}

void ScrollCellsView::OnResized() {
    if (!datas || refreshing) return;
    bool recounted;
    {
        const Flag guard(refreshing);
        // Kept in columns and rows, as the cell size may change with the view and the same
        // distance would then show other entries.
        const glm::vec2 place = ScrollIndex();
        recounted = RecalculateViewSize();
        RecalculateScrollBounds();
        SetScrollIndex(place);
    }
    // Another count can put entries into other columns, so all cells are set again; otherwise they
    // keep their entries and are only placed. The guard must have ended by here, or UpdateCells
    // would return at once.
    if (recounted) return RebuildCells();
    for (const auto& cell : activeCells)
        if (cell) Place(*cell);
    UpdateCells();
}

REGISTER(ScrollCellsView, ScrollCellItem)

}  // namespace ReZazerove
