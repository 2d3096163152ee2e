#pragma once
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <span>
#include <vector>

#include "core/maths/Color.h"
#include "graphics/Rect.h"
#include "graphics/gpu/RenderState.h"

// What the interface is drawn with. Three things change at different times, so they are kept apart:
//
//     DrawItem    one graphic: a mesh in its own space, a placement, an alpha, a material, a texture. Kept from frame
//                 to frame; moving and fading touch 64 bytes on the GPU and no vertex
//     ClipRegion  a rectangle outside of which nothing shows, placed like an item
//     DrawList    the painter's order of a canvas with its clips and masks; recorded again only when the tree changes
//
// Neighbours in the order with the same material and state become one draw call by themselves, as long as their shader
// has room for their pictures (see Shader). What lies below something solid that fills the screen costs nothing, and
// of what lies below any other solid part no pixel is shaded.
namespace engine {

class Material;
class Texture;
struct DrawListData;
struct DrawPoolData;

struct DrawVertex {
    glm::vec3 position{0};  // in the item's own space; z counts for tilted items only, never for the order
    Color color;
    glm::vec2 uv{0};
    glm::vec2 uv2{0};  // for shaders that want a second pair; UI/Text does
};

// The shape of an item while it is built. Keep one and use it again, so that its memory is.
struct DrawMesh {
    std::vector<DrawVertex> vertices;
    // Triangles in any winding. If empty, each four vertices are a quad: lower left, upper left, upper right, lower
    // right, which is cheaper.
    std::vector<uint16_t> indices;

    void Clear() { vertices.clear(), indices.clear(); }
    void AddQuad(const Rect& place, const Rect& uv, Color color = {});
    // Corners keep their size, sides and middle stretch; borders that don't fit shrink together. `border` is in the
    // place's units, `uvBorder` in texture coordinates.
    void AddNineSlice(const Rect& place, const Insets& border, const Rect& uv, const Insets& uvBorder,
                      Color color = {});
    void AddTriangle(uint16_t first, uint16_t second, uint16_t third);
};

// The memory that items share; one for the application. A handle: copies are the same pool.
class DrawPool {
public:
    DrawPool();

private:
    friend class DrawItem;
    friend class ClipRegion;
    friend struct DrawListData;
    std::shared_ptr<DrawPoolData> data;
};

class DrawItem {
public:
    DrawItem() = default;  // takes no calls until one with a pool is moved here
    explicit DrawItem(const DrawPool& pool);
    DrawItem(DrawItem&& other) noexcept;
    DrawItem& operator=(DrawItem&& other) noexcept;
    ~DrawItem();

    void SetMesh(const DrawMesh& mesh);
    void SetMaterial(std::shared_ptr<Material> material);  // none: "UI/Default"
    void SetTexture(std::shared_ptr<Texture> texture);     // `_MainTex`; none: the material's, else white

    // Off: its material reads no `_MainTex` for this mesh, so it goes into one draw call with any neighbour.
    void SetNeedsTexture(bool value);
    // A part of its own space in which no pixel of it lets anything through while its alpha is 1. Empty: there is none.
    void SetSolid(const Rect& part);
    // On: that part is all of it, and shows nothing but the tint. So it may be a veil: see DrawData.h.
    void SetPlain(bool value);

    // From the item's space into the list's. For an overlay canvas that is pixels from the lower left.
    void SetPlacement(const glm::mat4& toList);
    // Times everything above it. An item with alpha 0 costs no pixels.
    void SetAlpha(float alpha);
    // Multiplies the vertex colours; its alpha is not used.
    void SetTint(Color tint);

private:
    friend class DrawList;
    friend struct DrawListData;
    std::shared_ptr<DrawPoolData> data;
    uint32_t slot = 0;
};

class ClipRegion {
public:
    ClipRegion() = default;
    explicit ClipRegion(const DrawPool& pool);
    ClipRegion(ClipRegion&& other) noexcept;
    ClipRegion& operator=(ClipRegion&& other) noexcept;
    ~ClipRegion();

    void Set(const Rect& rect, const glm::mat4& toList);

private:
    friend class DrawList;
    std::shared_ptr<DrawPoolData> data;
    uint32_t slot = 0;
};

struct DrawState {
    // One stencil bit (128) is free for effects that cut themselves out of a neighbour; nested masks leave it alone.
    // `Set` writes it where the item's alpha is at least a half, `Clear` takes it away on the item's whole mesh, the
    // last two draw only where it is set or clear.
    enum class OwnBit : uint8_t { Ignore, Set, Clear, WhereSet, WhereClear };

    Blend blend = Blend::Over;
    bool writesColor = true;
    OwnBit ownBit = OwnBit::Ignore;
    bool operator==(const DrawState&) const = default;
};

class DrawList {
public:
    explicit DrawList(const DrawPool& pool);
    DrawList(const DrawList&) = delete;
    DrawList& operator=(const DrawList&) = delete;
    ~DrawList();

    // The size of the overlay that it is drawn as. Without one nothing is taken to fill it.
    void SetScreen(glm::vec2 size);

    // Records a new order between the two. Items and regions that are gone by the time of drawing are left out. An
    // item stands in one list at a time, the last that took it, but there as often as it likes.
    void Begin();
    void End();

    void Draw(const DrawItem& item, const DrawState& state = {});

    // Until PopClip, only what lies inside this region (and those around it) shows. Regions that are turned against
    // one another take a stencil mask, all others cost nothing.
    void PushClip(const ClipRegion& region);
    void PopClip();

    // Until PopMask, only what lies on this item shows: where its alpha is at least a half. The item itself stays
    // invisible unless it is drawn too. Up to 127 may be nested.
    void PushMask(const DrawItem& item);
    void PopMask();

private:
    friend class Renderer;
    std::unique_ptr<DrawListData> data;
};

}  // namespace engine
