/*
 * Gives tappable controls their face, their look in each state and their press motion. BuildFace
 * puts icon and label into a row in a child node, and ShowState picks sprites and colours from
 * `pressed` and from whether the control may be used. Press and release start an animation that
 * moves `sunk` between 0 and 1; Influence turns it into a shift or a shrinking of what is drawn,
 * so the layout stays as it is. Button adds what happens on a click.
 */
#include "ui/widgets/Control.h"

#include <algorithm>

#include "core/Application.h"
#include "motion/Easing.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {

namespace {
constexpr float TouchSize = 96, PressedZoom = 0.95f;
}  // namespace

Control::Control() {
    if (const auto ink = Application::Current().Service<Theme>().FindColor("text")) textColor = *ink;
}

void Control::OnBuilt() {
    if (!sprite.empty()) {
        background = &node.GetOrAdd<Image>();
        background->SetColor(spriteColor);
    }
    BuildFace();
    ShowState();
}

void Control::BuildFace() {
    // A face that the screen itself brings along is set up even without text or icon.
    if (text.empty() && icon.empty() && !node.Find("face")) return;
    if (!node.Find("face")) node.AddChild("face", Node::Shape::Rectangle).Stretch();
    Row& row = PartOf<Row>(node, "face");
    face = &row.node;
    row.align = align;
    row.spacing = spacing;
    // An icon node that exists already is updated and hidden when the name is empty, so later
    // calls find it again.
    if (!icon.empty() || row.node.Find("icon")) {
        sign = &PartOf<Image>(row.node, "icon");
        sign->hit = false;
        sign->node.SetActive(!icon.empty());
        sign->SetSprite(icon);
        sign->node.SetSize(glm::vec2(iconSize));
    }
    if (!text.empty() || row.node.Find("text")) {
        label = &PartOf<Label>(row.node, "text");
        Label& words = *label;
        words.node.SetActive(!text.empty());
        words.align = align;
        words.shrink = 0.8f;
        words.overflow = TextOverflow::Ellipsis;
        words.textStyle = textStyle;
        words.text = text;
        words.node.SetPlace(-1);
        RectLayout layout = words.node.Layout();
        layout.fitWidth = layout.fitHeight = true;
        words.node.SetLayout(layout);
        words.StyleChanged();
    }
}

void Control::SetText(const std::string& value) {
    if (text == value) return;
    text = value;
    if (!label) {
        BuildFace();
        ShowState();
    }
    // There is still none if the text became empty before any face was built.
    if (!label) return;
    label->SetText(text);
    label->node.SetActive(!text.empty());
}

void Control::SetIcon(const std::string& name) {
    if (icon == name) return;
    icon = name;
    if (sign) {
        sign->SetSprite(icon);
        sign->node.SetActive(!icon.empty());
    } else {
        BuildFace();
    }
    ShowState();
}

void Control::SetSprites(const std::string& normal, const std::string& nowPressed, const std::string& disabled) {
    sprite = normal;
    pressedSprite = nowPressed;
    disabledSprite = disabled;
    if (!background && !sprite.empty()) background = &node.GetOrAdd<Image>();
    ShowState();
}

bool Control::Interactable() const {
    return interactable && InteractableAt(node);
}

void Control::SetInteractable(bool value) {
    if (interactable == value) return;
    interactable = value;
    // Controls and groups below depend on this flag too, so it has to be handed down again.
    ui.InheritanceChanged(node);
    ShowState();
}

void Control::OnInherited(const Inherited& inherited) {
    const bool disabled = !interactable || !inherited.interactable;
    // A press asks for inheritance anew in each of its frames; sprites and colours are set again
    // just when the answer differs.
    if (disabled == disabledLook) return;
    disabledLook = disabled;
    ShowState();
}

