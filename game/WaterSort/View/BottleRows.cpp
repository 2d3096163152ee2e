/*
 * Makes as many bottle views as the board has bottles, deals their indexes out to rows, and fits
 * these into the element's rectangle. `InitBottles` sets views and rows, and `SetBoarder` derives
 * the scale, shelves, shadows and positions from them; a resize repeats only the latter. An index
 * in a row is also the index of a view, so both must be brought up to date before the layout runs.
 */
#include "WaterSort/View/BottleRows.h"

#include "core/Children.h"
#include "core/Log.h"

namespace WaterSort {

// Ten bottles give 3, 3 and 4; if the tenth is a newcomer it joins the middle row instead, for 3,
// 4 and 3. The lower bound of 1 avoids a division by zero when there are no bottles.
std::vector<std::vector<int32_t>> BottleRows::AssignRows(int32_t count, Newcomer newcomer) {
    const int32_t rowCount = count <= 3 ? 1 : count <= 8 ? 2 : 3;
    const int32_t perRow = std::max(rowCount == 3 ? (count - 1) / 3 : count / rowCount, 1);  // the last takes the rest
    std::vector<std::vector<int32_t>> rows(static_cast<size_t>(rowCount));
    for (int32_t index = 0; index < count; ++index) {
        const bool isInserted = newcomer == Newcomer::ToTheMiddleRow && index == count - 1;
        rows[static_cast<size_t>(isInserted ? rowCount / 2 : std::min(index / perRow, rowCount - 1))].push_back(index);
    }
    return rows;
}

void BottleRows::InitBottles(WaterSortManager& manager, int32_t count, Newcomer newcomer, bool isNewRound) {
    const size_t known = isNewRound ? 0 : bottleViews.size();
    if (std::ssize(bottleViews) > count)
        Log::Info("[GamePanel] InitBottles: 发现多余的瓶子视图，已清理到 {} 个。", count);
    Log::Verbose("[GamePanel] InitBottles: 复用={}，目标总数={}", std::min<int64_t>(std::ssize(bottleViews), count),
                 count);
    // Views go from the end, so the others keep their indexes.
    for (; std::ssize(bottleViews) > count; bottleViews.pop_back()) Destroy(&bottleViews.back()->node);
    while (std::ssize(bottleViews) < count)
        created(*bottleViews.emplace_back(bottleTemplate->Instantiate(*bottles).Get<BottoleView>()));
    for (size_t i = known; i < bottleViews.size(); ++i) bottleViews[i]->Bind(manager, static_cast<int32_t>(i));
    layerBottleMembers = AssignRows(count, newcomer);
    if (const size_t middle = layerBottleMembers.size() / 2; newcomer == Newcomer::ToTheMiddleRow)
        Log::Verbose("[GamePanel] RebuildInsertedBottleRowLayout: activeRows={}, targetRow={}, rowBottleCount={}",
                     layerBottleMembers.size(), middle + 1, layerBottleMembers[middle].size());
    SetBoarder();
}

Box BottleRows::Room() const {
    return Box::Around(-stage->Layout().position / stage->Scale().x, node.Size() / stage->Scale().x);
}

void BottleRows::SetBoarder() {
    // An empty rectangle would give a scale of 0, by which `Room` divides.
    if (bottleViews.empty() || node.Area().Empty()) return;
    size_t longest = 0;
    for (const auto& row : layerBottleMembers) longest = std::max(longest, row.size());
    const glm::vec2 cells(longest, layerBottleMembers.size()), fit = node.Size() / (cells * narrowestCell);
    stage->SetScale(std::min({fit.x, fit.y, largestScale}));
    // The scale must be set first, since `Room` measures in scaled lengths. With the default
    // sizes, rows of 3, 3 and 4 in 720 by 1416 get a scale of 0.8, a room of 900 by 1770 and cells
    // of 225 by 590.
    const glm::vec2 cell = glm::min(Room().Size() / cells, widestCell);
    // What a low board leaves free is above it, where the first level is explained.
    stage->SetAnchoredPosition({0, (cells.y * cell.y - Room().Size().y) / 2 * stage->Scale().x});

    DestroyChildren(*shelves);
    // Rows are centred on 0 and go downwards: three of 590 stand at 590, 0 and -590.
    for (float y = (cells.y - 1) / 2 * cell.y; const auto& row : layerBottleMembers) {
        const auto length = static_cast<float>(row.size());
        Node& shelf = shelfTemplate->Instantiate(*shelves);
        shelf.SetSize({std::min((length + 0.3f) * cell.x, Room().Size().x), shelf.Size().y});
        shelf.SetAnchoredPosition({0, y + footY});
        for (float x = (1 - length) / 2 * cell.x; const int32_t index : row) {
            shadowTemplate->Instantiate(*shelves).SetAnchoredPosition({x, y + footY});
            bottleViews[static_cast<size_t>(index)]->SetBasePosition({x, y});
            x += cell.x;
        }
        y -= cell.y;
    }
    Log::Verbose("[GamePanel] CaptureBottleLayoutBases: count={}", bottleViews.size());
}

REGISTER(BottleRows)

}  // namespace WaterSort
