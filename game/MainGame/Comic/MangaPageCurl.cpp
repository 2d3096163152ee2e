/*
 * Rolls a page up along a fold by bending the meshes of its graphics, and draws the paper's
 * reverse. SetCurl on the front either has the graphic rebuilt, whereupon Modify cuts its mesh
 * into strips, or marks it dirty, whereupon OnLateUpdate bends the strips it already has. PageFold
 * supplies the geometry in the page's own coordinates, so vertices go there and back through
 * ToPage. The back has no source mesh and builds its sheet anew whenever its curl changes.
 */
#include "MainGame/Comic/MangaPageCurl.h"
#include "core/Changes.h"

#include <algorithm>
#include <cmath>
#include <glm/matrix.hpp>

namespace MainGame {

REGISTER(MangaPageCurlEffect, MangaPageCurlBack)

namespace {

constexpr size_t MostVertices = 65536;  // of a mesh with indices

// Without indices, four vertices in a row make a quad, split along its first and third corner: 8
// vertices give 4 triangles. An incomplete rest is ignored.
template <class Visit>
void EachTriangle(const DrawMesh& mesh, const Visit& visit) {
    const auto& at = mesh.vertices;
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        visit(Polygon{at[mesh.indices[i]], at[mesh.indices[i + 1]], at[mesh.indices[i + 2]]});
    for (size_t i = 0; mesh.indices.empty() && i + 3 < at.size(); i += 4) {
        visit(Polygon{at[i], at[i + 1], at[i + 2]});
        visit(Polygon{at[i], at[i + 2], at[i + 3]});
    }
}

// Joins a convex polygon's corners to its first one: 5 corners starting at vertex 10 give the
// triangles 10-11-12, 10-12-13 and 10-13-14. A polygon that would pass the limit is left out
// whole, because its 16-bit indices would wrap round.
void AddFan(DrawMesh& mesh, std::span<const DrawVertex> corners) {
    const size_t first = mesh.vertices.size();
    if (corners.size() < 3 || first + corners.size() > MostVertices) return;
    mesh.vertices.insert(mesh.vertices.end(), corners.begin(), corners.end());
    for (size_t k = first + 1; k + 1 < mesh.vertices.size(); ++k)
        mesh.AddTriangle(static_cast<uint16_t>(first), static_cast<uint16_t>(k), static_cast<uint16_t>(k + 1));
}

glm::vec3 Moved(const glm::mat4& by, glm::vec3 point) {
    return by * glm::vec4(point, 1);
}

// Darkest where the sheet stands on edge.
Color Shaded(Color color, float facing) {
    // Facing 1 keeps the full colour, 0 leaves 0.6 of it, and -1, the side turned away, 0.88.
    const float light = (0.6f + 0.4f * std::abs(facing)) * (facing < 0 ? 0.88f : 1);
    for (uint8_t* channel : {&color.red, &color.green, &color.blue}) *channel = static_cast<uint8_t>(*channel * light);
    return color;
}

}  // namespace

// ---- The front

void MangaPageCurlEffect::SetCurl(Node& page, const Curl& wanted) {
    // Asked before `curl` and `viewport` change, so that the start and the end of a turn can be
    // told from its middle.
    const bool wasTurning = Turning();
    const Curl before = std::exchange(curl, wanted);
    viewport = &page;
    dirty |= before != curl;
    const bool otherStrips = before.direction != curl.direction || before.segments != curl.segments;
    // Progress alone needs no new cut: the strips stay the same, and only the bending differs.
    if (wasTurning != Turning() || (wasTurning && otherStrips)) CutAgain();
}

void MangaPageCurlEffect::CutAgain() {
    if (auto* graphic = node.Get<Graphic>()) graphic->Rebuild();
}

glm::mat4 MangaPageCurlEffect::ToPage() const {
    return glm::inverse(viewport->ToWorld()) * node.ToWorld();
}

void MangaPageCurlEffect::Modify(DrawMesh& mesh, size_t index) {
    if (!Turning()) return;
    if (index >= pieces.size()) pieces.resize(index + 1);
    Cut(mesh, pieces[index]);
    Deform(pieces[index]);
    mesh = pieces[index].deformed;
}

void MangaPageCurlEffect::OnLateUpdate() {
    // The flag is cleared even when nothing turns. Several SetCurl calls in a frame cost one
    // deformation.
    if (!std::exchange(dirty, false) || !Turning()) return;
    auto* graphic = node.Get<Graphic>();
    for (size_t index = 0; graphic && index < pieces.size(); ++index) {
        Deform(pieces[index]);
        graphic->ShowMesh(index, pieces[index].deformed);
    }
}

// What lies outside of the page is cut off: the roll would bring it into view.
void MangaPageCurlEffect::Cut(const DrawMesh& mesh, Piece& piece) const {
    const Box page = viewport->Area();
    const PageFold fold(page, curl);
    const glm::mat4 toPage = ToPage();
    // A span of 1000 in 20 strips gives a width of 50. The lower bound of 1 keeps the division
    // below from blowing up on a tiny page.
    const float width = std::max(fold.Span() / static_cast<float>(fold.Strips()), 1.0f);
    const auto strip = [&](glm::vec3 at) { return fold.Project(Moved(toPage, at)) / width; };
    piece.deformed.Clear();
    EachTriangle(mesh, [&](const Polygon& triangle) {
        const Polygon inside =
            triangle.Between(page.min.x, page.max.x, [&](glm::vec3 at) { return Moved(toPage, at).x; })
                .Between(page.min.y, page.max.y, [&](glm::vec3 at) { return Moved(toPage, at).y; });
        // Corners between strip 2.3 and 4.1 are cut into the strips 2, 3 and 4. A triangle wholly
        // off the page has no corners, and these starting values then keep the loop from running.
        float first = INFINITY, last = -INFINITY;
        for (const DrawVertex& corner : inside.Corners()) {
            first = std::min(first, std::floor(strip(corner.position)));
            last = std::max(last, strip(corner.position));
        }
        for (float j = first; j <= last; ++j) AddFan(piece.deformed, inside.Between(j, j + 1, strip).Corners());
    });
    // The flat copy has as many vertices as `deformed`, which lets Deform write by index and leave
    // the triangles alone.
    piece.source = piece.deformed.vertices;
}

void MangaPageCurlEffect::Deform(Piece& piece) const {
    const PageFold fold(viewport->Area(), curl);
    const glm::mat4 toPage = ToPage(), toOwn = glm::inverse(toPage);
    for (size_t i = 0; i < piece.source.size(); ++i) {
        // Starts from the flat vertex each time; otherwise bending and shading would add up from
        // frame to frame.
        DrawVertex& vertex = piece.deformed.vertices[i] = piece.source[i];
        const glm::vec3 onPage = Moved(toPage, vertex.position);
        if (!fold.Lifts(onPage)) continue;
        const PageFold::Bent bent = fold.Bend(onPage);
        vertex.position = Moved(toOwn, bent.position);
        vertex.color = Shaded(vertex.color, bent.facing);
    }
}

// ---- The back

void MangaPageCurlBack::SetCurl(const Curl& wanted) {
    node.SetActive(wanted.progress > 0);
    // While hidden, `curl` keeps its last visible value, and the next turn is compared with that.
    if (wanted.progress > 0 && Changes(curl, wanted)) Rebuild();
}

// Every strip takes two quads, for its six corners at most, also while it does not show yet: a mesh that keeps its size
// leaves the order of drawing alone.
void MangaPageCurlBack::Build(DrawMesh& mesh) {
    const Box page = node.Area();
    const PageFold fold(page, curl);
    const auto at = [&](float x, float y) { return DrawVertex{.position = {page.At({x, y}), 0}}; };
    const Polygon sheet{at(0, 0), at(0, 1), at(1, 1), at(1, 0)};
    const float width = fold.Span() / static_cast<float>(fold.Strips());
    for (float i = 0; i < static_cast<float>(fold.Strips()); ++i) {
        // Where the top of the roll lies beyond a strip's far edge, the range is empty and the
        // strip has no corners.
        const Polygon strip = sheet.Between(std::max(fold.TopOfRoll(), width * i), width * (i + 1),
                                            [&](glm::vec3 point) { return fold.Project(point); });
        const auto corners = strip.Corners();
        // Two quads, 0-1-2-3 and 0-3-4-5, cover a hexagon. With four corners the indices 4 and 5
        // fall back to 3, and the second quad collapses to nothing.
        for (const size_t k : {0, 1, 2, 3, 0, 3, 4, 5}) {
            DrawVertex& vertex = mesh.vertices.emplace_back();
            // The vertex stays in the mesh at its default, which keeps the count at 8 for each
            // strip.
            if (corners.empty()) continue;
            const PageFold::Bent bent = fold.Bend(corners[std::min(k, corners.size() - 1)].position);
            const float light = 0.68f + 0.26f * std::abs(bent.facing);
            vertex.position = bent.position;
            vertex.color = Color::From({light, 0.99f * light, 0.96f * light, 1});
        }
    }
    Show(0, mesh, nullptr);
}

}  // namespace MainGame
