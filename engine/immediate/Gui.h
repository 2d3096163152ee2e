#pragma once
#include <optional>
#include <string>
#include <vector>

#include "immediate/GuiStyle.h"
#include "ui/Element.h"

namespace engine {

class GuiSheet;
struct Sprite;

struct GuiEvent {
    enum class Kind : uint8_t { Repaint, Down, Drag, Up, Cancel, Wheel, Used };
    Kind kind = Kind::Repaint;
    glm::vec2 position{0};  // of the pointer; inside a scroll view, in its content
    glm::vec2 wheel{0};     // notches; y is positive towards the end of a page

    void Use() { kind = Kind::Used; }  // later controls pass it over
};

// One pass of an immediate-mode panel: each call is a control at a rectangle, and answers what the player did to it.
// The first control under the pointer takes a press, though later ones are painted above it. Everything but a label
// keeps touches from what lies below the panel.
//
//     gui.Box(panel);
//     if (gui.Button({panel.x + 30, panel.y + 30, 300, 120}, "重试", button)) Retry();
class Gui {
public:
    GuiEvent event;
    const GuiSkin& skin = GuiSkin::Current();
    // Each pass starts with these as they are here.
    Color color;            // multiplies everything
    Color backgroundColor;  // multiplies the styles' backgrounds
    bool enabled = true;    // off: controls are pale and take nothing

    bool Repainting() const { return event.kind == GuiEvent::Kind::Repaint; }
    bool PointerHeld() const { return finger.has_value(); }

    void Label(const GuiRect& rect, std::string_view text, const GuiStyle& style);
    void Box(const GuiRect& rect, std::string_view text, const GuiStyle& style);
    void Box(const GuiRect& rect) { Box(rect, {}, skin.box); }
    void Fill(const GuiRect& rect, Color fill);
    void DrawSprite(const GuiRect& rect, const Sprite& sprite);  // as large as it fits

    // True when pressed and let go inside. With the empty style it is an area that cannot be seen.
    bool Button(const GuiRect& rect, std::string_view text, const GuiStyle& style);
    bool Toggle(const GuiRect& rect, bool value, std::string_view text, const GuiStyle& style);
    std::string TextField(const GuiRect& rect, std::string_view text, const GuiStyle& style);
    // A press anywhere in the rectangle takes the thumb. `first` lies at the left, or at the top.
    float HorizontalSlider(const GuiRect& rect, float value, float first, float last, const GuiStyle& track,
                           const GuiStyle& thumb);
    float VerticalSlider(const GuiRect& rect, float value, float first, float last, const GuiStyle& track,
                         const GuiStyle& thumb);

    // Until its end, rectangles count from the content's corner, of which `offset` lies at the corner of `rect`; what
    // is outside of `rect` is neither seen nor touched. It has no bars of its own.
    void BeginScrollView(const GuiRect& rect, glm::vec2 offset);
    void EndScrollView();

private:
    friend class GuiView;
    // Controls are known by where they lie, so that one which appears above them does not inherit a press.
    struct Hold {
        GuiRect rect;
        bool slider = false;
        float grip = 0;  // how far from the thumb's middle it was taken
    };
    struct Layer {
        GuiSheet* sheet;
        glm::vec2 pointer;
        bool reached;  // the pointer is not clipped away
    };
    void Begin(const GuiEvent& now, GuiSheet& sheet);
    void End();
    bool Under(const GuiRect& rect) const { return layers.back().reached && rect.Contains(event.position); }
    bool TakesPress(const GuiRect& rect) const { return enabled && event.kind == GuiEvent::Kind::Down && Under(rect); }
    bool Holds(const GuiRect& rect, bool slider) const { return hold && hold->rect == rect && hold->slider == slider; }
    bool Pressed(const GuiRect& rect, std::string_view text, const GuiStyle& style, bool on);
    float Slider(int axis, const GuiRect& rect, float value, glm::vec2 range, const GuiStyle& track,
                 const GuiStyle& thumb);
    GuiLook Tinted(GuiLook look) const;
    void Paint(const GuiRect& rect, std::string_view text, const GuiStyle& style, const GuiLook& look);

    std::vector<Layer> layers;
    std::optional<Hold> hold;
    std::optional<int> finger;  // the first one down; others are passed over
    bool painting = false, released = false;
};

// Gives its node an immediate-mode panel above all canvases. Late in each frame `passes` is raised once for each thing
// that the pointer did to the panel, then once to repaint. Listeners may do anything, also destroy this.
//
// What is painted is kept as nodes and labels from frame to frame: a panel that stays the same costs no drawing, and
// tests find its texts as they find any other.
class GuiView : public Component {
public:
    Event<Gui&> passes;
    // Before it is first drawn:
    int order = 30000;         // among the canvases
    bool takesTouches = true;  // off for what is only to be seen

    DESCRIBE(GuiView, Component, order, takesTouches)

protected:
    void OnLateUpdate() override;
    void OnDisabled() override;

private:
    friend class GuiCanvas;
    void Hear(GuiEvent::Kind kind, const PointerEvent& pointer);
    void Pass(const GuiEvent& event);
    void FitCanvas();

    Gui gui;
    Ref<GuiSheet> sheet;
    std::vector<GuiEvent> heard;
    glm::vec2 pointer{-1};
};

}  // namespace engine
