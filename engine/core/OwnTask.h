#pragma once
#include "core/Task.h"

namespace engine {

// A started task that somebody owns: it stops when he goes, and when another takes its place. Let it stand behind the
// members that the task uses.
class OwnTask : public TaskHandle {
public:
    OwnTask() = default;
    OwnTask(TaskHandle started) : TaskHandle(std::move(started)) {}
    OwnTask(OwnTask&&) = default;
    OwnTask& operator=(OwnTask other) noexcept {
        std::swap<TaskHandle>(*this, other);
        return *this;
    }
    ~OwnTask() { Stop(); }
};

}  // namespace engine
