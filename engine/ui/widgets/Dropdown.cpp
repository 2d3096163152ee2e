/*
 * Lets the user pick one of several texts from a list that is opened as a screen of its own.
 * OnClick creates that screen under the root of the canvas, places its sheet by the control and
 * fills its rows; a tap on a row goes through Choose, one on the veil to Close. `open` holds the
 * screen while it is there and keeps a second from being opened.
 */
#include "ui/widgets/Dropdown.h"

#include "core/Application.h"
#include "ui/Interface.h"
#include "ui/widgets/ScrollView.h"

namespace engine {

static constexpr int MostRows = 7;  // more are scrolled to

static void ShowAsItIs(Control& control, const std::string& text) {
    control.SetText(text);
    // Control::SetText returns early for an unchanged text, so the label is told directly as well.
    if (Label* label = control.FaceLabel()) label->SetText(text);
}

void Dropdown::SetOptions(std::vector<std::string> value, int chosen) {
    Close();
    options = std::move(value);
    // With three options a choice of 9 becomes 2; with no options the row is 0 and Show displays
    // an empty text.
    Show(std::max(0, std::min(chosen, static_cast<int>(options.size()) - 1)));
}

void Dropdown::Show(int index) {
    row = index;
    ShowAsItIs(*this, options.empty() ? "" : options[static_cast<size_t>(row)]);
}

void Dropdown::Choose(int index) {
    Close();
    // Tapping the present row just closes the list; listeners hear of real changes.
    if (index == row) return;
    Show(index);
    changed(index);
}

void Dropdown::OnClick(PointerEvent&) {
    const TemplateRef screen = Application::Current().Service<Templates>().Screen(list);
    if (!Interactable() || !screen || open || options.empty()) return;
    Used();
    open = &screen->Instantiate(node.InAncestors<Canvas>()->Root().node);
    open->FindDeep("veil")->Get<Button>()->clicked.Add({this, &Dropdown::Close});

    // Below the control, or as much higher as it takes to be seen whole.
    Node& sheet = *open->FindDeep("sheet");
    List& rows = *sheet.InSubtree<List>();
    const int count = static_cast<int>(options.size());
    // Ten rows of 80 with a padding of 10 at top and bottom give 7 * 80 + 20 = 580.
    const float height =
        rows.rowSize * static_cast<float>(std::min(count, MostRows)) + rows.padding.top + rows.padding.bottom;
    glm::vec2 corner{0};
    // The control's lower left corner goes by way of the screen into the canvas's space, then is
    // counted from the canvas's own lower left, where the sheet is anchored.
    ui.ToLocal(*open, ui.ToScreen(node, node.Area().min), corner);
    corner -= open->Area().min;
    // A corner at 700 puts a sheet of 580 at 120; one at 300 would put it at -280, so it stands at
    // 0.
    sheet.SetLayout({.anchorMin = {0, 0},
                     .anchorMax = {0, 0},
                     .pivot = {0, 0},
                     .position = {corner.x, std::max(0.0f, corner.y - height)},
                     .size = {node.Size().x, height}});
    rows.Fill(count, [this](Node& line, int index) {
        Button& button = *line.Get<Button>();
        ShowAsItIs(button, options[static_cast<size_t>(index)]);
        // Cleared first, so a line that is filled a second time answers with its latest index
        // alone.
        button.clicked.Clear();
        button.clicked.Add({this, [this, index] { Choose(index); }});
    });
    rows.ScrollToRow(row);
}

void Dropdown::Close() {
    Destroy(std::exchange(open, nullptr).Get());
}

void Dropdown::OnDisabled() {
    Close();
    Control::OnDisabled();
}

REGISTER(Dropdown)

}  // namespace engine
