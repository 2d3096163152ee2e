#pragma once
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Core/Assets/HeldAssets.h"

namespace MainGame {

struct FashionVideoEntry {
    std::string name;       // as the table of outfits has it, in any case
    std::string reference;  // the key of a film or of a figure
    DESCRIBE(FashionVideoEntry, Record, name, reference)
};

// What shows an outfit, a film or a moving figure, and those of them that are loaded. Everybody who holds the catalog
// shares them. Blanks around a name do not matter.
struct FashionVideosSO {
    static constexpr const char* Address = "FashionVideosSO";
    using OnError = Delegate<void(const std::string&)>;
    std::vector<FashionVideoEntry> fashionVideos;

    // What is there already.
    AssetPtr<VideoClip> GetVideoClip(std::string_view videoName) const;
    AssetPtr<Template> GetSkeletalPrefab(std::string_view skeletalName) const;
    // One of the two is called, at once if the answer is known, and none after a release.
    void LoadVideoClip(std::string_view videoName, OnAsset<VideoClip> onLoaded, OnError onError = {});
    void LoadSkeletalPrefab(std::string_view skeletalName, OnAsset<Template> onLoaded, OnError onError = {});

    void ReleaseAllExcept(const std::set<std::string>& keepNames);  // what still loads goes on
    void ReleaseAll() { held.ReleaseAll(); }
    DESCRIBE(FashionVideosSO, Record, fashionVideos)

private:
    struct Reasons;
    template <class T>
    void Load(std::string_view name, const Reasons& reasons, OnAsset<T> onLoaded, OnError onError);
    const FashionVideoEntry* Find(std::string_view name) const;

    HeldAssets held;
};

}  // namespace MainGame
