/*
 * Draws a frame on the GPU: the world of meshes, the interface's draw lists over it, and the
 * picture apart that samples, scale or effects call for. BeginFrame chooses the target,
 * DrawOverlay runs the stored world callback and then the sheets in `below`, and EndFrame shows
 * the result. The same world calls can run between BeginRehearsal and EndRehearsal, where they
 * draw nothing and merely digest their input into `world`, which is compared with `drawnWorld` to
 * learn whether a new frame is needed. Target, shadow phase and veil are state that calls leave
 * for the next ones, so their order matters.
 */
#include "graphics/gpu/Renderer.h"

#include <epoxy/gl.h>

#include <bit>
#include <cstddef>

#include "core/Changes.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/Window.h"
#include "graphics/gpu/DrawData.h"
#include "graphics/gpu/FrameApart.h"
#include "graphics/gpu/Gpu.h"
#include "graphics/scenery/Mesh.h"

namespace engine {
namespace {

using Pool = DrawPoolData;

// Keeps the pool's placements in a float texture, a placement being four texels, and leaves it
// bound for the draws that follow. `capacity` counts rows here, not bytes, and `changed` counts
// placements.
void SendPlacements(Gpu& gpu, Pool& pool) {
    GpuBuffer& texture = pool.placementTexture;
    constexpr int Texels = 4;
    // The division rounds down, so one is added for the row that is partly filled. An empty pool
    // still gets one row, since a texture without height could hold nothing.
    const int rows = static_cast<int>(pool.placements.size() / Pool::PlacementsPerRow) + 1;
    unsigned name = texture.name.In(gpu.Life());
    if (name && texture.changed.Empty()) return gpu.BindTexture(Gpu::PlacementUnit, name);
    if (!name) {
        glGenTextures(1, &name);
        texture.name = GpuName(gpu.Life(), ContextLife::Kind::Texture, name);
        texture.capacity = 0;
    }
    gpu.BindToChange(Gpu::PlacementUnit, name);
    if (texture.capacity < static_cast<size_t>(rows)) {
        // Doubling keeps a pool that grows little by little from getting new storage at each step:
        // a texture of 4 rows that needs 5 gets 8.
        texture.capacity = std::max<size_t>(rows, texture.capacity * 2);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, Pool::PlacementsPerRow * Texels, static_cast<int>(texture.capacity),
                     0, GL_RGBA, GL_FLOAT, nullptr);
        ++gpu.statistics.allocations;
        // New storage has no defined content, so the single ranges are replaced by one that covers
        // all placements.
        texture.changed.Clear();
        texture.changed.Add(0, static_cast<uint32_t>(pool.placements.size()));
    }
    // A range may run over the end of a row, but one call fills one rectangle, so it is cut there.
    // If a row held 256 placements, 250 to 260 would go as 6 at column 250 of row 0 and 4 at
    // column 0 of row 1.
    for (auto [begin, end] : texture.changed.All())
        while (begin < end) {
            const uint32_t row = begin / Pool::PlacementsPerRow, column = begin % Pool::PlacementsPerRow;
            const uint32_t count = std::min(end - begin, Pool::PlacementsPerRow - column);
            glTexSubImage2D(GL_TEXTURE_2D, 0, column * Texels, row, count * Texels, 1, GL_RGBA, GL_FLOAT,
                            &pool.placements[begin]);
            gpu.CountUpload(count * sizeof(Placement));
            begin += count;
        }
    texture.changed.Clear();
}

// GL takes the buffer from what is bound to GL_ARRAY_BUFFER at this moment and writes it down in
// the current vertex array, so both must be bound before. `offset` is in bytes from the buffer's
// start.
void Attribute(unsigned place, int size, GLenum type, bool normalized, size_t stride, size_t offset) {
    glEnableVertexAttribArray(place);
    glVertexAttribPointer(place, size, type, normalized, static_cast<int>(stride),
                          reinterpret_cast<const void*>(offset));
}

Gpu::Stencil StencilFor(const DrawListData::Batch& batch) {
    using Mask = DrawListData::Mask;
    using OwnBit = DrawState::OwnBit;
    using Operation = Gpu::Stencil::Operation;
    // The stencil's low seven bits count how many masks a pixel lies in, and the top bit is the
    // items' own mark. Thanks to the separate masks, neither use disturbs the other.
    constexpr uint8_t Own = 128, Levels = 127;
    if (batch.mask == Mask::Open) return {batch.level, Levels, Levels, Operation::Increase, true};
    // Whatever this mask has raised lies within its mesh, so taking it away needs no look at the alpha.
    if (batch.mask == Mask::Close) return {batch.level, Levels, Levels, Operation::Decrease};

    // At level 0 no mask is open, so the levels aren't read. At level 2 with WhereSet, the
    // reference becomes 2 + 128 = 130 and the read mask 127 + 128 = 255: a pixel passes if it lies
    // in exactly two masks and has the mark.
    Gpu::Stencil stencil{.reference = batch.level, .readMask = batch.level ? Levels : uint8_t(0)};
    const OwnBit bit = batch.state.ownBit;
    if (bit == OwnBit::Set || bit == OwnBit::WhereSet) stencil.reference |= Own;
    if (bit == OwnBit::WhereSet || bit == OwnBit::WhereClear) stencil.readMask |= Own;
    // Replace writes the reference through writeMask, so the top bit alone changes. For Set it is
    // 1 in the reference, for Clear it was left at 0. Set goes by alpha so that transparent parts
    // of a picture leave no mark.
    if (bit == OwnBit::Set || bit == OwnBit::Clear) {
        stencil.writeMask = Own;
        stencil.operation = Operation::Replace;
        stencil.byAlpha = bit == OwnBit::Set;
    }
    return stencil;
}

// Both the draw and LooksOf choose by this, so that the digest is of the program that really
// draws.
Variant VariantFor(const Gpu::Stencil& stencil) {
    return stencil.byAlpha ? Variant::Masking : Variant::Plain;
}

// A ground that lets nothing through.
glm::vec4 Veiled(const glm::vec4& ground, const glm::vec4& veil) {
    // The veil's colour is already multiplied by its alpha, the ground's isn't yet. White ground
    // under a black veil of alpha 0.5 gives 1 * 1 * (1 - 0.5) + 0 = 0.5, and the result is opaque.
    return veil.a == 0 ? ground : glm::vec4(glm::vec3(ground) * ground.a * (1 - veil.a) + glm::vec3(veil), 1);
}

// Light that is added has the veil's colour from what it falls on; where the two outshine the screen, the veil lets a
// little more through. A picture that is multiplied keeps its own.
glm::vec4 VeilFor(Blend blend, const glm::vec4& veil) {
    return blend == Blend::Multiply ? glm::vec4(0) : blend == Blend::Add ? glm::vec4(0, 0, 0, veil.a) : veil;
}

}  // namespace

