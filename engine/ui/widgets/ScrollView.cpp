/*
 * Moves a content node behind a view by finger, wheel, glide and leftover speed, and lets a list
 * show many entries with few row nodes. Places are the content's lower left corner counted from
 * the view's: Corner() reads it, GetReach() gives its limits, and Shift() writes it. MoveTo and
 * Carry then tell the listeners if anything moved. OnAnimate does one of three things: it measures
 * the speed of a held finger, follows a glide, or lets the content run out and spring back. A list
 * measures its content first, then places and binds the rows in sight.
 */
#include "ui/widgets/ScrollView.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "core/Application.h"
#include "ui/Interface.h"

namespace engine {

// Hears when the content gets another size.
class ScrollContent : public Element {
public:
    Ref<ScrollView> view;
    DESCRIBE(ScrollContent, Element)

protected:
    // A content that became shorter may end inside the view. Under a finger or on the way
    // KeepInside leaves it alone.
    void OnResized() override {
        if (view) view->KeepInside();
    }
};

namespace {
constexpr float SlowestSpeed = 20;  // units a second
constexpr float Stretch = 0.55f;    // of the finger's way, at first, beyond an end
constexpr float WheelStep = 160;    // units a notch

// The further beyond, the harder it pulls; never more than the view's own length.
float Pulled(float beyond, float length) {
    // With a length of 1000, 100 beyond shows as 52 and 1000 beyond as 355; the result nears the
    // length but doesn't reach it. A view without length gives 0 instead of dividing by it.
    const float sign = beyond < 0 ? -1.0f : 1.0f;
    return length <= 0 ? 0 : sign * (1 - 1 / (std::abs(beyond) * Stretch / length + 1)) * length;
}
}  // namespace

// Without a child named "content" the first child serves, and without children there is no
// content: the view then has no reach and doesn't move.
void ScrollView::OnBuilt() {
    Node* found = node.Find("content");
    if (!found && !node.Children().empty()) found = node.Children().front();
    content = found;
    if (found && found->HasRect()) found->GetOrAdd<ScrollContent>().view = this;
}

// Upwards is positive, so the low end of y is the top of the content: 2000 in a view of 500 may go
// from -1500 (top) to 0 (bottom). What fits has both limits equal and is held at the left and at
// the top: 300 in 500 stays at 200.
ScrollView::Reach ScrollView::GetReach() const {
    if (!content) return {};
    const glm::vec2 spare = node.Size() - content->Size();
    Reach reach{glm::min(spare, glm::vec2(0)), {0, 0}};
    if (spare.x >= 0) reach.low.x = 0;
    if (spare.y >= 0) reach.low.y = reach.high.y = spare.y;
    return reach;
}

bool ScrollView::Scrolls(int axis) const {
    const Reach reach = GetReach();
    return canScroll && (axis == 0 ? horizontal : vertical) && reach.high[axis] - reach.low[axis] > 0.5f;
}

// Area().min counts from the pivot, so the result doesn't depend on the pivots of view and
// content.
glm::vec2 ScrollView::Corner() const {
    return content ? glm::vec2(content->Position()) + content->Area().min - node.Area().min : glm::vec2(0);
}

// An axis that doesn't scroll keeps its place. Less than 0.01 counts as no move and gives false,
// so that nobody is told of it.
bool ScrollView::Shift(glm::vec2 corner) {
    if (!content) return false;
    const glm::vec2 now = Corner();
    if (!horizontal) corner.x = now.x;
    if (!vertical) corner.y = now.y;
    if (glm::distance(corner, now) < 0.01f) return false;
    content->SetPosition({node.Area().min + corner - content->Area().min, content->Position().z});
    return true;
}

void ScrollView::MoveTo(glm::vec2 corner) {
    if (Shift(corner)) Tell();
}

void ScrollView::Tell() {
    OnScrolled();
    scrolled();
}

// Shares run from 0 at the left to 1 at the right, and from 0 at the bottom to 1 at the top. What
// fits says {0, 1}, its beginning. SetPosition is the reverse.
glm::vec2 ScrollView::Position() const {
    const Reach reach = GetReach();
    const glm::vec2 corner = Corner();
    const auto share = [&](int axis, float whenFits) {
        const float way = reach.high[axis] - reach.low[axis];
        return way > 0 ? glm::clamp((reach.high[axis] - corner[axis]) / way, 0.0f, 1.0f) : whenFits;
    };
    return {share(0, 0), share(1, 1)};
}

void ScrollView::SetPosition(glm::vec2 shares) {
    Stop();
    const Reach reach = GetReach();
    MoveTo(glm::mix(reach.high, reach.low, glm::clamp(shares, 0.0f, 1.0f)));
}

void ScrollView::ScrollTo(const Node& target, float seconds, float margin) {
    if (!content) return;
    // The target's edges in the view's space.
    const glm::mat4 toView = glm::inverse(node.ToWorld()) * target.ToWorld();
    const Box area = node.Area(), own = target.Area();
    // A turned or mirrored target may swap its corners, hence the min and max after it.
    const glm::vec2 one(toView * glm::vec4(own.min, 0, 1)), other(toView * glm::vec4(own.max, 0, 1));
    const glm::vec2 low = glm::min(one, other) - margin, high = glm::max(one, other) + margin;
    glm::vec2 shift(0);
    // The least move that brings the target in: in a view from 0 to 500, a target from 600 to 700
    // with a margin of 20 needs 500 - 720 = -220. One that is in sight already needs 0. The margin
    // counts towards being too large.
    for (int axis = 0; axis < 2; ++axis) {
        // What is larger than the view shows its beginning: left and top.
        const bool beginsHigh = axis == 1;
        const float atLow = std::max(0.0f, area.min[axis] - low[axis]),
                    atHigh = std::min(0.0f, area.max[axis] - high[axis]);
        const bool tooLarge = high[axis] - low[axis] > area.Size()[axis];
        shift[axis] =
            tooLarge ? (beginsHigh ? area.max[axis] - high[axis] : area.min[axis] - low[axis]) : atLow + atHigh;
    }
    const Reach reach = GetReach();
    GlideTo(glm::clamp(Corner() + shift, reach.low, reach.high), seconds);
}

void ScrollView::GlideTo(glm::vec2 corner, float seconds) {
    Stop();
    if (seconds <= 0) return MoveTo(corner);
    // `placed` starts at the same corner, otherwise the first FollowContent would take an older
    // difference for a move of the content and shift both ends of the glide.
    glideFrom = placed = Corner();
    glideTo = corner;
    glideLeft = glideLength = seconds;
    Animate();
}

void ScrollView::Stop() {
    speed = {0, 0};
    glideLeft = 0;
}

// The drag and the movement must end first, because KeepInside does nothing during either.
void ScrollView::OnDisabled() {
    Stop();
    dragging = false;
    KeepInside();
}

void ScrollView::KeepInside() {
    if (dragging || Moving()) return;
    const Reach reach = GetReach();
    MoveTo(glm::clamp(Corner(), reach.low, reach.high));
}

// Rows may come and go under a finger or on the way, and what is seen stays where it is. Places are counted from the
// content's lower left corner, which moves then.
void ScrollView::FollowContent() {
    // Example: 100 more at the lower end of a list take the corner from -1500 to -1600. All
    // remembered places go down by 100 too, so neither finger nor glide jumps.
    const glm::vec2 moved = Corner() - placed;
    for (glm::vec2* place : {&before, &cornerFrom, &glideFrom, &glideTo, &placed}) *place += moved;
}

// Whoever hears of it may add rows at once.
void ScrollView::Carry(glm::vec2 corner) {
    const bool moves = Shift(corner);
    // Read between the move and the telling: what listeners then do to the content shows up as a
    // difference in the next FollowContent.
    placed = Corner();
    if (moves) Tell();
}

// ---- Fingers

void ScrollView::OnDragExpected(PointerEvent& event) {
    // The touch that stops a moving list does nothing else.
    if (glm::length(speed) > SlowestSpeed * 10) event.mayClick = false;
    // Comes last, since the test above needs the speed that this clears.
    Stop();
}

void ScrollView::OnDragBegin(PointerEvent& event) {
    // The longer way decides the axis, and a tie goes to a horizontal view. If this view can't
    // scroll that way, the nearest running one above that can gets the drag: a sideways list in a
    // page leaves vertical drags to the page. If there is none, it holds the finger itself.
    const glm::vec2 way = glm::abs(event.position - event.pressPosition);
    const int axis = way.x > way.y || (way.x == way.y && horizontal) ? 0 : 1;
    if (!Scrolls(axis))
        for (Node* above = node.Parent(); above; above = above->Parent())
            if (ScrollView* next = above->Get<ScrollView>(); next && next->Running() && next->Scrolls(axis))
                return ui.pointers.HandDragTo(next->node, event);
    Hold(event);
}

void ScrollView::Hold(const PointerEvent& event) {
    if (!canScroll || !ui.ToLocal(node, event.position, dragFrom)) return;
    dragging = true;
    finger = event.id;
    // Three uses of one corner: `before` for the speed, `cornerFrom` as the start of the drag,
    // `placed` for FollowContent.
    before = cornerFrom = placed = Corner();
    Animate();
}

void ScrollView::OnDrag(PointerEvent& event) {
    // The last finger that came moves it; when that lifts, or after a pinch, whichever still moves goes on from there.
    if (!canScroll) {
        Stop();
        dragging = false;
    }
    if (!dragging) Hold(event);
    glm::vec2 point;
    if (event.id != finger || !dragging || !ui.ToLocal(node, event.position, point)) return;
    glideLeft = 0;
    FollowContent();
    const Reach reach = GetReach();
    // Counted from where the drag began, not from the last event, so the pull beyond an end
    // doesn't add up and goes back the same way. FollowContent must have run before, as it
    // corrects `cornerFrom`.
    glm::vec2 corner = cornerFrom + (point - dragFrom) * dragSensitivity;
    const glm::vec2 inside = glm::clamp(corner, reach.low, reach.high), beyond = corner - inside;
    corner = inside;
    if (elastic)
        for (int axis = 0; axis < 2; ++axis) corner[axis] += Pulled(beyond[axis], node.Size()[axis]);
    Carry(corner);
}

// The speed measured during the drag stays, and OnAnimate lets the content run on with it. Another
// finger that lifts changes nothing.
void ScrollView::OnDragEnd(PointerEvent& event) {
    if (event.id == finger) dragging = false;
}

void ScrollView::OnWheel(PointerEvent& event) {
    if (!canScroll) return;
    Stop();
    const Reach reach = GetReach();
    // In a view that only goes sideways the usual wheel turns it too: a notch of -1 in y becomes
    // +1 in x and moves the content 160 to the left, towards its end.
    const glm::vec2 notches = vertical ? event.wheel : glm::vec2(event.wheel.x - event.wheel.y, 0);
    MoveTo(glm::clamp(Corner() - notches * WheelStep, reach.low, reach.high));
}

bool ScrollView::OnAnimate(float seconds) {
    // Keeps the animation alive; going on would divide by zero when the speed is measured.
    if (seconds <= 0) return true;
    if (dragging || glideLeft > 0) FollowContent();
    const glm::vec2 corner = Corner();
    if (dragging) {
        // A running mean: at 60 frames a second each frame counts a fifth, so a finger that rests
        // before it lifts lets the speed fade and throws nothing. Frames longer than 1/12 s
        // replace it whole.
        speed = glm::mix(speed, (corner - before) / seconds, std::min(1.0f, seconds * 12));
        before = corner;
        return true;
    }
    if (glideLeft > 0) {
        glideLeft = std::max(0.0f, glideLeft - seconds);
        // The cube makes the glide slow down at its end: at half the time an eighth of the way is
        // left.
        const float rest = glideLeft / glideLength;
        Carry(glm::mix(glideTo, glideFrom, rest * rest * rest));
        KeepInside();  // once it is there: rows may have gone
        return glideLeft > 0;
    }
    const Reach reach = GetReach();
    const glm::vec2 inside = glm::clamp(corner, reach.low, reach.high);
    glm::vec2 next = corner;
    bool moves = false;
    for (int axis = 0; axis < 2; ++axis) {
        const float beyond = corner[axis] - inside[axis];
        if (beyond != 0) {  // springs back
            speed[axis] = 0;
            // Independent of the frame rate: in a 60th of a second 100 beyond shrinks to about 79.
            // The last half unit is skipped, as the curve by itself would never arrive.
            next[axis] = std::abs(beyond) < 0.5f ? inside[axis] : inside[axis] + beyond * std::exp(-seconds * 14);
            moves = true;
            continue;
        }
        // `friction` is the share of the speed left after one second: with 0.25, half of it is
        // left after half a second.
        speed[axis] *= std::pow(friction, seconds);
        if (std::abs(speed[axis]) < SlowestSpeed) speed[axis] = 0;
        next[axis] += speed[axis] * seconds;
        // An elastic view may run past an end by up to a tenth of its size, and the next step
        // springs back from there. Anything further, or any excess without `elastic`, is put at
        // the end.
        if (!elastic ||
            std::abs(next[axis] - glm::clamp(next[axis], reach.low[axis], reach.high[axis])) > node.Size()[axis] * 0.1f)
            next[axis] = glm::clamp(next[axis], reach.low[axis], reach.high[axis]);
        moves |= speed[axis] != 0;
    }
    MoveTo(next);
    return moves;
}

// ---- Lists

void List::OnBuilt() {
    // Must exist before the base looks for it, or the base would take another child or none.
    if (!node.Find("content")) node.AddChild("content", Node::Shape::Rectangle);
    ScrollView::OnBuilt();
    vertical = !horizontal;
}

void List::Fill(int newCount, Bind newBind) {
    count = std::max(0, newCount);
    bind = std::move(newBind);
    // Frees all rows, so that Show binds whatever is in sight anew, even an index that was there
    // before. Rows still free afterwards are switched off, while those freed by scrolling are just
    // moved away.
    for (Row& each : rows) each.index = -1;
    Measure();
    Show();
    for (Row& each : rows)
        if (each.node) each.node->SetActive(each.index >= 0);
}

void List::Measure() {
    // With no size given, one real row is made and laid out to measure it. It stays in `rows` as a
    // free one for Show to use.
    if (rowSize <= 0 && row && count > 0) {
        if (rows.empty()) rows.push_back({&row->Instantiate(*Content()), -1});
        Node& first = *rows.front().node;
        ui.LayoutNow(first);
        rowSize = std::max(1.0f, first.Size()[Along()]);
    }
    // Rounds up: 7 entries in 3 columns take 3 lines. No gap follows the last line, so one spacing
    // is taken off the length.
    const int along = Along(), lines = (count + columns - 1) / std::max(1, columns);
    const float around = along == 0 ? padding.left + padding.right : padding.top + padding.bottom;
    const float length = around + (lines > 0 ? static_cast<float>(lines) * Pitch() - spacing[along] : 0);
    glm::vec2 size = node.Size();
    size[along] = length;
    // Held at the upper left corner, so what is seen stays when the end moves.
    if (Content()->Layout().anchorMin == glm::vec2(0, 1))
        Content()->SetSize(size);
    else
        Content()->SetLayout(
            {.anchorMin = {0, 1}, .anchorMax = {0, 1}, .pivot = {0, 1}, .position = {0, 0}, .size = size});
    KeepInside();
}

void List::Put(Node& each, int index) const {
    const int along = Along(), across = 1 - along, line = index / columns, lane = index % columns;
    const glm::vec2 room = Content()->Size() - glm::vec2(padding.left + padding.right, padding.top + padding.bottom);
    glm::vec2 size, place;
    size[along] = rowSize;
    size[across] = (room[across] - spacing[across] * static_cast<float>(columns - 1)) / static_cast<float>(columns);
    place[along] = static_cast<float>(line) * Pitch();
    place[across] = static_cast<float>(lane) * (size[across] + spacing[across]);
    each.SetLayout({.anchorMin = {0, 1},
                    .anchorMax = {0, 1},
                    .pivot = {0.5f, 0.5f},
                    .position = glm::vec2(padding.left + place.x + size.x / 2, -padding.top - place.y - size.y / 2),
                    .size = size});
}

void List::Show() {
    if (!row || !Content() || Pitch() <= 0) return;
    const int along = Along();
    const glm::vec2 corner = Corner();
    // How far the beginning has moved out of sight.
    const float gone =
        along == 0 ? -corner.x - padding.left : corner.y - (node.Size().y - Content()->Size().y) - padding.top;
    const int firstLine = std::max(0, static_cast<int>(std::floor((gone + spacing[along]) / Pitch())));
    const int endLine = static_cast<int>(std::ceil((gone + node.Size()[along]) / Pitch()));
    const int first = std::min(count, firstLine * columns), end = std::clamp(endLine * columns, first, count);

    // Freed before new ones are looked for, so a row that leaves on one side can serve on the
    // other in the same call.
    for (Row& each : rows)
        if (each.index >= 0 && (each.index < first || each.index >= end)) each.index = -1;
    size_t spare = 0;
    for (int index = first; index < end; ++index) {
        // A row that is already shown isn't bound again; changed data needs Refresh.
        if (std::any_of(rows.begin(), rows.end(), [&](const Row& each) { return each.index == index; })) continue;
        while (spare < rows.size() && rows[spare].index >= 0) ++spare;
        if (spare == rows.size()) rows.push_back({&row->Instantiate(*Content()), -1});
        // Set before `bind` runs, so that RowAt finds the row from within it.
        rows[spare].index = index;
        Node& shown = *rows[spare].node;
        shown.SetActive(true);
        Put(shown, index);
        if (bind) bind(shown, index);
    }
    // Those that nobody needs now wait out of sight, ready for the next step.
    for (Row& each : rows)
        if (each.index < 0 && each.node && each.node->Active()) each.node->SetAnchoredPosition({-1e5f, 0});
}

void List::Refresh() {
    // Goes through a copy, because `bind` may change `rows` on the way.
    for (const Row& each : std::vector(rows))
        if (each.index >= 0 && bind) bind(*each.node, each.index);
}

void List::Refresh(int index) {
    if (Node* shown = RowAt(index); shown && bind) bind(*shown, index);
}

Node* List::RowAt(int index) const {
    // Free rows carry -1, so a negative index must not match them.
    for (const Row& each : rows)
        if (each.index == index && index >= 0) return each.node.Get();
    return nullptr;
}

void List::ScrollToRow(int index, float seconds) {
    if (count == 0) return;
    const int along = Along();
    const float place = static_cast<float>(std::clamp(index, 0, count - 1) / columns) * Pitch(),
                length = node.Size()[along];
    const Reach reach = GetReach();
    glm::vec2 corner = Corner();
    // Counted from the beginning: the least way that shows the whole row.
    const float gone = along == 0 ? reach.high.x - corner.x : corner.y - reach.low.y;
    const float before = along == 0 ? padding.left : padding.top;
    // With a Pitch() of 110, rows of 100, a view of 500 and no padding, row 5 begins at 550: from
    // 0 it goes to 150, from 300 it stays, from 800 it goes back to 550.
    const float wanted = std::clamp(gone, place + before + rowSize - length, place + before);
    if (along == 0)
        corner.x = reach.high.x - wanted;
    else
        corner.y = reach.low.y + wanted;
    GlideTo(glm::clamp(corner, reach.low, reach.high), seconds);
}

void List::OnResized() {
    ScrollView::OnResized();
    if (count == 0) return;
    // Measure comes first, since Put takes the lanes' width from the content's new size. Show then
    // fills the room that a larger view has gained.
    Measure();
    for (const Row& each : rows)
        if (each.index >= 0) Put(*each.node, each.index);
    Show();
}

REGISTER(ScrollView, List)

}  // namespace engine
