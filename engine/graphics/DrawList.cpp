#include "graphics/DrawList.h"

#include <algorithm>
#include <bit>
#include <glm/geometric.hpp>
#include <glm/mat3x3.hpp>
#include <glm/matrix.hpp>
#include <glm/vector_relational.hpp>
#include <limits>
#include <stdexcept>

#include "core/Changes.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/gpu/DrawData.h"

namespace engine {

// --- Meshes

void DrawMesh::AddQuad(const Rect& place, const Rect& uv, Color color) {
    const auto first = static_cast<uint16_t>(vertices.size());
    vertices.push_back({{place.min, 0}, color, uv.min});
    vertices.push_back({{place.min.x, place.max.y, 0}, color, {uv.min.x, uv.max.y}});
    vertices.push_back({{place.max, 0}, color, uv.max});
    vertices.push_back({{place.max.x, place.min.y, 0}, color, {uv.max.x, uv.min.y}});
    if (indices.empty()) return;
    AddTriangle(first, first + 1, first + 2);
    AddTriangle(first, first + 2, first + 3);
}

void DrawMesh::AddTriangle(uint16_t first, uint16_t second, uint16_t third) {
    indices.insert(indices.end(), {first, second, third});
}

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
    const uint32_t everything = TakeSlot();
    for (glm::vec4& row : placements[everything].rows) row = glm::vec4(0);
}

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
    OrderChanged(item);
    if (item.vertexRoom) freeVertices[std::countr_zero(item.vertexRoom)].push_back(item.firstVertex);
    if (item.solidCorners != None) freeVertices[std::countr_zero(4u)].push_back(item.solidCorners);
    item = {.generation = item.generation + 1, .indices = {}, .material = {}, .texture = {}};
    freeSlots.push_back(slot);
}

void DrawPoolData::OrderChanged(const Item& item) {
    if (item.list != None && lists[item.list] && !item.hidden) lists[item.list]->changed = true;
}

void DrawPoolData::LooksChanged(uint32_t slot) {
    Item& item = items[slot];
    if (item.list == None || !lists[item.list]) return;
    if (!item.solid.Empty() && std::exchange(item.covers, CoverOf(slot)) != item.covers) OrderChanged(item);
    const bool wasOutside = std::exchange(item.outside, IsOutside(slot));
    if (!item.hidden && !(wasOutside && item.outside)) lists[item.list]->looksChanged = true;
}

// Only pictures are looked at: most of what moves by itself is one.
bool DrawPoolData::IsOutside(uint32_t slot) const {
    const Item& item = items[slot];
    const glm::vec2 screen = lists[item.list]->screen;
    if (screen.x <= 0 || item.vertexCount != 4) return false;
    glm::vec2 low(std::numeric_limits<float>::max()), high = -low;
    for (uint32_t corner = item.firstVertex; corner < item.firstVertex + 4; ++corner) {
        const glm::vec4 point(vertices[corner].position, 1);
        const glm::vec2 place(glm::dot(placements[slot].rows[0], point), glm::dot(placements[slot].rows[1], point));
        low = glm::min(low, place), high = glm::max(high, place);
    }
    constexpr float Reach = 64;  // of shaders that move corners
    return glm::any(glm::greaterThan(low, screen + Reach)) || glm::any(glm::lessThan(high, glm::vec2(-Reach)));
}

void DrawPoolData::PlacementChanged(uint32_t slot) {
    placementTexture.changed.Add(slot, slot + 1);
    LooksChanged(slot);
}

