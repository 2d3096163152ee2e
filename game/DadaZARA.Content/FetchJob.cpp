/*
 * Loads one published level from the first place that has a valid copy: the files packaged with
 * the game, the cache, then the network. Each copy goes through ValidateAndBuild, which compares
 * hashes before it decodes and parses, and then holds the level against its manifest entry and the
 * game's board catalog. It leaves in `authentic` whether the bytes were the manifest's own, and
 * the callers use that to decide if another copy is worth trying. Client and entry are held by
 * reference, so both must outlive the running task.
 */
#include "DadaZARA.Content/FetchJob.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "net/LostLine.h"

namespace DadaZARA {

using engine::Format;
using engine::TaskOf;
using namespace RopePublishedContract;
using enum RopeContentErrorKind;

namespace {

constexpr auto Failure = RopeContentLoadResult::Failure;

// What is wrong between a level that has been read, its entry and this game.
std::optional<RopeContentLoadResult> Mismatch(const RopePublishedLevel& level, const RopePublishedEntry& entry,
                                              const RopeContentCatalog* catalog) {
    // The first difference found is the one reported. What needs only the level and its entry
    // comes first; the board is looked up after that, and the full validation comes last because
    // it needs the board.
    const RopeLayoutV2& layout = level.Layout;
    if (layout.ContentHash != entry.ContentHash) return Failure(Hash, "布局 canonical contentHash 与 manifest 不一致");
    if (layout.Ropes.empty()) return Failure(Validation, "布局没有非空 ropes");
    if (level.Solution.SolutionId != entry.SolutionRef || level.Solution.Difficulty != entry.Difficulty)
        return Failure(Validation, "解法身份与 manifest 不一致");

    if (!catalog) return Failure(Validation, "缺少随包内容目录，无法绑定 board pin");
    std::string error;
    const auto board = catalog->TryGetBoard(entry.BoardId, entry.BoardRevision, error);
    // Has a kind of its own, because here the game lacks the content while the level itself may be
    // fine.
    if (!board)
        return Failure(UnknownBoard,
                       Format("未知 board {0} R{1}：需要内容更新（{2}）", entry.BoardId, entry.BoardRevision, error));
    if (board->GameplayHash() != entry.GameplayHash)
        return Failure(Validation, "随包 board pin 与 manifest gameplayHash 不一致");

    if (RopePublishedIdentity::FromLayout(layout) != RopePublishedIdentity::FromEntry(entry) ||
        layout.RulesVersion != entry.RulesVersion || layout.PhysicsProfileId != entry.PhysicsProfileId ||
        layout.DifficultyBand != entry.Difficulty || layout.SolutionRef != entry.SolutionRef)
        return Failure(Validation, "布局身份字段与 manifest 不一致");
    const auto report =
        layout.Validate(RopeLayoutValidationContext::ForGame(*board, RopeLayoutValidationMode::Published));
    if (!report.Ok()) return Failure(Validation, "发布布局严格校验失败：" + report.JoinedErrors());
    return std::nullopt;
}

}  // namespace

std::string Because(const std::string& what, const std::string& reason) {
    return reason.empty() ? what : what + "：" + reason;
}

std::string FetchJob::KeyOf(const RopePublishedEntry& entry) {
    // The separators keep neighbouring values apart: 1 and 23 give 1|23, while 12 and 3 give 12|3.
    return Format("{0}|{1}|{2}|{3}|{4}|{5}", entry.Number, entry.LayoutId, entry.LayoutRevision, entry.ContentHash,
                  entry.LayoutFileSha256, entry.SolutionFileSha256);
}

TaskOf<RopeContentLoadResult> FetchJob::Run() {
    // Stands as the result when neither the package nor the cache has the files and there is no
    // remote to ask.
    RopeContentLoadResult last = Failure(NotDownloaded, "");
    if (const auto files = ReadPackaged()) {
        last = ValidateAndBuild(*files, RopeContentSource::Packaged);
        if (last.Success) co_return last;
    }

    std::string cacheProblem = client.cache ? "" : "未配置 cache 根目录";
    if (const auto files = client.cache ? client.cache->Read(entry) : std::nullopt) {
        last = ValidateAndBuild(*files, RopeContentSource::Cache);
        if (last.Success) {
            client.cache->Touch(entry);
            ++client.CacheHitCount;
            co_return last;
        }
        ++client.ValidationFailureCount;
        // A good copy stays for the day when the game can play it.
        if (authentic) co_return last;
        // Only a copy whose bytes are not the manifest's gets here. With it gone, the download can
        // put a fresh one in its place.
        client.cache->Delete(entry);
        cacheProblem = last.Error;
    }

    if (!client.HasRemote()) co_return Failure(last.ErrorKind, Because("该关卡尚未下载", cacheProblem));
    co_return co_await RunRemote();
}

std::optional<FetchJob::LevelFiles> FetchJob::ReadPackaged() const {
    std::string error;
    auto layout = client.packaged.TryRead(entry.LayoutFile, error);
    auto solution = client.packaged.TryRead(entry.SolutionFile, error);
    // One file without the other counts as not packaged. The error is dropped, since Run then
    // simply goes on to the cache.
    if (!layout || !solution) return std::nullopt;
    return LevelFiles{std::move(*layout), std::move(*solution)};
}

TaskOf<RopeContentLoadResult> FetchJob::RunRemote() {
    const int limit = client.options.RetryLimit;
    engine::Tries tries(limit);
    while (true) {
        // A download can fail before anything is verified, and the value of the previous try would
        // then decide about this one.
        authentic = false;
        const RopeContentLoadResult result = co_await Attempt();
        if (result.Success) co_return result;
        // Lost connections and damaged bytes may turn out better next time. Authentic bytes that
        // do not parse or fit would fail the same way again, so with those only a failed cache
        // write is worth another try.
        const bool mayPass = !authentic || result.ErrorKind == Cache;
        // The value given to Again grows with the tries made: 0.25 at 1, 1.0 at 4, and 2.0 from 8
        // on. When trying again is pointless, Again is not called at all.
        if (!mayPass || !co_await tries.Again(std::min(0.25 * tries.Made(), 2.0)))
            co_return Failure(result.ErrorKind, Because(Format("下载失败（重试上限 {0}）", limit), result.Error));
    }
}

TaskOf<RopeContentLoadResult> FetchJob::Attempt() {
    const RopeContentClientOptions& options = client.options;
    auto layout = co_await client.Get(entry.LayoutFile, options.MaxLayoutBytes);
    if (layout.kind != None) co_return Failure(layout.kind, layout.error);
    auto solution = co_await client.Get(entry.SolutionFile, options.MaxSolutionBytes);
    if (solution.kind != None) co_return Failure(solution.kind, solution.error);

    const LevelFiles files{std::move(layout.bytes), std::move(solution.bytes)};
    // Verified before it is written, so bytes that fail here never reach the cache.
    const RopeContentLoadResult result = ValidateAndBuild(files, RopeContentSource::Remote);
    if (!result.Success || !client.cache) co_return result;
    // A level that cannot be stored fails the attempt although it is valid; RunRemote knows this
    // kind and may try again.
    if (std::string error; !client.cache->Write(entry, files, error)) co_return Failure(Cache, error);
    client.cache->EnforceBudget(options.MaxCacheFiles, options.MaxCacheBytes, client.protectedFiles);
    co_return result;
}

// No parser sees a byte before the hashes have been compared.
RopeContentLoadResult FetchJob::ValidateAndBuild(const LevelFiles& files, RopeContentSource source) {
    // Run may verify several copies in turn, so the answer for the one before must not linger when
    // this one is empty or damaged.
    authentic = false;
    if (files.layout.empty()) return Failure(NotFound, "布局文件为空");
    if (files.solution.empty()) return Failure(NotFound, "解法文件为空");
    if (Sha256Hex(files.layout) != entry.LayoutFileSha256 || Sha256Hex(files.solution) != entry.SolutionFileSha256)
        return Failure(Hash, "文件实际 SHA 与 manifest 不一致");

    // Set ahead of the checks below, because their failures lie with the manifest or the game and
    // fetching the same bytes again would not cure them.
    authentic = true;
    if (entry.LayoutFile != LayoutFileName(entry.LayoutFileSha256) ||
        entry.SolutionFile != SolutionFileName(entry.SolutionFileSha256))
        return Failure(Validation, "manifest 文件路径不是规范 content-addressed 名称");
    std::string error;
    // The size limits are passed here as well, since packaged and cached copies do not come
    // through Get.
    if (!TryReadUtf8Strict(files.layout, client.options.MaxLayoutBytes, error) ||
        !TryReadUtf8Strict(files.solution, client.options.MaxSolutionBytes, error))
        return Failure(Utf8, error);
    auto layout = RopeLayoutV2Json::TryDeserialize(files.layout, error);
    // Parsed only if the layout was, so the one check below covers both and `error` belongs to the
    // first that failed.
    auto solution = layout ? RopePublishedContent::TryParseSolutionIdentity(files.solution, error) : std::nullopt;
    if (!solution) return Failure(Parse, error);

    RopePublishedLevel level{std::move(*layout), std::move(*solution)};
    // Compared before the parts of the level are moved into the result, which would leave nothing
    // to compare.
    if (auto failure = Mismatch(level, entry, client.catalog.get())) return std::move(*failure);
    return {.Success = true,
            .Number = entry.Number,
            .Entry = entry,
            .Layout = std::move(level.Layout),
            .Solution = std::move(level.Solution),
            .Source = source,
            .CacheKey = entry.LayoutFileSha256,
            .ManifestRevision = client.manifest ? std::to_string(client.manifest->Revision) : "",
            .ContentHash = entry.ContentHash,
            .Identity = Format("{0}@R{1}:{2}", entry.LayoutId, entry.LayoutRevision, entry.ContentHash)};
}

}  // namespace DadaZARA
