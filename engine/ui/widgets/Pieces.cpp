/*
 * Puts ready-made widgets together out of named child nodes and keeps their look in step with
 * their state. The build hooks make the parts through two helpers, `Picture` and `Words`, and keep
 * references to those that change later. ShowState may run before the parts exist, so it asks for
 * them first. What moves starts with Animate() and goes on from OnAnimate, whose result says
 * whether another step is wanted.
 */
#include "ui/widgets/Pieces.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "core/Application.h"
#include "core/formats/Unicode.h"
#include "motion/Easing.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

namespace {
// A colour that the theme doesn't know becomes a default Color instead of an error. Constructors
// such as Badge's and Tab's come through here, so the application and its Theme service must exist
// before such a widget is made.
Color Token(const char* name) {
    return Application::Current().Service<Theme>().FindColor(name).value_or(Color());
}

// An empty `sprite` leaves the image's picture as it is. The caller gets the image back to change
// what is set here: Portrait replaces the fit, and Board turns `hit` on again for its sign.
Image& Picture(Node& parent, const char* name, const std::string& sprite, const RectLayout& layout) {
    Image& image = PartOf<Image>(parent, name);
    image.hit = false;
    image.fit = PictureFit::Contain;
    image.node.SetLayout(layout);
    if (!sprite.empty()) image.SetSprite(sprite);
    return image;
}

// The fields are written directly, so StyleChanged comes last, when style, text and layout are all
// in place.
Label& Words(Node& parent, const char* name, const std::string& style, const std::string& text, Color color,
             AlignX align, const RectLayout& layout) {
    Label& label = PartOf<Label>(parent, name);
    label.textStyle = style;
    label.align = align;
    label.wrap = false;
    label.shrink = 0.8f;
    label.text = text;
    label.color = color;
    label.node.SetLayout(layout);
    label.StyleChanged();
    return label;
}
}  // namespace

// ---- Badge

Badge::Badge() {
    sprite = "ui/badge";
    textStyle = "tiny";
    textColor = Token("text-on-shade");
    padding = {8, 0, 8, 0};
}

// A node whose layout already has a size keeps it. Otherwise the upper right corner of the badge
// stands 46 / 2 - 8 = 15 outside that of the parent. A text that was given stays; without one
// `count` decides, and a count of 0 hides the badge.
void Badge::OnBuilt() {
    // Its middle lies 8 inside the corner; what is longer grows to the left.
    if (node.Layout().size == glm::vec2(0))
        node.SetLayout({.anchorMin = {1, 1},
                        .anchorMax = {1, 1},
                        .pivot = {1, 1},
                        .position = glm::vec2(Size / 2 - 8),
                        .size = glm::vec2(Size),
                        .fitWidth = true});
    Plate::OnBuilt();
    if (text.empty()) SetCount(count);
}

Wish Badge::WishFor(int axis) {
    Wish wish = Plate::WishFor(axis);
    wish.least = std::max(wish.least, Size);
    return wish;
}

void Badge::SetText(const std::string& value) {
    Plate::SetText(value);
    SetSprites(text.empty() ? "ui/dot" : "ui/badge");
}

// Zero and one both give empty words and so the dot; what tells them apart is that zero also hides
// the node. Negative counts are taken as zero.
void Badge::SetCount(int value) {
    count = std::max(0, value);
    SetText(Words(count));
    node.SetActive(count > 0);
}

// `limit` becomes the first power of ten that has too many digits: with two digits, 120 takes it
// over 10 to 100 and gives "99+", while 12 stays "12". The loop ends once `limit` is above
// `count`, and 64 bits hold the one step by which it may pass the range of int.
std::string Badge::Words(int count, int mostDigits) {
    if (count <= 1) return "";
    int64_t limit = 1;
    for (int digit = 0; digit < mostDigits && limit <= count; ++digit) limit *= 10;
    return mostDigits <= 0 || count < limit ? std::to_string(count) : std::to_string(limit - 1) + "+";
}

// ---- Board

