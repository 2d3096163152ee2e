/*
 * Picks the title of a training video and runs the two screens that play one: a window for the
 * lesson that settles a training, and a full page for a film from an address. Both open a
 * FilmPlayback on entering, set their buttons from its `changed` event, publish a watched signal
 * on `finished`, and stop their tasks and close the film on leaving. The window also waits for the
 * settlement after the film, and lets the player out if that takes too long.
 */
#include "MainGame/Training/VideoWindows.h"

#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"
#include "net/Network.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// The server's titles are Chinese, so the catalog's comes first.
std::string TrainingVideoParam::ResolvedTitle() const {
    const std::string known = TrainVideoCatalogService::Current().GetVideoTitle(VideoId());
    if (!known.empty()) return known;
    // Two cases share this return: a title given by the opener, and an empty one when there is no
    // Video left to ask. After that the video's own title comes before its topic's.
    if (!Title.empty() || !Video) return Title;
    return Video->videoTitle.empty() ? Video->topicTitle : Video->videoTitle;
}

// ---- The lesson of a training

void VideoPopupWindow::OnStart() {
    playback = node.Get<FilmPlayback>();
    playback->changed.Add({this, &VideoPopupWindow::ShowState});
    playback->finished.Add({this, &VideoPopupWindow::PublishWatched});
}

void VideoPopupWindow::OnEnter() {
    OnExit();  // of a showing that this one replaces
    param = GetParameter<TrainingVideoParam>();
    // Reset for each showing, or the close button would appear as soon as the next film ended.
    isOverdue = false;
    titleText->SetText(param.ResolvedTitle());
    Log::Info("[VideoPopupWindow] 打开: trainingId={}, friendTrainingId={}, relationId={}, videoId={}, 补绑topicId={}",
              param.TrainingId(), param.FriendTrainingId, param.RelationId, param.VideoId(), param.BindTopicId);
    playback->SetVolume(1);
    if (param.VideoId() > 0) {
        playback->Open({.videoId = param.VideoId()});
        Start(ShowCover());
    } else {
        Log::Warning("[VideoPopupWindow] 无可用视频源，播放与全屏已禁用");
    }
    // Needed where no film was opened, since then the playback may raise no change that would set
    // the buttons and the note.
    ShowState();
}

void VideoPopupWindow::OnExit() {
    // This also ends AwaitSettlement, so the timer of one showing cannot mark the next as overdue.
    StopTasks();
    playback->Close();
    SetFullscreen(false);
    LessonCovers::Hide(*windowedCover);
    covers.Release();
}

Task VideoPopupWindow::ShowCover() {
    const float limit = playback->prepareTimeout;
    // A configuration that is late costs the cover and the second title lookup, but the film can
    // still be played under the title set in OnEnter.
    if (!co_await TrainVideoConfigService::Current().WaitLoaded(limit))
        co_return Log::Warning("[VideoPopupWindow] 封面跳过：培训视频配置表未就绪（等待 {} 秒超时）", limit);
    covers.Show(*windowedCover, param.VideoId());
    // The catalog of titles may not have been asked for since the login.
    co_await TrainVideoCatalogService::Current().WaitLoaded(limit);
    // The result of the wait is ignored: if the catalog is still missing, ResolvedTitle falls back
    // to the titles in the parameter.
    titleText->SetText(param.ResolvedTitle());
}

void VideoPopupWindow::OnPlayClicked() {
    // Closed has nothing to play, and Ended must not run again while the settlement is under way.
    // Failed passes, which makes a click another attempt.
    if (playback->State() == FilmState::Closed || playback->State() == FilmState::Ended) return;
    SetFullscreen(true);
    playback->Play();
}

// Exactly one of the two roots is active after each call.
void VideoPopupWindow::SetFullscreen(bool isOn) {
    windowRoot->SetActive(!isOn);
    fullWindowRoot->SetActive(isOn);
}

void VideoPopupWindow::ShowState() {
    const FilmState state = playback->State();
    const bool isMissing = state == FilmState::Closed, hasEnded = state == FilmState::Ended;
    btn_play->node.SetActive(!playback->IsUnderWay() && !hasEnded);
    btn_play->SetInteractable(!isMissing);
    btn_fullscreen->SetInteractable(!isMissing && !hasEnded);
    btn_back->node.SetActive(!playback->IsUnderWay());
    // Before the end the player may leave whenever the film is not under way, so also before he
    // starts it. After the end the button stays hidden until isOverdue, to leave the settlement
    // its time.
    btn_close->node.SetActive(hasEnded ? isOverdue : !playback->IsUnderWay());
    noteText->SetKey(isMissing  ? "这次培训的视频暂时找不到，请稍后再来。"
                     : hasEnded ? "结算中..."
                                : "完整看完这节课，培训就完成了。");
}

void VideoPopupWindow::PublishWatched() {
    // Started before the signal goes out: should a subscriber close the window at once, OnExit
    // stops this task with the others. Started afterwards, it would outlive the closing.
    Start(AwaitSettlement());
    if (param.IsFriendTraining()) {
        Log::Info(
            "[VideoPopupWindow] 好友培训视频播放完成，发布看完信号 trainingId={}, relationId={}, 补绑topicId={}, "
            "videoId={}",
            param.FriendTrainingId, param.RelationId, param.BindTopicId, param.VideoId());
        // A negative BindTopicId is sent as 0, so -1 becomes 0 while 12 stays 12.
        SignalBus::Publish(FriendTrainingVideoWatchedSignal{param.FriendTrainingId, param.RelationId,
                                                            std::max(0, param.BindTopicId), param.VideoId()});
    } else if (param.Video) {
        Log::Info("[VideoPopupWindow] 视频播放完成，发布看完信号 trainingId={}", param.TrainingId());
        SignalBus::Publish(TrainingVideoWatchedSignal{param.TrainingId()});
    }
}

