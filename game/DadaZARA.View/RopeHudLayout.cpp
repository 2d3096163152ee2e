/*
 * Works out where HUD panels go and what a rope is called on them. The screen's safe area is first
 * turned into a rectangle that counts downwards from the upper left. Scale, panel width and
 * callout placement then work from that rectangle or its width. TryPlaceCallout tries its places
 * in a fixed order with the help of the overlap, clamp and containment tests. The name functions
 * are apart from this and decide whether a given name is worth showing.
 */
#include "DadaZARA.View/RopeHudLayout.h"

#include <algorithm>

#include "DadaZARA/Gestures/RopePointerMath.h"
#include "core/Application.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"

namespace DadaZARA::RopeHudLayout {

// The vertical axis is flipped here, so the box's upper edge becomes the rectangle's y. On a
// screen 2400 high, a box from y 60 to 2300 starts at 2400 - 2300 = 100 and is 2240 high.
GuiRect SafeAreaGui(const engine::Box& safeArea, float screenWidth, float screenHeight) {
    const Vec2 size = safeArea.Size();
    if (size.x <= 0 || size.y <= 0) return {0, 0, Max(screenWidth, 1), Max(screenHeight, 1)};
    return {safeArea.min.x, screenHeight - safeArea.max.y, size.x, size.y};
}

GuiRect SafeGui() {
    const auto& interface = engine::Application::Current().Service<engine::Interface>();
    const Vec2 screen = interface.Screen();
    const engine::Insets& covered = interface.Covered();
    return SafeAreaGui({{covered.left, covered.bottom}, screen - Vec2(covered.right, covered.top)}, screen.x, screen.y);
}

float PixelsPerLogicalUnit(const GuiRect& safeGui) {
    return RopePointerMath::PixelsPerLogicalUnit({safeGui.width, safeGui.height});
}

float PanelWidthLogical(float safeWidthLogical) {
    return std::clamp(safeWidthLogical - 2 * MarginLogical, MinPanelWidthLogical, MaxPanelWidthLogical);
}

bool TryPlaceCallout(Vec2 anchorGui, Vec2 size, const GuiRect& safeGui, float occlusionRadius, float gap,
                     GuiRect& rect) {
    size = glm::max(size, 1.0f);
    const float radius = Max(occlusionRadius, 0);
    // Distance from the finger to the callout's centre on each axis. A size of 100 by 40 with
    // radius 30 and gap 10 gives 90 sideways and 60 up or down.
    const Vec2 away = size / 2.0f + radius + Max(gap, 0);
    const GuiRect centred = GuiRect{anchorGui.x, anchorGui.y, size.x, size.y}.Moved(-size / 2.0f);
    const GuiRect right = centred.Moved({away.x, 0});
    for (const GuiRect& beside : {right, centred.Moved({-away.x, 0})}) {
        rect = beside;
        if (ContainedBy(rect, safeGui)) return true;
    }
    // Unlike the places at the sides, these may be shifted by the clamp. Near an edge that can
    // push the callout back over the finger, so each one is tested against the circle afterwards.
    for (const float down : {away.y, -away.y}) {
        rect = ClampInside(centred.Moved({0, down}), safeGui);
        if (!OverlapsCircle(rect, anchorGui, radius)) return true;
    }
    rect = ClampInside(right, safeGui);
    return false;
}

bool OverlapsCircle(const GuiRect& rect, Vec2 center, float radius) {
    const Vec2 nearest = glm::clamp(center, Vec2(rect.x, rect.y), Vec2(rect.Right(), rect.Bottom()));
    return Squared(nearest - center) < radius * radius;
}

GuiRect ClampInside(GuiRect rect, const GuiRect& bounds) {
    // The inner Max keeps the upper limit from falling below the lower one, which std::clamp
    // requires. A rectangle too large for the bounds therefore starts at their left or upper edge
    // and sticks out at the other.
    rect.x = std::clamp(rect.x, bounds.x, Max(bounds.x, bounds.Right() - rect.width));
    rect.y = std::clamp(rect.y, bounds.y, Max(bounds.y, bounds.Bottom() - rect.height));
    return rect;
}

bool ContainedBy(const GuiRect& rect, const GuiRect& bounds) {
    return rect.x >= bounds.x && rect.y >= bounds.y && rect.Right() <= bounds.Right() &&
           rect.Bottom() <= bounds.Bottom();
}

std::string HumanRopeName(std::string_view name, std::string_view ropeId, int index) {
    name = engine::Trim(name);
    return name.empty() || name == ropeId || LooksLikeRopeCode(name) ? engine::Format("绳{0}", index + 1)
                                                                     : std::string(name);
}

bool LooksLikeRopeCode(std::string_view name) {
    const std::string lower = engine::ToLower(name);
    const auto onlyFrom = [&](size_t start, const char* letters) {
        return lower.find_first_not_of(letters, start) == std::string::npos;
    };
    // A search that starts at the end finds nothing, so "Rope" without digits counts as a code.
    // The next case needs its size check for that reason, or a lone "R" would count too.
    if (lower.starts_with("rope")) return onlyFrom(4, "0123456789");
    if (lower.starts_with('r')) return lower.size() > 1 && onlyFrom(1, "0123456789");
    return lower.size() == 32 && onlyFrom(0, "0123456789abcdef");
}

}  // namespace DadaZARA::RopeHudLayout
