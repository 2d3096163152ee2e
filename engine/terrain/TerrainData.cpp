/*
 * The numbers behind a piece of land: heights, holes and layer weights, checked once by the
 * constructor and then changed in rectangular blocks. Reads and writes of a block share one bounds
 * check and copy row by row, and each write is followed by an event that carries its corner and
 * size. Points, normals and heights turn samples into units of the land, all through the cell
 * count, which is one less than the height samples on a side.
 */
#include "terrain/TerrainData.h"

#include <algorithm>
#include <glm/glm.hpp>
#include <stdexcept>

#include "core/maths/Maths.h"

namespace engine {
namespace {

template <class Value>
void CheckFits(const Samples<Value>& map, glm::ivec2 corner, glm::ivec2 size, int depth) {
    // What is left of the map beyond the block, negative if it sticks out. On a map 4 wide, corner
    // 3 with size 2 leaves -1 and throws, while size 1 leaves 0 and fits. An empty block may sit
    // right at the edge.
    const glm::ivec2 room = map.size - corner - size;
    if (std::min({corner.x, corner.y, size.x, size.y, room.x, room.y}) < 0 || depth != map.depth)
        throw std::out_of_range("TerrainData: this block doesn't fit");
}

template <class Value>
Samples<Value> Read(const Samples<Value>& map, glm::ivec2 corner, glm::ivec2 size) {
    CheckFits(map, corner, size, map.depth);
    Samples<Value> block(size, map.depth);
    // A block without columns must not reach At, since its corner may lie just past the last
    // sample.
    for (int row = 0; row < size.y && size.x > 0; ++row)
        std::copy_n(&map.At(corner.x, corner.y + row), size.x * map.depth, &block.At(0, row));
    return block;
}

template <class Value>
void Write(Samples<Value>& map, glm::ivec2 corner, const Samples<Value>& block) {
    CheckFits(map, corner, block.size, block.depth);
    for (int row = 0; row < block.size.y && block.size.x > 0; ++row)
        std::copy_n(&block.At(0, row), block.size.x * map.depth, &map.At(corner.x, corner.y + row));
}

}  // namespace

TerrainData::TerrainData(glm::vec3 size, Samples<float> newHeights, std::vector<std::string> newLayers,
                         Samples<float> newWeights)
    : size(size), heights(std::move(newHeights)), layers(std::move(newLayers)), weights(std::move(newWeights)) {
    // Two samples are the least that have a cell between them; with one, the divisions by the cell
    // count would be by zero.
    const auto isSquare = [](glm::ivec2 map) { return map.x == map.y && map.x >= 2; };
    if (!isSquare(heights.size) || !isSquare(weights.size) || weights.depth != std::ssize(layers) || layers.empty())
        throw std::invalid_argument("TerrainData: heights and weights must be squares, with a weight for each layer");
    cells = {heights.size - 1, 1, Cell::Solid};
}

glm::vec3 TerrainData::Point(glm::ivec2 sample) const {
    const glm::vec2 share = glm::vec2(sample) / glm::vec2(cells.size);
    return size * glm::vec3(share.x, heights.At(sample.x, sample.y), share.y);
}

glm::vec3 TerrainData::Normal(glm::ivec2 sample) const {
    // The difference between both neighbours of a sample. At the edge the sample itself stands in
    // for the missing one, so the slope there spans one cell instead of two. Crossing z with x, in
    // this order, makes the normal point up.
    const auto across = [&](glm::ivec2 step) {
        return Point(glm::min(sample + step, cells.size)) - Point(glm::max(sample - step, 0));
    };
    return glm::normalize(glm::cross(across({0, 1}), across({1, 0})));
}

float TerrainData::HeightAt(glm::vec2 place) const {
    const glm::vec2 at = glm::clamp(place / glm::vec2(size.x, size.z), 0.0f, 1.0f) * glm::vec2(cells.size);
    // The far edge belongs to the last cell: with 4 cells, `at` is 4 there, the cell 3 and
    // `within` 1. Otherwise the corners beyond it would be read.
    const glm::ivec2 cell = glm::min(glm::ivec2(at), cells.size - 1);
    const glm::vec2 within = at - glm::vec2(cell);
    const float near = heights.At(cell.x, cell.y), far = heights.At(cell.x + 1, cell.y + 1);
    // The diagonal from near to far splits the cell as CellCorners does, and `side` is the third
    // corner of the triangle hit. With near 0.2, side 0.4, far 1 and within (0.75, 0.25) the
    // height is 0.2 + 0.2 * 0.75 + 0.6 * 0.25 = 0.5, times size.y.
    const float side = within.x > within.y ? heights.At(cell.x + 1, cell.y) : heights.At(cell.x, cell.y + 1);
    const auto [less, more] = std::minmax(within.x, within.y);
    return size.y * (near + (side - near) * more + (far - side) * less);
}

Samples<TerrainData::Cell> TerrainData::GetHoles(glm::ivec2 corner, glm::ivec2 blockSize) const {
    return Read(cells, corner, blockSize);
}

void TerrainData::SetHoles(glm::ivec2 corner, const Samples<Cell>& block) {
    Write(cells, corner, block);
    // Comes after the write, so that listeners who read the block back get the new cells. A block
    // that doesn't fit throws before this and tells nobody.
    holesChanged(corner, block.size);
}

int TerrainData::FindLayer(std::string_view name) const {
    const auto found = std::ranges::find(layers, name);
    return found == layers.end() ? -1 : static_cast<int>(found - layers.begin());
}

int TerrainData::DominantLayerAt(glm::vec2 place) const {
    // Weights have a resolution of their own, so the place is scaled to their last index: a share
    // of 0.4 among 5 samples gives 1.6 and picks sample 2.
    const auto nearest = [last = weights.size.x - 1](float share) {
        return static_cast<int>(Maths::RoundHalfEven(std::clamp(share, 0.0f, 1.0f) * static_cast<float>(last)));
    };
    const float* first = &weights.At(nearest(place.x / size.x), nearest(place.y / size.z));
    // The weights of one sample lie side by side, one per layer, so the offset of the largest is
    // the layer's index.
    return static_cast<int>(std::max_element(first, first + weights.depth) - first);
}

Samples<float> TerrainData::GetAlphamaps(glm::ivec2 corner, glm::ivec2 blockSize) const {
    return Read(weights, corner, blockSize);
}

void TerrainData::SetAlphamaps(glm::ivec2 corner, const Samples<float>& block) {
    Write(weights, corner, block);
    weightsChanged(corner, block.size);
}

}  // namespace engine