// The context's number is noted here, so FollowContext starts anew only for a later context. The
// two plain materials serve batches and meshes that bring none.
Renderer::Renderer(Window& window, ShaderLibrary& shaders)
    : window(window),
      shaders(shaders),
      gpu(std::make_unique<Gpu>(shaders, window.TakesPackedPictures())),
      contextNumber(window.ContextNumber()),
      plainItem(std::make_shared<Material>(shaders.Find("UI/Default"))),
      plainMesh(std::make_shared<Material>(shaders.Find("Lit"))),
      targetSize(window.Size()) {}

// Defined here because FrameApart and Gpu are complete types in this place, which a unique_ptr
// needs to delete what it owns.
Renderer::~Renderer() = default;

void Renderer::SetQuality(const Quality& value) {
    if (!Changes(quality, value)) return;
    gpu->SetSampling({value.anisotropic, value.mipmapLimit});
    // The digest of the world holds nothing of the quality, so the last picture is marked as
    // outdated. EndRehearsal then finds a difference even if all else stayed the same.
    drawnWorld.changes = true;
}

void Renderer::SetEffects(const Effects& value) {
    if (Changes(effects, value)) drawnWorld.changes = true;
}

void Renderer::ShowFrameApart() {
    // The flag falls before anything is shown, so a second call in the frame does nothing, and a
    // later SetTarget(nullptr) means the window itself.
    if (!std::exchange(drawsApart, false)) return;
    gpu->Resolve(apart->Picture());
    apart->Show(*this, effects);
}

// The context is checked first because all that follows uses GL objects. A world that was
// announced but not drawn in the last frame is dropped, together with its sheets.
void Renderer::BeginFrame(double seconds) {
    FollowContext();
    // `samples` counts as soon as it has a value, whatever that is; without one, BindMultisampled
    // later gets the window's own number.
    drawsApart = quality.samples || quality.renderScale != 1 || effects.Any();
    if (drawsApart != (apart != nullptr)) apart = drawsApart ? std::make_unique<FrameApart>(shaders) : nullptr;
    if (apart) apart->Fit(glm::round(glm::vec2(window.Size()) * quality.renderScale), effects);
    gpu->DeleteDiscarded();
    time = static_cast<float>(seconds);
    gpu->SetGlobal(Global::Time, {&time, 1});
    world = {};
    worldBelow = nullptr;
    below.clear();
    SetTarget(nullptr);
}

