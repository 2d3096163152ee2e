/*
 * Shows a `TerrainData` as square tiles, each a mesh on a child node, and copies its layer weights
 * into a texture for the material. `Show` builds everything and subscribes to the data; from then
 * on a change of holes rewrites the indices of the tiles it touches, and a change of weights the
 * texels concerned. `Show` has to come before `GroundAt`, which reads the data without a check.
 */
#include "terrain/Terrain.h"

#include <glm/glm.hpp>

#include "core/World.h"
#include "graphics/Texture.h"
#include "graphics/scenery/Scenery.h"

namespace engine {
namespace {
// A full tile has 65 × 65 = 4225 vertices, which 16-bit indices can number; a much larger tile
// would overflow them.
constexpr int TileCells = 64;
}

// The data must not be null; the material may be.
void Terrain::Show(std::shared_ptr<TerrainData> newData, std::shared_ptr<Material> newMaterial) {
    // The old data is shared and may live on, so it must stop calling before its tiles go.
    if (data) {
        data->holesChanged.Remove({this, &Terrain::FollowHoles});
        data->weightsChanged.Remove({this, &Terrain::FollowWeights});
    }
    for (const Tile& tile : std::exchange(tiles, {})) Destroy(tile.node.Get());
    data = std::move(newData);
    material = std::move(newMaterial);
    data->holesChanged.Add({this, &Terrain::FollowHoles});
    data->weightsChanged.Add({this, &Terrain::FollowWeights});

    const glm::ivec2 samples(data->AlphamapResolution());
    weights = Texture::FromBitmap(Bitmap(samples, 4), {.opaque = true});
    // Fills the new texture at once, as the signal only tells of later changes.
    FollowWeights({0, 0}, samples);
    if (material) {
        const glm::vec3 corner = node.WorldPosition();
        material->Set("_Weights", weights);
        material->Set("_Land", glm::vec4(corner.x, corner.z, data->Size().x, data->Size().z));
    }
    // With 130 cells a side, tiles start at 0, 64 and 128, and the last is 2 cells wide.
    for (int row = 0; row < data->HolesResolution(); row += TileCells)
        for (int column = 0; column < data->HolesResolution(); column += TileCells) AddTile({column, row});
}

glm::vec2 Terrain::PlaceOf(glm::vec3 point) const {
    // Only the node's position is taken off; its rotation and scale play no part.
    const glm::vec3 local = point - node.WorldPosition();
    return {local.x, local.z};
}

glm::vec3 Terrain::GroundAt(glm::vec3 point) const {
    return {point.x, node.WorldPosition().y + data->HeightAt(PlaceOf(point)), point.z};
}

void Terrain::AddTile(glm::ivec2 corner) {
    Tile& tile = tiles.emplace_back(Tile{corner, glm::min(data->HolesResolution() - corner, TileCells),
                                         std::make_shared<Mesh>("Terrain"), &node.AddChild("tile")});
    std::vector<MeshVertex> vertices;
    vertices.reserve((tile.cells.x + 1) * (tile.cells.y + 1));
    // One sample more than cells, so neighbouring tiles repeat the samples on their common edge
    // and meet without a gap or a break in the shading.
    for (int row = 0; row <= tile.cells.y; ++row)
        for (int column = 0; column <= tile.cells.x; ++column) {
            const glm::ivec2 sample = corner + glm::ivec2(column, row);
            vertices.push_back({data->Point(sample), data->Normal(sample)});
        }
    tile.mesh->Set(vertices, {});
    Triangulate(tile);

    auto& visual = tile.node->Add<MeshRenderer>();
    visual.mesh = tile.mesh;
    visual.material = material;
}

void Terrain::Triangulate(const Tile& tile) const {
    std::vector<uint16_t> indices;
    indices.reserve(tile.cells.x * tile.cells.y * std::size(TerrainData::CellCorners));
    for (int row = 0; row < tile.cells.y; ++row)
        for (int column = 0; column < tile.cells.x; ++column) {
            // A hole leaves out indices only; its vertices stay, so it can be closed again without
            // building the tile anew.
            if (data->IsHole(tile.corner + glm::ivec2(column, row))) continue;
            for (const glm::ivec2 corner : TerrainData::CellCorners)
                indices.push_back(static_cast<uint16_t>((row + corner.y) * (tile.cells.x + 1) + column + corner.x));
        }
    tile.mesh->Resize(tile.mesh->VertexCount(), static_cast<uint32_t>(indices.size()));
    tile.mesh->WriteIndices(0, indices);
}

void Terrain::FollowHoles(glm::ivec2 corner, glm::ivec2 size) {
    // Two areas overlap where the later start lies before the earlier end, on both axes. A change
    // of the cells 60 to 69 reaches the tiles at 0 and 64; one that ends before cell 64 spares the
    // second.
    for (const Tile& tile : tiles)
        if (glm::all(glm::lessThan(glm::max(corner, tile.corner), glm::min(corner + size, tile.corner + tile.cells))))
            Triangulate(tile);
}

// Red, green and blue are the first three layers; a fourth has what is left. Row by row, as all of it takes megabytes.
void Terrain::FollowWeights(glm::ivec2 corner, glm::ivec2 size) {
    // Channels without a layer keep this fill, as the loop below writes at most three.
    Bitmap part({size.x, 1}, Color::Hex(0));
    for (glm::ivec2 at = corner; at.y < corner.y + size.y; ++at.y) {
        const Samples<float> row = data->GetAlphamaps(at, part.size);
        uint8_t* pixel = part.pixels.data();
        for (int column = 0; column < size.x; ++column, pixel += 4)
            for (int layer = 0; layer < std::min(row.depth, 3); ++layer)
                pixel[layer] = static_cast<uint8_t>(std::clamp(row.At(column, 0, layer), 0.0f, 1.0f) * 255 + 0.5f);
        weights->Write(at, part);
    }
}

REGISTER(Terrain)

}  // namespace engine
