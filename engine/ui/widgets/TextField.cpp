/*
 * Edits one line of text and draws it with a caret, a selection and a hint. Typed characters pass
 * from Type through Allowed to Replace, which cuts them to `longest`; Press turns keys into caret
 * moves or into a Replace with nothing. Positions are counted in characters, and what lies between
 * `place` and `anchor` is selected. PlaceCaret draws both and slides the line sideways so that the
 * caret stays in view. ShowText and PlaceCaret do nothing until OnBuilt has made the parts, so
 * text may be set earlier.
 */
#include "ui/widgets/TextField.h"

#include <algorithm>
#include <cmath>

#include "core/Application.h"
#include "core/formats/Unicode.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

namespace {
constexpr float BlinkSeconds = 1, DoubleTapSeconds = 0.35f, CaretWidth = 5;
}

TextField::TextField() {
    const Theme& theme = Application::Current().Service<Theme>();
    hintColor = theme.FindColor("text-soft").value_or(hintColor);
    textStyle = "dialogue";
    padding = {36, 0, 36, 0};
}

void TextField::OnBuilt() {
    frame = &node.GetOrAdd<Image>();
    ClipMask& mask = PartOf<ClipMask>(node, "view");
    view = &mask.node;
    view->Stretch(padding.left, padding.top, padding.right, padding.bottom);
    // The clip reaches one caret's width beyond the view on both sides, or a caret behind the last
    // character of a full line would be cut off.
    mask.margin = {-CaretWidth, 0, -CaretWidth, 0};
    const auto line = [&](const char* name, Color color) {
        Label& label = PartOf<Label>(*view, name);
        label.textStyle = textStyle;
        label.color = color;
        label.wrap = false;
        label.markup = false;
        return &label;
    };
    const Color caretColor = Application::Current().Service<Theme>().FindColor("secondary").value_or(Color());
    selection = &PartOf<Image>(*view, "selection");
    selection->hit = false;
    selection->SetColor(caretColor.WithAlpha(60));
    hintWords = line("hint", hintColor);
    hintWords->overflow = TextOverflow::Ellipsis;
    hintWords->SetKey(hint);
    hintWords->node.Stretch();
    words = line("text", textColor);
    caret = &PartOf<Image>(*view, "caret");
    caret->hit = false;
    caret->SetColor(caretColor);
    // The text may have been set before there were labels to show it. ShowText comes after all
    // parts are made, since PlaceCaret moves the selection too and checks only for words and
    // caret.
    place = anchor = static_cast<int>(CharacterCount(text));
    ShowText();
    ShowState();
}

void TextField::Focus() {
    ui.keyboard.SetFocus(this);
}
bool TextField::Focused() const {
    return ui.keyboard.Focus() == this;
}

void TextField::OnResized() {
    PlaceCaret();
}

void TextField::OnDisabled() {
    if (Focused()) ui.keyboard.SetFocus(nullptr);
    Control::OnDisabled();
}

void TextField::ShowState() {
    disabledLook = !Interactable();
    if (!frame) return;
    // A disabled look outranks the focused one, and a sprite that is not given falls through to
    // the next, at last to the plain one.
    frame->SetSprite(disabledLook && !disabledSprite.empty() ? disabledSprite
                     : Focused() && !activeSprite.empty()    ? activeSprite
                                                             : sprite);
    frame->SetColor(spriteColor);
}

// Neither `longest` nor the keyboard kind is applied here: they bind only what is typed. The same
// text again leaves caret and selection where they were.
void TextField::SetTextSilently(std::string_view value) {
    if (text == value) return;
    text = value;
    place = anchor = static_cast<int>(CharacterCount(text));
    ShowText();
}

void TextField::SetText(std::string_view value) {
    if (text == value) return;
    SetTextSilently(value);
    changed(text);
}

void TextField::ShowText() {
    if (!words) return;
    words->SetText(text);
    hintWords->node.SetActive(text.empty());
    PlaceCaret();
}

void TextField::PlaceCaret() {
    if (!words || !caret) return;
    const float length = words->Measure().x, room = view->Size().x, height = view->Size().y;
    // The label's own position is kept here, because it is the only memory of how far the line has
    // been slid.
    words->node.SetLayout({.anchorMin = {0, 0},
                           .anchorMax = {0, 1},
                           .pivot = {0, 0.5f},
                           .position = words->node.Layout().position,
                           .size = {length + CaretWidth, 0}});
    const TextLayout& placed = words->Placed();
    const float at = placed.Caret(place).min.x;
    // The line moves as little as needed to show the caret.
    float left = words->node.Layout().position.x;
    // Text of 500 in a room of 300 may lie from -200 to 0, so no gap opens behind its end; shorter
    // text stays at 0.
    left = std::clamp(left, std::min(0.0f, room - length), 0.0f);
    // With the same text and the caret at 100, the line may lie from -100 to 200: a line at -200
    // moves to -100 and no further. The inner max keeps the bounds in order should the room be
    // negative. Without focus the beginning shows.
    left = Focused() ? std::clamp(left, -at, std::max(-at, room - at)) : 0;
    words->node.SetAnchoredPosition({left, 0});
    const Box box = placed.Caret(place);
    const float tall = std::min(height, box.max.y - box.min.y) * 0.75f;
    const auto put = [&](Image& image, float from, float width) {
        // Caret and selection are children of the view, not of the words, so the slide has to be
        // added.
        image.node.SetLayout({.anchorMin = {0, 0.5f},
                              .anchorMax = {0, 0.5f},
                              .pivot = {0, 0.5f},
                              .position = {left + from, 0},
                              .size = {width, tall}});
    };
    put(*caret, at, CaretWidth);
    caret->node.SetActive(Focused());
    const float other = placed.Caret(anchor).min.x;
    selection->node.SetActive(Focused() && anchor != place);
    put(*selection, std::min(at, other), std::abs(at - other));
}

