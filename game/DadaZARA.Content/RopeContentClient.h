#pragma once
#include <functional>
#include <map>

#include "DadaZARA.Content/RopeContentCache.h"
#include "DadaZARA.Content/RopeContentLoadResult.h"
#include "core/Task.h"

namespace DadaZARA {

struct RopeContentClientOptions {
    std::string BaseUrl;        // empty: no server
    float TimeoutSeconds = 15;  // of one request
    int RetryLimit = 3;         // attempts for one level
    int MaxManifestBytes = RopePublishedContract::MaxManifestBytes;
    int MaxLayoutBytes = RopePublishedContract::MaxLayoutBytes;
    int MaxSolutionBytes = RopePublishedContract::MaxSolutionBytes;
    int MaxCacheFiles = 96;
    int64_t MaxCacheBytes = 64 << 20;
    int PrefetchAhead = 2;  // these two are for the host
    bool AllowCacheWhenReadOnly = true;
    std::string ExpectedSeriesId{RopePublishedContract::DefaultSeriesId};  // empty: any
    float ManifestTtlSeconds = 120;  // between two refreshes that nobody forces; 0: none after the first
};

// What the game has of a series from the start. Names may lack their ".json".
struct RopePackagedContent {
    struct File {
        std::string name, bytes;
    };
    std::optional<File> Manifest;
    std::vector<File> LayoutFiles, SolutionFiles;

    std::optional<std::string> TryRead(const std::string& relativePath, std::string& error) const;
};

// Turns the number of a published level into a verified layout: from the package, else the cache, else the server. A
// manifest that is not trusted never replaces one that is, so a bad server leaves the game on the levels that it knows.
class RopeContentClient : public engine::Object {
public:
    // An empty `cacheRoot` keeps nothing.
    RopeContentClient(std::shared_ptr<const RopeContentCatalog> catalog, RopeContentClientOptions options,
                      RopePackagedContent packaged, const std::string& cacheRoot);
    ~RopeContentClient() override { Dispose(); }
    void Dispose();  // no load may follow

    // https, or http to this machine; without the slashes at its end.
    static std::optional<std::string> TryNormalizeBaseUrl(std::string_view baseUrl, std::string& error);

    // ---- Loading. `done` is called once unless its ticket is cancelled: inside this call with a level that is on
    // the device, or a refusal that is known already. Loads of one level share their work
    using Done = std::function<void(const RopeContentLoadResult&)>;
    int LoadPublished(int number, Done done);
    void Cancel(int ticket);
    void CancelAll();

    // ---- The manifest
    const RopePublishedManifest* Manifest() const { return manifest ? &*manifest : nullptr; }  // until the next frame
    const std::string& ManifestError() const { return manifestError; }                         // the last problem
    // Only a forced one asks the server while a manifest is at hand.
    void RequestManifestFetch(bool force);
    bool RefreshManifest();  // false while one is under way
    bool RetryManifestOrNumber(int number);

    // ---- Progress
    bool IsCompleted(int number) const { return completed.contains(number); }
    int CompletedCount() const { return static_cast<int>(completed.size()); }
    std::vector<int> CompletedNumbers() const { return {completed.begin(), completed.end()}; }
    // False also when it could not be saved; it is remembered then, and the next call tries again.
    bool MarkCompleted(int number);

    // ---- The cache's budget spares these
    void ProtectNumber(int number);
    void ReleaseNumberProtection(int number);

    bool HasRemote() const { return !options.BaseUrl.empty(); }
    const RopeContentClientOptions& Options() const { return options; }
    std::string CacheRoot() const { return cache ? cache->Root() : ""; }
    int DownloadCount = 0, CacheHitCount = 0, ValidationFailureCount = 0;

private:
    friend class FetchJob;

    struct Subscriber {
        int number;
        Done done;
        bool refreshedOnce = false;
        std::string jobKey;  // empty while it waits for a manifest
    };
    void Serve(int ticket);
    engine::Task RunJob(std::string key, RopePublishedEntry entry);
    void Deliver(int ticket, RopeContentLoadResult result);
    std::vector<int> TicketsOf(std::string_view jobKey) const;

    engine::Task RunManifest();
    void AdoptLocalManifest();
    std::optional<RopePublishedManifest> PackagedManifest() const;
    std::optional<RopePublishedManifest> CachedManifest();
    engine::TaskOf<RopePublishedManifest> FetchRemoteManifest();
    void AdoptRemoteManifest(RopePublishedManifest remote);
    bool SeriesAccepted(const RopePublishedManifest& other, std::string& error) const;
    const RopePublishedEntry* EntryOf(int number) const { return manifest ? manifest->Find(number) : nullptr; }

    struct Download {
        std::string bytes;
        RopeContentErrorKind kind = RopeContentErrorKind::None;
        std::string error;  // empty when it has come
    };
    engine::TaskOf<Download> Get(std::string relativePath, int maxBytes);

    std::shared_ptr<const RopeContentCatalog> catalog;
    RopeContentClientOptions options;
    RopePackagedContent packaged;
    std::optional<RopeContentCache> cache;

    std::optional<RopePublishedManifest> manifest;
    std::string manifestError;
    engine::TaskHandle manifestRoutine;
    std::optional<double> lastManifestAttempt;  // real time
    bool manifestReady = false, forceRefreshPending = false;

    std::map<int, Subscriber> subscribers;  // by ticket, which is also the generation
    std::map<std::string, engine::TaskHandle> jobs;
    int lastTicket = 0;

    std::set<std::string> protectedFiles;
    std::set<int> completed;
    bool progressUnsaved = false, disposed = false;
};

}  // namespace DadaZARA
