#pragma once
#include <array>
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "core/Event.h"

namespace engine {

// A rectangle of samples, row by row, with `depth` values for each. x is the column, y the row.
template <class Value>
struct Samples {
    glm::ivec2 size{0};
    int depth = 1;
    std::vector<Value> values;

    Samples() = default;
    Samples(glm::ivec2 size, int depth = 1, Value fill = {})
        : size(size), depth(depth), values(size_t(size.x) * size.y * depth, fill) {}

    Value& At(int x, int y, int layer = 0) { return values[(size_t(y) * size.x + x) * depth + layer]; }
    const Value& At(int x, int y, int layer = 0) const { return values[(size_t(y) * size.x + x) * depth + layer]; }
    bool operator==(const Samples&) const = default;
};

// A piece of land as numbers: N x N heights, a flag for each of the (N-1) x (N-1) cells between them, and A x A weights
// for each layer. Columns run along x and rows along z; places count from its lowest corner. Whoever draws it and
// whoever collides with it use the same triangles.
class TerrainData {
public:
    enum class Cell : uint8_t { Hole, Solid };

    // Heights go from 0 to 1. Throws std::invalid_argument unless both maps are squares and each layer has its weights.
    TerrainData(glm::vec3 size, Samples<float> heights, std::vector<std::string> layers, Samples<float> weights);

    glm::vec3 Size() const { return size; }

    // ---- Heights
    int HeightmapResolution() const { return heights.size.x; }
    const Samples<float>& Heights() const { return heights; }
    glm::vec3 Point(glm::ivec2 sample) const;
    glm::vec3 Normal(glm::ivec2 sample) const;
    // On the triangles, holes or not; beyond the edge, that of the edge.
    float HeightAt(glm::vec2 place) const;
    // The corners of a cell's two triangles, counted from the cell; clockwise from above.
    static constexpr std::array<glm::ivec2, 6> CellCorners{{{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}}};

    // ---- Holes and layers. Blocks that stick out throw std::out_of_range.
    int HolesResolution() const { return cells.size.x; }
    bool IsHole(glm::ivec2 cell) const { return cells.At(cell.x, cell.y) == Cell::Hole; }
    Samples<Cell> GetHoles(glm::ivec2 corner, glm::ivec2 blockSize) const;
    void SetHoles(glm::ivec2 corner, const Samples<Cell>& block);

    int AlphamapResolution() const { return weights.size.x; }
    const std::vector<std::string>& Layers() const { return layers; }
    int FindLayer(std::string_view name) const;  // -1 if there is none
    int DominantLayerAt(glm::vec2 place) const;  // of the nearest sample; the first of equals
    Samples<float> GetAlphamaps(glm::ivec2 corner, glm::ivec2 blockSize) const;
    void SetAlphamaps(glm::ivec2 corner, const Samples<float>& block);

    Event<glm::ivec2, glm::ivec2> holesChanged, weightsChanged;  // a block's corner and size

private:
    glm::vec3 size;
    Samples<float> heights;
    Samples<Cell> cells;
    std::vector<std::string> layers;
    Samples<float> weights;
};

}  // namespace engine
