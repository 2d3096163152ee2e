#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <memory>
#include <optional>
#include <vector>

#include "core/Component.h"
#include "graphics/Material.h"
#include "graphics/gpu/RenderState.h"
#include "graphics/scenery/CameraView.h"
#include "graphics/scenery/LineShape.h"
#include "graphics/scenery/Mesh.h"

// What stands in the world: cameras, a light, meshes and lines, as components of nodes. The interface is drawn apart
// and above.
namespace engine {

struct Effects;
class Renderer;
class RenderTexture;
class Visual;

enum class CameraClear : uint8_t { Color, Depth, Nothing };
DESCRIBE_ENUM(CameraClear, Color, Depth, Nothing)

inline constexpr int BackdropLayer = 31;  // cameras don't see it unless they ask to

// Looks along its node's z. Draws while it is enabled; its view can be asked for at any time.
class Camera : public Component {
public:
    bool isMain = false;  // the one that Scenery::MainCamera finds
    int order = 0;        // lower ones draw first
    bool orthographic = false;
    float fieldOfView = 60;  // degrees, vertical
    float halfHeight = 5;    // of an orthographic one, in world units
    float nearPlane = 0.3f, farPlane = 1000;
    float aspect = 0;                          // 0: that of its pixels
    uint32_t layers = ~(1u << BackdropLayer);  // a bit for each layer of visuals that it sees
    CameraClear clear = CameraClear::Color;
    Color background = Color::Hex(0x000000);
    Rect viewport{{0, 0}, {1, 1}};  // in parts of the screen or target
    std::shared_ptr<RenderTexture> target;
    bool allowsHdr = true;  // the main camera's counts, where the quality has it

    // From the lower left of the screen or target.
    Rect Pixels() const;
    void SetPixels(const Rect& pixels);
    CameraView View() const;
    bool Sees(const Visual& visual) const;

    DESCRIBE(Camera, Component, isMain, order, orthographic, fieldOfView, halfHeight, nearPlane, farPlane, aspect,
             clear, background)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    glm::vec2 TargetSize() const;
};

// Shines along its node's z, from infinitely far away. The first enabled one counts.
class DirectionalLight : public Component {
public:
    Color color;
    float intensity = 1;
    // Soft ones, within so many units of its node. The nearer that ends, the finer they are.
    bool castsShadows = false;
    float shadowReach = 5;
    DESCRIBE(DirectionalLight, Component, color, intensity, castsShadows, shadowReach)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
};

// Effects on the whole frame, each with its intensity; one without a value it does not have. The first enabled one
// counts.
class Volume : public Component {
public:
    std::optional<float> bloom, motionBlur, chromaticAberration, vignette;
    DESCRIBE(Volume, Component, bloom, motionBlur, chromaticAberration, vignette)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
};

// Whatever cameras see. Values in `properties` go before those of the shared material.
class Visual : public Component {
public:
    std::shared_ptr<Material> material;
    PropertyBlock properties;
    RenderState state;
    int order = 0;                // among the solid and among the blended; of these, the farthest comes first otherwise
    int layer = 0;                // 0 to 31, for cameras and for those who pick among visuals
    bool castsShadows = true;     // unless it is blended
    bool receivesShadows = true;  // as far as its shader asks for the light
    bool isDrawnByAnother = false;  // as a part of a larger mesh; it can still be picked

    // The mesh as this camera sees it; none if there is nothing to see.
    virtual Mesh* MeshFor(const CameraView& view) = 0;
    virtual bool InWorldSpace() const { return false; }
    // Empty without a mesh.
    Mesh::Bounds WorldBounds() const;

    DESCRIBE(Visual, Component, order, layer, castsShadows, receivesShadows)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
    virtual const Mesh* Shape() const = 0;
};

class MeshRenderer : public Visual {
public:
    std::shared_ptr<Mesh> mesh;
    Mesh* MeshFor(const CameraView&) override { return mesh.get(); }
    DESCRIBE(MeshRenderer, Visual)

protected:
    const Mesh* Shape() const override { return mesh.get(); }
};

// A line through points of the world, or of its node's space; widths are world units in both cases. It has no body,
// and no part in shadows.
class LineRenderer : public Visual {
public:
    LineRenderer();
    void SetPoints(std::span<const glm::vec3> value);
    std::span<const glm::vec3> Points() const { return points; }
    void SetStyle(const LineStyle& value);
    const LineStyle& Style() const { return style; }
    void SetWorldSpace(bool value);

    Mesh* MeshFor(const CameraView& view) override;
    bool InWorldSpace() const override { return true; }
    DESCRIBE(LineRenderer, Visual)

protected:
    const Mesh* Shape() const override { return &mesh; }

private:
    std::vector<glm::vec3> points, placed;
    LineStyle style;
    bool worldSpace = true, changed = true;
    glm::vec3 viewpoint{0};
    Mesh mesh;
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
};

// All of it together. A service of the application.
class Scenery : public Object {
public:
    // In pixels; for cameras without a target.
    void SetScreen(glm::vec2 pixels) { screen = pixels; }
    glm::vec2 Screen() const { return screen; }

    // The enabled camera that is marked as main, or none.
    Camera* MainCamera() const;

    Volume* FirstVolume() const { return volumes.empty() ? nullptr : volumes[0]; }
    Effects FrameEffects() const;

    // Light from everywhere: from above, from the sides and from below.
    struct Ambient {
        glm::vec3 sky{0.4f}, equator{0.4f}, ground{0.4f};
    };
    Ambient ambient;
    void SetAmbient(glm::vec3 color) { ambient = {color, color, color}; }

    // Whether what moves only to please, such as clouds, may move in this frame: on the beats of the clocks, and not on
    // a scene that lies below another screen.
    bool Pleases() const;
    std::function<bool()> isCovered;

    // Whether Draw would give another picture than it did the last time.
    bool NeedsDrawing(Renderer& renderer);
    // What every enabled camera sees, in their order. Leaves the renderer at the window.
    void Draw(Renderer& renderer);

private:
    friend class Camera;
    friend class DirectionalLight;
    friend class Visual;
    friend class Volume;
    void CastShadows(Renderer& renderer, const DirectionalLight& light);
    void Draw(Renderer& renderer, const Camera& camera);

    struct Seen {
        Visual* visual;
        Mesh* mesh;
        float distance;
    };
    glm::vec2 screen{1080, 1920};
    std::vector<Camera*> cameras;
    std::vector<DirectionalLight*> lights;
    std::vector<Visual*> visuals;
    std::vector<Volume*> volumes;
    std::vector<Seen> seen;
    bool wasSeen = false;  // by any camera, when it was last drawn
};

}  // namespace engine
