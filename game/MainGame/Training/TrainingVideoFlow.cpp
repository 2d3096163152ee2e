/*
 * Leads the player from a tap to his training video, and from a watched video, his own or a
 * friend's, to its settlement. TryStart notes the request and fetches the state; the cache's
 * SelfStateChanged uses the request up and starts a task that opens the window once the screen is
 * clear. The watched signals each send a settling command, and Follow turns its outcome into a
 * closed window and one of the two settled events.
 */
#include "MainGame/Training/TrainingVideoFlow.h"

#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/VideoPopupWindow.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// None for a training whose video is not known.
std::optional<TrainingCurrentModel> VideoOf(const std::optional<TrainingCurrentModel>& training) {
    // A videoId of 0 or less counts as unknown, just like no training at all. OpenVideo still
    // loads the window then, with an empty Video.
    if (!training || training->videoId <= 0) {
        Log::Error(
            "[TrainingVideoFlow] current video 阶段未携带有效 "
            "videoId（videoId={}，服务端异常，请后端排查），弹空壳提示窗",
            training ? training->videoId : 0);
        return std::nullopt;
    }
    const TrainVideoCatalogService& catalog = TrainVideoCatalogService::Current();
    // The catalog serves the log alone: a video that it lacks is written as "<null>", and the
    // training is returned all the same.
    const TrainCatalogVideo* video = catalog.TryGetVideo(training->videoId);
    Log::Info("[TrainingVideoFlow] 视频数据: trainingId={}, topic={}, video={}, videoId={}", training->trainingId,
              video ? catalog.GetTopicTitle(video->topicId) : "<null>",
              video ? catalog.GetVideoTitle(video->videoId) : "<null>", training->videoId);
    return training;
}

}  // namespace

TrainingVideoFlow& TrainingVideoFlow::Current() {
    return Application::Current().Service<TrainingVideoFlow>();
}

TrainingVideoFlow::TrainingVideoFlow() : DataService("TrainingVideoFlow") {
    SignalBus::Subscribe(this, &TrainingVideoFlow::OnVideoWatched);
    SignalBus::Subscribe(this, &TrainingVideoFlow::OnFriendVideoWatched);
    TrainingDataCache::Current().SelfStateChanged.Add({this, &TrainingVideoFlow::OnSelfStateChanged});
}

// ---- Opening the video

bool TrainingVideoFlow::TryStart() {
    if (!Panels::IsPresent(PanelType::TrainScenePanel)) {
        Log::Info("{}培训面板未显示，视频流程不启动（待看视频标记由 service 维护）", LogPrefix);
        return false;
    }
    // Set before the fetch starts, because OnSelfStateChanged takes the request when the new state
    // arrives. Afterwards a failed fetch clears it, while a successful one leaves it as it stands,
    // so a request already used up is not revived.
    userRequested = true;
    TrainingDataService::Current().RefreshSelfAtATap().Then(this, [this](bool fetched) { userRequested &= fetched; });
    return true;
}

void TrainingVideoFlow::OnPendingVideoPush() const {
    Log::Info("{}收到待看视频推送（培训面板显示中={}），不主动弹窗，等 State 点击", LogPrefix,
              TrueOrFalse(Panels::IsPresent(PanelType::TrainScenePanel)));
}

void TrainingVideoFlow::OnSelfStateChanged() {
    // OpenVideo changes the state itself while this flag is up. That change must neither use up a
    // request nor start another opening.
    if (openingVideoWindow) return;
    const TrainingDataCache& cache = TrainingDataCache::Current();
    // Taken before the phase is looked at, so a change to any other phase uses the request up too,
    // and a tap cannot open a video that falls due much later.
    const bool wasRequested = std::exchange(userRequested, false);
    if (cache.SelfPhase() != SelfTrainingPhase::VideoPending) return;
    const int32_t trainingId = cache.SelfCurrent() ? cache.SelfCurrent()->trainingId : 0;
    if (!wasRequested)
        return Log::Info("{}待看视频就绪 trainingId={}，不主动弹窗，等待玩家点 State", LogPrefix, trainingId);
    // One task at a time: a second request during the wait for a clear screen is served by the
    // task already running.
    if (!opening.Running()) opening = Start(OpenVideoWhenClear());
}

