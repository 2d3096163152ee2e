#pragma once
#include "DadaZARA.Content/RopeContentClient.h"

namespace DadaZARA {

// Gets the two files of one level for a RopeContentClient, and verifies them wherever they come from.
class FetchJob {
public:
    FetchJob(RopeContentClient& client, const RopePublishedEntry& entry) : client(client), entry(entry) {}
    // The same for two entries that name the same files.
    static std::string KeyOf(const RopePublishedEntry& entry);

    engine::TaskOf<RopeContentLoadResult> Run();

private:
    using LevelFiles = RopeContentCache::LevelFiles;

    std::optional<LevelFiles> ReadPackaged() const;
    engine::TaskOf<RopeContentLoadResult> RunRemote();
    engine::TaskOf<RopeContentLoadResult> Attempt();
    RopeContentLoadResult ValidateAndBuild(const LevelFiles& files, RopeContentSource source);

    RopeContentClient& client;
    const RopePublishedEntry& entry;
    // Of the last verification: the files were the manifest's own, so that no other copy of them would do better.
    bool authentic = false;
};

// "what：reason", or the first alone.
std::string Because(const std::string& what, const std::string& reason);

}  // namespace DadaZARA
