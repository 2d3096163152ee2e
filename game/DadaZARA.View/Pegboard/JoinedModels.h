#pragma once
#include <optional>
#include <vector>

#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

// Draws many small models as one mesh. They keep their objects, which others move, hide and pick; a model that has
// changed its place or tint is written anew into the mesh, and the others cost nothing.
class JoinedModels : public engine::Visual {
public:
    // All that lie below these nodes, in as few meshes as their materials and layers allow. `parent` owns them.
    static void Join(std::span<engine::Node* const> roots, engine::Node& parent);

    engine::Mesh* MeshFor(const engine::CameraView& view) override;
    bool InWorldSpace() const override { return true; }

    DESCRIBE(JoinedModels, Visual)

protected:
    const engine::Mesh* Shape() const override { return &mesh; }

private:
    struct Part {
        engine::Ref<engine::MeshRenderer> model;
        uint32_t firstVertex, vertexCount;
        // As they are in the mesh.
        glm::mat4 placement{0};  // 0 while it is not seen
        std::optional<glm::vec3> tint = {};
    };
    bool Takes(const engine::MeshRenderer& model) const;
    void Add(engine::MeshRenderer& model);
    void Write(const Part& part);

    engine::Mesh mesh{"Joined"};
    std::vector<Part> parts;
    std::vector<engine::MeshVertex> written;
};

// The same for a few lines that move in every frame in which they are seen.
class JoinedLines : public engine::Visual {
public:
    void Add(engine::LineRenderer& line);

    engine::Mesh* MeshFor(const engine::CameraView& view) override;
    bool InWorldSpace() const override { return true; }

    DESCRIBE(JoinedLines, Visual)

protected:
    const engine::Mesh* Shape() const override { return nullptr; }

private:
    engine::Mesh mesh{"Joined"};
    std::vector<engine::Ref<engine::LineRenderer>> lines;
    std::vector<engine::MeshVertex> vertices;
    std::vector<uint16_t> indices;
};

}  // namespace DadaZARA
