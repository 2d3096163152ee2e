/*
 * Shows one outfit at a time, as a figure in one slot or a film in the other.
 * ApplyFashionDisplayFor picks the asset's name, Load switches the slots and asks the catalogue,
 * and ShowSkeletal or PlayVideo fills the slot once the asset is there. The mode and shownName
 * describe the request from the moment it is made, not from its arrival. A token from displayLoad
 * keeps late answers to older requests from touching the picture.
 */
#include "MainGame/Fashion/FashionDisplay.h"

#include "MainGame/Fashion/FashionConfigService.h"
#include "core/Log.h"
#include "core/World.h"
#include "video/VideoClip.h"
#include "video/VideoPlayer.h"

namespace MainGame {

REGISTER(FashionDisplay)

void FashionDisplay::ApplyFashionDisplayFor(int32_t fashionId, const FashionWearer& wearer) {
    const FashionConfigService& table = FashionConfigService::Current();
    if (!table.IsLoaded() || !catalog) return;
    const std::optional<FashionConfigInfo> outfit = table.TryGetFashionInfo(fashionId, wearer.gender);
    if (!outfit) {
        Log::Warning("[MePanel] 时装配置未命中: fashionId={0}", fashionId);
        return Clear();
    }

    // A set figure cell decides for the figure, even if it has no name for this wearer. The random
    // fallback is on, unlike in the preload, so an outfit reserved for others still has something
    // to show.
    const bool isFigure = outfit->HasSkeletal();
    const std::string name = isFigure ? outfit->GetSkeletalName(wearer.professionCode, wearer.phone, true)
                                      : outfit->GetVideoName(wearer.professionCode, wearer.phone, true);
    if (!name.empty()) {
        lastDisplayedFashionId = fashionId;
        return Load(isFigure ? FashionDisplayMode::Skeletal : FashionDisplayMode::Video, name);
    }

    if (isFigure)
        Log::Warning("[MePanel] 时装骨骼动画未配置职业: fashionId={0}, profession={1}", fashionId,
                     wearer.professionCode);
    else if (outfit->HasVideo())
        Log::Warning("[MePanel] 时装 Video 未配置职业: fashionId={0}, profession={1}", fashionId,
                     wearer.professionCode);
    else
        Log::Info("[MePanel] 时装没有可展示的内容: fashionId={0}", fashionId);
    Clear();
}

void FashionDisplay::Clear() {
    displayLoad.End();
    shownName.clear();
    SetFashionDisplay(FashionDisplayMode::None);
}

bool FashionDisplay::Shows(int32_t fashionId) const {
    // The id outlives Clear, so the name has to tell whether anything is shown. Both are set when
    // a load begins, so an outfit on its way counts as well.
    return fashionId == lastDisplayedFashionId && !shownName.empty();
}

void FashionDisplay::ReleaseAllButShown() {
    if (!catalog) return;
    catalog->ReleaseAllExcept({shownName});
    Log::Info("[MePanel] 释放非当前时装缓存，保留 [{0}]（当前显示 fashionId={1}）", shownName, lastDisplayedFashionId);
}

void FashionDisplay::SetFashionDisplay(FashionDisplayMode mode) {
    fashionDisplayMode = mode;
    videoSlotImage->node.SetActive(mode == FashionDisplayMode::Video);
    // The figure's slot stays active in mode None too; only a film hides it.
    skeletalSlotRoot->SetActive(mode != FashionDisplayMode::Video);
    // Going from one figure to another leaves the old instance alone here; ShowSkeletal replaces
    // it.
    if (mode != FashionDisplayMode::Skeletal) Destroy(std::exchange(skeletalInstance, {}).Get());
}

// What shows already goes on undisturbed; what was there before stays until the new one has come.
void FashionDisplay::Load(FashionDisplayMode mode, const std::string& name) {
    // Asking again for the same asset neither restarts its load nor its film. Clear resets both
    // values, so a name that failed can be asked for again.
    if (mode == fashionDisplayMode && name == shownName) return;
    shownName = name;
    ++fashionDisplayVersion;
    SetFashionDisplay(mode);

    // If A is asked for and then B, the token held by A's handlers no longer holds: A's late
    // arrival is dropped, and its failure is logged without clearing B.
    const FlowToken isLatest = displayLoad.Begin();
    const auto fail = [this, isLatest, mode](const std::string& error) {
        Log::Warning(
            "{}{}",
            mode == FashionDisplayMode::Video ? "[MePanel] 时装视频加载失败: " : "[MePanel] 时装骨骼动画加载失败: ",
            error);
        if (isLatest) Clear();
    };
    const auto showFigure = [this, isLatest](AssetPtr<Template> figure) {
        if (isLatest) ShowSkeletal(*figure);
    };
    const auto showFilm = [this, isLatest](AssetPtr<VideoClip> clip) {
        if (isLatest) PlayVideo(clip);
    };
    if (mode == FashionDisplayMode::Video) return catalog->LoadVideoClip(name, {this, showFilm}, {this, fail});
    catalog->LoadSkeletalPrefab(name, {this, showFigure}, {this, fail});
}

void FashionDisplay::ShowSkeletal(const Template& figure) {
    displayLoad.End();
    // The old figure goes only now that its successor can take its place in the same step.
    Destroy(skeletalInstance.Get());
    skeletalInstance = &figure.Instantiate(*skeletalSlotRoot);
    Log::Info("[MePanel] 时装骨骼动画刷新: name={0}, version={1}", shownName, fashionDisplayVersion);
}

void FashionDisplay::PlayVideo(const AssetPtr<VideoClip>& clip) {
    displayLoad.End();
    VideoPlayer& player = *videoSlotImage->node.Get<VideoPlayer>();
    // Hooked up before SetClip, so the event cannot be missed however soon the clip is ready.
    player.prepared.AddOnce({videoSlotImage.Get(), &RawImage::Rebuild});  // its size is known only then
    player.SetClip(clip);
    videoSlotImage->SetTexture(player.Picture());
    player.Play();
    Log::Info("[MePanel] 时装视频刷新: video={0}, clip={1}, version={2}", shownName, clip->Name(),
              fashionDisplayVersion);
}

}  // namespace MainGame
