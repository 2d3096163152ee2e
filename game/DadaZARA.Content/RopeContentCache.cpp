/*
 * Stores the levels, manifests and completed numbers of one series as plain files below a single
 * folder. A level file carries its time of last use as its modification time: a write or a touch
 * stamps it, and the budget sweep sorts by that stamp and deletes from the old end. Manifests and
 * progress lie in the same folder but are left out of the sweep.
 */
#include "DadaZARA.Content/RopeContentCache.h"

#include <filesystem>

#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Json.h"
#include "core/formats/Unicode.h"

namespace DadaZARA {

namespace fs = std::filesystem;
using namespace RopePublishedContract;

namespace {

struct RopeProgressFile {
    int schema = 0;
    std::string seriesId;
    std::vector<int> completed;
    DESCRIBE(RopeProgressFile, engine::Record, schema, seriesId, completed)
};

// Files refuses any name that would leave the folder.
std::array<std::string, 2> NamesOf(const RopePublishedEntry& entry) {
    return {engine::Format("n{0}/{1}", entry.Number, entry.LayoutFile),
            engine::Format("n{0}/{1}", entry.Number, entry.SolutionFile)};
}

// The name must be in lower case already. Matching just the start of the progress name also covers
// "progress.json.damaged", the copy that ReadProgress puts aside.
bool IsBookkeeping(std::string_view name) {
    return name == LatestPointerName || name.starts_with(RopeContentCache::ProgressFileName) ||
           name.starts_with(ManifestPrefix);
}

}  // namespace

// `files` is built from the member `root`, so `root` must stay declared before it. The absolute
// path keeps the cache in place if the working directory changes later.
RopeContentCache::RopeContentCache(const std::string& folder) : root(fs::absolute(folder).string()), files(root) {}

std::optional<RopeContentCache::LevelFiles> RopeContentCache::Read(const RopePublishedEntry& entry) const {
    const auto names = NamesOf(entry);
    auto layout = files.Read(names[0]), solution = files.Read(names[1]);
    // Half a level counts as none, so a caller never gets a layout without its solution.
    if (!layout || !solution) return std::nullopt;
    return LevelFiles{std::move(*layout), std::move(*solution)};
}

bool RopeContentCache::Write(const RopePublishedEntry& entry, const LevelFiles& level, std::string& error) {
    const auto names = NamesOf(entry);
    if (!files.Write(names[0], level.layout) || !files.Write(names[1], level.solution)) {
        error = engine::Format("写 cache 失败：{0}", fs::path(names[0]).parent_path().string());
        return false;
    }
    Touch(entry);
    return true;
}

void RopeContentCache::Touch(const RopePublishedEntry& entry) {
    for (const std::string& name : NamesOf(entry)) files.SetWrittenAt(name, engine::UtcNow());
}

void RopeContentCache::Delete(const RopePublishedEntry& entry) {
    for (const std::string& name : NamesOf(entry)) files.Delete(name);
}

void RopeContentCache::EnforceBudget(int maxFiles, int64_t maxBytes, const std::set<std::string>& spared) {
    struct Kept {
        fs::file_time_type usedAt;
        fs::path path;
        int64_t size;
    };
    std::vector<Kept> kept;
    int64_t bytes = 0;
    std::error_code listing, ignored;
    // Stepping with an error code instead of ++ keeps a failed listing from throwing; the walk
    // ends there and the budget applies to what was found so far.
    for (fs::recursive_directory_iterator file(root, listing), end; !listing && file != end; file.increment(listing)) {
        const std::string name = engine::ToLower(file->path().filename().string());
        if (!file->is_regular_file(ignored) || IsBookkeeping(name) || spared.contains(name)) continue;
        kept.push_back({file->last_write_time(ignored), file->path(), static_cast<int64_t>(file->file_size(ignored))});
        bytes += kept.back().size;
    }

    std::ranges::sort(kept, std::greater(), &Kept::usedAt);
    // The newest come first, so the back is the one to drop. The two limits differ at their edge:
    // with maxFiles 5, five files shrink to four, while a total of exactly maxBytes may stay.
    for (; !kept.empty() && (std::ssize(kept) >= maxFiles || bytes > maxBytes); kept.pop_back()) {
        fs::remove(kept.back().path, ignored);
        bytes -= kept.back().size;
    }
}

std::vector<std::string> RopeContentCache::ReadManifests(std::string& error) const {
    std::error_code opening;
    // The folder is opened just for its error code. A missing folder is normal before the first
    // write and gives an empty list without an error.
    if (const fs::directory_iterator folder(root, opening);
        opening && opening != std::errc::no_such_file_or_directory) {
        error = engine::Format("读取缓存 manifest 失败：{0}", opening.message());
        return {};
    }
    std::vector<std::string> manifests;
    for (const std::string& name : files.List("", std::string(ManifestPrefix) + "*.json"))
        manifests.push_back(files.Read(name).value_or(""));
    return manifests;
}

void RopeContentCache::WriteManifest(const RopePublishedManifest& manifest) {
    // The pointer is written last, and not at all if the manifest failed, so it does not name a
    // file that was never stored.
    if (files.Write(ManifestFileName(manifest.Revision), manifest.ToJson()))
        files.Write(LatestPointerName, manifest.PointerJson());
}

std::set<int> RopeContentCache::ReadProgress() {
    if (!files.Exists(ProgressFileName)) return {};
    RopeProgressFile progress;
    std::string error;
    // A file that exists but yields no text is parsed as "" and so takes the same way as broken
    // JSON or another schema.
    if (!engine::ReadJsonText(files.Read(ProgressFileName).value_or(""), progress, error) || progress.schema != 1) {
        const std::string aside = std::string(ProgressFileName) + ".damaged";
        engine::Log::Warning("[DadaZARA] 进度文件无法读取，已另存为 {}", aside);
        files.Rename(ProgressFileName, aside);
        return {};
    }
    std::erase_if(progress.completed, [](int number) { return number < 1; });
    return {progress.completed.begin(), progress.completed.end()};
}

bool RopeContentCache::WriteProgress(std::string_view seriesId, const std::set<int>& completed) {
    const RopeProgressFile progress{1, std::string(seriesId), {completed.begin(), completed.end()}};
    return files.Write(ProgressFileName, engine::WriteJson(progress).Print());
}

}  // namespace DadaZARA
