/*
 * Turns changes to two node trees into component hooks and delays the freeing of what was
 * destroyed. Follow works out which nodes are live and hands the components that change to Stop or
 * Run; Run creates and enables them and enters them in the hook lists that the per-frame calls
 * walk. Destroy detaches and queues, and Flush later runs OnDestroyed, clears the lists and
 * deletes. Hooks may call back into all of this, so flags are set before a hook runs and
 * conditions are asked again afterwards. Copy clones a subtree and attaches it last.
 */
#include "core/World.h"

#include <algorithm>
#include <unordered_map>

#include "core/Application.h"
#include "core/Event.h"

namespace engine {

namespace {
// One bit each, so a type can ask for several: a mask of 5 puts a component into physics and
// lateUpdates.
constexpr uint32_t PhysicsHook = 1, UpdateHook = 2, LateUpdateHook = 4;
}  // namespace

World::World() {
    persistent = std::make_unique<Node>("Persistent");
    scene = std::make_unique<Node>("");
    for (Node* root : {persistent.get(), scene.get()}) root->root = root->live = root->settled = true;
}

World::~World() = default;

void World::Clear() {
    for (Node* root : {scene.get(), persistent.get()})
        while (!root->children.empty()) Destroy(*root->children.back());
    Flush();
}

void World::Build(Node& node) {
    node.settled = true;
    // By index, because OnBuilt may add components or children and so move the vectors' storage.
    // built is set before the hook, so a nested Build skips this component.
    for (size_t i = 0; i < node.components.size(); ++i) {
        Component& component = *node.components[i];
        if (component.built) continue;
        component.built = true;
        Guarded([&] { component.OnBuilt(); });
    }
    for (size_t i = 0; i < node.children.size(); ++i) Build(*node.children[i]);
}

// Flags first, then hooks: whatever a hook changes starts from a tree whose flags are already right, and the hooks
// of the outer call look again before they run.
void World::Follow(Node& top) {
    std::vector<Component*> stopping, starting;
    const auto visit = [&](auto& self, Node& node) -> void {
        const bool live = node.root || (node.active && node.parent && node.parent->live);
        // A child's flag depends on its own active and its parent's live alone, so when this one
        // stays the same nothing below needs a change and the walk ends here.
        if (live == node.live) return;
        ++treeVersion;
        node.live = live;
        for (Component* component : node.components) {
            const bool runs = live && component->enabled && !component->Retired();
            if (runs != component->running) (runs ? starting : stopping).push_back(component);
        }
        for (Node* child : node.children) self(self, *child);
    };
    visit(visit, top);
    // An earlier hook may have switched a component back on since the lists were made; that one
    // keeps running and gets no OnDisabled.
    for (Component* component : stopping)
        if (!component->node.live || !component->enabled) Stop(*component);
    Run(starting);
}

void World::Follow(Component& component) {
    const bool runs = component.node.live && component.enabled && !component.Retired();
    if (runs == component.running) return;
    ++treeVersion;
    if (!runs) return Stop(component);
    std::vector<Component*> one{&component};
    Run(one);
}

void World::Run(std::vector<Component*>& starting) {
    // The sort is skipped when every order is 0. Otherwise -100 goes before 0, and the stable sort
    // keeps tree order among equals.
    const auto order = [](const Component* component) { return component->Type().creationOrder; };
    if (std::any_of(starting.begin(), starting.end(), order))
        std::stable_sort(starting.begin(), starting.end(), [&](auto* a, auto* b) { return order(a) < order(b); });
    const auto wanted = [](const Component& component) {
        return component.node.live && component.enabled && !component.Retired();
    };
    // Two passes, so that the components still wanted have had OnCreated before this call's first
    // OnEnabled and can count on one another there.
    for (Component* component : starting) {
        if (component->created || !wanted(*component)) continue;
        component->created = true;
        const uint32_t hooks = component->Type().hooks;
        // Entered once, at creation, and kept while disabled, as the walk over the list skips what
        // is not running. Updates therefore go in order of creation, not of the tree.
        if (hooks & PhysicsHook) physics.components.push_back(component);
        if (hooks & UpdateHook) updates.components.push_back(component);
        if (hooks & LateUpdateHook) lateUpdates.components.push_back(component);
        Guarded([&] { component->OnCreated(); });
    }
    for (Component* component : starting) {
        if (component->running || !wanted(*component)) continue;
        component->running = true;
        // Switched off and on before its first frame, a component stands here twice;
        // RunFirstFrames looks at started, so the hook still runs once.
        if (!component->started) firstFrames.push_back(component);
        Guarded([&] { component->OnEnabled(); });
    }
}

void World::Stop(Component& component) {
    if (!component.running) return;
    // Cleared first, so a hook that leads back here returns at once. Tasks end before OnDisabled
    // runs.
    component.running = false;
    component.StopTasks();
    Guarded([&] { component.OnDisabled(); });
}

void World::RunFirstFrames() {
    // The size is read anew each turn: what one of these hooks enables gets its first frame in the
    // same pass. A component that is off by now is dropped by the clear, but enabling it enters it
    // again, since started is still false.
    for (size_t i = 0; i < firstFrames.size(); ++i) {
        Component* component = firstFrames[i];
        if (!component || !component->running || component->started) continue;
        component->started = true;
        Guarded([&] { component->OnFirstFrame(); });
    }
    firstFrames.clear();
}

void World::Run(HookList& list, void (Component::*hook)()) {
    const size_t count = list.components.size();  // what is created meanwhile begins with the next frame
    for (size_t i = 0; i < count; ++i) {
        Component* component = list.components[i];
        // Forget leaves nullptr instead of erasing, so positions hold while hooks run. A component
        // enabled after RunFirstFrames has not started and is passed over until it has.
        if (component && component->running && component->started) Guarded([&] { (component->*hook)(); });
    }
    if (list.gaps) std::erase(list.components, nullptr);
    list.gaps = false;
}

void World::RunPhysicsSteps(double seconds) {
    // Time left over is kept: 0.05 s makes two steps of 0.02 and leaves about 0.01, so another
    // 0.015 makes one more step.
    physicsTime += seconds;
    for (; physicsTime >= PhysicsStep; physicsTime -= PhysicsStep) Run(physics, &Component::OnPhysicsStep);
}
void World::RunUpdates() {
    Run(updates, &Component::OnUpdate);
}
void World::RunLateUpdates() {
    Run(lateUpdates, &Component::OnLateUpdate);
}

void World::Forget(Component& component) {
    const uint32_t hooks = component.created ? component.Type().hooks : 0;
    const auto drop = [&](HookList& list, uint32_t hook) {
        if (!(hooks & hook)) return;
        std::replace(list.components.begin(), list.components.end(), &component, static_cast<Component*>(nullptr));
        list.gaps = true;
    };
    drop(physics, PhysicsHook);
    drop(updates, UpdateHook);
    drop(lateUpdates, LateUpdateHook);
    std::replace(firstFrames.begin(), firstFrames.end(), &component, static_cast<Component*>(nullptr));
}

void World::End(Node& node) {
    const auto end = [&](auto& self, Node& each) -> void {
        for (size_t i = 0; i < each.components.size(); ++i) {
            Component& component = *each.components[i];
            if (component.created) Guarded([&] { component.OnDestroyed(); });
        }
        for (size_t i = 0; i < each.children.size(); ++i) self(self, *each.children[i]);
    };
    end(end, node);
}

void World::Flush() {
    // A hook may destroy more; that goes in the same flush.
    while (!doomedNodes.empty() || !doomedComponents.empty()) {
        // Taken out first, so what a hook destroys lands in fresh lists and gets its turn in the
        // next round.
        const auto nodes = std::exchange(doomedNodes, {});
        const auto components = std::exchange(doomedComponents, {});
        // The OnDestroyed hooks of a round run before its first delete, so they can still reach
        // one another. A component destroyed by itself has left its node's list, so End doesn't
        // call it a second time.
        for (Component* component : components)
            if (component->created) Guarded([&] { component->OnDestroyed(); });
        for (Node* node : nodes) End(*node);
        // Components go before nodes, as each refers to its node, which may be in the same round.
        for (Component* component : components) {
            Forget(*component);
            delete component;
        }
        for (Node* node : nodes) delete node;
    }
}

void World::ReplaceScene(const std::string& name) {
    while (!scene->children.empty()) Destroy(*scene->children.front());
    // Flushed before the renaming, so OnDestroyed still finds the old name on the scene node.
    Flush();
    scene->name = name;
}

const std::vector<Ref<Node>>& World::TakeMoved() {
    movedBefore.clear();
    // The vectors trade places, so moves reported while the caller reads the result go into the
    // other one. Entries whose node is gone stay in as empty references.
    movedBefore.swap(moved);
    for (const auto& node : movedBefore) {
        if (!node) continue;
        node->movedReported = false;
        node->ToWorld();  // only what was placed can be found to have moved again
    }
    return movedBefore;
}

void World::Destroy(Node& node) {
    if (node.Retired() || node.root) return;
    const auto retire = [](const auto& self, Node& each) -> void {
        each.Retire();
        for (Component* component : each.components) component->Retire();
        for (Node* child : each.children) self(self, *child);
    };
    const bool wasLive = node.live;
    ++treeVersion;
    // The whole subtree is retired before a hook runs: its components can't be started again, and
    // destroying a node inside it does nothing, so only the top one is queued.
    retire(retire, node);
    // Without a parent the node comes out as not live, which makes Follow stop what runs below it.
    if (Node* parent = std::exchange(node.parent, nullptr)) std::erase(parent->children, &node);
    if (wasLive) Follow(node);
    // Stop passes over components that were not running, yet tasks can be started on those too.
    node.EachInSubtree<Component>([](Component& component) { component.StopTasks(); });
    doomedNodes.push_back(&node);
}

void World::Destroy(Component& component) {
    if (component.Retired()) return;
    ++treeVersion;
    component.Retire();
    Stop(component);
    component.StopTasks();
    std::erase(component.node.components, &component);
    doomedComponents.push_back(&component);
}

void Destroy(Node& node) {
    Application::Current().world.Destroy(node);
}
void Destroy(Component& component) {
    Application::Current().world.Destroy(component);
}

// ---- Copy ----

namespace {
using Twins = std::unordered_map<const Object*, Object*>;

// Turns references to originals into references to their copies, wherever they stand inside a value.
void Redirect(const ValueType& type, void* value, const Twins& twins) {
    if (type.kind == Kind::Reference) {
        const auto twin = twins.find(type.target(value));
        if (twin == twins.end()) return;
        void* typed = twin->second;
        if (auto* component = dynamic_cast<Component*>(twin->second)) {
            // A base may sit at another address within the object, so the typed pointer comes from
            // the type whose key the reference asks for, found by going up the base chain.
            for (auto* known = &component->Type(); known; known = known->base)
                if (known->key == type.targetKey) typed = known->fromObject(component);
        } else
            typed = static_cast<Node*>(twin->second);
        type.assign(value, twin->second, typed);
    } else if (type.kind == Kind::Record) {
        type.record().EachField([&](const Field& field) { Redirect(field.type(), field.In(value), twins); });
    } else if (type.each && type.kind != Kind::Shared) {
        type.each(value, [&](std::string_view, void* item) { Redirect(type.element(), item, twins); });
    }
}
}  // namespace

Node& Copy(const Node& original, Node& parent) {
    Twins twins;
    const auto copy = [&](auto& self, const Node& from) -> std::unique_ptr<Node> {
        auto to = std::make_unique<Node>(from.Name(), from.HasRect() ? Node::Shape::Rectangle : Node::Shape::Point);
        twins[&from] = to.get();
        to->SetActive(from.Active());
        if (from.HasRect())
            to->SetLayout(from.Layout());
        else
            to->SetPosition(from.Position());
        to->SetRotation(from.Rotation());
        to->SetScale(from.Scale());
        for (const Component* component : from.Components()) {
            Component& twin = to->Add(component->Type());
            twin.SetEnabled(component->Enabled());
            twins[component] = &twin;
            const TypeInfo& type = component->Type();
            void* target = type.fromObject(&twin);
            const void* source = type.fromObject(const_cast<Component*>(component));
            type.EachField([&](const Field& field) {
                if (field.type().copy) field.type().copy(field.In(target), field.In(source));
            });
        }
        for (const Node* child : from.Children()) to->AddChild(self(self, *child));
        return to;
    };
    auto twin = copy(copy, original);
    // Only now are all twins known; a reference may point to something that comes later in the
    // walk.
    for (auto& [from, to] : twins) {
        auto* component = dynamic_cast<Component*>(to);
        if (!component) continue;
        const TypeInfo& type = component->Type();
        type.EachField(
            [&](const Field& field) { Redirect(field.type(), field.In(type.fromObject(component)), twins); });
    }
    // Attached last, so hooks set off by joining the tree find the references already turned to
    // the copy.
    return parent.AddChild(std::move(twin));
}

}  // namespace engine