void Board::OnBuilt() {
    // The node itself carries the board. With an empty `awning` the work ends here, so there is
    // neither title nor close button, whatever `closable` and `close` say.
    Image& back = node.GetOrAdd<Image>();
    back.SetSprite("ui/board");
    if (awning.empty()) return;
    // Measures of the sign from its upper left corner; it stands 160 above the board and 20 out on both sides.
    Image& sign = Picture(
        node, "awning", "ui/awning/" + awning,
        {.anchorMin = {0.5f, 1}, .anchorMax = {0.5f, 1}, .pivot = {0.5f, 1}, .position = {0, 160}, .size = {960, 220}});
    sign.hit = true;
    sign.node.SetPlace(0);
    sign.node.GetOrAdd<LayoutSize>().ignore = true;  // the board may be a column
    const bool dark = awning != "sun";
    Words(sign.node, "title", "title", title, Token(dark ? "text-on-shade" : "text"), AlignX::Center,
          {.anchorMin = {0.5f, 1}, .anchorMax = {0.5f, 1}, .position = {0, -66}, .size = {640, 72}});
    if (!closable && !close) return;
    // A child "close" that the sign already has is used again, but its layout is replaced.
    Node* corner = sign.node.Find("close");
    if (!corner) corner = &sign.node.AddChild("close", Node::Shape::Rectangle);
    corner->SetLayout(
        {.anchorMin = {1, 1}, .anchorMax = {1, 1}, .pivot = {1, 1}, .position = {-52, -26}, .size = {80, 80}});
    Button& button = corner->GetOrAdd<Button>();
    closeButton = &button;
    button.SetSprites("ui/plate/white");
    button.iconSize = 60;
    button.SetPadding({0, 0, 0, 7});
    button.SetIcon("icons/close");
    button.click = close;
}

// ---- Portrait

void Portrait::OnBuilt() {
    // The ring's inner edge lies at 84 % of its size.
    Image& image = engine::Picture(node, "face", picture,
                                   {.anchorMin = glm::vec2(0.07f), .anchorMax = glm::vec2(0.93f), .size = {0, 0}});
    // The face spans 0.07 to 0.93, that is 86 % of the node, and so reaches 1 % under the ring on
    // each side. Cover fills that square even if the picture is not square.
    image.fit = PictureFit::Cover;
    face = &image;
    engine::Picture(node, "ring", "ui/ring", {.anchorMin = {0, 0}, .anchorMax = {1, 1}, .size = {0, 0}}).fit =
        PictureFit::Stretch;
}

// ---- Item cell

ItemCell::ItemCell() {
    textStyle = "label";
    sprite = "ui/cell-none";
}

// Makes `sign`, `label` and `tag`, which ShowState fills and hides later. The picture takes 62 %
// of the width and 60 % of the height: 124 by 120 in a cell of 200.
void ItemCell::BuildFace() {
    // Shares of the size, so that a cell may have any.
    sign = &engine::Picture(node, "picture", icon,
                            {.anchorMin = {0.19f, 0.24f}, .anchorMax = {0.81f, 0.84f}, .size = {0, 0}});
    if (locked) engine::Picture(node, "lock", "icons/lock", {.position = {0, 6}, .size = {72, 72}});
    // Below the picture, on the rim where the cell is small.
    Label& number =
        Words(node, "amount", textStyle, text, textColor, AlignX::Right,
              {.anchorMin = {0, 0}, .anchorMax = {1, 0}, .pivot = {0.5f, 0}, .position = {-10, 1}, .size = {-20, 46}});
    number.SetEffects({.outline = 4, .outlineColor = Token("white")});
    label = &number;
    Plate& mark = PartOf<Plate>(node, "rarity");
    mark.node.SetLayout({.anchorMin = {0.5f, 1}, .anchorMax = {0.5f, 1}, .position = {0, 1}, .size = {88, 42}});
    mark.textStyle = "tiny";
    mark.textColor = Token("text-on-shade");
    mark.SetSprites("ui/tag");
    tag = &mark;
}

