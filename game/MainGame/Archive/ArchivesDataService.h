#pragma once
#include "MainGame/Archive/ArchivesDataCache.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace MainGame {

// The archive of training videos. Nothing is fetched before its screen asks, or a training is settled.
class ArchivesDataService : public CachedDataService {
public:
    static ArchivesDataService& Current();
    ArchivesDataService();

private:
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }

    ArchivesDataCache& cache = ArchivesDataCache::Current();
};

// A library is built over the catalog of videos, which gets two tries to load.
TaskOf<bool> WaitForVideoCatalog();

}  // namespace MainGame
