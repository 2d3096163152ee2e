/*
 * Reports advert events to the server, provided the platform has a click id. The start events
 * share SendEvent, which builds a JSON body, while the finish event sends only a time in its
 * query. All of them end in Send, which starts the request on the Application and logs a failure.
 */
#include "ServerSamples/ServerDiagnosticsService.h"

#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "device/Device.h"

namespace ReZazerove::ServerSamples {
namespace {

// The callback keeps only a view of the failure text, so that text must outlive the request; the
// callers pass string literals.
TaskHandle Send(ServerTask<NoData> request, std::string_view failure) {
    return Application::Current().Start(Then<NoData>(std::move(request), [failure](const auto& result) {
        if (!result) Log::Error(failure);
    }));
}

}  // namespace

TaskHandle ServerDiagnosticsService::StartSendActiveEvent() const {
    return SendEvent("active", "发送激活联调事件失败");
}

TaskHandle ServerDiagnosticsService::StartSendAdStartEvent() const {
    return SendEvent("game_addiction", "发送开始视频广告联调事件失败");
}

TaskHandle ServerDiagnosticsService::SendEvent(std::string_view type, std::string_view failure) const {
    IPlatformAdapter& platform = PlatformBridge::Instance().Adapter();
    const std::string clickId = platform.GetClickID();
    // Without a click id the caller gets an empty handle, which reports that it is not running.
    if (clickId.empty()) return {};
    return Send(
        Post(paths.UserActive, Post_ActiveEventParameter{std::string(type), clickId, platform.PlatformName(),
                                                         Device::Current().Info().id, std::to_string(UtcNow())}),
        failure);
}

TaskHandle ServerDiagnosticsService::StartSendAdFinishEvent() const {
    // The click id only decides here whether to send; it is not part of the request.
    if (PlatformBridge::Instance().Adapter().GetClickID().empty()) return {};
    return Send(Post(paths.AdFinish, Query({{"timestamp", UtcNow()}})), "发送视频广告结束联调事件失败");
}

}  // namespace ReZazerove::ServerSamples
