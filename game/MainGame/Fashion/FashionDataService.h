#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Fashion/FashionDataCache.h"
#include "assets/Operation.h"

namespace MainGame {

struct FashionVideosSO;

// What the player wears: fetched once in a session, and changed only from here. Trying something on is no change; see
// FashionPreviewSignal.
class FashionDataService : public CachedDataService {
public:
    static FashionDataService& Current();
    FashionDataService();

    Command<FashionChangeResultModel> ChangeFashion(int32_t fashionId);  // says a failure itself
    CommandSlots changes{*this};
    // Loads the figure or the film of what is worn, so that the profile shows it at once. It stays until the logout.
    void PreloadCurrentFashion() { Start(Preload()); }

private:
    TaskOf<bool> FetchAuthority() override;
    void OnApplied() override { PreloadCurrentFashion(); }
    void Forget() override;
    CommandTask<FashionChangeResultModel> SendChange(int32_t fashionId);
    Task Preload();
    TaskOf<std::shared_ptr<FashionVideosSO>> EnsureFashionVideosSO();

    FashionDataCache& cache = FashionDataCache::Current();
    Operation fashionVideosHandle;  // a failed one is kept, and not tried again in this session
};

}  // namespace MainGame