const FrameStatistics& Renderer::EndFrame() {
    ShowFrameApart();
    // Spares phones from writing both to memory.
    SetTarget(nullptr);
    // These are GL's names for the buffers of the window; a framebuffer object would want those of
    // its attachments. So the window must be bound at this point.
    constexpr GLenum Unneeded[] = {GL_DEPTH, GL_STENCIL};
    glInvalidateFramebuffer(GL_FRAMEBUFFER, 2, Unneeded);
    // Also puts the shadow phase back for the next frame. If it was None already, this frame cast
    // no shadows, and the map's memory is given back.
    if (!Changes(shadows, Shadows::None)) gpu->ReleaseShadowMap();
    gpu->GiveBackGone();
    // Kept after the whole world is drawn: EndRehearsal compares the next rehearsal with it.
    drawnWorld = world;
    finished = std::exchange(gpu->statistics, {});
    return finished;
}

// Null means the window, or the picture apart while the frame is drawn there. Leaving the shadow
// map also ends the casting, so meshes drawn from now on can receive shadows.
void Renderer::SetTarget(RenderTexture* target) {
    const bool hasCast = shadows == Shadows::BeingCast;
    if (hasCast) shadows = Shadows::Cast;
    targetSize = target ? target->Size() : window.Size();
    drawsInto = target;
    // The shadow phase has moved on by now, so a rehearsal chooses the same shader variants as a
    // real frame, but leaves GL's bindings alone.
    if (rehearses) return;
    if (hasCast) glDisable(GL_POLYGON_OFFSET_FILL);
    const bool toFrameApart = drawsApart && !target;
    targetOrigin = target || toFrameApart ? glm::ivec2(0) : window.Origin();
    // targetSize stays in the window's pixels even if the picture apart is smaller. Callers need
    // not know of the scale: SetPixels applies it.
    targetScale = toFrameApart ? quality.renderScale : 1;
    if (toFrameApart)
        gpu->BindMultisampled(apart->Picture(), quality.samples.value_or(window.Samples()));
    else
        gpu->BindTarget(target, targetSize);
    SetPixels({{0, 0}, targetSize});
}

void Renderer::Clear(Color color) {
    const glm::vec4 channels = color.ToVector();
    gpu->Clear(&channels);
}

void Renderer::ClearPart(const Rect& pixels, const glm::vec4* color) {
    // Clearing heeds the scissor but not the viewport, hence the test around it. The viewport
    // stays on this part afterwards.
    SetPixels(pixels);
    glEnable(GL_SCISSOR_TEST);
    gpu->Clear(color);
    glDisable(GL_SCISSOR_TEST);
}

void Renderer::SetPixels(const Rect& pixels) {
    // Both edges are rounded, not the size, so that neighbours meet without a gap. At scale 0.75,
    // parts from 0 to 101 and from 101 to 200 share the edge 75.75, rounded to 76, and become 76
    // and 74 wide.
    const glm::ivec2 low(glm::round(pixels.min * targetScale)),
        size = glm::ivec2(glm::round(pixels.max * targetScale)) - low;
    const glm::ivec2 corner = targetOrigin + low;
    // GL refuses negative sizes, so a part turned inside out becomes an empty one.
    glViewport(corner.x, corner.y, std::max(size.x, 0), std::max(size.y, 0));
    glScissor(corner.x, corner.y, std::max(size.x, 0), std::max(size.y, 0));
}

bool Renderer::Prepare(Shader& shader) {
    // Compiles the plain variant ahead of its first draw. The context must be followed first, or
    // the program would belong to one that is gone.
    FollowContext();
    return gpu->Find(shader, Variant::Plain);
}

// --- The interface

void Renderer::DrawOverlay(DrawList& list) {
    // Maps pixels, counted from the lower left, to GL's range of -1 to 1. With a width of 800, x =
    // 400 becomes 400 * 2 / 800 - 1 = 0, the middle.
    glm::mat4 pixels(1);
    pixels[0][0] = 2.0f / targetSize.x;
    pixels[1][1] = 2.0f / targetSize.y;
    pixels[2][2] = 0;  // whatever is tilted stays in view
    pixels[3] = {-1, -1, 0, 1};
    // The overlay joins as the last sheet and so lies in front of those that were added before.
    DrawBelow(list, pixels, {{0, 0}, targetSize});
    // What is brighter than white shines through a veil, which must lie over it then.
    const bool takesVeils = worldBelow && !(apart && apart->KeepsBrightness());
    // Settled before the list is sent, in DrawWorld or in Draw, because sending brings it up to
    // date.
    if (Changes(list.data->liesOverWorld, takesVeils)) list.data->changed = true;
    if (worldBelow) DrawWorld(*list.data);
    Draw(below);
    below.clear();
}

