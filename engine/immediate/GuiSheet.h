#pragma once
#include <string>
#include <vector>

#include "immediate/GuiStyle.h"
#include "ui/Element.h"

namespace engine {

class GuiPlate;
class Label;
class TextField;

// The nodes behind an immediate-mode panel or one of its scroll views. The n-th thing painted takes the n-th node of
// the last frame and changes what differs; nodes that are left over are hidden.
class GuiSheet : public Element {
public:
    void Begin(glm::vec2 scrolledBy = {0, 0});
    void End();

    void Paint(const GuiRect& rect, std::string_view text, const GuiStyle& style, const GuiLook& look, bool solid);
    // Begun already, and clipped to the rectangle.
    GuiSheet& Inner(const GuiRect& rect, glm::vec2 scrolledBy);
    // What stands in the field: what was typed since the last call, else `text`.
    std::string Field(const GuiRect& rect, std::string_view text, const GuiStyle& style, Color color, bool enabled);
    bool NextFieldHasFocus() const;

    DESCRIBE(GuiSheet, Element)

private:
    struct Slot {
        GuiPlate* plate;
        Label* label = nullptr;
        GuiSheet* inner = nullptr;
    };
    // Counted apart, so that a line which appears above a field does not take the keyboard from it.
    struct FieldSlot {
        TextField* field;
        std::string given;
    };
    Slot& Next(const GuiRect& rect);
    Node& Part(const char* name);
    void Place(Node& part, const GuiRect& rect) const;

    std::vector<Slot> slots;
    std::vector<FieldSlot> fields;
    size_t slotsUsed = 0, fieldsUsed = 0;
    glm::vec2 scroll{0};
};

}  // namespace engine
