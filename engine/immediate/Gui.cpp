/*
 * Runs an immediate-mode panel in passes. GuiCanvas catches pointer events and hands them to
 * GuiView::Hear, which queues them; OnLateUpdate then replays the queue, one pass per event, and
 * ends with a repaint pass. A pass is Gui::Begin, the listeners' calls to controls, then Gui::End,
 * in that order. Controls compare their rectangle with the current event and mark it used when
 * they take it, while painting reaches the GuiSheet in the repaint pass alone. What a press has
 * caught is remembered from pass to pass in `hold` and `finger`.
 */
#include "immediate/Gui.h"

#include "core/Application.h"
#include "core/Changes.h"
#include "graphics/Sprite.h"
#include "graphics/Texture.h"
#include "immediate/GuiSheet.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

namespace {
using Input = GuiEvent::Kind;
const GuiStyle Empty;

Color Times(Color one, Color other) {
    return Color::From(one.ToVector() * other.ToVector());
}

GuiRect Around(glm::vec2 centre, glm::vec2 size) {
    return {centre.x - size.x / 2, centre.y - size.y / 2, size.x, size.y};
}

// Scales by the smaller of the two ratios, so the shape is kept: 200 x 100 in a square of 100
// gives min(0.5, 1), thus 100 x 50 in the middle. Both sides of `size` must be above zero.
GuiRect Contained(glm::vec2 size, const GuiRect& rect) {
    return Around(rect.Centre(), size * std::min(rect.width / size.x, rect.height / size.y));
}

glm::vec2 SizeIn(const GuiRect& rect, const GuiStyle& style) {
    return {style.fixedWidth > 0 ? style.fixedWidth : rect.width,
            style.fixedHeight > 0 ? style.fixedHeight : rect.height};
}
}  // namespace

// ---- A pass

void Gui::Begin(const GuiEvent& now, GuiSheet& sheet) {
    event = now;
    color = backgroundColor = {};
    enabled = true;
    painting = now.kind == Input::Repaint;
    // Noted now, because Use() overwrites the kind before End can ask for it.
    released = now.kind == Input::Up || now.kind == Input::Cancel;
    layers.assign(1, {&sheet, now.position, true});
    if (painting) sheet.Begin();
}

// Closes the views that a listener left open, so that the panel's own sheet is the one ended last.
// `hold` goes after the controls have run, since Pressed still needs it to recognise the release;
// it goes even if no control took the release.
void Gui::End() {
    while (layers.size() > 1) EndScrollView();
    if (painting) layers[0].sheet->End();
    if (released) hold.reset();
}

void Gui::BeginScrollView(const GuiRect& rect, glm::vec2 offset) {
    // Asked before the pointer is shifted, as `rect` is in the outer coordinates. Under also looks
    // at the outer layer, so a view inside a clipped one is clipped too.
    const bool reached = Under(rect);
    // With a view at (100, 200) and offset (0, 150), a pointer at (200, 275) becomes (100, 225) in
    // the content.
    event.position += offset - glm::vec2(rect.x, rect.y);
    // Outside a repaint the layer has no sheet, so whatever uses it must look at `painting` first.
    layers.push_back({painting ? &layers.back().sheet->Inner(rect, offset) : nullptr, event.position, reached});
}

void Gui::EndScrollView() {
    // The lowest layer is the panel itself and must last until End.
    if (layers.size() == 1) throw std::logic_error("Gui: no scroll view is open");
    if (painting) layers.back().sheet->End();
    layers.pop_back();
    event.position = layers.back().pointer;
}

// ---- What is only seen

GuiLook Gui::Tinted(GuiLook look) const {
    // Disabled controls get half the alpha, on top of whatever `color` already does.
    const Color all = enabled ? color : color.WithAlpha(color.alpha / 2);
    look.text = Times(look.text, all);
    look.fill = Times(Times(look.fill, backgroundColor), all);
    return look;
}

void Gui::Paint(const GuiRect& rect, std::string_view text, const GuiStyle& style, const GuiLook& look) {
    if (painting) layers.back().sheet->Paint(rect, text, style, Tinted(look), true);
}

void Gui::Label(const GuiRect& rect, std::string_view text, const GuiStyle& style) {
    // Not solid, unlike Paint: the plate under a label takes no hits.
    if (painting) layers.back().sheet->Paint(rect, text, style, Tinted(style.normal), false);
}