void Renderer::DrawBelow(Color color, std::function<void()> drawWorld) {
    // Nothing is drawn yet: DrawOverlay calls the function once it knows the sheets that will
    // cover the world.
    ground = color;
    worldBelow = std::move(drawWorld);
}

void Renderer::DrawWorld(DrawListData& overlay) {
    // The sheets must be on the GPU before the world is drawn, since CoverWorld draws their solid
    // parts in the midst of it.
    Send(below);
    worldVeil = overlay.VeilOverWorld();
    // The overlay's veil also dims the sheets that lie between it and the world, but not the
    // overlay itself.
    for (Sheet& sheet : below)
        if (&sheet.list != &overlay) sheet.veil = worldVeil;
    const glm::vec4 color = ground.ToVector(), veiled = Veiled(color, worldVeil);
    gpu->Clear(&color);  // also beside the game's part of the window
    if (worldVeil.a > 0) ClearPart({{0, 0}, targetSize}, &veiled);
    // Taken out before it is called, so the world is drawn once for each DrawBelow.
    std::exchange(worldBelow, nullptr)();
    // Meshes that are drawn after this, outside the callback, get no veil.
    worldVeil = glm::vec4(0);
}

void Renderer::DrawBelow(DrawList& list, const glm::mat4& viewProjection, const Rect& pixels) {
    below.push_back({*list.data, viewProjection, pixels});
}

void Renderer::Draw(DrawList& list, const glm::mat4& viewProjection) {
    const Sheet sheet{*list.data, viewProjection, {{0, 0}, targetSize}};
    Draw(std::span(&sheet, 1));
}

void Renderer::Send(std::span<const Sheet> sheets) {
    // The lists are all updated before the first is sent, so that a pool which several of them
    // share goes out complete.
    for (const Sheet& sheet : sheets) {
        if (!sheet.list.Update()) continue;
        ++gpu->statistics.listsRebuilt;
        sheet.list.indexBuffer.changed.Add(0, static_cast<uint32_t>(sheet.list.indices.size()));
    }
    for (const Sheet& sheet : sheets) Send(sheet.list);
}

// From back to front, each in a slice of the depth that is nearer than those of the sheets below it.
template <class Action>
void Renderer::Each(std::span<const Sheet> sheets, float thickness, const Action& draw) {
    // Two sheets of thickness 0.5 get the depths 0.5 to 1 and 0 to 0.5. An empty sheet is skipped
    // but keeps its slice. Rounding could bring the last one slightly below 0, which the maximum
    // prevents.
    float depth = thickness * static_cast<float>(sheets.size());
    for (const Sheet& sheet : sheets) {
        depth -= thickness;
        if (sheet.list.batches.empty()) continue;
        gpu->BindVertexArray(sheet.list.vertexArray.In(gpu->Life()));
        gpu->SetGlobal(Global::ViewProjection, {&sheet.viewProjection[0][0], 16});
        gpu->SetGlobal(Global::Veils, {&sheet.list.veils[0].x, 16});
        SetPixels(sheet.pixels);
        glDepthRangef(std::max(depth, 0.0f), depth + thickness);
        draw(sheet);
    }
}

void Renderer::Draw(std::span<const Sheet> sheets) {
    const uint32_t holesBefore = gpu->statistics.holes;
    Send(sheets);
    const float thickness = 1 / static_cast<float>(sheets.size());
    const auto hides = [this](const Sheet& sheet) { return HidesByDepth(sheet.list); };
    // One sheet with solid parts is enough to make all of them test the depth, since it may hide
    // those below it. Without any, both the clearing and the first pass are saved.
    const bool testsDepth = std::ranges::any_of(sheets, hides);
    if (testsDepth) {
        gpu->Clear(nullptr);
        // The first pass writes the depth of solid parts alone. In the second, pixels that lie
        // behind them fail the test and cost no shading.
        Each(sheets, thickness, [this](const Sheet& sheet) { DrawSolids(sheet.list); });
    }
    Each(sheets, thickness, [&](const Sheet& sheet) { DrawBatches(sheet, testsDepth); });
    glDepthRangef(0, 1);
    SetPixels({{0, 0}, targetSize});
    // Notes what WouldDiffer will compare with: the view and the materials' values as they were in
    // this picture.
    for (const Sheet& sheet : sheets) {
        sheet.list.looksChanged = false;
        sheet.list.drawnView = sheet.viewProjection;
        sheet.list.drawnLooks = LooksOf(sheet.list);
        // A picture may have come between two of its places, and now seems to be at rest.
        sheet.list.drawnLooks.changes |= gpu->statistics.holes > holesBefore;
    }
}

