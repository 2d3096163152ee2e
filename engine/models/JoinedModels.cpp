/*
 * Gathers many renderers into a few meshes and keeps these in step with the originals. Join sorts
 * models into groups that can be drawn alike, and Add reserves each one a fixed range of vertices
 * and indices. MeshFor then compares every part with what was last written and rewrites just those
 * that differ, already placed in the world and tinted. Lines are instead collected afresh on each
 * call, because their own meshes depend on the view.
 */
#include "models/JoinedModels.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <limits>

#include "core/Node.h"

namespace engine {

REGISTER(JoinedModels, JoinedLines)

namespace {

// Indices have 16 bits, so the last vertex they can reach is 65535.
constexpr uint32_t MostVertices = 65536;
constexpr PropertyId BaseColorId = "_BaseColor";

// The colours of a tinted model as its shader would mix them: what is clear takes no tint.
std::optional<glm::vec3> TintOf(const Visual& model) {
    // Fewer than three numbers means that the model has no tint of its own.
    const auto tint = model.properties.Values(BaseColorId, ShaderProperty::Type::Vector);
    return tint.size() < 3 ? std::nullopt : std::optional(glm::vec3(tint[0], tint[1], tint[2]));
}

Color Tinted(Color color, glm::vec3 tint) {
    const glm::vec4 own = color.ToVector();
    // The vertex's alpha says how much tint it takes: at 1 a red of 0.5 under a tint of 0.4
    // becomes 0.2, at 0 it stays 0.5. The alpha is then written as 0, because the tint is now in
    // the colour and must not be mixed in again.
    return Color::From({glm::vec3(own) * glm::mix(glm::vec3(1), tint, own.a), 0});
}

}  // namespace

void JoinedModels::Join(std::span<Node* const> roots, Node& parent) {
    std::vector<JoinedModels*> meshes;
    const auto join = [&](MeshRenderer& model) {
        if (!model.mesh || model.mesh->Vertices().empty()) return;
        const auto found = std::ranges::find_if(meshes, [&](JoinedModels* one) { return one->Takes(model); });
        // The first mesh with room is used, so a small model can still fill up an earlier mesh
        // after a larger one had to open a new one.
        if (found != meshes.end()) return (*found)->Add(model);
        meshes.push_back(&parent.AddChild("joined").Add<JoinedModels>());
        meshes.back()->Add(model);
    };
    for (Node* root : roots) root->EachInSubtree<MeshRenderer>(join);
}

// The joined mesh is drawn with one set of these values, so a model that differs in one of them
// needs another mesh.
bool JoinedModels::Takes(const MeshRenderer& model) const {
    return material == model.material && state == model.state && order == model.order && layer == model.layer &&
           castsShadows == model.castsShadows && receivesShadows == model.receivesShadows &&
           properties.Has(BaseColorId) == model.properties.Has(BaseColorId) &&
           mesh.VertexCount() + model.mesh->VertexCount() <= MostVertices;
}

void JoinedModels::Add(MeshRenderer& model) {
    if (parts.empty()) {
        material = model.material;
        properties = model.properties;
        if (properties.Has(BaseColorId)) properties.Set(BaseColorId, glm::vec4(1));  // the vertices have their own
        state = model.state;
        order = model.order;
        layer = model.layer;
        castsShadows = model.castsShadows;
        receivesShadows = model.receivesShadows;
    }
    const uint32_t firstVertex = mesh.VertexCount(), firstIndex = mesh.IndexCount();
    std::vector<uint16_t> indices(model.mesh->Indices().begin(), model.mesh->Indices().end());
    // The model's indices count from its own first vertex: in a part that begins at vertex 24,
    // index 3 becomes 27. Takes has made sure that the sum fits into 16 bits.
    for (uint16_t& index : indices) index = static_cast<uint16_t>(index + firstVertex);
    mesh.Resize(firstVertex + model.mesh->VertexCount(), firstIndex + model.mesh->IndexCount());
    mesh.WriteIndices(firstIndex, indices);
    parts.push_back({&model, firstVertex, model.mesh->VertexCount()});
    // The placement is still 0 here, so this fills the range with points. The first MeshFor that
    // finds the model running puts the real vertices in.
    Write(parts.back());
    model.isDrawnByAnother = true;
}

Mesh* JoinedModels::MeshFor(const CameraView&) {
    bool isChanged = false;
    for (Part& part : parts) {
        const bool isSeen = part.model && part.model->Running();
        const glm::mat4 placement = isSeen ? part.model->node.ToWorld() : glm::mat4(0);
        // A hidden model keeps its old tint, so that after the one rewrite that collapses it, it
        // compares equal and costs nothing more.
        const auto tint = isSeen ? TintOf(*part.model) : part.tint;
        if (part.placement == placement && part.tint == tint) continue;
        part.placement = placement;
        part.tint = tint;
        Write(part);
        isChanged = true;
    }
    if (isChanged) FitBounds();
    return &mesh;
}

// None as soon as one of them is not measured.
void JoinedModels::FitBounds() {
    // Begins inside out, so that the first part measured replaces both corners. Two cubes 1 across
    // at x 50 and 52 give 49.5 to 52.5.
    constexpr float Far = std::numeric_limits<float>::max();
    Mesh::Bounds all{glm::vec3(Far), glm::vec3(-Far)};
    for (const Part& part : parts) {
        if (part.placement == glm::mat4(0)) continue;
        const auto [low, high] = part.model->WorldBounds();
        if (low == high) return mesh.SetBounds({});
        all = {glm::min(all.min, low), glm::max(all.max, high)};
    }
    // Still inside out when no part was seen, and then the mesh gets empty bounds.
    mesh.SetBounds(all.min.x <= all.max.x ? all : Mesh::Bounds());
}

// One that is not seen is a single point.
void JoinedModels::Write(const Part& part) {
    // Every vertex at the origin: the triangles have no area and draw nothing, while the range
    // keeps its length and the other parts their places.
    written.assign(part.vertexCount, {});
    if (part.placement != glm::mat4(0)) {
        const glm::mat3 axes(part.placement);  // and as every mesh's shader turns normals
        // The cross products keep normals upright on their faces under uneven scale. Stretched by
        // 2 along x, the normal (1, 1, 0) becomes (1, 2, 0), whereas the plain matrix would give
        // (2, 1, 0). The length is not restored here.
        const glm::mat3 upright(glm::cross(axes[1], axes[2]), glm::cross(axes[2], axes[0]),
                                glm::cross(axes[0], axes[1]));
        std::ranges::transform(part.model->mesh->Vertices(), written.begin(), [&](MeshVertex vertex) {
            vertex.position = part.placement * glm::vec4(vertex.position, 1);
            vertex.normal = upright * vertex.normal;
            if (part.tint) vertex.color = Tinted(vertex.color, *part.tint);
            return vertex;
        });
    }
    mesh.WriteVertices(part.firstVertex, std::span<const MeshVertex>(written));
}

// ---- Lines

void JoinedLines::Add(LineRenderer& line) {
    if (lines.empty()) {
        material = line.material;
        properties = line.properties;
        properties.Set(BaseColorId, glm::vec4(1));
        state = line.state;
        order = line.order;
        castsShadows = receivesShadows = false;
    }
    lines.emplace_back(&line);
    line.isDrawnByAnother = true;
}

Mesh* JoinedLines::MeshFor(const CameraView& view) {
    // The last vertices are kept for the comparison below, which spares the upload when nothing
    // has moved.
    const std::vector<MeshVertex> before = std::exchange(vertices, {});
    indices.clear();
    for (const auto& line : lines) {
        // A line that is gone, not running or without a mesh for this view is left out, so the
        // vertices of those after it move up.
        const Mesh* own = line && line->Running() ? line->MeshFor(view) : nullptr;
        if (!own) continue;
        const size_t first = vertices.size();
        for (const uint16_t index : own->Indices()) indices.push_back(static_cast<uint16_t>(first + index));
        for (MeshVertex vertex : own->Vertices()) {
            // A line without a tint is mixed with white, which keeps its colour but clears the
            // alpha as for the others.
            vertex.color = Tinted(vertex.color, TintOf(*line).value_or(glm::vec3(1)));
            vertices.push_back(vertex);
        }
    }
    const auto isSame = [](const MeshVertex& one, const MeshVertex& other) {
        return one.position == other.position && one.color == other.color;
    };
    if (!std::ranges::equal(before, vertices, isSame)) mesh.Set(vertices, indices);
    return indices.empty() ? nullptr : &mesh;
}

}  // namespace engine
