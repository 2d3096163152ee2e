/*
 * Asks the server for the list of published files and keeps it as a map from file name to address.
 * LoadAsync sends the question through GetFolderResources, which turns every outcome into either
 * data or a reason in words; only data reaches Take, which replaces the whole map. Resolve then
 * reduces a name or an address to its file name and looks it up, and one expiry time holds for all
 * entries.
 */
#include "boot/OssResourceUrlService.h"

#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Json.h"
#include "net/Network.h"

namespace Boot {

namespace OssLog {
void Log(std::string_view message) {
    Log::Info("{} {}", Tag, message);
}
void Warn(std::string_view message) {
    Log::Warning("{} {}", Tag, message);
}
void Error(std::string_view message) {
    Log::Error("{} {}", Tag, message);
}
}  // namespace OssLog

static std::string WithoutEndingSlashes(std::string url) {
    while (url.ends_with('/')) url.pop_back();
    return url;
}

// Nothing when an escape is broken.
static std::optional<std::string> Unescape(std::string_view text) {
    // Setting bit 32 turns capitals into small letters, so F and f both give 15; what is no hex
    // digit gives -1.
    const auto digit = [](char c) {
        return c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
    };
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') {
            plain += text[i];
            continue;
        }
        // Two digits must follow: in "a%2" the sign is at 1 and 1 + 2 reaches the length 3, so the
        // escape is broken.
        if (i + 2 >= text.size() || digit(text[i + 1]) < 0 || digit(text[i + 2]) < 0) return std::nullopt;
        plain += static_cast<char>(digit(text[i + 1]) * 16 + digit(text[i + 2]));
        i += 2;
    }
    // Checked only when all bytes are together, since one character may be spread over several
    // escapes.
    return IsValidUtf8(plain) ? std::optional(plain) : std::nullopt;
}

// The query goes first, as it may hold slashes of its own. Without a slash rfind gives npos, and
// npos + 1 is 0, so the whole text is the name. Escapes are undone last, so that an escaped slash
// does not split the name; if one is broken, the raw text is used.
std::string FileNameOf(std::string_view url) {
    url = Trim(url);
    url = url.substr(0, url.find_first_of("?#"));
    url = url.substr(url.rfind('/') + 1);
    return Unescape(url).value_or(std::string(url));
}

std::string WithoutQuery(std::string_view url) {
    const size_t query = url.find('?');
    return std::string(url.substr(0, query)) + (query == url.npos ? "" : "?***");
}

// ---- One request

namespace OssResourceListClient {

namespace {
struct ResourceFolderEnvelope {
    std::string msg, detail;
    std::optional<ResourceFolderData> data;
    DESCRIBE(ResourceFolderEnvelope, Record, msg, detail, data)
};
struct ErrorDetail {
    std::string detail;
    DESCRIBE(ErrorDetail, Record, detail)
};
}  // namespace

std::string BuildUrl(const Question& question, int64_t unixSeconds) {
    const auto escape = [](std::string_view value) {
        std::string escaped = EscapeUrlData(Trim(value));
        for (size_t blank; (blank = escaped.find("%20")) != std::string::npos;) escaped.replace(blank, 3, "+");
        return escaped;
    };
    const std::string path = question.endpoint.empty() ? std::string(DefaultEndpoint) : question.endpoint;
    return Format("{0}{1}{2}?channel={3}&platform={4}&version={5}&t={6}", WithoutEndingSlashes(question.baseUrl),
                  path.starts_with('/') ? "" : "/", path, escape(question.channel), escape(question.platform),
                  escape(question.version), unixSeconds);
}

// The question is taken by value, because the coroutine still needs it after waiting, when a
// caller's object might be gone.
TaskOf<Answer> GetFolderResources(Question question) {
    const auto failed = [](std::string error) { return Answer{std::nullopt, std::move(error)}; };
    if (IsBlank(question.baseUrl)) co_return failed("baseUrl 为空，无法请求资源下发接口");
    if (IsBlank(question.channel) || IsBlank(question.platform) || IsBlank(question.version))
        co_return failed(Format("channel/platform/version 均必填（当前 channel={0}, platform={1}, version={2}）",
                                question.channel, question.platform, question.version));
    // The time keeps caches on the way from answering.
    const std::string url = BuildUrl(question, UtcNow() / 1000);
    OssLog::Log("请求渠道目录: " + url);
    const HttpAnswer answer = co_await Fetch({.url = url,
                                              .headers = {{"User-Agent", UserAgent}, {"Cache-Control", "no-cache"}},
                                              .totalSeconds = TimeoutSeconds,
                                              .redirects = 3});
    // For a failed request the parsing error is dropped: a body that is no JSON merely leaves
    // detail empty, and the error of the network is told instead.
    std::string error;
    if (answer.outcome != HttpOutcome::Success) {
        ErrorDetail body;
        ReadJsonText(answer.body, body, error);
        co_return failed(Format("HTTP {0} {1}", answer.status, body.detail.empty() ? answer.error : body.detail));
    }
    ResourceFolderEnvelope envelope;
    // A blank body is not parsed, and so ends below as an answer without data.
    if (!IsBlank(answer.body) && !ReadJsonText(answer.body, envelope, error))
        co_return failed("响应解析失败: " + error);
    // Data alone decides. The code in the body is not read, so a refusal sent with status 200 is
    // known by its missing data, and its msg becomes the reason.
    if (envelope.data) co_return Answer{std::move(envelope.data), ""};
    co_return failed(envelope.msg.empty() ? "响应缺少 data" : envelope.msg);
}

}  // namespace OssResourceListClient

