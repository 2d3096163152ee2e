/*
 * Shows the archive as three pages and moves between them. Taps and the end of a film arrive as
 * events from the views, and each leads to SwitchStep, which stops the player, fills the coming
 * page and slides both pages. currentStep and currentTopicId are the shared state:
 * RefreshCurrentWindow reads them to choose which list to fill, on a switch as well as when the
 * data changes. ShowOnlyCurrentPage gives the state of rest from which a slide starts and in which
 * it ends.
 */
#include "MainGame/Archive/ArchiveTitleResolver.h"
#include "MainGame/Archive/ArchiveViews.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "device/Device.h"
#include "motion/NodeTweens.h"

namespace MainGame {

// All lessons, to be watched for their own sake: topics, the lessons of one, and the player, as pages that slide
// sideways. Nothing of it is told to the server but by the prize draw, which counts each lesson that has been watched.
class ArchivesPanel : public BasePanel {
public:
    DESCRIBE(ArchivesPanel, BasePanel, classListView, videoListView, playView, face, videoTitleMap, switchDuration,
             ShowClassWindow, ShowVideoWindow)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override;

private:
    // The values follow the pages from left to right. SwitchStep compares them to find the
    // direction of the slide, so a new page must be put in at its place.
    enum Step { StepClass, StepVideo, StepPlay };

    void RefreshCurrentWindow();
    void ShowClassWindow() { SwitchStep(StepClass); }
    void ShowVideoWindow() { SwitchStep(StepVideo); }
    void OnTopicClicked(int32_t topicId);
    void OnVideoClicked(const TrainingVideoItemModel& video);
    void OnPlaybackFinished();

    void SwitchStep(Step target);
    void ShowOnlyCurrentPage();
    Node& PageOf(Step step) const;

    Ref<ArchivesClassListView> classListView;
    Ref<ArchivesVideoListView> videoListView;
    Ref<ArchivesVideoPlayView> playView;
    Ref<ListFace> face;
    std::string videoTitleMap;
    float switchDuration = 0.3f;

    Step currentStep = StepClass;
    // Must be set before the video page is shown, since the page is filled from it. It stays 0
    // until a topic is tapped.
    int32_t currentTopicId = 0;
    ShownData shown;
    Tween switchTween;
};

void ArchivesPanel::OnStart() {
    const auto map = Application::Current().Service<Assets>().Load<std::string>(videoTitleMap);
    ArchiveTitleResolver::Current().EnsureMap(videoTitleMap, map.get());
    classListView->topicClicked.Add({this, &ArchivesPanel::OnTopicClicked});
    videoListView->videoClicked.Add({this, &ArchivesPanel::OnVideoClicked});
    playView->Finished().Add({this, &ArchivesPanel::OnPlaybackFinished});
}

void ArchivesPanel::OnEnter() {
    OnExit();  // of a showing that this one replaces
    shown.Open(*this, &ArchivesPanel::RefreshCurrentWindow, {ArchivesDataService::Current()});
    ArchivesDataService::Current().RefreshIfStale();
}

void ArchivesPanel::OnExit() {
    StopTasks();
    playView->Stop();
    classListView->ResetItems();
    // The step is reset before ShowOnlyCurrentPage reads it. In the other order the old page would
    // stay active and the video rows would not be cleared.
    currentStep = StepClass;
    ShowOnlyCurrentPage();
}

void ArchivesPanel::OnUpdate() {
    if (playView->Fullscreen() && Device::Current().keys.Pressed("Back")) playView->ExitFullscreen();
}

// The list behind the player is made anew on the way back.
void ArchivesPanel::RefreshCurrentWindow() {
    // Emptiness is judged by the topics of the whole archive, on the other pages too.
    face->Show(ArchivesDataService::Current(), ArchivesDataCache::Current().Topics().empty());
    if (currentStep == StepClass) classListView->Refresh();
    if (currentStep == StepVideo) videoListView->Refresh(currentTopicId);
}

void ArchivesPanel::OnTopicClicked(int32_t topicId) {
    Log::Info("[ArchivesPanel] 点击话题 topicId={}，切换到视频列表", topicId);
    currentTopicId = topicId;
    ShowVideoWindow();
}

void ArchivesPanel::OnVideoClicked(const TrainingVideoItemModel& video) {
    // The switch comes first because it stops the player, which would cut off a film already
    // begun. It goes from StepVideo to StepPlay, and on that way the video list is neither cleared
    // nor refreshed, so a reference into its rows still holds for Play.
    SwitchStep(StepPlay);
    playView->Play(video);
}

void ArchivesPanel::OnPlaybackFinished() {
    Log::Info("[ArchivesPanel] 视频播放完成，发布活动观看信号并回视频列表");
    SignalBus::Publish(ActivityVideoWatchedSignal{});
    ShowVideoWindow();
}

// ---- Pages

void ArchivesPanel::SwitchStep(Step target) {
    playView->Stop();
    // Ends a slide that is still under way: its tween is killed and the page about to leave is put
    // back at 0.
    ShowOnlyCurrentPage();
    // currentStep changes before RefreshCurrentWindow runs, so it is the coming page that gets
    // filled.
    const Step from = std::exchange(currentStep, target);
    Node &leaving = PageOf(from), &coming = PageOf(target);
    coming.SetActive(true);
    RefreshCurrentWindow();
    // Asking for the page that is already there just refreshes it. It is active and at 0 by now,
    // so nothing has to slide.
    if (from == target) return;
    // A phone that has just been lying is still wider than it will be; then the pages only keep further apart.
    const float way = (target > from ? 1.0f : -1.0f) * node.Size().x;
    // From topics to videos on a panel 1000 wide, way is 1000: the videos start at 1000 and move
    // to 0 while the topics move to -1000. On the way back way is -1000, and the topics come in
    // from the left.
    coming.SetAnchoredPosition({way, 0});
    // The leaving page stays active until the slide is complete. ShowOnlyCurrentPage then switches
    // it off and, back at the topics, clears the video rows, which would otherwise vanish while
    // still in sight.
    switchTween = Sequence()
                      .Append(SlideToX(leaving, -way, switchDuration).SetEase(Ease::OutQuad))
                      .Join(SlideToX(coming, 0, switchDuration).SetEase(Ease::OutQuad))
                      .OnCompleted(this, &ArchivesPanel::ShowOnlyCurrentPage);
}

void ArchivesPanel::ShowOnlyCurrentPage() {
    switchTween.Kill();
    for (const Step step : {StepClass, StepVideo, StepPlay}) PageOf(step).SetActive(step == currentStep);
    // The hidden pages keep the offset at which their slide left them. SwitchStep places a page
    // anew when it comes in.
    PageOf(currentStep).SetAnchoredPosition({0, 0});
    if (currentStep == StepClass) videoListView->Clear();
}

Node& ArchivesPanel::PageOf(Step step) const {
    return step == StepClass ? classListView->node : step == StepVideo ? videoListView->node : playView->node;
}

REGISTER(ArchivesPanel)

}  // namespace MainGame
