/*
 * Keeps meshes, placements and clip regions in shared arrays addressed by slot; DrawItem and
 * ClipRegion are handles that own one slot each and give it back when destroyed. Their setters
 * write into those arrays, mark the touched ranges of vertices, owners and placements as changed,
 * and raise a flag on the list that holds the item or region: changed for its order, looksChanged
 * for its appearance, clipsMoved for its clips. Nothing is sorted or sent here. Freed slots and
 * vertex blocks go onto free lists and are taken from there before the arrays grow.
 */
#include <algorithm>
#include <bit>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>
#include <glm/vector_relational.hpp>
#include <limits>
#include <stdexcept>

#include "graphics/DrawList.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/gpu/DrawData.h"

// What there is to draw: items with their meshes and looks, and clip regions, in one pool for all lists.
namespace engine {

// --- Meshes

void DrawMesh::AddQuad(const Rect& place, const Rect& uv, Color color) {
    const auto first = static_cast<uint16_t>(vertices.size());
    vertices.push_back({{place.min, 0}, color, uv.min});
    vertices.push_back({{place.min.x, place.max.y, 0}, color, {uv.min.x, uv.max.y}});
    vertices.push_back({{place.max, 0}, color, uv.max});
    vertices.push_back({{place.max.x, place.min.y, 0}, color, {uv.max.x, uv.min.y}});
    // A mesh that has no indices so far stays without them and gains only the four corners. Once
    // it has triangles, each further quad must add its own two, which share the diagonal from min
    // to max.
    if (indices.empty()) return;
    AddTriangle(first, first + 1, first + 2);
    AddTriangle(first, first + 2, first + 3);
}

void DrawMesh::AddTriangle(uint16_t first, uint16_t second, uint16_t third) {
    indices.insert(indices.end(), {first, second, third});
}

// Cuts the place into three by three quads, so that the borders keep their size while the middle
// stretches. When the borders do not fit, both axes shrink by the same factor and corners keep
// their proportions: borders of 20 and 20 in a width of 30 give 0.75, so each becomes 15 wide. The
// uv borders are not shrunk. Bottom lies at min.y and top at max.y.
void DrawMesh::AddNineSlice(const Rect& place, const Insets& border, const Rect& uv, const Insets& uvBorder,
                            Color color) {
    const glm::vec2 size = place.Size();
    const glm::vec2 fixed(border.left + border.right, border.top + border.bottom);
    const float shrink = std::min({1.0f, fixed.x > 0 ? size.x / fixed.x : 1, fixed.y > 0 ? size.y / fixed.y : 1});
    const float x[] = {place.min.x, place.min.x + border.left * shrink, place.max.x - border.right * shrink,
                       place.max.x};
    const float y[] = {place.min.y, place.min.y + border.bottom * shrink, place.max.y - border.top * shrink,
                       place.max.y};
    const float u[] = {uv.min.x, uv.min.x + uvBorder.left, uv.max.x - uvBorder.right, uv.max.x};
    const float v[] = {uv.min.y, uv.min.y + uvBorder.bottom, uv.max.y - uvBorder.top, uv.max.y};
    // Columns and rows without extent are left out, such as those of a zero border or of a middle
    // that the shrunken borders have used up.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            if (x[column + 1] > x[column] && y[row + 1] > y[row])
                AddQuad({{x[column], y[row]}, {x[column + 1], y[row + 1]}},
                        {{u[column], v[row]}, {u[column + 1], v[row + 1]}}, color);
}

// --- The pool

DrawPool::DrawPool() : data(std::make_shared<DrawPoolData>()) {}

DrawPoolData::DrawPoolData() {
    // More than any screen needs: room that is not used costs nothing, and a move to a larger one costs a frame.
    constexpr size_t ManyItems = 1 << 14, ManyVertices = 1 << 18;
    items.reserve(ManyItems);
    placements.reserve(ManyItems);
    vertices.reserve(ManyVertices);
    vertexSlots.reserve(ManyVertices);
    // The first slot taken is 0, and it stays taken. With zero rows its placement maps every point
    // to the origin.
    const uint32_t everything = TakeSlot();
    for (glm::vec4& row : placements[everything].rows) row = glm::vec4(0);
}

// An empty free list first gets one new slot at the end of both arrays, so a single path hands out
// new and used slots alike. Items and placements must grow together, as one slot number indexes
// both. The placement is reset here, the item already in FreeSlot.
uint32_t DrawPoolData::TakeSlot() {
    if (freeSlots.empty()) {
        freeSlots.push_back(static_cast<uint32_t>(items.size()));
        items.emplace_back();
        placements.emplace_back();
    }
    const uint32_t slot = freeSlots.back();
    freeSlots.pop_back();
    placements[slot] = {};
    PlacementChanged(slot);
    return slot;
}

void DrawPoolData::FreeSlot(uint32_t slot) {
    Item& item = items[slot];
    // Must come before the reset below, which clears the list that this looks up.
    OrderChanged(item);
    // The room is a power of two, so its count of trailing zeros picks the free list: 4 goes to
    // list 2, 512 to list 9. A room of 0 means that no block was ever taken.
    if (item.vertexRoom) freeVertices[std::countr_zero(item.vertexRoom)].push_back(item.firstVertex);
    if (item.solidCorners != None) freeVertices[std::countr_zero(4u)].push_back(item.solidCorners);
    // The generation outlives the reset and goes up by one, which tells the next use of this slot
    // from the last. Everything else returns to its default, and the material and texture are
    // released.
    item = {.generation = item.generation + 1, .indices = {}, .material = {}, .texture = {}};
    freeSlots.push_back(slot);
}

// Hidden items do not count, and neither do items in no list or in one whose entry is null.
void DrawPoolData::OrderChanged(const Item& item) {
    if (item.list != None && lists[item.list] && !item.hidden) lists[item.list]->changed = true;
}

void DrawPoolData::LooksChanged(uint32_t slot) {
    Item& item = items[slot];
    if (item.list == None || !lists[item.list]) return;
    if (!item.solid.Empty() && std::exchange(item.covers, CoverOf(slot)) != item.covers) OrderChanged(item);
    // An item that was outside and still is changes nothing on the screen, so it asks for no new
    // picture. One that enters or leaves does, which is why the old and the new state are both
    // needed.
    const bool wasOutside = std::exchange(item.outside, IsOutside(slot));
    if (!item.hidden && !(wasOutside && item.outside)) lists[item.list]->looksChanged = true;
}

// Only pictures are looked at: most of what moves by itself is one.
bool DrawPoolData::IsOutside(uint32_t slot) const {
    const Item& item = items[slot];
    const glm::vec2 screen = lists[item.list]->screen;
    // Without a known screen size, or with any other shape than four vertices, the answer is the
    // cautious one: not outside.
    if (screen.x <= 0 || item.vertexCount != 4) return false;
    glm::vec2 low(std::numeric_limits<float>::max()), high = -low;
    for (uint32_t corner = item.firstVertex; corner < item.firstVertex + 4; ++corner) {
        const glm::vec4 point(vertices[corner].position, 1);
        const glm::vec2 place(glm::dot(placements[slot].rows[0], point), glm::dot(placements[slot].rows[1], point));
        low = glm::min(low, place), high = glm::max(high, place);
    }
    constexpr float Reach = 64;  // of shaders that move corners
    // Compares the bounding box of the placed corners, widened by Reach. On a screen 1000 wide, a
    // left edge at 1065 is outside and one at 1064 is not.
    return glm::any(glm::greaterThan(low, screen + Reach)) || glm::any(glm::lessThan(high, glm::vec2(-Reach)));
}

void DrawPoolData::PlacementChanged(uint32_t slot) {
    placementTexture.changed.Add(slot, slot + 1);
    LooksChanged(slot);
}

// Tells whether the solid part spans the whole screen, and how opaque it is there. Callers must
// make sure that the item is in a living list, because its screen is read at once.
DrawPoolData::Item::Cover DrawPoolData::CoverOf(uint32_t slot) const {
    const Item& item = items[slot];
    const glm::vec2 screen = lists[item.list]->screen;
    const Placement& placement = placements[slot];
    if (item.solid.Empty() || screen.x <= 0 || item.vertexCount == 0) return Item::Cover::None;
    const auto [low, high] = item.solid;
    constexpr float Nearly = 0.01f;  // of a pixel
    for (int axis = 0; axis < 2; ++axis) {
        const glm::vec4& row = placement.rows[axis];
        // Sorted, because a mirrored placement has a negative scale and swaps the edges. With
        // scale 2, shift -10 and a solid part from 0 to 400, the span is -10 to 790, which covers
        // a screen 780 wide. A share of the other axis means rotation or skew, and then the part
        // never counts as covering.
        const auto [left, right] = std::minmax({row[axis] * low[axis] + row.w, row[axis] * high[axis] + row.w});
        if (row[1 - axis] != 0 || left > Nearly || right < screen[axis] - Nearly) return Item::Cover::None;
    }
    return placement.alpha >= 1 ? Item::Cover::Hides : item.plain ? Item::Cover::Veils : Item::Cover::None;
}

// The room must be a power of two, since blocks are kept by its exponent. Growing may move the
// vertices, so pointers into them do not survive this call; vertexSlots keeps the same length.
uint32_t DrawPoolData::TakeVertices(uint32_t room) {
    auto& free = freeVertices[std::countr_zero(room)];
    if (free.empty()) {
        free.push_back(static_cast<uint32_t>(vertices.size()));
        vertices.resize(vertices.size() + room);
        vertexSlots.resize(vertices.size());
    }
    const uint32_t first = free.back();
    free.pop_back();
    return first;
}

void DrawPoolData::SetMesh(uint32_t slot, const DrawMesh& mesh) {
    if (!mesh.indices.empty() && mesh.vertices.size() > 65536)
        throw std::length_error("DrawItem: a mesh with indices has at most 65,536 vertices");
    Item& item = items[slot];
    const auto count = static_cast<uint32_t>(mesh.vertices.size());
    // Compared before anything is overwritten. With the same count and indices, new positions or
    // colors only need an upload and the list keeps its order.
    bool sameTriangles = item.vertexCount == count && item.indices == mesh.indices;
    if (count > item.vertexRoom) {
        if (item.vertexRoom) freeVertices[std::countr_zero(item.vertexRoom)].push_back(item.firstVertex);
        // Rounding up leaves space to grow in place: 5 vertices get room for 8, 400 get 512. A
        // smaller mesh later keeps the block.
        item.vertexRoom = std::max(4u, std::bit_ceil(count));
        item.firstVertex = TakeVertices(item.vertexRoom);
        std::fill_n(vertexSlots.begin() + item.firstVertex, item.vertexRoom, slot);
        vertexSlotBuffer.changed.Add(item.firstVertex, item.firstVertex + item.vertexRoom);
        // The block has moved, so the list must be sorted again even if the triangles are equal.
        sameTriangles = false;
    }
    std::ranges::copy(mesh.vertices, vertices.begin() + item.firstVertex);
    vertexBuffer.changed.Add(item.firstVertex, item.firstVertex + count);
    item.vertexCount = count;
    ++meshesRebuilt;
    if (!sameTriangles) {
        item.indices = mesh.indices;
        OrderChanged(item);
    }
    LooksChanged(slot);
}

void DrawPoolData::SetSolid(uint32_t slot, const Rect& part) {
    Item& item = items[slot];
    if (item.solid == part || (item.solid.Empty() && part.Empty())) return;
    const bool wasThere = !item.solid.Empty();
    item.solid = part;
    // True only when a solid part appears or disappears; a mere change of its size does not touch
    // the order by itself.
    if (wasThere == part.Empty()) OrderChanged(item);
    if (item.solidCorners == None) {
        item.solidCorners = TakeVertices(4);
        std::fill_n(vertices.begin() + item.solidCorners, 4, DrawVertex());  // all in the same layer
        std::fill_n(vertexSlots.begin() + item.solidCorners, 4, slot);
        vertexSlotBuffer.changed.Add(item.solidCorners, item.solidCorners + 4);
    }
    // A little less, so that no pixel of its edge is taken for hidden which the item itself leaves open.
    constexpr float Edge = 0.5f;
    // The quarter keeps thin parts from turning inside out: 100 x 1 loses 0.25 on each side and
    // stays 99.5 x 0.5.
    const Rect inner = part.Grown(-std::min({Edge, part.Size().x / 4, part.Size().y / 4}));
    // Fetched only now, as TakeVertices above may have moved the array.
    DrawVertex* corners = &vertices[item.solidCorners];
    corners[0].position = {inner.min, 0};
    corners[1].position = {inner.min.x, inner.max.y, 0};
    corners[2].position = {inner.max, 0};
    corners[3].position = {inner.max.x, inner.min.y, 0};
    vertexBuffer.changed.Add(item.solidCorners, item.solidCorners + 4);
    LooksChanged(slot);
}

// The layer travels in uv.x of the four solid corners. They are always written together, so the
// first one speaks for all. The item must already have solid corners.
void DrawPoolData::SetLayer(const Item& item, uint32_t layer) {
    DrawVertex* corners = &vertices[item.solidCorners];
    if (corners->uv.x == static_cast<float>(layer)) return;
    for (int corner = 0; corner < 4; ++corner) corners[corner].uv.x = static_cast<float>(layer);
    vertexBuffer.changed.Add(item.solidCorners, item.solidCorners + 4);
}

// --- Items and regions

DrawItem::DrawItem(const DrawPool& pool) : data(pool.data), slot(data->TakeSlot()) {}

DrawItem::DrawItem(DrawItem&& other) noexcept {
    *this = std::move(other);
}

// Swapping hands the old slot to the other item, which frees it when it is destroyed.
DrawItem& DrawItem::operator=(DrawItem&& other) noexcept {
    std::swap(data, other.data);
    std::swap(slot, other.slot);
    return *this;
}

DrawItem::~DrawItem() {
    // An item that was moved from may hold no data and then has no slot to free.
    if (data) data->FreeSlot(slot);
}

void DrawItem::SetMesh(const DrawMesh& mesh) {
    data->SetMesh(slot, mesh);
}

void DrawItem::SetMaterial(std::shared_ptr<Material> material) {
    auto& item = data->items[slot];
    if (item.material == material) return;
    item.material = std::move(material);
    data->OrderChanged(item);
}

void DrawItem::SetTexture(std::shared_ptr<Texture> texture) {
    auto& item = data->items[slot];
    if (item.texture == texture) return;
    item.texture = std::move(texture);
    data->OrderChanged(item);
}

void DrawItem::SetNeedsTexture(bool value) {
    auto& item = data->items[slot];
    if (item.needsTexture == value) return;
    item.needsTexture = value;
    data->OrderChanged(item);
}

void DrawItem::SetSolid(const Rect& part) {
    data->SetSolid(slot, part);
}

void DrawItem::SetPlain(bool value) {
    auto& item = data->items[slot];
    if (item.plain == value) return;
    item.plain = value;
    data->OrderChanged(item);
}

void DrawItem::SetPlacement(const glm::mat4& toList) {
    Placement& placement = data->placements[slot];
    // glm stores columns, so the transpose makes each vector a row with the shift in w. Only three
    // rows are kept; the fourth is neither compared nor stored.
    const glm::mat4 rows = glm::transpose(toList);
    if (placement.rows[0] == rows[0] && placement.rows[1] == rows[1] && placement.rows[2] == rows[2]) return;
    for (int row = 0; row < 3; ++row) placement.rows[row] = rows[row];
    data->PlacementChanged(slot);
}

void DrawItem::SetAlpha(float alpha) {
    Placement& placement = data->placements[slot];
    if (placement.alpha == alpha) return;
    placement.alpha = alpha;
    data->PlacementChanged(slot);
}

void DrawItem::SetTint(Color tint) {
    Placement& placement = data->placements[slot];
    // Three bytes fit a float exactly, as 16,777,215 is below 2^24. Red 255, green 128 and blue 0
    // give 16,744,448. The alpha of the tint is ignored.
    const auto value = static_cast<float>(tint.red << 16 | tint.green << 8 | tint.blue);
    if (placement.tint == value) return;
    placement.tint = value;
    data->PlacementChanged(slot);
}

ClipRegion::ClipRegion(const DrawPool& pool) : data(pool.data) {
    if (data->freeRegions.empty()) {
        data->freeRegions.push_back(static_cast<uint32_t>(data->regions.size()));
        data->regions.emplace_back();
    }
    slot = data->freeRegions.back();
    data->freeRegions.pop_back();
}

ClipRegion::ClipRegion(ClipRegion&& other) noexcept {
    *this = std::move(other);
}

ClipRegion& ClipRegion::operator=(ClipRegion&& other) noexcept {
    std::swap(data, other.data);
    std::swap(slot, other.slot);
    return *this;
}

ClipRegion::~ClipRegion() {
    if (!data) return;
    auto& region = data->regions[slot];
    // Has to run before the reset, which forgets the list.
    if (region.list != DrawPoolData::None && data->lists[region.list]) data->lists[region.list]->changed = true;
    region = {.generation = region.generation + 1, .rect = {}};
    data->freeRegions.push_back(slot);
}

void ClipRegion::Set(const Rect& rect, const glm::mat4& toList) {
    auto& region = data->regions[slot];
    if (region.rect == rect && region.toList == toList) return;
    region.rect = rect;
    region.toList = toList;
    // The new values are stored in any case; only a visible region in a living list has to report
    // that it moved.
    if (region.list == DrawPoolData::None || !data->lists[region.list] || region.hidden) return;
    data->lists[region.list]->clipsMoved = true;
}

}  // namespace engine
