/*
 * Turns a recorded painter's order into one list of indices and the batches that draw it.
 * Recording just notes commands, with the slot and generation of what they name; Update decides
 * whether the order must be built anew. Build then finds the topmost floor, marks what lies below
 * it, picks the veils and appends the rest, following clips and masks as they open and close.
 * Items, regions and placements live in the pool that lists share, so a command whose generation
 * no longer fits its slot is passed over.
 */
#include "graphics/DrawList.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <glm/mat3x3.hpp>
#include <glm/matrix.hpp>
#include <stdexcept>

#include "core/Changes.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/gpu/DrawData.h"

namespace engine {

// --- Recording

DrawList::DrawList(const DrawPool& pool) : data(std::make_unique<DrawListData>(pool)) {}
// Stands here because the header only declares DrawListData, and unique_ptr needs the whole type
// to delete it.
DrawList::~DrawList() = default;

DrawListData::DrawListData(const DrawPool& pool) : pool(pool), shared(*pool.data), clips(1) {
    // Takes the first place that a former list has left, else a new one at the end. The index is
    // worked out before push_back, which may invalidate `free`: with three lists and no gap it is
    // 3, the place that push_back then makes.
    const auto free = std::ranges::find(shared.lists, nullptr);
    index = static_cast<uint32_t>(free - shared.lists.begin());
    if (free == shared.lists.end()) shared.lists.push_back(nullptr);
    shared.lists[index] = this;
}

DrawListData::~DrawListData() {
    // Clip 0 stands for "nothing cuts" and has taken no slot, so freeing starts at 1.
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

// Checks the nesting with a stack of what is open: clip, mask, PopClip throws, since the mask was
// the last to open. AppendFrom relies on this, as it takes the last open entry without looking
// whether there is one.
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
        // The pool is told while the item still names its former list, so this goes before the
        // assignment below.
        shared.OrderChanged(item);
        // Builds are counted by each list for itself. A number kept from the former list could
        // equal this one's, and Append would take the item for one it has already drawn in this
        // build.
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
    // Regions that moved need no new order as long as each is still cut the same way, by the
    // shaders or by a stencil mask. A change between the two adds or removes the mask's triangles,
    // so it leads to a build. Going up the indices places a parent before the clips inside it,
    // which read its frame and rect.
    if (clipsMoved && !changed)
        for (size_t index = 1; index < clipCount; ++index) {
            const bool byStencil = clips[index].byStencil;
            Place(clips[index]);
            changed |= clips[index].byStencil != byStencil;
        }
    clipsMoved = false;
    // A floor was passed over because its picture was late. Now that the picture is there, it may
    // hide what lies below it.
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
    // Goes from the top down, so a Pop is met before its Push and is what raises the depth.
    for (size_t at = commands.size(); at-- > 0;) {
        const Command& command = commands[at];
        if (command.step == Step::PopClip || command.step == Step::PopMask) ++depth;
        if (command.step == Step::PushClip || command.step == Step::PushMask) --depth;
        if (command.step != Step::Draw || depth > 0 || command.state != DrawState()) continue;
        const auto& item = shared.items[command.slot];
        if (item.generation != command.generation || item.list != index ||
            shared.CoverOf(command.slot) != DrawPoolData::Item::Cover::Hides)
            continue;
        // A floor without its picture is remembered for Update, and the search goes on below it.
        // If no other hides, the result is 0 and all is drawn.
        if (!item.texture || !item.texture->IsOnItsWay()) return at;
        if (!lateFloor) lateFloor = item.texture;
    }
    return 0;
}

// Picks the plain items that need no triangles because the colours of what lies below can take
// them in. That needs a floor, or the world, at the bottom; otherwise the ground would show
// through without its share. Reads `covers`, so HideAllBefore must have run in this build.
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
        // A veil can be laid over two layers one by one only if the upper blends over the lower.
        // With added light it would count twice: 0.2 added to 0.4 below a white veil of alpha 0.5
        // is 0.6 * 0.5 + 0.5 = 0.8, but (0.1 + 0.5) + (0.2 + 0.5) = 1.3 if taken apart.
        mayVeil &= command.state == DrawState();
        auto& item = shared.items[command.slot];
        const auto below = static_cast<uint32_t>(veiling.size());
        const bool again = !Changes(item.looked, build);
        // The item has one count of the veils below it. Drawn once under a veil and once above it,
        // it would need both 0 and 1, so the whole list does without veils.
        if (again && item.veils != below) return veiling.clear();  // it would need two sets of colours
        item.veils = below;
        // Inside of a clip or mask it would cover a part of the screen only, so it is drawn like
        // any other item.
        if (mayVeil && depth == 0 && item.covers == Cover::Veils && below < MostVeils) veiling.push_back(command.slot);
    }
}

