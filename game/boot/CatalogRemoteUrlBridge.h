#pragma once
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "boot/OssResourceUrlService.h"
#include "core/Application.h"
#include "core/Event.h"

namespace engine {
struct CatalogRequest;
}

namespace Boot {

enum class OssResourceUrlFailureKind : int32_t { MissingUrlMapping, ExpiredUrlMapping };
DESCRIBE_ENUM(OssResourceUrlFailureKind, MissingUrlMapping, ExpiredUrlMapping)

struct OssResourceDownloadFailedSignal {
    std::string FileName, OriginalUrl;
    OssResourceUrlFailureKind Kind;
    bool IsCatalogFile;
};

// Sends the downloads of the remote catalog to the addresses of the server's directory. A file that the directory does
// not have is reported once and, in strict mode, looked for nowhere else. An expired directory is renewed before the
// download that needs it.
class CatalogRemoteUrlBridge : public Object {
public:
    // Nobody listens there, so that the download fails at once.
    static constexpr std::string_view MissingUrlPrefix = "https://127.0.0.1:1/__oss_url_missing__/";
    static CatalogRemoteUrlBridge& Current() { return Application::Current().Service<CatalogRemoteUrlBridge>(); }

    void Install(std::shared_ptr<OssResourceUrlService> service);
    void Uninstall();
    bool IsInstalled() const { return service != nullptr; }
    const std::shared_ptr<OssResourceUrlService>& Service() const { return service; }
    bool HasCachedUrls() const { return service && !service->IsEmpty(); }

    bool StrictMode = true;

    // Every request of the catalog, as it was going to be sent.
    Event<const std::shared_ptr<CatalogRequest>&> WebRequestObserved;
    Event<const OssResourceDownloadFailedSignal&> DownloadFailed;
    const std::vector<OssResourceDownloadFailedSignal>& PendingFailures() const { return pendingFailures; }
    void ClearReportedFailures();  // each file can be reported again
    void ResetForLogout();         // it stays installed, and knows no file until the directory is loaded again

private:
    Task Renew();
    std::string TransformInternalId(const std::string& location);
    void OverrideWebRequest(const std::shared_ptr<CatalogRequest>& request);
    OssResourceUrlService::Resolved Resolve(const std::string& url) const;
    void ReportMissingUrl(const std::string& url, OssUrlResolveResult result);

    std::shared_ptr<OssResourceUrlService> service;
    TaskHandle renewal;
    std::set<std::string> reportedFiles;  // in small letters
    std::vector<OssResourceDownloadFailedSignal> pendingFailures;
};

// The one directory of the application, made from these settings when it is first wanted.
struct OssResourceUrlBootstrap {
    OssResourceListClient::Question settings{.channel = "dev"};
    static OssResourceUrlBootstrap& Current() { return Application::Current().Service<OssResourceUrlBootstrap>(); }

    std::shared_ptr<OssResourceUrlService> EnsureInstalled() const;
    Task WarmUpAsync(bool force) const;
    Task RetryAsync() const { return WarmUpAsync(true); }
    // At a first start the player may still be asked whether the game may use the network.
    Task WarmUpWithRetryAsync(int maxAttempts, double retryIntervalSeconds) const;
    static OssResourceUrlService::Resolved TryResolve(std::string_view fileName);
};

}  // namespace Boot
