/*
 * Lets a task's count run ahead of the server. Begin and Complete forward to the registered
 * reporter and do nothing without one. The ledger keeps pending steps in a list by arrival and a
 * map from token to list position, so both must change together. It takes steps only once it has a
 * server number; each rise of that number then uses steps up, and the display adds what is left,
 * cut at the cap.
 */
#include "ReZazerove/Contracts/TaskProgress.h"

#include <algorithm>

#include "ReZazerove/ServiceContainer.h"

namespace ReZazerove {

TaskOptimisticHandle TaskProgressOptimistic::Begin(std::string_view eventType, int32_t delta) {
    auto* reporter = ServiceContainer::Find<ITaskProgressReporter>();
    return reporter ? reporter->BeginOptimisticForEvent(eventType, delta) : TaskOptimisticHandle();
}

void TaskProgressOptimistic::Complete(TaskOptimisticHandle handle, bool succeeded) {
    // An invalid handle skips the lookup, so what Begin gives without a reporter can be passed
    // here unchecked.
    auto* reporter = handle.IsValid() ? ServiceContainer::Find<ITaskProgressReporter>() : nullptr;
    if (!reporter) return;
    if (succeeded)
        reporter->CommitOptimistic(handle);
    else
        reporter->RollbackOptimistic(handle);
}

void TaskOptimisticProgressLedger::Initialize(int32_t progress, std::optional<int64_t> version) {
    if (hasAuthority) return;
    hasAuthority = true;
    authoritativeProgress = progress;
    authoritativeVersion = version;
}

void TaskOptimisticProgressLedger::Reset(int32_t progress, std::optional<int64_t> version) {
    *this = {};
    Initialize(progress, version);
}

void TaskOptimisticProgressLedger::SetCap(std::optional<int32_t> value) {
    // A negative cap also counts as none.
    cap = value && *value > 0 ? value : std::nullopt;
    DropWhenCapped();
}

void TaskOptimisticProgressLedger::DropWhenCapped() {
    if (!cap || authoritativeProgress < *cap) return;
    operations.clear();
    operationsByToken.clear();
}

bool TaskOptimisticProgressLedger::Add(int32_t token, int32_t delta) {
    if (delta < 1 || token < 1 || !hasAuthority || Contains(token)) return false;
    // Pending steps count here: with 3 from the server, 2 pending and a cap of 5, a further step
    // is refused.
    if (cap && DisplayProgress() >= *cap) return false;
    // List iterators stay valid while other steps come and go, which lets the map keep them.
    operationsByToken[token] = operations.insert(operations.end(), {token, delta});
    return true;
}

bool TaskOptimisticProgressLedger::Commit(int32_t token) {
    auto known = operationsByToken.find(token);
    if (known == operationsByToken.end()) return false;
    // Only a mark: the step stays in the pending sum until the server's number uses it up or it is
    // rolled back.
    return known->second->Committed = true;
}

bool TaskOptimisticProgressLedger::IsCommitted(int32_t token) const {
    auto known = operationsByToken.find(token);
    return known != operationsByToken.end() && known->second->Committed;
}

int32_t TaskOptimisticProgressLedger::Rollback(int32_t token) {
    auto known = operationsByToken.find(token);
    if (known == operationsByToken.end()) return 0;
    int32_t remaining = known->second->Remaining;
    operations.erase(known->second);
    operationsByToken.erase(known);
    return remaining;
}

TaskAuthorityApplyResult TaskOptimisticProgressLedger::ApplyAuthority(int32_t progress,
                                                                      std::optional<int64_t> version) {
    if (!hasAuthority) return Initialize(progress, version), TaskAuthorityApplyResult::Applied;
    // Versions are compared only when both sides have one. An equal version is stale, so a
    // repeated message changes nothing.
    if (version && authoritativeVersion && *version <= *authoritativeVersion)
        return TaskAuthorityApplyResult::StaleVersion;
    if (progress < authoritativeProgress) return TaskAuthorityApplyResult::StaleProgress;
    int32_t increase = progress - authoritativeProgress;
    authoritativeProgress = progress;
    if (version) authoritativeVersion = version;
    // From 2 with steps of 2 and 3 pending, a new 5 uses up the first step and leaves 2 of the
    // second: the display stays at 7.
    while (increase > 0 && !operations.empty()) {
        Operation& oldest = operations.front();
        int32_t confirmed = std::min(increase, oldest.Remaining);
        increase -= confirmed;
        oldest.Remaining -= confirmed;
        if (oldest.Remaining == 0) Rollback(oldest.Token);
    }
    DropWhenCapped();
    return TaskAuthorityApplyResult::Applied;
}

int32_t TaskOptimisticProgressLedger::PendingDelta() const {
    int32_t sum = 0;
    for (const auto& operation : operations) sum += operation.Remaining;
    return sum;
}

int32_t TaskOptimisticProgressLedger::DisplayProgress() const {
    int32_t progress = authoritativeProgress + PendingDelta();
    return cap ? std::min(progress, *cap) : progress;
}

}  // namespace ReZazerove