void Control::ShowState() {
    disabledLook = !Interactable();
    // Without a disabled sprite a disabled control keeps its usual sprite and colours. With one,
    // it wins over the pressed sprite.
    const bool dull = disabledLook && !disabledSprite.empty();
    if (background)
        background->SetSprite(dull ? disabledSprite : pressed && !pressedSprite.empty() ? pressedSprite : sprite);
    const Color soft = Application::Current().Service<Theme>().FindColor("text-soft").value_or(textColor);
    if (label) label->SetColor(dull ? soft : textColor);
    if (sign && sign->Shown() && sign->Shown()->tintable) sign->SetColor(dull ? soft : textColor);
}

// ---- Touches

bool Control::Touched(glm::vec2 point) const {
    const Box area = node.Area();
    // A control of 60 by 200 is met up to 48 to either side of its middle and 100 above and below.
    const glm::vec2 half = glm::max(area.Size(), glm::vec2(TouchSize)) * 0.5f, away = glm::abs(point - area.Centre());
    return away.x < half.x && away.y < half.y;
}

void Control::OnPress(PointerEvent&) {
    if (!Interactable()) return;
    pressed = true;
    // The motion starts from the present depth, so a release in the middle of a press turns round
    // without a jump.
    sunkFrom = sunk;
    moving = 0;
    ShowState();
    Animate();
}

void Control::OnRelease(PointerEvent&) {
    // A press on a disabled control left `pressed` false, so its release has nothing to undo.
    if (!pressed) return;
    pressed = false;
    sunkFrom = sunk;
    moving = 0;
    ShowState();
    Animate();
}

void Control::OnDisabled() {
    // Set without animation, so that the control stands upright when it is enabled again.
    pressed = false;
    sunk = 0;
    moving = 1;
    ShowState();
}

bool Control::OnAnimate(float seconds) {
    Theme& theme = Application::Current().Service<Theme>();
    const float length = theme.Seconds(pressed ? "press" : "release");
    // A time of 0, which unknown names give too, ends the motion in its first frame. With 0.1
    // seconds, a frame of 0.02 moves it on by a fifth.
    moving = length > 0 ? std::min(1.0f, moving + seconds / length) : 1;
    // OutBack runs past its goal, so on release `sunk` dips below 0 for a moment: at -0.1 the zoom
    // is 1.005, a slight bounce.
    sunk = glm::mix(sunkFrom, pressed ? 1.0f : 0.0f, Evaluate(pressed ? Ease::OutQuad : Ease::OutBack, moving));
    ui.InheritanceChanged(node);
    return moving < 1;
}

void Control::Influence(Inherited& own, Inherited& below) const {
    if (sunk == 0) return;
    if (!pressedSprite.empty()) {
        // Just what lies below is moved, down along the node's own vertical axis; the background
        // stays, as its sprite shows the press. A `drop` of 7 at half depth gives 3.5 units.
        below.Move(1, -glm::vec3(node.ToWorld()[1]) * drop * sunk);
        return;
    }
    const float zoom = glm::mix(1.0f, PressedZoom, sunk);
    // The added shift keeps the middle in place: at zoom 0.95 a middle at 200 goes to 190, and 10
    // are added back.
    const glm::vec3 middle = node.ToWorld() * glm::vec4(node.Area().Centre(), 0, 1);
    for (Inherited* each : {&own, &below}) each->Move(zoom, middle * (1 - zoom));
}

void Control::Used() {
    if (!pressSound.empty()) ui.sound(pressSound);
    ui.pointers.selected = &node;
}

// ---- Layout: the face inside the padding

Extent Control::Gather(int axis) {
    // TakesPart admits the face alone, so there is one item at most, and none before a face is
    // built.
    return items.empty() ? Extent() : items[0].extent[axis];
}

void Control::Arrange(int axis, float low, float high) {
    // Padding wider than the control leaves the face a size of 0, not a negative one.
    for (const Item& item : items) Put(*item.node, axis, low, std::max(0.0f, high - low));
}

// ---- Button

void Button::OnClick(PointerEvent&) {
    // Asked again here, since the control may have been disabled between press and click.
    if (!Interactable()) return;
    Used();
    clicked();
    click();
}

REGISTER(Button)

}  // namespace engine
