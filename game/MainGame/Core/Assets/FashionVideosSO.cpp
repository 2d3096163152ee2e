/*
 * Turns the name of an outfit into the key of its film or figure, and that key into a loaded
 * asset. Both public loads run through one template and differ only in the kind of asset and in
 * their messages. The getters look up the entry in the same way but start no load. The loads
 * themselves lie in `held`, which shares them by key and kind.
 */
#include "MainGame/Core/Assets/FashionVideosSO.h"

#include <algorithm>

#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(FashionVideosSO)

// Why a load has failed; all but the first have the name behind them.
struct FashionVideosSO::Reasons {
    const char *noName, *noEntry, *invalidKey, *notFound;
};

const FashionVideoEntry* FashionVideosSO::Find(std::string_view name) const {
    for (const FashionVideoEntry& entry : fashionVideos)
        if (EqualsIgnoreCase(entry.name, Trim(name))) return &entry;
    return nullptr;
}

AssetPtr<VideoClip> FashionVideosSO::GetVideoClip(std::string_view videoName) const {
    const FashionVideoEntry* entry = Find(videoName);
    // Kind counts as well as key: an entry loaded as a figure is not found here as a film.
    return entry ? held.Find<VideoClip>(entry->reference) : nullptr;
}

AssetPtr<Template> FashionVideosSO::GetSkeletalPrefab(std::string_view skeletalName) const {
    const FashionVideoEntry* entry = Find(skeletalName);
    return entry ? held.Find<Template>(entry->reference) : nullptr;
}

template <class T>
void FashionVideosSO::Load(std::string_view askedFor, const Reasons& reasons, OnAsset<T> onLoaded, OnError onError) {
    // A copy, because the failure may be told long after the text behind the view is gone.
    const std::string name(Trim(askedFor));
    if (name.empty()) return onError(reasons.noName);
    const FashionVideoEntry* entry = Find(name);
    if (!entry || entry->reference.empty()) return onError(reasons.noEntry + name);
    // The capture copies `reasons` too, although it is a reference; the callers pass a temporary
    // that ends with their call.
    held.Get<T>(entry->reference, std::move(onLoaded), [=](const Operation& load) {
        onError((load.Error().starts_with("InvalidKey") ? reasons.invalidKey : reasons.notFound) + name);
    });
}

void FashionVideosSO::LoadVideoClip(std::string_view videoName, OnAsset<VideoClip> onLoaded, OnError onError) {
    Load<VideoClip>(videoName,
                    {"时装视频名为空", "FashionVideosSO 未配置视频条目: ", "时装视频加载失败: ", "未找到时装视频: "},
                    std::move(onLoaded), std::move(onError));
}

void FashionVideosSO::LoadSkeletalPrefab(std::string_view skeletalName, OnAsset<Template> onLoaded, OnError onError) {
    Load<Template>(skeletalName,
                   {"时装 Skeletal 名为空",
                    "FashionVideosSO 未配置 Skeletal 条目: ", "时装 Skeletal 加载失败: ", "未找到时装 Skeletal: "},
                   std::move(onLoaded), std::move(onError));
}

void FashionVideosSO::ReleaseAllExcept(const std::set<std::string>& keepNames) {
    std::set<std::string_view> keptKeys;
    for (const std::string& name : keepNames)
        if (const FashionVideoEntry* entry = Find(name)) keptKeys.insert(entry->reference);
    // Keys are compared, not names, so an asset stays if any kept name leads to it. Failed loads
    // are done as well and go too.
    held.ReleaseIf([&](const Operation& load) { return load.Done() && !keptKeys.contains(load.Key()); });
}

}  // namespace MainGame
