#pragma once
#include <string>

#include "ui/widgets/Control.h"
#include "ui/widgets/Toggle.h"

// The look's own things, put together once: what a screen file would otherwise repeat node by node.
namespace engine {

// Words, a sign or both on a shape that fits around them: name plates, tags, toasts. Nothing to press.
class Plate : public Control {
public:
    uint8_t Handles() const override { return 0; }
    bool Touched(glm::vec2) const override { return false; }
    DESCRIBE(Plate, Control)
};

// The red dot of a node's upper right corner: a small one for one thing, a larger one with the number of several or
// with a word. Hidden when there is none.
class Badge : public Plate {
public:
    Badge();
    int count = 0;
    void SetCount(int value);
    // What a badge says of so many: nothing for one, "12", and "99+" beyond that many digits (0: no limit).
    static std::string Words(int count, int mostDigits = 2);

    void SetText(const std::string& value);  // leaves to the caller whether it is seen
    Wish WishFor(int axis) override;
    DESCRIBE(Badge, Plate, count)

protected:
    void OnBuilt() override;

private:
    static constexpr float Size = 46;
};

// A window's board. With an `awning`, a hue such as "lagoon-shade", it has a sign above with the title and, if it can
// be closed, the close button. What stands on it begins 82 below its upper edge.
class Board : public Element {
public:
    std::string title, awning = "lagoon-shade";
    bool closable = false;  // has a close button, even if `close` is not said
    Call close;
    Button* CloseButton() const { return closeButton.Get(); }
    DESCRIBE(Board, Element, title, awning, closable, close)

protected:
    void OnBuilt() override;

private:
    Ref<Button> closeButton;
};

// A face in a ring.
class Portrait : public Element {
public:
    std::string picture;
    Image* Face() const { return face.Get(); }
    DESCRIBE(Portrait, Element, picture)

protected:
    void OnBuilt() override;

private:
    Ref<Image> face;
};

// Something that is owned, won or lost: its picture (`icon`) in the colours of its rarity, how many (`text`), and a tag
// that says the rarity in letters.
class ItemCell : public Button {
public:
    ItemCell();
    std::string rarity = "none";  // r, sr, ssr, ur
    bool locked = false;
    void SetItem(const std::string& picture, const std::string& newRarity, const std::string& amount);
    Image* Picture() const { return sign.Get(); }
    DESCRIBE(ItemCell, Button, rarity, locked)

protected:
    void BuildFace() override;
    void ShowState() override;

private:
    Ref<Plate> tag;
};

// An amount (`text`) of money or the like. With `more` it has a plus, and a tap asks for more.
class Pill : public Button {
public:
    Pill();
    Call more;
    void OnClick(PointerEvent&) override;
    uint8_t Handles() const override { return more ? Control::Handles() : 0; }
    DESCRIBE(Pill, Button, more)

protected:
    void BuildFace() override;
};

// One of the tab bar's signs. The chosen one stands on a disc of sun that rises above the bar.
class Tab : public Toggle {
public:
    Tab();
    DESCRIBE(Tab, Toggle)

protected:
    void BuildFace() override;
    void ShowState() override;
    void OnDisabled() override;
    bool OnAnimate(float seconds) override;

private:
    void Place();
    Ref<Image> disc;
    float risen = 0, time = 1;
};

// Turns its node about its middle, for ever: rays of light.
class Spin : public Element {
public:
    float speed = 90;  // degrees a second, clockwise
    DESCRIBE(Spin, Element, speed)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    bool OnAnimate(float seconds) override;

private:
    float angle = 0;
};

// Something is on its way: a clock whose hand turns. Short waits need no sign, so it comes after a moment. It stands in
// the place of what is awaited, never over words.
class WaitingSign : public Element {
public:
    static constexpr float PageSize = 120, ButtonSize = 56;  // a page's is its size by itself
    float showsAfter = 0.4f;                                 // seconds
    Wish WishFor(int) override { return {.preferred = PageSize}; }
    DESCRIBE(WaitingSign, Element, showsAfter)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    bool OnAnimate(float seconds) override;

private:
    Ref<Node> hand;
    float waited = 0;
};

// Floats sideways for ever, pixel by pixel, and comes back on the other side: clouds.
class Drift : public Element {
public:
    float speed = 12;   // units a second, to the right
    float reach = 700;  // how far from its place it goes, on both sides
    DESCRIBE(Drift, Element, speed, reach)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    bool OnAnimate(float seconds) override;

private:
    glm::vec2 home{0};
    float way = 0;
};

// A picture put together from several things, drawn for one size: scaled until it covers the node around it.
class Backdrop : public Element {
public:
    DESCRIBE(Backdrop, Element)

protected:
    void OnBuilt() override { Fit(); }
    void OnEnabled() override { Fit(); }
    void OnMoved() override { Fit(); }

private:
    void Fit();
};

}  // namespace engine