void Renderer::Send(DrawListData& list) {
    Pool& pool = list.shared;
    gpu->statistics.meshesRebuilt += std::exchange(pool.meshesRebuilt, 0);
    if (list.batches.empty()) return;

    gpu->BindVertexArray(0);
    gpu->Update(pool.vertexBuffer, Gpu::BufferUse::Vertices, std::as_bytes(std::span(pool.vertices)),
                sizeof(DrawVertex));
    gpu->Update(pool.vertexSlotBuffer, Gpu::BufferUse::Vertices, std::as_bytes(std::span(pool.vertexSlots)),
                sizeof(uint32_t));
    SendPlacements(*gpu, pool);

    // The vertex array can be kept while the buffers grow, because their names stay the same.
    if (const unsigned vertexArray = list.vertexArray.In(gpu->Life())) {
        gpu->BindVertexArray(vertexArray);
    } else {
        constexpr size_t Stride = sizeof(DrawVertex);
        gpu->MakeVertexArray(list.vertexArray);
        glBindBuffer(GL_ARRAY_BUFFER, pool.vertexBuffer.name.In(gpu->Life()));
        Attribute(Gpu::Position, 3, GL_FLOAT, false, Stride, offsetof(DrawVertex, position));
        Attribute(Gpu::Color, 4, GL_UNSIGNED_BYTE, true, Stride, offsetof(DrawVertex, color));
        Attribute(Gpu::Uv, 2, GL_FLOAT, false, Stride, offsetof(DrawVertex, uv));
        Attribute(Gpu::Uv2, 2, GL_FLOAT, false, Stride, offsetof(DrawVertex, uv2));
        glBindBuffer(GL_ARRAY_BUFFER, pool.vertexSlotBuffer.name.In(gpu->Life()));
        glEnableVertexAttribArray(Gpu::Slot);
        // The slot is an index, so it takes the call that hands whole numbers to the shader
        // instead of turning them into floats.
        glVertexAttribIPointer(Gpu::Slot, 1, GL_UNSIGNED_INT, 0, nullptr);
    }
    // Comes after the vertex array is bound, because GL keeps the binding of the index buffer in
    // the vertex array.
    gpu->Update(list.indexBuffer, Gpu::BufferUse::Indices, std::as_bytes(std::span(list.indices)), sizeof(uint32_t));
}

// A picture that is still on its way shows what lies below it.
bool Renderer::HidesByDepth(const DrawListData& list) {
    const auto isMissing = [&](Texture* picture) { return picture && gpu->IsMissing(*picture); };
    const auto lacksPictures = [&](const DrawListData::Batch& batch) {
        return std::ranges::any_of(batch.pictures, isMissing);
    };
    // The indices from firstSolid to the end are the solid triangles. One missing picture switches
    // the saving off for the whole list, as these triangles aren't told apart by batch.
    return list.indices.size() > list.firstSolid && std::ranges::none_of(list.batches, lacksPictures);
}

void Renderer::DrawSolids(const DrawListData& list) {
    // Asked again for each sheet, because callers go through sheets without solid parts too.
    if (!HidesByDepth(list)) return;
    if (!gpu->Use({.material = *plainItem, .fallback = "UI/Error", .variant = Variant::Casting})) return;
    gpu->Apply(RenderState{.twoSided = true, .writesColor = false});
    gpu->Apply(Gpu::Stencil());
    const size_t count = list.indices.size() - list.firstSolid;
    glDrawElements(GL_TRIANGLES, static_cast<int>(count), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(list.firstSolid * sizeof(uint32_t)));
    ++gpu->statistics.drawCalls;
    gpu->statistics.triangles += static_cast<uint32_t>(count / 3);
}

void Renderer::DrawBatches(const Sheet& sheet, bool testsDepth) {
    const DrawListData& list = sheet.list;
    for (const auto& batch : list.batches) {
        const Gpu::Stencil stencil = StencilFor(batch);
        const glm::vec4 veil = VeilFor(batch.state.blend, sheet.veil);
        // Set before Use, which sends the globals together with the material's values.
        gpu->SetGlobal(Global::Veil, {&veil.x, 4});
        if (!gpu->Use({.material = batch.material ? *batch.material : *plainItem,
                       .pictures = batch.pictures,
                       .fallback = "UI/Error",
                       .variant = VariantFor(stencil)}))
            continue;
        // Depth is read but not written, since DrawSolids has already laid it down. A batch that
        // opens or closes a mask touches the stencil and no colour.
        gpu->Apply(RenderState{.blend = batch.state.blend,
                               .twoSided = true,
                               .testsDepth = testsDepth,
                               .writesDepth = false,
                               .writesColor = batch.state.writesColor && batch.mask == DrawListData::Mask::None});
        gpu->Apply(stencil);
        glDrawElements(GL_TRIANGLES, static_cast<int>(batch.count), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(batch.first * sizeof(uint32_t)));
        ++gpu->statistics.drawCalls;
        gpu->statistics.triangles += batch.count / 3;
    }
    if (!gpu->HasNewPictures()) return;
    // Goes by the commands, not the batches, to note pictures as in use in this frame. EndFrame
    // calls GiveBackGone afterwards, which must not take these for gone.
    for (const auto& command : list.commands) {
        const bool isItem = command.step == DrawListData::Step::Draw || command.step == DrawListData::Step::PushMask;
        Texture* picture = isItem ? list.shared.items[command.slot].texture.get() : nullptr;
        if (picture) gpu->Note(*picture);
    }
}