DrawPoolData::Item::Cover DrawPoolData::CoverOf(uint32_t slot) const {
    const Item& item = items[slot];
    const glm::vec2 screen = lists[item.list]->screen;
    const Placement& placement = placements[slot];
    if (item.solid.Empty() || screen.x <= 0 || item.vertexCount == 0) return Item::Cover::None;
    const auto [low, high] = item.solid;
    constexpr float Nearly = 0.01f;  // of a pixel
    for (int axis = 0; axis < 2; ++axis) {
        const glm::vec4& row = placement.rows[axis];
        const auto [left, right] = std::minmax({row[axis] * low[axis] + row.w, row[axis] * high[axis] + row.w});
        if (row[1 - axis] != 0 || left > Nearly || right < screen[axis] - Nearly) return Item::Cover::None;
    }
    return placement.alpha >= 1 ? Item::Cover::Hides : item.plain ? Item::Cover::Veils : Item::Cover::None;
}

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
    bool sameTriangles = item.vertexCount == count && item.indices == mesh.indices;
    if (count > item.vertexRoom) {
        if (item.vertexRoom) freeVertices[std::countr_zero(item.vertexRoom)].push_back(item.firstVertex);
        item.vertexRoom = std::max(4u, std::bit_ceil(count));
        item.firstVertex = TakeVertices(item.vertexRoom);
        std::fill_n(vertexSlots.begin() + item.firstVertex, item.vertexRoom, slot);
        vertexSlotBuffer.changed.Add(item.firstVertex, item.firstVertex + item.vertexRoom);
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
    if (wasThere == part.Empty()) OrderChanged(item);
    if (item.solidCorners == None) {
        item.solidCorners = TakeVertices(4);
        std::fill_n(vertices.begin() + item.solidCorners, 4, DrawVertex());  // all in the same layer
        std::fill_n(vertexSlots.begin() + item.solidCorners, 4, slot);
        vertexSlotBuffer.changed.Add(item.solidCorners, item.solidCorners + 4);
    }
    // A little less, so that no pixel of its edge is taken for hidden which the item itself leaves open.
    constexpr float Edge = 0.5f;
    const Rect inner = part.Grown(-std::min({Edge, part.Size().x / 4, part.Size().y / 4}));
    DrawVertex* corners = &vertices[item.solidCorners];
    corners[0].position = {inner.min, 0};
    corners[1].position = {inner.min.x, inner.max.y, 0};
    corners[2].position = {inner.max, 0};
    corners[3].position = {inner.max.x, inner.min.y, 0};
    vertexBuffer.changed.Add(item.solidCorners, item.solidCorners + 4);
    LooksChanged(slot);
}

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

DrawItem& DrawItem::operator=(DrawItem&& other) noexcept {
    std::swap(data, other.data);
    std::swap(slot, other.slot);
    return *this;
}

DrawItem::~DrawItem() {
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
    if (region.list != DrawPoolData::None && data->lists[region.list]) data->lists[region.list]->changed = true;
    region = {.generation = region.generation + 1, .rect = {}};
    data->freeRegions.push_back(slot);
}

void ClipRegion::Set(const Rect& rect, const glm::mat4& toList) {
    auto& region = data->regions[slot];
    if (region.rect == rect && region.toList == toList) return;
    region.rect = rect;
    region.toList = toList;
    if (region.list == DrawPoolData::None || !data->lists[region.list] || region.hidden) return;
    data->lists[region.list]->clipsMoved = true;
}

// --- Recording

DrawList::DrawList(const DrawPool& pool) : data(std::make_unique<DrawListData>(pool)) {}
DrawList::~DrawList() = default;

DrawListData::DrawListData(const DrawPool& pool) : pool(pool), shared(*pool.data), clips(1) {
    const auto free = std::ranges::find(shared.lists, nullptr);
    index = static_cast<uint32_t>(free - shared.lists.begin());
    if (free == shared.lists.end()) shared.lists.push_back(nullptr);
    shared.lists[index] = this;
}

DrawListData::~DrawListData() {
    for (size_t clip = 1; clip < clips.size(); ++clip) shared.FreeSlot(clips[clip].slot);
    shared.lists[index] = nullptr;
}

void DrawList::SetScreen(glm::vec2 size) {
    if (Changes(data->screen, size)) data->changed = true;
}

void DrawList::Begin() {
    data->commands.clear();
    data->changed = true;
}

void DrawList::End() {
    using Step = DrawListData::Step;
    std::vector<Step> open;
    for (const auto& command : data->commands) {
        if (command.step == Step::PushClip || command.step == Step::PushMask) open.push_back(command.step);
        if (command.step != Step::PopClip && command.step != Step::PopMask) continue;
        if (open.empty() || open.back() != (command.step == Step::PopClip ? Step::PushClip : Step::PushMask))
            throw std::logic_error("DrawList: a clip or mask is closed that was not the last to open");
        open.pop_back();
    }
    if (!open.empty()) throw std::logic_error("DrawList: a clip or mask is not closed");
}

void DrawListData::Record(Step step, uint32_t slot, const DrawState& state) {
    auto& item = shared.items[slot];
    if (item.list != index) {
        shared.OrderChanged(item);
        item.build = 0;
    }
    item.list = index;
    item.hidden = false;
    commands.push_back({step, slot, item.generation, state});
}

void DrawList::Draw(const DrawItem& item, const DrawState& state) {
    data->Record(DrawListData::Step::Draw, item.slot, state);
}

