/*
 * Drives all canvases through four phases of a frame. The pointer phase publishes the statistics
 * and handles touches, the timer phase animates, the layout phase repeats walks, notices of moved
 * nodes and marked layouts until nothing is left, and the draw phase hands down inherited values
 * and lets changed graphics refresh. Work is queued in between, in `marked`, `faded`, `changed`
 * and `animated`, so that several changes to one node cost one pass. A walk is due whenever
 * `orderVersion` differs from the tree's version. Draw and NeedsDrawing settle and refresh once
 * more, as something may have changed since the phases ran.
 */
#include "ui/Interface.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/scenery/Scenery.h"
#include "text/GlyphAtlas.h"
#include "ui/Audience.h"
#include "ui/Canvas.h"
#include "ui/CanvasCamera.h"
#include "ui/Graphic.h"
#include "ui/Layout.h"
#include "ui/Theme.h"
#include "ui/widgets/Label.h"

namespace engine {

namespace {
constexpr int MostRounds = 10;  // layouts that change what they depend on are stopped there

// What the nodes above hand down to this one.
Inherited Above(const Node& node) {
    const Node* parent = node.Parent();
    if (!parent) return {};
    // The recursion reaches the root first, as each node changes what it was given from above.
    // `own` is for the elements of a node itself and `below` for its children, which is what the
    // caller asks about.
    Inherited own = Above(*parent), below = own;
    EachElement(*parent, [&](Element& element) { element.Influence(own, below); });
    return below;
}

// Where the plane of `toView` shows the point `target`: two equations for x and y.
bool Solve(const glm::mat4& toView, glm::vec2 target, glm::vec2& local) {
    // In the plane z is 0, so the matrix's third column drops out. Setting the projected point
    // equal to the target and multiplying by w gives a*x + b*y = c and d*x + e*y = f. For a node
    // that is just moved by (100, 50) and the target (130, 70) these are x = 30 and y = 20.
    const glm::vec4 &x = toView[0], &y = toView[1], &origin = toView[3];
    const float a = x.x - target.x * x.w, b = y.x - target.x * y.w, c = target.x * origin.w - origin.x;
    const float d = x.y - target.y * x.w, e = y.y - target.y * y.w, f = target.y * origin.w - origin.y;
    const float determinant = a * e - b * d;
    // The plane is seen from its edge or scaled to nothing, so no single point answers. `local`
    // keeps what it held.
    if (determinant == 0) return false;
    local = glm::vec2(c * e - b * f, a * f - c * d) / determinant;
    return true;
}

// The topmost canvas above the node or on it: the search goes on after a find, and the last one
// counts. Null if there is none.
const Canvas* RootCanvas(const Node& node) {
    const Canvas* root = nullptr;
    for (auto* above = &node; above; above = above->Parent())
        if (auto* canvas = above->Get<Canvas>()) root = canvas;
    return root;
}

// Whether `one` is drawn before `other` as far as the tree says.
bool StandsBefore(const Node& one, const Node& other) {
    const auto depth = [](const Node* node) {
        int count = 0;
        for (; node->Parent(); node = node->Parent()) ++count;
        return count;
    };
    // The deeper node is replaced by its ancestor at the depth of the other, so that both can then
    // climb in step until they are siblings.
    const Node *first = &one, *second = &other;
    const int firstDepth = depth(first), secondDepth = depth(second);
    for (int i = firstDepth; i > secondDepth; --i) first = first->Parent();
    for (int i = secondDepth; i > firstDepth; --i) second = second->Parent();
    // One is above the other, and a parent is drawn before its children. For one and the same node
    // this is false, as sorting demands.
    if (first == second) return firstDepth < secondDepth;
    while (first->Parent() != second->Parent()) first = first->Parent(), second = second->Parent();
    // Without a parent the two belong to separate trees. Then neither is before the other, and the
    // stable sort leaves them in the order of `canvases`.
    return first->Parent() && first->Place() < second->Place();
}
}  // namespace

Interface::Interface() : pointers(*this), application(Application::Current()) {
    application.Service<Theme>();  // is to outlive this
    overlay.SetScreen(screen);
    // Exchanged before the pointers step, so that whatever a touch sets off counts for the new
    // frame.
    application.phases.pointers.Add({this, [this] {
                                         finished = std::exchange(counting, {});
                                         pointers.Step();
                                     }});
    application.phases.timers.Add({this, [this] { Animate(); }});
    application.phases.layout.Add({this, [this] { Settle(); }});
    application.phases.draw.Add({this, [this] { Refresh(); }});
}

Interface::~Interface() = default;

// Calling this again with the same values does nothing. Otherwise the canvases are fitted before
// the event, so its listeners find the new sizes.
void Interface::SetScreen(glm::vec2 pixels, const Insets& nowCovered) {
    if (screen == pixels && covered == nowCovered) return;
    screen = pixels;
    covered = nowCovered;
    overlay.SetScreen(screen);
    for (size_t i = 0; i < canvases.size(); ++i) canvases[i]->Fit();
    screenChanged();
}

// ---- Points

bool Interface::ToLocal(const Node& node, glm::vec2 point, glm::vec2& local) const {
    const Canvas* canvas = RootCanvas(node);
    // On an overlay canvas world units are pixels, so the node's own matrix is enough.
    if (!canvas || canvas->space == CanvasSpace::Overlay) return Solve(node.ToWorld(), point, local);
    // The place as a share of the viewport, which the next line stretches from 0..1 to the view's
    // -1..1. In a viewport from (0, 960) to (1080, 1920) the point (540, 1440) has the share 0.5
    // and becomes 0, the middle. A size below one pixel counts as one, which prevents a division
    // by zero.
    const glm::vec2 share = (point - canvas->viewport.min) / glm::max(canvas->viewport.Size(), glm::vec2(1));
    return Solve(canvas->view * node.ToWorld(), share * 2.0f - 1.0f, local);
}

glm::vec2 Interface::ToScreen(const Node& node, glm::vec2 local) const {
    const glm::vec4 world = node.ToWorld() * glm::vec4(local, 0, 1);
    const Canvas* canvas = RootCanvas(node);
    if (!canvas || canvas->space == CanvasSpace::Overlay) return world;
    const glm::vec4 seen = canvas->view * world;
    // The way of ToLocal backwards: divide by w, bring -1..1 to 0..1, and take that share of the
    // viewport.
    return canvas->viewport.At(glm::vec2(seen) / seen.w * 0.5f + 0.5f);
}

// Tests the bare rectangle. Masks and whatever lies above the node play no part.
bool Interface::Contains(const Node& node, glm::vec2 point) const {
    glm::vec2 local;
    return node.HasRect() && ToLocal(node, point, local) && node.Area().Contains(local);
}

// ---- Layout

void Interface::MarkLayout(Node& node) {
    Node& root = Layouter::RootOf(node);
    if (!root.ActiveInTree()) {
        // The sum over the children in Walk begins at 1, so even a group without children differs
        // from 0 and is marked by the walk that meets it again.
        if (LayoutGroup* group = Layouter::GroupOf(root)) group->childrenSeen = 0;  // its turn comes when it shows
        return;
    }
    const auto same = [&](const Ref<Node>& other) { return other.Get() == &root; };
    // A root is laid out once a round, however many nodes below it asked for it.
    if (std::none_of(marked.begin(), marked.end(), same)) marked.emplace_back(&root);
}

void Interface::LayoutNow(Node& node) {
    Node& root = Layouter::RootOf(node);
    ++counting.layouts;
    // The size of the node may come from the groups above it, so these go first. If the node is
    // the root itself, LayOutTree does it all.
    if (&root != &node) Layouter::LayOut(root);
    Layouter::LayOutTree(node);
}

bool Interface::RunMarked() {
    if (marked.empty()) return false;
    // Layouts may mark further groups while they run. Those land in the emptied `marked` and wait
    // for the next round, so the list being gone through does not change.
    laying.swap(marked);
    // Parents first: what they do to their children marks those again, if at all.
    const auto depth = [](const Ref<Node>& node) {
        // A node that is gone has depth 0. It sorts to the front, and the loop below skips it.
        int count = 0;
        for (auto* up = node.Get(); up; up = up->Parent()) ++count;
        return count;
    };
    if (laying.size() > 1)
        std::stable_sort(laying.begin(), laying.end(),
                         [&](const auto& one, const auto& other) { return depth(one) < depth(other); });
    for (const auto& root : laying) {
        if (!root || !root->ActiveInTree()) continue;
        ++counting.layouts;
        Guarded([&] { Layouter::LayOut(*root); });
    }
    laying.clear();
    return true;
}

// Tells the elements of moved nodes, size first and then place. The result is true even if every
// node was skipped, which costs Settle one more round at most.
bool Interface::TakeMoved() {
    const auto& moved = application.world.TakeMoved();
    for (const auto& node : moved) {
        if (!node || !node->ActiveInTree() || !node->HasRect()) continue;
        const glm::vec2 size = node->Size();
        EachElement(*node, [&](Element& element) {
            if (element.walk == 0) return;  // the walk will greet it
            const bool resized = Changes(element.knownSize, size);
            Guarded([&] {
                if (resized) element.OnResized();
                element.OnMoved();
            });
        });
    }
    return !moved.empty();
}

// Another language or font: texts that are hidden now must follow, too.
void Interface::FollowTexts() {
    const uint32_t version = application.Service<Theme>().FontVersion();
    // Compares with the version seen last and takes it over, so the labels are gone through once
    // for each change of font or language.
    if (!Changes(fontVersion, version)) return;
    for (Node* root : {&application.world.Scene(), &application.world.Persistent()})
        root->EachInSubtree<Label>([](Label& label) { label.StyleChanged(); });
}

void Interface::Settle() {
    FollowTexts();
    for (int round = 0; round < MostRounds; ++round) {
        // The walk comes first because it finds new elements and marks their layouts; moved nodes
        // follow, as their handlers may mark some, too. A new label thus takes one round to be met
        // and laid out, another for what moved by it, and a last one that finds nothing.
        const bool walked = orderVersion != application.world.TreeVersion();
        if (walked) Walk();
        const bool moved = TakeMoved();
        // RunMarked must stand first: behind `!moved` or `!walked` it would be left out in the
        // very rounds that give it work.
        if (!RunMarked() && !moved && !walked) return;
    }
    Log::Warning("[Interface] A layout does not come to rest");
}

// ---- The order

const std::vector<Element*>& Interface::Order() {
    if (orderVersion != application.world.TreeVersion()) Walk();
    return order;
}

void Interface::Walk() {
    // Somebody asked for the order during a walk. Starting again would empty the lists that are
    // being written.
    if (walking) return;
    walking = true;
    // Noted before the walk, so that a change of the tree during it leaves the versions different
    // and another walk follows.
    orderVersion = application.world.TreeVersion();
    ++walk;
    ++counting.walks;
    order.clear();

    // These get a turn of their own. A nested canvas without an order is drawn as a part of the
    // canvas around it.
    std::vector<Canvas*> sorted;
    for (Canvas* canvas : canvases)
        if (canvas->order || canvas->IsRoot()) sorted.push_back(canvas);
    const auto isOverlay = [](Canvas& canvas) { return canvas.Root().space == CanvasSpace::Overlay; };
    // Canvases before a camera come first and those of the screen last. Within these the order
    // decides, where none counts as 0: -5 comes before a canvas without one, and 45 after it. The
    // tree settles what is equal.
    std::stable_sort(sorted.begin(), sorted.end(), [&](Canvas* one, Canvas* other) {
        if (isOverlay(*one) != isOverlay(*other)) return !isOverlay(*one);
        const int first = one->order.value_or(0), second = other->order.value_or(0);
        return first != second ? first < second : StandsBefore(one->node, other->node);
    });

    std::vector<DrawList*> lists;
    const auto listOf = [&](Canvas& canvas) -> DrawList& {
        Canvas& root = canvas.Root();
        if (root.space != CanvasSpace::Overlay && !root.list) root.list = std::make_unique<DrawList>(pool);
        DrawList& list = root.space == CanvasSpace::Overlay ? overlay : *root.list;
        // Several canvases may write into one list, and a second Begin would drop what the first
        // of them wrote.
        if (std::find(lists.begin(), lists.end(), &list) == lists.end()) {
            lists.push_back(&list);
            list.Begin();
        }
        return list;
    };
    // No canvas opens the overlay now, so it is emptied here. Otherwise it would go on showing its
    // last picture.
    if (sorted.empty()) {
        overlay.Begin();
        overlay.End();
    }
    for (Canvas* canvas : sorted) {
        Painter painter(listOf(*canvas));
        // A canvas with its own turn is not reached through its parents, so what they hand down is
        // gathered anew.
        Walk(canvas->node, Above(canvas->node), painter, *canvas);
    }
    for (DrawList* list : lists) list->End();
    walking = false;

    // Those that the last walk did not meet. What they do now may already change the tree again.
    const size_t count = order.size();
    // Collected before anybody is called, since a handler may cause another walk, which rewrites
    // `order`. An element is known if the walk before met it: in walk 7 one last met in 6 is
    // known, one last met in 4 was hidden and is fresh. The first walk has the number 2, so a new
    // element with its 0 is fresh even then.
    std::vector<Element*> fresh;
    for (size_t i = 0; i < count; ++i)
        if (std::exchange(order[i]->walk, walk) + 1 != walk) fresh.push_back(order[i]);
    for (Element* element : fresh) {
        const glm::vec2 size = element->node.Size();
        // Compared with the size from before it was hidden, so one that returns unchanged is told
        // of its place alone.
        const bool resized = Changes(element->knownSize, size);
        Guarded([&] {
            if (resized) element->OnResized();
            element->OnMoved();
        });
        MarkLayout(element->node);
    }
}

void Interface::Walk(Node& node, Inherited inherited, Painter& painter, const Canvas& canvas) {
    if (!node.HasRect()) {  // somebody's group, made without a rectangle
        // Elements on such a node are neither asked nor written down; its children get what it was
        // given.
        for (size_t i = 0; i < node.Children().size(); ++i)
            if (node.Children()[i]->Active()) Walk(*node.Children()[i], inherited, painter, canvas);
        return;
    }
    Inherited own = inherited, below = inherited;
    // Every element of the node has its say before the first one hears the result, so their
    // sequence does not matter to OnInherited.
    EachElement(node, [&](Element& element) { element.Influence(own, below); });
    LayoutGroup* const group = Layouter::GroupOf(node);
    bool elsewhere = false;
    EachElement(node, [&](Element& element) {
        const TypeInfo& type = element.Type();
        // The canvas whose turn it is meets itself here and must pass, or it would never be drawn.
        if (type.Is(Canvas::StaticType().key) && &element != &canvas && static_cast<Canvas&>(element).order)
            elsewhere = true;
    });
    if (elsewhere) return;  // has its own turn
    EachElement(node, [&](Element& element) {
        order.push_back(&element);
        Guarded([&] { element.OnInherited(own); });
    });
    // A node's own picture first: its masks are for what is below.
    for (const bool graphics : {true, false})
        EachElement(node, [&](Element& element) {
            if (element.Type().Is(Graphic::StaticType().key) == graphics) Guarded([&] { element.Record(painter); });
        });
    // A sum over the active children and their sequence. For A and B it is (31 + A) * 31 + B, and
    // exchanging them gives another number, so coming, going, hiding and reordering all lead to a
    // new layout.
    uint64_t seen = 1;
    for (size_t i = 0; i < node.Children().size(); ++i) {
        Node& child = *node.Children()[i];
        if (!child.Active()) continue;
        if (group) seen = seen * 31 + reinterpret_cast<uintptr_t>(&child);
        Walk(child, below, painter, canvas);
    }
    // After all children, so that clips or masks pushed in Record can be taken off again.
    EachElement(node, [&](Element& element) { element.RecordAfter(painter); });
    if (group && Changes(group->childrenSeen, seen)) MarkLayout(node);
}

void Interface::InheritanceChanged(Node& node) {
    const auto same = [&](const Ref<Node>& other) { return other.Get() == &node; };
    if (std::none_of(faded.begin(), faded.end(), same)) faded.emplace_back(&node);
}

// Hands values down without touching the order or the lists. It goes through canvases with a turn
// of their own as well, because these inherit from their parents, too.
void Interface::Inherit(Node& node, Inherited inherited) {
    Inherited own = inherited, below = inherited;
    EachElement(node, [&](Element& element) { element.Influence(own, below); });
    EachElement(node, [&](Element& element) { element.OnInherited(own); });
    for (Node* child : node.Children())
        if (child->Active()) Inherit(*child, below);
}

// ---- Drawing

const std::shared_ptr<Material>& Interface::MixedMaterial() {
    if (!mixed && shaders) {
        // A copy, so that the glyph page set on it stays out of the shared material.
        mixed = std::make_shared<Material>(*SharedMaterial("UI/Mixed"));
        mixed->Set("_Glyphs", application.Service<Theme>().GlyphPage(0));
    }
    return mixed;
}

std::shared_ptr<Material> Interface::SharedMaterial(const std::string& shader) {
    if (!shaders) return nullptr;
    // The lookup creates an empty entry, which is filled at the first request that finds shaders.
    auto& material = materials[shader];
    if (!material) material = std::make_shared<Material>(shaders->Find(shader));
    return material;
}

void Interface::Changed(Graphic& graphic) {
    // `queued` keeps a graphic from standing in the list twice until Refresh has taken its turn.
    if (!First(graphic.queued)) return;
    changed.push_back(&graphic);
}

void Interface::Refresh() {
    // Before the graphics, since a new alpha or tint may queue some of them for this same pass.
    for (const auto& node : faded)
        if (node && node->ActiveInTree()) Inherit(*node, Above(*node));
    faded.clear();
    for (size_t i = 0; i < changed.size(); ++i) {
        if (!changed[i]) continue;
        // Taken back before the call, so that a graphic can queue itself again. The loop reads the
        // size anew each time and reaches those that are added.
        changed[i]->queued = false;
        if (changed[i]->Running())
            Guarded([&] { changed[i]->Refresh(); });
        else if (changed[i]->stale)  // built anew when it is shown again; until then it must not hold its old picture
            for (DrawItem& item : changed[i]->items) item.SetTexture(nullptr);
    }
    changed.clear();
    if (!drawsAllGlyphs && !application.Service<Audience>().watches) return;
    application.Service<Theme>().DrawGlyphs(drawsAllGlyphs ? INT32_MAX : GlyphAtlas::PerFrame);
}

void Interface::GetReady() {
    Settle();
    Refresh();
    // OrderChanged was called meanwhile, so the lists lack something. One repetition follows, not
    // a loop.
    if (orderVersion == 0) {  // something needed a further piece
        Settle();
        Refresh();
    }
}

bool Interface::NeedsDrawing(Renderer& renderer) {
    GetReady();
    const bool pleases = application.clocks.Beat() > 0;
    // A canvas may still own a list from the time when it was a root, hence both questions.
    const auto differs = [&](const Canvas* canvas) {
        return canvas->list && canvas->IsRoot() &&
               renderer.WouldDiffer(*canvas->list, application.Service<Scenery>().Pleases(), &canvas->view);
    };
    return std::ranges::any_of(canvases, differs) || renderer.WouldDiffer(overlay, pleases);
}

void Interface::Draw(Renderer& renderer) {
    GetReady();
    // Textures first: the others may show them.
    for (Canvas* canvas : canvases) {
        const auto* camera = canvas->list && canvas->IsRoot() ? canvas->node.Get<CanvasCamera>() : nullptr;
        if (!camera) continue;
        renderer.SetTarget(camera->Picture().get());
        // Transparent, so that whatever lies behind the picture shows where the canvas draws
        // nothing.
        renderer.Clear(Color::Hex(0x000000, 0));
        renderer.Draw(*canvas->list, canvas->view);
        renderer.SetTarget(nullptr);
    }
    for (Canvas* canvas : canvases)
        if (canvas->list && canvas->IsRoot() && !canvas->node.Get<CanvasCamera>())
            renderer.DrawBelow(*canvas->list, canvas->view, canvas->viewport);
    renderer.DrawOverlay(overlay);
}

// ---- Motion

void Interface::Animate() {
    const auto seconds = static_cast<float>(application.clocks.Delta(Clock::Unscaled));
    const auto beat = static_cast<float>(application.clocks.Beat());
    // Elements that join while the others are animated wait for the next frame.
    const size_t count = animated.size();
    for (size_t i = 0; i < count; ++i) {
        Element* element = animated[i];
        if (!element) continue;
        bool goesOn = false;
        // Calm motion rests between beats and under a cover, but keeps its place in the list.
        if (element->Running() && element->calm && (beat == 0 || CoveredAt(element->node))) continue;
        if (element->Running()) Guarded([&] { goesOn = element->OnAnimate(element->calm ? beat : seconds); });
        // Either it wants another frame, or it was destroyed by its own step and Forget emptied
        // its slot. `element` must not be touched in the second case.
        if (goesOn || !animated[i]) continue;
        element->animated = false;
        animated[i] = nullptr;
    }
    std::erase(animated, nullptr);
}

void Interface::Forget(Element& element) {
    // The slot is emptied and not removed, because Animate may be going through the list by index.
    if (element.animated) std::replace(animated.begin(), animated.end(), &element, static_cast<Element*>(nullptr));
}

}  // namespace engine