// Waits overdueSeconds where a settlement was asked for. Where PublishWatched had nothing to
// publish there is nothing to wait for, and the close button is released without delay. ShowState
// has to be called here because the playback itself does not change.
Task VideoPopupWindow::AwaitSettlement() {
    if (param.IsFriendTraining() || param.Video) co_await Seconds(overdueSeconds);
    isOverdue = true;
    ShowState();
}

// ---- A film from an address

void VideoPlayingPanel::OnStart() {
    playback = node.Get<FilmPlayback>();
    // The way back is hidden for as long as the film is under way and returns with the change that
    // ends it.
    playback->changed.Add({this, [this] { btn_back->node.SetActive(!playback->IsUnderWay()); }});
    playback->finished.Add({this, &VideoPlayingPanel::PublishWatched});
}

void VideoPlayingPanel::OnEnter() {
    // A probe from an earlier showing must not run on beside the new film.
    StopTasks();
    param = GetParameter<TrainingVideoParam>();
    const auto* bridge = ServiceContainer::Find<ServerBridgeRoot>();
    const std::string url = ResolveVideoUrl(param.ResolvedUrl(), bridge ? bridge->session.BaseUrl() : "");
    playback->Open({.url = url, .startSeconds = param.StartSeconds});
    Log::Info("[VideoPlayingPanel] 进入横屏播放面板: trainingId={}, videoUrl={}", param.TrainingId(),
              url.empty() ? "<null>" : playback->WithoutQuery(url));
    // Asked for even when the address is empty; just the probe is left out then.
    playback->Play();
    if (!url.empty()) Start(ProbeVideoUrl(url));
}

void VideoPlayingPanel::OnExit() {
    StopTasks();
    playback->Close();
}

void VideoPlayingPanel::OnUpdate() {
    if (State() == PanelState::Running && Device::Current().keys.Pressed("Back")) OnBackClicked();
}

std::string VideoPlayingPanel::ResolveVideoUrl(const std::string& videoUrl, std::string_view baseUrl) {
    const auto isAbsolute = [](std::string_view url) {
        return url.starts_with("http://") || url.starts_with("https://");
    };
    // The order matters: an empty or full address is returned untouched, so the base is examined
    // only when it is needed.
    if (videoUrl.empty() || isAbsolute(videoUrl)) return videoUrl;
    // Without a host the player would take it for a file of the phone.
    if (!isAbsolute(baseUrl)) return Log::Warning("[VideoPlayingPanel] 无 HTTP 基础前缀，视频 URL 不可用"), "";
    // The base is known to be absolute here, so the search for its last character other than a
    // slash succeeds and the + 1 cannot wrap round.
    return std::string(baseUrl.substr(0, baseUrl.find_last_not_of('/') + 1)) + "/" +
           videoUrl.substr(std::min(videoUrl.find_first_not_of('/'), videoUrl.size()));
}

// Only for the log. A server that ignores the range is cut off, and only a refusal's words are worth reading.
Task VideoPlayingPanel::ProbeVideoUrl(std::string url) {
    constexpr size_t MostBytes = 4096, MostCharacters = 512;
    HttpRequest request{.url = url, .totalSeconds = playback->prepareTimeout, .maxBytes = MostBytes};
    // Asks for the first byte alone, enough to learn the status and type without loading the film
    // a second time.
    request.headers.emplace_back("Range", "bytes=0-0");
    const HttpAnswer answer = co_await Fetch(std::move(request));

    // The body is kept for a refusal alone, and passes through WithoutQuery, as the error text
    // does, before it reaches the log.
    const std::string body = answer.outcome == HttpOutcome::StatusError ? playback->WithoutQuery(answer.body) : "";
    const std::string_view shown = FirstCharacters(body, MostCharacters), type = answer.Header("Content-Type");
    Log::Info("[VideoPlayingPanel] URL探测诊断: HTTP {}, 错误={}, Content-Type={}, 响应体={}{}", answer.status,
              answer.error.empty() ? "<无>" : playback->WithoutQuery(answer.error), type.empty() ? "<无>" : type,
              OrEmptyMark(shown), shown.size() < body.size() ? "...(截断)" : "");
}

void VideoPlayingPanel::PublishWatched() {
    // The Video decides between the two signals: without one the watching counts as an activity,
    // with one it goes out under its training's id.
    if (!param.Video) {
        Log::Info("[VideoPlayingPanel] 视频播放完成（资料室浏览，发布活动观看信号）");
        return SignalBus::Publish(ActivityVideoWatchedSignal{});
    }
    Log::Info("[VideoPlayingPanel] 视频播放完成，发布看完信号 trainingId={}", param.TrainingId());
    SignalBus::Publish(TrainingVideoWatchedSignal{param.TrainingId()});
}

void VideoPlayingPanel::OnBackClicked() {
    // Checked here because OnUpdate calls this for the Back key whether or not the button is
    // visible.
    if (playback->State() == FilmState::Playing) return Toast("请看完视频");
    ClosePage();
}

REGISTER(VideoPopupWindow, VideoPlayingPanel)

}  // namespace MainGame
