#pragma once
#include <string>
#include <string_view>

#include "core/maths/Box.h"
#include "immediate/GuiStyle.h"

// What all panels over a rope board agree on. Lengths called logical are units of which the safe area's short side has
// 360; rectangles and points are pixels from the screen's upper left.
namespace DadaZARA::RopeHudLayout {

using engine::GuiRect;

inline constexpr float MarginLogical = 8;
inline constexpr float FontTitleLogical = 15, FontBodyLogical = 14, FontSmallLogical = 12;
inline constexpr float RowHeightLogical = 40, TabHeightLogical = 40, ButtonHeightLogical = 40, SliderHeightLogical = 20;
inline constexpr float GroupTitleLogical = 30, GroupGapLogical = 8;
inline constexpr float MinPanelWidthLogical = 240, MaxPanelWidthLogical = 344;

// `safeArea` counts from the lower left; an empty one is the whole screen.
GuiRect SafeAreaGui(const engine::Box& safeArea, float screenWidth, float screenHeight);
GuiRect SafeGui();  // of the screen as it is now
float PixelsPerLogicalUnit(const GuiRect& safeGui);
float PanelWidthLogical(float safeWidthLogical);

// Beside a finger, and not under it: right, left, below or above. Where none of these will do, it says so, and `rect`
// is the right one, moved into the safe area.
bool TryPlaceCallout(glm::vec2 anchorGui, glm::vec2 size, const GuiRect& safeGui, float occlusionRadius, float gap,
                     GuiRect& rect);
bool OverlapsCircle(const GuiRect& rect, glm::vec2 center, float radius);
GuiRect ClampInside(GuiRect rect, const GuiRect& bounds);
bool ContainedBy(const GuiRect& rect, const GuiRect& bounds);

// The name that somebody gave it, else its number.
std::string HumanRopeName(std::string_view name, std::string_view ropeId, int index);
bool LooksLikeRopeCode(std::string_view name);  // "Rope", "rope12", "R7", or 32 hexadecimal digits

}  // namespace DadaZARA::RopeHudLayout
