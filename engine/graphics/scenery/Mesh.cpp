/*
 * Holds a mesh's vertices as plain bytes in the layout it was made with, and its indices beside
 * them. Resize makes the room, the write methods fill parts of it and note in the buffers which
 * elements changed, and Set does both and measures the bounds. Sizes are checked before anything
 * is copied, so a write that throws leaves the mesh as it was.
 */
#include "graphics/scenery/Mesh.h"

#include <algorithm>
#include <cstring>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <stdexcept>

namespace engine {
namespace {

constexpr uint32_t SizeOf[] = {8, 12, 16, 4};  // by VertexValue::Form
// As many as a 16-bit index can tell apart, 0 to 65535.
constexpr uint32_t MostVertices = 65536;

// A square of side 1 around `middle`, clockwise for whom it faces.
void AddFace(std::vector<MeshVertex>& vertices, std::vector<uint16_t>& indices, glm::vec3 middle, glm::vec3 normal,
             glm::vec3 up) {
    // For a normal of (0, 0, -1) and up (0, 1, 0) this is (1, 0, 0), right for whoever looks at
    // the face.
    const glm::vec3 right = glm::cross(normal, up);
    const auto first = static_cast<uint16_t>(vertices.size());
    for (const glm::vec2 uv : {glm::vec2(0, 0), glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)})
        vertices.push_back({middle + right * (uv.x - 0.5f) + up * (uv.y - 0.5f), normal, {}, uv});
    // Lower left, upper left, upper right, then lower left, upper right, lower right.
    for (const int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(static_cast<uint16_t>(first + corner));
}

}  // namespace

// Must follow the fields of MeshVertex in order and size, because Vertices() reads the bytes as
// that struct.
const std::vector<VertexValue> MeshVertex::Layout = {{VertexValue::Kind::Position, VertexValue::Form::Float3},
                                                     {VertexValue::Kind::Normal, VertexValue::Form::Float3},
                                                     {VertexValue::Kind::Color, VertexValue::Form::Bytes4},
                                                     {VertexValue::Kind::Uv, VertexValue::Form::Float2}};

Mesh::Mesh(std::string name, std::vector<VertexValue> wanted) : name(std::move(name)), layout(std::move(wanted)) {
    // FitBounds relies on this: it takes the first 12 bytes of a vertex as its position.
    if (layout.empty() || layout[0].kind != VertexValue::Kind::Position || layout[0].form != VertexValue::Form::Float3)
        throw std::invalid_argument("Mesh: vertices start with a position of three floats");
    // The usual layout comes to 12 + 12 + 4 + 8 = 36 bytes.
    for (const VertexValue& value : layout) stride += SizeOf[static_cast<int>(value.form)];
}

std::shared_ptr<Mesh> Mesh::Cube() {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.0f, 1.0f}) {
            glm::vec3 normal(0), up(0);
            normal[axis] = side;
            // The top and bottom faces need another up than y, which would be parallel to their
            // normal and give a `right` of length 0.
            up[axis == 1 ? 2 : 1] = 1;
            AddFace(vertices, indices, normal * 0.5f, normal, up);
        }
    auto mesh = std::make_shared<Mesh>("Cube");
    mesh->Set(vertices, indices);
    return mesh;
}

std::shared_ptr<Mesh> Mesh::Quad() {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    AddFace(vertices, indices, {0, 0, 0}, {0, 0, -1}, {0, 1, 0});
    auto mesh = std::make_shared<Mesh>("Quad");
    mesh->Set(vertices, indices);
    return mesh;
}

void Mesh::Resize(uint32_t vertexCount, uint32_t indexCount) {
    if (vertexCount > MostVertices) throw std::length_error("Mesh \"" + name + "\" has too many vertices");
    vertices.resize(size_t(vertexCount) * stride);
    indices.resize(indexCount);
    rangeFirst = 0;
    rangeCount = indexCount;
}

void Mesh::WriteVertices(uint32_t first, std::span<const std::byte> bytes, size_t size) {
    const size_t start = size_t(first) * stride;
    // Only the size of a vertex is compared. Whether its fields are in the order of the layout is
    // up to the caller.
    if (size != stride || start + bytes.size() > vertices.size())
        throw std::out_of_range("Mesh \"" + name + "\": these vertices don't fit");
    std::ranges::copy(bytes, vertices.begin() + static_cast<ptrdiff_t>(start));
    // Counted in vertices, not bytes; for the index buffer, in indices.
    vertexBuffer.changed.Add(first, first + static_cast<uint32_t>(bytes.size() / stride));
    ++writes;
}

void Mesh::WriteIndices(uint32_t first, std::span<const uint16_t> values) {
    if (first + values.size() > indices.size())
        throw std::out_of_range("Mesh \"" + name + "\": these indices don't fit");
    std::ranges::copy(values, indices.begin() + first);
    indexBuffer.changed.Add(first, first + static_cast<uint32_t>(values.size()));
}

void Mesh::Set(std::span<const MeshVertex> newVertices, std::span<const uint16_t> newIndices) {
    // Comes first, as the writes don't enlarge anything; the bounds come last, as they are read
    // from the new vertices.
    Resize(static_cast<uint32_t>(newVertices.size()), static_cast<uint32_t>(newIndices.size()));
    WriteVertices(0, newVertices);
    WriteIndices(0, newIndices);
    FitBounds();
}

std::span<const MeshVertex> Mesh::Vertices() const {
    // Bytes in another layout can't be read as MeshVertex, even if the size is the same.
    if (!std::ranges::equal(layout, MeshVertex::Layout)) return {};
    return {reinterpret_cast<const MeshVertex*>(vertices.data()), VertexCount()};
}

void Mesh::SetRange(uint32_t firstIndex, uint32_t count) {
    if (firstIndex + count > IndexCount()) throw std::out_of_range("Mesh \"" + name + "\": there is no such range");
    rangeFirst = firstIndex;
    rangeCount = count;
}

void Mesh::FitBounds() {
    // What a mesh without vertices keeps: a box of size 0 at the origin.
    bounds = {};
    for (size_t at = 0; at < vertices.size(); at += stride) {
        glm::vec3 position;
        std::memcpy(&position, &vertices[at], sizeof position);
        // The first vertex starts the box. Growing it from the zeros above would always include
        // the origin: vertices at x = 5 and 7 would span 0 to 7.
        bounds = at == 0 ? Bounds{position, position}
                         : Bounds{glm::min(bounds.min, position), glm::max(bounds.max, position)};
    }
}

}  // namespace engine