// As the shaders lay them over an item of the lowest layer.
glm::vec4 DrawListData::VeilOverWorld() const {
    glm::vec4 all(0);
    for (const glm::vec4& veil : veils) {
        // Append gives a veil a layer of at least 1, so 0 marks an entry that was not filled.
        if (veil.y == 0) continue;
        const Placement& about = shared.placements[static_cast<uint32_t>(veil.x)];
        const glm::vec4 color = Color::Hex(static_cast<uint32_t>(about.tint)).ToVector();
        // Folds the veils from the lowest up. With alphas 0.6 and 0.3 the first colour ends with a
        // weight of 0.6 * 0.7 = 0.42 and the second with 0.3, which leaves 0.28 for the world.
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
    // Makes the marks that items carry from the last build stale, so that each counts as not yet
    // met.
    ++build;

    const size_t firstSeen = FirstSeen();
    // The order matters: this sets `covers`, which FindVeils reads, and FindVeils fills `veiling`,
    // which AppendFrom looks up.
    HideAllBefore(firstSeen);
    FindVeils(firstSeen);
    AppendFrom(firstSeen);
    // The solid parts go behind all batches in the same index list, and firstSolid tells where
    // they begin.
    firstSolid = static_cast<uint32_t>(indices.size());
    indices.insert(indices.end(), solids.begin(), solids.end());
}

void DrawListData::HideAllBefore(size_t firstSeen) {
    for (size_t at = 0; at < commands.size(); ++at) {
        const auto& [step, slot, generation, state] = commands[at];
        if (step == Step::PushClip && shared.regions[slot].generation == generation)
            shared.regions[slot].hidden = at < firstSeen;
        if (step != Step::Draw && step != Step::PushMask) continue;
        auto& item = shared.items[slot];
        if (item.generation != generation || item.list != index) continue;
        // Commands are read upwards and the last one wins, so an item that is drawn both below and
        // above the floor counts as seen.
        item.hidden = at < firstSeen;
        item.covers = shared.CoverOf(slot);
    }
}

void DrawListData::AppendFrom(size_t firstSeen) {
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
    // firstSeen is 0 or lies outside of all clips and masks, so the Push of each Pop that is met
    // here is met too.
    for (const Command& command : std::span(commands).subspan(firstSeen)) {
        switch (command.step) {
            case Step::Draw:
                if (shared.items[command.slot].generation == command.generation)
                    Append(command.slot, clips[clip], command.state, Mask::None, level);
                break;
            case Step::PushMask: {
                const bool there = shared.items[command.slot].generation == command.generation;
                // A mask that is gone still gets an entry, so that its PopMask finds a partner;
                // what is inside is then drawn without it.
                opened.push_back({clip, there ? command.slot : None});
                if (there) openMask(command.slot);
                break;
            }
            case Step::PushClip: {
                opened.push_back({clip, None});
                if (shared.regions[command.slot].generation != command.generation) break;
                // Clips are kept from build to build with their slots and mask items; clipCount
                // says how many of them this build uses.
                if (clipCount == clips.size()) clips.push_back({.slot = shared.TakeSlot(), .rect = {}, .mask = {}});
                Clip& next = clips[clipCount];
                next.region = command.slot;
                next.parent = clip;
                Place(next);
                if (next.byStencil) {
                    // The region's own mask is drawn with the outer clip, as `clip` changes only
                    // below. PopClip returns to that clip first and closes the mask under the same
                    // cut.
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
                    // Closed on the level of what was inside, one above that on which it was
                    // opened, so the level drops only afterwards.
                    Append(opened.back().mask, clips[clip], {}, Mask::Close, level);
                    --level;
                }
                opened.pop_back();
                break;
        }
    }
}

// Nothing lies below the floor of a screen, unless the world does.
void DrawListData::AddSolid(const DrawPoolData::Item& item) {
    if (!liesOverWorld && batches.empty() && item.covers == DrawPoolData::Item::Cover::Hides) return;
    // The layer rises with each solid part, and Append then gives the item itself and its
    // followers this layer or a higher one.
    shared.SetLayer(item, ++layer);
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) solids.push_back(item.solidCorners + corner);
}

// Finds the place of a texture among a batch's pictures; none means that a new batch must begin.
// With A and B at 0 and 1, `pictured` is binary 11: B gets 1 again, C gets 2 if the shader has
// room for three, else nothing. All places are searched for the texture before a free one is
// taken, since fixed numbers may leave gaps. A `wanted` of 0 or more allows that place alone.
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
            // The veil becomes an entry that the colours below it take in, and adds no indices.
            veils[veil - veiling.begin()] = {slot, ++layer, 0, 0};
            return;
        }
        if (!item.solid.Empty() && item.covers != DrawPoolData::Item::Cover::Veils) AddSolid(item);
    }

    // An item that is drawn more than once knows its picture by one number.
    const bool again = !Changes(item.build, build);
    // One number holds both place and layer: place 2 on layer 3 is 2 + 3 * Layer, so the remainder
    // gives back the 2 and the quotient the 3.
    int picture = static_cast<int>(placement.picture) % Placement::Layer;
    bool joins = !batches.empty() && batches.back().JoinsWith(fresh);
    if (item.needsTexture) {
        const int wanted = again ? picture : -1;
        auto place = joins ? batches.back().PlaceFor(item.texture.get(), wanted) : std::nullopt;
        joins = place.has_value();
        // A new batch starts with place 0, unless the item already stands in an earlier one under
        // another number.
        picture = joins ? *place : std::max(0, wanted);
    }
    // Whatever sets or reads the own bit does so wherever it lies.
    uint32_t own = state.ownBit == DrawState::OwnBit::Ignore ? layer : Placement::MostLayers;
    // Both uses share one placement. The upper one needs the higher layer, or a solid part between
    // the two would cut it away.
    if (again) own = std::max(own, static_cast<uint32_t>(placement.picture) / Placement::Layer);
    const auto shown = static_cast<float>(picture + Placement::Layer * own);
    // A rebuild that ends with the same clip and picture sends no placement.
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
        // The third axis is made from the other two, so a flat frame can be inverted too. One that
        // is scaled to nothing has no inverse and gives zeros, which leave the cut below empty.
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
        // Corner and sides of the region as the parent's frame sees them. For two regions of 40 by
        // 40 in pixels the tolerance is 0.001 * 80 = 0.08 pixels.
        const glm::vec2 opposite = corner + width + height;
        const float tolerance = 0.001f * (glm::length(width) + glm::length(height));
        const auto parallel = [&](float across, float along) {
            return std::abs(across) <= tolerance && std::abs(along) <= tolerance;
        };
        clip.frame = parent.frame;
        clip.rect = parent.rect;
        // The first pair holds if the sides run along the parent's axes, the second after a
        // quarter turn, when width and height change places. At 45 degrees neither does.
        if (parallel(width.y, height.x) || parallel(width.x, height.y)) {
            // Example: the parent reaches from -20 to 20 and a region of the same size lies 28
            // higher, from 8 to 48; what is left is 8 to 20.
            clip.rect = clip.rect.Intersection({glm::min(corner, opposite), glm::max(corner, opposite)});
        } else {
            clip.byStencil = true;
            if (!clip.mask.data) clip.mask = DrawItem(pool);
            DrawMesh quad;
            quad.AddQuad(region.rect, {{0, 0}, {1, 1}});
            clip.mask.SetMesh(quad);
            clip.mask.SetPlacement(region.toList);
            // The mask is not recorded by a command, so its list is set here; Append passes over
            // items of another list.
            shared.items[clip.mask.slot].list = index;
        }
    }

    Placement cut;
    cut.rows[0] = cut.rows[1] = glm::vec4(0, 0, 0, 2);  // an empty rectangle shows nothing
    const glm::mat4 toFrame = glm::transpose(toPlane(clip.frame));
    if (!clip.rect.Empty() && toFrame[0] != glm::vec4(0))
        for (int axis = 0; axis < 2; ++axis) {
            // Each row maps the rectangle to -1 to 1 along one axis: for a side from 10 to 30,
            // centre 20 and half size 10, a point at 30 gives 1 and one at 35 gives 1.5, outside.
            // The 2 set above therefore lies outside for each point.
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
