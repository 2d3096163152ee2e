/*
 * Runs one rewarded film at a time and settles it through a single closure. ShowVideoAd reports
 * the start, raises the started event and hands the film to the bridge. The closure then frees the
 * service, reports the end, raises the matching event and calls the matching answer.
 */
#include "ReZazeroveUI/Platform/AdService.h"

#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace ReZazerove {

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
    // A refused request fails at once, with no report and no event.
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
    // Shared, because both callbacks and the catch below use separate copies of the closure.
    const auto finished = std::make_shared<bool>(false);
    auto complete = [=, this](bool earned) mutable {
        if (!First(*finished)) return;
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
        // Once the film is settled the error belongs to the caller; before that it counts as a
        // failed film.
        if (*finished) throw;
        Log::Error("广告播放器异常: {}", error.what());
        complete(false);
    }
}

}  // namespace ReZazerove
