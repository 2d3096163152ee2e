/*
 * Works out how a line looks and where it lies, and moves it by sliding a visible stretch along a
 * track. Begin sets a state and lays the track; the Advance and Tick methods then move `travel`,
 * and ShowStretch turns it into a trim. Lengths stay in cells until they are drawn, so Relayout
 * can redraw a line in mid-motion. The look and the layout are held by pointer and must outlive
 * the view.
 */
#include "MatchArrow/View/LineView.h"

#include <algorithm>

#include "core/Changes.h"
#include "core/Log.h"

namespace MatchArrow {

// ---- Looks

Color ArrowMatchAppearanceConfigSO::ResolveLineColor(int32_t lineId) const {
    constexpr Color DefaultLineColors[] = {Color::Hex(0x2BC7F2), Color::Hex(0x57EB7A), Color::Hex(0xFFC22E),
                                           Color::Hex(0xFF6B59)};
    // Mixes the id so that nearby ids spread over the palette. The share can be exactly 1, hence
    // the cap on the index: with four colours 0.6 gives 2.4, so the third, while 1 would give 4
    // and read past the end.
    uint32_t hash = (static_cast<uint32_t>(lineId) ^ 0xA3C59AC3) * 0x9E3779B9;
    hash = (hash ^ hash >> 16) * 0x9E3779B9;
    const float share = static_cast<float>((hash & 0xFFFFFF) ^ hash >> 16) / 0xFFFFFF;
    const auto pick = [share](const auto& palette) -> Color {
        const size_t count = std::size(palette);
        return palette[std::min(static_cast<size_t>(share * static_cast<float>(count)), count - 1)];
    };
    return lineColors.empty() ? pick(DefaultLineColors) : pick(lineColors);
}

ArrowShape::Appearance ArrowMatchAppearanceConfigSO::ShapeFor(float cellSize) const {
    return {.lineWidth = std::max(4.0f, cellSize * lineWidthInCells),
            .arrowHeadLength = cellSize * arrowHeadLengthInCells,
            .cornerPointCount = cornerPointCount,
            .cornerRadius = cornerRadius,
            .headRounding = headRounding,
            .skinTileLength = cellSize * std::max(0.1f, skinTileLengthInCells)};
}

float BlockedLineFeedbackSettings::TravelAt(float seconds) const {
    // This also keeps a duration of 0 away from the division. With 0.3 s the full way is reached
    // at 0.15 s, and the second half eases back to 0.
    if (seconds >= MoveDuration) return 0;
    const float halves = 2 * seconds / MoveDuration;
    return halves < 1 ? Evaluate(MoveEase, halves) : 1 - Evaluate(MoveEase, halves - 1);
}

Color BlockedLineFeedbackSettings::ColorAt(float seconds, Color own) const {
    const float flashing = seconds - MoveDuration / 2;
    if (flashing < 0 || flashing >= ColorDuration) return own;
    const float eased = Evaluate(ColorEase, flashing / ColorDuration);
    // A triangle wave: with two rounds and a linear ease, the second colour peaks at a quarter and
    // at three quarters of the flash. The last fifth blends back into the line's own colour.
    const float wave = 1 - std::abs(2 * glm::fract(eased * static_cast<float>(std::max(ColorPingPongCount, 1))) - 1);
    const glm::vec4 flash = glm::mix(PrimaryColor.ToVector(), SecondaryColor.ToVector(), wave);
    return Color::From(glm::mix(flash, own.ToVector(), std::clamp((eased - 0.8f) / 0.2f, 0.0f, 1.0f)))
        .WithAlpha(own.alpha);
}

// ---- Places

BoardLayout BoardLayout::Create(const Box& viewport, Cell size) {
    if (viewport.Empty() || size.x < 1 || size.y < 1) return {};
    const glm::vec2 room = viewport.Size() / glm::vec2(size);
    // The tighter side decides: 1000 by 1000 for 5 by 10 cells leaves 200 and 100, so a cell is
    // 100 and the board 500 wide, centred.
    const float cellSize = std::min({room.x, room.y, LargestCell});
    return {size, cellSize, Box::Around(viewport.Centre(), glm::vec2(size) * cellSize)};
}

std::optional<Cell> BoardLayout::TryLocalToCell(glm::vec2 point) const {
    if (!Area.Contains(point)) return {};
    return glm::min(Cell((point - Area.min) / CellSize), Size - 1);
}

float DistanceToEdge(const Box& box, glm::vec2 from, Cell step) {
    // The step is one cell along one axis, so each product keeps one coordinate: from 450 in a box
    // from 0 to 500, a step to the right gives -450 and 50, hence 50.
    return std::max({0.0f, glm::dot(box.min - from, glm::vec2(step)), glm::dot(box.max - from, glm::vec2(step))});
}

// ---- A line

RuntimeLineView::RuntimeLineView(const ArrowLineData& line, MatchArrowGraphic& graphic,
                                 const ArrowMatchAppearanceConfigSO& look, const BoardLayout& layout)
    : snapshot(line), graphic(&graphic), look(&look), layout(&layout) {
    Begin(State::Static, 0);
}

void RuntimeLineView::Begin(State next, float trackBeyondHead) {
    state = next;
    travel = elapsed = 0;
    reach = trackBeyondHead;
    displayColor = OwnColor();
    Relayout();
}

void RuntimeLineView::Relayout() {
    const float cell = layout->CellSize;
    std::vector<glm::vec2> track;
    track.reserve(snapshot.cells.size() + 1);
    // The cells are stored head first and the path wants the tail first. There must be at least
    // one cell, since the track goes on from the head.
    for (size_t index = snapshot.cells.size(); index-- > 0;)
        track.push_back(layout->CellToLocal(snapshot.cells[index]));
    track.push_back(track.back() + glm::vec2(snapshot.Step()) * (reach * cell));
    graphic->SetAppearance(look->ShapeFor(cell), look->lipInCells * cell, look->arrowSkin);
    graphic->SetPath(track);
    ShowStretch();
    ApplyHighlight();
}

void RuntimeLineView::ShowStretch() {
    const float cell = layout->CellSize;
    if (state == State::Entering) return graphic->SetTrim(0, travel * cell);
    // With a length of 3, a travel of 2 and cells of 100, this shows 200 to 500.
    graphic->SetTrim(travel * cell, (travel + OriginalLength()) * cell);
}

void RuntimeLineView::SetHighlighted(bool value) {
    if (Changes(highlighted, value)) ApplyHighlight();
}

void RuntimeLineView::ApplyHighlight() {
    const Color base = highlighted && look->hintMode != HintMode::Glow ? Color(look->hintColor) : displayColor;
    graphic->SetColor(base);
    if (!highlighted || look->hintMode == HintMode::Color) return graphic->SetHighlight({}, 0);
    const Color glow = look->highlightGlowColor.value_or(base);
    const glm::vec3 tint = glm::mix(glm::vec3(glow.ToVector()), glm::vec3(1), look->highlightGlowLighten);
    // The padding is per side: a width of 20 at a scale of 1.9 gets 9 on each, 38 in all.
    graphic->SetHighlight(Color::From({tint, look->highlightGlowAlpha}),
                          look->ShapeFor(layout->CellSize).lineWidth * (look->highlightGlowWidthScale - 1) / 2);
}

bool RuntimeLineView::HitTest(glm::vec2 point) const {
    return (state == State::Static || state == State::Blocked) &&
           graphic->Shape().Contains(point, MatchArrowGraphic::HitTestPadding);
}

void RuntimeLineView::ShowStatic() {
    if (state != State::Static) Begin(State::Static, 0);
}

void RuntimeLineView::BeginEntrance() {
    Begin(State::Entering, 0);
}

void RuntimeLineView::AdvanceEntranceByDistance(float cells) {
    if (state != State::Entering) return;
    travel += cells;
    // The tolerance absorbs float error from the summed steps. Travel must return to 0 along with
    // the state, because a static line is drawn from `travel` onwards rather than up to it.
    if (travel >= OriginalLength() - 0.001f) {
        state = State::Static;
        travel = 0;
        Log::Verbose("MatchArrow.BoardView: 线条完成开局生长，lineId={}", snapshot.Id);
    }
    ShowStretch();
}

void RuntimeLineView::BeginBlockedFeedback(float cellsToBlocker) {
    Begin(State::Blocked, cellsToBlocker);
    graphic->node.SetPlace(-1);
}

void RuntimeLineView::TickBlockedFeedback(float seconds, const BlockedLineFeedbackSettings& settings) {
    if (state != State::Blocked) return;
    elapsed += seconds;
    if (elapsed >= settings.Duration()) {
        Log::Verbose("MatchArrow.BoardView: 阻挡反馈结束，lineId={}", snapshot.Id);
        return ShowStatic();
    }
    travel = reach * settings.TravelAt(elapsed);
    displayColor = settings.ColorAt(elapsed, OwnColor());
    ShowStretch();
    ApplyHighlight();
}

void RuntimeLineView::BeginExit(float completionTravel) {
    // Cleared first, because Begin applies the highlight again.
    highlighted = false;
    Begin(State::Exiting, completionTravel);
}

void RuntimeLineView::AdvanceExit(float cells) {
    travel = std::min(travel + cells, reach);
    ShowStretch();
}

}  // namespace MatchArrow
