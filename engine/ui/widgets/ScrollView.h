#pragma once
#include <functional>
#include <vector>

#include "core/reflection/Template.h"
#include "ui/Canvas.h"
#include "ui/Element.h"

namespace engine {

// Shows a part of its content, a child named "content" or else the first, and moves it by finger, wheel or code.
//
// A drag across its direction goes to the next scroll view above, so that lists may lie on pages that turn. What it
// shows is cut to its rectangle; a negative margin lets shadows out.
class ScrollView : public ClipMask {
public:
    bool horizontal = false, vertical = true;
    bool elastic = true;      // gives way at the ends; off: stops hard
    float friction = 0.135f;  // the share of its speed that it keeps for a second
    bool canScroll = true;    // may be taken away in the middle of a drag

    Node* Content() const { return content.Get(); }
    // 0 at the left and at the bottom, 1 at the right and at the top. When all fits: left and top.
    glm::vec2 Position() const;
    void SetPosition(glm::vec2 shares);
    void SetVertical(float share) { SetPosition({Position().x, share}); }
    // So far that the node shows, with this margin if there is room. At once, or within some seconds.
    void ScrollTo(const Node& target, float seconds = 0, float margin = 0);
    void Stop();
    bool Moving() const { return dragging || glideLeft > 0 || speed != glm::vec2(0); }
    Event<> scrolled;

    uint8_t Handles() const override { return Drag | Wheel; }
    bool Touched(glm::vec2 point) const override { return node.Area().Contains(point); }
    void OnDragExpected(PointerEvent& event) override;
    void OnDragBegin(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnDragEnd(PointerEvent& event) override;
    void OnWheel(PointerEvent& event) override;
    DESCRIBE(ScrollView, ClipMask, horizontal, vertical, elastic, friction, canScroll)

protected:
    friend class ScrollContent;
    void OnBuilt() override;
    void OnResized() override { KeepInside(); }
    void OnDisabled() override;
    bool OnAnimate(float seconds) override;
    virtual void OnScrolled() {}
    float dragSensitivity = 1;  // how far the content goes for each unit of the finger's way

    // Where the content's lower left corner may be, and is, counted from the view's.
    struct Reach {
        glm::vec2 low, high;
    };
    Reach GetReach() const;
    glm::vec2 Corner() const;
    void MoveTo(glm::vec2 corner);
    void GlideTo(glm::vec2 corner, float seconds);
    void KeepInside();

private:
    bool Scrolls(int axis) const;
    bool Shift(glm::vec2 corner);  // false when it is there already
    void Tell();
    void Hold(const PointerEvent& event);
    void FollowContent();
    void Carry(glm::vec2 corner);
    Ref<Node> content;
    glm::vec2 speed{0}, before{0}, dragFrom{0}, cornerFrom{0}, glideFrom{0}, glideTo{0};
    glm::vec2 placed{0};  // the corner as this last moved it, while it is dragged or glides
    int finger = 0;       // that drags
    float glideLeft = 0, glideLength = 0;
    bool dragging = false;
};

// A long list that has only as many rows as can be seen. Those that leave come back with other data; those that stay
// are not touched.
//
//     <List name="friends" spacing="24"><row><Image style="card" height="152"> … </Image></row></List>
//     friends->Fill(count, [this](Node& row, int index) { … });
class List : public ScrollView {
public:
    TemplateRef row;
    int columns = 1;    // rows beside one another, or above one another in a horizontal list
    float rowSize = 0;  // in the list's direction; 0: the template's
    glm::vec2 spacing{0};
    Insets padding;

    using Bind = std::function<void(Node& row, int index)>;
    // Stays where it is, as far as there is something to see there.
    void Fill(int newCount, Bind newBind);
    void Refresh();  // binds again what shows
    void Refresh(int index);
    int Count() const { return count; }
    Node* RowAt(int index) const;  // none while it is out of sight
    void ScrollToRow(int index, float seconds = 0);
    DESCRIBE(List, ScrollView, row, columns, rowSize, spacing, padding)

protected:
    void OnBuilt() override;
    void OnResized() override;
    void OnScrolled() override { Show(); }

private:
    struct Row {
        Ref<Node> node;
        int index = -1;
    };
    int Along() const { return horizontal ? 0 : 1; }
    float Pitch() const { return rowSize + spacing[Along()]; }
    void Measure();
    void Show();
    void Put(Node& node, int index) const;

    Bind bind;
    int count = 0;
    std::vector<Row> rows;  // index -1: parked out of sight
};

}  // namespace engine
