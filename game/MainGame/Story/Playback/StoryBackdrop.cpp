/*
 * Swaps one background instance for another and reports the load through loadChanged. Show clears
 * the old one with Hide, starts the new one and leaves the rest to AwaitInstance, which reports
 * Applied once the pictures are there, or hides again on failure.
 */
#include "MainGame/Story/Playback/StoryBackdrop.h"

#include "ReZazeroveUI/Panels/Pictures.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

void StoryBackdrop::Show(const std::string& bgId, const std::string& packKey) {
    if (bgId == currentBgId) return;
    Hide();
    const std::string address = StoryBgAssetLoader::ResolveAddress(bgId, packKey);
    instance = bgLoader.InstantiateAsync(address, node);
    if (!instance.Valid()) return;
    currentBgId = bgId;
    Log::Info("{}背景加载中: bgId={} address={} frame={}", logPrefix, bgId, address, FrameNumber());
    // Raised before the wait starts, so Begun precedes Applied even if the instance is there at
    // once.
    loadChanged(StoryLoad::Begun);
    loading = Start(AwaitInstance(address));
}

// It is there once it can be seen: a stage line shows nothing else, and would be over before.
Task StoryBackdrop::AwaitInstance(std::string address) {
    co_await instance.Wait();
    if (instance.Node()) {
        co_await Until([this] { return HasItsPictures(node); }, LongestWaitForPictures);
        Log::Info("{}背景加载完成: bgId={} address={}", logPrefix, currentBgId, address);
        loadChanged(StoryLoad::Applied);
        co_return;
    }
    Log::Warning("{}背景加载失败（失败即解锁点击）: bgId={}, address={}, status={}", logPrefix, currentBgId, address,
                 EnumName(instance.Status()));
    // Clears the id too, so the same background can be asked for again.
    Hide();
}

void StoryBackdrop::Hide() {
    if (instance.Valid() && !instance.Done()) Log::Info("{}背景加载被新版本取代: bgId={}", logPrefix, currentBgId);
    // The old wait must end before its instance is released, or it would go on with one that is
    // gone.
    loading.Stop();
    bgLoader.ReleaseInstance(std::exchange(instance, {}));
    currentBgId.clear();
    loadChanged(StoryLoad::Over);
}

REGISTER(StoryBackdrop)

}  // namespace MainGame