// Meshes and placements say themselves when they change. Materials don't, so what their shaders read of them is
// digested: a few dozen numbers for a whole screen.
Looks Renderer::LooksOf(const DrawListData& list) {
    Looks looks;
    for (const auto& batch : list.batches)
        AddMaterial(looks, batch.material ? *batch.material : *plainItem, nullptr, batch.pictures,
                    VariantFor(StencilFor(batch)));
    return looks;
}

void Renderer::AddMaterial(Looks& looks, const Material& material, const PropertyBlock* block,
                           std::span<Texture* const> pictures, Variant variant) {
    const Program* program = gpu->Find(*material.GetShader(), variant);
    looks.Add(program);
    if (!program) return;
    // A location of 0 or more means that the program really has the uniform for the time, so its
    // picture moves even if no value changes.
    looks.movesByItself |= program->globals[static_cast<size_t>(Global::Time)] >= 0;
    for (const Program::Uniform& uniform : program->uniforms) {
        const ShaderProperty& property = *uniform.property;
        // Follows the order of Gpu::Use: an item's picture goes before the block, the block before
        // the material. With another order, the digest would be of values that aren't drawn.
        const PropertyBlock& values = block && block->Has(property.id) ? *block : material;
        looks.Add(values.Values(property.id, property.type));
        const Texture* texture = values.TextureOf(property.id).get();
        const auto picture = static_cast<size_t>(uniform.picture);  // none lies beyond all
        if (picture < pictures.size() && pictures[picture]) texture = pictures[picture];
        looks.changes |= texture && !gpu->Rests(*texture);
        looks.Add(texture);
    }
}

// Tells whether drawing the list now would give another picture than the last time. The cheap
// flags come first and the digest last. Shaders that read the time count only if `pleases` is set.
bool Renderer::WouldDiffer(DrawList& list, bool pleases, const glm::mat4* view) {
    FollowContext();
    const DrawListData& data = *list.data;
    if (data.changed || data.clipsMoved || (view && data.drawnView != *view)) return true;
    if (data.batches.empty() && data.veils[0].y == 0) return false;
    if (data.looksChanged) return true;
    const Looks looks = LooksOf(data);
    return data.drawnLooks.changes || data.drawnLooks != looks || (looks.movesByItself && pleases);
}

// --- The world

void Renderer::BeginRehearsal() {
    FollowContext();
    world = {};
    // Set before SetTarget, so that the target is noted but not bound. Shaders may still be
    // compiled during a rehearsal, since the digest needs their uniforms.
    rehearses = true;
    SetTarget(nullptr);
}

bool Renderer::EndRehearsal(bool pleases) {
    // Must come while `rehearses` still holds, or it would bind a target outside a frame.
    SetTarget(nullptr);
    rehearses = false;
    shadows = Shadows::None;
    return world.changes || world != drawnWorld || (world.movesByItself && pleases);
}

void Renderer::ClearView(const CameraView& view, const Color* color) {
    const glm::vec4 channels = color ? color->ToVector() : glm::vec4(0);
    world.Add(std::span(&channels.x, 4));
    world.Add(std::span(&view.pixels.min.x, 2));
    world.Add(std::span(&view.pixels.max.x, 2));
    world.Add(drawsInto);
    if (rehearses) return;
    // A picture drawn into a texture gets no veil: the veil lies over the window's world, not over
    // what is used within it.
    const glm::vec4 veiled = drawsInto ? channels : Veiled(channels, worldVeil);
    ClearPart(view.pixels, color ? &veiled : nullptr);
    // The depth was just cleared, so the interface's solid parts must be laid down again before
    // the next view into the window.
    mustCover = !drawsInto;
}

