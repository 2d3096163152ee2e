/*
 * Fetches the version manifest and draws one outcome from it. GetManifest turns a blank link, a
 * failed request and unreadable content into an answer with an error and no manifest. Resolve
 * takes a missing manifest as a network error, so its caller can pass the answer on without a
 * test.
 */
#include "boot/VersionUpdate.h"

#include "boot/OssResourceUrlService.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Json.h"
#include "net/Network.h"

namespace Boot::VersionUpdateClient {

TaskOf<Answer> GetManifest(std::string url) {
    const auto failed = [](std::string error) { return Answer{std::nullopt, std::move(error)}; };
    if (IsBlank(url)) co_return failed("update.json 链接为空（渠道目录未下发）");
    Log::Info("[UpdateCheck] 请求版本更新配置: {}", WithoutQuery(url));
    const HttpAnswer answer = co_await Fetch({.url = url,
                                              .headers = {{"User-Agent", OssResourceListClient::UserAgent}},
                                              .totalSeconds = TimeoutSeconds,
                                              .redirects = 3});
    if (answer.outcome != HttpOutcome::Success) co_return failed(Format("HTTP {0} {1}", answer.status, answer.error));
    if (IsBlank(answer.body)) co_return failed("update.json 内容为空");
    std::optional<VersionUpdateManifest> manifest;
    std::string error;
    if (!ReadJsonText(answer.body, manifest, error)) co_return failed("update.json 解析失败: " + error);
    // Text that was read without an error can still have left no manifest, and that counts as
    // empty content.
    if (!manifest) co_return failed("update.json 内容为空");
    co_return Answer{std::move(manifest), ""};
}

VersionUpdateOutcome Resolve(const std::optional<VersionUpdateManifest>& manifest) {
    if (!manifest) return VersionUpdateOutcome::NetworkError;
    // Asked before the update: when both sections have their status set, the player sees the
    // maintenance message and is not sent to a new version.
    if (manifest->maintenance && manifest->maintenance->status) return VersionUpdateOutcome::Maintenance;
    if (manifest->update && manifest->update->status) return VersionUpdateOutcome::AppUpdate;
    return VersionUpdateOutcome::Continue;
}

}  // namespace Boot::VersionUpdateClient
