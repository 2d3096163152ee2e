/*
 * Lets callers follow, await and release work whose state is shared by all copies of a handle.
 * Listeners are kept in that state and told through a posted call, and a release empties it, after
 * which the handles are no longer valid.
 */
#include "assets/Operation.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Node.h"

namespace engine {
namespace {
const std::string Nothing;
}

const std::string& Operation::Error() const {
    return Valid() ? state->error : Nothing;
}
const std::string& Operation::Key() const {
    // Unlike the error, the key can still be read after a release.
    return state ? state->key : Nothing;
}

float Operation::Progress() const {
    if (!Valid()) return 0;
    if (state->total == 0) return Done() ? 1.f : 0.f;
    return std::min(1.f, static_cast<float>(static_cast<double>(state->received) / static_cast<double>(state->total)));
}

void Operation::WhenDone(Delegate<void(const Operation&)> listener) const {
    if (!Valid()) return;
    state->listeners.push_back(std::move(listener));
    if (Done()) Application::Current().Post([handle = *this] { handle.Tell(); });
}

void Operation::Tell() const {
    // Taken out first, so that two posted calls do not tell a listener twice.
    const auto listeners = std::exchange(state->listeners, {});
    for (const auto& listener : listeners) {
        // A listener may release the operation; the remaining ones then hear nothing.
        if (!Valid()) return;
        Guarded([&] { listener(*this); });
    }
}

ConditionWait Operation::Wait() const {
    return Until([handle = *this] { return !handle.Valid() || handle.Done(); });
}

void Operation::Release() {
    if (!Valid()) return;
    const auto held = state;  // what is undone may own this handle
    held->released = true;
    held->listeners.clear();
    held->result.reset();
    if (held->undo) std::exchange(held->undo, nullptr)();
    std::exchange(held->task, {}).Stop();
}

Node* InstanceHandle::Node() const {
    return Succeeded() && state->type == KeyOf<engine::Node>()
               ? static_cast<Ref<engine::Node>*>(state->result.get())->Get()
               : nullptr;
}

}  // namespace engine
