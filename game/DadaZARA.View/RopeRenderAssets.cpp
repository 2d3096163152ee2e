/*
 * Chooses the material and the property values with which ropes are drawn. The catalog finds and
 * validates skins by id, and RopeRenderAssets falls back from a skin's material to the shared
 * primary and then to the shared fallback. The shared source is injected from outside and kept in
 * an application service, together with the name of the choice last reported, so that a fallback
 * is logged once and not at each call. ApplySkin then writes material, tint, texture and look to a
 * single renderer.
 */
#include "DadaZARA.View/RopeRenderAssets.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/Changes.h"
#include "core/Log.h"
#include "core/reflection/DataClass.h"

namespace DadaZARA {

REGISTER_DATA(RopeRenderAssetsSO, RopeSkinCatalog)

using namespace engine;

namespace {

constexpr PropertyId BaseColorId = "_BaseColor", ColorId = "_Color", SmoothnessId = "_Smoothness",
                     GlossinessId = "_Glossiness", BaseMapId = "_BaseMap", MainTexId = "_MainTex",
                     BaseMapAreaId = "_BaseMapArea", LengthTilingId = "_LengthTiling",
                     EmissionColorId = "_EmissionColor";

}  // namespace

// ---- Skins

bool RopeSkinCatalog::IsUsable(const RopeSkin& skin) {
    return skin && !skin->Id.empty() && RopeRenderAssets::IsUsable(skin->Material);
}

RopeSkin RopeSkinCatalog::Find(std::string_view id) const {
    // With two skins of one id the first wins, and the other functions rely on that. The skin
    // found may still have no material or an unusable one. An empty id finds nothing, even if some
    // skin has an empty id.
    const auto found = std::ranges::find_if(Skins, [&](const RopeSkin& skin) { return skin && skin->Id == id; });
    return id.empty() || found == Skins.end() ? nullptr : *found;
}

// Asks only that a material is there, not that its shader works, so it is less strict than
// IsUsable.
RopeSkin RopeSkinCatalog::TryGet(std::string_view id) const {
    const RopeSkin skin = Find(id);
    return skin && skin->Material ? skin : nullptr;
}

// Keeps the order of the catalog and takes an id only once. The count runs over the skins already
// accepted, so an unusable skin does not block a usable one of the same id that comes later.
std::vector<RopeSkin> RopeSkinCatalog::Selectable() const {
    std::vector<RopeSkin> skins;
    for (const RopeSkin& skin : Skins)
        if (IsUsable(skin) && std::ranges::count(skins, skin->Id, &RopeSkinSO::Id) == 0) skins.push_back(skin);
    return skins;
}

// Tries the explicit default, then the fallback id, then the first usable skin in the list. If
// "default" is named but broken and "laid" comes after it, the result is "laid". It is null only
// if no skin can be used.
RopeSkin RopeSkinCatalog::Default() const {
    for (const RopeSkin& skin : {Find(ExplicitDefault), Find(FallbackSkinId)})
        if (IsUsable(skin)) return skin;
    const auto first = std::ranges::find_if(Skins, IsUsable);
    return first == Skins.end() ? nullptr : *first;
}

std::string RopeSkinCatalog::DisplayNameOf(const RopeSkin& skin) {
    if (!skin) return "—";
    if (skin->Id == FallbackSkinId) return "默认纯色";
    return skin->DisplayName.empty() ? skin->Id : skin->DisplayName;
}

bool RopeSkinCatalog::ContainsAsset(const RopeSkin& skin) const {
    return skin && std::ranges::count(Skins, skin) > 0;
}

// Gathers all faults instead of stopping at the first. The text is overwritten in any case and is
// empty when the catalog is valid.
bool RopeSkinCatalog::TryValidate(std::string& error) const {
    std::vector<std::string> faults;
    if (Skins.empty()) faults.emplace_back("皮肤列表为空");
    for (size_t at = 0; at < Skins.size(); ++at) {
        const RopeSkin& skin = Skins[at];
        if (!skin) {
            faults.push_back(fmt::format("皮肤[{}] 为空", at));
            continue;
        }
        // Find returns the first skin with an id, so of two skins that share one only the later is
        // reported as a duplicate.
        if (skin->Id.empty())
            faults.push_back(fmt::format("皮肤[{}] id 为空", at));
        else if (Find(skin->Id) != skin)
            faults.push_back("皮肤 id 重复：" + skin->Id);
        if (!skin->Material)
            faults.push_back(fmt::format("皮肤 {} 缺少材质", skin->Id));
        else if (!RopeRenderAssets::IsUsable(skin->Material))
            faults.push_back(fmt::format("皮肤 {} 材质 shader 不可用", skin->Id));
    }
    // An empty default is no fault, since Default can do without it. One that is named must be in
    // the catalog and usable.
    if (const RopeSkin named = Find(ExplicitDefault); named && !IsUsable(named))
        faults.push_back("显式默认皮肤无效：" + ExplicitDefault);
    else if (!named && !ExplicitDefault.empty())
        faults.push_back("显式默认皮肤未登记在目录中（必须是同一个资产引用）：" + ExplicitDefault);
    error = fmt::format("{}", fmt::join(faults, "；"));
    return faults.empty();
}

// ---- The shared materials

RopeRenderAssets& RopeRenderAssets::Own() {
    return Application::Current().Service<RopeRenderAssets>();
}

void RopeRenderAssets::Inject(std::shared_ptr<const RopeRenderAssetsSO> assets) {
    Own().source = std::move(assets);
    // Forgets which choice was last reported, so the next call of Shared logs a fallback or a
    // missing material of the new source again.
    Own().resolvedSource = {};
}

const RopeRenderAssetsSO* RopeRenderAssets::Source() {
    return Own().source.get();
}

std::string_view RopeRenderAssets::ResolvedSource() {
    return Own().resolvedSource;
}

bool RopeRenderAssets::IsUsable(const RopeMaterial& material) {
    // A material whose shader was replaced by the engine's fallback can still be drawn, but it
    // counts as unusable here so that a better one is chosen.
    return material && material->GetShader() && !material->GetShader()->IsFallback();
}

RopeRenderAssets::Choice RopeRenderAssets::Pick(const RopeMaterial& primary, const RopeMaterial& fallback) {
    if (IsUsable(primary)) return {primary, SourcePrimary};
    if (IsUsable(fallback)) return {fallback, SourceFallback};
    return {nullptr, SourceMissing};
}

// Picked anew each time: a device refuses a shader only when it is first drawn.
RopeMaterial RopeRenderAssets::Shared() {
    const Choice choice = Source() ? Pick(Source()->Primary, Source()->Fallback) : Pick(nullptr, nullptr);
    // Only a change of the choice goes on to the log. A return to the primary material is
    // remembered as well but says nothing, and a later fallback is then reported again.
    if (!Changes(Own().resolvedSource, choice.source)) return choice.material;
    if (choice.source == SourceFallback)
        Log::Warning(
            "[DadaZARA] 主材质不可用（缺失或 shader "
            "在当前平台不受支持），已回退到兜底材质：画面只剩平色，没有假光照。");
    if (choice.source == SourceMissing)
        Log::Error(
            "[DadaZARA] 主材质与兜底材质都不可用（DadaZARA/RopeRenderAssets）。"
            "请检查含该资源的远程内容、已下载的远端清单，以及 shader 是否编译通过。");
    return choice.material;
}

RopeMaterial RopeRenderAssets::ContactShadow() {
    // Has no fallback: without a usable material of its own the result is null.
    return Source() && IsUsable(Source()->ContactShadow) ? Source()->ContactShadow : nullptr;
}

RopeRenderAssets::SkinMaterial RopeRenderAssets::MaterialFor(const RopeSkinCatalog* catalog, std::string_view skinId) {
    // The skin found is returned even when its material cannot be used. The caller can thus tell
    // an unknown id, where the skin is null, from a known skin that fell back.
    const RopeSkin skin = catalog ? catalog->Find(skinId) : nullptr;
    if (skin && IsUsable(skin->Material)) return {skin->Material, skin, false};
    return {Shared(), skin, true};
}

// ---- What a renderer has of its own

void RopeRenderAssets::ApplyTint(Visual& renderer, glm::vec4 color, float smoothness) {
    // Each value is set under two names, so a shader that reads either of them gets it.
    for (const PropertyId id : {BaseColorId, ColorId}) renderer.properties.Set(id, color);
    for (const PropertyId id : {SmoothnessId, GlossinessId}) renderer.properties.Set(id, smoothness);
}

void RopeRenderAssets::ApplySkin(Visual& renderer, const RopeSkin& skin, glm::vec4 tint, float smoothness) {
    // Without a skin, the tiling and emission come from a default RopeSkinSO, so this overload
    // needs no case of its own for null.
    const RopeSkinSO plain, &values = skin ? *skin : plain;
    ApplySkin(renderer, skin, tint, smoothness, values.LengthTiling, values.Emission.ToVector());
}

void RopeRenderAssets::ApplySkin(Visual& renderer, const RopeSkin& skin, glm::vec4 tint, float smoothness,
                                 float lengthTiling, glm::vec4 emission) {
    const RopeMaterial material = skin && IsUsable(skin->Material) ? skin->Material : Shared();
    // If not even the shared fallback can be used, the renderer keeps the material it had, while
    // the properties below are still set.
    if (material) renderer.material = material;
    ApplyTint(renderer, tint, smoothness);
    PropertyBlock& block = renderer.properties;
    block.Set(LengthTilingId, std::max(lengthTiling, 0.0f));
    block.Set(EmissionColorId, emission);

    // No texture is white.
    const Sprite* picture = skin ? skin->Texture.get() : nullptr;
    // The skin's own picture goes first, then the texture of the material chosen above. The
    // properties override the material, so its texture has to be passed on here or it would be
    // lost.
    const auto texture = picture ? picture->texture : ReadMaterialDefaultTexture(material);
    for (const PropertyId id : {BaseMapId, MainTexId}) block.Set(id, texture);
    // A picture may be only a part of its texture, and the area says which. Without a picture the
    // entry is removed, or the area of an earlier skin would go on cutting the new texture.
    if (picture)
        block.Set(BaseMapAreaId, glm::vec4(picture->uv.min, picture->uv.max));
    else
        block.Remove(BaseMapAreaId);
}

std::shared_ptr<Texture> RopeRenderAssets::ReadMaterialDefaultTexture(const RopeMaterial& material) {
    if (!material) return nullptr;
    // Prefers the base map and otherwise asks for the main texture, which may be null as well.
    return material->TextureOf(material->TextureOf(BaseMapId) ? BaseMapId : MainTexId);
}

void BlendOverBoard(Visual& visual, RopeLayer layer) {
    visual.state.blend = Blend::Over;
    // Blended layers do not write depth, so they cannot hide one another by it. Their order comes
    // from the layer's number instead, and only the planks receive shadows.
    visual.state.writesDepth = false;
    visual.order = static_cast<int>(layer);
    visual.receivesShadows = layer == RopeLayer::Planks;
}

}  // namespace DadaZARA
