/*
 * Finds published levels by number and hands them to callbacks. A load becomes a ticket that first
 * waits for a manifest, then for a job shared by the tickets with the same key, and leaves the map
 * just before its callback runs. The manifest comes from the package or the cache, and from the
 * server when a refresh is forced or neither has one; a newer one is adopted only if it continues
 * the series in hand. Callbacks may destroy the client, so the code that calls them holds a Ref
 * and tests it before touching members again.
 */
#include "DadaZARA.Content/RopeContentClient.h"

#include "DadaZARA.Content/FetchJob.h"
#include "DadaZARA.Levels/Layout/Refusals.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "net/Network.h"

namespace DadaZARA {

namespace Log = engine::Log;
using engine::Application;
using engine::Format;
using engine::Task;
using engine::TaskOf;
using namespace RopePublishedContract;
using enum RopeContentErrorKind;

namespace {

// For "" or "//" the search finds nothing and returns npos; adding 1 wraps to 0, which gives an
// empty view.
std::string_view WithoutEndSlashes(std::string_view url) {
    return url.substr(0, url.find_last_not_of('/') + 1);
}

}  // namespace

std::optional<std::string> RopePackagedContent::TryRead(const std::string& relativePath, std::string& error) const {
    // A packaged "abc" answers to "abc.json", but a packaged "abc.json" does not answer to "abc".
    const auto fits = [&](const File& file) {
        return file.name == relativePath || file.name + ".json" == relativePath;
    };
    return TryMake(error, [&] {
        Demand(!relativePath.empty(), "随包文件名为空");
        if (Manifest && fits(*Manifest)) return Manifest->bytes;
        for (const auto* files : {&LayoutFiles, &SolutionFiles})
            if (const auto found = std::ranges::find_if(*files, fits); found != files->end()) return found->bytes;
        throw Refusal(Format("随包没有文件：{0}", relativePath));
    });
}

RopeContentClient::RopeContentClient(std::shared_ptr<const RopeContentCatalog> catalog,
                                     RopeContentClientOptions options, RopePackagedContent packaged,
                                     const std::string& cacheRoot)
    : catalog(std::move(catalog)), options(std::move(options)), packaged(std::move(packaged)) {
    // Without a cache folder `cache` stays empty, which the other methods test before use, and
    // progress lives in memory alone.
    if (!cacheRoot.empty()) completed = cache.emplace(cacheRoot).ReadProgress();
}

// May run twice, since the destructor calls it again: by then the maps and the handle are empty.
// The flag is set first, so nothing that stops here can start another manifest run.
void RopeContentClient::Dispose() {
    disposed = true;
    CancelAll();
    std::exchange(manifestRoutine, {}).Stop();
}

std::optional<std::string> RopeContentClient::TryNormalizeBaseUrl(std::string_view baseUrl, std::string& error) {
    return TryMake(error, [&] {
        Demand(!baseUrl.empty(), "未配置 BaseUrl");
        const auto url = engine::Url::Parse(baseUrl);
        Demand(url.has_value(), "BaseUrl 不是合法绝对 URL");
        Demand(url->scheme == "https" || url->scheme == "http", "BaseUrl 只支持 https（或本地 loopback http）");
        Demand(url->scheme == "https" || url->IsLoopback(), "http 只允许 localhost/127.0.0.1 本地开发；正式必须 https");
        // The result is cut from the caller's text, not rebuilt from the parsed URL, so the case
        // of its letters stays as it was given.
        return std::string(WithoutEndSlashes(baseUrl));
    });
}

// ---- Loading

int RopeContentClient::LoadPublished(int number, Done done) {
    if (disposed) throw std::logic_error("RopeContentClient has been disposed");
    if (number < 1) {
        // Ticket 0 is never handed out for a waiting load, because the counter is raised before
        // its first use.
        if (done) done({.Number = number, .ErrorKind = NotFound, .Error = "编号必须 >= 1"});
        return 0;
    }
    const int ticket = ++lastTicket;
    subscribers[ticket] = {number, std::move(done)};
    if (manifestReady)
        Serve(ticket);
    else
        RequestManifestFetch(false);
    // Serve may have run the callback, and the callback may have destroyed this client. After that
    // call only locals such as `ticket` may be used.
    return ticket;
}

// Ends in one of three ways: the ticket joins or starts a job, goes back to waiting for a forced
// refresh, or fails. The ticket may be gone already, because the callback of an earlier one can
// cancel it while RunManifest goes through its list.
void RopeContentClient::Serve(int ticket) {
    if (!subscribers.contains(ticket)) return;
    Subscriber& subscriber = subscribers[ticket];
    if (const RopePublishedEntry* entry = EntryOf(subscriber.number)) {
        // The key is noted before the check for a running job, since RunJob finds the tickets to
        // answer by this key.
        const std::string key = subscriber.jobKey = FetchJob::KeyOf(*entry);
        if (jobs.contains(key)) return;
        const engine::Ref<RopeContentClient> self(this);
        const engine::TaskHandle job = Application::Current().Start(RunJob(key, *entry));
        // Start can run the job to its end at once, callbacks included. A finished job must not be
        // stored: later loads of the level would join it and wait for an answer that has already
        // been given.
        if (self && job.Running()) jobs[key] = job;
    } else if (HasRemote() && !subscriber.refreshedOnce) {
        // One refresh per ticket. If the number is still unknown when RunManifest serves the
        // ticket again, it fails instead of asking forever.
        subscriber.refreshedOnce = true;
        RequestManifestFetch(true);
    } else {
        const std::string reason = manifest ? Format("该关卡尚未下载（编号 {0} 不在已知前缀中）", subscriber.number)
                                            : Because("没有可用的发布内容前缀", manifestError);
        Deliver(ticket, RopeContentLoadResult::Failure(NotDownloaded, reason));
    }
}

// A level that is on the device is delivered at once. Whoever is told may load, cancel, or destroy this client.
Task RopeContentClient::RunJob(std::string key, RopePublishedEntry entry) {
    FetchJob job(*this, entry);
    const RopeContentLoadResult result = co_await job.Run();
    // The job leaves the map before anyone is told, so a callback that loads the same level starts
    // a new job rather than joining this one.
    jobs.erase(key);
    const engine::Ref<RopeContentClient> self(this);
    // TicketsOf returns a copy, which callbacks cannot disturb by adding or cancelling loads. The
    // Ref is tested in each round because any of them may destroy the client.
    for (const int ticket : TicketsOf(key))
        if (self) Deliver(ticket, result);
}

void RopeContentClient::Deliver(int ticket, RopeContentLoadResult result) {
    // Taking the node out first means a ticket is answered at most once, and `done` stays alive
    // while it runs even if it clears the map or destroys the client.
    const auto served = subscribers.extract(ticket);
    if (!served || !served.mapped().done) return;
    result.Number = served.mapped().number;
    result.Generation = ticket;
    served.mapped().done(result);
}

std::vector<int> RopeContentClient::TicketsOf(std::string_view jobKey) const {
    std::vector<int> tickets;
    for (const auto& [ticket, subscriber] : subscribers)
        if (subscriber.jobKey == jobKey) tickets.push_back(ticket);
    return tickets;
}

void RopeContentClient::Cancel(int ticket) {
    const auto cancelled = subscribers.extract(ticket);
    // The job goes on while another ticket has the same key. If tickets 1 and 2 want one level,
    // cancelling 2 leaves the job running, and cancelling 1 after that stops it.
    if (!cancelled || !TicketsOf(cancelled.mapped().jobKey).empty()) return;
    if (const auto job = jobs.extract(cancelled.mapped().jobKey)) job.mapped().Stop();
}

void RopeContentClient::CancelAll() {
    subscribers.clear();
    // The jobs are moved out before they are stopped, so the loop walks a map that nothing else
    // can change. A manifest run is not touched.
    for (auto& [key, job] : std::exchange(jobs, {})) job.Stop();
}

TaskOf<RopeContentClient::Download> RopeContentClient::Get(std::string relativePath, int maxBytes) {
    if (std::string error; !IsSafeRelativePath(relativePath, error)) co_return Download{"", Validation, error};
    // A timeout of 2.5 seconds becomes 3 and one of 0 becomes 1. A negative byte limit is raised
    // to 0 before the cast, which would turn it into a huge number.
    engine::HttpAnswer answer =
        co_await engine::Fetch({.url = Format("{0}/{1}", WithoutEndSlashes(options.BaseUrl), relativePath),
                                .totalSeconds = std::max(std::ceil(options.TimeoutSeconds), 1.0f),
                                .maxBytes = static_cast<size_t>(std::max(maxBytes, 0)),
                                .redirects = 3});
    // The status is looked at before the outcome, so an error answer is reported by its number,
    // and a 404 can be told from the rest.
    if (answer.status >= 300)
        co_return Download{"", answer.status == 404 ? NotDownloaded : HttpStatus, Format("HTTP {0}", answer.status)};
    if (answer.outcome == engine::HttpOutcome::TooLarge)
        co_return Download{"", TooLarge, Format("响应超过大小上限 {0}", maxBytes)};
    if (answer.outcome != engine::HttpOutcome::Success)
        co_return Download{"", Network, Format("网络错误：{0}", answer.error)};
    if (answer.body.empty()) co_return Download{"", Network, "响应为空"};
    // Counts complete, non-empty bodies before anyone has verified them; failed requests are not
    // counted.
    ++DownloadCount;
    co_return Download{std::move(answer.body)};
}

// ---- The manifest

void RopeContentClient::RequestManifestFetch(bool force) {
    if (disposed) return;
    // A run that is under way has either not decided yet whether to ask the server, or is asking it.
    forceRefreshPending |= force;
    const double now = engine::Now(engine::Clock::Real), rest = options.ManifestTtlSeconds;
    // With a rest of 120 seconds, an attempt at 10 makes the next one due at 130. The time is that
    // of the attempt, so a failed one also has to wait.
    const bool due = !lastManifestAttempt || (rest > 0 && now - *lastManifestAttempt >= rest);
    if (manifestRoutine.Running() || !(force || due)) return;
    lastManifestAttempt = now;
    manifestRoutine = Application::Current().Start(RunManifest());
}

bool RopeContentClient::RefreshManifest() {
    if (disposed || manifestRoutine.Running()) return false;
    RequestManifestFetch(true);
    return true;
}

// True if a refresh has started or the number is known already, so that trying again makes sense.
// The refresh is started even for a known number.
bool RopeContentClient::RetryManifestOrNumber(int number) {
    return RefreshManifest() || (!disposed && EntryOf(number));
}

Task RopeContentClient::RunManifest() {
    // Requests made before the next frame join this run, and a forced one among them still counts,
    // since the flag is read after the wait.
    co_await engine::NextFrame();
    AdoptLocalManifest();
    if (HasRemote() && (forceRefreshPending || !manifest)) {
        try {
            AdoptRemoteManifest(co_await FetchRemoteManifest());
        } catch (const Refusal& refusal) {
            manifestError = refusal.what();
        }
        // Set after a failed fetch too: each waiting ticket has had its refresh, and Serve now
        // gives it a level or a reason.
        for (auto& [ticket, subscriber] : subscribers) subscriber.refreshedOnce = true;
    }
    // These are reset before the tickets are served. Serve may force a new refresh, which would
    // not start while this run counts as running, and whose flag would be lost if it were cleared
    // afterwards.
    manifestRoutine = {};
    manifestReady = true;
    forceRefreshPending = false;
    const engine::Ref<RopeContentClient> self(this);
    for (const int ticket : TicketsOf(""))
        if (self) Serve(ticket);
}

void RopeContentClient::AdoptLocalManifest() {
    auto shipped = PackagedManifest(), kept = CachedManifest();
    std::string error;
    // The cached manifest counts only if it is ahead of the package in the same series. With
    // revision 3 shipped, a cached 3 is dropped and a cached 4 goes on to the append-only check.
    if (shipped && kept && (kept->SeriesId != shipped->SeriesId || kept->Revision <= shipped->Revision)) kept.reset();
    if (shipped && kept && !RopePublishedContent::ValidateAppendOnly(&*shipped, *kept, error)) {
        Log::Warning("[DadaZARA] 缓存/随包 manifest 关系非法，保留较旧可信版本：{}", error);
        kept.reset();
    }
    // One that came from the server and could not be kept on the device is still good.
    auto& newest = kept ? kept : shipped;
    if (newest && (!manifest || newest->Revision >= manifest->Revision)) manifest = std::move(newest);
}

std::optional<RopePublishedManifest> RopeContentClient::PackagedManifest() const {
    if (!packaged.Manifest) return std::nullopt;
    std::string error;
    if (!TryReadUtf8Strict(packaged.Manifest->bytes, options.MaxManifestBytes, error))
        Log::Warning("[DadaZARA] 随包 manifest 无效：{}", error);
    else if (auto read = RopePublishedContent::TryParseManifest(packaged.Manifest->bytes, error); !read)
        Log::Warning("[DadaZARA] 随包 manifest 解析失败：{}", error);
    else if (!SeriesAccepted(*read, error))
        Log::Warning("[DadaZARA] 随包 manifest 系列不可用，已忽略：{}", error);
    else
        return read;
    return std::nullopt;
}

std::optional<RopePublishedManifest> RopeContentClient::CachedManifest() {
    if (!cache) return std::nullopt;
    std::optional<RopePublishedManifest> newest;
    std::string error;
    for (const std::string& bytes : cache->ReadManifests(error)) {
        // A stored manifest that cannot be used is passed over, so a damaged revision 4 still
        // leaves revision 3 to be found.
        if (!TryReadUtf8Strict(bytes, options.MaxManifestBytes, error)) continue;
        auto read = RopePublishedContent::TryParseManifest(bytes, error);
        if (read && !SeriesAccepted(*read, error))
            Log::Warning("[DadaZARA] 忽略不可用缓存 manifest：{}", error);
        else if (read && (!newest || read->Revision > newest->Revision))
            newest = std::move(read);
    }
    if (!error.empty()) manifestError = error;
    return newest;
}

// Throws a Refusal.
TaskOf<RopePublishedManifest> RopeContentClient::FetchRemoteManifest() {
    std::string error;
    const Download latest = co_await Get(std::string(LatestPointerName), MaxPointerBytes);
    // The text goes in as an argument, not as the format, so braces in a server's answer are not
    // taken for placeholders.
    Demand(latest.error.empty(), "{0}", latest.error);
    Demand(TryReadUtf8Strict(latest.bytes, MaxPointerBytes, error), "{0}", error);
    const auto pointer = RopePublishedContent::TryParsePointer(latest.bytes, error);
    Demand(pointer.has_value(), "{0}", error);

    const Download file = co_await Get(pointer->Manifest, options.MaxManifestBytes);
    Demand(file.error.empty(), "{0}", file.error);
    // The hash covers the raw bytes and is checked before they are parsed; one added space is
    // enough to be refused.
    Demand(Sha256Hex(file.bytes) == pointer->ManifestSha256, "manifest 文件 SHA 与 latest 指针不一致");
    Demand(TryReadUtf8Strict(file.bytes, options.MaxManifestBytes, error), "{0}", error);
    const auto remote = RopePublishedContent::TryParseManifest(file.bytes, error);
    Demand(remote.has_value(), "远端 manifest 解析失败：{0}", error);
    Demand(remote->Revision == pointer->Revision, "latest 指针 revision 与 manifest 不一致");
    co_return *remote;
}

// A manifest that is no newer is dropped without a message. Both refusals fall through to the
// warning at the end and leave the manifest in hand as it was.
void RopeContentClient::AdoptRemoteManifest(RopePublishedManifest remote) {
    std::string error;
    if (!SeriesAccepted(remote, error)) {
        manifestError = Format("远端 manifest 系列不可用，已保留旧前缀：{0}", error);
    } else if (manifest && manifest->Revision >= remote.Revision) {
        return;
    } else if (!RopePublishedContent::ValidateAppendOnly(Manifest(), remote, error)) {
        manifestError = Format("远端 manifest 未通过 append-only 前缀校验，已保留旧前缀：{0}", error);
    } else {
        manifest = std::move(remote);
        if (cache) cache->WriteManifest(*manifest);
        return;
    }
    Log::Warning("[DadaZARA] {}", manifestError);
}

bool RopeContentClient::SeriesAccepted(const RopePublishedManifest& other, std::string& error) const {
    return Passes(error, [&] {
        Demand(options.ExpectedSeriesId.empty() || other.SeriesId == options.ExpectedSeriesId,
               "发布系列不匹配：期望 {0}，实际 {1}", options.ExpectedSeriesId, other.SeriesId);
        // Once a manifest is adopted its series is fixed for the life of this client, even when no
        // series is expected by the options.
        Demand(!manifest || manifest->SeriesId == other.SeriesId, "新 manifest 系列与已采用前缀不同：{0}",
               other.SeriesId);
    });
}

// ---- Progress and protection

bool RopeContentClient::MarkCompleted(int number) {
    if (number < 1) return false;
    const bool isNew = completed.insert(number).second;
    // The whole set is written each time, so the write that follows a failure also saves the
    // numbers that were missed. Without a cache there is nothing to save and the answer is true.
    if (cache && (isNew || progressUnsaved))
        progressUnsaved = !cache->WriteProgress(manifest ? manifest->SeriesId : DefaultSeriesId, completed);
    return !progressUnsaved;
}

// The names are kept in lower case because EnforceBudget compares them that way. A number that the
// manifest does not know is ignored.
void RopeContentClient::ProtectNumber(int number) {
    if (const RopePublishedEntry* entry = EntryOf(number))
        protectedFiles.insert({engine::ToLower(entry->LayoutFile), engine::ToLower(entry->SolutionFile)});
}

// Protection is a set and not a count: one release undoes however many calls protected the number.
void RopeContentClient::ReleaseNumberProtection(int number) {
    if (const RopePublishedEntry* entry = EntryOf(number))
        for (const std::string& name : {entry->LayoutFile, entry->SolutionFile})
            protectedFiles.erase(engine::ToLower(name));
}

}  // namespace DadaZARA