void DrawList::PushClip(const ClipRegion& region) {
    auto& shared = data->shared.regions[region.slot];
    shared.list = data->index;
    shared.hidden = false;
    data->commands.push_back({DrawListData::Step::PushClip, region.slot, shared.generation});
}

void DrawList::PopClip() {
    data->commands.push_back({DrawListData::Step::PopClip});
}

void DrawList::PushMask(const DrawItem& item) {
    data->Record(DrawListData::Step::PushMask, item.slot, {});
}

void DrawList::PopMask() {
    data->commands.push_back({DrawListData::Step::PopMask});
}

// --- From the order to draw calls

bool DrawListData::Update() {
    if (clipsMoved && !changed)
        for (size_t index = 1; index < clipCount; ++index) {
            const bool byStencil = clips[index].byStencil;
            Place(clips[index]);
            changed |= clips[index].byStencil != byStencil;
        }
    clipsMoved = false;
    changed |= lateFloor && !lateFloor->IsOnItsWay();
    // A stencil mask that Build makes marks the list once more; it is in the order by then.
    const bool rebuilt = std::exchange(changed, false);
    if (rebuilt) Build();
    changed = false;
    return rebuilt;
}

// The topmost item that hides all before it. Inside of a clip or mask none does, nor without its picture.
size_t DrawListData::FirstSeen() {
    lateFloor = nullptr;
    int depth = 0;
    for (size_t at = commands.size(); at-- > 0;) {
        const Command& command = commands[at];
        if (command.step == Step::PopClip || command.step == Step::PopMask) ++depth;
        if (command.step == Step::PushClip || command.step == Step::PushMask) --depth;
        if (command.step != Step::Draw || depth > 0 || command.state != DrawState()) continue;
        const auto& item = shared.items[command.slot];
        if (item.generation != command.generation || item.list != index ||
            shared.CoverOf(command.slot) != DrawPoolData::Item::Cover::Hides)
            continue;
        if (!item.texture || !item.texture->IsOnItsWay()) return at;
        if (!lateFloor) lateFloor = item.texture;
    }
    return 0;
}

void DrawListData::FindVeils(size_t firstSeen) {
    using Cover = DrawPoolData::Item::Cover;
    veiling.clear();
    const auto isThere = [&](const Command& command) {
        const auto& item = shared.items[command.slot];
        return item.generation == command.generation && item.list == index;
    };
    const auto isFloor = [&](const Command& command) {
        if (command.step != Step::Draw || !isThere(command)) return false;
        const auto& item = shared.items[command.slot];
        return item.covers == Cover::Hides && !(item.texture && item.texture->IsOnItsWay());
    };
    if (firstSeen >= commands.size() || (!liesOverWorld && !isFloor(commands[firstSeen]))) return;
    int depth = 0;
    bool mayVeil = true;  // until something has a state of its own
    for (const Command& command : std::span(commands).subspan(firstSeen)) {
        if (command.step == Step::PushClip || command.step == Step::PushMask) ++depth;
        if (command.step == Step::PopClip || command.step == Step::PopMask) --depth;
        if ((command.step != Step::Draw && command.step != Step::PushMask) || !isThere(command)) continue;
        mayVeil &= command.state == DrawState();
        auto& item = shared.items[command.slot];
        const auto below = static_cast<uint32_t>(veiling.size());
        const bool again = !Changes(item.looked, build);
        if (again && item.veils != below) return veiling.clear();  // it would need two sets of colours
        item.veils = below;
        if (mayVeil && depth == 0 && item.covers == Cover::Veils && below < MostVeils) veiling.push_back(command.slot);
    }
}

// As the shaders lay them over an item of the lowest layer.
glm::vec4 DrawListData::VeilOverWorld() const {
    glm::vec4 all(0);
    for (const glm::vec4& veil : veils) {
        if (veil.y == 0) continue;
        const Placement& about = shared.placements[static_cast<uint32_t>(veil.x)];
        const glm::vec4 color = Color::Hex(static_cast<uint32_t>(about.tint)).ToVector();
        all = all * (1 - about.alpha) + color * about.alpha;
    }
    return all;
}

