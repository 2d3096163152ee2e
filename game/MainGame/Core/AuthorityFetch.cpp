/*
 * Runs one fetch at a time for a cache and shares its outcome. StartFetch either joins the running
 * fetch or sets the starter, which marks the object as busy, and launches a coroutine. When the
 * reply is in, Fetch marks the cache, tells listeners and callers in the order of the policy, and
 * then follows up on mutations noted meanwhile. The owner's generation is compared after the reply
 * and after listeners have run, because a logout may have come between.
 */
#include "MainGame/Core/AuthorityFetch.h"

#include "MainGame/Core/Refetches.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Now.h"

namespace MainGame {

AuthorityFetch::AuthorityFetch(DataService& owner, DataCache& cache, FetchPolicy policy,
                               std::function<TaskOf<bool>()> fetch, std::function<void()> onApplied)
    : CacheChanged(cache.CacheUpdated),
      owner(owner),
      cache(cache),
      policy(policy),
      fetch(std::move(fetch)),
      onApplied(std::move(onApplied)) {
    owner.stopped.Add({&owner, [this] { Reset(); }});
}

// ---- Asking

Answer<bool> AuthorityFetch::EnsureLoaded() {
    return cache.IsLoaded() ? Answer<bool>::Ready(true) : StartFetch();
}

Answer<bool> AuthorityFetch::EnsureLoadedQuietly() {
    return cache.IsLoaded() ? Answer<bool>::Ready(true) : StartFetch(true);
}

void AuthorityFetch::RefreshIfStale() {
    if (Now(Clock::Real) - lastFailedAt < policy.failureBackoffSeconds) return;
    const bool isClean = cache.IsLoaded() && !cache.IsDirty() && !dirtyRequested;
    // A clean cache 29 s old is left alone under the default of 30 s, while a dirty or missing one
    // is fetched whatever its age.
    if (!isClean || Now(Clock::Real) - lastFetchAt >= policy.staleSeconds) StartFetch();
}

Answer<bool> AuthorityFetch::RefreshFromServer() {
    if (IsBusy()) {
        dirtyRequested = true;
        cache.MarkDirty();
    }
    return StartFetch();
}

void AuthorityFetch::NotifyMutation() {
    dirtyRequested = true;
    cache.MarkDirty();
    FollowUp();
}

void AuthorityFetch::NotifyMutationImmediate() {
    cache.MarkDirty();
    RefreshFromServer();
}

TaskOf<bool> AuthorityFetch::Reconcile() {
    cache.MarkDirty();
    // The running fetch may have read the state before the change, so its end is awaited and the
    // second call brings a fetch begun since.
    if (IsBusy()) co_await StartFetch(true);
    co_return co_await StartFetch(true);
}

TaskOf<bool> AuthorityFetch::AwaitAuthoritative(bool waitPendingReconcile, double timeoutSeconds) {
    const Answer<bool> loading = EnsureLoaded();
    if (timeoutSeconds > 0) co_await Until([&] { return loading.IsReady(); }, timeoutSeconds);
    if (!cache.IsLoaded()) co_return false;
    if (!waitPendingReconcile || !(cache.IsDirty() || IsBusy() || dirtyRequested)) co_return true;

    // A patch whose fetch has failed is waiting for nothing.
    if (policy.isDebounced || !IsBusy()) NotifyMutation();
    co_await cache.AwaitChange(ReconcileWaitTimeoutSeconds);
    co_return cache.IsLoaded();
}

// ---- The fetch

Answer<bool> AuthorityFetch::StartFetch() {
    return StartFetch(false);
}

Answer<bool> AuthorityFetch::StartFetch(bool quietly) {
    // A loud request makes a quiet running fetch loud, and a quiet one cannot hush a loud fetch.
    // When idle, the new request alone decides.
    isQuiet = quietly && (isQuiet || !IsBusy());
    if (IsBusy()) {
        arrivalChanged();
        return queued;
    }
    if (!DataService::IsSessionOpen()) return Answer<bool>::Ready(false);
    const Answer<bool> answer = starter.emplace();
    arrivalChanged();
    Launch();
    return answer;
}

Arrival AuthorityFetch::Where() const {
    if (cache.IsLoaded()) return Arrival::There;
    const bool isAwaited = IsBusy() && !isQuiet;
    return isAwaited || !DataService::IsSessionOpen() ? Arrival::OnItsWay : Arrival::Late;  // a logout delays nothing
}

// starter and queued are left as they are, so the callers get their answer from the new run.
void AuthorityFetch::Supersede() {
    if (!fetching.Running()) return;
    fetching.Stop();
    Launch();
}

void AuthorityFetch::Launch() {
    const Answer<bool> answer = *starter;
    // This fetch starts after the mutations noted so far and will bring them; later ones set the
    // flag again.
    dirtyRequested = false;
    const TaskHandle started = owner.Start(Fetch(answer), [answer] { answer.Give(false); });
    if (!answer.IsReady()) fetching = started;  // otherwise a later fetch may have taken its place
}

Task AuthorityFetch::Fetch(Answer<bool> answer) {
    const int32_t generation = owner.generation;
    const bool succeeded = co_await OrEmpty(fetch());
    if (owner.generation != generation) co_return answer.Give(false);

    fetching = {};  // the answer is in: a listener's patch has nothing to supersede
    (succeeded ? lastFetchAt : lastFailedAt) = Now(Clock::Real);
    if (succeeded) cache.MarkLoaded();
    if (!cache.IsLoaded() && !policy.failureText.empty())
        TellOfFailure(DataService::ConnectionTrouble().empty() ? policy.failureText : "网络未就绪");
    Refetches::Current().Note(cache, succeeded, [this] { StartFetch(true); });  // a screen may wait for the first one
    const bool isCacheLast = policy.order == FetchPolicy::Order::QueuedStarterCache;
    // The starter is still set while listeners run, so one that asks again here joins the queue of
    // this fetch.
    if (succeeded && !isCacheLast) Announce();
    if (owner.generation != generation) co_return answer.Give(false);  // a listener has logged out
    CompleteFetch(succeeded);
    if (succeeded && isCacheLast && owner.generation == generation) Announce();
    if (dirtyRequested) FollowUp();
}

void AuthorityFetch::TellOfFailure(std::string_view text) const {
    if (!isQuiet) Toast(text);
}

void AuthorityFetch::CompleteFetch(bool succeeded) {
    // Both are taken out before they are answered: a caller who asks again from its callback
    // starts a new fetch and does not join this finished one.
    Answer<bool> first = std::exchange(queued, {}), second = *std::exchange(starter, {});
    if (policy.order == FetchPolicy::Order::CacheStarterQueued) std::swap(first, second);
    arrivalChanged();
    for (const Answer<bool>& answer : {first, second}) answer.Give(succeeded, owner.LogPrefix + "回调异常: ");
}

void AuthorityFetch::MarkApplied() {
    lastFetchAt = Now(Clock::Real);
    cache.MarkLoaded();
    cache.NotifyChanged();
}

void AuthorityFetch::Announce() {
    cache.NotifyChanged();
    if (onApplied) Guarded(onApplied);
}

void AuthorityFetch::FollowUp() {
    if (IsBusy()) return;  // its end comes back here
    // A debounce already running is not extended, so a steady run of mutations cannot put the
    // fetch off.
    if (!policy.isDebounced)
        StartFetch();
    else if (!debouncing.Running())
        debouncing = owner.Start(DebouncedFetch());
}

Task AuthorityFetch::DebouncedFetch() {
    co_await Seconds(MutationDebounceSeconds, Clock::Scaled);
    // Another fetch may have cleared the wish during the debounce, and then nothing is left to do.
    if (dirtyRequested || !cache.IsLoaded()) StartFetch();
}

void AuthorityFetch::Reset() {
    starter.reset();
    std::exchange(queued, {}).Abandon();
    dirtyRequested = false;
    lastFetchAt = lastFailedAt = Never;
}

// DataService is the first base and so is built before AuthorityFetch, which subscribes to it at
// once. The lambdas reach the virtual methods later, when the derived service exists.
CachedDataService::CachedDataService(std::string_view name, DataCache& cache, FetchPolicy policy)
    : DataService(name),
      AuthorityFetch(*this, cache, policy, [this] { return FetchAuthority(); }, [this] { OnApplied(); }) {}

}  // namespace MainGame