void Gui::Box(const GuiRect& rect, std::string_view text, const GuiStyle& style) {
    Paint(rect, text, style, style.normal);
}

void Gui::Fill(const GuiRect& rect, Color fill) {
    Paint(rect, {}, Empty, {.fill = fill});
}

void Gui::DrawSprite(const GuiRect& rect, const Sprite& sprite) {
    const glm::vec2 size =
        sprite.size - glm::vec2(sprite.trim.left + sprite.trim.right, sprite.trim.top + sprite.trim.bottom);
    Paint(Contained(size, rect), {}, Empty, {.fill = Color(), .texture = sprite.texture, .uv = sprite.uv});
}

// ---- Controls

bool Gui::Pressed(const GuiRect& rect, std::string_view text, const GuiStyle& style, bool on) {
    // The pointer must still be under the control, so sliding off shows the normal look and
    // sliding back shows the held one, while `hold` itself stays. A press in this same pass is not
    // counted yet.
    const bool held = enabled && Holds(rect, false) && Under(rect);
    Paint(rect, text, style, on ? (held ? style.onHeld : style.on) : (held ? style.held : style.normal));
    if (TakesPress(rect)) {
        hold = {rect};
        event.Use();
    }
    if (event.kind != Input::Up || !held) return false;
    event.Use();
    return true;
}

bool Gui::Button(const GuiRect& rect, std::string_view text, const GuiStyle& style) {
    return Pressed(rect, text, style, false);
}

bool Gui::Toggle(const GuiRect& rect, bool value, std::string_view text, const GuiStyle& style) {
    // A click makes Pressed true, and true != value is the opposite of value; without a click,
    // false != value is value itself.
    return Pressed(rect, text, style, value) != value;
}

std::string Gui::TextField(const GuiRect& rect, std::string_view text, const GuiStyle& style) {
    if (TakesPress(rect)) event.Use();
    // Typed text comes back in the repaint pass; in the others the caller gets its own text again.
    if (!painting) return std::string(text);
    GuiSheet& sheet = *layers.back().sheet;
    // Must be asked before Field, which moves on to the next field.
    const GuiLook& look = sheet.NextFieldHasFocus() ? style.held : style.normal;
    Paint(rect, {}, style, look);
    return sheet.Field(rect, text, style, Tinted(look).text, enabled);
}

float Gui::HorizontalSlider(const GuiRect& rect, float value, float first, float last, const GuiStyle& track,
                            const GuiStyle& thumb) {
    return Slider(0, rect, value, {first, last}, track, thumb);
}

float Gui::VerticalSlider(const GuiRect& rect, float value, float first, float last, const GuiStyle& track,
                          const GuiStyle& thumb) {
    return Slider(1, rect, value, {first, last}, track, thumb);
}

float Gui::Slider(int axis, const GuiRect& rect, float value, glm::vec2 range, const GuiStyle& track,
                  const GuiStyle& thumb) {
    const glm::vec2 thumbSize = SizeIn(rect, thumb);
    // The thumb's middle travels this far. At least 1, because the last line divides by it even
    // when the thumb fills the track.
    const float way = std::max(1.0f, glm::vec2(rect.width, rect.height)[axis] - thumbSize[axis]);
    const float start = rect.Centre()[axis] - way / 2, span = range.y - range.x;
    glm::vec2 middle = rect.Centre();
    // A range running backwards works as well: from 10 to 0, the value 7 gives -3 / -10 = 0.3. An
    // empty range puts the thumb at the start.
    middle[axis] = start + way * (span == 0 ? 0 : glm::clamp((value - range.x) / span, 0.0f, 1.0f));

    // Track and thumb may be smaller than the rectangle; this plate keeps touches over the whole
    // of it.
    Paint(rect, {}, Empty, {});
    Paint(Around(rect.Centre(), SizeIn(rect, track)), {}, track, track.normal);
    Paint(Around(middle, thumbSize), {}, thumb, Holds(rect, true) ? thumb.held : thumb.normal);

    if (TakesPress(rect)) {
        const float beside = event.position[axis] - middle[axis];
        const bool onThumb = std::abs(beside) <= thumbSize[axis] / 2;
        // On the thumb the distance is kept, so it does not jump; beside it the grip is 0, and the
        // thumb's middle comes to the pointer.
        hold = {rect, true, onThumb ? beside : 0};
        event.Use();
        // Returned untouched, for the way through the mix could round or clamp it.
        if (onThumb) return value;
    } else if (enabled && event.kind == Input::Drag && Holds(rect, true)) {
        event.Use();
    } else {
        return value;
    }
    // With way 1000, start 50, grip 40 and range 0 to 10, a pointer at 790 gives (790 - 40 - 50) /
    // 1000 = 0.7, thus 7.
    return glm::mix(range.x, range.y, glm::clamp((event.position[axis] - hold->grip - start) / way, 0.0f, 1.0f));
}

