/*
 * Covers a board with floor tiles. The cells are first sorted into those to pave and the islands
 * among them, then each piece gets one child node of the ground as its layer, with a tile for each
 * cell. Layers and tiles of an earlier call are found again by their index and only moved.
 */
#include "MoveCars/View/Ground.h"

#include "core/Children.h"

namespace MoveCars {

namespace {

// A hole with bays on both sides: cars that leave drive across it.
bool IsIsland(const BoardPreset& preset, glm::ivec2 cell) {
    if (preset.GetCell(cell.y, cell.x) == 1) return false;
    const auto hasBay = [&](glm::ivec2 step) {
        // Walks from the cell to the edge of the board, however wide the hole is.
        for (glm::ivec2 at = cell + step; at.x >= 0 && at.y >= 0 && at.x < preset.cols && at.y < preset.rows;
             at += step)
            if (preset.GetCell(at.y, at.x) == 1) return true;
        return false;
    };
    // In a row 1 0 0 1 both holes are islands; in 1 0 0 neither is, unless bays lie above and
    // below it.
    return (hasBay({-1, 0}) && hasBay({1, 0})) || (hasBay({0, -1}) && hasBay({0, 1}));
}

}  // namespace

void LayGround(Node& ground, const GroundPieces& pieces, const BoardPreset& preset,
               const std::function<glm::vec2(glm::ivec2 cell)>& middleOf) {
    std::vector<glm::ivec2> paved, islands;
    for (int place = 0; place < preset.rows * preset.cols; ++place) {
        const glm::ivec2 cell{place % preset.cols, place / preset.cols};
        const bool isIsland = IsIsland(preset, cell);
        if (isIsland) islands.push_back(cell);
        if (isIsland || preset.GetCell(cell.y, cell.x) == 1) paved.push_back(cell);
    }

    size_t layers = 0;
    const auto lay = [&](const TemplateRef& piece, const std::vector<glm::ivec2>& cells) {
        // A reused tile stays the piece it was made from, so one ground needs its pieces in the
        // same order on each call.
        Node& layer = layers < ground.Children().size() ? *ground.Children()[layers]
                                                        : ground.AddChild("layer", Node::Shape::Rectangle);
        ++layers;
        for (size_t i = 0; i < cells.size(); ++i) {
            Node& tile = i < layer.Children().size() ? *layer.Children()[i] : piece->Instantiate(layer);
            tile.SetAnchoredPosition(middleOf(cells[i]));
        }
        DestroyChildren(layer, cells.size());
    };
    for (const TemplateRef& piece : pieces.everywhere) lay(piece, paved);
    if (pieces.onIslands) lay(pieces.onIslands, islands);
}

}  // namespace MoveCars
