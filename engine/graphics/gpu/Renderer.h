#pragma once
#include <functional>
#include <glm/mat4x4.hpp>
#include <memory>
#include <span>
#include <vector>

#include "core/maths/Color.h"
#include "graphics/Bitmap.h"
#include "graphics/Display.h"
#include "graphics/FrameStatistics.h"
#include "graphics/gpu/Looks.h"
#include "graphics/gpu/RenderState.h"
#include "graphics/scenery/CameraView.h"

namespace engine {

class DrawList;
struct DrawListData;
class FrameApart;
class Gpu;
class Material;
class Mesh;
class PropertyBlock;
class Shader;
class RenderTexture;
class ShaderLibrary;
class Texture;
class Window;
enum class Variant : uint8_t;

// The light that shaders with `Lit` work with. Colours may be brighter than 1.
struct Lighting {
    glm::vec3 towardsLight{0, 1, 0}, light{0};
    glm::vec3 sky{0}, equator{0}, ground{0};  // from above, from the sides and from below
};

// Draws into the window and into render textures. A frame:
//
//     renderer.BeginFrame(clocks.scaled);
//     renderer.Clear(cream);
//     renderer.DrawOverlay(canvas);
//     renderer.EndFrame();
//     window.Present();
class Renderer {
public:
    Renderer(Window& window, ShaderLibrary& shaders);
    ~Renderer();

    // Before a frame.
    void SetQuality(const Quality& value);
    void SetEffects(const Effects& value);
    // The time is what shaders see; it should stand still with the game.
    void BeginFrame(double seconds);
    // What this frame cost. Frames that nobody begins count towards the next one.
    const FrameStatistics& EndFrame();

    // Where the following calls draw; none for the window, as at the start of each frame.
    void SetTarget(RenderTexture* target);
    glm::ivec2 TargetSize() const { return targetSize; }
    void Clear(Color color);

    // ---- The interface
    // List units are the target's pixels, from the lower left.
    void DrawOverlay(DrawList& list);
    // With the next overlay and below it: nothing is shaded that this covers, and its veils cost nothing. The world
    // comes first, on a ground of one colour; then lists, each into a part of the target.
    void DrawBelow(Color ground, std::function<void()> drawWorld);
    void DrawBelow(DrawList& list, const glm::mat4& viewProjection, const Rect& pixels);
    void Draw(DrawList& list, const glm::mat4& viewProjection);
    // Whether the list would look otherwise than when it was last drawn. What only a shader moves with the time counts
    // when it `pleases`: see Scenery::Pleases. One that stands before a camera also differs when that sees it from
    // elsewhere.
    bool WouldDiffer(DrawList& list, bool pleases, const glm::mat4* view = nullptr);

    // ---- The world
    // Only the view's part of the target: depth, and the colour if there is one.
    void ClearView(const CameraView& view, const Color* color);
    // What the following meshes are seen by, until the next target or list. `behindAll`: only where nothing stands yet.
    void SetView(const CameraView& view, bool behindAll = false);
    void SetLighting(const Lighting& lighting);
    // Until the next target, meshes are drawn into the shadow map, as the light sees them through this square,
    // orthographic view. Their shadows last to the end of the frame; a frame without any gives the map's memory back.
    void BeginShadows(const CameraView& light);
    struct MeshDraw {
        const Material* material = nullptr;  // none: "Lit"
        const PropertyBlock* properties = nullptr;
        glm::mat4 toWorld{1};
        RenderState state;
        bool receivesShadows = false;
    };
    void Draw(Mesh& mesh, const MeshDraw& how);

    // Between these two the calls above draw nothing. The second says whether they would give another picture of the
    // world than the last frame has.
    void BeginRehearsal();
    bool EndRehearsal(bool pleases);

    // Compiles now and not when it is first drawn. False if this device refuses it.
    bool Prepare(Shader& shader);

    // The target's pixels, with whatever has been drawn so far.
    Bitmap ReadPixels();

private:
    enum class Shadows : uint8_t { None, BeingCast, Cast };
    // After the loss of the context everything is made again as it is drawn.
    void FollowContext();
    void ShowFrameApart();
    void ClearPart(const Rect& pixels, const glm::vec4* color);
    void SetPixels(const Rect& pixels);
    void Draw(Mesh& mesh, const MeshDraw& how, Variant variant);
    struct Sheet {
        DrawListData& list;
        glm::mat4 viewProjection;
        Rect pixels;
        glm::vec4 veil{0};  // that a higher sheet lays over it
    };
    void Draw(std::span<const Sheet> sheets);
    void Send(std::span<const Sheet> sheets);
    void Send(DrawListData& list);
    template <class Action>
    void Each(std::span<const Sheet> sheets, float thickness, const Action& draw);
    void DrawWorld(DrawListData& overlay);
    void CoverWorld();
    bool HidesByDepth(const DrawListData& list);
    void DrawSolids(const DrawListData& list);
    void DrawBatches(const Sheet& sheet, bool testsDepth);
    Looks LooksOf(const DrawListData& list);
    void AddMaterial(Looks& looks, const Material& material, const PropertyBlock* block,
                     std::span<Texture* const> pictures, Variant variant);

    Window& window;
    ShaderLibrary& shaders;
    std::unique_ptr<Gpu> gpu;
    int contextNumber;
    Color ground;                                    // below the next overlay
    std::function<void()> worldBelow;                // the same
    std::vector<Sheet> below;                        // the same
    bool mustCover = false;                          // the world's depth has been cleared below the overlay
    glm::vec4 worldVeil{0};                          // of the overlay, while the world below it is drawn
    std::shared_ptr<Material> plainItem, plainMesh;  // for what has no material
    const void* drawsInto = nullptr;                 // a texture, or the window
    glm::ivec2 targetOrigin{0}, targetSize{0};
    Quality quality;
    Effects effects;
    Shadows shadows = Shadows::None;
    Looks world, drawnWorld;  // of this frame or rehearsal, and of the last frame
    bool rehearses = false;
    std::unique_ptr<FrameApart> apart;  // while there are effects, or the quality is not the window's
    bool drawsApart = false;            // from a frame's beginning until it is put on the screen
    float targetScale = 1;
    float time = 0;
    FrameStatistics finished;
};

}  // namespace engine
