/*
 * Plays a film from an address as a page of its own. OnEnter completes the address, opens and
 * starts the film, and sends a probe beside it whose findings go to the log. The playback's
 * `changed` event governs the back button, and `finished` becomes a signal that depends on whether
 * the film belongs to a training.
 */
#include "MainGame/Training/VideoPlayingPanel.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"
#include "net/Network.h"

namespace MainGame {

void VideoPlayingPanel::OnStart() {
    playback = node.Get<FilmPlayback>();
    // Subscribed here and not in OnEnter, which would add the handlers again at each showing.
    playback->changed.Add({this, [this] { btn_back->node.SetActive(!playback->IsUnderWay()); }});
    playback->finished.Add({this, &VideoPlayingPanel::PublishWatched});
}

void VideoPlayingPanel::OnEnter() {
    StopTasks();
    param = GetParameter<TrainingVideoParam>();
    // Without a bridge the base is empty: a full address still plays, while a relative one
    // resolves to an empty string.
    const auto* bridge = ServiceContainer::Find<ServerBridgeRoot>();
    const std::string url = ResolveVideoUrl(param.ResolvedUrl(), bridge ? bridge->session.BaseUrl() : "");
    playback->Open({.url = url, .startSeconds = param.StartSeconds});
    Log::Info("[VideoPlayingPanel] 进入横屏播放面板: trainingId={}, videoUrl={}", param.TrainingId(),
              url.empty() ? "<null>" : playback->WithoutQuery(url));
    playback->Play();
    if (!url.empty()) Start(ProbeVideoUrl(url));
}

void VideoPlayingPanel::OnExit() {
    StopTasks();
    playback->Close();
}

void VideoPlayingPanel::OnUpdate() {
    // The device's key shares the button's path, but a press in any panel state other than Running
    // does nothing.
    if (State() == PanelState::Running && Device::Current().keys.Pressed("Back")) OnBackClicked();
}

std::string VideoPlayingPanel::ResolveVideoUrl(const std::string& videoUrl, std::string_view baseUrl) {
    const auto isAbsolute = [](std::string_view url) {
        return url.starts_with("http://") || url.starts_with("https://");
    };
    if (videoUrl.empty() || isAbsolute(videoUrl)) return videoUrl;
    // Without a host the player would take it for a file of the phone.
    if (!isAbsolute(baseUrl)) return Log::Warning("[VideoPlayingPanel] 无 HTTP 基础前缀，视频 URL 不可用"), "";
    // Slashes are trimmed on both sides and one is put between: a base ending in "host//" and
    // "/v/1.mp4" give "host/v/1.mp4". For a path of slashes alone the search finds nothing, and
    // std::min turns that into an empty rest.
    return std::string(baseUrl.substr(0, baseUrl.find_last_not_of('/') + 1)) + "/" +
           videoUrl.substr(std::min(videoUrl.find_first_not_of('/'), videoUrl.size()));
}

// Only for the log. A server that ignores the range is cut off, and only a refusal's words are worth reading.
Task VideoPlayingPanel::ProbeVideoUrl(std::string url) {
    // The first limit bounds what is fetched, the second what is logged.
    constexpr size_t MostBytes = 4096, MostCharacters = 512;
    HttpRequest request{.url = url, .totalSeconds = playback->prepareTimeout, .maxBytes = MostBytes};
    request.headers.emplace_back("Range", "bytes=0-0");
    const HttpAnswer answer = co_await Fetch(std::move(request));

    const std::string body = answer.outcome == HttpOutcome::StatusError ? playback->WithoutQuery(answer.body) : "";
    // `shown` looks into `body`, so `body` must live until the log line is written.
    const std::string_view shown = FirstCharacters(body, MostCharacters), type = answer.Header("Content-Type");
    Log::Info("[VideoPlayingPanel] URL探测诊断: HTTP {}, 错误={}, Content-Type={}, 响应体={}{}", answer.status,
              answer.error.empty() ? "<无>" : playback->WithoutQuery(answer.error), type.empty() ? "<无>" : type,
              OrEmptyMark(shown), shown.size() < body.size() ? "...(截断)" : "");
}

void VideoPlayingPanel::PublishWatched() {
    // No Video means that no training waits for this film, so there is no id to settle.
    if (!param.Video) {
        Log::Info("[VideoPlayingPanel] 视频播放完成（资料室浏览，发布活动观看信号）");
        return SignalBus::Publish(ActivityVideoWatchedSignal{});
    }
    Log::Info("[VideoPlayingPanel] 视频播放完成，发布看完信号 trainingId={}", param.TrainingId());
    SignalBus::Publish(TrainingVideoWatchedSignal{param.TrainingId()});
}

void VideoPlayingPanel::OnBackClicked() {
    // The Back key gets here even while the button is hidden, so a playing film has to be refused
    // here as well.
    if (playback->State() == FilmState::Playing) return Toast("请看完视频");
    ClosePage();
}

REGISTER(VideoPlayingPanel)

}  // namespace MainGame
