#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "assets/AssetType.h"
#include "core/Event.h"
#include "core/Task.h"

namespace engine {

class Node;

enum class OperationStatus { None, Succeeded, Failed };
DESCRIBE_ENUM(OperationStatus, None, Succeeded, Failed)

// Something that the remote catalog is doing. Copies name the same operation, and any of them can release it; after
// that, and before a start, it is not valid. What it loaded stays while the operation is held or the asset itself is.
class Operation {
public:
    Operation() = default;

    bool Valid() const { return state && !state->released; }
    bool Done() const { return Valid() && state->status != OperationStatus::None; }
    bool Succeeded() const { return Valid() && state->status == OperationStatus::Succeeded; }
    OperationStatus Status() const { return Valid() ? state->status : OperationStatus::None; }
    const std::string& Error() const;  // empty unless it failed
    const std::string& Key() const;    // what was asked for

    // How much of what it has to download is here; all of it when there is nothing to download.
    float Progress() const;  // 0 to 1
    uint64_t ReceivedBytes() const { return Valid() ? state->received : 0; }
    uint64_t TotalBytes() const { return Valid() ? state->total : 0; }

    // Called once, on the main thread, whether it is done already or not; never inside this call, and not after a
    // release.
    void WhenDone(Delegate<void(const Operation&)> listener) const;
    // co_await handle.Wait(): goes on when it is done or released.
    ConditionWait Wait() const;
    // Ends it without a word if it still runs. Harmless the second time.
    void Release();

    bool operator==(const Operation& other) const { return state == other.state; }

protected:
    friend class Catalog;
    struct State {
        std::string key;
        OperationStatus status = OperationStatus::None;
        std::string error;
        uint64_t received = 0, total = 0;
        const void* type = nullptr;  // of the result
        std::shared_ptr<void> result;
        std::vector<Delegate<void(const Operation&)>> listeners;
        std::function<void()> undo;  // what a release has to take back
        TaskHandle task;
        bool released = false;
    };
    explicit Operation(std::shared_ptr<State> state) : state(std::move(state)) {}
    void Tell() const;

    std::shared_ptr<State> state;
};

// One with a result: an asset, or a plain value. An untyped one can be turned back into it.
template <class T>
class AssetHandle : public Operation {
public:
    AssetHandle() = default;
    explicit AssetHandle(const Operation& other) : Operation(other) {}
    // None before it is done, after a failure and for a handle of another kind.
    AssetPtr<T> Result() const {
        const bool there = Succeeded() && state->type == KeyOf<T>();
        return there ? std::static_pointer_cast<typename AssetPtr<T>::element_type>(state->result) : nullptr;
    }
};

// A loaded screen part that stands in the scene. A release takes it away.
class InstanceHandle : public Operation {
public:
    InstanceHandle() = default;
    explicit InstanceHandle(const Operation& other) : Operation(other) {}
    engine::Node* Node() const;  // none once it is destroyed
};

}  // namespace engine
