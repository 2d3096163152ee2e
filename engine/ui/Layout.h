#pragma once
#include <vector>

#include "ui/Element.h"
#include "ui/Theme.h"

namespace engine {

enum class AlignX : uint8_t { Left, Center, Right };
enum class AlignY : uint8_t { Top, Middle, Bottom };
DESCRIBE_ENUM(AlignX, Left, Center, Right)
DESCRIBE_ENUM(AlignY, Top, Middle, Bottom)

// What the elements of a node ask for, put together; for a node in a group its own fixed size counts too.
struct Extent {
    float least = 0, preferred = 0, grow = 0;
    bool open = false;  // nobody said how long; it fills a group across its direction
};
Extent ExtentOf(Node& node, int axis);

// Says more about a node's size in its group than its content does.
class LayoutSize : public Element {
public:
    float minWidth = -1, minHeight = -1, preferredWidth = -1, preferredHeight = -1, growX = -1, growY = -1;
    bool ignore = false;  // stands where its anchors say
    int priority = 1;
    Wish WishFor(int axis) override;
    DESCRIBE(LayoutSize, Element, minWidth, minHeight, preferredWidth, preferredHeight, growX, growY, ignore, priority)
};

// Sets sizes and places of its active children. A child with a width or height keeps it; one without takes what its
// content needs. Across the group's direction a child fills it if its anchors span that axis, or if nothing in it has a
// size of its own.
class LayoutGroup : public Element {
public:
    Insets padding;
    void SetPadding(const Insets& value);

    Wish WishFor(int axis) override;
    DESCRIBE(LayoutGroup, Element, padding)

protected:
    friend class Interface;
    friend class Layouter;
    struct Item {
        Node* node;
        Extent extent[2];
        bool fills[2];
    };
    // The inner size that this group wants.
    virtual Extent Gather(int axis) = 0;
    // Gives each item its place on this axis: between `low` and `high`, in the node's own space.
    virtual void Arrange(int axis, float low, float high) = 0;
    virtual bool TakesPart(Node& child) const;
    // Of several groups on a node the first that arranges counts.
    virtual bool Arranges() const { return true; }
    void OnResized() override;

    static void Put(Node& child, int axis, float low, float length);
    std::vector<Item> items;

private:
    Extent inner[2];
    glm::vec2 laidSize{-1};
    uint64_t childrenSeen = 0;  // a sum over the children that took part
};

// One behind the other, left to right or top to bottom. What is left over goes to those that grow; when it is tight
// all give way towards their least sizes.
class Line : public LayoutGroup {
public:
    Length spacing;
    AlignX align = AlignX::Center;
    AlignY alignY = AlignY::Middle;
    bool equal = false;  // all get the same length in the line's direction
    void SetSpacing(float value) {
        spacing = value;
        WishChanged();
    }
    DESCRIBE(Line, LayoutGroup, spacing, align, alignY, equal)

protected:
    explicit Line(int direction) : direction(direction) {}
    Extent Gather(int axis) override;
    void Arrange(int axis, float low, float high) override;

private:
    int direction;
};

class Row : public Line {
public:
    Row() : Line(0) { align = AlignX::Left; }
    DESCRIBE(Row, Line)
};
class Column : public Line {
public:
    Column() : Line(1) { alignY = AlignY::Top; }
    DESCRIBE(Column, Line)
};

// Equal cells, line by line from the upper left.
class Grid : public LayoutGroup {
public:
    glm::vec2 cell{160, 168}, spacing{24};
    int columns = 0;  // 0: as many as fit
    AlignX align = AlignX::Center;
    void SetCell(glm::vec2 value) {
        cell = value;
        WishChanged();
    }
    DESCRIBE(Grid, LayoutGroup, cell, spacing, columns, align)

protected:
    Extent Gather(int axis) override;
    void Arrange(int axis, float low, float high) override;

private:
    int Columns(float width) const;
    int placedColumns = 1;
};

enum class AspectMode : uint8_t { FitInside, Envelop };
DESCRIBE_ENUM(AspectMode, FitInside, Envelop)

// Keeps width : height, inside of the parent or around it.
class AspectFitter : public Element {
public:
    AspectMode mode = AspectMode::FitInside;
    float ratio = 1;
    void SetRatio(float value);
    DESCRIBE(AspectFitter, Element, mode, ratio)

protected:
    void OnBuilt() override { Fit(); }
    void OnEnabled() override { Fit(); }
    void OnResized() override { Fit(); }
    void OnMoved() override { Fit(); }

private:
    void Fit();
};

// The work behind Interface::LayoutNow and the layout phase: widths from the leaves up, placed from the root down, then
// heights in the same way.
class Layouter {
public:
    static void LayOut(Node& root);      // and what its groups drive
    static void LayOutTree(Node& root);  // and everything else below
    static Node& RootOf(Node& node);     // whose layout depends on this node's wishes
    static LayoutGroup* GroupOf(const Node& node);
    static bool Drives(const Node& parent, Node& child);
};

}  // namespace engine
