#include "DadaZARA.Scene/Hud/RopeHudSkin.h"

#include "DadaZARA/Solver/RopeMath.h"
#include "core/Application.h"
#include "graphics/Texture.h"

namespace DadaZARA {

using namespace engine;

namespace {

constexpr glm::vec4 TrackFill{0.105f, 0.14f, 0.18f, 0.97f}, TrackEdge{1, 1, 1, 0.11f};
constexpr glm::vec4 FillFill{0.235f, 0.675f, 0.895f, 1}, FillEdge{0.62f, 0.91f, 1, 0.55f};
constexpr glm::vec4 ThumbFill{0.97f, 0.985f, 1, 1}, ThumbRing{0.2f, 0.68f, 0.92f, 1}, ThumbGlow{0.35f, 0.8f, 1, 0.26f};
constexpr glm::vec4 ThumbActiveFill{0.72f, 0.93f, 1, 1}, ThumbActiveRing{1, 1, 1, 0.95f};
constexpr glm::vec4 ScrollFill{0.175f, 0.245f, 0.305f, 0.96f}, ScrollFillHot{0.255f, 0.355f, 0.435f, 1};
constexpr glm::vec4 ScrollTrackFill{0.055f, 0.075f, 0.095f, 0.85f};
constexpr Insets BarBorder{20, 24, 20, 24}, ScrollBorder{32, 26, 32, 26};

// `distance` is from the outline, and negative inside.
glm::vec4 Shade(const RopeHudSkin::Form& form, float distance) {
    const auto faded = [](glm::vec4 color, float share) { return color * glm::vec4(1, 1, 1, Clamp01(share)); };
    if (distance <= 0.5f) return faded(distance > -form.edgeWidth ? form.edge : form.fill, 0.5f - distance);
    return distance < form.glowWidth ? faded(form.glow, 1 - distance / form.glowWidth) : glm::vec4(0);
}

}  // namespace

RopeHudSkin::RopeHudSkin()
    : SliderThumb(Nine(Shape({96, {48, 48}, 24, ThumbFill, ThumbRing, 4, ThumbGlow, 6}), {24, 24, 24, 24})),
      ScrollTrack(Nine(Shape({64, {52, 64}, 26, ScrollTrackFill}), ScrollBorder)),
      ScrollThumb(Nine(Shape({64, {52, 64}, 26, ScrollFill}), ScrollBorder)),
      track(Nine(Shape({64, {62, 30}, 15, TrackFill, TrackEdge, 1.6f}), BarBorder)),
      fill(Nine(Shape({64, {62, 30}, 15, FillFill, FillEdge, 1.2f}), BarBorder)) {
    SliderThumb.held.texture = Shape({96, {48, 48}, 24, ThumbActiveFill, ThumbActiveRing, 4, ThumbGlow, 7});
    ScrollThumb.held.texture = Shape({64, {52, 64}, 26, ScrollFillHot, {1, 1, 1, 0.1f}, 1.5f});
    ScrollThumbHot = ScrollThumb;
}

const RopeHudSkin& RopeHudSkin::Current() {
    return Application::Current().Service<RopeHudSkin>();
}

std::shared_ptr<Texture> RopeHudSkin::Shape(const Form& form) {
    const float middle = static_cast<float>(form.size) / 2;
    const Vec2 half = glm::min(form.shape / 2.0f, middle - 1);
    const float corner = Min(Max(form.corner, 0), Min(half.x, half.y));
    Bitmap bitmap({form.size, form.size}, 4);
    for (int y = 0; y < form.size; ++y)
        for (int x = 0; x < form.size; ++x) {
            const Vec2 beyond = glm::abs(Vec2(x, y) + 0.5f - middle) - (half - corner);
            const float distance = Min(Max(beyond.x, beyond.y), 0) + glm::length(glm::max(beyond, 0.0f)) - corner;
            bitmap.Set(x, y, Color::From(Shade(form, distance)));
        }
    return Texture::FromBitmap(bitmap);
}

GuiStyle RopeHudSkin::Nine(std::shared_ptr<Texture> texture, Insets border) {
    const GuiLook look{.fill = Color(), .texture = std::move(texture)};
    return {.border = border, .normal = look, .held = look};
}

float RopeHudSkin::DrawSlider(Gui& gui, const GuiRect& rect, float value, float min, float max,
                              const GuiStyle* trackStyle, const GuiStyle* thumbStyle) const {
    if (!trackStyle || !thumbStyle)
        return gui.HorizontalSlider(rect, value, min, max, gui.skin.sliderTrack, gui.skin.sliderThumb);
    if (gui.Repainting())
        DrawBackdrop(gui, rect, min == max ? 0 : (value - min) / (max - min),
                     thumbStyle->fixedWidth > 0 ? thumbStyle->fixedWidth : Min(rect.height, rect.width),
                     trackStyle->fixedHeight > 0 ? trackStyle->fixedHeight : 0.28f * rect.height);
    return gui.HorizontalSlider(rect, value, min, max, *trackStyle, *thumbStyle);
}

void RopeHudSkin::DrawBackdrop(Gui& gui, const GuiRect& rect, float percent, float thumbSize, float trackHeight) const {
    GuiRect bar{rect.x + thumbSize / 2, rect.Centre().y - trackHeight / 2, Max(1, rect.width - thumbSize), trackHeight};
    gui.Box(bar, {}, track);
    bar.width *= Clamp01(percent);
    if (bar.width > 0.5f) gui.Box(bar, {}, fill);
}

}  // namespace DadaZARA
