#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "graphics/DrawList.h"
#include "graphics/gpu/GpuBuffer.h"
#include "graphics/gpu/Looks.h"
#include "graphics/gpu/Shader.h"

// What DrawList.cpp arranges and Renderer.cpp draws.
//
// All items' vertices lie in one buffer, each mesh in a place of its own where it can be written again. A vertex knows
// its item's slot, and the vertex stage fetches the slot's placement from a small texture: so one draw call holds many
// items that move on their own, and moving one sends 64 bytes. A list's index buffer brings the meshes into painter's
// order; it is written again only when the order, a triangle count or a material changes. Whatever lies below an item
// that hides it is left out of that buffer, and its changes are nobody's business until it is seen again.
//
// Solid parts that hide less are drawn first, as depth alone. Each begins a layer, one nearer than all before it in the
// order, and every item is as near as the layer that it lies in: so the GPU leaves out by itself whatever a solid part
// covers, wherever that has moved by now. A part that fades or lies within a mask hides nothing. The world below has
// depths of its own; before its meshes the solid parts are drawn nearer than all of them.
//
// A veil is a plain colour over the whole screen that lets something through, as it lies below a window. If nothing
// shows through the lowest item, the picture is the same whether a veil lies over all of it at the end or over each
// item from the start. So veils are not drawn: the shaders lay their colours over whatever is in a lower layer. Where
// the world lies below, its ground, its meshes and the canvases in it take the colours, too.
namespace engine {

// One slot of the placement texture, four texels. Clips take slots too: their rows turn a point of the list into
// coordinates that run from -1 to 1 inside.
struct Placement {
    glm::vec4 rows[3] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    float alpha = 1;
    float clip = 0;         // slot of the clip; slot 0 lets everything through
    float tint = 0xFFFFFF;  // a float holds 24 bits exactly
    float picture = 0;      // which of its draw call's pictures it shows, and eight times the layer that it lies in
    static constexpr int Layer = 8;
    static constexpr uint32_t MostLayers = 4095;
};

struct DrawPoolData {
    static constexpr uint32_t None = ~0u;
    static constexpr uint32_t PlacementsPerRow = 256;  // of the texture

    struct Item {
        uint32_t generation = 0;
        uint32_t firstVertex = 0, vertexCount = 0, vertexRoom = 0;
        std::vector<uint16_t> indices;
        std::shared_ptr<Material> material;
        std::shared_ptr<Texture> texture;
        bool needsTexture = true;
        Rect solid;
        uint32_t solidCorners = None;  // the first of four vertices
        bool plain = false;
        enum class Cover : uint8_t { None, Veils, Hides } covers = Cover::None;  // the whole screen
        uint32_t looked = 0, veils = 0;   // when veils were last looked for, and how many lay below it then
        bool hidden = false;              // below one that does: no change of it is seen
        bool outside = false;             // of the screen, as it was last placed
        uint32_t list = None, build = 0;  // the last build that drew it
        uint32_t IndexCount() const {
            return indices.empty() ? vertexCount / 4 * 6 : static_cast<uint32_t>(indices.size());
        }
    };
    struct Region {
        uint32_t generation = 0;
        Rect rect;
        glm::mat4 toList{1};
        uint32_t list = None;
        bool hidden = false;
    };

    DrawPoolData();
    uint32_t TakeSlot();
    void FreeSlot(uint32_t slot);
    uint32_t TakeVertices(uint32_t room);
    void SetMesh(uint32_t slot, const DrawMesh& mesh);
    void SetSolid(uint32_t slot, const Rect& part);
    void SetLayer(const Item& item, uint32_t layer);  // of its solid part
    void OrderChanged(const Item& item);              // or whatever decides what is drawn together
    void LooksChanged(uint32_t slot);
    void PlacementChanged(uint32_t slot);
    Item::Cover CoverOf(uint32_t slot) const;
    bool IsOutside(uint32_t slot) const;

    std::vector<Item> items;  // by slot
    std::vector<Placement> placements;
    std::vector<uint32_t> freeSlots;
    std::vector<Region> regions;
    std::vector<uint32_t> freeRegions;
    std::vector<DrawListData*> lists;

    std::vector<DrawVertex> vertices;
    std::vector<uint32_t> vertexSlots;
    std::array<std::vector<uint32_t>, 32> freeVertices;  // by the power of two of their room

    GpuBuffer vertexBuffer, vertexSlotBuffer;
    GpuBuffer placementTexture;  // its name is a texture's
    uint32_t meshesRebuilt = 0;
};

struct DrawListData {
    enum class Step : uint8_t { Draw, PushClip, PopClip, PushMask, PopMask };
    struct Command {
        Step step;
        uint32_t slot = 0, generation = 0;
        DrawState state = {};
    };
    // A region as it stands in the order, cut by those around it.
    struct Clip {
        uint32_t region = 0;
        uint32_t parent = 0;  // place in `clips`
        uint32_t slot = 0;    // of its placement
        bool byStencil = false;
        Rect rect;           // in `frame`
        glm::mat4 frame{1};  // to the list
        DrawItem mask;       // its shape, if byStencil
    };
    enum class Mask : uint8_t { None, Open, Close };
    struct Batch {
        const Material* material;
        DrawState state;
        Mask mask;
        uint8_t level;         // how many masks lie around it
        uint8_t pictured = 0;  // bits: which of the pictures are taken
        std::array<Texture*, Shader::MostPictures> pictures{};
        uint32_t first = 0, count = 0;

        bool JoinsWith(const Batch& other) const {
            return material == other.material && state == other.state && mask == other.mask && level == other.level;
        }
        // The place for this picture, the wanted one if it is not below 0; none when there is no room.
        std::optional<int> PlaceFor(Texture* texture, int wanted) const;
    };

    explicit DrawListData(const DrawPool& pool);
    ~DrawListData();
    void Record(Step step, uint32_t slot, const DrawState& state);
    // Brings `indices` and `batches` up to date; true if they are new.
    bool Update();
    glm::vec4 VeilOverWorld() const;  // multiplied by its alpha

    DrawPool pool;
    DrawPoolData& shared;
    uint32_t index;
    std::vector<Command> commands;
    bool changed = true, clipsMoved = false;
    bool looksChanged = true;    // something that was drawn looks otherwise since
    glm::vec2 screen{0};         // see DrawList::SetScreen
    bool liesOverWorld = false;  // which takes its veils: they need no floor of its own

    std::vector<Clip> clips;  // the first lets everything through
    size_t clipCount = 1;
    std::vector<uint32_t> indices;  // those of the batches, then those of the solid parts
    std::vector<Batch> batches;
    uint32_t firstSolid = 0;
    static constexpr size_t MostVeils = 4;
    std::array<glm::vec4, MostVeils> veils{};  // the slot of each, and the layer that it begins

    Looks drawnLooks{.changes = true};  // of its materials, when it was last drawn
    glm::mat4 drawnView{0};
    GpuBuffer indexBuffer;
    GpuName vertexArray;

private:
    size_t FirstSeen();
    void FindVeils(size_t firstSeen);
    void Build();
    void HideAllBefore(size_t firstSeen);
    void AppendFrom(size_t firstSeen);
    void Place(Clip& clip);
    void AddSolid(const DrawPoolData::Item& item);
    void Append(uint32_t slot, const Clip& clip, const DrawState& state, Mask mask, size_t level);
    uint32_t build = 0;
    uint32_t layer = 0;
    std::vector<uint32_t> solids;        // indices
    std::vector<uint32_t> veiling;       // slots
    std::shared_ptr<Texture> lateFloor;  // the picture that hides all below it once it is there
};

}  // namespace engine
