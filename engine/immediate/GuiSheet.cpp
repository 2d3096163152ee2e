/*
 * Turns the calls of an immediate-mode panel into nodes that last from frame to frame. Between
 * Begin and End, calls are matched to slots and fields purely by their order: the nodes of the
 * last pass are reused, more are made when they run out, and End hides the rest. Backgrounds with
 * their labels lie under one child node and text fields under another, and a scroll view is a
 * further sheet inside a slot. Setters compare before they write, so a panel that stays the same
 * rebuilds nothing.
 */
#include "immediate/GuiSheet.h"

#include "graphics/Texture.h"
#include "ui/Canvas.h"
#include "ui/widgets/TextField.h"

namespace engine {

// A control's background.
class GuiPlate : public Graphic {
public:
    void Set(const GuiLook& look, const Insets& edges) {
        // Set ahead of the comparison, so that a change of tint alone does not rebuild the mesh.
        SetColor(look.fill);
        if (texture == look.texture && uv == look.uv && border == edges) return;
        texture = look.texture;
        uv = look.uv;
        border = edges;
        Rebuild();
    }
    DESCRIBE(GuiPlate, Graphic)

protected:
    void Build(DrawMesh& mesh) override {
        if (texture && border != Insets()) {
            const glm::vec2 size = texture->Size();
            // The border is in texture pixels for the corners' size and in shares of the texture
            // for its uv: 8 pixels of 64 are 0.125.
            const Insets shares{border.left / size.x, border.top / size.y, border.right / size.x,
                                border.bottom / size.y};
            mesh.AddNineSlice(node.Area(), border, uv, shares);
        } else {
            mesh.AddQuad(node.Area(), uv);
        }
        Show(0, mesh, texture);
    }

private:
    std::shared_ptr<Texture> texture;
    Rect uv{{0, 0}, {1, 1}};
    Insets border;
};

namespace {
Node& AddStretched(Node& parent, const char* name) {
    Node& child = parent.AddChild(name, Node::Shape::Rectangle);
    child.Stretch();
    return child;
}

void SetType(Label& label, const GuiStyle& style, Color color) {
    label.SetColor(color);
    const AlignX align = style.align == GuiAlign::Center        ? AlignX::Center
                         : style.align == GuiAlign::MiddleRight ? AlignX::Right
                                                                : AlignX::Left;
    // UpperLeft is the one alignment that starts at the top; the others are centred in height.
    const AlignY alignY = style.align == GuiAlign::UpperLeft ? AlignY::Top : AlignY::Middle;
    const auto wanted = std::tuple(style.fontSize, style.LineHeight(), style.bold ? 700 : 400, align, alignY);
    // A tuple of references: assigning to it below writes into the label's own fields. The order
    // must match that of `wanted`.
    auto present = std::tie(label.size.value, label.lineHeight.value, label.weight, label.align, label.alignY);
    if (present == wanted) return;
    present = wanted;
    label.StyleChanged();
}

void SetWrap(Label& label, bool wrap) {
    const TextOverflow overflow = wrap ? TextOverflow::Show : TextOverflow::Ellipsis;
    if (label.wrap == wrap && label.overflow == overflow) return;
    label.wrap = wrap;
    label.overflow = overflow;
    label.StyleChanged();
}
}  // namespace

void GuiSheet::Begin(glm::vec2 scrolledBy) {
    slotsUsed = fieldsUsed = 0;
    scroll = scrolledBy;
}

// If the last pass used five slots and this one three, slots 3 and 4 are hidden but kept for a
// later pass.
void GuiSheet::End() {
    for (size_t i = slotsUsed; i < slots.size(); ++i) slots[i].plate->node.SetActive(false);
    for (size_t i = fieldsUsed; i < fields.size(); ++i) fields[i].field->node.SetActive(false);
}

Node& GuiSheet::Part(const char* name) {
    // Both parts are made together, so that the fields come after the painted controls among the
    // children. The test for emptiness means that nothing else may add children to this node
    // first.
    if (node.Children().empty())
        for (const char* part : {"painted", "fields"}) AddStretched(node, part);
    return *node.Find(name);
}

void GuiSheet::Place(Node& part, const GuiRect& rect) const {
    // Anchored to the parent's upper left corner, where y points up, hence the turned sign: a
    // rectangle at y 200 scrolled by 150 gets -50, that is 50 below the top.
    part.SetLayout({.anchorMin = {0, 1},
                    .anchorMax = {0, 1},
                    .pivot = {0, 1},
                    .position = {rect.x - scroll.x, scroll.y - rect.y},
                    .size = {rect.width, rect.height}});
    part.SetActive(true);
}

GuiSheet::Slot& GuiSheet::Next(const GuiRect& rect) {
    // A slot has no identity beyond its number: when a control appears, those after it move on by
    // one. Paint and Inner must therefore set everything that a former user may have left.
    if (slotsUsed == slots.size()) slots.push_back({&AddStretched(Part("painted"), "control").Add<GuiPlate>()});
    Slot& slot = slots[slotsUsed++];
    Place(slot.plate->node, rect);
    return slot;
}

void GuiSheet::Paint(const GuiRect& rect, std::string_view text, const GuiStyle& style, const GuiLook& look,
                     bool solid) {
    Slot& slot = Next(rect);
    slot.plate->Set(look, style.border);
    slot.plate->hit = solid;
    // The slot may have been a scroll view in the last pass.
    if (slot.inner) slot.inner->node.SetActive(false);
    if (!slot.label && !text.empty()) {
        slot.label = &AddStretched(slot.plate->node, "text").Add<Label>();
        // Texts are shown as they are, with no tags read out of them.
        slot.label->SetMarkup(false);
    }
    if (!slot.label) return;
    slot.label->node.SetActive(!text.empty());
    // An emptied label is hidden, not destroyed, and its text and style are left for the next use.
    if (text.empty()) return;
    slot.label->node.Stretch(style.padding.left, style.padding.top, style.padding.right, style.padding.bottom);
    slot.label->SetText(text);
    SetType(*slot.label, style, look.text);
    SetWrap(*slot.label, style.wrap);
}

// Begins the inner sheet as well; the caller must End it, or controls left from an earlier pass
// stay visible.
GuiSheet& GuiSheet::Inner(const GuiRect& rect, glm::vec2 scrolledBy) {
    Slot& slot = Next(rect);
    slot.plate->Set({}, {});
    // The whole view keeps touches, also where its content is empty.
    slot.plate->hit = true;
    if (slot.label) slot.label->node.SetActive(false);
    if (!slot.inner) {
        slot.inner = &AddStretched(slot.plate->node, "scrollView").Add<GuiSheet>();
        slot.inner->node.Add<ClipMask>();
    }
    slot.inner->node.SetActive(true);
    slot.inner->Begin(scrolledBy);
    return *slot.inner;
}

bool GuiSheet::NextFieldHasFocus() const {
    // Speaks of the field that the next call of Field will use; one not made yet has no focus.
    return fieldsUsed < fields.size() && fields[fieldsUsed].field->Focused();
}

std::string GuiSheet::Field(const GuiRect& rect, std::string_view text, const GuiStyle& style, Color color,
                            bool enabled) {
    if (fieldsUsed == fields.size()) {
        // Set up before it joins the tree, so that it enters with its padding and colour in place.
        auto made = std::make_unique<Node>("field", Node::Shape::Rectangle);
        TextField& field = made->Add<TextField>();
        field.padding = style.padding;
        field.spriteColor = Color::Hex(0, 0);
        Part("fields").AddChild(std::move(made));
        fields.push_back({&field, {}});
    }
    auto& [field, given] = fields[fieldsUsed++];
    Place(field->node, rect);
    field->SetInteractable(enabled);
    SetType(*field->node.Find("view/text")->Get<Label>(), style, color);
    // `given` is what the caller was last told. If the field still holds it, nothing was typed and
    // the caller's text goes in. If "#F" was given and the field now holds "#F0", the caller's
    // older "#F" is passed over and "#F0" returned. A caller that drops the returned text puts its
    // own back in the next pass.
    if (field->Text() == given) field->SetTextSilently(text);
    return given = field->Text();
}

}  // namespace engine
