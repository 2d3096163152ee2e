#pragma once
#include <string>

#include "ui/Keyboard.h"
#include "ui/widgets/Control.h"

namespace engine {

// One line that a player writes. `text` is what stands in it.
class TextField : public Control {
public:
    TextField();
    std::string hint;
    KeyboardKind keyboard = KeyboardKind::Text;
    int longest = 0;  // characters; 0: any number
    std::string activeSprite;
    Paint hintColor;

    const std::string& Text() const { return text; }
    void SetText(std::string_view value);  // tells the listeners
    void SetTextSilently(std::string_view value);
    void Focus();
    bool Focused() const;
    Event<const std::string&> changed, submitted, ended;  // ended: the keyboard goes, submitted or not

    uint8_t Handles() const override { return Click; }
    void OnClick(PointerEvent& event) override;
    DESCRIBE(TextField, Control, hint, keyboard, longest, activeSprite, hintColor)

protected:
    friend class Keyboard;
    void OnBuilt() override;
    void OnResized() override;
    void OnDisabled() override;
    bool OnAnimate(float seconds) override;
    void ShowState() override;

private:
    void Type(std::string_view typed);
    void Press(EditKey key, bool selecting);
    void FocusChanged(bool value);
    std::string Allowed(std::string_view typed) const;
    void Replace(std::string_view with);  // what is selected
    void ShowText();
    void PlaceCaret();

    Ref<Label> words, hintWords;
    Ref<Image> caret, selection, frame;
    Ref<Node> view;
    int place = 0, anchor = 0;  // characters; what lies between is selected
    float blink = 0, lastTap = -1;
};

}  // namespace engine
