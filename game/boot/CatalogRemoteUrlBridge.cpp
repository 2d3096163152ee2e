/*
 * Replaces the catalog's remote addresses by the links that the server hands out for each file
 * name. Install hangs three hooks into the catalog: links are renewed before a download, locations
 * are mapped, and a request is corrected once more before it leaves. In strict mode a file without
 * a link is reported once and gets an address that marks it as missing; otherwise the original
 * address is used. The bootstrap makes the directory of links, loads it and tries again where
 * asked to.
 */
#include "boot/CatalogRemoteUrlBridge.h"

#include <algorithm>

#include "assets/Catalog.h"
#include "core/formats/Format.h"
#include "net/LostLine.h"

namespace Boot {

// The first four letters are enough for both http and https, in capitals or not.
static bool IsRemote(std::string_view url) {
    return EqualsIgnoreCase(FirstCharacters(url, 4), "http");
}

void CatalogRemoteUrlBridge::Install(std::shared_ptr<OssResourceUrlService> given) {
    // Returns before anything is touched, so an earlier service stays installed.
    if (!given) return OssLog::Warn("service 为空，忽略安装");
    service = std::move(given);
    auto& catalog = Application::Current().Service<Catalog>();
    catalog.prepareDownload = [this] { return Renew(); };
    catalog.transformLocation = [this](const std::string& location) { return TransformInternalId(location); };
    catalog.announceRequest = [this](const auto& request) { OverrideWebRequest(request); };
    OssLog::Log(std::string("已接管远端下载链接：按文件名映射服务端下发链接") +
                (StrictMode ? "（严格模式：缺失即报错，不回退直链）" : "（宽松模式：缺失回退直链）"));
}

// The hooks hold this object and use its service, so they are taken out before the service is let
// go.
void CatalogRemoteUrlBridge::Uninstall() {
    auto& catalog = Application::Current().Service<Catalog>();
    catalog.prepareDownload = nullptr;
    catalog.transformLocation = nullptr;
    catalog.announceRequest = nullptr;
    renewal.Stop();
    service = nullptr;
    ClearReportedFailures();
}

// Forgetting the names also means that a file which fails again is reported again.
void CatalogRemoteUrlBridge::ClearReportedFailures() {
    reportedFiles.clear();
    pendingFailures.clear();
}

// Only the links go. Service and hooks stay, so the next load fills the same directory.
void CatalogRemoteUrlBridge::ResetForLogout() {
    if (service) service->Clear();
    ClearReportedFailures();
}

// One request, however many downloads wait for it.
Task CatalogRemoteUrlBridge::Renew() {
    // Renews a little early, so that links do not run out during a download: 30 seconds ahead, or
    // a tenth of their life if that is less. Links of 100 seconds are renewed 10 seconds before
    // their end, those of 600 seconds 30.
    const double margin = std::min(30.0, service->Folder().expiresInSeconds * 0.1);
    if (!service->HasExpiredEntries(margin)) co_return;
    if (!renewal.Running()) {
        // The task gets its own pointer to the directory, which therefore lives until the load is
        // over, even if the service is replaced meanwhile.
        const auto load = [](std::shared_ptr<OssResourceUrlService> directory) -> Task {
            co_await directory->LoadAsync(true);
        };
        renewal = Application::Current().Start(load(service));
    }
    co_await renewal;
}

OssResourceUrlService::Resolved CatalogRemoteUrlBridge::Resolve(const std::string& url) const {
    return service ? service->Resolve(url) : OssResourceUrlService::Resolved();
}

// Local locations pass unchanged. In loose mode a remote one without a link passes too.
std::string CatalogRemoteUrlBridge::TransformInternalId(const std::string& location) {
    if (!IsRemote(location)) return location;
    const auto [result, url] = Resolve(location);
    if (result == OssUrlResolveResult::Found) return url;
    if (!StrictMode) return location;
    ReportMissingUrl(location, result);
    // OverrideWebRequest knows this prefix and leaves such a request alone, so it is neither
    // mapped nor reported a second time.
    return std::string(MissingUrlPrefix) + FileNameOf(location);
}

void CatalogRemoteUrlBridge::OverrideWebRequest(const std::shared_ptr<CatalogRequest>& request) {
    // Observers are told first and see the request with the address it came with.
    WebRequestObserved(request);
    if (!IsRemote(request->url) || request->url.starts_with(MissingUrlPrefix)) return;
    // Looks the file up again, because the links may have been renewed since the location was
    // mapped.
    const auto [result, url] = Resolve(request->url);
    if (result == OssUrlResolveResult::Found) {
        if (url == request->url) return;
        OssLog::Log("请求链接纠正: " + WithoutQuery(request->url) + "\n  -> " + WithoutQuery(url));
        request->url = url;
    } else if (StrictMode) {
        ReportMissingUrl(request->url, result);
    }
}

void CatalogRemoteUrlBridge::ReportMissingUrl(const std::string& url, OssUrlResolveResult result) {
    const std::string name = FileNameOf(url);
    // The name is compared in lower case, so "A.bundle" and "a.bundle" make one report. insert
    // says false for a name already there.
    if (name.empty() || !reportedFiles.insert(ToLower(name)).second) return;
    const bool isCatalogFile = ToLower(name).starts_with("catalog");
    // Only an expired link has a kind of its own; every other result counts as missing.
    const auto kind = result == OssUrlResolveResult::Expired ? OssResourceUrlFailureKind::ExpiredUrlMapping
                                                             : OssResourceUrlFailureKind::MissingUrlMapping;
    OssLog::Error(
        Format("远端资源链接解析失败（接口是唯一来源，不回退直链）: file={0}, kind={1}, catalog={2}\n  原始链接: {3}",
               name, EnumName(kind), isCatalogFile, WithoutQuery(url)));
    // Stored before it is announced, so a listener already finds it among the pending failures.
    pendingFailures.push_back({name, url, kind, isCatalogFile});
    DownloadFailed(OssResourceDownloadFailedSignal(pendingFailures.back()));
}

// ---- The directory of the application

std::shared_ptr<OssResourceUrlService> OssResourceUrlBootstrap::EnsureInstalled() const {
    auto& bridge = CatalogRemoteUrlBridge::Current();
    // Installs only when there is no service yet; later calls get the one in use.
    if (!bridge.Service()) bridge.Install(std::make_shared<OssResourceUrlService>(settings));
    return bridge.Service();
}

Task OssResourceUrlBootstrap::WarmUpAsync(bool force) const {
    const std::shared_ptr<OssResourceUrlService> directory = EnsureInstalled();
    co_await directory->LoadAsync(force);
    // Old failures say nothing about the links just loaded, so files may be reported afresh.
    CatalogRemoteUrlBridge::Current().ClearReportedFailures();
}

Task OssResourceUrlBootstrap::WarmUpWithRetryAsync(int maxAttempts, double retryIntervalSeconds) const {
    const std::shared_ptr<OssResourceUrlService> directory = EnsureInstalled();
    // Zero or a negative number still means one try.
    const int attempts = std::max(1, maxAttempts);
    Tries tries(attempts);
    do {
        co_await directory->LoadAsync(true);
        const int attempt = tries.Made();
        if (directory->LastLoadSucceeded()) {
            if (attempt > 1) OssLog::Log(Format("渠道目录拉取在第 {0} 次尝试后成功（等待系统网络授权）", attempt));
            break;
        }
        // Leaves before the warning, which promises another try. With 3 attempts there are at most
        // 2 warnings and 2 pauses.
        if (tries.IsLast()) break;
        OssLog::Warn(Format("渠道目录拉取失败（第 {0}/{1} 次），{2:F1}s 后重试——iOS 首次联网需先通过系统网络授权弹窗",
                            attempt, attempts, retryIntervalSeconds));
    } while (co_await tries.Again(retryIntervalSeconds));
    if (!directory->LastLoadSucceeded()) OssLog::Error(Format("渠道目录拉取重试 {0} 次仍失败", attempts));
    CatalogRemoteUrlBridge::Current().ClearReportedFailures();
}

// Does not install anything: without a service the answer is an empty result.
OssResourceUrlService::Resolved OssResourceUrlBootstrap::TryResolve(std::string_view fileName) {
    const auto& directory = CatalogRemoteUrlBridge::Current().Service();
    return directory ? directory->Resolve(fileName) : OssResourceUrlService::Resolved();
}

}  // namespace Boot
