#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "models/Models.h"
#include "ui/Sprites.h"

namespace DadaZARA {

using RopeMaterial = std::shared_ptr<engine::Material>;

struct RopeRenderAssetsSO {
    RopeMaterial Primary, Fallback, ContactShadow;
    bool HasAllSlots() const { return Primary && Fallback && ContactShadow; }
    DESCRIBE(RopeRenderAssetsSO, engine::Record, Primary, Fallback, ContactShadow)
};

struct RopeSkinSO {
    std::string Id, DisplayName;
    RopeMaterial Material;
    engine::Paint DefaultTint;
    float LengthTiling = 0.5f;  // how often the texture is repeated in a metre
    engine::Paint Emission{engine::Color::Hex(0x000000)};
    engine::SpriteRef Texture, Thumbnail;
    DESCRIBE(RopeSkinSO, engine::Record, Id, DisplayName, Material, DefaultTint, LengthTiling, Emission, Texture,
             Thumbnail)
};
using RopeSkin = std::shared_ptr<const RopeSkinSO>;

struct RopeSkinCatalog {
    static constexpr std::string_view Address = "DadaZARA/SkinCatalog", FallbackSkinId = "default";

    std::vector<RopeSkin> Skins;
    std::string ExplicitDefault;  // an id, or empty

    static bool IsUsable(const RopeSkin& skin);
    RopeSkin Find(std::string_view id) const;    // the first of that id
    RopeSkin TryGet(std::string_view id) const;  // the same, if it has a material
    const std::vector<RopeSkin>& All() const { return Skins; }
    std::vector<RopeSkin> Selectable() const;  // the usable ones, each id once
    RopeSkin Default() const;
    static std::string DisplayNameOf(const RopeSkin& skin);
    bool ContainsAsset(const RopeSkin& skin) const;
    bool TryValidate(std::string& error) const;

    DESCRIBE(RopeSkinCatalog, engine::Record, Skins, ExplicitDefault)
};

// The materials that all ropes share; RopeAssetRegistry brings them. What differs from rope to rope goes into its
// renderer's own properties, which allocates nothing after the first time.
class RopeRenderAssets {
public:
    static constexpr std::string_view SourcePrimary = "resources", SourceFallback = "fallback",
                                      SourceMissing = "missing";
    static constexpr float RopeSmoothness = 0.45f, HandleSmoothness = 0.55f, FloorSmoothness = 0.15f,
                           GridSmoothness = 0.05f;

    static void Inject(std::shared_ptr<const RopeRenderAssetsSO> assets);
    static const RopeRenderAssetsSO* Source();

    // The primary material, else the fallback, else none; either trouble is logged once for each injection.
    static RopeMaterial Shared();
    static std::string_view ResolvedSource();  // empty until Shared has been asked
    static RopeMaterial ContactShadow();       // none unless usable
    static bool IsUsable(const RopeMaterial& material);

    struct Choice {
        RopeMaterial material;
        std::string_view source;
    };
    static Choice Pick(const RopeMaterial& primary, const RopeMaterial& fallback);

    struct SkinMaterial {
        RopeMaterial material;
        RopeSkin skin;
        bool fellBack;  // to the shared material
    };
    static SkinMaterial MaterialFor(const RopeSkinCatalog* catalog, std::string_view skinId);

    static void ApplyTint(engine::Visual& renderer, glm::vec4 color, float smoothness);
    static void ApplySkin(engine::Visual& renderer, const RopeSkin& skin, glm::vec4 tint, float smoothness);
    static void ApplySkin(engine::Visual& renderer, const RopeSkin& skin, glm::vec4 tint, float smoothness,
                          float lengthTiling, glm::vec4 emission);
    static std::shared_ptr<engine::Texture> ReadMaterialDefaultTexture(const RopeMaterial& material);

private:
    static RopeRenderAssets& Own();

    std::shared_ptr<const RopeRenderAssetsSO> source;
    std::string_view resolvedSource;
};

// What is blended over a rope board is drawn in this order.
enum class RopeLayer : int { Planks = -40, Sockets = -30, ContactShadow = -20, Marks = 0 };
void BlendOverBoard(engine::Visual& visual, RopeLayer layer);

}  // namespace DadaZARA
