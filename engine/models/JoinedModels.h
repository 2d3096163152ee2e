#pragma once
#include <optional>
#include <vector>

#include "graphics/scenery/Scenery.h"

namespace engine {

// Draws many small models as one mesh. They keep their objects, which others move, hide and pick; a model that has
// changed its place or tint is written anew into the mesh, and the others cost nothing.
class JoinedModels : public Visual {
public:
    // All that lie below these nodes, in as few meshes as their materials and layers allow. `parent` owns them.
    static void Join(std::span<Node* const> roots, Node& parent);

    Mesh* MeshFor(const CameraView& view) override;
    bool InWorldSpace() const override { return true; }

    DESCRIBE(JoinedModels, Visual)

protected:
    const Mesh* Shape() const override { return &mesh; }

private:
    struct Part {
        Ref<MeshRenderer> model;
        uint32_t firstVertex, vertexCount;
        // As they are in the mesh.
        glm::mat4 placement{0};  // 0 while it is not seen
        std::optional<glm::vec3> tint = {};
    };
    bool Takes(const MeshRenderer& model) const;
    void Add(MeshRenderer& model);
    void Write(const Part& part);
    void FitBounds();

    Mesh mesh{"Joined"};
    std::vector<Part> parts;
    std::vector<MeshVertex> written;
};

// The same for a few lines that move in every frame in which they are seen.
class JoinedLines : public Visual {
public:
    void Add(LineRenderer& line);

    Mesh* MeshFor(const CameraView& view) override;
    bool InWorldSpace() const override { return true; }

    DESCRIBE(JoinedLines, Visual)

protected:
    const Mesh* Shape() const override { return nullptr; }

private:
    Mesh mesh{"Joined"};
    std::vector<Ref<LineRenderer>> lines;
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
};

}  // namespace engine
