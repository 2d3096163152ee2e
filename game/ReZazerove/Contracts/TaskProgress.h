#pragma once
#include <cstdint>
#include <list>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "ReZazerove/Engine.h"

// The task bar moves as soon as the player acts, before the server has counted it:
//
//     auto step = TaskProgressOptimistic::Begin("evt.dessert.sold", 1);
//     … the sale goes to the server …
//     TaskProgressOptimistic::Complete(step, succeeded);
namespace ReZazerove {

struct TaskOptimisticHandle {
    int32_t TaskId = 0, Token = 0;
    bool IsValid() const { return TaskId >= 1 && Token >= 1; }
};

// The main game's task manager.
class ITaskProgressReporter {
public:
    virtual ~ITaskProgressReporter() = default;
    // Invalid when no task counts such events now.
    virtual TaskOptimisticHandle BeginOptimisticForEvent(std::string_view eventType, int32_t delta) = 0;
    virtual void CommitOptimistic(TaskOptimisticHandle handle) = 0;
    virtual void RollbackOptimistic(TaskOptimisticHandle handle) = 0;
};

namespace TaskProgressOptimistic {
TaskOptimisticHandle Begin(std::string_view eventType, int32_t delta);
void Complete(TaskOptimisticHandle handle, bool succeeded);
}  // namespace TaskProgressOptimistic

enum class TaskAuthorityApplyResult : int32_t { Applied, StaleVersion, StaleProgress };

// The book of one task: the server's last progress and, on top, the steps that it has not confirmed. As the server's
// number rises it uses them up, the oldest first. Before its first word no step is taken.
class TaskOptimisticProgressLedger {
public:
    void Initialize(int32_t progress, std::optional<int64_t> version);  // only while there is no server progress
    void Reset(int32_t progress, std::optional<int64_t> version);       // forgets all steps and the cap
    void SetCap(std::optional<int32_t> value);                          // none or 0: no cap

    // False when the step is not taken: too small, known, too early, or the cap is reached.
    bool Add(int32_t token, int32_t delta);
    bool Commit(int32_t token);
    bool IsCommitted(int32_t token) const;
    bool Contains(int32_t token) const { return operationsByToken.contains(token); }
    int32_t Rollback(int32_t token);  // what was left of it
    TaskAuthorityApplyResult ApplyAuthority(int32_t progress, std::optional<int64_t> version);

    bool HasAuthority() const { return hasAuthority; }
    int32_t AuthoritativeProgress() const { return authoritativeProgress; }
    std::optional<int64_t> AuthoritativeVersion() const { return authoritativeVersion; }
    std::optional<int32_t> Cap() const { return cap; }
    int32_t PendingDelta() const;
    int32_t DisplayProgress() const;  // never above the cap

private:
    struct Operation {
        int32_t Token, Remaining;
        bool Committed = false;
    };
    void DropWhenCapped();

    std::list<Operation> operations;
    std::unordered_map<int32_t, std::list<Operation>::iterator> operationsByToken;
    bool hasAuthority = false;
    int32_t authoritativeProgress = 0;
    std::optional<int64_t> authoritativeVersion;
    std::optional<int32_t> cap;
};

}  // namespace ReZazerove