// ---- The view

// Stands above all that a panel has painted, and so hears of every touch on it.
class GuiCanvas : public Element {
public:
    Ref<GuiView> view;

    uint8_t Handles() const override { return Press | Drag | Wheel; }
    void OnPress(PointerEvent& event) override { Tell(Input::Down, event); }
    void OnDrag(PointerEvent& event) override { Tell(Input::Drag, event); }
    // A release that hits nothing becomes a Cancel, which clicks no button but still frees the
    // finger and the hold.
    void OnRelease(PointerEvent& event) override { Tell(event.hit ? Input::Up : Input::Cancel, event); }
    void OnWheel(PointerEvent& event) override { Tell(Input::Wheel, event); }
    DESCRIBE(GuiCanvas, Element)

private:
    void Tell(Input kind, const PointerEvent& event) {
        if (view) view->Hear(kind, event);
    }
};

// Only queues; no listener runs from here. The first finger down owns the panel until its release,
// and events of others are dropped, except the wheel, which belongs to no finger. The finger is
// freed here, before the pass for its release runs.
void GuiView::Hear(Input kind, const PointerEvent& event) {
    if (kind != Input::Wheel) {
        if (kind == Input::Down && !gui.finger) gui.finger = event.id;
        if (gui.finger != event.id) return;
        if (kind == Input::Up || kind == Input::Cancel) gui.finger.reset();
    }
    // Pointer events count y from the bottom, rectangles from the top: on a screen 1280 high, 1230
    // becomes 50.
    pointer = {event.position.x, Application::Current().Service<Interface>().Screen().y - event.position.y};
    heard.push_back({kind, pointer, {event.wheel.x, -event.wheel.y}});
}

// The canvas stands at the root, where nothing moves or scales it, and its units are pixels.
void GuiView::FitCanvas() {
    // Built by the first pass and again after OnDisabled, so `order` and `takesTouches` are read
    // just then.
    if (!sheet) {
        Node* root = &node;
        while (root->Parent()) root = root->Parent();
        Node& made = root->AddChild(node.Name() + "Gui", Node::Shape::Rectangle);
        made.Add<Canvas>().SetOrder(order);
        made.Get<Canvas>()->takesHits = takesTouches;
        made.Add<GuiCanvas>().view = this;
        sheet = &made.Add<GuiSheet>();
    }
    Canvas& canvas = *sheet->node.Get<Canvas>();
    const glm::vec2 screen = Application::Current().Service<Interface>().Screen();
    if (Changes(canvas.reference, screen)) canvas.Fit();
}

void GuiView::Pass(const GuiEvent& event) {
    // Asked before each pass, since a listener in an earlier one may have ended this view.
    if (!Running()) return;
    FitCanvas();
    gui.Begin(event, *sheet);
    passes(gui);
    gui.End();
}

void GuiView::OnLateUpdate() {
    // By index and with the size read anew, because OnDisabled clears `heard` and may come from a
    // listener.
    for (size_t i = 0; i < heard.size(); ++i) Pass(heard[i]);
    heard.clear();
    // Comes last, so that the picture shows what the events have changed.
    Pass({.position = pointer});
}

void GuiView::OnDisabled() {
    // The canvas hangs from the root, not from this node, and would otherwise outlive the view.
    if (sheet) Destroy(sheet->node);
    sheet = nullptr;
    heard.clear();
    gui.hold.reset();
    gui.finger.reset();
}

REGISTER(GuiView)

}  // namespace engine