void DrawListData::Build() {
    indices.clear();
    batches.clear();
    solids.clear();
    veils = {};
    clipCount = 1;
    layer = 0;
    ++build;

    const size_t firstSeen = FirstSeen();
    for (size_t at = 0; at < commands.size(); ++at) {
        const auto& [step, slot, generation, state] = commands[at];
        if (step == Step::PushClip && shared.regions[slot].generation == generation)
            shared.regions[slot].hidden = at < firstSeen;
        if (step != Step::Draw && step != Step::PushMask) continue;
        auto& item = shared.items[slot];
        if (item.generation != generation || item.list != index) continue;
        item.hidden = at < firstSeen;
        item.covers = shared.CoverOf(slot);
    }
    FindVeils(firstSeen);

    // What is open: the clip to return to, and the mask to take away again.
    struct Open {
        uint32_t clip;
        uint32_t mask;
    };
    constexpr uint32_t None = DrawPoolData::None;
    std::vector<Open> opened;
    uint32_t clip = 0;
    size_t level = 0;

    const auto openMask = [&](uint32_t slot) {
        Append(slot, clips[clip], {}, Mask::Open, level);
        ++level;
    };
    for (const Command& command : std::span(commands).subspan(firstSeen)) {
        switch (command.step) {
            case Step::Draw:
                if (shared.items[command.slot].generation == command.generation)
                    Append(command.slot, clips[clip], command.state, Mask::None, level);
                break;
            case Step::PushMask: {
                const bool there = shared.items[command.slot].generation == command.generation;
                opened.push_back({clip, there ? command.slot : None});
                if (there) openMask(command.slot);
                break;
            }
            case Step::PushClip: {
                opened.push_back({clip, None});
                if (shared.regions[command.slot].generation != command.generation) break;
                if (clipCount == clips.size()) clips.push_back({.slot = shared.TakeSlot(), .rect = {}, .mask = {}});
                Clip& next = clips[clipCount];
                next.region = command.slot;
                next.parent = clip;
                Place(next);
                if (next.byStencil) {
                    opened.back().mask = next.mask.slot;
                    openMask(next.mask.slot);
                }
                clip = static_cast<uint32_t>(clipCount++);
                break;
            }
            case Step::PopMask:
            case Step::PopClip:
                clip = opened.back().clip;
                if (opened.back().mask != None) {
                    Append(opened.back().mask, clips[clip], {}, Mask::Close, level);
                    --level;
                }
                opened.pop_back();
                break;
        }
    }
    firstSolid = static_cast<uint32_t>(indices.size());
    indices.insert(indices.end(), solids.begin(), solids.end());
}

// Nothing lies below the floor of a screen, unless the world does.
void DrawListData::AddSolid(const DrawPoolData::Item& item) {
    if (!liesOverWorld && batches.empty() && item.covers == DrawPoolData::Item::Cover::Hides) return;
    shared.SetLayer(item, ++layer);
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) solids.push_back(item.solidCorners + corner);
}

std::optional<int> DrawListData::Batch::PlaceFor(Texture* texture, int wanted) const {
    const int room = material ? material->GetShader()->Pictures() : 1;
    const auto fits = [&](int at) { return !(pictured >> at & 1) || pictures[at] == texture; };
    if (wanted >= 0) return fits(wanted) ? std::optional(wanted) : std::nullopt;
    for (int at = 0; at < room; ++at)
        if ((pictured >> at & 1) && pictures[at] == texture) return at;
    for (int at = 0; at < room; ++at)
        if (!(pictured >> at & 1)) return at;
    return std::nullopt;
}

