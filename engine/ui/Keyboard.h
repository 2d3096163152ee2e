#pragma once
#include <cstdint>
#include <string_view>

#include "core/Event.h"
#include "core/reflection/Reflect.h"
#include "graphics/Rect.h"

namespace engine {

class Node;
class TextField;

enum class KeyboardKind : uint8_t { Text, Number, Integer, Phone };
DESCRIBE_ENUM(KeyboardKind, Text, Number, Integer, Phone)

enum class EditKey : uint8_t { Left, Right, Home, End, Backspace, Delete, Enter, SelectAll };

// The system's keyboard, on the screen or before it. The device brings what is typed and shows or hides it when asked.
class Keyboard {
public:
    // ---- From the device
    void Type(std::string_view text);
    void Press(EditKey key, bool selecting = false);

    // ---- To the device: wanted for a field that lies here on the screen, or not wanted any more
    struct Wish {
        bool shown = false;
        KeyboardKind kind = KeyboardKind::Text;
        Rect field;
    };
    Event<const Wish&> wished;

    TextField* Focus() const;
    void SetFocus(TextField* field);

private:
    friend class Pointers;
    void Touched(const Node* node);  // a touch elsewhere ends the typing
    AnyRef focus;
    TextField* field = nullptr;
};

}  // namespace engine
