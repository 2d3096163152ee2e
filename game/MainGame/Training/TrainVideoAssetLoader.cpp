/*
 * Loads video clips and cover sprites by address and holds them until ReleaseAll. LoadClip and
 * LoadCover share LoadEntry, which hands the caller the asset or a failure text, while
 * ReportFailure logs the details. A released loader takes no more requests.
 */
#include "MainGame/Training/TrainVideoAssetLoader.h"

#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

// Whatever is not a VideoClip is called a cover, so a third asset type would need a case here.
static const char* KindOf(std::string_view typeName) {
    return typeName == NameOf<VideoClip>() ? "视频" : "封面";
}

static void ReportFailure(const Operation& load, std::string_view typeName) {
    Log::Error(
        "[TrainVideoAssetLoader] {}加载失败 status={}, address={}（比对 TrainVideos.xml "
        "推导地址与组内地址是否逐字一致）",
        KindOf(typeName), EnumName(load.Status()), load.Key());
}

TrainVideoAssetLoader::TrainVideoAssetLoader() : held(ReportFailure) {}

template <class T>
void TrainVideoAssetLoader::LoadEntry(const std::string& address, OnAsset<T> onReady, OnFailed onFailed) {
    // Neither callback runs after the release, so a caller must not count on an answer.
    if (disposed)
        return Log::Warning("[TrainVideoAssetLoader] 已释放，忽略{}加载请求: {}", KindOf(NameOf<T>()), address);
    if (address.empty()) {
        Log::Error("[TrainVideoAssetLoader] {}地址为空，无法加载", KindOf(NameOf<T>()));
        return onFailed("地址为空");
    }
    held.Get<T>(address, std::move(onReady), [onFailed](const Operation& load) {
        onFailed(Format("加载失败 status={0}", EnumName(load.Status())));
    });
}

void TrainVideoAssetLoader::LoadClip(const std::string& address, OnAsset<VideoClip> onReady, OnFailed onFailed) {
    LoadEntry<VideoClip>(address, std::move(onReady), std::move(onFailed));
}

void TrainVideoAssetLoader::LoadCover(const std::string& address, OnAsset<Sprite> onReady, OnFailed onFailed) {
    LoadEntry<Sprite>(address, std::move(onReady), std::move(onFailed));
}

void TrainVideoAssetLoader::ReleaseAll() {
    // Set first, so that a request made during the release is already refused.
    disposed = true;
    held.ReleaseAll();
}

}  // namespace MainGame
