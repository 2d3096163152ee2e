#include "ReZazeroveUI/Platform/PlatformBridge.h"

#include <stdexcept>

#include "ReZazerove/EventCenter.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Application.h"
#include "core/Log.h"
#include "device/Device.h"

namespace ReZazerove {

static void Call(const PlatformBridge::Callback& callback) {
    if (callback) callback();
}

PlatformBridge::PlatformBridge() : adapter(std::make_unique<BasePlatformAdapter>()) {}

void PlatformBridge::SetAdapter(std::unique_ptr<IPlatformAdapter> customAdapter) {
    if (!customAdapter) throw std::invalid_argument("customAdapter");
    adapter = std::move(customAdapter);
}

void PlatformBridge::ShowVideoAd(const std::string& desc, Delegate<void()> onSuccess, Delegate<void()> onFail,
                                 const std::string& videoId) {
    AdService::Instance().ShowVideoAd(desc, std::move(onSuccess), std::move(onFail), videoId);
}

void PlatformBridge::ShowPlatformVideoAd(const std::string& desc, Callback onSuccess, Callback onFail,
                                         const std::string& videoId) {
    if (config && config->NoAdMode) return Call(onSuccess);
    if (videoAdPlayer)
        return videoAdPlayer->Play(videoId, [onSuccess, onFail](bool earned) { Call(earned ? onSuccess : onFail); });
    adapter->ShowVideoAd(desc, std::move(onSuccess), std::move(onFail));
}

// ---- Rewarded films

std::string AdService::GetCurrentPageName() const {
    try {
        return CurrentPageProvider ? CurrentPageProvider() : "";
    } catch (const std::exception& error) {
        Log::Error("AdService.CurrentPageProvider 抛出异常: {}", error.what());
        return {};
    }
}

void AdService::ShowVideoAd(const std::string& desc, Delegate<void()> onSuccess, Delegate<void()> onFail,
                            const std::string& videoId) {
    if (isShowingVideo) return onFail();
    isShowingVideo = true;
    OrderedMap<std::string> report;
    report["page"] = GetCurrentPageName();
    report["event"] = desc;
    report["state"] = "start";
    report["scene"] = Application::Current().scenes.Active();
    PlatformBridge& bridge = PlatformBridge::Instance();
    bridge.ReportCustomEvent("video_event", report);
    OnVideoAdStarted(desc);
    const auto finished = std::make_shared<bool>(false);
    auto complete = [=, this](bool earned) mutable {
        if (std::exchange(*finished, true)) return;
        isShowingVideo = false;
        report["state"] = earned ? "complete" : "stop";
        PlatformBridge::Instance().ReportCustomEvent("video_event", report);
        (earned ? OnVideoAdFinished : OnVideoAdFailed)(desc);
        (earned ? onSuccess : onFail)();
    };
    try {
        bridge.ShowPlatformVideoAd(
            desc, [complete]() mutable { complete(true); }, [complete]() mutable { complete(false); }, videoId);
    } catch (const std::exception& error) {
        if (*finished) throw;
        Log::Error("广告播放器异常: {}", error.what());
        complete(false);
    }
}

// ---- Small ones

LocalPlayerInfoStore::LocalPlayerInfoStore(std::shared_ptr<ILocalStorage> given) : storage(std::move(given)) {
    if (!storage) throw std::invalid_argument("storage");
}
PlayerInfo LocalPlayerInfoStore::GetLocal() {
    const auto known = storage->GetData<PlayerInfo>(LocalKey);
    return known ? *known : PlayerInfo();
}
void LocalPlayerInfoStore::SaveLocal(const PlayerInfo& info) {
    storage->SaveData(LocalKey, std::make_shared<PlayerInfo>(info));
}
void LocalPlayerInfoStore::NotifyFetched() {
    EventCenter::Trigger(MyEventType::GetPlayerInfoSuccess);
}

void ScreenCaptureGuard::Init() {
    if (std::exchange(initialised, true)) return;
    Log::Info("[ScreenCaptureGuard] 初始化完成：platform={}，当前录屏中={}", Device::Current().Info().platform,
              TrueOrFalse(IsCapturing));
}

void ScreenCaptureGuard::SetPreventCapture(bool enable) {
    if (Device::Current().PreventCapture(enable))
        Log::Info("[ScreenCaptureGuard] Android FLAG_SECURE {}", enable ? "已开启（禁止截屏/录屏）" : "已关闭");
}

}  // namespace ReZazerove