void ItemCell::ShowState() {
    if (rarity.empty()) rarity = "none";
    // Chosen before the base shows the state, so that it works with the new frame. A locked cell
    // hides its rarity here as well as in the tag.
    sprite = "ui/cell-" + (locked ? "none" : rarity);
    Button::ShowState();
    // The parts are made together in BuildFace, with `tag` last, so it stands for all of them.
    if (!tag) return;
    const bool tagged = rarity != "none" && !locked;
    sign->node.SetActive(!locked && !icon.empty());
    label->node.SetActive(!locked && !text.empty());
    tag->node.SetActive(tagged);
    if (!tagged) return;
    tag->SetText(ToUpper(rarity));
    tag->Background()->SetColor(Token(("rarity-" + rarity).c_str()));
}

// `rarity` is a plain field, so ShowState must follow for frame and tag to take it up.
void ItemCell::SetItem(const std::string& picture, const std::string& newRarity, const std::string& amount) {
    rarity = newRarity;
    SetIcon(picture);
    SetText(amount);
    ShowState();
}

// ---- Pill

Pill::Pill() {
    sprite = "ui/pill";
    textStyle = "label";
}

void Pill::BuildFace() {
    sign = &engine::Picture(
        node, "sign", icon,
        {.anchorMin = {0, 0.5f}, .anchorMax = {0, 0.5f}, .pivot = {0, 0.5f}, .position = {-14, 2}, .size = {80, 80}});
    // The sign ends at -14 + 80 = 66 and the text begins at 68. With a plus, the text of a pill
    // 200 wide goes from 68 to 142; without one, to 176.
    const float right = more ? 58 : 24;
    label = &Words(node, "amount", textStyle, text, textColor, AlignX::Right,
                   {.anchorMin = {0, 0},
                    .anchorMax = {1, 1},
                    .pivot = {1, 0.5f},
                    .position = {-right, 1},
                    .size = {-right - 68, 0}});
    engine::Picture(node, "plus", "ui/plus",
                    {.anchorMin = {1, 0.5f}, .anchorMax = {1, 0.5f}, .position = {-32, 0}, .size = {40, 40}})
        .node.SetActive(static_cast<bool>(more));
}

void Pill::OnClick(PointerEvent& event) {
    Button::OnClick(event);
    // Asked after the base has handled the click, so a pill that the click itself has switched off
    // doesn't ask for more.
    if (Interactable()) more();
}

// ---- Tab

Tab::Tab() {
    textStyle = "label";
    offTextStyle = "caption";
    offTextColor = Token("text-soft");
}

void Tab::BuildFace() {
    const RectLayout top{.anchorMin = {0.5f, 1}, .anchorMax = {0.5f, 1}};
    const auto at = [&](float y, float size) {
        RectLayout layout = top;
        layout.position.y = -y;
        layout.size = glm::vec2(size);
        return layout;
    };
    disc = &engine::Picture(node, "disc", "ui/disc", at(40, 148));
    sign = &engine::Picture(node, "sign", icon, at(60, 64));
    label = &Words(node, "words", textStyle, text, textColor, AlignX::Center,
                   {.anchorMin = {0, 1}, .anchorMax = {1, 1}, .position = {0, -130}, .size = {0, 46}});
    // A tab that is built as the chosen one stands risen from the start, without the movement.
    risen = on;
}

// At 0 the disc has 0.4 of its size and the sign stands 60 below the upper edge; at 1 the disc is
// whole and the sign stands at 36, grown from 64 to 76. OutBack passes 1 on its way: at 1.1 the
// disc has 1.06 and the sign stands at 33.6.
void Tab::Place() {
    const float out = on ? risen : 0;
    disc->node.SetActive(on);
    disc->node.SetScale(0.4f + 0.6f * out);
    sign->node.SetAnchoredPosition({0, -glm::mix(60.0f, 36.0f, out)});
    sign->node.SetScale(glm::mix(1.0f, 76.0f / 64, out));
}

void Tab::ShowState() {
    Toggle::ShowState();
    if (!disc) return;
    // A tab that is left, or that isn't running, takes its final look at once. The rise begins
    // only from 0, so a further call on the way doesn't start it again.
    if (!on || !Running())
        risen = on;
    else if (risen == 0)
        time = 0, Animate();
    Place();
}

void Tab::OnDisabled() {
    Toggle::OnDisabled();
    risen = on;
    if (disc) Place();
}

