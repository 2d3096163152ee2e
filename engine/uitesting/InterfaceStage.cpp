/*
 * Drives a whole application from a test: screens are instantiated below a canvas, nodes are
 * looked up by name, and touches or keys are fed to the interface. Each gesture sends its pointer
 * or key events and runs Frame() after them, so a call returns with its effects already processed.
 * Lookups by name go through operator[], which throws when nothing active matches. Drawing needs
 * the optional Display; without it Draw and Screenshot throw.
 */
#include "uitesting/InterfaceStage.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

#include "core/reflection/Template.h"
#include "graphics/Window.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/gpu/Shader.h"
#include "ui/Canvas.h"
#include "ui/Components.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/TextField.h"

namespace engine {

// The order of the members matters: the renderer is built from the window and the shaders, and is
// destroyed before them.
struct InterfaceStage::Display {
    explicit Display(glm::ivec2 size) : window({.title = "", .size = size, .offscreen = true}) {}
    Window window;
    ShaderLibrary shaders{"content/shaders"};
    Renderer renderer{window, shaders};
};

namespace {
// A file in build/content/ wins over one of the same path in content/. Both are relative to the
// working directory; nullopt means that neither could be opened.
std::optional<std::string> ReadContentFile(const std::string& path) {
    for (const char* folder : {"build/content/", "content/"})
        if (std::ifstream file(folder + path, std::ios::binary); file)
            return std::string(std::istreambuf_iterator<char>(file), {});
    return std::nullopt;
}
}  // namespace

InterfaceStage::InterfaceStage(const Options& options) : ui(application.Service<Interface>()) {
    // The display comes before StartInterface, which gets a pointer to its shaders, or null when
    // nothing is drawn.
    if (options.draws) display = std::make_unique<Display>(options.screen);
    StartInterface(application, ReadContentFile, display ? &display->shaders : nullptr);
    application.Service<Templates>().read = ReadContentFile;
    ui.drawsAllGlyphs = options.draws;
    ui.SetScreen(options.screen);
}

// Defaulted here because unique_ptr can only delete a Display whose full type is known.
InterfaceStage::~InterfaceStage() = default;

// The first canvas in the world is reused, so one is added only when there is none.
Node& InterfaceStage::Below() {
    Canvas* canvas = application.world.First<Canvas>();
    if (!canvas) canvas = &Scene().AddChild("canvas", Node::Shape::Rectangle).Add<Canvas>();
    return canvas->node;
}

Node& InterfaceStage::Show(const std::string& screen) {
    const TemplateRef found = application.Service<Templates>().Screen(screen);
    if (!found) throw std::logic_error("there is no screen " + screen);
    Node& node = found->Instantiate(Below());
    Frame();
    return node;
}

Node& InterfaceStage::ShowText(const std::string& xml) {
    Node& node = application.Service<Templates>().Parse(xml, "test")->Instantiate(Below());
    Frame();
    return node;
}

bool InterfaceStage::Has(std::string_view name) {
    return FindActive(name) != nullptr;
}

Seen InterfaceStage::operator[](std::string_view name) {
    Node* found = FindActive(name);
    if (!found) throw std::logic_error("there is no active node " + std::string(name));
    return Seen(*found);
}

glm::vec2 InterfaceStage::Middle(std::string_view name) {
    Node& node = (*this)[name].node;
    return ui.ToScreen(node, node.Area().Centre());
}

InterfaceStage& InterfaceStage::TapAt(glm::vec2 point) {
    // Press and release fall into separate frames, so the interface gets to run while the finger
    // is down.
    ui.pointers.Down(1, point);
    Frame();
    ui.pointers.Up(1, point);
    Frame();
    return *this;
}

InterfaceStage& InterfaceStage::Tap(std::string_view name) {
    return TapAt(Middle(name));
}

InterfaceStage& InterfaceStage::PressDown(std::string_view name) {
    finger = Middle(name);
    ui.pointers.Down(1, finger);
    Frame();
    return *this;
}

InterfaceStage& InterfaceStage::LiftUp() {
    ui.pointers.Up(1, finger);
    Frame();
    return *this;
}

InterfaceStage& InterfaceStage::Drag(std::string_view name, glm::vec2 by, float seconds) {
    PressDown(name);
    // `by` is in canvas units and pointers are in screen units, hence the scale of the root
    // canvas: at scale 2, 100 units become 200.
    const glm::vec2 start = finger, way = by * (*this)[name].node.InAncestors<Canvas>()->Root().Scale();
    // One step for each sixtieth of a second: 0.2 seconds make 12 moves. Even a drag of no
    // duration makes one, which lands on the target.
    const int steps = std::max(1, static_cast<int>(seconds * 60));
    for (int step = 1; step <= steps; ++step) {
        finger = start + way * static_cast<float>(step) / static_cast<float>(steps);
        ui.pointers.Move(1, finger);
        Frame();
    }
    return LiftUp();
}

InterfaceStage& InterfaceStage::Type(std::string_view name, std::string_view text) {
    Node& field = (*this)[name].node;
    // A field that already has the focus is not tapped again. End puts the cursor behind the
    // present text, so typing appends.
    if (!ui.keyboard.Focus() || &ui.keyboard.Focus()->node != &field) Tap(name);
    if (!ui.keyboard.Focus()) throw std::logic_error(std::string(name) + " takes no text");
    ui.keyboard.Press(EditKey::End);
    ui.keyboard.Type(text);
    Frame();
    return *this;
}

const FrameStatistics& InterfaceStage::Draw() {
    if (!display) throw std::logic_error("this stage does not draw");
    display->renderer.BeginFrame(application.clocks.Now(Clock::Scaled));
    display->renderer.Clear(Color::Hex(0xFFF6E6));
    ui.Draw(display->renderer);
    return display->renderer.EndFrame();
}

bool InterfaceStage::DrawIfChanged() {
    if (display && !ui.NeedsDrawing(display->renderer)) return false;
    Draw();
    return true;
}

Bitmap InterfaceStage::Screenshot(const std::string& file) {
    if (!display) throw std::logic_error("this stage does not draw");
    display->renderer.BeginFrame(application.clocks.Now(Clock::Scaled));
    display->renderer.Clear(Color::Hex(0xFFF6E6));
    ui.Draw(display->renderer);
    // The pixels are read before EndFrame, which is why this repeats the steps of Draw instead of
    // calling it.
    Bitmap picture = display->renderer.ReadPixels();
    display->renderer.EndFrame();
    if (!file.empty()) SavePng(picture, file);
    return picture;
}

}  // namespace engine