// The interface's solid parts lie before all of the world, which begins just behind them.
void Renderer::CoverWorld() {
    // A thickness of 0 puts the solid parts of the sheets at depth 0, while SetView lets the world
    // begin at 0.001. What they cover thus fails the depth test.
    Each(below, 0, [this](const Sheet& sheet) { DrawSolids(sheet.list); });
}

void Renderer::SetView(const CameraView& view, bool behindAll) {
    const glm::mat4 viewProjection = view.ViewProjection();
    world.Add(viewProjection);
    world.Add(view.placement);
    world.Add(std::span(&view.pixels.min.x, 2));
    world.Add(std::span(&view.pixels.max.x, 2));
    world.Add(drawsInto);
    if (rehearses) return;
    // Stands before the lines below because CoverWorld changes the pixels, the depth range and the
    // view's matrix, which must be this view's in the end.
    if (!drawsInto && std::exchange(mustCover, false)) CoverWorld();
    SetPixels(view.pixels);
    constexpr float Nearest = 0.001f;
    // With `behindAll`, everything lands at depth 1, behind whatever has been drawn nearer,
    // whatever its own distance.
    glDepthRangef(behindAll ? 1.0f : Nearest, 1);
    gpu->SetGlobal(Global::ViewProjection, {&viewProjection[0][0], 16});
    gpu->SetGlobal(Global::CameraPosition, {&view.placement[3][0], 4});
}

void Renderer::SetLighting(const Lighting& lighting) {
    const auto set = [this](Global global, glm::vec3 value) {
        const glm::vec4 padded(value, 0);
        // Three numbers are padded to four, the length in which they are sent. They are digested
        // in a rehearsal as well, so a change of light alone asks for a new frame.
        world.Add(std::span(&padded.x, 4));
        if (!rehearses) gpu->SetGlobal(global, {&padded[0], 4});
    };
    set(Global::TowardsLight, lighting.towardsLight);
    set(Global::Light, lighting.light);
    set(Global::Sky, lighting.sky);
    set(Global::Equator, lighting.equator);
    set(Global::Ground, lighting.ground);
}

// A surface must not lie in its own shadow, although a texel of the map has one depth for all of it that it covers.
// So casters are pushed away from the light by their slope here, and Mesh.glsl looks from a little above the surface.
void Renderer::BeginShadows(const CameraView& light) {
    // Holds until the next SetTarget, which also takes back the polygon offset. Meshes drawn until
    // then write depth alone.
    shadows = Shadows::BeingCast;
    const glm::mat4 viewProjection = light.ViewProjection();
    world.Add(viewProjection);
    if (rehearses) return;
    const int side = quality.level == QualityLevel::High ? 2048 : 1024;
    gpu->BindShadowMap(side);
    gpu->Clear(nullptr);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(2, 4);
    // The width of one texel in the light's view: with a half height of 20 and a side of 2048, it
    // is 40 / 2048, about 0.02.
    const float texel = 2 * light.halfHeight / static_cast<float>(side);
    // The same matrix goes to two places: the casters use it as their view, and the copy remains
    // for shadowed shaders when SetView replaces the first.
    for (const Global global : {Global::ViewProjection, Global::ToShadowMap})
        gpu->SetGlobal(global, {&viewProjection[0][0], 16});
    gpu->SetGlobal(Global::ShadowTexel, {&texel, 1});
}

void Renderer::Draw(Mesh& mesh, const MeshDraw& how) {
    if (mesh.rangeCount == 0 || mesh.vertices.empty()) return;
    const Variant variant = shadows == Shadows::BeingCast                     ? Variant::Casting
                            : shadows == Shadows::Cast && how.receivesShadows ? Variant::Shadowed
                                                                              : Variant::Plain;
    if (!rehearses) Draw(mesh, how, variant);
    // Once something is known to be in motion, the next picture differs anyway, and digesting
    // further meshes would be wasted.
    if (world.changes) return;
    // In a rehearsal nothing is uploaded, so data that still waits to be sent means another
    // picture, although the digest sees only the mesh's address and not its vertices.
    const bool isSent =
        mesh.vertexBuffer.name.In(gpu->Life()) && mesh.vertexBuffer.changed.Empty() && mesh.indexBuffer.changed.Empty();
    world.changes |= !isSent;
    for (const uint64_t value :
         {uint64_t(mesh.rangeFirst), uint64_t(mesh.rangeCount), uint64_t(how.state.blend), uint64_t(how.state.twoSided),
          uint64_t(how.state.testsDepth), uint64_t(how.state.writesDepth), uint64_t(how.state.writesColor)})
        world.Add(value);
    world.Add(&mesh);
    world.Add(how.toWorld);
    AddMaterial(world, how.material ? *how.material : *plainMesh, how.properties, {}, variant);
}

