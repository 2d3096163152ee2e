#pragma once
#include <set>

#include "DadaZARA.Content/RopeContentClient.h"

namespace DadaZARA {

class RopeDemoBootstrap;
class RopeWorld;

// Plays the numbered levels of a series on its host's board. A number is loaded, then built, and is current only when
// that very level stands; until then the old world, its number and the progress stay, whatever goes wrong.
class RopePublishedLevels {
public:
    static constexpr std::string_view DefaultCacheFolder = "DadaZARA/content-cache";

    explicit RopePublishedLevels(RopeDemoBootstrap& host) : host(host) {}

    // ---- Loading. Each takes the place of the one before it, also of one that is being built
    bool LoadPublished(int number);
    bool LoadNextPublished() { return PublishedHasNext() && LoadPublished(PublishedNextNumber()); }
    bool RetryPublished();      // the one that has failed, else the current one, else the first
    bool LoadAheadPublished();  // the next one, also if only the server knows of it yet
    bool CheckPublishedUpdates();
    void CancelPublished();
    bool IsPublishedLoading() const { return loading; }

    // ---- Numbers; 0 is none
    int CurrentPublishedNumber() const { return currentNumber; }
    int PublishedNextNumber() const { return TryGetPublishedEntry(currentNumber + 1) ? currentNumber + 1 : 0; }
    int PublishedPreviousNumber() const;
    int PublishedMaxNumber() const { return Entries().empty() ? 0 : Entries().back().Number; }
    bool PublishedHasNext() const { return PublishedNextNumber() > 0; }
    bool PublishedHasPrevious() const { return PublishedPreviousNumber() > 0; }
    const RopePublishedEntry* TryGetPublishedEntry(int number) const;  // until the next frame

    // ---- Progress, on this device
    bool MarkPublishedCompleted();  // only a level that has been solved under the published rules
    bool IsPublishedCompleted(int number) const { return client && client->IsCompleted(number); }
    std::vector<int> PublishedCompletedNumbers() const;

    // ---- For panels
    const std::string& PublishedStatus() const { return status; }
    const std::string& PublishedError() const { return error; }
    std::string PublishedTuningNotice() const;
    const std::optional<RopeContentLoadResult>& LastPublishedResult() const { return lastResult; }
    // None also for a level that has come back by undo.
    const std::optional<RopeContentLoadResult>& CurrentPublishedResult() const { return currentResult; }
    static std::string SourceName(const std::optional<RopeContentLoadResult>& result);
    bool HasPublishedContent() const { return client != nullptr; }
    RopeContentClient* PublishedClient() const { return client.get(); }

    // ---- For the host
    void InitializePublishedContent();
    void NotifyPublishedWorldPromoted(RopeWorld& world);
    void NotifyContentError(const std::string& message);
    void ShutdownPublishedContent();  // for good

private:
    void MakeClient();
    std::string SeriesId() const;
    std::string BuildPublishedCacheRoot() const;
    std::span<const RopePublishedEntry> Entries() const;
    int PrefetchAhead() const;
    std::vector<int> NumbersAhead() const;

    engine::Task Load(int number);
    void Apply(const RopeContentLoadResult& result);
    void Abandon();
    void Fail(std::string newError, std::string newStatus);
    void FailBuild(const std::string& message);
    void BindPublishedNumber(int number, std::optional<RopeContentLoadResult> result, std::string newStatus);
    void UpdatePublishedProtection();
    void StartPublishedPrefetch();

    RopeDemoBootstrap& host;
    std::unique_ptr<RopeContentClient> client;
    std::string baseUrl;

    engine::TaskHandle load;
    int ticket = 0;  // until the client has answered
    bool loading = false;
    std::optional<RopePublishedApplyToken> pendingApply;  // while the session builds it

    int currentNumber = 0, failedNumber = 0;
    std::optional<RopeContentLoadResult> lastResult, currentResult;
    std::set<int> protectedNumbers, prefetched;
    std::string status = "未配置正式编号内容", error;
};

}  // namespace DadaZARA
