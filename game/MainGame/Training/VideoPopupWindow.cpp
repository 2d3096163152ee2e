/*
 * Plays the lesson of a training in a window with a fullscreen view, and announces when it has
 * been watched. OnEnter clears the last showing, opens the film by its videoId and fetches the
 * cover beside it; playing starts with the player's click. Each change of the playback runs
 * ShowState, which derives the buttons from the film's state alone.
 */
#include "MainGame/Training/VideoPopupWindow.h"

#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "core/Log.h"

namespace MainGame {

void VideoPopupWindow::OnStart() {
    playback = node.Get<FilmPlayback>();
    playback->changed.Add({this, &VideoPopupWindow::ShowState});
    playback->finished.Add({this, &VideoPopupWindow::PublishWatched});
}

void VideoPopupWindow::OnEnter() {
    OnExit();  // of a showing that this one replaces
    param = GetParameter<TrainingVideoParam>();
    titleText->SetText(param.ResolvedTitle());
    Log::Info("[VideoPopupWindow] 打开: trainingId={}, friendTrainingId={}, relationId={}, videoId={}, 补绑topicId={}",
              param.TrainingId(), param.FriendTrainingId, param.RelationId, param.VideoId(), param.BindTopicId);
    playback->SetVolume(1);
    // Without a valid id nothing is opened, and the playback stays as OnExit closed it, so
    // ShowState offers the way out.
    if (param.VideoId() > 0) {
        playback->Open({.videoId = param.VideoId()});
        Start(ShowCover());
    } else {
        Log::Warning("[VideoPopupWindow] 无可用视频源，播放与全屏已禁用");
    }
    // Called directly, so the buttons are right even where nothing was opened to raise a change.
    ShowState();
}

void VideoPopupWindow::OnExit() {
    // Tasks go first, or a ShowCover still waiting could put a cover back after it was hidden.
    StopTasks();
    playback->Close();
    SetFullscreen(false);
    for (Image* cover : {windowedCover.Get(), fullscreenCover.Get()}) LessonCovers::Hide(*cover);
    covers.Release();
}

Task VideoPopupWindow::ShowCover() {
    // The limit holds for each of the two waits, so together they may take twice as long. If the
    // first fails, the second title lookup is skipped too.
    const float limit = playback->prepareTimeout;
    if (!co_await TrainVideoConfigService::Current().WaitLoaded(limit))
        co_return Log::Warning("[VideoPopupWindow] 封面跳过：培训视频配置表未就绪（等待 {} 秒超时）", limit);
    for (Image* cover : {windowedCover.Get(), fullscreenCover.Get()}) covers.Show(*cover, param.VideoId());
    // The catalog of titles may not have been asked for since the login.
    co_await TrainVideoCatalogService::Current().WaitLoaded(limit);
    titleText->SetText(param.ResolvedTitle());
}

void VideoPopupWindow::OnPlayClicked() {
    // A failed film is let through, so the same button tries again.
    if (playback->State() == FilmState::Closed || playback->State() == FilmState::Ended) return;
    SetFullscreen(true);
    playback->Play();
}

void VideoPopupWindow::SetFullscreen(bool isOn) {
    windowRoot->SetActive(!isOn);
    fullWindowRoot->SetActive(isOn);
}

void VideoPopupWindow::ShowState() {
    // After the end, play and close are hidden and `settling` shows until the window is closed
    // from outside. After a failure the close button appears.
    const FilmState state = playback->State();
    const bool isMissing = state == FilmState::Closed, hasEnded = state == FilmState::Ended;
    btn_play->node.SetActive(!playback->IsUnderWay() && !hasEnded);
    btn_play->SetInteractable(!isMissing);
    btn_fullscreen->SetInteractable(!isMissing && !hasEnded);
    btn_back->node.SetActive(!playback->IsUnderWay());
    btn_close->node.SetActive(isMissing || state == FilmState::Failed);
    settling->SetActive(hasEnded);
}

void VideoPopupWindow::PublishWatched() {
    // A friend's training is checked first, as it carries its ids in fields of its own. With
    // neither a friend's training nor a Video, nothing is published.
    if (param.IsFriendTraining()) {
        Log::Info(
            "[VideoPopupWindow] 好友培训视频播放完成，发布看完信号 trainingId={}, relationId={}, 补绑topicId={}, "
            "videoId={}",
            param.FriendTrainingId, param.RelationId, param.BindTopicId, param.VideoId());
        SignalBus::Publish(FriendTrainingVideoWatchedSignal{param.FriendTrainingId, param.RelationId,
                                                            std::max(0, param.BindTopicId), param.VideoId()});
    } else if (param.Video) {
        Log::Info("[VideoPopupWindow] 视频播放完成，发布看完信号 trainingId={}", param.TrainingId());
        SignalBus::Publish(TrainingVideoWatchedSignal{param.TrainingId()});
    }
}

REGISTER(VideoPopupWindow)

}  // namespace MainGame
