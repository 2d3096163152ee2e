#include "DadaZARA.Scene/Host/RopePublishedLevels.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Assets.h"
#include "core/Log.h"

namespace DadaZARA {

using namespace engine;
using ReZazerove::GetText;

namespace {

constexpr double SettleSeconds = 3;  // longer than a dropped end and the ropes that it frees take

std::optional<RopePackagedContent::File> PackagedFile(const std::string& name) {
    const auto text = name.empty() ? nullptr : Application::Current().Service<Assets>().Load<std::string>(name);
    if (!text) return std::nullopt;
    return RopePackagedContent::File{name.substr(name.rfind('/') + 1), *text};
}

std::vector<RopePackagedContent::File> PackagedFiles(const std::vector<std::string>& names) {
    std::vector<RopePackagedContent::File> files;
    for (const std::string& name : names)
        if (auto file = PackagedFile(name)) files.push_back(std::move(*file));
    return files;
}

enum class Tuning { Published, OwnRetraction, Private };

Tuning TuningOf(const RopeWorld& world) {
    static const RopeSettings PublishedProfile = CreateRulesSettings(true);
    bool autoRetractDiffers = false;
    if (!world.Settings().PublishedEquivalentTo(PublishedProfile, world.Board(), autoRetractDiffers))
        return Tuning::Private;
    return autoRetractDiffers ? Tuning::OwnRetraction : Tuning::Published;
}

RopePublishedIdentity IdentityOf(const RopeRuntimeSession& session) {
    return RopePublishedIdentity::FromLayout(*session.CurrentLayout());
}

}  // namespace

// ---- The client

void RopePublishedLevels::InitializePublishedContent() {
    if (!host.UsePublishedContent) {
        status = "未启用正式编号内容";
        return;
    }
    if (host.PublishedAllowRemote && !host.PublishedBaseUrl.empty()) {
        baseUrl = RopeContentClient::TryNormalizeBaseUrl(host.PublishedBaseUrl, error).value_or("");
        if (baseUrl.empty()) Log::Warning("[DadaZARA] {}", error);
    }
    MakeClient();
    status = Format(GetText("已配置正式编号内容（{0}）"), baseUrl.empty() ? GetText("仅随包/缓存") : GetText("可远端"));
    if (host.PublishedAutoLoadOnStart) LoadPublished(host.PublishedStartNumber);
}

void RopePublishedLevels::MakeClient() {
    const RopeContentClientOptions options{
        .BaseUrl = baseUrl, .PrefetchAhead = PrefetchAhead(), .ExpectedSeriesId = SeriesId()};
    RopePackagedContent packaged{PackagedFile(host.PublishedManifest), PackagedFiles(host.PublishedLayoutFiles),
                                 PackagedFiles(host.PublishedSolutionFiles)};
    client = std::make_unique<RopeContentClient>(host.ResolveCatalog(), options, std::move(packaged),
                                                 BuildPublishedCacheRoot());
    protectedNumbers.clear();
}

std::string RopePublishedLevels::SeriesId() const {
    return host.ContentSeries.empty() ? std::string(RopePublishedContract::DefaultSeriesId) : host.ContentSeries;
}

std::string RopePublishedLevels::BuildPublishedCacheRoot() const {
    std::string name = SeriesId();
    std::erase_if(name, [](unsigned char letter) {
        return letter > 127 || !(std::isalnum(letter) || letter == '_' || letter == '-');
    });
    const std::string path =
        Format("{0}/{1}", host.PublishedCacheFolder.empty() ? DefaultCacheFolder : host.PublishedCacheFolder,
               name.empty() ? "default" : name.substr(0, 64));
    const auto& files = ReZazerove::Installation::Current().files;
    return files ? files->Path(path).value_or("") : "";
}

void RopePublishedLevels::ShutdownPublishedContent() {
    Abandon();
    client.reset();
    protectedNumbers.clear();
}

// ---- Loading

bool RopePublishedLevels::LoadPublished(int number) {
    if (!host.UsePublishedContent || (host.Session() && !client)) {
        status = error = GetText("正式编号内容未启用或未初始化");
    } else if (!host.Session()) {
        status = error = "Session 尚未建立；请先进入 Content 工作流";
    } else if (number < 1) {
        error = "编号必须 >= 1";
    } else {
        Abandon();
        loading = true;
        error.clear();
        status = Format(GetText("正在加载编号 {0}（随包/缓存/网络）"), number);
        load = host.Start(Load(number));
        return true;
    }
    return false;
}

bool RopePublishedLevels::RetryPublished() {
    return LoadPublished(failedNumber > 0    ? failedNumber
                         : currentNumber > 0 ? currentNumber
                                             : host.PublishedStartNumber);
}

bool RopePublishedLevels::LoadAheadPublished() {
    return client && client->HasRemote() &&
           LoadPublished(currentNumber > 0 ? currentNumber + 1 : host.PublishedStartNumber);
}

bool RopePublishedLevels::CheckPublishedUpdates() {
    return client && client->HasRemote() && client->RefreshManifest();
}

void RopePublishedLevels::CancelPublished() {
    Abandon();
    status = GetText("已取消加载");
}

void RopePublishedLevels::Abandon() {
    load.Stop();
    if (ticket != 0) client->Cancel(std::exchange(ticket, 0));
    loading = false;
    if (std::exchange(pendingApply, std::nullopt)) host.Session()->Cancel();
    UpdatePublishedProtection();
}

Task RopePublishedLevels::Load(int number) {
    if (host.IsContentWorkflowReady() && !host.ResolveCatalog()) {  // its download has failed
        co_await host.EnsureAssets();
        MakeClient();
    }
    const auto answer = std::make_shared<std::optional<RopeContentLoadResult>>();
    ticket = client->LoadPublished(number, [answer](const RopeContentLoadResult& result) { *answer = result; });
    co_await Until([&] { return answer->has_value(); });
    ticket = 0;
    lastResult = *answer;
    const RopeContentLoadResult& result = **answer;
    if (result.Success) co_await Until([&] { return host.Session()->StructureBlocked().empty(); }, SettleSeconds);

    loading = false;
    if (!result.Success) {
        failedNumber = result.Number;
        Fail(result.Error, result.ErrorKind == RopeContentErrorKind::NotDownloaded
                               ? GetText("该关卡尚未下载")
                               : GetText("加载失败（旧 world 与进度保留）"));
    } else if (std::string refusal; !Passes(refusal, [&] { Apply(result); })) {
        Fail(refusal, GetText(refusal));
    }
}

void RopePublishedLevels::Apply(const RopeContentLoadResult& result) {
    const RopePublishedEntry& entry = result.Entry;
    const auto catalog = host.ResolveCatalog();
    Demand(catalog != nullptr, "缺少随包内容目录");
    std::string reason;
    const auto board = catalog->TryGetBoard(entry.BoardId, entry.BoardRevision, reason);
    Demand(board != nullptr, "未知 board：需要内容更新（{0}）", reason);
    const auto listed = catalog->TryGetBoardEntry(entry.BoardId, entry.BoardRevision);
    Demand(listed.has_value(), "未知 board 目录项：需要内容更新");

    RopeRuntimeSession& session = *host.Session();
    const int serial = session.RequestApplyPublished(RopeBoardSetup::Of(board, *listed), result.Layout);
    Demand(serial > 0, "{0}", session.LastError);
    if (!session.IsBusy()) return FailBuild(session.LastError);
    pendingApply = RopePublishedApplyToken::FromEntry(entry, serial, result);
    UpdatePublishedProtection();
    status = Format(GetText("正在构造编号 {0}（临时 stage，尚未接管）"), entry.Number);
}

void RopePublishedLevels::NotifyContentError(const std::string& message) {
    if (pendingApply && !host.Session()->IsBusy()) FailBuild(message);
}

void RopePublishedLevels::FailBuild(const std::string& message) {
    Fail(message.empty() ? "正式内容构造失败" : message, GetText("加载失败（旧 world 与进度保留）"));
}

void RopePublishedLevels::Fail(std::string newError, std::string newStatus) {
    Log::Warning("[DadaZARA] {}", newError);
    pendingApply.reset();
    error = std::move(newError);
    status = std::move(newStatus);
    UpdatePublishedProtection();
    host.EnsureInitialContent();
}

// ---- Which level stands

void RopePublishedLevels::NotifyPublishedWorldPromoted(RopeWorld& world) {
    const RopeRuntimeSession& session = *host.Session();
    if (!client || !session.IsWorldCurrent(&world)) return;
    const RopePublishedIdentity identity = IdentityOf(session);
    auto token = std::exchange(pendingApply, std::nullopt);
    if (token && token->MatchesPromoted(session.LastPromotedRequestSerial(), identity)) {
        const std::string line = Format(GetText("编号 {0} 已接管 · {1}"), token->Number, SourceName(token->Result));
        return BindPublishedNumber(token->Number, std::move(token->Result), line);
    }
    const auto entries = Entries();
    const auto known = std::ranges::find(entries, identity, RopePublishedIdentity::FromEntry);
    if (session.CurrentIsPublished() && known != entries.end())
        return BindPublishedNumber(known->Number, std::nullopt,
                                   Format(GetText("编号 {0} 已恢复（正式 baseline）"), known->Number));
    currentNumber = 0;
    currentResult.reset();
    status = GetText("私有测试状态（结构/参数编辑，不计入正式完成进度）");
    UpdatePublishedProtection();
}

void RopePublishedLevels::BindPublishedNumber(int number, std::optional<RopeContentLoadResult> result,
                                              std::string newStatus) {
    currentNumber = number;
    currentResult = std::move(result);
    failedNumber = 0;
    status = std::move(newStatus);
    error.clear();
    UpdatePublishedProtection();
    StartPublishedPrefetch();
}

std::string RopePublishedLevels::SourceName(const std::optional<RopeContentLoadResult>& result) {
    if (!result) return "-";
    if (result->Source == RopeContentSource::Packaged) return GetText("随包");
    return result->Source == RopeContentSource::Cache ? GetText("缓存") : GetText("网络");
}

// ---- The neighbours of the current one

std::span<const RopePublishedEntry> RopePublishedLevels::Entries() const {
    if (!client || !client->Manifest()) return {};
    return client->Manifest()->Entries;
}

const RopePublishedEntry* RopePublishedLevels::TryGetPublishedEntry(int number) const {
    return Entries().empty() ? nullptr : client->Manifest()->Find(number);
}

int RopePublishedLevels::PublishedPreviousNumber() const {
    int previous = 0;
    for (const RopePublishedEntry& entry : Entries())
        if (entry.Number < currentNumber) previous = std::max(previous, entry.Number);
    return previous;
}

int RopePublishedLevels::PrefetchAhead() const {
    return std::clamp(host.PublishedPrefetchAhead, 0, 3);
}

std::vector<int> RopePublishedLevels::NumbersAhead() const {
    std::vector<int> numbers;
    const int last = currentNumber > 0 ? currentNumber + PrefetchAhead() : 0;
    for (int number = currentNumber + 1; number <= last && TryGetPublishedEntry(number); ++number)
        numbers.push_back(number);
    return numbers;
}

void RopePublishedLevels::UpdatePublishedProtection() {
    if (!client) return;
    for (const int number : std::exchange(protectedNumbers, {})) client->ReleaseNumberProtection(number);
    for (const int number : NumbersAhead()) protectedNumbers.insert(number);
    if (currentNumber > 0) protectedNumbers.insert(currentNumber);
    if (pendingApply) protectedNumbers.insert(pendingApply->Number);
    for (const int number : protectedNumbers) client->ProtectNumber(number);
}

void RopePublishedLevels::StartPublishedPrefetch() {
    const auto note = [this](const RopeContentLoadResult& result) {
        if (result.Success) prefetched.insert(result.Number);
    };
    for (const int number : NumbersAhead())
        if (!prefetched.contains(number)) client->LoadPublished(number, note);
}

// ---- Progress

bool RopePublishedLevels::MarkPublishedCompleted() {
    return Passes(error, [&] {
        Demand(client && currentNumber > 0, "没有已加载的正式编号");
        const RopeWorld* world = host.World();
        Demand(world, "当前 world 不是已接管世界，拒绝记录完成");
        Demand(world->AllRopesRetracted(), "尚未全部收绳完成，不能标记完成");
        Demand(TuningOf(*world) != Tuning::Private, "当前是私有调参状态（偏离正式 profile），不计入正式完成进度");
        Demand(client->MarkCompleted(currentNumber), "{0}", GetText("写进度失败"));
        status = Format(GetText("编号 {0} 已完成并保存进度"), currentNumber);
    });
}

std::vector<int> RopePublishedLevels::PublishedCompletedNumbers() const {
    return client ? client->CompletedNumbers() : std::vector<int>();
}

std::string RopePublishedLevels::PublishedTuningNotice() const {
    const Tuning tuning = host.UsePublishedContent && host.World() ? TuningOf(*host.World()) : Tuning::Published;
    if (tuning == Tuning::Published) return "";
    return tuning == Tuning::Private ? GetText("私有测试状态：当前参数已偏离正式 profile，不计入正式完成进度")
                                     : GetText("本机自动收绳选择与正式 profile 不同（不改写已发布数据）");
}

}  // namespace DadaZARA
