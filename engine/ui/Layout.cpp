/*
 * Sizes and places the nodes under layout groups, one axis at a time, widths before heights. For
 * each axis ExtentOf asks a node's elements what they wish, and a group answers by asking its
 * children in turn, so wishes come up from the leaves. The group keeps its items with their
 * extents, and LayOut then walks down and lets each group place what it gathered. The width round
 * builds the item lists and settles a grid's columns; the height round relies on both, so the axes
 * can't be swapped.
 */
#include "ui/Layout.h"

#include <algorithm>
#include <glm/common.hpp>

#include "ui/Interface.h"

namespace engine {

namespace {
bool Fits(const RectLayout& layout, int axis) {
    return axis == 0 ? layout.fitWidth : layout.fitHeight;
}
bool Spans(const RectLayout& layout, int axis) {
    return layout.anchorMin[axis] != layout.anchorMax[axis];
}
bool IsFixed(const Node& node, int axis) {
    return !Fits(node.Layout(), axis) && !Spans(node.Layout(), axis);
}

const LayoutSize* SizeOf(const Node& node) {
    const LayoutSize* found = nullptr;
    EachElement(node, [&](Element& element) {
        if (element.Type().Is(LayoutSize::StaticType().key)) found = static_cast<LayoutSize*>(&element);
    });
    return found;
}

// The strongest opinion about one length: the highest priority, then the largest.
struct Opinion {
    float value = 0;
    int priority = -1;
    // A negative length is no opinion. After 50 at priority 0, a 30 at priority 1 wins; a further
    // 40 at 1 makes it 40, and 90 at 0 is no longer heard.
    void Hear(float other, int from) {
        if (other < 0 || from < priority) return;
        value = from > priority ? other : std::max(value, other);
        priority = from;
    }
};
}  // namespace

Extent ExtentOf(Node& node, int axis) {
    Opinion least, preferred, grow;
    EachElement(node, [&](Element& element) {
        const Wish wish = element.WishFor(axis);
        least.Hear(wish.least, wish.priority);
        preferred.Hear(wish.preferred, wish.priority);
        grow.Hear(wish.grow, wish.priority);
    });
    // The last value marks it open: no preferred length of priority 0 or more was heard. A fixed
    // size taken over below clears that mark.
    Extent extent{least.value, preferred.value, grow.value, preferred.priority < 0};
    // A node that grows is sized by its group, so its present size says nothing.
    if (IsFixed(node, axis) && preferred.priority <= 0 && extent.grow <= 0)
        extent = {node.Layout().size[axis], node.Layout().size[axis]};
    // Line::Arrange shrinks items from preferred towards least, so preferred must not be the
    // smaller of the two.
    extent.preferred = std::max(extent.preferred, extent.least);
    return extent;
}

Wish LayoutSize::WishFor(int axis) {
    return axis == 0 ? Wish{minWidth, preferredWidth, growX, priority}
                     : Wish{minHeight, preferredHeight, growY, priority};
}

// ---- Groups

void LayoutGroup::SetPadding(const Insets& value) {
    padding = value;
    WishChanged();
}

bool LayoutGroup::TakesPart(Node& child) const {
    if (!child.Active() || !child.HasRect()) return false;
    const LayoutSize* size = SizeOf(child);
    return !size || !size->ignore;
}

Wish LayoutGroup::WishFor(int axis) {
    if (!Arranges()) return {};
    // A child added or activated after the width round stays out of the list until the next one.
    if (axis == 0) {
        items.clear();
        for (Node* child : node.Children())
            if (TakesPart(*child)) items.push_back({child, {}, {Spans(child->Layout(), 0), Spans(child->Layout(), 1)}});
    }
    for (Item& item : items) item.extent[axis] = ExtentOf(*item.node, axis);
    inner[axis] = Gather(axis);
    const float around = axis == 0 ? padding.left + padding.right : padding.top + padding.bottom;
    // The -1 is the wish to grow. Hear skips negative values, so a group doesn't ask to grow for
    // itself.
    return {inner[axis].least + around, inner[axis].preferred + around, -1};
}

void LayoutGroup::OnResized() {
    // LayOut notes the size at which the items were placed; the same size again needs no new pass.
    if (laidSize != node.Size()) ui.MarkLayout(node);
}

void LayoutGroup::Put(Node& child, int axis, float low, float length) {
    RectLayout layout = child.Layout();
    const Box area = child.Parent()->Area();
    const float parent = area.Size()[axis], from = layout.anchorMin[axis], to = layout.anchorMax[axis],
                pivot = layout.pivot[axis];
    // The stored size is relative to what the anchors span. In a parent 200 long with anchors 0
    // and 1, a length of 180 is stored as -20; with low 10 above the parent's edge and pivot 0.5
    // the position is 10 + 90 - 100 = 0.
    layout.size[axis] = length - parent * (to - from);
    layout.position[axis] = low + pivot * length - area.min[axis] - parent * glm::mix(from, to, pivot);
    child.SetLayout(layout);
}

// ---- Lines

Extent Line::Gather(int axis) {
    Extent all;
    if (axis != direction) {
        for (const Item& item : items) {
            all.least = std::max(all.least, item.extent[axis].least);
            all.preferred = std::max(all.preferred, item.extent[axis].preferred);
        }
        return all;
    }
    for (const Item& item : items) {
        all.least += item.extent[axis].least;
        all.preferred += item.extent[axis].preferred;
    }
    const auto count = static_cast<float>(items.size());
    // The longest item sets the share of all: 20, 30 and 50 ask for 150 instead of 100.
    if (equal)
        for (const Item& item : items) all.preferred = std::max(all.preferred, item.extent[axis].preferred * count);
    const float gaps = items.empty() ? 0 : spacing * (count - 1);
    return {all.least + gaps, all.preferred + gaps, 0};
}

void Line::Arrange(int axis, float low, float high) {
    const float room = high - low;
    // Y runs upwards, so Top gives 1 and Bottom 0, while Left gives 0 and Right 1.
    const float toLow =
        axis == 0 ? static_cast<float>(align) / 2 : 1 - static_cast<float>(alignY) / 2;  // share of the rest below
    if (axis != direction) {
        for (const Item& item : items) {
            const Extent& extent = item.extent[axis];
            // A fixed child keeps its length even where it sticks out. Others give way to the room
            // but not below their least: with preferred 80 and least 40, a room of 60 gives 60 and
            // a room of 30 gives 40.
            const float length = item.fills[axis] || extent.open || extent.grow > 0 ? room
                                 : IsFixed(*item.node, axis)                        ? extent.preferred
                                                             : std::min(extent.preferred, std::max(room, extent.least));
            Put(*item.node, axis, low + (room - length) * toLow, length);
        }
        return;
    }
    float preferred = 0, least = 0, grow = 0;
    for (const Item& item : items) {
        preferred += item.extent[axis].preferred;
        least += item.extent[axis].least;
        grow += item.extent[axis].grow;
    }
    const float gaps = items.empty() ? 0 : spacing * static_cast<float>(items.size() - 1);
    // Two items that prefer 80 and need at least 40, in a room of 100 without gaps, leave -60 to
    // spare. Give is then 60 / 80 = 0.75, and each gets 80 - 0.75 * 40 = 50.
    const float spare = room - gaps - preferred;
    // How far everybody gives way from what it prefers to its least.
    const float give = spare < 0 && preferred > least ? std::min(1.0f, -spare / (preferred - least)) : 0;
    // What alignment still has to share out. It is 0 when growing items take the spare room, and
    // negative when even the least lengths don't fit, so the overflow is aligned too.
    const float rest = spare > 0 && grow > 0 ? 0 : spare + give * (preferred - least);
    // Rows run to the right, columns down.
    const bool upwards = direction == 0;
    // Equal items ignore their own extents: a room of 320 with three items and a spacing of 10
    // gives each 100.
    if (equal && !items.empty()) {
        const auto count = static_cast<float>(items.size());
        const float length = (room - gaps) / count;
        for (float at = 0; const Item& item : items)
            Put(*item.node, axis, upwards ? low + at : high - at - length, length), at += length + spacing;
        return;
    }
    // For a row this is the lower edge of the next item, for a column its upper edge.
    float place = upwards ? low + rest * toLow : high - rest * (1 - toLow);
    for (const Item& item : items) {
        const Extent& extent = item.extent[axis];
        float length = extent.preferred - give * (extent.preferred - extent.least);
        if (spare > 0 && grow > 0) length += spare * extent.grow / grow;
        Put(*item.node, axis, upwards ? place : place - length, length);
        place += upwards ? length + spacing : -length - spacing;
    }
}

// ---- Grids

int Grid::Columns(float width) const {
    if (columns > 0) return columns;
    // The last column has no gap after it, so one spacing is added to the width. Cells of 160 with
    // gaps of 24 fit three times into 528: 552 / 184 = 3. The small extra keeps rounding from
    // losing a column, and both limits keep the divisor and the result at 1 or more.
    return std::max(1, static_cast<int>((width + spacing.x + 0.01f) / std::max(1.0f, cell.x + spacing.x)));
}

Extent Grid::Gather(int axis) {
    const auto along = [&](int count) {
        return count > 0 ? static_cast<float>(count) * (cell[axis] + spacing[axis]) - spacing[axis] : 0;
    };
    const int count = static_cast<int>(items.size());
    // Without a set number of columns one column is the least, and all items in a single line are
    // preferred.
    if (axis == 0)
        return {along(std::min(count, columns > 0 ? columns : 1)),
                along(columns > 0 ? std::min(count, columns) : count), 0};
    // Rounds up to whole lines: 7 items in 3 columns take (7 + 2) / 3 = 3.
    const float height = along((count + placedColumns - 1) / placedColumns);
    return {height, height, 0};
}

void Grid::Arrange(int axis, float low, float high) {
    if (axis == 0) placedColumns = Columns(high - low);
    const int count = static_cast<int>(items.size());
    for (int i = 0; i < count; ++i) {
        const int line = i / placedColumns, column = i % placedColumns;
        if (axis == 0) {
            // Measured over a full line, so a shorter last line starts at the same left edge. With
            // fewer items than columns only the filled ones count.
            const float used = static_cast<float>(std::min(count, placedColumns)) * (cell.x + spacing.x) - spacing.x;
            const float first = low + (high - low - used) * static_cast<float>(align) / 2;
            Put(*items[i].node, 0, first + static_cast<float>(column) * (cell.x + spacing.x), cell.x);
        } else {
            Put(*items[i].node, 1, high - static_cast<float>(line) * (cell.y + spacing.y) - cell.y, cell.y);
        }
    }
}

// ---- The pass

LayoutGroup* Layouter::GroupOf(const Node& node) {
    LayoutGroup* found = nullptr;
    EachElement(node, [&](Element& element) {
        if (found || !element.Type().Is(LayoutGroup::StaticType().key)) return;
        if (auto& group = static_cast<LayoutGroup&>(element); group.Arranges()) found = &group;
    });
    return found;
}

bool Layouter::Drives(const Node& parent, Node& child) {
    const LayoutGroup* group = GroupOf(parent);
    return group && group->TakesPart(child);
}

Node& Layouter::RootOf(Node& node) {
    Node* root = &node;
    while (root->Parent() && Drives(*root->Parent(), *root)) {
        root = root->Parent();
        // Tested after the step up, since the fixed size of the starting node is itself a wish to
        // its parent's group.
        if (IsFixed(*root, 0) && IsFixed(*root, 1)) break;
    }
    return *root;
}

void Layouter::LayOut(Node& root) {
    const auto arrange = [](auto& self, Node& node, int axis) -> void {
        LayoutGroup* group = GroupOf(node);
        if (!group) return;
        const Box area = node.Area();
        const Insets& padding = group->padding;
        group->Arrange(axis, area.min[axis] + (axis == 0 ? padding.left : padding.bottom),
                       area.max[axis] - (axis == 0 ? padding.right : padding.top));
        if (axis == 1) group->laidSize = node.Size();
        for (size_t i = 0; i < group->items.size(); ++i) self(self, *group->items[i].node, axis);
    };
    if (!root.HasRect()) return;
    // A root that stands in a group keeps the size that group gave it.
    const bool driven = root.Parent() && Drives(*root.Parent(), root);
    for (int axis = 0; axis < 2; ++axis) {
        // Needed even where the result goes unused, because asking fills the items and extents
        // that arrange reads.
        const Extent extent = ExtentOf(root, axis);
        if (!driven && Fits(root.Layout(), axis) && !Spans(root.Layout(), axis)) {
            RectLayout layout = root.Layout();
            layout.size[axis] = extent.preferred;
            root.SetLayout(layout);
        }
        arrange(arrange, root, axis);
    }
}

void Layouter::LayOutTree(Node& root) {
    const auto visit = [](auto& self, Node& node, bool driven) -> void {
        // Driven nodes were placed along with their group, but the walk goes on below them to find
        // nodes that no group drives.
        if (!driven) LayOut(node);
        LayoutGroup* group = GroupOf(node);
        for (size_t i = 0; i < node.Children().size(); ++i) {
            Node& child = *node.Children()[i];
            if (child.HasRect()) self(self, child, group && group->TakesPart(child));
        }
    };
    visit(visit, root, false);
}

// ---- Aspect

void AspectFitter::SetRatio(float value) {
    ratio = value;
    Fit();
}

void AspectFitter::Fit() {
    if (ratio <= 0 || !node.Parent() || !node.Parent()->HasRect()) return;
    const glm::vec2 parent = node.Parent()->Size();
    if (parent.x <= 0 || parent.y <= 0) return;
    // For ratio 1 in a parent of 200 by 100, FitInside takes the height and gives 100 by 100,
    // Envelop takes the width and gives 200 by 200.
    const glm::vec2 size = (parent.x / parent.y > ratio) == (mode == AspectMode::FitInside)
                               ? glm::vec2(parent.y * ratio, parent.y)
                               : glm::vec2(parent.x, parent.x / ratio);
    // A new size can bring OnResized and so Fit again; leaving a size that already matches ends
    // that round.
    if (glm::any(glm::greaterThan(glm::abs(size - node.Size()), glm::vec2(0.001f)))) node.SetSize(size);
}

REGISTER(Row, Column, Grid, LayoutSize, AspectFitter)

}  // namespace engine