// ---- Writing

void TextField::FocusChanged(bool value) {
    ShowState();
    PlaceCaret();
    if (value) {
        blink = 0;
        Animate();
    } else {
        anchor = place;
        ended(text);
    }
}

bool TextField::OnAnimate(float seconds) {
    if (!Focused()) return false;
    // The caret shows in the first half of each second. Edits and moves set `blink` to 0, so it is
    // visible right after them.
    blink = std::fmod(blink + seconds, BlinkSeconds);
    if (caret) caret->SetAlpha(blink < BlinkSeconds / 2 ? 1.0f : 0.0f);
    return true;
}

void TextField::OnClick(PointerEvent& event) {
    if (!Interactable()) return;
    const bool fresh = !Focused();
    if (fresh) {
        Used();
        Focus();
    }
    glm::vec2 point;
    if (!ui.ToLocal(words->node, event.position, point)) return;
    const Box area = words->node.Area();
    place = anchor = words->Placed().CaretAt(point - glm::vec2(area.min.x, area.max.y));
    const auto now = static_cast<float>(ui.pointers.Time());
    // The tap that brings the focus counts as the first of the two: taps at 10.0 and 10.2 seconds
    // select everything, since 0.2 is below 0.35.
    if (!fresh && now - lastTap < DoubleTapSeconds) anchor = 0, place = words->CharacterCount();
    lastTap = now;
    blink = 0;
    PlaceCaret();
}

std::string TextField::Allowed(std::string_view typed) const {
    constexpr std::u32string_view Breaks = U"\n\r\t\u0085\u2028\u2029";
    std::string allowed;
    for (char32_t character : Characters(typed)) {
        // Before the check for control characters, which would otherwise drop the breaks and join
        // the words around them.
        if (Breaks.find(character) != Breaks.npos) character = ' ';
        if (character < ' ') continue;
        const int digit = DigitValue(character);
        // Digits of other scripts count as well and are rewritten as 0 to 9, except on a text
        // keyboard, which keeps them as typed.
        const bool fits = keyboard == KeyboardKind::Text || digit >= 0 ||
                          (keyboard == KeyboardKind::Phone && character == '+') ||
                          (keyboard == KeyboardKind::Number && (character == '.' || character == '-')) ||
                          (keyboard == KeyboardKind::Integer && character == '-');
        if (fits)
            Append(allowed,
                   digit >= 0 && keyboard != KeyboardKind::Text ? static_cast<char32_t>('0' + digit) : character);
    }
    return allowed;
}

void TextField::Replace(std::string_view with) {
    const int from = std::min(place, anchor), to = std::max(place, anchor);
    // `place` and `anchor` count characters while the string is cut by bytes, so both ends are
    // converted first.
    const size_t begin = FirstCharacters(text, static_cast<size_t>(from)).size(),
                 end = FirstCharacters(text, static_cast<size_t>(to)).size();
    std::string next = text.substr(0, begin);
    std::string_view fitting = with;
    if (longest > 0) {
        // What is selected makes room for the new. With 3 characters, none selected and a limit of
        // 11, 8 more fit; text set by code may exceed the limit, and then nothing does.
        const int others = static_cast<int>(CharacterCount(text)) - (to - from);
        fitting = FirstCharacters(with, static_cast<size_t>(std::max(0, longest - others)));
    }
    next += fitting;
    next += text.substr(end);
    const int caretPlace = from + static_cast<int>(CharacterCount(fitting));
    // Nothing changed, as with Backspace at the start or typing into a full field, so the
    // listeners are not told.
    if (next == text) {
        place = anchor = caretPlace;
        return PlaceCaret();
    }
    text = std::move(next);
    place = anchor = caretPlace;
    blink = 0;
    ShowText();
    // Last, when text, caret and labels agree, because a listener may read the field or set it
    // anew.
    changed(text);
}

void TextField::Type(std::string_view typed) {
    if (!Interactable()) return;
    // When no character is allowed the selection must survive; an empty Replace would delete it.
    if (const std::string allowed = Allowed(typed); !allowed.empty()) Replace(allowed);
}

void TextField::Press(EditKey key, bool selecting) {
    const int count = static_cast<int>(CharacterCount(text));
    const auto move = [&](int to) {
        place = std::clamp(to, 0, count);
        if (!selecting) anchor = place;
        blink = 0;
        PlaceCaret();
    };
    const bool selected = place != anchor;
    switch (key) {
        case EditKey::Left:
            // Without `selecting`, an arrow key only collapses a selection to its near edge.
            return move(selected && !selecting ? std::min(place, anchor) : place - 1);
        case EditKey::Right:
            return move(selected && !selecting ? std::max(place, anchor) : place + 1);
        case EditKey::Home:
            return move(0);
        case EditKey::End:
            return move(count);
        case EditKey::SelectAll:
            anchor = 0;
            // `move` sees this change, as it captures by reference, and so leaves the anchor at 0.
            selecting = true;
            return move(count);
        case EditKey::Backspace:
        case EditKey::Delete:
            if (!Interactable()) return;
            // Selects the one character to be deleted. At either end of the text the clamp leaves
            // nothing selected, and Replace finds no change.
            if (!selected) anchor = std::clamp(place + (key == EditKey::Delete ? 1 : -1), 0, count);
            return Replace({});
        case EditKey::Enter: {
            // A listener may destroy the field or change its text, hence the reference that can be
            // tested and the copy that is sent.
            const Ref<TextField> self(this);
            const std::string sent = text;
            submitted(sent);
            if (self && self->Focused()) ui.keyboard.SetFocus(nullptr);
        }
    }
}

REGISTER(TextField)

}  // namespace engine
