#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Task.h"
#include "core/formats/Unicode.h"
#include "core/reflection/Reflect.h"

namespace Boot {
using namespace ReZazerove;

// ---- The server's answer

struct ResourceItemData {
    std::string url, fileName;
    DESCRIBE(ResourceItemData, Record, url, fileName)
};
struct ResourceFolderData {
    std::string folderPath, urlForm;
    bool folderFound = false, folderActive = false;
    std::vector<std::optional<ResourceItemData>> items;
    int32_t expiresInSeconds = 0;  // below 1: never
    DESCRIBE(ResourceFolderData, Record, folderPath, urlForm, folderFound, folderActive, items, expiresInSeconds)
};

namespace OssResourceListClient {
constexpr std::string_view DefaultEndpoint = "/game/resource/folder";
constexpr double TimeoutSeconds = 10;
constexpr const char* UserAgent = "okhttp/4.9.3";

struct Question {
    std::string baseUrl, channel, platform, version, endpoint = std::string(DefaultEndpoint);
};
struct Answer {
    std::optional<ResourceFolderData> data;
    std::string error;  // why there is none
};
TaskOf<Answer> GetFolderResources(Question question);
std::string BuildUrl(const Question& question, int64_t unixSeconds);
}  // namespace OssResourceListClient

// The last part of an address, without query and escapes: what a remote file is known by.
std::string FileNameOf(std::string_view url);
// Signed addresses open what they name, so their queries stay out of the log.
std::string WithoutQuery(std::string_view url);

// ---- The directory

enum class OssUrlResolveResult : int32_t { Found, Missing, Expired };

// The files that the server has published for this build, each with the address where it lies at present. Addresses may
// expire, all of them together; a good answer replaces the whole directory, a failed one changes nothing.
class OssResourceUrlService : public Object {
public:
    explicit OssResourceUrlService(OssResourceListClient::Question question) : question(std::move(question)) {}

    // Without `force` only when something is missing or has expired.
    Task LoadAsync(bool force);
    Task RefreshIfExpiredAsync() { return LoadAsync(false); }
    void Clear();

    struct Resolved {
        OssUrlResolveResult result = OssUrlResolveResult::Missing;
        std::string url;  // only when found
    };
    Resolved Resolve(std::string_view fileName) const;  // a name, or an address that ends in one

    size_t EntryCount() const { return entryByFileName.size(); }
    bool IsEmpty() const { return entryByFileName.empty(); }
    bool IsLoaded() const { return loaded && !HasExpiredEntries(); }
    // Also when they will within `seconds`: a download that begins now has to end with a good address.
    bool HasExpiredEntries(double seconds = 0) const;
    bool LastLoadSucceeded() const { return lastLoadSucceeded; }
    const ResourceFolderData& Folder() const { return folder; }  // without its items
    void LogEntries(std::string_view tag, size_t maxCount) const;

private:
    struct IgnoreCase {
        bool operator()(const std::string& a, const std::string& b) const { return ToLower(a) < ToLower(b); }
    };
    void Take(ResourceFolderData data);
    std::string ResolveUrl(const std::string& url) const;

    const OssResourceListClient::Question question;
    std::map<std::string, std::string, IgnoreCase> entryByFileName;
    ResourceFolderData folder;
    double expiresAtRealtime = 0;  // 0: never
    bool loaded = false, lastLoadSucceeded = false;
};

namespace OssLog {
constexpr std::string_view Tag = "[OssResource]";
void Log(std::string_view message);
void Warn(std::string_view message);
void Error(std::string_view message);
}  // namespace OssLog

}  // namespace Boot
