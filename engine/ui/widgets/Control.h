#pragma once
#include <string>

#include "core/reflection/Template.h"
#include "ui/Layout.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace engine {

// What buttons, toggles and fields share: whether they may be used, how they look pressed, and what lies on them.
//
// A control with a `text` or an `icon` keeps them in a child called "face", centred inside its padding. Other children
// stand wherever the screen puts them. A touch meets it within 48 units around its middle, however small it is drawn.
class Control : public LayoutGroup {
public:
    std::string text, icon;
    std::string textStyle = "button";
    Paint textColor;
    float iconSize = 60;
    Length spacing{16};
    AlignX align = AlignX::Center;
    std::string sprite, pressedSprite, disabledSprite;
    Paint spriteColor;
    float drop = 7;  // how far the face sinks when a pressed sprite is shown; without one everything shrinks a little
    std::string pressSound = "clickUI";
    bool interactable = true;

    void SetText(const std::string& value);
    void SetIcon(const std::string& name);
    void SetSprites(const std::string& normal, const std::string& pressed = {}, const std::string& disabled = {});
    void SetInteractable(bool value);
    // By itself and by all groups above.
    bool Interactable() const;
    bool Pressed() const { return pressed; }
    Label* FaceLabel() const { return label.Get(); }
    Image* FaceIcon() const { return sign.Get(); }
    Image* Background() const { return background.Get(); }

    uint8_t Handles() const override { return Press | Click; }
    bool Touched(glm::vec2 point) const override;
    void OnPress(PointerEvent&) override;
    void OnRelease(PointerEvent&) override;
    void Influence(Inherited& own, Inherited& below) const override;
    void OnInherited(const Inherited& inherited) override;
    DESCRIBE(Control, LayoutGroup, text, icon, textStyle, textColor, iconSize, spacing, align, sprite, pressedSprite,
             disabledSprite, spriteColor, drop, pressSound, interactable)

protected:
    Control();
    void OnBuilt() override;
    void OnDisabled() override;
    bool OnAnimate(float seconds) override;
    // Sprites and colours for the present state.
    virtual void ShowState();
    // Tells everybody who counts taps, and makes the sound.
    void Used();

    Extent Gather(int axis) override;
    void Arrange(int axis, float low, float high) override;
    bool TakesPart(Node& child) const override { return &child == face.Get(); }
    bool Arranges() const override { return static_cast<bool>(face); }

    // Puts `text` and `icon` somewhere; again when one of them appears later.
    virtual void BuildFace();
    Ref<Label> label;
    Ref<Image> sign;
    bool disabledLook = false;

private:
    Ref<Node> face;
    Ref<Image> background;
    bool pressed = false;
    float sunk = 0, sunkFrom = 0, moving = 1;  // 1: all the way down; `moving` runs from 0 to 1
};

class Button : public Control {
public:
    Call click;
    Event<> clicked;

    void OnClick(PointerEvent&) override;
    DESCRIBE(Button, Control, click)
};

}  // namespace engine