void DrawListData::Append(uint32_t slot, const Clip& clip, const DrawState& state, Mask mask, size_t level) {
    auto& item = shared.items[slot];
    if (item.list != index || item.vertexCount == 0) return;
    Placement& placement = shared.placements[slot];
    const Batch fresh{item.material.get(), state, mask, static_cast<uint8_t>(level)};

    if (state == DrawState() && mask == Mask::None && level == 0 && layer < Placement::MostLayers) {
        if (const auto veil = std::ranges::find(veiling, slot); veil != veiling.end()) {
            veils[veil - veiling.begin()] = {slot, ++layer, 0, 0};
            return;
        }
        if (!item.solid.Empty() && item.covers != DrawPoolData::Item::Cover::Veils) AddSolid(item);
    }

    // An item that is drawn more than once knows its picture by one number.
    const bool again = !Changes(item.build, build);
    int picture = static_cast<int>(placement.picture) % Placement::Layer;
    bool joins = !batches.empty() && batches.back().JoinsWith(fresh);
    if (item.needsTexture) {
        const int wanted = again ? picture : -1;
        auto place = joins ? batches.back().PlaceFor(item.texture.get(), wanted) : std::nullopt;
        joins = place.has_value();
        picture = joins ? *place : std::max(0, wanted);
    }
    // Whatever sets or reads the own bit does so wherever it lies.
    uint32_t own = state.ownBit == DrawState::OwnBit::Ignore ? layer : Placement::MostLayers;
    if (again) own = std::max(own, static_cast<uint32_t>(placement.picture) / Placement::Layer);
    const auto shown = static_cast<float>(picture + Placement::Layer * own);
    if (placement.clip != static_cast<float>(clip.slot) || placement.picture != shown) {
        placement.clip = static_cast<float>(clip.slot);
        placement.picture = shown;
        shared.PlacementChanged(slot);
    }

    if (!joins) {
        batches.push_back(fresh);
        batches.back().first = static_cast<uint32_t>(indices.size());
    }
    Batch& batch = batches.back();
    batch.count += item.IndexCount();
    if (item.needsTexture) {
        batch.pictures[picture] = item.texture.get();
        batch.pictured |= 1 << picture;
    }

    if (item.indices.empty())
        for (uint32_t corner = item.firstVertex, end = corner + item.vertexCount; corner + 4 <= end; corner += 4)
            indices.insert(indices.end(), {corner, corner + 1, corner + 2, corner, corner + 2, corner + 3});
    else
        for (const uint16_t corner : item.indices) indices.push_back(item.firstVertex + corner);
}

// Cuts a region by the one around it. As long as their sides are parallel the result is a rectangle again, which the
// shaders test by themselves; otherwise the region becomes a stencil mask and what is inside keeps the outer clip.
void DrawListData::Place(Clip& clip) {
    const auto& region = shared.regions[clip.region];
    const Clip& parent = clips[clip.parent];
    const auto toPlane = [](const glm::mat4& frame) {  // the frame's own x and y of a point in the list
        const glm::vec3 right(frame[0]), up(frame[1]);
        const glm::mat3 axes(right, up, glm::cross(right, up));
        const glm::mat3 inverse = glm::determinant(axes) != 0 ? glm::inverse(axes) : glm::mat3(0);
        glm::mat4 result(inverse);
        result[3] = glm::vec4(inverse * -glm::vec3(frame[3]), 1);
        return result;
    };

    clip.byStencil = false;
    clip.frame = region.toList;
    clip.rect = region.rect;
    if (clip.parent != 0) {
        const glm::mat4 inParent = toPlane(parent.frame) * region.toList;
        const glm::vec2 size = region.rect.Size();
        const glm::vec2 width = glm::vec2(inParent[0]) * size.x, height = glm::vec2(inParent[1]) * size.y;
        const glm::vec2 corner(inParent * glm::vec4(region.rect.min, 0, 1));
        const glm::vec2 opposite = corner + width + height;
        const float tolerance = 0.001f * (glm::length(width) + glm::length(height));
        const auto parallel = [&](float across, float along) {
            return std::abs(across) <= tolerance && std::abs(along) <= tolerance;
        };
        clip.frame = parent.frame;
        clip.rect = parent.rect;
        if (parallel(width.y, height.x) || parallel(width.x, height.y)) {
            clip.rect = clip.rect.Intersection({glm::min(corner, opposite), glm::max(corner, opposite)});
        } else {
            clip.byStencil = true;
            if (!clip.mask.data) clip.mask = DrawItem(pool);
            DrawMesh quad;
            quad.AddQuad(region.rect, {{0, 0}, {1, 1}});
            clip.mask.SetMesh(quad);
            clip.mask.SetPlacement(region.toList);
            shared.items[clip.mask.slot].list = index;
        }
    }

    Placement cut;
    cut.rows[0] = cut.rows[1] = glm::vec4(0, 0, 0, 2);  // an empty rectangle shows nothing
    const glm::mat4 toFrame = glm::transpose(toPlane(clip.frame));
    if (!clip.rect.Empty() && toFrame[0] != glm::vec4(0))
        for (int axis = 0; axis < 2; ++axis) {
            cut.rows[axis] = toFrame[axis];
            cut.rows[axis].w -= clip.rect.Centre()[axis];
            cut.rows[axis] /= clip.rect.Size()[axis] * 0.5f;
        }
    Placement& known = shared.placements[clip.slot];
    if (known.rows[0] == cut.rows[0] && known.rows[1] == cut.rows[1]) return;
    known = cut;
    shared.PlacementChanged(clip.slot);
}

}  // namespace engine
