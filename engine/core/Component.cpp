/*
 * Ties a component to its node, to the world's hooks and to the tasks it started, which are
 * stopped at the latest in its destructor.
 */
#include "core/Component.h"

#include <algorithm>

#include "core/Application.h"

namespace engine {

const TypeInfo& Component::StaticType() {
    static const TypeInfo type = detail::BeginType<Component, Record>("Component");
    return type;
}

// The world must point `constructing` at the node before any component is constructed.
Component::Component() : node(*Application::Current().world.constructing) {}

Component::~Component() {
    StopTasks();
}

void Component::SetEnabled(bool value) {
    if (enabled == value) return;
    enabled = value;
    if (node.ActiveInTree()) Application::Current().world.Follow(*this);
}

Tasks& Component::TaskList() {
    return Application::Current().tasks;
}

TaskHandle Component::Keep(TaskHandle task) {
    if (!task.Running()) return task;
    // Ended tasks are dropped here, so the list does not grow with every start.
    std::erase_if(tasks, [](const TaskHandle& other) { return !other.Running(); });
    tasks.push_back(task);
    return task;
}

void Component::StopTasks() {
    for (TaskHandle& task : std::exchange(tasks, {})) task.Stop();
}

}  // namespace engine
