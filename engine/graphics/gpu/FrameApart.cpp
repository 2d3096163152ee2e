/*
 * Gives a frame a texture to be drawn into and then passes it through the effects that are on. Fit
 * makes the picture and must run before Picture or Show, which rely on it. The constructor records
 * a list with one rectangle over the whole target; Copy changes only that rectangle's texture,
 * material and alpha, and draws the same list again for each step.
 */
#include "graphics/gpu/FrameApart.h"

#include <algorithm>
#include <glm/common.hpp>

#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/gpu/Renderer.h"

namespace engine {

constexpr int PixelsPerGlowTexel = 8;
constexpr float LongestTrail = 0.85f;  // the share of the frames before that stays

FrameApart::FrameApart(ShaderLibrary& shaders)
    : gather(std::make_shared<Material>(shaders.Find("Effects/Glow"))),
      finish(std::make_shared<Material>(shaders.Find("Effects/Finish"))) {
    DrawMesh mesh;
    mesh.AddQuad({{-1, -1}, {1, 1}}, {{0, 0}, {1, 1}});
    rectangle.SetMesh(mesh);
    list.Begin();
    list.Draw(rectangle);
    list.End();
}

void FrameApart::Fit(glm::ivec2 size, const Effects& effects) {
    size = glm::max(size, 1);
    const bool wide = effects.hdr && effects.bloom > 0;  // nothing else would see the difference
    // A changed size or colour range makes a new picture. The trail and the glow are dropped with
    // it, and Show makes them again from its size.
    if (picture && picture->Size() == size && wideRange == wide) return;
    wideRange = wide;
    picture = std::make_shared<RenderTexture>(size, Texture::Options{.wideRange = wide});
    trail = glow = nullptr;
}

void FrameApart::Show(Renderer& renderer, const Effects& effects) {
    if (effects.motionBlur > 0) {
        // At a blur of 0.5, 0.425 of the trail stays and the new frame is laid over it with alpha
        // 0.575. A trail just made holds nothing yet, so the first frame goes in with alpha 1.
        const float stays = trail ? LongestTrail * std::min(effects.motionBlur, 1.0f) : 0;
        if (!trail) trail = std::make_shared<RenderTexture>(picture->Size());
        Copy(renderer, picture, trail.get(), nullptr, 1 - stays);
    } else {
        trail = nullptr;
    }
    if (effects.bloom > 0) {
        if (!glow) glow = std::make_shared<RenderTexture>(picture->Size() / PixelsPerGlowTexel);
        Copy(renderer, picture, glow.get(), gather);
    } else {
        glow = nullptr;
    }
    finish->Set("_Glow", glow);
    finish->Set("_Bloom", effects.bloom);
    finish->Set("_Fringes", effects.chromaticAberration);
    finish->Set("_Vignette", effects.vignette);
    Copy(renderer, trail ? trail : picture, nullptr, effects.Any() ? finish : nullptr);
}

void FrameApart::Copy(Renderer& renderer, const Sheet& from, RenderTexture* to, std::shared_ptr<Material> through,
                      float alpha) {
    rectangle.SetTexture(from);
    rectangle.SetMaterial(std::move(through));
    rectangle.SetAlpha(alpha);
    renderer.SetTarget(to);
    renderer.Draw(list, glm::mat4(1));
}

}  // namespace engine
