#pragma once
#include <memory>
#include <vector>

#include "core/Node.h"

namespace engine {

// Everything that lives in the scene of one application: two trees (the scene's and the persistent one), the hooks
// of their components, and what waits for its end. Nodes and components are never freed before Flush, so a hook may
// switch off or destroy anything, itself included.
class World {
public:
    World();
    ~World();

    Node& Persistent() { return *persistent; }  // survives scene changes
    Node& Scene() { return *scene; }            // a loaded scene is one node below it, with its name
    // First of a type among what is active; base classes and interfaces count.
    template <class T>
    T* First() const {
        for (Node* root : {scene.get(), persistent.get()})
            if (T* found = FirstActive<T>(*root)) return found;
        return nullptr;
    }

    // Grows whenever a node or component comes, goes, is switched or changes its place among others: whoever keeps a
    // list made from the tree makes it again then.
    uint64_t TreeVersion() const { return treeVersion; }

    // Nodes that asked for it and moved since the last call, each once. The list is valid until the next call.
    const std::vector<Ref<Node>>& TakeMoved();

    // ---- One frame, called by the application ----
    void RunFirstFrames();
    void RunPhysicsSteps(double seconds);
    void RunUpdates();
    void RunLateUpdates();
    void Destroy(Node& node);
    void Destroy(Component& component);
    void Flush();                                // the end of all that was destroyed
    void ReplaceScene(const std::string& name);  // leaves an empty one; flushes
    void Clear();                                // the end of the application

    static constexpr double PhysicsStep = 1.0 / 50;

private:
    friend class Node;
    friend class Component;
    struct HookList {
        std::vector<Component*> components;
        bool gaps = false;
    };

    template <class T>
    static T* FirstActive(const Node& node) {
        if (!node.live) return nullptr;
        if (T* found = node.Get<T>()) return found;
        for (Node* child : node.children)
            if (T* found = FirstActive<T>(*child)) return found;
        return nullptr;
    }
    void Build(Node& node);   // OnBuilt of all that have not had it
    void Follow(Node& node);  // hooks after a change of flags or of the parent
    void Follow(Component& component);
    void Run(std::vector<Component*>& starting);
    void Stop(Component& component);
    void Run(HookList& list, void (Component::*hook)());
    void Forget(Component& component);
    void End(Node& node);

    std::unique_ptr<Node> persistent, scene;
    std::vector<Component*> firstFrames;
    HookList physics, updates, lateUpdates;
    std::vector<Node*> doomedNodes;
    std::vector<Component*> doomedComponents;
    std::vector<Ref<Node>> moved, movedBefore;
    Node* constructing = nullptr;
    double physicsTime = 0;
    uint64_t treeVersion = 1;
};

// Disables at once, which ends its tasks, and takes it out of its parent. References work until OnDestroyed has run.
void Destroy(Node& node);
void Destroy(Component& component);
inline void Destroy(Node* node) {
    if (node) Destroy(*node);
}

// A copy of a live node with its described fields as they are now. References inside the subtree turn to the copy;
// listeners and tasks stay behind.
Node& Copy(const Node& original, Node& parent);

}  // namespace engine
