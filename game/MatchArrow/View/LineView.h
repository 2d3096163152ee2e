#pragma once
#include "MatchArrow/View/DotGridEffect.h"
#include "MatchArrow/View/MatchArrowGraphic.h"
#include "motion/Easing.h"
#include "ui/Sprites.h"

namespace MatchArrow {

enum class HintMode : int32_t { Glow, Color, Both };
DESCRIBE_ENUM(HintMode, Glow, Color, Both)

// How arrows look.
struct ArrowMatchAppearanceConfigSO {
    float lineWidthInCells = 0.2f, arrowHeadLengthInCells = 0.52f, lipInCells = 0;
    int32_t cornerPointCount = 2;
    float cornerRadius = 0.3f, headRounding = 0;
    SpriteRef arrowSkin;
    float skinTileLengthInCells = 2;
    std::vector<Paint> lineColors;  // none: four bright ones
    Paint hintColor = Color::Hex(0xFFD933);
    HintMode hintMode = HintMode::Glow;
    std::optional<Paint> highlightGlowColor;  // none: the line's
    float highlightGlowWidthScale = 1.9f, highlightGlowAlpha = 0.3f, highlightGlowLighten = 0.65f;

    Color ResolveLineColor(int32_t lineId) const;  // by its id alone, so it keeps it for life
    ArrowShape::Appearance ShapeFor(float cellSize) const;

    DESCRIBE(ArrowMatchAppearanceConfigSO, Record, lineWidthInCells, arrowHeadLengthInCells, lipInCells,
             cornerPointCount, cornerRadius, headRounding, arrowSkin, skinTileLengthInCells, lineColors, hintColor,
             hintMode, highlightGlowColor, highlightGlowWidthScale, highlightGlowAlpha, highlightGlowLighten)
};

// A blocked line slides up to its blocker and back, and flashes from the moment that it touches it.
struct BlockedLineFeedbackSettings {
    float MoveDuration = 0.3f;
    Ease MoveEase = Ease::InOutQuart;
    float ColorDuration = 0.5f;
    Ease ColorEase = Ease::Linear;
    int32_t ColorPingPongCount = 2;
    Paint PrimaryColor = Color::Hex(0xFF3838), SecondaryColor;

    float Duration() const { return std::max(MoveDuration, MoveDuration / 2 + ColorDuration); }
    float TravelAt(float seconds) const;  // 0 to 1
    Color ColorAt(float seconds, Color own) const;

    DESCRIBE(BlockedLineFeedbackSettings, Record, MoveDuration, MoveEase, ColorDuration, ColorEase, ColorPingPongCount,
             PrimaryColor, SecondaryColor)
};

// Where the cells lie in the view.
struct BoardLayout {
    static constexpr float LargestCell = 140;
    static BoardLayout Create(const Box& viewport, Cell size);

    Cell Size{0};
    float CellSize = 0;
    Box Area;

    bool IsValid() const { return CellSize > 0; }
    glm::vec2 CellToLocal(Cell cell) const { return Area.min + (glm::vec2(cell) + 0.5f) * CellSize; }
    std::optional<Cell> TryLocalToCell(glm::vec2 point) const;
};

// From a point straight to the box's edge; 0 beyond it.
float DistanceToEdge(const Box& box, glm::vec2 from, Cell step);

// One line on the screen. All that it does is to show a stretch of its track, which is its body and then straight on:
//
//     growing   ●━━▶┄┄┄┄┄┄        static   ●━━━━━━━━▶        blocked or exiting   ┄┄●━━━━━━━━▶┄┄┄┄┄
//
// It counts in cells, so that the layout may change in mid-motion.
class RuntimeLineView {
public:
    enum class State { Static, Entering, Blocked, Exiting };

    RuntimeLineView(const ArrowLineData& line, MatchArrowGraphic& graphic, const ArrowMatchAppearanceConfigSO& look,
                    const BoardLayout& layout);

    const ArrowLineData& Snapshot() const { return snapshot; }
    MatchArrowGraphic& Picture() const { return *graphic; }
    State Now() const { return state; }
    bool IsHighlighted() const { return highlighted; }
    Color OwnColor() const { return look->ResolveLineColor(snapshot.Id); }
    float OriginalLength() const { return static_cast<float>(snapshot.Length() - 1); }
    bool HitTest(glm::vec2 point) const;

    void Relayout();  // after the layout has changed
    void SetHighlighted(bool value);
    void ShowStatic();

    void BeginEntrance();
    float RemainingEntranceLength() const { return state == State::Entering ? OriginalLength() - travel : 0; }
    void AdvanceEntranceByDistance(float cells);

    void BeginBlockedFeedback(float cellsToBlocker);
    void TickBlockedFeedback(float seconds, const BlockedLineFeedbackSettings& settings);

    void BeginExit(float completionTravel);
    void AdvanceExit(float cells);
    bool HasArrived() const { return state == State::Exiting && travel >= reach; }

private:
    void Begin(State next, float trackBeyondHead);
    void ShowStretch();
    void ApplyHighlight();

    ArrowLineData snapshot;
    Ref<MatchArrowGraphic> graphic;
    const ArrowMatchAppearanceConfigSO* look;  // both of its board's view
    const BoardLayout* layout;
    State state = State::Static;
    float travel = 0, reach = 0, elapsed = 0;
    Color displayColor;
    bool highlighted = false;
};

}  // namespace MatchArrow
