#pragma once
#include <memory>
#include <vector>

#include "core/Component.h"
#include "terrain/TerrainData.h"

namespace engine {

class Material;
class Mesh;
class Texture;

// Land in the scene, its lowest corner at the node, which is neither turned nor scaled. It is drawn in tiles, since a
// mesh has too few vertices for it, and follows every change of its data by sending only what has changed.
class Terrain : public Component {
public:
    // The material's shader includes Terrain.glsl, which knows four layers.
    void Show(std::shared_ptr<TerrainData> newData, std::shared_ptr<Material> newMaterial);
    const std::shared_ptr<TerrainData>& Data() const { return data; }  // none before Show
    const std::shared_ptr<Material>& GetMaterial() const { return material; }

    // ---- For points of the world
    glm::vec2 PlaceOf(glm::vec3 point) const;  // as its data counts
    glm::vec3 GroundAt(glm::vec3 point) const;

    DESCRIBE(Terrain, Component)

private:
    struct Tile {
        glm::ivec2 corner, cells;
        std::shared_ptr<Mesh> mesh;
        Ref<Node> node;
    };
    void AddTile(glm::ivec2 corner);
    void Triangulate(const Tile& tile) const;
    void FollowHoles(glm::ivec2 corner, glm::ivec2 size);
    void FollowWeights(glm::ivec2 corner, glm::ivec2 size);

    std::shared_ptr<TerrainData> data;
    std::shared_ptr<Material> material;
    std::shared_ptr<Texture> weights;
    std::vector<Tile> tiles;
};

}  // namespace engine