void Renderer::Draw(Mesh& mesh, const MeshDraw& how, Variant variant) {
    // Counts a mesh once, however many times it was written since it was last drawn.
    gpu->statistics.meshesRebuilt += std::exchange(mesh.writes, 0) > 0;
    gpu->BindVertexArray(0);
    gpu->Update(mesh.vertexBuffer, Gpu::BufferUse::Vertices, mesh.vertices, mesh.stride);
    if (const unsigned vertexArray = mesh.vertexArray.In(gpu->Life())) {
        gpu->BindVertexArray(vertexArray);
    } else {
        gpu->MakeVertexArray(mesh.vertexArray);
        glBindBuffer(GL_ARRAY_BUFFER, mesh.vertexBuffer.name.In(gpu->Life()));
        // Indexed by the kind of a vertex value, so the order must be that of its enumeration.
        constexpr Gpu::Attribute Places[] = {Gpu::Position, Gpu::Normal, Gpu::Tangent, Gpu::Color, Gpu::Uv};
        size_t offset = 0;
        for (const auto [kind, form] : mesh.layout) {
            const bool bytes = form == VertexValue::Form::Bytes4;
            // The forms made of floats are numbered from two components up: form 0 has 2 and form
            // 1 has 3, which moves the offset on by 12 bytes. Four bytes are normalized to 0 to 1.
            const int size = bytes ? 4 : static_cast<int>(form) + 2;
            Attribute(Places[static_cast<int>(kind)], size, bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, bytes, mesh.stride,
                      offset);
            offset += bytes ? 4 : size * sizeof(float);
        }
    }
    // The mesh's vertex array is bound by now and takes up the index buffer. The indices have 16
    // bits, so they reach vertices up to 65535.
    gpu->Update(mesh.indexBuffer, Gpu::BufferUse::Indices, std::as_bytes(std::span(mesh.indices)), sizeof(uint16_t));

    gpu->SetGlobal(Global::ObjectToWorld, {&how.toWorld[0][0], 16});
    const glm::vec4 veil = drawsInto ? glm::vec4(0) : VeilFor(how.state.blend, worldVeil);
    gpu->SetGlobal(Global::Veil, {&veil.x, 4});
    if (!gpu->Use({.material = how.material ? *how.material : *plainMesh,
                   .block = how.properties,
                   .fallback = "Error",
                   .variant = variant}))
        return;
    gpu->Apply(how.state);
    gpu->Apply(Gpu::Stencil());
    glDrawElements(GL_TRIANGLES, static_cast<int>(mesh.rangeCount), GL_UNSIGNED_SHORT,
                   reinterpret_cast<const void*>(mesh.rangeFirst * sizeof(uint16_t)));
    ++gpu->statistics.drawCalls;
    gpu->statistics.triangles += mesh.rangeCount / 3;
}

// Gives the current target's pixels from the top row down, with colours no longer multiplied by
// alpha. A frame that was drawn apart is shown first, and what is drawn to the window after that
// goes straight there.
Bitmap Renderer::ReadPixels() {
    ShowFrameApart();
    Bitmap bitmap(targetSize, 4);
    std::vector<uint8_t> rows(bitmap.pixels.size());
    glReadPixels(targetOrigin.x, targetOrigin.y, targetSize.x, targetSize.y, GL_RGBA, GL_UNSIGNED_BYTE, rows.data());
    const size_t length = size_t(targetSize.x) * 4;
    // GL delivers the lowest row first, so the rows are turned round. Four bytes a pixel fit GL's
    // default alignment of rows, so there is no padding between them.
    for (int y = 0; y < targetSize.y; ++y)
        std::copy_n(&rows[length * (targetSize.y - 1 - y)], length, &bitmap.pixels[length * y]);
    for (size_t at = 0; at < bitmap.pixels.size(); at += 4) {
        const unsigned alpha = bitmap.pixels[at + 3];
        // Opaque pixels need no division, and an alpha of 0 allows none.
        if (alpha == 255 || alpha == 0) continue;
        for (size_t channel = at; channel < at + 3; ++channel)
            bitmap.pixels[channel] =
                static_cast<uint8_t>(std::min(255u, (bitmap.pixels[channel] * 255u + alpha / 2) / alpha));
    }
    return bitmap;
}

// Does nothing while the context is the same. After a new one, GL's names from the old mean
// nothing, so the picture apart goes too, and drawsApart must fall before SetTarget, which would
// otherwise reach for it.
void Renderer::FollowContext() {
    if (!Changes(contextNumber, window.ContextNumber())) return;
    gpu->Restart();
    apart.reset();
    drawsApart = false;
    shadows = Shadows::None;
    SetTarget(nullptr);
}

}  // namespace engine
