#pragma once
#include <cstddef>
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "core/maths/Color.h"
#include "graphics/gpu/GpuBuffer.h"

namespace engine {

// One value of a vertex. Values follow one another in memory in the order in which a mesh lists them. What a mesh
// lacks, its shader sees as white, (0, 0), an upward normal and the tangent (1, 0, 0, 0).
struct VertexValue {
    enum class Kind : uint8_t { Position, Normal, Tangent, Color, Uv };
    enum class Form : uint8_t { Float2, Float3, Float4, Bytes4 };
    Kind kind;
    Form form;
    bool operator==(const VertexValue&) const = default;
};

// The usual vertex, for meshes that need nothing special.
struct MeshVertex {
    glm::vec3 position{0};
    glm::vec3 normal{0, 1, 0};
    Color color;
    glm::vec2 uv{0};
    static const std::vector<VertexValue> Layout;
};

// Triangles in space; front faces are clockwise for the viewer. Made and written without a GL context. Any part can be
// written again, and only that part is sent to the GPU.
class Mesh {
public:
    explicit Mesh(std::string name, std::vector<VertexValue> layout = MeshVertex::Layout);
    // Each face with its own normals, sides of length 1 around the origin.
    static std::shared_ptr<Mesh> Cube();
    // Upright, facing a viewer who looks along z; (0, 0) to (1, 1) in texture coordinates.
    static std::shared_ptr<Mesh> Quad();

    const std::string& Name() const { return name; }
    uint32_t VertexCount() const { return static_cast<uint32_t>(vertices.size() / stride); }
    uint32_t IndexCount() const { return static_cast<uint32_t>(indices.size()); }

    // Room for so many; what is there stays. All indices are drawn then. At most 65,536 vertices.
    void Resize(uint32_t vertexCount, uint32_t indexCount);

    // Throw std::out_of_range if they don't fit. Vertices must have the size of the layout.
    template <class Vertex>
    void WriteVertices(uint32_t first, std::span<const Vertex> values) {
        WriteVertices(first, std::as_bytes(values), sizeof(Vertex));
    }
    void WriteIndices(uint32_t first, std::span<const uint16_t> values);
    // Replaces everything.
    void Set(std::span<const MeshVertex> newVertices, std::span<const uint16_t> newIndices);

    // Empty for vertices that are not of this kind.
    std::span<const MeshVertex> Vertices() const;
    std::span<const uint16_t> Indices() const { return indices; }

    // Draws only these indices, until the next Resize.
    void SetRange(uint32_t firstIndex, uint32_t count);

    // In the mesh's own space. Nobody computes them unasked.
    struct Bounds {
        glm::vec3 min{0}, max{0};
    };
    const Bounds& GetBounds() const { return bounds; }
    void SetBounds(const Bounds& value) { bounds = value; }
    void FitBounds();

private:
    friend class Renderer;
    void WriteVertices(uint32_t first, std::span<const std::byte> bytes, size_t size);

    std::string name;
    std::vector<VertexValue> layout;
    uint32_t stride = 0;
    std::vector<std::byte> vertices;
    std::vector<uint16_t> indices;
    uint32_t rangeFirst = 0, rangeCount = 0;
    Bounds bounds;
    uint32_t writes = 0;

    GpuBuffer vertexBuffer, indexBuffer;
    GpuName vertexArray;
};

}  // namespace engine