// ---- The directory

Task OssResourceUrlService::LoadAsync(bool force) {
    // An expired directory does not count as loaded, so it is asked for again even without force.
    if (!force && IsLoaded()) co_return;
    OssResourceListClient::Answer answer = co_await OssResourceListClient::GetFolderResources(question);
    lastLoadSucceeded = answer.data.has_value();
    // A failed load goes past this and leaves entries, expiry and `loaded` as they were; only
    // lastLoadSucceeded tells of it.
    if (answer.data) co_return Take(std::move(*answer.data));
    OssLog::Warn(Format("渠道目录查询失败（channel={0}, platform={1}, version={2}），保留既有映射: {3}",
                        question.channel, question.platform, question.version, answer.error));
}

void OssResourceUrlService::Take(ResourceFolderData data) {
    // Moved out before the rest is stored, so that Folder() carries no items.
    const auto items = std::exchange(data.items, {});
    folder = std::move(data);
    // Loaded at 100 with 10 seconds to live, the addresses end at 110; 0 stands for no end.
    expiresAtRealtime = folder.expiresInSeconds >= 1 ? Now(Clock::Real) + folder.expiresInSeconds : 0;
    // Set for an empty list too, so an unforced load does not ask again until that answer expires.
    loaded = true;
    entryByFileName.clear();
    int taken = 0;
    for (const auto& item : items) {
        if (!item || IsBlank(item->fileName) || IsBlank(item->url)) continue;
        // Names that differ only in case share one entry, and the later address wins. `taken`
        // counts both, so it can be greater than EntryCount().
        entryByFileName[std::string(Trim(item->fileName))] = ResolveUrl(item->url);
        ++taken;
    }
    if (taken == 0)
        return OssLog::Warn(
            Format("渠道目录 {0} 暂无已启用资源 (folderFound={1}, folderActive={2}, urlForm={3})"
                   "——远端资源在严格模式下会解析失败并触发 DownloadFailed",
                   folder.folderPath, folder.folderFound, folder.folderActive, folder.urlForm));
    OssLog::Log(Format("渠道目录 {0} 载入 {1} 条链接 (urlForm={2}, expiresInSeconds={3})", folder.folderPath, taken,
                       folder.urlForm, folder.expiresInSeconds));
    if (EqualsIgnoreCase(folder.urlForm, "local"))
        OssLog::Warn(
            "urlForm=local（OSS "
            "未启用，服务端本地静态降级）：相对路径按管理端基址拼接，联调环境若取不到文件请让服务端启用 OSS "
            "或配置公开基址");
}

std::string OssResourceUrlService::ResolveUrl(const std::string& url) const {
    // Other machines are asked over TLS only, whatever a server that stands behind a proxy believes of itself.
    const std::optional<Url> whole = Url::Parse(url);
    // What follows the scheme is kept from the colon on. This comes before the next test, which
    // would let the address through unchanged.
    if (whole && whole->scheme == "http" && !whole->IsLoopback()) return "https" + url.substr(url.find(':'));
    if (EqualsIgnoreCase(FirstCharacters(url, 4), "http") || question.baseUrl.empty()) return url;
    return WithoutEndingSlashes(question.baseUrl) + (url.starts_with('/') ? "" : "/") + url;
}

// The question stays, so the same object can be loaded again.
void OssResourceUrlService::Clear() {
    entryByFileName.clear();
    folder = {};
    expiresAtRealtime = 0;
    loaded = lastLoadSucceeded = false;
}

bool OssResourceUrlService::HasExpiredEntries(double seconds) const {
    // With an end at 110 and the clock at 100, a margin of 5 is still good and one of 10 is not.
    return expiresAtRealtime > 0 && Now(Clock::Real) + seconds >= expiresAtRealtime;
}

OssResourceUrlService::Resolved OssResourceUrlService::Resolve(std::string_view fileName) const {
    const auto entry = entryByFileName.find(FileNameOf(fileName));
    // Looked up before the expiry is tested, so an unlisted file is Missing even in an expired
    // directory.
    if (entry == entryByFileName.end()) return {};
    if (HasExpiredEntries()) return {OssUrlResolveResult::Expired, ""};
    return {OssUrlResolveResult::Found, entry->second};
}

void OssResourceUrlService::LogEntries(std::string_view tag, size_t maxCount) const {
    const std::string title = tag.empty() ? "映射" : Format("映射（{0}）", tag);
    if (IsEmpty()) return OssLog::Log(Format("{0}为空（渠道目录 {1} 未返回任何已启用资源）", title, folder.folderPath));
    std::string lines = Format("{0} {1} 条（目录 {2}）:", title, EntryCount(), folder.folderPath);
    size_t shown = 0;
    for (const auto& [name, url] : entryByFileName) {
        if (shown == maxCount) break;
        lines += "\n  " + name + "\n    -> " + WithoutQuery(url);
        ++shown;
    }
    // Says how many were cut off by maxCount, so that a short list is not taken for the whole.
    if (shown < EntryCount()) lines += Format("\n  ...（省略 {0} 条）", EntryCount() - shown);
    OssLog::Log(lines);
}

}  // namespace Boot
