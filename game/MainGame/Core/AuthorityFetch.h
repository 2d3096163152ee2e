#pragma once
#include <limits>

#include "MainGame/Core/Arriving.h"
#include "MainGame/Core/DataCache.h"
#include "MainGame/Core/DataService.h"

namespace MainGame {

// In what the fetches of the domains differ.
struct FetchPolicy {
    // Who hears of a new snapshot first. "Queued" are those who asked while the fetch ran.
    enum class Order { CacheQueuedStarter, QueuedStarterCache, CacheStarterQueued };
    Order order = Order::CacheStarterQueued;
    // Mutations, and a fetch that was wanted while another ran, wait for the debounce instead of fetching at once.
    bool isDebounced = false;
    double staleSeconds = 30;
    double failureBackoffSeconds = 0;  // RefreshIfStale rests for so long after a failure
    std::string_view failureText;      // what the player reads when there is still nothing to show
};

// Keeps one cache in step with the server: one request at a time, shared by all who ask; a failed one changes nothing.
// Every answer says whether the cache has the server's word now. At logout the one who started the fetch hears false
// and the queued ones are abandoned.
class AuthorityFetch : public Arriving {
public:
    static constexpr double MutationDebounceSeconds = 1.5;
    static constexpr double CacheWaitTimeoutSeconds = 5, ReconcileWaitTimeoutSeconds = 4;

    // `fetch` asks the server and puts a good answer into the cache, which is then marked as loaded and raises its
    // event; `onApplied` follows that.
    AuthorityFetch(DataService& owner, DataCache& cache, FetchPolicy policy, std::function<TaskOf<bool>()> fetch,
                   std::function<void()> onApplied = nullptr);
    AuthorityFetch(const AuthorityFetch&) = delete;

    Event<>& CacheChanged;  // the cache's own event

    // ---- For screens ----
    Answer<bool> EnsureLoaded();
    void RefreshIfStale();  // not loaded, dirty, or old
    // While a fetch runs, its outcome is the answer, and another one follows.
    Answer<bool> RefreshFromServer();
    // Loaded and, if asked, with what is on its way from the server, for which it waits 4 s at most. False only when
    // the cache cannot be loaded in time.
    TaskOf<bool> AwaitAuthoritative(bool waitPendingReconcile, double timeoutSeconds = CacheWaitTimeoutSeconds);
    bool IsBusy() const { return starter.has_value(); }
    // A try that nobody has asked for changes nothing before it succeeds.
    Arrival Where() const override;
    void AskFor() override { EnsureLoaded(); }

    // ---- For services ----
    Answer<bool> StartFetch();  // or shares the running one
    Answer<bool> EnsureLoadedQuietly();
    // The player has not asked for the running fetch: it repeats a failed one, looks what a command has done, or serves
    // a service. Its failure is no news to him.
    bool IsQuiet() const { return isQuiet; }
    // Says why the running fetch has brought nothing, unless it is quiet.
    void TellOfFailure(std::string_view text) const;
    void NotifyMutation();  // the server's state has changed
    void NotifyMutationImmediate();
    // Through a fetch that begins no earlier than now.
    TaskOf<bool> Reconcile();
    // The cache has been given newer data than a running fetch can bring: that one starts over.
    void Supersede();
    // The cache has been filled with a snapshot that came another way.
    void MarkApplied();

private:
    static constexpr double Never = -std::numeric_limits<double>::infinity();
    Answer<bool> StartFetch(bool quietly);
    void Launch();
    Task Fetch(Answer<bool> answer);
    void CompleteFetch(bool succeeded);
    void Announce();
    void FollowUp();
    Task DebouncedFetch();
    void Reset();

    DataService& owner;
    DataCache& cache;
    FetchPolicy policy;
    std::function<TaskOf<bool>()> fetch;
    std::function<void()> onApplied;

    std::optional<Answer<bool>> starter;
    Answer<bool> queued;
    TaskHandle fetching, debouncing;
    bool dirtyRequested = false;  // another fetch is wanted
    bool isQuiet = false;
    double lastFetchAt = Never, lastFailedAt = Never;  // real time
};

// A service with one cache and one fetch, as most are. BagDataService is the one to read.
class CachedDataService : public DataService, public AuthorityFetch {
protected:
    CachedDataService(std::string_view name, DataCache& cache, FetchPolicy policy);
    virtual TaskOf<bool> FetchAuthority() = 0;
    virtual void OnApplied() {}
};

}  // namespace MainGame
