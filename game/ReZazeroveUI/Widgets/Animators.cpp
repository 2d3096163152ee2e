/*
 * Turns nodes, pages through sprites and fades groups of graphics, with the scaled frame time as
 * the clock for the first two. The flip-book loads its sprites in Initialize, and until that has
 * found some, Play has no effect. From then on OnUpdate moves the index by way of SetFrame, the
 * one place that hands a sprite to the image.
 */
#include "ReZazeroveUI/Widgets/Animators.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Now.h"
#include "core/maths/Euler.h"
#include "ui/Sprites.h"

namespace ReZazerove {

void RotateObj::OnUpdate() {
    if (!enableRotate) return;
    const glm::quat turn = Euler(rotateSpeed * FrameSeconds(Clock::Scaled)), own = node.Rotation();
    const glm::quat space = WorldRotation(node.Parent());
    // With P as the parent's world rotation, inverse(P) * turn * P * own makes the world rotation
    // turn * P * own, so the turn is about the world's axes. Normalising each time keeps rounding
    // errors from building up in the quaternion.
    node.SetRotation(glm::normalize(worldSpace ? glm::inverse(space) * turn * space * own : own * turn));
}

// ---- Flip-books

void SpriteAniPlayer::OnCreated() {
    Initialize();
    if (playOnStart) Play();
}

void SpriteAniPlayer::Initialize() {
    cachedSprites.clear();
    if (targetAtlas.empty()) return Log::Warning("SpriteAtlasAnimator初始化失败: 未分配图集");
    Sprites& sprites = Application::Current().Service<Sprites>();
    for (const std::string& name : sprites.Names(targetAtlas)) cachedSprites.push_back(sprites.Find(name));
    const auto area = [](const SpriteRef& sprite) { return sprite->size.x * sprite->size.y; };
    // The sort is stable, so sprites of equal area stay in the order of Names.
    if (sortingMode == SortingMode::NativeSize) std::ranges::stable_sort(cachedSprites, {}, area);
    if (sortingMode == SortingMode::NameDescending || sortingMode == SortingMode::ReverseOrder)
        std::ranges::reverse(cachedSprites);
    ResetAnimation();
}

void SpriteAniPlayer::Play() {
    if (!cachedSprites.empty()) isPlaying = true;
}
void SpriteAniPlayer::Stop() {
    isPlaying = false;
    ResetAnimation();
}
void SpriteAniPlayer::ResetAnimation() {
    frameTimer = 0;
    SetFrame(0);
}
void SpriteAniPlayer::ReloadAtlas(const std::string& newAtlas, SortingMode newSortingMode) {
    targetAtlas = newAtlas;
    sortingMode = newSortingMode;
    // isPlaying is left alone, so a running flip-book goes on with the new sprites, from the
    // first.
    Initialize();
}

void SpriteAniPlayer::SetFrame(int frameIndex) {
    if (frameIndex < 0 || frameIndex >= TotalFrames()) return;
    currentFrameIndex = frameIndex;
    if (Image* image = node.Get<Image>()) image->SetSprite(cachedSprites[static_cast<size_t>(frameIndex)]);
}

void SpriteAniPlayer::OnUpdate() {
    if (!isPlaying || cachedSprites.empty()) return;
    frameTimer += FrameSeconds(Clock::Scaled) * std::max(1.0f, frameRate);
    const int passed = static_cast<int>(frameTimer);  // a long frame may turn several pages
    if (passed == 0) return;
    // Only whole pages are taken off: at 12 pictures a second, a frame of 0.3 s adds 3.6, turns 3
    // pages and leaves 0.6, which keeps the pace even.
    frameTimer -= static_cast<float>(passed);
    const int next = currentFrameIndex + passed;
    isPlaying = loop || next < TotalFrames();
    // With 8 sprites, index 6 and 3 pages passed, next is 9: a loop shows sprite 1, otherwise
    // sprite 7 stays and playing has ended.
    SetFrame(loop ? next % TotalFrames() : std::min(next, TotalFrames() - 1));
}

// ---- Groups

void SpriteGroup::OnCreated() {
    // SetAlpha multiplies these starting values, not the present colours, so repeated fades do not
    // add up. An empty reference gets an entry too, which keeps both lists on the same index.
    for (const auto& graphic : spriteRenderers) alphas.push_back(graphic ? graphic->color.ToVector().a : 0);
    if (alpha != 1) SetAlpha(alpha);
}

void SpriteGroup::SetAlpha(float value) {
    alpha = value;
    for (size_t i = 0; i < alphas.size(); ++i)
        if (spriteRenderers[i]) spriteRenderers[i]->SetAlpha(value * alphas[i]);
}

REGISTER(RotateObj, SpriteAniPlayer, SpriteGroup)

}  // namespace ReZazerove