// The toggle's own animation goes on beside the rise, and its answer counts once the rise is over.
// If the theme gives 0.2 s, a frame of 0.05 s adds a quarter; the lower bound keeps a time of zero
// from dividing by zero and ends the rise in about one frame.
bool Tab::OnAnimate(float seconds) {
    const bool more = Toggle::OnAnimate(seconds);
    if (!on || time >= 1) return more;
    time = std::min(1.0f, time + seconds / std::max(0.001f, Application::Current().Service<Theme>().Seconds("tab")));
    risen = Evaluate(Ease::OutBack, time);
    Place();
    return true;
}

// ---- Spin

void Spin::OnBuilt() {
    // Moves the pivot to the middle without moving the picture: with a pivot of {0, 0} and a size
    // of 100 by 40, the position grows by {50, 20}.
    if (!node.HasRect()) return;
    RectLayout layout = node.Layout();
    layout.position += (0.5f - layout.pivot) * layout.size;
    layout.pivot = glm::vec2(0.5f);
    node.SetLayout(layout);
}

// `calm` is decided when the node appears. A speed changed later alters the turning at once, but
// not `calm`.
void Spin::OnEnabled() {
    constexpr float Slow = 40;
    calm = std::abs(speed) <= Slow;
    Animate();
}

bool Spin::OnAnimate(float seconds) {
    // The remainder keeps the number small, so that float doesn't lose fine steps after hours:
    // -368 becomes -8.
    angle = std::fmod(angle - speed * seconds, 360.0f);
    node.SetAngle(angle);
    return true;
}

// ---- Waiting

void WaitingSign::OnBuilt() {
    const RectLayout all{.anchorMin = {0, 0}, .anchorMax = {1, 1}, .size = {0, 0}};
    Picture(node, "face", "ui/clock", all);
    hand = &Picture(node, "hand", "ui/clock-hand", all).node;
}

// Waits anew each time it appears. It hides by alpha, so the node stays active and its time goes
// on; with `showsAfter` at 0 it is seen from the first moment.
void WaitingSign::OnEnabled() {
    waited = 0;
    node.GetOrAdd<CanvasGroup>().SetAlpha(showsAfter > 0 ? 0 : 1);
    Animate();
}

bool WaitingSign::OnAnimate(float seconds) {
    constexpr float DegreesASecond = 240;
    waited += seconds;
    if (waited >= showsAfter) node.GetOrAdd<CanvasGroup>().SetAlpha(1);
    // The angle comes from the whole time waited, one turn in 1.5 s, so after the usual 0.4 s the
    // hand is first seen at 96 degrees.
    hand->SetAngle(-std::fmod(waited * DegreesASecond, 360.0f));
    return true;
}

// ---- Drift

void Drift::OnBuilt() {
    // Read once: OnAnimate sets the position from `home`, so a place given to the node later is
    // overwritten.
    if (node.HasRect()) home = node.Layout().position;
}

void Drift::OnEnabled() {
    constexpr float Slow = 60;
    calm = std::abs(speed) <= Slow;
    Animate();
}

// Past 700 it goes on from -700, and the other way round for a negative speed. The rounding is to
// pixels of the parent's scale: at 2 a pixel is 0.5 units, and 10.3 is shown at 10.5. `way` itself
// stays unrounded, otherwise small steps, such as 0.2 a frame, would round away and it would never
// move.
bool Drift::OnAnimate(float seconds) {
    way += speed * seconds;
    if (std::abs(way) > reach) way = -std::copysign(reach, way);
    const float pixel = 1 / std::max(0.01f, glm::length(glm::vec3(node.Parent()->ToWorld()[0])));
    node.SetAnchoredPosition(home + glm::vec2(std::round(way / pixel) * pixel, 0));
    return true;
}

void Backdrop::Fit() {
    if (!node.Parent() || !node.Parent()->HasRect()) return;
    const glm::vec2 share = node.Parent()->Size() / glm::max(node.Size(), glm::vec2(1));
    if (const float scale = std::max(share.x, share.y); scale > 0 && std::abs(scale - node.Scale().x) > 1e-4f)
        node.SetScale(scale);
}

REGISTER(Plate, Badge, Board, Portrait, ItemCell, Pill, Tab, Spin, WaitingSign, Drift, Backdrop)

}  // namespace engine
