#pragma once
#include <string>

#include "MainGame/Core/Assets/FashionVideosSO.h"
#include "ReZazerove/Flows.h"
#include "core/Component.h"
#include "ui/widgets/Image.h"

namespace engine {
class VideoPlayer;
}

namespace MainGame {

struct FashionWearer {
    std::string professionCode, phone;
    int32_t gender = 1;
};

// Somebody in an outfit, large: a moving figure or a film, whichever the table has. Only the last request counts.
class FashionDisplay : public Component {
public:
    static constexpr bool HasRectangle = true;
    enum class FashionDisplayMode : int32_t { None, Skeletal, Video };

    // Until it has the catalog, and the table is loaded, it shows nothing: ask again then.
    void SetCatalog(AssetPtr<FashionVideosSO> value) { catalog = std::move(value); }
    void ApplyFashionDisplayFor(int32_t fashionId, const FashionWearer& wearer);
    void Clear();

    bool Shows(int32_t fashionId) const;
    bool IsLoading() const { return displayLoad.IsRunning(); }
    void ReleaseAllButShown();

    DESCRIBE(FashionDisplay, Component, videoSlotImage, skeletalSlotRoot)

private:
    void SetFashionDisplay(FashionDisplayMode mode);
    void Load(FashionDisplayMode mode, const std::string& name);
    void ShowSkeletal(const Template& figure);
    void PlayVideo(const AssetPtr<VideoClip>& clip);

    Ref<RawImage> videoSlotImage;  // with the VideoPlayer
    Ref<Node> skeletalSlotRoot;

    AssetPtr<FashionVideosSO> catalog;
    FashionDisplayMode fashionDisplayMode = FashionDisplayMode::None;
    int32_t lastDisplayedFashionId = -1, fashionDisplayVersion = 0;
    std::string shownName;  // shown or on its way
    Flow displayLoad;
    Ref<Node> skeletalInstance;
};

}  // namespace MainGame
