#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Event.h"
#include "graphics/DrawList.h"
#include "graphics/Rect.h"
#include "ui/Element.h"
#include "ui/Keyboard.h"
#include "ui/Pointers.h"

namespace engine {

class Application;
class Canvas;
class Graphic;
class Material;
class Renderer;
class ShaderLibrary;

// What the interface did since the last frame. All of it is 0 while nothing changes.
struct InterfaceStatistics {
    uint32_t walks = 0;    // through the tree, for the order of drawing
    uint32_t layouts = 0;  // groups that were laid out
    uint32_t meshes = 0;
    uint32_t texts = 0;  // that were shaped
};

// All canvases of the application: their order, their layout and their drawing. A service.
//
// Nothing happens by itself in a frame without changes. When nodes come, go or change places, the tree is walked once
// and the order of drawing, which is also the order of hits, is written down again. Nodes that moved hand their new
// placement to the GPU; only elements that look different make a new mesh.
class Interface : public Object {
public:
    Interface();
    ~Interface() override;

    // ---- The screen, in pixels
    // `covered`: what notches, corners and the system's bars take from each side.
    void SetScreen(glm::vec2 pixels, const Insets& covered = {});
    glm::vec2 Screen() const { return screen; }
    const Insets& Covered() const { return covered; }
    Event<> screenChanged;

    // ---- Points
    // The point of the node's own plane that is seen at this place of the screen; false if there is none.
    bool ToLocal(const Node& node, glm::vec2 point, glm::vec2& local) const;
    glm::vec2 ToScreen(const Node& node, glm::vec2 local) const;
    bool Contains(const Node& node, glm::vec2 point) const;

    Pointers pointers;
    Keyboard keyboard;
    // A sound of the look was asked for, such as "clickUI".
    Event<const std::string&> sound;

    // ---- Layout
    // Lays out the node and everything below it before it returns, marked or not, active or not.
    void LayoutNow(Node& node);
    // Whatever depends on this node's size wishes is laid out in this frame's layout phase.
    void MarkLayout(Node& node);

    // ---- Drawing
    // Into the renderer's present target: canvases that stand before a camera, then those of the screen.
    void Draw(Renderer& renderer);
    // Whether Draw would give another picture than it did the last time.
    bool NeedsDrawing(Renderer& renderer);
    // The order of drawing has to be written down again although the tree is the same.
    void OrderChanged() { orderVersion = 0; }
    // Alphas and the like changed for this node and all below.
    void InheritanceChanged(Node& node);
    void Changed(Graphic& graphic);
    const DrawPool& Pool() const { return pool; }
    // One material for all that use this shader as it is, so that neighbours are drawn together. None before there are
    // shaders, as in tests without a display.
    std::shared_ptr<Material> SharedMaterial(const std::string& shader);
    // Pictures, plain colours and plain texts in one.
    const std::shared_ptr<Material>& MixedMaterial();
    void UseShaders(ShaderLibrary& library) { shaders = &library; }
    // Characters are drawn a few a frame; pictures that are only taken once want them all at once.
    bool drawsAllGlyphs = false;

    // From back to front. Brought up to date by the call.
    const std::vector<Element*>& Order();

    const InterfaceStatistics& Statistics() const { return finished; }
    InterfaceStatistics counting;

private:
    friend class Canvas;
    friend class Element;
    friend class Graphic;
    void Animate();
    void Settle();
    bool TakeMoved();
    void FollowTexts();
    void Walk();
    void Walk(Node& node, Inherited inherited, Painter& painter, const Canvas& canvas);
    void Inherit(Node& node, Inherited inherited);
    void Refresh();
    void GetReady();
    void Forget(Element& element);
    bool RunMarked();

    Application& application;
    glm::vec2 screen{1080, 1920};
    Insets covered;

    DrawPool pool;
    DrawMesh scratch;
    ShaderLibrary* shaders = nullptr;
    std::map<std::string, std::shared_ptr<Material>> materials;
    std::shared_ptr<Material> mixed;
    DrawList overlay{pool};
    std::vector<Canvas*> canvases;
    std::vector<Element*> order;
    uint64_t orderVersion = 0;
    uint32_t walk = 1;  // 0 is that of an element which none has met
    bool walking = false;
    uint32_t fontVersion = 0;

    std::vector<Ref<Node>> marked, laying, faded;
    std::vector<Graphic*> changed;
    std::vector<Element*> animated;
    InterfaceStatistics finished;
};

// Writes down the order of drawing.
class Painter {
public:
    explicit Painter(DrawList& list) : list(list) {}
    void Draw(const DrawItem& item, const DrawState& state = {}) { list.Draw(item, state); }
    void PushClip(const ClipRegion& region) { list.PushClip(region); }
    void PopClip() { list.PopClip(); }
    void PushMask(const DrawItem& shape) { list.PushMask(shape); }
    void PopMask() { list.PopMask(); }

private:
    DrawList& list;
};

}  // namespace engine
