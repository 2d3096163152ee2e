#pragma once
#include <set>

#include "DadaZARA.Levels/Published/RopePublishedContent.h"
#include "storage/Files.h"

namespace DadaZARA {

// What the device keeps of one series, in a folder of its own: manifests, the player's progress, and for each level a
// folder "n12" with its two files.
class RopeContentCache {
public:
    static constexpr std::string_view ProgressFileName = "progress.json";

    explicit RopeContentCache(const std::string& folder);
    const std::string& Root() const { return root; }

    // ---- Levels
    struct LevelFiles {
        std::string layout, solution;
    };
    std::optional<LevelFiles> Read(const RopePublishedEntry& entry) const;
    bool Write(const RopePublishedEntry& entry, const LevelFiles& level, std::string& error);
    void Touch(const RopePublishedEntry& entry);  // it has just been used
    void Delete(const RopePublishedEntry& entry);
    // Deletes the files that were used longest ago, until there are fewer than `maxFiles`. `spared` are names in lower
    // case; they don't count, nor do manifests and progress.
    void EnforceBudget(int maxFiles, int64_t maxBytes, const std::set<std::string>& spared);

    // ---- Manifests
    // By revision; empty for one that cannot be read. The error is for a folder that is there and cannot be listed.
    std::vector<std::string> ReadManifests(std::string& error) const;
    void WriteManifest(const RopePublishedManifest& manifest);

    // ---- Progress. A file that cannot be read is put aside, so that the next write does not destroy it
    std::set<int> ReadProgress();
    bool WriteProgress(std::string_view seriesId, const std::set<int>& completed);

private:
    std::string root;
    engine::Files files;
};

}  // namespace DadaZARA
