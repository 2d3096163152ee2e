#pragma once
#include <vector>

#include "core/Ref.h"
#include "core/Task.h"
#include "core/reflection/Reflect.h"

namespace engine {

class Node;

// A part of a node that does something. Made by Node::Add, by a screen file or by a copy.
class Component : public Object {
public:
    ~Component() override;
    Node& node;

    bool Enabled() const { return enabled; }
    void SetEnabled(bool value);
    // Enabled, and its node active in the scene.
    bool Running() const { return running; }

    // Runs the task at once to its first wait. It ends when this component is disabled or destroyed; one that is
    // started on an inactive component runs.
    template <class Result>
    TaskHandle Start(TaskOf<Result> task) {
        return Keep(TaskList().Start(std::move(task)));
    }
    void StopTasks();

    // Every class describes itself with DESCRIBE.
    using DescribedClass = Component;
    static const TypeInfo& StaticType();
    const TypeInfo& Type() const { return *ownType; }

protected:
    Component();

    // In this order. Built also runs on inactive nodes, inside the call that made it: set yourself up from your own
    // subtree. Created comes before the first activation: register yourself. The others follow flag and node together.
    virtual void OnBuilt() {}
    virtual void OnCreated() {}
    virtual void OnEnabled() {}
    virtual void OnFirstFrame() {}
    virtual void OnPhysicsStep() {}
    virtual void OnUpdate() {}
    virtual void OnLateUpdate() {}
    virtual void OnDisabled() {}
    virtual void OnDestroyed() {}  // at the end of the frame, if OnCreated ran

private:
    friend class World;
    friend class Node;
    static Tasks& TaskList();
    TaskHandle Keep(TaskHandle task);

    const TypeInfo* ownType = &StaticType();  // Node::Add knows better
    std::vector<TaskHandle> tasks;
    bool enabled = true, built = false, created = false, running = false, started = false;
};

}  // namespace engine