// A pop-up may have come while the server took its time, and he may have left.
Task TrainingVideoFlow::OpenVideoWhenClear() {
    co_await UntilScreenIsClear();
    const TrainingDataCache& cache = TrainingDataCache::Current();
    if (!Panels::IsPresent(PanelType::TrainScenePanel) || Panels::IsPresent(PanelType::VideoPopupWindow)) co_return;
    // Read anew after the wait, which may outlast the phase that started this task.
    if (cache.SelfPhase() != SelfTrainingPhase::VideoPending) co_return;
    Log::Info("{}进入待看视频阶段 trainingId={}，弹视频提示窗", LogPrefix,
              cache.SelfCurrent() ? cache.SelfCurrent()->trainingId : 0);
    OpenVideo();
}

void TrainingVideoFlow::OpenVideo() {
    TrainingDataCache& cache = TrainingDataCache::Current();
    // Taken before the pending mark is cleared, so the window's parameter does not depend on what
    // that does to the cache.
    const TrainingVideoParam param{.Video = VideoOf(cache.SelfCurrent())};
    // The flag mutes OnSelfStateChanged for this one call, so it covers just the changes announced
    // before SetSelfPendingVideo returns.
    openingVideoWindow = true;
    cache.SetSelfPendingVideo(false);
    openingVideoWindow = false;
    if (Panels::IsPresent(PanelType::TrainSelectWindow)) {
        Log::Info("{}弹视频窗前关闭选课窗（三态互斥）", LogPrefix);
        Panels::Close(PanelType::TrainSelectWindow);
    }
    Panels::Load(PanelType::VideoPopupWindow, param);
}

// ---- Settling

void TrainingVideoFlow::OnVideoWatched(const TrainingVideoWatchedSignal& signal) {
    Log::Info("{}视频已看完 trainingId={}，标记已看并结算", LogPrefix, signal.TrainingId);
    Follow(TrainingDataService::Current().MarkVideoWatched(signal.TrainingId),
           {.trainingType = TrainingType::Own, .trainingId = signal.TrainingId});
}

void TrainingVideoFlow::OnFriendVideoWatched(const FriendTrainingVideoWatchedSignal& signal) {
    const auto [trainingId, relationId, topicId, videoId] = signal;
    Log::Info("{}好友培训视频已看完 trainingId={}, relationId={}, 补绑topic={}, 补绑video={}，标记已看并结算",
              LogPrefix, trainingId, relationId, topicId, videoId);
    Follow(TrainingDataService::Current().MarkFriendVideoWatched(trainingId, relationId, topicId, videoId),
           {.trainingType = TrainingType::Downline, .trainingId = trainingId, .relationId = relationId});
}

// Follows one settlement on two paths. Its own Then closes the window whatever the result, which
// the handler ignores; `truth` decides whether an event is raised and which.
template <class Result>
void TrainingVideoFlow::Follow(const Command<Result>& settlement, const FriendTrainingCompletedFact& completed) {
    settlement.Then(this, [id = completed.trainingId](const auto&) { CloseVideoWindow(id); });
    settlement.truth.Then(this, [this, told = completed](const auto& marked) mutable {
        // Without a confirmed result neither event is raised. With one, the mapped gains choose:
        // present, they go out with `settled`; absent, `settledWithoutGains` carries the same ids.
        if (!marked) return;
        told.gains = TrainingDataService::MapSettledGains(marked.data->statGains);
        (told.gains ? settled : settledWithoutGains)(told);
    });
}

// By then it may show another training's.
void TrainingVideoFlow::CloseVideoWindow(int32_t trainingId) {
    const auto* window = Panels::Get<VideoPopupWindow>(PanelType::VideoPopupWindow);
    // If training 7 is settled while the window already shows 9, the ids differ and the window
    // stays open.
    if (window && window->ShownTrainingId() == trainingId && Panels::IsPresent(PanelType::VideoPopupWindow))
        Panels::Close(PanelType::VideoPopupWindow);
}

void TrainingVideoFlow::RouteSelfTrainingFinished(Delegate<void()> onSettled) {
    TrainingDataService::Current().RefreshSelf().Then(this, [this, onSettled](bool fetched) {
        const SelfTrainingPhase phase = TrainingDataCache::Current().SelfPhase();
        // Both conditions are needed: after a failed fetch the cache may still hold an older
        // phase, and an Idle read from it would prove nothing.
        if (!fetched || phase != SelfTrainingPhase::Idle)
            return Log::Info("{}完成推送确认非已结算态（{}），不弹增益窗", LogPrefix, EnumName(phase));
        Log::Info("{}培训已结算（无未完成记录），弹增益窗", LogPrefix);
        onSettled();
    });
}

}  // namespace MainGame
