#pragma once
#include <optional>

#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA.View/Tubes/RopePathSmoother.h"
#include "DadaZARA.View/Tubes/TubeGeometry.h"

namespace DadaZARA {

class RopeWorld;
class XpbdRope;

// Draws one rope of a world as a tube along its smoothed path. It casts and receives the light's shadows.
class RopeTubeRenderer : public engine::Component {
public:
    static constexpr float VisualRadiusScale = 0.93f;

    // On a new child of the world's node. `radial` is brought into 4 to 12.
    static RopeTubeRenderer& Create(RopeWorld& world, int rope, int radial, RopeMaterial material, std::string name);

    // ---- Shape. A rebuild costs one comparison of the particles while nothing has changed
    void Rebuild();
    // Drawn together towards `anchor`, from 1 for its full size to 0.
    void RebuildGathering(Vec3 anchor, float remaining);
    // For a caller that has brought the world's render smoothing up to date for all its tubes.
    void RebuildPrepared(const glm::mat4& pose = glm::mat4(1));
    // The same in two steps, for a batch. The first says whether the second is due; that one touches nothing but this
    // tube's path and mesh, so a worker may do it.
    bool PrepareGeometry(const glm::mat4& pose = glm::mat4(1));
    void BuildGeometry(const XpbdRope& rope);
    void SetVisualRadius(float radius);
    void SetAttachmentDepth(bool start, float depth);  // how far that end goes on down, into its handle
    float RadiusScale = 1;
    Bounds3 WorldBounds() const;

    // ---- Looks. A new skin drops what SetLook has set; tint and highlight stay
    void SetTint(glm::vec4 color, float smoothness);
    glm::vec4 Tint() const { return tint; }
    void SetHighlight(bool on);
    bool Highlighted() const { return highlighted; }
    static glm::vec4 HighlightColor(glm::vec4 color) { return glm::mix(color, glm::vec4(1), 0.55f); }
    void SetSkin(RopeSkin value, std::string requestedId);
    const RopeSkin& Skin() const { return skin; }
    const std::string& SkinId() const { return skinId; }  // as it was asked for
    bool SkinFellBack() const { return skinFellBack; }
    void SetLook(float lengthTiling, glm::vec4 emission);
    float LengthTiling() const;
    glm::vec4 Emission() const;

    // ---- For tools
    engine::MeshRenderer& Renderer() const { return *renderer; }
    const RopeMaterial& Material() const { return renderer->material; }
    const TubeGeometry& BuiltMesh() const { return *geometry; }
    int RenderRingCount() const { return geometry->Rings(); }
    float ActualCurveOffset() const { return smoother.MaxOffset; }

    DESCRIBE(RopeTubeRenderer, Component)

private:
    // All that a mesh depends on, but the particles.
    struct Inputs {
        glm::mat4 toLocal;
        float radius, startDepth, endDepth;
        int smoothingRevision;
        bool operator==(const Inputs&) const = default;
    };
    struct Look {
        float lengthTiling;
        glm::vec4 emission;
    };
    const XpbdRope& Rope() const;
    void ApplyAppearance(float smoothness = RopeRenderAssets::RopeSmoothness);

    engine::Ref<RopeWorld> world;
    int ropeIndex = 0;
    engine::Ref<engine::MeshRenderer> renderer;
    RopePathSmoother smoother;
    std::optional<TubeGeometry> geometry;
    float visualRadius = 0, startDepth = 0, endDepth = 0;
    std::optional<Inputs> built;
    std::vector<Vec3> builtPoints;

    glm::vec4 tint{1};
    RopeSkin skin;
    std::string skinId;
    std::optional<Look> look;
    bool highlighted = false, skinFellBack = false;
};

}  // namespace DadaZARA
