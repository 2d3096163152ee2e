/*
 * Runs the start as one chain of coroutines: the file addresses are fetched, the version manifest
 * is judged, the catalog is updated, the probe keys are downloaded, and the next scene is loaded.
 * Only the outcome Continue lets the chain reach its end; the others leave a message on the
 * screen. The catalog check begins beside the manifest request and is picked up later by
 * UpdateCatalog, which shares the deadline preparedBy with the downloads. Apart from the chain,
 * WatchRequests logs in each frame how the requests reported by the bridge have ended.
 */
#include "boot/UpdateScene.h"

#include "assets/Catalog.h"
#include "boot/CatalogRemoteUrlBridge.h"
#include "boot/GameServer.h"
#include "boot/StartLanguage.h"
#include "boot/Utility.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"
#include "net/Url.h"

namespace Boot {

static constexpr const char* NetworkTrouble = "网络请求失败";
static constexpr const char* TooSlow = "文件服务器太慢，不再等待";
static constexpr double LongestWatch = 60;       // seconds
static constexpr double LongestPreparation = 5;  // for all that the file server gives; then the game goes on without

static Catalog& TheCatalog() {
    return Application::Current().Service<Catalog>();
}

void UpdateScene::OnCreated() {
    // Comes first, so that the messages of the later steps can already be translated.
    UseSavedLanguage();
    // A system without a name in the table leaves the field's own value in force.
    if (const std::string name = Utility::GetPlatformName(); !name.empty()) platform = name;
    const GameServer& server = GameServer::Current();
    auto& directory = OssResourceUrlBootstrap::Current().settings;
    // The field serverBaseUrl counts only while the game server has no address of its own.
    directory.baseUrl = server.address.empty() && !serverBaseUrl.empty() ? serverBaseUrl : server.Profile().httpUrl;
    directory.channel = EnumName(channelType);
    directory.platform = platform;
    directory.version = version;
    auto& bridge = CatalogRemoteUrlBridge::Current();
    bridge.StrictMode = strictMode;
    bridge.WebRequestObserved.Add({this, &UpdateScene::OnWebRequestObserved});
}

// ---- The way to the next scene

Task UpdateScene::Run() {
    try {
        // False means that a message is already on the screen, so nothing is left to do here.
        if (co_await Prepare()) Application::Current().scenes.Load(NextScene);
    } catch (const std::exception& failed) {
        Log::Error("[UpdateCheck] 启动流程异常: {}", failed.what());
        screen->ShowMessage(Translated(NetworkTrouble));
    }
}

TaskOf<bool> UpdateScene::Prepare() {
    // Begun before the warm-up and awaited after it, so that the two can overlap. A failure is
    // only logged, and the version check still runs.
    const Operation initialising = TheCatalog().Initialise();  // needs no server
    co_await WarmUpOssResourceUrls();
    co_await initialising.Wait();
    if (!initialising.Succeeded()) Log::Error("Catalog 初始化失败: {}", initialising.Error());
    if (co_await CheckVersionUpdateAsync() != VersionUpdateOutcome::Continue) co_return false;
    // The time is counted from here, so a slow version check takes nothing from it. If the catalog
    // needs 3 of the 5 seconds, 2 are left for all downloads together.
    preparedBy = Now(Clock::Unscaled) + LongestPreparation;
    co_await UpdateCatalog();
    co_await ProbeRemoteDownloads();
    co_return true;
}

Task UpdateScene::WarmUpOssResourceUrls() {
    co_await OssResourceUrlBootstrap::Current().WarmUpWithRetryAsync(warmUpRetryCount, warmUpRetryInterval);
    const auto& directory = CatalogRemoteUrlBridge::Current().Service();
    std::string line = Format("[AddrProbe] OSS 链接映射就绪：{0} 条", directory->EntryCount());
    // An empty directory is only logged. Whether the start goes on is settled by
    // CheckVersionUpdateAsync, which needs the manifest's link.
    if (directory->IsEmpty())
        line += Format(
            "（为空：严格模式下远端资源会解析失败并触发 DownloadFailed 事件。请检查channel={0}, platform={1}, "
            "version={2} 对应目录是否已上传并启用）",
            EnumName(channelType), platform, version);
    Log::Info(line);
    directory->LogEntries("探针", 30);
}

TaskOf<VersionUpdateOutcome> UpdateScene::CheckVersionUpdateAsync() {
    const auto [result, url] = OssResourceUrlBootstrap::TryResolve(VersionUpdateClient::ManifestFileName);
    // Without a link nothing can be learned about this version, so the start stops before the
    // catalog is asked for updates.
    if (result != OssUrlResolveResult::Found) {
        Log::Error("[UpdateCheck] 渠道目录未下发 update.json 的链接（未上传 / 目录未启用 / 链接已过期），视为请求失败");
        screen->ShowMessage(Translated(NetworkTrouble));
        co_return VersionUpdateOutcome::NetworkError;
    }
    const std::string address = url;
    // The handle is kept in the member instead of being awaited, and UpdateCatalog takes it from
    // there once the version has passed.
    catalogCheck = TheCatalog().CheckForUpdates();  // at the same time
    const VersionUpdateClient::Answer answer = co_await VersionUpdateClient::GetManifest(address);
    const VersionUpdateOutcome outcome = VersionUpdateClient::Resolve(answer.manifest);
    switch (outcome) {
        case VersionUpdateOutcome::Continue:
            break;
        case VersionUpdateOutcome::NetworkError:
            Log::Error("[UpdateCheck] update.json 请求失败：{}\n  {}", WithoutQuery(address), answer.error);
            screen->ShowMessage(Translated(NetworkTrouble));
            break;
        case VersionUpdateOutcome::Maintenance:
            // Resolve answers Maintenance only when the manifest and this section exist, so both
            // can be dereferenced. AppUpdate promises the same for the update section.
            Log::Info("[UpdateCheck] 维护中：{}", answer.manifest->maintenance->message);
            screen->ShowMessage(answer.manifest->maintenance->message);
            break;
        case VersionUpdateOutcome::AppUpdate:
            // Stored before the message appears, because the button reads the link from the member
            // when it is tapped.
            updateUrl = Trim(answer.manifest->update->url);
            Log::Info("[UpdateCheck] 发现新版本：{} -> {}", answer.manifest->update->message, WithoutQuery(updateUrl));
            screen->ShowMessage(answer.manifest->update->message, [this] { OnBtnGoClicked(); });
            break;
    }
    co_return outcome;
}

// Uses nothing of the scene and owns its handle, so it can go on after UpdateCatalog has stopped
// waiting. No names at all mean a failed check; an empty list means that there is nothing to
// update.
static Task BringCatalog(AssetHandle<std::vector<std::string>> check) {
    co_await check.Wait();
    const auto names = check.Result();
    Log::Info("Catalog 检查完成 Status={} 更新数量: {}", EnumName(check.Status()), names ? names->size() : 0);
    if (!names) co_return Log::Error("Catalog 检查失败: {}", check.Error());
    if (names->empty()) co_return;
    const Operation update = TheCatalog().UpdateCatalogs(*names);
    co_await update.Wait();
    if (update.Succeeded())
        Log::Info("Catalog 已更新，资源将在首次加载时自动下载");
    else
        Log::Error("Catalog 更新失败: {}", update.Error());
}

// What comes too late for this run goes on coming, and is on the device for the next one.
Task UpdateScene::UpdateCatalog() {
    // Started on the application and not on this component, as the work may outlast the wait
    // below. The exchange leaves an empty handle in the member.
    const TaskHandle bringing = Application::Current().Start(BringCatalog(std::exchange(catalogCheck, {})));
    co_await Until([&] { return !bringing.Running() || Now(Clock::Unscaled) >= preparedBy; });
    if (bringing.Running()) Log::Error("Catalog 更新失败: {}", TooSlow);
}

// ---- What the game wants on the device before it begins

Task UpdateScene::ProbeRemoteDownloads() {
    // Empty keys are removed from the field itself, so ProbeLoadFirstKey can take the front one
    // without a test.
    std::erase(probeKeys, "");
    if (probeKeys.empty()) co_return Log::Info("[AddrProbe] 未配置 probeKeys，跳过下载探针");
    bool missing = false;
    // The keys come one after another under the common deadline. When the first has used up the
    // time, a later one that needs the server is given up as soon as its size is known.
    for (const std::string& key : probeKeys) {
        co_await LogDownloadSize(key, "探测前");
        Operation download = TheCatalog().DownloadDependencies(key);
        // Zero lets the first look at an unfinished download write a line at once; further lines
        // come at least half a second apart.
        double nextLog = 0;
        const auto watched = [&] {
            const bool needsServer = download.TotalBytes() > 0;  // what is on the device needs only a moment
            if (download.Done() || (needsServer && Now(Clock::Unscaled) >= preparedBy)) return true;
            if (Now(Clock::Real) >= nextLog) {
                Log::Info("[AddrProbe] {} 下载中 {:.1f}% ({}/{} bytes)", key, download.Progress() * 100,
                          download.ReceivedBytes(), download.TotalBytes());
                nextLog = Now(Clock::Real) + 0.5;
            }
            return false;
        };
        co_await Until(watched);
        // A download that is not done here was ended by the deadline, and has no error of its own
        // to log.
        if (download.Succeeded())
            Log::Info("[AddrProbe] {} 依赖下载完成", key);
        else
            Log::Error("[AddrProbe] {} 依赖下载失败: {}", key, download.Done() ? download.Error() : TooSlow);
        missing |= !download.Succeeded();
        download.Release();
        co_await LogDownloadSize(key, "探测后");
    }
    // One failed key is enough to skip the trial load, even when the first key itself has arrived.
    if (probeLoadAsset && !missing) co_await ProbeLoadFirstKey();
}

// The strings are taken by value, so that the coroutine owns them across its wait.
Task UpdateScene::LogDownloadSize(std::string key, std::string phase) {
    const auto size = TheCatalog().DownloadSize(key);
    co_await size.Wait();
    if (const auto bytes = size.Result())
        Log::Info("[AddrProbe] {} {}待下载 {} bytes（0 表示已缓存/本地）", key, phase, *bytes);
    else
        Log::Error("[AddrProbe] {} 查询下载量失败: {}", key, size.Error());
}

// The result is only logged, so a failed load does not keep the next scene from coming.
Task UpdateScene::ProbeLoadFirstKey() {
    auto asset = TheCatalog().Load<AnyAsset>(probeKeys.front());
    co_await asset.Wait();
    if (asset.Succeeded())
        Log::Info("[AddrProbe] {} 加载成功", probeKeys.front());
    else
        Log::Error("[AddrProbe] {} 加载失败: {}", probeKeys.front(), asset.Error());
    asset.Release();
}

// ---- When it cannot go on

void UpdateScene::OnBtnGoClicked() {
    if (updateUrl.empty()) return;
    Log::Info("[UpdateCheck] 跳转版本更新地址：{}", WithoutQuery(updateUrl));
    const std::optional<Url> url = Url::Parse(updateUrl);
    // The device is asked to open only a store link or a URL that parses as http or https. With
    // any other scheme, such as "file", OpenLink is not reached, and the last line logs that case
    // apart from a link the system did not open.
    const bool isSafe = Device::IsStoreLink(updateUrl) || (url && (url->scheme == "https" || url->scheme == "http"));
    if (isSafe && Device::Current().OpenLink(updateUrl)) return;
    Log::Error(isSafe ? "[UpdateCheck] 系统没有打开更新地址" : "[UpdateCheck] 只打开网页和应用商店");
}

// ---- The catalog's requests, for the log

void UpdateScene::OnWebRequestObserved(const std::shared_ptr<CatalogRequest>& request) {
    Log::Info("[AddrProbe] 请求开始 {}", WithoutQuery(request->url));
    // The URL is copied because the request's own can change while it runs; WatchRequests compares
    // the two and logs the newer one as well.
    inFlightRequests.push_back({request, request->url, Now(Clock::Real)});
}

void UpdateScene::WatchRequests() {
    std::erase_if(inFlightRequests, [now = Now(Clock::Real)](const InFlightRequest& seen) {
        const CatalogRequest& request = *seen.request;
        const std::string url = WithoutQuery(seen.url), present = WithoutQuery(request.url);
        // Looked at before the age, so a request that is found done after more than a minute is
        // still logged with its result.
        if (request.done) {
            Log::Info("[AddrProbe] 请求结束 code={} bytes={} cost={:.0f}ms result={} error={}\n  {}{}", request.status,
                      request.bytes, (now - seen.startTime) * 1000, request.result, request.error, url,
                      seen.url == request.url ? "" : "\n  -> " + present);
            return true;
        }
        // A request seen at 100 s and still running at 160 s is dropped. Only the watching ends;
        // the request itself is left alone.
        if (now - seen.startTime < LongestWatch) return false;
        Log::Warning("[AddrProbe] 请求 {:.0f}s 未结束，放弃跟踪\n  {}", LongestWatch, url);
        return true;
    });
}

REGISTER(UpdateScene)

}  // namespace Boot
